// Packing and unpacking: copies between a vector that is read or written by increment, by a list of places or
// by a mask, and one without gaps. Elements are copied as bits.
//
// The integers are 32 bits wide where the last argument is 1, as it is for the entries, and 64 otherwise.
#include <algorithm>
#include <cstdint>

#include "vecmath/frame/dispatch.hpp"

namespace vecmath {

namespace {

// Packing copies from the vector with gaps to the dense one, unpacking the other way.
template <class T>
void copyOne(const T* gapped, T* dense) {
  *dense = *gapped;
}
template <class T>
void copyOne(T* gapped, const T* dense) {
  *gapped = *dense;
}

void byIncrement(long n, auto* gapped, long increment, auto* dense, int flag) {
  if (flag == 1) n = static_cast<int>(n), increment = static_cast<int>(increment);
  for (long i = 0; i < n; ++i) copyOne(gapped + i * increment, dense + i);
}

template <class Integer>
void toPlaces(long n, auto* gapped, const Integer* places, auto* dense) {
  for (long i = 0; i < n; ++i) copyOne(gapped + places[i], dense + i);
}
void byIndex(long n, auto* gapped, const void* places, auto* dense, int flag) {
  if (flag == 1)
    toPlaces(static_cast<int>(n), gapped, static_cast<const int*>(places), dense);
  else
    toPlaces(n, gapped, static_cast<const long*>(places), dense);
}

// The chosen places are listed first: a branch for each element would often be guessed wrong.
template <class Integer>
void toChosen(long n, auto* gapped, const Integer* mask, auto* dense) {
  constexpr long most = 256;
  int chosen[most];
  for (; n > 0; n -= most, gapped += most, mask += most) {
    int count = 0;
    for (int i = 0; i < std::min(n, most); ++i) {
      chosen[count] = i;
      count += mask[i] != 0;
    }
    toPlaces(count, gapped, chosen, dense);
    dense += count;
  }
}
void byMask(long n, auto* gapped, const void* mask, auto* dense, int flag) {
  if (flag == 1)
    toChosen(static_cast<int>(n), gapped, static_cast<const int*>(mask), dense);
  else
    toChosen(n, gapped, static_cast<const long*>(mask), dense);
}

template <class T>
struct Packing {
  static void packI(long n, const T* a, long inca, T* y, int flag) { byIncrement(n, a, inca, y, flag); }
  static void packV(long n, const T* a, const void* ia, T* y, int flag) { byIndex(n, a, ia, y, flag); }
  static void packM(long n, const T* a, const void* ma, T* y, int flag) { byMask(n, a, ma, y, flag); }
  static void unpackI(long n, const T* a, T* y, long incy, int flag) { byIncrement(n, y, incy, a, flag); }
  static void unpackV(long n, const T* a, T* y, const void* iy, int flag) { byIndex(n, y, iy, a, flag); }
  static void unpackM(long n, const T* a, T* y, const void* my, int flag) { byMask(n, y, my, a, flag); }
};
using Four = Packing<std::uint32_t>;
using Eight = Packing<std::uint64_t>;
using Sixteen = Packing<Complex<double>>;  // which are copied in one piece

}  // namespace

#define EXPORT_ALL(type, P)                     \
  ARQ_EXPORT_PACKING(type, PackI, P::packI)     \
  ARQ_EXPORT_PACKING(type, PackV, P::packV)     \
  ARQ_EXPORT_PACKING(type, PackM, P::packM)     \
  ARQ_EXPORT_PACKING(type, UnpackI, P::unpackI) \
  ARQ_EXPORT_PACKING(type, UnpackV, P::unpackV) \
  ARQ_EXPORT_PACKING(type, UnpackM, P::unpackM)
EXPORT_ALL(s, Four)
EXPORT_ALL(d, Eight)
EXPORT_ALL(c, Eight)
EXPORT_ALL(z, Sixteen)

}  // namespace vecmath
