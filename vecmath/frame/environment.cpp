/*
 * Splits the value of ZYN_ARQ_MODE at its commas, looks each piece up in a fixed table and joins
 * the bits found. makeMode() calls it while a thread's mode is still 0, then fills in the accuracy
 * or error field left empty.
 */
#include "vecmath/frame/environment.hpp"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <string_view>

#include "common/core_library.hpp"
#include "zyn_mode.h"

namespace vecmath {

namespace {

struct Keyword {
  std::string_view text;
  // May be 0: such a word is accepted but adds nothing.
  unsigned bits;
};
constexpr Keyword keywords[] = {
    {"LA", ARQ_LA},
    {"HA", ARQ_HA},
    {"EP", ARQ_EP},
    {"DEFAULT_PRECISION", 0},
    {"FLOAT_CONSISTENT", 0x10},
    {"DOUBLE_CONSISTEN", 0x20},  // without the last letter, as it has always been
    {"RESTORE", 0x30},
    {"ERRMODE_IGNORE", ARQ_ERRMODE_IGNORE},
    {"ERRMODE_ERRNO", ARQ_ERRMODE_ERRNO},
    {"ERRMODE_STDERR", ARQ_ERRMODE_STDERR},
    {"ERRMODE_EXCEPT", ARQ_ERRMODE_EXCEPT},
    {"ERRMODE_CALLBACK", ARQ_ERRMODE_CALLBACK},
    {"ERRMODE_NOERR", ARQ_ERRMODE_NOERR},
    {"ERRMODE_DEFAULT", ARQ_ERRMODE_DEFAULT},
    {"TRAP_INVALID", ARQ_TRAP_INVALID},
    {"TRAP_DIVBYZERO", ARQ_TRAP_DIVBYZERO},
    {"TRAP_OVERFLOW", ARQ_TRAP_OVERFLOW},
    {"TRAP_UNDERFLOW", ARQ_TRAP_UNDERFLOW},
};

}  // namespace

unsigned modeFromEnvironment() {
  // Static, because several threads may compute their first mode at once.
  static std::int32_t lock;
  char buffer[256];
  core::zyn_serv_lock(&lock);
  const std::int32_t length = core::zyn_serv_getenv("ZYN_ARQ_MODE", buffer, sizeof buffer);
  core::zyn_serv_unlock(&lock);

  unsigned bits = 0;
  // A length of 0 or less gives one empty token, which matches no keyword.
  for (std::string_view rest(buffer, std::max(length, 0));;) {
    const std::size_t comma = rest.find(',');
    const std::string_view token = rest.substr(0, comma);
    const auto keyword = std::find_if(std::begin(keywords), std::end(keywords), [&](const Keyword& k) {
      // The prefix is tested first, since substr(4) throws on shorter tokens.
      return token.starts_with("ARQ_") && token.substr(4) == k.text;
    });
    if (keyword == std::end(keywords)) return 0;  // one bad word spoils the whole value
    bits |= keyword->bits;
    if (comma == rest.npos) return bits;
    // After "ARQ_HA," this drops 7 characters, and the empty rest makes the result 0.
    rest.remove_prefix(comma + 1);
  }
}

}  // namespace vecmath
