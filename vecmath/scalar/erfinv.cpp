// The vector steps of high accuracy serve single numbers too.
#include "vecmath/scalar/erfinv.hpp"

#include <cmath>

#include "vecmath/parts/erfinv_kernels.hpp"
#include "vecmath/parts/erfinv_tail.hpp"

namespace vecmath {

namespace {

// What all three do with arguments that are not inside their range: NaNs, an end of it, where the result is
// an infinity with the sign of `pole`, and numbers beyond, for which `pole` is 0
template <class T>
int notInside(T x, T pole, T& y) {
  if (std::isnan(x)) {
    y = x * x;
    return noError;
  }
  if (pole != 0) {
    y = pole / opaque(T(0));
    return singularity;
  }
  y = opaque(T(0)) / 0;
  return outsideDomain;
}

}  // namespace

int erfInv(double x, double& y) {
  const double a = std::fabs(x);
  if (!(a < 1)) return notInside(x, a == 1 ? x : 0, y);
  if (a < 0x1p-50)  // the next term is x^3
    y = static_cast<double>((x * 1) * (std::sqrt(M_PIl) / 2));
  else
    y = ErfInvDoubleHA::value(broadcast(x))[0];
  return noError;
}
int erfcInv(double x, double& y) {
  if (!(x > 0 && x < 2)) return notInside(x, x == 0 ? 1.0 : x == 2 ? -1.0 : 0.0, y);
  if (x < 0x1.00001p-53)
    y = farOut<inverseErfcTail>(x, 0);
  else
    y = ErfcInvDoubleHA::value(broadcast(x))[0];
  return noError;
}
int cdfNormInv(double x, double& y) {
  if (!(x > 0 && x < 1)) return notInside(x, x == 0 ? -1.0 : x == 1 ? 1.0 : 0.0, y);
  if (x < 0x1.00001p-53)
    y = farOut<quantileTail>(x, 1);
  else
    y = CdfNormInvDoubleHA::value(broadcast(x))[0];
  return noError;
}

// A double's result has digits enough to be rounded again.
namespace {
int rounded(int (*function)(double, double&), float x, float& y) {
  double wide;
  const int status = function(x, wide);
  y = static_cast<float>(wide);
  return status;
}
}  // namespace
int erfInv(float x, float& y) {
  if (!(std::fabs(x) < 0x1p-20f)) return rounded(erfInv, x, y);
  y = static_cast<float>(x * (std::sqrt(M_PI) / 2));  // the next term is x^3
  return noError;
}
int erfcInv(float x, float& y) { return rounded(erfcInv, x, y); }
int cdfNormInv(float x, float& y) { return rounded(cdfNormInv, x, y); }

}  // namespace vecmath
