#include <cerrno>
#include <cstdarg>
#include <cstdint>
#include <cstdio>

#include "core/zyn_core.h"

#pragma GCC visibility push(default)

std::int32_t zyn_serv_print(std::int32_t, std::int32_t number, std::int32_t count, ...) {
  const int saved = errno;  // the caller may just have set it
  std::va_list arguments;
  va_start(arguments, count);
  if (count == 2) {
    const int index = va_arg(arguments, int);
    std::fprintf(stderr, "%d: [%d] %.17g\n", number, index, va_arg(arguments, double));
  } else {
    std::fprintf(stderr, "%d %s\n", number, count == 1 ? va_arg(arguments, const char*) : "");
  }
  va_end(arguments);
  errno = saved;
  return 0;
}
