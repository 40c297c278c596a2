// From a running state to the caller's arrays, and back again for the next block of observations.
//
//   kind               running                  moment                       sum
//   raw, the mean too  mean of w x^k            the same                     times W
//   central, order 2   sum of w (x - mean)^2    times W / (W^2 - W2)         the same
//   central, 3 and 4   sum of w (x - mean)^k    times 1 / W                  the same
//
// W is the sum of the weights, W2 that of their squares. What is computed in double for floats as well is
// marked by a conversion.
#pragma once
#include <cmath>

#include "stats/basic/running.hpp"
#include "stats/common/observations.hpp"
#include "stats/common/symmetric.hpp"
#include "vecmath/call.hpp"

namespace stats {

template <class T>
class Results {
 public:
  Results(const SSTask& task, const BasicRequest& request)
      : task_(task), request_(request), selected_(task) {}

  // Each kind from its sum, or else from its moment. The state already has its weights, and zeros.
  //
  // These stay where the caller has no number, but there is nothing to continue either: a single observation
  // has no variance, and a variable that has not varied yet no correlation.
  void load(const Running<T>& running) const {
    const T w = running.weight(), w2 = running.squares(), inverse = 1 / w;
    const bool single = running.single() && (!givenMean() || task_.shiftSize() == request_.p);
    const T difference = w * w - w2,
            divisor = std::isfinite(difference) ? difference * inverse : w - w2 * inverse;
    const T fromMoment[] = {1, 1, 1, 1, divisor, w, w};
    const T fromSum[] = {inverse, inverse, inverse, inverse, 1, 1, 1};
    for (int kind = givenMean(); kind < kinds; ++kind) {
      const bool sum = wants(sumBit(kind));
      if (!sum && (!wants(momentBit(kind)) || (kind == moment::central2 && single))) continue;
      const T* const stored = task_.values<T>((sum ? SSParamRawSum1 : SSParamMean) + kind);
      const T factor = sum ? fromSum[kind] : fromMoment[kind];
      for (std::int64_t j = 0; j < request_.p; ++j)
        if (selected_(j)) running.moments[kind][j] = stored[j] * factor;
    }
    if (running.products && (!single || wants(SSEstimateCrossProduct))) loadProducts(running);
  }

  void store(const Running<T>& running) const {
    if (running.products) storeMatrices(running);
    const T w = running.weight(), difference = w * w - running.squares(), inverse = 1 / w;
    const T toSum = request_.method == SSMethodRawMoments ? w : 1;
    // The difference serves but for huge or tiny weights.
    const T toVariance =
        std::isnormal(difference) ? toSum * w / difference : toSum * running.covarianceFactor();
    for (std::int64_t j = 0; j < request_.p; ++j)
      if (selected_(j)) storeMoments(running, j, w, inverse, toVariance);
  }

 private:
  const SSTask& task_;
  const BasicRequest& request_;
  const Selection selected_;

  bool givenMean() const { return request_.method == SSMethodGivenMean; }
  bool wants(std::uint64_t estimate) const { return request_.wanted & estimate; }
  void put(std::uint64_t estimate, int parameter, std::int64_t j, T value) const {
    if (wants(estimate)) task_.values<T>(parameter)[j] = value;
  }
  // The storage word of a matrix is the parameter after it.
  Symmetric<T> matrix(int parameter) const { return symmetricOf<T>(task_, parameter, parameter + 1); }
  // Takes a tenth less time where f has copies, which no store can change.
  template <class F>
  void forPairs(F f) const {
    const Selection selected = selected_;
    for (std::int64_t k = 0; k < request_.p; ++k)
      for (std::int64_t j = 0; selected(k) && j <= k; ++j)
        if (selected(j)) f(j, k);
  }

  void loadProducts(const Running<T>& running) const {
    const T divisor = running.weight() - running.squares() / running.weight();
    const bool asProducts = wants(SSEstimateCrossProduct), asCovariance = wants(SSEstimateCovariance);
    const Symmetric<T> stored = matrix(asProducts     ? SSParamCrossProduct
                                       : asCovariance ? SSParamCovariance
                                                      : SSParamCorrelation);
    const auto size = [&](std::int64_t j) { return std::fabs(stored(j, j)); };
    forPairs([&](std::int64_t j, std::int64_t k) {
      T& product = running.products[j + k * running.size];
      if (asProducts)
        product = stored(j, k);
      else if (asCovariance || j == k)
        product = stored(j, k) * divisor;
      else if (givenMean() || (stored(j, j) > 0 && stored(k, k) > 0))
        product = static_cast<T>(stored(j, k) * (rootOfProduct(size(j), size(k)) * divisor));
    });
  }

  void storeMatrices(const Running<T>& running) const {
    const auto product = [all = running.products, size = running.size](std::int64_t j, std::int64_t k) {
      return all[j + k * size];
    };
    const T factor = running.covarianceFactor();
    if (wants(SSEstimateCorrelation)) {
      // About given means the variances of a block may be negative, and yet the next one needs its products.
      const bool goesOn = givenMean() && task_.has(SSParamWeightSums);
      T* const scale = running.spare;  // 1 / sqrt of the diagonal
      for (std::int64_t j = 0; j < request_.p; ++j) {
        const T square = selected_(j) ? product(j, j) : 1;
        scale[j] = goesOn ? std::fabs(square) : square;
      }
      if constexpr (sizeof(T) == sizeof(double))
        callKernel(zyn_arq_kernel_dInvSqrt_ttab, slotLA, request_.p, scale, scale);
      else
        callKernel(zyn_arq_kernel_sInvSqrt_ttab, slotLA, request_.p, scale, scale);
      const Symmetric<T> correlation = matrix(SSParamCorrelation);
      forPairs([&](std::int64_t j, std::int64_t k) {
        correlation.set(j, k, j == k ? factor * product(j, j) : product(j, k) * scale[k] * scale[j]);
      });
    }
    const auto storeScaled = [&](std::uint64_t estimate, int parameter, T scale) {
      if (!wants(estimate)) return;
      const Symmetric<T> stored = matrix(parameter);
      forPairs([=](std::int64_t j, std::int64_t k) { stored.set(j, k, scale * product(j, k)); });
    };
    storeScaled(SSEstimateCovariance, SSParamCovariance, factor);
    storeScaled(SSEstimateCrossProduct, SSParamCrossProduct, 1);
  }

  void storeMoments(const Running<T>& running, std::int64_t j, T w, T inverse, T toVariance) const {
    T moments[kinds], sums[kinds];
    for (int kind = 0; kind < kinds; ++kind) {
      moments[kind] = running.moments[kind][j];
      sums[kind] = kind < moment::central2 ? w * moments[kind] : moments[kind];
    }
    T &central2 = moments[moment::central2], &central3 = moments[moment::central3],
      &central4 = moments[moment::central4];
    if (request_.method == SSMethodRawMoments) {
      const T m = moments[moment::mean], raw2 = moments[moment::raw2], raw3 = moments[moment::raw3],
              raw4 = moments[moment::raw4];
      central2 = raw2 - m * m;
      central3 = m * (-(raw2 * 3) + m * (m * 2)) + raw3;
      central4 = m * (m * (raw2 * 6 - m * (m * 3)) + -(raw3 * 4)) + raw4;
      for (int kind = moment::central2; kind < kinds; ++kind) sums[kind] = w * moments[kind];
    } else {
      central3 *= inverse;
      central4 *= inverse;
    }
    central2 *= toVariance;
    for (int kind = 0; kind < kinds; ++kind) {
      put(sumBit(kind), SSParamRawSum1 + kind, j, sums[kind]);
      if (kind != moment::mean || !givenMean()) put(momentBit(kind), SSParamMean + kind, j, moments[kind]);
    }
    if (!wants(SSEstimateKurtosis | SSEstimateSkewness | SSEstimateVariation)) return;
    const double variance = central2, deviation = std::sqrt(variance),
                 cube = variance * (variance * variance),
                 rootOfCube = std::isnormal(cube) ? std::sqrt(cube) : variance * deviation;
    put(SSEstimateKurtosis, SSParamKurtosis, j, central4 / (central2 * central2) - 3);
    put(SSEstimateSkewness, SSParamSkewness, j, static_cast<T>(central3 / rootOfCube));
    put(SSEstimateVariation, SSParamVariation, j, static_cast<T>(deviation / moments[moment::mean]));
  }
};

}  // namespace stats
