// The frame that all vector functions share, with one small kernel of each shape.
#include <gtest/gtest.h>
#include <sys/mman.h>

#include <cfenv>
#include <cmath>
#include <functional>
#include <vector>

#include "vecmath/frame/dispatch.hpp"
#include "zyn_vecmath.h"

using namespace vecmath;

namespace {

struct Halve : Kernel {  // status 1 for numbers below 0
  static constexpr char name[] = "Halve";
  static I32 eval(F32 x, F32& y) {
    y = x * 0.5f;
    return x < 0.0f;
  }
  static int special(float x, float& y) {
    y = x * 0.5f;
    return outsideDomain;
  }
};
struct Triple : Halve {  // of numbers below 0, by the second way on vectors
  static NoLanes again(F32 x, F32& y) {
    y = x * 3;
    return {};
  }
};
struct Less : Kernel {
  static void eval(F64 x, F64 y, F64& r) { r = x - y; }
};
struct Split : Kernel {
  static void eval(F32 x, F32& twice, F32& negative) {
    twice = x + x;
    negative = -x;
  }
};
struct Scaled : Kernel {  // holds a scalar, and so brings its own `run`
  float scale;
  void eval(F32 x, F32& y) const { y = x * scale; }
  static void run(int n, Strided<const float> a, Strided<float> r, float scale) {
    Call<Scaled>{{{}, scale}, {a}, {r}}.run(n);
  }
};
struct Turn : Kernel {
  static void eval(F64 x, C64& y) { y = {x, -x}; }
};
struct Difference : Kernel {
  static void eval(C32 x, F32& y) { y = x.re - x.im; }
};
struct Mixed : Kernel {
  static void eval(C32 x, C32 y, C32& r) { r = {x.re - y.im, x.im - y.re}; }
};
struct Singly : Kernel {
  static I64 eval(F64, F64&) { return ~I64{}; }
  static int special(double x, double& y) {
    y = x + 1;
    return noError;
  }
};

using CF = Complex<float>;
using CD = Complex<double>;

}  // namespace

ARQ_EXPORT(s, TrialHalve, Halve, Halve, Halve, 1.0f, 2.0f, 3.0f)
ARQ_EXPORT(s, TrialTriple, Triple, Triple, Triple, 1, 1, 1)
ARQ_EXPORT(d, TrialLess, Less, Less, Less, 1, 1, 1)
ARQ_EXPORT(s, TrialSplit, Split, Split, Split, 1, 1, 1)
ARQ_EXPORT(s, TrialScaled, Scaled, Scaled, Scaled, 1, 1, 1)
ARQ_EXPORT(z, TrialTurn, Turn, Turn, Turn, 1, 1, 1)
ARQ_EXPORT(c, TrialDifference, Difference, Difference, Difference, 1, 1, 1)
ARQ_EXPORT(c, TrialMixed, Mixed, Mixed, Mixed, 1, 1, 1)
ARQ_EXPORT(d, TrialSingly, Singly, Singly, Singly, 1, 1, 1)

extern "C" {
void _arqsTrialHalve(int, const float*, float*);
void _arqsTrialHalve_21(int, const float*, float*);
void _arqsTrialHalveI(int, const float*, int, float*, int);
void _arqsTrialTriple(int, const float*, float*);
void _arqdTrialLessI(int, const double*, int, const double*, int, double*, int);
void _arqsTrialSplitI(int, const float*, int, float*, int, float*, int);
void _arqsTrialScaledI(int, const float*, int, float, float*, int);
void _arqzTrialTurnI(int, const double*, int, CD*, int);
void _arqcTrialDifferenceI(int, const CF*, int, float*, int);
void _arqcTrialMixedI(int, const CF*, int, const CF*, int, CF*, int);
void _arqdTrialSinglyI(int, const double*, int, double*, int);
}

namespace {

bool operator==(auto x, auto y) requires requires { x.im; }
{ return x.re == y.re && x.im == y.im; }
template <class T>
T number(int i) {
  if constexpr (requires(T x) { x.im; })
    return {i + 1.0f, 3.0f * i};
  else
    return static_cast<T>(i + 1);
}

// Runs call(n, a, inca, r, incr) for many lengths and increments and compares with `expected` element by
// element; nothing else may be written.
template <class In, class Out>
void check(const std::function<void(int, const In*, int, Out*, int)>& call,
           const std::function<Out(In)>& expected) {
  constexpr int reach = 3 * 140;
  std::vector<In> a(2 * reach);
  for (int i = 0; i < 2 * reach; ++i) a[i] = number<In>(i);
  const struct { int inca, incr; } increments[] = {{1, 1}, {1, 2}, {3, 1}, {-1, -1}, {-2, 3}, {0, 1}};
  for (const auto [inca, incr] : increments)
    for (const int n : {-3, 0, 1, 2, 3, 4, 5, 7, 8, 63, 64, 65, 130}) {
      std::vector<Out> r(2 * reach, number<Out>(-100)), wanted = r;
      for (int i = 0; i < n; ++i) wanted[reach + i * incr] = expected(a[reach + i * inca]);
      call(n, &a[reach], inca, &r[reach], incr);
      ASSERT_TRUE(std::equal(r.begin(), r.end(), wanted.begin(), [](auto x, auto y) { return x == y; }))
          << "n " << n << ", increments " << inca << " and " << incr;
    }
}

TEST(Frame, RealToReal) {
  check<float, float>(_arqsTrialHalveI, [](float x) { return x * 0.5f; });
}
TEST(Frame, TwoArguments) {
  std::vector<double> other(1000);
  check<double, double>(
      [&](int n, const double* a, int inca, double* r, int incr) {
        for (const int step : {1, 2}) {
          for (int i = 0; i < n; ++i) other[i * step] = a[i * inca] + 1;
          _arqdTrialLessI(n, a, inca, other.data(), step, r, incr);
        }
      },
      [](double) { return -1.0; });
}
TEST(Frame, TwoResults) {
  std::vector<float> other(1000);
  check<float, float>(
      [&](int n, const float* a, int inca, float* r, int incr) {
        for (const int step : {1, 2}) {
          _arqsTrialSplitI(n, a, inca, other.data(), step, r, incr);
          for (int i = 0; i < n; ++i) ASSERT_EQ(other[i * step], 2 * a[i * inca]);
        }
      },
      [](float x) { return -x; });
}
TEST(Frame, ScalarBesideTheVector) {
  check<float, float>(
      [](int n, const float* a, int inca, float* r, int incr) { _arqsTrialScaledI(n, a, inca, 3, r, incr); },
      [](float x) { return 3 * x; });
}
TEST(Frame, RealToComplex) {
  check<double, CD>(_arqzTrialTurnI, [](double x) { return CD{x, -x}; });
}
TEST(Frame, ComplexToReal) {
  check<CF, float>(_arqcTrialDifferenceI, [](CF x) { return x.re - x.im; });
}
TEST(Frame, TwoComplexArguments) {
  check<CF, CF>(
      [](int n, const CF* a, int inca, CF* r, int incr) { _arqcTrialMixedI(n, a, inca, a, inca, r, incr); },
      [](CF x) {
        return CF{x.re - x.im, x.im - x.re};
      });
}
TEST(Frame, EveryLaneByScalarCode) {
  check<double, double>(_arqdTrialSinglyI, [](double x) { return x + 1; });
}

TEST(Frame, InPlace) {
  std::vector<float> x(301);
  for (int i = 0; i < 301; ++i) x[i] = static_cast<float>(i);
  _arqsTrialHalve(301, x.data(), x.data());
  _arqsTrialHalveI(100, x.data(), 3, x.data(), 3);
  for (int i = 0; i < 301; ++i) ASSERT_EQ(x[i], i % 3 == 0 && i < 300 ? i * 0.25f : i * 0.5f);
}

// Special elements in their order, none beyond the end; what the callback leaves in the result holds.
TEST(Frame, ReportsAndReadsBack) {
  static std::vector<VectorMathErrorContext> reports;
  _arqSetErrorCallBack([](VectorMathErrorContext* context) {
    reports.push_back(*context);
    context->result1 *= 10;
    return 0;
  });
  const float a[] = {1, -2, 3, -4, 5, 6, -7};
  float r[14], s[7];
  _arqsTrialHalveI(7, a, 1, r, 2);
  _arqsTrialHalve(7, a, s);
  _arqClearErrorCallBack();
  ASSERT_EQ(reports.size(), 6u);
  for (int i = 0; i < 6; ++i) {
    const int index = std::array{1, 3, 6}[i % 3];
    EXPECT_EQ(reports[i].index, index);
    EXPECT_EQ(reports[i].argument1, a[index]);
    EXPECT_EQ(reports[i].result1, a[index] / 2);
    EXPECT_STREQ(reports[i].name, "vsHalve");
  }
  for (int i = 0; i < 7; ++i) {
    EXPECT_EQ(s[i], a[i] < 0 ? a[i] * 5 : a[i] / 2);
    EXPECT_EQ(r[2 * i], s[i]);
  }
}

// In place the callback finds results before the block at hand and arguments behind the reported element, and
// may leave the call for good.
TEST(Frame, CallbackLooksAround) {
  constexpr int n = 5000, block = 16;
  static std::vector<float> x;
  static int increment;
  _arqSetErrorCallBack([](VectorMathErrorContext* context) {
    const int at = context->index;
    for (int i = 0; i < n; ++i)
      if (i <= at - block || i >= at)
        if (const float found = std::abs(x[i * increment]); found != (i <= at ? 2 : 4)) {
          ADD_FAILURE() << "element " << i << " is " << found << " when " << at << " is reported";
          break;
        }
    return at < 3000 ? 0 : throw 1;
  });
  for (increment = 1; increment <= 2; ++increment) {
    x.assign(n * increment, 4);
    for (int i = 0, gap = 1; i < n; i += gap++) x[i * increment] = -4;
    EXPECT_THROW(_arqsTrialHalveI(n, x.data(), increment, x.data(), increment), int);
  }
  _arqClearErrorCallBack();
}

// In place, where nothing may be computed twice.
TEST(Frame, SpecialElementsFurtherAndFurtherApart) {
  constexpr int n = 1003;
  static std::vector<int> reported;
  _arqSetErrorCallBack([](VectorMathErrorContext* context) {
    reported.push_back(context->index);
    return 0;
  });
  for (const int increment : {1, 2}) {
    reported.clear();
    std::vector<float> x(n * increment);
    for (int i = 0; i < n; ++i) x[i * increment] = i + 1.0f;
    std::vector<int> special;
    for (int i = 3, gap = 1; i < n; i += gap++) {
      x[i * increment] *= -1;
      special.push_back(i);
    }
    _arqsTrialHalveI(n, x.data(), increment, x.data(), increment);
    EXPECT_EQ(reported, special);
    for (int i = 0; i < n; ++i) ASSERT_EQ(std::abs(x[i * increment]), (i + 1) * 0.5f);
  }
  _arqClearErrorCallBack();
}

// Elements from all over the call share a vector, and each result finds its way back.
TEST(Frame, SecondWayOnVectors) {
  for (const int n : {1, 4, 7, 1003}) {
    std::vector<float> x(n), wanted(n);
    for (int i = 0; i < n; ++i) wanted[i] = (x[i] = i + 1.0f) / 2;
    for (int i = 3, gap = 1; i < n; i += gap++) wanted[i] = (x[i] *= -1) * 3;
    _arqsTrialTriple(n, x.data(), x.data());
    EXPECT_EQ(x, wanted);
  }
}

// Places beyond 2^31 elements, in address space that is hardly touched.
TEST(Frame, LongSteps) {
  constexpr long step = 0x60000000, size = (2 * step + 1) * sizeof(float);
  void* const space =
      mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  if (space == MAP_FAILED) GTEST_SKIP() << "no address space";
  float* const x = static_cast<float*>(space);
  x[2 * step] = 8;
  _arqsTrialHalveI(3, x, step, x, step);
  EXPECT_EQ(x[2 * step], 4);
  munmap(space, size);
}

TEST(Frame, TablesDecideWhatRuns) {
  static float seen;
  auto* const kernel = zyn_arq_kernel_sTrialHalve_ttab.slot[0];
  zyn_arq_kernel_sTrialHalve_ttab.slot[0] = [](int, const float* a, float*) { seen = *a; };
  zyn_arq_kernel_sTrialHalve_ttab.slot[1] = [](int, const float* a, float*) { seen = -*a; };
  const float x = 5;
  float y = 0;
  _arqsTrialHalve_21(1, &x, &y);
  EXPECT_EQ(seen, 5);
  _arqsTrialHalve(1, &x, &y);
  EXPECT_EQ(seen, -5);
  seen = 0;
  _arqsTrialHalveI(1, &x, 1, &y, 1);  // a call with increments of 1 goes to the unit-stride table
  EXPECT_EQ(seen, -5);
  _arqsTrialHalveI(1, &x, 1, &y, 2);
  EXPECT_EQ(y, 2.5f);
  zyn_arq_kernel_sTrialHalve_ttab.slot[0] = zyn_arq_kernel_sTrialHalve_ttab.slot[1] = kernel;
  EXPECT_EQ(zyn_arq_kernel_sTrialHalve_ttab.cost[2], 3);
}

struct Control {
  unsigned mxcsr = _mm_getcsr();
  unsigned short x87;
  Control() { asm volatile("fnstcw %0" : "=m"(x87)); }
};
// What a kernel finds in the control registers.
template <X87 x87State, Sse sseState>
struct Spy : Kernel {
  static constexpr X87 x87 = x87State;
  static constexpr Sse sse = sseState;
  static inline Control found;
  static void eval(F32 x, F32& y) {
    found = Control();
    y = sqrt(x - 2.0f);
  }
  static Control run() {
    const float x = 1;
    float y;
    Call<Spy>{{}, {{&x}}, {{&y}}}.run(1);
    return found;
  }
};

TEST(Frame, ControlState) {
  constexpr unsigned flags = 0x3F, roundingDown = 0x2000, flushing = 0x8040, inexact = 0x20, invalid = 1;
  constexpr unsigned callersMxcsr = roundingDown | 0x40 | inexact;  // no exception masked
  constexpr unsigned short callersX87 = 0x0C40;                     // 24 bits, truncating, nothing masked
  const Control before;
  const auto run = [&](Control (*spy)(), unsigned mode) {
    _arqSetMode(mode);
    asm volatile("fldcw %0" : : "m"(callersX87));
    _mm_setcsr(callersMxcsr);
    const Control inside = spy();
    const Control after;
    _mm_setcsr(before.mxcsr);
    asm volatile("fldcw %0" : : "m"(before.x87));
    EXPECT_EQ(after.mxcsr, callersMxcsr | invalid);  // the exception of the root shows
    EXPECT_EQ(after.x87, callersX87);
    return inside;
  };
  const unsigned flushOn = 0x280000, flushOff = 0x140000;
  const struct {
    Control (*spy)();
    unsigned mode, mxcsr;
    unsigned short x87;
  } cases[] = {
      {Spy<X87::asFound, Sse::byMode>::run, flushOff, 0x1F80, 0x0C7F},
      {Spy<X87::asFound, Sse::byMode>::run, flushOn, 0x1F80 | flushing, 0x0C7F},
      {Spy<X87::precision53, Sse::noFlush>::run, flushOn, 0x1F80, 0x027F},
      {Spy<X87::precision64, Sse::asFound>::run, flushOn, 0x1F80 | roundingDown | 0x40, 0x037F},
  };
  for (const auto& c : cases) {
    const Control inside = run(c.spy, c.mode);
    EXPECT_EQ(inside.mxcsr & ~flags, c.mxcsr);
    EXPECT_EQ(inside.x87, c.x87);
  }
  _arqSetMode(flushOff);
}

// An x87 exception that the caller has not masked and not yet met must not come out inside the call.
TEST(Frame, PendingException) {
  constexpr unsigned short nothingMasked = 0x0340, divisionFlag = 4;
  const Control before;
  unsigned short status;
  asm volatile("fld1\n\tfldz\n\tfdivrp\n\tfstp %%st(0)\n\tfldcw %0" : : "m"(nothingMasked));
  asm volatile("fnstsw %0" : "=m"(status));
  EXPECT_TRUE(status & divisionFlag);
  Spy<X87::asFound, Sse::byMode>::run();
  asm volatile("fnstsw %0\n\tfldcw %1" : "=m"(status) : "m"(before.x87));
  EXPECT_EQ(status & divisionFlag, 0);
}

}  // namespace
