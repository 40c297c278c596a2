/* How vector functions treat errors and tiny numbers. All of it belongs to the calling thread.

   The accuracy in a mode changes no function: _arqdLn stays in high accuracy, _arqdLn_26 is the fast one. It
   is there for callers that choose among the tables, by zyn_arq_kernel_GetTTableIndex. */
#pragma once

#ifdef __cplusplus
extern "C" {
#endif

/* A mode is one value of each group, the error and trap values also several, combined by |. A group that
   the mode given to _arqSetMode leaves out keeps its value. At first a thread has what the environment
   variable ZYN_ARQ_MODE says, such as "ARQ_EP,ARQ_ERRMODE_IGNORE", and else
   ARQ_HA | ARQ_ERRMODE_DEFAULT. */
enum {
  ARQ_LA = 0x1, /* lower accuracy */
  ARQ_HA = 0x2, /* high accuracy */
  ARQ_EP = 0x3, /* enhanced performance */

  ARQ_ERRMODE_IGNORE = 0x100,    /* only the error status */
  ARQ_ERRMODE_ERRNO = 0x200,     /* sets errno */
  ARQ_ERRMODE_STDERR = 0x400,    /* prints function, element and values, the real parts of complex ones */
  ARQ_ERRMODE_EXCEPT = 0x800,    /* raises the floating-point exception, which traps as said below */
  ARQ_ERRMODE_CALLBACK = 0x1000, /* calls the error callback, if there is one */
  ARQ_ERRMODE_NOERR = 0x2000,    /* nothing at all */
  ARQ_ERRMODE_DEFAULT = ARQ_ERRMODE_ERRNO | ARQ_ERRMODE_EXCEPT | ARQ_ERRMODE_CALLBACK,

  /* Subnormal arguments and results count as zero. Most complex functions, and of doubles LinearFrac and
     ExpInt1, take no notice of it, nor do without increments Abs, _arqdLn_26, _arqdErfcInv_50,
     _arqdErfcInv_26, and CdfNormInv but for _arqdCdfNormInv. */
  FTZDAZ_ON = 0x280000,
  FTZDAZ_OFF = 0x140000,

  ARQ_TRAP_INVALID = 0x1000000,
  ARQ_TRAP_DIVBYZERO = 0x2000000,
  ARQ_TRAP_OVERFLOW = 0x4000000,
  ARQ_TRAP_UNDERFLOW = 0x8000000
};

/* The statuses of elements without an ordinary result */
enum {
  ARQ_OUTSIDE_DOMAIN = 1, /* such as the logarithm of -1 */
  ARQ_SINGULARITY = 2,    /* such as the logarithm of 0 */
  ARQ_OVERFLOW = 3,
  ARQ_UNDERFLOW = 4
};

/* What an error callback is told, and may change. It answers 0 to let the results in the context become the
   element's results, anything else to end the report there. A single argument or result stands there twice.
   Where a vector is computed in place, the result has already taken the place of the argument. Up to 15
   elements before it may have no results yet: the one before can't lend its own to a missing one. The
   elements behind it are still as the caller left them, also when the callback throws an exception to end the
   call. Not so for Powx in lower accuracy and enhanced performance with the exponents -2, -3 and -4: it makes
   all products first, and reports a zero among them when it inverts them. */
typedef struct VectorMathErrorContext {
  int status;
  int index; /* the element's number in the call */
  double argument1, argument2, result1, result2;
  char name[64]; /* such as vdLn for the functions _arqdLn */
  int nameLength, reserved;
  double argument1Imaginary, argument2Imaginary, result1Imaginary, result2Imaginary;
} VectorMathErrorContext;
typedef int (*VectorMathErrorCallback)(VectorMathErrorContext* context);

/* The setters return what was there before, but for the last one, which returns its argument. */
unsigned _arqSetMode(unsigned mode);
unsigned _arqGetMode(void);
int _arqSetErrStatus(int status); /* the status of the last reported error, 0 for none */
int _arqGetErrStatus(void);
int _arqClearErrStatus(void);
VectorMathErrorCallback _arqSetErrorCallBack(VectorMathErrorCallback callback);
VectorMathErrorCallback _arqGetErrorCallBack(void);
VectorMathErrorCallback _arqClearErrorCallBack(void);
/* For callers that cut a vector into parts: reports count elements from here. */
const void* _arqSetInterfInputVectorPointer(const void* vector);

/* The same under other names */
unsigned zyn_arq_kernel_SetMode(unsigned mode);
unsigned zyn_arq_kernel_GetMode(void);
int zyn_arq_kernel_SetErrStatus(int status);
int zyn_arq_kernel_GetErrStatus(void);
int zyn_arq_kernel_ClearErrStatus(void);
VectorMathErrorCallback zyn_arq_kernel_SetErrorCallBack(VectorMathErrorCallback callback);
VectorMathErrorCallback zyn_arq_kernel_GetErrorCallBack(void);
VectorMathErrorCallback zyn_arq_kernel_ClearErrorCallBack(void);
const void* zyn_arq_kernel_SetInterfInputVectorPointer(const void* vector);

/* The place in a dispatch table of the accuracy that the thread's mode names, or another mode. */
int zyn_arq_kernel_GetTTableIndex(void);
int zyn_arq_kernel_GetTTableIndexM(int ignored, unsigned mode);

/* The processor level that the library is built for: 5 is SSE4.2. */
int dll_cpu_version(void);

#ifdef __cplusplus
}
#endif
