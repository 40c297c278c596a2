// The BLAS and LAPACK entries against plain sums, with dimensions that all differ, so that a swapped
// argument shows.
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <random>
#include <string>
#include <thread>
#include <vector>

#include "common/core_library.hpp"

namespace {

// Whatever another thread is doing at that moment: loading the library, in the first call of a process, or
// computing. Comes before the tests that load it into this process.
TEST(LinearAlgebraFork, ForkedProcessesComputeToo) {
  // Factorizes a matrix of ones with 2 on the diagonal, which is the identity plus a matrix of
  // ones and therefore positive definite. The result is 0 on success, fit to be an exit code.
  const auto factorize = [] {
    constexpr std::int64_t order = 200;
    double a[order * order];  // no memory from the address sanitizer, whose lock may stay closed after a fork
    std::fill_n(a, order * order, 1);
    for (int j = 0; j < order; ++j) a[j * order + j] = 2;
    // Starts at a value that is no success, so that a call which never sets it is noticed.
    std::int64_t info = -1;
    core::zyn_lapack_dpotrf("U", &order, a, &order, &info);
    return static_cast<int>(info);
  };
  // Runs `work` in a forked process and returns the raw wait status, which is 0 only if the child
  // exited by itself with code 0; death by a signal gives another value. _exit leaves out the exit
  // handlers and buffered output that the child has inherited from the test.
  const auto inChild = [](auto work) {
    const pid_t child = fork();
    if (child == 0) _exit(work());
    int status = -1;
    waitpid(child, &status, 0);
    return status;
  };
  // Forks after 0 to 9.75 milliseconds, in steps of 250 microseconds, to meet the other thread at
  // different stages of its first calls. Each delay has a process of its own, since the library is
  // loaded only once in each.
  for (int delay = 0; delay < 40; ++delay)
    ASSERT_EQ(inChild([&] {
                std::atomic<bool> done = false;
                std::thread other([&] {
                  while (!done) factorize();
                });
                std::this_thread::sleep_for(std::chrono::microseconds(250 * delay));
                const int status = inChild([&] {
                  // A child that hangs on a lock is ended by the alarm after ten seconds, and its
                  // status is then not 0.
                  alarm(10);
                  return factorize();
                });
                // Has to come before the join, as the thread computes until it sees this.
                done = true;
                other.join();
                // An exit code keeps only the lower 8 bits. A wait status of 256, which stands for
                // exit code 1, would pass as 0 if it were handed on as it is.
                return status == 0 ? 0 : 1;
              }),
              0)
        << delay;
}

// By columns. The leading dimension is larger than the number of rows; what lies between is NaN.
template <class T>
struct Matrix {
  // `ld` must stay ahead of `data`: members are initialized in this order, and the size of `data`
  // is computed from it.
  std::int64_t rows, columns, ld;
  std::vector<T> data;
  Matrix(std::int64_t rows, std::int64_t columns, std::function<double(int, int)> element)
      : rows(rows), columns(columns), ld(rows + 3), data(ld * columns, NAN) {
    for (int j = 0; j < columns; ++j)
      for (int i = 0; i < rows; ++i) (*this)(i, j) = static_cast<T>(element(i, j));
  }
  // With 5 rows `ld` is 8, so element (2, 1) lies at 2 + 1 * 8 = 10, and places 5 to 7 hold NaN. A
  // routine that takes the number of rows for the distance between columns reads these and spoils
  // its result.
  T& operator()(std::int64_t i, std::int64_t j) { return data[i + j * ld]; }
};
double noise(int, int) {
  // One generator with the default seed serves all matrices, so the numbers a test gets depend on
  // what has drawn from it before.
  static std::mt19937 generator;
  return std::uniform_real_distribution(-1.0, 1.0)(generator);
}
// Adds in double for float matrices too, so that the expected value hardly contributes to the
// error.
double sum(int count, std::function<double(int)> term) {
  double total = 0;
  for (int i = 0; i < count; ++i) total += term(i);
  return total;
}

template <class T>
class LinearAlgebra : public testing::Test {
 protected:
  // An absolute bound, suitable because the elements compared are of the order of 1.
  static constexpr double tolerance = sizeof(T) == 4 ? 2e-5 : 2e-13;
  static constexpr bool isDouble = sizeof(T) == 8;
  // The two functions differ in type, and a function with a deduced return type can have only one.
  // `if constexpr` discards the other return statement.
  template <class D, class S>
  static auto& pick(D& forDouble, S& forFloat) {
    if constexpr (isDouble)
      return forDouble;
    else
      return forFloat;
  }
  // Compares the part of a matrix that `inside` selects.
  static void expect(
      Matrix<T>& found, std::function<double(int, int)> wanted,
      std::function<bool(int, int)> inside = [](int, int) { return true; }) {
    for (int j = 0; j < found.columns; ++j)
      for (int i = 0; i < found.rows; ++i)
        if (inside(i, j)) {
          // A failed ASSERT leaves only this function; the test that called it goes on.
          ASSERT_NEAR(found(i, j), wanted(i, j), tolerance) << i << ", " << j;
        }
  }
  static bool upper(int i, int j) { return i <= j; }
  static bool lower(int i, int j) { return i >= j; }

  const std::int64_t m = 5, n = 7, k = 4;
  const T alpha = 1.5, beta = -0.5, zero = 0;
};
using Types = testing::Types<float, double>;
TYPED_TEST_SUITE(LinearAlgebra, Types);

TYPED_TEST(LinearAlgebra, Products) {
  using T = TypeParam;
  using M = Matrix<T>;
  // The base class depends on the template parameter, so its members are found only through
  // `this`.
  const auto &m = this->m, &n = this->n, &k = this->k;
  const auto &alpha = this->alpha, &beta = this->beta;
  // `at` is stored as k rows by m columns, the transposed left factor. The calls still pass m, n
  // and k, the sizes after transposition.
  M at(k, m, noise), b(k, n, noise), c(m, n, noise), before = c;
  auto product = [&](int i, int j) { return sum(k, [&](int l) { return at(l, i) * b(l, j); }); };
  auto updated = [&](int i, int j) { return alpha * product(i, j) + beta * before(i, j); };
  this->pick(core::zyn_blas_dgemm, core::zyn_blas_sgemm)("T", "N", &m, &n, &k, &alpha, at.data.data(), &at.ld,
                                                         b.data.data(), &b.ld, &beta, c.data.data(), &c.ld);
  this->expect(c, updated);
  // The second entry starts from the same values, for beta mixes the old contents into the result.
  // Its options are in lower case, which must be understood as well.
  c = before;
  this->pick(core::zyn_blas_xdgemm, core::zyn_blas_xsgemm)("t", "n", &m, &n, &k, &alpha, at.data.data(),
                                                           &at.ld, b.data.data(), &b.ld, &beta, c.data.data(),
                                                           &c.ld);
  this->expect(c, updated);

  // The increments are the leading dimensions, 5 for x and 4 for y. x(0, i) is thus element 5 * i
  // of the storage, and reading x without its increment would meet the second row and NaN.
  M x(2, m, noise), y(1, n, noise), y0 = y;  // a row of x, the elements of y one after another
  this->pick(core::zyn_blas_dgemv, core::zyn_blas_sgemv)("T", &m, &n, &alpha, before.data.data(), &before.ld,
                                                         x.data.data(), &x.ld, &beta, y.data.data(), &y.ld);
  this->expect(y, [&](int, int j) {
    return alpha * sum(m, [&](int i) { return before(i, j) * x(0, i); }) + beta * y0(0, j);
  });

  // `s` is not symmetric: the expected sum mirrors the lower triangle, so a routine that read the
  // upper one would give other numbers. `r` starts with noise, which a beta of 0 must wipe out.
  M s(m, m, noise), r(m, n, noise);
  this->pick(core::zyn_blas_xdsymm, core::zyn_blas_xssymm)("L", "L", &m, &n, &alpha, s.data.data(), &s.ld,
                                                           before.data.data(), &before.ld, &this->zero,
                                                           r.data.data(), &r.ld);
  this->expect(r, [&](int i, int j) {
    return alpha * sum(m, [&](int l) { return s(std::max(i, l), std::min(i, l)) * before(l, j); });
  });

  M a(m, m, noise), a0 = a;
  auto rankOne = [&](int i, int j) { return a0(i, j) + alpha * x(0, i) * x(0, j); };
  for (auto* syr : {&this->pick(core::zyn_blas_dsyr, core::zyn_blas_ssyr),
                    &this->pick(core::zyn_blas_xdsyr, core::zyn_blas_xssyr)}) {
    a = a0;
    (*syr)("u", &m, &alpha, x.data.data(), &x.ld, a.data.data(), &a.ld);
    this->expect(a, rankOne, this->upper);
    // A sample from the other triangle, which the update must leave alone.
    EXPECT_EQ(a(2, 0), a0(2, 0));
  }
  for (auto* syrk : {&this->pick(core::zyn_blas_dsyrk, core::zyn_blas_ssyrk),
                     &this->pick(core::zyn_blas_xdsyrk, core::zyn_blas_xssyrk)}) {
    // Begins anew for each of the two entries, since the update adds to what is there.
    a = a0;
    (*syrk)("u", "t", &m, &k, &alpha, at.data.data(), &at.ld, &beta, a.data.data(), &a.ld);
    this->expect(
        a,
        [&](int i, int j) {
          return alpha * sum(k, [&](int l) { return at(l, i) * at(l, j); }) + beta * a0(i, j);
        },
        this->upper);
  }
}

// Without the library of linear algebra, which can't be opened here, all else is at work.
TEST(LinearAlgebraDeathTest, SaysWhatIsMissing) {
  // Runs in the child process of the death test, so the limit on descriptors does not reach the
  // other tests. Googletest runs suites whose names end in DeathTest first, before others have
  // loaded the library into the process.
  const auto call = [] {
    // Both limits are 0: no file can be opened any more, libraries included, while the error
    // output that is already open keeps working.
    const rlimit none = {};
    setrlimit(RLIMIT_NOFILE, &none);
    const std::int64_t one = 1;
    double a = 2, x = 3, y = 0;
    core::zyn_serv_print(1, 752, 1, "vsExp");
    core::zyn_blas_dgemv("N", &one, &one, &a, &a, &one, &x, &one, &y, &y, &one);
  };
  // The pattern wants both messages in this order: the print entry works without the library, and
  // only the product then ends the process with code 3.
  EXPECT_EXIT(call(), testing::ExitedWithCode(3), "vsExp: overflow\nlinear algebra: libopenblas");
}

// A library that is called OpenBLAS but has no routines comes first, and the real one in the place of LAPACK.
TEST(LinearAlgebraSearch, GoesOnToALibraryWithTheRoutine) {
  namespace fs = std::filesystem;
  // Loads the library, looks up the routine and asks the loader which file holds it, so the test
  // needs no fixed paths.
  const auto fileOf = [](const char* library, const char* routine) {
    Dl_info found{};
    dladdr(dlsym(dlopen(library, RTLD_NOW), routine), &found);
    return fs::path(found.dli_fname);
  };
  // The process id keeps test runs at the same time out of each other's folder.
  const fs::path folder = fs::path(testing::TempDir()) / ("libraries" + std::to_string(getpid()));
  fs::create_directory(folder);
  fs::create_symlink(fileOf("libm.so.6", "hypot"), folder / "libopenblas.so.0");
  fs::create_symlink(fileOf("libopenblas.so.0", "dpotrf_"), folder / "liblapack.so.3");
  // The link is read here because in the shell /proc/self would be another process. The filter
  // picks the second of the types, double, and leaves this test out, which would otherwise start
  // itself again.
  const std::string tests =
      "'" + fs::read_symlink("/proc/self/exe").string() + "' --gtest_filter=LinearAlgebra/1.*";
  // The loader reads the search path when a process starts, so the tests have to run in a new one.
  // The result is 0 only if they all pass.
  EXPECT_EQ(std::system(("LD_LIBRARY_PATH=" + folder.string() + " " + tests).c_str()), 0);
  fs::remove_all(folder);
}

// Long columns, so that the work buffers of two calls overlap in time.
TYPED_TEST(LinearAlgebra, CallsFromSeveralThreads) {
  using T = TypeParam;
  const std::int64_t order = 9, length = 4000;
  // Elements are whole numbers from 0 to 4. A sum of 4000 products is at most 64000, or 96000
  // after alpha, which even a float holds exactly. The result therefore does not depend on the
  // order of additions and may be compared without a tolerance.
  const Matrix<T> a(length, order, [](int i, int j) { return i * (j + 7) % 5; });
  const auto square = [&] {
    std::vector<T> c(order * order);
    this->pick(core::zyn_blas_xdsyrk, core::zyn_blas_xssyrk)(
        "U", "T", &order, &length, &this->alpha, a.data.data(), &a.ld, &this->zero, c.data(), &order);
    return c;
  };
  const std::vector<T> alone = square();
  std::atomic<int> wrong = 0;
  for (int round = 0; round < 200; ++round) {
    // The threads are joined when the vector goes at the end of each round, so the next round
    // starts with new ones and `wrong` is final when it is read.
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 4; ++thread)
      threads.emplace_back([&] {
        for (int i = 0; i < 20; ++i) wrong += square() != alone;
      });
  }
  EXPECT_EQ(wrong, 0);
}

TYPED_TEST(LinearAlgebra, TriangularProducts) {
  using T = TypeParam;
  const auto &m = this->m, &n = this->n;
  const T alpha = this->alpha;
  Matrix<T> a(m, m, noise), b0(m, n, noise), b = b0;
  auto transposed = [&](int i, int j) {  // alpha * a' * b with the upper triangle
    // Row i of the transposed upper triangle ends at the diagonal, hence i + 1 terms. What `a`
    // holds below the diagonal is noise, and using it would show.
    return alpha * sum(i + 1, [&](int l) { return a(l, i) * b0(l, j); });
  };
  this->pick(core::zyn_blas_dtrmm, core::zyn_blas_strmm)("L", "U", "T", "N", &m, &n, &alpha, a.data.data(),
                                                         &a.ld, b.data.data(), &b.ld);
  this->expect(b, transposed);

  // These entries take their sizes as 32-bit integers, unlike the one above with 64 bits.
  const std::int32_t rows = m, lda = a.ld, ldb = b.ld;
  for (auto* trmm : {&this->pick(core::zyn_blas4arq_dtrmm, core::zyn_blas4arq_strmm),
                     &this->pick(core::zyn_blas_xdtrmm_4arq, core::zyn_blas_xstrmm_4arq)}) {
    const std::int32_t columns = n;
    b = b0;
    (*trmm)("L", "U", "T", "N", &rows, &columns, &alpha, a.data.data(), &lda, b.data.data(), &ldb);
    this->expect(b, transposed);
  }
  // The lower triangle column by column without gaps: for m = 5 there are 15 elements, and the
  // columns begin at 0, 5, 9, 12 and 14.
  std::vector<T> packed;
  for (int j = 0; j < m; ++j)
    for (int i = j; i < m; ++i) packed.push_back(a(i, j));
  // With 2 columns the other five must come back unchanged; 7 covers the whole matrix.
  for (const std::int32_t columns : {2, 7}) {
    b = b0;
    this->pick(core::zyn_blas4arq_dptrmm, core::zyn_blas4arq_sptrmm)(
        "L", "L", "N", "N", &rows, &columns, &alpha, packed.data(), b.data.data(), &ldb);
    this->expect(b, [&](int i, int j) {
      return j < columns ? alpha * sum(i + 1, [&](int l) { return a(i, l) * b0(l, j); }) : b0(i, j);
    });
  }
}

TYPED_TEST(LinearAlgebra, Factorizations) {
  using T = TypeParam;
  const auto& m = this->m;
  // Symmetric, positive definite, and with well separated eigenvalues.
  Matrix<T> a(m, m, [](int i, int j) { return i == j ? 3 + i : 0.5 / (1 + i + j); }), c = a;
  std::int64_t info = -1;
  auto times = [&](Matrix<T>& x, int i, int j) { return sum(m, [&](int l) { return a(i, l) * x(l, j); }); };

  this->pick(core::zyn_lapack_dpotrf, core::zyn_lapack_spotrf)("L", &m, c.data.data(), &c.ld, &info);
  EXPECT_EQ(info, 0);
  // The product of the factor with its transpose must give the matrix back. Terms beyond the
  // smaller index are left out because the factor is zero there, though `c` still holds old
  // elements in that place.
  this->expect(
      a, [&](int i, int j) { return sum(std::min(i, j) + 1, [&](int l) { return c(i, l) * c(j, l); }); });
  Matrix<T> inverse = c;
  this->pick(core::zyn_lapack_dtrtri, core::zyn_lapack_strtri)("L", "N", &m, inverse.data.data(), &inverse.ld,
                                                               &info);
  EXPECT_EQ(info, 0);
  // The diagonal of a triangular inverse consists of the reciprocals of the factor's diagonal.
  for (int i = 0; i < m; ++i) EXPECT_NEAR(inverse(i, i) * c(i, i), 1, this->tolerance);
  this->pick(core::zyn_lapack_dpotri, core::zyn_lapack_spotri)("L", &m, c.data.data(), &c.ld, &info);
  EXPECT_EQ(info, 0);
  // potri fills only the lower triangle, but the product below needs the whole inverse.
  for (int j = 0; j < m; ++j)
    for (int i = 0; i < j; ++i) c(i, j) = c(j, i);
  for (int j = 0; j < m; ++j)
    for (int i = 0; i < m; ++i) EXPECT_NEAR(times(c, i, j), i == j, this->tolerance);

  Matrix<T> vectors = a;
  // Enough for both eigenvalue routines: for order 5 the packed one asks for 1 + 6 * 5 + 25 = 56
  // numbers and 3 + 5 * 5 = 28 integers.
  std::vector<T> values(m), work(100);
  const std::int64_t size = work.size(), integers = 60;
  auto checkVectors = [&] {
    EXPECT_EQ(info, 0);
    EXPECT_TRUE(std::is_sorted(values.begin(), values.end()));
    // Checks that the matrix times a vector equals the eigenvalue times that vector, which holds
    // for either sign a routine may choose.
    for (int j = 0; j < m; ++j)
      for (int i = 0; i < m; ++i)
        EXPECT_NEAR(times(vectors, i, j), values[j] * vectors(i, j), 10 * this->tolerance);
  };
  this->pick(core::zyn_lapack_dsyev, core::zyn_lapack_ssyev)("V", "U", &m, vectors.data.data(), &vectors.ld,
                                                             values.data(), work.data(), &size, &info);
  checkVectors();
  std::vector<T> packed;
  for (int j = 0; j < m; ++j)
    for (int i = j; i < m; ++i) packed.push_back(a(i, j));
  std::vector<std::int64_t> iwork(integers);
  // Removes the vectors of the first routine, which would otherwise pass for those of the second.
  std::fill(vectors.data.begin(), vectors.data.end(), T(NAN));
  this->pick(core::zyn_lapack_dspevd, core::zyn_lapack_sspevd)("V", "L", &m, packed.data(), values.data(),
                                                               vectors.data.data(), &vectors.ld, work.data(),
                                                               &size, iwork.data(), &integers, &info);
  checkVectors();

  a(1, 1) = -1;
  this->pick(core::zyn_lapack_dpotrf, core::zyn_lapack_spotrf)("U", &m, a.data.data(), &a.ld, &info);
  // The first pivot is 3 and the second -1 - 0.25^2 / 3, below zero, so the factorization stops at
  // the second, counted from 1.
  EXPECT_EQ(info, 2);
}

// Solutions of strong-diagonal systems, put back into the equations; each side as if solved alone. The scale
// of the equations, which the step of a partition may give them, does not matter.
TYPED_TEST(LinearAlgebra, Tridiagonal) {
  using T = TypeParam;
  std::int64_t info;
  const T large = std::sqrt(std::numeric_limits<T>::max());
  const T small = std::pow(std::numeric_limits<T>::min(), T(0.29));  // some products of pivots are subnormal
  for (const std::int64_t n : {1, 2, 3, 4, 5, 6, 17, 64, 1001})
    for (const T scale : {T(1), large, small, 1 / large}) {
      constexpr std::int64_t sides = 7;
      const std::int64_t one = 1;
      const auto entry = [&](int i, int j) { return scale * noise(i, j); };
      // The diagonal has at least twice the scale and the two neighbours together at most that, so
      // elimination needs no exchange of rows.
      Matrix<T> d(n, 1, [&](int i, int) { return scale * (3 + noise(i, 0)); });
      Matrix<T> dl(n, 1, entry), du(n, 1, entry), b(n, sides, entry);
      // Factorization and solution overwrite their arguments; the copies serve the check and the
      // second way of solving.
      const std::vector<T> lower = dl.data, diagonal = d.data, upper = du.data, right = b.data;

      this->pick(core::ddttrfb_4dfl, core::sdttrfb_4dfl)(&n, dl.data.data(), d.data.data(), du.data.data(),
                                                         &info);
      EXPECT_EQ(info, 0);
      this->pick(core::ddttrsb_4dfl, core::sdttrsb_4dfl)("N", &n, &sides, dl.data.data(), d.data.data(),
                                                         du.data.data(), b.data.data(), &b.ld, &info);
      EXPECT_EQ(info, 0);
      for (int s = 0; s < sides; ++s) {
        const T* x = &b(0, s);
        for (int i = 0; i < n; ++i) {
          // Row i of the equations: lower[i - 1] stands left of the diagonal and upper[i] right of
          // it, and the first and last rows lack one neighbour. Dividing by the scale lets one
          // tolerance serve all scales.
          double found = diagonal[i] * x[i];
          if (i > 0) found += lower[i - 1] * x[i - 1];
          if (i + 1 < n) found += upper[i] * x[i + 1];
          ASSERT_NEAR(found / scale, right[i + s * b.ld] / scale, this->tolerance)
              << n << ": " << i << ", " << s;
        }
        std::vector<T> alone(right.begin() + s * b.ld, right.begin() + s * b.ld + n);
        std::vector<T> l = lower, m = diagonal, u = upper;
        this->pick(core::ddtsvb_4dfl, core::sdtsvb_4dfl)(&n, &one, l.data(), m.data(), u.data(), alone.data(),
                                                         &n, &info);
        EXPECT_EQ(info, 0);
        // Equal without tolerance: neither the number of sides nor factorizing and solving in one
        // call may change a result.
        EXPECT_TRUE(std::equal(alone.begin(), alone.end(), x)) << n << ": " << s;
      }
    }
  for (std::int64_t n = 1; n <= 9; ++n)  // a zero pivot is found in every row, a NaN is none
    for (int row = 0; row < n; ++row)
      for (const T pivot : {T(0), T(NAN)}) {
        const std::int64_t one = 1;
        // Zeros beside the diagonal keep the pivots as they are, so row 2 with a zero must give an
        // info of 3.
        std::vector<T> dl(n), d(n, 1), du(n), b(n, 1);
        d[row] = pivot;
        this->pick(core::ddtsvb_4dfl, core::sdtsvb_4dfl)(&n, &one, dl.data(), d.data(), du.data(), b.data(),
                                                         &n, &info);
        EXPECT_EQ(info, pivot == 0 ? row + 1 : 0) << n;
      }
}

}  // namespace
