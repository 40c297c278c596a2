// Quasi-random sequences: points that fill the unit cube evenly.
//
// Every dimension has 32 direction numbers. Component d of point n is the sum over GF(2) of those whose
// bits are set in the Gray code n ^ n >> 1. The codes of neighbours differ in one bit, so that a single
// number leads from each point to the next. Point 0, all zeros, is left out.
#pragma once
#include "rng/brng/generator.hpp"

namespace rng {

struct QrngState {
  std::uint32_t index;  // of the current point
  std::int32_t dimension;
  std::int32_t selected;  // the one component that is handed out, or -1 for all
  std::uint32_t left;     // components of the current point still to come, when it is begun
  std::uint32_t unused[8];
};

// The bits in which the Gray codes of two points differ.
inline std::uint32_t grayDifference(std::uint32_t from, std::uint32_t to) {
  return (from ^ from >> 1) ^ (to ^ to >> 1);
}

// Where a stream's data is: behind its state, or in its buffers when there is more than fits there.
struct Sequence {
  QrngState& state;
  std::uint32_t* point;
  std::uint32_t* numbers;  // number k of dimension d is numbers[d * spacing + k]
  std::int32_t spacing;
  std::uint32_t* rows;  // the same turned round, rows[k * width + d]; may be missing
  std::int32_t width;

  // After a copy that ran out of memory a stream lacks the buffers that its dimensions need.
  bool isComplete() const { return numbers; }
  std::uint32_t* numbersOf(std::int64_t d) const { return numbers + d * spacing; }

  // To be called when all direction numbers are there.
  void start() const;
  std::int32_t select(std::int32_t streams, std::uint32_t component) const;
  std::int32_t skipAhead(std::int32_t words, const std::uint32_t* count) const;

  template <int most, int width, int padding>
  struct Inside {
    QrngState state;
    std::uint32_t point[width], numbers[most][33], unused[padding], rows[32][width];

    Sequence view() {
      return {state, point, state.dimension <= most ? numbers[0] : nullptr, 33, rows[0], width};
    }
  };
};
using SobolInside = Sequence::Inside<40, 48, 8>;
using NiederreiterInside = Sequence::Inside<318, 320, 2>;
static_assert(sizeof(SobolInside) + 16 == 11712 && sizeof(NiederreiterInside) + 16 == 84288);

Sequence sobolSequence(StreamHeader* stream);
Sequence niederreiterSequence(StreamHeader* stream);

// The one number of a short request, or 1 when it is none from 1 to `most`.
std::int32_t builtInDimension(Words seeds, std::int32_t most);
// Whether the state fits data for up to `most` dimensions.
bool isSound(const QrngState& state, std::int32_t most);

// The methods of an InitStream routine, but for the seeding.
std::int32_t moveSequence(const Sequence& sequence, std::int32_t method, std::int32_t n,
                          const std::uint32_t* params);

}  // namespace rng
