/*
 * Copies and fills memory, choosing between ordinary and streaming stores by comparing the size of
 * the region with a cache size in bytes. That size is looked up once from the processor's cache
 * descriptors and then kept; 0 stands for unknown and turns streaming off. The functions for words
 * check their arguments and hand over to the same copy and fill.
 */
#include "stats/order/memory.hpp"

#include <cpuid.h>

#include <algorithm>

namespace stats {
namespace {

// Descriptors of leaf 2 with their sizes in KiB, the largest first.
constexpr struct {
  std::uint8_t descriptor;
  std::uint16_t size;
} cacheDescriptors[] = {
    {0xEC, 24576}, {0xEB, 18432}, {0x4D, 16384}, {0xEA, 12288}, {0x4C, 12288}, {0xE4, 8192}, {0xDE, 8192},
    {0x4B, 8192},  {0x47, 8192},  {0x4E, 6144},  {0x4A, 6144},  {0xE3, 4096},  {0xDD, 4096}, {0xD8, 4096},
    {0x49, 4096},  {0x29, 4096},  {0x46, 4096},  {0x48, 3072},  {0xE2, 2048},  {0xDC, 2048}, {0xD7, 2048},
    {0xD2, 2048},  {0x25, 2048},  {0x7D, 2048},  {0x85, 2048},  {0x45, 2048},  {0xD6, 1024}, {0xD1, 1024},
    {0x23, 1024},  {0x87, 1024},  {0x7C, 1024},  {0x78, 1024},  {0x84, 1024},  {0x44, 1024}, {0xD0, 512},
    {0x22, 512},   {0x7B, 512},   {0x80, 512},   {0x86, 512},   {0x3E, 512},   {0x7F, 512},  {0x83, 512},
    {0x43, 512},
};

std::int64_t queryCacheSize() {
  unsigned registers[4];
  if (!__get_cpuid(2, &registers[0], &registers[1], &registers[2], &registers[3])) return 0;
  if ((registers[0] & 0xFF) != 1) return 0;  // how often to ask; no descriptor
  registers[0] &= ~0xFFu;
  // A set top bit marks a register without valid descriptors. Zeroing it is enough, since the
  // table has no descriptor 0.
  for (unsigned& r : registers)
    if (r >> 31) r = 0;
  return cacheSize(reinterpret_cast<std::uint8_t*>(registers), sizeof registers);
}

}  // namespace

std::int64_t cacheSize(const std::uint8_t* descriptors, int count) {
  // The order of the table decides, not that of the descriptors: 0x7D followed by 0xE4 gives 8192
  // KiB, or 8388608 bytes.
  for (const auto& [descriptor, size] : cacheDescriptors)
    if (std::find(descriptors, descriptors + count, descriptor) != descriptors + count)
      return std::int64_t{size} * 1024;
  return 0;
}
std::int64_t cacheSize() {
  static const std::int64_t size = queryCacheSize();
  return size;
}

void cacheAwareCopy(const void* source, void* destination, std::int64_t bytes, std::int64_t cache) {
  constexpr std::int64_t least = 1 << 20, block = 1 << 18, line = 64;
  const char* from = static_cast<const char*>(source);
  char* to = static_cast<char*>(destination);
  // A cache of 8 MiB makes streaming begin at 4 MiB; for caches below 2 MiB the floor of 1 MiB
  // decides.
  if (cache > 0 && bytes >= std::max(least, cache / 2)) {
    // Streaming stores need a destination on a 16-byte boundary: an address ending in hex 5 gets
    // 11 bytes first. The source may stay unaligned.
    const std::int64_t toAligned = -reinterpret_cast<std::intptr_t>(to) & 15;
    std::memcpy(to, from, toAligned);
    from += toAligned, to += toAligned, bytes -= toAligned;
    while (bytes >= 16) {
      const std::int64_t now = std::min(bytes, block) & ~std::int64_t{15};
      // Reading ahead in one go keeps the memory from turning between reading and writing.
      for (std::int64_t i = 0; i < now; i += line) _mm_prefetch(from + i, _MM_HINT_T0);
      for (std::int64_t i = 0; i < now; i += 16)
        _mm_stream_si128(reinterpret_cast<__m128i*>(to + i),
                         _mm_loadu_si128(reinterpret_cast<const __m128i*>(from + i)));
      from += now, to += now, bytes -= now;
    }
    // Streaming stores are weakly ordered, so without the fence another thread could see a later
    // store before the data.
    _mm_sfence();
  }
  std::memcpy(to, from, bytes);
}

void cacheAwareFill(__m128i pattern, void* destination, std::int64_t bytes, std::int64_t cache) {
  char *to = static_cast<char*>(destination), *const last = to + bytes - 16;
  _mm_storeu_si128(reinterpret_cast<__m128i*>(to), pattern);
  _mm_storeu_si128(reinterpret_cast<__m128i*>(last), pattern);  // whole elements end there too
  // Aligned stores in between begin within the pattern.
  const std::int64_t toAligned = -reinterpret_cast<std::intptr_t>(to) & 15;
  char twice[32];
  _mm_storeu_si128(reinterpret_cast<__m128i*>(twice), pattern);
  _mm_storeu_si128(reinterpret_cast<__m128i*>(twice + 16), pattern);
  // An address ending in hex C skips 4 bytes, so the aligned stores begin with byte 4 of the
  // pattern.
  pattern = _mm_loadu_si128(reinterpret_cast<__m128i*>(twice + toAligned));
  to += toAligned;
  if (cache > 0 && bytes >= cache) {
    for (; to < last; to += 16) _mm_stream_si128(reinterpret_cast<__m128i*>(to), pattern);
    _mm_sfence();
  }
  // Does nothing after streaming. For 40 bytes at an aligned address it stores at 0 and 16; the
  // earlier store at 24 covers the rest.
  for (; to < last; to += 16) _mm_store_si128(reinterpret_cast<__m128i*>(to), pattern);
}

std::int32_t copyWords(const void* source, void* destination, std::int32_t count) {
  if (!source || !destination) return -8;
  if (count < 1) return -6;
  cacheAwareCopy(source, destination, std::int64_t{4} * count);
  return 0;
}
std::int32_t zeroWords(void* destination, std::int32_t count) {
  if (!destination) return -8;
  if (count < 1) return -6;
  cacheAwareFill(std::uint32_t{0}, destination, count);
  return 0;
}

}  // namespace stats
