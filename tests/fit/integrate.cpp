// Integrals of exact splines between any limits, with and without functions of the caller's.
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <array>
#include <cstdlib>
#include <memory>

#include "tests/support/exact_spline.hpp"
#include "tests/support/threading.hpp"

namespace {

// The fields stay in this order, since the designated initializers in the tests must name them as
// they are declared. A new field may go between two others, but moving one breaks those calls.
template <class T>
struct Call {  // the arguments, most of which a test leaves alone
  std::vector<T> from = {}, to = {};
  // A negative count means one pair for each entry of from. It has to be given where from holds
  // something else, such as the two ends of evenly spaced limits that stand for thousands of
  // pairs.
  std::int64_t fromHint = 0, toHint = 0, resultHint = DFResultsByFunction, count = -1;
  const T *fromData = nullptr, *toData = nullptr;
  T* results = nullptr;
  using Own = int(const std::int64_t*, const std::int64_t*, const T*, const std::int64_t*, const T*, T*,
                  void*, void*);
  Own *left = nullptr, *right = nullptr, *inside = nullptr;
  // One pointer is handed to left, right and inside alike, so callbacks used together must agree
  // on what it points to. For integrateOwn it is the number of functions as std::int64_t, for
  // failAt2 a status as int.
  void* own = nullptr;
  int (*search)(const std::int64_t*, const T*, std::int64_t*, std::int32_t*, void*, void*) = nullptr;
  void* searchParams = nullptr;
  const zyn_threading* services = nullptr;

  // The vectors' addresses are taken anew at each call, so a test may resize or refill from and to
  // and call again. Pointers such as results are passed as they are and must be set again if their
  // vector moves.
  int operator()(const DFTask* task) const {
    const CleanRegisters registers;
    return FitCalls<T>::integrate(task, 0, count < 0 ? from.size() : count, from.data(), fromHint, to.data(),
                                  toHint, fromData, toData, results, resultHint, left, own, right, own,
                                  inside, own, search, searchParams, services);
  }
};

// A function of the caller's that tells by its results how it was called.
template <class T>
T ownIntegral(std::int64_t j, std::int64_t leftCell, T a, std::int64_t rightCell, T b) {
  // Cells weigh far more than lengths, so a wrong cell can't pass for a rounding. With j = 1,
  // cells 2 and 3 and limits half a unit apart this gives 2 * 0.5 + 32 + 768 = 801.
  return T(j + 1) * (b - a) + T(16 * leftCell + 256 * rightCell);
}
// Serves as left, right or inside. It demands one pair per call with the lower limit first, even
// where the test passed the limits reversed; turning the sign is then up to the integration.
template <class T>
int integrateOwn(const std::int64_t* n, const std::int64_t* leftCell, const T* a,
                 const std::int64_t* rightCell, const T* b, T* results, void* functions, void*) {
  EXPECT_EQ(*n, 1);
  EXPECT_LE(*a, *b);
  // One result per function, one after the other. The caller of the integration therefore has to
  // set own whenever this callback is in use, or there is no count to read.
  for (std::int64_t j = 0; j < *static_cast<std::int64_t*>(functions); ++j)
    results[j] = ownIntegral(j, *leftCell, *a, *rightCell, *b);
  return 0;
}

template <class T>
class FitIntegrate : public testing::Test {};
using Types = testing::Types<double, float>;
TYPED_TEST_SUITE(FitIntegrate, Types);

TYPED_TEST(FitIntegrate, BetweenAnyLimits) {
  using T = TypeParam;
  struct Callbacks {
    bool left, right, inside;
  };
  // None, each one alone, then the three together, so that a part with a callback also lies beside
  // parts that the spline itself must supply.
  const Callbacks callbacks[] = {
      {}, {true, false, false}, {false, true, false}, {false, false, true}, {true, true, true}};
  for (const ExactKind& kind : exactKinds)
    for (const bool uniform : {false, true})
      for (std::int64_t functions : {1, 3}) {
        const ExactSpline<T> spline(kind, uniform, functions);
        const T first = spline.x[0], last = spline.x.back();
        const std::int64_t nx = spline.x.size();
        for (const Callbacks& with : callbacks)
          for (const std::int64_t n : {1, 700})
            for (const std::int64_t hint : {int(DFStorageNoHint), int(DFResultsByFunction)}) {
              // Nothing may be left at -7: a result that was never written, or was written in the
              // other layout, then differs from the expected value.
              std::vector<T> results(n * functions, -7);
              Call<T> call = {.resultHint = hint, .results = results.data(), .own = &functions};
              std::mt19937 random(3);
              for (int i = 0; i < n; ++i) {  // every third limit on a breakpoint or between in quarters
                const auto limit = [&] {
                  // Limits range from one unit before the first breakpoint to almost one unit
                  // after the last, so both outer parts occur. A third of them are rounded to
                  // quarters: 2.37 becomes round(9.48) / 4 = 2.25.
                  const T t = first - 1 + (last - first + 2) * T(random() % 1000) / 1000;
                  return i % 3 ? t : std::round(4 * t) / 4;
                };
                call.from.push_back(limit());
                // Each seventh pair has equal limits, whose integral must come out as nothing
                // unless a callback adds its own value.
                call.to.push_back(i % 7 ? limit() : call.from[i]);
              }
              if (with.left) call.left = integrateOwn;
              if (with.right) call.right = integrateOwn;
              if (with.inside) call.inside = integrateOwn;
              call.services = n == 700 ? &services::shuffled : nullptr;
              ASSERT_EQ(call(spline.task), 0);

              for (std::int64_t j = 0; j < functions; ++j)
                for (std::int64_t i = 0; i < n; ++i) {
                  // The expected value is built for ordered limits and gets its sign at the end,
                  // just as the callbacks see ordered limits.
                  const T low = std::min(call.from[i], call.to[i]), high = std::max(call.from[i], call.to[i]);
                  const std::int64_t lowCell = spline.cell(low), highCell = spline.cell(high);
                  long double value = 0, size = 0;
                  // Adds one of up to three parts: left of the partition, right of it, or inside.
                  // Beside the value it sums up a magnitude, from which the tolerance follows;
                  // 5000 stands in for that of a callback's result.
                  const auto add = [&](bool own, std::int64_t leftCell, T a, std::int64_t rightCell, T b) {
                    const auto part = spline.integral(j, a, b);
                    value += own ? ownIntegral(j, leftCell, a, rightCell, b) : part.value;
                    size += own ? 5000 : part.size;
                  };
                  // Outside the partition both limits of a part lie in the same cell, 0 on the
                  // left and nx on the right. The part ends at the breakpoint, or at the other
                  // limit if that comes first.
                  if (low < first) add(with.left, 0, low, 0, std::min(high, first));
                  if (high > last) add(with.right, nx, std::max(low, last), nx, high);
                  // Skipped when both limits lie on the same outer side. Otherwise the limits are
                  // cut to the partition but the cells are not: a pair that spans everything
                  // reports cells 0 and nx to the callback.
                  if (lowCell < nx && highCell > 0)
                    add(with.inside, lowCell, std::max(low, first), highCell, std::min(high, last));
                  if (call.from[i] > call.to[i]) value = -value;
                  // With 700 pairs and 3 functions, pair 5 of function 2 is at 2 * 700 + 5 = 1405
                  // by function, and at 5 * 3 + 2 = 17 otherwise.
                  const T result = results[hint == DFResultsByFunction ? j * n + i : i * functions + j];
                  // The added 1 keeps some tolerance where the parts are empty or cancel to
                  // nothing.
                  const long double allowed = 8 * std::numeric_limits<T>::epsilon() * (size + 1);
                  // Written as a negated comparison so that a result that is no number fails too;
                  // a plain "greater than" would let it through.
                  if (!(std::fabs(result - value) <= allowed)) {
                    ADD_FAILURE() << kind.name << (uniform ? ", uniform" : "") << ", function " << j
                                  << " from " << call.from[i] << " to " << call.to[i] << ": " << result
                                  << ", not " << value;
                    // Ends the test at the first mismatch, as one wrong cell would otherwise
                    // report hundreds of failures.
                    return;
                  }
                }
            }
      }
}

// A limit within a rounding of a breakpoint may fall into the next piece, even beyond the other limit's.
// Up to 15 pairs go a way of their own.
TYPED_TEST(FitIntegrate, FewGiveTheBitsOfMany) {
  using T = TypeParam;
  for (const ExactKind& kind : exactKinds)
    for (const std::int64_t functions : {1, 3}) {
      const ExactSpline<T> spline(kind, false, functions);
      std::mt19937 random(5);
      const auto limit = [&] {
        // The remainder runs from 0 to 998, so both extremes can occur: exactly one unit before
        // the first and one unit after the last breakpoint, up to rounding.
        return spline.x[0] - 1 + (spline.x.back() - spline.x[0] + 2) * T(random() % 999) / 998;
      };
      // Results by output keep those of one pair together. Only so is the answer for n
      // neighbouring pairs one contiguous slice of the expected values.
      Call<T> many = {.resultHint = DFResultsByOutput};
      for (int i = 0; i < 100; ++i) many.from.push_back(limit()), many.to.push_back(limit());
      std::vector<T> expected(100 * functions);
      many.results = expected.data();
      ASSERT_EQ(many(spline.task), 0);
      // The largest group has 15 pairs, so the last start is 85 and no slice runs past the 100
      // pairs.
      for (int i = 0; i + 15 <= 100; ++i)
        for (const int n : {1, 2, 3, 7, 8, 15}) {
          const std::vector<T> wanted(&expected[i * functions], &expected[i * functions] + n * functions);
          Call<T> few = {.from = {many.from.begin() + i, many.from.begin() + i + n},
                         .to = {many.to.begin() + i, many.to.begin() + i + n},
                         .resultHint = DFResultsByOutput,
                         .count = n};
          std::vector<T> found(n * functions);
          few.results = found.data();
          ASSERT_EQ(few(spline.task), 0);
          ASSERT_EQ(found, wanted) << kind.name << i;
          // The vector grows first, as it must hold n * functions results, and its address is
          // taken after that. The count was set by hand and stays n. Limits must thus be read
          // before results overwrite them: with 3 functions the results of pair 0 already cover
          // the upper limits of pairs 0 to 2.
          few.to.resize(n * functions), few.results = few.to.data();  // in the place of the limits
          ASSERT_EQ(few(spline.task), 0);
          ASSERT_EQ(few.to, wanted) << kind.name << i;
        }
    }
}

// Where a hint calls limits sorted, one that is out of order or no number decides the cells of later ones.
TYPED_TEST(FitIntegrate, FewSortedGiveTheBitsOfMany) {
  using T = TypeParam;
  const T none = std::numeric_limits<T>::quiet_NaN();
  // Limits before, inside and beyond the first pieces and one that is no number. The three loops
  // try each ordered triple, 6 * 6 * 6 = 216, and so also those that break the promise of the
  // hint.
  const T limits[] = {T(-1.7), T(0.3), T(2.9), 5, T(6.3), none};
  for (const ExactKind& kind : exactKinds) {
    const ExactSpline<T> spline(kind, false, 1);
    for (const T a : limits)
      for (const T b : limits)
        for (const T c : limits) {
          T few[3], many[20];
          Call<T> call = {.from = {a, b, c},
                          .to = {c, 2, a},
                          .fromHint = DFSitesSorted,
                          .toHint = DFSitesSorted,
                          .results = few};
          ASSERT_EQ(call(spline.task), 0);
          // Seventeen pairs from 0 to 0 are appended, which takes the call past the 15 pairs of
          // the short way. The first three stay as they were and come first, so the later ones
          // can't change their cells.
          call.from.resize(20), call.to.resize(20), call.results = many;
          ASSERT_EQ(call(spline.task), 0);
          for (int i = 0; i < 3; ++i)
            ASSERT_TRUE(few[i] == many[i] || (std::isnan(few[i]) && std::isnan(many[i])))
                << kind.name << ", " << few[i] << ", not " << many[i] << " from " << a << ", " << b << ", "
                << c << " to " << c << ", 2, " << a;
        }
  }
}

// Each interval is one rounding long, so its integral over a step of height 1 is about 1e-16 at
// most. Were the two limits placed in cells that don't fit together, a whole cell of 0.1 could
// enter, far above the tolerance.
TEST(FitIntegrateSteps, LimitsARoundingApart) {
  const double ends[] = {0, 1}, y[11] = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
  for (const std::int64_t type : {7, 8}) {
    DFTask* task;
    zyn_df_kernel_dNewTask1D(&task, 11, ends, DFPartitionUniform, 1, y, 0, 0);
    zyn_df_kernel_dEditPPSpline1D(task, 0, type, 0, nullptr, 0, nullptr, nullptr, 0);
    for (int i = 1; i <= 10; ++i) {
      double result;
      Call<double> call = {.from = {std::nextafter(i / 10.0, 0)}, .to = {i / 10.0}, .results = &result};
      ASSERT_EQ(call(task), 0);
      EXPECT_NEAR(result, 0, 1e-15) << "type " << type << " below " << i / 10.0;
    }
    zyn_df_kernel_DeleteTask(&task);
  }
}

// Outer pieces without an end have a breakpoint at infinity, or at some number too large to matter.
TYPED_TEST(FitIntegrate, OpenOuterPieces) {
  using T = TypeParam;
  const T y[] = {1, 2, 3, 4};
  for (const T open : {T(1e20), std::numeric_limits<T>::max(), std::numeric_limits<T>::infinity()})
    for (const auto& [order, type] : {std::pair{0, DFSplineLastValue},
                                      {0, DFSplineNextValue},
                                      {2, DFSplineDefault},
                                      {3, DFSplineDefault},
                                      {4, DFSplineDefault},
                                      {5, DFSplineDefault}}) {
      if (order > 0 && open != T(1e20)) continue;  // a polynomial has no value that far
      // The value next is 1 for the kind that takes a piece's value from its right end, else 0. As
      // y rises by 1 per breakpoint, that kind is higher by 1 everywhere.
      const T x[] = {-open, 0, 10, open}, next = type == DFSplineNextValue;
      T c[15] = {}, results[5];
      // Only the constant coefficient of each piece is set, so splines of orders 2 to 5 are the
      // same steps 1, 2 and 3. At order 0 the index is 0 each time, and the steps come from y.
      for (int i = 0; i < 3; ++i) c[i * order] = y[i];
      DFTask* task;
      FitCalls<T>::newTask(&task, 4, x, 0, 1, y, 0, 0);
      FitCalls<T>::editSpline(task, order, type, 0, nullptr, 0, nullptr, c, 0);
      const Call<T> call = {.from = {-3, -3, 20, 25, 5}, .to = {-1, 5, 25, 20, 25}, .results = results};
      EXPECT_EQ(call(task), 0);
      // The steps are 1 up to 0, 2 up to 10 and 3 beyond. From -3 to 5 that is 3 * 1 + 5 * 2 = 13,
      // from 5 to 25 it is 5 * 2 + 15 * 3 = 55. With next values the length of the interval is
      // added: 13 + 8 = 21.
      const T expected[] = {2, 13, 15, -15, 55};
      for (int i = 0; i < 5; ++i)
        EXPECT_EQ(results[i], expected[i] + next * (call.to[i] - call.from[i]))
            << "order " << order << ", type " << type << ", open at " << open << ", from " << call.from[i];
      zyn_df_kernel_DeleteTask(&task);
    }
}

// Beyond the last breakpoint a caller's function may know better than its value.
TEST(FitIntegrateSteps, LastValueIsForTheRightOnly) {
  // The infinite last value would spoil the result if it were used at all, even multiplied by
  // zero.
  const double x[] = {0, 1, 3}, y[] = {5, 7, std::numeric_limits<double>::infinity()};
  std::int64_t functions = 1;
  double result;
  DFTask* task;
  zyn_df_kernel_dNewTask1D(&task, 3, x, 0, 1, y, 0, 0);
  zyn_df_kernel_dEditPPSpline1D(task, 0, DFSplineLastValue, 0, nullptr, 0, nullptr, nullptr, 0);
  Call<double> call = {.from = {0}, .to = {4}, .results = &result, .right = integrateOwn, .own = &functions};
  EXPECT_EQ(call(task), 0);
  // The steps give 5 * 1 + 7 * 2 = 19 up to the last breakpoint. The callback gets the rest, from
  // 3 to 4 with both cells 3, and adds 1 + 48 + 768 = 817.
  EXPECT_EQ(result, 5 + 2 * 7 + ownIntegral(0, 3, 3.0, 3, 4.0));
  zyn_df_kernel_DeleteTask(&task);
}

// Results are the same to the last bit wherever they are computed. So the rarer kinds add piece after piece
// in the type of the task: here 1 is lost beside a large value, which the next one takes away again.
TYPED_TEST(FitIntegrate, AddsPiecesInOrder) {
  using T = TypeParam;
  const T large = sizeof(T) == sizeof(double) ? 0x1p60 : 0x1p30;
  // Added in order, large + 1 is large again, -large leaves 0, and the five ones make 5, where the
  // exact sum is 6. The zeros at both ends let the first nine values and the last nine give the
  // same sum.
  const std::vector<T> x = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9}, pieces = {0, large, 1, -large, 1, 1, 1, 1, 1, 0};
  for (const ExactKind& kind : exactKinds) {
    if (kind.order >= 2 && kind.order <= 4 && !kind.centred()) continue;
    // At order 0 there are no coefficients to fill, but the loop below still writes to c[0], which
    // must exist.
    std::vector<T> c(10 * std::max<std::int64_t>(kind.order, 1));
    for (int p = 0; p < 10; ++p) c[p * kind.order] = pieces[p];
    DFTask* task;
    FitCalls<T>::newTask(&task, 10, x.data(), 0, 1, pieces.data(), 0, 0);
    FitCalls<T>::editSpline(task, kind.order, kind.type, 0, nullptr, 0, nullptr, c.data(), 0);
    T result;
    EXPECT_EQ((Call<T>{.from = {0}, .to = {9}, .results = &result})(task), 0);
    EXPECT_EQ(result, 5) << kind.name;
    zyn_df_kernel_DeleteTask(&task);
  }
}

// Steps on a uniform partition enter in pairs, but not floats, nor values by columns.
TYPED_TEST(FitIntegrate, AddsEvenStepsInPairs) {
  using T = TypeParam;
  const T large = sizeof(T) == sizeof(double) ? 0x1p60 : 0x1p30, ends[] = {0, 6};
  // The exact sum of the first six steps is 3. In order, the first 1 is lost beside large and the
  // result is 2.
  const std::vector<T> y = {0, 1, large, -large, 1, 1, 0};
  for (const std::int64_t layout : {DFStorageRows, DFStorageColumns}) {
    DFTask* task;
    FitCalls<T>::newTask(&task, 7, ends, DFPartitionUniform, 1, y.data(), layout, 0);
    FitCalls<T>::editSpline(task, 0, DFSplineLastValue, 0, nullptr, 0, nullptr, nullptr, 0);
    T result;
    EXPECT_EQ((Call<T>{.from = {0}, .to = {6}, .results = &result})(task), 0);
    // An answer of 1 tells that a second 1 was lost beside a large value, as happens when steps
    // are grouped. Changing the grouping changes this number, and with it the last bits of
    // ordinary results.
    EXPECT_EQ(result, sizeof(T) == sizeof(double) && layout == DFStorageRows ? 1 : 2);
    zyn_df_kernel_DeleteTask(&task);
  }
}

// Cells may be so narrow or wide that the fourth power of their length leaves the range of the type.
TYPED_TEST(FitIntegrate, EvenCellsInAnyUnit) {
  using T = TypeParam;
  constexpr bool isDouble = sizeof(T) == sizeof(double);
  // With doubles the fourth power would be 2^-1080 or 2^1040, with floats 2^-152 or 2^136: too
  // small or too large for the type on either side. The middle exponent is the ordinary case.
  for (const int exponent : isDouble ? std::array{-270, 0, 260} : std::array{-38, 0, 34}) {
    const T h = std::ldexp(T(1), exponent), ends[] = {0, 12 * h};
    T c[48] = {};
    // The coefficient is the inverse cube of h, which still fits the type. Over one cell the cubic
    // integrates to h / 4, so three cells give 0.75 h and twelve give 3 h, exactly, since powers
    // of two don't round.
    for (int i = 0; i < 12; ++i) c[4 * i + 3] = 1 / h / h / h;
    DFTask* task;
    FitCalls<T>::newTask(&task, 13, ends, DFPartitionUniform, 1, c, 0, 0);
    FitCalls<T>::editSpline(task, 4, 0, 0, nullptr, 0, nullptr, c, 0);
    T results[2];
    EXPECT_EQ((Call<T>{.from = {0, 0}, .to = {3 * h, 12 * h}, .results = results})(task), 0);
    EXPECT_EQ(results[0] / h, T(0.75)) << exponent;
    EXPECT_EQ(results[1] / h, 3) << exponent;
    zyn_df_kernel_DeleteTask(&task);
  }
}

// Nor does a cell get lost where a float cannot number them.
TEST(FitIntegrateFloats, MoreCellsThanFloatsCount) {
  // From 2^24 on floats lie 2 apart, so a cell number kept as a float would skip the odd ones. The
  // limits themselves are chosen to be representable.
  constexpr std::int64_t inner = 1 << 24, nx = inner + 33;
  const float ends[] = {0, nx - 1}, from[] = {inner, inner + 2, inner - 3},
              to[] = {inner + 8, inner + 4, inner};
  std::int64_t functions = 1;
  for (const ExactKind& kind : exactKinds) {
    const std::int64_t width = std::max<std::int64_t>(kind.order, 1);
    const std::unique_ptr<float, decltype(&std::free)> c(  // pages that nobody writes cost nothing
        static_cast<float*>(std::calloc(nx * width, sizeof(float))), std::free);
    // Coefficients are 1 just from shortly before the lowest limit on. A cell number that is far
    // too low meets zeros and makes the integral too small.
    for (std::int64_t i = inner - 9; i < nx; ++i) c.get()[i * width] = 1;
    DFTask* task;
    zyn_df_kernel_sNewTask1D(&task, nx, ends, DFPartitionUniform, 1, c.get(), 0, 0);
    zyn_df_kernel_sEditPPSpline1D(task, kind.order, kind.type, 0, nullptr, 0, nullptr, c.get(), 0);
    // Once without and once with a function for the right side. The limits all lie inside the
    // partition, so its presence must not change a result.
    for (const auto right : {decltype(&integrateOwn<float>){}, &integrateOwn<float>}) {
      float results[3];
      Call<float> call = {.from = {from, from + 3},
                          .to = {to, to + 3},
                          .results = results,
                          .right = right,
                          .own = &functions};
      EXPECT_EQ(call(task), 0);
      for (int i = 0; i < 3; ++i) EXPECT_EQ(results[i], to[i] - from[i]) << kind.name << " from " << from[i];
    }
    zyn_df_kernel_DeleteTask(&task);
  }
}

// Over many pieces nothing gets lost, and how many other pairs there are changes no bit: for many, sums of
// pieces are stored. Lengths are whole numbers, so that the integral of a constant is known.
TYPED_TEST(FitIntegrate, OverManyPieces) {
  using T = TypeParam;
  constexpr std::int64_t nx = 300000, pairs = 200;
  std::vector<T> x(nx);
  // Odd breakpoints are shifted by a half, which gives cells of 1.5 and 0.5 in turn and still lets
  // a float hold each breakpoint exactly.
  for (std::int64_t i = 0; i < nx; ++i) x[i] = T(i + i % 2 * T(0.5));
  // A tenth has no exact binary form, so thousands of pieces added carelessly would drift visibly
  // away from the product.
  const T ends[] = {0, nx - 1}, value = T(0.1);
  std::mt19937 random(1);
  for (const ExactKind& kind : exactKinds)
    for (const bool uniform : {false, true}) {
      const std::int64_t width = std::max<std::int64_t>(kind.order, 1);
      std::vector<T> c(nx * width);
      for (std::int64_t i = 0; i < nx; ++i) c[i * width] = value;
      DFTask* task;
      FitCalls<T>::newTask(&task, nx, uniform ? ends : x.data(), uniform ? DFPartitionUniform : 0, 1,
                           c.data(), 0, 0);
      FitCalls<T>::editSpline(task, kind.order, kind.type, 0, nullptr, 0, nullptr, c.data(), 0);
      std::vector<T> together(pairs);
      Call<T> call = {.results = together.data()};
      for (int i = 0; i < pairs; ++i)
        call.from.push_back(T(random() % nx)), call.to.push_back(T(random() % nx));
      // One pair spans the whole range, where the most pieces are added; the others start and end
      // at random whole numbers, often in reversed order.
      call.from[0] = 0, call.to[0] = nx - 1;
      ASSERT_EQ(call(task), 0);
      // Checks pairs 0 to 10, then 60, 110 and 160, as computing a long pair alone is slow.
      for (int i = 0; i < pairs; i += i < 10 ? 1 : 50) {
        T alone;
        ASSERT_EQ((Call<T>{.from = {call.from[i]}, .to = {call.to[i]}, .results = &alone})(task), 0);
        EXPECT_EQ(alone, together[i]) << kind.name << (uniform ? ", uniform" : "");
        // The product uses the rounded value of the type, not 0.1 itself. For equal limits it is 0
        // and so is the tolerance, so the integral must then be exactly 0.
        const double expected = double(value) * (double(call.to[i]) - call.from[i]);
        EXPECT_NEAR(alone, expected, 8 * std::numeric_limits<T>::epsilon() * std::fabs(expected))
            << kind.name << (uniform ? ", uniform" : "");
      }
      zyn_df_kernel_DeleteTask(&task);
    }
}

// ---- Peaks ----

TYPED_TEST(FitIntegrate, AroundTwoPeaks) {
  using T = TypeParam;
  constexpr int nx = 100;
  std::vector<T> x(nx), y(nx, 0), c(2 * nx);
  // Pieces rise with slope 1 from i % 5, which makes a sawtooth that climbs from 0 to 5 and falls
  // back at multiples of five. Taking a wrong piece therefore shows in the sum.
  for (int i = 0; i < nx; ++i) x[i] = T(i), c[2 * i] = T(i % 5), c[2 * i + 1] = 1;
  const T ends[] = {0, nx - 1};
  // Guesses at where the limits gather: apart, swapped, close together, outside the partition, or
  // no number at all. They may affect how the work is done but not the results.
  const struct {
    T left, right;
  } peaks[] = {{20, 80}, {80, 20}, {0, 100}, {50, 54}, {50, 55}, {2, 99}, {-5, 1e9}, {std::nanf(""), 50},
               {3, 1e30}};
  for (const bool uniform : {false, true})
    for (const auto& peak : peaks) {
      DFTask* task;
      FitCalls<T>::newTask(&task, nx, uniform ? ends : x.data(), uniform ? DFPartitionUniform : 0, 1,
                           y.data(), 0, 0);
      FitCalls<T>::editSpline(task, 2, 0, 0, nullptr, 0, nullptr, c.data(), 0);
      const T left[] = {0, 1, 0, 0, peak.left}, right[] = {0, 1, 0, 0, peak.right};
      std::vector<T> results, plain;
      Call<T> call;
      call.fromHint = call.toHint = DFSitesSorted;  // so that nobody checks the peaks
      // Limits begin before the partition and end behind it. The lower ones come out ascending
      // from the outer loop, but the upper ones don't and are sorted afterwards, as the hint
      // promises.
      for (int a = -1; a <= nx; a += 3)
        for (int b = a; b <= nx; b += 4) call.from.push_back(T(a)), call.to.push_back(T(b) + T(0.5));
      std::sort(call.to.begin(), call.to.end());
      results.resize(call.from.size()), plain.resize(call.from.size());
      call.results = plain.data();
      // First without the guesses, as the reference for the call that has them.
      ASSERT_EQ(call(task), 0);
      call.fromData = left, call.toData = right, call.results = results.data();
      ASSERT_EQ(call(task), 0);
      for (std::size_t i = 0; i < results.size(); ++i)
        ASSERT_NEAR(results[i], plain[i], 1000 * std::numeric_limits<T>::epsilon())
            << "from " << call.from[i] << " to " << call.to[i] << ", peaks " << peak.left << " and "
            << peak.right;
      zyn_df_kernel_DeleteTask(&task);
    }
}

// ---- Refusals, failures, threads ----

TEST(FitIntegrateStatus, Refusals) {
  const double x[] = {0, 1, 2}, y[] = {1, 2, 3}, badHint[] = {0, 2, 0, 0, 0};
  double c[20] = {}, results[2];
  // Each row changes little against the accepted first one, so that a refusal has one cause. The
  // last row shows that steps need no coefficients, whereas the cubic before it is refused without
  // them.
  const struct {
    std::int64_t order, type, resultHint;
    bool coefficients;
    const double* dataHint;
    int status;
  } cases[] = {
      {4, 0, 16, true, nullptr, 0},
      {4, 0, 128, true, nullptr, 0},
      {4, 0, 256, true, nullptr, DFStatusBadIntegralHint},
      {3, 2, 16, true, nullptr, DFStatusBadType},
      {0, 6, 16, true, nullptr, DFStatusBadType},
      {0, 5, 16, true, nullptr, DFStatusBadType},
      {4, 0, 16, true, badHint, DFStatusBadDataHint},
      {4, 0, 16, false, nullptr, DFStatusNoCoeffs},
      {0, 7, 16, false, nullptr, 0},
  };
  for (const auto& k : cases) {
    DFTask* task;
    zyn_df_kernel_dNewTask1D(&task, 3, x, 0, 1, y, 0, 0);
    zyn_df_kernel_dEditPPSpline1D(task, k.order, k.type, 0, nullptr, 0, nullptr, k.coefficients ? c : nullptr,
                                  0);
    Call<double> call = {
        .from = {0, 1}, .to = {1, 2}, .resultHint = k.resultHint, .toData = k.dataHint, .results = results};
    EXPECT_EQ(call(task), k.status) << "order " << k.order << ", type " << k.type;
    zyn_df_kernel_DeleteTask(&task);
  }
  EXPECT_EQ((Call<double>{.from = {1}, .to = {1}, .results = results})(nullptr), DFStatusNoTask);
}

// The last breakpoint of a uniform partition has a rounding, here down from 1.
TEST(FitIntegrateSteps, CallbacksGetLimitsInOrder) {
  // The step is 0.3, and 0.1 + 3 * 0.3 falls just short of 1. The limit 1 thus lies beyond the
  // last breakpoint as computed, though it equals the given end.
  const double ends[] = {0.1, 1}, y[4] = {};
  std::int64_t functions = 1;
  double result;
  DFTask* task;
  zyn_df_kernel_dNewTask1D(&task, 4, ends, DFPartitionUniform, 1, y, 0, 0);
  zyn_df_kernel_dEditPPSpline1D(task, 0, DFSplineLastValue, 0, nullptr, 0, nullptr, nullptr, 0);
  Call<double> call = {.from = {1}, .to = {2}, .results = &result, .own = &functions};
  call.left = call.right = call.inside = integrateOwn;  // which looks at the order
  EXPECT_EQ(call(task), 0);
  zyn_df_kernel_DeleteTask(&task);
}

// A spline that only the caller knows: nothing of the task but its partition is read.
TEST(FitIntegrateStatus, CallersAlone) {
  const double x[] = {0, 1, 2};
  std::int64_t functions = 1;
  double result;
  DFTask* task;
  zyn_df_kernel_dNewTask1D(&task, 3, x, 0, 0, nullptr, 0, 0);
  Call<double> call = {.from = {1}, .to = {0.5}, .results = &result, .own = &functions};
  call.left = call.right = call.inside = integrateOwn;
  EXPECT_EQ(call(task), 0);
  // The callback sees the limits in order, 0.5 in cell 1 and 1 in cell 2, since a breakpoint
  // belongs to the cell that it opens. It returns 0.5 + 16 + 512 = 528.5, and the reversed pair
  // turns the sign.
  EXPECT_EQ(result, -ownIntegral(0, 1, 0.5, 2, 1.0));
  zyn_df_kernel_DeleteTask(&task);
}

// Fails for pairs that start at 2 with the status that own points to. The result is written even
// then, so a test can tell whether it was passed on.
int failAt2(const std::int64_t*, const std::int64_t*, const double* a, const std::int64_t*, const double*,
            double* results, void* status, void*) {
  results[0] = 5;
  return *a == 2 ? *static_cast<int*>(status) : 0;
}

TEST(FitIntegrateStatus, OfCallbacks) {
  const ExactSpline<double> spline(exactKinds[0], false, 1);
  for (int status : {-7, 7}) {
    std::vector<double> results(400, -1);
    Call<double> call = {.from = std::vector<double>(400, 1),
                         .to = std::vector<double>(400, 4),
                         .results = results.data(),
                         .inside = failAt2,
                         .own = &status};
    // Pairs go in blocks of 128, so pair 300 is in the third, 256 to 383. A negative status ends
    // the call and leaves that whole block at -1, while a positive one lets it be stored and the
    // work go on.
    call.from[300] = 2;
    EXPECT_EQ(call(spline.task), status == -7 ? -7 : 0);  // only the last block's last answer is returned
    EXPECT_EQ(results[255], 5);
    EXPECT_EQ(results[256], status == -7 ? -1 : 5);
    // Now the last block, 384 to 399, fails too. With 7 its answer is the one returned; with -7
    // the third block still decides.
    call.from[399] = 2;
    EXPECT_EQ(call(spline.task), status);
  }
}

#ifndef __SANITIZE_ADDRESS__  // which needs memory itself
// Memory that runs out after the first block does not leave half of the results: none is needed any more.
struct Hoard {
  int calls = 0;
  std::vector<void*> blocks;
};
// Puts each limit into cell 1 and declares the cells final, so no other search follows. On its
// third call it uses up the memory of the process.
int findAndHoard(const std::int64_t* n, const double*, std::int64_t* cells, std::int32_t*, void* p, void*) {
  std::fill_n(cells, *n, 1);
  Hoard& hoard = *static_cast<Hoard*>(p);
  // The search is asked twice per block, for lower and upper limits, so the third call opens the
  // second block.
  if (++hoard.calls == 3) {
    rlimit none;
    getrlimit(RLIMIT_AS, &none);
    // Only the soft limit falls, which lets the test raise it again. The loop below then takes
    // what the allocator still has in hand, from 16 MiB blocks down to 16 KiB.
    none.rlim_cur = 0;
    setrlimit(RLIMIT_AS, &none);
    for (std::size_t size = 1 << 24; size >= 1 << 14; size /= 2)
      while (void* const block = std::malloc(size)) hoard.blocks.push_back(block);
  }
  return DFSearchAllFinal;
}
// Reports success without writing anything, since this test looks at the status and the number of
// searches and not at values.
int leaveOut(const std::int64_t*, const std::int64_t*, const double*, const std::int64_t*, const double*,
             double*, void*, void*) {
  return 0;
}

TEST(FitIntegrateStatus, MemoryIsTakenOnce) {
  const double x[] = {0, 1, 2};
  // With 3000 functions the results of one block of 128 pairs take about 3 MB, far more than the
  // smallest size hoarded, so a new request for them would fail.
  constexpr std::int64_t functions = 3000, pairs = 300;
  std::vector<double> results(pairs * functions);
  DFTask* task;
  zyn_df_kernel_dNewTask1D(&task, 3, x, 0, 0, nullptr, 0, 0);
  zyn_df_kernel_iEditVal(task, DFParamNy, functions);
  Hoard hoard;
  // Reserved ahead, because the vector must not grow while memory is used up.
  hoard.blocks.reserve(100'000);
  Call<double> call = {.from = std::vector<double>(pairs),
                       .to = std::vector<double>(pairs, 1),
                       .results = results.data(),
                       .search = findAndHoard,
                       .searchParams = &hoard};
  call.left = call.right = call.inside = leaveOut;
  rlimit before;
  getrlimit(RLIMIT_AS, &before);
  const int status = call(task);
  // Memory comes back before anything else happens, as the checks below may allocate.
  setrlimit(RLIMIT_AS, &before);
  for (void* const block : hoard.blocks) std::free(block);
  EXPECT_EQ(status, DFStatusOk);
  // Three blocks of 128, 128 and 44 pairs with two searches each; fewer would mean that the work
  // stopped early.
  EXPECT_EQ(hoard.calls, 6);
  zyn_df_kernel_DeleteTask(&task);
}
#endif

// Records the number of limits, negative for the side marked 0 and positive for the other.
// Clearing the final marks leaves the cells to the library's own search.
int markSides(const std::int64_t* n, const double*, std::int64_t*, std::int32_t* final, void* p, void* side) {
  static_cast<std::vector<std::int64_t>*>(p)->push_back(*static_cast<std::int32_t*>(side) ? *n : -*n);
  std::fill_n(final, *n, 0);
  return 0;
}

TEST(FitIntegrateSearch, ByTheCaller) {
  const ExactSpline<double> spline(exactKinds[2], true, 1);
  std::vector<std::int64_t> asked;
  std::vector<double> results(150);
  Call<double> call = {.from = std::vector<double>(150, 0.5),
                       .to = std::vector<double>(150, 2.25),
                       .results = results.data(),
                       .search = markSides,
                       .searchParams = &asked};
  EXPECT_EQ(call(spline.task), 0);
  // The 150 pairs make blocks of 128 and 22, and within each the lower limits are asked about
  // first.
  EXPECT_EQ(asked, (std::vector<std::int64_t>{-128, 128, -22, 22}));
  EXPECT_NEAR(results[149], spline.integral(0, 0.5, 2.25).value, 1e-12);
}

// The second one is the first plus the step, which may miss the one that was given by a rounding.
TEST(FitIntegrate, FewBetweenEvenLimits) {
  const ExactSpline<double> spline(exactKinds[2], false, 1);
  for (const std::int64_t count : {1, 2})
    for (const std::int64_t fromHint : {0, int{DFSitesUniform}})
      for (const std::int64_t toHint : {0, int{DFSitesUniform}}) {
        // Both arrays start at zero, so with a count of 1 the untouched second entries compare
        // equal.
        double even[2] = {}, listed[2] = {};
        Call<double> call = {.from = {1, 0.1}, .to = {4, 0.1}, .count = count};
        call.fromHint = fromHint, call.toHint = toHint, call.results = even;
        EXPECT_EQ(call(spline.task), 0);
        // Repeats the library's arithmetic: first limit plus step, with its roundings, in place of
        // the given 0.1. The results must then agree to the last bit.
        if (fromHint) call.from[1] = 1 + (0.1 - 1);
        if (toHint) call.to[1] = 4 + (0.1 - 4);
        call.fromHint = call.toHint = 0, call.results = listed;
        EXPECT_EQ(call(spline.task), 0);
        for (int i = 0; i < 2; ++i)
          EXPECT_EQ(even[i], listed[i]) << count << " " << fromHint << " " << toHint;
      }
}

TEST(FitIntegrateThreads, SharesOfTheWork) {
  const ExactSpline<double> spline(exactKinds[2], false, 1);
  // The number of threads is shared with other tests, so it is put back at the end.
  const std::int64_t usual = services::threads;
  // Each row lists the parallel loops expected, as tasks and threads. Too few pairs or a single
  // thread give none; with sorted upper limits 639 pairs stay with the caller and 640 are shared
  // out.
  const struct {
    std::int64_t n, threads, hint;
    std::vector<services::Call> calls;
  } cases[] = {
      {255, 4, 0, {}},
      {5000, 1, 0, {}},
      {1000, 4, 0, {{7, 4}}},
      {5000, 4, 0, {{4, 4}, {7, 4}}},
      {4100, 4, 0, {{4, 4}, {0, 0}}},
      {639, 4, DFSitesSorted, {}},
      {640, 4, DFSitesSorted, {{5, 4}}},
  };
  for (const auto& c : cases) {
    std::vector<double> results(c.n);
    services::threads = c.threads;
    services::calls.clear();
    // The two lower limits are the ends of an even row from 0 to 1, so limit i is i / (n - 1) and
    // the count must be given. Upper limits are all 2, which also satisfies the sorted hint.
    Call<double> call = {.from = {0, 1},
                         .to = std::vector<double>(c.n, 2),
                         .fromHint = DFSitesUniform,
                         .toHint = c.hint,
                         .count = c.n,
                         .results = results.data(),
                         .services = &services::shuffled};
    EXPECT_EQ(call(spline.task), 0);
    // The sizes must agree before the loop below may index both lists.
    ASSERT_EQ(services::calls.size(), c.calls.size()) << c.n;
    for (std::size_t i = 0; i < c.calls.size(); ++i) {
      EXPECT_EQ(services::calls[i].tasks, c.calls[i].tasks);
      EXPECT_EQ(services::calls[i].threads, c.calls[i].threads);
    }
    for (std::int64_t i = 0; i < c.n; i += 37)
      EXPECT_NEAR(results[i], spline.integral(0, double(i) / double(c.n - 1), 2).value, 1e-12);
  }
  services::threads = usual;
}

}  // namespace
