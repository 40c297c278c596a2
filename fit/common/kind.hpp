// What a task's order and type describe, and so how it is evaluated and integrated.
#pragma once
#include "fit/common/series.hpp"

namespace fit {

enum class Kind {
  linear,
  quadratic,
  cubic,
  knots,          // quadratic, changing at knots between the breakpoints
  general,        // a higher order; or order 0, when the caller's functions do everything
  stepFromLeft,   // continuous from the left: the value of the next breakpoint
  stepFromRight,  // the value of the last breakpoint
  lookup          // values at the breakpoints only
};

// 0 or DFStatusBadType.
[[gnu::always_inline]] inline std::int32_t kindOf(const DFTask& task, bool callersAlone, Kind& kind) {
  const std::int64_t order = task.order, type = task.type;
  if (order == 2)
    kind = Kind::linear;
  else if (order == 3 && type == DFSplineDefault)
    kind = Kind::quadratic;
  else if (order == 3 && type == DFSplineWithKnots)
    kind = Kind::knots;
  else if (order == 4 && isPolynomial(type) && type != DFSplineWithKnots)
    kind = Kind::cubic;
  else if (order > 4)
    kind = Kind::general;
  else if (order == 0 && type == DFSplineLookup)
    kind = Kind::lookup;
  else if (order == 0 && type == DFSplineLastValue)
    kind = Kind::stepFromRight;
  else if (order == 0 && type == DFSplineNextValue)
    kind = Kind::stepFromLeft;
  else if (order == 0 && callersAlone)
    kind = Kind::general;
  else
    return DFStatusBadType;
  return DFStatusOk;
}

inline bool readsValues(Kind kind) { return kind >= Kind::stepFromLeft; }

// Whether every function has what its kind is made of.
inline std::int32_t checkStorage(const DFTask& task, Kind kind) {
  if (readsValues(kind)) return hasValues(task) ? DFStatusOk : DFStatusNoValues;
  return hasCoefficients(task) ? DFStatusOk : DFStatusNoCoeffs;
}

}  // namespace fit
