/* Random numbers.

   A stream runs one generator and holds its state. Distributions draw from it:

     StreamHeader* stream = NULL;
     const uint32_t seed = 42;
     __eboNewStreamEx(&stream, BrngPhilox4x32x10, 1, &seed);
     _ebodRngUniform(0, stream, 1000, r, 0.0, 1.0);
     __eboDeleteStream(&stream);

   A generator's sequence never changes, on no processor and in no version, and however a request is
   split into calls the numbers stay the same. Only the last bits of some real numbers do not: doubles of
   WichmannHill differ in requests below 8 numbers, and those of quasi-random points with 64 and more
   dimensions in large requests where there is more than one processor. A stream serves one thread at a time.
   Every routine that can fail returns 0 or a negative RngStatus. Streams and arrays are not checked: a null
   pointer crashes, but in __eboDeleteStream. */
#pragma once
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

enum RngStatus {
  RngStatusOk = 0,
  RngStatusBadMethod = -2,
  RngStatusBadArgument = -3,
  RngStatusNoMemory = -4, /* also: the registry is full */
  RngStatusNull = -5,
  RngStatusBadGenerator = -1000,
  RngStatusNoLeapfrog = -1002,
  RngStatusNoSkipAhead = -1003,
  RngStatusNoSkipAheadEx = -1004,
  RngStatusBadStateSize = -1008,
  RngStatusBadWordSize = -1009,
  RngStatusBadSeedCount = -1010,
  RngStatusBadBits = -1011,
  RngStatusPeriodElapsed = -1012, /* a quasi-random sequence has 2^32 - 1 points */
  RngStatusBadStreamCount = -1013,
  RngStatusNoUniformBits = -1014, /* the generator's words are too narrow, or not all of their bits random */
  RngStatusCannotClose = -1100,
  RngStatusCannotOpen = -1101,
  RngStatusCannotWrite = -1102,
  RngStatusCannotRead = -1103,
  RngStatusBadFile = -1110,
  RngStatusBadRefill = -1120, /* the callback answered less than 0 or more than fits */
  RngStatusNoRefill = -1121,  /* the callback answered 0 */
  RngStatusWrongType = -1122, /* an abstract stream of another element type */
  RngStatusNoRdrand = -1130,
  RngStatusRdrandFailed = -1131,
  RngStatusNoAes = -1140,
  RngStatusBadProbabilities = -1150,
  RngStatusBadMemoryImage = -1200,
  RngStatusNotShared = -3000,
  RngStatusSharedTableFull = -3001
};

/* ---- Streams ---- */

/* A buffer that a distribution or a generator keeps with a stream. */
typedef struct StreamChunk {
  uint32_t key, size;
  void* data;
  struct StreamChunk* next;
  uint64_t identity[2]; /* of data that streams share; zeros when this stream alone owns it */
} StreamChunk;

/* The generator's state follows the header. */
typedef struct StreamHeader {
  int32_t id;
  uint8_t flag, second;
  uint16_t reserved;
  StreamChunk* chunks;
} StreamHeader;

/* Generators by id. Ids below 0x100000 are an older numbering of the first seven. Each member of a family is
   a generator of its own.

   All but R250, MT2203 and Hardware can skip ahead, MRG32K3A, ARS5 and Philox also by more than 2^64 numbers.
   MCG31M1, MCG59 and WichmannHill can leapfrog. Members of WichmannHill with equal seeds begin alike: give
   each its own. The sequences of these three start at the seed itself, so that of a small one the first
   number, of WichmannHill the first three, are next to 0, and a normal number made of it far out: skip them.

   Sobol and Niederreiter are quasi-random: their numbers are the components of points that fill the unit
   cube evenly. Their seed is the number of dimensions, up to 40 and 318; a larger one gives one dimension.
   Further words bring the caller's own data, see QrngParamsKind. Leapfrogging with 0x7FFFFFFF streams selects
   component k: from then on the stream hands out that one of each point. Another one can be selected later,
   and begins a point further on, but there is no way back to whole points. Skips count numbers, not points:
   as many to a point as it has dimensions, also when one component is selected. */
enum BrngId {
  BrngMCG31M1 = 0x100000,
  BrngR250 = 0x200000,
  BrngMRG32K3A = 0x300000,
  BrngMCG59 = 0x400000,
  BrngWichmannHill = 0x500000, /* + 0 .. 272 */
  BrngSobol = 0x600000,
  BrngNiederreiter = 0x700000,
  BrngMT19937 = 0x800000,
  BrngMT2203 = 0x900000,   /* + 0 .. 6023 */
  BrngIntegers = 0xA00000, /* the caller's own numbers: __eboiNewAbstractStream */
  BrngDoubles = 0xB00000,
  BrngFloats = 0xC00000,
  BrngSFMT19937 = 0xD00000,
  BrngHardware = 0xE00000,
  BrngARS5 = 0xF00000,
  BrngPhilox4x32x10 = 0x1000000
  /* The next ids are those of programs' own generators. A new one here would take that of a program's first,
     whose saved streams might then go on with other numbers: it belongs in a new major version. */
};

/* The caller's own data for a quasi-random generator: the number of dimensions, 1, one of these kinds, and
   what it names. Bit i of a polynomial is the coefficient of x^i. Initial numbers stand in rows of one
   length, which comes before them. A request that is too short, or wrong in itself, gets built-in data. */
enum QrngParamsKind {
  QRNG_KIND_POLYNOMIALS = 1,     /* Sobol: of dimensions 1, 2, ...; Niederreiter: of all dimensions */
  QRNG_KIND_INITIAL_NUMBERS = 2, /* Sobol: of dimensions 1, 2, ... */
  QRNG_KIND_POLYNOMIALS_AND_INITIAL = 3,
  QRNG_KIND_DIRECTION_NUMBERS = 4, /* 32 for each dimension */
  QRNG_KIND_POLYNOMIALS_AND_INITIAL_ALL = 11
};

typedef struct BrngProperties BrngProperties;

/* A new stream, seeded with n words. When only the seeding fails, *stream must still be deleted. An invalid
   id leaves *stream as it was: let it begin as null, which __eboDeleteStream refuses without harm. */
int32_t __eboNewStreamEx(StreamHeader** stream, int32_t id, int32_t n, const uint32_t* seeds);
/* One without a state, for an id that __eboGetBrngBaseOffset has looked up. */
int32_t __eboAllocateStream(StreamHeader** stream, const BrngProperties* registry, int32_t id, int32_t family,
                            int32_t member);
int32_t __eboDeleteStream(StreamHeader** stream);
int32_t __eboCopyStream(StreamHeader** copy, const StreamHeader* stream);
/* Both streams must run the same generator. */
int32_t __eboCopyStreamState(StreamHeader* to, const StreamHeader* from);

/* Of `streams` streams with one seed, the one number k gets elements k, k + streams, ... */
int32_t __eboLeapfrogStream(StreamHeader* stream, int32_t k, int32_t streams);
int32_t __eboSkipAheadStream(StreamHeader* stream, uint64_t count);
/* The count in n words, the lowest first. */
int32_t __eboSkipAheadStreamEx(StreamHeader* stream, int32_t n, const uint64_t* count);
int32_t __eboGetStreamStateBrng(const StreamHeader* stream);

/* A saved stream goes on where it stopped. A negative length: the name ends with a zero. The memory
   must have room for __eboGetStreamSize bytes, and must hold a whole image when it is loaded. */
int32_t __eboSaveStreamF(const StreamHeader* stream, const char* name, int32_t length);
int32_t __eboLoadStreamF(StreamHeader** stream, const char* name, int32_t length);
int32_t __eboSaveStreamM(const StreamHeader* stream, char* memory);
int32_t __eboLoadStreamM(StreamHeader** stream, const char* memory);
int32_t __eboGetStreamSize(const StreamHeader* stream);

/* Streams of the caller's own numbers, in [a, b). The callback puts up to *space new ones into the
   buffer of *size, from *start on and round its end, and answers how many; *wanted are needed now. */
typedef int32_t (*iAbstractCallback)(StreamHeader* stream, int32_t* size, uint32_t* buffer, int32_t* wanted,
                                     int32_t* space, int32_t* start);
typedef int32_t (*dAbstractCallback)(StreamHeader* stream, int32_t* size, double* buffer, int32_t* wanted,
                                     int32_t* space, int32_t* start);
typedef int32_t (*sAbstractCallback)(StreamHeader* stream, int32_t* size, float* buffer, int32_t* wanted,
                                     int32_t* space, int32_t* start);
int32_t __eboiNewAbstractStream(StreamHeader** stream, int32_t n, uint32_t* buffer, iAbstractCallback refill);
int32_t __ebodNewAbstractStream(StreamHeader** stream, int32_t n, double* buffer, double a, double b,
                                dAbstractCallback refill);
int32_t __ebosNewAbstractStream(StreamHeader** stream, int32_t n, float* buffer, float a, float b,
                                sAbstractCallback refill);

/* ---- Distributions ---- */

/* As a method: no number outside [a, b], not even by rounding. */
#define RNG_ACCURATE_BIT 0x40000000

/* Parameters outside of a distribution's range may give any numbers, or RngStatusBadArgument. The method is 0
   where none is named. For an n of 0 or less nothing happens. Ask for many numbers at once: ten mostly take
   two to five times as long as a single one. Multinomial rows gain little, and so do negative binomial
   numbers that are spread over hundreds of values.

   What a number takes from the stream is said where it is fixed; the others draw until a candidate is
   accepted. Quasi-random streams suit only those that take one uniform number each; others join components of
   points, and get wrong distributions: for normal numbers take method 2. Numbers made from a uniform 0, which
   some generators give once in 2^26 floats, end where the logarithm of the smallest positive number lies.

   Continuous numbers are good to 7 digits, doubles too, and beta numbers to 7 places after the point. Float
   chi-square numbers with few degrees of freedom are good to 4 or 5 digits, and float exponential numbers
   below 1e-6 and float Cauchy numbers beyond 1e6 are as coarse as a uniform float at the end of its range.

   Streams of the caller's own numbers must have elements of the type of the results, but doubles for float
   beta numbers with a shape from 4096 on. What whole numbers need is said with them. */

/* Numbers of [a, b), but about one float in 25 million is rounded to b, more where b - a is small beside b.
   Of SFMT19937, ARS5 and Philox some also fall below a, with 0.001 and 1000 even below 0. One uniform number
   each. The length b - a must be a finite number. */
int32_t _ebodRngUniform(int32_t method, StreamHeader* stream, int32_t n, double* r, double a, double b);
int32_t _ebosRngUniform(int32_t method, StreamHeader* stream, int32_t n, float* r, float a, float b);

/* Normal numbers with mean a and standard deviation sigma. Method 0 takes two uniform numbers each, method 1
   makes two of a pair, so that a call may leave one for the next, and method 2 is the inverse of the
   distribution function of one. In float, methods 0 and 1 put a uniform 0 at 14.4 deviations, and
   method 2 has no numbers beyond 5.4, where one in 17 million belongs: whoever needs clean tails takes
   doubles. */
int32_t _ebodRngGaussian(int32_t method, StreamHeader* stream, int32_t n, double* r, double a, double sigma);
int32_t _ebosRngGaussian(int32_t method, StreamHeader* stream, int32_t n, float* r, float a, float sigma);

/* How the lower triangular factor T of a covariance T T' is stored. */
enum {
  RNG_STORAGE_FULL = 0,    /* by rows; what stands above the diagonal is not read */
  RNG_STORAGE_PACKED = 1,  /* by columns, without what stands above the diagonal */
  RNG_STORAGE_DIAGONAL = 2 /* the diagonal alone: independent components */
};
/* n normal vectors of `dimension` components, one after the other, made from numbers by the Gaussian method.
 */
int32_t _ebodRngGaussianMV(int32_t method, StreamHeader* stream, int32_t n, double* r, int32_t dimension,
                           int32_t storage, const double* mean, const double* factor);
int32_t _ebosRngGaussianMV(int32_t method, StreamHeader* stream, int32_t n, float* r, int32_t dimension,
                           int32_t storage, const float* mean, const float* factor);

/* Of a + beta X, with one uniform number each, Laplace with two:
   Exponential    P(X > x) = exp(-x)
   Gumbel         P(X > x) = exp(-exp(x)): the long tail is that of small numbers
   Laplace        the density is exp(-|x|) / 2
   Rayleigh       P(X > x) = exp(-x^2)
   Weibull        P(X > x) = exp(-x^alpha)
   Cauchy         the density is 1 / (pi (1 + x^2)) */
int32_t _ebodRngExponential(int32_t method, StreamHeader* stream, int32_t n, double* r, double a,
                            double beta);
int32_t _ebosRngExponential(int32_t method, StreamHeader* stream, int32_t n, float* r, float a, float beta);
int32_t _ebodRngGumbel(int32_t method, StreamHeader* stream, int32_t n, double* r, double a, double beta);
int32_t _ebosRngGumbel(int32_t method, StreamHeader* stream, int32_t n, float* r, float a, float beta);
int32_t _ebodRngLaplace(int32_t method, StreamHeader* stream, int32_t n, double* r, double a, double beta);
int32_t _ebosRngLaplace(int32_t method, StreamHeader* stream, int32_t n, float* r, float a, float beta);
int32_t _ebodRngRayleigh(int32_t method, StreamHeader* stream, int32_t n, double* r, double a, double beta);
int32_t _ebosRngRayleigh(int32_t method, StreamHeader* stream, int32_t n, float* r, float a, float beta);
int32_t _ebodRngWeibull(int32_t method, StreamHeader* stream, int32_t n, double* r, double alpha, double a,
                        double beta);
int32_t _ebosRngWeibull(int32_t method, StreamHeader* stream, int32_t n, float* r, float alpha, float a,
                        float beta);
int32_t _ebodRngCauchy(int32_t method, StreamHeader* stream, int32_t n, double* r, double a, double beta);
int32_t _ebosRngCauchy(int32_t method, StreamHeader* stream, int32_t n, float* r, float a, float beta);

/* b + beta exp(X), X being normal with mean a and deviation sigma: of Gaussian method 1 for method 0, else of
   Gaussian method 2. */
int32_t _ebodRngLognormal(int32_t method, StreamHeader* stream, int32_t n, double* r, double a, double sigma,
                          double b, double beta);
int32_t _ebosRngLognormal(int32_t method, StreamHeader* stream, int32_t n, float* r, float a, float sigma,
                          float b, float beta);

/* a + beta X; the density of X is x^(alpha - 1) e^-x / Gamma(alpha). A call with a shape alpha above 1 may
   leave a candidate for the next such call; for alpha = 1 each takes one uniform number. */
int32_t _ebodRngGamma(int32_t method, StreamHeader* stream, int32_t n, double* r, double alpha, double a,
                      double beta);
int32_t _ebosRngGamma(int32_t method, StreamHeader* stream, int32_t n, float* r, float alpha, float a,
                      float beta);
/* Chi-square numbers with v degrees of freedom. For v of 1 and 3 each takes v uniform numbers, for even v up
   to 16 it takes v / 2. */
int32_t _ebodRngChiSquare(int32_t method, StreamHeader* stream, int32_t n, double* r, int32_t v);
int32_t _ebosRngChiSquare(int32_t method, StreamHeader* stream, int32_t n, float* r, int32_t v);
/* a + beta X, never outside; the density of X is x^(p - 1) (1 - x)^(q - 1) / B(p, q) on [0, 1]. If a
   shape is 1 each takes one uniform number. */
int32_t _ebodRngBeta(int32_t method, StreamHeader* stream, int32_t n, double* r, double p, double q, double a,
                     double beta);
int32_t _ebosRngBeta(int32_t method, StreamHeader* stream, int32_t n, float* r, float p, float q, float a,
                     float beta);

/* Whole numbers take exactly one uniform number each as long as this holds. In a stream of the caller's own
   numbers they need doubles up to there, floats beyond, and doubles again for large parameters.
                          one each                         doubles again from
     uniform              always
     binomial             trials * min(p, 1 - p) < 30      65536 trials on
     Poisson, method 0    mean < 27                        a mean of 65536 on
     negative binomial    a <= 1, or (a - 1) (1 - p) / p   a mean of 65536 on
                          < 100 and a mean below 10^7
     hypergeometric       (k + 1) (m + 1) / (l + 2) < 40   2^22 in place of 40 on
   where l is the population, k the smaller one of what is marked and what is not, and m of what is drawn and
   what is not. Other Poisson, Bernoulli and geometric numbers always take one each, a float, the latter two
   a double for p < 2^-16. Multinomial rows take several numbers of both types, which no such stream has.

   For more than 32 numbers these calls need up to 220 KB of the thread's stack, all others of the library
   less than 90 KB. Up to 32 numbers of any distribution need less than 16 KB. */

/* Integers of [a, b), one uniform number each. */
int32_t _eboiRngUniform(int32_t method, StreamHeader* stream, int32_t n, int32_t* r, int32_t a, int32_t b);
/* The generator's own words, of the size that its BrngProperties tell. */
int32_t _eboiRngUniformBits(int32_t method, StreamHeader* stream, int32_t n, void* r);
/* Words whose bits are all random: from MCG59, MT19937, MT2203, SFMT19937, Hardware, ARS5 and Philox, one or
   two numbers each. The others answer RngStatusNoUniformBits. */
int32_t _eboiRngUniformBits32(int32_t method, StreamHeader* stream, int32_t n, uint32_t* r);
int32_t _eboiRngUniformBits64(int32_t method, StreamHeader* stream, int32_t n, uint64_t* r);

/* 1 with probability p, else 0; and the failures before the first success. One uniform number each. */
int32_t _eboiRngBernoulli(int32_t method, StreamHeader* stream, int32_t n, int32_t* r, double p);
int32_t _eboiRngGeometric(int32_t method, StreamHeader* stream, int32_t n, int32_t* r, double p);

/* Successes in a number of trials of probability p. */
int32_t _eboiRngBinomial(int32_t method, StreamHeader* stream, int32_t n, int32_t* r, int32_t trials,
                         double p);
/* n rows of k numbers: how many of the trials fall into each of k categories with the probabilities p, whose
   sum may be off by 0.001. */
int32_t _eboiRngMultinomial(int32_t method, StreamHeader* stream, int32_t n, int32_t* r, int32_t trials,
                            int32_t k, const double* p);
/* Poisson numbers. Method 0 is exact, but for rounding: next to a mean of 65536 the probabilities of single
   values are off by up to 1 %. Method 1 maps one normal number each, as does the second form, where each has
   a mean of its own: of the probability, less than a thousandth goes to wrong values. */
int32_t _eboiRngPoisson(int32_t method, StreamHeader* stream, int32_t n, int32_t* r, double mean);
int32_t _eboiRngPoissonV(int32_t method, StreamHeader* stream, int32_t n, int32_t* r, const double* mean);
/* The marked items in a sample of `drawn` items, without replacement, from a population with `marked` ones.
 */
int32_t _eboiRngHypergeometric(int32_t method, StreamHeader* stream, int32_t n, int32_t* r,
                               int32_t population, int32_t drawn, int32_t marked);
/* Failures before a successes of probability p. An a that is not whole has its meaning too. */
int32_t _eboiRngNegbinomial(int32_t method, StreamHeader* stream, int32_t n, int32_t* r, double a, double p);

/* ---- Generators ---- */

/* How a generator is told to set its state. */
enum InitStreamMethod {
  InitStreamSeed = 0,       /* n seeds */
  InitStreamLeapfrog = 1,   /* n streams, the stream's number */
  InitStreamSkipAhead = 2,  /* one 64-bit count */
  InitStreamSkipAheadEx = 3 /* a count of n 64-bit words */
};

struct BrngProperties {
  int32_t stateSize; /* of the stream with its header, in bytes */
  int32_t seedCount;
  int32_t includesZero;
  int32_t wordSize; /* of an integer, in bytes: 4, 8 or 16 */
  int32_t bits;
  int32_t (*initStream)(int32_t method, StreamHeader* stream, int32_t n, const uint32_t* params);
  int32_t (*floats)(StreamHeader* stream, int32_t n, float* r, float a, float b);
  int32_t (*doubles)(StreamHeader* stream, int32_t n, double* r, double a, double b);
  int32_t (*integers)(StreamHeader* stream, int32_t n, void* r);
};

extern BrngProperties __RegBrngs[281];    /* by the older ids */
extern BrngProperties __RegBrngsNew[512]; /* by (id >> 20) - 1; __eboGetNumRegBrngs() are in use */

/* Adds a generator and returns its id, the next one. Saved streams find their generator by it: a program that
   adds several must always do so in the same order. */
int32_t __eboRegisterBrng(const BrngProperties* properties);
int32_t __eboGetNumRegBrngs(void);
int32_t __eboGetBrngProperties(int32_t id, BrngProperties* properties);
/* The registry that an id belongs to, with its row there and the member of a family. */
BrngProperties* __eboGetBrngBaseOffset(int32_t id, int32_t* family, int32_t* member);
int32_t __eboIsBrngValid(const BrngProperties* registry, int32_t family, int32_t member);

#define ZYN_BRNG(name)                                                                      \
  int32_t __eboBRng##name##InitStream(int32_t method, StreamHeader* stream, int32_t n,      \
                                      const uint32_t* params);                              \
  int32_t __ebosBRng##name(StreamHeader* stream, int32_t n, float* r, float a, float b);    \
  int32_t __ebodBRng##name(StreamHeader* stream, int32_t n, double* r, double a, double b); \
  int32_t __eboiBRng##name(StreamHeader* stream, int32_t n, void* r);
ZYN_BRNG(MCG31M1)
ZYN_BRNG(R250)
ZYN_BRNG(MRG32K3A)
ZYN_BRNG(MCG59)
ZYN_BRNG(WH)
ZYN_BRNG(Sobol)
ZYN_BRNG(Niederr)
ZYN_BRNG(MT19937)
ZYN_BRNG(MT2203)
ZYN_BRNG(iAbstract)
ZYN_BRNG(dAbstract)
ZYN_BRNG(sAbstract)
ZYN_BRNG(SFMT19937)
ZYN_BRNG(TRNG)
ZYN_BRNG(ARS5)
ZYN_BRNG(PHILOX4X32X10)
#undef ZYN_BRNG

/* Whether the processor has the instructions that some generators need. */
int64_t __eboCPUisRDRAND(void);
int64_t __eboCPUisAES(void);
int32_t __eboCPUisVAES(void);

/* ---- Buffers that are kept with a stream: copied, saved, loaded and deleted with it ---- */

/* Adds a buffer from the core library's allocator, which belongs to the stream from then on. */
int32_t __eboAddChunk(StreamHeader* stream, uint32_t key, const uint64_t* identity, void* data,
                      uint32_t size);
/* The newest buffer with the key, or null. */
void* __eboSearchChunk(const StreamHeader* stream, uint32_t key);
int32_t __eboGetNumChunks(const StreamHeader* stream);
void __eboDeleteChunksById(StreamHeader* stream, uint32_t key);
void __eboDeleteChunks(StreamHeader* stream);
int32_t __eboCopyChunks(StreamHeader* to, const StreamHeader* from);

/* Read-only data that the buffers of several streams share, by identity. */
typedef struct GlobRODataTableEntry {
  uint64_t identity[2];
  int32_t references;
  void* data;
} GlobRODataTableEntry;
int32_t __eboFindGlobRODataTableEntry(GlobRODataTableEntry** entry, const uint64_t* identity);
int32_t __eboCreateGlobRODataTableEntry(GlobRODataTableEntry** entry, const uint64_t* identity, void* data);
void __eboRegisterGlobRODataReference(StreamChunk* chunk, const uint64_t* identity);
void __eboUnregisterGlobRODataReference(const uint64_t* identity);
int32_t __eboGenerateNewGlobalRODataTableEntryId(uint64_t* identity, void* data);

/* ---- The arithmetic of long jumps ---- */

uint32_t __eboiPowMod2P31M1(uint32_t a, uint64_t e); /* a^e mod 2^31 - 1 */
uint64_t __eboiPowMod2P59(uint64_t a, uint64_t e);   /* a^e mod 2^59 */
uint32_t __eboiPowMod(uint32_t a, uint64_t e, uint32_t m);

/* v = (x[j-3], x[j-2], x[j-1]) of x[j] = coef[0] x[j-1] + coef[1] x[j-2] + coef[2] x[j-3] mod m becomes
   the same vector k steps later. The two with a table have the matrices of 2^i steps in it. */
void __eboiVect3PowMod(uint32_t* v, const uint32_t* coef, uint32_t m, uint64_t k);
int32_t __eboiVect3PowArrayMod(uint32_t* v, const uint32_t* coef, uint32_t m, int32_t n, const uint64_t* k);
void __eboiVect3PowArrayMod_M1(uint32_t* v, int32_t n, const uint64_t* k, const uint32_t (*table)[3][3]);
void __eboiVect3PowArrayMod_M2(uint32_t* v, int32_t n, const uint64_t* k, const uint32_t (*table)[3][3]);

/* x^count modulo the polynomial over GF(2) with the given exponents, into 4 * polyWords * 2 bytes. */
int32_t __eboPolyRem(uint64_t count, int64_t degree, int32_t termCount, const uint32_t* terms,
                     int32_t polyWords, uint64_t* remainder);

/* Moves a generator that is linear over GF(2) ahead, by its own operations on states: records of
   stateBytes bytes that are laid out as its streams. */
typedef void (*JumpClear)(StreamHeader* state);
typedef void (*JumpCombine)(StreamHeader* to, const StreamHeader* from, int32_t zero);
typedef void (*JumpStep)(StreamHeader* state);
typedef void (*JumpFinish)(StreamHeader* stream, const StreamHeader* state, uint32_t carry);
typedef int32_t (*JumpPrepare)(StreamHeader* stream, uint64_t* count, uint32_t* carry);
int32_t __ebo_SkipAheadHorner(StreamHeader* stream, JumpClear clear, JumpCombine add, JumpCombine copy,
                              JumpStep step, JumpFinish finish, JumpPrepare prepare, uint64_t count,
                              int32_t polyWords, int32_t degree, int32_t stateBytes, int32_t termCount,
                              const uint32_t* terms);
int32_t __ebo_SkipAheadSWin(StreamHeader* stream, JumpClear clear, JumpCombine add, JumpCombine copy,
                            JumpStep step, JumpFinish finish, JumpPrepare prepare, uint64_t count,
                            int32_t polyWords, int32_t degree, int32_t stateBytes, int32_t termCount,
                            const uint32_t* terms);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
