// One site or a few of one function, without any preparation. The calls within would take a quarter of the
// time of a single site: they are inlined.
#pragma once
#include "fit/interp/request.hpp"

namespace fit {

// Calls `evaluate` with the number of coefficients of a piece, as a constant.
[[gnu::always_inline]] inline std::int32_t withTerms(Kind kind, auto&& evaluate) {
  switch (kind) {
    case Kind::linear:
      return evaluate(std::integral_constant<int, 2>{});
    case Kind::quadratic:
      return evaluate(std::integral_constant<int, 3>{});
    default:
      return evaluate(std::integral_constant<int, 4>{});
  }
}

// Whether nothing but the value at each site is wanted, without anything that a caller may add.
template <class T>
bool isPlain(const Request<T>& request) {
  return request.type == 0 && request.orderCount == 0 && request.resultHint == DFStorageNoHint &&
         !(request.left.function || request.inside.function || request.right.function);
}

// An evenly spaced site counts as one of many, which shows in errors and last digits unless it is plain.
template <class T>
bool isSingle(const Request<T>& request, Kind kind) {
  return request.count == 1 && !request.returnsCells() &&
         (!(request.search.siteHint & DFSitesUniform) || isPlain(request)) && kind <= Kind::cubic &&
         request.orderCount <= 4 && request.task.ny < 2 && !request.search.callback;
}

template <class T>
[[gnu::always_inline]] inline std::int32_t interpolateSingle(const Request<T>& request, Kind kind,
                                                             Method method) {
  const Partition<T> partition(request.task);
  const T t = request.sites[0];
  const bool left = t < partition.first;
  const bool right = t > partition.last;

  std::int64_t cell = left ? 0 : right ? partition.nx : 1;
  if (!left && !right && method == Method::given) {
    cell = request.givenCell(0);
  } else if (!left && !right) {
    // One site has no order to profit from.
    if (method == Method::sorted || method == Method::peak) method = Method::hybrid;
    Search<T> search = planSearch(request.task, request.search, method);
    if (partition.uniform) search.parameter = 1 / partition.step;
    if (method == Method::hybrid && t == t)  // straight there: a fifth of the time of the whole call
      cells::Hybrid<T>(search).template find<1, true>(&t, &cell);
    else if (method == Method::hybrid)
      cell = cells::cellOfNaN(search);
    else if (method == Method::uniform)
      cells::findUniform(search, &t, 1, &cell);
    else
      cells::findQuasiUniform(search, &t, 1, &cell);
  }
  const std::int64_t piece = std::clamp<std::int64_t>(cell, 1, partition.nx - 1) - 1;

  const Own<InterpCallback<T>>& own = left ? request.left : right ? request.right : request.inside;
  if (own.function) {
    const std::int64_t one = 1;
    return own.function(&one, &piece, &t, request.results, own.parameters, nullptr);
  }

  bool wanted[4] = {}, any = false;
  for (std::int64_t k = 0; k < request.orderCount; ++k) {
    wanted[k] = (request.wideIntegers() ? static_cast<const std::int64_t*>(request.orders)[k]
                                        : static_cast<const std::int32_t*>(request.orders)[k]) == 1;
    any |= wanted[k];
  }
  if (!any) wanted[0] = request.orderCount >= 0;

  const T d = t - partition[piece];
  const auto evaluate = [&](auto terms) {
    const T* const c = static_cast<const T*>(request.task.coeffs[0]) + piece * terms;
    const auto coefficient = [=](std::int64_t power) { return c[power]; };
    constexpr bool cubic = terms == 4;
    T* result = request.results;
    if (wanted[0]) *result++ = derivative<T>(coefficient, terms, 0, d);
    if (wanted[1])
      *result++ = cubic ? (3 * d * c[3] + 2 * c[2]) * d + c[1] : derivative<T>(coefficient, terms, 1, d);
    if (wanted[2]) *result++ = cubic ? 6 * d * c[3] + 2 * c[2] : derivative<T>(coefficient, terms, 2, d);
    if (wanted[3]) *result++ = derivative<T>(coefficient, terms, 3, d);
    return DFStatusOk;
  };
  return withTerms(kind, evaluate);
}

constexpr std::int64_t few = 31;

// Whether sites on a listed partition are served without blocks, which pay from 16 sites on where there are
// several functions or derivatives.
template <class T>
bool isFew(const Request<T>& request, Kind kind, Method method, const Orders& orders) {
  return request.count <= (orders.end() > 1 || functionCount(request.task) > 1 ? 15 : few) &&
         orders.end() <= 4 && byBuckets(method) && kind <= Kind::cubic &&
         !(request.returnsCells() || request.search.siteHint & DFSitesUniform || request.left.function ||
           request.inside.function || request.right.function);
}

// A site out of order, or a NaN, gets the value that it has among many.
template <class T>
[[gnu::noinline]] void mend(const Request<T>& request, Method method, std::int64_t* pieces) {
  const Search<T> search = planSearch(request.task, request.search, method);
  const std::int64_t ofNaN = std::clamp<std::int64_t>(cells::cellOfNaN(search), 1, search.nx - 1) - 1;
  cells::mend(search, request.sites, request.count, 0, pieces, ofNaN);
}

// Calls put(results, derivative) for each site, where derivative(k) is the k-th one there. `functions` is
// their number, or a constant 1, which saves a tenth of the time. Results may take the place of the sites:
// unless each serves only `once`, all are read before.
template <bool once, class T>
[[gnu::always_inline]] inline std::int32_t interpolateFew(const Request<T>& request, Kind kind, Method method,
                                                          const Strides& strides, auto functions, auto put) {
  const Search<T> search = planSearch(request.task, request.search, method);
  const cells::Hybrid<T> hybrid(search);
  std::int64_t found[few];
  const bool regular = cells::areRegular(request.sites, request.count, method == Method::sorted);
  cells::inFours(
      request.count, [&](auto count, std::int64_t i) __attribute__((always_inline)) {
        hybrid.template findPieces<count>(request.sites + i, found + i);
      });
  if (!regular) [[unlikely]]
    mend(request, method, found);
  const auto offset = [&](std::int64_t i) { return request.sites[i] - search.x[found[i]]; };
  T offsets[once ? 1 : few];
  for (std::int64_t i = 0; !once && i < request.count; ++i) offsets[i] = offset(i);
  const auto evaluate = [&](auto terms) {
    for (std::int64_t j = 0; j < functions; ++j) {
      const T* const coefficients = static_cast<const T*>(request.task.coeffs[j]);
      T* const results = request.results + j * strides.function;
      for (std::int64_t i = 0; i < request.count; ++i) {
        const std::int64_t piece = found[i];
        const T* const c = coefficients + piece * terms;
        put(results + i * strides.site, [=, d = once ? offset(i) : offsets[i]](int order) {
          return derivative<T>([=](std::int64_t power) { return c[power]; }, terms, order, d);
        });
      }
    }
    return DFStatusOk;
  };
  return withTerms(kind, evaluate);
}

template <class T>
std::int32_t valuesAtFew(const Request<T>& request, Kind kind, Method method, const Strides& strides,
                         auto functions) {
  constexpr bool once = !std::is_integral_v<decltype(functions)>;
  return interpolateFew<once>(request, kind, method, strides, functions,
                              [](T* result, auto derivative) { *result = derivative(0); });
}

template <class T>
std::int32_t derivativesAtFew(const Request<T>& request, Kind kind, Method method, const Orders& orders,
                              const Strides& strides, auto functions) {
  const bool wanted[] = {orders[0], orders[1], orders[2], orders[3]};
  const auto put = [&, step = strides.output](T* result, auto derivative) {
    for (int k = 0; k < 4; ++k)
      if (wanted[k]) *result = derivative(k), result += step;
  };
  return interpolateFew<false>(request, kind, method, strides, functions, put);
}

}  // namespace fit
