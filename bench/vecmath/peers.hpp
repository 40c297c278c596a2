// The vector functions that a user could call instead: the C library's and SLEEF's, in their forms for
// vectors of VECTOR_BYTES. These sources are compiled for every width.
#pragma once
#include <algorithm>
#include <cstdio>
#include <string>
#include <type_traits>
#include <vector>

#include "bench/bench.hpp"
#include "common/simd.hpp"

// Their names: MVEC_s(v_expf), SLEEF_s(expf, _u10); _d for doubles
#if VECTOR_BYTES == 16
#define MVEC_s(name) _ZGVbN4##name
#define MVEC_d(name) _ZGVbN2##name
#define SLEEF_s(name, accuracy) Sleef_##name##4##accuracy##sse4
#define SLEEF_d(name, accuracy) Sleef_##name##2##accuracy##sse4
#elif VECTOR_BYTES == 32
#define MVEC_s(name) _ZGVdN8##name
#define MVEC_d(name) _ZGVdN4##name
#define SLEEF_s(name, accuracy) Sleef_##name##8##accuracy##avx2
#define SLEEF_d(name, accuracy) Sleef_##name##4##accuracy##avx2
#else
#define MVEC_s(name) _ZGVeN16##name
#define MVEC_d(name) _ZGVeN8##name
#define SLEEF_s(name, accuracy) Sleef_##name##16##accuracy##avx512f
#define SLEEF_d(name, accuracy) Sleef_##name##8##accuracy##avx512f
#endif

// THEN(function, 1 / y): what its users would write with the result y of x for a function that is missing.
#define THEN(function, expression)                        \
  [](auto x) {                                            \
    const auto y = static_cast<decltype(x)>(function(x)); \
    return static_cast<decltype(x)>(expression);          \
  }
// SLEEF(s, expf, _u10): that function of SLEEF, or null where it is not installed.
#if __has_include(<sleef.h>)
#include <sleef.h>
#define SLEEF(type, name, accuracy) \
  [](auto... x) { return std::common_type_t<decltype(x)...>(SLEEF_##type(name, accuracy)(x...)); }
#define SLEEF_THEN(type, name, accuracy, expression) THEN(SLEEF_##type(name, accuracy), expression)
#else
#define SLEEF(type, name, accuracy) nullptr
#define SLEEF_THEN(type, name, accuracy, expression) nullptr
#endif

// Declares the C library's vector functions of one argument, and of two.
#define LIBMVEC(function)                      \
  extern "C" F32 MVEC_s(v_##function##f)(F32); \
  extern "C" F64 MVEC_d(v_##function)(F64);
#define LIBMVEC2(function)                           \
  extern "C" F32 MVEC_s(vv_##function##f)(F32, F32); \
  extern "C" F64 MVEC_d(vv_##function)(F64, F64);

namespace bench {

using ::load;
template <class T>
Vector<T> load(const T* p) {
  Vector<T> v;
  load(p, v);
  return v;
}
using ::store;

// One call of a peer's function on vectors; a null function: not installed.
template <class T>
struct VectorPeer {
  const char* name;
  Vector<T> (*function)(Vector<T>);
};
template <class T>
struct VectorPeer2 {  // two arguments
  const char* name;
  Vector<T> (*function)(Vector<T>, Vector<T>);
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
  for (const int n : {16, 1024, 1000000}) {
    const std::vector<T> x = Range<T>{low, high}.values(n);
    std::vector<T> r(n);
    const auto run = [&](auto f) {
      return [&, f] {
        const int count = n;
        const T* const from = x.data();
        T* const to = r.data();
        const auto function = f;
        for (int i = 0; i < count; i += VECTOR_BYTES / sizeof(T)) store(&to[i], function(load(&from[i])));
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
  for (const int n : {16, 1024, 1000000}) {
    const std::vector<T> x = first.values(n), y = second.values(n, 104729);
    std::vector<T> r(n);
    const auto run = [&](auto f) {
      return [&, f] {
        const int count = n;
        const T *const first = x.data(), *const second = y.data();
        T* const to = r.data();
        const auto function = f;
        for (int i = 0; i < count; i += VECTOR_BYTES / sizeof(T))
          store(&to[i], function(load(&first[i]), load(&second[i])));
        keep(r.data());
      };
    };
    compare(
        what + ", " + std::to_string(n), n, [&] { ours(n, x.data(), y.data(), r.data()); },
        installed(peers, run));
  }
}

// The kernels of a dispatch table, each once; HA against peers that are as accurate.
template <class T>
void compareSlots(const std::string& type, void (**table)(int, const T*, T*), T low, T high,
                  const std::vector<std::type_identity_t<VectorPeer<T>>>& peers,
                  const std::vector<std::type_identity_t<VectorPeer<T>>>& accurate) {
  if (table[0] != table[1]) compareVectors(type + " LA", table[0], low, high, peers);
  compareVectors(type + " HA", table[1], low, high, accurate);
  if (table[2] != table[0]) compareVectors(type + " EP", table[2], low, high, peers);
}
template <class T>
void compareSlots(const std::string& type, void (**table)(int, const T*, T*), T low, T high,
                  const std::vector<std::type_identity_t<VectorPeer<T>>>& peers) {
  compareSlots(type, table, low, high, peers, peers);
}

}  // namespace bench
