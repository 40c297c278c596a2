// Linear splines: c0 = y, c1 = the slope of the cell.
//
// A few values are divided by the length of their cell, many are multiplied by its reciprocal, which the
// functions of a group share. The choice depends on the numbers of breakpoints and functions only.
#include "common/threading.hpp"
#include "fit/construct/curve.hpp"
#include "fit/construct/entry.hpp"

namespace fit {
namespace {

constexpr std::int64_t manyValues = 128, tileCells = 1024, tileFunctions = 4, parallelTiles = 5;

// The cells from begin to end of the functions j to last - 1.
template <class T, bool uniform>
void writeTile(const DFTask& task, std::int64_t j, std::int64_t last, std::int64_t begin, std::int64_t end,
               bool many) {
  const bool shared = !uniform && many && last - j > 1;
  // In stretches only where these pay: shared reciprocals wait in room, columns meet in memory.
  const std::int64_t length = shared || task.y_hint == DFStorageColumns ? stretchCells : end - begin;
  T room[stretchCells];
  for (; begin < end; begin += length)
    for (std::int64_t k = j; k < last; ++k) {
      Curve<T, uniform> whole(task, k);
      whole.r = T(whole.nx - 1) / (whole.x[1] - whole.x[0]);
      const Window<T> inverse = {room, begin};
      const std::int64_t stop = std::min(begin + length, end);
      if (shared && k == j)
        abreast<T>(begin, stop,
                   [=]<class V>(V, std::int64_t i) { store(inverse + i, whole.template reciprocal<V>(i)); });
      const auto write = [&](auto slope) {
        inStretches(whole, begin, stop,
                    [=](const Curve<T, uniform>& f, std::int64_t begin, std::int64_t end) {
                      abreast<T>(begin, end, [=]<class V>(V, std::int64_t i) {
                        const V y = load<V>(f.y + i);
                        storeCells(f.c + 2 * i, y, slope(load<V>(f.y + i + 1) - y, i));
                      });
                    });
      };
      if (shared)
        write([=]<class V>(V difference, std::int64_t i) { return difference * load<V>(inverse + i); });
      else if (uniform || many)
        write([=]<class V>(V difference, std::int64_t i) {
          return difference * whole.template reciprocal<V>(i);
        });
      else
        write(
            [=]<class V>(V difference, std::int64_t i) { return difference / whole.template length<V>(i); });
    }
}

template <class T, bool uniform>
void write(const DFTask& task, const zyn_threading* services) {
  const std::int64_t cells = task.nx - 1, ny = functionCount(task);
  const bool many = task.nx * ny >= manyValues;
  const std::int64_t blocks = ceiling(cells, tileCells), tiles = blocks * ceiling(ny, tileFunctions);
  auto tile = [&](std::int64_t t, std::int64_t) {
    const std::int64_t begin = t % blocks * tileCells, first = t / blocks * tileFunctions;
    writeTile<T, uniform>(task, first, std::min(first + tileFunctions, ny), begin,
                          std::min(begin + tileCells, cells), many);
  };
  const bool parallel = many && tiles >= parallelTiles;
  runTasks(parallel ? services : nullptr, tiles, parallel ? std::min(threadCount(services), tiles) : 1, tile);
}

template <class T>
std::int32_t construct(const DFTask* task, std::int64_t method, const zyn_threading* services) {
  if (method != 0) return DFStatusBadMethod;
  if (!task) return DFStatusNoTask;
  if (task->nx < 2) return DFStatusBadNx;
  if (!isStorageHint(task->y_hint)) return DFStatusBadValuesHint;
  if (const std::int32_t status = checkStorage<T>(*task, 2, task->nx - 1)) return status;
  if (task->bc_type == DFBoundaryPeriodic && !isPeriodic<T>(*task)) return DFStatusNotPeriodic;
  isUniform(*task) ? write<T, true>(*task, services) : write<T, false>(*task, services);
  return DFStatusOk;
}

}  // namespace
}  // namespace fit

using namespace fit;

std::int32_t zyn_df_kernel_dDFLinearSpline1D(DFTask* task, std::int64_t, std::int64_t method,
                                             const zyn_threading* threading) {
  return construct<double>(task, method, threading);
}
std::int32_t zyn_df_kernel_sDFLinearSpline1D(DFTask* task, std::int64_t, std::int64_t method,
                                             const zyn_threading* threading) {
  return construct<float>(task, method, threading);
}
