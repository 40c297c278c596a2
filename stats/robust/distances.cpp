// With d = x - m, and S read below its diagonal only,
//
//   d' S d = sum over a of 2 d[a] (d[a] S[a,a] / 2 + sum over b > a of d[b] S[a,b]),
//
// for as many observations side by side as two of the widest vectors hold.
#include "stats/robust/distances.hpp"

#include <cmath>

#include "common/widest.hpp"

namespace stats {
namespace {

// One variable's deviations, or the squared distances, of `size` observations side by side: 2 * 64
// / 8 = 16 doubles, or 32 floats.
template <class T>
struct Tile {
  typedef T Vector __attribute__((vector_size(64)));
  static constexpr int vectors = 2, size = vectors * sizeof(Vector) / sizeof(T);
  Vector part[vectors];
};

// `d` is scratch of x.p tiles, filled anew for each group of observations. An empty range writes
// nothing.
template <class T>
WIDEST void measureTiles(const Observations<const T> x, std::int64_t first, std::int64_t end,
                         const Metric<T> metric, Tile<T>* d, T* distances) {
  constexpr int size = Tile<T>::size, vectors = Tile<T>::vectors;
  const std::int64_t p = x.p;
  for (; first < end; first += size, distances += size) {
    const int count = std::min<std::int64_t>(size, end - first);
    for (std::int64_t a = 0; a < p; ++a) {
      T* const values = reinterpret_cast<T*>(&d[a]);
      const T center = metric.center[a];
      // A full tile of adjacent values is read straight through. Otherwise the last observation
      // also fills the lanes left over, so that nothing from `end` on is read: with count = 3,
      // lanes 3 and up repeat observation first + 2.
      if (x.observationStep == 1 && count == size)
        for (int i = 0; i < size; ++i) values[i] = x.values[a * x.variableStep + first + i] - center;
      else
        for (int i = 0; i < size; ++i) values[i] = x(a, first + std::min(i, count - 1)) - center;
    }
    Tile<T> squares{};
    for (std::int64_t a = 0; a < p; ++a) {
      // The matrix lies by columns, so this is column a, and its entries b > a are those below the
      // diagonal. The other triangle may hold anything.
      const T* const row = metric.matrix + a * p;
      Tile<T> inner;
      // Half the diagonal, since each term is added twice below: with p = 1, d = 3 and S = 2,
      // inner is 3, term 9 and the square 18 = 3 * 2 * 3.
      for (int v = 0; v < vectors; ++v) inner.part[v] = d[a].part[v] * T(0.5) * row[a];
      for (std::int64_t b = a + 1; b < p; ++b)
        for (int v = 0; v < vectors; ++v) inner.part[v] += d[b].part[v] * row[b];
      for (int v = 0; v < vectors; ++v) {
        const auto term = d[a].part[v] * inner.part[v];
        squares.part[v] = (squares.part[v] + term) + term;
      }
    }
    const T* const values = reinterpret_cast<const T*>(&squares);
    // Lanes that only repeat an observation are dropped, so the output needs no room beyond end -
    // first values.
    for (int i = 0; i < count; ++i) distances[i] = std::sqrt(values[i]);
  }
}

}  // namespace

template <class T>
std::int32_t measure(const Observations<const T>& x, std::int64_t first, std::int64_t end,
                     const Metric<T>& metric, T* distances) {
  // Each call has scratch of its own, which lets measureAll run shares on several threads at once.
  const Buffer<Tile<T>> deviations(x.p);
  if (!deviations) return SSStatusNoMemory;
  measureTiles(x, first, end, metric, deviations.data(), distances);
  return SSStatusOk;
}
template std::int32_t measure(const Observations<const double>&, std::int64_t, std::int64_t,
                              const Metric<double>&, double*);
template std::int32_t measure(const Observations<const float>&, std::int64_t, std::int64_t,
                              const Metric<float>&, float*);

namespace {

// No editor reaches the request: it is there when the caller has filled the record.
template <class T>
std::int32_t mahalanobis(const SSTask* task) {
  if (!task) return SSStatusNoTask;
  const DistanceRequest& request = task->distanceRequest;
  if (!request.first || !request.end || !request.mean || !request.inverseCovariance || !request.distances)
    return SSStatusBadParam;
  const bool wide = task->integerWidth != 0;
  // The caller's array starts with observation `first`, not with observation 0: for first = 10 and
  // end = 13 it gets three distances.
  return measure<T>(observationsOf<T>(*task, exact), *CallerIntegers{request.first, wide},
                    *CallerIntegers{request.end, wide},
                    {static_cast<const T*>(request.mean), static_cast<const T*>(request.inverseCovariance)},
                    static_cast<T*>(request.distances));
}

}  // namespace
}  // namespace stats

using namespace stats;

std::int32_t _ebodSSMahDistance(SSTask* task, std::uint64_t, std::uint64_t, const zyn_threading*) {
  return mahalanobis<double>(task);
}
std::int32_t _ebosSSMahDistance(SSTask* task, std::uint64_t, std::uint64_t, const zyn_threading*) {
  return mahalanobis<float>(task);
}
