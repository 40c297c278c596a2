#include "bench/bench.hpp"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <limits>

namespace bench {
namespace {

struct Entry {
  const char* name;
  void (*run)();
};
std::vector<Entry>& entries() {
  static std::vector<Entry> list;
  return list;
}

double seconds(const std::function<void()>& run, long times) {
  const auto start = std::chrono::steady_clock::now();
  for (long i = 0; i < times; ++i) run();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() / times;
}

// How often to call, so that the clock's own time does not count. Three tries tell a slow call from one that
// was interrupted.
long repetitions(const std::function<void()>& run) {
  long times = 1;
  const auto once = [&] { return seconds(run, times) * times; };
  while (std::min({once(), once(), once()}) < 100e-6 && times < 1 << 20) times *= 2;
  return times;
}

}  // namespace

Registration::Registration(const char* name, void (*run)()) { entries().push_back({name, run}); }

void compare(const std::string& what, long elements, const std::function<void()>& ours,
             const std::vector<Peer>& peers) {
  std::vector<Peer> all = {{"this library", ours, 1}};
  all.insert(all.end(), peers.begin(), peers.end());
  std::vector<long> times;
  for (const Peer& p : all) times.push_back(repetitions(p.run));
  // In turn, so that a change of the machine's speed meets all alike; the best round counts.
  std::vector<double> best(all.size(), std::numeric_limits<double>::infinity());
  for (int round = 0; round < 25; ++round)
    for (std::size_t i = 0; i < all.size(); ++i)
      best[i] = std::min(best[i], seconds(all[i].run, times[i]) / all[i].part);

  std::printf("  %-34s %9.3f ns", what.c_str(), best[0] / elements * 1e9);
  for (std::size_t i = 1; i < all.size(); ++i)
    std::printf("  %s %.3f", all[i].name, best[i] / elements * 1e9);
  if (all.size() > 1) std::printf("  ratio %.2f", *std::min_element(best.begin() + 1, best.end()) / best[0]);
  std::printf("\n");
  std::fflush(stdout);
}

}  // namespace bench

// bench [WORD...]: the benchmarks whose names hold one of the words, in capitals or not, or all
int main(int count, char** words) {
  std::sort(bench::entries().begin(), bench::entries().end(),
            [](const auto& a, const auto& b) { return std::strcmp(a.name, b.name) < 0; });
  bool found = false;
  for (const auto& entry : bench::entries()) {
    const bool wanted = count == 1 || std::any_of(words + 1, words + count, [&](const char* word) {
                          return strcasestr(entry.name, word) != nullptr;
                        });
    if (!wanted) continue;
    found = true;
    std::printf("%s\n", entry.name);
    entry.run();
  }
  if (!found) {
    std::fprintf(stderr, "No benchmark has such a name. There are:");
    for (const auto& entry : bench::entries()) std::fprintf(stderr, " %s", entry.name);
    std::fprintf(stderr, "\n");
  }
  return !found;
}
