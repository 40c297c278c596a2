// Compares this library with what a user could take instead, in one run.
//
//   BENCH(Exp) { compare("float HA, 1000", 1000, [&] { ours(); }, {{"SLEEF", [&] { theirs(); }}}); }
//
// prints the time per element of each and the ratio to the best peer; above 1 this library is faster.
#pragma once
#include <functional>
#include <string>
#include <vector>

namespace bench {

struct Peer {
  const char* name;
  std::function<void()> run;
  double part = 1;  // of the work that `run` does, for peers too slow to do it all
};
void compare(const std::string& what, long elements, const std::function<void()>& ours,
             const std::vector<Peer>& peers);

struct Registration {
  Registration(const char* name, void (*run)());
};

// Keeps a result alive that nothing else reads.
inline void keep(const void* result) { asm volatile("" : : "r"(result) : "memory"); }

}  // namespace bench

#define BENCH(name)                                                          \
  static void bench_##name();                                                \
  static const bench::Registration registration_##name(#name, bench_##name); \
  static void bench_##name()
