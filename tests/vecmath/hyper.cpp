// Hyperbolic functions and their inverses: known results, and errors over all arguments.
#include "tests/support/known.hpp"

namespace {

constexpr float inf = INFINITY, nan = NAN, largest = std::numeric_limits<float>::max();
constexpr double infinity = INFINITY, notANumber = NAN, last = std::numeric_limits<double>::max();

class Hyperbolic : public KnownResults {};

// Among arguments that all of these functions take without special care, but Acosh
template <class T>
void checkAll(std::initializer_list<Known<T>> list) {
  // 0.5 is outside the domain of Acosh, which begins at 1, so its rows go to check(k) without it.
  for (const Known<T>& k : list) check(k, T(0.5));
}

TEST_F(Hyperbolic, FloatInverses) {
  // For large x, acosh x is about ln 2x: 2^30 gives 31 ln 2 = 21.48756, and the largest float
  // still has a finite result although its square overflows. One step below 1 the result is
  // already NaN.
  for (const Known<float>& k : {
           FLOATS(Acosh, 1, 0),
           FLOATS(Acosh, 0x1p30f, 21.487562f),
           FLOATS(Acosh, largest, 89.415985f),
           FLOATS(Acosh, inf, inf),
           FLOATS(Acosh, nan, nan),
           FLOATS(Acosh, 0.99999994f, -nan, 1),
           FLOATS(Acosh, -0.0f, -nan, 1),
           FLOATS(Acosh, -inf, -nan, 1),
       })
    check(k);
  // Both functions are odd and about x near 0, so the sign of a zero and the smallest subnormal
  // number have to come through unchanged. Atanh has poles at 1 and -1, and no real value one step
  // beyond them.
  checkAll<float>({
      FLOATS(Asinh, 0, 0),
      FLOATS(Asinh, -0.0f, -0.0f),
      FLOATS(Asinh, -0x1p-149f, -0x1p-149f),
      FLOATS(Asinh, 1e-5f, 1e-5f),
      FLOATS(Asinh, -0x1p30f, -21.487562f),
      FLOATS(Asinh, largest, 89.415985f),
      FLOATS(Asinh, -inf, -inf),
      FLOATS(Asinh, nan, nan),
      FLOATS(Atanh, 0, 0),
      FLOATS(Atanh, -0.0f, -0.0f),
      FLOATS(Atanh, 0x1p-149f, 0x1p-149f),
      FLOATS(Atanh, -1e-5f, -1e-5f),
      FLOATS(Atanh, 1, inf, 2),
      FLOATS(Atanh, -1, -inf, 2),
      FLOATS(Atanh, 1.0000001f, -nan, 1),
      FLOATS(Atanh, -inf, -nan, 1),
      FLOATS(Atanh, nan, nan),
  });
}
TEST_F(Hyperbolic, DoubleInverses) {
  for (const Known<double>& k : {
           DOUBLES(Acosh, 1, 0),
           DOUBLES(Acosh, infinity, infinity),
           DOUBLES(Acosh, notANumber, notANumber),
           DOUBLES(Acosh, 0.9999999999999999, -notANumber, 1),
           DOUBLES(Acosh, 0, -notANumber, 1),
       })
    check(k);
  checkAll<double>({
      DOUBLES(Asinh, -0.0, -0.0),
      DOUBLES(Asinh, 0x1p-1074, 0x1p-1074),
      DOUBLES(Asinh, infinity, infinity),
      DOUBLES(Asinh, notANumber, notANumber),
      DOUBLES(Atanh, -0.0, -0.0),
      DOUBLES(Atanh, 0x1p-1074, 0x1p-1074),
      DOUBLES(Atanh, -1, -infinity, 2),
      DOUBLES(Atanh, 1.0000000000000002, -notANumber, 1),
      DOUBLES(Atanh, infinity, -notANumber, 1),
      DOUBLES(Atanh, notANumber, notANumber),
  });
}

TEST_F(Hyperbolic, Float) {
  // 89.4159851f and 89.4159927f are neighbours, 2^-17 apart, and the overflow of Cosh and Sinh
  // falls between them. At 10 tanh lacks 4e-9 of 1, less than half a step, and rounds to 1.
  // _arqsSinh_11 has a row of its own because its result for 1e-30f is smaller than the argument
  // by a share of 6.4e-5.
  checkAll<float>({
      FLOATS(Cosh, 0, 1),
      FLOATS(Cosh, -0.0f, 1),
      FLOATS(Cosh, -89.4159851f, 3.40281961e38f),
      FLOATS(Cosh, -89.4159927f, inf, 3),
      FLOATS(Cosh, largest, inf, 3),
      FLOATS(Cosh, -inf, inf),
      FLOATS(Cosh, nan, nan),
      FLOATS(Sinh, -0.0f, -0.0f),
      FLOATS(Sinh, 89.4159851f, 3.40281961e38f),
      FLOATS(Sinh, -89.4159927f, -inf, 3),
      FLOATS(Sinh, -inf, -inf),
      FLOATS(Sinh, nan, nan),
      FLOATS(Tanh, -0.0f, -0.0f),
      FLOATS(Tanh, 1e-40f, 1e-40f),
      FLOATS(Tanh, 10, 1),
      FLOATS(Tanh, -largest, -1),
      FLOATS(Tanh, -inf, -1),
      FLOATS(Tanh, nan, nan),
      ONE(_arqsSinh, 1e-30f, 1e-30f),
      ONE(_arqsSinh_21, -1e-40f, -1e-40f),
      ONE(_arqsSinh_11, 1e-30f, 0x1.fff792p-1f * 1e-30f),
  });
}
TEST_F(Hyperbolic, Double) {
  // At 19.5 tanh is 1 - 2.3e-17, which rounds to 1; _arqdTanh_50 is listed one step lower, at 1 -
  // 2^-53. For -1e-160 the term in x^3 is far below the smallest double, so the result is the
  // argument.
  checkAll<double>({
      DOUBLES(Cosh, 0, 1),
      DOUBLES(Cosh, -710.475860073944, infinity, 3),
      DOUBLES(Cosh, -infinity, infinity),
      DOUBLES(Cosh, notANumber, notANumber),
      DOUBLES(Sinh, -0.0, -0.0),
      DOUBLES(Sinh, 0x1p-1074, 0x1p-1074),
      DOUBLES(Sinh, -710.475860073944, -infinity, 3),
      DOUBLES(Sinh, -infinity, -infinity),
      DOUBLES(Sinh, notANumber, notANumber),
      DOUBLES(Tanh, -0.0, -0.0),
      DOUBLES(Tanh, 0x1p-1074, 0x1p-1074),
      DOUBLES(Tanh, -1e-160, -1e-160),
      DOUBLES(Tanh, 20, 1),
      DOUBLES(Tanh, -last, -1),
      DOUBLES(Tanh, infinity, 1),
      DOUBLES(Tanh, notANumber, notANumber),
      ONE(_arqdTanh, 19.5, 1),
      ONE(_arqdTanh_50, 19.5, 0.9999999999999999),
  });
}

// Where subnormal numbers count as zeros, the normal ones next to them keep all digits.
template <class T>
void checkFlushed(std::initializer_list<Known<T>> functions) {
  const T subnormal = std::numeric_limits<T>::denorm_min() * 77,
          normal = std::numeric_limits<T>::min() * T(1.7);
  // This fits odd functions that equal x to the last digit for tiny x; Cosh, which is 1 there,
  // could not be checked this way.
  for (const Known<T>& k : functions)
    for (const auto function : {k.la, k.ha, k.ep}) {
      // Subnormal and normal numbers alternate, so one call has to treat neighbours differently.
      const T x[4] = {-subnormal, normal, subnormal, -normal};
      T y[4];
      function(4, x, y);
      // Odd places must return the argument itself, even places a zero with the argument's sign:
      // T(i - 1) * 0 is -0 for i = 0, where x is -subnormal, and +0 for i = 2. Bits are compared
      // because -0 == 0 would hide a wrong sign.
      for (int i = 0; i < 4; ++i) EXPECT_EQ(bits(y[i]), bits(i % 2 ? x[i] : T(i - 1) * 0)) << k.name;
    }
}
TEST_F(Hyperbolic, FlushingSubnormalNumbers) {
  _arqSetMode(FTZDAZ_ON);
  checkFlushed<float>({FLOATS(Asinh, 0, 0), FLOATS(Atanh, 0, 0)});
  checkFlushed<double>(
      {DOUBLES(Sinh, 0, 0), DOUBLES(Tanh, 0, 0), DOUBLES(Asinh, 0, 0), DOUBLES(Atanh, 0, 0)});
  // Flushing has to end here, since the lists of known results expect subnormal numbers such as
  // 0x1p-149f back.
  _arqSetMode(FTZDAZ_OFF);
}

// ---- Errors: at most a tenth above the largest ever found ----

TEST(HyperbolicAccuracy, Float) {
  // The first row has to name its type: the loop deduces the element type from it, and bare braces
  // give none. Two rows of one function carry the same three bounds and differ in the range they
  // sweep.
  for (const Sweep<float>& s : {
           Sweep<float>{"Acosh", ENTRIES_s(Acosh), mpfr_acosh, 1, largest, 2.8, 0.6, 12.6},
           {"Cosh", ENTRIES_s(Cosh), mpfr_cosh, -89.41598f, 89.41598f, 2, 0.63, 14.7},
           {"Cosh near 0", ENTRIES_s(Cosh), mpfr_cosh, -3, 3, 2, 0.63, 14.7},
           {"Sinh", ENTRIES_s(Sinh), mpfr_sinh, -89.41598f, 89.41598f, 2.1, 0.8, 13.4},
           {"Sinh near 0", ENTRIES_s(Sinh), mpfr_sinh, -3, 3, 2.1, 0.8, 13.4},
           {"Tanh", ENTRIES_s(Tanh), mpfr_tanh, -12, 12, 1.7, 0.57, 23},
           {"Acosh near 1", ENTRIES_s(Acosh), mpfr_acosh, 1, 3, 2.8, 0.6, 12.6},
           {"Asinh", ENTRIES_s(Asinh), mpfr_asinh, -largest, largest, 2.2, 0.64, 12.6},
           {"Asinh near 0", ENTRIES_s(Asinh), mpfr_asinh, -2, 2, 2.2, 0.64, 12.6},
           {"Atanh", ENTRIES_s(Atanh), mpfr_atanh, -0.99999994f, 0.99999994f, 2.2, 0.63, 12.6},
       })
    check(s);
}
TEST(HyperbolicAccuracy, Double) {
  // Cosh and Sinh stop just below the overflow at 710.475860073944. Tanh goes to 22, a little past
  // 20 where it is already 1, and Atanh to the last doubles before its poles.
  for (const Sweep<double>& s : {
           Sweep<double>{"Acosh", ENTRIES_d(Acosh), mpfr_acosh, 1, last, 2.8, 0.78, 51},
           {"Cosh", ENTRIES_d(Cosh), mpfr_cosh, -710.4758600739, 710.4758600739, 1.65, 0.83, 51},
           {"Cosh near 0", ENTRIES_d(Cosh), mpfr_cosh, -3, 3, 1.65, 0.83, 51},
           {"Sinh", ENTRIES_d(Sinh), mpfr_sinh, -710.4758600739, 710.4758600739, 2.3, 0.92, 51},
           {"Sinh near 0", ENTRIES_d(Sinh), mpfr_sinh, -3, 3, 2.3, 0.92, 51},
           {"Tanh", ENTRIES_d(Tanh), mpfr_tanh, -22, 22, 0.92, 0.6, 52},
           {"Acosh near 1", ENTRIES_d(Acosh), mpfr_acosh, 1, 3, 2.8, 0.78, 51},
           {"Asinh", ENTRIES_d(Asinh), mpfr_asinh, -last, last, 2.3, 0.79, 51},
           {"Asinh near 0", ENTRIES_d(Asinh), mpfr_asinh, -2, 2, 2.3, 0.79, 51},
           {"Atanh", ENTRIES_d(Atanh), mpfr_atanh, -0.9999999999999999, 0.9999999999999999, 2.4, 0.79, 34.9},
       })
    check(s);
}

}  // namespace
