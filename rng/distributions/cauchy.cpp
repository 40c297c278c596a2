// Cauchy numbers, tangents of uniform angles, and lognormal ones, exponentials of normal numbers. Overflows
// are reported as the calling thread wants them.
#include "rng/distributions/frame.hpp"

namespace rng {
namespace {

template <class T>
void scale(std::int32_t n, T* r, T a, T beta) {
  each(n, [=](std::int32_t k) { r[k] = r[k] * beta + a; });
}
template <class T>
std::int32_t cauchy(StreamHeader* stream, std::int32_t n, T* r, T a, T beta) {
  constexpr T quarter = 1.5707963267948966;
  if (n <= 0) return 0;
  const std::int32_t status = draw(stream, n, r, -quarter, quarter);
  if (status < 0) return status;
  const PlainRegisters plain;
  apply(Kernels<T>::tan, n, r, r);
  scale(n, r, a, beta);
  return status;
}

template <class T>
void stretch(std::int32_t n, T* r, T b, T beta) {
  each(n, [=](std::int32_t k) {
    const T x = r[k] * beta + b;
    r[k] = b > x ? b : x;
  });
}
template <class T>
void exponentials(std::int32_t n, T* r, T b, T beta) {
  const PlainRegisters plain;
  apply(Kernels<T>::exp, n, r, r);
  stretch(n, r, b, beta);
}
std::int32_t gaussianMethod(std::int32_t method) { return method == 0 ? 1 : 2; }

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

std::int32_t _ebodRngLognormal(std::int32_t method, StreamHeader* stream, std::int32_t n, double* r, double a,
                               double sigma, double b, double beta) {
  const std::int32_t status = _ebodRngGaussian(rng::gaussianMethod(method), stream, n, r, a, sigma);
  if (status >= 0 && n > 0) rng::exponentials(n, r, b, beta);
  return status;
}
std::int32_t _ebosRngLognormal(std::int32_t method, StreamHeader* stream, std::int32_t n, float* r, float a,
                               float sigma, float b, float beta) {
  const std::int32_t status = _ebosRngGaussian(rng::gaussianMethod(method), stream, n, r, a, sigma);
  if (status >= 0 && n > 0) rng::exponentials(n, r, b, beta);
  return status;
}
