// The frame of every generator: a state that seeds itself, moves ahead where it can, and hands out its
// elements in runs; and the forms that make numbers of them.
//
//   struct Generator {
//     using Element = std::uint64_t;            where elements aren't words of 32 bits
//     void seed(Words seeds);                   required
//     void leapfrog(std::uint32_t k, std::int32_t streams);      these three may be missing
//     std::int32_t skipAhead(std::uint64_t count);
//     std::int32_t skipAheadEx(std::span<const std::uint64_t> count);
//     template <class Out> void run(std::int64_t n, Out& out);   out(elements, count) until n are out
//     const Element* atHand(std::int32_t n);    moves past n elements if they are ready, else null; with
//     Element finish(Element element);          what is handed out for one. These two may be missing too.
//     bool isSound() const;                     whether a loaded state can be gone on from; may be missing
//   };
//   GENERATOR(R250, BrngR250, R250, FromUnsigned<double>, FromUnsigned<double>, .seedCount = 252)
//
// The last line exports its routines and makes it known: the name within theirs, its id, its state, the forms
// of its doubles and floats, which are part of its sequence and never change, and its Traits
// (rng/stream/registry.hpp). ars5.cpp writes its routines itself, since they need more.
#pragma once
#include <algorithm>
#include <cstring>
#include <span>

#include "common/widest.hpp"
#include "rng/stream/registry.hpp"

namespace rng {

using Words = std::span<const std::uint32_t>;

template <class G>
std::int32_t initStream(G& generator, std::int32_t method, std::int32_t n, const std::uint32_t* params) {
  const std::size_t count = std::max(n, 0);
  switch (method) {
    case InitStreamSeed:
      generator.seed(Words(params, count));
      return 0;
    case InitStreamLeapfrog:
      if constexpr (requires { generator.leapfrog(params[0], n); }) {
        generator.leapfrog(params[0], n);
        return 0;
      }
      return RngStatusNoLeapfrog;
    case InitStreamSkipAhead:
      if constexpr (requires { generator.skipAhead(std::uint64_t{}); }) {
        std::uint64_t steps;
        std::memcpy(&steps, params, sizeof steps);
        return generator.skipAhead(steps);
      }
      return RngStatusNoSkipAhead;
    case InitStreamSkipAheadEx:
      if constexpr (requires { generator.skipAheadEx(std::span<const std::uint64_t>()); })
        return generator.skipAheadEx({reinterpret_cast<const std::uint64_t*>(params), count});
      return RngStatusNoSkipAheadEx;
    default:
      return RngStatusBadMethod;
  }
}

// Numbers of [a, b) from unsigned elements: x (b - a) unit + a, unit being one over their range.
template <class Real>
struct FromUnsigned {
  Real scale, shift;
  FromUnsigned(Real a, Real b, Real unit = 0x1p-32) : scale((b - a) * unit), shift(a) {}
  Real operator()(auto x) const { return static_cast<Real>(x) * scale + shift; }
};

// The same with another range.
template <double unit>
struct InUnits : FromUnsigned<double> {
  InUnits(double a, double b) : FromUnsigned<double>(a, b, unit) {}
};

// The same from words read as signed: around the middle of the interval.
template <class Real>
struct FromSigned {
  Real scale, shift;
  FromSigned(Real a, Real b) : scale((b - a) * Real(0x1p-32)), shift((a + b) * Real(0.5)) {}
  Real operator()(std::uint32_t x) const {
    return static_cast<Real>(static_cast<std::int32_t>(x)) * scale + shift;
  }
};

struct AsTheyAre {
  auto operator()(auto x) const { return x; }
};

// Puts elements into the caller's array in their final form.
template <class T, class Form>
struct Output {
  static constexpr bool keepsWords = std::is_same_v<T, std::uint32_t> && std::is_same_v<Form, AsTheyAre>;
  T* r;
  Form form;
  void operator()(const auto* elements, std::int64_t count, auto finish) {
    for (std::int64_t i = 0; i < count; ++i) r[i] = static_cast<T>(form(finish(elements[i])));
    r += count;
  }
  void operator()(const auto* elements, std::int64_t count) { (*this)(elements, count, AsTheyAre()); }
};

template <class G, class T, class Form>
WIDEST std::int32_t run(G& generator, std::int32_t n, T* r, Form form) {
  Output<T, Form> output{r, form};
  if (n > 0) generator.run(n, output);
  return 0;
}
// For a single result distributions ask for a few numbers. Mostly their elements are at hand, and then it
// takes longer to begin a run than to make them.
template <class G, class T, class Form>
std::int32_t fill(G& generator, std::int32_t n, T* r, Form form) {
  if constexpr (requires { generator.atHand(n); })
    if (n > 0 && n <= 4)
      if (const auto* const elements = generator.atHand(n)) {
        for (std::int32_t k = 0; k < n; ++k) {
          r[k] = static_cast<T>(form(generator.finish(elements[k])));
          asm("");  // keeps g++ from making a vector of them
        }
        return 0;
      }
  return run(generator, n, r, form);
}

// Its elements as they are: words of 32 bits where it names no other Element.
template <class G>
std::int32_t fillIntegers(G& generator, std::int32_t n, void* r) {
  if constexpr (requires { typename G::Element; })
    return fill(generator, n, static_cast<typename G::Element*>(r), AsTheyAre());
  else
    return fill(generator, n, static_cast<std::uint32_t*>(r), AsTheyAre());
}

}  // namespace rng

#define GENERATOR(name, id, State, DoubleForm, FloatForm, ...)                                         \
  std::int32_t __eboBRng##name##InitStream(std::int32_t method, StreamHeader* stream, std::int32_t n,  \
                                           const std::uint32_t* params) {                              \
    return initStream(state<State>(stream), method, n, params);                                        \
  }                                                                                                    \
  std::int32_t __ebodBRng##name(StreamHeader* stream, std::int32_t n, double* r, double a, double b) { \
    return fill(state<State>(stream), n, r, DoubleForm(a, b));                                         \
  }                                                                                                    \
  std::int32_t __ebosBRng##name(StreamHeader* stream, std::int32_t n, float* r, float a, float b) {    \
    return fill(state<State>(stream), n, r, FloatForm(a, b));                                          \
  }                                                                                                    \
  std::int32_t __eboiBRng##name(StreamHeader* stream, std::int32_t n, void* r) {                       \
    return fillIntegers(state<State>(stream), n, r);                                                   \
  }                                                                                                    \
  const rng::Registration<State> registration##name(id, ROUTINES(name), {__VA_ARGS__});
