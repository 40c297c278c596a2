/*
 * Turns the value of ZYN_ARQ_MODE into the bits of a mode. The words are separated by commas,
 * carry the prefix ARQ_ and are looked up in a table; their bits are joined by OR. The result 0
 * means that no usable setting was found or that the words add no bits.
 */
#include "frame/environment.hpp"

#include <algorithm>
#include <iterator>
#include <string_view>

#include "common/core_library.hpp"

namespace {

struct Keyword {
  std::string_view text;
  unsigned bits;
};
// Words of one field add up instead of replacing each other: LA with HA gives 0x3, the same as EP.
constexpr Keyword keywords[] = {
    {"LA", 0x1},
    {"HA", 0x2},
    {"EP", 0x3},
    {"DEFAULT_PRECISION", 0},
    {"FLOAT_CONSISTENT", 0x10},
    {"DOUBLE_CONSISTEN", 0x20},  // without the last letter, as it has always been
    {"RESTORE", 0x30},
    {"ERRMODE_IGNORE", 0x100},
    {"ERRMODE_ERRNO", 0x200},
    {"ERRMODE_STDERR", 0x400},
    {"ERRMODE_EXCEPT", 0x800},
    {"ERRMODE_CALLBACK", 0x1000},
    {"ERRMODE_NOERR", 0x2000},
    {"ERRMODE_DEFAULT", 0x1A00},
    {"TRAP_INVALID", 0x1000000},
    {"TRAP_DIVBYZERO", 0x2000000},
    {"TRAP_OVERFLOW", 0x4000000},
    {"TRAP_UNDERFLOW", 0x8000000},
};

}  // namespace

unsigned modeFromEnvironment() {
  static std::int32_t lock;
  char buffer[256];
  core::zyn_serv_lock(&lock);
  const std::int32_t length = core::zyn_serv_getenv("ZYN_ARQ_MODE", buffer, sizeof buffer);
  core::zyn_serv_unlock(&lock);

  unsigned bits = 0;
  // A negative length would become a huge size, hence the maximum. Empty text, or a comma at the
  // end, yields an empty word and so 0.
  for (std::string_view rest(buffer, std::max(length, 0));;) {
    const std::size_t comma = rest.find(',');
    const std::string_view token = rest.substr(0, comma);
    const auto keyword = std::find_if(std::begin(keywords), std::end(keywords), [&](const Keyword& k) {
      return token.starts_with("ARQ_") && token.substr(4) == k.text;
    });
    if (keyword == std::end(keywords)) return 0;  // one bad word spoils the whole value
    bits |= keyword->bits;
    if (comma == rest.npos) return bits;
    rest.remove_prefix(comma + 1);
  }
}
