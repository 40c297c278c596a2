// Powers of x modulo a polynomial P over GF(2). The coefficient of x^i is bit i % 64 of word i / 64.
#pragma once
#include <bit>
#include <cstring>
#include <span>

#include "common/memory.hpp"
#include "rng/brng/generator.hpp"

namespace rng {

class Remainders {
 public:
  // P has the given exponents, the last of which is its degree.
  Remainders(std::int64_t degree, std::span<const std::uint32_t> terms)
      : degree_(degree), words_((degree + 63) / 64), terms_(terms), value_(2 * words_ + 1) {}

  // x^count, or null when there is no memory.
  const std::uint64_t* power(std::uint64_t count) {
    if (!value_) return nullptr;
    // The leading bits of the count make a power that needs no reduction.
    int rest = 0;
    while (count >> rest >= static_cast<std::uint64_t>(degree_)) ++rest;
    std::memset(value_.data(), 0, (2 * words_ + 1) * sizeof(std::uint64_t));
    value_[(count >> rest) / 64] = std::uint64_t{1} << (count >> rest) % 64;
    while (rest-- > 0)
      if (!square(count >> rest & 1)) return nullptr;
    return value_.data();
  }

  // The last result squared, and times x if wanted.
  const std::uint64_t* square(bool timesX) {
    if (!rows_ && !makeRows()) return nullptr;
    // Squaring moves the coefficient of x^i to x^(2i).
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
    reduce(reinterpret_cast<std::uint8_t*>(value_.data()));
    return value_.data();
  }

 private:
  std::uint64_t* row(int c) const { return rows_.data() + c * words_; }

  // Row c holds c x^degree mod P for the polynomials c of degree below 8.
  bool makeRows() {
    rows_ = Buffer<std::uint64_t>(256 * words_);
    if (!rows_) return false;
    std::memset(rows_.data(), 0, 256 * words_ * sizeof(std::uint64_t));
    for (const std::uint32_t e : terms_.first(terms_.size() - 1))
      row(1)[e / 64] |= std::uint64_t{1} << e % 64;
    for (int c = 2; c < 256; ++c) {
      const int top = std::bit_floor(static_cast<unsigned>(c));
      if (c == top) {
        timesX(row(c / 2), row(c));
      } else {
        for (std::int64_t i = 0; i < words_; ++i) row(c)[i] = row(top)[i] ^ row(c - top)[i];
      }
    }
    return true;
  }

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
  std::span<const std::uint32_t> terms_;
  Buffer<std::uint64_t> rows_, value_;
};

}  // namespace rng
