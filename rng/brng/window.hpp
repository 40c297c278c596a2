// Generators whose state is a window of the last words of their sequence, from which the next follow.
//
//   struct Generator : Window<N> {
//     void renew(int count);                     the next `count` words take the place of the oldest ones
//     std::uint32_t finish(std::uint32_t word);  what is handed out for a word
//   };
#pragma once

#include "rng/brng/generator.hpp"

namespace rng {

template <int N>
struct Window {
  static constexpr int length = N;
  std::uint32_t words[N];  // the oldest first
  std::int32_t index;      // how many of them are handed out

  bool isSound() const { return index >= 0 && index <= N; }
  const std::uint32_t* atHand(std::int32_t n) {
    return n <= N - index ? words + std::exchange(index, index + n) : nullptr;
  }
};

// Up to a window's length of words, the window is renewed when it is used up. After more than that, it
// holds the last words handed out. Saved streams depend on this.
template <class G, class Out>
void runWindow(G& g, std::int64_t n, Out& out) {
  constexpr int length = G::length;
  const auto finish = [&g](std::uint32_t word) { return g.finish(word); };
  const auto handOut = [&](std::int64_t count) {
    out(g.words + g.index, count, finish);
    g.index += count;
    n -= count;
  };
  const bool endsWithLast = n > length;
  while (n > length - g.index) {
    handOut(length - g.index);
    if (endsWithLast && n < length) {
      g.renew(n);
      out(g.words, n, finish);
      std::rotate(g.words, g.words + n, g.words + length);
      return;
    }
    g.renew(length);
    g.index = 0;
  }
  handOut(n);
}

// The seeding that Mersenne Twisters share: every word of the key stirs the whole window.
template <int N>
void seedByArray(Window<N>& window, Words key) {
  static constexpr std::uint32_t one = 1;
  if (key.empty()) key = Words(&one, 1);
  std::uint32_t* const w = window.words;
  w[0] = 19650218;
  for (int i = 1; i < N; ++i) w[i] = 1812433253 * (w[i - 1] ^ w[i - 1] >> 30) + i;
  int i = 1;
  const auto stir = [&](std::uint32_t factor, std::uint32_t addend) {
    w[i] = (w[i] ^ (w[i - 1] ^ w[i - 1] >> 30) * factor) + addend;
    if (++i == N) {
      w[0] = w[N - 1];
      i = 1;
    }
  };
  for (std::size_t j = 0, times = std::max<std::size_t>(N, key.size()); j < times; ++j)
    stir(1664525, key[j % key.size()] + j % key.size());
  for (int times = N - 1; times > 0; --times) stir(1566083941, -i);
  w[0] = 0x80000000;
  window.index = N;
}

// --- For jumps: a window as a ring, whose oldest word is the one at the index ---

inline void clearRing(StreamHeader* ring) { state<Window<624>>(ring) = {}; }
inline void copyRing(StreamHeader* to, const StreamHeader* from, std::int32_t) {
  state<Window<624>>(to) = state<Window<624>>(from);
}
inline void addRing(StreamHeader* to, const StreamHeader* from, std::int32_t) {
  Window<624>& sum = state<Window<624>>(to);
  const Window<624>& addend = state<Window<624>>(from);
  for (int i = 0, length; i < 624; i += length) {
    const int k = (sum.index + i) % 624, l = (addend.index + i) % 624;
    length = std::min(624 - std::max(k, l), 624 - i);
    for (int j = 0; j < length; ++j) sum.words[k + j] ^= addend.words[l + j];
  }
}
// Into the stream's own order, with every word handed out.
inline void unrollRing(StreamHeader* stream, const StreamHeader* ring) {
  const Window<624>& from = state<Window<624>>(ring);
  Window<624>& to = state<Window<624>>(stream);
  std::rotate_copy(from.words, from.words + from.index % 624, from.words + 624, to.words);
  to.index = 624;
}

}  // namespace rng
