// Normal numbers. A pair (u, v) of uniform numbers gives two, sqrt(-2 ln u) times the sine and the cosine of
// 2 pi v. Method 0 takes the sine alone, method 1 both. Method 2 is sqrt(2) erfinv(u), u in [-1, 1).
#include "rng/distributions/frame.hpp"

namespace rng {
namespace {

// Fills r with normal numbers of mean a and deviation sigma by one of three methods. Each draws
// uniform numbers, passes them through vector functions and scales the outcome, while `answer`
// supplies finite values where those functions have none. Methods 0 and 1 work in parts with
// arrays on the stack, small ones for up to 32 results or pairs; method 2 works in r itself. Only
// method 1 keeps state in the stream: after an odd count of fresh numbers it stores the last pair
// of uniform numbers.
constexpr std::int32_t block = 1024;

// The pair whose second result is owed to the next call of method 1, with that call's mean and deviation
template <class T>
struct Spare {
  static constexpr StreamChunkKey key = sizeof(T) == 8 ? chunkDoubleGaussian : chunkFloatGaussian;
  T pair[2] = {-1, -1};  // there is none
  bool isSound() const { return true; }
  bool isOwed() const { return pair[0] != -1; }
};
static_assert(sizeof(Spare<double>) == 16 && sizeof(Spare<float>) == 8);  // saved streams have them so

// What counts as the function's value where it has none: the logarithm of 0, and the ends of erfinv
template <class T>
int answer(VectorMathErrorContext* context) {
  constexpr double farthest = sizeof(T) == 8 ? 5.8635847487551676 : 3.8325068950653076;
  // The argument tells the two functions apart: ln is singular at 0, erfinv at -1 and 1. In
  // double, u = -1 thus gives -5.8636 * sqrt(2), about -8.29 deviations. Other statuses leave the
  // result as it is.
  const double x = context->argument1;
  if (context->status == ARQ_OUTSIDE_DOMAIN || context->status == ARQ_SINGULARITY)
    context->result1 = context->result2 = context->status == ARQ_SINGULARITY && x == 0 ? lnOfZero<T>
                                          : x < 0                                      ? -farthest
                                                                                       : farthest;
  return 0;
}

template <class T>
void separate(std::int32_t n, const T* pairs, T* u, T* angle) {
  each(n, [=](std::int32_t k) {
    u[k] = pairs[2 * k];
    angle[k] = pairs[2 * k + 1] * static_cast<T>(6.283185307179586);
  });
}
template <class T>
void toPolar(auto n, const T* pairs, T* radius, T* angle) {
  T u[n.most];  // not overwritten by its logarithms: `answer` looks at the argument
  separate(n, pairs, u, angle);
  apply(Kernels<T>::ln, n, u, radius);
  for (std::int32_t k = 0; k < n; ++k) radius[k] = -(radius[k] + radius[k]);
  roots(n, radius);
}

template <class T>
void scale(std::int32_t n, T* r, T sigma, T a) {
  each(n, [=](std::int32_t k) { r[k] = r[k] * sigma + a; });
}

// The order of the factors matters: rounding makes (radius * sigma) * sine differ in the last bits
// from other orders, and a seed would give other numbers.
template <class T>
void project(std::int32_t n, const T* radius, const T* sine, T* r, T sigma, T a) {
  each(n, [=](std::int32_t k) { r[k] = radius[k] * sigma * sine[k] + a; });
}
// Uses two uniform numbers for each result and drops the cosine, so nothing is carried over to the
// next call.
template <class T>
std::int32_t boxMuller(StreamHeader* stream, std::int32_t n, T* r, T a, T sigma) {
  return inParts<block>(n, [&](std::int64_t start, auto m) {
    T pairs[2 * m.most], radius[m.most], angle[m.most];
    const std::int32_t status = draw(stream, 2 * m, pairs);
    if (status < 0) return status;
    toPolar(m, pairs, radius, angle);
    apply(Kernels<T>::sin, m, angle, angle);
    project(m, radius, angle, r + start, sigma, a);
    return status;
  });
}

template <class T>
void projectBoth(std::int32_t n, const T* radius, const T* sine, const T* cosine, T* r) {
  each(n, [=](std::int32_t k) {
    r[2 * k] = radius[k] * sine[k];
    r[2 * k + 1] = radius[k] * cosine[k];
  });
}
template <class T>
void bothOfPairs(auto n, const T* pairs, T* r) {
  T radius[n.most], angle[n.most], cosine[n.most];
  toPolar(n, pairs, radius, angle);
  // The sines replace the angles.
  callKernel(Kernels<T>::sinCos, Kernels<T>::fast, n, angle, angle, cosine);
  projectBoth(n, radius, angle, cosine, r);
}
// Needs n >= 1, as an owed number is written to r[0] at once. For n = 6 with one owed, two pairs
// fill r[1] to r[4], and a last pair gives r[5] and is kept for its cosine.
template <class T>
std::int32_t boxMuller2(StreamHeader* stream, std::int32_t n, T* r, T a, T sigma) {
  auto* const spare = keptRecord<Spare<T>>(stream);
  if (!spare) return RngStatusNoMemory;
  T both[2];
  // 0 or 1, used below as an offset and as a count.
  const std::int32_t owed = spare->isOwed();
  if (owed) {
    // The pair is kept as uniform numbers, so both its results are computed again and the cosine
    // is taken.
    bothOfPairs(Few(1), spare->pair, both);
    r[0] = both[1];
    *spare = {};
  }
  T* const fresh = r + owed;
  const std::int32_t missing = n - owed;
  // Counts pairs, not results, hence half a block and the step of 2 * start.
  std::int32_t status = inParts<block / 2>(missing / 2, [&](std::int64_t start, auto m) {
    T pairs[2 * m.most];
    const std::int32_t drawn = draw(stream, 2 * m, pairs);
    if (drawn >= 0) bothOfPairs(m, pairs, fresh + 2 * start);
    return drawn;
  });
  if (status < 0) return status;
  if (missing % 2 != 0) {
    // Goes into the record only after the draw has succeeded; a failure leaves nothing owed.
    Spare<T> next;
    status = draw(stream, 2, next.pair);
    if (status < 0) return status;
    bothOfPairs(Few(1), next.pair, both);
    fresh[missing - 1] = both[0];
    *spare = next;
  }
  // Done once at the end, so that an owed number also gets this call's mean and deviation.
  scale(n, r, sigma, a);
  return status;
}

template <class T>
std::int32_t byInverse(StreamHeader* stream, std::int32_t n, T* r, T a, T sigma) {
  const std::int32_t status = draw(stream, n, r, -1, 1);
  if (status < 0) return status;
  apply(Kernels<T>::erfInv, n, r, r);
  scale(n, r, static_cast<T>(1.4142135623730951) * sigma, a);
  return status;
}

template <class T>
std::int32_t gaussian(std::int32_t method, StreamHeader* stream, std::int32_t n, T* r, T a, T sigma) {
  // Unsigned, so that a sign bit left in the number fails the comparison below as well.
  const std::uint32_t number = method & ~RNG_ACCURATE_BIT;
  if (number > 2) return RngStatusBadArgument;
  // The methods rely on this: draw needs a count of at least one. A wrong method is reported even
  // when no numbers are wanted.
  if (n < 1) return 0;
  return quietly(answer<T>, n, [=](std::int32_t n) {
    return number == 0   ? boxMuller(stream, n, r, a, sigma)
           : number == 1 ? boxMuller2(stream, n, r, a, sigma)
                         : byInverse(stream, n, r, a, sigma);
  });
}

}  // namespace
}  // namespace rng

std::int32_t _ebodRngGaussian(std::int32_t method, StreamHeader* stream, std::int32_t n, double* r, double a,
                              double sigma) {
  return rng::gaussian(method, stream, n, r, a, sigma);
}
std::int32_t _ebosRngGaussian(std::int32_t method, StreamHeader* stream, std::int32_t n, float* r, float a,
                              float sigma) {
  return rng::gaussian(method, stream, n, r, a, sigma);
}
