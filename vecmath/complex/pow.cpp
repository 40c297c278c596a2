// a^b = e^(b ln a), with one exponent for each element or one for all
#include "vecmath/complex/settled.hpp"

namespace vecmath {

namespace {

template <class V>
struct Pow : Settled<V, extCLog> {
  using Numbers = ComplexVector<V>;
  using Number = typename Lanes<Numbers>::Element;
  static constexpr char name[] = "Pow";
  static AllLanes<Numbers> eval(Numbers, Numbers, Numbers&) { return {}; }
  static int special(Number a, Number b, Number& r) {
    r = rounded<typename Lanes<V>::Element>(extCPow({a.re, a.im}, {b.re, b.im}));
    return overflowStatus<Excuse::zeroToo>(r, a, b);
  }
};

template <class V>
struct Powx : Pow<V> {
  using typename Pow<V>::Numbers;
  using typename Pow<V>::Number;
  static constexpr char name[] = "Powx";
  Numbers exponents;
  Number exponent;
  auto eval(Numbers a, Numbers& r) const { return Pow<V>::eval(a, exponents, r); }
  int special(Number a, Number& r) const { return Pow<V>::special(a, exponent, r); }

  static void run(int n, Strided<const Number> a, Strided<Number> r, Number b) {
    Numbers all;
    gather([=](int) { return b; }, all);
    Call<Powx>{{{}, all, b}, {a}, {r}}.run(n);
  }
};

}  // namespace

ARQ_EXPORT(c, Pow, Pow<F32>, Pow<F32>, Pow<F32>, 971.02f, 971.02f, 971.02f)
ARQ_EXPORT(z, Pow, Pow<F64>, Pow<F64>, Pow<F64>, 939.52f, 939.52f, 939.52f)
ARQ_EXPORT(c, Powx, Powx<F32>, Powx<F32>, Powx<F32>, 971.54f, 971.54f, 971.54f)
ARQ_EXPORT(z, Powx, Powx<F64>, Powx<F64>, Powx<F64>, 935.71f, 935.71f, 935.71f)

}  // namespace vecmath
