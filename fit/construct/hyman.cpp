// Hyman splines keep monotone data monotone: the Bessel estimate, held within three times the smaller of the
// slopes at both sides, and 0 where these do not have the same sign. The ends are not held.
#include "fit/construct/bessel.hpp"

namespace fit {
namespace {

struct Hyman : Bessel {
  static constexpr std::int64_t few = 16;

  template <Order order, class V, class T, bool uniform>
  static V derivative(const Curve<T, uniform>& f, std::int64_t i, Window<T> m) {
    const V estimate = Bessel::derivative<order, V>(f, i, m), before = load<V>(m + i - 1),
            after = load<V>(m + i);
    const V d = select(before * after <= 0, V{}, estimate);  // a NaN stays
    const V left = abs(before), right = abs(after), most = 3 * select(left < right, left, right);
    return withSignOf(d, select(most <= abs(d), most, abs(d)));
  }
};

}  // namespace
}  // namespace fit

using namespace fit;

std::int32_t zyn_df_kernel_dDFHymanCubicSpline1D(DFTask* task, std::int64_t, std::int64_t,
                                                 const zyn_threading* threading) {
  return construct<Hyman, double>(task, threading);
}
std::int32_t zyn_df_kernel_sDFHymanCubicSpline1D(DFTask* task, std::int64_t, std::int64_t,
                                                 const zyn_threading* threading) {
  return construct<Hyman, float>(task, threading);
}
