// Vectors of 16 bytes. The ordinary operators work on them, and on the two parts of complex ones;
// this file adds loading, storing and the few operations that have no operator. float and double
// share every spelling, so that one text serves both.
#pragma once
#include <immintrin.h>

#include <bit>
#include <cstdint>
#include <cstring>
#include <type_traits>

typedef float F32 __attribute__((vector_size(16)));
typedef double F64 __attribute__((vector_size(16)));
typedef std::int32_t I32 __attribute__((vector_size(16)));
typedef std::int64_t I64 __attribute__((vector_size(16)));
typedef std::uint32_t U32 __attribute__((vector_size(16)));
typedef std::uint64_t U64 __attribute__((vector_size(16)));

template <class T>
struct Complex {
  T re, im;
};
struct C32 {  // four complex floats, the parts apart
  F32 re, im;
};
struct C64 {  // two complex doubles
  F64 re, im;
};

template <class Vector>
struct Lanes;  // what a vector holds, and how many
template <>
struct Lanes<F32> {
  using Element = float;
  static constexpr int count = 4;
};
template <>
struct Lanes<F64> {
  using Element = double;
  static constexpr int count = 2;
};
template <>
struct Lanes<C32> {
  using Element = Complex<float>;
  static constexpr int count = 4;
};
template <>
struct Lanes<C64> {
  using Element = Complex<double>;
  static constexpr int count = 2;
};

template <class V>
constexpr bool isFloat = std::is_same_v<typename Lanes<V>::Element, float>;

// The vector that holds numbers of type T.
template <class T>
using Vector = std::conditional_t<sizeof(T) == 4, F32, F64>;

// The sign bit of each lane, lane 0 lowest. A 32-bit mask serves doubles too: `signs((I64)mask)`.
inline unsigned signs(I32 x) { return _mm_movemask_ps((__m128)x); }
inline unsigned signs(I64 x) { return _mm_movemask_pd((__m128d)x); }

inline void load(const float* p, F32& v) { std::memcpy(&v, p, sizeof v); }
inline void load(const double* p, F64& v) { std::memcpy(&v, p, sizeof v); }
inline void load(const Complex<float>* p, C32& v) {
  F32 a, b;
  load(&p[0].re, a);
  load(&p[2].re, b);
  v = {__builtin_shuffle(a, b, I32{0, 2, 4, 6}), __builtin_shuffle(a, b, I32{1, 3, 5, 7})};
}
inline void load(const Complex<double>* p, C64& v) {
  F64 a, b;
  load(&p[0].re, a);
  load(&p[1].re, b);
  v = {__builtin_shuffle(a, b, I64{0, 2}), __builtin_shuffle(a, b, I64{1, 3})};
}

// element(lane) for each lane
inline void gather(auto element, F32& v) { v = F32{element(0), element(1), element(2), element(3)}; }
inline void gather(auto element, F64& v) { v = F64{element(0), element(1)}; }
inline void gather(auto element, C32& v) {
  const auto a = element(0), b = element(1), c = element(2), d = element(3);
  v = {F32{a.re, b.re, c.re, d.re}, F32{a.im, b.im, c.im, d.im}};
}
inline void gather(auto element, C64& v) {
  const auto a = element(0), b = element(1);
  v = {F64{a.re, b.re}, F64{a.im, b.im}};
}

inline void store(float* p, F32 v) { std::memcpy(p, &v, sizeof v); }
inline void store(double* p, F64 v) { std::memcpy(p, &v, sizeof v); }
inline void store(Complex<float>* p, C32 v) {
  store(&p[0].re, __builtin_shuffle(v.re, v.im, I32{0, 4, 1, 5}));
  store(&p[2].re, __builtin_shuffle(v.re, v.im, I32{2, 6, 3, 7}));
}
inline void store(Complex<double>* p, C64 v) {
  store(&p[0].re, __builtin_shuffle(v.re, v.im, I64{0, 2}));
  store(&p[1].re, __builtin_shuffle(v.re, v.im, I64{1, 3}));
}

// The same number in all lanes
inline F32 broadcast(float x) { return F32{x, x, x, x}; }
inline F64 broadcast(double x) { return F64{x, x}; }

// Hides a value from the optimiser, which would otherwise compute at compile time, or drop what is
// computed only to raise a flag.
template <class T>
T opaque(T x) {
  asm volatile("" : "+x"(x));
  return x;
}
// Keeps an operation alive whose result nobody reads but whose exception flag is wanted.
template <class T>
void raise(T x) {
  asm volatile("" : : "x"(x));
}

// lanes where the mask is all ones from a, the others from b
inline F32 select(I32 mask, F32 a, F32 b) { return (F32)_mm_blendv_ps((__m128)b, (__m128)a, (__m128)mask); }
inline F64 select(I64 mask, F64 a, F64 b) {
  return (F64)_mm_blendv_pd((__m128d)b, (__m128d)a, (__m128d)mask);
}

// The integers that a comparison of two V gives, and that a V's bits can be read as.
template <class V>
using Integers = decltype(V{} < V{});
template <class V>  // for sums that wrap and logical shifts
using Unsigned = std::conditional_t<Lanes<V>::count == 4, U32, U64>;

// x in the lanes where the mask is all ones, 0 in the others
template <class V>
V masked(Integers<V> mask, V x) {
  return (V)((Integers<V>)x & mask);
}

inline F32 abs(F32 x) { return (F32)((I32)x & INT32_MAX); }
inline F64 abs(F64 x) { return (F64)((I64)x & INT64_MAX); }
// x, negated in the lanes where `sign` has its sign bit set
inline F32 flipSign(F32 x, F32 sign) { return (F32)((I32)x ^ ((I32)sign & INT32_MIN)); }
inline F64 flipSign(F64 x, F64 sign) { return (F64)((I64)x ^ ((I64)sign & INT64_MIN)); }
// y, negated where x is negative; y must not be
template <class V>
V withSignOf(V x, V y) {
  return (V)((Integers<V>)y | ((Integers<V>)x & (Integers<V>)-V{}));
}

inline F32 max(F32 a, F32 b) { return (F32)_mm_max_ps((__m128)a, (__m128)b); }  // a > b ? a : b
inline F64 max(F64 a, F64 b) { return (F64)_mm_max_pd((__m128d)a, (__m128d)b); }
inline F32 min(F32 a, F32 b) { return (F32)_mm_min_ps((__m128)a, (__m128)b); }  // a < b ? a : b
inline F64 min(F64 a, F64 b) { return (F64)_mm_min_pd((__m128d)a, (__m128d)b); }

// lanes with a NaN; raises no flag for a quiet one
inline I32 unordered(F32 a, F32 b) { return (I32)_mm_cmpunord_ps((__m128)a, (__m128)b); }
inline I64 unordered(F64 a, F64 b) { return (I64)_mm_cmpunord_pd((__m128d)a, (__m128d)b); }

// Marks the lanes that are not in [low, high), where low is positive, so that negative numbers and NaNs
// are outside; with all ones in floats, by the sign bit in doubles, whose upper halves alone are read. The
// test reads the bits: it raises no flag and sees subnormal numbers also where they count as zeros.
inline I32 outsidePositive(I32 x, std::uint32_t low, std::uint32_t high) {
  const std::uint32_t wrap = low + 0x80000000;  // a signed comparison then serves for an unsigned one
  I32 last = I32{} + static_cast<std::int32_t>(high - wrap - 1);
  asm("" : "+x"(last));  // g++ turns a comparison with a negative constant into two steps
  return (I32)((U32)x - wrap) > last;
}
inline I32 outsidePositive(F32 x, float low, float high) {
  return outsidePositive((I32)x, std::bit_cast<std::uint32_t>(low), std::bit_cast<std::uint32_t>(high));
}
inline I64 outsidePositive(F64 x, double low, double high) {
  return (I64)outsidePositive((I32)x, std::bit_cast<std::uint64_t>(low) >> 32,
                              std::bit_cast<std::uint64_t>(high) >> 32);
}
// The same for magnitudes
inline I32 outside(F32 x, float low, float high) { return outsidePositive(abs(x), low, high); }
inline I64 outside(F64 x, double low, double high) { return outsidePositive(abs(x), low, high); }

inline F32 sqrt(F32 x) { return (F32)_mm_sqrt_ps((__m128)x); }
inline F64 sqrt(F64 x) { return (F64)_mm_sqrt_pd((__m128d)x); }

// The two lower floats as doubles, and two doubles as floats in the lower lanes.
inline F64 widenLow(F32 x) { return (F64)_mm_cvtps_pd((__m128)x); }
inline F64 widenHigh(F32 x) { return (F64)_mm_cvtps_pd(_mm_movehl_ps((__m128)x, (__m128)x)); }
inline F32 narrow(F64 low, F64 high) {
  return (F32)_mm_movelh_ps(_mm_cvtpd_ps((__m128d)low), _mm_cvtpd_ps((__m128d)high));
}
inline F32 toFloat(I32 x) { return __builtin_convertvector(x, F32); }
// Integers of less than 52 bits as doubles: the bits are read as the end of a large double's fraction.
inline F64 toDouble(I64 x) {
  constexpr std::int64_t magic = 0x4338000000000000;  // 1.5 * 2^52
  return (F64)(x + magic) - 0x1.8p52;
}

// Which row of a table each lane wants, in general registers. Two 32-bit numbers share one, since leaving the
// vector unit is what takes time. They are read as unsigned.
struct Rows32 {
  std::uint64_t pair[2];
  Rows32(I32 rows) : pair{std::uint64_t(((I64)rows)[0]), std::uint64_t(((I64)rows)[1])} {}
  Rows32(std::uint64_t low, std::uint64_t high) : pair{low, high} {}
  unsigned operator[](int lane) const { return lane % 2 == 0 ? pair[lane / 2] : pair[lane / 2] >> 32; }
  Rows32 operator&(std::uint64_t mask) const {
    return {pair[0] & mask * 0x100000001, pair[1] & mask * 0x100000001};
  }
};
struct Rows64 {
  unsigned row[2];
  Rows64(I64 rows) : row{((U32)rows)[0], ((U32)rows)[2]} {}
  Rows64(unsigned first, unsigned second) : row{first, second} {}
  unsigned operator[](int lane) const { return row[lane]; }
  Rows64 operator&(unsigned mask) const { return {row[0] & mask, row[1] & mask}; }
};

// Rows of two neighbouring numbers, one row a lane.
inline void lookup(const float (*rows)[2], Rows32 at, F32& first, F32& second) {
  const auto pair = [&](unsigned lower, unsigned upper) {
    const __m128 row = _mm_castpd_ps(_mm_load_sd((const double*)rows[lower]));
    return (F32)_mm_loadh_pi(row, (const __m64*)rows[upper]);
  };
  const F32 a = pair(at[0], at[1]), b = pair(at[2], at[3]);
  first = __builtin_shuffle(a, b, I32{0, 2, 4, 6});
  second = __builtin_shuffle(a, b, I32{1, 3, 5, 7});
}
inline void lookup(const double (*rows)[2], Rows64 at, F64& first, F64& second) {
  F64 a, b;
  load(rows[at[0]], a);
  load(rows[at[1]], b);
  first = (F64)_mm_unpacklo_pd((__m128d)a, (__m128d)b);
  second = (F64)_mm_unpackhi_pd((__m128d)a, (__m128d)b);
}
// One number a lane.
inline F32 lookup(const float* column, Rows32 at) {
  return F32{column[at[0]], column[at[1]], column[at[2]], column[at[3]]};
}
inline F64 lookup(const double* column, Rows64 at) { return F64{column[at[0]], column[at[1]]}; }
// Whole rows, one a lane, turned into columns: four floats or two doubles at a time.
template <int columns>
void lookup(const float (*rows)[columns], Rows32 at, F32 (&column)[columns]) {
  static_assert(columns % 4 == 0);
#pragma GCC unroll 8
  for (int k = 0; k < columns; k += 4) {
    const auto part = [&](int lane) { return _mm_loadu_ps(&rows[at[lane]][k]); };
    const __m128 a = part(0), b = part(1), c = part(2), d = part(3);
    const F32 ab = (F32)_mm_unpacklo_ps(a, b), cd = (F32)_mm_unpacklo_ps(c, d);
    const F32 upperAB = (F32)_mm_unpackhi_ps(a, b), upperCD = (F32)_mm_unpackhi_ps(c, d);
    column[k] = __builtin_shuffle(ab, cd, I32{0, 1, 4, 5});
    column[k + 1] = __builtin_shuffle(ab, cd, I32{2, 3, 6, 7});
    column[k + 2] = __builtin_shuffle(upperAB, upperCD, I32{0, 1, 4, 5});
    column[k + 3] = __builtin_shuffle(upperAB, upperCD, I32{2, 3, 6, 7});
  }
}
template <int columns>
void lookup(const double (*rows)[columns], Rows64 at, F64 (&column)[columns]) {
  static_assert(columns % 2 == 0);
#pragma GCC unroll 8
  for (int k = 0; k < columns; k += 2) {
    F64 a, b;
    load(&rows[at[0]][k], a);
    load(&rows[at[1]][k], b);
    column[k] = __builtin_shuffle(a, b, I64{0, 2});
    column[k + 1] = __builtin_shuffle(a, b, I64{1, 3});
  }
}

// A number in all lanes, kept in memory as a whole vector. g++ would otherwise build the vector from the
// number each time, wherever a loop doesn't need it always. (It is not const, or g++ would see through it.)
template <auto number>
[[gnu::visibility("hidden")]] inline constinit auto constant = [] {
  if constexpr (sizeof number == 4)
    return F32{number, number, number, number};
  else
    return F64{number, number};
}();
template <auto c, auto... more, class V>
V horner(V x) {
  if constexpr (sizeof...(more) == 0)
    return constant<c>;
  else
    return constant<c> + x * horner<more...>(x);
}

// c0 + c1 x + c2 x^2 + ..., from the last coefficient inwards, for vectors and for numbers.
template <class V, class T>
V horner(V, T c0) {
  return V{} + c0;
}
template <class V, class T>
V horner(V x, T c0, T c1) {
  return c0 + x * c1;
}
template <class V, class T, class... Rest>
V horner(V x, T c0, T c1, Rest... rest) {
  return c0 + x * horner(x, c1, rest...);
}

// The same polynomial of odd degree by pairs of coefficients and x2 = x * x, which takes half as long to
// arrive.
template <class V, class T>
V pairs(V x, V, T c0, T c1) {
  return c0 + x * c1;
}
template <class V, class T, class... Rest>
V pairs(V x, V x2, T c0, T c1, Rest... rest) {
  return (c0 + x * c1) + x2 * pairs(x, x2, rest...);
}

// An estimate of 1/x in float. The processor's own estimate differs between makes; a division gives
// the same last digits everywhere and costs at most a twelfth of any kernel's time.
inline F32 reciprocal(F32 x) { return 1.0f / x; }
// The processor's estimate of 1/sqrt(x), good to 1.5 * 2^-12; the last bits differ between makes.
inline F32 rsqrtEstimate(F32 x) { return (F32)_mm_rsqrt_ps((__m128)x); }

// Integral values; `direction` is one of the _MM_FROUND_ constants.
template <int direction>
F32 rounded(F32 x) {
  return (F32)_mm_round_ps((__m128)x, direction);
}
template <int direction>
F64 rounded(F64 x) {
  return (F64)_mm_round_pd((__m128d)x, direction);
}
