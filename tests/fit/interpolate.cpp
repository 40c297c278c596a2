// Values and derivatives of exact splines, in every layout, with and without functions of the caller's.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "tests/support/exact_spline.hpp"
#include "tests/support/threading.hpp"

namespace {

// A test names only the fields it cares about in a designated initializer and calls the object
// with a task. The call is const, so the same object can be changed and used again, as the tests
// of cells do.
template <class T>
struct Call {  // the arguments, most of which a test leaves alone
  // The sites themselves, or just the two ends of the range when siteHint is DFSitesUniform; count
  // then says how many sites lie between them.
  std::vector<T> t = {};
  std::int64_t type = 0, siteHint = 0, resultHint = DFResultsByFunction;
  std::vector<std::int32_t> orders = {};
  // Negative means t.size(). It must be set whenever t holds something other than one element for
  // each site, such as two ends for 897 even sites.
  std::int64_t count = -1;  // of the sites, when they are evenly spaced
  const T* dataHint = nullptr;
  T* results = nullptr;
  void* cells = nullptr;
  using Own = int(const std::int64_t*, const std::int64_t*, const T*, T*, void*, void*);
  Own *left = nullptr, *right = nullptr, *inside = nullptr;
  // One pointer serves left, right and inside alike, so callbacks used in the same call share one
  // object.
  void* own = nullptr;
  int (*search)(const std::int64_t*, const T*, std::int64_t*, std::int32_t*, void*, void*) = nullptr;
  void* searchParams = nullptr;
  const zyn_threading* services = nullptr;

  int operator()(const DFTask* task) const {
    const CleanRegisters registers;
    return FitCalls<T>::interpolate(task, type, 0, count < 0 ? t.size() : count, t.data(), siteHint,
                                    orders.size(), orders.data(), dataHint, results, resultHint, cells, left,
                                    own, right, own, inside, own, search, searchParams, services);
  }
};

// A function of the caller's that tells by its results how it was called.
struct Own {
  // These must agree with the task and with the number of orders asked for: call() writes n *
  // functions * outputs results and has no other way to know where to stop.
  std::int64_t functions, outputs;
  template <class T>
  static T result(std::int64_t j, std::int64_t k, std::int64_t piece, T t) {
    // Function, output, piece and site each leave their mark. Function 1, output 0, piece 2 at
    // 0.25 gives -2000 - 0 - 20 - 0.25 = -2020.25, so a mixed-up argument changes the number. The
    // + 1 keeps function 0 from vanishing.
    return -1000 * T(j + 1) - 100 * T(k) - 10 * T(piece) - t;
  }
  template <class T>
  static int call(const std::int64_t* n, const std::int64_t* pieces, const T* t, T* results, void* p, void*) {
    const Own& own = *static_cast<Own*>(p);
    // The callback fills its results by function, then site, then output, whatever layout the
    // caller of the library chose. For the other layouts the library has to move them to their
    // places, which ExactValues checks.
    for (std::int64_t j = 0; j < own.functions; ++j)
      for (std::int64_t i = 0; i < *n; ++i)
        for (std::int64_t k = 0; k < own.outputs; ++k) *results++ = result(j, k, pieces[i], t[i]);
    return 0;
  }
};

template <class T>
class FitInterpolate : public testing::Test {};
using Types = testing::Types<double, float>;
TYPED_TEST_SUITE(FitInterpolate, Types);

// Runs each combination of spline, request, callbacks, site count and layout, and compares each
// result either with the exact spline or with what Own returns for the same function, output,
// piece and site.
TYPED_TEST(FitInterpolate, ExactValues) {
  using T = TypeParam;
  // The k-th element asks for derivative k, with 0 being the value. An empty request means the
  // value alone, which is why wanted falls back to {0} below.
  const std::vector<std::int32_t> requests[] = {{},     {1},          {1, 1},
                                                {0, 1}, {1, 0, 1, 1}, {1, 1, 1, 1, 1, 1, 1, 1}};
  struct Callbacks {
    bool left, right, inside;
  };
  const Callbacks callbacks[] = {
      {}, {true, false, false}, {false, true, false}, {false, false, true}, {true, true, true}};
  for (const ExactKind& kind : exactKinds)
    for (const bool uniform : {false, true})
      for (const std::int64_t functions : {1, 3, 15}) {
        const ExactSpline<T> spline(kind, uniform, functions);
        for (const std::vector<std::int32_t>& orders : requests)
          for (const Callbacks& with : callbacks)
            for (const std::int64_t n : {1, 20, 100, 1030})
              for (const std::int64_t layout :
                   {DFResultsByFunction, DFResultsByOutput, DFResultsBySite, DFResultsBySiteOutput}) {
                // Drops only 15 functions at 1030 sites, which would be 15450 values; 3 functions
                // at 1030 sites make 3090 and stay in.
                if (functions * n > 4000) continue;
                std::vector<int> wanted;
                for (std::size_t k = 0; k < orders.size(); ++k)
                  if (orders[k]) wanted.push_back(k);
                if (wanted.empty()) wanted = {0};
                const std::int64_t outputs = wanted.size();
                Own own = {functions, outputs};
                // A result that the call leaves out keeps 0.125, and the comparison then meets
                // this instead of the expected number.
                std::vector<T> results(n * functions * outputs, T(0.125));
                Call<T> call = {
                    .resultHint = layout, .orders = orders, .results = results.data(), .own = &own};
                // The step of 7 scatters the sites so that they do not ascend. For a partition
                // from -1 to 5 the modulus is 4 * 8 = 32, so the sites lie between -2 and 5.75,
                // and as 7 and 32 have no common factor, 32 sites in a row visit each quarter
                // once.
                for (int i = 0; i < n; ++i)  // in quarters, over both ends
                  call.t.push_back(spline.x[0] - 1 +
                                   T(i * 7 % int(4 * (spline.x.back() - spline.x[0] + 2))) / 4);
                if (with.left) call.left = Own::call;
                if (with.right) call.right = Own::call;
                if (with.inside) call.inside = Own::call;
                // 1 and 1030 sites run with the shuffled services, 20 and 100 without services of
                // the test's.
                call.services = n % 4 ? &services::shuffled : nullptr;
                ASSERT_EQ(call(spline.task), 0);

                int wrong = 0;
                for (std::int64_t j = 0; j < functions; ++j)
                  for (std::int64_t i = 0; i < n; ++i)
                    for (std::int64_t k = 0; k < outputs; ++k) {
                      // Where function j, site i and output k belong. With n = 20, 3 functions and
                      // 2 outputs, j = 1, i = 2, k = 1 is found at (20 + 2) * 2 + 1 = 45 by
                      // function, 3 * 20 + 2 = 62 by output, 7 * 2 + 1 = 15 by site and 5 * 3 + 1
                      // = 16 by site and output.
                      const std::int64_t at = layout == DFResultsByFunction ? (j * n + i) * outputs + k
                                              : layout == DFResultsByOutput ? (j * outputs + k) * n + i
                                              : layout == DFResultsBySite ? (i * functions + j) * outputs + k
                                                                          : (i * outputs + k) * functions + j;
                      const T t = call.t[i];
                      // Both ends count as inside: a site equal to the first or last breakpoint
                      // goes to the inside callback, not to the left or right one.
                      const bool callers = t < spline.x[0]       ? with.left
                                           : t > spline.x.back() ? with.right
                                                                 : with.inside;
                      const T expected =
                          callers ? Own::result(j, k, spline.piece(t), t) : spline(j, t, wanted[k]);
                      // The comparison is exact, without a tolerance. Only the first wrong result
                      // of a combination is reported, and the return below then ends the test, so
                      // one mistake does not print thousands of lines.
                      if (results[at] != expected && ++wrong == 1)
                        ADD_FAILURE()
                            << kind.name << (uniform ? ", uniform, " : ", ") << n << " sites, layout "
                            << layout << ", derivative " << wanted[k] << " of function " << j << " at " << t
                            << (callers ? " by callback" : "") << ": " << results[at] << ", not " << expected;
                    }
                if (wrong) return;
              }
      }
}

// Whatever is not 0 asks for an order, also when the elements add up to less than their number.
TEST(FitInterpolateOrders, OddRequests) {
  const ExactSpline<double> spline(exactKinds[2], false, 1);
  double results[5] = {0, 0, 0, 0, -7};
  // Two elements are not 0 although they add up to 1, so each site gets two results: the value and
  // the second derivative. The order is value at 1, second derivative at 1, value at 2, second
  // derivative at 2, and the fifth element has to keep its -7.
  Call<double> call = {.t = {1, 2}, .orders = {-1, 0, 2}, .results = results};
  ASSERT_EQ(call(spline.task), 0);
  EXPECT_EQ(results[1], spline(0, 1, 2));
  EXPECT_EQ(results[2], spline(0, 2, 0));
  EXPECT_EQ(results[4], -7);
}

TEST(FitInterpolateOrders, WideIntegers) {
  const ExactSpline<double> spline(exactKinds[2], false, 1, 1);
  // The orders are 64 bits wide here, as the spline is made with its last argument set. Read as
  // 32-bit integers, the first two elements would both be halves of the leading 0, and the
  // derivative would not be asked for.
  const std::int64_t orders[] = {0, 1};
  for (const int n : {1, 2}) {
    double t[] = {1, 2}, results[2];
    ASSERT_EQ(zyn_df_kernel_dDFInterpolate1D(spline.task, 0, 0, n, t, 0, 2, orders, nullptr, results, 0,
                                             nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                             nullptr, nullptr, nullptr),
              0);
    // Site number n - 1 is t = n, so the last result written is the first derivative at n.
    EXPECT_EQ(results[n - 1], spline(0, n, 1));
  }
}

// ---- Cells ----

TEST(FitInterpolateCells, ReturnedAndGiven) {
  for (const bool wide : {false, true})
    for (const bool callbacks : {false, true})
      for (const std::int64_t siteHint : {0, int(DFSitesSorted)}) {
        const ExactSpline<double> spline(exactKinds[2], false, 1, wide);
        Call<double> call;
        std::vector<std::int64_t> expected;
        for (int i = 0; i < 700; ++i) {
          // With the sorted hint the sites climb by 0.01. Without it the offset is multiplied by
          // 0, 1 or 2 in turn, so every third site falls back to the start and the largest offset
          // is 0.01 * 698 * 2 = 13.96.
          call.t.push_back(spline.x[0] - 1 + 0.01 * i * (siteHint ? 1 : i % 3));
          expected.push_back(spline.cell(call.t[i]));
        }
        std::vector<double> results(700), again(700);
        std::vector<std::int64_t> cells(700);
        std::vector<std::int32_t> narrow(700);
        // The buffer must have the integer width of the task: 64 bits for a wide one, 32 bits
        // otherwise. The narrow cells are copied to the wide vector only for the comparison.
        call.cells = wide ? (void*)cells.data() : narrow.data();
        call.type = DFInterpReturnCells, call.siteHint = siteHint, call.results = results.data();
        call.services = &services::shuffled;
        Own own = {1, 1};
        if (callbacks) call.left = Own::call, call.own = &own;
        ASSERT_EQ(call(spline.task), 0);
        if (!wide) cells.assign(narrow.begin(), narrow.end());
        EXPECT_EQ(cells, expected);

        // The cells written by the first call are still in the buffer and are now its input. The
        // results must be the same, also for the sites that went to the left callback.
        call.type = DFInterpGivenCells, call.results = again.data();
        ASSERT_EQ(call(spline.task), 0);
        EXPECT_EQ(again, results);
      }
}

TEST(FitInterpolateCells, GivenOnesChooseThePiece) {
  const ExactSpline<double> spline(exactKinds[0], false, 1);  // x = -1, 0, 0.5, ...
  // Cell c means piece c - 1, whether or not the site lies there. Site -1 with cell 2 is therefore
  // worked with piece 1, beyond that piece's own ends, and -5 and 99 are brought to the first and
  // last pieces, 0 and 5.
  std::int32_t cells[] = {2, 3, -5, 99};
  double results[4];
  Call<double> call = {.t = {-1, 0, 1, 1}, .type = DFInterpGivenCells, .results = results, .cells = cells};
  ASSERT_EQ(call(spline.task), 0);
  // Each piece has two coefficients, the constant first, taken about the left breakpoint of the
  // piece.
  const auto line = [&](int piece, double t) {
    return spline.c[2 * piece] + spline.c[2 * piece + 1] * (t - spline.x[piece]);
  };
  EXPECT_EQ(results[0], line(1, -1));
  EXPECT_EQ(results[1], line(2, 0));
  EXPECT_EQ(results[2], line(0, 1));  // no such cells: the nearest piece
  EXPECT_EQ(results[3], line(5, 1));
}

// On a uniform partition rounding may find the cell of a site just below the right end outside.
TEST(FitInterpolateCells, JustBelowTheRightEnd) {
  // The partition is a single piece from 0.1 to 1, and t is the largest double below its right
  // end. Its place is cell 1, and cell 2 would mean right of the partition.
  const double ends[] = {0.1, 0.1 + 0.9}, t = std::nextafter(ends[1], 0);
  const auto notReached = [](const std::int64_t*, const std::int64_t*, const double*, double*, void*, void*) {
    ADD_FAILURE() << "the site lies inside";
    return 0;
  };
  for (const bool step : {false, true}) {
    std::vector<double> c = {3, 2};
    DFTask* task;
    zyn_df_kernel_dNewTask1D(&task, 2, ends, DFPartitionUniform, 1, c.data(), 0, 0);
    zyn_df_kernel_dEditPPSpline1D(task, step ? 0 : 2, step ? 7 : 0, 0, nullptr, 0, nullptr, c.data(), 0);
    std::int32_t cells[2];
    double results[2];
    Call<double> call = {
        .t = {t, t}, .type = DFInterpReturnCells, .results = results, .cells = cells, .right = notReached};
    ASSERT_EQ(call(task), 0);
    // The returned cell may say right of the end, but the value still has to come from the piece
    // and the right callback must stay untouched.
    EXPECT_EQ(cells[0], 2);  // as found
    EXPECT_EQ(results[0], step ? 3 : 3 + 2 * (t - ends[0]));
    zyn_df_kernel_DeleteTask(&task);
  }
}

// Sites whose cell is not what their place says: the value of which breakpoint they get.
TEST(FitInterpolateCells, OfStepsAndLookUps) {
  const double nan = std::numeric_limits<double>::quiet_NaN(), peakAtEnd[] = {0, DFDataHintPeak, 0, 0, 7};
  // The expected index shows which rule wins. Site 0.25 lies between breakpoints 1 and 2, yet with
  // cell 4 it gets value 4, or 3 once there is a callback. The left callback matters although no
  // site lies left of the partition: it also moves the right end with cell 2 from value 2 to value
  // 6.
  const struct {
    std::int64_t type;
    bool uniform, callback;
    std::int64_t n;
    double t;
    std::int32_t given;  // a cell, or 0
    const double* dataHint;
    int index;
  } cases[] = {
      {7, false, false, 2, nan, 0, peakAtEnd, 5},
      {7, false, false, 32, nan, 0, peakAtEnd, 6},
      {7, false, false, 2, 5, 2, nullptr, 2},
      {7, false, true, 2, 5, 2, nullptr, 6},  // the right end belongs to the last breakpoint
      {8, false, false, 2, nan, 2, nullptr, 2},
      {8, false, false, 2, 0.25, 4, nullptr, 4},
      {8, false, true, 2, 0.25, 4, nullptr, 3},
      {6, true, false, 2, nan, 3, nullptr, 2},
  };
  for (const auto& c : cases) {
    const ExactSpline<double> spline({"values", 0, c.type}, c.uniform, 1);
    std::vector<double> results(c.n);
    std::vector<std::int32_t> cells(c.n, c.given);
    Own own = {1, 1};
    Call<double> call = {.t = std::vector<double>(c.n, c.t),
                         .type = c.given ? DFInterpGivenCells : 0,
                         .dataHint = c.dataHint,
                         .results = results.data(),
                         .cells = cells.data(),
                         .left = c.callback ? Own::call<double> : nullptr,
                         .own = &own};
    EXPECT_EQ(call(spline.task), 0);
    EXPECT_EQ(results[0], spline.y[c.index]) << "type " << c.type << " at " << c.t << ", cell " << c.given;
  }
}

// ---- Look-ups ----

TYPED_TEST(FitInterpolate, LookUp) {
  using T = TypeParam;
  const ExactKind lookup = {"look-up", 0, 6};
  // How far a site may be from a breakpoint of a uniform partition and still be found. The cases
  // try half of it, which must succeed, and twice it, which must not.
  const T reach = sizeof(T) == sizeof(double) ? 0x1p-40 : 0x1p-12;
  // A site that is not found outranks a bad request: {1, 1} at breakpoint 2 reports the outputs,
  // but at 3, which is no breakpoint, the missing site. On a uniform partition the reach extends
  // past the right end, 4 + reach / 2, but not past the left one.
  const struct {
    bool uniform;
    T t;
    std::vector<std::int32_t> orders;
    int status;
    int index;
  } cases[] = {
      {false, -1, {}, 0, 0},
      {false, 2, {}, 0, 3},
      {false, 5, {1}, 0, 6},
      {false, T(0.25), {}, DFStatusSiteNotFound, 0},
      {false, -2, {}, DFStatusSiteNotFound, 0},
      {false, 6, {}, DFStatusSiteNotFound, 0},
      {false, std::numeric_limits<T>::quiet_NaN(), {}, DFStatusSiteNotFound, 0},
      {false, 2, {1, 1}, DFStatusLookupOutputs, 0},
      {false, 2, {0, 1}, DFStatusLookupValue, 0},
      {false, 3, {1, 1}, DFStatusSiteNotFound, 0},
      {true, T(1.5), {}, 0, 3},
      {true, T(1.5) + reach / 2, {}, 0, 3},
      {true, T(1.5) - reach / 2, {}, 0, 3},
      {true, T(1.5) + 2 * reach, {}, DFStatusSiteNotFound, 0},
      {true, 4 + reach / 2, {}, 0, 8},
      {true, -reach / 2, {}, DFStatusSiteNotFound, 0},
  };
  for (const auto& c : cases)
    for (const int n : {2, 40}) {
      const ExactSpline<T> spline(lookup, c.uniform, 1);
      std::vector<T> results(2 * n, -1);
      // The other sites sit on breakpoint 1 and are found, so the status comes from the second
      // site or from the orders.
      Call<T> call = {.t = std::vector<T>(n, spline.x[1]), .orders = c.orders, .results = results.data()};
      call.t[1] = c.t;
      EXPECT_EQ(call(spline.task), c.status) << "at " << c.t;
      // After a failure the element must be 0, not the -1 it was filled with.
      EXPECT_EQ(results[1], c.status ? 0 : spline.y[c.index]);
    }
}

// Breakpoints closer than the tolerance: the nearest one counts, not the one before.
TEST(FitInterpolateLookUp, FineUniformPartition) {
  // The breakpoints are 1 / 5000 = 0.0002 apart, less than the float tolerance of 2^-12, about
  // 0.00024, so a site is within reach of its neighbours too. As y[i] = i, a wrong choice shows as
  // a wrong index.
  constexpr int nx = 5001;
  const float ends[] = {0, 1};
  std::vector<float> y(nx), results(nx);
  Call<float> call = {.results = results.data()};
  for (int i = 0; i < nx; ++i) y[i] = float(i), call.t.push_back(float(i) / (nx - 1));
  DFTask* task;
  zyn_df_kernel_sNewTask1D(&task, nx, ends, DFPartitionUniform, 1, y.data(), 0, 0);
  zyn_df_kernel_sEditPPSpline1D(task, 0, 6, 0, nullptr, 0, nullptr, nullptr, 0);
  ASSERT_EQ(call(task), 0);
  EXPECT_EQ(results, y);
  zyn_df_kernel_DeleteTask(&task);
}

// Far from 0 the breakpoints of a uniform partition have larger roundings.
TYPED_TEST(FitInterpolate, LookUpFarFromZero) {
  using T = TypeParam;
  // Neighbouring floats at 1e4 are 2^-10 apart, and neighbouring doubles at 1e6 are 2^-33 apart.
  // Both are more than the tolerances 2^-12 and 2^-40 used near 0, so a rounding of one unit alone
  // would already miss the breakpoint.
  const T first = sizeof(T) == sizeof(double) ? 1e6 : 1e4;
  for (const std::int64_t nx : {20, 500}) {
    const T ends[] = {first, first + T(0.1) * T(nx - 1)};
    std::vector<T> y(nx), results(nx);
    std::iota(y.begin(), y.end(), T(0));
    DFTask* task;
    FitCalls<T>::newTask(&task, nx, ends, DFPartitionUniform, 1, y.data(), 0, 0);
    FitCalls<T>::editSpline(task, 0, DFSplineLookup, 0, nullptr, 0, nullptr, nullptr, 0);
    // Sites and breakpoints are spread over the same two ends with the same count, so site i must
    // find breakpoint i and the results repeat y.
    const Call<T> call = {
        .t = {ends[0], ends[1]}, .siteHint = DFSitesUniform, .count = nx, .results = results.data()};
    EXPECT_EQ(call(task), 0);
    EXPECT_EQ(results, y);
    zyn_df_kernel_DeleteTask(&task);
  }
}

// ---- Knots ----

TEST(FitInterpolateKnots, EveryForm) {
  // Three pieces of three coefficients each belong to the three breakpoints, not to the two
  // intervals between them. Each is written about its own breakpoint and changes to the next at
  // the knots 0.5 and 2.
  const double x[] = {0, 1, 3}, y[] = {0, 0, 0}, pieces[] = {1, 2, 3, 4, -1, 2, 0, 1, -1};
  const double t[] = {-1, 0.25, 0.5, 0.75, 1, 2.5, 3, 4};
  // A knot belongs to the piece on its right, so 0.5 is in piece 1. At 0.75 that piece gives 4 -
  // 0.25 * (-1 - 0.25 * 2) = 4.375, with a negative distance from breakpoint 1.
  const int piece[] = {0, 0, 1, 1, 1, 2, 2, 2};
  double list[] = {0, 0.5, 2, 3};
  // All five forms must mean the same knots. The list may begin with the left end or with the
  // first inner knot, and without a list the knots are the midpoints of the intervals: 0.5 between
  // 0 and 1, 2 between 1 and 3.
  const struct {
    std::int64_t type;
    double* given;
  } forms[] = {{0, nullptr},
               {DFInternalKnots, list},
               {DFInternalKnots, list + 1},
               {DFInternalKnotEnds, list + 1},
               {DFInternalKnotEnds, nullptr}};
  for (const auto& form : forms) {
    DFTask* task;
    zyn_df_kernel_dNewTask1D(&task, 3, x, 0, 1, y, 0, 0);
    zyn_df_kernel_dEditPPSpline1D(task, 3, 1, 0, nullptr, 0, nullptr, const_cast<double*>(pieces), 0);
    zyn_df_kernel_iEditVal(task, DFParamInternalCondType, form.type);
    if (form.given) zyn_df_kernel_dEditPtr(task, DFParamInternalCond, form.given);
    double results[8];
    Call<double> call = {.t = {t, t + 8}, .results = results};
    ASSERT_EQ(call(task), 0);
    for (int i = 0; i < 8; ++i) {
      const double *c = pieces + 3 * piece[i], d = t[i] - x[piece[i]];
      EXPECT_EQ(results[i], c[0] + d * (c[1] + d * c[2])) << "at " << t[i] << ", knots of type " << form.type;
    }
    zyn_df_kernel_DeleteTask(&task);
  }
}

// ---- Refusals and failures ----

TEST(FitInterpolateStatus, Refusals) {
  const double x[] = {0, 1, 2}, y[] = {1, 2, 3};
  double c[20] = {}, results[8];
  // Order and type have to fit together, and what is missing depends on the type: order 0 with
  // type 8 works from the values alone, while order 4 needs coefficients even if there are values.
  const struct {
    std::int64_t ny, order, type;
    bool coefficients;
    std::int64_t resultHint;
    int status;
  } cases[] = {
      {1, 1, 0, true, 16, DFStatusBadType},
      {1, 3, 2, true, 16, DFStatusBadType},
      {1, 4, 1, true, 16, DFStatusBadType},
      {1, 4, 6, true, 16, DFStatusBadType},
      {1, 4, 64, true, 16, DFStatusBadType},
      {1, 4, 9, true, 16, 0},
      {1, 0, 5, true, 16, DFStatusBadType},
      {1, 4, 0, true, 7, DFStatusBadResultHint},
      {1, 4, 0, true, 128, 0},
      {1, 4, 0, false, 16, DFStatusNoCoeffs},
      {0, 4, 0, false, 16, DFStatusNoCoeffs},
      {0, 0, 8, false, 16, DFStatusNoValues},
      {1, 0, 8, false, 16, 0},
  };
  for (const auto& k : cases) {
    DFTask* task;
    zyn_df_kernel_dNewTask1D(&task, 3, x, 0, k.ny, k.ny ? y : nullptr, 0, 0);
    zyn_df_kernel_dEditPPSpline1D(task, k.order, k.type, 0, nullptr, 0, nullptr, k.coefficients ? c : nullptr,
                                  0);
    // Two sites, because a single one is answered without a look at the result hint, as
    // RequestsAndCallback shows.
    Call<double> call = {.t = {0.5, 1.5}, .resultHint = k.resultHint, .results = results};
    EXPECT_EQ(call(task), k.status) << "order " << k.order << ", type " << k.type;
    zyn_df_kernel_DeleteTask(&task);
  }
  EXPECT_EQ((Call<double>{.t = {1}, .results = results})(nullptr), DFStatusNoTask);
}

// A block is recognised by its first site, so a test picks the failing block by the value it puts
// there.
struct Answer {  // of callbacks: a status for the sites of one block, and 0 for the others
  double from;
  int status;
  int calls = 0;
};
int answer(const std::int64_t* n, const std::int64_t*, const double* t, double* results, void* p, void*) {
  Answer& answer = *static_cast<Answer*>(p);
  ++answer.calls;
  // The results are written before the status is returned, so a test can tell whether a failing
  // block's results reached the caller. One function and one output are assumed: n numbers and no
  // more.
  std::fill_n(results, *n, 5);
  return t[0] == answer.from ? answer.status : 0;
}

TEST(FitInterpolateStatus, OfCallbacks) {
  const ExactSpline<double> spline(exactKinds[0], false, 1);
  // The 64 sites at 1 and the 36 at 2 form two blocks, and elements 0 and 64 stand for them. A
  // negative answer from the first block ends the work and leaves the second at -1; a positive one
  // does not, and is forgotten when the second answers 0.
  const struct {
    std::int64_t resultHint;
    double failing;
    int answer, status;
    double firstBlock, secondBlock;
  } cases[] = {
      {DFResultsByFunction, 2, -3, -3, 5, 5},  // what the callback left
      {DFResultsByOutput, 2, -3, -3, 5, -1},   // nothing
      {DFResultsByFunction, 1, -3, -3, 5, -1}, {DFResultsByFunction, 2, 7, 7, 5, 5},
      {DFResultsByFunction, 1, 7, 0, 5, 5},  // only the last answer counts
  };
  for (const auto& c : cases) {
    std::vector<double> results(100, -1);
    Answer own = {c.failing, c.answer};
    // With one function and one output both layouts put site i at element i, so the two tested
    // elements mean the same in each case.
    Call<double> call = {.t = std::vector<double>(64, 1),
                         .resultHint = c.resultHint,
                         .results = results.data(),
                         .inside = answer,
                         .own = &own};
    call.t.resize(100, 2);
    EXPECT_EQ(call(spline.task), c.status);
    EXPECT_EQ(results[0], c.firstBlock);
    EXPECT_EQ(results[64], c.secondBlock);
  }
}

TEST(FitInterpolateThreads, SharesOfTheWork) {
  const ExactSpline<double> spline(exactKinds[2], false, 1);
  // The thread count and the record of calls belong to the test support and outlast the test, so
  // the count is put back at the end and the record is emptied before each case.
  const std::int64_t usual = services::threads;
  // 512 sites are worked without the services even with 8 threads, and so are 5000 with a single
  // thread. 704 sites are 11 blocks of 64 and need one call; one site more leaves a remainder and
  // brings a second call.
  const struct {
    std::int64_t n, threads;
    std::vector<services::Call> calls;
  } cases[] = {
      {512, 8, {}},
      {5000, 1, {}},
      {513, 8, {{1, 1}, {3, 1}}},
      {640, 4, {{2, 2}}},
      {704, 4, {{2, 2}}},
      {705, 4, {{2, 2}, {1, 1}}},
      {959, 4, {{2, 2}, {4, 2}}},
  };
  for (const auto& c : cases) {
    std::vector<double> results(c.n);
    services::threads = c.threads;
    services::calls.clear();
    Call<double> call = {
        .t = std::vector<double>(c.n, 1), .results = results.data(), .services = &services::shuffled};
    EXPECT_EQ(call(spline.task), 0);
    ASSERT_EQ(services::calls.size(), c.calls.size()) << c.n;
    for (std::size_t i = 0; i < c.calls.size(); ++i) {
      EXPECT_EQ(services::calls[i].tasks, c.calls[i].tasks);
      EXPECT_EQ(services::calls[i].threads, c.calls[i].threads);
    }
    // All sites are equal, so all results must be too; a share that was left out or written
    // elsewhere lowers the count.
    EXPECT_EQ(std::count(results.begin(), results.end(), spline(0, 1, 0)), c.n);
  }
  // A task's failure is the call's; the others went on.
  services::threads = 4;
  Answer own = {2, -9};
  std::vector<double> results(1280);
  Call<double> call = {
      .t = std::vector<double>(1280, 1), .results = results.data(), .inside = answer, .own = &own};
  call.services = &services::shuffled;
  // Only the block that starts with this site answers -9. The last site belongs to another block
  // and must still get its 5.
  call.t[0] = 2;
  EXPECT_EQ(call(spline.task), -9);
  EXPECT_EQ(results[1279], 5);
  services::threads = usual;
}

// Among sites that are said to ascend, all behind one that lies right of the partition count as right of it.
TYPED_TEST(FitInterpolate, BehindTheRightEnd) {
  using T = TypeParam;
  for (const ExactKind& kind : exactKinds)
    for (const bool uniform : {false, true}) {
      const ExactSpline<T> spline(kind, uniform, 1);
      T results[3];
      Own own = {1, 1};
      // The last site breaks the promise of the hint: 1 comes after 9. On a partition that is not
      // uniform it is then handed to the right callback, with the piece of 9 but its own t.
      Call<T> call = {.t = {-9, 9, 1}, .siteHint = DFSitesSorted, .results = results, .own = &own};
      call.right = Own::call;
      ASSERT_EQ(call(spline.task), 0);
      const T t = uniform ? 9 : 1;  // a uniform partition is searched by value
      EXPECT_EQ(results[uniform ? 1 : 2], Own::result(0, 0, spline.piece(9), t)) << kind.name;
    }
}

// ---- Searches ----

int countSearches(const std::int64_t* n, const double*, std::int64_t* cells, std::int32_t* final, void* p,
                  void*) {
  static_cast<std::vector<std::int64_t>*>(p)->push_back(*n);
  // No cell is declared final, so the library still has to find the cells itself, and the right
  // value at site 1 below shows that it does.
  for (std::int64_t i = 0; i < *n; ++i) final[i] = 0;
  // The first cell is returned as the status, so the call succeeds only if the cells reach the
  // search as 0. With no sites there is no cell to read.
  return *n > 0 ? int(cells[0]) : 0;
}

TEST(FitInterpolateSearch, ByTheCaller) {
  const ExactSpline<double> spline(exactKinds[2], false, 1);
  // Sites are passed in blocks of 64, so 100 make 64 and 36. With an inside callback only half of
  // each block is asked about, 32 and 18. Without sites the search is still called once with 0,
  // unless there is an inside callback.
  const struct {
    std::int64_t n;
    bool inside;
    std::vector<std::int64_t> asked;
  } cases[] = {
      {0, false, {0}}, {0, true, {}}, {20, false, {20}}, {100, false, {64, 36}}, {100, true, {32, 18}}};
  for (const auto& c : cases) {
    std::vector<std::int64_t> asked;
    std::vector<double> results(c.n);
    Own own = {1, 1};
    Call<double> call = {
        .results = results.data(), .own = &own, .search = countSearches, .searchParams = &asked};
    for (int i = 0; i < c.n; ++i) call.t.push_back(i % 2 ? 1 : -2);  // every other one outside
    if (c.inside) call.inside = Own::call;
    EXPECT_EQ(call(spline.task), 0);
    EXPECT_EQ(asked, c.asked);
    if (c.n && !c.inside) {
      EXPECT_EQ(results[1], spline(0, 1, 0));
    }
  }
}

// Cells that a search calls final are the caller's affair, but they must name a piece.
int findNonsense(const std::int64_t* n, const double*, std::int64_t* cells, std::int32_t*, void*, void*) {
  for (std::int64_t i = 0; i < *n; ++i) cells[i] = i % 2 ? std::int64_t{1} << 60 : -(std::int64_t{1} << 60);
  // This status covers all the cells at once, so the array of final marks is left unwritten.
  return DFSearchAllFinal;
}
TEST(FitInterpolateSearch, NonsenseStaysInBounds) {
  for (const ExactKind& kind : exactKinds)
    for (const bool uniform : {false, true}) {
      const ExactSpline<double> spline(kind, uniform, 1);
      std::vector<double> results(100), t(100, 1), to(100, 2);
      // Only the status is checked, for interpolation and integration alike, as the values of such
      // cells mean nothing. The cells are far outside 32 bits, in both directions.
      Call<double> call = {.t = t, .results = results.data(), .search = findNonsense};
      EXPECT_EQ(call(spline.task), 0);
      EXPECT_EQ(zyn_df_kernel_dDFIntegrate1D(spline.task, 0, 100, t.data(), 0, to.data(), 0, nullptr, nullptr,
                                             results.data(), 0, nullptr, nullptr, nullptr, nullptr, nullptr,
                                             nullptr, findNonsense, nullptr, nullptr),
                0);
    }
}

// However the cells are searched, the values are the same.
TYPED_TEST(FitInterpolate, EveryHint) {
  using T = TypeParam;
  const ExactSpline<T> spline(exactKinds[2], false, 1);
  const T peak[] = {0, DFDataHintPeak, 0, 0, 3};
  const struct {
    std::int64_t partition, sites;
    const T* data;
  } hints[] = {{DFPartitionQuasiUniform, 0, nullptr}, {0, DFSitesSorted, nullptr}, {0, 0, peak}};
  for (const auto& hint : hints)
    for (const int n : {1, 20, 1000}) {
      std::vector<T> results(n);
      Call<T> call = {.siteHint = hint.sites, .dataHint = hint.data, .results = results.data()};
      // The integer division gives ascending steps from 0 to 31 with repetitions when n is 1000,
      // so the sites keep the promise of the sorted hint and, in quarters from -2, pass both ends
      // of the partition.
      for (int i = 0; i < n; ++i) call.t.push_back(n == 1 ? T(2.25) : T(i * 32 / n) / 4 - 2);
      // The task is kept from one hint to the next, so the partition hint is set every time, also
      // back to 0.
      zyn_df_kernel_iEditVal(spline.task, DFParamPartitionHint, hint.partition);
      ASSERT_EQ(call(spline.task), 0);
      for (int i = 0; i < n; ++i) ASSERT_EQ(results[i], spline(0, call.t[i], 0)) << "at " << call.t[i];
    }
}

// Where nobody wants the cells of a uniform partition, nobody searches them.
TYPED_TEST(FitInterpolate, UniformPartitionWithAndWithoutCells) {
  using T = TypeParam;
  using Limits = std::numeric_limits<T>;
  const T huge = Limits::max(), tiny = Limits::denorm_min(), endless = Limits::infinity();
  // Extremes for the arithmetic: ends that round, large ones close together, a descending pair, a
  // width that overflows to infinity, and one of 13 smallest numbers that cannot be cut into 8
  // equal steps.
  const T partitions[][2] = {{T(0.1), T(7.3)}, {1e6, 1e6 + 1}, {5, -2}, {-huge, huge}, {0, 13 * tiny}};
  ExactSpline<T> spline(exactKinds[2], true, 1);
  for (const auto& [first, last] : partitions) {
    // The ends are replaced in place while the task and its coefficients stay, so no new spline is
    // built for each partition.
    spline.ends[0] = first, spline.ends[1] = last;
    std::vector<T> t = {Limits::quiet_NaN(),        endless, -endless, huge, -huge, last,
                        std::nextafter(last, first)};
    // Steps 0 to 8 are the breakpoints, -1 and 9 lie one step outside. Each comes with the next
    // number on either side, where a differently rounded search would choose another piece.
    for (int k = -1; k <= 9; ++k) {
      const T breakpoint = first + T(k) * ((last - first) / 8);
      t.insert(t.end(),
               {breakpoint, std::nextafter(breakpoint, endless), std::nextafter(breakpoint, -endless)});
    }
    std::vector<T> results(2 * t.size()), expected(2 * t.size());
    std::vector<std::int32_t> cells(t.size());
    Call<T> call = {.t = t, .orders = {1, 1}, .results = results.data(), .cells = cells.data()};
    ASSERT_EQ(call(spline.task), 0);
    // Asking for the cells forces the search, and these results are the measure for the first
    // call, which could do without. Two outputs per site are the reason for i / 2 in the message.
    call.type = DFInterpReturnCells, call.results = expected.data();
    ASSERT_EQ(call(spline.task), 0);
    for (std::size_t i = 0; i < results.size(); ++i)
      EXPECT_TRUE(results[i] == expected[i] || (std::isnan(results[i]) && std::isnan(expected[i])))
          << results[i] << ", not " << expected[i] << " at " << t[i / 2] << " from " << first << " to "
          << last;
  }
}

// A few sites are worked without preparation, but get the values that they have among many: wherever they
// are, in an order that does not keep what the hint says, and when the results take their place.
TYPED_TEST(FitInterpolate, FewSites) {
  using T = TypeParam;
  const T none = std::numeric_limits<T>::quiet_NaN(), endless = std::numeric_limits<T>::infinity();
  // Every run of two or more neighbours from this list is tried, 120 in all. The list is out of
  // order, repeats the right end and holds sites beyond both ends, an infinity and a NaN.
  const T sites[] = {T(-1.7), T(0.1), T(0.3), T(2.9),  T(1.1), 2, 5, T(4.7),
                     5,       T(6.3), T(0.2), endless, none,   1, 5, T(4.1)};
  const auto same = [](T a, T b) { return a == b || (std::isnan(a) && std::isnan(b)); };
  for (const ExactKind* kind : {&exactKinds[0], &exactKinds[1], &exactKinds[2]})
    for (const std::int64_t functions : {1, 3}) {
      const ExactSpline<T> spline(*kind, false, functions);
      for (const std::vector<std::int32_t>& orders : {std::vector{1}, {1, 1}, {0, 1, 0, 1}})
        for (const std::int64_t layout : {DFResultsByFunction, DFResultsByOutput})
          for (const std::int64_t hint : {0, int(DFSitesSorted), int(DFSitesUniform)})
            for (std::size_t begin = 0; begin < std::size(sites); ++begin)
              for (std::size_t n = 2; begin + n <= std::size(sites); ++n) {
                std::vector<T> results(2 * n * functions), expected(2 * n * functions);
                std::vector<std::int32_t> cells(n);
                Call<T> call = {.t = {sites + begin, sites + begin + n},
                                .siteHint = hint,
                                .resultHint = layout,
                                .orders = orders,
                                .results = expected.data(),
                                .cells = cells.data()};
                // The call that returns cells supplies the expected results; the one without cells
                // must agree, NaN for NaN. Room for two outputs is always there, and what a
                // request for one does not use stays 0 in both vectors.
                call.type = DFInterpReturnCells;
                ASSERT_EQ(call(spline.task), 0);
                call.type = 0, call.results = results.data(), call.cells = nullptr;
                ASSERT_EQ(call(spline.task), 0);
                ASSERT_TRUE(std::ranges::equal(results, expected, same)) << n << " sites from " << begin;
                const std::size_t count = std::count(orders.begin(), orders.end(), 1) * n * functions;
                // The results now overwrite the sites. The count is fixed first because t grows
                // from n to all results, for example 18 for 3 sites, 3 functions and 2 outputs,
                // and data() is taken after resize, which may move the elements.
                call.count = n, call.t.resize(count), call.results = call.t.data();
                ASSERT_EQ(call(spline.task), 0);
                expected.resize(count);
                ASSERT_TRUE(std::ranges::equal(call.t, expected, same)) << n << " sites from " << begin;
              }
    }
}

TYPED_TEST(FitInterpolate, EvenlySpacedSites) {
  using T = TypeParam;
  const ExactSpline<T> spline(exactKinds[2], false, 1);
  for (const std::int64_t n : {1, 2, 29, 897}) {
    std::vector<T> results(n);
    // The step is 1 / 128, so 897 sites run from -2 to exactly 5, while 29 end at -1.78125. Only
    // the two ends are passed and the library works out the rest.
    const T last = -2 + T(n - 1) / 128;
    Call<T> call = {.t = {-2, last}, .siteHint = DFSitesUniform, .count = n, .results = results.data()};
    ASSERT_EQ(call(spline.task), 0);
    for (int i = 0; i < n; ++i) EXPECT_NEAR(results[i], spline(0, -2 + T(i) / 128, 0), 1e-4);
  }
}

// However the breakpoints of a uniform partition are rounded, each has its own value.
TYPED_TEST(FitInterpolate, StepsAtEvenBreakpoints) {
  using T = TypeParam;
  for (const std::int64_t type : {DFSplineLastValue, DFSplineNextValue})
    for (const std::int64_t nx : {3, 20, 47, 200}) {
      // Steps of 0.1 from 5.3 cannot be represented exactly. If a site were rounded to the wrong
      // side of its breakpoint, the result would be the neighbour's value, and as y[i] = i it
      // would be off by one.
      const T ends[] = {T(5.3), T(5.3) + T(0.1) * T(nx - 1)};
      std::vector<T> y(nx), results(nx);
      std::iota(y.begin(), y.end(), T(0));
      DFTask* task;
      FitCalls<T>::newTask(&task, nx, ends, DFPartitionUniform, 1, y.data(), 0, 0);
      FitCalls<T>::editSpline(task, 0, type, 0, nullptr, 0, nullptr, nullptr, 0);
      Call<T> call = {
          .t = {ends[0], ends[1]}, .siteHint = DFSitesUniform, .count = nx, .results = results.data()};
      // No site lies left of the partition, so a left callback must not change the values. It must
      // not be reached either: own is null here, and Own::call reads through it.
      for (const auto left : {decltype(call.left){}, &Own::call<T>}) {
        call.left = left;
        EXPECT_EQ(call(task), 0);
        EXPECT_EQ(results, y) << "type " << type;
      }
      zyn_df_kernel_DeleteTask(&task);
    }
}

// ---- One site ----

TEST(FitInterpolateSingle, RequestsAndCallback) {
  const ExactSpline<double> spline(exactKinds[2], false, 1);
  double results[] = {-7, -7};
  Call<double> call = {
      .t = {1}, .resultHint = 7, .orders = {0, 1, 0, 1}, .results = results};  // nobody reads the hint
  // Each 1 among the orders yields one result without gaps: the first derivative, then the third.
  ASSERT_EQ(call(spline.task), 0);
  EXPECT_EQ(results[0], spline(0, 1, 1));
  EXPECT_EQ(results[1], spline(0, 1, 3));
  // The site is 1, so the callback answers 5 and the call passes it on, together with the single
  // result it wrote.
  Answer own = {1, 5};
  call.inside = answer, call.own = &own;
  EXPECT_EQ(call(spline.task), 5);
  EXPECT_EQ(results[0], 5);
  // Only a site inside has the cell that it is given.
  std::int32_t cell = 1;
  // The assignment resets every field not named here, including the callback. Cell 1 would mean
  // the first piece, but 6 lies right of the partition and gets the value that it has without a
  // given cell.
  call = {.t = {6}, .type = DFInterpGivenCells, .results = results, .cells = &cell};
  ASSERT_EQ(call(spline.task), 0);
  EXPECT_EQ(results[0], spline(0, 6, 0));
  // An evenly spaced one is no single site, so its layout counts.
  call = {.t = {1, 1}, .siteHint = DFSitesUniform, .resultHint = 7, .count = 1, .results = results};
  EXPECT_EQ(call(spline.task), DFStatusBadResultHint);
  call.resultHint = 0;
  EXPECT_EQ(call(spline.task), 0);
  EXPECT_EQ(results[0], spline(0, 1, 0));
  // A negative count asks for nothing at all.
  results[0] = -7;
  // Called directly, since Call passes the size of a vector as the count of orders and so cannot
  // make it negative. The call succeeds and leaves the results alone.
  EXPECT_EQ(zyn_df_kernel_dDFInterpolate1D(spline.task, 0, 0, 1, call.t.data(), 0, -1, nullptr, nullptr,
                                           results, 16, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                           nullptr, nullptr, nullptr, nullptr),
            0);
  EXPECT_EQ(results[0], -7);
}

}  // namespace
