// SFMT19937, the Mersenne Twister for vectors: the window moves on by words of 128 bits, and each is
// handed out as four of 32. A call that ends inside such a word leaves the rest of it for the next.
#include "rng/brng/sfmt_recursion.hpp"
#include "rng/brng/window.hpp"
#include "tables/twisters.hpp"

namespace rng {
namespace {

struct Sfmt19937 : Window<624> {
  std::uint32_t leftover[3];
  std::int32_t position, count;  // leftover[position .. count-1] come before the window's next word

  void renew(int wanted) {
    __m128i* const w = reinterpret_cast<__m128i*>(words);
    __m128i w154 = w[154], w155 = w[155];
    const auto next = [&](int k, int k122) {
      const __m128i last = w155;
      w155 = w[k] = sfmtNext(w[k], w[k122], w154, w155);
      w154 = last;
    };
    for (int k = 0; k < std::min(wanted / 4, 34); ++k) next(k, k + 122);
    for (int k = 34; k < wanted / 4; ++k) next(k, k - 34);
  }
  static std::uint32_t finish(std::uint32_t word) { return word; }

  template <class Out>
  void run(std::int64_t n, Out& out) {
    const std::int64_t ready = std::min<std::int64_t>(n, count - position);
    out(leftover + position, ready);
    position += static_cast<std::int32_t>(ready);
    n -= ready;
    const int surplus = -n & 3;
    auto wanted = [&](const std::uint32_t* from, std::int64_t length, auto) {
      length = std::min(n, length);
      out(from, length);
      n -= length;
    };
    runWindow(*this, n + surplus, wanted);
    if (surplus != 0) leave(words + index - surplus, surplus);
  }
  const std::uint32_t* atHand(std::int32_t n) {
    return n <= count - position ? leftover + std::exchange(position, position + n) : nullptr;
  }
  void leave(const std::uint32_t* rest, int length) {
    std::copy_n(rest, length, leftover);
    position = 0;
    count = length;
  }

  void seed(Words key);
  std::int32_t skipAhead(std::uint64_t steps);

  bool isSound() const {
    return Window::isSound() && index % 4 == 0 && position >= 0 && position <= count && count <= 3;
  }
};

void Sfmt19937::seed(Words key) {
  static constexpr std::uint32_t one = 1;
  if (key.empty()) key = Words(&one, 1);
  std::fill(words, words + 624, 0x8B8B8B8B);
  std::uint32_t i = 0;
  const auto word = [&](std::uint32_t ahead) -> std::uint32_t& { return words[(i + ahead) % 624]; };
  const auto add = [&](std::uint32_t addend) {
    std::uint32_t r = word(0) ^ word(306) ^ word(623);
    r = (r ^ r >> 27) * 1664525;
    word(306) += r;
    r += addend;
    word(317) += r;
    word(0) = r;
    i = (i + 1) % 624;
  };
  const std::size_t times = std::max<std::size_t>(key.size() + 1, 624) - 1;
  add(key.size());
  for (std::size_t j = 0; j < times; ++j) add(i + (j < key.size() ? key[j] : 0));
  for (int j = 0; j < 624; ++j) {
    std::uint32_t r = word(0) + word(306) + word(623);
    r = (r ^ r >> 27) * 1566083941;
    word(306) ^= r;
    r -= i;
    word(317) ^= r;
    word(0) = r;
    i = (i + 1) % 624;
  }
  // Of the two halves of all states, only one has the full period for certain.
  if (__builtin_parity((words[0] & 1) ^ (words[3] & 0x13C9E684)) == 0) words[0] ^= 1;
  index = 624;
  position = count = 0;
}

void step(StreamHeader* ring) {
  Sfmt19937& s = state<Sfmt19937>(ring);
  __m128i* const w = reinterpret_cast<__m128i*>(s.words);
  const int k = s.index / 4 % 156;
  w[k] = sfmtNext(w[k], w[(k + 122) % 156], w[(k + 154) % 156], w[(k + 155) % 156]);
  s.index = 4 * k + 4;
}

// The jump goes by words of 128 bits; `beyond` words of the last one are passed over as well.
std::int32_t prepare(StreamHeader* stream, std::uint64_t* count, std::uint32_t* beyond) {
  Sfmt19937& s = state<Sfmt19937>(stream);
  const std::uint64_t ready = s.count - s.position, left = ready + 624 - s.index;
  if (*count <= left) {
    auto discard = [](auto...) {};
    s.run(*count, discard);
    return 0;
  }
  s.position = s.count;
  s.index = 624;
  *beyond = (*count - left) % 4;
  *count = (*count - left + 3) / 4;
  return 1;
}

void finishJump(StreamHeader* stream, const StreamHeader* ring, std::uint32_t beyond) {
  unrollRing(stream, ring);
  Sfmt19937& s = state<Sfmt19937>(stream);
  if (beyond != 0) s.leave(s.words + 620 + beyond, 4 - beyond);
}

std::int32_t Sfmt19937::skipAhead(std::uint64_t steps) {
  if (steps >> 63 != 0) return RngStatusNoSkipAhead;
  const auto jump = steps < 19968 ? __ebo_SkipAheadHorner : __ebo_SkipAheadSWin;
  return jump(streamOf(this), clearRing, addRing, copyRing, step, finishJump, prepare, steps, 624, 19968,
              streamBytes<Sfmt19937>, std::size(sfmt19937Polynomial), sfmt19937Polynomial);
}

// The interval's middle and width are rounded to floats once, at the end.
struct FromSignedOnce : FromSigned<float> {
  FromSignedOnce(float a, float b) : FromSigned<float>(a, b) {
    const FromSigned<double> exact(a, b);
    scale = static_cast<float>(exact.scale);
    shift = static_cast<float>(exact.shift);
  }
};

}  // namespace
}  // namespace rng

using namespace rng;

GENERATOR(SFMT19937, BrngSFMT19937, Sfmt19937, FromSigned<double>, FromSignedOnce, .seedCount = 625,
          .hasRandomBits = true)
