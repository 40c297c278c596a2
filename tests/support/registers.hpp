// What the library leaves in the caller's registers.
#pragma once
#include <cpuid.h>
#include <gtest/gtest.h>

// As long as the upper halves of vector registers hold something, every instruction for 16 bytes waits for
// them: the caller's own loops would take 4 to 6 times as long from then on.
class CleanRegisters {
 public:
  CleanRegisters() {
    if (isKnown()) release();
  }
  ~CleanRegisters() {
    if (!isKnown()) return;
    EXPECT_FALSE(areInUse()) << "upper halves of vector registers are in use";
  }

 private:
  static void release() { asm volatile("vzeroupper" ::: "memory"); }
  static bool areInUse() {
    unsigned used, high;
    asm volatile("xgetbv" : "=a"(used), "=d"(high) : "c"(1) : "memory");
    return used & 4;
  }
  // Not every processor tells.
  static bool isKnown() {
#ifdef __SANITIZE_ADDRESS__
    return false;  // without all optimisations many more functions take vectors by value
#endif
    static const bool known = [] {
      unsigned a = 0, b, c, d;
      if (!__builtin_cpu_supports("avx") || !__get_cpuid_count(13, 1, &a, &b, &c, &d) || !(a & 4))
        return false;
      release();
      return !areInUse();
    }();
    return known;
  }
};

// The result of call(), which must leave them as they were.
auto cleanly(auto call) {
  const CleanRegisters registers;
  return call();
}
