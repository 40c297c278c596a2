// However a request is split into calls, a stream gives the same numbers, and is left in the same state.
#include <immintrin.h>
#include <pthread.h>

#include <algorithm>
#include <string>

#include "tests/support/stream.hpp"

namespace {

// One row of the table below. All distributions get the same signature through draw, and size lets
// the tests handle their results as plain bytes.
struct Distribution {
  const char* name;
  int size;  // of a result, in bytes
  int (*draw)(StreamHeader* s, int n, void* r);
};
// The lambda captures nothing, so it converts to the function pointer in the row. The name is made
// of the distribution and its parameters but leaves out the method: the three Gaussian rows for
// double are all called "Gaussian 1, 2".
#define DOUBLES(name, method, ...)                                                                 \
  {                                                                                                \
#name " " #__VA_ARGS__, 8,                                                                     \
        [](StreamHeader * s, int n,                                                                \
           void* r) { return _ebodRng##name(method, s, n, static_cast<double*>(r), __VA_ARGS__); } \
  }
#define FLOATS(name, method, ...)                                                                 \
  {                                                                                               \
#name " " #__VA_ARGS__ ", float", 4,                                                          \
        [](StreamHeader * s, int n,                                                               \
           void* r) { return _ebosRng##name(method, s, n, static_cast<float*>(r), __VA_ARGS__); } \
  }
// Makes two rows of one line, so BOTH(Uniform, 0, -1, 3) becomes "Uniform -1, 3" and "Uniform -1,
// 3, float".
#define BOTH(...) DOUBLES(__VA_ARGS__), FLOATS(__VA_ARGS__)
#define INTEGERS(name, method, ...)                                                                      \
  {                                                                                                      \
#name " " #__VA_ARGS__, 4,                                                                           \
        [](StreamHeader * s, int n,                                                                      \
           void* r) { return _eboiRng##name(method, s, n, static_cast<std::int32_t*>(r), __VA_ARGS__); } \
  }

// Every test here runs through the whole table, so a new row is checked for splitting, flushing
// and stack use at once. Several parameters for one distribution are there to reach its different
// methods.
const Distribution distributions[] = {
    BOTH(Uniform, 0, -1, 3),
    BOTH(Gaussian, 0, 1, 2),
    BOTH(Gaussian, 1, 1, 2),
    BOTH(Gaussian, 2, 1, 2),
    BOTH(Exponential, 0, 1, 2),
    BOTH(Gumbel, 0, 1, 2),
    BOTH(Laplace, 0, 1, 2),
    BOTH(Rayleigh, 0, 1, 2),
    BOTH(Weibull, 0, 2.5, 1, 2),
    BOTH(Cauchy, 0, 1, 2),
    BOTH(Lognormal, 0, 1, 2, 3, 4),
    BOTH(Lognormal, 1, 1, 2, 3, 4),
    BOTH(Gamma, 0, 0.3, 1, 2),
    BOTH(Gamma, 0, 0.7, 1, 2),
    BOTH(Gamma, 0, 1, 1, 2),
    BOTH(Gamma, 0, 2.5, 1, 2),
    BOTH(ChiSquare, 0, 1),
    BOTH(ChiSquare, 0, 3),
    BOTH(ChiSquare, 0, 8),
    BOTH(ChiSquare, 0, 5),
    BOTH(Beta, 0, 0.5, 0.5, 1, 2),
    BOTH(Beta, 0, 0.9, 0.9, 1, 2),
    BOTH(Beta, 0, 0.5, 3, 1, 2),
    BOTH(Beta, 0, 3, 0.5, 1, 2),
    BOTH(Beta, 0, 2, 3, 1, 2),
    BOTH(Beta, 0, 1, 3, 1, 2),
    BOTH(Beta, 0, 5000, 3, 1, 2),
    DOUBLES(Beta, 0, 1e7, 3, 1, 2),
    INTEGERS(Uniform, 0, -5, 1000),
    INTEGERS(Bernoulli, 0, 0.3),
    INTEGERS(Bernoulli, 0, 1e-5),
    INTEGERS(Geometric, 0, 0.1),
    INTEGERS(Geometric, 0, 1e-5),
    INTEGERS(Poisson, 0, 5),
    INTEGERS(Poisson, 0, 50),
    INTEGERS(Poisson, 0, 5000),
    INTEGERS(Poisson, 0, 1e6),
    INTEGERS(Poisson, 1, 0.5),
    INTEGERS(Poisson, 1, 50),
    INTEGERS(Poisson, 1, 5000),
    INTEGERS(Binomial, 0, 20, 0.3),
    INTEGERS(Binomial, 0, 1000, 0.7),
    INTEGERS(Binomial, 0, 1000000, 0.3),
    INTEGERS(Hypergeometric, 0, 100, 30, 40),
    INTEGERS(Hypergeometric, 0, 10000, 1000, 4000),
    INTEGERS(Hypergeometric, 0, 100000000, 50000000, 10000000),
    INTEGERS(Negbinomial, 0, 3, 0.2),
    INTEGERS(Negbinomial, 0, 2, 0.012),
    INTEGERS(Negbinomial, 0, 0.5, 1e-4),
    INTEGERS(Negbinomial, 0, 50, 0.1),
    INTEGERS(Negbinomial, 0, 50, 1e-4),
    INTEGERS(Negbinomial, 0, 50, 1e-7),
};

}  // namespace

// One number, a few, and as many as fill vectors are made by different ways.
TEST(Splits, DoNotShow) {
  // One round of these lengths makes 1537 numbers. In the second round the 1030 is cut to the 964
  // that are left of 3000.
  constexpr int total = 3000, sizes[] = {1, 2, 7, 15, 16, 17, 1, 1, 3, 400, 5, 31, 1030, 8};
  for (const int id : {BrngMT19937, BrngPhilox4x32x10, BrngSFMT19937, BrngMCG59})
    for (const Distribution& distribution : distributions) {
      SCOPED_TRACE(std::string(distribution.name) + " of generator " + std::to_string(id >> 20));
      // split has to be copied before whole gives any numbers, so that both start from the same
      // state.
      const Stream whole(id, {7}), split(whole);
      std::vector<char> all(total * distribution.size), parts(all);
      ASSERT_EQ(cleanly([&] { return distribution.draw(whole, total, all.data()); }), 0);
      for (int k = 0, i = 0, n; k < total; k += n) {
        n = std::min(sizes[i++ % std::size(sizes)], total - k);
        ASSERT_EQ(cleanly([&] { return distribution.draw(split, n, &parts[k * distribution.size]); }), 0);
      }
      // Compares bytes and not values, so 0 and -0 count as different.
      EXPECT_EQ(all, parts);
      // Equal results could still leave the generators at different places; the next numbers show
      // that both have taken equally many.
      EXPECT_EQ(whole.doubles(2), split.doubles(2));
    }
}

// As programs linked with -ffast-math do it
TEST(Numbers, DoNotDependOnFlushing) {
  for (const Distribution& distribution : distributions)
    for (const int n : {1, 10, 1000}) {
      const Stream stream(BrngMT19937, {7}), other(stream);
      std::vector<char> plain(n * distribution.size), flushed(plain);
      ASSERT_EQ(distribution.draw(stream, n, plain.data()), 0);
      // 0x8000 flushes tiny results to zero and 0x0040 treats tiny operands as zero.
      const unsigned mxcsr = _mm_getcsr(), flushing = mxcsr | 0x8040;
      _mm_setcsr(flushing);
      const int status = distribution.draw(other, n, flushed.data());
      // Has to be read before the next line puts the old mode back, and that in turn comes before
      // the checks, so that they run in the normal mode.
      const unsigned after = _mm_getcsr();
      _mm_setcsr(mxcsr);
      EXPECT_EQ(status, 0);
      // The call must leave the caller's mode as it was. The low six bits are masked out because
      // they only record exceptions, which arithmetic may raise.
      EXPECT_EQ(after & ~0x3Fu, flushing & ~0x3Fu) << distribution.name;
      EXPECT_EQ(plain, flushed) << distribution.name << ", " << n;
    }
}

// Some runtimes give threads 32 KB. A call that needs more would write to whatever lies below.
TEST(FewNumbers, FitOnSmallStacks) {
  // The thread's stack is the upper end of this array. Stacks grow downwards, so a call that needs
  // too much runs into the lower part, which is static and thus starts as zeros.
  alignas(4096) static char memory[256 << 10];
#ifdef __SANITIZE_ADDRESS__  // which surrounds every array with more memory
  constexpr std::size_t size = 64 << 10;
#else
  constexpr std::size_t size = 32 << 10;
#endif
  char* const stack = std::end(memory) - size;
  struct Call {
    const Distribution& distribution;
    StreamHeader* stream;
  };
  // Captures nothing because pthread_create takes a plain function pointer; what it needs comes
  // through Call. The 16 doubles have room for floats and integers too and lie on the small stack
  // themselves.
  const auto draw = [](void* given) -> void* {
    const Call& call = *static_cast<const Call*>(given);
    double r[16];
    for (const int n : {1, 2, 16}) call.distribution.draw(call.stream, n, r);
    return nullptr;
  };
  for (const Distribution& distribution : distributions) {
    const Stream stream(BrngMT19937, {7});
    Call call = {distribution, stream};
    draw(&call);  // the first call ever loads a library
    pthread_attr_t attributes;
    pthread_t thread;
    pthread_attr_init(&attributes);
    pthread_attr_setstack(&attributes, stack, size);
    ASSERT_EQ(pthread_create(&thread, &attributes, draw, &call), 0);
    // The thread must have ended before its stack is given to the next one and before the memory
    // below is looked at. Call lives in this function as well, so it has to outlast the thread.
    pthread_join(thread, nullptr);
    pthread_attr_destroy(&attributes);
    // Without the sanitizer, 256 KB less 32 KB leaves 229376 bytes, which all have to be zero
    // still.
    EXPECT_EQ(std::count(memory, stack, 0), stack - memory) << distribution.name;
    // Cleared again, so that one distribution's overrun is not counted against those that follow.
    std::fill(memory, stack, 0);
  }
}
