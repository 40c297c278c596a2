/* The threading services that a caller lends to the statistics and data-fitting entries, which start
   no threads themselves. Without a table they run on the calling thread. Less than 1 thread counts as one. */
#pragma once
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Every body must run: nobody looks at what the first four services return. */

/* What a service runs. A second call with the same thread index never overlaps the first. */
typedef void (*zyn_body)(int64_t task, int64_t thread, int64_t threads, void* context);

typedef struct zyn_threading {
  /* Runs the body for each task 0 .. tasks-1, on at most `threads` threads, or on as many as it likes when
     that is 0; returns when all ended. A body may call the services again. */
  int64_t (*run_tasks)(int64_t tasks, int64_t threads, void* context, zyn_body body);
  /* The same; the third value that the body receives is handed on to `run_alone`. */
  int64_t (*run_merging_tasks)(int64_t tasks, int64_t threads, void* context, zyn_body body);
  /* Runs the body once per thread, which gets its index as first and second argument. */
  int64_t (*run_per_thread)(int64_t threads, void* context, zyn_body body);
  /* Calls the body once with the four values, and never two at a time. */
  int64_t (*run_alone)(int64_t task, int64_t thread, int64_t threads, void* context, zyn_body body);
  /* The number of threads available. */
  int64_t (*thread_count)(void);
} zyn_threading;

#ifdef __cplusplus
}
#endif
