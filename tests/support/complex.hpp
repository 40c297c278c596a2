// For functions of complex numbers: arguments, and errors of both parts against MPC.
#pragma once
#include <mpc.h>

#include <cstdio>
#include <random>

#include "tests/support/two_arguments.hpp"

// Measures how far complex vector functions stray from 160-bit MPC values. ofSizes and around make
// the arguments, worstParts runs the function over the whole array and then works out each exact
// value, and within turns the outcome into an assertion. The real and imaginary parts are judged
// apart all the way, so a small part with a poor error is not hidden by a large one. WorstParts
// carries both maxima, with the arguments and results behind them, from worstParts to within.
template <class C>
using PartOf = decltype(C::re);
template <class C>
using Function = void (*)(int, const C*, C*);

// A complex number of 160 bits
class MpcNumber {
 public:
  MpcNumber() { mpc_init2(v_, 160); }
  template <class C>
  explicit MpcNumber(C z) : MpcNumber() {
    // Exact for float and double parts, as 53 bits fit in 160.
    mpc_set_d_d(v_, z.re, z.im, MPC_RNDNN);
  }
  // mpc_t points to memory of its own, so a plain copy would be cleared twice.
  MpcNumber(const MpcNumber&) = delete;
  ~MpcNumber() { mpc_clear(v_); }
  // Lends the pointer only; a temporary passed to an MPC call lives until that call's full
  // expression ends.
  operator mpc_ptr() { return v_; }
  Real re() const { return part(mpc_realref(v_)); }
  Real im() const { return part(mpc_imagref(v_)); }

 private:
  static Real part(mpfr_srcptr x) {
    Real r;
    mpfr_set(r.get(), x, MPFR_RNDN);
    return r;
  }
  mpc_t v_;
};

// ---- Arguments

// Parts of any sign with magnitudes from 2^lowest to 2^highest; in one of eight numbers both are close in
// size.
template <class C>
std::vector<C> ofSizes(int lowest, int highest, int count, int seed = 1) {
  using T = PartOf<C>;
  std::mt19937_64 random(seed);
  // Exponents are uniform, not magnitudes, so each power of two gets a like share of the numbers.
  std::uniform_real_distribution<double> exponent(lowest, highest), ratio(0.5, 1.5);
  const auto part = [&](double size) { return static_cast<T>(random() % 2 == 0 ? size : -size); };
  std::vector<C> z;
  for (int i = 0; i < count / sweepDivisor; ++i) {
    const double x = std::exp2(exponent(random)), y = std::exp2(exponent(random));
    z.push_back({part(x), part(i % 8 == 0 ? x * ratio(random) : y)});
  }
  return z;
}
// Numbers around a centre, at distances from 2^lowest to 1
template <class C>
std::vector<C> around(C centre, int lowest, int count) {
  std::vector<C> z = ofSizes<C>(lowest, 0, count);
  // The sum is rounded to the part's type: in float, 1 + 2^-30 is the centre itself again.
  for (C& x : z) x = {centre.re + x.re, centre.im + x.im};
  return z;
}

// ---- Errors

template <class C>
struct WorstParts {
  std::string function;
  double re = 0, im = 0;
  C argumentOfRe = {}, argumentOfIm = {}, secondOfRe = {}, secondOfIm = {}, resultOfRe = {}, resultOfIm = {};

  void add(C computed, MpcNumber& exact, C argument, C second, double (*errorOf)(PartOf<C>, const Real&)) {
    // An error equal to the maximum changes nothing, so the first argument to reach it is the one
    // reported.
    if (const double error = errorOf(computed.re, exact.re()); !(error <= re))
      re = error, argumentOfRe = argument, secondOfRe = second, resultOfRe = computed;
    if (const double error = errorOf(computed.im, exact.im()); !(error <= im))
      im = error, argumentOfIm = argument, secondOfIm = second, resultOfIm = computed;
  }
};
template <class C>
WorstParts<C> worstParts(Function<C> function, const std::vector<C>& a,
                         int (*exact)(mpc_ptr, mpc_srcptr, mpc_rnd_t),
                         double (*errorOf)(PartOf<C>, const Real&) = ulpError<PartOf<C>>) {
  std::vector<C> r(a.size());
  // One call takes all arguments, so their number must fit in an int.
  function(static_cast<int>(a.size()), a.data(), r.data());
  WorstParts<C> worst{nameOf<PartOf<C>>(function)};
  MpcNumber value;
  for (std::size_t i = 0; i < a.size(); ++i) {
    exact(value, MpcNumber(a[i]), MPC_RNDNN);
    worst.add(r[i], value, a[i], {}, errorOf);
  }
  return worst;
}
// The loop and the count follow a, so b needs at least as many elements.
template <class C>
WorstParts<C> worstParts(Function2<C> function, const std::vector<C>& a, const std::vector<C>& b,
                         int (*exact)(mpc_ptr, mpc_srcptr, mpc_srcptr, mpc_rnd_t),
                         double (*errorOf)(PartOf<C>, const Real&) = ulpError<PartOf<C>>) {
  std::vector<C> r(a.size());
  function(static_cast<int>(a.size()), a.data(), b.data(), r.data());
  WorstParts<C> worst{nameOf<PartOf<C>>(function)};
  MpcNumber value;
  for (std::size_t i = 0; i < a.size(); ++i) {
    exact(value, MpcNumber(a[i]), MpcNumber(b[i]), MPC_RNDNN);
    worst.add(r[i], value, a[i], b[i], errorOf);
  }
  return worst;
}

template <class C>
testing::AssertionResult within(double bound, const WorstParts<C>& worst) {
  if (worst.re <= bound && worst.im <= bound) return testing::AssertionSuccess();
  // On a tie the real part is reported.
  const bool real = !(worst.im > worst.re);
  // Functions of one argument recorded a zero second argument, which is printed as (0, 0).
  const C a = real ? worst.argumentOfRe : worst.argumentOfIm, b = real ? worst.secondOfRe : worst.secondOfIm;
  const C r = real ? worst.resultOfRe : worst.resultOfIm;
  char text[300];
  // 17 significant digits give back the very same double when a failing argument is copied into a
  // test.
  std::snprintf(text, sizeof text,
                "has errors of %.4g and %.4g, the larger at (%.17g, %.17g), (%.17g, %.17g), "
                "which gave (%.17g, %.17g); allowed are %.4g",
                worst.re, worst.im, double(a.re), double(a.im), double(b.re), double(b.im), double(r.re),
                double(r.im), bound);
  return testing::AssertionFailure() << worst.function << text;
}
