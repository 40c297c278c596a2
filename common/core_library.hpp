// The core library's services as callable names: `core::zyn_serv_allocate(bytes, 128)`.
//
// The core library is not linked but loaded at the first call of any service, from the folder that
// holds this library (see loader_hook.cpp). After that a call costs one indirect jump.
#pragma once
#include <atomic>

#include "core/zyn_core.h"

namespace core {

// The address of a service. Ends the process when the core library or the service is missing.
void* find(const char* name);

template <class F>
class Service {
 public:
  constexpr explicit Service(const char* name) : name_(name) {}
  auto operator()(auto... arguments) {
    F* f = address_.load(std::memory_order_acquire);
    if (!f) address_.store(f = reinterpret_cast<F*>(find(name_)), std::memory_order_release);
    return f(arguments...);
  }

 private:
  const char* name_;
  std::atomic<F*> address_ = nullptr;
};

#define ZYN_SERVICE(name) inline constinit Service<decltype(::name)> name(#name);
ZYN_SERVICE(zyn_serv_allocate)
ZYN_SERVICE(zyn_serv_deallocate)
ZYN_SERVICE(zyn_serv_lock)
ZYN_SERVICE(zyn_serv_unlock)
ZYN_SERVICE(zyn_serv_getenv)
ZYN_SERVICE(zyn_serv_print)
ZYN_SERVICE(zyn_serv_exit)
#undef ZYN_SERVICE

}  // namespace core
