// Tables of the exponentials and logarithms.
#include <cmath>
#include <limits>

#include "tools/tables/emit.hpp"

// 2^(j/count) in two parts, the first with so many digits behind the point
template <class T>
void powers(const char* name, int count, int digits = std::numeric_limits<T>::digits - 1) {
  table<T, 2>(name, count, [=](int j, T(&row)[2]) {
    const Real power = exp2(Real(j) / count);
    row[0] = power.grid(digits).template to<T>();
    row[1] = (power - row[0]).template to<T>();
  });
}
// 2^(j/count) as one number, from whose bits j is taken off where exponent and fraction meet. A kernel adds
// the whole k = j + count * m there, which restores j and multiplies by 2^m.
template <class T, class Bits>
void nearestPowers(const char* name, int count) {
  table<T, 1>(name, count, [=](int j, T(&row)[1]) {
    const Bits step = (Bits{1} << (std::numeric_limits<T>::digits - 1)) / count;
    row[0] = std::bit_cast<T>(std::bit_cast<Bits>(exp2(Real(j) / count).to<T>()) - j * step);
  });
}

// The logarithm of `top`/R in two parts, for R from top/2 to top, less that of 2^bias, which the two parts
// of log 2 give as they stand. So a kernel that adds exponent * log 2 finds an exact 0 at the powers of two.
template <class T>
void logarithms(const char* name, int top, int bias, int digits, Real (*log)(const Real&), double log2High,
                double log2Low) {
  table<T, 2>(name, top / 2 + 1, [=](int i, T(&row)[2]) {
    const int r = top / 2 + i;
    const Real value = i == 0 ? Real(0) : log(Real(top) / r), high = value.grid(digits);
    const int whole = i == 0 ? bias - 1 : bias;
    row[0] = (high - Real(whole) * log2High).template to<T>();
    row[1] = (value - high - Real(whole) * log2Low).template to<T>();
  });
}
// The same as one double, between -log(2)/2 and log(2)/2: past the middle, log 2 counts as one more exponent.
void centredLogarithms(const char* name, Real (*log)(const Real&)) {
  table<double, 1>(name, 513, [=](int i, double(&row)[1]) {
    row[0] = log(Real(i <= 212 ? 512 : 1024) / (512 + i)).toDouble();
  });
}

// For the special routines: `scale` times a short reciprocal r of 1 + j/64, and -log r in two parts.
template <class T>
void shortReciprocals(const char* name, int digits, int digitsOfLog, Real (*log)(const Real&),
                      double scale = 1) {
  table<T, 3>(name, 65, [=](int j, T(&row)[3]) {
    const Real r = (Real(64) / (64 + j)).grid(digits), value = log(Real(1) / r),
               high = value.cut(digitsOfLog);
    row[0] = (r * scale).template to<T>();
    row[1] = high.template to<T>();
    row[2] = (value - high).template to<T>();
  });
}

int main() {
  head();
  powers<float>("exp2By64Float", 64);
  powers<float>("exp2By128Float", 128);
  powers<float>("exp2By64Short", 64, 11);
  powers<double>("exp2By64", 64);
  powers<double>("exp2By128", 128);
  powers<double>("exp2By128Short", 128, 25);
  nearestPowers<float, std::uint32_t>("exp2By32Nearest", 32);
  nearestPowers<double, std::uint64_t>("exp2By128Nearest", 128);
  nearestPowers<double, std::uint64_t>("exp2By1024", 1024);
  // 2^(j/64) and the rest relative to it
  table<double, 2>("exp2By64Relative", 64, [](int j, double(&row)[2]) {
    const Real power = exp2(Real(j) / 64);
    row[0] = power.toDouble();
    row[1] = ((power - row[0]) / row[0]).toDouble();
  });

  logarithms<double>("lnRows", 1024, 1023, 40, log, 0.6931471805582987, 1.6465949582866463e-12);
  logarithms<double>("log10Rows", 444, 1023, 40, log10, 0.30102999566224753, 1.7336659603714182e-12);
  logarithms<double>("log2Rows", 738, 1023, 40, log2, 1, 0);
  logarithms<float>("log10RowsFloat", 222, 127, 14, log10, 0.30103302f, -3.0243536e-6f);
  logarithms<float>("log2RowsFloat", 184, 127, 14, log2, 1, 0);
  logarithms<float>("log1pRowsFloat", 256, 127, 14, log, 0.69314575f, 1.4285906e-6f);
  centredLogarithms("lnColumn", log);
  centredLogarithms("log10Column", log10);
  centredLogarithms("log2Column", log2);
  shortReciprocals<double>("lnShort", 11, 42, log);
  shortReciprocals<double>("log10Short", 7, 42, log10, 0.43359375);
  shortReciprocals<float>("log10ShortFloat", 7, 18, log10, 111.17969f);
  shortReciprocals<float>("log1pShortFloat", 7, 18, log);

  // The reciprocal r of 512/(512 + k) to 23 digits, and -ln r, or -ln(2 r) from the middle on
  table<double, 2>("lnReciprocals", 513, [](int k, double(&row)[2]) {
    const Real r = (Real(512) / (512 + k)).grid(23);
    row[0] = r.toDouble();
    row[1] = log(Real(k < 256 ? 1 : 0.5) / r).toDouble();
  });
  // Short reciprocals of 1 + (j + 1/2)/256 and what log2 makes of them
  table<double, 3>("log2By256", 256, [](int j, double(&row)[3]) {
    const Real r = (Real(512) / (512 + 2 * j + 1)).grid(11), value = log2(Real(1) / r);
    const Real high = value.cut(20 - value.exponent());
    row[0] = r.toDouble();
    row[1] = high.toDouble();
    row[2] = (value - high).toDouble();
  });
  // As shortReciprocals gives them, but for these upper parts, in units of 2^-16, which results rest on
  static constexpr int upper[65] = {
      0,     1488,  2904,  4344,  5708,  7092,  8496,  9818,  11160, 12414, 13740, 14976, 16228,
      17497, 18727, 19917, 21121, 22283, 23459, 24589, 25734, 26831, 27941, 29002, 30138, 31160,
      32257, 33302, 34292, 35360, 36372, 37326, 38359, 39334, 40319, 41242, 42176, 43118, 44070,
      44956, 45927, 46832, 47669, 48590, 49444, 50382, 51172, 52049, 52934, 53746, 54564, 55390,
      56223, 57064, 57826, 58681, 59457, 60240, 61028, 61736, 62537, 63256, 64070, 64800, 65536,
  };
  table<float, 3>("log2ShortFloat", 65, [](int j, float(&row)[3]) {
    const Real r = (Real(64) / (64 + j)).grid(11), high = Real(upper[j]).times2(-16);
    const double product = (r * 369.33008f).toDouble(), unit = product < 256 ? 0x1p-16 : 0x1p-15;
    row[0] = static_cast<float>(std::round(product / unit) * unit);  // halves go up
    row[1] = high.toFloat();
    row[2] = (log2(Real(1) / r) - high).toFloat();
  });
}
