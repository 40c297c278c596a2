// The vector functions that a user could call instead: the C library's and SLEEF's, in their SSE forms.
#pragma once
#include <immintrin.h>

#include <algorithm>
#include <string>
#include <type_traits>
#include <vector>

#include "bench/bench.hpp"

// THEN(function, 1 / y): what its users would write with the result y of x for a function that is missing.
#define THEN(function, expression)                        \
  [](auto x) {                                            \
    const auto y = static_cast<decltype(x)>(function(x)); \
    return static_cast<decltype(x)>(expression);          \
  }
// SLEEF(expf4_u10sse4): that function of SLEEF, or null where it is not installed.
#if __has_include(<sleef.h>)
#include <sleef.h>
#define SLEEF(function) [](auto... x) { return std::common_type_t<decltype(x)...>(Sleef_##function(x...)); }
#define SLEEF_THEN(function, expression) THEN(Sleef_##function, expression)
#else
#define SLEEF(function) nullptr
#define SLEEF_THEN(function, expression) nullptr
#endif

// Declares the C library's vector functions.
#define LIBMVEC(function)                           \
  extern "C" __m128 _ZGVbN4v_##function##f(__m128); \
  extern "C" __m128d _ZGVbN2v_##function(__m128d);

namespace bench {

inline __m128 load(const float* p) { return _mm_loadu_ps(p); }
inline __m128d load(const double* p) { return _mm_loadu_pd(p); }
inline void store(float* p, __m128 v) { _mm_storeu_ps(p, v); }
inline void store(double* p, __m128d v) { _mm_storeu_pd(p, v); }

// One call of a peer's function on vectors of 16 bytes; a null function: not installed.
template <class T>
struct VectorPeer;
template <>
struct VectorPeer<float> {
  const char* name;
  __m128 (*function)(__m128);
};
template <>
struct VectorPeer<double> {
  const char* name;
  __m128d (*function)(__m128d);
};
template <class T>
struct VectorPeer2;  // two arguments
template <>
struct VectorPeer2<float> {
  const char* name;
  __m128 (*function)(__m128, __m128);
};
template <>
struct VectorPeer2<double> {
  const char* name;
  __m128d (*function)(__m128d, __m128d);
};

template <class T>
struct Range {
  T low, high;
  // Spread over the range in no order; another prime gives another order.
  std::vector<T> values(int n, long prime = 7919) const {
    std::vector<T> x(n);
    for (int i = 0; i < n; ++i) x[i] = low + (high - low) * static_cast<T>((i * prime) % n) / n;
    return x;
  }
};

// `run` is called with a peer's function and gives what a call of the peer does.
template <class P>
std::vector<Peer> installed(const std::vector<P>& peers, auto run) {
  std::vector<Peer> list;
  for (const auto& peer : peers)
    if (peer.function)
      list.push_back({peer.name, run(peer.function)});
    else
      std::printf("  (%s is not installed)\n", peer.name);
  return list;
}

// A function against its peers, on short, middle and long vectors.
template <class T>
void compareVectors(const std::string& what, void (*ours)(int, const T*, T*), std::type_identity_t<T> low,
                    std::type_identity_t<T> high,
                    const std::vector<std::type_identity_t<VectorPeer<T>>>& peers) {
  for (const int n : {16, 1000, 1000000}) {
    const std::vector<T> x = Range<T>{low, high}.values(n);
    std::vector<T> r(n);
    const auto run = [&](auto f) {
      return [&, f] {
        for (int i = 0; i < n; i += 16 / sizeof(T)) store(&r[i], f(load(&x[i])));
        keep(r.data());
      };
    };
    compare(
        what + ", " + std::to_string(n), n, [&] { ours(n, x.data(), r.data()); }, installed(peers, run));
  }
}
template <class T>
void compareVectors(const std::string& what, void (*ours)(int, const T*, const T*, T*),
                    std::type_identity_t<Range<T>> first, std::type_identity_t<Range<T>> second,
                    const std::vector<std::type_identity_t<VectorPeer2<T>>>& peers) {
  for (const int n : {16, 1000, 1000000}) {
    const std::vector<T> x = first.values(n), y = second.values(n, 104729);
    std::vector<T> r(n);
    const auto run = [&](auto f) {
      return [&, f] {
        for (int i = 0; i < n; i += 16 / sizeof(T)) store(&r[i], f(load(&x[i]), load(&y[i])));
        keep(r.data());
      };
    };
    compare(
        what + ", " + std::to_string(n), n, [&] { ours(n, x.data(), y.data(), r.data()); },
        installed(peers, run));
  }
}

// The kernels of a dispatch table, each once.
template <class T>
void compareSlots(const std::string& type, void (**table)(int, const T*, T*), T low, T high,
                  const std::vector<std::type_identity_t<VectorPeer<T>>>& peers) {
  if (table[0] != table[1]) compareVectors(type + " LA", table[0], low, high, peers);
  compareVectors(type + " HA", table[1], low, high, peers);
  if (table[2] != table[0]) compareVectors(type + " EP", table[2], low, high, peers);
}

}  // namespace bench
