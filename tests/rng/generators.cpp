// Every generator against a plain implementation from its definition or another library's, and what all
// generators have in common.
#define R123_USE_AES_NI 1
#include <Random123/ars.h>
#include <Random123/philox.h>

#include <algorithm>
#include <bit>
#include <cfenv>
#include <cmath>
#include <ext/random>
#include <functional>
#include <iomanip>
#include <numeric>
#include <random>
#include <sstream>

#include "tests/support/stream.hpp"

using Words = std::vector<std::uint32_t>;

namespace {

// --- Plain implementations: the first n integers ---

Words generate(int n, const std::function<std::uint32_t()>& next) {
  Words r(n);
  std::generate(r.begin(), r.end(), next);
  return r;
}

Words mcg31m1(int n) {
  std::linear_congruential_engine<std::uint64_t, 1132489760, 0, 2147483647> engine(12345);
  std::uint32_t x = 12345;
  return generate(n, [&] { return std::exchange(x, static_cast<std::uint32_t>(engine())); });
}

Words mcg59(int n) {
  Words r;
  for (std::uint64_t x = 0x7654321012345678 & 0x7FFFFFFFFFFFFFF; n > 0; --n) {
    r.insert(r.end(), {static_cast<std::uint32_t>(x), static_cast<std::uint32_t>(x >> 32)});
    for (int i = 0; i < 13; ++i) x = x * 13 % (std::uint64_t{1} << 59);
  }
  return r;
}

Words r250(int n) {
  Words x(250 + n);
  std::iota(x.begin(), x.begin() + 250, 0xC0000000);
  for (int j = 250; j < 250 + n; ++j) x[j] = x[j - 250] ^ x[j - 147];
  return Words(x.begin() + 250, x.end());
}

Words mrg32k3a(int n) {
  const __int128 m1 = 4294967087, m2 = 4294944443;
  __int128 x[3] = {1, 2, 3}, y[3] = {4, 5, 6};
  return generate(n, [&] {
    const __int128 p = ((1403580 * x[1] - 810728 * x[0]) % m1 + m1) % m1;
    const __int128 q = ((527612 * y[2] - 1370589 * y[0]) % m2 + m2) % m2;
    std::copy(x + 1, x + 3, x);
    std::copy(y + 1, y + 3, y);
    x[2] = p;
    y[2] = q;
    return static_cast<std::uint32_t>((p - q + m1) % m1);
  });
}

Words wichmannHill(int n) {  // member 272
  const std::uint32_t a[4] = {126, 127, 125, 124}, m[4] = {16766363, 16766359, 16766327, 16766231};
  std::uint32_t x[4] = {1, 2, 3, 4};
  Words r;
  for (; n > 0; --n) {
    r.insert(r.end(), x, x + 4);
    for (int j = 0; j < 4; ++j) x[j] = x[j] * a[j] % m[j];
  }
  return r;
}

// Dimension 0 reverses the bits of the Gray code; in dimension 1, the polynomial x + 1 gives Pascal's
// triangle modulo 2. Here both sequences agree.
Words twoDimensions(int n) {
  std::uint32_t pascal[32] = {1};
  for (int k = 1; k < 32; ++k) pascal[k] = pascal[k - 1] ^ pascal[k - 1] << 1;
  Words r;
  for (std::uint32_t point = 1; n > 0; ++point, n -= 2) {
    std::uint32_t x = 0, y = 0;
    for (int k = 0; k < 32; ++k)
      if ((point ^ point >> 1) >> k & 1) {
        x ^= 0x80000000 >> k;
        y ^= pascal[k] << (31 - k);
      }
    r.insert(r.end(), {x, y});
  }
  return r;
}

// The seeding of the Mersenne Twisters, as published.
template <int N>
Words initByArray(const Words& key) {
  Words w(N);
  w[0] = 19650218;
  for (int i = 1; i < N; ++i) w[i] = 1812433253u * (w[i - 1] ^ w[i - 1] >> 30) + i;
  int i = 1, j = 0;
  for (int k = std::max<int>(N, key.size()); k; --k) {
    w[i] = (w[i] ^ (w[i - 1] ^ w[i - 1] >> 30) * 1664525u) + key[j] + j;
    if (++i >= N) w[0] = w[N - 1], i = 1;
    if (++j >= static_cast<int>(key.size())) j = 0;
  }
  for (int k = N - 1; k; --k) {
    w[i] = (w[i] ^ (w[i - 1] ^ w[i - 1] >> 30) * 1566083941u) - i;
    if (++i >= N) w[0] = w[N - 1], i = 1;
  }
  w[0] = 0x80000000;
  return w;
}

template <class Engine>
Words fromState(const Words& state, int n) {
  std::stringstream text;
  for (const std::uint32_t word : state) text << word << ' ';
  text << state.size();
  Engine engine;
  text >> engine;
  return generate(n, [&] { return engine(); });
}

Words mt19937(int n) { return fromState<std::mt19937>(initByArray<624>({0x123, 0x234, 0x345, 0x456}), n); }

Words mt2203(int n) {  // member 6023
  Words x = initByArray<69>({5, 6, 7});
  for (int k = 0; k < n; ++k) {
    const std::uint32_t y = (x[k] & 0xFFFFFFE0) | (x[k + 1] & 0x1F);
    x.push_back(x[k + 34] ^ y >> 1 ^ (y & 1 ? 0xE8761D4B : 0));
  }
  x.erase(x.begin(), x.begin() + 69);
  for (std::uint32_t& y : x) {
    y ^= y >> 12;
    y ^= y << 7 & 0x72967680;
    y ^= y << 15 & 0xEFEB0000;
    y ^= y >> 18;
  }
  return x;
}

// The seeding as published; the generator is the standard library's.
Words sfmtFrom(const Words& key, int n) {
  Words w(624, 0x8B8B8B8B);
  const auto at = [&](int i) -> std::uint32_t& { return w[i % 624]; };
  std::uint32_t r = at(0) ^ at(306) ^ at(623);
  r = (r ^ r >> 27) * 1664525;
  at(306) += r;
  r += key.size();
  at(317) += r;
  at(0) = r;
  int i = 1;
  for (int j = 0; j < 623; ++j, i = (i + 1) % 624) {
    r = at(i) ^ at(i + 306) ^ at(i + 623);
    r = (r ^ r >> 27) * 1664525;
    at(i + 306) += r;
    r += i + (j < static_cast<int>(key.size()) ? key[j] : 0);
    at(i + 317) += r;
    at(i) = r;
  }
  for (int j = 0; j < 624; ++j, i = (i + 1) % 624) {
    r = at(i) + at(i + 306) + at(i + 623);
    r = (r ^ r >> 27) * 1566083941;
    at(i + 306) ^= r;
    r -= i;
    at(i + 317) ^= r;
    at(i) = r;
  }
  if (std::popcount((w[0] & 1) ^ (w[3] & 0x13C9E684)) % 2 == 0) w[0] ^= 1;
  return fromState<__gnu_cxx::sfmt19937>(w, n);
}
Words sfmt19937(int n) { return sfmtFrom({0x1234, 0x5678, 0x9ABC, 0xDEF0}, n); }

template <class Cipher>
Words counterBased(int n, const Words& seeds) {
  typename Cipher::key_type key;
  typename Cipher::ctr_type counter;
  std::copy_n(seeds.begin(), key.size(), key.begin());
  std::copy_n(seeds.begin() + key.size(), 4, counter.begin());
  Words r;
  for (; static_cast<int>(r.size()) < n; counter.incr()) {
    const auto block = Cipher()(counter, key);
    r.insert(r.end(), block.begin(), block.end());
  }
  return r;
}
const Words arsSeeds = {1, 2, 3, 4, 0xFFFFFF00, 0xFFFFFFFF, 7, 8},
            philoxSeeds = {1, 2, 0xFFFFFF00, 0xFFFFFFFF, 7, 8};
Words ars5(int n) { return counterBased<r123::ARS4x32_R<5>>(n, arsSeeds); }
Words philox(int n) { return counterBased<r123::Philox4x32>(n, philoxSeeds); }

// --- The numbers of [a, b) that belong to an integer ---

using Double = double (*)(const std::uint32_t* words, double a, double b);
using Float = float (*)(const std::uint32_t* words, float a, float b);

template <auto unit>
double fromUnsigned(const std::uint32_t* w, double a, double b) {
  return *w * ((b - a) * unit) + a;
}
double fromSigned(const std::uint32_t* w, double a, double b) {
  return static_cast<std::int32_t>(*w) * ((b - a) * 0x1p-32) + (a + b) * 0.5;
}
double fromCentred(const std::uint32_t* w, double a, double b) {
  const std::uint32_t centred = *w - 0x80000000;
  return fromSigned(&centred, a, b);
}
double from59Bits(const std::uint32_t* w, double a, double b) {
  return static_cast<double>(w[0] | std::uint64_t{w[1]} << 32) * ((b - a) * 0x1p-59) + a;
}
template <int second = 1>  // which of the others is added to the first
double fromFourModuli(const std::uint32_t* w, double a, double b) {
  constexpr double r[4] = {1 / 16766363.0, 1 / 16766359.0, 1 / 16766327.0, 1 / 16766231.0};
  constexpr int third = 3 - second;
  const double sum = (w[0] * r[0] + w[second] * r[second]) + (w[third] * r[third] + w[3] * r[3]);
  return (sum - std::floor(sum)) * (b - a) + a;
}
double fromUpperBits(const std::uint32_t* w, double a, double b) {
  return (*w >> 1) * ((b - a) * 0x1p-31) + a;
}

template <Double number>
float rounded(const std::uint32_t* w, float a, float b) {
  return static_cast<float>(number(w, a, b));
}
float inSingleUnsigned(const std::uint32_t* w, float a, float b) {
  return static_cast<float>(*w) * ((b - a) * 0x1p-32f) + a;
}
float inSingleSigned(const std::uint32_t* w, float a, float b) {
  return static_cast<float>(static_cast<std::int32_t>(*w)) * ((b - a) * 0x1p-32f) + (a + b) * 0.5f;
}
// The interval's length and middle never overflow here.
float inSingleSignedWide(const std::uint32_t* w, float a, float b) {
  const float scale = static_cast<float>((double{b} - a) * 0x1p-32);
  return static_cast<float>(static_cast<std::int32_t>(*w)) * scale +
         static_cast<float>((double{a} + b) * 0.5);
}
float inSingleUpperBits(const std::uint32_t* w, float a, float b) {
  return static_cast<float>(*w >> 1) * static_cast<float>((double{b} - a) * 0x1p-31) + a;
}
float fourModuliRounded(const std::uint32_t* w, float a, float b) {
  return static_cast<float>(fromFourModuli<>(w, 0, 1) * (b - a) + a);
}

enum Move { leapfrogs = 1, skips = 2, skipsFar = 4 };

struct Case {
  const char* name;
  int id;
  Words seeds;
  Words (*reference)(int n);
  std::uint64_t fingerprint;  // of the first 100000 integers
  std::uint32_t states[7];    // and of the states that some requests leave
  Double doubles;
  Float floats;
  int moves = 0, width = 1;  // width: 32-bit words of an integer

  friend void PrintTo(const Case& c, std::ostream* out) { *out << c.name; }
};

constexpr double unitMcg31m1 = 0x1.00000002p-31, unitMrg32k3a = 1 / 4294967087.0;
const Words r250Seeds = [] {
  Words seeds(250);
  std::iota(seeds.begin(), seeds.end(), 0xC0000000);
  return seeds;
}();
// clang-format off
const Case cases[] = {
    {"MCG31M1", BrngMCG31M1, {12345}, mcg31m1,
     0x2ED39F8B93D60FF1,
     {0x2F420C3F, 0x1DB9D1C2, 0x23C0B8A0, 0x64D524AC, 0x147F24B7, 0x1149E610, 0x31D042B8},
     fromUnsigned<unitMcg31m1>, rounded<fromUnsigned<unitMcg31m1>>, leapfrogs | skips},
    {"MCG59", BrngMCG59, {0x12345678, 0x76543210}, mcg59,
     0xA4362DE043553B2F,
     {0xC2B1557D, 0x96E4241A, 0x4947F714, 0xBA9B8A23, 0xE82B7203, 0x2401EC93, 0x2B408E0B},
     from59Bits, rounded<from59Bits>, leapfrogs | skips, 2},
    {"R250", BrngR250, r250Seeds, r250,
     0x6D99344C352A35B4,
     {0x829EF1C6, 0x3DAB7C83, 0x3F41C7FF, 0x2F24F42A, 0x085B7660, 0x9AAE9CA2, 0x75A98CAC},
     fromUnsigned<0x1p-32>, rounded<fromUnsigned<0x1p-32>>},
    {"MRG32K3A", BrngMRG32K3A, {1, 2, 3, 4, 5, 6}, mrg32k3a,
     0x4A1494D6D240E8B2,
     {0xF9CE5E96, 0x38608BC9, 0x5CE61FB8, 0x109FDA8E, 0xE87DF1D6, 0x350971C3, 0xCEB0B885},
     fromUnsigned<unitMrg32k3a>, rounded<fromUnsigned<unitMrg32k3a>>, skips | skipsFar},
    {"WichmannHill", BrngWichmannHill + 272, {1, 2, 3, 4}, wichmannHill,
     0x81FD7697B69E46A6,
     {0x4EEBA547, 0xE96C2EAA, 0xBD2B697B, 0x91627BEC, 0xFCBA8B8B, 0xBECB1677, 0xAE1EBE59},
     fromFourModuli<>, fourModuliRounded, leapfrogs | skips, 4},
    {"Sobol", BrngSobol, {2}, twoDimensions,
     0xCE1EF1667BA40000,
     {0x95E822F1, 0xE4BB69BB, 0x485957B0, 0x6FD9D7BD, 0x1C221FB4, 0x9C8A2D12, 0xA3FD6220},
     fromUpperBits, inSingleUpperBits, skips},
    {"Niederreiter", BrngNiederreiter, {2}, twoDimensions,
     0xCE1EF1667BA40000,
     {0x1F527BBB, 0x498DEE34, 0xE0BB373E, 0x88B9DA16, 0x77D4ACE8, 0xE61143FD, 0x65305B7F},
     fromUpperBits, inSingleUpperBits, skips},
    {"MT19937", BrngMT19937, {0x123, 0x234, 0x345, 0x456}, mt19937,
     0xA2F104E3E5B96F45,
     {0x25F7CD2B, 0xB8B3E8A1, 0xBD95A6BC, 0xEEA2F861, 0xFFAEF52C, 0xD90A3369, 0x35B82D69},
     fromUnsigned<0x1p-32>, inSingleUnsigned, skips},
    {"MT2203", BrngMT2203 + 6023, {5, 6, 7}, mt2203,
     0x8EE3841EB978CB7B,
     {0x60961D72, 0x1C1CAB34, 0x97583BC3, 0xA5C48776, 0x363E37C8, 0xAFC3227B, 0x29D00590},
     fromCentred, rounded<fromCentred>},
    {"SFMT19937", BrngSFMT19937, {0x1234, 0x5678, 0x9ABC, 0xDEF0}, sfmt19937,
     0x49DB9D264EBE608F,
     {0x34957B43, 0x139AEA3C, 0x9E1C9E25, 0xE1AD8C84, 0x610CBD92, 0xDD94CFBE, 0xAD60EB19},
     fromSigned, inSingleSignedWide, skips},
    {"ARS5", BrngARS5, arsSeeds, ars5,
     0xEA994B755B2604D9,
     {0x476DE259, 0xF0C0C67C, 0x5E133565, 0x7DF26D23, 0xD38EDDFC, 0xFF03ABC5, 0xCF77E46D},
     fromSigned, inSingleSigned, skips | skipsFar},
    {"Philox4x32x10", BrngPhilox4x32x10, philoxSeeds, philox,
     0xD1D5F3324A466062,
     {0xDF701F68, 0x2EDB5E72, 0x1B9952AB, 0x45FF8BBD, 0x1D1C321A, 0x20C5997F, 0x70DB11BB},
     fromSigned, inSingleSigned, skips | skipsFar},
};
// clang-format on

class Generators : public testing::TestWithParam<Case> {
 protected:
  void SetUp() override {
    if (GetParam().id == BrngARS5 && !__eboCPUisAES()) GTEST_SKIP() << "no AES instructions";
  }
  Stream fresh() const { return Stream(GetParam().id, GetParam().seeds); }
  // The stream after some numbers.
  Stream at(int position) const {
    Stream stream = fresh();
    stream.words(position);
    return stream;
  }
  // How the stream goes on, without moving it.
  static Words next(const Stream& stream, int n = 700) { return Stream(stream).words(n); }
};

INSTANTIATE_TEST_SUITE_P(All, Generators, testing::ValuesIn(cases),
                         [](const auto& info) { return std::string(info.param.name); });

TEST_P(Generators, FollowTheirDefinition) { EXPECT_EQ(fresh().words(20000), GetParam().reference(20000)); }

TEST_P(Generators, NeverChange) {
  const auto fingerprint = [](const auto& values) {
    std::uint64_t r = 0;
    for (const std::uint32_t value : values) r = (r ^ value) * 0x100000001B3;
    return r;
  };
  const std::uint64_t ofWords = fingerprint(fresh().words(100000));
  std::ostringstream row;
  row << std::hex << std::uppercase << std::setfill('0') << "0x" << std::setw(16) << ofWords << ",\n{";

  // Saved streams go on in other versions.
  bool isTheSame = ofWords == GetParam().fingerprint;
  const Stream stream = fresh();
  const int lengths[] = {5, 3, 250, 69, 624, 700, 5};
  for (std::size_t i = 0; i < std::size(lengths); ++i) {
    stream.words(lengths[i]);
    std::vector<char> image(__eboGetStreamSize(stream));
    EXPECT_EQ(__eboSaveStreamM(stream, image.data()), 0);
    const auto ofImage = static_cast<std::uint32_t>(fingerprint(image) >> 32);
    row << (i > 0 ? ", " : "") << "0x" << std::setw(8) << ofImage;
    isTheSame &= ofImage == GetParam().states[i];
  }
  EXPECT_TRUE(isTheSame) << "The sequence or the state of saved streams is another one. In the row of a new "
                            "generator stands\n"
                         << row.str() << "},";
}

TEST_P(Generators, DoNotDependOnTheRoundingMode) {
  const Words expected = fresh().words(5000);
  for (const int mode : {FE_UPWARD, FE_DOWNWARD, FE_TOWARDZERO}) {
    std::fesetround(mode);
    const Words words = fresh().words(5000);
    std::fesetround(FE_TONEAREST);
    EXPECT_EQ(words, expected) << mode;
  }
}

// In the caller's rounding mode.
TEST_P(Generators, MakeNumbersOfTheirIntegers) {
  const Words words = fresh().words(5000);
  for (const int mode : {FE_TONEAREST, FE_UPWARD})
    for (const auto& [a, b] :
         {std::pair(0.0, 1.0), std::pair(-0.1, 0.7), std::pair(2.0, -1.0), std::pair(-3e38, 2e38)}) {
      std::fesetround(mode);
      const std::vector<double> doubles = fresh().doubles(5000, a, b);
      const std::vector<float> floats = fresh().floats(5000, a, b);
      std::vector<double> expectedDoubles;
      std::vector<float> expectedFloats;
      for (int i = 0; i < 5000; ++i) {
        const std::uint32_t* const integer = &words[i * GetParam().width];
        expectedDoubles.push_back(GetParam().doubles(integer, a, b));
        expectedFloats.push_back(GetParam().floats(integer, a, b));
      }
      std::fesetround(FE_TONEAREST);
      EXPECT_EQ(doubles, expectedDoubles) << mode;
      EXPECT_EQ(floats, expectedFloats) << mode;
    }
}

TEST_P(Generators, SplitRequestsAnywhere) {
  const int lengths[] = {8,   9,   15,  16,  17,  31,   32,   33, 63, 64, 65, 68, 69, 70, 100, 249, 250,
                         251, 623, 624, 625, 700, 1250, 2000, 1,  2,  3,  4,  5,  6,  7,  0,   -1,  5000};
  const Words words = fresh().words(15000);
  const std::vector<double> doubles = fresh().doubles(15000);
  const std::vector<float> floats = fresh().floats(15000);
  const Stream byWords = fresh(), byDoubles = fresh(), byFloats = fresh(), inTurns = fresh();
  int done = 0;
  const auto isNext = [&done](const auto& part, const auto& whole, int width = 1) {
    return std::equal(part.begin(), part.end(), whole.begin() + done * width);
  };
  for (int round = 0; const int length : lengths) {
    if (length > 0) {
      ASSERT_TRUE(isNext(byWords.words(length), words, GetParam().width)) << length;
      // Short calls of Wichmann-Hill generators may differ in a real number's last bit.
      const bool isExact = GetParam().width != 4 || length >= 8;
      ASSERT_TRUE(isNext(byDoubles.doubles(length), doubles) || !isExact) << length;
      ASSERT_TRUE(isNext(byFloats.floats(length), floats) || !isExact) << length;
      switch (round++ % 3) {
        case 0:
          ASSERT_TRUE(isNext(inTurns.words(length), words, GetParam().width));
          break;
        case 1:
          ASSERT_TRUE(isNext(inTurns.doubles(length), doubles) || !isExact);
          break;
        case 2:
          ASSERT_TRUE(isNext(inTurns.floats(length), floats) || !isExact);
          break;
      }
      done += length;
    } else {
      double none = 7;
      EXPECT_EQ(_ebodRngUniform(0, byDoubles, length, &none, 0, 1), 0);
      EXPECT_EQ(none, 7);
    }
  }
}

TEST_P(Generators, SkipAhead) {
  if (!(GetParam().moves & skips)) {
    const Stream stream = at(5);
    const Words before = next(stream);
    EXPECT_EQ(__eboSkipAheadStream(stream, 3), RngStatusNoSkipAhead);
    EXPECT_EQ(next(stream), before);
    return;
  }
  const int counts[] = {0,   1,   2,   3,    4,    5,    6,    7,    31,    32,    33,    100,    321,
                        623, 624, 625, 1248, 2047, 2048, 2049, 5001, 19967, 19968, 30003, 1 << 21};
  for (const int position : {0, 1, 2, 3, 4, 301, 623, 624, 626}) {
    for (const int count : counts) {
      if (count > 20000 && position % 3 != 1) continue;
      const Stream skipped = at(position), drawn = at(position);
      ASSERT_EQ(__eboSkipAheadStream(skipped, count), 0);
      for (int rest = count; rest > 0; rest -= 100000) drawn.words(std::min(rest, 100000));
      ASSERT_EQ(next(skipped), next(drawn)) << count << " from " << position;
    }
  }
}

TEST_P(Generators, SkipFarAhead) {
  if (!(GetParam().moves & skips)) return;
  const std::uint64_t half = GetParam().reference == twoDimensions ? 3'000'000'001 : 0x1234'5678'9ABC'DEF1;
  const Stream once = at(3), twice = at(3);
  ASSERT_EQ(__eboSkipAheadStream(once, 2 * half), 0);
  ASSERT_EQ(__eboSkipAheadStream(twice, half), 0);
  twice.words(7);
  ASSERT_EQ(__eboSkipAheadStream(twice, half - 7), 0);
  EXPECT_EQ(next(once), next(twice));
}

TEST_P(Generators, SkipCountsOfSeveralWords) {
  const std::uint64_t one[] = {1000}, border[] = {0, 1}, far[] = {5, 0, 3}, none[] = {0, 0, 0};
  if (!(GetParam().moves & skipsFar)) {
    EXPECT_EQ(__eboSkipAheadStreamEx(fresh(), 1, one), RngStatusNoSkipAheadEx);
    return;
  }
  for (const int position : {0, 1, 2, 3, 4}) {
    const auto skipped = [&](int n, const std::uint64_t* count) {
      const Stream stream = at(position);
      EXPECT_EQ(__eboSkipAheadStreamEx(stream, n, count), 0);
      return next(stream);
    };
    EXPECT_EQ(skipped(1, one), next(at(position + 1000)));
    EXPECT_EQ(skipped(3, none), next(at(position)));
    EXPECT_EQ(skipped(0, one), next(at(position)));
    const Stream halves = at(position);
    for (int i = 0; i < 2; ++i) __eboSkipAheadStream(halves, std::uint64_t{1} << 63);
    EXPECT_EQ(skipped(2, border), next(halves));
    const Stream thirds = at(position + 5);
    for (const std::uint64_t third[] = {0, 0, 1}; int i : {0, 1, 2})
      EXPECT_EQ(__eboSkipAheadStreamEx(thirds, 3, third), 0) << i;
    EXPECT_EQ(skipped(3, far), next(thirds));
  }
}

TEST_P(Generators, Leapfrog) {
  const int width = GetParam().width;
  for (const auto& [k, streams] : {std::pair(0, 1), std::pair(1, 3), std::pair(2, 3), std::pair(4, 7)}) {
    const Stream stream = at(5);
    const Words all = next(stream, 7000);
    if (!(GetParam().moves & leapfrogs)) {
      EXPECT_EQ(__eboLeapfrogStream(stream, k, streams), RngStatusNoLeapfrog);
      EXPECT_EQ(next(stream, 7000), all);
      continue;
    }
    ASSERT_EQ(__eboLeapfrogStream(stream, k, streams), 0);
    const Words own = stream.words(1000);
    for (int i = 0; i < 1000 * width; ++i)
      ASSERT_EQ(own[i], all[(i / width * streams + k) * width + i % width])
          << i << " of " << k << '/' << streams;
    // Skipping goes by the stream's own numbers.
    const Stream skipped(stream);
    ASSERT_EQ(__eboSkipAheadStream(skipped, 10), 0);
    stream.words(10);
    EXPECT_EQ(next(skipped), next(stream));
    // With no streams to share with, the same element comes for ever.
    ASSERT_EQ(__eboLeapfrogStream(stream, 0, 0), 0);
    EXPECT_EQ(stream.words(1), stream.words(1));
  }
  EXPECT_EQ(__eboLeapfrogStream(fresh(), 0, -1), RngStatusBadStreamCount);
}

TEST_P(Generators, GoOnAfterCopyingAndLoading) {
  for (const int position : {0, 1, 2, 3, 5, 70, 251, 623, 700, 1001}) {
    const Stream stream = at(position);
    const Words expected = at(position).words(700);
    EXPECT_EQ(Stream(stream).words(700), expected);

    const Stream other = at(17);
    EXPECT_EQ(__eboCopyStreamState(other, stream), 0);
    EXPECT_EQ(other.words(700), expected);

    std::vector<char> image(__eboGetStreamSize(stream));
    EXPECT_EQ(__eboSaveStreamM(stream, image.data()), 0);
    StreamHeader* loaded;
    ASSERT_EQ(__eboLoadStreamM(&loaded, image.data()), 0);
    EXPECT_EQ(Stream(loaded).words(700), expected);
    EXPECT_EQ(stream.words(700), expected);
  }
}

TEST_P(Generators, StartAnewWhenSeededAgain) {
  BrngProperties row;
  ASSERT_EQ(__eboGetBrngProperties(GetParam().id, &row), 0);
  const Stream stream = at(3);
  const Words& seeds = GetParam().seeds;
  EXPECT_EQ(row.initStream(InitStreamSeed, stream, static_cast<int>(seeds.size()), seeds.data()), 0);
  EXPECT_EQ(next(stream), next(fresh()));
}

TEST_P(Generators, RefuseUnknownMethods) {
  BrngProperties row;
  ASSERT_EQ(__eboGetBrngProperties(GetParam().id, &row), 0);
  const Stream stream = at(3);
  const Words expected = next(stream);
  for (const int method : {-1, 4}) EXPECT_EQ(row.initStream(method, stream, 0, nullptr), RngStatusBadMethod);
  EXPECT_EQ(next(stream), expected);
}

TEST(WichmannHill, ShortCallsAddInAnotherOrder) {
  const Stream stream(BrngWichmannHill + 272, {1, 2, 3, 4});
  const Words words = Stream(stream).words(4900);
  for (int i = 0; i < 4900; i += 7) {
    const std::vector<double> doubles = stream.doubles(7);
    for (int j = 0; j < 7; ++j) ASSERT_EQ(doubles[j], fromFourModuli<2>(&words[4 * (i + j)], 0, 1));
  }
}

// Seeding changes a bit of about half of the states, which might have a short period otherwise.
TEST(Sfmt19937, HasTheFullPeriodFromEverySeed) {
  for (std::uint32_t seed = 1; seed < 20; ++seed)
    EXPECT_EQ(Stream(BrngSFMT19937, {seed}).words(9), sfmtFrom({seed}, 9)) << seed;
}

}  // namespace
