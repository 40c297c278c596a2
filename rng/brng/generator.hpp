// The frame of every generator: a state that seeds itself, moves ahead where it can, and hands out its
// elements in runs; and the forms that make numbers of them.
//
//   struct Generator {
//     void seed(Words seeds);                   required
//     void leapfrog(std::uint32_t k, std::int32_t streams);      these three may be missing
//     std::int32_t skipAhead(std::uint64_t count);
//     std::int32_t skipAheadEx(std::span<const std::uint64_t> count);
//     template <class Out> void run(std::int64_t n, Out& out);   out(elements, count) until n are out
//   };
//
// A Registration makes the generator known: see rng/stream/registry.hpp.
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
WIDEST std::int32_t fill(G& generator, std::int32_t n, T* r, Form form) {
  Output<T, Form> output{r, form};
  if (n > 0) generator.run(n, output);
  return 0;
}

}  // namespace rng
