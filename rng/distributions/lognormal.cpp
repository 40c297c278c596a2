// Lognormal numbers, exponentials of normal ones. Overflows are reported as the calling thread wants them.
#include "rng/distributions/frame.hpp"

namespace rng {
namespace {

// Of n normal numbers, where drawing them went well
template <class T>
std::int32_t exponentials(std::int32_t status, std::int32_t n, T* r, T b, T beta) {
  if (status < 0 || n <= 0) return status;
  return openly(n, [=](std::int32_t n) {
    apply(Kernels<T>::exp, n, r, r);
    stretch(n, r, b, beta);
    return status;
  });
}
std::int32_t gaussianMethod(std::int32_t method) { return method == 0 ? 1 : 2; }

}  // namespace
}  // namespace rng

using namespace rng;

std::int32_t _ebodRngLognormal(std::int32_t method, StreamHeader* stream, std::int32_t n, double* r, double a,
                               double sigma, double b, double beta) {
  return exponentials(_ebodRngGaussian(gaussianMethod(method), stream, n, r, a, sigma), n, r, b, beta);
}
std::int32_t _ebosRngLognormal(std::int32_t method, StreamHeader* stream, std::int32_t n, float* r, float a,
                               float sigma, float b, float beta) {
  return exponentials(_ebosRngGaussian(gaussianMethod(method), stream, n, r, a, sigma), n, r, b, beta);
}
