// Results of the exponentials and logarithms that are known to the last bit, what is reported with them, and
// the exception flags that they raise.
#include <xmmintrin.h>

#include "tests/support/known.hpp"

namespace {

using ExplogValues = KnownResults;
// A logarithm outside its domain is expected to give a NaN with its sign set. This keeps it apart
// from a NaN argument, which is passed through with its own sign.
constexpr float infinity = INFINITY, notANumber = NAN, invalid = -notANumber;
constexpr float smallestFloat = 0x1p-149f, largestFloat = 0x1.fffffep127f;
constexpr double smallest = 0x1p-1074, largest = 0x1.fffffffffffffp1023;

}  // namespace

TEST_F(ExplogValues, FloatExponentials) {
  // The last number of a row is the code reported: 1 for an argument outside the domain, 2 for a
  // pole, 3 for overflow and 4 for underflow. Rows without one expect no report.
  for (const Known<float>& known : {
           // Limits are fixed from both sides. Exp still gives 2^-149 at -103.97208 and gives 0 a
           // hair below, where the true result falls under half of the smallest number. Exp2 of
           // -150 is exactly that half, and the tie goes to the even 0. Exp2 of -126.5 is 2^22.5
           // units of 2^-149, rounded to 0x5A827A. A subnormal result counts as underflow even
           // where it is exact, as for Exp2 of -149, but Expm1 returns tiny arguments without a
           // report.
           FLOATS(Exp, -0.0f, 1),
           FLOATS(Exp, infinity, infinity),
           FLOATS(Exp, -infinity, 0),
           FLOATS(Exp, -notANumber, -notANumber),
           ONE(_arqsExp, 1, 2.7182817f),
           FLOATS(Exp, 88.72284f, infinity, 3),
           FLOATS(Exp, -103.97208f, smallestFloat, 4),
           FLOATS(Exp, -103.972084f, 0, 4),
           FLOATS(Exp2, 0, 1),
           FLOATS(Exp2, -126, 0x1p-126f),
           FLOATS(Exp2, -126.5f, 0x5A827Ap-149f, 4),
           FLOATS(Exp2, 127, 0x1p127f),
           FLOATS(Exp2, 128, infinity, 3),
           FLOATS(Exp2, -149, smallestFloat, 4),
           FLOATS(Exp2, -150, 0, 4),
           FLOATS(Exp10, 1, 10),
           FLOATS(Exp10, 10, 1e10f),
           FLOATS(Exp10, -5, 1e-5f),
           FLOATS(Exp10, 38.53184f, infinity, 3),
           FLOATS(Exp10, -45.1545f, smallestFloat, 4),
           FLOATS(Exp10, -45.154503f, 0, 4),
           FLOATS(Expm1, 0.0f, 0.0f),
           FLOATS(Expm1, -0.0f, -0.0f),
           FLOATS(Expm1, -smallestFloat, -smallestFloat),
           ONE(_arqsExpm1, 1e-30f, 1e-30f),
           FLOATS(Expm1, -86.643394f, -1),
           FLOATS(Expm1, -infinity, -1),
           FLOATS(Expm1, infinity, infinity),
           FLOATS(Expm1, 88.72284f, infinity, 3),
       })
    check(known);
}

TEST_F(ExplogValues, DoubleExponentials) {
  // Some rows name a single function because the accuracies differ in their bits. Of 1, _arqdExp
  // and _arqdExp_50 differ in the last place, while _arqdExp_26 is off by about one part in 1e9.
  // Such rows record the approximation itself, so a change of method can break them even if it
  // makes the result better.
  for (const Known<double>& known : {
           // Neighbouring arguments again mark the limits: at 709.782712893384 Exp is finite and
           // one step further it overflows; at -708.3964185322641 it is still normal and one step
           // further it is subnormal and reported.
           DOUBLES(Exp, -0.0, 1),
           DOUBLES(Exp, infinity, infinity),
           DOUBLES(Exp, -infinity, 0),
           ONE(_arqdExp, 1, 2.718281828459045),
           ONE(_arqdExp, -1, 0.36787944117144233),
           ONE(_arqdExp, 100, 2.6881171418161356e43),
           ONE(_arqdExp_50, 1, 2.7182818284590455),
           ONE(_arqdExp_26, 1, 2.7182818311600885),
           DOUBLES(Exp, 709.782712893384, 1.7976931348622732e308),
           DOUBLES(Exp, 709.7827128933841, infinity, 3),
           DOUBLES(Exp, -708.3964185322641, 2.2250738585072626e-308),
           DOUBLES(Exp, -708.3964185322642, 2.2250738585070097e-308, 4),
           DOUBLES(Exp, -720, 2.0322308024e-313, 4),
           DOUBLES(Exp, -744, 2 * smallest, 4),
           DOUBLES(Exp, -745.1332191019411, smallest, 4),
           DOUBLES(Exp, -745.1332191019412, 0, 4),
           DOUBLES(Exp2, 10, 1024),
           DOUBLES(Exp2, 0.5, 1.4142135623730951),
           DOUBLES(Exp2, -1022, 0x1p-1022),
           DOUBLES(Exp2, 1023.5, 1.2711610061536464e308),
           DOUBLES(Exp2, 0x1.fffffffffffffp9, 1.7976931348621742e308),
           DOUBLES(Exp2, 1024, infinity, 3),
           DOUBLES(Exp2, -1022.0000000000001, 2.225073858507026e-308, 4),
           DOUBLES(Exp2, -1074.5, smallest, 4),
           DOUBLES(Exp2, -1075, 0, 4),
           DOUBLES(Exp10, 22, 1e22),
           DOUBLES(Exp10, -1, 0.1),
           DOUBLES(Exp10, -5, 1e-5),
           DOUBLES(Exp10, 308.2547155599167, 1.7976931348620926e308),
           DOUBLES(Exp10, 308.25471555991675, infinity, 3),
           DOUBLES(Exp10, 308, 1e308),
           DOUBLES(Exp10, -307.6526555685887, 2.2250738585074786e-308),
           DOUBLES(Exp10, -307.6526555685888, 2.225073858507187e-308, 4),
           DOUBLES(Exp10, -308, 1e-308, 4),
           DOUBLES(Exp10, -320, 1e-320, 4),
           DOUBLES(Exp10, -323.60724533877976, smallest, 4),
           DOUBLES(Exp10, -323.6072453387798, 0, 4),
           DOUBLES(Expm1, -0.0, -0.0),
           ONE(_arqdExpm1, 1e-300, 1e-300),
           DOUBLES(Expm1, -707.7032713517041, -1),
           DOUBLES(Expm1, -infinity, -1),
           DOUBLES(Expm1, 709.782712893384, 1.7976931348622732e308),
           DOUBLES(Expm1, 709.7827128933841, infinity, 3),
       })
    check(known);
}

TEST_F(ExplogValues, FloatLogarithms) {
  // Either zero is a pole with code 2, whatever its sign, but any number below it is invalid with
  // code 1, down to the smallest subnormal and to minus infinity. For Log1p the same limits are
  // shifted by one: -1 is the pole and -2 is invalid.
  for (const Known<float>& known : {
           // Log2 of the largest float is about 128 - 9e-8, too close to 128 for a float to tell
           // apart. Log1p of 2^-25 returns its argument because the next term of the series,
           // 2^-51, is less than half the distance to the float below.
           FLOATS(Ln, 1, 0),
           FLOATS(Ln, 2, 0.6931472f),
           FLOATS(Ln, 0.5f, -0.6931472f),
           ONE(_arqsLn, 10, 2.3025851f),
           ONE(_arqsLn_21, 10, 2.3025851f),
           ONE(_arqsLn_11, 10, 2.3025632f),
           ONE(_arqsLn_11, 3, 1.0985836f),
           FLOATS(Ln, largestFloat, 88.72284f),
           FLOATS(Ln, 0x1p-126f, -87.33655f),
           FLOATS(Ln, 0x1p-127f, -88.02969f),
           FLOATS(Ln, smallestFloat, -103.27893f),
           FLOATS(Ln, 0.0f, -infinity, 2),
           FLOATS(Ln, -0.0f, -infinity, 2),
           FLOATS(Ln, -smallestFloat, invalid, 1),
           FLOATS(Ln, -infinity, invalid, 1),
           FLOATS(Ln, infinity, infinity),
           FLOATS(Ln, notANumber, notANumber),
           FLOATS(Log10, 1, 0),
           FLOATS(Log10, 2, 0.30103f),
           ONE(_arqsLog10, 10, 1),
           ONE(_arqsLog10, 0.001f, -3),
           ONE(_arqsLog10_21, 100, 2),
           ONE(_arqsLog10_21, 1e30f, 30),
           ONE(_arqsLog10_11, 10, 0.9999947f),
           ONE(_arqsLog10_11, 3, 0.477117f),
           FLOATS(Log10, largestFloat, 38.53184f),
           ONE(_arqsLog10, 0x1p-126f, -37.92978f),
           ONE(_arqsLog10_11, 0x1p-126f, -37.929783f),
           FLOATS(Log10, 0x1p-127f, -38.23081f),
           FLOATS(Log10, smallestFloat, -44.85347f),
           FLOATS(Log10, -0.0f, -infinity, 2),
           FLOATS(Log10, -1, invalid, 1),
           FLOATS(Log2, 1, 0),
           FLOATS(Log2, 0x1p99f, 99),
           FLOATS(Log2, 0x1p-126f, -126),
           FLOATS(Log2, smallestFloat, -149),
           FLOATS(Log2, largestFloat, 128),
           FLOATS(Log2, 0, -infinity, 2),
           FLOATS(Log2, -infinity, invalid, 1),
           FLOATS(Log2, infinity, infinity),
           FLOATS(Log1p, -0.0f, -0.0f),
           FLOATS(Log1p, smallestFloat, smallestFloat),
           FLOATS(Log1p, 0x1p-25f, 0x1p-25f),
           ONE(_arqsLog1p, 0x1p-24f, 0x1.fffffep-25f),
           FLOATS(Log1p, 1, 0.6931472f),
           FLOATS(Log1p, -0x1.fffffep-1f, -16.635532f),
           FLOATS(Log1p, largestFloat, 88.72284f),
           FLOATS(Log1p, -1, -infinity, 2),
           FLOATS(Log1p, -2, invalid, 1),
           FLOATS(Log1p, -infinity, invalid, 1),
           FLOATS(Log1p, infinity, infinity),
       })
    check(known);
}

TEST_F(ExplogValues, DoubleLogarithms) {
  // Log1p of the double next to -1 is the logarithm of 2^-53, hence the -53 times ln 2 in its row.
  // The powers of ten and two must give whole numbers exactly: 1e22 is itself an exact double, so
  // 22 is expected without any error.
  for (const Known<double>& known : {
           DOUBLES(Ln, 1, 0),
           ONE(_arqdLn, 2, 0.6931471805599453),
           ONE(_arqdLn_50, 2, 0.6931471805599453),
           ONE(_arqdLn_26, 2, 0.6931471805598903),
           ONE(_arqdLn_26, 0.5, -0.6931471805598903),
           ONE(_arqdLn, smallest, -744.4400719213812),
           ONE(_arqdLn_50, smallest, -744.4400719213812),
           DOUBLES(Ln, -0.0, -infinity, 2),
           DOUBLES(Ln, -smallest, invalid, 1),
           DOUBLES(Ln, -infinity, invalid, 1),
           DOUBLES(Ln, infinity, infinity),
           DOUBLES(Ln, -notANumber, -notANumber),
           DOUBLES(Log10, 1, 0),
           DOUBLES(Log10, 10, 1),
           DOUBLES(Log10, 1e22, 22),
           DOUBLES(Log10, 2, 0.3010299956639812),
           DOUBLES(Log10, smallest, -323.3062153431158),
           DOUBLES(Log10, 0, -infinity, 2),
           DOUBLES(Log10, -1, invalid, 1),
           DOUBLES(Log2, 1, 0),
           DOUBLES(Log2, 0x1p-1022, -1022),
           DOUBLES(Log2, largest, 1024),
           DOUBLES(Log2, smallest, -1074),
           DOUBLES(Log2, -0.0, -infinity, 2),
           DOUBLES(Log2, -infinity, invalid, 1),
           DOUBLES(Log2, infinity, infinity),
           DOUBLES(Log2, notANumber, notANumber),
           DOUBLES(Log1p, -0.0, -0.0),
           DOUBLES(Log1p, 0x1p-53, 0x1p-53),
           DOUBLES(Log1p, 1, 0.6931471805599453),
           DOUBLES(Log1p, -0x1.fffffffffffffp-1, -53 * 0.6931471805599453),
           DOUBLES(Log1p, largest, 709.782712893384),
           DOUBLES(Log1p, -1, -infinity, 2),
           DOUBLES(Log1p, -2, invalid, 1),
           DOUBLES(Log1p, infinity, infinity),
       })
    check(known);
}

// Where subnormal numbers count as zeros, arguments and results do.
TEST_F(ExplogValues, Flushing) {
  // Exp of -720 is about 2e-313 in the tests above and becomes 0 here, though still reported as
  // underflow. Log10 of -smallest changes from an invalid argument to a pole, since the argument
  // now counts as -0.0. Expm1 and Log1p keep the sign of that zero.
  _arqSetMode(FTZDAZ_ON);
  for (const Known<double>& known : {
           DOUBLES(Exp, -720, 0, 4),
           DOUBLES(Exp2, -1030, 0, 4),
           DOUBLES(Exp10, -308, 0, 4),
           DOUBLES(Expm1, -smallest, -0.0),
           ONE(_arqdLn, smallest, -infinity, 2),
           DOUBLES(Log10, -smallest, -infinity, 2),
           DOUBLES(Log2, smallest, -infinity, 2),
           DOUBLES(Log1p, -smallest, -0.0),
       })
    check(known);
  // Exp of -88 is about 6e-39, below the smallest normal float of about 1.2e-38, so it is flushed
  // as well.
  for (const Known<float>& known : {
           FLOATS(Exp, -88, 0, 4),
           FLOATS(Ln, smallestFloat, -infinity, 2),
           FLOATS(Log10, smallestFloat, -infinity, 2),
           FLOATS(Log2, -smallestFloat, -infinity, 2),
       })
    check(known);
}

// The EP logarithm of doubles has a way of its own through vectors with increments.
TEST_F(ExplogValues, LnWithIncrements) {
  // Static, because a lambda can be passed as a plain function pointer only if it captures
  // nothing.
  static std::string name;
  _arqSetErrorCallBack([](VectorMathErrorContext* context) {
    name.assign(context->name, context->nameLength);
    return 1;
  });
  // The -1 is there to cause an error, so that the callback learns under which name the call ran.
  // The result of 2 then tells by its bits which method was used.
  const double x[] = {2, -1};
  // Two results with an increment of 2 take y[0] and y[2].
  double y[4];
  // One increment other than 1 is enough to take the other way, even with the arguments next to
  // each other.
  _arqdLnI_26(2, x, 1, y, 2);
  EXPECT_EQ(y[0], 0.6931471805599453);
  EXPECT_EQ(name, "vdLnI");
  // With both increments 1 the call is an ordinary one: it reports the plain name and gives the
  // same bits as _arqdLn_26 in the table above.
  _arqdLnI_26(2, x, 1, y, 1);
  EXPECT_EQ(y[0], 0.6931471805598903);
  EXPECT_EQ(name, "vdLn");
}

// It also leaves it to the caller whether subnormal numbers count.
TEST_F(ExplogValues, LnInTheCallersState) {
  const unsigned before = _mm_getcsr();
  // These are the bits of the SSE control register that flush subnormal results to zero and read
  // subnormal arguments as zero.
  _mm_setcsr(before | 0x8040);
  const double x[] = {smallest, 1};
  double y[2];
  _arqdLn_26(2, x, y);
  // Put back before anything is compared, since the state belongs to the thread and later tests
  // would otherwise run with it.
  _mm_setcsr(before);
  // A finite result is expected, unlike the pole that the same argument becomes under _arqSetMode
  // in the Flushing test.
  EXPECT_EQ(y[0], -745.133219101885);
}

// Arguments of ordinary size have a shorter way where many come together, which must lead to the same bits.
template <class T>
static void expectTheSameAlone(void (*function)(int, const T*, T*), T low, T high) {
  std::vector<T> x = spread(low, high, 20000);
  // A run of 64 negative zeros fills whole vectors with them, so a shorter way that lost their
  // sign would show up against the single calls.
  x.insert(x.end(), 64, T(-0.0));
  const int n = static_cast<int>(x.size());
  std::vector<T> together(n), alone(n);
  function(n, x.data(), together.data());
  // A call with one element has no neighbours to share a vector with, so it gives the result to
  // compare with.
  for (int i = 0; i < n; ++i) function(1, &x[i], &alone[i]);
  for (int i = 0; i < n; ++i) ASSERT_EQ(bits(together[i]), bits(alone[i])) << "of " << x[i];
}
TEST(ExplogTogether, IsTheSameAsAlone) {
  // The upper ends stay below overflow, which for Expm1 begins at 88.72 and 709.78, and Log1p
  // starts just above its pole at -1.
  expectTheSameAlone<float>(_arqsExpm1, -90, 88);
  expectTheSameAlone<double>(_arqdExpm1, -710, 709);
  expectTheSameAlone<float>(_arqsLog1p, -0.9999999f, 1e30f);
  expectTheSameAlone<double>(_arqdLog1p, -0.9999999, 1e30);
}

TEST(ExplogFlags, AreRaisedWhereCallersLookForThem) {
  // The values are the positions of these flags in the SSE status register, so they can be
  // compared with what _mm_getcsr returns.
  constexpr unsigned invalidFlag = 1, division = 4, overflow = 8, underflow = 16;
  struct {
    const char* name;
    void (*function)(int, const float*, float*);
    unsigned mode;
    float argument;
    // The same overflow or underflow of Exp raises its flag in mode 0x100 and none in 0x2000. A
    // NaN raises the invalid flag in Log2, Log10 and Log1p but not in Exp or Ln, and Exp10 stays
    // quiet at -46 although the result is too small for a float.
    unsigned flags;
  } cases[] = {
      {"Exp", _arqsExp, 0x100, 100, overflow},
      {"Exp", _arqsExp, 0x2000, 100, 0},
      {"Exp", _arqsExp, 0x100, -110, underflow},
      {"Exp", _arqsExp, 0x2000, -110, 0},
      {"Exp", _arqsExp, 0x100, notANumber, 0},
      {"Exp10", _arqsExp10, 0x100, -46, 0},
      {"Ln", _arqsLn, 0x100, notANumber, 0},
      {"Ln", _arqsLn, 0x100, 0, division},
      {"Ln", _arqsLn, 0x100, -1, invalidFlag},
      {"Log2", _arqsLog2, 0x100, notANumber, invalidFlag},
      {"Log10", _arqsLog10_21, 0x100, notANumber, invalidFlag},
      {"Log1p", _arqsLog1p_11, 0x100, notANumber, invalidFlag},
  };
  for (const auto& c : cases) {
    _arqSetMode(c.mode);
    // The ones around it are ordinary for every function listed, so whatever is raised comes from
    // the second element.
    const float x[4] = {1, c.argument, 1, 1};
    float y[4];
    // Flags stay set until they are cleared. This clears the six of them and leaves the control
    // bits, which must be kept because the mode was set just before.
    _mm_setcsr(_mm_getcsr() & ~0x3F);
    c.function(4, x, y);
    // Inexact and denormal flags are masked out of the comparison, so rounding alone can't fail a
    // row.
    EXPECT_EQ(_mm_getcsr() & (invalidFlag | division | overflow | underflow), c.flags)
        << c.name << " of " << c.argument << " in mode " << c.mode;
  }
}
