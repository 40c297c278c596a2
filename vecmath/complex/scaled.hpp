// Numbers with a power of 2^256 of their own, for what would leave the range of doubles on the way.
#pragma once
#include "vecmath/complex/products.hpp"

namespace vecmath {

// a.high with an odd last digit where a.low is lost, so that it doesn't look like halfway between two numbers
// when it is rounded once more. Both parts must be added already.
inline F64 toOdd(Pair<F64> a) {
  const I64 step = ((I64)flipSign(a.low, a.high) < 0) | 1, even = ((I64)a.high & 1) == 0;
  return (F64)((I64)a.high + (step & even & (a.low != 0)));
}
// a 2^(256 power), rounded once. Where the result is subnormal a large number is added first, and subtracted
// after, whose last digit is worth as much as the result's: the sum is rounded where the result must be.
// Results that can be all but halfway between two doubles, as products and quotients can, come with the
// `rest` that `a` lacks, even if it is zero: then nothing is rounded before.
inline F64 rounded(Pair<F64> a, F64 power, auto... rest) {
  const F64 most = min(max(power, constant<-7.0>), constant<7.0>), size = abs(a.high);
  const U64 p = (U64)(most + constant<0x1.8p52>);
  const F64 least = (F64)((1ull << 52) - (p << 60));            // where normal results begin
  const I64 subnormal = (most < 0) & ((I64)size < (I64)least);  // as integers: NaNs raise no flag
  const F64 large = masked(subnormal, least), sum = large + size;
  F64 low = (large - sum) + size;
  if constexpr (sizeof...(rest) == 0) {
    low += flipSign(a.low, a.high);
  } else {
    const Pair<F64> exact = add(low, flipSign(a.low, a.high));
    low = toOdd({exact.high, (exact.low + ... + flipSign(rest, a.high))});
  }
  const F64 r = (sum + low) - large;
  // The scaling itself is exact and raises no flag.
  raise(select(subnormal & (a.high != 0), constant<0x1p-1022>, constant<1.0>) * constant<0x1p-1022>);
  const F64 half = (F64)((U64)constant<1.0> + (p << 59));
  return flipSign(r * half * half, a.high);
}

// r times a power of two. A subnormal result is rounded a second time: where r lies halfway between two of
// them it can't tell which is right, and a NaN says so.
inline F64 roundedOnce(F64 r, F64 power) {
  const I64 forth = 2 * (I64)constant<1.0> - (I64)power, middle = forth - (1075ll << 52);
  const F64 result = r * power, lost = abs(r - result * (F64)forth);
  raise(result * constant<0x1.0000000000001p0>);  // underflows with the result, even if the scaling is exact
  return select(((I64)lost == middle) & (lost != 0), constant<std::numeric_limits<double>::quiet_NaN()>,
                result);
}

// number * 2^(256 power)
struct ScaledF64 {
  Pair<F64> number;
  F64 power;
};
inline F64 sum(ScaledF64 a) { return rounded(a.number, a.power); }
inline ScaledF64 timesPower(ScaledF64 a, double power) {  // of two
  return {{a.number.high * power, a.number.low * power}, a.power};
}

// a b + c d for doubles of any size: `sum` times 2^(256 power)
struct ScaledProducts {
  TwoProducts<F64> sum;
  F64 power;
};
inline ScaledProducts scaledProducts(F64 a, F64 b, F64 c, F64 d) {
  struct Near {  // x = number 2^(256 power - 1023), where 1 <= |number| < 2^256 unless x is subnormal
    F64 number, power;
    explicit Near(F64 x) {
      const U64 p = (U64)x >> 60 & 7;
      number = x * (F64)((2046ull << 52) - (p << 60));
      power = toDouble((I64)p);
    }
  };
  const Near x(a), y(b), u(c), v(d);
  const F64 first = masked((a != 0) & (b != 0), x.power + y.power);
  const F64 second = masked((c != 0) & (d != 0), u.power + v.power), power = max(first, second);
  // The smaller product keeps its distance from the other one as long as its digits matter.
  const auto placed = [=](F64 number, F64 own) {
    const F64 distance = max(own - power, constant<-3.0>) + constant<0x1.8p52>;
    return number * (F64)((U64)constant<4.0> + ((U64)distance << 60));
  };
  return {{placed(x.number, first), y.number, placed(u.number, second), v.number}, power - 8};
}

}  // namespace vecmath
