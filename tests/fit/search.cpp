// Cells of all search methods against std::upper_bound, serial and shared out to threads.
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numeric>

#include "tests/support/splines.hpp"
#include "tests/support/threading.hpp"

namespace {

template <class T>
constexpr T infinity = std::numeric_limits<T>::infinity();
template <class T>
constexpr T nan = std::numeric_limits<T>::quiet_NaN();

// The reference for the expected cells: the number of breakpoints not above t, except that the
// last breakpoint belongs to the cell on its left. With breakpoints 0 to 4, -1 gives 0, 0.5 gives
// 1, 1 gives 2, 4 gives 4 and 5 gives 5. A NaN compares less than no breakpoint, so it gets nx. x
// must ascend and not be empty.
template <class T>
std::int64_t plainCell(const std::vector<T>& x, T t) {
  const std::int64_t nx = x.size();
  return t == x.back() ? nx - 1 : std::upper_bound(x.begin(), x.end(), t) - x.begin();
}

// Supplies the typed tests with input: partition() turns a Shape into breakpoints and sites()
// derives from these the places where a search is most likely to be off by one. The tests run once
// with double and once with float, so limits and tiny steps are taken from numeric_limits of T.
template <class T>
class FitSearch : public testing::Test {
 protected:
  // The lambdas in the table capture nothing, which lets them convert to the plain function
  // pointer. Index and count arrive as T already, so divisions such as i / nx are not integer
  // divisions.
  struct Shape {
    const char* name;
    std::int64_t nx;
    T (*at)(T i, T nx);
  };
  // Spacings that strain different parts of a search. The skewed cells grow from 1 up to nearly e
  // to the 20th; the two heaps fill 0 to 0.5 and 6000 to 10999 with one huge cell between them;
  // the denormal breakpoints are neighbouring numbers; and the last shape runs from -max to max,
  // so that the difference of its ends is infinite.
  static inline const Shape shapes[] = {
      {"two breakpoints", 2, [](T i, T) { return i; }},
      {"few", 7, [](T i, T) { return i * i; }},
      {"even", 1000, [](T i, T) { return i / 8 - 3; }},
      {"nearly even", 700, [](T i, T) { return i + std::sin(i) / 4; }},
      {"skewed", 3000, [](T i, T nx) { return std::exp(20 * i / nx); }},
      {"two heaps", 10000, [](T i, T nx) { return i < nx / 2 ? i / nx : 1000 + i; }},
      {"denormal steps", 50, [](T i, T) { return i * std::numeric_limits<T>::denorm_min(); }},
      {"range overflows", 60,
       [](T i, T nx) { return std::numeric_limits<T>::max() * (2 * i / (nx - 1) - 1); }},
  };
  static std::vector<T> partition(const Shape& shape) {
    std::vector<T> x(shape.nx);
    for (std::int64_t i = 0; i < shape.nx; ++i) x[i] = shape.at(T(i), T(shape.nx));
    return x;
  }
  // On, next to and between the breakpoints, and outside; in an order without any.
  static std::vector<T> sites(const std::vector<T>& x) {
    // These four lie outside most partitions, but in the shape that spans the whole range lowest()
    // and max() are the end breakpoints themselves.
    std::vector<T> t = {-infinity<T>, std::numeric_limits<T>::lowest(), std::numeric_limits<T>::max(),
                        infinity<T>};
    for (std::size_t i = 0; i < x.size(); ++i) {
      // The last breakpoint is paired with itself, which keeps the index in range.
      const T next = x[std::min(i + 1, x.size() - 1)];
      // The halves are added, not the sum halved: two neighbours close to max would overflow when
      // added first. Each breakpoint contributes four sites, so the whole set has 4 + 4 * nx of
      // them, 12 for the smallest shape.
      t.insert(t.end(), {x[i], std::nextafter(x[i], -infinity<T>), std::nextafter(x[i], infinity<T>),
                         x[i] / 2 + next / 2});
    }
    // The fixed seed gives the same order on every run with the same library, so a failure can be
    // repeated.
    std::shuffle(t.begin(), t.end(), std::mt19937(7));
    return t;
  }
};
using Types = testing::Types<double, float>;
TYPED_TEST_SUITE(FitSearch, Types);

// A callback whose hints are mostly useless: -50, -13, 24, 61 and so on, below the partition at
// first and soon beyond a short one. Since final stays 0, the search has to check them and find
// the cell itself; a correct result therefore shows that hints are not taken on faith.
template <class T>
int poorHints(const std::int64_t* n, const T*, std::int64_t* cells, std::int32_t* final, void*, void*) {
  for (std::int64_t i = 0; i < *n; ++i) cells[i] = 37 * i - 50, final[i] = 0;
  return 0;
}

// Runs the product of shapes, ways, site counts and cell widths through the task interface and
// compares with plainCell.
TYPED_TEST(FitSearch, EveryMethodFindsThePlainCell) {
  using T = TypeParam;
  for (const auto& shape : this->shapes) {
    const std::vector<T> x = this->partition(shape);
    std::vector<T> shuffled = this->sites(x), ascending = shuffled;
    std::sort(ascending.begin(), ascending.end());
    // Element 1 of a data hint tells its kind and element 4 the peak, as the table in Refusals
    // exercises. A peak equal to nx is the largest one accepted there. The integer division puts
    // the other peak a third of the way in, at 2 for 7 breakpoints and at 0 for two.
    const T peak[] = {0, DFDataHintPeak, 0, 0, T(shape.nx / 3)},
            farPeak[] = {0, DFDataHintPeak, 0, 0, T(shape.nx)};
    // The hints steer which method the task interface takes. A site hint that is not 0 also makes
    // the test pass the ascending sites, because the sorted way has a right to expect them.
    const struct {
      const char* name;
      std::int64_t partitionHint, siteHint;
      const T* dataHint;
      decltype(&poorHints<T>) callback;
    } ways[] = {
        {"hybrid", DFPartitionNonUniform, 0, nullptr, nullptr},
        {"hybrid, sites in order", DFPartitionNonUniform, 1, nullptr, nullptr},  // a hint that says nothing
        {"quasi-uniform", DFPartitionQuasiUniform, 0, nullptr, nullptr},
        {"sorted", DFPartitionNoHint, DFSitesSorted, nullptr, nullptr},
        {"peak", DFPartitionNoHint, 0, peak, nullptr},
        {"peak at the end", DFPartitionNoHint, 0, farPeak, nullptr},
        {"callback", DFPartitionNoHint, 0, nullptr, poorHints<T>},
    };
    // The two smaller counts bring in the treatment of few sites. Their number also decides about
    // threads further down: 5 and 31 are odd and run alone, whereas the whole set is even and goes
    // through services::shuffled. With two breakpoints the middle count is 12, so it is shared out
    // as well.
    for (const auto& way : ways)
      for (const std::size_t n :
           {std::size_t{5}, std::min(std::size_t{31}, shuffled.size()), shuffled.size()})
        for (const bool wide : {false, true}) {
          SCOPED_TRACE(std::string(shape.name) + ", " + way.name + ", " + std::to_string(n) + " sites");
          DFTask* task;
          // The last argument chooses the width of the cells for the whole task; the search call
          // must then be given an array of that width, or it would write past the narrow one.
          ASSERT_EQ(FitCalls<T>::newTask(&task, shape.nx, x.data(), way.partitionHint, 0, nullptr, 0, wide),
                    0);
          const std::vector<T>& t = way.siteHint ? ascending : shuffled;
          // No cell is -1, so a site that was skipped is reported as wrong.
          std::vector<std::int64_t> cells(n, -1);
          std::vector<std::int32_t> narrow(n, -1);
          auto* search = FitCalls<T>::search;  // (g++ 16 warns of it in the lambda)
          EXPECT_EQ(cleanly([&] {
                      // The cast gives both arms of the conditional a common type; an int64
                      // pointer and an int32 pointer have none without it.
                      return search(task, 0, n, t.data(), way.siteHint, way.dataHint,
                                    wide ? (void*)cells.data() : narrow.data(), way.callback, nullptr,
                                    n % 2 ? nullptr : &services::shuffled);
                    }),
                    0);
          // Widening the narrow cells lets one loop judge both widths.
          if (!wide) cells.assign(narrow.begin(), narrow.end());
          int wrong = 0;
          for (std::size_t i = 0; i < n; ++i) {
            const std::int64_t cell = plainCell(x, t[i]);
            // A callback's hint may stand for a site on the breakpoint where its cell ends.
            const bool kept = way.callback && cell > 0 && t[i] == x[cell - 1] && cells[i] == cell - 1;
            // The count is raised only for a real mismatch, since && stops before it otherwise.
            // Just the first one of a combination is printed, which keeps a broken method from
            // flooding the log with thousands of sites.
            if (cells[i] != cell && !kept && ++wrong == 1)
              ADD_FAILURE() << "site " << t[i] << ": cell " << cells[i] << ", not " << cell;
          }
          zyn_df_kernel_DeleteTask(&task);
        }
  }
}

// Next to a breakpoint rounding decides, everywhere else the cell is the plain one.
TYPED_TEST(FitSearch, UniformPartition) {
  using T = TypeParam;
  // A uniform partition is given by its two ends alone. Here they are 8 apart with 1024 cells
  // between them, so a cell is 1/128 wide, which both types represent exactly.
  const T ends[] = {-3, 5};
  const std::int64_t nx = 1025;
  std::vector<T> t = {ends[0], ends[1], -infinity<T>, -4, 6, T(1e9), T(1e30), infinity<T>, nan<T>};
  // In the order of the sites above: the left end opens cell 1, the right end belongs to the last
  // cell, 1024, and whatever lies beyond gets 0 or nx. 1e30 and infinity must not be converted to
  // an integer before they are limited. A NaN has to yield 0 here, with a callback or without.
  std::vector<std::int32_t> expected = {1, nx - 1, 0, 0, nx, nx, nx, nx, 0};
  // The middle of each cell, half a cell away from where rounding matters. For i = 0 it is -3 +
  // 1/256, in cell 1. These sums are exact in float too.
  for (int i = 0; i < nx - 1; ++i) t.push_back(ends[0] + (T(i) + T(0.5)) / 128), expected.push_back(i + 1);
  // The first element is a null pointer of the callback's type; a bare nullptr would not let the
  // list deduce its type.
  for (const auto callback : {decltype(&poorHints<T>){}, &poorHints<T>}) {
    DFTask* task;
    ASSERT_EQ(FitCalls<T>::newTask(&task, nx, ends, DFPartitionUniform, 0, nullptr, 0, 0), 0);
    std::vector<std::int32_t> cells(t.size());
    FitCalls<T>::search(task, 0, t.size(), t.data(), 0, nullptr, cells.data(), callback, nullptr,
                        &services::shuffled);
    EXPECT_EQ(cells, expected);
    zyn_df_kernel_DeleteTask(&task);
  }
}

TYPED_TEST(FitSearch, EvenlySpacedSites) {
  using T = TypeParam;
  // With evenly spaced sites two numbers stand for all of them. Five from 0.5 to 4.5 are 0.5, 1.5,
  // 2.5, 3.5 and 4.5, one in each cell and the last beyond breakpoint 4, hence the cells 1 to 5.
  const T x[] = {0, 1, 2, 3, 4}, ends[] = {T(0.5), T(4.5)};
  DFTask* task;
  ASSERT_EQ(FitCalls<T>::newTask(&task, 5, x, 0, 0, nullptr, 0, 0), 0);
  std::int32_t cells[5];
  EXPECT_EQ(FitCalls<T>::search(task, 0, 5, ends, DFSitesUniform, nullptr, cells, nullptr, nullptr, nullptr),
            0);
  for (int i = 0; i < 5; ++i) EXPECT_EQ(cells[i], i + 1);
  // The only site of one is the first.
  EXPECT_EQ(FitCalls<T>::search(task, 0, 1, ends, DFSitesUniform, nullptr, cells, nullptr, nullptr, nullptr),
            0);
  EXPECT_EQ(cells[0], 1);
  // Now the sites are 4 / 10000 = 0.0004 apart. Site 1250 is at 1 and site 3750 at 2, so cell 2
  // holds the sites 1250 to 3749, which are 2500. The number is large enough to be shared out, and
  // a slip where two shares meet would show in the order or in the count.
  std::vector<std::int32_t> many(10001);
  EXPECT_EQ(FitCalls<T>::search(task, 0, 10001, ends, DFSitesUniform, nullptr, many.data(), nullptr, nullptr,
                                &services::shuffled),
            0);
  EXPECT_TRUE(std::is_sorted(many.begin(), many.end()));
  EXPECT_EQ(std::count(many.begin(), many.end(), 2), 2500);
  zyn_df_kernel_DeleteTask(&task);
}

// A float cannot number them all, but the place of a site does not depend on the thread that forms it.
TEST(FitSearchEvenSites, MoreThanFloatsCount) {
  // n is 16843264, a little more than 2 to the 24th, up to which float holds every integer, and it
  // divides evenly by the 512 threads set below. The partition has 2 to the 25th cells of length
  // 1, so the cell tells the rounded position of a site directly.
  constexpr std::int64_t n = 512 * 32897, nx = (1 << 25) + 1;
  const float ends[] = {0, nx - 1}, sites[] = {0, float(n - 1)};
  DFTask* task;
  ASSERT_EQ(zyn_df_kernel_sNewTask1D(&task, nx, ends, DFPartitionUniform, 0, nullptr, 0, 0), 0);
  std::vector<std::int32_t> cells(n);
  // The thread count is global state of the test services, so it is put back after the call. The
  // check in between is an EXPECT, which goes on after a failure and still reaches that line.
  const std::int64_t usual = services::threads;
  services::threads = 512;
  EXPECT_EQ(zyn_df_kernel_sDFSearch1D(task, 0, n, sites, DFSitesUniform, nullptr, cells.data(), nullptr,
                                      nullptr, &services::shuffled),
            0);
  services::threads = usual;
  // Below 2 to the 24th float(i) equals i and there is nothing to tell apart. Above it odd numbers
  // are rounded to an even neighbour: site 16777217 lies at 16777216 and so in cell 16777217. A
  // thread that counted from its own start could round otherwise.
  for (std::int64_t i = 1 << 24; i < n; ++i) ASSERT_EQ(cells[i], 1 + static_cast<std::int64_t>(float(i)));
  zyn_df_kernel_DeleteTask(&task);
}

// Callers may rely on the cell of a NaN: many sites compare a short partition breakpoint by breakpoint.
TEST(FitSearchNaN, AmongFewBreakpoints) {
  const double x[] = {0, 1, 2, 3, 4};
  const std::vector<double> t(32, nan<double>);
  DFTask* task;
  ASSERT_EQ(zyn_df_kernel_dNewTask1D(&task, 5, x, 0, 0, nullptr, 0, 0), 0);
  // Both sides of the limit where the method changes. With 31 sites a NaN ends in cell 1; with 32
  // it gets 5, the same as the number of breakpoints that it is not less than. Changing the limit
  // or the direction of a comparison changes these results.
  for (const std::int64_t n : {31, 32}) {
    std::int32_t cells[32];
    EXPECT_EQ(zyn_df_kernel_dDFSearch1D(task, 0, n, t.data(), 0, nullptr, cells, nullptr, nullptr, nullptr),
              0);
    EXPECT_EQ(cells[0], n < 32 ? 1 : 5);
  }
  zyn_df_kernel_DeleteTask(&task);
}

// Sites are looked at several at a time: one that is no number, or lower than those before, is noticed
// wherever it stands.
TYPED_TEST(FitSearch, OneOddSite) {
  using T = TypeParam;
  std::vector<T> x(60);
  std::iota(x.begin(), x.end(), T(0));
  const std::int64_t nx = x.size();
  DFTask* task;
  ASSERT_EQ(FitCalls<T>::newTask(&task, nx, x.data(), 0, 0, nullptr, 0, 0), 0);
  // The cell of a NaN without a hint is asked for once, with a single site, and then demanded
  // wherever the NaN stands. The test thus requires consistency, not a particular cell.
  std::int32_t ofNaN;
  FitCalls<T>::search(task, 0, 1, &nan<T>, 0, nullptr, &ofNaN, nullptr, nullptr, nullptr);
  // Counts 1 to 41 with the odd site at every place cover full groups of sites as well as the
  // remainders after them; 139 adds a longer run.
  std::vector<int> counts(41);
  std::iota(counts.begin(), counts.end(), 1);
  counts.push_back(139);
  for (const int n : counts)
    for (int place = 0; place < n; ++place)
      for (const T odd : {nan<T>, T(0.5)})
        for (const std::int64_t hint : {0, int(DFSitesSorted)}) {
          std::vector<T> t(n);
          // The integer division yields whole steps, so the regular sites ascend from 1.5 to at
          // most 57.5 and lie mid-cell. For n = 4 the last is 1.5 + 42 = 43.5, in cell 44. The odd
          // 0.5 is lower than all of them.
          for (int i = 0; i < n; ++i) t[i] = i == place ? odd : T(1.5) + T(57 * i / n);
          std::vector<std::int32_t> cells(n), expected;
          // With the sorted hint a cell is at least as high as those before it. A 0.5 after 43.5
          // therefore gets 44 and not 1, and a NaN, which plainCell puts at 60, lifts the sites
          // after it to 60 as well.
          std::int64_t highest = 0;
          for (const T site : t) {
            highest = std::max(highest, plainCell(x, site));
            expected.push_back(hint ? highest : std::isnan(site) ? ofNaN : plainCell(x, site));
          }
          ASSERT_EQ(FitCalls<T>::search(task, 0, n, t.data(), hint, nullptr, cells.data(), nullptr, nullptr,
                                        nullptr),
                    0);
          ASSERT_EQ(cells, expected) << place << " of " << n << " is " << odd << ", hint " << hint;
        }
  zyn_df_kernel_DeleteTask(&task);
}

// The search table is made for one partition; after an edit the cells are those of the new one.
TYPED_TEST(FitSearch, EditedPartition) {
  using T = TypeParam;
  std::vector<T> x(400), later(500);
  // For i below 400 the first assignment fills x; from 400 on it goes to later, where the second
  // one overwrites it at once. This keeps x within its 400 elements.
  for (int i = 0; i < 500; ++i) (i < 400 ? x[i] : later[i]) = T(i), later[i] = T(i * i);
  DFTask* task;
  // The task is made with the short partition and gets the long one through the editors, count and
  // pointer separately; no search runs between the two edits, when they would not match.
  ASSERT_EQ(FitCalls<T>::newTask(&task, 400, x.data(), 0, 0, nullptr, 0, 1), 0);
  zyn_df_kernel_iEditVal(task, DFParamNx, 500);
  if constexpr (sizeof(T) == sizeof(double))
    zyn_df_kernel_dEditPtr(task, DFParamPartition, later.data());
  else
    zyn_df_kernel_sEditPtr(task, DFParamPartition, later.data());
  // The two partitions give different answers: 100 is in cell 101 of the old one, but as 10
  // squared it opens cell 11 of the new one. 249000 lies between 498 and 499 squared, in cell 499,
  // which the old one does not have.
  const T t[] = {100, 249000, 1e9, -1, T(0.5), nan<T>};
  std::int64_t cells[6];
  EXPECT_EQ(FitCalls<T>::search(task, 0, 6, t, 0, nullptr, cells, nullptr, nullptr, nullptr), 0);
  for (int i = 0; i < 5; ++i) EXPECT_EQ(cells[i], plainCell(later, t[i]));
  // For a NaN just the range is required, so that a caller can use the cell as an index without
  // leaving its arrays.
  EXPECT_TRUE(cells[5] >= 0 && cells[5] <= 500);
  zyn_df_kernel_DeleteTask(&task);
}

TYPED_TEST(FitSearch, Refusals) {
  using T = TypeParam;
  const T x[] = {0, 1, 2, 3, 4}, t[] = {1};
  // Kind 0 means that there is no hint, so its peak of 99 does not matter. A peak may be anything
  // from 0 to nx, here 5; 5.5, -1 and NaN are refused, as are unknown kinds. Range checks must be
  // written so that a NaN fails them.
  const struct {
    T kind, peak;
    std::int64_t siteHint;
    int status;
  } cases[] = {
      {0, 99, 0, 0},
      {1, 5, 0, 0},
      {1, T(5.5), 0, DFStatusBadDataHint},
      {1, -1, 0, DFStatusBadDataHint},
      {1, nan<T>, 0, DFStatusBadDataHint},
      {2, 1, 0, DFStatusBadDataHint},
      {nan<T>, 1, 0, DFStatusBadDataHint},
      {2, 1, DFSitesSorted, 0},  // nobody reads it
  };
  DFTask* task;
  ASSERT_EQ(FitCalls<T>::newTask(&task, 5, x, 0, 0, nullptr, 0, 0), 0);
  for (const auto& c : cases) {
    const T hint[] = {0, c.kind, 0, 0, c.peak};
    std::int32_t cell = -7;
    EXPECT_EQ(FitCalls<T>::search(task, 0, 1, t, c.siteHint, hint, &cell, nullptr, nullptr, nullptr),
              c.status);
    // A refusal leaves the output as it was. Otherwise the site 1, being a breakpoint, opens cell
    // 2.
    EXPECT_EQ(cell, c.status ? -7 : 2);
  }
  // Its cells would not fit.
  zyn_df_kernel_iEditVal(task, DFParamNx, std::int64_t{1} << 31);
  // The largest cell equals nx, and 2 to the 31st is one more than a 32-bit cell can hold. The
  // status has to come before the arrays are touched: the cells are null and the partition still
  // has 5 breakpoints.
  EXPECT_EQ(FitCalls<T>::search(task, 0, 1, t, 0, nullptr, nullptr, nullptr, nullptr, nullptr),
            DFStatusBadNx);
  EXPECT_EQ(FitCalls<T>::search(nullptr, 0, 1, t, 0, nullptr, nullptr, nullptr, nullptr, nullptr),
            DFStatusNoTask);
  zyn_df_kernel_DeleteTask(&task);
}

TEST(FitSearchThreads, SharesOfTheWork) {
  // Rows stand in groups around the limits from which work is shared: 1000 uniform sites stay on
  // the caller's thread, 1001 go to 4 tasks. The last column is the number of tasks requested, 0
  // if the threading service was not called; it can be below the number of threads, as with 9
  // tasks for 16. A retuned limit needs new rows here.
  const struct {
    int partitionHint;
    std::int64_t siteHint;
    bool peak;
    std::int64_t nx, n, threads, tasks;
  } cases[] = {
      {DFPartitionUniform, 0, false, 50, 1000, 4, 0},
      {DFPartitionUniform, 0, false, 50, 1001, 4, 4},
      {DFPartitionQuasiUniform, 0, false, 600, 150, 8, 0},
      {DFPartitionQuasiUniform, 0, false, 600, 151, 2, 2},
      {DFPartitionQuasiUniform, 0, false, 599, 151, 3, 0},
      {DFPartitionQuasiUniform, 0, false, 599, 151, 4, 4},
      {DFPartitionQuasiUniform, 0, false, 39, 301, 512, 512},
      {0, DFSitesSorted, false, 50, 3000, 4, 0},
      {0, DFSitesSorted, false, 50, 3001, 2, 2},
      {0, 0, true, 1201, 64, 4, 4},
      {0, 0, true, 1200, 1200, 4, 0},
      {0, 0, true, 1200, 1201, 1, 0},
      {0, 0, false, 50, 1200, 8, 0},
      {0, 0, false, 50, 1201, 8, 8},
      {0, 0, false, 50, 1201, 16, 9},
      {0, 0, false, 50, 500, 2, 2},
      {0, 0, false, 50, 500, 3, 0},
      {0, 0, false, 8, 5000, 4, 0},
  };
  const std::int64_t usual = services::threads;
  for (const auto& c : cases) {
    std::vector<double> x(c.nx), t(c.n);
    for (int i = 0; i < c.nx; ++i) x[i] = i;
    // The uniform method reads x[1] as the right end.
    if (c.partitionHint == DFPartitionUniform) x[1] = double(c.nx - 1);
    // Sites ascend from 0 to just below nx, so they suit the sorted rows too, and the last ones
    // lie beyond the partition.
    for (int i = 0; i < c.n; ++i) t[i] = double(i) * double(c.nx) / double(c.n);
    const double peak[] = {0, DFDataHintPeak, 0, 0, 9};
    DFTask* task;
    zyn_df_kernel_dNewTask1D(&task, c.nx, x.data(), c.partitionHint, 0, nullptr, 0, 0);
    std::vector<std::int32_t> cells(c.n), alone(c.n);
    services::threads = c.threads;
    // The log of calls is shared by the rows and has to be emptied first. It is read before the
    // second search, which gets no threading service and provides the cells to compare with.
    services::calls.clear();
    zyn_df_kernel_dDFSearch1D(task, 0, c.n, t.data(), c.siteHint, c.peak ? peak : nullptr, cells.data(),
                              nullptr, nullptr, &services::shuffled);
    EXPECT_EQ(services::calls.empty() ? 0 : services::calls[0].tasks, c.tasks) << c.n << " sites";
    zyn_df_kernel_dDFSearch1D(task, 0, c.n, t.data(), c.siteHint, c.peak ? peak : nullptr, alone.data(),
                              nullptr, nullptr, nullptr);
    EXPECT_EQ(cells, alone);
    zyn_df_kernel_DeleteTask(&task);
  }
  services::threads = usual;
}

// ---- The callback ----

struct Answers {
  std::vector<std::int64_t> asked;  // sites of each call
  std::vector<int> status;          // of each call, then 0
  // Copied into the final flag of each site: whether the 99 that answer() writes is to be taken as
  // it is.
  bool final = false;
};
// Plays back a script and records how it was called. The number of earlier calls picks the status;
// when the script has run out, the status is 0. It appends to a vector without a lock, so the
// calls have to come one after the other.
int answer(const std::int64_t* n, const double*, std::int64_t* cells, std::int32_t* final, void* p,
           void* library) {
  auto& answers = *static_cast<Answers*>(p);
  EXPECT_EQ(library, nullptr);
  const std::size_t call = answers.asked.size();
  answers.asked.push_back(*n);
  for (std::int64_t i = 0; i < *n; ++i) cells[i] = 99, final[i] = answers.final;
  return call < answers.status.size() ? answers.status[call] : 0;
}

TEST(FitSearchCallback, BlocksAndStatuses) {
  const double x[] = {0, 1, 2, 3};
  // Sites come in blocks of 128: 300 are asked for as 128, 128 and 44, and a count that is an
  // exact multiple, even 0, ends with an empty call. A positive status is returned only if it
  // comes from the last call, so 7 followed by 0 gives 0. A negative one stops the search: its
  // block stays at -1 while the block before it is done.
  const struct {
    std::int64_t n;
    Answers answers;
    int status;
    std::vector<std::int64_t> asked;
    std::int32_t first, last;  // cells
  } cases[] = {
      {300, {}, 0, {128, 128, 44}, 2, 2},
      {128, {}, 0, {128, 0}, 2, 2},
      {0, {}, 0, {0}, -1, -1},
      {20, {{}, {7}}, 7, {20}, 2, 2},
      {20, {{}, {}, true}, 0, {20}, 99, 99},
      {20, {{}, {DFSearchAllFinal}}, 0, {20}, 99, 99},
      {200, {{}, {7}}, 0, {128, 72}, 2, 2},
      {200, {{}, {0, -3}}, -3, {128, 72}, 2, -1},
  };
  for (const std::int64_t hint : {DFPartitionNoHint, DFPartitionUniform})
    for (const bool wide : {false, true})
      for (auto c : cases) {
        // The ends of the uniform form give the same breakpoints 0, 1, 2, 3, so one table serves
        // both. The row is a copy, which starts each run with an empty record of calls.
        const double ends[] = {0, 3};
        DFTask* task;
        zyn_df_kernel_dNewTask1D(&task, 4, hint ? ends : x, hint, 0, nullptr, 0, wide);
        std::vector<double> t(c.n, 1.5);
        // The extra element stands behind the output and must still be -1 afterwards.
        std::vector<std::int64_t> cells(c.n + 1, -1);
        std::vector<std::int32_t> narrow(c.n + 1, -1);
        EXPECT_EQ(zyn_df_kernel_dDFSearch1D(task, 0, c.n, t.data(), 0, nullptr,
                                            wide ? (void*)cells.data() : narrow.data(), answer, &c.answers,
                                            &services::shuffled),
                  c.status);
        if (!wide) cells.assign(narrow.begin(), narrow.end());
        EXPECT_EQ(c.answers.asked, c.asked);
        EXPECT_EQ(cells[0], c.first);
        EXPECT_EQ(cells[std::max<std::int64_t>(c.n - 1, 0)], c.last);
        EXPECT_EQ(cells[c.n], -1);
        zyn_df_kernel_DeleteTask(&task);
      }
}

// Gives every site the one cell that the user pointer refers to, without declaring it final.
int sameHint(const std::int64_t* n, const double*, std::int64_t* cells, std::int32_t* final, void* hint,
             void*) {
  std::fill_n(cells, *n, *static_cast<std::int64_t*>(hint));
  std::fill_n(final, *n, 0);
  return 0;
}

// A hint is good up to both ends of its cell.
TEST(FitSearchCallback, Hints) {
  const double x[] = {0, 1, 2, 3, 4};
  // Site 2 with hint 2 keeps cell 2, whose right end it is, although the plain cell would be 3;
  // with hint 1 it lies outside and 3 is found. Hints of -2 and 9 are out of range and must not be
  // used as an index. A NaN contradicts no hint, so 3 stays.
  const struct {
    std::int64_t hint;
    double t;
    std::int32_t cell;
  } cases[] = {{-2, -1, 0}, {0, 0, 0}, {1, 0, 1},   {2, 2, 2},          {1, 2, 3},
               {9, 4, 4},   {9, 7, 5}, {4, 1.5, 2}, {3, nan<double>, 3}};
  DFTask* task;
  ASSERT_EQ(zyn_df_kernel_dNewTask1D(&task, 5, x, 0, 0, nullptr, 0, 0), 0);
  // A copy, because the hint is passed through a void pointer that is not const.
  for (auto c : cases) {
    std::int32_t cell = -1;
    EXPECT_EQ(zyn_df_kernel_dDFSearch1D(task, 0, 1, &c.t, 0, nullptr, &cell, sameHint, &c.hint, nullptr), 0);
    EXPECT_EQ(cell, c.cell) << "site " << c.t << ", hint " << c.hint;
  }
  zyn_df_kernel_DeleteTask(&task);
}

// ---- The single methods ----

template <class T>
struct Searchers;
// The order is relied on by number: 0 uniform, 1 quasi-uniform, 2 sorted, 3 peak, 4 hybrid, 5 and
// 6 the two with a callback. The parameters in SingleMethods and the indices in CallersBuckets
// have to follow if it changes.
#define SEVEN(type, form)                                                                              \
  {                                                                                                    \
    zyn_df_kernel_##type##DFUniformSearch1D##form, zyn_df_kernel_##type##DFQuasiUniformSearch1D##form, \
        zyn_df_kernel_##type##DFSortedSearch1D##form, zyn_df_kernel_##type##DFPeakSearch1D##form,      \
        zyn_df_kernel_##type##DFHybridSearch1D##form, zyn_df_kernel_##type##DFUserDefSearch1D##form,   \
        zyn_df_kernel_##type##DFUniUserDefSearch1D##form                                               \
  }
// Makes the four forms of the methods available by type. The empty second argument of SEVEN names
// the functions without a suffix; unlike the others, those take the width of the cells from their
// flags.
#define SEARCHERS(type, T)                                                  \
  template <>                                                               \
  struct Searchers<T> {                                                     \
    static inline type##DFSearcher* const plain[] = SEVEN(type, );          \
    static inline type##DFSearcher32* const narrow[] = SEVEN(type, 32);     \
    static inline type##DFSearcher64* const wide[] = SEVEN(type, 64);       \
    static inline type##DFSearcher64* const packed[] = SEVEN(type, 64Pack); \
  };
SEARCHERS(d, double)
SEARCHERS(s, float)

TYPED_TEST(FitSearch, SingleMethods) {
  using T = TypeParam;
  using Names = Searchers<T>;
  const T x[] = {0, 1, 2, 3, 4}, ends[] = {0, 4};
  // Ascending, so that the sorted method can be given the same sites as the others.
  std::vector<T> t = {-1, T(0.5), 1, T(2.5), T(3.25), 4, 5};
  std::vector<std::int64_t> expected = {0, 1, 2, 3, 4, 4, 5};
  // More sites than cells fit on the stack of the 32-bit forms.
  t.insert(t.end(), 3000, T(9)), expected.insert(expected.end(), 3000, 5);
  const std::int64_t n = t.size();
  const std::vector<DFBucket> buckets(18, {0, 4});  // 16 of them, each as wide as the partition
  // One number per method, in the order of SEVEN: cells per unit of length for the uniform ones,
  // the peak 2.7 for method 3, and for the hybrid one 16 buckets over a length of 4, which makes 4
  // buckets per unit.
  const T parameters[] = {1, 1, 0, T(2.7), 4, 0, 1};
  for (int method = 0; method < 7; ++method) {
    SCOPED_TRACE(method);
    // Methods 0 and 6 expect just the two ends.
    const T* const partition = method == 0 || method == 6 ? ends : x;
    // Generic in the pointer types, so that one call covers all the widths. The bound is reset
    // since the sorted method starts from it; that method leaves its highest cell there, 5, and
    // the others have to leave the 0 alone.
    const auto with = [&](auto* searcher, auto* bound, auto* cells, int flags) {
      std::vector<std::int32_t> final(n);
      *bound = 0;
      EXPECT_EQ(searcher(5, partition, n, t.data(), bound, parameters[method], nullptr, 0, buckets.data(),
                         cells, flags, poorHints<T>, nullptr, nullptr, final.data()),
                0);
      EXPECT_EQ(*bound, method == 2 ? 5 : 0);
    };
    std::int32_t bound32;
    std::int64_t bound64;
    std::vector<std::int32_t> narrow(n), plainNarrow(n);
    with(Names::narrow[method], &bound32, narrow.data(), 0);
    // Flag 2 makes the plain form write 32-bit cells, while its bound stays 64 bits wide. The loop
    // over 0, 1 and 3 below gets 64-bit cells.
    with(Names::plain[method], &bound64, plainNarrow.data(), 2);
    EXPECT_TRUE(std::equal(narrow.begin(), narrow.end(), expected.begin()));
    EXPECT_EQ(plainNarrow, narrow);
    for (auto* const searcher : {Names::wide[method], Names::packed[method]}) {
      std::vector<std::int64_t> cells(n);
      with(searcher, &bound64, cells.data(), 0);
      EXPECT_EQ(cells, expected);
    }
    for (const int flags : {0, 1, 3}) {
      std::vector<std::int64_t> cells(n);
      with(Names::plain[method], &bound64, cells.data(), flags);
      EXPECT_EQ(cells, expected);
    }
  }
}

// A table of the caller's own, with as many buckets as it likes. Other methods leave it alone, and its scale.
TYPED_TEST(FitSearch, CallersBuckets) {
  using T = TypeParam;
  constexpr std::int64_t nx = 100;
  std::vector<T> x(nx), t;
  // Steps of 1.25, 1.25 and 0.5 in turn, from -98 to 1. They are multiples of a quarter, so the
  // sites of the next loop, a quarter apart, hit each breakpoint exactly.
  for (int i = 0; i < nx; ++i) x[i] = i - 98 + T(0.25) * (i % 3);
  for (T site = -130; site < 30; site += T(0.25)) t.push_back(site);
  // By rounding it shares a bucket with the last breakpoint.
  t.push_back(std::nextafter(x.back(), x[0]));
  std::shuffle(t.begin(), t.end(), std::mt19937(7));  // others are found from one another
  std::vector<std::int64_t> expected, cells(t.size());
  for (const T site : t) expected.push_back(plainCell(x, site));

  // Indices far outside the partition: a search that used such an entry would not go unnoticed.
  constexpr DFBucket wild = {std::int64_t{1} << 40, std::int64_t{1} << 41};
  for (const int count : {1, 7, 16, 90}) {
    const T scale = count / (x.back() - x[0]);
    // Entries start as the whole partition and are then narrowed: lower becomes the last
    // breakpoint of an earlier bucket, upper the first one of a later bucket. With 16 buckets a
    // bucket is 99 / 16, about 6.19, long, and bucket 1 ends up as {6, 13}.
    std::vector<DFBucket> buckets(count + 1, {0, nx - 1});
    for (int k = 0; k <= count; ++k)
      for (int i = 0; i < nx; ++i) {
        // The conversion cuts off the fraction; distances from the first breakpoint are not
        // negative, so this rounds down.
        const int own = (x[i] - x[0]) * scale;
        if (own < k) buckets[k].lower = i;
        if (own > k) buckets[k].upper = std::min<std::int64_t>(buckets[k].upper, i);
      }
    buckets[count] = {nx - 1, nx - 1};  // for the last breakpoint alone
    buckets.resize(buckets.size() + 100, wild);
    // Without a table the method must find the same cells, even though scale and count are still
    // passed.
    for (DFBucket* const table : {buckets.data(), static_cast<DFBucket*>(nullptr)}) {
      std::int64_t bound = 0;
      Searchers<T>::wide[4](nx, x.data(), t.size(), t.data(), &bound, scale, nullptr, count, table,
                            cells.data(), 0, nullptr, nullptr, nullptr, nullptr);
      EXPECT_EQ(cells, expected) << count;
    }
  }
  // Sorting both separately keeps the pairs together, because a higher site has no lower cell.
  std::sort(t.begin(), t.end()), std::sort(expected.begin(), expected.end());
  const std::vector<DFBucket> useless(100, wild);
  std::int64_t bound = 0;
  Searchers<T>::wide[2](nx, x.data(), t.size(), t.data(), &bound, 1, nullptr, 16, useless.data(),
                        cells.data(), 0, nullptr, nullptr, nullptr, nullptr);
  EXPECT_EQ(cells, expected);
}

TEST(FitSearchSorted, TheBoundNeverFalls) {
  const double x[] = {0, 1, 2, 3};
  // The bound goes in as the lowest cell allowed and comes out as the highest one found, so 2.5
  // then 0.5 give 3 and 3. The last breakpoint stands apart: it gets cell 3 without raising the
  // bound, so a following 0.5 still gets 1, and it gets 3 even after a NaN has raised the bound to
  // 4. Without sites the bound is unchanged.
  const struct {
    std::vector<double> t;
    std::int64_t start;
    std::vector<std::int64_t> cells;
    std::int64_t bound;
  } cases[] = {
      {{0, 0.5, 1, 2.5, 3, 4}, 0, {1, 1, 2, 3, 3, 4}, 4},
      {{2.5, 0.5}, 0, {3, 3}, 3},
      {{3, 0.5}, 0, {3, 1}, 1},
      {{0.5, 1.5}, 2, {2, 2}, 2},
      {{1, nan<double>, 1, 3}, 0, {2, 4, 4, 3}, 4},
      {{}, 2, {}, 2},
  };
  for (auto c : cases) {
    std::vector<std::int64_t> cells(c.t.size());
    zyn_df_kernel_dDFSortedSearch1D64(4, x, c.t.size(), c.t.data(), &c.start, 0, nullptr, 0, nullptr,
                                      cells.data(), 0, nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(cells, c.cells);
    EXPECT_EQ(c.start, c.bound);
  }
}

// However far apart they lie, and whether they ascend or not.
TEST(FitSearchSorted, OfAnyDensity) {
  constexpr std::int64_t nx = 1000;
  std::mt19937 random(3);
  std::vector<double> x(nx);
  for (int i = 0; i < nx; ++i) x[i] = i;
  for (const int n : {1, 2, 3, 4, 5, 7, 8, 12, 31, 50, 500, 3000, 10000})
    for (const bool disturbed : {false, true})
      for (const double from : {-900., -9., 600., nx - 9.}) {
        std::vector<double> t(n);
        // The negative starts spread the sites over the whole partition and as far beyond it, -900
        // up to 1900; the others crowd them into a stretch of 18 cells, 600 to 618.
        const double to = from < 0 ? nx - from : from + 18;
        for (double& site : t) site = std::uniform_real_distribution<double>(from, to)(random);
        std::sort(t.begin(), t.end());
        // Disturbs sites at random distances of 1 to 99 by the last breakpoint, a NaN or a copy of
        // an earlier site. NaNs are kept to the second half, since after one the bound is at nx
        // and the remaining cells say little.
        for (int i = 0; i < n && disturbed; i += 1 + random() % 99)
          t[i] = i % 3 == 0 ? x.back() : i > n / 2 && i % 3 == 1 ? nan<double> : t[random() % (i + 1)];
        std::vector<std::int64_t> cells(n), expected;
        std::int64_t bound = 0, expectedBound = 0;
        // The rule of TheBoundNeverFalls, one site at a time: the last breakpoint bypasses the
        // bound, everything else raises it or takes it over.
        for (const double site : t) {
          if (site != x.back())
            expectedBound = std::max(expectedBound, std::upper_bound(x.begin(), x.end(), site) - x.begin());
          expected.push_back(site == x.back() ? nx - 1 : expectedBound);
        }
        zyn_df_kernel_dDFSortedSearch1D64(nx, x.data(), n, t.data(), &bound, 0, nullptr, 0, nullptr,
                                          cells.data(), 0, nullptr, nullptr, nullptr, nullptr);
        EXPECT_EQ(cells, expected) << n;
        EXPECT_EQ(bound, expectedBound) << n;
        // The same sites once more through a task, which may choose its own way of working but has
        // to arrive at the same cells.
        DFTask* task;
        zyn_df_kernel_dNewTask1D(&task, nx, x.data(), 0, 1, x.data(), 0, 1);
        EXPECT_EQ(zyn_df_kernel_dDFSearch1D(task, 0, n, t.data(), DFSitesSorted, nullptr, cells.data(),
                                            nullptr, nullptr, nullptr),
                  0);
        EXPECT_EQ(cells, expected) << n;
        zyn_df_kernel_DeleteTask(&task);
      }
}

// Nobody promises cells there, but nothing else may be written.
TEST(FitSearchSorted, InAPartitionThatDoesNotAscend) {
  const double x[] = {5, 1, 2, 3}, t[] = {2, 2, 2, 2, 2};
  std::int64_t cells[] = {7, 7, 7, 7, 7}, bound = 0;
  // Three of the five sites are passed, so the last two cells serve as a fence.
  zyn_df_kernel_dDFSortedSearch1D64(4, x, 3, t, &bound, 0, nullptr, 0, nullptr, cells, 0, nullptr, nullptr,
                                    nullptr, nullptr);
  EXPECT_EQ(cells[3], 7);
  EXPECT_EQ(cells[4], 7);
}

}  // namespace
