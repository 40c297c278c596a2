// The direction numbers of Niederreiter's sequence in base 2. Each dimension has an irreducible polynomial
// P over GF(2), of degree e. Row q e + u of its matrix is a piece, from term u on, of a sequence that obeys
// the recurrence of P^(q+1); the matrix's columns are the direction numbers.
#include <array>
#include <bit>

#include "common/memory.hpp"
#include "rng/qrng/sequence.hpp"
#include "rng/stream/buffers.hpp"

namespace rng {
namespace {

constexpr std::int32_t mostInside = 318;

// Bit i of a polynomial is the coefficient of x^i.
constexpr bool divides(std::uint32_t divisor, std::uint32_t x) {
  while (std::bit_width(x) >= std::bit_width(divisor))
    x ^= divisor << (std::bit_width(x) - std::bit_width(divisor));
  return x == 0;
}

// The first irreducible polynomials by value.
constexpr auto irreducible = [] {
  std::array<std::uint32_t, mostInside> found = {};
  std::size_t count = 0;
  for (std::uint32_t candidate = 2; count < found.size(); ++candidate) {
    bool isNew = true;
    for (std::size_t i = 0; isNew && i < count; ++i) isNew = !divides(found[i], candidate);
    if (isNew) found[count++] = candidate;
  }
  return found;
}();

std::uint64_t product(std::uint64_t x, std::uint64_t y) {
  std::uint64_t r = 0;
  for (; y != 0; y >>= 1, x <<= 1) r ^= y & 1 ? x : 0;
  return r;
}

void makeNumbers(std::uint32_t polynomial, std::uint32_t* numbers) {
  const int e = std::bit_width(polynomial) - 1;
  std::uint64_t power = 1, terms = 0;  // the degree of the power is below 63, and so many terms are needed
  std::fill_n(numbers, 32, 0);
  for (int row = 0; row < 32; ++row) {
    const int u = row % e, degree = row - u + e;
    if (u == 0) {
      power = product(power, polynomial);
      terms = (std::uint64_t{1} << degree) - (std::uint64_t{1} << row);
      for (int i = degree; i < e + 31; ++i)
        terms |= std::uint64_t(std::popcount(power & terms >> (i - degree)) & 1) << i;
    }
    for (int column = 0; column < 32; ++column)
      numbers[column] |= static_cast<std::uint32_t>(terms >> (column + u) & 1) << (31 - row);
  }
}

bool isOwnData(Words seeds) {
  if (seeds.size() < 3 || static_cast<std::int32_t>(seeds[0]) <= 0 || seeds[1] != 1) return false;
  const std::uint64_t dimension = seeds[0];
  if (seeds[2] == QRNG_KIND_DIRECTION_NUMBERS) return seeds.size() >= 32 * dimension + 3;
  return seeds[2] == QRNG_KIND_POLYNOMIALS && seeds.size() >= dimension + 3 &&
         std::none_of(&seeds[3], &seeds[3] + dimension, [](std::uint32_t p) { return p < 2; });
}

const BufferCheck check(chunkNiederreiter, [](const StreamHeader* stream, std::uint32_t size) {
  return size == 132 * std::int64_t{state<QrngState>(stream).dimension};
});

std::int32_t seed(StreamHeader* stream, Words seeds) {
  __eboDeleteChunksById(stream, chunkNiederreiter);
  const bool own = isOwnData(seeds);
  const std::int32_t dimension = own ? seeds[0] : builtInDimension(seeds, mostInside);
  state<QrngState>(stream).dimension = 1;  // until there is memory for more
  if (dimension > mostInside) {
    const std::int32_t status = addBuffer(stream, chunkNiederreiter, 132 * std::int64_t{dimension});
    if (status != 0) return status;
  }
  state<QrngState>(stream).dimension = dimension;
  const Sequence sequence = niederreiterSequence(stream);
  for (std::int32_t d = 0; d < dimension; ++d) {
    if (own && seeds[2] == QRNG_KIND_DIRECTION_NUMBERS)
      std::copy_n(&seeds[3 + 32 * std::int64_t{d}], 32, sequence.numbersOf(d));
    else
      makeNumbers(own ? seeds[3 + d] : irreducible[d], sequence.numbersOf(d));
  }
  sequence.start();
  return 0;
}

}  // namespace

Sequence niederreiterSequence(StreamHeader* stream) {
  auto& inside = state<NiederreiterInside>(stream);
  auto* const buffer = static_cast<std::uint32_t*>(__eboSearchChunk(stream, chunkNiederreiter));
  if (!buffer) return inside.view();
  return {inside.state, buffer + 32 * std::int64_t{inside.state.dimension}, buffer, 32, nullptr, 0};
}

}  // namespace rng

using namespace rng;

std::int32_t __eboBRngNiederrInitStream(std::int32_t method, StreamHeader* stream, std::int32_t n,
                                        const std::uint32_t* params) {
  if (method == InitStreamSeed) return seed(stream, Words(params, std::max(n, 0)));
  return moveSequence(niederreiterSequence(stream), method, n, params);
}
const Registration<NiederreiterInside> registration(
    BrngNiederreiter, ROUTINES(Niederr),
    {.seedCount = 10498, .includesZero = false, .isSound = [](const StreamHeader* stream) {
       return isSound(state<QrngState>(stream),
                      __eboSearchChunk(stream, chunkNiederreiter) ? INT32_MAX : mostInside);
     }});
