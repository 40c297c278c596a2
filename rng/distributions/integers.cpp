// Integers of [a, b), and the generators' own words.
#include "rng/distributions/frame.hpp"
#include "rng/stream/registry.hpp"

namespace rng {
namespace {

constexpr std::int32_t block = 1024;

// Floors rather than truncates, so that negative ranges keep equal shares: -2.5 goes to -3, not
// -2. The bound is applied while the number is still a double. With a = 0 and b = 10, an x rounded
// up to 10.0 gives 9.
void roundDown(std::int32_t n, const double* x, std::int32_t* r, double last) {
  each(n, [=](std::int32_t k) {
    const double floor = std::floor(x[k]);
    r[k] = static_cast<std::int32_t>(floor < last ? floor : last);
  });
}

// The generator decides how wide its words are, so r must have room for n of that width.
std::int32_t words(StreamHeader* stream, std::int32_t n, void* r) {
  return n <= 0 ? 0 : Generator(stream->id).row().integers(stream, n, r);
}

// So many words of 32 random bits
std::int32_t randomBits(StreamHeader* stream, std::int64_t n, std::uint32_t* r) {
  if (!hasRandomBits(stream)) return RngStatusNoUniformBits;
  const int bits = Generator(stream->id).row().bits;
  // Words of 32 bits go straight into r, in parts because n may exceed what a 32-bit count holds.
  if (bits == 32)
    return inParts(n, 1 << 30,
                   [=](std::int64_t start, std::int32_t m) { return words(stream, m, r + start); });
  // Wider words pass through a buffer, each giving one result: with bits = 59 the shift is 27,
  // which keeps the top 32.
  return inParts<2 * block>(n, [&](std::int64_t start, auto m) {
    std::uint64_t drawn[m.most];
    const std::int32_t status = words(stream, m, drawn);
    for (std::int32_t k = 0; k < m && status >= 0; ++k)  // the low bits have short periods
      r[start + k] = static_cast<std::uint32_t>(drawn[k] >> (bits - 32));
    return status;
  });
}

}  // namespace
}  // namespace rng

using namespace rng;

std::int32_t _eboiRngUniform(std::int32_t, StreamHeader* stream, std::int32_t n, std::int32_t* r,
                             std::int32_t a, std::int32_t b) {
  const double last = b > a ? b - 1.0 : b;  // a number next to b can be rounded to it
  return make(n, [=](std::int32_t n) {
    return inParts(n, block, [&](std::int64_t start, std::int32_t m) {
      double x[block];
      const std::int32_t status = draw(stream, m, x, a, b);
      if (status >= 0) roundDown(m, x, r + start, last);
      return status;
    });
  });
}

std::int32_t _eboiRngUniformBits(std::int32_t, StreamHeader* stream, std::int32_t n, void* r) {
  return words(stream, n, r);
}
std::int32_t _eboiRngUniformBits32(std::int32_t, StreamHeader* stream, std::int32_t n, std::uint32_t* r) {
  return randomBits(stream, n, r);
}
std::int32_t _eboiRngUniformBits64(std::int32_t, StreamHeader* stream, std::int32_t n, std::uint64_t* r) {
  // Two 32-bit words fill each result. Doubling n in 32 bits would overflow from n = 2^30 on.
  return randomBits(stream, 2 * std::int64_t{n}, reinterpret_cast<std::uint32_t*>(r));
}
