// Numbers of 300 bits for table generators and as the reference in tests, on MPFR.
#pragma once
#include <mpfr.h>

#include <bit>
#include <cstdint>
#include <type_traits>

// Each object owns the memory of one MPFR number, set up by its constructor and released by its
// destructor. All have the same precision, so copies are exact, and each operation rounds to
// nearest.
class Real {
 public:
  static constexpr mpfr_prec_t precision = 300;

  // Implicit, so that plain numbers can stand in formulas. A double is taken over exactly,
  // including its own error: 0.1 arrives as the nearest double, whereas the text "0.1" is rounded
  // at 300 bits.
  Real(double x = 0) {
    mpfr_init2(v_, precision);
    mpfr_set_d(v_, x, MPFR_RNDN);
  }
  // Without this overload an int would be ambiguous between double and long double.
  Real(int x) : Real(static_cast<double>(x)) {}
  Real(long double x) : Real() { mpfr_set_ld(v_, x, MPFR_RNDN); }
  explicit Real(const char* text) : Real() { mpfr_set_str(v_, text, 10, MPFR_RNDN); }
  // Goes through Real() because mpfr_set needs a target that is already initialized.
  Real(const Real& other) : Real() { mpfr_set(v_, other.v_, MPFR_RNDN); }
  Real& operator=(const Real& other) {
    mpfr_set(v_, other.v_, MPFR_RNDN);
    return *this;
  }
  ~Real() { mpfr_clear(v_); }

  // Any MPFR function of one or two arguments: Real::call(mpfr_exp, x), Real::call(mpfr_pow, x, y).
  template <class F>
  static Real call(F f, const Real& x) {
    Real r;
    f(r.v_, x.v_, MPFR_RNDN);
    return r;
  }
  template <class F>
  static Real call(F f, const Real& x, const Real& y) {
    Real r;
    f(r.v_, x.v_, y.v_, MPFR_RNDN);
    return r;
  }
  static Real pi() {
    Real r;
    mpfr_const_pi(r.v_, MPFR_RNDN);
    return r;
  }
  static Real ln2() {
    Real r;
    mpfr_const_log2(r.v_, MPFR_RNDN);
    return r;
  }

  friend Real operator+(const Real& a, const Real& b) { return call(mpfr_add, a, b); }
  friend Real operator-(const Real& a, const Real& b) { return call(mpfr_sub, a, b); }
  friend Real operator*(const Real& a, const Real& b) { return call(mpfr_mul, a, b); }
  friend Real operator/(const Real& a, const Real& b) { return call(mpfr_div, a, b); }
  // Negating zero gives +0, not -0.
  friend Real operator-(const Real& a) { return Real(0) - a; }
  // Comparisons with a NaN are false, here and in the two below.
  friend bool operator<(const Real& a, const Real& b) { return mpfr_less_p(a.v_, b.v_); }
  friend bool operator>(const Real& a, const Real& b) { return b < a; }
  friend bool operator==(const Real& a, const Real& b) { return mpfr_equal_p(a.v_, b.v_); }

  // Correctly rounded, subnormal results included.
  double toDouble() const { return mpfr_get_d(v_, MPFR_RNDN); }
  // Rounds straight from 300 bits; a detour through double would round twice.
  float toFloat() const { return mpfr_get_flt(v_, MPFR_RNDN); }
  long double toLongDouble() const { return mpfr_get_ld(v_, MPFR_RNDN); }
  template <class T>
  T to() const {
    // Types other than float get a double's 53 bits.
    if constexpr (std::is_same_v<T, float>)
      return toFloat();
    else
      return toDouble();
  }
  // Cut to a multiple of 2^-bits, or rounded to the nearest one.
  Real cut(int bits) const { return scaled(bits, mpfr_trunc); }
  // Ties go to the even multiple: grid(0) makes 2 of 2.5 and 4 of 3.5.
  Real grid(int bits) const { return scaled(bits, mpfr_roundeven); }
  // x * 2^k
  Real times2(int k) const {
    Real r;
    mpfr_mul_2si(r.v_, v_, k, MPFR_RNDN);
    return r;
  }
  bool isZero() const { return mpfr_zero_p(v_); }
  // MPFR counts from a fraction in [1/2, 1), hence the 1: the result is 0 for 1 and 3 for 8. Zero
  // has no such exponent.
  int exponent() const { return mpfr_get_exp(v_) - 1; }  // of the leading bit
  mpfr_srcptr get() const { return v_; }
  mpfr_ptr get() { return v_; }

 private:
  template <class F>
  Real scaled(int bits, F round) const {
    // Scaling changes only the exponent, so the one loss is in the rounding: 0.7 with 3 bits
    // becomes 5.6, then 5 when cut or 6 on the grid, which gives 0.625 or 0.75.
    Real r = times2(bits);
    round(r.v_, r.v_);
    return r.times2(-bits);
  }
  // Holds a pointer to its digits, so a memberwise copy would share them and release them twice.
  mpfr_t v_;
};

inline Real exp2(const Real& x) { return Real::call(mpfr_exp2, x); }
inline Real exp(const Real& x) { return Real::call(mpfr_exp, x); }
inline Real log(const Real& x) { return Real::call(mpfr_log, x); }
inline Real log2(const Real& x) { return Real::call(mpfr_log2, x); }
inline Real log10(const Real& x) { return Real::call(mpfr_log10, x); }
inline Real sqrt(const Real& x) { return Real::call(mpfr_sqrt, x); }
inline Real abs(const Real& x) { return Real::call(mpfr_abs, x); }
inline Real sin(const Real& x) { return Real::call(mpfr_sin, x); }
inline Real cos(const Real& x) { return Real::call(mpfr_cos, x); }
inline Real tan(const Real& x) { return Real::call(mpfr_tan, x); }
