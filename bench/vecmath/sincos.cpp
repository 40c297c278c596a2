#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

// These take a pointer for each lane of either result.
extern "C" void _ZGVbN4vvv_sincosf(__m128, __m128i, __m128i, __m128i, __m128i);
extern "C" void _ZGVbN2vvv_sincos(__m128d, __m128i, __m128i);

namespace {

// One vector of arguments and its two results
template <class T>
struct PairPeer {
  const char* name;
  void (*function)(const T*, T*, T*);
};

template <class T>
void compareVectors(const std::string& what, void (*ours)(int, const T*, T*, T*),
                    const std::vector<std::type_identity_t<PairPeer<T>>>& peers) {
  for (const int n : {16, 1000, 1000000}) {
    const std::vector<T> x = bench::Range<T>{-100, 100}.values(n);
    std::vector<T> r(n), q(n);
    const auto run = [&](auto f) {
      return [&, f] {
        for (int i = 0; i < n; i += 16 / sizeof(T)) f(&x[i], &r[i], &q[i]);
        bench::keep(r.data());
        bench::keep(q.data());
      };
    };
    bench::compare(
        what + ", " + std::to_string(n), n, [&] { ours(n, x.data(), r.data(), q.data()); },
        bench::installed(peers, run));
  }
}

void mvecFloat(const float* x, float* s, float* c) {
  const auto pointers = [](float* p) { return _mm_set_epi64x((long long)(p + 1), (long long)p); };
  _ZGVbN4vvv_sincosf(bench::load(x), pointers(s), pointers(s + 2), pointers(c), pointers(c + 2));
}
void mvecDouble(const double* x, double* s, double* c) {
  const auto pointers = [](double* p) { return _mm_set_epi64x((long long)(p + 1), (long long)p); };
  _ZGVbN2vvv_sincos(bench::load(x), pointers(s), pointers(c));
}

#if __has_include(<sleef.h>)
#define SLEEF_PAIR(function)                         \
  [](const auto* x, auto* s, auto* c) {              \
    const auto r = Sleef_##function(bench::load(x)); \
    bench::store(s, r.x);                            \
    bench::store(c, r.y);                            \
  }
#else
#define SLEEF_PAIR(function) nullptr
#endif

}  // namespace

BENCH(SinCos) {
  compareVectors("float HA", _arqsSinCos, {{"SLEEF u10", SLEEF_PAIR(sincosf4_u10sse4)}});
  compareVectors("float LA", _arqsSinCos_21,
                 {{"libmvec", mvecFloat}, {"SLEEF u35", SLEEF_PAIR(sincosf4_u35sse4)}});
  compareVectors("float EP", _arqsSinCos_11,
                 {{"libmvec", mvecFloat}, {"SLEEF u35", SLEEF_PAIR(sincosf4_u35sse4)}});
  compareVectors("double HA", _arqdSinCos, {{"SLEEF u10", SLEEF_PAIR(sincosd2_u10sse4)}});
  compareVectors("double LA", _arqdSinCos_50,
                 {{"libmvec", mvecDouble}, {"SLEEF u35", SLEEF_PAIR(sincosd2_u35sse4)}});
  compareVectors("double EP", _arqdSinCos_26,
                 {{"libmvec", mvecDouble}, {"SLEEF u35", SLEEF_PAIR(sincosd2_u35sse4)}});
}
BENCH(Modf) {
  compareVectors("float", _arqsModf, {{"SLEEF", SLEEF_PAIR(modff4_sse4)}});
  compareVectors("double", _arqdModf, {{"SLEEF", SLEEF_PAIR(modfd2_sse4)}});
}
