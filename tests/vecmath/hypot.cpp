/*
 * Checks sqrt(x * x + y * y) for float and double in three accuracies. Accuracy is the worst error
 * against MPFR over two sets of random pairs, while exact results are listed for infinities, NaNs,
 * zeros and the ends of the range. A last test runs the same functions where subnormal numbers are
 * flushed to zero.
 */
#include "tests/support/two_arguments.hpp"

namespace {

template <class T>
void expectAccuracy(Function2<T> function, double bound, double (*errorOf)(T, const Real&) = ulpError<T>) {
  const auto exact = [](const Real& x, const Real& y) { return Real::call(mpfr_hypot, x, y); };
  for (const auto& [x, y] : {randomBits<T>(50000), randomWithin<T>(9, 50000)})
    EXPECT_TRUE(within(bound, worstError(function, x, y, exact, errorOf)));
}
TEST(Hypot, Accuracy) {
  // Two accuracies are bounded in units in the last place, the lowest by a relative error:
  // 0x1.8p-12 is about 3.7e-4.
  expectAccuracy<float>(_arqsHypot, 0.65);
  expectAccuracy<float>(_arqsHypot_21, 1.5);
  expectAccuracy<float>(_arqsHypot_11, 0x1.8p-12, relativeError<float>);
  expectAccuracy<double>(_arqdHypot, 0.9);
  expectAccuracy<double>(_arqdHypot_50, 2.4);
  expectAccuracy<double>(_arqdHypot_26, 0x1p-32, relativeError<double>);
}

template <class T>
void expectExact(const std::vector<Function2<T>>& accuracies, T big) {
  constexpr T infinity = std::numeric_limits<T>::infinity(), nan = std::numeric_limits<T>::quiet_NaN(),
              tiny = std::numeric_limits<T>::denorm_min(), most = std::numeric_limits<T>::max();
  // Infinity wins over NaN. The triangles 3, 4, 5 scaled by big and tiny have squares that
  // overflow or vanish although the result can be represented: 5 * 2^125 is a float, its square is
  // not.
  expectListed<T>("Hypot", accuracies,
                  {{0, -T{0}, 0},
                   {-T{0}, -T{0}, 0},
                   {infinity, nan, infinity},
                   {nan, -infinity, infinity},
                   {-infinity, 3, infinity},
                   {nan, 1, nan},
                   {1, nan, nan},
                   {3 * big, 4 * big, 5 * big},
                   {0x1p-70, 0, 0x1p-70},
                   {3 * tiny, 4 * tiny, 5 * tiny},
                   {-tiny, 0, tiny},
                   {most, most, infinity}});
}
TEST(Hypot, SpecialValues) {
  expectExact<float>({_arqsHypot, _arqsHypot_21, _arqsHypot_11}, 0x1p125f);
  expectExact<double>({_arqdHypot, _arqdHypot_50, _arqdHypot_26}, 0x1p1021);
  expectListed<float>("Hypot", {_arqsHypot, _arqsHypot_21}, {{-3, 4, 5}, {0x1p-33, 0, 0x1p-33}});
  expectListed<double>("Hypot", {_arqdHypot, _arqdHypot_50}, {{-3, 4, 5}, {0x1p-33, 0, 0x1p-33}});
}

TEST(Hypot, FlushToZero) {
  expectDigitsWhenFlushing<float>({_arqsHypot, _arqsHypot_21, _arqsHypot_11});
  expectDigitsWhenFlushing<double>({_arqdHypot, _arqdHypot_50, _arqdHypot_26});
}

}  // namespace
