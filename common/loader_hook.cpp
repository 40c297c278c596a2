/*
 * Opens the core library at the first lookup, keeps its handle, and resolves service names through
 * it.
 */
#include <dlfcn.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include "common/core_library.hpp"

namespace core {

static void* open() {
  Dl_info self;
  static constexpr char name[] = "zyn_core.1.so";
  if (dladdr(reinterpret_cast<void*>(&open), &self) != 0) {
    std::string path = self.dli_fname;
    // Keeps the slash; without one, npos + 1 wraps to 0 and empties the path.
    path.erase(path.rfind('/') + 1);
    if (void* library = dlopen((path + name).c_str(), RTLD_NOW | RTLD_LOCAL)) return library;
  }
  return dlopen(name, RTLD_NOW | RTLD_LOCAL);
}

void* find(const char* name) {
  static void* const library = open();
  void* const service = library ? dlsym(library, name) : nullptr;
  if (!service) {
    std::fprintf(stderr, "zyn_core.1.so: %s\n", library ? name : "not found");
    // Skips static destructors and atexit handlers.
    std::_Exit(3);
  }
  return service;
}

}  // namespace core
