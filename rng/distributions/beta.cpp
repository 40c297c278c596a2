// Beta numbers a + beta X, the density of X in [0, 1] being x^(p - 1) (1 - x)^(q - 1) / B(p, q).
#include "rng/distributions/rejection.hpp"

namespace rng {
namespace {

constexpr std::int32_t block = 512;  // candidates

// Both shapes below 1, by Johnk: X / (X + Y) of X = u^(1/p) and Y = v^(1/q), as long as X + Y <= 1. Of small
// shapes both are often too small for a number: then X + Y is below 1, and only their ratio counts.
template <class T>
std::int32_t johnk(StreamHeader* stream, std::int32_t n, T* r, T p, T q) {
  const T byP = 1 / p, byQ = 1 / q;
  return untilAccepted<T, block>(stream, n, r, [=](auto m, T* u, T* results) {
    apply(Kernels<T>::ln, 2 * m, u, u);
    for (std::int32_t k = 0; k < m; ++k) {
      const T x = u[2 * k] * byP, y = u[2 * k + 1] * byQ, larger = std::max(x, y);
      const T shift = larger < -20 ? -1 - larger : 0;
      u[2 * k] = x + shift;
      u[2 * k + 1] = y + shift;
    }
    apply(Kernels<T>::exp, 2 * m, u, u);
    std::int32_t accepted = 0;
    for (std::int32_t k = 0; k < m; ++k) {
      const T sum = u[2 * k] + u[2 * k + 1];
      results[accepted] = u[2 * k] / sum;
      accepted += sum > 0 && sum <= 1;
    }
    return accepted;
  });
}

// p below 1: the density lies under a power of x on [0, t] and under a power of 1 - x on [t, 1].
template <class T>
struct Switch {
  T t = 0, lnT = 0;
  T share = 0;   // of the left part
  T lnRest = 0;  // ln(1 - t) if the other factor grows towards 1
  T scaleLeft = 0, scaleRight = 0;

  constexpr Switch() = default;
  Switch(T p, T q) {
    if (q < 1) {
      const T sp = std::sqrt(p * (1 - p)), sq = std::sqrt(q * (1 - q));
      t = sp / (sq + sp);
      const double left = q * t;
      share = static_cast<T>(left / (p * (1.0 - t) + left));
      lnRest = accurate(Kernels<T>::ln, 1 - t);
    } else {
      t = (1 - p) / (q + (1 - p));
      const T right = accurate(Kernels<T>::exp, q * accurate(Kernels<T>::ln, 1 - t));
      share = t * q / (right * p + t * q);
    }
    lnT = accurate(Kernels<T>::ln, t);
    scaleLeft = t * accurate(Kernels<T>::exp, -(1 / p) * accurate(Kernels<T>::ln, share));
    scaleRight = (1 - t) * accurate(Kernels<T>::exp, -(1 / q) * accurate(Kernels<T>::ln, 1 - share));
  }
};

template <class T>
std::int32_t switching(StreamHeader* stream, std::int32_t n, T* r, T p, T q) {
  const Switch<T> at = remembered<Switch<T>>(p, q);
  const T byP = 1 / p, byQ = 1 / q;
  return untilAccepted<T, block>(stream, n, r, [&](auto m, T* pairs, T* results) {
    Hat<T, 2, m.most> hat;
    hat.sort(m, pairs, {at.share});
    auto& [left, right] = hat.piece;
    if (left.n > 0) {
      const std::int32_t n = hat.count(left, m);
      apply(Kernels<T>::ln, n, left.v, left.v);
      power(n, left.u, byP);
      for (std::int32_t k = 0; k < n; ++k) {
        left.x[k] = at.scaleLeft * left.u[k];
        left.u[k] = 1 - left.x[k];
      }
      apply(Kernels<T>::ln, n, left.u, left.u);
      for (std::int32_t k = 0; k < n; ++k)
        left.x[k] = (1 - q) * (left.u[k] - at.lnRest) + left.v[k] <= 0 ? left.x[k] : -1;
    }
    if (right.n > 0) {
      const std::int32_t n = hat.count(right, m);
      apply(Kernels<T>::ln, n, right.v, right.v);
      for (std::int32_t k = 0; k < n; ++k) right.u[k] = 1 - right.u[k];
      power(n, right.u, byQ);
      for (std::int32_t k = 0; k < n; ++k) right.x[k] = 1 - at.scaleRight * right.u[k];
      apply(Kernels<T>::ln, n, right.x, right.u);
      for (std::int32_t k = 0; k < n; ++k)
        right.x[k] = (1 - p) * (right.u[k] - at.lnT) + right.v[k] <= 0 ? right.x[k] : -1;
    }
    return hat.deliver(m, results);
  });
}

// Both shapes above 1, by Cheng: W / (q + W) of W = p (u / (1 - u))^lambda
template <class T>
struct Cheng {
  T lambda = 0, gamma = 0, constant = 0;

  // The errors of ln(q + W) and ln(p + q) would be multiplied by large shapes, so their difference is taken.
  static bool isLarge(T sum) { return sizeof(T) == sizeof(double) && sum >= 1e6; }

  constexpr Cheng() = default;
  Cheng(T p, T q) {
    const T sum = p + q;
    lambda = std::sqrt((sum - 2) / ((p + p) * q - sum));
    gamma = 1 / lambda + p;
    constant = (isLarge(sum) ? 0 : sum * accurate(Kernels<T>::ln, sum)) - static_cast<T>(1.3862943611198906);
  }
};

template <class T>
std::int32_t cheng(StreamHeader* stream, std::int32_t n, T* r, T p, T q) {
  const auto [lambda, gamma, constant] = remembered<Cheng<T>>(p, q);
  const T sum = p + q;
  const bool areLarge = Cheng<T>::isLarge(sum);
  return untilAccepted<T, block>(stream, n, r, [&](auto m, T* u, T* results) {
    T rest[m.most], v[m.most], w[m.most], lnSum[m.most];
    for (std::int32_t k = 0; k < m; ++k) rest[k] = 1 - u[2 * k];
    apply(Kernels<T>::ln, 2 * m, u, u);
    apply(Kernels<T>::ln, m, rest, rest);
    for (std::int32_t k = 0; k < m; ++k) v[k] = (u[2 * k] - rest[k]) * lambda;
    if constexpr (sizeof(T) == sizeof(double))
      if (areLarge) {
        callKernel(zyn_arq_kernel_dExpm1_ttab, slotLA, m, v, w);
        for (std::int32_t k = 0; k < m; ++k) lnSum[k] = w[k] * (p / sum);
        callKernel(zyn_arq_kernel_dLog1p_ttab, slotLA, m, lnSum, lnSum);
        for (std::int32_t k = 0; k < m; ++k) w[k] += 1;
      }
    if (!areLarge) {
      apply(Kernels<T>::exp, m, v, w);
      for (std::int32_t k = 0; k < m; ++k) lnSum[k] = w[k] * p + q;
      apply(Kernels<T>::ln, m, lnSum, lnSum);
    }
    std::int32_t accepted = 0;
    for (std::int32_t k = 0; k < m; ++k) {
      const T limit = u[2 * k] + u[2 * k] + u[2 * k + 1];
      results[accepted] = w[k] * p / (q + w[k] * p);
      accepted += gamma * v[k] - sum * lnSum[k] - limit + constant >= 0;
    }
    return accepted;
  });
}

// One shape is 1: u^(1 / exponent)
template <class T>
std::int32_t powerOf(StreamHeader* stream, std::int32_t n, T* r, T exponent) {
  const std::int32_t status = n > 0 ? draw(stream, n, r) : 0;
  if (status >= 0 && n > 0) power(n, r, 1 / exponent);
  return status;
}

template <class T>
std::int32_t standard(StreamHeader* stream, std::int32_t n, T* r, T p, T q) {
  if (p < 1 && q < 1) {
    const bool isSmall =
        static_cast<T>(0.8522552176537243) * p * p + q - static_cast<T>(0.9562409713408151) <= 0;
    return isSmall ? johnk(stream, n, r, p, q) : switching(stream, n, r, p, q);
  }
  if (p < 1 && q > 1) return switching(stream, n, r, p, q);
  if (p > 1 && q < 1) return switching(stream, n, r, q, p);
  if (p > 1 && q > 1) return cheng(stream, n, r, p, q);
  return powerOf(stream, n, r, p == 1 ? q : p);
}

template <class T>
void stretch(std::int32_t n, T* r, T a, T beta, bool isMirrored) {
  const T end = a + beta;
  each(n, [=](std::int32_t k) {
    const T x = atLeast(a, a + beta * (isMirrored ? 1 - r[k] : r[k]));
    r[k] = end < x ? end : x;
  });
}
template <class T>
std::int32_t stretched(StreamHeader* stream, std::int32_t n, T* r, T p, T q, T a, T beta) {
  const std::int32_t status = standard(stream, n, r, p, q);
  if (status >= 0) stretch(n, r, a, beta, p == 1 || (p > 1 && q < 1));
  return status;
}
template <class T>
std::int32_t beta(StreamHeader* stream, std::int32_t n, T* r, T p, T q, T a, T beta) {
  return quietly(answerSingularity<T>, n,
                 [=](std::int32_t n) { return stretched(stream, n, r, p, q, a, beta); });
}

// Large shapes multiply the errors of logarithms: in floats, shares are visibly wrong from about 10000 on.
constexpr float inFloats = 4096;
std::int32_t betaOfLargeShapes(StreamHeader* stream, std::int32_t n, float* r, float p, float q, float a,
                               float scale) {
  return quietly(answerSingularity<double>, n, [=](std::int32_t n) {
    return inParts<block>(n, [&](std::int64_t start, auto m) {
      double x[m.most];
      const std::int32_t status = stretched<double>(stream, m, x, p, q, a, scale);
      if (status >= 0) std::transform(x, x + m, r + start, [](double v) { return static_cast<float>(v); });
      return status;
    });
  });
}

// A NaN beside a shape other than 1 belongs to none of the methods: numbers are uniform then.
template <class T>
bool isShaped(T p, T q) {
  return p == 1 || q == 1 || (p == p && q == q);
}

}  // namespace
}  // namespace rng

std::int32_t _ebodRngBeta(std::int32_t method, StreamHeader* stream, std::int32_t n, double* r, double p,
                          double q, double a, double beta) {
  return rng::isShaped(p, q) ? rng::beta(stream, n, r, p, q, a, beta)
                             : _ebodRngUniform(method, stream, n, r, a, a + beta);
}
std::int32_t _ebosRngBeta(std::int32_t method, StreamHeader* stream, std::int32_t n, float* r, float p,
                          float q, float a, float beta) {
  if (p >= rng::inFloats || q >= rng::inFloats) return rng::betaOfLargeShapes(stream, n, r, p, q, a, beta);
  return rng::isShaped(p, q) ? rng::beta(stream, n, r, p, q, a, beta)
                             : _ebosRngUniform(method, stream, n, r, a, a + beta);
}
