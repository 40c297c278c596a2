// Integers of [a, b), and the generators' own words.
#include "rng/distributions/frame.hpp"

namespace rng {
namespace {

constexpr std::int32_t block = 1024;

void roundDown(std::int32_t n, const double* x, std::int32_t* r, double last) {
  each(n, [=](std::int32_t k) {
    const double floor = std::floor(x[k]);
    r[k] = static_cast<std::int32_t>(floor < last ? floor : last);
  });
}

std::int32_t words(StreamHeader* stream, std::int32_t n, void* r) {
  return n <= 0 ? 0 : Generator(stream->id).row().integers(stream, n, r);
}

enum class Words { unfit, random32, random59 };
Words wordsOf(const StreamHeader* stream) {
  const Generator generator(stream->id);
  constexpr std::int32_t mcg59 = 3;
  if (generator.family == mcg59) return Words::random59;
  if (generator.registry != __RegBrngsNew) return Words::unfit;
  switch (((generator.family + 1) << 20)) {
    case BrngMT19937:
    case BrngMT2203:
    case BrngSFMT19937:
    case BrngHardware:
    case BrngARS5:
    case BrngPhilox4x32x10:
      return Words::random32;
    default:
      return Words::unfit;
  }
}

// So many words of 32 random bits
std::int32_t randomBits(StreamHeader* stream, std::int64_t n, std::uint32_t* r) {
  switch (wordsOf(stream)) {
    case Words::random32:
      return inParts(n, 1 << 30,
                     [=](std::int64_t start, std::int32_t m) { return words(stream, m, r + start); });
    case Words::random59:  // the low bits have short periods
      return inParts(n, 2 * block, [=](std::int64_t start, std::int32_t m) {
        std::uint64_t drawn[2 * block];
        const std::int32_t status = words(stream, m, drawn);
        for (std::int32_t k = 0; k < m && status >= 0; ++k)
          r[start + k] = static_cast<std::uint32_t>(drawn[k] >> 27);
        return status;
      });
    default:
      return RngStatusNoUniformBits;
  }
}

}  // namespace
}  // namespace rng

using namespace rng;

std::int32_t _eboiRngUniform(std::int32_t, StreamHeader* stream, std::int32_t n, std::int32_t* r,
                             std::int32_t a, std::int32_t b) {
  const double last = b > a ? b - 1.0 : b;  // a number next to b can be rounded to it
  return inParts(n, block, [=](std::int64_t start, std::int32_t m) {
    double x[block];
    const std::int32_t status = draw(stream, m, x, a, b);
    if (status >= 0) roundDown(m, x, r + start, last);
    return status;
  });
}

std::int32_t _eboiRngUniformBits(std::int32_t, StreamHeader* stream, std::int32_t n, void* r) {
  return words(stream, n, r);
}
std::int32_t _eboiRngUniformBits32(std::int32_t, StreamHeader* stream, std::int32_t n, std::uint32_t* r) {
  return randomBits(stream, n, r);
}
std::int32_t _eboiRngUniformBits64(std::int32_t, StreamHeader* stream, std::int32_t n, std::uint64_t* r) {
  return randomBits(stream, 2 * std::int64_t{n}, reinterpret_cast<std::uint32_t*>(r));
}
