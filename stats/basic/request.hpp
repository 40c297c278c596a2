// What a call of the Basic entry is asked for.
#pragma once
#include "stats/common/observations.hpp"

namespace stats {

// The kinds of moments. Each has its moment and its sum, numbered alike in estimates and parameters.
namespace moment {
enum { mean, raw2, raw3, raw4, central2, central3, central4, kinds };
}
using moment::kinds;
constexpr std::uint64_t momentBit(int kind) { return std::uint64_t{SSEstimateMean} << kind; }
constexpr std::uint64_t sumBit(int kind) { return std::uint64_t{SSEstimateRawSum1} << kind; }

struct BasicRequest {
  std::uint64_t method;  // a single one: SSMethodFromSums, if it is among several
  std::uint64_t wanted;  // estimates, with all that they need: what is computed and written
  std::int64_t p, n;

  bool wants(int kind) const { return wanted & (momentBit(kind) | sumBit(kind)); }
  bool wantsMatrix() const {
    return wanted & (SSEstimateCovariance | SSEstimateCorrelation | SSEstimateCrossProduct);
  }
};

// 0, or the status of the first thing that is wrong.
std::int32_t readRequest(const SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                         BasicRequest& request);

// What a block of observations adds to one estimate a later one may want as another: moments as sums, a
// covariance as a correlation. So all the forms that the task has an array for are kept up to date.
void keepOtherForms(const SSTask& task, BasicRequest& request);

// In one pass a central sum of order 3 or 4 grows from those of the lower orders, also from one block of
// observations to the next. So they are kept too, in whatever form the task has an array for; without one,
// a call that continues an earlier one cannot be served.
std::int32_t keepLowerCentralSums(const SSTask& task, BasicRequest& request, bool continues);

}  // namespace stats
