// MRG32K3A: two recurrences of order three, and the difference of their elements.
//
//   x[j] = 1403580 x[j-2] - 810728 x[j-3]    mod m1 = 2^32 - 209
//   y[j] = 527612 y[j-1] - 1370589 y[j-3]    mod m2 = 2^32 - 22853
//   z[j] = x[j] - y[j]                       mod m1
//
// A recurrence's matrix A makes (x[j-2], x[j-1], x[j]) of (x[j-3], x[j-2], x[j-1]). Its powers take a
// stream any distance ahead, and their last rows give any later elements from three.
#include <bit>
#include <cmath>

#include "rng/brng/generator.hpp"

namespace rng {
namespace {

constexpr std::uint32_t m1 = 4294967087, m2 = 4294944443;

// x[j] = a x[j-lag] - b x[j-3] mod m
struct Recurrence {
  std::uint32_t m;
  int lag;
  std::uint32_t a, b;
};
constexpr Recurrence xRule = {m1, 2, 1403580, 810728}, yRule = {m2, 1, 527612, 1370589};

// The factors of x[j-1], x[j-2] and x[j-3].
constexpr std::uint32_t xCoef[3] = {0, xRule.a, m1 - xRule.b}, yCoef[3] = {yRule.a, 0, m2 - yRule.b};

// --- Powers of matrices modulo m ---

struct Matrix {
  std::uint32_t rows[3][3];
};
constexpr Matrix identity = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};

constexpr Matrix companion(const std::uint32_t* coef) {
  return {{{0, 1, 0}, {0, 0, 1}, {coef[2], coef[1], coef[0]}}};
}

constexpr Matrix product(const Matrix& a, const std::uint32_t (&b)[3][3], std::uint32_t m) {
  Matrix r = {};
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) {
      std::uint64_t sum = 0;
      for (int l = 0; l < 3; ++l) sum += std::uint64_t{a.rows[i][l]} * b[l][j] % m;
      r.rows[i][j] = static_cast<std::uint32_t>(sum % m);
    }
  return r;
}

void apply(const Matrix& a, std::uint32_t* v, std::uint32_t m) {
  const std::uint32_t columns[3][3] = {{v[0]}, {v[1]}, {v[2]}};
  const Matrix r = product(a, columns, m);
  for (int i = 0; i < 3; ++i) v[i] = r.rows[i][0];
}

// The matrices of 2^i steps.
struct PowerTable {
  std::uint32_t powers[193][3][3] = {};
  constexpr PowerTable(const std::uint32_t* coef, std::uint32_t m) {
    Matrix power = companion(coef);
    for (auto& entry : powers) {
      for (int i = 0; i < 9; ++i) entry[i / 3][i % 3] = power.rows[i / 3][i % 3];
      power = product(power, power.rows, m);
    }
  }
};
constexpr PowerTable xPowers(xCoef, m1), yPowers(yCoef, m2);

using Count = std::span<const std::uint64_t>;

void powerFromTable(std::uint32_t* v, Count count, const std::uint32_t (*table)[3][3], std::uint32_t m) {
  Matrix power = identity;
  for (std::size_t i = 0; i < count.size(); ++i)
    for (std::uint64_t rest = count[i]; rest != 0; rest &= rest - 1)
      power = product(power, table[64 * i + std::countr_zero(rest)], m);
  apply(power, v, m);
}

// --- Elements from the state ---

// A long run is cut into stretches, which go forward side by side. A short one doesn't repay their
// beginnings.
constexpr int stretches = 16, stretchLength = 64, longestShortRun = 10 * stretchLength;

// The first `each` elements of `count` stretches as sums over the state, x[0], x[1] and x[2]. The first
// stretch begins with x[from]; neighbours in the table are elements of neighbouring stretches.
template <std::uint32_t m, int from, int count, int each>
struct Beginnings {
  std::uint32_t factors[3][count * each] = {};

  constexpr explicit Beginnings(const std::uint32_t* coef) {
    const Matrix step = companion(coef);
    Matrix power = identity;
    for (int i = -from; i < count * stretchLength; ++i) {
      if (i >= 0 && i % stretchLength < each)
        for (int l = 0; l < 3; ++l)
          factors[l][i % stretchLength * count + i / stretchLength] = power.rows[0][l];
      power = product(power, step.rows, m);
    }
  }

  void make(const std::uint32_t* state, std::uint32_t* x, int length = count * each) const {
    constexpr std::uint64_t fold = std::uint32_t{-m};  // 2^32 mod m
    const std::uint32_t x0 = state[0], x1 = state[1], x2 = state[2];
    for (int i = 0; i < length; ++i) {
      const std::uint64_t p0 = std::uint64_t{factors[0][i]} * x0, p1 = std::uint64_t{factors[1][i]} * x1,
                          p2 = std::uint64_t{factors[2][i]} * x2;
      std::uint64_t sum = low(p0) + low(p1) + low(p2) + (high(p0) + high(p1) + high(p2)) * fold;
      sum = low(sum) + high(sum) * fold;
      const std::uint32_t rest = static_cast<std::uint32_t>(low(sum) + high(sum) * fold);
      x[i] = std::min(rest, rest - m);
    }
  }
  static std::uint64_t low(std::uint64_t x) { return x & 0xFFFFFFFF; }
  static std::uint64_t high(std::uint64_t x) { return x >> 32; }
};
constexpr Beginnings<m1, 3, 1, stretchLength> xNext(xCoef);
constexpr Beginnings<m2, 3, 1, stretchLength> yNext(yCoef);
constexpr Beginnings<m1, 0, stretches, 3> xBeginnings(xCoef);
constexpr Beginnings<m2, 0, stretches, 3> yBeginnings(yCoef);

// The elements of one recurrence in all stretches. They lie between -m/2 and m/2, and doubles hold their
// products with the recurrence's small factors exactly.
template <Recurrence rule>
struct Stretches {
  double x[3 + stretchLength][stretches];

  Stretches(const std::uint32_t* state, const auto& beginnings) {
    std::uint32_t first[3 * stretches];
    beginnings.make(state, first);
    for (int j = 0; j < 3; ++j)
      for (int s = 0; s < stretches; ++s) {
        const std::uint32_t element = first[j * stretches + s];
        x[j][s] = static_cast<std::int32_t>(element - (element > rule.m / 2 ? rule.m : 0));
      }
  }
  void step(int j, int stretch) {
    const double next = double{rule.a} * x[j - rule.lag][stretch] - double{rule.b} * x[j - 3][stretch];
    x[j][stretch] = next - std::floor(next * (1.0 / rule.m) + 0.5) * rule.m;
  }
  std::uint32_t at(int j, int stretch) const {
    const std::int32_t element = static_cast<std::int32_t>(x[j][stretch]);
    return element + (element < 0 ? rule.m : 0);
  }
};

// --- The generator ---

struct Mrg32k3a {
  std::uint32_t x[3], y[3];  // the oldest first

  void seed(Words seeds) {
    const auto component = [&](std::uint32_t(&v)[3], std::size_t from, std::uint32_t m) {
      for (std::size_t i = 0; i < 3; ++i) v[i] = from + i < seeds.size() ? seeds[from + i] % m : 1;
      if (v[0] == 0 && v[1] == 0 && v[2] == 0) v[0] = 1;
    };
    component(x, 0, m1);
    component(y, 3, m2);
  }

  std::int32_t skipAhead(std::uint64_t count) { return skipAheadEx(Count(&count, 1)); }
  std::int32_t skipAheadEx(Count count) {
    while (!count.empty() && count.back() == 0) count = count.first(count.size() - 1);
    if (count.size() < 4 || (count.size() == 4 && count[3] == 1)) {
      powerFromTable(x, count, xPowers.powers, m1);
      powerFromTable(y, count, yPowers.powers, m2);
    } else {
      const std::int32_t n = static_cast<std::int32_t>(count.size());
      __eboiVect3PowArrayMod(x, xCoef, m1, n, count.data());
      __eboiVect3PowArrayMod(y, yCoef, m2, n, count.data());
    }
    return 0;
  }

  template <class Out>
  void run(std::int64_t n, Out& out) {
    const auto atMost = [&n](std::int64_t most) { return static_cast<int>(std::min(n, most)); };
    for (int count; n > longestShortRun; n -= count) {
      count = atMost(stretches * stretchLength);
      runStretches(count, out);
    }
    std::uint32_t xs[3 + stretchLength], ys[3 + stretchLength], zs[stretchLength];
    for (int count; n > 0; n -= count) {
      count = atMost(stretchLength);
      std::copy_n(x, 3, xs);
      std::copy_n(y, 3, ys);
      xNext.make(x, xs + 3, count);
      yNext.make(y, ys + 3, count);
      for (int i = 0; i < count; ++i) zs[i] = difference(xs[3 + i], ys[3 + i]);
      out(zs, count);
      std::copy_n(xs + count, 3, x);
      std::copy_n(ys + count, 3, y);
    }
  }

  // Takes 25 KB of the stack, which shorter runs do without.
  template <class Out>
  [[gnu::noinline]] WIDEST void runStretches(int count, Out& out) {
    Stretches<xRule> xs(x, xBeginnings);
    Stretches<yRule> ys(y, yBeginnings);
    std::uint32_t zs[stretchLength][stretches], inOrder[stretches][stretchLength];
    for (int j = 0; j < stretchLength; ++j)
#pragma GCC unroll 1  // or the loop is gone before it could be made one of vectors
      for (int s = 0; s < stretches; ++s) {
        xs.step(3 + j, s);
        ys.step(3 + j, s);
        zs[j][s] = difference(xs.at(3 + j, s), ys.at(3 + j, s));
      }
    for (int j = 0; j < stretchLength; ++j)
#pragma GCC unroll 16
      for (int s = 0; s < stretches; ++s) inOrder[s][j] = zs[j][s];
    out(inOrder[0], count);
    const int last = (count - 1) / stretchLength, end = count - last * stretchLength;
    for (int i = 0; i < 3; ++i) {
      x[i] = xs.at(end + i, last);
      y[i] = ys.at(end + i, last);
    }
  }

  static std::uint32_t difference(std::uint32_t x, std::uint32_t y) { return x - y + (x < y ? m1 : 0); }

  bool isSound() const {
    const auto below = [](const std::uint32_t(&v)[3], std::uint32_t m) {
      return std::max({v[0], v[1], v[2]}) < m;
    };
    return below(x, m1) && below(y, m2);
  }
};

}  // namespace
}  // namespace rng

using namespace rng;

void __eboiVect3PowMod(std::uint32_t* v, const std::uint32_t* coef, std::uint32_t m, std::uint64_t k) {
  __eboiVect3PowArrayMod(v, coef, m, 1, &k);
}
std::int32_t __eboiVect3PowArrayMod(std::uint32_t* v, const std::uint32_t* coef, std::uint32_t m,
                                    std::int32_t n, const std::uint64_t* k) {
  while (n > 0 && k[n - 1] == 0) --n;
  Matrix power = identity, square = companion(coef);
  const std::int64_t bits = n > 0 ? 64 * std::int64_t{n} - std::countl_zero(k[n - 1]) : 0;
  for (std::int64_t i = 0; i < bits; ++i) {
    if (k[i / 64] >> i % 64 & 1) power = product(power, square.rows, m);
    square = product(square, square.rows, m);
  }
  apply(power, v, m);
  return 0;
}
void __eboiVect3PowArrayMod_M1(std::uint32_t* v, std::int32_t n, const std::uint64_t* k,
                               const std::uint32_t (*table)[3][3]) {
  powerFromTable(v, Count(k, std::max(n, 0)), table, m1);
}
void __eboiVect3PowArrayMod_M2(std::uint32_t* v, std::int32_t n, const std::uint64_t* k,
                               const std::uint32_t (*table)[3][3]) {
  powerFromTable(v, Count(k, std::max(n, 0)), table, m2);
}

GENERATOR(MRG32K3A, BrngMRG32K3A, Mrg32k3a, InUnits<1.0 / m1>, InUnits<1.0 / m1>, .seedCount = 6)
