// The numbers of quasi-random sequences: the components of point after point, or one component of them.
//
// With few dimensions, groups of points are formed at once: two whole groups differ by the same sum of
// direction numbers everywhere. Large requests of many dimensions are shared by several threads, which take
// ranges of points.
#include <bit>

#include "common/memory.hpp"
#include "rng/brng/generator.hpp"
#include "rng/qrng/sequence.hpp"

namespace rng {
namespace {

constexpr std::int32_t blockWidth = 32;

// Neighbouring components, and the direction numbers that lead them from point to point.
struct Block {
  std::uint32_t* point;
  const std::uint32_t* rows;
  std::int32_t rowWidth, width;

  const std::uint32_t* rowAfter(std::uint32_t index) const {
    return rows + std::int64_t{std::countr_one(index)} * rowWidth;
  }
  void add(const std::uint32_t* row) const {
    for (std::int32_t d = 0; d < width; ++d) point[d] ^= row[d];
  }
  void step(std::uint32_t index) const { add(rowAfter(index)); }
  void jump(std::uint32_t from, std::uint32_t to) const {
    for (std::uint32_t gray = grayDifference(from, to); gray != 0; gray &= gray - 1)
      add(rows + std::int64_t{std::countr_zero(gray)} * rowWidth);
  }
};

// Components that stand `spacing` numbers apart from point to point.
template <class T, class Form>
WIDEST void walk(const Block& block, std::uint32_t index, std::uint32_t count, T* r, std::int64_t spacing,
                 Form form) {
  const auto handOut = [&](std::int32_t d, const std::uint32_t* row, auto length) {
    std::uint32_t x[length];
    std::copy_n(block.point + d, length, x);
    for (int i = 0; i < length; ++i) block.point[d + i] = x[i] ^ row[d + i];
    for (int i = 0; i < length; ++i) r[d + i] = static_cast<T>(form(x[i]));
  };
  for (; count > 0; --count, ++index, r += spacing) {
    const std::uint32_t* const row = block.rowAfter(index);
    std::int32_t d = 0;
    for (; d + blockWidth <= block.width; d += blockWidth)
      handOut(d, row, std::integral_constant<int, blockWidth>());
    for (; d < block.width; ++d) handOut(d, row, std::integral_constant<int, 1>());
  }
}

// The same for few components and nothing between the points.
template <class T, class Form>
WIDEST void walkGroups(const Block& block, std::uint32_t index, std::int64_t count, T* r, Form form) {
  constexpr int group = 64;
  std::uint32_t points[group * blockWidth], change[group * blockWidth];
  const int width = block.width;
  Output<T, Form> out{r, form};
  for (bool isWhole = false; count > 0;) {
    const int length = static_cast<int>(std::min<std::int64_t>(count, group - index % group));
    if (isWhole && length == group) {
      const std::uint32_t* const row = block.rowAfter((index - group) / group);
      for (int d = 0; d < width; ++d)
        change[d] = block.rows[5 * block.rowWidth + d] ^ row[6 * block.rowWidth + d];
      for (int done = width; done < group * width; done *= 2) std::copy_n(change, done, change + done);
      for (int i = 0; i < group * width; ++i) points[i] ^= change[i];
      std::copy_n(points + (group - 1) * width, width, block.point);
      block.step(index + group - 1);
    } else {
      for (int i = 0; i < length; ++i) {
        std::copy_n(block.point, width, points + i * width);
        block.step(index + i);
      }
      isWhole = length == group;
    }
    out(points, length * width);
    index += length;
    count -= length;
  }
}

// Without rows, which is a fifth as fast.
template <class T, class Form>
WIDEST void walkNumbers(const Sequence& s, std::uint32_t count, T* r, Form form) {
  const std::int64_t dimension = s.state.dimension;
  for (std::uint32_t index = s.state.index; count > 0; --count, ++index, r += dimension) {
    const std::uint32_t* const numbers = s.numbers + std::countr_one(index);
    for (std::int64_t d = 0; d < dimension; ++d) r[d] = static_cast<T>(form(s.point[d]));
    for (std::int64_t d = 0; d < dimension; ++d) s.point[d] ^= numbers[d * s.spacing];
  }
}

template <class F>
F* threadingService(const char* name) {
  return reinterpret_cast<F*>(core::zyn_serv_load_thread_fun(name));
}

// body(task) for every task, on several threads.
template <class Body>
void runShared(std::int64_t tasks, Body body) {
  threadingService<ThreaderFor>("zyn_ebo_serv_threader_for")(
      static_cast<std::int32_t>(tasks), 0, &body,
      [](std::int32_t task, std::int32_t, std::int32_t, void* context) {
        (*static_cast<Body*>(context))(task);
      });
}

// A task is a range of points, and as many of their components as a thread can keep at hand.
template <class T, class Form>
void onSeveralThreads(const Block& all, std::uint32_t start, std::uint32_t count, T* r, Form form) {
  constexpr std::int64_t most = 1024, taskSize = 65536;
  const std::int64_t dimension = all.width, width = std::min(dimension, most), length = taskSize / width;
  const std::int64_t columns = (dimension + width - 1) / width, ranges = (count + length - 1) / length;
  runShared(ranges * columns, [&](std::int64_t task) {
    const std::int64_t first = task % columns * width, from = task / columns * length;
    std::uint32_t point[most];
    const Block own = {point, all.rows + first, all.rowWidth,
                       static_cast<std::int32_t>(std::min(width, dimension - first))};
    std::copy_n(all.point + first, own.width, point);
    own.jump(start, static_cast<std::uint32_t>(start + from));
    walk(own, static_cast<std::uint32_t>(start + from), std::min(length, count - from),
         r + from * dimension + first, dimension, form);
  });
  all.jump(start, start + count);
}

// Whether threads may share so large a request. Callers see these limits, so they must stay: beyond them
// numbers have 32 bits in place of 31 (see doubles() below), whether or not threads are worth their while.
bool isShared(std::uint32_t points, std::uint32_t dimension) {
  static constexpr std::uint32_t tooFew[][2] = {{131072, 250}, {8192, 500}, {256, 1000}, {64, 2000},
                                                {32, 4000},    {8, 16000},  {2, 32000}};
  if (dimension < 64 || std::any_of(std::begin(tooFew), std::end(tooFew), [&](const auto& limits) {
        return points < limits[0] && dimension < limits[1];
      }))
    return false;
  const auto limit = threadingService<ThreaderLimit>("zyn_ebo_serv_threader_get_num_threads_limit");
  return limit && limit() > 1;
}

template <class T, class Form>
void walkPoints(const Sequence& s, std::uint32_t count, T* r, Form form, bool onThreads) {
  constexpr std::uint32_t worthRows = 24;
  const std::int32_t dimension = s.state.dimension;
  Block all = {s.point, s.rows, s.width, dimension};
  Buffer<std::uint32_t> rows;
  if (!s.rows) {
    if (count >= worthRows) rows = Buffer<std::uint32_t>(32 * std::int64_t{dimension});
    if (!rows) return walkNumbers(s, count, r, form);
    for (std::int64_t d = 0; d < dimension; ++d)
      for (std::int64_t k = 0; k < 32; ++k) rows[k * dimension + d] = s.numbersOf(d)[k];
    all.rows = rows.data();
    all.rowWidth = dimension;
  }
  if (onThreads)
    onSeveralThreads(all, s.state.index, count, r, form);
  else if (dimension < blockWidth)
    walkGroups(all, s.state.index, count, r, form);
  else
    walk(all, s.state.index, count, r, dimension, form);
}

// Whole points. Requests that are shared have a form of their own, also when one thread is faster.
template <class T, class Form, class SharedForm>
void wholePoints(const Sequence& s, std::uint32_t count, T* r, Form form, SharedForm sharedForm) {
  constexpr std::int64_t worthThreads = 1 << 22;
  if (isShared(count, s.state.dimension))
    walkPoints(s, count, r, sharedForm, std::int64_t{count} * s.state.dimension >= worthThreads);
  else
    walkPoints(s, count, r, form, false);
}

template <class T, class Form, class SharedForm>
std::int32_t generate(const Sequence& s, std::int32_t n, T* r, Form form, SharedForm sharedForm) {
  if (!s.isComplete()) return RngStatusNoMemory;
  QrngState& state = s.state;
  if (state.index + static_cast<std::uint64_t>(std::int64_t{n}) > 0xFFFFFFFF) return RngStatusPeriodElapsed;
  if (n <= 0) return 0;
  if (state.selected != -1) {
    const Block alone = {s.point + state.selected, s.numbersOf(state.selected), 1, 1};
    walkGroups(alone, state.index, n, r, form);
    state.index += n;
    return 0;
  }
  const std::uint32_t dimension = state.dimension;
  const auto handOut = [&](std::uint32_t from, std::uint32_t count) {
    r = std::transform(s.point + from, s.point + from + count, r, form);
    n -= count;
  };
  if (state.left > 0) {
    const std::uint32_t count = std::min<std::uint32_t>(n, state.left);
    handOut(dimension - state.left, count);
    state.left -= count;
    if (state.left > 0) return 0;
    for (std::uint32_t d = 0; d < dimension; ++d) s.point[d] ^= s.numbersOf(d)[std::countr_one(state.index)];
    ++state.index;
  }
  if (const std::uint32_t points = n / dimension; points > 0) {
    wholePoints(s, points, r, form, sharedForm);
    state.index += points;
    r += points * dimension;
    n -= points * dimension;
  }
  if (n > 0) {
    state.left = dimension - n;
    handOut(0, n);
  }
  return 0;
}

// Numbers of [a, b) have the 31 upper bits of their words; those formed on several threads have all 32.
std::int32_t doubles(const Sequence& s, std::int32_t n, double* r, double a, double b) {
  const FromUnsigned<double> upper(a, b, 0x1p-31), all(a, b, 0x1p-32);
  return generate(
      s, n, r, [=](std::uint32_t x) { return upper(static_cast<std::int32_t>(x >> 1)); }, all);
}
std::int32_t floats(const Sequence& s, std::int32_t n, float* r, float a, float b) {
  FromUnsigned<float> upper(a, b), all(a, b);
  upper.scale = static_cast<float>((double{b} - a) * 0x1p-31);
  all.scale = static_cast<float>((double{b} - a) * 0x1p-32);
  return generate(
      s, n, r, [=](std::uint32_t x) { return upper(static_cast<std::int32_t>(x >> 1)); }, all);
}
std::int32_t integers(const Sequence& s, std::int32_t n, void* r) {
  return generate(s, n, static_cast<std::uint32_t*>(r), AsTheyAre(), AsTheyAre());
}

}  // namespace
}  // namespace rng

using namespace rng;

std::int32_t __ebodBRngSobol(StreamHeader* stream, std::int32_t n, double* r, double a, double b) {
  return doubles(sobolSequence(stream), n, r, a, b);
}
std::int32_t __ebosBRngSobol(StreamHeader* stream, std::int32_t n, float* r, float a, float b) {
  return floats(sobolSequence(stream), n, r, a, b);
}
std::int32_t __eboiBRngSobol(StreamHeader* stream, std::int32_t n, void* r) {
  return integers(sobolSequence(stream), n, r);
}
std::int32_t __ebodBRngNiederr(StreamHeader* stream, std::int32_t n, double* r, double a, double b) {
  return doubles(niederreiterSequence(stream), n, r, a, b);
}
std::int32_t __ebosBRngNiederr(StreamHeader* stream, std::int32_t n, float* r, float a, float b) {
  return floats(niederreiterSequence(stream), n, r, a, b);
}
std::int32_t __eboiBRngNiederr(StreamHeader* stream, std::int32_t n, void* r) {
  return integers(niederreiterSequence(stream), n, r);
}
