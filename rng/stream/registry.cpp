// The generators by id.
#include <algorithm>
#include <iterator>

#include "rng/stream/stream.hpp"

#define ROUTINES(name) __eboBRng##name##InitStream, __ebosBRng##name, __ebodBRng##name, __eboiBRng##name

BrngProperties __RegBrngsNew[512] = {
    {24, 1, 0, 4, 31, ROUTINES(MCG31M1)},
    {1024, 252, 1, 4, 32, ROUTINES(R250)},
    {40, 6, 1, 4, 32, ROUTINES(MRG32K3A)},
    {32, 1, 0, 8, 59, ROUTINES(MCG59)},
    {48, 4, 1, 16, 24, ROUTINES(WH)},
    {11712, 2604, 0, 4, 32, ROUTINES(Sobol)},
    {84288, 10498, 0, 4, 32, ROUTINES(Niederr)},
    {2520, 625, 1, 4, 32, ROUTINES(MT19937)},
    {312, 70, 1, 4, 32, ROUTINES(MT2203)},
    {48, 0, 1, 4, 32, ROUTINES(iAbstract)},
    {64, 0, 1, 4, 32, ROUTINES(dAbstract)},
    {56, 0, 1, 4, 32, ROUTINES(sAbstract)},
    {2536, 625, 1, 4, 32, ROUTINES(SFMT19937)},
    {24, 1, 1, 4, 32, ROUTINES(TRNG)},
    {72, 8, 1, 4, 32, ROUTINES(ARS5)},
    {64, 8, 1, 4, 32, ROUTINES(PHILOX4X32X10)},
};

BrngProperties __RegBrngs[281];

namespace rng {
namespace {

enum OlderRow { wichmannHill = 4, sobol = 277, niederreiter = 278 };

std::int32_t members[std::size(__RegBrngsNew)] = {1, 1, 1, 1, 273, 1, 1, 1, 6024, 1, 1, 1, 1, 1, 1, 1};
std::int32_t families = 16;

const bool olderRegistryFilled = [] {
  std::copy_n(__RegBrngsNew, wichmannHill, __RegBrngs);
  std::fill(__RegBrngs + wichmannHill, __RegBrngs + sobol, __RegBrngsNew[4]);
  std::copy_n(__RegBrngsNew + 5, 2, __RegBrngs + sobol);
  return true;
}();

}  // namespace
}  // namespace rng

using namespace rng;

BrngProperties* __eboGetBrngBaseOffset(std::int32_t id, std::int32_t* family, std::int32_t* member) {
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
  const bool valid = registry == __RegBrngs
                         ? family >= 0 && family <= niederreiter
                         : family >= 0 && family < families && member >= 0 && member < members[family];
  return valid ? 0 : RngStatusBadGenerator;
}

std::int32_t __eboGetBrngProperties(std::int32_t id, BrngProperties* properties) {
  const Generator generator(id);
  if (!generator.valid()) return RngStatusBadGenerator;
  *properties = generator.row();
  return 0;
}

std::int32_t __eboGetNumRegBrngs() { return families; }

std::int32_t __eboRegisterBrng(const BrngProperties* p) {
  if (p->stateSize < std::int32_t{sizeof(StreamHeader)}) return RngStatusBadStateSize;
  if (p->wordSize != 4 && p->wordSize != 8 && p->wordSize != 16) return RngStatusBadWordSize;
  if (p->seedCount <= 0) return RngStatusBadSeedCount;
  if (p->bits <= 0) return RngStatusBadBits;
  if (!p->initStream || !p->floats || !p->doubles || !p->integers) return RngStatusNull;
  if (families == std::ssize(__RegBrngsNew)) return RngStatusNoMemory;
  __RegBrngsNew[families] = *p;
  members[families] = 1;
  return ++families << 20;
}

std::int32_t __eboGetStreamStateBrng(const StreamHeader* stream) { return stream->id; }
