// Long jumps of generators whose state s moves by a linear map A over GF(2).
//
// With P the characteristic polynomial of A, A^k s = q(A) s for q = x^k mod P. So a jump of any length
// takes one remainder, and as many steps as P has degrees.
#include <bit>
#include <cstring>

#include "common/memory.hpp"
#include "rng/brng/generator.hpp"

namespace {

// Polynomials over GF(2) modulo P: the coefficient of x^i is bit i % 64 of word i / 64.
class Remainders {
 public:
  Remainders(std::int64_t degree, std::span<const std::uint32_t> terms)
      : degree_(degree), words_((degree + 63) / 64), rows_(256 * words_), value_(2 * words_ + 1) {
    if (!*this) return;
    // Row c holds c x^degree mod P for the polynomials c of degree below 8.
    std::memset(rows_.data(), 0, 256 * words_ * sizeof(std::uint64_t));
    for (const std::uint32_t e : terms.first(terms.size() - 1)) row(1)[e / 64] |= std::uint64_t{1} << e % 64;
    for (int c = 2; c < 256; ++c) {
      const int top = std::bit_floor(static_cast<unsigned>(c));
      if (c == top) {
        timesX(row(c / 2), row(c));
      } else {
        for (std::int64_t i = 0; i < words_; ++i) row(c)[i] = row(top)[i] ^ row(c - top)[i];
      }
    }
  }
  explicit operator bool() const { return rows_ && value_; }

  const std::uint64_t* power(std::uint64_t count) {
    // The leading bits of the count make a power that needs no reduction.
    int rest = 0;
    while (count >> rest >= static_cast<std::uint64_t>(degree_)) ++rest;
    std::memset(value_.data(), 0, (2 * words_ + 1) * sizeof(std::uint64_t));
    value_[(count >> rest) / 64] = std::uint64_t{1} << (count >> rest) % 64;
    while (rest-- > 0) {
      square(count >> rest & 1);
      reduce(reinterpret_cast<std::uint8_t*>(value_.data()));
    }
    return value_.data();
  }

 private:
  std::uint64_t* row(int c) const { return rows_.data() + c * words_; }

  void timesX(const std::uint64_t* from, std::uint64_t* to) const {
    std::uint64_t carry = 0;
    for (std::int64_t i = 0; i < words_; ++i) {
      to[i] = from[i] << 1 | carry;
      carry = from[i] >> 63;
    }
    const int top = degree_ % 64;
    if (top == 0 ? carry : to[words_ - 1] >> top & 1) {
      if (top != 0) to[words_ - 1] ^= std::uint64_t{1} << top;
      for (std::int64_t i = 0; i < words_; ++i) to[i] ^= row(1)[i];
    }
  }

  // Squaring moves the coefficient of x^i to x^(2i); then times x, if wanted.
  void square(int timesX) {
    const auto spread = [](std::uint64_t x) {
      x = (x | x << 16) & 0x0000FFFF0000FFFF;
      x = (x | x << 8) & 0x00FF00FF00FF00FF;
      x = (x | x << 4) & 0x0F0F0F0F0F0F0F0F;
      x = (x | x << 2) & 0x3333333333333333;
      return (x | x << 1) & 0x5555555555555555;
    };
    for (std::int64_t i = words_; i-- > 0;) {
      const std::uint64_t word = value_[i];
      value_[2 * i + 1] = spread(word >> 32) << timesX;
      value_[2 * i] = spread(word & 0xFFFFFFFF) << timesX;
    }
  }

  // Eight coefficients at a time, from the highest: c x^(degree + 8 k) is replaced by row c times x^(8 k).
  WIDEST void reduce(std::uint8_t* value) {
    const std::int64_t rowBytes = words_ * 8;
    for (std::int64_t k = degree_ / 8; k >= 0; --k) {
      std::uint16_t bits;
      std::memcpy(&bits, value + degree_ / 8 + k, sizeof bits);
      const int shift = degree_ % 8, c = bits >> shift & 0xFF;
      bits ^= c << shift;
      std::memcpy(value + degree_ / 8 + k, &bits, sizeof bits);
      const auto* const replacement = reinterpret_cast<const std::uint8_t*>(row(c));
      for (std::int64_t i = 0; i < rowBytes; ++i) value[k + i] ^= replacement[i];
    }
  }

  std::int64_t degree_, words_;
  Buffer<std::uint64_t> rows_, value_;
};

struct Polynomial {
  const std::uint64_t* words;
  bool operator[](std::int64_t i) const { return words[i / 64] >> i % 64 & 1; }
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
  if (!work || !remainders) return RngStatusNoMemory;
  const Polynomial q{remainders.power(steps)};
  std::int64_t top = degree - 1;
  while (!q[top]) --top;
  const auto states = [&](int i) { return reinterpret_cast<StreamHeader*>(work.data() + i * space); };
  finish(stream, evaluate(q, top, states), carry);
  return 0;
}

}  // namespace

std::int32_t __eboPolyRem(std::uint64_t count, std::int64_t degree, std::int32_t termCount,
                          const std::uint32_t* terms, std::int32_t polyWords, std::uint64_t* remainder) {
  Remainders remainders(degree, Words(terms, termCount));
  if (!remainders) return RngStatusNoMemory;
  std::memcpy(remainder, remainders.power(count), polyWords * sizeof(std::uint32_t));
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
