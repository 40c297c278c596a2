/* The services of the core library, zyn_core.1.so. */
#pragma once
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Memory: null when there is none. */
void* zyn_serv_allocate(int64_t bytes, int32_t alignment);
void zyn_serv_deallocate(void* block);

/* The lock named by a word that is 0 at first. */
void zyn_serv_lock(int32_t* word);
void zyn_serv_unlock(int32_t* word);

/* The value's length, or 0 when it is absent or does not fit. */
int32_t zyn_serv_getenv(const char* name, char* buffer, int32_t size);

/* Prints the numbered message with `count` arguments. */
int32_t zyn_serv_print(int32_t kind, int32_t number, int32_t count, ...);
#ifdef __cplusplus
[[noreturn]]
#endif
void zyn_serv_exit(int32_t code);

#ifdef __cplusplus
}
#endif
