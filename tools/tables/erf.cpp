// Tables of the error function and of the tails of the normal distribution, at evenly spaced points.
#include <algorithm>
#include <cmath>
#include <limits>

#include "tools/tables/emit.hpp"
#include "tools/tables/fit.hpp"

static Real erf(const Real& x) { return Real::call(mpfr_erf, x); }
static Real erfc(const Real& x) {  // 140 bits are enough, and take a fraction of the time
  Real result;
  mpfr_t few;
  mpfr_init2(few, 140);
  mpfr_erfc(few, x.get(), MPFR_RNDN);
  mpfr_set(result.get(), few, MPFR_RNDN);
  mpfr_clear(few);
  return result;
}
static Real down(const Real& x, int digits) { return x.cut(digits - 1 - x.exponent()); }

// erf and its slope
template <class T>
static void erfAndSlope(const char* name, int rows) {
  table<T, 2>(name, rows, [&](int k, T(&row)[2]) {
    const Real x = Real(k) / 128;
    row[0] = erf(x).to<T>();
    row[1] = (2 / sqrt(Real::pi()) * exp(-x * x)).template to<T>();
  });
}
// erf cut to a number, `scale` times the rest, and `scale` times e^-x²; the first four rows all stand for 0.
template <class T>
static void erfInParts(const char* name, int rows, int steps, double scale) {
  table<T, 4>(name, rows, [&](int k, T(&row)[4]) {
    const Real x = Real(k < 4 ? 0 : k) / steps;
    row[0] = k < 4 ? 0 : down(erf(x), std::numeric_limits<T>::digits).template to<T>();
    row[1] = ((erf(x) - row[0]) * scale).template to<T>();
    row[2] = (exp(-x * x) * scale).template to<T>();
    row[3] = 0;
  });
}

// The tail beyond k / steps and the density there, times `scale`; zeros in the last row
struct Tail {
  Real (*tail)(const Real&);
  Real (*density)(const Real&);
  int below = 0;  // by how many powers of two the density may lie below the tail
};
static const Tail ofErfc = {erfc, [](const Real& x) { return 2 / sqrt(Real::pi()) * exp(-x * x); }};
static const Tail ofNormal = {[](const Real& x) { return erfc(x / sqrt(Real(2))) / 2; },
                              [](const Real& x) { return exp(-x * x / 2) / sqrt(2 * Real::pi()); }, 1};
template <class T>
static void tail(const char* name, const Tail& f, int rows, int steps, int scale) {
  table<T, 2>(name, rows, [&](int k, T(&row)[2]) {
    const Real x = Real(k) / steps;
    row[0] = k == rows - 1 ? 0 : f.tail(x).times2(scale).template to<T>();
    row[1] = k == rows - 1 ? 0 : f.density(x).times2(scale).template to<T>();
  });
}
// The same with more digits of the tail, in two words: the tail cut to a number; and what that lacks, in
// units of the density, above how far the bits of the density are from those of the tail. From `turn` on
// there are four times as many points. The last row stands for 0: its numbers vanish without their scale, but
// are so large that no product with them is subnormal.
template <class T, class Word>
static void packedTail(const char* name, const Tail& f, int rows, int steps, int scale, int turn = 100) {
  constexpr int digits = std::numeric_limits<T>::digits, place = digits + 2;
  table<Word, 2>(name, rows, [&](int k, Word(&row)[2]) {
    const int far = std::max(0, k - turn * steps);
    const Real x = (Real(k - far) + Real(far) / 4) / steps;
    const Real exact = f.tail(x).times2(scale);
    const T cut = down(exact, digits).template to<T>(), density = f.density(x).times2(scale).template to<T>();
    const Word missing = std::lround(((exact - cut) / density).times2(sizeof(T) == 4 ? 29 : 61).toDouble());
    row[0] = std::bit_cast<Word>(cut);
    row[1] = missing << place | (std::bit_cast<Word>(density) - row[0] + (Word(f.below) << (digits - 1)));
    if (k == rows - 1) row[0] = std::bit_cast<Word>(T(sizeof(T) == 4 ? 0x1p-87 : 0x1p-960)), row[1] = 0;
  });
}

int main() {
  head();
  erfAndSlope<float>("erfFloat", 504);
  erfAndSlope<double>("erfDouble", 768);
  erfInParts<float>("erfFloatInParts", 1007, 256, 64);
  erfInParts<double>("erfDoubleInParts", 768, 128, 0x1p32);

  tail<float>("erfcFloatEP", ofErfc, 323, 32, 48);
  tail<float>("erfcFloatLA", ofErfc, 645, 64, 48);
  packedTail<float, std::uint32_t>("erfcFloatHA", ofErfc, 644, 64, 64);
  packedTail<double, std::uint64_t>("erfcDouble", ofErfc, 12029, 128, 128, 5);

  tail<float>("normalFloatEP", ofNormal, 455, 32, 48);
  tail<float>("normalFloatLA", ofNormal, 908, 64, 48);
  packedTail<float, std::uint32_t>("normalFloatHA", ofNormal, 908, 64, 64);
  tail<double>("normalDoubleEP", ofNormal, 2465, 64, 128);
  packedTail<double, std::uint64_t>("normalDouble", ofNormal, 15101, 128, 128, 12);

  // The normal tail beyond x by pieces, in which (1 + x)^4 keeps its exponent; from the seventh on times
  // e^(x²/2)
  table<long double, 18>("normalPieces", 22, [](int e, long double(&row)[18]) {
    const Real low = exp2(Real(e) / 4) - 1, high = exp2(Real(e + 1) / 4) - 1;
    const auto f = [e](const Real& x) {
      return e < 6 ? ofNormal.tail(x) : ofNormal.tail(x) * exp(x * x / 2);
    };
    const auto c = fit(16, low, high, row[0] = ((low + high) / 2).toLongDouble(), 1, f);
    for (int k = 0; k < 17; ++k) row[k + 1] = c[k].toLongDouble();
  });
}
