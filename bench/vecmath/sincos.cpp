/*
 * Times functions with two results: sine with cosine, and Modf. The peers' different interfaces
 * are brought to one shape, PairPeer, which reads a vector at one address and writes a vector at
 * each of two others. mvecFloat and mvecDouble build the vectors of pointers that libmvec wants,
 * and SLEEF_PAIR unpacks the pair that SLEEF returns.
 */
#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

// These take a pointer for each lane of either result.
extern "C" void MVEC_s(vvv_sincosf)(F32, I64, I64, I64, I64);
// A pointer is as wide as a double, so one vector of them serves each result; floats need two, at
// 16 bytes 4 lanes against 2.
extern "C" void MVEC_d(vvv_sincos)(F64, I64, I64);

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
  for (const int n : {16, 1024, 1000000}) {
    const std::vector<T> x = bench::Range<T>{-100, 100}.values(n);
    std::vector<T> r(n), q(n);
    const auto run = [&](auto f) {
      // f is copied because it is a parameter of run, gone by the time the closure is called; the
      // arrays live on through compare.
      return [&, f] {
        // Whole vectors only: every n must be a multiple of the lanes, as 1000000 = 16 * 62500 is.
        for (int i = 0; i < n; i += VECTOR_BYTES / sizeof(T)) f(&x[i], &r[i], &q[i]);
        bench::keep(r.data());
        bench::keep(q.data());
      };
    };
    bench::compare(
        what + ", " + std::to_string(n), n, [&] { ours(n, x.data(), r.data(), q.data()); },
        bench::installed(peers, run));
  }
}

// Lane k gets the address of p[k].
I64 pointers(auto* p) {
  return lanewise<I64>([=](int lane) { return reinterpret_cast<std::int64_t>(p + lane); });
}
void mvecFloat(const float* x, float* s, float* c) {
  // Lanes in a vector of pointers, which is half those of a float vector: s + half is where the
  // second vector of addresses starts.
  constexpr int half = Lanes<I64>::count;
  MVEC_s(vvv_sincosf)(bench::load(x), pointers(s), pointers(s + half), pointers(c), pointers(c + half));
}
void mvecDouble(const double* x, double* s, double* c) {
  MVEC_d(vvv_sincos)(bench::load(x), pointers(s), pointers(c));
}

#if __has_include(<sleef.h>)
// Without captures, so that it converts to PairPeer's function pointer.
#define SLEEF_PAIR(type, name, accuracy)                         \
  [](const auto* x, auto* s, auto* c) {                          \
    const auto r = SLEEF_##type(name, accuracy)(bench::load(x)); \
    bench::store(s, (decltype(bench::load(x)))r.x);              \
    bench::store(c, (decltype(bench::load(x)))r.y);              \
  }
#else
#define SLEEF_PAIR(function) nullptr
#endif

}  // namespace

BENCH(SinCos) {
  compareVectors("float HA", _arqsSinCos, {{"SLEEF u10", SLEEF_PAIR(s, sincosf, _u10)}});
  compareVectors("float LA", _arqsSinCos_21,
                 {{"libmvec", mvecFloat}, {"SLEEF u35", SLEEF_PAIR(s, sincosf, _u35)}});
  compareVectors("float EP", _arqsSinCos_11,
                 {{"libmvec", mvecFloat}, {"SLEEF u35", SLEEF_PAIR(s, sincosf, _u35)}});
  compareVectors("double HA", _arqdSinCos, {{"SLEEF u10", SLEEF_PAIR(d, sincosd, _u10)}});
  compareVectors("double LA", _arqdSinCos_50,
                 {{"libmvec", mvecDouble}, {"SLEEF u35", SLEEF_PAIR(d, sincosd, _u35)}});
  compareVectors("double EP", _arqdSinCos_26,
                 {{"libmvec", mvecDouble}, {"SLEEF u35", SLEEF_PAIR(d, sincosd, _u35)}});
}
BENCH(Modf) {
  compareVectors("float", _arqsModf, {{"SLEEF", SLEEF_PAIR(s, modff, _)}});
  compareVectors("double", _arqdModf, {{"SLEEF", SLEEF_PAIR(d, modfd, _)}});
}
