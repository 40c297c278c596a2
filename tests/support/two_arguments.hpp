// For functions of two arguments: listed results with their statuses, and pairs of random bits.
#pragma once
#include <random>

#include "tests/support/accuracy.hpp"
#include "tests/support/reports.hpp"

template <class T>
using Function2 = void (*)(int, const T*, const T*, T*);

template <class T>
struct Listed {
  T x, y, result;
  int status = 0;
};

// Each accuracy gives each result and reports it under the function's name if it has a status, once.
template <class T>
void expectListed(const std::string& name, const std::vector<Function2<T>>& accuracies,
                  const std::vector<Listed<T>>& cases) {
  const auto before = _arqSetErrorCallBack(noteReport);
  for (const auto function : accuracies)
    for (const auto& c : cases) {
      T r = number<T>(7);
      reported.clear();
      function(1, &c.x, &c.y, &r);
      EXPECT_TRUE(same(r, c.result)) << name << "(" << c.x << ", " << c.y << ") gave " << r << " in place of "
                                     << c.result;
      EXPECT_EQ(reported, reportOf<T>(name, c.status)) << "(" << c.x << ", " << c.y << ")";
    }
  _arqSetErrorCallBack(before);
}

template <class T>
struct Pairs {
  std::vector<T> x, y;
};
// Numbers of all exponents, infinities and quiet NaNs; a part of the pairs are neighbours, equal or
// opposite, close in size, or hold a zero.
template <class T>
Pairs<T> randomBits(int count) {
  std::mt19937_64 random(1);
  const auto any = [&] {
    const T value = std::bit_cast<T>(static_cast<Bits<T>>(random()));
    return std::isnan(value) ? std::numeric_limits<T>::quiet_NaN() : value;
  };
  Pairs<T> pairs;
  for (int i = 0; i < count / sweepDivisor; ++i) {
    const T a = any();
    const T related[] = {a, -a, std::bit_cast<T>(bits(a) ^ 1), 0, -T{0}, std::numeric_limits<T>::infinity()};
    T b = i % 4 == 0 ? related[random() % 6] : any();
    if (i % 4 == 1) b = std::ldexp(a, static_cast<int>(random() % 64) - 32) * T{0.7};
    const bool swap = random() % 2;
    pairs.x.push_back(swap ? b : a);
    pairs.y.push_back(swap ? a : b);
  }
  return pairs;
}
// Numbers from -size to size
template <class T>
Pairs<T> randomWithin(T size, int count) {
  std::mt19937_64 random(1);
  std::uniform_real_distribution<T> number(-size, size);
  Pairs<T> pairs;
  for (int i = 0; i < count / sweepDivisor; ++i) {
    pairs.x.push_back(number(random));
    pairs.y.push_back(number(random));
  }
  return pairs;
}

// Ordinary numbers of any size keep their digits where subnormal ones count as zeros.
template <class T>
void expectDigitsWhenFlushing(const std::vector<Function2<T>>& accuracies) {
  using Limits = std::numeric_limits<T>;
  Pairs<T> pairs;
  for (int exponent = Limits::min_exponent; exponent < Limits::max_exponent - 2; ++exponent)
    for (const T ratio : {T(1e-5), T(0.49), T(0.51), T(1.01), T(1.99), T(2.01), T(1e5)}) {
      const T x = std::ldexp(T(1.1), exponent), y = x * ratio;
      if (!std::isnormal(y)) continue;
      pairs.x.push_back(x);
      pairs.y.push_back(y);
    }
  const int n = static_cast<int>(pairs.x.size());
  std::vector<T> expected(n), r(n);
  for (const auto function : accuracies) {
    _arqSetMode(FTZDAZ_ON);
    function(n, pairs.x.data(), pairs.y.data(), r.data());
    _arqSetMode(FTZDAZ_OFF);
    function(n, pairs.x.data(), pairs.y.data(), expected.data());
    for (int i = 0; i < n; ++i)
      ASSERT_LE(std::fabs(r[i] / expected[i] - 1), 2 * Limits::epsilon())
          << pairs.x[i] << ", " << pairs.y[i] << " gave " << r[i] << " in place of " << expected[i];
  }
}
