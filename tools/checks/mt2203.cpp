// Checks the members of the MT2203 family: that every one has the full period 2^2203 - 1, that no two have
// the same recurrence, and how evenly their words fill the space.
#include <array>
#include <atomic>
#include <bitset>
#include <cstdio>
#include <set>
#include <thread>
#include <vector>

#include "rng/brng/remainders.hpp"

using namespace rng;

namespace {

constexpr int degree = 2203, length = 69;
constexpr int mostDistance = 790;  // without tempering it is 4586

struct Member {
  std::uint32_t matrix, mask1, mask2;
};
constexpr Member members[] = {
#include "rng/brng/mt2203_members.inc"
};

// --- The period ---

// The characteristic polynomial P, from T = t^69 + t^34 and U = t^68 + t^33 and the bits of the matrix:
// T^27 U^5 + sum of a[i] T^27 U^(4-i) for i < 5 + sum of a[i] T^(31-i) for i >= 5
std::vector<std::uint32_t> characteristicPolynomial(std::uint32_t matrix) {
  using Bits = std::bitset<degree + 1>;
  const auto times = [](Bits p, int e, int f, int count) {
    for (; count > 0; --count) p = p << e ^ p << f;
    return p;
  };
  Bits sum = times(times(1, 69, 34, 27), 68, 33, 5);
  for (int i = 0; i < 32; ++i)
    if (matrix >> i & 1) sum ^= i < 5 ? times(times(1, 69, 34, 27), 68, 33, 4 - i) : times(1, 69, 34, 31 - i);
  std::vector<std::uint32_t> exponents;
  for (int e = 0; e <= degree; ++e)
    if (sum[e]) exponents.push_back(e);
  return exponents;
}

// P is irreducible when x^(2^2203) = x modulo P, because 2203 is a prime; and since 2^2203 - 1 is one as
// well, x then has this order.
bool hasFullPeriod(std::uint32_t matrix) {
  const std::vector<std::uint32_t> polynomial = characteristicPolynomial(matrix);
  Remainders remainders(degree, polynomial);
  const std::uint64_t* power = remainders.power(1);
  for (int i = 0; i < degree; ++i) power = remainders.square(false);
  for (int i = 0; i <= degree / 64; ++i)
    if (power[i] != (i == 0 ? 2 : 0)) return false;
  return true;
}

// --- The distribution ---

// A sequence of the member's words, of which only the upper bits count. Sums of sequences are sequences.
struct Sequence {
  std::array<std::uint32_t, length> words = {};  // a ring
  int oldest = 0;
  std::uint32_t next = 0;
  int position = 0;
  bool isZero = false;

  void add(const Sequence& other) {
    for (int i = 0; i < length; ++i) words[(oldest + i) % length] ^= other.words[(other.oldest + i) % length];
    next ^= other.next;
  }
  // Goes on to the next word that is not 0 in its upper bits.
  void advance(const Member& m, std::uint32_t upper) {
    for (int zeros = 0; zeros <= 2 * degree; ++zeros) {
      const std::uint32_t y = (words[oldest] & 0xFFFFFFE0) | (words[(oldest + 1) % length] & 0x1F);
      std::uint32_t x = words[(oldest + 34) % length] ^ y >> 1 ^ (y & 1 ? m.matrix : 0);
      words[oldest] = x;
      oldest = (oldest + 1) % length;
      ++position;
      x ^= x >> 12;
      x ^= x << 7 & m.mask1;
      x ^= x << 15 & m.mask2;
      x ^= x >> 18;
      next = x & upper;
      if (next != 0) return;
    }
    isZero = true;
  }
};

// The sum over v = 1 .. 32 of floor(2203 / v) - k(v), where k(v) is the number of successive words whose
// upper v bits take all values equally often. k(v) is the length of the shortest vector in a lattice of
// sequences, whose reduced basis for v bits is almost one for v - 1.
int distanceFromIdeal(const Member& m) {
  std::vector<Sequence> basis(33);
  for (int i = 0; i < 32; ++i) basis[i].next = 0x80000000 >> i;
  basis[32].words[length - 1] = 1u << 31;
  basis[32].advance(m, 0xFFFFFFFF);
  int sum = 0;
  for (int v = 32; v > 0; --v) {
    const std::uint32_t upper = 0xFFFFFFFF << (32 - v);
    for (int i = 0; i <= v; ++i) {
      if (basis[i].isZero) continue;
      basis[i].next &= upper;
      if (basis[i].next == 0) basis[i].advance(m, upper);
    }
    Sequence& last = basis[v];
    while (!last.isZero) {
      Sequence& pivot = basis[31 - std::countr_zero(last.next)];
      if (last.position > pivot.position) std::swap(last, pivot);
      last.add(pivot);
      if (last.next == 0) last.advance(m, upper);
    }
    int shortest = degree;
    for (int i = 0; i < v; ++i) shortest = std::min(shortest, basis[i].position);
    sum += degree / v - shortest;
  }
  return sum;
}

}  // namespace

int main() {
  std::atomic<std::size_t> next = 0;
  std::atomic<int> bad = 0, most = 0;
  const auto check = [&] {
    for (std::size_t i; (i = next++) < std::size(members);) {
      const int distance = distanceFromIdeal(members[i]);
      for (int before = most; distance > before && !most.compare_exchange_weak(before, distance);) {
      }
      const bool full = hasFullPeriod(members[i].matrix);
      if (!full || distance > mostDistance) {
        ++bad;
        std::printf("member %zu: %s period, distance %d\n", i, full ? "full" : "short", distance);
      }
    }
  };
  std::vector<std::jthread> threads(std::max(1u, std::thread::hardware_concurrency()));
  for (std::jthread& thread : threads) thread = std::jthread(check);
  threads.clear();
  std::set<std::uint32_t> matrices;
  for (const Member& m : members) matrices.insert(m.matrix);
  std::printf("%zu members, %zu recurrences, %d bad ones, distance at most %d\n", std::size(members),
              matrices.size(), bad.load(), most.load());
  return bad != 0 || matrices.size() != std::size(members);
}
