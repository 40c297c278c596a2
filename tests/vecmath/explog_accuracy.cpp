// Every exponential and logarithm against MPFR over its whole range. The bounds are at most a tenth
// above the largest errors ever found, those of floats among all arguments.
#include "tests/support/sweep.hpp"

TEST(Accuracy, Exponentials) {
  // The type is spelled out in the first row only, because the list takes its type from there.
  // After the range come the bounds: units in the last place for LA, then for HA, and the number
  // of good bits for EP. The ranges of Exp, Exp2 and Exp10 end just before results overflow or
  // become subnormal.
  for (const Sweep<float>& s : {
           Sweep<float>{"Exp", ENTRIES_s(Exp), mpfr_exp, -87.3f, 88.7f, 3.2, 0.63, 12.2},
           {"Exp2", ENTRIES_s(Exp2), mpfr_exp2, -126, 127.9f, 0.69, 0.69, 23.5},
           {"Exp10", ENTRIES_s(Exp10), mpfr_exp10, -37.9f, 38.5f, 0.62, 0.62, 23.6},
           {"Expm1", ENTRIES_s(Expm1), mpfr_expm1, -90, 88.7f, 2.9, 0.62, 15.1},
       })
    check(s);
  for (const Sweep<double>& s : {
           Sweep<double>{"Exp", ENTRIES_d(Exp), mpfr_exp, -708.3, 709.7, 3.2, 0.59, 27.9},
           {"Exp2", ENTRIES_d(Exp2), mpfr_exp2, -1022, 1023.9, 0.59, 0.59, 52.7},
           {"Exp10", ENTRIES_d(Exp10), mpfr_exp10, -307.6, 308.2, 0.57, 0.57, 52.8},
           {"Expm1", ENTRIES_d(Expm1), mpfr_expm1, -710, 709.7, 3.0, 0.67, 29.9},
       })
    check(s);
}

TEST(Accuracy, Logarithms) {
  // Both small decimals round to the smallest subnormal number, 2^-149 or 2^-1074.
  constexpr float smallFloat = 1e-45f, largeFloat = std::numeric_limits<float>::max();
  constexpr double small = 5e-324, large = std::numeric_limits<double>::max();
  // Logarithms pass through zero at 1, where a small absolute error is a large relative one. The
  // sweeps from 0.5 to 2 put many arguments there, which a sweep over all magnitudes would not.
  for (const Sweep<float>& s : {
           Sweep<float>{"Ln", ENTRIES_s(Ln), mpfr_log, smallFloat, largeFloat, 4.4, 0.99, 12.5},
           {"Ln around 1", ENTRIES_s(Ln), mpfr_log, 0.5f, 2, 4.4, 0.99, 12.5},
           {"Log10", ENTRIES_s(Log10), mpfr_log10, smallFloat, largeFloat, 2.7, 0.71, 13.8},
           {"Log10 around 1", ENTRIES_s(Log10), mpfr_log10, 0.5f, 2, 2.7, 0.71, 13.8},
           {"Log2", ENTRIES_s(Log2), mpfr_log2, smallFloat, largeFloat, 2.9, 0.75, 13.8},
           {"Log2 around 1", ENTRIES_s(Log2), mpfr_log2, 0.5f, 2, 2.9, 0.75, 13.8},
           {"Log1p", ENTRIES_s(Log1p), mpfr_log1p, -0.99999994f, largeFloat, 2.4, 0.67, 12.5},
       })
    check(s);
  for (const Sweep<double>& s : {
           Sweep<double>{"Ln", ENTRIES_d(Ln), mpfr_log, small, large, 1.8, 0.81, 21.3},
           {"Ln around 1", ENTRIES_d(Ln), mpfr_log, 0.5, 2, 1.8, 0.81, 21.3},
           {"Log10", ENTRIES_d(Log10), mpfr_log10, small, large, 2.3, 0.56, 50.8},
           {"Log10 around 1", ENTRIES_d(Log10), mpfr_log10, 0.5, 2, 2.3, 0.56, 50.8},
           {"Log2", ENTRIES_d(Log2), mpfr_log2, small, large, 2.3, 0.56, 31.2},
           {"Log2 around 1", ENTRIES_d(Log2), mpfr_log2, 0.5, 2, 2.3, 0.56, 31.2},
           {"Log1p", ENTRIES_d(Log1p), mpfr_log1p, -0.9999999999999999, large, 1.8, 0.77, 31.3},
       })
    check(s);
}

// The tables of the double logarithms change sides within a binade, and the exponents with them.
TEST(Accuracy, LogarithmsAtTheMiddleOfTables) {
  const auto ln = [](const Real& x) { return log(x); };
  std::vector<double> x, less1;
  // Each middle is tested with its neighbours on both sides, so that both sides of the change are
  // met, wherever the middle itself belongs.
  for (const double middle : {1024 / 724.5, 0x1.7fcp0})
    for (const double m : {std::nextafter(middle, 1), middle, std::nextafter(middle, 2)}) {
      x.push_back(m);
      // The subtraction is exact for numbers between 1 and 2, so Log1p is asked for the logarithm
      // of the very same m.
      less1.push_back(m - 1);
    }
  EXPECT_TRUE(within(1.8, worstError(_arqdLn_50, x, ln)));
  EXPECT_TRUE(within(2.3, worstError(_arqdLog10_50, x, [](const Real& x) { return log10(x); })));
  EXPECT_TRUE(within(2.3, worstError(_arqdLog2_50, x, [](const Real& x) { return log2(x); })));
  EXPECT_TRUE(within(1.8, worstError(_arqdLog1p_50, less1, [](const Real& x) { return log(x + 1); })));
  EXPECT_TRUE(within(0x1p-21, worstError(_arqdLn_26, x, ln, relativeError<double>)));
}

// Where it meets increments, the EP logarithm of doubles is another one. Backwards, they need no gaps.
TEST(Accuracy, LnWithIncrements) {
  // Both pointers start at the last element and step back, so r[i] still belongs to a[i] and
  // worstError can use this like a function without increments.
  const auto backwards = [](int n, const double* a, double* r) {
    _arqdLnI_26(n, a + n - 1, -1, r + n - 1, -1);
  };
  const auto ln = [](const Real& x) { return log(x); };
  // The bound is about ten bits tighter than the 2^-21 that _arqdLn_26 is held to above.
  for (const auto& x : {spread(5e-324, 1e308, 20000), spread(0.5, 2.0, 20000)})
    EXPECT_TRUE(within(std::exp2(-31.3), worstError<double>(backwards, x, ln, relativeError<double>)));
}
