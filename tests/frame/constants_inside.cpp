// Constants that no call has needed yet
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>

extern "C" const char constants64[], constants64End[];

namespace {

// How many pages of them this process has yet to touch. The map has 8 bytes for each page, less than 0 for
// those in place.
int missing() {
  const int map = open("/proc/self/pagemap", O_RDONLY);
  const auto at = [](const char* p) { return reinterpret_cast<std::uintptr_t>(p); };
  int count = 0;
  for (std::uintptr_t page = at(constants64) / 4096; page * 4096 < at(constants64End); ++page) {
    std::int64_t entry = 0;
    if (pread(map, &entry, sizeof entry, page * sizeof entry) != sizeof entry) std::abort();
    count += entry >= 0;
  }
  close(map);
  return count;
}

TEST(ConstantsDeathTest, AreInPlaceBeforeTheFirstCall) {
  if (access("/proc/self/pagemap", R_OK) != 0) GTEST_SKIP() << "This system doesn't tell.";
  EXPECT_EQ(missing(), 0);
  EXPECT_EXIT(std::exit(missing()), testing::ExitedWithCode(0), "");  // in a process that forks
}

}  // namespace
