// Copies and fills at every address and length, ordinary ones and those past the cache.
#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "stats/order/memory.hpp"

using namespace stats;

namespace {

// Compares fills and copies byte for byte with a reference, along with bytes around the target,
// which must keep their old value. Elements of 1 to 16 bytes go through one template at 16
// offsets. A cache size of 1 stands for a cache that the longer runs exceed.
constexpr std::int64_t noCache = 0, smallCache = 1;

template <class Element>
void expectFill(Element value) {
  for (const std::int64_t count : {0, 1, 2, 3, 5, 16, 17, 64, 1000})
    for (int offset = 0; offset < 16; ++offset) {
      const std::int64_t bytes = count * sizeof value;
      // The longest run ends at 15 + 1000 * 16 = 16015, which leaves bytes behind it to watch.
      alignas(16) char found[16100];
      std::fill(std::begin(found), std::end(found), 'x');
      std::vector<char> expected(found, found + sizeof found);
      for (std::int64_t i = 0; i < count; ++i)
        std::memcpy(&expected[offset + i * sizeof value], &value, sizeof value);
      cacheAwareFill(value, found + offset, count);
      ASSERT_TRUE(std::equal(expected.begin(), expected.end(), found)) << bytes << " bytes at " << offset;
    }
}
struct Sixteen {
  char bytes[16] = {'a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i', 'j', 'k', 'l', 'm', 'n', 'o', 'p'};
};
TEST(Memory, Fill) {
  expectFill(std::uint8_t{1});
  expectFill(std::uint16_t{0x0201});
  expectFill(std::uint32_t{0x04030201});
  expectFill(std::uint64_t{0x0807060504030201});
  expectFill(Sixteen());
  std::vector<char> past(1003, 7);
  // Here the length is in bytes, not elements: past[2] to past[1001] are filled, and the 7s on
  // both sides add up to 14.
  cacheAwareFill(_mm_set1_epi32(0x04030201), past.data() + 2, 1000, smallCache);
  for (int i = 0; i < 1000; ++i) ASSERT_EQ(past[i + 2], i % 4 + 1);
  EXPECT_EQ(past[1] + past[1002], 14);
}

TEST(Memory, Copy) {
  std::vector<char> source(3 << 20), copy(source.size());
  for (std::size_t i = 0; i < source.size(); ++i) source[i] = static_cast<char>(i * i >> 7);
  for (const std::int64_t cache : {noCache, smallCache})
    for (const std::int64_t bytes : {0l, 1l, 63l, 4097l, 1l << 20, (2l << 20) + 13})
      for (const int offset : {0, 5}) {
        std::fill(copy.begin(), copy.end(), 1);
        cacheAwareCopy(&source[3], &copy[offset], bytes, cache);
        ASSERT_TRUE(std::equal(&copy[offset], &copy[offset + bytes], &source[3]));
        // The bytes before the target and the one after it must still be 1: 5 + 1 = 6 for offset
        // 5.
        ASSERT_EQ(std::count(copy.begin(), copy.begin() + offset, 1) + (copy[offset + bytes] == 1),
                  offset + 1);
      }
}

TEST(Memory, Words) {
  std::int32_t words[] = {1, 2, 3}, copy[3] = {};
  // A null pointer is answered before a length that is not positive, so this is -8 and not -6.
  EXPECT_EQ(copyWords(words, nullptr, 0), -8);
  EXPECT_EQ(copyWords(words, copy, 0), -6);
  EXPECT_EQ(copyWords(words, copy, 2), 0);
  EXPECT_EQ(copy[1] + copy[2], 2);
  EXPECT_EQ(zeroWords(nullptr, 0), -8);
  EXPECT_EQ(zeroWords(words, -1), -6);
  EXPECT_EQ(zeroWords(words, 2), 0);
  EXPECT_EQ(words[0] + words[1] + words[2], 3);
}

TEST(Memory, CacheSize) {
  const std::uint8_t several[] = {0x5A, 0x22, 0x4D, 0x2C}, none[] = {0xFF, 0x5A};
  EXPECT_EQ(cacheSize(several, 4), 16 << 20);
  EXPECT_EQ(cacheSize(none, 2), 0);
}

}  // namespace
