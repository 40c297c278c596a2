// The numbered messages, one line each on the standard error stream.
#include <cerrno>
#include <cstdarg>
#include <cstdio>

#include "core/services.hpp"

namespace {

struct Message {
  int number;
  const char* format;  // printf's; its arguments are what the callers pass
};
constexpr Message messages[] = {
    {748, "%s: the error callback calls element %d invalid"},
    {749, "%s: the error callback denies access"},
    {750, "%s: an argument lies outside the domain"},
    {751, "%s: singularity"},
    {752, "%s: overflow"},
    {753, "%s: underflow"},
    {754, "%s: unknown error"},
    {755, "  element %d: argument %.17g"},
    {756, "  element %d: result %.17g"},
    {757, "  element %d: argument %.17g"},
    {758, "  element %d: first result %.17g"},
    {759, "  element %d: second result %.17g"},
    {760, "  element %d: first argument %.17g"},
    {761, "  element %d: second argument %.17g"},
    {762, "  element %d: result %.17g"},
    {763, "  element %d: first argument %.17g"},
    {764, "  element %d: second argument %.17g"},
    {765, "  element %d: first result %.17g"},
    {766, "  element %d: second result %.17g"},
    {773, "vector mathematics: no memory for the state of this thread"},
    {774, "linear algebra: a matrix with more than 2147483647 rows or columns"},
    {775, "linear algebra: %s"},
};

}  // namespace

__attribute__((visibility("default"))) std::int32_t zyn_serv_print(std::int32_t, std::int32_t number,
                                                                   std::int32_t count, ...) {
  const int saved = errno;  // an error reporter has just set it
  char text[256];
  std::snprintf(text, sizeof text, "message %d", number);
  for (const Message& message : messages) {
    if (message.number != number) continue;
    std::va_list arguments;
    va_start(arguments, count);
    std::vsnprintf(text, sizeof text, message.format, arguments);
    va_end(arguments);
  }
  std::fprintf(stderr, "%s\n", text);  // one call, so that lines of two threads do not mix
  errno = saved;
  return 0;
}
