#include <gtest/gtest.h>
#include <immintrin.h>
#include <sanitizer/asan_interface.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "common/core_library.hpp"
#include "common/memory.hpp"

#ifndef __SANITIZE_ADDRESS__
// Some allocators count too much here, and a program's own may lack it: no block may depend on the answer.
extern "C" std::size_t malloc_usable_size(void*) noexcept { return 1 << 14; }
#endif

namespace {

// What becomes of a process that ends with work().
template <class Work>
int statusOfFork(const Work& work) {
  const pid_t child = fork();
  if (child == 0) {
    alarm(20);
    _exit(work());
  }
  int status = -1;
  waitpid(child, &status, 0);
  return status;
}

TEST(Memory, AlignedOrNull) {
  for (const std::int64_t bytes : {0, 1, 1000, 500'000, 1 << 20, 3'000'001}) {
    char* block = static_cast<char*>(core::zyn_serv_allocate(bytes, 128));
    ASSERT_EQ(reinterpret_cast<std::uintptr_t>(block) % 128, 0u) << bytes;
    std::memset(block, 1, bytes);
#ifdef __SANITIZE_ADDRESS__  // which must see the first step too far, on both sides, but makes 0 bytes 1
    char* const end = block + std::max<std::int64_t>(bytes, 1);
    EXPECT_TRUE(__asan_address_is_poisoned(block - 1) && __asan_address_is_poisoned(end)) << bytes;
#endif
    core::zyn_serv_deallocate(block);
  }
  void* page = core::zyn_serv_allocate(100'000, 4096);
  EXPECT_EQ(reinterpret_cast<std::uintptr_t>(page) % 4096, 0u);
  core::zyn_serv_deallocate(page);
  core::zyn_serv_deallocate(static_cast<void*>(nullptr));
  EXPECT_FALSE(Buffer<double>(-1));
  EXPECT_FALSE(Buffer<double>(INT64_MAX / 4));
  EXPECT_TRUE(Buffer<double>(0));

  char to[4] = "abc";
  EXPECT_NE(core::zyn_serv_memcpy_s(to, 2, "xyz", 3), 0);
  EXPECT_STREQ(to, "abc");
  EXPECT_EQ(core::zyn_serv_memcpy_s(to, 4, "xyz", 4), 0);
  EXPECT_STREQ(to, "xyz");
}

#ifndef __SANITIZE_ADDRESS__  // which keeps what was freed
void takeAllMemory() {
  const rlimit none = {};
  setrlimit(RLIMIT_AS, &none);
  void* volatile block;
  for (const std::size_t size : {1 << 20, 1 << 10, 1}) {
    do block = std::malloc(size);
    while (block);
  }
}

// What the process has of a kind of memory that the system counts.
std::size_t bytesOf(const std::string& kind) {
  std::ifstream counts("/proc/self/status");
  std::string name;
  std::size_t kilobytes = 0;
  while (counts >> name && name != kind + ":") {
  }
  counts >> kilobytes;
  return kilobytes << 10;
}

// Fresh memory may take ten times as long as the work on it.
TEST(Memory, IsFoundAgain) {
  const auto freshPages = [](std::int64_t bytes) {
    rusage before, after;
    getrusage(RUSAGE_SELF, &before);
    for (int i = 0; i < 4; ++i) {
      const Buffer<char> block(bytes);
      std::memset(block.data(), 1, bytes);
    }
    getrusage(RUSAGE_SELF, &after);
    return after.ru_minflt - before.ru_minflt;
  };
  for (const std::int64_t bytes : {20'000, 200'000, 900'000, 5'000'000}) {
    freshPages(bytes);
    EXPECT_LT(freshPages(bytes), 5) << bytes;
  }
}

// But for a few blocks, large memory goes back to the system at once, whatever else the process holds.
TEST(Memory, GoesBack) {
  std::vector<Buffer<char>> blocks;
  std::vector<std::unique_ptr<char[]>> others;
  const auto before = bytesOf("VmRSS");
  for (int round = 0; round < 2; ++round) {
    for (int i = 0; i < 100; ++i) {
      blocks.emplace_back(1'100'000);
      std::memset(blocks.back().data(), 1, 1'100'000);
      others.emplace_back(new char[100]);
    }
    blocks.clear();
    EXPECT_LT(bytesOf("VmRSS"), before + 40'000'000);
  }
}

// Those few make way for a block that finds no other memory.
TEST(Memory, IsNotHeldBack) {
  const int status = statusOfFork([] {
    std::vector<Buffer<char>> blocks;
    for (int i = 0; i < 8; ++i) blocks.emplace_back(12'000'000);
    const rlimit asNow = {bytesOf("VmSize"), RLIM_INFINITY};
    setrlimit(RLIMIT_AS, &asNow);
    blocks.clear();
    return !Buffer<char>(60'000'000);
  });
  EXPECT_EQ(status, 0);
}

// A thread that has just begun learns that there is none, and can give back what others had.
TEST(Memory, MayBeUsedUpWhenAThreadBegins) {
  const int status = statusOfFork([] {
    Buffer<char> block(100);
    std::atomic<bool> isEmpty = false, isFreed = false;
    std::thread late([&] {
      isEmpty.wait(false);
      if (Buffer<char>(50'000)) _exit(1);
      block = {};
      isFreed = true;
      isFreed.notify_one();
    });
    takeAllMemory();
    isEmpty = true;
    isEmpty.notify_one();
    isFreed.wait(false);
    late.detach();
    return 0;
  });
  EXPECT_EQ(status, 0);
}
#endif

// Blocks of all kinds, taken and returned by many threads, also by others than had asked for them.
TEST(Memory, BelongsToOne) {
  constexpr int threads = 8, rounds = 300;
  constexpr std::int64_t sizes[] = {100, 5000, 60'000, 1'200'000, 5'000'000, 2'000'000};
  std::atomic<std::int64_t*> handedOn = nullptr;
  std::atomic<int> wrong = 0;
  std::vector<std::thread> all;
  for (int thread = 0; thread < threads; ++thread)
    all.emplace_back([&, thread] {
      for (int round = 0; round < rounds; ++round) {
        const std::int64_t length = sizes[(thread + round) % std::size(sizes)] / 8,
                           mark = thread * rounds + round;
        auto* const block = static_cast<std::int64_t*>(core::zyn_serv_allocate(8 * length, 128));
        block[0] = block[length - 1] = mark;
        std::this_thread::yield();
        wrong += block[0] != mark || block[length - 1] != mark;
        core::zyn_serv_deallocate(static_cast<void*>(round % 3 ? block : handedOn.exchange(block)));
      }
    });
  for (std::thread& thread : all) thread.join();
  core::zyn_serv_deallocate(static_cast<void*>(handedOn.load()));
  EXPECT_EQ(wrong, 0);
}

TEST(Lock, ExcludesOthers) {
  static std::int32_t word = 0;
  long counter = 0;
  std::vector<std::thread> threads;
  for (int t = 0; t < 4; ++t)
    threads.emplace_back([&] {
      for (int i = 0; i < 20000; ++i) {
        core::zyn_serv_lock(&word);
        counter = counter + 1;
        if (i % 4000 == 0) std::this_thread::sleep_for(std::chrono::milliseconds(2));  // the others sleep too
        core::zyn_serv_unlock(&word);
      }
    });
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(counter, 80000);
}

// Whoever holds the lock while another thread forks will not open it there.
TEST(Lock, IsOpenInForkedProcesses) {
  static std::int32_t word = 0;
  core::zyn_serv_lock(&word);
  const int status = statusOfFork([] {
    for (int i = 0; i < 2; ++i) {
      core::zyn_serv_lock(&word);
      core::zyn_serv_unlock(&word);
    }
    return 0;
  });
  EXPECT_EQ(status, 0);
  core::zyn_serv_unlock(&word);
}

TEST(Environment, AbsentTooLongOrWhole) {
  char buffer[8] = "";
  unsetenv("ZYN_TEST");
  EXPECT_EQ(core::zyn_serv_getenv("ZYN_TEST", buffer, 8), 0);
  setenv("ZYN_TEST", "12345678", 1);
  EXPECT_EQ(core::zyn_serv_getenv("ZYN_TEST", buffer, 8), 0);
  setenv("ZYN_TEST", "1234567", 1);
  EXPECT_EQ(core::zyn_serv_getenv("ZYN_TEST", buffer, 8), 7);
  EXPECT_STREQ(buffer, "1234567");
}

TEST(Messages, FormatTheirArgumentsAndKeepErrno) {
  testing::internal::CaptureStderr();
  errno = ERANGE;
  core::zyn_serv_print(1, 752, 1, "vsExp");
  core::zyn_serv_print(1, 755, 2, 3, 100.0);
  core::zyn_serv_print(1, 773, 0);
  EXPECT_EQ(errno, ERANGE);
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "vsExp: overflow\n  element 3: argument 100\n"
            "vector mathematics: no memory for the state of this thread\n");
}

TEST(Threads, EveryTaskOnceAndAllDoneOnReturn) {
  const auto limit = reinterpret_cast<ThreaderLimit*>(
      core::zyn_serv_load_thread_fun("zyn_ebo_serv_threader_get_num_threads_limit"));
  static const auto loop =
      reinterpret_cast<ThreaderFor*>(core::zyn_serv_load_thread_fun("zyn_ebo_serv_threader_for"));
  EXPECT_EQ(core::zyn_serv_load_thread_fun("another"), nullptr);
  EXPECT_GE(limit(), 1);

  // Two callers at once, tasks that start loops of their own, and loops without tasks.
  const auto call = [] {
    for (int tasks = 0; tasks < 200; ++tasks) {
      std::vector<std::atomic<int>> runs(tasks);
      loop(tasks, 0, &runs, [](std::int32_t task, std::int32_t, std::int32_t, void* context) {
        const auto count = [](std::int32_t, std::int32_t, std::int32_t, void* run) {
          ++*static_cast<std::atomic<int>*>(run);
        };
        loop(2, 0, &(*static_cast<std::vector<std::atomic<int>>*>(context))[task], count);
      });
      for (const auto& run : runs) ASSERT_EQ(run, 2);
    }
  };
  std::thread other(call);
  call();
  other.join();
}

int countTasks(int tasks) {
  static const auto loop =
      reinterpret_cast<ThreaderFor*>(core::zyn_serv_load_thread_fun("zyn_ebo_serv_threader_for"));
  std::atomic<int> count = 0;
  loop(tasks, 0, &count, [](std::int32_t, std::int32_t, std::int32_t, void* context) {
    ++*static_cast<std::atomic<int>*>(context);
  });
  return count;
}

// A forked process has none of the threads that helped before.
TEST(Threads, ForkedProcessesComputeToo) {
  EXPECT_EQ(countTasks(16), 16);
  const int status = statusOfFork([] {
    for (int i = 0; i < 50; ++i)
      if (countTasks(16) != 16) return 1;
    return 0;
  });
  EXPECT_EQ(status, 0);
}

#ifndef __SANITIZE_ADDRESS__  // which ends the process when there is no memory
TEST(Threads, TheCallerWorksAloneWithoutMemoryForOthers) {
  const int status = statusOfFork([] {
    takeAllMemory();
    return countTasks(16) != 16;
  });
  EXPECT_EQ(status, 0);
}
#endif

// So that a result does not depend on who computes it.
TEST(Threads, HelpersRoundAsTheCallerDoes) {
  const auto loop =
      reinterpret_cast<ThreaderFor*>(core::zyn_serv_load_thread_fun("zyn_ebo_serv_threader_for"));
  const unsigned before = _mm_getcsr(), towardZeroAndFlushing = 0x1F80 | 0x6000 | 0x8040;
  std::atomic<int> differences = 0;
  _mm_setcsr(towardZeroAndFlushing);
  loop(200, 0, &differences, [](std::int32_t, std::int32_t, std::int32_t, void* count) {
    if ((_mm_getcsr() & ~0x3Fu) != towardZeroAndFlushing) ++*static_cast<std::atomic<int>*>(count);
    std::this_thread::sleep_for(std::chrono::microseconds(20));  // leaves some tasks to the helpers
  });
  _mm_setcsr(before);
  EXPECT_EQ(differences, 0);
}

}  // namespace
