// The registry and the life of streams.
#include <algorithm>

#include "tests/support/stream.hpp"

using Words = std::vector<std::uint32_t>;

namespace {

// A program may draw while its own static objects are made.
const Words drawnEarly = Stream(BrngR250, {5}).words(9);

// Ids count entries from 1 in the bits from 20 upward, so the entry at index 4 has 5 << 20 =
// 0x500000. The result changes with each registration.
int nextId() { return (__eboGetNumRegBrngs() + 1) << 20; }

}  // namespace

// The order in which static objects of different source files are made is not fixed, so the
// registry must already serve a constructor that runs before main.
TEST(Registry, ServesStaticObjects) { EXPECT_EQ(drawnEarly, Stream(BrngR250, {5}).words(9)); }

TEST(Registry, KnowsItsIds) {
  // Both numberings end where a family ends. The older ids 4 to 276 are 273 members, and so are
  // 0x500000 to 0x500110; 0x500111 is one too far. An entry with a single member refuses 0x100001.
  const struct {
    int id;
    bool isValid;
  } cases[] = {{0, true},
               {276, true},
               {278, true},
               {279, false},
               {280, false},
               {281, false},
               {-1, false},
               {0x500110, true},
               {0x500111, false},
               {0x900000 + 6023, true},
               {0x900000 + 6024, false},
               {0x100001, false},
               {0x1000000, true},
               {nextId(), false},
               {0x7FFFFFFF, false}};
  for (const auto& [id, isValid] : cases) {
    BrngProperties row;
    EXPECT_EQ(__eboGetBrngProperties(id, &row), isValid ? 0 : RngStatusBadGenerator) << id;
    // Starting from null shows that a refused id leaves the pointer alone, and deleting that null
    // pointer then gives RngStatusNull.
    StreamHeader* stream = nullptr;
    EXPECT_EQ(__eboNewStreamEx(&stream, id, 0, nullptr), isValid ? 0 : RngStatusBadGenerator) << id;
    EXPECT_EQ(stream != nullptr, isValid);
    EXPECT_EQ(__eboDeleteStream(&stream), isValid ? 0 : RngStatusNull);
    EXPECT_EQ(stream, nullptr);
  }
}

// Saved streams and programs count on these, above all on the sizes.
TEST(Registry, PropertiesStay) {
  const struct {
    int id, stateSize, seedCount, includesZero, wordSize, bits;
  } cases[] = {{BrngMCG31M1, 24, 1, 0, 4, 31},
               {BrngR250, 1024, 252, 1, 4, 32},
               {BrngMRG32K3A, 40, 6, 1, 4, 32},
               {BrngMCG59, 32, 1, 0, 8, 59},
               {BrngWichmannHill, 48, 4, 1, 16, 24},
               {BrngSobol, 11712, 2604, 0, 4, 32},
               {BrngNiederreiter, 84288, 10498, 0, 4, 32},
               {BrngMT19937, 2520, 625, 1, 4, 32},
               {BrngMT2203, 312, 70, 1, 4, 32},
               {BrngIntegers, 48, 0, 1, 4, 32},
               {BrngDoubles, 64, 0, 1, 4, 32},
               {BrngFloats, 56, 0, 1, 4, 32},
               {BrngSFMT19937, 2536, 625, 1, 4, 32},
               {BrngHardware, 24, 1, 1, 4, 32},
               {BrngARS5, 72, 8, 1, 4, 32},
               {BrngPhilox4x32x10, 64, 8, 1, 4, 32}};
  for (const auto& [id, stateSize, seedCount, includesZero, wordSize, bits] : cases) {
    BrngProperties row;
    // Stops at a failure, since the row would then be read without having been filled.
    ASSERT_EQ(__eboGetBrngProperties(id, &row), 0) << std::hex << id;
    EXPECT_EQ(row.stateSize, stateSize) << std::hex << id << ": saved streams have the old size";
    EXPECT_EQ(row.seedCount, seedCount) << std::hex << id;
    EXPECT_EQ(row.includesZero, includesZero) << std::hex << id;
    EXPECT_EQ(row.wordSize, wordSize) << std::hex << id;
    EXPECT_EQ(row.bits, bits) << std::hex << id;
  }
}

TEST(Registry, OlderIdsNameTheSameGenerators) {
  const std::pair<int, int> cases[] = {{0, BrngMCG31M1},      {1, BrngR250},
                                       {2, BrngMRG32K3A},     {3, BrngMCG59},
                                       {4, BrngWichmannHill}, {276, BrngWichmannHill + 272},
                                       {277, BrngSobol},      {278, BrngNiederreiter}};
  for (const auto& [older, id] : cases) {
    const Stream stream(older, {3});
    EXPECT_EQ(stream.words(50), Stream(id, {3}).words(50)) << older;
    // The stream keeps the id it was made with; an older id is not turned into the newer one.
    EXPECT_EQ(__eboGetStreamStateBrng(stream), older);
  }
}

TEST(Registry, TakesFurtherGenerators) {
  // Both are read before anything is registered, because the expected id follows from the count at
  // this moment.
  const int count = __eboGetNumRegBrngs(), next = nextId();
  BrngProperties own;
  ASSERT_EQ(__eboGetBrngProperties(BrngMCG31M1, &own), 0);
  // Works on a copy, so that the faults of one attempt do not reach the next. The attempts with
  // two faults fix the order of the checks: word size, seed count, bits, then the functions.
  const auto registered = [&](auto change) {
    BrngProperties changed = own;
    change(changed);
    return __eboRegisterBrng(&changed);
  };
  EXPECT_EQ(registered([](auto& p) { p.stateSize = -1; }), RngStatusBadStateSize);
  EXPECT_EQ(registered([](auto& p) { p.stateSize = 15; }), RngStatusBadStateSize);
  EXPECT_EQ(registered([](auto& p) { p.wordSize = 12, p.seedCount = 0; }), RngStatusBadWordSize);
  EXPECT_EQ(registered([](auto& p) { p.seedCount = 0, p.bits = 0; }), RngStatusBadSeedCount);
  EXPECT_EQ(registered([](auto& p) { p.bits = 0, p.floats = nullptr; }), RngStatusBadBits);
  EXPECT_EQ(registered([](auto& p) { p.floats = nullptr; }), RngStatusNull);
  EXPECT_EQ(__eboGetNumRegBrngs(), count);

  // Gives the lower bound for each number, which no real generator does, so that 5, 5, 5 below
  // proves that this function was called.
  own.doubles = [](StreamHeader*, std::int32_t n, double* r, double a, double) {
    std::fill_n(r, n, a);
    return 0;
  };
  const int id = __eboRegisterBrng(&own);
  EXPECT_EQ(id, next);
  EXPECT_EQ(__eboGetNumRegBrngs(), count + 1);
  // Programs read the registries themselves, too.
  EXPECT_EQ(__RegBrngsNew[count].doubles, own.doubles);
  // The older table is indexed by the older id itself, the newer one by entry: 276 and index 4
  // lead to the same generator.
  EXPECT_EQ(__RegBrngs[276].initStream, __RegBrngsNew[4].initStream);
  EXPECT_EQ(__RegBrngs[278].stateSize, 84288);
  EXPECT_EQ(Stream(id).doubles(3, 5, 6), (std::vector<double>{5, 5, 5}));
  // Just the function for doubles was replaced, so the words are still those of the generator the
  // row was copied from.
  EXPECT_EQ(Stream(Stream(id, {7})).words(2), Stream(BrngMCG31M1, {7}).words(2));
  // The id is looked at before the pointer, which is null here as well.
  EXPECT_EQ(__eboNewStreamEx(nullptr, id + 1, 0, nullptr), RngStatusBadGenerator);

  // Fills the registry up to 512 entries. Nothing here takes them out again, so a later
  // registration in the same process is refused too.
  for (int i = count + 1; i < 512; ++i) ASSERT_GT(__eboRegisterBrng(&own), 0);
  EXPECT_EQ(__eboRegisterBrng(&own), RngStatusNoMemory);
}

TEST(Streams, NumbersOfTheCallersNeedTheirOwnEntries) {
  // The + 0 makes these ints like the last entry, because a braced list in a loop needs a single
  // type.
  for (const int id : {BrngIntegers + 0, BrngDoubles + 0, BrngFloats + 0, BrngDoubles + 1}) {
    StreamHeader* stream = nullptr;
    EXPECT_EQ(__eboNewStreamEx(&stream, id, 0, nullptr), RngStatusBadGenerator);
    EXPECT_EQ(stream, nullptr);
  }
}

// What differs from the generators' own tables of seeds: missing, zero, too large and too many ones.
TEST(Streams, Seeds) {
  // The two moduli of MRG32K3A, 2^32 - 209 and 2^32 - 22853. Seeds are reduced by them: 0xFFFFFFFF
  // becomes 208 in the first half and 22852 in the second.
  const std::uint32_t m1 = 4294967087, m2 = 4294944443;
  // Streams from `seeds` and from `same` must agree. For BrngMCG59 two words make one seed: {0,
  // 0x08000000} is 2^59, which leaves 0 and is replaced by 1. Quasi-random generators take a
  // dimension, and one out of range, such as 41 for Sobol, counts as 1.
  const struct {
    int id;
    Words seeds, same;
  } cases[] = {
      {BrngMCG31M1, {}, {1}},
      {BrngMCG31M1, {0}, {1}},
      {BrngMCG31M1, {2147483647}, {1}},
      {BrngMCG31M1, {2147483648}, {1}},
      {BrngMCG59, {}, {1}},
      {BrngMCG59, {0, 0x08000000}, {1}},
      {BrngMCG59, {5, 0, 9}, {5}},
      {BrngR250, {}, {1}},
      {BrngR250, {0}, {1}},
      {BrngR250, {12, 13, 14}, {12}},
      {BrngMRG32K3A, {m1, m1 + 1, 0xFFFFFFFF, m2, m2 + 5, 0xFFFFFFFF}, {0, 1, 208, 0, 5, 22852}},
      {BrngMRG32K3A, {0, 0, 0}, {1, 0, 0, 1, 1, 1}},
      {BrngMRG32K3A, {0, 0, 0, 0, 0, 0}, {1, 0, 0, 1, 0, 0}},
      {BrngMRG32K3A, {1, 2, 3, 4, 5, 6, 7, 8}, {1, 2, 3, 4, 5, 6}},
      {BrngWichmannHill, {16770647, 0, 0x80000005, 7, 8}, {1, 1, 0x80000005 % 16770623, 7}},
      {BrngWichmannHill, {3, 4}, {3, 4, 1, 1}},
      {BrngMT19937, {}, {1}},
      {BrngMT2203, {}, {1}},
      {BrngSFMT19937, {}, {1}},
      {BrngPhilox4x32x10, {5}, {5, 0, 0, 0, 0, 0, 99}},
      {BrngARS5, {5}, {5, 0, 0, 0, 0, 0, 0, 0, 99}},
      {BrngSobol, {0}, {1}},
      {BrngSobol, {41}, {1}},
      {BrngSobol, {std::uint32_t(-5)}, {1}},
      {BrngNiederreiter, {319}, {1}},
      {BrngNiederreiter, {7, 0, 1}, {7}},
  };
  for (const auto& [id, seeds, same] : cases) {
    // ARS5 is built on AES rounds and needs a processor that has them.
    if (id == BrngARS5 && !__eboCPUisAES()) continue;
    EXPECT_EQ(Stream(id, seeds).words(300), Stream(id, same).words(300)) << id;
  }
}

TEST(Streams, StatesGoToStreamsOfTheSameFamilyOnly) {
  const Stream stream(BrngMT2203 + 5, {3}), member(BrngMT2203), other(BrngMT19937), older(0),
      newer(BrngMCG31M1, {9});
  EXPECT_EQ(__eboCopyStreamState(other, stream), RngStatusBadGenerator);
  EXPECT_EQ(other.words(9), Stream(BrngMT19937).words(9));
  // The copy brings the parameters of member 5 along, so member 0 continues with the numbers of
  // member 5. The refused skip must not disturb that state.
  EXPECT_EQ(__eboCopyStreamState(member, stream), 0);
  EXPECT_EQ(__eboSkipAheadStream(member, 1), RngStatusNoSkipAhead);
  EXPECT_EQ(member.words(9), stream.words(9));
  EXPECT_EQ(__eboCopyStreamState(older, newer), 0);
  EXPECT_EQ(older.words(9), newer.words(9));
}

TEST(Streams, HardwareGenerator) {
  const Stream stream(BrngHardware);
  const Stream stubborn(BrngHardware, {0, 0xFFFFFFFF});
  if (!__eboCPUisRDRAND()) {
    // Making the stream succeeds without the instruction; drawing is what fails. The status comes
    // before anything is written, as the null array shows.
    EXPECT_EQ(_ebodRngUniform(0, stream, 1, nullptr, 0, 1), RngStatusNoRdrand);
    return;
  }
  const Words words = stream.words(1001);
  EXPECT_NE(words, stream.words(1001));
  EXPECT_EQ(std::adjacent_find(words.begin(), words.end()), words.end());
  EXPECT_NE(words.back(), 0u);  // one time in 2^32 it is
  double sum = 0;
  for (const double x : stubborn.doubles(4001, 2, 4)) {
    EXPECT_TRUE(x >= 2 && x <= 4);
    sum += x;
  }
  for (const float x : stream.floats(4001, 2, 4)) {
    EXPECT_TRUE(x >= 2 && x <= 4);
    sum += x;
  }
  // One number has a deviation of 2 / sqrt(12) = 0.577, the mean of 8002 numbers one of 0.0065.
  EXPECT_NEAR(sum / 8002, 3, 0.05);  // eight standard deviations
  EXPECT_EQ(__eboSkipAheadStream(stream, 1), RngStatusNoSkipAhead);
}

TEST(Streams, AccurateNumbersStayWithinTheirBounds) {
  // The seed words join to 2^59 - 1, the largest state, whose fraction rounds to 1 in a double.
  const Stream stream(BrngMCG59, {0xFFFFFFFF, 0x07FFFFFF});
  double x;
  // Draws from a copy, so that the calls below start at the same first number.
  EXPECT_EQ(_ebodRngUniform(0, Stream(stream), 1, &x, -0.2, 0.9), 0);
  EXPECT_GT(x, 0.9);  // by rounding
  EXPECT_EQ(_ebodRngUniform(RNG_ACCURATE_BIT, Stream(stream), 1, &x, -0.2, 0.9), 0);
  EXPECT_EQ(x, 0.9);
  double y[3];
  // With the bounds in reverse order the second one still holds as the limit, and both numbers
  // looked at are exactly 2.
  EXPECT_EQ(_ebodRngUniform(RNG_ACCURATE_BIT, stream, 3, y, 4, 2), 0);
  EXPECT_EQ(y[0], 2);
  EXPECT_EQ(y[2], 2);
}
