// Cauchy numbers, tangents of uniform angles. Overflows are reported as the calling thread wants them.
#include "rng/distributions/frame.hpp"

namespace rng {
namespace {

template <class T>
void scale(std::int32_t n, T* r, T a, T beta) {
  // With a = 2 and beta = 3, a tangent of 1 becomes 5.
  each(n, [=](std::int32_t k) { r[k] = r[k] * beta + a; });
}
template <class T>
std::int32_t cauchy(StreamHeader* stream, std::int32_t n, T* r, T a, T beta) {
  // Returns before anything is drawn, so the stream does not advance.
  if (n <= 0) return 0;
  return openly(n, [=](std::int32_t n) {
    constexpr T quarter = 1.5707963267948966;
    // From minus to plus a quarter turn is one full period of the tangent: angle 0 ends up as a,
    // an eighth of a turn as a + beta.
    const std::int32_t status = draw(stream, n, r, -quarter, quarter);
    // A negative status means failure, and r is then neither transformed nor scaled.
    if (status < 0) return status;
    apply(Kernels<T>::tan, n, r, r);
    scale(n, r, a, beta);
    return status;
  });
}

}  // namespace
}  // namespace rng

std::int32_t _ebodRngCauchy(std::int32_t, StreamHeader* stream, std::int32_t n, double* r, double a,
                            double beta) {
  return rng::cauchy(stream, n, r, a, beta);
}
std::int32_t _ebosRngCauchy(std::int32_t, StreamHeader* stream, std::int32_t n, float* r, float a,
                            float beta) {
  return rng::cauchy(stream, n, r, a, beta);
}
