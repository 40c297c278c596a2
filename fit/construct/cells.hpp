// Coefficients on their way to the caller: those of a cell stand together, cell after cell. V holds the
// same coefficient of one cell or of neighbouring ones.
#pragma once
#include "fit/common/lanes.hpp"

namespace fit {

// For a single cell: exactly as many numbers are written as coefficients are given, so the next
// cell stays untouched.
template <class T>
void storeCells(T* c, T c0, T c1) {
  c[0] = c0, c[1] = c1;
}
template <class T>
void storeCells(T* c, T c0, T c1, T c2) {
  c[0] = c0, c[1] = c1, c[2] = c2;
}
template <class T>
void storeCells(T* c, T c0, T c1, T c2, T c3) {
  c[0] = c0, c[1] = c1, c[2] = c2, c[3] = c3;
}

// Two neighbouring cells at once. Shuffle indices from the lane count on pick from the second
// vector, here 2 and 3 from c1, so memory receives c0[0] c1[0], then c0[1] c1[1].
inline void storeCells(double* c, F64 c0, F64 c1) {
  store(c, __builtin_shuffle(c0, c1, I64{0, 2}));
  store(c + 2, __builtin_shuffle(c0, c1, I64{1, 3}));
}
inline void storeCells(float* c, F32 c0, F32 c1) {
  store(c, __builtin_shuffle(c0, c1, I32{0, 4, 1, 5}));
  store(c + 4, __builtin_shuffle(c0, c1, I32{2, 6, 3, 7}));
}
inline void storeCells(double* c, F64 c0, F64 c1, F64 c2) {
  store(c, __builtin_shuffle(c0, c1, I64{0, 2}));
  // With three coefficients a cell ends in the middle of a vector: this store closes the first
  // cell with c2[0] and opens the second with c0[1].
  store(c + 2, __builtin_shuffle(c2, c0, I64{0, 3}));
  store(c + 4, __builtin_shuffle(c1, c2, I64{1, 3}));
}
inline void storeCells(float* c, F32 c0, F32 c1, F32 c2) {
  const F32 low = __builtin_shuffle(c0, c1, I32{0, 4, 1, 5}),
            high = __builtin_shuffle(c0, c1, I32{2, 6, 3, 7});
  // Each store joins two pairs, and only the first two lanes of an inner shuffle are used. Memory
  // receives c0[0] c1[0] c2[0] c0[1], then c1[1] c2[1] c0[2] c1[2], then c2[2] c0[3] c1[3] c2[3].
  store(c, __builtin_shuffle(low, __builtin_shuffle(c2, c0, I32{0, 5, 0, 5}), I32{0, 1, 4, 5}));
  store(c + 4, __builtin_shuffle(__builtin_shuffle(c1, c2, I32{1, 5, 1, 5}), high, I32{0, 1, 4, 5}));
  store(c + 8, __builtin_shuffle(__builtin_shuffle(c2, c0, I32{2, 7, 2, 7}),
                                 __builtin_shuffle(c1, c2, I32{3, 7, 3, 7}), I32{0, 1, 4, 5}));
}

// A place for the cell of each lane.
template <class T>
struct Places {
  // Lanes may share a place: inLanes points spare lanes at the last function, whose equal numbers
  // are then written again.
  T* of[lanes<Vector<T>>];
  Places operator+(std::int64_t i) const {
    Places moved = *this;
    for (T*& place : moved.of) place += i;
    return moved;
  }
};
template <class T>
void storeCells(Places<T> c, Vector<T> c0, Vector<T> c1, Vector<T> c2) {
  // Lane by lane, since a cell of three is no whole number of vectors and must not spill into the
  // next one.
  for (int lane = 0; lane < lanes<Vector<T>>; ++lane) storeCells(c.of[lane], c0[lane], c1[lane], c2[lane]);
}
inline void storeCells(Places<double> c, F64 c0, F64 c1, F64 c2, F64 c3) {
  store(c.of[0], __builtin_shuffle(c0, c1, I64{0, 2}));
  store(c.of[0] + 2, __builtin_shuffle(c2, c3, I64{0, 2}));
  store(c.of[1], __builtin_shuffle(c0, c1, I64{1, 3}));
  store(c.of[1] + 2, __builtin_shuffle(c2, c3, I64{1, 3}));
}
// A transpose in two steps: low01 and low23 pair the coefficients of lanes 0 and 1, high01 and
// high23 those of lanes 2 and 3; joining their halves gives one whole cell per lane.
inline void storeCells(Places<float> c, F32 c0, F32 c1, F32 c2, F32 c3) {
  const F32 low01 = __builtin_shuffle(c0, c1, I32{0, 4, 1, 5}),
            high01 = __builtin_shuffle(c0, c1, I32{2, 6, 3, 7});
  const F32 low23 = __builtin_shuffle(c2, c3, I32{0, 4, 1, 5}),
            high23 = __builtin_shuffle(c2, c3, I32{2, 6, 3, 7});
  store(c.of[0], __builtin_shuffle(low01, low23, I32{0, 1, 4, 5}));
  store(c.of[1], __builtin_shuffle(low01, low23, I32{2, 3, 6, 7}));
  store(c.of[2], __builtin_shuffle(high01, high23, I32{0, 1, 4, 5}));
  store(c.of[3], __builtin_shuffle(high01, high23, I32{2, 3, 6, 7}));
}
// Neighbouring cells of one function lie four numbers apart, so they are stored like places of
// separate lanes.
inline void storeCells(double* c, F64 c0, F64 c1, F64 c2, F64 c3) {
  storeCells(Places<double>{c, c + 4}, c0, c1, c2, c3);
}
inline void storeCells(float* c, F32 c0, F32 c1, F32 c2, F32 c3) {
  storeCells(Places<float>{c, c + 4, c + 8, c + 12}, c0, c1, c2, c3);
}

}  // namespace fit
