// Counter-based generators: the sequence is cipher(key, counter), cipher(key, counter + 1), ..., four
// words each. So a stream moves ahead by any count at once.
//
//   struct Cipher {
//     static constexpr int keyWords;
//     static constexpr bool endsWithNext;  after whole blocks the state holds the next one, not the last
//     static Block block(const std::uint32_t* key, Counter counter);
//     static void blocks(const std::uint32_t* key, Counter counter, std::uint32_t* r, int count);
//   };
//
// Saved streams have settled endsWithNext for each cipher. Cipher::blocks() may write up to the next multiple
// of blocksAtOnce, and need not think of a carry from the counter's lowest word.
#pragma once
#include "rng/brng/generator.hpp"

namespace rng {

using Counter = unsigned __int128;
struct Block {
  std::uint32_t words[4];
};
constexpr int blocksAtOnce = 32;

template <class Cipher>
struct CounterGenerator {
  std::uint32_t keyAndCounter[Cipher::keyWords + 4];  // the counter is that of the block after `buffer`
  std::uint32_t remaining;                            // words at the end of `buffer`, still to be handed out
  Block buffer;
  std::uint32_t unused;

  void seed(Words seeds) {
    *this = {};
    std::copy_n(seeds.begin(), std::min(seeds.size(), std::size(keyAndCounter)), keyAndCounter);
  }
  bool isSound() const { return remaining <= 4; }

  std::int32_t skipAhead(std::uint64_t count) {
    if (count <= remaining)
      remaining -= static_cast<std::uint32_t>(count);
    else
      pass((count - remaining) / 4, (count - remaining) % 4, Cipher::endsWithNext);
    return 0;
  }
  // The sequence has 2^130 words: three words of the count reach round it.
  std::int32_t skipAheadEx(std::span<const std::uint64_t> count) {
    const auto word = [&](std::size_t i) { return i < count.size() ? count[i] : 0; };
    Counter upper = word(1) | Counter{word(2)} << 64;
    if (upper == 0 && word(0) <= remaining) return skipAhead(word(0));
    if (word(0) < remaining) --upper;
    const std::uint64_t lower = word(0) - remaining;
    pass(upper << 62 | lower / 4, lower % 4, true);
    return 0;
  }

  const std::uint32_t* atHand(std::uint32_t n) {
    return n <= remaining ? buffer.words + 4 - std::exchange(remaining, remaining - n) : nullptr;
  }
  static std::uint32_t finish(std::uint32_t word) { return word; }

  template <class Out>
  void run(std::int64_t n, Out& out) {
    const std::int64_t ready = std::min<std::int64_t>(n, remaining);
    out(buffer.words + 4 - remaining, ready);
    remaining -= static_cast<std::uint32_t>(ready);
    n -= ready;
    if (n == 0) return;
    constexpr std::int64_t most = 8 * blocksAtOnce;
    alignas(64) std::uint32_t words[4 * most];
    for (std::int64_t done = 0, count; done < n / 4; done += count) {
      count = std::min(most, n / 4 - done);
      if constexpr (Out::keepsWords) {
        if (count == most) {  // straight into the caller's array
          encrypt(counter() + done, out.r, most);
          out.r += 4 * most;
          continue;
        }
      }
      encrypt(counter() + done, words, count);
      out(words, 4 * count);
    }
    pass(n / 4, n % 4, Cipher::endsWithNext);
    out(buffer.words, n % 4);
  }

 private:
  Counter counter() const {
    Counter c;
    std::memcpy(&c, keyAndCounter + Cipher::keyWords, sizeof c);
    return c;
  }
  void encrypt(Counter from, std::uint32_t* r, std::int64_t count) const {
    if (static_cast<std::uint32_t>(from) + std::uint64_t(count) <= UINT32_MAX)
      return Cipher::blocks(keyAndCounter, from, r, static_cast<int>(count));
    for (std::int64_t i = 0; i < count; ++i) {
      const Block block = Cipher::block(keyAndCounter, from + i);
      std::copy_n(block.words, 4, r + 4 * i);
    }
  }
  void pass(Counter blocks, std::uint32_t words, bool endsWithNext) {
    if (words == 0 && !endsWithNext) {
      --blocks;
      words = 4;
    }
    const Counter last = counter() + blocks, next = last + 1;
    buffer = Cipher::block(keyAndCounter, last);
    std::memcpy(keyAndCounter + Cipher::keyWords, &next, sizeof next);
    remaining = 4 - words;
  }
};

}  // namespace rng
