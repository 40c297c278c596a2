// Gamma numbers a + beta X, the density of X being x^(alpha - 1) e^-x / Gamma(alpha), and chi-square ones.
#include "rng/distributions/rejection.hpp"

namespace rng {
namespace {

// Makes gamma numbers of scale 1 by one of four ways that alpha decides, then shifts and scales
// them in place. Shapes other than 1 use rejection: candidates are made in blocks and tested, and
// the accepted ones are packed together until n are there. Only shapes above 1 leave a candidate
// in the stream for a later call. Chi-square numbers come straight from a few normal or uniform
// numbers where v allows it, otherwise from gamma. Both outer functions install answerSingularity
// before they draw, since a logarithm may meet a uniform number of 0.
constexpr std::int32_t block = 512;  // candidates

// A candidate for a shape above 1, made in a pair with the last one that was needed. It serves any such
// shape.
template <class T>
struct Spare {
  static constexpr StreamChunkKey key = sizeof(T) == 8 ? chunkDoubleGamma : chunkFloatGamma;
  // Drawn uniform numbers lie in [0, 1), so a negative one can't be mistaken for a candidate.
  T uniform = -1, normal = 0;  // a negative one: there is none
  bool isSound() const { return true; }
};
static_assert(sizeof(Spare<double>) == 16 && sizeof(Spare<float>) == 8);  // saved streams have them so

// ---- Shapes above 1, by Marsaglia and Tsang: d (1 + c x)^3, x being normal ----

template <class T, std::int32_t limit>
struct Candidates {
  static constexpr std::int32_t most = limit;
  std::int32_t n = 0;
  // One more than a block: a spare at index 0 can be followed by a whole block of fresh
  // candidates.
  T uniform[most + 1], normal[most + 1];

  // Appends m candidates; m must be even and n + m at most most + 1. Each pair k takes four
  // uniform numbers: u[4k] gives the radius, u[4k + 2] the angle, and u[4k + 1] and u[4k + 3] are
  // what its two candidates are tested against. After a failed draw, n is unchanged.
  std::int32_t add(StreamHeader* stream, std::int32_t m) {
    T u[2 * most], radius[most / 2], angle[most / 2], cosine[most / 2];
    const std::int32_t status = draw(stream, 2 * m, u);
    if (status < 0) return status;
    for (std::int32_t k = 0; k < m; ++k) uniform[n + k] = u[2 * k + 1];
    const std::int32_t pairs = m / 2;
    for (std::int32_t k = 0; k < pairs; ++k) {
      radius[k] = u[4 * k];
      angle[k] = u[4 * k + 2] * static_cast<T>(6.283185307179586);
    }
    // The sines replace the angles.
    callKernel(Kernels<T>::sinCos, Kernels<T>::fast, pairs, angle, angle, cosine);
    apply(Kernels<T>::ln, pairs, radius, radius);
    // A uniform number of 0 has the logarithm -744.44 in double, so the radius is at most
    // sqrt(1488.88), about 38.6, and stays finite.
    for (std::int32_t k = 0; k < pairs; ++k) radius[k] = -(radius[k] + radius[k]);
    roots(pairs, radius);
    for (std::int32_t k = 0; k < pairs; ++k) {
      normal[n + 2 * k] = radius[k] * angle[k];
      normal[n + 2 * k + 1] = radius[k] * cosine[k];
    }
    n += m;
    return status;
  }
};

// The quick test, without logarithms. Where v is positive, a uniform number below 1 - 0.0331 x^4
// is accepted at once: for x = 1 that is anything below 0.9669. A cube of 0 or less is rejected,
// so the closer test takes logarithms of positive cubes only.
template <class T>
void cube(std::int32_t n, const T* uniform, const T* normal, T c, T* cubes, T* doubts) {
  each(n, [=](std::int32_t k) {
    const T x = normal[k], xx = x * x, root = c * x + 1, v = root * root * root;
    cubes[k] = v;
    // 0 to accept, negative to reject, 1 to look at more closely, which few need
    const T margin = 1 - static_cast<T>(0.0331) * xx * xx - uniform[k];
    doubts[k] = v > 0 ? (margin > 0 ? T{0} : T{1}) : T{-1};
  });
}

// Tests the first n candidates, packs d v of the accepted ones into r and returns their count. r
// needs room for all n, since rejected values are written too and then overwritten.
template <class T, std::int32_t most>
std::int32_t accept(std::int32_t n, const Candidates<T, most>& candidates, T d, T c, T* r) {
  T cubes[most], doubts[most], lnCube[most], lnUniform[most];
  std::int32_t unclear[most], count = 0;
  cube(n, candidates.uniform, candidates.normal, c, cubes, doubts);
  for (std::int32_t k = 0; k < n; ++k) {
    // Written for each candidate but kept only where count moves on, which spares a branch. As
    // count never exceeds k, the arrays can't overflow.
    unclear[count] = k;
    lnCube[count] = cubes[k];
    lnUniform[count] = candidates.uniform[k];
    count += doubts[k] > 0;
  }
  if (count > 0) {
    // In high accuracy, since these logarithms decide whether a candidate is accepted.
    callKernel(Kernels<T>::ln, slotHA, count, lnUniform, lnUniform);
    callKernel(Kernels<T>::ln, slotHA, count, lnCube, lnCube);
  }
  for (std::int32_t j = 0; j < count; ++j) {
    const std::int32_t k = unclear[j];
    const T x = candidates.normal[k];
    // The exact condition, ln u < x^2 / 2 + d (1 - v + ln v).
    const bool accepted = static_cast<T>(0.5) * x * x + d * (1 - cubes[k] + lnCube[j]) > lnUniform[j];
    doubts[k] = accepted ? 0 : -1;
  }
  std::int32_t accepted = 0;
  for (std::int32_t k = 0; k < n; ++k) {
    r[accepted] = d * cubes[k];
    accepted += doubts[k] == 0;
  }
  return accepted;
}

// One number takes a candidate or two. They are made in pairs, so that one may be left for the next call.
template <class T>
std::int32_t marsagliaTsangOnce(StreamHeader* stream, T* r, T d, T c, Spare<T>& spare) {
  std::int32_t status = 0;
  for (;;) {
    Candidates<T, 2> candidates;
    candidates.uniform[0] = spare.uniform;
    candidates.normal[0] = spare.normal;
    if (spare.uniform >= 0) {
      // Cleared before the test: accepted or not, a candidate must be used only once.
      spare.uniform = -1;
    } else {
      status = candidates.add(stream, 2);
      if (status < 0) return status;
      // Stored before the first one is tested. If that is rejected, the next round takes this one
      // without drawing.
      spare = {candidates.uniform[1], candidates.normal[1]};
    }
    if (accept(1, candidates, d, c, r) == 1) return status;
  }
}
template <class T>
std::int32_t marsagliaTsangMany(StreamHeader* stream, std::int32_t n, auto room, T* r, T d, T c,
                                Spare<T>& spare) {
  // At the start of each round at most one candidate is waiting, at index 0.
  Candidates<T, room.most> candidates;
  if (spare.uniform >= 0) {
    candidates.uniform[0] = spare.uniform;
    candidates.normal[0] = spare.normal;
    candidates.n = 1;
    spare.uniform = -1;
  }
  std::int32_t status = 0;
  while (n > 0) {
    // Rounded up to whole pairs. For n = 5 with none waiting, 6 are made and 5 tested. If 4 are
    // accepted, the sixth serves the last result and nothing more is drawn.
    const std::int32_t missing = std::min(n - candidates.n, room.most), fresh = missing + missing % 2;
    if (fresh > 0) status = candidates.add(stream, fresh);
    if (status < 0) return status;
    const std::int32_t tested = std::min(n, room.most), accepted = accept(tested, candidates, d, c, r);
    n -= accepted;
    r += accepted;
    // What is left over is a single candidate at most, so moving one is enough.
    if ((candidates.n -= tested) > 0) {
      candidates.uniform[0] = candidates.uniform[tested];
      candidates.normal[0] = candidates.normal[tested];
    }
  }
  if (candidates.n > 0) spare = {candidates.uniform[0], candidates.normal[0]};
  return status;
}
template <class T>
std::int32_t marsagliaTsang(StreamHeader* stream, std::int32_t n, T* r, T alpha) {
  // c is 1 / sqrt(9 d). For alpha = 2, d is 1.6667 and c is 0.2582. The root needs alpha above
  // 1/3, which holds as only shapes above 1 come here.
  const T d = alpha - static_cast<T>(1.0 / 3), c = 1 / static_cast<T>(std::sqrt(9.0 * alpha - 3));
  auto* const spare = keptRecord<Spare<T>>(stream);
  if (!spare) return RngStatusNoMemory;
  if (n <= 0) return 0;
  if (n == 1) return marsagliaTsangOnce(stream, r, d, c, *spare);
  return inRoom<block>(n, [=](auto room) { return marsagliaTsangMany(stream, n, room, r, d, c, *spare); });
}

// ---- Shapes below 1 ----

// From 0.6 on: Weibull numbers Z^(1 / alpha)
template <class T>
struct Weibull {
  // The greatest value of z - z^(1 / alpha), which is (1 - alpha) alpha^(alpha / (1 - alpha)). For
  // alpha = 0.75 it is 0.25 * 0.75^3 = 0.1055.
  T d = 0;

  // `remembered` keeps a set-up in constinit storage, so it must have a constant initial value.
  constexpr Weibull() = default;
  explicit Weibull(T alpha) {
    const T rest = 1 - alpha;
    d = rest * accurate(Kernels<T>::exp, alpha / rest * accurate(Kernels<T>::ln, alpha));
  }
};
// With z = -ln u[2k] and a second exponential number e = -ln u[2k + 1], x = z^(1 / alpha) is
// accepted if z + e >= d + x. Since d is the maximum of z - x, e is compared with a number that
// isn't negative, but for rounding.
template <class T>
std::int32_t fromWeibull(StreamHeader* stream, std::int32_t n, T* r, T alpha) {
  const T inverse = 1 / alpha, d = remembered<Weibull<T>>(alpha).d;
  return untilAccepted<T, block>(stream, n, r, [=](auto m, T* u, T* results) {
    T x[m.most], limit[m.most];
    apply(Kernels<T>::ln, 2 * m, u, u);
    for (std::int32_t k = 0; k < m; ++k) {
      x[k] = -u[2 * k];
      limit[k] = -(u[2 * k] + d + u[2 * k + 1]);
    }
    power(m, x, inverse);
    std::int32_t accepted = 0;
    for (std::int32_t k = 0; k < m; ++k) {
      results[accepted] = x[k];
      accepted += limit[k] >= x[k];
    }
    return accepted;
  });
}

// Below 0.6: in y = x^alpha the density is e^-x, under a hat of 1 and then of an exponential in y.
template <class T>
std::int32_t fromPowers(StreamHeader* stream, std::int32_t n, T* r, T alpha) {
  const T rest = 1 - alpha, inverse = 1 / alpha;
  return untilAccepted<T, block>(stream, n, r, [&](auto m, T* pairs, T* results) {
    Hat<T, 2, m.most> hat;
    hat.sort(m, pairs, {std::nextafter(rest, T{0})});  // u = rest belongs to the far piece
    auto& [near, far] = hat.piece;
    if (near.n > 0) {
      const std::int32_t n = hat.count(near, m);
      apply(Kernels<T>::ln, n, near.v, near.v);
      power(n, near.u, inverse);
      // Accepts if v <= e^-x. A power can't be negative, so -1 marks a rejected candidate.
      for (std::int32_t k = 0; k < n; ++k) near.x[k] = near.v[k] + near.u[k] <= 0 ? near.u[k] : -1;
    }
    if (far.n > 0) {
      const std::int32_t n = hat.count(far, m);
      T logarithm[m.most];
      apply(Kernels<T>::ln, n, far.v, far.v);
      // The height t of the far hat, in (0, 1] but for rounding. For alpha = 0.25, u = 0.9 gives t
      // = 0.4 and y = 0.75 - 0.25 ln 0.4 = 0.979.
      for (std::int32_t k = 0; k < n; ++k) far.u[k] = (1 - far.u[k]) * inverse;
      apply(Kernels<T>::ln, n, far.u, logarithm);
      for (std::int32_t k = 0; k < n; ++k) far.u[k] = rest - alpha * logarithm[k];
      power(n, far.u, inverse);
      // Accepts if v t <= e^-x, t being the height of the hat. Its logarithm has an array of its
      // own because both y and this test need it.
      for (std::int32_t k = 0; k < n; ++k) far.x[k] = far.u[k] + logarithm[k] + far.v[k] <= 0 ? far.u[k] : -1;
    }
    return hat.deliver(m, results);
  });
}

// For alpha = 1 the density is e^-x itself. Overloads let the templates call one name for both
// types.
std::int32_t exponential(StreamHeader* stream, std::int32_t n, double* r) {
  return _ebodRngExponential(0, stream, n, r, 0, 1);
}
std::int32_t exponential(StreamHeader* stream, std::int32_t n, float* r) {
  return _ebosRngExponential(0, stream, n, r, 0, 1);
}

template <class T>
std::int32_t gamma(StreamHeader* stream, std::int32_t n, T* r, T alpha, T a, T beta) {
  return quietly(answerSingularity<T>, n, [=](std::int32_t n) {
    // alpha = 1 has to be taken out before fromWeibull, whose set-up divides by 1 - alpha.
    const std::int32_t status = alpha > 1                      ? marsagliaTsang(stream, n, r, alpha)
                                : alpha == 1                   ? exponential(stream, n, r)
                                : alpha >= static_cast<T>(0.6) ? fromWeibull(stream, n, r, alpha)
                                                               : fromPowers(stream, n, r, alpha);
    if (status >= 0) stretch(n, r, a, beta);
    return status;
  });
}

// ---- Chi-square: sums of v squared normal numbers ----

std::int32_t normal(StreamHeader* stream, std::int32_t n, double* r) {
  return _ebodRngGaussian(2, stream, n, r, 0, 1);
}
std::int32_t normal(StreamHeader* stream, std::int32_t n, float* r) {
  return _ebosRngGaussian(2, stream, n, r, 0, 1);
}

// Makes each result of so many numbers: combine(number) begins it, combine(number, result) goes on.
template <class T>
std::int32_t fold(StreamHeader* stream, std::int32_t n, T* r, std::int32_t each, auto source, auto combine) {
  // A part fills `numbers` as far as whole results go: with 3 for each, 341 results take 1023
  // numbers.
  return inParts(n, 1024 / each, [&](std::int64_t start, std::int32_t m) {
    T numbers[1024];
    const std::int32_t status = source(stream, m * each, numbers);
    // If the source fails, the results of this part aren't written.
    for (std::int32_t k = 0; k < m && status >= 0; ++k) {
      T result = combine(numbers[k * each]);
      for (std::int32_t j = 1; j < each; ++j) result = combine(numbers[k * each + j], result);
      r[start + k] = result;
    }
    return status;
  });
}

template <class T>
struct Square {
  T operator()(T x) const { return x * x; }
  T operator()(T x, T sum) const { return sum + x * x; }
};
template <class T>
struct Product {
  T operator()(T x) const { return x; }
  T operator()(T x, T product) const { return product * x; }
};

// Even v up to 16 need only v / 2 uniform numbers and one logarithm, as -2 ln(u1 u2 ...) is a sum
// of v squares. For v = 4, 0.5 and 0.4 give -2 ln 0.2 = 3.22. Larger v, and odd ones from 5 on,
// are gamma numbers of shape v / 2 and scale 2.
template <class T>
std::int32_t sumOfSquares(StreamHeader* stream, std::int32_t n, T* r, std::int32_t v) {
  // The lambda stands for the overloaded name, which can't be passed to a template by itself.
  if (v == 1 || v == 3)
    return fold(
        stream, n, r, v, [](auto... a) { return normal(a...); }, Square<T>());
  if (v > 16 || v % 2 != 0) return gamma(stream, n, r, static_cast<T>(0.5) * static_cast<T>(v), T{0}, T{2});
  if (v <= 0) {  // a sum of nothing
    std::fill_n(r, std::max(n, 0), T{0});
    return 0;
  }
  const std::int32_t status = fold(
      stream, n, r, v / 2, [](auto... a) { return draw(a...); }, Product<T>());
  if (status < 0 || n <= 0) return status;
  // A factor of 0 makes the product 0. Its logarithm is then lnOfZero, and the result in double is
  // 1488.88 instead of infinity.
  callKernel(Kernels<T>::ln, slotEP, n, r, r);
  for (std::int32_t k = 0; k < n; ++k) r[k] *= -2;
  return status;
}
template <class T>
std::int32_t chiSquare(StreamHeader* stream, std::int32_t n, T* r, std::int32_t v) {
  const Answering answering(answerSingularity<T>);
  return openly(n, [=](std::int32_t n) { return sumOfSquares(stream, n, r, v); });
}

}  // namespace
}  // namespace rng

// The first argument has no influence: alpha alone decides how the numbers are made.
std::int32_t _ebodRngGamma(std::int32_t, StreamHeader* stream, std::int32_t n, double* r, double alpha,
                           double a, double beta) {
  return rng::gamma(stream, n, r, alpha, a, beta);
}
std::int32_t _ebosRngGamma(std::int32_t, StreamHeader* stream, std::int32_t n, float* r, float alpha, float a,
                           float beta) {
  return rng::gamma(stream, n, r, alpha, a, beta);
}
// Here too the first argument is ignored, and v decides.
std::int32_t _ebodRngChiSquare(std::int32_t, StreamHeader* stream, std::int32_t n, double* r,
                               std::int32_t v) {
  return rng::chiSquare(stream, n, r, v);
}
std::int32_t _ebosRngChiSquare(std::int32_t, StreamHeader* stream, std::int32_t n, float* r, std::int32_t v) {
  return rng::chiSquare(stream, n, r, v);
}
