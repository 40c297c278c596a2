// ln |Gamma(x)|, in extended precision until the result is rounded once, for floats in double.
//
//   x >= 512            Stirling's series
//   4 <= x < 512        a polynomial for each power of two
//   2.25 <= x < 4       a product of quadratic factors, one of which is zero at 2
//   0.875 <= x < 2.25   polynomials around 1, the minimum and 2
//   x < 0.875           ln Gamma(x + 1) - ln x
//   -17 < x < 0         the same over as many steps as lead to 1, but for polynomials around the zeros
//   x <= -17            reflection: pi / (x sin(pi x) Gamma(-x))
#include "tables/lgamma.hpp"

#include <array>
#include <bit>
#include <cmath>
#include <cstdint>

#include "vecmath/parts/exact.hpp"
#include "vecmath/parts/log_special.hpp"
#include "vecmath/scalar/extended.hpp"

namespace {

long double logarithm(long double x) { return extLn(x); }
double logarithm(double x) { return vecmath::explog::lnDouble(x); }

// Coefficients in the numbers that compute with them
template <class Wide, std::size_t count>
constexpr std::array<Wide, count> narrowed(const long double (&row)[count]) {
  std::array<Wide, count> result{};
  for (std::size_t k = 0; k < count; ++k) result[k] = static_cast<Wide>(row[k]);
  return result;
}
template <class Wide, std::size_t rows, std::size_t count>
constexpr auto narrowed(const long double (&table)[rows][count]) {
  std::array<std::array<Wide, count>, rows> result{};
  for (std::size_t k = 0; k < rows; ++k) result[k] = narrowed<Wide>(table[k]);
  return result;
}
template <class Wide, const auto& table>
constexpr auto in = narrowed<Wide>(table);

// The even and the odd powers apart, which the processor computes side by side.
template <class Wide, std::size_t count>
Wide polynomial(Wide x, const std::array<Wide, count>& coefficients) {
  static_assert(count % 2 == 0);
  const Wide z = x * x;
  Wide even = 0, odd = 0;
  for (std::size_t k = count; k > 0; k -= 2) {
    odd = coefficients[k - 1] + z * odd;
    even = coefficients[k - 2] + z * even;
  }
  return even + x * odd;
}

// clang-format off
// Coefficients of ln Gamma in the distance from 1, from its minimum, and from 2
constexpr long double atOne[] = {
  0, -0.57721566490153286072L, 0.82246703342411320672L, -0.40068563438653097839L, 0.27058080842780137229L,
  -0.20738555102906119019L, 0.16955717699094375, -0.14404989663541906, 0.12550967040163546,
  -0.11133428824955251, 0.10009944023621534, -0.0909521467531501, 0.08334819260138183,
  -0.07699907053943185, 0.07187829478937564, -0.06659156622817312, 0.053663994327534346,
  -0.02540957765007032};
constexpr long double atMinimum[] = {
  -0.12148629053584960809L, 1.5020545501373213030e-17L, 0.48383612272381057854L, -0.14758772299453071321L,
  0.064624940238912309228L, -0.032788541088470407042L, 0.017970675115353215, -0.010314223038979246,
  0.006100536004120229, -0.0036845693794104587, 0.0022597656304936767, -0.0014022631702882869,
  0.0008782178637611976, -0.0005538705049309585, 0.0003518093646843795, -0.00022916618497105978,
  0.0001508332512450806, -7.021453489513378e-05};
constexpr long double atTwo[] = {
  0, 0.42278433509846713938L, 0.32246703342411321821L, -0.067352301053198095078L,
  0.020580808427784558347L, -0.0073855510286740067018L, 0.0028905103307391815, -0.0011927539117000425,
  0.0005096695249781791, -0.00022315475869753428, 9.945750027075692e-05, -4.492622628651213e-05,
  2.0507589955302115e-05, -9.439752511341697e-06, 4.368405861776055e-06, -2.035312773867096e-06,
  1.0135204565332606e-06, -4.802691264513259e-07};
// ln Gamma(x) = K (x - 2) times the product of x^2 + p x + q, given as {q, p}
constexpr long double factors[][2] = {
  {6.7666887328093027563L, -7.7667125901873275843L}, {0.73717668726202710918L, 0.48082850077533527565L},
  {3.1802117776482570967L, -0.16526325106495369933L}, {7.1582813940740023647L, -1.4124836711005306450L},
  {12.398151498425507166L, -3.1042726478047423676L}, {18.528792317123597868L, -5.0804108049666916380L},
  {25.082640877314464485L, -7.1666130065745074474L}, {31.522633156367860613L, -9.1838277568535869599L},
  {37.287808823888327490L, -10.961135928173687482L}, {41.850923446388002429L, -12.348973277872435906L},
  {44.779275524284394505L, -13.230999752302094866L}};
// ln(sin(pi d) / (pi d)) in powers of d^2, from the first one on
constexpr long double lnSinc[] = {
  -1.64493406684822642341L, -0.541161616855589211450L, -0.339114353989681306271L,
  -0.251019339565370991661L, -0.200198888020388573303L, -0.166708526023240121415L, -0.14284882071055655,
  -0.12523497868494537, -0.10890866797245921, -0.11452384662150583, -0.02474959313617092,
  -0.28483436144791585, 0.30355392106281215, -0.4392053066800026};
// clang-format on

// 0.875 <= x < 512
template <class Wide>
Wide ofPositive(Wide x) {
  constexpr Wide minimum = 0xbb16c31ab5f1fc00p-63L, scale = -9.3532033901080636490e-13L;
  if (x >= 4) {
    const std::uint64_t exponent = std::bit_cast<std::uint64_t>(static_cast<double>(x)) >> 52;
    const double reciprocal = std::bit_cast<double>((2046 - exponent) << 52);  // of the power of two below x
    return polynomial(x * reciprocal - 1, in<Wide, lgammaOctaves>[exponent - 1025]);
  }
  if (x >= 2.25) {
    Wide product = (x - 2) * scale;
    for (const auto& [q, p] : in<Wide, factors>) product *= x * x + p * x + q;
    return product;
  }
  if (x >= 1.75) return polynomial(x - 2, in<Wide, atTwo>);
  return x >= 1.25 ? polynomial(x - minimum, in<Wide, atMinimum>) : polynomial(x - 1, in<Wide, atOne>);
}

// The same for |x| >= 512, also of the continuation to negative numbers that the reflection needs.
template <class Wide>
Wide stirling(Wide x, Wide lnOfMagnitude) {
  constexpr Wide halfLn2Pi = 0xeb3f8e4325f5a535p-64L, c1 = 0xaaaaaaaaaaaaaaabp-67L, c3 = -1.0 / 360;
  const Wide r = 1 / x;
  return ((x - Wide(0.5)) * lnOfMagnitude - x) + std::copysign(halfLn2Pi, x) + r * (c1 + c3 * r * r);
}

// Gamma(x) = Gamma(x + n) / (x (x + 1) ... (x + n - 1)). Next to a zero of the result two logarithms cancel:
// below -15, where zeros have no polynomials and lie close to integers, the product is kept in two parts
// there.
template <class Wide>
Wide byRecurrence(Wide x) {
  Wide high = 1, low = 0;
  if (x > -15 || std::fabs(x - std::nearbyint(x)) >= Wide(0x1p-20)) {
    for (; x < 1; x += 1) high *= x;
    return ofPositive(x) - logarithm(std::fabs(high));
  }
  const auto halves = [](Wide a) {
    return vecmath::split(a, sizeof(Wide) == 8 ? Wide(0x1p27 + 1) : Wide(0x1p33L + 1));
  };
  for (; x < 1; x += 1) {
    const Wide product = high * x;
    low = low * x + vecmath::lostInProduct(halves(high), halves(x), product);
    high = product;
  }
  return ofPositive(x) - (logarithm(std::fabs(high)) + low / high);
}

template <class Wide>
Wide byReflection(double x) {
  const Wide size = -x, d = size - std::nearbyint(size), ln = logarithm(size);
  const Wide other = x > -512 ? -(ofPositive(size) + ln) : stirling<Wide>(x, ln);
  return (other - logarithm(std::fabs(d))) - d * d * polynomial(d * d, in<Wide, lnSinc>);
}

template <class Wide>
Wide ofNegative(double x) {
  if (x == std::floor(x)) return 1 / std::fabs(x - x);
  if (x <= -17) return byReflection<Wide>(x);
  if (x > -15 && x < -2)
    for (int k = 2 * static_cast<int>(-2 - x), last = k + 1; k <= last; ++k) {
      const double distance = x - lgammaZeros[k][0];
      if (std::fabs(distance) < lgammaZeros[k][1])
        return polynomial<Wide>(distance, in<Wide, lgammaAtZeros>[k]);
    }
  return byRecurrence<Wide>(x);
}

template <class Wide, class T>
T evaluate(T x) {
  if (!std::isfinite(x)) return x * x;
  if (x == 0) return 1 / std::fabs(x);
  if (x < 0) return static_cast<T>(ofNegative<Wide>(x));
  const Wide wide = x;
  if (x >= 512) return static_cast<T>(stirling(wide, logarithm(wide)));
  return static_cast<T>(x < T(0.875) ? ofPositive(wide + 1) - logarithm(wide) : ofPositive(wide));
}

}  // namespace

double lnGamma(double x) { return evaluate<long double>(x); }
float lnGamma(float x) { return evaluate<double>(x); }
