/*
 * Turns the bits a caller passes into one mask of everything to be computed and written, and
 * checks that the task has the arrays for it. A table gives the needs of each estimate by method;
 * readRequest gathers them into the mask, then checks arrays, counts, dimension and matrix
 * storage, and the first failure becomes the status. The other two functions only add bits to a
 * mask that is already filled, so they come after a successful readRequest.
 */
#include "stats/basic/request.hpp"

#include <array>
#include <bit>
#include <initializer_list>
#include <utility>

namespace stats {
namespace {

// These are bits of a mask, whereas the enumerators of the same names in moment are numbers of
// kinds; hence moment::central3 is written out below.
constexpr std::uint64_t mean = SSEstimateMean, raw2 = SSEstimateRawMoment2, raw3 = SSEstimateRawMoment3,
                        raw4 = SSEstimateRawMoment4, central2 = SSEstimateCentralMoment2,
                        central3 = SSEstimateCentralMoment3, central4 = SSEstimateCentralMoment4,
                        sum1 = SSEstimateRawSum1, sum2 = SSEstimateRawSum2, sum3 = SSEstimateRawSum3,
                        sum4 = SSEstimateRawSum4, centralSum2 = SSEstimateCentralSum2,
                        centralSum3 = SSEstimateCentralSum3, centralSum4 = SSEstimateCentralSum4,
                        products = SSEstimateCrossProduct;
constexpr std::uint64_t otherFromSums = 0x400;           // a second bit for the same method
constexpr std::uint64_t never = std::uint64_t{1} << 63;  // sums don't follow from sums

// What an estimate needs beside itself: with every method that reads observations, with the raw moments
// in addition, and when it is made from sums. In the order in which missing arrays are reported.
struct Field {
  // Exactly one bit, since its position becomes the index of the row in forFields.
  std::uint64_t estimate;
  SSParamId parameter;
  // Centrals sums show the difference: centralSum2 needs the mean with any observing method, and
  // raw2 as well with raw moments.
  std::uint64_t observed, byRawMoments, fromSums;
};
// clang-format off
constexpr Field fields[] = {
  {mean, SSParamMean, 0, 0, sum1},
  {raw2, SSParamRawMoment2, 0, 0, sum2},
  {raw3, SSParamRawMoment3, 0, 0, sum3},
  {raw4, SSParamRawMoment4, 0, 0, sum4},
  {central2, SSParamCentralMoment2, mean | raw2, 0, centralSum2},
  {central3, SSParamCentralMoment3, mean | raw2 | raw3, 0, centralSum3},
  {central4, SSParamCentralMoment4, mean | raw2 | raw3 | raw4, 0, centralSum4},
  {SSEstimateCovariance, SSParamCovariance, mean, 0, products},
  {SSEstimateCorrelation, SSParamCorrelation, mean, 0, products},
  {SSEstimateKurtosis, SSParamKurtosis, mean | raw2 | raw3 | raw4 | central2 | central4, 0,
   mean | central2 | central4 | centralSum2 | centralSum4},
  {SSEstimateSkewness, SSParamSkewness, mean | raw2 | raw3 | central2 | central3, 0,
   mean | central2 | central3 | centralSum2 | centralSum3},
  {SSEstimateVariation, SSParamVariation, mean | raw2 | central2, 0, mean | central2 | centralSum2},
  {sum1, SSParamRawSum1, 0, 0, never},
  {sum2, SSParamRawSum2, 0, 0, never},
  {sum3, SSParamRawSum3, 0, 0, never},
  {sum4, SSParamRawSum4, 0, 0, never},
  {centralSum2, SSParamCentralSum2, mean, raw2, never},
  {centralSum3, SSParamCentralSum3, mean, raw2 | raw3, never},
  {centralSum4, SSParamCentralSum4, mean, raw2 | raw3 | raw4, never},
  {products, SSParamCrossProduct, mean, 0, never},
};
// clang-format on

// f(field) for each of the estimates, by their bits: a look at all fields would take a sixth of a short call.
template <class F>
void forFields(std::uint64_t estimates, const F& f) {
  // Row n belongs to bit n, so an estimate of value 8 stands in row 3. Bits without a field find a
  // row of zeros, which adds no needs.
  static constexpr auto rows = [] {
    std::array<Field, 64> rows{};
    for (const Field& field : fields) rows[std::countr_zero(field.estimate)] = field;
    return rows;
  }();
  // Each step clears the lowest bit that is set: 12 visits row 2, leaves 8, visits row 3 and ends
  // at 0.
  for (; estimates; estimates &= estimates - 1) f(rows[std::countr_zero(estimates)]);
}

// The storage word of a matrix is the parameter after it.
constexpr std::pair<std::uint64_t, SSParamId> matrices[] = {{SSEstimateCovariance, SSParamCovariance},
                                                            {SSEstimateCorrelation, SSParamCorrelation},
                                                            {SSEstimateCrossProduct, SSParamCrossProduct}};

}  // namespace

std::int32_t readRequest(const SSTask* task, std::uint64_t estimates, std::uint64_t methods,
                         BasicRequest& request) {
  if (!task) return SSStatusNoTask;
  const std::uint64_t observing = methods & (SSMethodRawMoments | SSMethodOnePass | SSMethodGivenMean);
  const bool fromSums = methods & (SSMethodFromSums | otherFromSums);
  // At most one observing method may be set, though it may come together with the sums, which then
  // give the method.
  if (std::popcount(observing) > 1 || (!observing && !fromSums)) return SSStatusBadMethod;
  request.method = fromSums ? std::uint64_t{SSMethodFromSums} : observing;
  request.wanted = request.method == SSMethodGivenMean ? mean : 0;
  // Needs of needs are not followed, so a row must name all of its own: kurtosis from sums adds
  // the mean, but not sum1.
  forFields(estimates, [&](const Field& field) {
    if (observing || field.fromSums != never) request.wanted |= field.estimate;
    if (observing) request.wanted |= field.observed;
    if (observing == SSMethodRawMoments) request.wanted |= field.byRawMoments;
    if (fromSums) request.wanted |= field.fromSums;
  });
  bool complete = true;
  forFields(request.wanted & ~never, [&](const Field& field) { complete &= task->has(field.parameter); });
  // The quick pass above only tells that something is missing; this one finds which array comes
  // first in the table.
  for (const Field& field : fields)
    if (!complete && request.wanted & field.estimate && !task->has(field.parameter))
      return missingStatus(field.parameter);
  // Tested after the arrays, so a missing one is reported before a sum that was asked for from
  // sums.
  if (request.wanted & never) return SSStatusBadMethod;

  const CallerIntegers n = task->integers(SSParamObservationCount);
  request.n = n ? *n : 0;
  if (observing) {
    if (request.n < 1) return SSStatusBadObservationCount;
    if (!task->has(SSParamObservations)) return SSStatusNoObservations;
    if (const std::int32_t status = checkStorage(*task, SSParamObservationStorage)) return status;
  } else if (!task->has(SSParamWeightSums) && (!n || task->has(SSParamWeights))) {
    return missingStatus(SSParamWeightSums);
  }
  request.p = *task->integers(SSParamDimension);
  if (request.p < 1) return SSStatusBadDimension;
  for (const auto& [matrix, id] : matrices)
    if (request.wanted & matrix && !task->has(id + 1)) return SSStatusNoStorage;
  return SSStatusOk;
}

void keepOtherForms(const SSTask& task, BasicRequest& request) {
  for (int kind = 0; kind < kinds; ++kind) {
    // Either form counts as wanted here, and each form with an array is then added.
    if (!request.wants(kind)) continue;
    if (task.has(SSParamMean + kind)) request.wanted |= momentBit(kind);
    if (task.has(SSParamRawSum1 + kind)) request.wanted |= sumBit(kind);
  }
  if (!request.wantsMatrix()) return;
  for (const auto& [matrix, id] : matrices)
    if (task.has(id) && task.has(id + 1)) request.wanted |= matrix;
}

std::int32_t keepLowerCentralSums(const SSTask& task, BasicRequest& request, bool continues) {
  for (const int kind : {moment::central3, moment::central2}) {
    // The test for central4 matters for central2 when central3 was needed but had no array: order
    // 4 grows from order 2 too.
    if (request.wants(kind) || !(request.wants(kind + 1) || request.wants(moment::central4))) continue;
    if (task.has(SSParamRawSum1 + kind))
      request.wanted |= sumBit(kind);
    else if (task.has(SSParamMean + kind))
      request.wanted |= momentBit(kind);
    else if (continues)
      return missingStatus(SSParamRawSum1 + kind);
  }
  return SSStatusOk;
}

}  // namespace stats
