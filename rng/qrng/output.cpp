// The numbers of quasi-random sequences: the components of point after point, or one component of them.
//
// With few dimensions, groups of points are formed at once: two whole groups differ by the same sum of
// direction numbers everywhere. Large requests of many dimensions are shared by several threads, a block of
// 32 components each.
#include <bit>

#include "common/core_library.hpp"
#include "rng/brng/generator.hpp"
#include "rng/qrng/sequence.hpp"

namespace rng {
namespace {

constexpr std::int32_t blockWidth = 32;

// Up to 32 neighbouring components, and the direction numbers that lead them from point to point.
struct Block {
  std::uint32_t* point;
  const std::uint32_t* rows;
  std::int32_t rowWidth, width;

  const std::uint32_t* rowAfter(std::uint32_t index) const {
    return rows + std::int64_t{std::countr_one(index)} * rowWidth;
  }
  void step(std::uint32_t index) const {
    const std::uint32_t* const row = rowAfter(index);
    for (std::int32_t d = 0; d < width; ++d) point[d] ^= row[d];
  }
};

// Calls use(block) for `width` components from `first` on. Rows that the sequence does not have are made
// here.
template <class Use>
void withBlock(const Sequence& s, std::int32_t first, std::int32_t width, Use use) {
  if (s.rows) return use(Block{s.point + first, s.rows + first, s.width, width});
  std::uint32_t rows[32][blockWidth];
  for (std::int32_t d = 0; d < width; ++d)
    for (std::int32_t k = 0; k < 32; ++k) rows[k][d] = s.numbersOf(first + d)[k];
  use(Block{s.point + first, rows[0], blockWidth, width});
}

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

// Whether points of so many dimensions are enough work for several threads.
bool isWorthSharing(std::uint32_t points, std::uint32_t dimension) {
  static constexpr std::uint32_t tooFew[][2] = {{131072, 250}, {8192, 500}, {256, 1000}, {64, 2000},
                                                {32, 4000},    {8, 16000},  {2, 32000}};
  return dimension >= 64 && std::none_of(std::begin(tooFew), std::end(tooFew), [&](const auto& limits) {
           return points < limits[0] && dimension < limits[1];
         });
}

template <class F>
F* threadingService(const char* name) {
  return reinterpret_cast<F*>(core::zyn_serv_load_thread_fun(name));
}

// body(task) for every task, on several threads. Answers false when there is only one.
template <class Body>
bool runShared(std::int32_t tasks, Body body) {
  const auto limit = threadingService<ThreaderLimit>("zyn_ebo_serv_threader_get_num_threads_limit");
  const auto run = threadingService<ThreaderFor>("zyn_ebo_serv_threader_for");
  if (!limit || !run || limit() <= 1) return false;
  run(tasks, 0, &body, [](std::int32_t task, std::int32_t, std::int32_t, void* context) {
    (*static_cast<Body*>(context))(task);
  });
  return true;
}

// Whole points. Blocks that may run on several threads have a form of their own.
template <class T, class Form, class SharedForm>
void wholePoints(const Sequence& s, std::uint32_t count, T* r, Form form, SharedForm sharedForm) {
  const std::int32_t dimension = s.state.dimension;
  if (dimension < blockWidth)
    return withBlock(s, 0, dimension,
                     [&](const Block& block) { walkGroups(block, s.state.index, count, r, form); });
  const auto walkBlock = [&](std::int32_t number, std::int32_t width, auto form) {
    const std::int32_t first = number * width;
    withBlock(s, first, std::min(width, dimension - first),
              [&](const Block& block) { walk(block, s.state.index, count, r + first, dimension, form); });
  };
  const std::int32_t blocks = (dimension + blockWidth - 1) / blockWidth;
  if (isWorthSharing(count, dimension) &&
      runShared(blocks, [&](std::int32_t number) { walkBlock(number, blockWidth, sharedForm); }))
    return;
  if (s.rows) return walkBlock(0, dimension, form);
  for (std::int32_t number = 0; number < blocks; ++number) walkBlock(number, blockWidth, form);
}

template <class T, class Form, class SharedForm>
std::int32_t generate(const Sequence& s, std::int32_t n, T* r, Form form, SharedForm sharedForm) {
  if (!s.isComplete()) return RngStatusNoMemory;
  QrngState& state = s.state;
  if (state.index + static_cast<std::uint64_t>(std::int64_t{n}) > 0xFFFFFFFF) return RngStatusPeriodElapsed;
  if (n <= 0) return 0;
  if (state.selected != -1) {
    withBlock(s, state.selected, 1, [&](const Block& block) { walkGroups(block, state.index, n, r, form); });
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
