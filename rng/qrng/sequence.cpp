/*
 * Starts a quasi-random sequence and moves it to other places. A point is the XOR of the direction
 * numbers that the Gray code of its index picks, so a jump of any length takes at most 32 steps
 * per component. The state holds the index of the current point, how many of its components are
 * still to be delivered, and the selected component or -1.
 */
#include "rng/qrng/sequence.hpp"

#include <bit>
#include <cstring>

namespace rng {
namespace {

constexpr std::uint32_t lastIndex = 0xFFFFFFFF;

// The difference of two points in one component.
std::uint32_t difference(const std::uint32_t* numbers, std::uint32_t from, std::uint32_t to) {
  std::uint32_t sum = 0;
  // Each turn clears the lowest set bit. From 1 to 3 the Gray code goes from 01 to 10, so numbers
  // 0 and 1 are summed.
  for (std::uint32_t gray = grayDifference(from, to); gray != 0; gray &= gray - 1)
    sum ^= numbers[std::countr_zero(gray)];
  return sum;
}

}  // namespace

void Sequence::start() const {
  for (std::int64_t d = 0; d < state.dimension; ++d) {
    // This is point 1; point 0, all zeros, is left out.
    point[d] = numbersOf(d)[0];
    for (std::int64_t k = 0; rows && k < 32; ++k) rows[k * width + d] = numbersOf(d)[k];
  }
  state.index = 1;
  state.selected = -1;
  state.left = 0;
}

// Only the selected component moves on from then; the others keep the place where they are left.
std::int32_t Sequence::select(std::int32_t streams, std::uint32_t component) const {
  if (streams != 0x7FFFFFFF || component >= static_cast<std::uint32_t>(state.dimension))
    return RngStatusNoLeapfrog;
  if (component == static_cast<std::uint32_t>(state.selected)) return 0;
  // With 5 components and 2 left, components 0 to 2 are out, and 3 and 4 still belong to the
  // current point.
  const bool isOut = state.selected == -1 && state.left > 0 && component < state.dimension - state.left;
  if (isOut || state.selected != -1) {
    if (state.index == lastIndex) return RngStatusPeriodElapsed;
    // Computed from point 0, because a component that wasn't selected may have stayed at an older
    // index.
    point[component] = difference(numbersOf(component), 0, ++state.index);
  }
  state.left = 0;
  state.selected = static_cast<std::int32_t>(component);
  return 0;
}

// The count is one of numbers, as many to a point as it has components.
std::int32_t Sequence::skipAhead(std::int32_t words, const std::uint32_t* params) const {
  std::uint64_t count;
  if (words <= 0) return RngStatusNoSkipAhead;
  std::memcpy(&count, params, sizeof count);
  const std::uint64_t dimension = state.dimension;
  // The first test also keeps the sum in the second from overflowing.
  if (count / dimension >= lastIndex || state.index + count / dimension >= lastIndex)
    return RngStatusNoSkipAhead;
  if (state.left > count) {
    state.left -= static_cast<std::uint32_t>(count);
    return 0;
  }
  // With 5 components, 2 left and a count of 9, 3 + 9 = 12 moves 2 points on and leaves 3.
  const std::uint64_t taken = state.left > 0 ? dimension - state.left : 0;  // of the current point
  const std::uint32_t to = static_cast<std::uint32_t>(state.index + (taken + count) / dimension);
  // The old index is needed here, so it changes only afterwards.
  for (std::int64_t d = 0; d < state.dimension; ++d) point[d] ^= difference(numbersOf(d), state.index, to);
  state.index = to;
  const std::uint64_t begun = (taken + count) % dimension;
  state.left = static_cast<std::uint32_t>(begun > 0 ? dimension - begun : 0);
  return 0;
}

std::int32_t builtInDimension(Words seeds, std::int32_t most) {
  const std::int32_t wanted = seeds.empty() ? 1 : static_cast<std::int32_t>(seeds[0]);
  return wanted >= 1 && wanted <= most ? wanted : 1;
}

bool isSound(const QrngState& s, std::int32_t most) {
  return s.dimension >= 1 && s.dimension <= most && s.selected >= -1 && s.selected < s.dimension &&
         s.left < static_cast<std::uint32_t>(s.dimension);
}

std::int32_t moveSequence(const Sequence& sequence, std::int32_t method, std::int32_t n,
                          const std::uint32_t* params) {
  if (!sequence.isComplete()) return RngStatusNoMemory;
  switch (method) {
    case InitStreamLeapfrog:
      return sequence.select(n, params[0]);
    case InitStreamSkipAhead:
      return sequence.skipAhead(n, params);
    case InitStreamSkipAheadEx:
      return RngStatusNoSkipAheadEx;
    default:
      return RngStatusBadMethod;
  }
}

}  // namespace rng
