// Bernoulli numbers and geometric ones, floor(ln u / ln(1 - p)), of one uniform number each. Near 1, floats
// lie too far apart for small p: these take a double, which is one word of the stream just the same.
#include "rng/distributions/frame.hpp"

namespace rng {
namespace {

constexpr std::int32_t block = 1024;
constexpr double finest = 0x1p-16;

template <class T>
void compare(std::int32_t n, const T* u, std::int32_t* r, T p) {
  each(n, [=](std::int32_t k) { r[k] = u[k] < p; });
}
template <class T>
std::int32_t bernoulli(StreamHeader* stream, std::int32_t n, std::int32_t* r, T p) {
  return make(n, [=](std::int32_t n) {
    return inParts(n, block, [&](std::int64_t start, std::int32_t m) {
      T u[block];
      const std::int32_t status = draw(stream, m, u);
      if (status >= 0) compare(m, u, r + start, p);
      return status;
    });
  });
}

template <class T>
void roundDown(std::int32_t n, const T* logarithms, std::int32_t* r, T c) {
  constexpr T largest = 2147483520;
  each(n, [=](std::int32_t k) {
    const T x = std::floor(logarithms[k] * c);
    r[k] = static_cast<std::int32_t>(x < largest ? x : largest);
  });
}
template <class T>
std::int32_t geometric(StreamHeader* stream, std::int32_t n, std::int32_t* r, T c) {
  if (n <= 0) return 0;
  return quietly(answerAll<T>, n, [=](std::int32_t n) {
    return inParts(n, block, [&](std::int64_t start, std::int32_t m) {
      T u[block];
      const std::int32_t status = draw(stream, m, u);
      if (status < 0) return status;
      apply(Kernels<T>::ln, m, u, u);
      roundDown(m, u, r + start, c);
      return status;
    });
  });
}

}  // namespace
}  // namespace rng

using namespace rng;

std::int32_t _eboiRngBernoulli(std::int32_t, StreamHeader* stream, std::int32_t n, std::int32_t* r,
                               double p) {
  if (p < finest) return bernoulli(stream, n, r, p);
  // A uniform float can be 1.
  return bernoulli(stream, n, r, p >= 1 ? 2.0f : static_cast<float>(p));
}

std::int32_t _eboiRngGeometric(std::int32_t, StreamHeader* stream, std::int32_t n, std::int32_t* r,
                               double p) {
  if (p < finest) return geometric(stream, n, r, 1 / std::log1p(-p));
  return geometric(stream, n, r, static_cast<float>(1 / __ebodLn(1 - p)));
}
