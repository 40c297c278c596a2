// The reporter by itself: every status, complex numbers, and modes that hold several reactions.
#include <gtest/gtest.h>

#include <cerrno>
#include <cmath>
#include <string>

#include "common/simd.hpp"
#include "vecmath/frame/mode.hpp"
#include "vecmath/frame/report.hpp"

using namespace vecmath;

namespace {

constexpr unsigned short inexact = 0x20;

struct Outcome {
  int error;
  unsigned short flags;  // of the x87 unit
  std::string text;
};
// Reports a function of one argument and one result.
template <class T>
Outcome report(unsigned mode, int status, T argument, T& result, const char* name = "vsName",
               VectorMathErrorCallback callback = nullptr) {
  threadState = {mode | ARQ_HA, 0, callback, nullptr};
  const unsigned short control = 0x007F;  // the sum is inexact
  asm volatile("fninit\n\tfldcw %0\n\tfldpi\n\tfldl2e\n\tfaddp\n\tfstp %%st(0)" : : "m"(control));
  testing::internal::CaptureStderr();
  errno = 0;
  reportError<T>(status, 0, name, {&argument}, {&argument}, {&result}, {&result});
  Outcome o = {errno, 0, testing::internal::GetCapturedStderr()};
  asm volatile("fnstsw %0\n\tfninit" : "=m"(o.flags));
  o.flags &= 0x3F;
  threadState = {};
  return o;
}

TEST(Reporter, EveryStatus) {
  const struct {
    int error;
    unsigned short flag;
    const char* text;
  } wanted[] = {{EDOM, 0x01, "vsName: an argument lies outside the domain\n"},
                {ERANGE, 0x04, "vsName: singularity\n"},
                {ERANGE, 0x08, "vsName: overflow\n"},
                {ERANGE, 0x10, "vsName: underflow\n"}};
  for (int status = 1; status <= 4; ++status) {
    double result = NAN;  // a single result, though it differs from itself
    const auto& w = wanted[status - 1];
    const Outcome o = report(0xE00, status, -1.0, result);
    EXPECT_EQ(o.error, w.error);
    EXPECT_EQ(o.flags, w.flag | inexact);  // the caller's own flag stays
    EXPECT_EQ(o.text, w.text + std::string("  element 0: argument -1\n  element 0: result nan\n"));
  }
}

// "Nothing at all" and "only the status" hold where they stand alone.
TEST(Reporter, SeveralReactions) {
  float result = 1;
  for (const unsigned mode : {0x300, 0x2200}) {
    EXPECT_EQ(report(mode, 3, 1.0f, result).error, ERANGE);
    EXPECT_EQ(report(mode & ~0x200u, 3, 1.0f, result).error, 0);
  }
}

TEST(Reporter, CallbackChangesTheMode) {
  float result = 1;
  const Outcome o = report(0x1400, 3, 1.0f, result, "vsName", [](VectorMathErrorContext*) {
    _arqSetMode(ARQ_ERRMODE_ERRNO);
    return 0;
  });
  EXPECT_EQ(o.error, ERANGE);
  EXPECT_EQ(o.text, "");
}

TEST(Reporter, ComplexNumbersAndLongNames) {
  Complex<double> result = {3, 4};
  const std::string name(60, 'n');
  report(0x1000, 1, Complex<double>{1, 2}, result, name.c_str(), [](VectorMathErrorContext* c) {
    EXPECT_EQ(c->name, std::string(47, 'n'));
    EXPECT_EQ(c->nameLength, 47);
    EXPECT_EQ(c->argument1 + 10 * c->argument1Imaginary, 21);
    EXPECT_EQ(c->result1 + 10 * c->result1Imaginary, 43);
    c->result1 = 5;
    c->result1Imaginary = 6;
    return 0;
  });
  EXPECT_EQ(result.re, 5);
  EXPECT_EQ(result.im, 6);
}

}  // namespace
