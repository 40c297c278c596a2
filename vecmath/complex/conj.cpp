// The conjugate: the sign of the imaginary part turns, whatever the part is, and no bit else.
#include "vecmath/complex/interleaved.hpp"
#include "vecmath/frame/dispatch.hpp"

namespace vecmath {

namespace {

template <class V>
struct Conj : Kernel {
  static constexpr Sse sse = Sse::asFound;
  static void eval(Interleaved<V> x, Interleaved<V>& r) {
    constexpr V oddLanes = lanewise<V>([](int lane) { return lane % 2 == 0 ? 0.0 : -0.0; });
    r.parts = flipSign(x.parts, oddLanes);
  }
};

}  // namespace

ARQ_EXPORT(c, Conj, Conj<F32>, Conj<F32>, Conj<F32>, 1.02f, 1.02f, 1.02f)
ARQ_EXPORT(z, Conj, Conj<F64>, Conj<F64>, Conj<F64>, 3.41f, 3.41f, 3.41f)

}  // namespace vecmath
