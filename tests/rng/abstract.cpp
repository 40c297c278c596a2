// Streams of the caller's own numbers.
#include <algorithm>

#include "tests/support/stream.hpp"

namespace {

// The ring's calls, and how many numbers each is to add; the callback gets nothing of the test's.
struct Call {
  // As they were on entry, before the callback could change them.
  int wanted, space, start;
  bool operator==(const Call&) const = default;
};
// These are global because the callback is a plain function and can't reach the fixture.
std::vector<Call> calls;
std::vector<int> answers;  // the last one stays; without any, it is what is wanted
int next;                  // numbers count up

// Notes the call, then writes the answer's count of numbers from start on, wrapping at the end:
// with size 4 and start 3, four numbers go to slots 3, 0, 1 and 2. An answer above the space, or
// below zero, is returned with nothing written.
template <class T>
std::int32_t refill(StreamHeader*, std::int32_t* size, T* buffer, std::int32_t* wanted, std::int32_t* space,
                    std::int32_t* start) {
  calls.push_back({*wanted, *space, *start});
  const int answer = answers.empty() ? *wanted : answers.front();
  if (answers.size() > 1) answers.erase(answers.begin());
  for (int i = 0; answer <= *space && i < answer; ++i) buffer[(*start + i) % *size] = static_cast<T>(next++);
  return answer;
}

class Abstract : public testing::Test {
 protected:
  // The globals outlive a test, so each one has to start with them cleared.
  Abstract() {
    calls.clear();
    answers.clear();
    next = 0;
  }
  // Declared before the stream, whose initializer passes it on; members are made in this order and
  // destroyed in reverse.
  std::uint32_t buffer[4];
  Stream stream = [this] {
    StreamHeader* made = nullptr;
    EXPECT_EQ(__eboiNewAbstractStream(&made, 4, buffer, refill<std::uint32_t>), 0);
    return Stream(made);
  }();
  using Words = std::vector<std::uint32_t>;
};

}  // namespace

TEST_F(Abstract, AsksForWhatIsMissing) {
  EXPECT_EQ(stream.words(3), (Words{0, 1, 2}));
  EXPECT_EQ(stream.words(6), (Words{3, 4, 5, 6, 7, 8}));
  // Six numbers don't fit a ring of 4, so the second request is split into 4 and 2. Both start at
  // slot 3, as four numbers lead once round the ring.
  EXPECT_EQ(calls, (std::vector<Call>{{3, 4, 0}, {4, 4, 3}, {2, 4, 3}}));
}

TEST_F(Abstract, KeepsWhatItDoesNotNeedYet) {
  answers = {4};
  EXPECT_EQ(stream.words(1), (Words{0}));
  EXPECT_EQ(stream.words(2), (Words{1, 2}));
  // The first call brought 0 to 3 though one was wanted; the next two come from that stock.
  EXPECT_EQ(calls.size(), 1u);
  EXPECT_EQ(stream.words(6), (Words{3, 4, 5, 6, 7, 8}));
  // The 3 left over is used first. Of the five still missing, four are asked for, then one; the
  // answer is 4 again, so 9, 10 and 11 stay in stock.
  EXPECT_EQ(calls, (std::vector<Call>{{1, 4, 0}, {4, 4, 0}, {1, 4, 0}}));
  answers = {1};
  // After the stock of three, an answer smaller than what is wanted just leads to another call,
  // here for 12 and then 13.
  EXPECT_EQ(stream.words(5), (Words{9, 10, 11, 12, 13}));
}

TEST_F(Abstract, StandsStillAfterAFailure) {
  answers = {3};
  EXPECT_EQ(stream.words(1), (Words{0}));
  std::uint32_t r[9];
  // No answer at all has a status of its own; a negative count, or one above the ring's size, is a
  // bad refill.
  for (const auto& [answer, status] : {std::pair(0, RngStatusNoRefill), std::pair(-7, RngStatusBadRefill),
                                       std::pair(5, RngStatusBadRefill)}) {
    answers = {answer};
    EXPECT_EQ(__eboiBRngiAbstract(stream, 9, r), status);
  }
  answers.clear();
  next = 3;
  // 1 and 2 were in stock before the failures and are still delivered, followed by the new 3 and
  // 4.
  EXPECT_EQ(stream.words(4), (Words{1, 2, 3, 4}));
}

// A callback that changes what it is asked must not lead anywhere outside the buffer.
TEST_F(Abstract, RefusesRingsThatCannotBe) {
  // Slots run from 0 to 3, so a size of 0 and starts of 4 and -1 are all refused, though the count
  // returned, 1, is fine.
  for (const auto callback :
       {iAbstractCallback([](StreamHeader*, std::int32_t*size, std::uint32_t*, std::int32_t*, std::int32_t*,
                             std::int32_t*) { return *size = 0, 1; }),
        iAbstractCallback([](StreamHeader*, std::int32_t*, std::uint32_t*, std::int32_t*, std::int32_t*,
                             std::int32_t*start) { return *start = 4, 1; }),
        iAbstractCallback([](StreamHeader*, std::int32_t*, std::uint32_t*, std::int32_t*, std::int32_t*,
                             std::int32_t*start) { return *start = -1, 1; })}) {
    StreamHeader* made;
    ASSERT_EQ(__eboiNewAbstractStream(&made, 4, buffer, callback), 0);
    std::uint32_t r[3];
    EXPECT_EQ(__eboiBRngiAbstract(Stream(made), 3, r), RngStatusBadRefill);
  }
}

TEST_F(Abstract, KeepsItsSize) {
  static std::int32_t otherSize;
  const iAbstractCallback resizing = [](StreamHeader*, std::int32_t* size, std::uint32_t* buffer,
                                        std::int32_t*, std::int32_t* space, std::int32_t* start) {
    // Hands out the size it was shown, so each number drawn tells what the stream passed in.
    buffer[*start] = *size;
    *size = otherSize;
    *space = std::max(*space, otherSize);
    return 1;
  };
  // One size below the real 4 and one above it. Neither may last into the next call, so every draw
  // gives 4.
  for (const int size : {1, 8}) {
    otherSize = size;
    StreamHeader* made;
    ASSERT_EQ(__eboiNewAbstractStream(&made, 4, buffer, resizing), 0);
    const Stream resized(made);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(resized.words(1), Words{4}) << size << ' ' << i;
  }
}

TEST_F(Abstract, MapsRealNumbersOntoTheInterval) {
  double doubles[8];
  float floats[8];
  StreamHeader* made;
  ASSERT_EQ(__ebodNewAbstractStream(&made, 8, doubles, 0, 4, refill<double>), 0);
  const Stream ofDoubles(made);
  ASSERT_EQ(__ebosNewAbstractStream(&made, 8, floats, -1, 9, refill<float>), 0);
  const Stream ofFloats(made);
  // 0 to 3 out of the interval from 0 to 4 become 2 + x * 2 / 4.
  EXPECT_EQ(ofDoubles.doubles(4, 2, 4), (std::vector<double>{2, 2.5, 3, 3.5}));
  next = -1;
  // From -1 to 9 the width is 10, so -1, 0 and 1 become (x + 1) / 10.
  EXPECT_EQ(ofFloats.floats(3, 0, 1), (std::vector<float>{0, 0.1f, 0.2f}));

  double r;
  float s;
  next = -1;
  // -1 lies below the stream's interval and is mapped like the rest: 2 - 0.5 = 1.5. With the
  // accurate bit the result is raised to the lower bound, 2.
  EXPECT_EQ(ofDoubles.doubles(1, 2, 4), std::vector<double>{1.5});
  next = -1;
  EXPECT_EQ(_ebodRngUniform(RNG_ACCURATE_BIT, ofDoubles, 1, &r, 2, 4), 0);
  EXPECT_EQ(r, 2);
  // The stream's number type must match the function's; an integer stream serves neither real
  // type.
  EXPECT_EQ(_ebodRngUniform(0, ofFloats, 1, &r, 0, 1), RngStatusWrongType);
  EXPECT_EQ(_ebosRngUniform(0, ofDoubles, 1, &s, 0, 1), RngStatusWrongType);
  EXPECT_EQ(_ebodRngUniform(0, stream, 1, &r, 0, 1), RngStatusWrongType);
  // The numbers come from the caller's callback, so the stream can't jump over any of them.
  EXPECT_EQ(__eboLeapfrogStream(stream, 0, 2), RngStatusNoLeapfrog);
  EXPECT_EQ(__eboSkipAheadStream(stream, 2), RngStatusNoSkipAhead);
}

TEST_F(Abstract, CreationChecksItsArguments) {
  StreamHeader* made = nullptr;
  double buffer[2];
  const dAbstractCallback callback = refill<double>;
  EXPECT_EQ(__ebodNewAbstractStream(&made, 0, buffer, 0, 1, callback), RngStatusBadArgument);
  EXPECT_EQ(__ebodNewAbstractStream(&made, 2, nullptr, 0, 1, callback), RngStatusBadArgument);
  EXPECT_EQ(__ebodNewAbstractStream(&made, 2, buffer, 1, 1, callback), RngStatusBadArgument);
  EXPECT_EQ(__ebodNewAbstractStream(&made, 2, buffer, 0, 1, nullptr), RngStatusBadArgument);
  // A refused creation leaves the caller's pointer as it was.
  EXPECT_EQ(made, nullptr);
  // A negative size passes creation and is reported by the first draw.
  ASSERT_EQ(__ebodNewAbstractStream(&made, -2, buffer, 0, 1, callback), 0);
  double r;
  EXPECT_EQ(_ebodRngUniform(0, Stream(made), 1, &r, 0, 1), RngStatusBadRefill);
}
