/* Summary statistics over a matrix of observations, for float (s) and double (d).

   A task names the observations and the arrays for the results; a compute entry gets the estimates wanted
   as a sum of bits, and a method:

     int64_t p = 3, n = 1000, storage = SSStorageRows;
     SSTask* task = NULL;
     __ebodSSNewTask(&task, &p, &n, &storage, x, NULL, NULL, 1);
     __ebodSSEditTask(task, SSParamMean, mean);
     __ebodSSEditTask(task, SSParamRawMoment2, squares);
     __ebodSSEditTask(task, SSParamCentralMoment2, variance);
     _ebodSSBasic(task, SSEstimateMean | SSEstimateCentralMoment2, SSMethodOnePass, NULL);
     __eboSSDeleteTask(&task);

   A task keeps pointers, never copies: all arrays and counts stay the caller's and may change between
   calls. Every routine returns 0 or a negative SSStatus. */
#pragma once
#include <stdint.h>

#include "zyn_threading.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

typedef struct SSTask SSTask;

/* What a task holds. (i) marks pointers to integers, which have 32 or 64 bits as the task was told at its
   creation; all others lead to values of the task's type. */
enum SSParamId {
  SSParamDimension = 1,          /* (i) p, the number of variables */
  SSParamObservationCount = 2,   /* (i) n */
  SSParamObservations = 3,       /* p times n values */
  SSParamObservationStorage = 4, /* (i) an SSStorage */
  SSParamVariableIndices = 5,    /* (i) p entries: 0 leaves the variable's results as they are */
  SSParamWeights = 6,            /* one for each observation */
  SSParamMean = 7,
  SSParamRawMoment2 = 8,
  SSParamRawMoment3 = 9,
  SSParamRawMoment4 = 10,
  SSParamCentralMoment2 = 11, /* the variance, over n - 1 */
  SSParamCentralMoment3 = 12,
  SSParamCentralMoment4 = 13,
  SSParamKurtosis = 14, /* fourth central moment by variance^2, less 3 */
  SSParamSkewness = 15, /* third central moment by variance^1.5 */
  SSParamMinimum = 16,
  SSParamMaximum = 17,
  SSParamVariation = 18, /* standard deviation by mean */
  SSParamCovariance = 19,
  SSParamCovarianceStorage = 20,  /* (i) an SSMatrixStorage */
  SSParamCorrelation = 21,        /* with the variances on its diagonal */
  SSParamCorrelationStorage = 22, /* (i) */
  SSParamWeightSums = 23,         /* sum of weights and of their squares; 0 starts afresh */
  SSParamQuantileOrderCount = 24, /* (i) */
  SSParamQuantileOrders = 25,
  SSParamQuantiles = 26,
  SSParamOrderStatistics = 27,
  SSParamGroupIndices = 28,            /* (i) group of each observation */
  SSParamPooledCovarianceStorage = 29, /* (i) */
  SSParamPooledMean = 30,
  SSParamPooledCovariance = 31,
  SSParamGroupCovarianceIndices = 32, /* (i) groups whose estimates are wanted */
  SSParamGroupMeans = 33,
  SSParamGroupCovarianceStorage = 34, /* (i) */
  SSParamGroupCovariances = 35,
  SSParamRobustCovarianceStorage = 36, /* (i) */
  SSParamRobustParamCount = 37,        /* (i) */
  SSParamRobustParams = 38,
  SSParamRobustMean = 39,
  SSParamRobustCovariance = 40,
  SSParamOutlierParamCount = 41, /* (i) */
  SSParamOutlierParams = 42,
  SSParamOutlierWeights = 43,
  SSParamOrderStatisticsStorage = 44, /* (i) an SSStorage */
  SSParamPartialCovIndices = 45,      /* (i) role of each variable */
  SSParamPartialCovariance = 46,
  SSParamPartialCovarianceStorage = 47, /* (i) */
  SSParamPartialCorrelation = 48,
  SSParamPartialCorrelationStorage = 49, /* (i) */
  SSParamMissingValueParamCount = 50,    /* (i) */
  SSParamMissingValueParams = 51,
  SSParamInitialEstimateCount = 52, /* (i) */
  SSParamInitialEstimates = 53,
  SSParamSimulatedSetCount = 54, /* (i) */
  SSParamSimulatedSets = 55,
  SSParamEstimateCount = 56, /* (i) */
  SSParamEstimates = 57,
  SSParamPriorCount = 58, /* (i) */
  SSParamPrior = 59,
  SSParamParametrized = 60,             /* the parametrized correlation matrix */
  SSParamParametrizedStorage = 61,      /* (i) */
  SSParamStreamQuantileParamCount = 62, /* (i) 1 */
  SSParamStreamQuantileParams = 63,     /* the rank error allowed, by the number of observations */
  SSParamStreamQuantileOrderCount = 64, /* (i) */
  SSParamStreamQuantileOrders = 65,
  SSParamStreamQuantiles = 66,
  SSParamRawSum1 = 67,
  SSParamRawSum2 = 68,
  SSParamRawSum3 = 69,
  SSParamRawSum4 = 70,
  SSParamCentralSum2 = 71,
  SSParamCentralSum3 = 72,
  SSParamCentralSum4 = 73,
  SSParamCrossProduct = 74,        /* of the deviations from the means */
  SSParamCrossProductStorage = 75, /* (i) */
  SSParamMedianAbsoluteDeviation = 76,
  SSParamMeanAbsoluteDeviation = 77,
  SSParamSortedObservations = 78,
  SSParamSortedObservationStorage = 79 /* (i) an SSStorage */
};

/* A matrix of observations. */
enum SSStorage {
  SSStorageRows = 0x10000,   /* variable after variable, each with all its observations */
  SSStorageColumns = 0x20000 /* observation after observation */
};
/* A symmetric matrix. The packed ones hold the upper triangle. */
enum SSMatrixStorage { SSMatrixFull = 0, SSMatrixPackedByColumns = 1, SSMatrixPackedByRows = 2 };

/* What is wrong. SSStatusNo... : an entry needs that parameter and the task has none, or an editor was given
   a null pointer for it. The statuses SSStatusBad... of parameters tell this too. */
enum SSStatus {
  SSStatusOk = 0,
  SSStatusBadParam = -3, /* no such parameter, or one of the other editor */
  SSStatusNoMemory = -4000,
  SSStatusBadDimension = -4001,
  SSStatusBadObservationCount = -4002, /* also: too few for what is wanted */
  SSStatusBadStorage = -4003,
  SSStatusBadIndices = -4004,
  SSStatusNoWeights = -4005,
  SSStatusNoMean = -4006,
  SSStatusNoRawMoment2 = -4007,
  SSStatusNoRawMoment3 = -4008,
  SSStatusNoRawMoment4 = -4009,
  SSStatusNoCentralMoment2 = -4010,
  SSStatusNoCentralMoment3 = -4011,
  SSStatusNoCentralMoment4 = -4012,
  SSStatusNoKurtosis = -4013,
  SSStatusNoSkewness = -4014,
  SSStatusNoMinimum = -4015,
  SSStatusNoMaximum = -4016,
  SSStatusNoVariation = -4017,
  SSStatusNoCovariance = -4018,
  SSStatusNoCorrelation = -4019,
  SSStatusNoWeightSums = -4020,
  SSStatusNoQuantileOrders = -4021,
  SSStatusBadQuantileOrderCount = -4022, /* also: an order outside of 0 .. 1 */
  SSStatusNoQuantiles = -4023,
  SSStatusNoOrderStatistics = -4024,
  SSStatusTooManyOutliers = -4026,
  SSStatusNoRobustCovariance = -4027,
  SSStatusNoRobustMean = -4028,
  SSStatusBadMethod = -4029,
  SSStatusNoGroupIndices = -4030,
  SSStatusNoTask = -4031,
  SSStatusNoObservations = -4032,
  SSStatusRankTooLow = -4033,
  SSStatusNoPooledCovariance = -4034,
  SSStatusNoPooledMean = -4035,
  SSStatusNoGroupCovariances = -4036,
  SSStatusNoGroupMeans = -4037,
  SSStatusBadGroupIndices = -4038,
  SSStatusNoOutlierParams = -4039,
  SSStatusNoOutlierParamCount = -4040,
  SSStatusNoOutlierWeights = -4041,
  SSStatusNoRobustParams = -4042,
  SSStatusNoRobustParamCount = -4043,
  SSStatusNoStorage = -4044, /* also: sorting in place between different storages */
  SSStatusNoPartialCovIndices = -4045,
  SSStatusNoPartialCovariance = -4046,
  SSStatusNoPartialCorrelation = -4047,
  SSStatusNoMissingValueParams = -4048,
  SSStatusNoMissingValueParamCount = -4049,
  SSStatusBadMissingValueParamCount = -4050,
  SSStatusBadMissingValueParams = -4051,
  SSStatusNoInitialEstimateCount = -4052,
  SSStatusNoInitialEstimates = -4053,
  SSStatusNoSimulatedSets = -4054,
  SSStatusNoSimulatedSetCount = -4055,
  SSStatusNoEstimateCount = -4056,
  SSStatusNoEstimates = -4057,
  SSStatusBadSimulatedSetCount = -4058,
  SSStatusBadEstimateCount = -4059,
  SSStatusNoMissingValueResults = -4060, /* neither simulated sets nor estimates */
  SSStatusNoPriorCount = -4061,
  SSStatusNoPrior = -4062,
  /* not the number of missing values, of which C's NAN and NumPy's nan are none, since they are positive */
  SSStatusBadMissingValueCount = -4063,
  SSStatusNoStreamQuantileParamCount = -4064,
  SSStatusNoStreamQuantileParams = -4065,
  SSStatusBadStreamQuantileParamCount = -4066,
  SSStatusBadStreamError = -4067, /* not above 0 and at most 1 */
  SSStatusNoStreamQuantileOrders = -4068,
  SSStatusBadStreamQuantileOrderCount = -4069, /* also: an order outside of 0 .. 1 */
  SSStatusNoStreamQuantiles = -4070,
  SSStatusNoParametrized = -4071,
  SSStatusNoPositiveEigenvalues = -4072,
  SSStatusBadPartialCovIndices = -4073, /* no variable in one of the two roles */
  SSStatusNoRawSum1 = -4074,
  SSStatusNoRawSum2 = -4075,
  SSStatusNoRawSum3 = -4076,
  SSStatusNoRawSum4 = -4077,
  SSStatusNoCentralSum2 = -4078,
  SSStatusNoCentralSum3 = -4079,
  SSStatusNoCentralSum4 = -4080,
  SSStatusNoCrossProduct = -4081,
  SSStatusNoMedianAbsoluteDeviation = -4082,
  SSStatusNoMeanAbsoluteDeviation = -4083,
  SSStatusNoSortedObservations = -4084,
  SSStatusIndicesInPlace = -4085,
  SSStatusNoDirections = -5000,  /* the eigenvectors of a robust correlation matrix were not found */
  SSStatusNotFactorized = -5010, /* PartialCovariance: the variables to condition on depend on each other */
  SSStatusNotInverted = -5011,   /* the same */
  /* MissingValues: a covariance has no inverse, as when variables depend on each other, one has no two
     different values, or observations are few */
  SSStatusConditionalNotPositive = -5021,
  SSStatusPosteriorNotPositive = -5024,
  SSStatusPosteriorNotInverted = -5025,
  SSStatusNoConditionalNumbers = -5022, /* the random stream failed */
  SSStatusNoPosteriorNumbers = -5023,   /* the same */
  SSStatusNoEigenvectors = -5030,       /* CorParametrization: also of NaNs */
  SSStatusNoEigenvalues = -5040,
  SSStatusNotPositive = -5041,
  SSStatusNotInvertible = -5042
};

/* ---- The task ----

   For each element type one set of names. The integers p, n and storage, and the arrays of indices, are
   of 32 bits when integerWidth is 0, else of 64. */
#define SS_TASK(type, T)                                                                                     \
  int32_t __ebo##type##SSNewTask(SSTask** task, const void* p, const void* n, const void* storage,           \
                                 const T* x, const T* weights, const void* indices, int32_t integerWidth);   \
  int32_t __ebo##type##SSEditTask(SSTask* task, int64_t id, const T* values);                                \
  /* The following set several parameters at once and pass over null ones. */                                \
  int32_t __ebo##type##SSEditMoments(SSTask* task, T* mean, T* raw2, T* raw3, T* raw4, T* central2,          \
                                     T* central3, T* central4);                                              \
  int32_t __ebo##type##SSEditSums(SSTask* task, T* raw1, T* raw2, T* raw3, T* raw4, T* central2,             \
                                  T* central3, T* central4);                                                 \
  int32_t __ebo##type##SSEditCovCor(SSTask* task, T* mean, T* covariance, const void* covarianceStorage,     \
                                    T* correlation, const void* correlationStorage);                         \
  int32_t __ebo##type##SSEditCP(SSTask* task, T* mean, T* rawSum1, T* crossProduct,                          \
                                const void* crossProductStorage);                                            \
  int32_t __ebo##type##SSEditPartialCovCor(                                                                  \
      SSTask* task, const void* roles, const T* covariance, const void* covarianceStorage,                   \
      const T* correlation, const void* correlationStorage, T* partialCovariance,                            \
      const void* partialCovarianceStorage, T* partialCorrelation, const void* partialCorrelationStorage);   \
  int32_t __ebo##type##SSEditQuantiles(SSTask* task, const void* orderCount, const T* orders, T* quantiles,  \
                                       T* orderStatistics, const void* orderStatisticsStorage);              \
  int32_t __ebo##type##SSEditStreamQuantiles(SSTask* task, const void* orderCount, const T* orders,          \
                                             T* quantiles, const void* paramCount, const T* params);         \
  int32_t __ebo##type##SSEditPooledCovariance(SSTask* task, const void* groups, T* pooledMean,               \
                                              T* pooledCovariance, const void* groupsWanted, T* groupMeans,  \
                                              T* groupCovariances);                                          \
  int32_t __ebo##type##SSEditRCov(SSTask* task, const void* covarianceStorage, const void* paramCount,       \
                                  const T* params, T* mean, T* covariance);                                  \
  int32_t __ebo##type##SSEditOutDetect(SSTask* task, const void* paramCount, const T* params, T* weights);   \
  int32_t __ebo##type##SSEditMissingVals(SSTask* task, const void* paramCount, const T* params,              \
                                         const void* initialCount, const T* initial, const void* priorCount, \
                                         const T* prior, const void* setCount, T* sets,                      \
                                         const void* estimateCount, T* estimates);                           \
  int32_t __ebo##type##SSEditMtxParametrz(SSTask* task, const T* correlation,                                \
                                          const void* correlationStorage, T* parametrized,                   \
                                          const void* parametrizedStorage);
SS_TASK(d, double)
SS_TASK(s, float)
#undef SS_TASK
int32_t __eboiSSEditTask(SSTask* task, int64_t id, const void* integers);
int32_t __eboSSDeleteTask(SSTask** task);

/* ---- Estimates ---- */

/* What a compute entry is asked for: Basic, where nothing else is said. Bits that an entry does not know are
   ignored. They are wider than an int. */
__extension__ enum SSEstimateMask {
  SSEstimateMean = 1 << 0,
  SSEstimateRawMoment2 = 1 << 1,
  SSEstimateRawMoment3 = 1 << 2,
  SSEstimateRawMoment4 = 1 << 3,
  SSEstimateCentralMoment2 = 1 << 4,
  SSEstimateCentralMoment3 = 1 << 5,
  SSEstimateCentralMoment4 = 1 << 6,
  SSEstimateKurtosis = 1 << 7,
  SSEstimateSkewness = 1 << 8,
  SSEstimateVariation = 1 << 9,
  SSEstimateMinimum = 1 << 10, /* Minmax */
  SSEstimateMaximum = 1 << 11, /* Minmax */
  SSEstimateCovariance = 1 << 12,
  SSEstimateCorrelation = 1 << 13,
  SSEstimatePooledCovariance = 1 << 14,   /* PooledCovariance */
  SSEstimateGroupCovariance = 1 << 15,    /* PooledCovariance */
  SSEstimateQuantiles = 1 << 16,          /* Quantiles */
  SSEstimateOrderStatistics = 1 << 17,    /* Quantiles */
  SSEstimatePartialCovariance = 1 << 20,  /* PartialCovariance */
  SSEstimatePartialCorrelation = 1 << 21, /* PartialCovariance */
  SSEstimateRawSum1 = 1 << 25,
  SSEstimateRawSum2 = 1 << 26,
  SSEstimateRawSum3 = 1 << 27,
  SSEstimateRawSum4 = 1 << 28,
  SSEstimateCentralSum2 = 1 << 29,
  SSEstimateCentralSum3 = 1 << 30,
  SSEstimateCentralSum4 = 1ll << 31,
  SSEstimateCrossProduct = 1ll << 32,
  SSEstimateMedianAbsoluteDeviation = 1ll << 33, /* MAD */
  SSEstimateMeanAbsoluteDeviation = 1ll << 34,   /* MAD */
  SSEstimatePooledMean = 1ll << 35,              /* PooledCovariance */
  SSEstimateGroupMean = 1ll << 36                /* PooledCovariance */
};

enum SSMethodMask {
  /* The fastest, for means near 0: for each power of ten by which a mean exceeds the spread, central moments
     lose two digits, with SSMethodOnePass at most one. Matrices lose at most one by both, and less from 200
     observations on. Also the method of Quantiles, WMedian, MAD and Minmax. */
  SSMethodRawMoments = 0x1,
  SSMethodOnePass = 0x2,
  /* Those of the entries of the same names */
  SSMethodPartialCovariance = 0x1,
  SSMethodPooledCovariance = 0x2,
  SSMethodCorParametrization = 0x4,
  SSMethodRobustCovariance = 0x8,
  SSMethodMissingValues = 0x10,
  SSMethodOutliersDetection = 0x20,
  SSMethodStreamQuantiles = 0x40, /* takes the observations in and gives the quantiles */
  SSMethodStreamAbsorb = 0x80,    /* takes the observations in and leaves the quantiles for later */
  SSMethodGivenMean = 0x100,      /* the means m are the caller's: see Basic for what matrices hold then */
  SSMethodFromSums = 0x200,       /* no observations: the estimates follow from the task's sums */
  SSMethodSort = 0x100000
};

/* A compute entry, d for tasks of doubles and s for tasks of floats, which it takes on trust. Without
   threading services it works on the calling thread. It writes nothing unless all that it needs is there. */
typedef int32_t SSCompute(SSTask* task, uint64_t estimates, uint64_t method, const zyn_threading* threading);

/* Moments, sums and matrices. An estimate needs some others, which the task must have arrays for and which
   are computed with it: a central moment the mean and the raw moments up to its order; kurtosis, skewness
   and variation also their central moments; a matrix the mean.

   Observations may come in blocks. With SSParamWeightSums, set to zero before the first, each call continues
   from the results of the call before, by the same method, and they then cover all blocks so far. Every call
   must ask for the same estimates: what the first blocks did not give, a later one cannot make up for.
   Moments and sums of a kind count as one estimate, and so do the three matrices: whichever of them have
   arrays are kept up to date. The third and fourth central moments and sums also need the lower ones for
   that, which are kept up to date with them.

   With weights, their sum W stands for n, and W - W2/W for n - 1, where W2 is the sum of their squares. An
   observation of weight 2 is therefore not the same as two of weight 1. In blocks W2 must fit the type, too:
   float weights near 1e-30 or 1e20 spoil the variances. Subnormal weights may count as 0.

   By SSMethodGivenMean central moments and sums are those of the deviations from the given means m. Matrices
   are not: a covariance is the sum of x x' less n m m', by n - 1. That is right if m is the mean of these
   observations, of all blocks together; else variances may even be negative, and correlations say nothing. A
   mean that was rounded counts as another one where it is large beside the spread.

   Choose units whose squares fit the type: the variance of doubles near 1e-200 is 0, that of floats near 1e19
   is infinite, and correlations with them are wrong. Kurtosis and the fourth moments want the same of fourth
   powers: spreads between 1e-75 and 1e75, of floats between 1e-8 and 1e8.

   A variable whose values are all the same has the variance 0, or a tiny one that rounding left. Its
   correlations, kurtosis and skewness say nothing then: most are NaN, but they may be any number. */
SSCompute _ebodSSBasic, _ebosSSBasic;

/* Order statistics. Results of quantiles, order statistics and sorting stand one after another for the
   selected variables only; all others at the variable's own index. In SSStorageColumns, sorted values have p
   places for each rank all the same, of which the last stay as they are. Quantiles and Sort rank NaNs above
   infinity, or below -infinity when their sign bit is set, as it is in the result of 0.0 / 0.0. */

/* Quantiles, and the sorted observations that they lie between: order 0.5 of 1, 2, 3, 4 is 2.5. */
SSCompute _ebodSSQuantiles, _ebosSSQuantiles;
/* The first of the quantile orders, with the weights of the observations, for every variable. It may lie
   between two values, in proportion to the weights: 10 and 20 with weights 1 and 3 have the median 13.3.
   Leave observations out rather than give them the weight 0, which may still move the result. A weight that
   is no number leaves a NaN. */
SSCompute _ebodSSWMedian, _ebosSSWMedian;
/* Sorted copies; in place when they are to stand where the observations are. */
SSCompute _ebodSSSort, _ebosSSSort;
/* Median and mean absolute deviation. */
SSCompute _ebodSSMAD, _ebosSSMAD;
/* Continues from what the arrays hold: set them to the first observations, or to infinities where these may
   be NaNs, which don't count later. */
SSCompute _ebodSSMinmax, _ebosSSMinmax;

/* Quantiles of any number of observations that come in blocks and are not kept. The one parameter is the
   error of a quantile's rank that is allowed, as a part of the number of observations: the smaller, the more
   memory. A short stream may miss it by a few ranks. The first call settles which variables take part. A
   block of 0 observations only reads. */
SSCompute _ebodSSStreamQuantiles, _ebosSSStreamQuantiles;
/* Forgets all that they have seen; deletion of the task does it too. */
void __eboSQuantilesFreeBuffers(SSTask* task);

/* ---- Robust estimates: what most observations say, whatever a minority of others holds ----

   An observation with a NaN, an infinity or a value so far out that its square does not fit the type counts
   as an outlier, as does one whose weight is no number, and the results are those of the others alone: where
   values are missing, let MissingValues fill them in first. The unit of a variable does not matter, as long
   as its variance fits the type. Variables that never change, whose robust variance is 0, or that follow from
   others add nothing to distances. */

/* The distances sqrt((x - m)' S (x - m)) of some observations x from a center m. No parameter asks for them:
   they serve callers who fill the record of a task themselves, and answer SSStatusBadParam to all others. */
SSCompute _ebodSSMahDistance, _ebosSSMahDistance;

/* SSParamOutlierWeights gets 0 for every outlier, and for each other observation its weight, or 1. A subset
   of observations close to the median grows until it holds all that lie within a bound of its own mean and
   covariance. Three parameters, used when there are exactly three: 1 to begin with those close to the mean
   instead; alpha, which settles the bound by the chi-square quantile of order 1 - alpha; and the change of
   the subset's size, as a part of it, that is small enough to stop at. By default 2, 0.05 and 0.005. A subset
   that comes to a stop with less than half of the observations grows once more from some more than half.

   The bound does not grow with the number of observations: of clean normal data it takes 19 % for outliers
   with one variable (26 % of short data), 13 % with two, 9 % with five and 7 % with twenty. An alpha of
   0.05 / n takes hardly any of them, and still finds what stands ten spreads off. The bound grows with the
   number of variables, of which those without news are better left out. Where nearly all observations are the
   same, the others are outliers. SSStatusTooManyOutliers: hardly any observation lies within the bound.
   SSStatusBadObservationCount: there are less than 5 for each variable, as many as the search begins with.
   Where fewer are clean, it finds no outliers. */
SSCompute _ebodSSOutliersDetection, _ebosSSOutliersDetection;

/* SSParamRobustMean and SSParamRobustCovariance of data with up to half of far outliers. Four parameters,
   used when there are exactly four: the part of outliers to bear, the part of clean observations that may get
   no weight, the accuracy, and the largest number of iterations. By default (n - p) / 2n, which is also the
   most, 0.001, 0.001 and 100.

   With many outliers the mean and the proportions of the covariance come out right, but all of the covariance
   is too large: with 30 % of them 1.8 times for 2 variables, 1.4 for 5, 1.2 for 20. A cluster of 30 % that
   stands within some five spreads of the others, or of 40 % within ten, is not seen through. With up to 4
   variables and the default parameters weights are 0 or 1. SSStatusTooManyOutliers: no observation has a
   weight, as when most values of every variable are the same. SSStatusBadObservationCount: there are no more
   than 2 for each variable. */
SSCompute _ebodSSRobustCovariance, _ebosSSRobustCovariance;

/* ---- Covariances ---- */

/* SSParamGroupIndices gives every observation a group, from 0 on. The pooled mean is that of all
   observations, the pooled covariance the mean of the groups' covariances, each by its degrees of freedom.
   For groups whose entry in SSParamGroupCovarianceIndices is 1, and not 0, there are means and covariances
   too, one group after another. Packed matrices hold the selected variables only, but that of the next group
   begins p (p + 1) / 2 values further on all the same. Threads serve more than 10 variables, a group each;
   the last digits of pooled results may then differ from call to call. */
SSCompute _ebodSSPooledCovariance, _ebosSSPooledCovariance;

/* What is left of the covariance of some variables, marked 1 in SSParamPartialCovIndices, when others, marked
   -1, are held fixed. Made from the covariance, or else from the correlation, of a task that needs no
   observations. The matrices have the variables marked 1; the partial correlation has the variances on its
   diagonal. It is NaN for a variable that never changes, which can't be held fixed either, and says nothing
   of one that follows from those held fixed. */
SSCompute _ebodSSPartialCovariance, _ebosSSPartialCovariance;

/* SSParamParametrized gets a correlation matrix close to SSParamCorrelation, which may have negative
   eigenvalues, as when each correlation was estimated from other observations. Diagonals count as 1, but for
   that of a matrix packed by rows. Both matrices may be the same, unless a packed one would become a full
   one. NaNs are refused: set the correlations of a variable that never changes to 0. The lifted eigenvalues
   stay next to zero: in floats a matrix of 100 or more variables may have no Cholesky factor. */
SSCompute _ebodSSCorParametrization, _ebosSSCorParametrization;

/* ---- Missing values ----

   Missing is what holds a negative quiet NaN: -NAN in C, and the result of 0.0 / 0.0 on this processor. NAN
   in C and nan in NumPy are positive and don't count. The observations are taken for draws from a normal
   distribution of all variables, and simulated sets of values stand for what is not known of the missing
   ones: estimate from each set what you are after, and the spread of the results tells how much the missing
   values matter.

   Five parameters: the largest number of iterations for a first estimate of the distribution (0: 50), the
   number of rounds for each set (0: 30), the accuracy of the first estimate in spreads (0: 0.001), the number
   of sets S, and that of the missing values K, as a float rounds it. A set has the values observation after
   observation, S * K values in all. Each round also draws a mean and a covariance: SSParamEstimates, if
   given, gets S * rounds * p (p + 3) / 2 values, for each round the means and then the covariance packed by
   rows. One of the two results is enough. The observations themselves are left with the last set: keep a
   copy, or mark the missing ones again, before a second call.

   SSParamInitialEstimates may hold a first estimate in the same form. SSParamPrior may hold what is known
   before: p means, the number of observations that they are worth, degrees of freedom, and a matrix of sums
   of products packed by rows. Without it, the covariances drawn have p + 1 more degrees of freedom than a
   flat prior gives: with 10 variables and 50 observations intervals come out 12 % too narrow. With less than
   some 5 observations for each variable they may even shrink until the call fails: a prior of 2 p degrees of
   freedom, with p times the variances that you expect in its matrix, holds them. Equal calls have equal
   results. */
SSCompute _ebodSSMissingValues, _ebosSSMissingValues;

/* ---- Utilities ----

   None of them checks its arguments or looks at the accuracy that vector mathematics is set to. */

double __ebodFloor(double x);
double __ebodSqrt(double x);
double __ebodLn(double x); /* of positive finite numbers; 0 counts as the smallest of them */
float __ebosLn(float x);

double __ebodLGamma(double x); /* ln |Gamma(x)| */

/* The chi-square distribution with df degrees of freedom, its density to nine digits, and its quantiles,
   which lose digits for orders below 1e-6. Where the density underflows, vector mathematics reports it. */
double __ebodChi2CDF(double df, double x);
double __ebodChi2PDF(double df, double x);
double __ebodChi2ICDF(double df, double p);

/* Make a covariance matrix (p x p, full) fit for inversion, and invert it; both work on the triangle below
   the diagonal, by columns. The first lifts the diagonal a little when an eigenvalue is next to zero. */
int32_t __ebodTestCovRank(int64_t p, double* covariance);
int32_t __ebosTestCovRank(int64_t p, float* covariance);
int32_t __ebodInvCov(int64_t p, double* covariance);
int32_t __ebosInvCov(int64_t p, float* covariance);

/* The element of rank k, counted from 0; the array is reordered. */
double __ebodQSortSelect(int64_t n, double* a, int64_t k);
float __ebosQSortSelect(int64_t n, float* a, int64_t k);
/* Ascending, in place, unless there are NaNs. The second form sorts a[0], a[stride], a[2 * stride] and so
   on. */
int32_t __ebodQSort(int64_t n, double* a);
int32_t __ebosQSort(int64_t n, float* a);
int32_t __ebodQSortStep(int64_t n, double* a, int64_t stride);
int32_t __ebosQSortStep(int64_t n, float* a, int64_t stride);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
