// Inverse trigonometric functions in radians and in half turns: known results, and errors over all arguments.
#include "tests/support/known.hpp"

namespace {

constexpr float inf = INFINITY, nan = NAN;
constexpr double infinity = INFINITY, notANumber = NAN;

class InverseTrig : public KnownResults {};

template <class T>
void checkAll(std::initializer_list<Known<T>> list) {
  // 0.5 lies inside [-1, 1], so it is a valid argument for the inverse sine and cosine as well.
  for (const Known<T>& k : list) check(k, T(0.5));
}

TEST_F(InverseTrig, Float) {
  // This is pi / 2 rounded to a float. Doubling and halving are exact, so 2 * quarter and quarter
  // / 2 are the floats nearest to pi and pi / 4.
  constexpr float quarter = 0x1.921fb6p0f;  // of a turn
  // The functions in half turns give the angle divided by pi: Acospi(-1) is 1, Asinpi(1) is 0.5,
  // and 1e-40f becomes 3.1831e-41f. ONE names a single function where the accuracies differ: Atan
  // of 1 is quarter / 2 in two of them but 0x1.9214fp-1f in _arqsAtan_11. The listed sign of a NaN
  // differs too: -nan stays -nan in _arqsAtan and becomes nan in _arqsAtan_21.
  checkAll<float>({
      FLOATS(Acos, 1, 0),
      FLOATS(Acos, -1, 2 * quarter),
      FLOATS(Acos, -0.0f, quarter),
      FLOATS(Acos, 1e-40f, quarter),
      FLOATS(Acos, 1.0000001f, -nan, 1),
      FLOATS(Acos, -inf, -nan, 1),
      FLOATS(Acos, nan, nan),
      FLOATS(Acospi, 1, 0),
      FLOATS(Acospi, -1, 1),
      FLOATS(Acospi, 0, 0.5f),
      FLOATS(Acospi, -2, -nan, 1),
      FLOATS(Asin, 0, 0),
      FLOATS(Asin, -0.0f, -0.0f),
      FLOATS(Asin, 1, quarter),
      FLOATS(Asin, -1, -quarter),
      FLOATS(Asin, -1.0000001f, -nan, 1),
      FLOATS(Asin, nan, nan),
      FLOATS(Asinpi, -0.0f, -0.0f),
      FLOATS(Asinpi, 1, 0.5f),
      FLOATS(Asinpi, -1, -0.5f),
      FLOATS(Asinpi, inf, -nan, 1),
      ONE(_arqsAsinpi, 1e-40f, 3.1831e-41f),
      ONE(_arqsAsinpi_21, 1e-40f, 3.1831e-41f),
      FLOATS(Atan, 0, 0),
      FLOATS(Atan, -0.0f, -0.0f),
      FLOATS(Atan, inf, quarter),
      FLOATS(Atan, -3e38f, -quarter),
      ONE(_arqsAtan, -nan, -nan),
      ONE(_arqsAtan, 1, quarter / 2),
      ONE(_arqsAtan, -1e-40f, -1e-40f),
      ONE(_arqsAtan_21, 1, quarter / 2),
      ONE(_arqsAtan_21, 0.5f, 0x1.dac672p-2f),
      ONE(_arqsAtan_11, 1, 0x1.9214fp-1f),
      ONE(_arqsAtan_21, -nan, nan),
      ONE(_arqsAtan_11, nan, -nan),
      FLOATS(Atanpi, nan, nan),
      FLOATS(Atanpi, -nan, -nan),
      FLOATS(Atanpi, -0.0f, -0.0f),
      FLOATS(Atanpi, -inf, -0.5f),
      FLOATS(Atanpi, 1e38f, 0.5f),
      ONE(_arqsAtanpi, -1, -0.25f),
      ONE(_arqsAtanpi, 0.5f, 0x1.2e4052p-3f),
      ONE(_arqsAtanpi, 2, 0x1.68dfd8p-2f),
      ONE(_arqsAtanpi, 1e-40f, 3.1831e-41f),
  });
}
TEST_F(InverseTrig, Double) {
  // Subnormal results are rounded to whole steps of 5e-324. -3e-323 is 6 steps, and 6 / pi = 1.91
  // rounds to 2, which is -1e-323; 1e-323 is 2 steps, and 2 / pi = 0.64 rounds to 1; a single step
  // leaves 0.32 and vanishes.
  checkAll<double>({
      DOUBLES(Acos, 1, 0),
      DOUBLES(Acos, -1, M_PI),
      DOUBLES(Acos, 0, M_PI_2),
      DOUBLES(Acos, 1.0000000000000002, -notANumber, 1),
      DOUBLES(Acos, notANumber, notANumber),
      DOUBLES(Acospi, 1, 0),
      DOUBLES(Acospi, -1, 1),
      DOUBLES(Acospi, 1e-20, 0.5),
      DOUBLES(Asin, -0.0, -0.0),
      DOUBLES(Asin, 1e-300, 1e-300),
      DOUBLES(Asin, -1, -M_PI_2),
      DOUBLES(Asin, -infinity, -notANumber, 1),
      DOUBLES(Asinpi, -0.0, -0.0),
      DOUBLES(Asinpi, 1, 0.5),
      DOUBLES(Asinpi, 1e-300, 3.183098861837907e-301),
      DOUBLES(Asinpi, 5e-324, 0),
      DOUBLES(Asinpi, -3e-323, -1e-323),
      DOUBLES(Asinpi, -7, -notANumber, 1),
      DOUBLES(Atan, -0.0, -0.0),
      DOUBLES(Atan, 1, M_PI_4),
      DOUBLES(Atan, -infinity, -M_PI_2),
      DOUBLES(Atan, 1e300, M_PI_2),
      DOUBLES(Atan, 1e-310, 1e-310),
      DOUBLES(Atan, notANumber, notANumber),
      DOUBLES(Atanpi, 0, 0),
      DOUBLES(Atanpi, -1, -0.25),
      DOUBLES(Atanpi, infinity, 0.5),
      DOUBLES(Atanpi, -1e300, -0.5),
      DOUBLES(Atanpi, 1e-323, 5e-324),
      DOUBLES(Atanpi, 5e-324, 0),
      ONE(_arqdAtanpi, 0.5, 0.14758361765043326),
      ONE(_arqdAtanpi, 1.5, 0.3128329581890012),
  });
}

// The arguments are normal numbers, a third of them is not.
TEST_F(InverseTrig, SubnormalResultsVanishWhereTheyCountAsZeros) {
  // 3e-38 is above the smallest normal float, 1.18e-38, but 3e-38 / pi = 9.5e-39 is below it. For
  // doubles 3e-308 stands in the same way to 2.2e-308.
  _arqSetMode(FTZDAZ_ON | ARQ_ERRMODE_CALLBACK);
  // A flushed result keeps its sign: -3e-38f gives -0.0f.
  checkAll<float>({FLOATS(Asinpi, 3e-38f, 0), FLOATS(Atanpi, 3e-38f, 0), FLOATS(Atanpi, -3e-38f, -0.0f)});
  checkAll<double>({DOUBLES(Asinpi, 3e-308, 0), DOUBLES(Atanpi, 3e-308, 0), DOUBLES(Atanpi, -3e-308, -0.0)});
  // The lists above expect subnormal results such as 5e-324, so flushing must not outlast this
  // test.
  _arqSetMode(FTZDAZ_OFF);
}

// ---- Errors: at most a tenth above the largest ever found ----

TEST(InverseTrigAccuracy, Float) {
  // Inverse sine and cosine are swept over their whole domain. Atan and Atanpi get a second,
  // narrow range with the same bounds, because far out the result hardly moves: from 1e8 on, atan
  // is within 1e-8 of pi / 2.
  for (const Sweep<float>& s : {
           Sweep<float>{"Acos", ENTRIES_s(Acos), mpfr_acos, -1, 1, 1.4, 0.87, 14.7},
           {"Asin", ENTRIES_s(Asin), mpfr_asin, -1, 1, 2.3, 0.79, 13.8},
           {"Atan", ENTRIES_s(Atan), mpfr_atan, -1e30f, 1e30f, 2.7, 0.75, 12},
           {"Atan near 1", ENTRIES_s(Atan), mpfr_atan, -3, 3, 2.7, 0.75, 12},
           {"Atanpi", ENTRIES_s(Atanpi), mpfr_atanpi, -1e30f, 1e30f, 3.5, 0.82, 12},
           {"Atanpi near 1", ENTRIES_s(Atanpi), mpfr_atanpi, -3, 3, 3.5, 0.82, 12},
           {"Acospi", ENTRIES_s(Acospi), mpfr_acospi, -1, 1, 2.7, 0.85, 14.7},
           {"Asinpi", ENTRIES_s(Asinpi), mpfr_asinpi, -1, 1, 3.7, 0.87, 13.8},
       })
    check(s);
}
// The wide range of Atan and Atanpi reaches 1e300, where x * x would overflow while 1 / x is still
// a normal number.
TEST(InverseTrigAccuracy, Double) {
  for (const Sweep<double>& s : {
           Sweep<double>{"Acos", ENTRIES_d(Acos), mpfr_acos, -1, 1, 1.3, 0.9, 30.6},
           {"Asin", ENTRIES_d(Asin), mpfr_asin, -1, 1, 2.3, 0.89, 29.7},
           {"Atan", ENTRIES_d(Atan), mpfr_atan, -1e300, 1e300, 2.1, 0.79, 51},
           {"Atan near 1", ENTRIES_d(Atan), mpfr_atan, -3, 3, 2.1, 0.79, 51},
           {"Atanpi", ENTRIES_d(Atanpi), mpfr_atanpi, -1e300, 1e300, 2.1, 0.8, 51},
           {"Atanpi near 1", ENTRIES_d(Atanpi), mpfr_atanpi, -3, 3, 2.1, 0.8, 51},
           {"Acospi", ENTRIES_d(Acospi), mpfr_acospi, -1, 1, 2.6, 0.89, 30.6},
           {"Asinpi", ENTRIES_d(Asinpi), mpfr_asinpi, -1, 1, 3.7, 1.01, 29.7},
       })
    check(s);
}

}  // namespace
