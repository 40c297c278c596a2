/*
 * Times simple functions of two arrays. Add, Mul, Div and LinearFrac run against a loop over whole
 * vectors, AddI against a loop over single elements, and the functions at the end against SLEEF.
 * compareWithLoop gives ours and the loop the same inputs and the same result array.
 */
#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

namespace {

// One operation an element: the measure is the processor's own instruction in a loop.
template <class T>
[[gnu::noinline]] void loop(int n, const T* x, const T* y, T* r, auto operation) {
  // There is no tail loop, so n must be a multiple of the lanes; the sizes in compareWithLoop are,
  // even for 16 lanes.
  for (int i = 0; i < n; i += VECTOR_BYTES / sizeof(T))
    bench::store(r + i, operation(bench::load(x + i), bench::load(y + i)));
}
// Callers name T, since it could not be deduced from the lambdas that LinearFrac passes as ours.
template <class T>
void compareWithLoop(const std::string& what, void (*ours)(int, const T*, const T*, T*), auto operation) {
  // At 20 million elements the three arrays take 240 MB as floats and 480 MB as doubles, so memory
  // weighs in too.
  for (const int n : {16, 1024, 1000000, 20000000}) {
    const std::vector<T> x(n, T{1.5}), y(n, T{2.5});
    std::vector<T> r(n);
    bench::compare(what + ", " + std::to_string(n), n, [&] { ours(n, x.data(), y.data(), r.data()); },
                   {{"loop", [&] { loop(n, x.data(), y.data(), r.data(), operation); }}});
  }
}

}  // namespace

BENCH(Add) {
  compareWithLoop<float>("float", _arqsAdd, [](auto x, auto y) { return x + y; });
  compareWithLoop<double>("double", _arqdAdd, [](auto x, auto y) { return x + y; });
}
BENCH(Mul) {
  compareWithLoop<float>("float", _arqsMul, [](auto x, auto y) { return x * y; });
  compareWithLoop<double>("double", _arqdMul, [](auto x, auto y) { return x * y; });
}
BENCH(Div) {
  compareWithLoop<float>("float HA", _arqsDiv, [](auto x, auto y) { return x / y; });
  compareWithLoop<float>("float EP", _arqsDiv_11, [](auto x, auto y) { return x / y; });
  compareWithLoop<double>("double", _arqdDiv, [](auto x, auto y) { return x / y; });
}

// Every second element: a user's loop takes them one by one.
template <class T>
static void compareStrided(const std::string& what,
                           void (*ours)(int, const T*, int, const T*, int, T*, int)) {
  for (const int n : {16, 1024}) {
    // Strides of 2 need twice the room: for n = 1024 the last index used is 2046. Odd elements are
    // left alone.
    const std::vector<T> x(2 * n, T{1.5}), y(2 * n, T{2.5});
    std::vector<T> r(2 * n);
    const auto loop = [&] {
      const T *const a = x.data(), *const b = y.data();
      T* const to = r.data();
      for (int i = 0; i < n; ++i) to[2 * i] = a[2 * i] + b[2 * i];
      bench::keep(to);
    };
    bench::compare(what + ", " + std::to_string(n), n,
                   [&] { ours(n, x.data(), 2, y.data(), 2, r.data(), 2); }, {{"loop", loop}});
  }
}
BENCH(AddI) {
  compareStrided<float>("float", _arqsAddI);
  compareStrided<double>("double", _arqdAddI);
}

BENCH(LinearFrac) {
  // The constants must match those passed to ours below. With x = 1.5 and y = 2.5 this gives 6 /
  // 19.5, about 0.31.
  const auto fraction = [](auto x, auto y) { return (2 * x + 3) / (5 * y + 7); };
  compareWithLoop<float>(
      "float",
      [](int n, const float* x, const float* y, float* r) { _arqsLinearFrac(n, x, y, 2, 3, 5, 7, r); },
      fraction);
  compareWithLoop<double>(
      "double",
      [](int n, const double* x, const double* y, double* r) { _arqdLinearFrac(n, x, y, 2, 3, 5, 7, r); },
      fraction);
}

// Both signs and both orders of size occur, on which results depend: Fdim of 5 and 3 is 2, of 3
// and 5 it is 0.
#define EXACT(function, name)                                                                              \
  BENCH(function) {                                                                                        \
    bench::compareVectors("float", _arqs##function, {-9, 8}, {-9, 8}, {{"SLEEF", SLEEF(s, name##f, _)}});  \
    bench::compareVectors("double", _arqd##function, {-9, 8}, {-9, 8}, {{"SLEEF", SLEEF(d, name##d, _)}}); \
  }
EXACT(CopySign, copysign)
EXACT(NextAfter, nextafter)
EXACT(Fdim, fdim)
EXACT(Fmax, fmax)
