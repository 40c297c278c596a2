// The cubic splines through slopes, to the last bit: whole arrays, one formula after the other, against the
// library's blocks, chunks and threads.
#include <cmath>
#include <random>

#include "tests/support/splines.hpp"
#include "tests/support/threading.hpp"

namespace {

// Works out, for one function y, what the library must give: the constructor fills widths,
// inverses and slopes of the cells, derivative() makes the slope at a point from them, and
// coefficients() turns pairs of those into cells. The order of operations is part of the expected
// result, so rewriting a formula into a mathematically equal one can change the last bit. A kind
// is told by its address, so a copy of one would not be recognised.
template <class T>
struct Reference {
  const SplineKind& kind;
  const SplineData<T>& data;
  const std::vector<T>& y;
  // The halo counts the cells at each end that are never done in a chunk. These initialisers read
  // kind and data, so both must stay declared above.
  const std::int64_t n = data.nx, halo = &kind == &akima ? 2 : 1;
  const bool uniform = data.uniform(), isBessel = &kind == &bessel || &kind == &hyman;
  const T step = (data.x[1] - data.x[0]) / T(n - 1), r = 1 / step;
  std::vector<T> h, inverse, m;

  Reference(const SplineKind& kind, const SplineData<T>& data, const std::vector<T>& y)
      : kind(kind), data(data), y(y) {
    for (int i = 0; i < n - 1; ++i) {
      h.push_back(uniform ? step : data.x[i + 1] - data.x[i]);
      inverse.push_back(uniform ? r : 1 / h[i]);
      m.push_back((y[i + 1] - y[i]) * inverse[i]);
    }
  }

  T akimaMean(T a, T left, T b, T right, bool chunk) const {
    const T sum = a + b, least = sizeof(T) == 8 ? 1e-10 : 1e-6;
    // At exactly the least sum a chunk takes the plain mean, while a point done alone divides. A
    // NaN sum also takes the mean in a chunk, which may be finite, but stays NaN alone. Floats at
    // the limit agree, since 1e-6F lies just below the double 1e-6.
    const bool mean = chunk ? !(sum > least) : double(sum) < (sizeof(T) == 8 ? 1e-10 : 1e-6);
    return mean ? T(0.5) * (left + right) : (a * left + b * right) / sum;
  }
  T derivative(int i, bool chunk) const {
    if (i == 0 || i == n - 1) return end(i == 0);
    if (&kind == &hermite) return data.ic[i - 1];
    if (&kind == &akima) {
      const T middle = std::fabs(m[i] - m[i - 1]);
      // Each slope is weighed by the change of slope on the opposite side. Next to an end one of
      // these changes would read outside m, so the change at the point itself replaces it.
      return akimaMean(i == n - 2 ? middle : std::fabs(m[i + 1] - m[i]), m[i - 1],
                       i == 1 ? middle : std::fabs(m[i - 1] - m[i - 2]), m[i], chunk);
    }
    T d = uniform ? (y[i + 1] - y[i - 1]) * (T(0.5) * r)
                  : (h[i] * m[i - 1] + h[i - 1] * m[i]) / (data.x[i + 1] - data.x[i - 1]);
    if (&kind == &bessel) return d;
    // Only hyman gets here. Slopes of 1 and 9 on uniform points give d = 5, which is cut to 3 * 1
    // = 3; slopes of opposite sign give 0.
    if (m[i - 1] * m[i] <= 0) d = 0;
    const T most = 3 * std::min(std::fabs(m[i - 1]), std::fabs(m[i]));
    return std::fabs(d) > most ? std::copysign(most, d) : d;
  }
  T end(bool left) const {
    const int a = left ? 0 : n - 2, b = left ? 1 : n - 3, far = n - 2 - a, beyond = n - 2 - b;
    // Needs n of at least 3: with two points the inner neighbour is the other end, and the two
    // functions would call each other forever.
    const T d = derivative(left ? 1 : n - 2, false), sign = left ? -1 : 1;
    // Solves for the end slope that gives the cell a second derivative of s at that end; case 2 is
    // the same with s = 0.
    const auto value = [&](T s) {
      return (T(1.5) * m[a] + sign * T(0.25) * (uniform ? s / r : h[a] * s)) - T(0.5) * d;
    };
    switch (data.bc_type) {
      case 0:
        return (3 * m[a] - m[b]) * T(0.5);
      case 1: {
        // The end slope of the one cubic through the three nearest points with slope d at the
        // middle one. For cubes at 0, 1, 2 the slopes are 1 and 7 and d is 3, so 12 / 2 - 6 = 0.
        if (uniform) return (5 * m[a] + m[b]) * T(0.5) - 2 * d;
        const T both = left ? data.x[2] - data.x[0] : data.x[n - 1] - data.x[n - 3];
        return (((h[a] * h[a]) * m[b] + ((h[a] + 2 * both) * h[b]) * m[a]) / both - d * both) / h[b];
      }
      case 2:
        return T(1.5) * m[a] - T(0.5) * d;
      case 12:
        return data.bc[left ? 0 : 1];
      case 36:
        return left ? data.bc[0] : value(data.bc[1]);
      case 24:
        return left ? value(data.bc[0]) : data.bc[1];
      case 48:
        return value(data.bc[left ? 0 : 1]);
    }
    // What is left is the periodic condition: the cell at the opposite end acts as the neighbour
    // across the end point.
    if (&kind == &hermite) return data.bc[0];
    const auto across = [&](int i) { return uniform ? (y[i + 1] - y[i]) * r : (y[i + 1] - y[i]) / h[i]; };
    if (&kind == &akima)
      return akimaMean(std::fabs(m[b] - m[a]), across(far), std::fabs(across(far) - across(beyond)), m[a],
                       false);
    if (uniform) return ((((y[1] - y[0]) + y[n - 1]) - y[n - 2]) * T(0.5)) * r;
    return (m[a] * h[far] + across(far) * h[a]) / (h[a] + h[far]);
  }

  std::vector<T> coefficients() const {
    const int width = &kind == &hermite ? 16 / sizeof(T) : 8, inner = n - 1 - 2 * halo;
    const bool parallel = n * std::int64_t(data.y.size()) >= 512;
    std::vector<T> c;
    for (int i = 0; i < n - 1; ++i) {
      // Chunks cover whole widths only, and the rest is done alone. With akima and n = 600 there
      // are 595 inner cells, so cells 2 to 593 are in chunks. A point between the two regions is
      // computed once each way, and its slopes may differ.
      const bool chunk = parallel && i >= halo && i < halo + inner / width * width;
      const T a = derivative(i, chunk), b = derivative(i + 1, chunk), s = inverse[i];
      const bool other = chunk && !(&kind == &hermite && sizeof(T) == 4);
      c.insert(c.end(), {y[i], a, other ? ((3 * m[i] - b) - 2 * a) * s : ((3 * m[i] - 2 * a) - b) * s,
                         other ? (((b - 2 * m[i]) + a) * s) * s : (((a + b) - 2 * m[i]) * s) * s});
    }
    return c;
  }
};

template <class T>
bool same(T a, T b) {  // to the last bit, but for the payload of a NaN
  return bits(a) == bits(b) || (std::isnan(a) && std::isnan(b));
}

template <class T>
struct LocalSplines : testing::Test {};
using Types = testing::Types<float, double>;
TYPED_TEST_SUITE(LocalSplines, Types);

TYPED_TEST(LocalSplines, EveryBitInEveryLayoutAndThread) {
  using T = TypeParam;
  std::mt19937 random(7);
  const auto pick = [&](auto... all) {
    const std::int64_t list[] = {all...};
    return list[random() % sizeof...(all)];
  };
  std::uniform_real_distribution<T> real(-1, 1);
  for (int round = 0; round < 6000 / sweepDivisor; ++round) {
    for (const SplineKind* kind : {&bessel, &hermite, &akima, &hyman}) {
      const std::int64_t least = kind == &akima ? 5 : kind == &hermite ? 3 : 4;
      SplineData<T> data;
      // Mostly short arrays, which still reach the 512 values for chunks when there are enough
      // functions, as 50 * 11 does.
      data.nx = random() % 50 ? least + random() % 60 : pick(2051, 2052, 2053, 2055, 4200, 5000);
      data.layout = pick(0, 16, 32, 128);
      data.bc_type = pick(1, 2, 12, 36, 24, 48, 64, kind == &akima ? 0 : 1);
      data.bc = {real(random), real(random)};
      data.ic_type = kind == &hermite;
      for (int i = 1; i < data.nx - 1 && data.ic_type; ++i) data.ic.push_back(real(random));
      if (random() % 2) {
        data.x = {real(random), real(random) + 3};
      } else {
        data.x = {real(random)};
        while (std::ssize(data.x) < data.nx)
          data.x.push_back(data.x.back() + T(0.01) + std::fabs(real(random)));
      }
      data.y.resize(1 + random() % 13);
      const bool rough = random() % 2;  // small whole numbers bring equal slopes, and sums of weights of 0
      for (auto& y : data.y) {
        for (int i = 0; i < data.nx; ++i) y.push_back(rough ? real(random) : T(random() % 3));
        // Only inner values are hit, so a periodic function still closes.
        if (random() % 8 == 0) y[1 + random() % (data.nx - 2)] = NAN;  // it spreads by the rule of the kind
        if (data.bc_type == 64) y.back() = y.front();
      }
      const zyn_threading* services[] = {nullptr, &services::parallel, &services::shuffled};
      // The reference knows nothing of the services, so all three choices must give the same bits.
      const auto result = data.construct(*kind, services[random() % 3]);
      ASSERT_EQ(result.status, 0);
      for (std::size_t j = 0; j < data.y.size(); ++j) {
        const std::vector<T> expected = Reference<T>(*kind, data, data.y[j]).coefficients();
        for (std::size_t k = 0; k < expected.size(); ++k)
          ASSERT_TRUE(same(result.coefficients[j][k], expected[k]))
              << kind->name << ", nx " << data.nx << ", ny " << data.y.size() << ", layout " << data.layout
              << ", condition " << data.bc_type << (data.uniform() ? ", uniform" : "") << ": c" << k % 4
              << " of cell " << k / 4 << " is " << result.coefficients[j][k] << ", expected " << expected[k];
      }
    }
  }
}

// Weights whose sum is just the least to divide by: a double done alone still divides, in a chunk it takes
// the mean; floats agree.
TEST(AkimaSplines, LeastSumOfWeights) {
  const auto slope = [](auto bend, int nx, int ny) {  // between a slope of 1 and one of 0
    SplineData<decltype(bend)> data;
    // With a step of 1 the slopes start 1, 1, 0, bend. At point 2 the left slope has weight bend
    // and the right one 0, so dividing gives 1 and the plain mean 0.5.
    data.nx = nx, data.x = {0, decltype(bend)(nx - 1)}, data.y = {{-2, -1, 0, 0, bend}};
    data.y[0].resize(nx);
    data.y.resize(ny, data.y[0]);
    return data.construct(akima).coefficients[ny - 1][4 * 2 + 1];
  };
  EXPECT_EQ(slope(1e-10, 8, 1), 1);
  // Both reach 512 values, one by length and one by the number of functions, and cell 2 is in the
  // first chunk.
  const std::pair<int, int> inChunks[] = {{600, 1}, {16, 40}};
  for (const auto& [nx, ny] : inChunks) EXPECT_EQ(slope(1e-10, nx, ny), 0.5) << nx;
  for (const auto& [nx, ny] : {std::pair(8, 1), inChunks[0], inChunks[1]}) {
    EXPECT_EQ(slope(1e-6F, nx, ny), 0.5F) << nx;
    EXPECT_EQ(slope(std::nextafter(1e-6F, 1), nx, ny), 1) << nx;
  }
}

// Products of two slopes leave the range of the type long before the spline does.
TYPED_TEST(LocalSplines, AkimaOfLargeValues) {
  using T = TypeParam;
  // A power of two scales without rounding, so the coefficients must scale exactly too, although a
  // product of two such slopes would overflow.
  const T unit = sizeof(T) == sizeof(double) ? 0x1p1015 : 0x1p119;
  for (const int nx : {8, 600}) {
    SplineData<T> data;
    data.nx = nx, data.x = {0, T(nx - 1)}, data.y.resize(1);
    for (int i = 0; i < nx; ++i) data.y[0].push_back(T(i * i % 11));
    const auto plain = data.construct(akima).coefficients;
    for (T& y : data.y[0]) y *= unit;
    const auto large = data.construct(akima).coefficients;
    for (int k = 0; k < 4 * (nx - 1); ++k) ASSERT_EQ(large[0][k], plain[0][k] * unit) << k;

    // Two equal slopes, so large that even the small weight beside them is too much.
    auto& y = data.y[0];
    std::fill(y.begin(), y.end(), T(0));
    // At point 3 the slopes beyond both round to unit, so the left weight is 0 and the right one
    // sqrt(unit). Multiplying that by unit would already be infinite, yet the weighted mean is
    // simply unit.
    y[3] = std::sqrt(unit), std::fill(y.begin() + 4, y.end(), unit), y[5] = 2 * unit;
    EXPECT_EQ(data.construct(akima).coefficients[0][4 * 3 + 1], unit);
  }
}

}  // namespace
