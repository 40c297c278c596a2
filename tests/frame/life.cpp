// Loading, unloading and the end of threads and processes. The library is loaded at run time here, and
// every case has a process of its own.
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>
#include <vector>

#include "zyn_vecmath.h"

namespace {

namespace files = std::filesystem;
const files::path built = ZYN_LIBRARY;

struct Library {
  void* handle;
  decltype(&_arqsExp) exp = find<decltype(&_arqsExp)>("_arqsExp");
  decltype(&_arqSetMode) setMode = find<decltype(&_arqSetMode)>("_arqSetMode");
  decltype(&_arqGetMode) getMode = find<decltype(&_arqGetMode)>("_arqGetMode");

  explicit Library(const files::path& path = built) : handle(dlopen(path.c_str(), RTLD_NOW)) {
    if (!handle) std::abort();
  }
  void unload() { dlclose(handle); }
  template <class F>
  F find(const char* name) {
    return reinterpret_cast<F>(dlsym(handle, name));
  }
  void compute() const {
    const float x[] = {0, 1000};
    float y[2];
    exp(2, x, y);
    if (y[0] != 1) std::abort();
  }
};

class LifeDeathTest : public testing::Test {
 protected:
  LifeDeathTest() { GTEST_FLAG_SET(death_test_style, "threadsafe"); }
};

// A thread that lives through it all begins anew each time.
TEST_F(LifeDeathTest, LoadsAgainAfterUnloading) {
  const auto rounds = [] {
    std::atomic<const Library*> loaded = nullptr;
    std::atomic<bool> ends = false;
    std::thread companion([&] {
      while (!ends)
        if (const Library* library = loaded) {
          if (library->setMode(3) != 0x1A02) std::abort();
          library->compute();
          loaded = nullptr;
        }
    });
    for (int round = 0; round < 50; ++round) {
      Library library;
      if (library.getMode() != 0x1A02) std::abort();
      library.setMode(1);
      std::thread([&] { library.compute(); }).join();
      loaded = &library;
      while (loaded) std::this_thread::yield();
      library.unload();
    }
    ends = true;
    companion.join();
    std::exit(0);
  };
  EXPECT_EXIT(rounds(), testing::ExitedWithCode(0), "");
}

TEST_F(LifeDeathTest, ThreadsMayEndWhileTheLibraryIsUnloaded) {
  const auto rounds = [] {
    for (int round = 0; round < 100; ++round) {
      Library library;
      std::atomic<int> computed = 0;
      std::vector<std::jthread> threads;
      for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
          library.compute();
          ++computed;
        });
      while (computed != 4) std::this_thread::yield();
      library.unload();
    }
    std::exit(0);
  };
  EXPECT_EXIT(rounds(), testing::ExitedWithCode(0), "");
}

TEST_F(LifeDeathTest, ThreadsMayComputeWhileTheProcessEnds) {
  const auto end = [] {
    static const Library library;
    static std::atomic<int> running = 0;
    for (int i = 0; i < 3; ++i)
      std::thread([] {
        for (++running;;) library.compute();
      }).detach();
    while (running != 3) std::this_thread::yield();
    std::atexit([] { library.compute(); });
    std::exit(0);
  };
  for (int i = 0; i < 5; ++i) EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
}

// The core library is looked for beside this one or the file that a link leads to, then where the system
// looks.
TEST_F(LifeDeathTest, FindsTheCoreLibrary) {
  const files::path home = built.parent_path(), folder = home / "life_test", core = "zyn_core.1.so";
  const files::path copy = folder / built.filename();
  files::remove_all(folder);
  files::create_directory(folder);
  files::copy_file(built, copy);
  const auto use = [&](const char* path) {
    Library(path).compute();
    std::exit(0);
  };
  EXPECT_EXIT(use(copy.c_str()), testing::ExitedWithCode(3), "zyn_core.1.so could not be loaded");
  // What is there but can't be loaded is reported in the words of the system's loader.
  std::ofstream(folder / core) << std::string(100, 'x');
  EXPECT_EXIT(use(copy.c_str()), testing::ExitedWithCode(3), "invalid ELF header");
  files::remove(folder / core);
  setenv("LD_LIBRARY_PATH", home.c_str(), 1);
  EXPECT_EXIT(use(copy.c_str()), testing::ExitedWithCode(0), "");
  unsetenv("LD_LIBRARY_PATH");
  files::copy_file(home / core, folder / core);
  EXPECT_EXIT(use(copy.c_str()), testing::ExitedWithCode(0), "");
  files::create_directory(folder / "links");
  const files::path link = folder / "links" / built.filename();  // without one to the core library
  files::create_symlink(copy, link);
  EXPECT_EXIT(use(link.c_str()), testing::ExitedWithCode(0), "");
  files::remove_all(folder);
}

}  // namespace
