// Copying and filling memory past the cache. A region that is large against the processor's last cache is
// written with stores that leave the cache alone; all others go the ordinary way. Processors that don't
// describe their caches by descriptors get the ordinary way only.
#pragma once
#include <emmintrin.h>

#include <cstdint>
#include <cstring>

namespace stats {

// Of the largest cache that the processor reports, or of one that it would report by these descriptors;
// 0 when none is known.
std::int64_t cacheSize();
std::int64_t cacheSize(const std::uint8_t* descriptors, int count);

// The regions must not overlap.
void cacheAwareCopy(const void* source, void* destination, std::int64_t bytes,
                    std::int64_t cache = cacheSize());

// The 16 bytes that `pattern` holds over and over, beginning anew at the destination; at least 16 bytes.
void cacheAwareFill(__m128i pattern, void* destination, std::int64_t bytes, std::int64_t cache = cacheSize());

// `count` copies of an element of 1, 2, 4, 8 or 16 bytes, at any address
template <class Element>
void cacheAwareFill(const Element& value, void* destination, std::int64_t count) {
  constexpr int copies = 16 / sizeof(Element);
  static_assert(copies * sizeof(Element) == 16);
  char pattern[16];
  for (int i = 0; i < copies; ++i) std::memcpy(pattern + i * sizeof value, &value, sizeof value);
  if (count < copies)
    std::memcpy(destination, pattern, count < 0 ? 0 : count * sizeof value);
  else
    cacheAwareFill(_mm_loadu_si128(reinterpret_cast<__m128i*>(pattern)), destination, count * sizeof value);
}

// Words of 32 bits; -8 for a null pointer, -6 for less than one word.
std::int32_t copyWords(const void* source, void* destination, std::int32_t count);
std::int32_t zeroWords(void* destination, std::int32_t count);

}  // namespace stats
