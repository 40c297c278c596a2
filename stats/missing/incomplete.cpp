#include "stats/missing/incomplete.hpp"

#include <bit>
#include <cmath>

namespace stats {
namespace {

// The observations by pattern, numbered as they first appear. Marks of missing variables, a bit each, find
// the number in a table of the first observation of each pattern.
Groups findPatterns(const Incomplete& data) {
  const std::int64_t n = data.n, words = (data.p + 63) / 64;
  const int bits = std::bit_width(static_cast<std::uint64_t>(2 * n));
  const std::int64_t places = std::int64_t{1} << bits;
  const Buffer<std::uint64_t> marks(n * words);
  const Buffer<std::int64_t> table(places), patterns(n);
  if (!marks || !table || !patterns) return {};
  std::fill_n(marks.data(), n * words, 0);
  std::fill_n(table.data(), places, -1);
  std::int64_t count = 0;
  for (std::int64_t i = 0; i < n; ++i) {
    std::uint64_t *const mark = &marks[i * words], hash = 0;
    for (std::int64_t k = data.offsets[i]; k < data.offsets[i + 1]; ++k)
      mark[data.variables[k] / 64] |= std::uint64_t{1} << data.variables[k] % 64;
    for (std::int64_t word = 0; word < words; ++word)
      hash = (std::rotl(hash, 32) ^ mark[word]) * 0x9E3779B97F4A7C15;
    std::int64_t place = hash >> (64 - bits);  // the highest bits of a product depend on all of the marks
    while (table[place] >= 0 && !std::equal(mark, mark + words, &marks[table[place] * words]))
      place = (place + 1) & (places - 1);
    if (table[place] < 0) {
      table[place] = i;
      patterns[i] = count++;
    } else {
      patterns[i] = patterns[table[place]];
    }
  }
  return Groups(n, count, [&](std::int64_t i) { return patterns[i]; });
}

}  // namespace

template <class T>
Incomplete::Incomplete(const Observations<const T>& x, std::int64_t missing)
    : p(x.p), n(x.n), missing(missing), rows(n * p), center(p), unit(p), offsets(n + 1), variables(missing) {
  if (!rows || !center || !unit || !offsets || !variables) return;
  for (std::int64_t j = 0; j < p; ++j) {
    std::int64_t first = 0;
    while (first < n && isMissing(x(j, first))) ++first;
    const double some = first < n ? x(j, first) : 0;  // from which sums count: equal ones have an exact mean
    double sum = 0, count = 0, spread = 0;
    for (std::int64_t i = first; i < n; ++i)
      if (!isMissing(x(j, i))) sum += x(j, i) - some, ++count;
    center[j] = count > 0 ? some + sum / count : 0;
    for (std::int64_t i = first; i < n; ++i)
      if (!isMissing(x(j, i))) spread = std::hypot(spread, x(j, i) - center[j]);  // no square underflows
    varies = varies && spread > 0;
    unit[j] = spread > 0 ? spread / std::sqrt(count) : 1;
  }
  std::int64_t k = 0;
  for (std::int64_t i = 0; i < n; ++i) {
    offsets[i] = k;
    for (std::int64_t j = 0; j < p; ++j)
      if (isMissing(x(j, i))) {
        variables[k++] = j;
        row(i)[j] = 0;
      } else {
        row(i)[j] = (x(j, i) - center[j]) / unit[j];
      }
  }
  offsets[n] = k;
  patterns = findPatterns(*this);
}
template Incomplete::Incomplete(const Observations<const double>&, std::int64_t);
template Incomplete::Incomplete(const Observations<const float>&, std::int64_t);

}  // namespace stats
