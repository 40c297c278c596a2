// E1(x), the integral of e^-t / t from x on
//
//   float   HA and LA  0.64 ulp   EP  2^-16
//   double  HA and LA  0.67 ulp   EP  2^-31
//
// Up to 1 the series x - x²/4 + ... - gamma - ln x, beyond it e^-x / x times a quotient in 1/x. EP has one
// quotient for E1(x) + ln x up to 10.
#include <cmath>

#include "common/extended.hpp"
#include "vecmath/frame/dispatch.hpp"
#include "vecmath/parts/exp_special.hpp"
#include "vecmath/parts/log_parts.hpp"
#include "vecmath/parts/log_special.hpp"

namespace vecmath {

namespace {

using namespace explog;

// clang-format off
// For 0 < x <= 800, in extended precision, and for floats in double. The exponentials are wrong for huge x.
long double expInt1(long double x) {
  if (x <= 1) {
    const long double s = x * x;
    const long double odd = horner(s, 1.0L, 0.0555555555555555524716L, 0.00166666666666671686378L, 2.83446712015392659556e-5L, 3.06192436492865085759e-7L, 2.27746369775945191144e-9L, 1.23532063754820394566e-11L, 5.13091751966431835820e-14L);
    const long double even = horner(s, -0.25L, -0.0104166666666665654745L, -0.000231481481482576724245L, -3.10019840745930597037e-6L, -2.75573320743915716883e-8L, -1.73956113974913762664e-10L, -8.30587171568132129581e-13L);
    return ((x * odd - 0.577215664901532860562L) - extLn(x)) + s * even;
  }
  const long double w = 1 / x;
  const long double n = horner(w, -2.14379506323028673995e-18L, -0.999999999999996669331L, -45.2516173563485253339L, -794.487497671017877110L, -6989.93204233473261411L, -33296.5567097661478329L, -86906.9871045518666506L, -120569.279680456413189L, -82475.5950991621502908L, -23960.8712893092742888L, -2084.77649732612007938L);
  const long double d = horner(w, 47.2516173563465997631L, 882.990732384258876664L, 8496.40380287578773277L, 46005.4587470566621050L, 144181.064606325060595L, 259834.660137432045303L, 259544.744270447437884L, 133228.521024274319643L, 30344.9040812454113620L, 2167.41281429141099579L, -1.58909446395566611443L);
  return (extExp(-x) * w) * (1 + n / (1 + w * d));
}
double expInt1(double x) {
  if (x <= 1) {
    const double s = x * x;
    const double odd = horner(s, 0.9999999999820334, 0.05555555605588732, 0.0016666648204369892, 2.834548993535146e-05, 3.0899947531462533e-07);
    const double even = horner(s, -0.24999999904144565, -0.010416679568784044, -0.00023143478488755293, -3.1625701461956103e-06);
    return ((x * odd - 0.5772156649015329) - lnDouble(x)) + s * even;
  }
  const double c = 1 / x;
  const double n = horner(c, -1.2013801209220235e-08, -0.9999976104792418, -9.455840776761047, -21.565361245507454, -10.554020246737661);
  const double d = horner(c, 1.0, 11.455661919214464, 38.483550640132584, 42.62522842229367, 12.011634815872881, -0.10118168443070157);
  return expDouble(-x) * c * (1 + n / d);
}
// clang-format on

template <class T>
int atAnyPoint(T x, T& y) {
  using Wide = std::conditional_t<sizeof(T) == 4, double, long double>;
  if (std::isnan(x)) {
    y = x + x;
  } else if (x > 0 ||
             (sizeof(T) == 8 && bits(x) << 1 != 0 && !std::signbit(x))) {  // subnormal doubles always count
    y = x > 800 ? 0 : static_cast<T>(expInt1(Wide(x)));
  } else if (x == 0) {
    y = 1 / std::fabs(opaque(x) * 0);
    return singularity;
  } else {
    y = opaque(T(0)) / 0;
    return outsideDomain;
  }
  return noError;
}

template <class V>
struct ExpInt1 : OneByOne<V> {
  using T = typename Lanes<V>::Element;
  static constexpr char name[] = "ExpInt1";
  static constexpr X87 x87 = X87::precision64;
  static int special(T x, T& y) { return atAnyPoint(x, y); }
};

// E1(x) + ln x for 0 < x <= 10, by powers of 5 - x
inline F64 withLogarithm(F64 x) {
  const F64 z = constant<5.0> - x;
  return horner<0.48787649436689384, -0.26854031997025474, 0.06161709275808631, -0.008533512763956095,
                0.000788907505401618, -5.193143385335539e-05, 2.4376112175956565e-06, -8.13239662780977e-08,
                1.7791344095889756e-09, -2.2499706548718836e-11, 8.21960678164862e-14>(z) /
         horner<0.302918584510322, -0.12937203355115354, 0.025910113961658016, -0.0032051382657989408,
                0.00027103076981687833, -1.6334288200354284e-05, 7.066899022425606e-07,
                -2.140265760979241e-08, 4.2112228974879683e-10, -4.434681883702537e-12,
                1.1408376231086983e-14>(z);
}
inline F64 withLogarithmForFloat(F64 x) {
  const F64 z = constant<5.0> - x;
  return horner<0.6179566233248298, -0.30415138090704885, 0.057657302916482495, -0.006052959384694312,
                0.0003576236261953008, -1.1349075399332437e-05, 9.994523810837951e-08>(z) /
         horner<0.3836842885190617, -0.14152087665196872, 0.022915442760991896, -0.002062058123831663,
                0.00010569058610303819, -2.671804582404062e-06, 1.56164972390749e-08>(z);
}
struct ExpInt1FloatEP : ExpInt1<F32> {
  static I32 eval(F32 x, F32& y) {
    const auto half = [](F64 x) { return withLogarithmForFloat(x) - lnLA(x); };
    y = narrow(half(widenLow(x)), half(widenHigh(x)));
    return outsidePositive(x, 0x1p-126f, 0x1.400002p3f);
  }
};
struct ExpInt1DoubleEP : ExpInt1<F64> {
  static I64 eval(F64 x, F64& y) {
    y = withLogarithm(x) - lnLA(x);
    return outsidePositive(x, 0x1p-1022, 10.0);
  }
};

}  // namespace

ARQ_EXPORT(s, ExpInt1, ExpInt1<F32>, ExpInt1<F32>, ExpInt1FloatEP, 102.213f, 102.213f, 24.469f)
ARQ_EXPORT(d, ExpInt1, ExpInt1<F64>, ExpInt1<F64>, ExpInt1DoubleEP, 262.92f, 262.92f, 37.847f)

}  // namespace vecmath
