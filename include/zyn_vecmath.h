/* Elementwise functions over vectors.

   Every function exists for several element types (s float, d double, c complex float, z complex
   double), in three accuracies and with and without increments. For Exp of floats:

     _arqsExp(n, a, r)               high accuracy (HA), also named _arqsExp_HA
     _arqsExp_21(n, a, r)            lower accuracy (LA); _50 for double
     _arqsExp_11(n, a, r)            enhanced performance (EP); _26 for double
     _arqsExpI(n, a, inca, r, incr)  with increments, counted in elements; _21, _11 and _HA as above
     zyn_arq_kernel_sExp_ttab        the three kernels, LA, HA, EP
     zyn_arq_kernel_sExp_ctab        what an element costs in each of them

   Element i lies at a[i * inca]: a negative increment walks backwards from the pointer that is given, not
   from the other end as in BLAS. An increment of 0 takes the same element every time. With increments the
   last digits of a few functions, such as _arqdLn_26 and CdfNormInv, may be others.

   A count of 0 or less changes nothing. A vector may be computed in place, but not into a shifted place of
   its own memory; for packing see there. zyn_mode.h has what decides about errors and tiny numbers. */
#pragma once
#include "zyn_mode.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct zyn_complex8 {
  float re, im;
} zyn_complex8;
typedef struct zyn_complex16 {
  double re, im;
} zyn_complex16;

#define ZYN_LA_s(name) name##_21
#define ZYN_EP_s(name) name##_11
#define ZYN_LA_d(name) name##_50
#define ZYN_EP_d(name) name##_26
#define ZYN_LA_c ZYN_LA_s
#define ZYN_EP_c ZYN_EP_s
#define ZYN_LA_z ZYN_LA_d
#define ZYN_EP_z ZYN_EP_d

/* One form of one function: its four entries and its two tables. */
#define ZYN_ENTRIES(type, function, arguments)                       \
  void _arq##type##function arguments;                               \
  void _arq##type##function##_HA arguments;                          \
  void ZYN_LA_##type(_arq##type##function) arguments;                \
  void ZYN_EP_##type(_arq##type##function) arguments;                \
  extern void(*zyn_arq_kernel_##type##function##_ttab[3]) arguments; \
  extern float zyn_arq_kernel_##type##function##_ctab[4];

#define ZYN_ONE_TO_ONE(type, function, A, R)             \
  ZYN_ENTRIES(type, function, (int n, const A* a, R* r)) \
  ZYN_ENTRIES(type, function##I, (int n, const A* a, int inca, R* r, int incr))
#define ZYN_ONE_TO_TWO(type, function, T)                        \
  ZYN_ENTRIES(type, function, (int n, const T* a, T* r1, T* r2)) \
  ZYN_ENTRIES(type, function##I, (int n, const T* a, int inca, T* r1, int incr1, T* r2, int incr2))
#define ZYN_TWO_TO_ONE(type, function, T)                            \
  ZYN_ENTRIES(type, function, (int n, const T* a, const T* b, T* r)) \
  ZYN_ENTRIES(type, function##I, (int n, const T* a, int inca, const T* b, int incb, T* r, int incr))
#define ZYN_POWX(type, T)                                 \
  ZYN_ENTRIES(type, Powx, (int n, const T* a, T b, T* r)) \
  ZYN_ENTRIES(type, PowxI, (int n, const T* a, int inca, T b, T* r, int incr))
/* (scalea * a + shifta) / (scaleb * b + shiftb) */
#define ZYN_LINEAR_FRAC(type, T)                                                                          \
  ZYN_ENTRIES(type, LinearFrac,                                                                           \
              (int n, const T* a, const T* b, T scalea, T shifta, T scaleb, T shiftb, T* r))              \
  ZYN_ENTRIES(type, LinearFracI,                                                                          \
              (int n, const T* a, int inca, const T* b, int incb, T scalea, T shifta, T scaleb, T shiftb, \
               T* r, int incr))

/* The integers of the packing functions are 32 bits wide in the entries; the kernels behind them take
   them 64 bits wide when `flag` is not 1. */
#define ZYN_PACKING(type, function, T, arguments, kernelArguments)         \
  void _arq##type##function arguments;                                     \
  void _arq##type##function##_HA arguments;                                \
  void ZYN_LA_##type(_arq##type##function) arguments;                      \
  void ZYN_EP_##type(_arq##type##function) arguments;                      \
  extern void(*zyn_arq_kernel_##type##function##_ttab[3]) kernelArguments; \
  extern float zyn_arq_kernel_##type##function##_ctab[4];
#define ZYN_PACK_TYPE(type, T)                                            \
  ZYN_PACKING(type, PackI, T, (int n, const T* a, int inca, T* y),        \
              (long n, const T* a, long inca, T* y, int flag))            \
  ZYN_PACKING(type, PackV, T, (int n, const T* a, const int* ia, T* y),   \
              (long n, const T* a, const void* ia, T* y, int flag))       \
  ZYN_PACKING(type, PackM, T, (int n, const T* a, const int* ma, T* y),   \
              (long n, const T* a, const void* ma, T* y, int flag))       \
  ZYN_PACKING(type, UnpackI, T, (int n, const T* a, T* y, int incy),      \
              (long n, const T* a, T* y, long incy, int flag))            \
  ZYN_PACKING(type, UnpackV, T, (int n, const T* a, T* y, const int* iy), \
              (long n, const T* a, T* y, const void* iy, int flag))       \
  ZYN_PACKING(type, UnpackM, T, (int n, const T* a, T* y, const int* my), \
              (long n, const T* a, T* y, const void* my, int flag))

#define ZYN_REAL(function) \
  ZYN_ONE_TO_ONE(s, function, float, float) ZYN_ONE_TO_ONE(d, function, double, double)
#define ZYN_REAL_TWO_RESULTS(function) ZYN_ONE_TO_TWO(s, function, float) ZYN_ONE_TO_TWO(d, function, double)
#define ZYN_REAL_TWO_ARGUMENTS(function) \
  ZYN_TWO_TO_ONE(s, function, float) ZYN_TWO_TO_ONE(d, function, double)
#define ZYN_COMPLEX(function)                             \
  ZYN_ONE_TO_ONE(c, function, zyn_complex8, zyn_complex8) \
  ZYN_ONE_TO_ONE(z, function, zyn_complex16, zyn_complex16)
#define ZYN_COMPLEX_TO_REAL(function)              \
  ZYN_ONE_TO_ONE(c, function, zyn_complex8, float) \
  ZYN_ONE_TO_ONE(z, function, zyn_complex16, double)
#define ZYN_COMPLEX_TWO_ARGUMENTS(function) \
  ZYN_TWO_TO_ONE(c, function, zyn_complex8) ZYN_TWO_TO_ONE(z, function, zyn_complex16)

/* Arithmetic, rounding and roots */
ZYN_REAL(Abs)
ZYN_REAL(Sqr)
ZYN_REAL(Inv) /* 1 / a */
ZYN_REAL(Ceil)
ZYN_REAL(Floor)
ZYN_REAL(Trunc)
ZYN_REAL(Round)
ZYN_REAL(Rint)
ZYN_REAL(NearbyInt)
ZYN_REAL(Frac)             /* a - Trunc(a) */
ZYN_REAL_TWO_RESULTS(Modf) /* r1 Trunc(a), r2 Frac(a) */
ZYN_REAL(Logb)
ZYN_REAL(Sqrt)
ZYN_REAL(InvSqrt)
ZYN_REAL(Cbrt)
ZYN_REAL(InvCbrt)
ZYN_REAL(Pow2o3) /* a^(2/3) */
ZYN_REAL(Pow3o2) /* a^(3/2) */

/* Exponentials, logarithms and powers */
ZYN_REAL(Exp)
ZYN_REAL(Exp2)
ZYN_REAL(Exp10)
ZYN_REAL(Expm1)
ZYN_REAL(Ln)
ZYN_REAL(Log10)
ZYN_REAL(Log2)
ZYN_REAL(Log1p)
ZYN_REAL_TWO_ARGUMENTS(Pow)
ZYN_REAL_TWO_ARGUMENTS(Powr) /* a^b for a >= 0 */
/* One exponent for all elements: 0.5 goes to Sqrt, -0.5 to InvSqrt, 1.5 to Pow3o2, and in EP 1/3 to Cbrt. */
ZYN_POWX(s, float)
ZYN_POWX(d, double)

/* Trigonometry */
ZYN_REAL(Sin)
ZYN_REAL(Cos)
ZYN_REAL(Tan)
ZYN_REAL_TWO_RESULTS(SinCos)
/* Of half turns: Sinpi(1/2) is 1. */
ZYN_REAL(Sinpi)
ZYN_REAL(Cospi)
ZYN_REAL(Tanpi)
/* Of degrees */
ZYN_REAL(Sind)
ZYN_REAL(Cosd)
ZYN_REAL(Tand)

/* Inverse trigonometry */
ZYN_REAL(Acos)
ZYN_REAL(Asin)
ZYN_REAL(Atan)
/* In half turns: Asinpi(1) is 1/2. */
ZYN_REAL(Acospi)
ZYN_REAL(Asinpi)
ZYN_REAL(Atanpi)

/* Hyperbolic functions */
ZYN_REAL(Cosh)
ZYN_REAL(Sinh)
ZYN_REAL(Tanh)
ZYN_REAL(Acosh)
ZYN_REAL(Asinh)
ZYN_REAL(Atanh)

/* Two arguments */
ZYN_REAL_TWO_ARGUMENTS(Add)
ZYN_REAL_TWO_ARGUMENTS(Sub)
ZYN_REAL_TWO_ARGUMENTS(Mul)
ZYN_REAL_TWO_ARGUMENTS(Div)
ZYN_REAL_TWO_ARGUMENTS(Atan2)
ZYN_REAL_TWO_ARGUMENTS(Atan2pi) /* Atan2 by pi */
ZYN_REAL_TWO_ARGUMENTS(Hypot)
ZYN_REAL_TWO_ARGUMENTS(CopySign)
ZYN_REAL_TWO_ARGUMENTS(NextAfter)
ZYN_REAL_TWO_ARGUMENTS(Fdim)
ZYN_REAL_TWO_ARGUMENTS(Fmax)
ZYN_REAL_TWO_ARGUMENTS(Fmin)
ZYN_REAL_TWO_ARGUMENTS(MaxMag) /* the one of larger magnitude */
ZYN_REAL_TWO_ARGUMENTS(MinMag)
ZYN_REAL_TWO_ARGUMENTS(Remainder)
ZYN_REAL_TWO_ARGUMENTS(Fmod)
ZYN_LINEAR_FRAC(s, float)
ZYN_LINEAR_FRAC(d, double)

/* Error functions, the normal distribution function, and their inverses */
ZYN_REAL(Erf)
ZYN_REAL(Erfc)
ZYN_REAL(CdfNorm)
ZYN_REAL(ErfInv)
ZYN_REAL(ErfcInv)
ZYN_REAL(CdfNormInv)

/* ln |Gamma(a)|, Gamma(a), and the integral of e^-t / t from a on */
ZYN_REAL(LGamma)
ZYN_REAL(TGamma)
ZYN_REAL(ExpInt1)

/* Complex functions. Arrays of std::complex, and of C's own complex numbers, have the same layout and can be
   passed with a cast: _arqzExp(n, (const zyn_complex16*)a, (zyn_complex16*)r).

   Every part of a result has the function's accuracy, however small it is beside the other, but for Pow,
   which loses digits where exponents are large and in the smaller part, and Mul and Div of lowest accuracy,
   which lose them in the smaller part.

   Products and quotients of doubles are rounded correctly, but for those of _26: each part is the double
   nearest to the exact one. That takes three to eight times as long as _26 does. Div of lowest accuracy
   treats no number as special: where the square of b overflows or is 0 it gives zeros, infinities or NaNs,
   and where that is subnormal it loses digits. Mul of lowest accuracy keeps an infinity that one of its four
   products gives, even where the exact sum is finite.

   The only error that is reported is an overflow, that is, an infinite part from finite arguments:

     Add, Sub, Mul, MulByConj, Div           not in lowest accuracy
     Exp, Sin, Cos, Sinh, Cosh, Pow, Powx    not where a part of an argument is 0
     _arqzAdd, _arqzSub and their _50        not there either, though with increments they do
     _arqcExp                                not up to real parts of 708, unlike _arqcExp_21 and _arqcExp_11

   The logarithm of 0 and a division by 0 have infinite results and say nothing. */
ZYN_COMPLEX_TO_REAL(Abs)
ZYN_COMPLEX_TO_REAL(Arg) /* the angle, from -pi to pi */
/* cos a + i sin a of a real a */
ZYN_ONE_TO_ONE(c, CIS, float, zyn_complex8)
ZYN_ONE_TO_ONE(z, CIS, double, zyn_complex16)
ZYN_COMPLEX(Conj)
ZYN_COMPLEX_TWO_ARGUMENTS(Add)
ZYN_COMPLEX_TWO_ARGUMENTS(Sub)
ZYN_COMPLEX_TWO_ARGUMENTS(Mul)
ZYN_COMPLEX_TWO_ARGUMENTS(MulByConj) /* a times the conjugate of b */
ZYN_COMPLEX_TWO_ARGUMENTS(Div)
ZYN_COMPLEX(Sqrt)
ZYN_COMPLEX(Exp)
ZYN_COMPLEX(Ln)
ZYN_COMPLEX(Log10)
ZYN_COMPLEX_TWO_ARGUMENTS(Pow)
/* One exponent for all elements */
ZYN_POWX(c, zyn_complex8)
ZYN_POWX(z, zyn_complex16)
ZYN_COMPLEX(Sin)
ZYN_COMPLEX(Cos)
ZYN_COMPLEX(Tan)
ZYN_COMPLEX(Asin)
ZYN_COMPLEX(Acos)
ZYN_COMPLEX(Atan)
ZYN_COMPLEX(Sinh)
ZYN_COMPLEX(Cosh)
ZYN_COMPLEX(Tanh)
ZYN_COMPLEX(Asinh)
ZYN_COMPLEX(Acosh)
ZYN_COMPLEX(Atanh)

/* Packing and unpacking by increment, by index, by mask; places count from 0. Elements that nothing is
   unpacked to keep their values.

     PackI  y[i] = a[i * inca]                 UnpackI  y[i * incy] = a[i]
     PackV  y[i] = a[ia[i]]                    UnpackV  y[iy[i]] = a[i], the last one where places are equal
     PackM  all a[i] with ma[i] != 0, in a row UnpackM  the first of a, in a row, to all y[i] with my[i] != 0

   With masks n is the length of the mask. PackM can work in place, and so can PackI unless it walks
   backwards. The others would overwrite elements that they have yet to read: there y must lie elsewhere. */
ZYN_PACK_TYPE(s, float)
ZYN_PACK_TYPE(d, double)
ZYN_PACK_TYPE(c, zyn_complex8)
ZYN_PACK_TYPE(z, zyn_complex16)

#ifdef __cplusplus
}
#endif
