// Streams of the caller's own numbers. Its buffer is a ring: numbers are taken from the read position on,
// and when none are left a callback puts new ones behind them.
//
// Numbers v of the caller's interval [A, B) become (v - A) (b - a)/(B - A) + a.
#include <algorithm>

#include "rng/brng/generator.hpp"

namespace rng {
namespace {

// The callback puts numbers into the buffer from slot *start on, going round at *size, and returns
// how many it put there, from 1 to *space. A return of 0 or less ends the draw with an error. The
// pointers lead to the working values of draw, not to the stored state.
template <class T>
using Refill = std::int32_t (*)(StreamHeader* stream, std::int32_t* size, T* buffer, std::int32_t* wanted,
                                std::int32_t* space, std::int32_t* start);

template <class T>
struct Interval {
  T a, b;
};
template <>
struct Interval<std::uint32_t> {};

template <class T>
struct Ring {
  // size - space numbers are ready, beginning at read and going round the end of the buffer.
  std::int32_t size, read, space;  // space: slots that hold nothing to hand out
  [[no_unique_address]] Interval<T> interval;
  // The caller's memory, which is not copied: it must stay valid as long as numbers are drawn.
  T* buffer;
  Refill<T> refill;

  void seed(Words creationRecord);
};
// Three 32-bit numbers padded to 16 bytes and two pointers make 32. The interval adds 16 for
// doubles and 8 for floats, and nothing for integers.
static_assert(sizeof(Ring<std::uint32_t>) == 32 && sizeof(Ring<double>) == 48 && sizeof(Ring<float>) == 40);

// What the InitStream routines get in the place of seeds.
template <class T>
struct CreationRecord {
  // Points at a parameter of the function that creates the stream, as a and b do. These die with
  // that call, so seed copies the values and keeps no such pointer.
  const std::int32_t* size;
  T* buffer;
  const T *a, *b;
  Refill<T> refill;
};
// Has no a and b: by that, the `requires` tests in seed and create tell integers from the other
// types.
template <>
struct CreationRecord<std::uint32_t> {
  const std::int32_t* size;
  std::uint32_t* buffer;
  Refill<std::uint32_t> refill;
};

template <class T>
void Ring<T>::seed(Words creationRecord) {
  const auto& record = *reinterpret_cast<const CreationRecord<T>*>(creationRecord.data());
  if constexpr (requires { record.a; }) interval = {*record.a, *record.b};
  // Every slot counts as empty, so the first draw calls the callback, whatever the buffer already
  // holds.
  size = space = *record.size;
  read = 0;
  buffer = record.buffer;
  refill = record.refill;
}

// Takes the next `count` numbers of the ring, which may go round its end.
template <class T>
T* take(Ring<T>& ring, std::int32_t count, T* r, auto form) {
  // With size 10, read 8 and count 5, the first round copies slots 8 and 9, the second slots 0 to
  // 2, and read ends at 3.
  while (count > 0) {
    const std::int32_t inOneGo = std::min(count, ring.size - ring.read);
    r = std::transform(ring.buffer + ring.read, ring.buffer + ring.read + inOneGo, r, form);
    ring.read = (ring.read + inOneGo) % ring.size;
    count -= inOneGo;
  }
  return r;
}

// Works on a copy of the ring: after a failure the stream stands where it stood.
template <class T>
std::int32_t draw(StreamHeader* stream, std::int32_t n, T* r, auto form) {
  Ring<T> ring = state<Ring<T>>(stream);
  if (!ring.buffer) return RngStatusNull;
  if (n <= 0) return 0;
  // What is left over from earlier refills goes first. If n is still above 0 afterwards, the ring
  // is empty and space equals size.
  const std::int32_t ready = std::min(n, ring.size - ring.space);
  r = take(ring, ready, r, form);
  ring.space += ready;
  n -= ready;
  // start is where the next refill goes. It begins at the read position and moves on by what was
  // added, just as read does while whole refills are used up.
  for (std::int32_t start = ring.read; n > 0;) {
    std::int32_t wanted = std::min(ring.space, n);
    const std::int32_t added = ring.refill(stream, &ring.size, ring.buffer, &wanted, &ring.space, &start);
    if (added < 0 || added > ring.space || ring.size < 1 || start < 0 || start >= ring.size)
      return RngStatusBadRefill;
    // Without this an empty refill would repeat the loop for ever.
    if (added == 0) return RngStatusNoRefill;
    ring.read %= ring.size;
    // Added in 64 bits, because start and added may together exceed 32.
    start = static_cast<std::int32_t>((std::int64_t{start} + added) % ring.size);
    const std::int32_t taken = std::min(n, added);
    r = take(ring, taken, r, form);
    n -= taken;
    // Only the last refill can leave numbers over. With 10 empty slots, 4 numbers needed and 10
    // added, space becomes 10 + 4 - 10 = 4, so 6 stay ready for the next draw.
    if (n == 0) ring.space += taken - added;
  }
  // A callback may name another size for a while; the stream keeps its own.
  ring.size = state<Ring<T>>(stream).size;
  ring.read %= ring.size;
  ring.space = std::min(ring.space, ring.size);
  // The only place that stores the new state; the error returns above skip it, though r may
  // already hold some numbers by then.
  state<Ring<T>>(stream) = ring;
  return 0;
}

template <class T>
auto onto(const StreamHeader* stream, T a, T b) {
  // The factor is worked out once per draw. From [0, 10) onto [2, 4) it is 0.2, and 5 becomes 3.
  const Interval<T> own = state<Ring<T>>(stream).interval;
  return [own, a, scale = (b - a) / (own.b - own.a)](T v) { return (v - own.a) * scale + a; };
}

template <class T>
std::int32_t create(StreamHeader** stream, std::int32_t id, const CreationRecord<T>& record) {
  const bool emptyInterval = [&] {
    if constexpr (requires { record.a; }) return *record.a >= *record.b;
    return false;
  }();
  // Checked before anything is allocated, so a refused call makes no stream.
  if (*record.size == 0 || !record.buffer || emptyInterval || !record.refill) return RngStatusBadArgument;
  const Generator generator(id);
  const std::int32_t status = generator.allocate(stream, id);
  if (status != 0) return status;
  const auto* words = reinterpret_cast<const std::uint32_t*>(&record);
  // The record travels as 32-bit words in the place of seeds: with 8-byte pointers, 6 words for
  // integers and 10 for doubles and floats.
  return generator.row().initStream(InitStreamSeed, *stream, sizeof record / sizeof *words, words);
}

}  // namespace
}  // namespace rng

using namespace rng;

std::int32_t __eboiNewAbstractStream(StreamHeader** stream, std::int32_t n, std::uint32_t* buffer,
                                     iAbstractCallback refill) {
  return create<std::uint32_t>(stream, BrngIntegers, {&n, buffer, refill});
}
std::int32_t __ebodNewAbstractStream(StreamHeader** stream, std::int32_t n, double* buffer, double a,
                                     double b, dAbstractCallback refill) {
  return create<double>(stream, BrngDoubles, {&n, buffer, &a, &b, refill});
}
std::int32_t __ebosNewAbstractStream(StreamHeader** stream, std::int32_t n, float* buffer, float a, float b,
                                     sAbstractCallback refill) {
  return create<float>(stream, BrngFloats, {&n, buffer, &a, &b, refill});
}

// For InitStreamSeed, params are the words of a CreationRecord of the same element type, as create
// passes them, and n is their count.
std::int32_t __eboBRngiAbstractInitStream(std::int32_t method, StreamHeader* stream, std::int32_t n,
                                          const std::uint32_t* params) {
  return initStream(state<Ring<std::uint32_t>>(stream), method, n, params);
}
std::int32_t __eboBRngdAbstractInitStream(std::int32_t method, StreamHeader* stream, std::int32_t n,
                                          const std::uint32_t* params) {
  return initStream(state<Ring<double>>(stream), method, n, params);
}
std::int32_t __eboBRngsAbstractInitStream(std::int32_t method, StreamHeader* stream, std::int32_t n,
                                          const std::uint32_t* params) {
  return initStream(state<Ring<float>>(stream), method, n, params);
}

std::int32_t __eboiBRngiAbstract(StreamHeader* stream, std::int32_t n, void* r) {
  return draw(stream, n, static_cast<std::uint32_t*>(r), AsTheyAre());
}
std::int32_t __ebodBRngdAbstract(StreamHeader* stream, std::int32_t n, double* r, double a, double b) {
  return draw(stream, n, r, onto(stream, a, b));
}
std::int32_t __ebosBRngsAbstract(StreamHeader* stream, std::int32_t n, float* r, float a, float b) {
  return draw(stream, n, r, onto(stream, a, b));
}

// Numbers of another type than the stream's.
std::int32_t __ebodBRngiAbstract(StreamHeader*, std::int32_t, double*, double, double) {
  return RngStatusWrongType;
}
std::int32_t __ebodBRngsAbstract(StreamHeader*, std::int32_t, double*, double, double) {
  return RngStatusWrongType;
}
std::int32_t __ebosBRngiAbstract(StreamHeader*, std::int32_t, float*, float, float) {
  return RngStatusWrongType;
}
std::int32_t __ebosBRngdAbstract(StreamHeader*, std::int32_t, float*, float, float) {
  return RngStatusWrongType;
}
std::int32_t __eboiBRngdAbstract(StreamHeader*, std::int32_t, void*) { return RngStatusWrongType; }
std::int32_t __eboiBRngsAbstract(StreamHeader*, std::int32_t, void*) { return RngStatusWrongType; }

// The ring type given with each id must be the one that its routines read through state, as the
// three differ in size and layout.
const Registration<Ring<std::uint32_t>> integers(BrngIntegers, ROUTINES(iAbstract), {.seedCount = 0});
const Registration<Ring<double>> doubles(BrngDoubles, ROUTINES(dAbstract), {.seedCount = 0});
const Registration<Ring<float>> floats(BrngFloats, ROUTINES(sAbstract), {.seedCount = 0});
