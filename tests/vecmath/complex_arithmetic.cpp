// What complex functions share with real ones, and the sums with their reports
#include <complex>
#include <map>

#include "tests/support/two_arguments.hpp"

namespace {

// A variable of the namespace, since the callback below is a plain function pointer and can
// capture nothing.
std::vector<std::string> reports;  // name, status and element

// Each test starts with an empty list and its own callback, and the destructor removes the
// callback so that later tests do not write here.
struct Reports : testing::Test {
  Reports() {
    reports.clear();
    _arqSetErrorCallBack([](VectorMathErrorContext* c) {
      reports.push_back(c->name + std::string(" ") + std::to_string(c->status) + " at " +
                        std::to_string(c->index));
      return 0;
    });
  }
  ~Reports() { _arqClearErrorCallBack(); }
};
using ComplexArithmetic = Reports;

// Compares bits, so 0 and -0 differ, while any NaN matches any other. A failed assertion leaves
// only this helper, not the test that called it.
template <class T>
void expectSameBits(const std::vector<T>& a, const std::vector<T>& b) {
  ASSERT_EQ(a.size(), b.size());
  for (std::size_t i = 0; i < a.size(); ++i)
    ASSERT_TRUE(bits(a[i]) == bits(b[i]) || (std::isnan(a[i]) && std::isnan(b[i])))
        << i << ": " << a[i] << ", " << b[i];
}
// Lays parts out as re, im, re, im, which is how the callers below hand them over as complex
// numbers. `im` must be at least as long as `re`.
template <class T>
auto interleaved(const std::vector<T>& re, const std::vector<T>& im) {
  std::vector<T> z(2 * re.size());
  for (std::size_t i = 0; i < re.size(); ++i) z[2 * i] = re[i], z[2 * i + 1] = im[i];
  return z;
}

// A complex function of one argument must agree bit for bit with the real function of its two
// parts, so the accuracy tests of the real one hold for both. `imaginaryFirst` is for atan2, which
// takes the ordinate first.
template <class T, class C>
void expectOfParts(void (*complex)(int, const C*, T*), Function2<T> real, bool imaginaryFirst) {
  const auto [x, y] = randomBits<T>(20000);
  const int n = static_cast<int>(x.size());
  const std::vector<T> z = interleaved(x, y);
  std::vector<T> r(n), expected(n);
  complex(n, reinterpret_cast<const C*>(z.data()), r.data());
  imaginaryFirst ? real(n, y.data(), x.data(), expected.data())
                 : real(n, x.data(), y.data(), expected.data());
  expectSameBits(r, expected);
}
TEST_F(ComplexArithmetic, MagnitudeIsThatOfHypot) {
  expectOfParts(_arqcAbs_21, _arqsHypot_21, false);
  expectOfParts(_arqcAbs, _arqsHypot, false);
  expectOfParts(_arqcAbs_11, _arqsHypot_11, false);
  expectOfParts(_arqzAbs_50, _arqdHypot_50, false);
  expectOfParts(_arqzAbs, _arqdHypot, false);
  expectOfParts(_arqzAbs_26, _arqdHypot_26, false);
}
TEST_F(ComplexArithmetic, AngleIsThatOfAtan2) {
  expectOfParts(_arqcArg_21, _arqsAtan2_21, true);
  expectOfParts(_arqcArg, _arqsAtan2, true);
  expectOfParts(_arqcArg_11, _arqsAtan2_11, true);
  expectOfParts(_arqzArg_50, _arqdAtan2_50, true);
  expectOfParts(_arqzArg, _arqdAtan2, true);
  expectOfParts(_arqzArg_26, _arqdAtan2_26, true);
}

// The real parts of cis are cosines and the imaginary parts sines, hence the order of arguments to
// interleaved.
template <class T, class C>
void expectSineAndCosine(void (*cis)(int, const T*, C*), void (*both)(int, const T*, T*, T*)) {
  std::vector<T> x = randomBits<T>(20000).x, more = randomWithin<T>(9000, 20000).x;
  for (const std::vector<T>& a : {x, more}) {
    const int n = static_cast<int>(a.size());
    std::vector<T> z(2 * n), sine(n), cosine(n);
    cis(n, a.data(), reinterpret_cast<C*>(z.data()));
    // Checked before the real function runs: cis reports nothing, even for the infinities among
    // the random bits, whereas the real one may.
    EXPECT_TRUE(reports.empty()) << reports[0];
    both(n, a.data(), sine.data(), cosine.data());
    reports.clear();  // of infinities
    expectSameBits(z, interleaved(cosine, sine));
  }
}
TEST_F(ComplexArithmetic, CisIsThatOfSinCos) {
  expectSineAndCosine(_arqcCIS_21, _arqsSinCos_21);
  expectSineAndCosine(_arqcCIS, _arqsSinCos);
  expectSineAndCosine(_arqcCIS_11, _arqsSinCos_11);
  expectSineAndCosine(_arqzCIS_50, _arqdSinCos_50);
  expectSineAndCosine(_arqzCIS, _arqdSinCos);
  expectSineAndCosine(_arqzCIS_26, _arqdSinCos_26);
}

TEST_F(ComplexArithmetic, ConjugateTurnsOneBit) {
  const auto [x, y] = randomBits<double>(1001);
  std::vector<double> z = interleaved(x, y);
  // The quiet bit of this NaN is clear. Negating by arithmetic could set it, so the sign has to be
  // turned as a bit.
  z[1] = std::bit_cast<double>(0x7FF0000000000001);  // stays signalling
  std::vector<double> r(z.size());
  const int n = static_cast<int>(x.size());
  _arqzConj(n, reinterpret_cast<zyn_complex16*>(z.data()), reinterpret_cast<zyn_complex16*>(r.data()));
  for (int i = 0; i < 2 * n; ++i) ASSERT_EQ(bits(r[i]), bits(z[i]) ^ (i % 2 == 0 ? 0 : 1ull << 63));
  // The same bytes read as floats: each double now holds one complex number, whose imaginary part
  // is the upper half. Its sign is therefore bit 63 of every double.
  _arqcConj(2 * n, reinterpret_cast<zyn_complex8*>(z.data()), reinterpret_cast<zyn_complex8*>(r.data()));
  for (int i = 0; i < 2 * n; ++i) ASSERT_EQ(bits(r[i]), bits(z[i]) ^ 1ull << 63);
}

// Which infinite results are reported depends on the arguments, on the type, and for doubles on increments.
TEST_F(ComplexArithmetic, SumsReportOverflow) {
  constexpr float big = 3e38f, nan = NAN, infinity = INFINITY;
  // Doubling 3e38 exceeds the largest float, about 3.4e38. Element 4 is not reported because an
  // argument is already infinite, and element 5 is reported once although both parts overflow.
  const zyn_complex8 a[] = {{1, 2}, {big, 1}, {big, 0}, {nan, big}, {infinity, big}, {-big, -big}, {5, 6}};
  zyn_complex8 r[7];
  _arqcAdd(7, a, a, r);
  EXPECT_EQ(reports,
            (std::vector<std::string>{"vcAdd 3 at 1", "vcAdd 3 at 2", "vcAdd 3 at 3", "vcAdd 3 at 5"}));
  EXPECT_EQ(r[1].re, INFINITY);
  EXPECT_EQ(r[1].im, 2);
  EXPECT_EQ(r[6].im, 12);
  reports.clear();
  // The low accuracy gives no reports for the same sums.
  _arqcAdd_11(7, a, a, r);
  EXPECT_TRUE(reports.empty());

  // Differences of 2e308 overflow in every row but the fourth, whose real part is infinite from
  // the start. Without increments, the zero imaginary parts of element 1 and the NaN of element 2
  // keep them from being reported.
  const zyn_complex16 b[] = {{1e308, 1}, {1e308, 0}, {NAN, 1e308}, {INFINITY, 1e308}, {1, 1e308}};
  const zyn_complex16 c[] = {{-1e308, 1}, {-1e308, 0}, {0, -1e308}, {1, -1e308}, {1, -1e308}};
  zyn_complex16 s[10];
  _arqzSub(5, b, c, s);
  EXPECT_EQ(reports, (std::vector<std::string>{"vzSub 3 at 0", "vzSub 3 at 4"}));
  EXPECT_EQ(s[0].im, 0);
  reports.clear();
  // The result has increment 2, so element 4 lands in s[8], while reports still count elements.
  _arqzSubI(5, b, 1, c, 1, s, 2);
  EXPECT_EQ(reports,
            (std::vector<std::string>{"vzSubI 3 at 0", "vzSubI 3 at 1", "vzSubI 3 at 2", "vzSubI 3 at 4"}));
  EXPECT_EQ(s[8].im, INFINITY);

  // A subnormal part is not zero, even where it counts as such in sums.
  const zyn_complex16 tiny = {1e308, 1e-310};
  reports.clear();
  _arqSetMode(FTZDAZ_ON);
  _arqzAdd(1, &tiny, b, s);
  _arqSetMode(FTZDAZ_OFF);
  // The tiny part is lost in the sum, 1e-310 + 1 = 1, yet it keeps the element from passing as
  // purely real.
  EXPECT_EQ(reports, std::vector<std::string>{"vzAdd 3 at 0"});
  EXPECT_EQ(s[0].im, 1);
}

TEST_F(ComplexArithmetic, SumOfTwoNaNsIsTheFirst) {
  // Different payloads show which operand the result was taken from.
  const zyn_complex16 a = {std::nan("1"), 0}, b = {std::nan("2"), 0};
  zyn_complex16 r;
  for (const auto function : {_arqzAdd, _arqzAdd_26, _arqzSub}) {
    function(1, &a, &b, &r);
    EXPECT_EQ(bits(r.re), bits(a.re));
  }
}

}  // namespace
