// The generators by id. Their registrations fill the tables when the library is loaded.
#include "rng/stream/registry.hpp"

#include <algorithm>
#include <iterator>

// Keeps what is known of each generator and turns an id into a row of it. Registration writes a
// row into the newer table and copies those of the early families into the older one. Lookups
// split an id into a table, a family and a member, and whoever asked indexes the table by family.
// Families added while the program runs go behind those already counted.
BrngProperties __RegBrngsNew[512];
BrngProperties __RegBrngs[281];

namespace rng {
namespace {

// Rows of the older table where a family starts. Family 4 spreads over rows 4 to 276, so families
// 5 and 6 come at 277 and 278.
enum OlderRow { wichmannHill = 4, sobol = 277, niederreiter = 278 };

struct Family {
  std::int32_t members;
  bool (*isSound)(const StreamHeader* stream);
  bool hasRandomBits;
};
// Runs parallel to __RegBrngsNew: the same index means the same family.
Family families[std::size(__RegBrngsNew)];
std::int32_t familyCount = 0;

}  // namespace

void registerGenerator(BrngId id, std::int32_t stateSize, const Routines& routines, const Traits& traits) {
  const std::int32_t family = Generator(id).family;
  const BrngProperties& row = __RegBrngsNew[family] = {stateSize,       traits.seedCount, traits.includesZero,
                                                       traits.wordSize, traits.bits,      routines.initStream,
                                                       routines.floats, routines.doubles, routines.integers};
  families[family] = {traits.members, traits.isSound, traits.hasRandomBits};
  // The maximum lets registrations come in any order, as constructors of different source files
  // may.
  familyCount = std::max(familyCount, family + 1);
  // The older numbering has the first seven families, and a row for each of their members.
  const std::int32_t older = family <= wichmannHill ? family : family - wichmannHill - 1 + sobol;
  // Family 5 gives 5 - 4 - 1 + 277 = 277 and family 6 gives 278; family 7 would give 279 and is
  // left out.
  if (older <= niederreiter) std::fill_n(__RegBrngs + older, traits.members, row);
}

bool stateIsSound(const StreamHeader* stream) {
  // The routine that makes a state tells what it must look like, also that of a program's own generator.
  const auto initStream = Generator(stream->id).row().initStream;
  for (std::int32_t i = 0; i < familyCount; ++i)
    if (__RegBrngsNew[i].initStream == initStream && families[i].isSound) return families[i].isSound(stream);
  return true;
}

bool hasRandomBits(const StreamHeader* stream) {
  return families[Generator(stream->id).family].hasRandomBits;
}

}  // namespace rng

using namespace rng;

BrngProperties* __eboGetBrngBaseOffset(std::int32_t id, std::int32_t* family, std::int32_t* member) {
  // 0x500003 is member 3 of family 4, since the upper bits count families from 1. The older id 10
  // gives family 4, member 6.
  if (id >= 0x100000) {
    *family = (id >> 20) - 1;
    *member = id & 0xFFFFF;
    return __RegBrngsNew;
  }
  const bool ofWichmannHill = id >= wichmannHill && id < sobol;
  *family = ofWichmannHill ? +wichmannHill : id;
  *member = ofWichmannHill ? id - wichmannHill : 0;
  return __RegBrngs;
}

std::int32_t __eboIsBrngValid(const BrngProperties* registry, std::int32_t family, std::int32_t member) {
  // A negative id arrives here as a negative family and is refused.
  const bool valid = registry == __RegBrngs ? family >= 0 && family <= niederreiter
                                            : family >= 0 && family < familyCount && member >= 0 &&
                                                  member < families[family].members;
  return valid ? 0 : RngStatusBadGenerator;
}

std::int32_t __eboGetBrngProperties(std::int32_t id, BrngProperties* properties) {
  const Generator generator(id);
  if (!generator.valid()) return RngStatusBadGenerator;
  *properties = generator.row();
  return 0;
}

std::int32_t __eboGetNumRegBrngs() { return familyCount; }

std::int32_t __eboRegisterBrng(const BrngProperties* p) {
  // The size includes the header, so that stateBytes() can't become negative.
  if (p->stateSize < std::int32_t{sizeof(StreamHeader)}) return RngStatusBadStateSize;
  if (p->wordSize != 4 && p->wordSize != 8 && p->wordSize != 16) return RngStatusBadWordSize;
  if (p->seedCount <= 0) return RngStatusBadSeedCount;
  if (p->bits <= 0) return RngStatusBadBits;
  if (!p->initStream || !p->floats || !p->doubles || !p->integers) return RngStatusNull;
  if (familyCount == std::ssize(__RegBrngsNew)) return RngStatusNoMemory;
  __RegBrngsNew[familyCount] = *p;
  families[familyCount].members = 1;
  // Index 7 becomes id 8 << 20, which Generator turns back into 7.
  return ++familyCount << 20;
}

std::int32_t __eboGetStreamStateBrng(const StreamHeader* stream) { return stream->id; }
