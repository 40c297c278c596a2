// Tables of the powers.
#include "tools/tables/emit.hpp"

// `x` rounded to the nearest number of so many significant bits
static Real significant(const Real& x, int bits) { return x.grid(bits - 1 - x.exponent()); }

// A value in two parts: the upper cut to a multiple of 2^-bits, so that sums of such parts are exact.
template <class T>
static void split(const Real& value, int bits, T (&row)[2]) {
  const Real upper = value.cut(bits);
  row[0] = upper.to<T>();
  row[1] = (value - upper).to<T>();
}

// A scalar logarithm multiplies the significand by three short reciprocals in turn, the third of which
// brings the product close to `target`, and adds up their logarithms.
template <class T>
struct Stages {
  const char* type;
  T target;
  int bits;  // upper parts are multiples of 2^-bits
  int rows[3];
  Real (*reciprocal[3])(int);
};
template <class T>
static void stages(const Stages<T>& s) {
  for (int stage = 0; stage < 3; ++stage) {
    char name[40];
    std::snprintf(name, sizeof name, "reciprocal%d%s", stage + 1, s.type);
    table<T, 1>(name, s.rows[stage],
                [&](int i, T(&row)[1]) { row[0] = s.reciprocal[stage](i).template to<T>(); });
    std::snprintf(name, sizeof name, "log%d%s", stage + 1, s.type);
    table<T, 2>(name, s.rows[stage], [&](int i, T(&row)[2]) {
      Real value = -log2(s.reciprocal[stage](i));
      if (stage == 0 && i >= s.rows[0] / 2) value = value - 1;  // these significands count as below 1
      if (stage == 2) value = value + log2(s.target);
      split(value, s.bits, row);
    });
  }
}

static constexpr float shortTarget = 0x1.71p0f;           // close to 1 / ln 2
static constexpr double target = 0x1.715474p0;            // 1 / ln 2 cut to 23 bits
static constexpr double centring = 0x1.ffffffc27dd9ep-1;  // halves the error of a linear interpolation

static Real power(int i, int n) { return exp2(Real(i) / n); }

int main() {
  head();

  stages<float>({"Float",
                 shortTarget,
                 17,
                 {9, 9, 17},
                 {[](int i) { return (1 / (1 + Real(i) / 8)).grid(7); },
                  [](int i) {
                    return i <= 2 ? (1 / (1 + Real(i) / 32)).grid(5) : (1 / (1 - Real(8 - i) / 64)).grid(6);
                  },
                  [](int i) {
                    return (shortTarget / (i <= 4 ? 1 + Real(i) / 256 : 1 - Real(16 - i) / 512)).grid(9);
                  }}});
  stages<double>(
      {"Double",
       target,
       42,
       {33, 33, 129},
       {[](int i) { return significant(1 / (1 + Real(i) / 32), 15); },
        [](int i) { return significant(1 / (i <= 14 ? 1 + Real(i) / 512 : 1 - Real(32 - i) / 1024), 15); },
        [](int i) {
          return significant(target / (i <= 60 ? 1 + Real(i) / 32768 : 1 - Real(128 - i) / 65536), 23);
        }}});
  table<float, 2>("exp2Float", 128, [](int i, float(&row)[2]) {
    const Real upper = power(i, 128).grid(22);
    row[0] = upper.toFloat();
    row[1] = (power(i, 128) - upper).toFloat();
  });
  table<double, 2>("exp2Double", 128, [](int i, double(&row)[2]) {
    row[0] = power(i, 128).toDouble();
    row[1] = (power(i, 128) - row[0]).toDouble();
  });

  // The vector logarithm to base 2: a reciprocal that brings the significand close to `target`, and its
  // logarithm with an upper part of 21 bits.
  const auto reciprocal = [](int i) { return significant(target / (1 + Real(i) / 1024), 23); };
  table<double, 1>("reciprocal1024", 1025,
                   [&](int i, double(&row)[1]) { row[0] = reciprocal(i).toDouble(); });
  table<double, 2>("log2Of1024", 1025, [&](int i, double(&row)[2]) {
    const Real value = log2(target / reciprocal(i)) - (i >= 512 ? 1 : 0);
    if (value.isZero()) {
      row[0] = row[1] = 0;
      return;
    }
    split(value, 20 - value.exponent(), row);
  });

  // The fast one: ln(512 / r) or ln(1024 / r) for the integers r from 512 on.
  table<double, 1>("lnOfReciprocal", 513, [](int i, double(&row)[1]) {
    row[0] = log(Real(i <= 212 ? 512 : 1024) / (512 + i)).toDouble();
    if (i == 0) row[0] = -0.0;
  });
  // Powers of two for linear interpolation, scaled to centre its error. A product of 0 must give exactly 1
  // in double; in float, the scaled value rounds to 1 by itself.
  const auto scaled = [](int i) { return power(i, 2048).toDouble() * centring; };
  table<double, 1>("exp2ScaledFloat", 2048, [&](int i, double(&row)[1]) { row[0] = scaled(i); });
  table<double, 1>("exp2Scaled", 2048, [&](int i, double(&row)[1]) {
    row[0] = i == 0 ? 1 : i == 1242 ? 0x1.85c2c5c967fb5p0 : scaled(i);
  });

  // The float logarithm in pairs: a reciprocal of 8 bits and its logarithm with an upper part in steps
  // of 2^-14. The fourth column fills the row up to a vector.
  table<float, 4>("lnPairs", 65, [](int i, float(&row)[4]) {
    const Real r = (1 / (1 + Real(i) / 64)).grid(8), value = -log(r), upper = value.cut(14);
    row[0] = upper.toFloat();
    row[1] = (value - upper).toFloat();
    row[2] = r.toFloat();
    row[3] = 0;
  });
}
