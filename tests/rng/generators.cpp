#include "tests/support/stream.hpp"

using Numbers = std::vector<double>;
using Integers = std::vector<std::uint32_t>;

TEST(Generators, Mcg31m1) {
  EXPECT_EQ(Stream(BrngMCG31M1, {1}).words(4), (Integers{1, 1132489760, 826537482, 289798557}));
  EXPECT_EQ(Stream(BrngMCG31M1, {1}).doubles(1), Numbers{4.656612875245797e-10});
}
