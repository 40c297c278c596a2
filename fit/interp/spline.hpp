// A spline at sites whose cells are known: first the piece of each site and the distance from the breakpoint
// where the piece counts from, then the functions of the task, one after the other. Orders from 1 on give
//
//   f(t) = c0 + c1 d + c2 d^2 + ...   and its derivatives, by Horner's rule.
#pragma once
#include <optional>

#include "fit/common/kind.hpp"
#include "fit/common/knots.hpp"
#include "fit/common/partition.hpp"
#include "fit/common/series.hpp"

namespace fit {

constexpr std::int64_t blockLength = 64;  // sites that are worked together

// The derivatives asked for: an array of 32-bit or 64-bit flags, or the value alone.
class Orders {
 public:
  Orders(const DFTask& task, std::int64_t count, const void* flags) : wide_(task.int_width & 1) {
    for (std::int64_t k = 0; k < count; ++k)
      if (element(flags, k) != 0) ++outputs_, end_ = k + 1;
    if (outputs_ > 0)
      flags_ = flags;
    else
      outputs_ = end_ = 1;
  }
  bool operator[](std::int64_t k) const { return k < end_ && (flags_ ? element(flags_, k) != 0 : k == 0); }
  std::int64_t end() const { return end_; }
  std::int64_t outputs() const { return outputs_; }

 private:
  std::int64_t element(const void* flags, std::int64_t k) const {
    return wide_ ? static_cast<const std::int64_t*>(flags)[k] : static_cast<const std::int32_t*>(flags)[k];
  }
  const void* flags_ = nullptr;
  bool wide_;
  std::int64_t outputs_ = 0, end_ = 0;
};

// Distances between results.
struct Strides {
  std::int64_t function, site, output;
};

template <class T>
struct Located {
  std::int64_t piece[blockLength];
  T offset[blockLength];
};

// Derivative k of a polynomial of `terms` coefficients.
template <class T, class V>
[[gnu::always_inline]] inline V derivative(auto coefficient, std::int64_t terms, std::int64_t k, V d) {
  V sum{};
  for (std::int64_t power = terms - 1; power >= k; --power) {
    V c = coefficient(power);
    for (std::int64_t factor = power; factor > power - k; --factor) c *= static_cast<T>(factor);
    sum = power == terms - 1 ? c : sum * d + c;
  }
  return sum;
}

template <class T>
class Spline {
 public:
  // Sites that were sorted out for callbacks (`grouped`) and small requests differ in some roundings.
  Spline(const DFTask& task, Kind kind, const Orders& orders, bool grouped = false, bool small = false)
      : task_(task), kind_(kind), partition_(task), orders_(orders), grouped_(grouped), small_(small) {
    if (kind == Kind::knots) knots_.emplace(task);
  }
  const Partition<T>& partition() const { return partition_; }
  Kind kind() const { return kind_; }

  // 0 or DFStatusSiteNotFound. (Inlined, g++ takes `at` for unset where only the pieces are used.)
  [[gnu::noinline]] std::int32_t locate(const std::int64_t* cells, const T* t, std::int64_t n,
                                        Located<T>& at) const {
    const std::int64_t nx = partition_.nx;
    if (readsValues(kind_)) {
      for (std::int64_t i = 0; i < n; ++i)
        if ((at.piece[i] = valueIndex(std::clamp<std::int64_t>(cells[i], 0, nx), t[i])) < 0)
          return DFStatusSiteNotFound;
      return DFStatusOk;
    }
    // Simple loops, which the compiler makes vectors of.
    for (std::int64_t i = 0; i < n; ++i)
      at.piece[i] = std::min(std::max<std::int64_t>(cells[i], 1), nx - 1) - 1;
    if (knots_)
      for (std::int64_t i = 0; i < n; ++i) at.piece[i] += t[i] >= (*knots_)[at.piece[i] + 1];
    const Partition<T> partition = partition_;  // a copy, which no store below can change
    abreast<T>(0, n, [&]<class V>(V base, std::int64_t i) {
      gather([&](int lane) { return partition[at.piece[i + lane]]; }, base);
      store(at.offset + i, load<V>(t + i) - base);
    });
    return DFStatusOk;
  }

  // Whether locateByCount finds the same pieces: floats can number them, and the last one gets the right end.
  bool counts(T scale) const {
    const T length = partition_.last - partition_.first;
    return partition_.uniform && kind_ != Kind::knots && !readsValues(kind_) && partition_.nx <= 1 << 24 &&
           length > 0 && length * scale >= static_cast<T>(partition_.nx - 2);
  }
  // The same as locate on a uniform partition of `scale` cells per unit length, without their search.
  // (When it is inlined, g++ 12 wrongly warns that `at` may be uninitialized.)
  [[gnu::noinline]] void locateByCount(const T* t, std::int64_t n, T scale, Located<T>& at) const {
    const T first = partition_.first, step = partition_.step, lastPiece = static_cast<T>(partition_.nx - 2);
    abreast<T>(0, n, [&]<class V>(V zero, std::int64_t i) {
      const V site = load<V>(t + i);
      const V piece = truncated(min(max((site - first) * scale, zero), zero + lastPiece));
      store(at.offset + i, site - (piece * step + first));
      storeIntegers(at.piece + i, piece);
    });
  }

  // Sites that were grouped as right of the partition take its last piece, wherever they are, and on a
  // uniform one the distance from its right end.
  void locateRight(const T* t, std::int64_t n, Located<T>& at) const {
    const bool knots = kind_ == Kind::knots;
    const std::int64_t piece = partition_.nx - (knots ? 1 : 2);
    const T base = !partition_.uniform ? partition_.x[piece]
                   : knots             ? partition_.last
                                       : partition_.last - partition_.step;
    std::fill_n(at.piece, n, piece);
    for (std::int64_t i = 0; i < n; ++i) at.offset[i] = t[i] - base;
  }

  // A look-up has nothing but values to give.
  std::int32_t checkOrders() const {
    if (kind_ != Kind::lookup) return DFStatusOk;
    return orders_.outputs() != 1 ? DFStatusLookupOutputs : orders_[0] ? DFStatusOk : DFStatusLookupValue;
  }

  // All outputs of function j.
  void evaluate(std::int64_t j, const Located<T>& at, std::int64_t n, T* results, Strides strides) const {
    const T* const c = readsValues(kind_) ? nullptr : static_cast<const T*>(task_.coeffs[j]);
    using std::integral_constant;
    switch (kind_) {
      case Kind::linear:
        return polynomials(c, integral_constant<int, 2>{}, at, n, results, strides);
      case Kind::quadratic:
      case Kind::knots:
        return polynomials(c, integral_constant<int, 3>{}, at, n, results, strides);
      case Kind::cubic:
        return polynomials(c, integral_constant<int, 4>{}, at, n, results, strides);
      case Kind::general:
        return polynomials(c, task_.order, at, n, results, strides);
      default:
        return values(series<T>(task_, j), at, n, results, strides);
    }
  }

 private:
  void polynomials(const T* c, auto terms, const Located<T>& at, std::int64_t n, T* results,
                   Strides strides) const {
    std::int64_t k = 0;
    if (orders_[0] && orders_[1]) {  // a pass of their own saves half of the loads
      differentiate<2>(c, terms, 0, at, n, results, strides);
      results += 2 * strides.output, k = 2;
    }
    for (; k < orders_.end(); ++k) {
      if (!orders_[k]) continue;
      if (k == 0)
        differentiate<1>(c, terms, std::integral_constant<int, 0>{}, at, n, results, strides);
      else
        differentiate<1>(c, terms, k, at, n, results, strides);
      results += strides.output;
    }
  }

  // `count` derivatives from k on.
  template <int count>
  static void differentiate(const T* c, auto terms, auto k, const Located<T>& at, std::int64_t n, T* results,
                            Strides strides) {
    abreast<T>(0, n, [&]<class V>(V, std::int64_t i) {
      const V d = load<V>(at.offset + i);
      const auto row = [&](int lane) { return c + at.piece[i + lane] * terms; };
      constexpr bool cubic = std::is_same_v<decltype(terms), std::integral_constant<int, 4>>;
      V whole[4];
      if constexpr (cubic) gatherRows(row, whole);
      const auto coefficient = [&](std::int64_t power) {
        if constexpr (cubic) return whole[power];
        V v;
        gather([&](int lane) { return row(lane)[power]; }, v);
        return v;
      };
      V sums[count];  // all before the first store, after which the compiler would load c again
      for (int extra = 0; extra < count; ++extra)
        sums[extra] = derivative<T>(coefficient, terms, k + extra, d);
      for (int extra = 0; extra < count; ++extra)
        scatter(sums[extra],
                [&](int lane) -> T& { return results[(i + lane) * strides.site + extra * strides.output]; });
    });
  }

  void values(Series<T> y, const Located<T>& at, std::int64_t n, T* results, Strides strides) const {
    for (std::int64_t k = 0; k < orders_.end(); ++k) {
      if (!orders_[k]) continue;
      for (std::int64_t i = 0; i < n; ++i) results[i * strides.site] = k == 0 ? y[at.piece[i]] : 0;
      results += strides.output;
    }
  }

  // The breakpoint whose value a site takes; -1 when a look-up finds none.
  std::int64_t valueIndex(std::int64_t cell, T t) const {
    const std::int64_t nx = partition_.nx, left = std::max<std::int64_t>(cell - 1, 0);
    if (kind_ == Kind::stepFromRight) {
      // On a uniform partition rounding may have put a site on a breakpoint into the cell before.
      if (t != partition_.last)
        return left + (partition_.uniform && left < nx - 1 && t == partition_[left + 1]);
      return grouped_ ? nx - 1 : std::min(left + 1, nx - 1);  // apart only where a given cell is another
    }
    if (kind_ == Kind::stepFromLeft) {
      if (cell == 0 || left == nx - 1) return left;
      const T x = partition_[left];
      return left + (grouped_ ? !(t <= x) : t != x);
    }
    if (cell == 0) return -1;
    if (t == partition_.last) return nx - 1;
    if (!partition_.uniform)
      return t == partition_.x[left] ? left : cell < nx && t == partition_.x[cell] ? cell : -1;
    // The breakpoints of a uniform partition have roundings, larger ones far from 0. A small step leaves two
    // of them within reach.
    constexpr T least = sizeof(T) == sizeof(double) ? 0x1p-40 : 0x1p-12;
    const T rounding = std::numeric_limits<T>::epsilon() * max(abs(partition_.first), abs(partition_.last));
    const T tolerance = max(least, 2 * rounding), here = distance(left, t), next = distance(cell, t);
    const bool nextFits = cell < nx && next < tolerance;
    return !(here > tolerance) && !(nextFits && next < here) ? left : nextFits ? cell : -1;
  }
  T distance(std::int64_t k, T t) const {
    const T x = static_cast<T>(k) * partition_.step;
    return abs(small_ ? (t - partition_.first) - x : (t - x) - partition_.first);
  }

  const DFTask& task_;
  Kind kind_;
  Partition<T> partition_;
  const Orders& orders_;
  bool grouped_, small_;
  std::optional<Knots<T>> knots_;
};

}  // namespace fit
