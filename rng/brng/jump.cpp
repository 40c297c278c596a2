// Long jumps of generators whose state s moves by a linear map A over GF(2).
//
// With P the characteristic polynomial of A, A^k s = q(A) s for q = x^k mod P. So a jump of any length
// takes one remainder, and as many steps as P has degrees.
#include "common/memory.hpp"
#include "rng/brng/generator.hpp"
#include "rng/brng/remainders.hpp"

namespace rng {
namespace {

struct Polynomial {
  const std::uint64_t* words;
  bool operator[](std::int64_t i) const { return words[i / 64] >> i % 64 & 1; }
  std::int64_t degree(std::int64_t atMost) const {
    std::int64_t word = atMost / 64;
    while (words[word] == 0) --word;
    return 64 * word + std::bit_width(words[word]) - 1;
  }
};

// Replaces the stream's state s by q(A) s, which evaluate(q, the degree of q, states) answers in one of the
// `count` work states.
template <class Evaluate>
std::int32_t jump(StreamHeader* stream, JumpFinish finish, JumpPrepare prepare, std::uint64_t steps,
                  std::int32_t degree, Words terms, std::int32_t stateBytes, int count, Evaluate evaluate) {
  std::uint32_t carry = 0;
  if (steps == 0 || prepare(stream, &steps, &carry) == 0) return 0;
  const std::int64_t space = (stateBytes + memoryAlignment - 1) / memoryAlignment * memoryAlignment;
  const Buffer<char> work(count * space);
  Remainders remainders(degree, terms);
  const Polynomial q{remainders.power(steps)};
  if (!work || !q.words) return RngStatusNoMemory;
  const auto states = [&](int i) { return reinterpret_cast<StreamHeader*>(work.data() + i * space); };
  finish(stream, evaluate(q, q.degree(degree), states), carry);
  return 0;
}

}  // namespace
}  // namespace rng

using namespace rng;

std::int32_t __eboPolyRem(std::uint64_t count, std::int64_t degree, std::int32_t termCount,
                          const std::uint32_t* terms, std::int32_t polyWords, std::uint64_t* remainder) {
  Remainders remainders(degree, Words(terms, termCount));
  const std::uint64_t* const power = remainders.power(count);
  if (!power) return RngStatusNoMemory;
  std::memcpy(remainder, power, polyWords * sizeof(std::uint32_t));
  return 0;
}

// Horner's scheme: a step for every degree, an addition for every coefficient.
std::int32_t __ebo_SkipAheadHorner(StreamHeader* stream, JumpClear, JumpCombine add, JumpCombine copy,
                                   JumpStep step, JumpFinish finish, JumpPrepare prepare, std::uint64_t count,
                                   std::int32_t, std::int32_t degree, std::int32_t stateBytes,
                                   std::int32_t termCount, const std::uint32_t* terms) {
  const auto evaluate = [&](Polynomial q, std::int64_t top, auto states) {
    StreamHeader* const result = states(0);
    copy(result, stream, 0);
    for (std::int64_t i = top; i-- > 0;) {
      step(result);
      if (q[i]) add(result, stream, 0);
    }
    return result;
  };
  return jump(stream, finish, prepare, count, degree, Words(terms, termCount), stateBytes, 1, evaluate);
}

// The same with one addition for eight coefficients: table(v) = (x^7 + v(x))(A) s for every polynomial v of
// degree below 7.
std::int32_t __ebo_SkipAheadSWin(StreamHeader* stream, JumpClear clear, JumpCombine add, JumpCombine copy,
                                 JumpStep step, JumpFinish finish, JumpPrepare prepare, std::uint64_t count,
                                 std::int32_t, std::int32_t degree, std::int32_t stateBytes,
                                 std::int32_t termCount, const std::uint32_t* terms) {
  const auto evaluate = [&](Polynomial q, std::int64_t top, auto states) {
    StreamHeader *const result = states(0), *const power = states(1);
    const auto table = [&](int v) { return states(2 + v); };
    copy(table(0), stream, 0);
    for (int i = 0; i < 7; ++i) step(table(0));
    copy(power, stream, 0);
    for (int bit = 1; bit < 128; bit *= 2, step(power))
      for (int v = 0; v < bit; ++v) {
        copy(table(bit + v), table(v), 0);
        add(table(bit + v), power, 0);
      }
    clear(result);
    for (std::int64_t i = top; i >= 0;) {
      if (i >= 7 && q[i]) {
        int v = 0;
        for (int j = 1; j < 8; ++j) v = 2 * v + q[i - j];
        for (int j = 0; j < 8; ++j) step(result);
        add(result, table(v), 0);
        i -= 8;
      } else {
        step(result);
        if (q[i]) add(result, stream, 0);
        --i;
      }
    }
    return result;
  };
  return jump(stream, finish, prepare, count, degree, Words(terms, termCount), stateBytes, 130, evaluate);
}
