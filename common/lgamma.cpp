// ln |Gamma(x)|, in extended precision until the result is rounded once.
//
//   x >= 512            Stirling's series
//   4 <= x < 512        a polynomial for each power of two
//   2.25 <= x < 4       a product of quadratic factors, one of which is zero at 2
//   0.875 <= x < 2.25   polynomials around 1, the minimum and 2
//   x < 0.875           ln Gamma(x + 1) - ln x
//   -17 < x < 0         the same over as many steps as lead to 1, but for polynomials around the zeros
//   x <= -17            reflection: pi / (x sin(pi x) Gamma(-x))
#include "tables/lgamma.hpp"

#include <bit>
#include <cmath>
#include <cstdint>

#include "common/extended.hpp"
#include "vecmath/parts/exact.hpp"

namespace {

using Extended = long double;

// The even and the odd powers apart, which the processor computes side by side.
template <std::size_t count>
Extended polynomial(Extended x, const Extended (&coefficients)[count]) {
  static_assert(count % 2 == 0);
  const Extended z = x * x;
  Extended even = 0, odd = 0;
  for (std::size_t k = count; k > 0; k -= 2) {
    odd = coefficients[k - 1] + z * odd;
    even = coefficients[k - 2] + z * even;
  }
  return even + x * odd;
}

// clang-format off
// Coefficients of ln Gamma in the distance from 1, from its minimum, and from 2
constexpr Extended atOne[] = {
  0, -0.57721566490153286072L, 0.82246703342411320672L, -0.40068563438653097839L, 0.27058080842780137229L,
  -0.20738555102906119019L, 0.16955717699094375, -0.14404989663541906, 0.12550967040163546,
  -0.11133428824955251, 0.10009944023621534, -0.0909521467531501, 0.08334819260138183,
  -0.07699907053943185, 0.07187829478937564, -0.06659156622817312, 0.053663994327534346,
  -0.02540957765007032};
constexpr Extended atMinimum[] = {
  -0.12148629053584960809L, 1.5020545501373213030e-17L, 0.48383612272381057854L, -0.14758772299453071321L,
  0.064624940238912309228L, -0.032788541088470407042L, 0.017970675115353215, -0.010314223038979246,
  0.006100536004120229, -0.0036845693794104587, 0.0022597656304936767, -0.0014022631702882869,
  0.0008782178637611976, -0.0005538705049309585, 0.0003518093646843795, -0.00022916618497105978,
  0.0001508332512450806, -7.021453489513378e-05};
constexpr Extended atTwo[] = {
  0, 0.42278433509846713938L, 0.32246703342411321821L, -0.067352301053198095078L,
  0.020580808427784558347L, -0.0073855510286740067018L, 0.0028905103307391815, -0.0011927539117000425,
  0.0005096695249781791, -0.00022315475869753428, 9.945750027075692e-05, -4.492622628651213e-05,
  2.0507589955302115e-05, -9.439752511341697e-06, 4.368405861776055e-06, -2.035312773867096e-06,
  1.0135204565332606e-06, -4.802691264513259e-07};
// ln Gamma(x) = K (x - 2) times the product of x^2 + p x + q, given as {q, p}
constexpr Extended factors[][2] = {
  {6.7666887328093027563L, -7.7667125901873275843L}, {0.73717668726202710918L, 0.48082850077533527565L},
  {3.1802117776482570967L, -0.16526325106495369933L}, {7.1582813940740023647L, -1.4124836711005306450L},
  {12.398151498425507166L, -3.1042726478047423676L}, {18.528792317123597868L, -5.0804108049666916380L},
  {25.082640877314464485L, -7.1666130065745074474L}, {31.522633156367860613L, -9.1838277568535869599L},
  {37.287808823888327490L, -10.961135928173687482L}, {41.850923446388002429L, -12.348973277872435906L},
  {44.779275524284394505L, -13.230999752302094866L}};
// ln(sin(pi d) / (pi d)) in powers of d^2, from the first one on
constexpr Extended lnSinc[] = {
  -1.64493406684822642341L, -0.541161616855589211450L, -0.339114353989681306271L,
  -0.251019339565370991661L, -0.200198888020388573303L, -0.166708526023240121415L, -0.14284882071055655,
  -0.12523497868494537, -0.10890866797245921, -0.11452384662150583, -0.02474959313617092,
  -0.28483436144791585, 0.30355392106281215, -0.4392053066800026};
// clang-format on

// 0.875 <= x < 512
Extended ofPositive(Extended x) {
  constexpr Extended minimum = 0xbb16c31ab5f1fc00p-63L, scale = -9.3532033901080636490e-13L;
  if (x >= 4) {
    const std::uint64_t exponent = std::bit_cast<std::uint64_t>(static_cast<double>(x)) >> 52;
    const double reciprocal = std::bit_cast<double>((2046 - exponent) << 52);  // of the power of two below x
    return polynomial(x * reciprocal - 1, lgammaOctaves[exponent - 1025]);
  }
  if (x >= 2.25) {
    Extended product = (x - 2) * scale;
    for (const auto& [q, p] : factors) product *= x * x + p * x + q;
    return product;
  }
  if (x >= 1.75) return polynomial(x - 2, atTwo);
  return x >= 1.25 ? polynomial(x - minimum, atMinimum) : polynomial(x - 1, atOne);
}

// The same for |x| >= 512, also of the continuation to negative numbers that the reflection needs.
Extended stirling(Extended x, Extended lnOfMagnitude) {
  constexpr Extended halfLn2Pi = 0xeb3f8e4325f5a535p-64L, c1 = 0xaaaaaaaaaaaaaaabp-67L, c3 = -1.0 / 360;
  const Extended r = 1 / x;
  return ((x - 0.5L) * lnOfMagnitude - x) + std::copysign(halfLn2Pi, x) + r * (c1 + c3 * r * r);
}

// Gamma(x) = Gamma(x + n) / (x (x + 1) ... (x + n - 1)). Next to a zero of the result two logarithms cancel,
// so that the product is kept in two parts.
Extended byRecurrence(Extended x) {
  const auto halves = [](Extended a) { return vecmath::split(a, 0x1p33L + 1); };
  Extended high = 1, low = 0;
  for (; x < 1; x += 1) {
    const Extended product = high * x;
    low = low * x + vecmath::lostInProduct(halves(high), halves(x), product);
    high = product;
  }
  return ofPositive(x) - (extLn(std::fabs(high)) + low / high);
}

Extended byReflection(double x) {
  const Extended d = -x - std::nearbyint(-x), ln = extLn(-x);
  const Extended other = x > -512 ? -(ofPositive(-x) + ln) : stirling(x, ln);
  return (other - extLn(std::fabs(d))) - d * d * polynomial(d * d, lnSinc);
}

Extended ofNegative(double x) {
  if (x == std::floor(x)) return 1 / std::fabs(x - x);
  if (x <= -17) return byReflection(x);
  if (x > -15 && x < -2)
    for (int k = 2 * static_cast<int>(-2 - x), last = k + 1; k <= last; ++k) {
      const double distance = x - lgammaZeros[k][0];
      if (std::fabs(distance) < lgammaZeros[k][1]) return polynomial(distance, lgammaAtZeros[k]);
    }
  return byRecurrence(x);
}

}  // namespace

double lnGamma(double x) {
  if (!std::isfinite(x)) return x * x;
  if (x == 0) return 1 / std::fabs(x);
  if (x < 0) return static_cast<double>(ofNegative(x));
  const Extended wide = x;
  if (x >= 512) return static_cast<double>(stirling(wide, extLn(wide)));
  return static_cast<double>(x < 0.875 ? ofPositive(wide + 1) - extLn(wide) : ofPositive(wide));
}
