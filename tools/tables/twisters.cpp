// The characteristic polynomials over GF(2) of one step of MT19937 and of SFMT19937, as the exponents of
// their terms. Every bit of such a generator's words obeys the polynomial, and the Berlekamp-Massey
// algorithm finds the shortest recurrence of a sequence of bits.
#include <bit>
#include <random>
#include <vector>

#include "rng/brng/sfmt_recursion.hpp"
#include "tools/tables/emit.hpp"

using namespace rng;

using Bits = std::vector<std::uint64_t>;

// The exponents of the characteristic polynomial, from twice as many bits as it has degrees.
template <class Next>
std::vector<std::uint32_t> shortestRecurrence(int degree, Next next) {
  const std::size_t words = degree / 64 + 2;
  // c[0] s[n] + c[1] s[n-1] + ... + c[length] s[n-length] = 0 so far
  Bits c(words), before(words), recent(words);
  c[0] = before[0] = 1;
  int length = 0, shift = 1;
  for (int n = 0; n < 2 * degree; ++n, ++shift) {
    for (std::size_t i = words; i-- > 1;) recent[i] = recent[i] << 1 | recent[i - 1] >> 63;
    recent[0] = recent[0] << 1 | next();
    std::uint64_t sum = 0;
    for (std::size_t i = 0; i < words; ++i) sum ^= c[i] & recent[i];
    if (std::popcount(sum) % 2 == 0) continue;
    const Bits last = c;
    for (std::size_t i = shift / 64; i < words; ++i) {
      c[i] ^= before[i - shift / 64] << shift % 64;
      if (shift % 64 != 0 && i > std::size_t(shift / 64))
        c[i] ^= before[i - shift / 64 - 1] >> (64 - shift % 64);
    }
    if (2 * length > n) continue;
    length = n + 1 - length;
    before = last;
    shift = 0;
  }
  std::vector<std::uint32_t> exponents;
  for (int e = 0; e <= length; ++e)
    if (c[(length - e) / 64] >> (length - e) % 64 & 1) exponents.push_back(e);
  return exponents;
}

void print(const char* name, const std::vector<std::uint32_t>& exponents) {
  table<std::uint32_t, 1>(name, exponents.size(),
                          [&](int i, std::uint32_t(&row)[1]) { row[0] = exponents[i]; });
}

int main() {
  head();
  std::mt19937 twister;
  print("mt19937Polynomial", shortestRecurrence(19937, [&] { return twister() & 1; }));

  // All 19968 bits of the window take part, so any window and any sum of a word's bits will do.
  __m128i window[156];
  for (__m128i& w : window) w = _mm_set_epi32(twister(), twister(), twister(), twister());
  const __m128i mask = _mm_set_epi32(twister(), twister(), twister(), twister());
  int k = 0;
  print("sfmt19937Polynomial", shortestRecurrence(19968, [&] {
          __m128i& w = window[k];
          w = sfmtNext(w, window[(k + 122) % 156], window[(k + 154) % 156], window[(k + 155) % 156]);
          k = (k + 1) % 156;
          const __m128i x = w & mask;
          return std::popcount(std::uint64_t(_mm_extract_epi64(x, 0) ^ _mm_extract_epi64(x, 1))) & 1;
        }));
}
