// Results of vector functions of one argument that are known to the last bit, and what is reported with them.
// (Those of two arguments are in two_arguments.hpp.)
#pragma once
#include "tests/support/reports.hpp"
#include "tests/support/sweep.hpp"

template <class T>
struct Known {
  const char* name;
  void (*la)(int, const T*, T*);
  void (*ha)(int, const T*, T*);
  void (*ep)(int, const T*, T*);
  T argument, result;
  int status = 0;
};

// A row of a table: all accuracies of Exp alike, or one entry.
#define FLOATS(function, ...) \
  Known<float> { #function, ENTRIES_s(function), __VA_ARGS__ }
#define DOUBLES(function, ...) \
  Known<double> { #function, ENTRIES_d(function), __VA_ARGS__ }
#define ONE(function, ...) \
  { #function, function, function, function, __VA_ARGS__ }

// Complex functions promise no sign of a NaN.
template <class T>
bool identical(T a, T b) {
  if constexpr (std::is_floating_point_v<T>)
    return bits(a) == bits(b);
  else
    return same(a, b);
}

// As the first of five elements and as the last, among arguments that need no care.
template <class T>
void check(const Known<T>& known, T company = number<T>(1)) {
  for (const auto function : {known.la, known.ha, known.ep})
    for (const int place : {0, 4}) {
      T x[5] = {company, company, company, company, company}, y[5];
      x[place] = known.argument;
      reported.clear();
      function(5, x, y);
      EXPECT_TRUE(identical(y[place], known.result))
          << known.name << " of " << known.argument << " gave " << y[place] << ", not " << known.result;
      EXPECT_EQ(reported, reportOf<T>(known.name, known.status)) << known.name << " of " << known.argument;
    }
}

// Also with the sign turned: some functions are odd, others even.
template <class T>
void checkBoth(bool odd, const std::vector<Known<T>>& list, T company = 1) {
  for (Known<T> k : list) {
    check(k, company);
    k.argument = -k.argument;
    if (odd) k.result = -k.result;
    check(k, company);
  }
}

// Subnormal numbers count, and reports go to the callback.
class KnownResults : public testing::Test {
 protected:
  void SetUp() override {
    _arqSetMode(FTZDAZ_OFF | ARQ_ERRMODE_CALLBACK);
    _arqSetErrorCallBack(noteReport);
  }
};
