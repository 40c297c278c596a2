// The vector functions that a user could call instead: the C library's and SLEEF's, in their SSE forms.
#pragma once
#include <immintrin.h>

#include <algorithm>
#include <string>
#include <type_traits>
#include <vector>

#include "bench/bench.hpp"

#if __has_include(<sleef.h>)
#include <sleef.h>
#define SLEEF(function) [](auto x) { return decltype(x)(Sleef_##function(x)); }
#else
#define SLEEF(function) nullptr
#endif

namespace bench {

inline __m128 load(const float* p) { return _mm_loadu_ps(p); }
inline __m128d load(const double* p) { return _mm_loadu_pd(p); }
inline void store(float* p, __m128 v) { _mm_storeu_ps(p, v); }
inline void store(double* p, __m128d v) { _mm_storeu_pd(p, v); }

template <class T>
struct VectorPeer;  // a null function: not installed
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

// A function of one argument against its peers, on short, middle and long vectors with arguments
// spread over low .. high.
template <class T>
void compareVectors(const std::string& what, void (*ours)(int, const T*, T*), std::type_identity_t<T> low,
                    std::type_identity_t<T> high,
                    const std::vector<std::type_identity_t<VectorPeer<T>>>& peers) {
  for (const int n : {16, 1000, 1000000}) {
    std::vector<T> x(n), y(n);
    for (int i = 0; i < n; ++i) x[i] = low + (high - low) * static_cast<T>((i * 7919L) % n) / n;
    std::vector<Peer> runs;
    for (const auto& peer : peers) {
      if (!peer.function) {
        std::printf("  (%s is not installed)\n", peer.name);
        continue;
      }
      runs.push_back({peer.name, [&, f = peer.function] {
                        for (int i = 0; i < n; i += 16 / sizeof(T)) store(&y[i], f(load(&x[i])));
                        keep(y.data());
                      }});
    }
    compare(
        what + ", " + std::to_string(n), n, [&] { ours(n, x.data(), y.data()); }, runs);
  }
}

}  // namespace bench
