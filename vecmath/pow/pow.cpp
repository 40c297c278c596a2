// Pow: x^y element by element, with the special values of the general power.
// Powr: the same for positive bases, where 0^0, inf^0 and 1^inf are undefined.
//
//            HA          LA          EP
//   float    0.62 ulp    3.2 ulp     2^-12.4
//   double   0.52 ulp    1.0 ulp     2^-26.0
//
// An error of ln x counts y times: where x is within 0.001 of 1 and the result next to the limits, HA comes
// to 0.95 ulp in float and 1.12 ulp in double, LA to 1.4 ulp in double.
#include "vecmath/scalar/pow.hpp"

#include "vecmath/frame/dispatch.hpp"
#include "vecmath/pow/cores.hpp"
#include "vecmath/pow/finite.hpp"

namespace vecmath {

namespace {

template <class T, PowKind kind>
struct Pow : Kernel {
  static constexpr auto name = "Powr";
  static int special(T x, T y, T& r) { return powSpecial<kind>(x, y, r); }
};
template <class T>
struct Pow<T, PowKind::pow> : Kernel {
  static constexpr auto name = "Pow";
  using V = Vector<T>;
  static auto again(V x, V y, V& r) { return powAgain<PowKind::pow>(x, y, r); }
  static int special(T x, T y, T& r) { return powSpecial<PowKind::pow>(x, y, r); }
};

template <PowKind kind>
struct FloatLA : Pow<float, kind> {
  static I32 eval(F32 x, F32 y, F32& r) { return power::powPair(x, y, r); }
};
template <PowKind kind>
struct FloatHA : Pow<float, kind> {
  static I32 eval(F32 x, F32 y, F32& r) { return power::powByTables(x, y, r); }
};
template <PowKind kind>
struct FloatEP : Pow<float, kind> {
  static I32 eval(F32 x, F32 y, F32& r) { return power::powShort(x, y, power::powCoefficients, r); }
};

template <PowKind kind>
struct DoubleLA : Pow<double, kind> {
  static I64 eval(F64 x, F64 y, F64& r) {
    return power::powExtended<power::Ending::fast, power::powLimit>(x, y, r);
  }
};
template <PowKind kind>
struct DoubleHA : Pow<double, kind> {
  static I64 eval(F64 x, F64 y, F64& r) {
    return power::powExtended<power::Ending::exact, power::powLimit>(x, y, r);
  }
};
template <PowKind kind>
struct DoubleEP : Pow<double, kind> {
  static I64 eval(F64 x, F64 y, F64& r) { return power::powByTables<4>(x, y, r); }
};

}  // namespace

ARQ_EXPORT(s, Pow, FloatLA<PowKind::pow>, FloatHA<PowKind::pow>, FloatEP<PowKind::pow>, 21.355f, 22.357f,
           9.863f)
ARQ_EXPORT(d, Pow, DoubleLA<PowKind::pow>, DoubleHA<PowKind::pow>, DoubleEP<PowKind::pow>, 38.414f, 41.906f,
           21.034f)
ARQ_EXPORT(s, Powr, FloatLA<PowKind::powr>, FloatHA<PowKind::powr>, FloatEP<PowKind::powr>, 21.485f, 22.334f,
           9.881f)
ARQ_EXPORT(d, Powr, DoubleLA<PowKind::powr>, DoubleHA<PowKind::powr>, DoubleEP<PowKind::powr>, 40.808f,
           42.545f, 21.919f)

}  // namespace vecmath
