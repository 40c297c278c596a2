// The direction numbers of Sobol's sequence. Each dimension has a primitive polynomial over GF(2) of degree
// s, and s odd numbers m[k] < 2^(k+1) to begin with. Further ones follow from the polynomial's recurrence,
// and the direction numbers are m[k] / 2^(k+1) as fractions of 32 bits.
#include <bit>

#include "common/memory.hpp"
#include "rng/qrng/sequence.hpp"
#include "rng/stream/buffers.hpp"

namespace rng {
namespace {

// Also the limit for dimensions whose data lies inside the state. Anything that falls back on
// builtIn has to keep its dimension within this number, because d indexes the table directly.
constexpr std::int32_t mostInside = 40;

// Bit i of a polynomial is the coefficient of x^i. In dimension 0 all m[k] are 1.
struct Dimension {
  // The highest bit set gives the degree: 11 is binary 1011, x^3 + x + 1, of degree 3. With the
  // built-in polynomials just the first `degree` initial numbers are read, not the zeros behind
  // them.
  std::uint32_t polynomial, initial[8];
};
constexpr Dimension builtIn[mostInside] = {
    {2, {1}},
    {3, {1}},
    {7, {1, 1}},
    {11, {1, 3, 7}},
    {13, {1, 1, 5}},
    {19, {1, 3, 1, 1}},
    {25, {1, 1, 3, 7}},
    {37, {1, 3, 3, 9, 9}},
    {59, {1, 3, 7, 13, 3}},
    {47, {1, 1, 5, 11, 27}},
    {61, {1, 3, 5, 1, 15}},
    {55, {1, 1, 7, 3, 29}},
    {41, {1, 3, 7, 7, 21}},
    {67, {1, 1, 1, 9, 23, 37}},
    {97, {1, 3, 3, 5, 19, 33}},
    {91, {1, 1, 3, 13, 11, 7}},
    {109, {1, 1, 7, 13, 25, 5}},
    {103, {1, 3, 5, 11, 7, 11}},
    {115, {1, 1, 1, 3, 13, 39}},
    {131, {1, 3, 1, 15, 17, 63, 13}},
    {193, {1, 1, 5, 5, 1, 27, 33}},
    {137, {1, 3, 3, 3, 25, 17, 115}},
    {145, {1, 1, 3, 15, 29, 15, 41}},
    {143, {1, 3, 1, 7, 3, 23, 79}},
    {241, {1, 3, 7, 9, 31, 29, 17}},
    {157, {1, 1, 5, 13, 11, 3, 29}},
    {185, {1, 3, 1, 9, 5, 21, 119}},
    {167, {1, 1, 3, 1, 23, 13, 75}},
    {229, {1, 3, 3, 11, 27, 31, 73}},
    {171, {1, 1, 7, 7, 19, 25, 105}},
    {213, {1, 3, 5, 5, 21, 9, 7}},
    {191, {1, 1, 1, 15, 5, 49, 59}},
    {253, {1, 1, 1, 1, 1, 33, 65}},
    {203, {1, 3, 5, 15, 17, 19, 21}},
    {211, {1, 1, 7, 11, 13, 29, 3}},
    {239, {1, 3, 7, 5, 7, 11, 113}},
    {247, {1, 1, 5, 3, 15, 19, 61}},
    {285, {1, 3, 1, 1, 9, 27, 89, 7}},
    {369, {1, 1, 3, 7, 31, 15, 45, 23}},
    {299, {1, 3, 3, 9, 9, 25, 107, 39}},
};

// Extends the initial numbers to 32 and moves each to the top of its word. The degree must be from
// 1 to 31; readOwnData checks this for the caller's polynomials. Polynomial 7 with initial numbers
// 1, 1 gives m[2] = 1 ^ 1 << 2 ^ 1 << 1 = 7 and m[3] = 1 ^ 1 << 2 ^ 7 << 1 = 11, so numbers[2] is
// 7 << 29 = 0xe0000000.
void makeNumbers(std::uint32_t polynomial, const std::uint32_t* initial, std::uint32_t* numbers) {
  const int degree = std::bit_width(polynomial) - 1;
  std::uint32_t m[32];
  std::copy_n(initial, degree, m);
  for (int k = degree; k < 32; ++k) {
    // This term alone is unshifted. Those added below move up by at least one bit, so odd initial
    // numbers make every further m[k] odd.
    m[k] = m[k - degree];
    for (int i = 0; i < degree; ++i)
      if (polynomial >> i & 1) m[k] ^= m[k - degree + i] << (degree - i);
  }
  // As m[k] is below 2^(k+1), no bit is lost here, and the lowest bit of an odd m[k] lands on bit
  // 31 - k.
  for (int k = 0; k < 32; ++k) numbers[k] = m[k] << (31 - k);
}

// The caller's own data, or what of it there is.
struct Data {
  std::int32_t dimension, first = 0;  // first: the dimension that the caller's data begins with
  // These point into the caller's seeds and hold only while seeding. Where polynomials or initial
  // is null, the built-in table serves.
  const std::uint32_t *directionNumbers = nullptr, *polynomials = nullptr, *initial = nullptr;
  std::int64_t length = 8;  // of a row of initial numbers

  std::uint32_t polynomial(std::int32_t d) const {
    return polynomials && d >= first ? polynomials[d - first] : builtIn[d].polynomial;
  }
  // With first = 1 and length = 5, dimension 3 has its row at initial + 10, while dimension 0
  // keeps its built-in number.
  const std::uint32_t* initialNumbers(std::int32_t d) const {
    return initial && d >= first ? initial + (d - first) * length : builtIn[d].initial;
  }
  int degree(std::int32_t d) const { return std::bit_width(polynomial(d)) - 1; }
};

// Expects the dimension, a 1, the kind, and then the data: polynomials first, then the row length
// and the rows of initial numbers. On false `data` may be half filled, so that the caller must
// reset it. Words left over at the end are ignored.
bool readOwnData(Words seeds, Data& data) {
  if (seeds.size() < 4 || static_cast<std::int32_t>(seeds[0]) <= 0 || seeds[1] != 1) return false;
  const std::uint32_t kind = seeds[2];
  data.dimension = seeds[0];
  Words rest = seeds.subspan(3);
  // Takes the next words, if there are so many.
  const auto take = [&](std::uint64_t count, const std::uint32_t*& words) {
    // The count has 64 bits, so that 32 numbers for each of very many dimensions can't wrap round
    // and pass.
    if (count > rest.size()) return false;
    words = rest.data();
    rest = rest.subspan(count);
    return true;
  };
  if (kind == QRNG_KIND_DIRECTION_NUMBERS) return take(32 * std::uint64_t{seeds[0]}, data.directionNumbers);
  const bool isAll = kind == QRNG_KIND_POLYNOMIALS_AND_INITIAL_ALL;
  if (kind < QRNG_KIND_POLYNOMIALS || (kind > QRNG_KIND_POLYNOMIALS_AND_INITIAL && !isAll)) return false;
  // With just one of the two given, the other comes from builtIn, which ends at mostInside.
  if (kind < QRNG_KIND_POLYNOMIALS_AND_INITIAL && data.dimension > mostInside) return false;
  // Unless the kind is the "all" one, the caller's data begins with dimension 1. For 3 dimensions
  // that makes 2 polynomials and 2 rows.
  data.first = isAll ? 0 : 1;
  const std::uint64_t count = data.dimension - data.first;
  if (kind & QRNG_KIND_POLYNOMIALS && !take(count, data.polynomials)) return false;
  if (kind & QRNG_KIND_INITIAL_NUMBERS) {
    if (rest.empty()) return false;
    data.length = rest[0];
    rest = rest.subspan(1);
    if (!take(count * data.length, data.initial)) return false;
  }
  // A degree below 1 would leave makeNumbers nothing to start from, and one above the row length
  // would make it read into the next row or past the end.
  for (std::int32_t d = data.first; d < data.dimension; ++d)
    if (data.degree(d) < 1 || (data.initial && data.degree(d) > data.length)) return false;
  return true;
}

// The buffer with the direction numbers holds the rows behind them, each a multiple of 16 words long.
std::int64_t numbersBytes(std::int64_t dimension) {
  // Images hold this size and numbersCheck wants it exactly, so a changed formula would refuse
  // saved streams. For 41 dimensions it is 4 * (2624 + 32 * 28) = 14080 bytes. The rows as
  // sobolSequence lays them out must fit in it.
  return 4 * (64 * dimension + 32 * (64 - 4 * dimension % 64));
}

// The dimension can be relied on to be loaded here, since an image's state is read before its
// buffers.
const BufferCheck numbersCheck(chunkSobolNumbers, [](const StreamHeader* stream, std::uint32_t size) {
  return size == numbersBytes(state<QrngState>(stream).dimension);
});
const BufferCheck pointCheck(chunkSobolPoint, [](const StreamHeader* stream, std::uint32_t size) {
  return size == 4 * std::int64_t{state<QrngState>(stream).dimension};
});

// Buffers of an earlier seeding go first, or sobolSequence would find them and use them for the
// new dimension.
std::int32_t seed(StreamHeader* stream, Words seeds) {
  __eboDeleteChunksById(stream, chunkSobolNumbers);
  __eboDeleteChunksById(stream, chunkSobolPoint);
  Data data;
  if (!readOwnData(seeds, data)) {
    // Drops whatever readOwnData took before it gave up, so that everything below comes from the
    // built-in table.
    data = {};
    data.dimension = builtInDimension(seeds, mostInside);
  }
  // If a buffer can't be had, the stream is left with a dimension that fits inside the state.
  state<QrngState>(stream).dimension = 1;  // until there is memory for more
  // Such data may have any number of dimensions and goes to buffers even when there are few. In
  // all other cases the dimension is at most mostInside.
  if (data.directionNumbers || (data.polynomials && data.initial)) {
    std::int32_t status = addBuffer(stream, chunkSobolNumbers, numbersBytes(data.dimension), true);
    if (status == 0) status = addBuffer(stream, chunkSobolPoint, 4 * std::int64_t{data.dimension}, false);
    if (status != 0) return status;
  }
  // Must be set before sobolSequence is called, which derives the place and width of the rows from
  // it.
  state<QrngState>(stream).dimension = data.dimension;
  const Sequence sequence = sobolSequence(stream);
  for (std::int32_t d = 0; d < data.dimension; ++d) {
    if (data.directionNumbers)
      std::copy_n(data.directionNumbers + 32 * std::int64_t{d}, 32, sequence.numbersOf(d));
    else if (data.degree(d) <= data.length)
      makeNumbers(data.polynomial(d), data.initialNumbers(d), sequence.numbersOf(d));
    else
      return RngStatusBadArgument;  // the caller's polynomial is too long for the built-in initial numbers
  }
  sequence.start();
  return 0;
}

}  // namespace

// Uses the buffers only when both are there, and the arrays inside the state otherwise. The row
// width is rounded up to a multiple of 16 that is above the dimension: 41 gives 48, and 48 gives
// 64.
Sequence sobolSequence(StreamHeader* stream) {
  auto& inside = state<SobolInside>(stream);
  auto* const numbers = static_cast<std::uint32_t*>(__eboSearchChunk(stream, chunkSobolNumbers));
  auto* const point = static_cast<std::uint32_t*>(__eboSearchChunk(stream, chunkSobolPoint));
  if (!numbers || !point) return inside.view();
  const std::int32_t dimension = inside.state.dimension;
  return {inside.state,
          point,
          numbers,
          32,
          numbers + 32 * std::int64_t{dimension},
          dimension - dimension % 16 + 16};
}

}  // namespace rng

using namespace rng;

std::int32_t __eboBRngSobolInitStream(std::int32_t method, StreamHeader* stream, std::int32_t n,
                                      const std::uint32_t* params) {
  // A negative n counts as no seeds at all, which leads to the built-in numbers.
  if (method == InitStreamSeed) return seed(stream, Words(params, std::max(n, 0)));
  return moveSequence(sobolSequence(stream), method, n, params);
}
const Registration<SobolInside> registration(
    BrngSobol, ROUTINES(Sobol),
    {.seedCount = 2604, .includesZero = false, .isSound = [](const StreamHeader* stream) {
       // The same condition as in sobolSequence: without both buffers the arrays inside are used,
       // and these end at mostInside.
       const bool inBuffers =
           __eboSearchChunk(stream, chunkSobolNumbers) && __eboSearchChunk(stream, chunkSobolPoint);
       return isSound(state<QrngState>(stream), inBuffers ? INT32_MAX : mostInside);
     }});
