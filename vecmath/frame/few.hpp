// The tables few_sExp and so on, for functions that the other families call for few numbers: an ARQ_FEW after
// the export line. Their callers have seen to the control registers.
#pragma once
#include "vecmath/few.hpp"
#include "vecmath/frame/dispatch.hpp"

namespace vecmath {

template <class K, class S = decltype(shape(&K::eval))>
struct Few {
  using In = typename S::In;
  using Out = typename S::Out;
  using Results = std::array<Out, S::results>;

  static void some(int n, const In* a, auto*... r) { Call<K>::few({}, {a}, {r...}, n); }
  [[gnu::flatten]] static Results one(In x) {
    typename S::Argument a[1];
    typename S::Result y[S::results];
    gather([=](int) { return x; }, a[0]);
    if (signs(S::call([](auto&... p) { return K{}.eval(p...); }, a, y)) != 0) [[unlikely]]
      return oneWithCare(x);
    Results r;
    for (int k = 0; k < S::results; ++k) r[k] = y[k][0];
    return r;
  }

 private:
  [[gnu::noinline]] static Results oneWithCare(In x) {
    Results r;
    if constexpr (S::results == 2)
      some(1, &x, &r[0], &r[1]);
    else
      some(1, &x, &r[0]);
    return r;
  }
};

template <class LA, class HA, class EP, class F = decltype(Entry<LA>::unit)>
constexpr FewNumbers<F> fewNumbers() {
  if constexpr (requires { &LA::run; })  // it chooses among kernels: there is no shorter way
    return {{Entry<LA>::unit, Entry<HA>::unit, Entry<EP>::unit}, {}};
  else
    return {{Few<LA>::some, Few<HA>::some, Few<EP>::some}, {}, {Few<LA>::one, Few<HA>::one, Few<EP>::one}};
}

// While the library is loaded, after the functions for the widest vectors were chosen
struct Own {
  template <class F>
  Own(FewNumbers<F>& few, const DispatchRecord<F>& table) {
    std::copy_n(table.slot, 3, few.own);
  }
};

}  // namespace vecmath

#if VECTOR_BYTES == 16
#define ARQ_FEW(type, function, LA, HA, EP)                                                     \
  extern "C" {                                                                                  \
  extern decltype(fewNumbers<LA, HA, EP>()) few_##type##function;                               \
  constinit decltype(fewNumbers<LA, HA, EP>()) few_##type##function = fewNumbers<LA, HA, EP>(); \
  }                                                                                             \
  static const Own own_##type##function(few_##type##function, zyn_arq_kernel_##type##function##_ttab);
#else
#define ARQ_FEW(...)
#endif
