// The translated biweight: observations count fully up to a distance M, and less and less from there on,
// until they count nothing beyond M + K.
#pragma once
#include <cstdint>

namespace stats {

struct Biweight {
  double inner, width;  // M and K; with K = 0 weights are 1 or 0
};

// For p normal variables: up to the part `breakdown` of the observations may be anything, and of the others
// the part `rejection` gets no weight.
Biweight fitBiweight(std::int64_t p, double breakdown, double rejection);

}  // namespace stats
