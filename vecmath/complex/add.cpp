// Sum and difference, part by part. LA and HA report overflows, EP does not look for them.
#include <limits>

#include "vecmath/complex/interleaved.hpp"
#include "vecmath/complex/overflow.hpp"
#include "vecmath/frame/dispatch.hpp"

namespace vecmath {

namespace {

// Adds or subtracts vectors of interleaved complex numbers without separating real from imaginary
// parts, since both get the same operation. Plus and Minus supply the arithmetic and the names,
// and the kernels Quick and Watched take one of them as a parameter. Watched also returns a mask
// of infinite results, and its special() settles the status of such a number. The tables at the
// end pair the kernels with accuracies.
struct Plus {
  static constexpr char name[] = "Add", stridedName[] = "AddI";
  template <class V>
  static V of(V a, V b) {
    return sum(a, b);
  }
};
struct Minus {
  static constexpr char name[] = "Sub", stridedName[] = "SubI";
  template <class V>
  static V of(V a, V b) {
    return a - b;
  }
};

template <class Operation, class V>
struct Quick : Kernel {
  static void eval(Interleaved<V> a, Interleaved<V> b, Interleaved<V>& r) {
    r.parts = Operation::of(a.parts, b.parts);
  }
};

template <class Operation, class V, Excuse excuse>
struct Watched : Kernel {
  using T = typename Lanes<V>::Element;
  static constexpr auto& name = Operation::name;
  static EitherPart<Integers<V>> eval(Interleaved<V> a, Interleaved<V> b, Interleaved<V>& r) {
    r.parts = Operation::of(a.parts, b.parts);
    // Compared as integers with the sign removed: a float part matches only at 0x7F800000, so a
    // NaN, as from infinity minus infinity, is not marked. An infinite operand can mark a number
    // too, not just an overflow.
    return {(Integers<V>)abs(r.parts) == (Integers<V>)constant<std::numeric_limits<T>::infinity()>};
  }
  static int special(Complex<T> a, Complex<T> b, Complex<T>& r) { return overflowStatus<excuse>(r, a, b); }
};
// Doubles with increments have a rule and a name of their own.
template <class Operation>
struct WatchedStrided : Watched<Operation, F64, Excuse::infinite> {
  // Hides the inherited name; eval and special stay those of Watched.
  static constexpr auto& name = Operation::stridedName;
};

template <class Operation>
using FloatSlots = Slots<Watched<Operation, F32, Excuse::infinite>, Watched<Operation, F32, Excuse::infinite>,
                         Quick<Operation, F32>>;
template <class Operation>
using DoubleSlots = Slots<Watched<Operation, F64, Excuse::zeroToo>, Watched<Operation, F64, Excuse::zeroToo>,
                          Quick<Operation, F64>>;
// EP checks nothing, so it needs no strided variant.
template <class Operation>
using DoubleSlotsStrided = Slots<WatchedStrided<Operation>, WatchedStrided<Operation>, Quick<Operation, F64>>;

}  // namespace

// Strided tables name the unit one, where calls with increments of 1 go on.
ARQ_TABLE(c, Add, FloatSlots<Plus>::unit(3.016f, 3.016f, 1.244f))
ARQ_TABLE(c, AddI, FloatSlots<Plus>::strided<zyn_arq_kernel_cAdd_ttab>(3.016f, 3.016f, 1.244f))
ARQ_TABLE(c, Sub, FloatSlots<Minus>::unit(3.02f, 3.02f, 1.235f))
ARQ_TABLE(c, SubI, FloatSlots<Minus>::strided<zyn_arq_kernel_cSub_ttab>(3.02f, 3.02f, 1.235f))
ARQ_TABLE(z, Add, DoubleSlots<Plus>::unit(6.4f, 6.4f, 4.38f))
ARQ_TABLE(z, AddI, DoubleSlotsStrided<Plus>::strided<zyn_arq_kernel_zAdd_ttab>(6.4f, 6.4f, 4.38f))
ARQ_TABLE(z, Sub, DoubleSlots<Minus>::unit(6.4f, 6.4f, 4.38f))
ARQ_TABLE(z, SubI, DoubleSlotsStrided<Minus>::strided<zyn_arq_kernel_zSub_ttab>(6.4f, 6.4f, 4.38f))

}  // namespace vecmath
