// The tangent close to a point of its period, from a table of tangents:
//
//   tan(a + r) = pole / (pi/2 - a - r) + g(r)
//
// where g is smooth and the pole is 1 around pi/2 and 0 elsewhere. The reciprocal is made from an estimate
// of twelve digits. Every large term is carried with what its rounding has lost.
#pragma once
#include <iterator>
#include <type_traits>

#include "tables/tangent.hpp"
#include "vecmath/parts/exact.hpp"

namespace vecmath {

// p / q, or q / p in the lanes where `odd` has its sign bit set
template <class V>
V quotient(V p, V q, Integers<V> odd) {
  return select(odd, q, p) / select(odd, p, q);
}

template <class V>
struct TangentTable;
template <>
struct TangentTable<F32> {
  static constexpr auto& rows = tangentFloat;
  static F32 reciprocalEstimate(F32 x) { return head(reciprocal(x)); }
};
template <>
struct TangentTable<F64> {
  static constexpr auto& rows = tangentDouble;
  static F64 reciprocalEstimate(F64 x) { return widenLow(reciprocal(narrow(x, x))); }
};

// The rows at a vector's points
template <class V>
class TangentRow {
 public:
  explicit TangentRow(Integers<V> point) { lookup<TangentTable<V>::rows>(point, column_); }
  V distance() const { return column_[0]; }  // from the point to the pole
  V distanceLow() const { return column_[1]; }
  V pole() const { return column_[2]; }
  V value() const { return column_[3]; }  // of g at the point
  V valueLow() const { return column_[4]; }
  V slope() const { return column_[5]; }  // a power of two
  V slopeLow() const { return column_[6]; }
  // What g(r) has beyond value + slope r, divided by r, with the lower part of the slope
  V rest(V r) const {
    const V *const c = column_ + 6, z = r * r;
    const V lower = (c[0] + c[1] * r) + (c[2] + c[3] * r) * z;
    if constexpr (std::is_same_v<V, F32>)
      return lower;
    else
      return lower + ((c[4] + c[5] * r) + c[6] * z) * (z * z);
  }

 private:
  V column_[std::size(TangentTable<V>::rows[0])];
};

// How the estimate y of a reciprocal is refined when its error is e: y (1 + e) (1 + e^2) in two forms.
// Functions differ in it, and a last digit can depend on it.
enum class Refinement { product, sum };

// The tangent of the point and rest + restLow, if there is one.
template <Refinement refinement, class V, class... Low>
V tangentNear(Integers<V> point, V rest, Low... restLow) {
  using Table = TangentTable<V>;
  constexpr auto one = typename Lanes<V>::Element(1);
  const TangentRow<V> row(point);

  const V toPole = row.distance() - rest, upper = head(toPole);
  const V lostDistance = (row.distance() - toPole) - rest;
  const V tail = (lostDistance - ... - restLow) + (row.distanceLow() + (toPole - upper));

  const V estimate = Table::reciprocalEstimate(upper), e = constant<one> - upper * estimate;
  const V y = estimate * e + estimate;
  const V refined = refinement == Refinement::product ? y * (e * e + constant<one>) : y + e * e * y;
  const V t = tail * refined, correction = refined * (t * t - (t - e));

  const V linear = row.slope() * rest, smooth = row.value() + linear;
  const V peak = estimate * row.pole(), sum = smooth + peak;
  const V lostSmooth = linear + (row.value() - smooth), lostPeak = smooth + (peak - sum);
  const V lost = (row.pole() * correction + lostSmooth) + lostPeak;
  const V low = (lost + ... + (restLow * (row.slope() + row.slopeLow())));
  return sum + ((row.valueLow() + low) + rest * row.rest(rest));
}

}  // namespace vecmath
