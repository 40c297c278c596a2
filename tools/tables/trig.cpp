// Tables of sine and cosine: points of the circle, and the bits of 1/(2 pi) and 4/pi that reduce large
// arguments.
#include <cmath>

#include "tools/tables/emit.hpp"

// floor(2^bits * factor / pi) mod 2^width, for widths up to 64. The largest double needs some 1200 bits of
// pi.
static std::uint64_t inversePi(int factor, int bits, int width) {
  mpfr_t x, turns;
  mpfr_inits2(1600, x, turns, nullptr);
  mpfr_const_pi(x, MPFR_RNDN);
  mpfr_si_div(x, factor, x, MPFR_RNDN);
  mpfr_mul_2si(x, x, bits - width, MPFR_RNDN);
  mpfr_floor(turns, x);
  mpfr_sub(x, x, turns, MPFR_RNDN);
  mpfr_mul_2si(x, x, width, MPFR_RNDN);
  const std::uint64_t result = mpfr_get_ui(x, MPFR_RNDD);
  mpfr_clears(x, turns, nullptr);
  return result;
}

// A row for each angle 2 pi j / rows:
//   0  the slope, that is the cosine, rounded to a power of two, so that its products are exact
//   1  the rest of the slope
//   2  the sine
//   3  the rest of the sine
// `nearest` finds the power of two, `shorten` the digits that are kept of the last rest.
template <class T, class F, class G>
static void circle(const char* name, int rows, F nearest, G shorten) {
  table<T, 4>(name, rows, [=](int j, T(&row)[4]) {
    const Real angle = Real::pi() * (2 * j) / rows;
    const bool zeroSine = j % (rows / 2) == 0, zeroCosine = (j + rows / 4) % (rows / 2) == 0;
    const Real sine = zeroSine ? Real(0) : sin(angle), cosine = zeroCosine ? Real(0) : cos(angle);
    const Real power = zeroCosine ? Real(0) : Real(1).times2(nearest(abs(cosine)));
    const Real slope = cosine < Real(0) ? -power : power;
    row[0] = slope.to<T>();
    row[1] = (cosine - slope).to<T>();
    row[2] = sine.to<T>();
    row[3] = zeroSine || zeroCosine ? 0 : shorten(sine - Real(row[2]));
  });
}

int main() {
  head();

  // The binary digits of 1/(2 pi), lowest first, with zeros in place of its digits before the point. The
  // last of them has the weight 2^-1216.
  table<std::uint64_t, 1>("inverseTurn", 36,
                          [](int i, std::uint64_t(&row)[1]) { row[0] = inversePi(1, 1215 - 64 * i, 64); });

  // For each exponent of a float the 96 digits that it needs, lowest word first
  table<std::uint32_t, 4>("inverseTurnFloat", 256, [](int exponent, std::uint32_t(&row)[4]) {
    for (int k = 0; k < 3; ++k) row[k] = inversePi(1, exponent - 55 - 32 * k, 32);
    row[3] = 0;
  });

  // 2^200 * 4/pi in groups of 25 bits
  table<double, 1>("fourByPi", 52, [](int k, double(&row)[1]) {
    row[0] = k == 0 || k > 49 ? 0 : std::ldexp(inversePi(4, 25 * k - 1, 25), 201 - 25 * k);
  });

  const auto byRatio = [](const Real& x) { return std::ilogb((x * x * 2).toDouble()) >> 1; };
  const auto byDistance = [](const Real& x) { return std::ilogb((x / 0.75).toDouble()); };
  circle<float>("circleFloat", 256, byRatio, [](const Real& x) { return x.toFloat(); });
  circle<double>("circleDouble", 512, byDistance, [](const Real& x) {
    return std::bit_cast<double>(std::bit_cast<std::uint64_t>(x.toDouble()) & -(1ull << 29));
  });
  circle<double>("circleCoarse", 64, byDistance, [](const Real& x) { return double(x.toFloat()); });
}
