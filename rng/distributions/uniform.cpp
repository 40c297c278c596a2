// Numbers of [a, b) straight from the stream's generator
#include "rng/stream/stream.hpp"

namespace rng {
namespace {

// What rounding puts outside of [a, b] goes back to its ends. A NaN stays.
template <class T>
[[gnu::noinline]] std::int32_t clamp(std::int32_t status, std::int32_t n, T* r, T a, T b) {
  for (std::int32_t i = 0; i < n && status >= 0; ++i) {
    const T atLeastA = a > r[i] ? a : r[i];
    r[i] = b < atLeastA ? b : atLeastA;
  }
  return status;
}
template <class T>
std::int32_t uniform(std::int32_t method, StreamHeader* stream, std::int32_t n, T* r, T a, T b,
                     auto routine) {
  if (n <= 0) return 0;
  const auto draw = Generator(stream->id).row().*routine;
  if (!(method & RNG_ACCURATE_BIT)) [[likely]]
    return draw(stream, n, r, a, b);
  return clamp(draw(stream, n, r, a, b), n, r, a, b);
}

}  // namespace
}  // namespace rng

using namespace rng;

std::int32_t _ebodRngUniform(std::int32_t method, StreamHeader* stream, std::int32_t n, double* r, double a,
                             double b) {
  return uniform(method, stream, n, r, a, b, &BrngProperties::doubles);
}
std::int32_t _ebosRngUniform(std::int32_t method, StreamHeader* stream, std::int32_t n, float* r, float a,
                             float b) {
  return uniform(method, stream, n, r, a, b, &BrngProperties::floats);
}
