// Results of vector functions that are known to the last bit, and what is reported with them.
#pragma once
#include "tests/support/sweep.hpp"

inline int reported;  // the status of the last report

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

// As the first of five elements and as the last, among arguments that need no care.
template <class T>
void check(const Known<T>& known, T company = 1) {
  for (const auto function : {known.la, known.ha, known.ep})
    for (const int place : {0, 4}) {
      T x[5] = {company, company, company, company, company}, y[5];
      x[place] = known.argument;
      reported = 0;
      function(5, x, y);
      EXPECT_EQ(bits(y[place]), bits(known.result))
          << known.name << " of " << known.argument << " gave " << y[place] << ", not " << known.result;
      EXPECT_EQ(reported, known.status) << known.name << " of " << known.argument;
    }
}

// Subnormal numbers count, and reports go to the callback.
class KnownResults : public testing::Test {
 protected:
  void SetUp() override {
    _arqSetMode(0x141000);
    _arqSetErrorCallBack([](VectorMathErrorContext* context) { return reported = context->status; });
  }
};
