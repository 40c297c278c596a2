// Loads the core library and finds its services: all that this library asks of the operating system itself.
#include <dlfcn.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include "common/core_library.hpp"

namespace core {

// The folder that holds this library, with its last slash; empty when it was found by a bare name. A link to
// the library may stand alone in its folder: `real` asks for that of the file itself.
static std::string ModuleFolderPaths(bool real) {
  Dl_info self;
  if (dladdr(reinterpret_cast<void*>(&ModuleFolderPaths), &self) == 0) return "";
  std::string path = self.dli_fname;
  if (char* const target = real ? realpath(self.dli_fname, nullptr) : nullptr) {
    path = target;
    std::free(target);
  }
  path.erase(path.rfind('/') + 1);
  return path;
}

// A library that belongs to this one is taken from the same folder; null when it is not there.
static void* DelayLoadHook(const char* name) {
  void* const beside = dlopen((ModuleFolderPaths(false) + name).c_str(), RTLD_NOW | RTLD_LOCAL);
  return beside ? beside : dlopen((ModuleFolderPaths(true) + name).c_str(), RTLD_NOW | RTLD_LOCAL);
}

static constexpr char name[] = "zyn_core.1.so";

// Opened together with this library: later a first call might wait for a thread that is loading something,
// and that thread for the call.
[[gnu::constructor]] static void* load() {
  static void* const library = [] {
    void* const beside = DelayLoadHook(name);
    return beside ? beside : dlopen(name, RTLD_NOW | RTLD_LOCAL);
  }();
  return library;
}

void* find(const char* service) {
  void* const library = load();
  void* const address = library ? dlsym(library, service) : nullptr;
  if (address) return address;
  if (library) {
    std::fprintf(stderr, "%s has no service %s\n", name, service);
  } else {
    // It may be there and lack a library that it needs itself: the system's loader knows.
    std::fprintf(stderr, "%s could not be loaded, neither from beside the library that needs it\n", name);
    if (!DelayLoadHook(name)) std::fprintf(stderr, "  (%s)\n", dlerror());
    if (!dlopen(name, RTLD_NOW | RTLD_LOCAL))
      std::fprintf(stderr, "nor from the system's folders\n  (%s)\n", dlerror());
  }
  std::_Exit(3);
}

}  // namespace core
