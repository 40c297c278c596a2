// What the constructions refuse, and in which order. A task is spoilt for its last test first, then also for
// the one before it, and so on: each time the new fault must decide the status.
#include "fit/task/task.hpp"
#include "tests/support/splines.hpp"
#include "tests/support/threading.hpp"

namespace {

double notANumber = std::numeric_limits<double>::quiet_NaN();

// A change to a task and the status it must lead to. Changes pile up on the same task, so each has
// to work on one already spoilt by the faults listed after it.
struct Fault {
  int status;
  void (*spoil)(DFTask& task);
};
const Fault badNx = {DFStatusBadNx, [](DFTask&task) { task.nx = 1; }},
            badHint = {DFStatusBadValuesHint, [](DFTask&task) { task.y_hint = 64; }},
            badCondition = {DFStatusBadBoundaryCondType, [](DFTask&task) { task.bc_type = 4; }},
            noBoundary = {DFStatusNoBoundaryCond, [](DFTask&task) { task.bc_type = 24, task.bc = nullptr; }},
            noBoundaryPeriodic = {DFStatusNoBoundaryCond,
                                  [](DFTask&task) { task.type = 3, task.bc = nullptr; }},
            noValues = {DFStatusNoValues, [](DFTask&task) { task.y.set(1, nullptr); }},
            noCoefficients = {DFStatusNoCoeffs, [](DFTask&task) { task.coeffs.set(1, nullptr); }},
            noInternal = {DFStatusNoInternalCond, [](DFTask&task) { task.ic = nullptr; }},
            open = {DFStatusNotPeriodic, [](DFTask&task) {
                      // NaN equals nothing, so the function cannot close whatever its last value
                      // is. This writes through the pointer that noValues clears, so open must
                      // stand after noValues in a list.
                      task.bc_type = 64;
                      static_cast<double*>(task.y[1])[0] = notANumber;
                    }};

// Each row is a sound task, but for the hyman one with condition 0, and its faults. The first row
// is spoilt from the right: open gives DFStatusNotPeriodic, then the missing coefficients take
// over, then the values, the hint and at last nx.
const struct {
  const SplineKind* kind;
  std::int64_t order, type, bc_type, ic_type;
  std::vector<Fault> faults;  // in the order of the tests
} cases[] = {
    {&linear, 2, 0, 0, 0, {badNx, badHint, noValues, noCoefficients, open}},
    {&natural, 4, 2, 12, 0, {badNx, badHint, badCondition, noValues, noCoefficients, open}},
    {&natural, 4, 2, 12, 0, {{DFStatusBadNx, [](DFTask& task) { task.nx = 2, task.bc_type = 1; }}, badHint}},
    {&byCurvature, 4, 2, 12, 2, {badNx, badHint, noBoundary, noValues, noCoefficients, noInternal}},
    {&hermite, 4, 2, 12, 1, {badNx, badHint, noBoundary, noValues, noCoefficients, open}},
    {&hermite, 4, 2, 64, 1, {{DFStatusNoBoundaryCond, [](DFTask& task) { task.bc = nullptr; }}, noInternal}},
    {&bessel, 4, 2, 12, 0, {badNx, badHint, noBoundary, noValues, noCoefficients, open}},
    {&akima, 4, 2, 12, 0, {badNx, badHint, badCondition, noValues, noCoefficients, open}},
    {&hyman, 4, 2, 64, 0, {badNx, badHint, noBoundaryPeriodic, noValues, noCoefficients, open}},
    {&hyman, 4, 2, 0, 0, {{DFStatusBadBoundaryCondType, [](DFTask&) {}}}},
    {&quadratic,
     3,
     0,
     128,
     0,
     {badHint,
      {DFStatusBadMethod, [](DFTask& task) { task.type = 2; }},
      {DFStatusBadBoundaryCondType, [](DFTask& task) { task.bc_type = 129; }},
      {DFStatusNoBoundaryCond, [](DFTask& task) { task.bc = nullptr; }},
      noValues,
      noCoefficients}},
    {&quadratic,
     3,
     1,
     12,
     8,
     {badHint,
      {DFStatusBadInternalCondType, [](DFTask& task) { task.ic_type = 4; }},
      {DFStatusBadBoundaryCondType, [](DFTask& task) { task.bc_type = 64; }},
      {DFStatusBadNx, [](DFTask& task) { task.nx = 2; }},
      noValues,
      noCoefficients,
      {DFStatusNoInternalCond, [](DFTask& task) { static_cast<double*>(task.ic)[3] = 2; }}}},
};

struct Task {
  // Two functions of six ones, so both close. The seven values of ic are the two ends and the
  // middles of the five cells; the last row of cases moves one of them onto the breakpoint 2. The
  // 7.0 in the coefficients marks what nobody has written.
  std::vector<double> x = {0, 1, 2, 3, 4, 5}, y, ic, bc = {1, 2}, coefficients;
  // Owned here and deleted once; a copy of this struct would delete it again. The task works on
  // the vectors above, so they must not be resized while it lives.
  DFTask* p;
  Task(const auto& c, std::int64_t coeff_hint = 0)
      : y(12, 1.0), ic({0, 0.5, 1.5, 2.5, 3.5, 4.5, 5}), coefficients(100, 7.0) {
    EXPECT_EQ(zyn_df_kernel_dNewTask1D(&p, 6, x.data(), 0, 2, y.data(), 0, 0), 0);
    EXPECT_EQ(zyn_df_kernel_dEditPPSpline1D(p, c.order, c.type, c.bc_type, bc.data(), 8, ic.data(),
                                            coefficients.data(), coeff_hint),
              0);
    // The call above passes 8 whatever the case, so the case's own value is put in afterwards.
    p->ic_type = c.ic_type;
  }
  ~Task() { zyn_df_kernel_DeleteTask(&p); }
};

TEST(FitRefusals, ComeInOrderAndWriteNothing) {
  for (const auto& c : cases) {
    DFConstruct* construct = c.kind->ofDoubles;
    EXPECT_EQ(construct(nullptr, 0, 0, nullptr), DFStatusNoTask);
    Task task(c);
    // This row is refused as it stands, which is why its only fault changes nothing.
    const int sound = c.kind == &hyman && c.bc_type == 0 ? DFStatusBadBoundaryCondType : DFStatusOk;
    EXPECT_EQ(construct(task.p, 0, 0, nullptr), sound) << c.kind->name;
    // The sound run may have filled the coefficients, so the marks are renewed for the count at
    // the end to see the refusals alone.
    std::fill(task.coefficients.begin(), task.coefficients.end(), 7.0);
    for (std::size_t k = c.faults.size(); k-- > 0;) {
      c.faults[k].spoil(*task.p);
      EXPECT_EQ(construct(task.p, 0, 0, nullptr), c.faults[k].status) << c.kind->name << ", fault " << k;
    }
    const bool byMethod = c.kind == &linear || c.kind == &natural;
    // All faults are still in place. Linear and natural look at the method before any of them; the
    // others report the first fault as before.
    EXPECT_EQ(construct(task.p, 0, 1, nullptr), byMethod ? +DFStatusBadMethod : c.faults[0].status);
    EXPECT_EQ(std::count(task.coefficients.begin(), task.coefficients.end(), 7.0), 100) << c.kind->name;
  }
}

// Coefficients of another order would be read wrongly. Functions in one block lie as far apart as the order
// said; had it been too low then, they would overwrite each other.
TEST(FitRefusals, CoefficientsOfAnotherOrder) {
  for (const auto& sound : cases) {
    // Refused for its condition even when sound, so it could never reach the 0 expected below.
    if (sound.bc_type == 0 && sound.kind == &hyman) continue;
    for (const int difference : {-1, 1}) {
      auto c = sound;
      c.order += difference;
      Task task(c), apart(c, DFStoragePerFunction);
      const auto status = [&](const Task& task) { return c.kind->ofDoubles(task.p, 0, 0, nullptr); };
      EXPECT_EQ(status(task), DFStatusBadOrder) << c.kind->name;
      task.p->order = sound.order;
      // Order 3 in place of 4 puts the second function 5 * 3 = 15 values after the first, which
      // needs 20, so correcting the order later does not help. Order 5 leaves 25, which is enough.
      EXPECT_EQ(status(task), difference < 0 ? +DFStatusBadOrder : 0) << c.kind->name;
      task.p->order = c.order, task.p->ny = 1;
      EXPECT_EQ(status(task), DFStatusBadOrder) << c.kind->name;
      // With a place of its own the second function no longer depends on the order given at first,
      // so correcting the order is enough in both directions.
      apart.p->coeffs.set(1, apart.coefficients.data() + 50);
      EXPECT_EQ(status(apart), DFStatusBadOrder) << c.kind->name;
      apart.p->order = sound.order;
      EXPECT_EQ(status(apart), 0) << c.kind->name;
    }
  }
}

// More breakpoints than any memory holds derivatives for.
TEST(FitRefusals, OutOfMemory) {
  for (const auto& c : cases) {
    if (c.kind != &natural && c.type != DFSplineWithKnots) continue;
    Task task(c, DFStoragePerFunction);
    task.p->coeffs.set(1, task.coefficients.data() + 50);
    // Derivatives for 2^60 points would take 2^63 bytes. The uniform hint lets the two ends stand
    // for all breakpoints.
    task.p->x_hint = DFPartitionUniform, task.p->nx = std::int64_t{1} << 60, task.p->ic = nullptr;
    EXPECT_EQ(c.kind->ofDoubles(task.p, 0, 0, nullptr), DFStatusNoMemory) << c.kind->name;
    EXPECT_EQ(std::count(task.coefficients.begin(), task.coefficients.end(), 7.0), 100);
  }
}

// Callers may look at what is left behind: the default spline goes from function to function, and the threads
// of the natural one leave out only the functions that do not close.
TEST(FitRefusals, OpenFunctionsAmongOthers) {
  SplineData<double> data;
  data.nx = 700, data.x = {0, 1}, data.bc_type = 64, data.bc = {0, 0}, data.ic_type = 2;
  data.ic.assign(698, 0.0);
  data.y.assign(3, std::vector<double>(700, 1.0));
  // The last value stays 1, so only the middle function is open.
  data.y[1][0] = 2;
  // Takes NaN as the sign of a coefficient that was not written.
  const auto written = [](const std::vector<double>& c) {
    return std::count_if(c.begin(), c.end(), [](double v) { return !std::isnan(v); });
  };
  const std::int64_t all = 4 * 699;
  const auto byFunctions = data.construct(byCurvature);
  EXPECT_EQ(byFunctions.status, DFStatusNotPeriodic);
  EXPECT_EQ(written(byFunctions.coefficients[0]), all);
  // The open function is noticed only near its end: of its last eight coefficients' worth, three
  // are written. The function after it is never begun.
  EXPECT_EQ(written(byFunctions.coefficients[1]), all - 8 + 3);
  EXPECT_EQ(written(byFunctions.coefficients[2]), 0);

  data.ic.clear(), data.ic_type = 0;
  // Without services nothing at all is written, although the status with threads below is reached
  // only after the closed functions are done.
  EXPECT_TRUE(data.construct(natural).untouched);
  const auto byThreads = data.construct(natural, &services::parallel);
  EXPECT_EQ(byThreads.status, DFStatusNotPeriodic);
  EXPECT_EQ(written(byThreads.coefficients[0]), all);
  EXPECT_EQ(written(byThreads.coefficients[1]), 0);
  EXPECT_EQ(written(byThreads.coefficients[2]), all);
  for (const SplineKind* kind : {&bessel, &akima, &hyman, &linear}) {
    data.order = kind == &linear ? 2 : 4;
    const auto result = data.construct(*kind, &services::parallel);
    EXPECT_TRUE(result.status == DFStatusNotPeriodic && result.untouched) << kind->name;
  }
}

// How long work is cut, as the caller's services see it.
TEST(FitThreads, TasksFollowTheSize) {
  SplineData<double> data;
  data.x = {0, 1};
  // Returns a copy of the calls recorded for one construction; clearing them first keeps the cases
  // apart.
  const auto calls = [&](const SplineKind& kind, std::int64_t nx, int ny, std::int64_t threads) {
    data.nx = nx, data.order = &kind == &linear ? 2 : 4;
    data.y.assign(ny, std::vector<double>(nx, 1.0));
    services::calls.clear();
    services::threads = threads;
    EXPECT_EQ(data.construct(kind, &services::parallel).status, 0);
    return services::calls;
  };
  const auto none = [](const auto& calls) { return calls.empty(); };
  const auto one = [](const auto& calls, std::int64_t tasks, std::int64_t threads) {
    return calls.size() == 1 && calls[0].tasks == tasks && calls[0].threads == threads;
  };
  EXPECT_TRUE(none(calls(bessel, 511, 1, 4)));
  // No threads on offer still makes one call, with one task on one thread. In the cases below the
  // threads asked for are the smaller of the tasks and those on offer, as 2 of 3 and then 3 for 4
  // tasks.
  EXPECT_TRUE(one(calls(bessel, 512, 1, 0), 1, 1));
  EXPECT_TRUE(one(calls(bessel, 2051, 5, 3), 2, 2));
  EXPECT_TRUE(one(calls(akima, 2055, 5, 3), 4, 3));
  EXPECT_TRUE(none(calls(linear, 4097, 1, 8)));
  EXPECT_TRUE(one(calls(linear, 4098, 1, 8), 5, 5));
  EXPECT_TRUE(none(calls(natural, 299, 10, 8)));
  // The natural spline makes one task of each function, so ten here whatever the length. The
  // length from which it pays depends on the threads: 300 with 8, but 600 with 7.
  EXPECT_TRUE(one(calls(natural, 300, 10, 8), 10, 8));
  EXPECT_TRUE(none(calls(natural, 599, 10, 7)));
  EXPECT_TRUE(one(calls(natural, 600, 10, 7), 10, 7));
  EXPECT_TRUE(none(calls(natural, 600, 1, 8)));
  // The number is shared by all tests using these services, so the 8 of the last case must not
  // stay behind.
  services::threads = 4;
}

}  // namespace
