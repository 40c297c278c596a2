// Packing and unpacking with both widths of integers
#include <gtest/gtest.h>

#include <cstring>
#include <random>
#include <vector>

#include "zyn_vecmath.h"

namespace {

// Elements with bits of every kind, signalling NaNs among them
template <class T>
std::vector<T> anyElements(int n) {
  std::mt19937_64 random(1);
  std::vector<T> x(n);
  auto* bytes = reinterpret_cast<unsigned char*>(x.data());
  // About a third of the bytes are 0xFF, which makes exponents of all ones, and so NaNs, far more
  // frequent than even random bits would.
  for (std::size_t i = 0; i < n * sizeof(T); ++i) bytes[i] = random() % 3 == 0 ? 0xFF : random();
  return x;
}
template <class T>
bool same(const T& a, const T& b) {
  // Bytes are compared because a NaN is not equal to itself, and a changed payload has to count as
  // a difference.
  return std::memcmp(&a, &b, sizeof a) == 0;
}

// The six functions of a type, by their kernels: `Integer` is what they take where `flag` says so.
template <class Integer, class T>
void check(auto packI, auto packV, auto packM, auto unpackI, auto unpackV, auto unpackM, int flag) {
  constexpr int n = 1000;
  // marks holds zeros and shows afterwards which elements were left unwritten.
  const std::vector<T> gapped = anyElements<T>(3 * n), marks(3 * n);
  std::vector<Integer> place(n), mask(n);
  std::mt19937 random(2);
  for (int i = 0; i < n; ++i) {
    // 7 and 1000 have no common factor, so the places are -500 to 499 without repeats, and no two
    // elements are unpacked to one place. i = 1 gives 7 - 500 = -493; counted from element n, the
    // places stay inside the 3 * n elements.
    place[i] = (i * 7) % n - n / 2;
    // About half of the mask is 0. The rest has a single random bit set, which may be the highest,
    // so looking at a part of the integer would not be enough.
    mask[i] = random() % 2 == 0 ? 0 : Integer{1} << (random() % (8 * sizeof(Integer)));
  }
  // What lies above 32 bits counts only in the wide form.
  const long count = flag == 1 ? n | 1l << 40 : n;

  std::vector<T> dense = marks;
  // Reads elements 2000, 1998 and so on down to 2. With flag 1 count has bit 40 set as well and
  // must still mean 1000.
  packI[0](count, &gapped[2 * n], -2, dense.data(), flag);
  for (int i = 0; i < n; ++i) ASSERT_TRUE(same(dense[i], gapped[2 * n - 2 * i])) << i;
  packV[1](count, &gapped[n], place.data(), dense.data(), flag);
  for (int i = 0; i < n; ++i) ASSERT_TRUE(same(dense[i], gapped[n + place[i]])) << i;
  // Back to zeros, so that the element after the last chosen one can show that packing stops
  // there.
  dense = marks;
  packM[2](count, gapped.data(), mask.data(), dense.data(), flag);
  int chosen = 0;
  for (int i = 0; i < n; ++i)
    if (mask[i] != 0) {
      ASSERT_TRUE(same(dense[chosen++], gapped[i])) << i;
    }
  EXPECT_TRUE(same(dense[chosen], marks[0]));

  std::vector<T> back = marks;
  unpackI[0](count, gapped.data(), back.data(), 3, flag);
  for (int i = 0; i < 3 * n; ++i) ASSERT_TRUE(same(back[i], i % 3 == 0 ? gapped[i / 3] : marks[0])) << i;
  unpackV[1](count, gapped.data(), &back[n], place.data(), flag);
  for (int i = 0; i < n; ++i) ASSERT_TRUE(same(back[n + place[i]], gapped[i])) << i;
  back = marks;
  unpackM[2](count, gapped.data(), back.data(), mask.data(), flag);
  chosen = 0;
  for (int i = 0; i < n; ++i) ASSERT_TRUE(same(back[i], mask[i] != 0 ? gapped[chosen++] : marks[0])) << i;

  // In place, since no element is written before it is read
  std::vector<T> both = gapped;
  packI[0](n, both.data(), 3, both.data(), flag);
  for (int i = 0; i < n; ++i) ASSERT_TRUE(same(both[i], gapped[3 * i])) << i;
  both = gapped;
  packM[0](n, both.data(), mask.data(), both.data(), flag);
  chosen = 0;
  for (int i = 0; i < n; ++i)
    if (mask[i] != 0) {
      ASSERT_TRUE(same(both[chosen++], gapped[i])) << i;
    }

  // A count of 0 or less must write nothing, which the null destination would reveal.
  packI[0](0, gapped.data(), 1, static_cast<T*>(nullptr), flag);
  packM[0](-5, gapped.data(), mask.data(), static_cast<T*>(nullptr), flag);
}

// The order has to match the parameters of check.
#define KERNELS(type)                                                                                      \
  zyn_arq_kernel_##type##PackI_ttab, zyn_arq_kernel_##type##PackV_ttab, zyn_arq_kernel_##type##PackM_ttab, \
      zyn_arq_kernel_##type##UnpackI_ttab, zyn_arq_kernel_##type##UnpackV_ttab,                            \
      zyn_arq_kernel_##type##UnpackM_ttab
// int goes with flag 1; long is tried with 0, 2 and -1, which must mean the wide form alike.
TEST(Packing, EveryTypeAndBothWidthsOfIntegers) {
  check<int, float>(KERNELS(s), 1);
  check<long, float>(KERNELS(s), 0);
  check<int, double>(KERNELS(d), 1);
  check<long, double>(KERNELS(d), 2);
  check<int, zyn_complex8>(KERNELS(c), 1);
  check<long, zyn_complex8>(KERNELS(c), -1);
  check<int, zyn_complex16>(KERNELS(z), 1);
  check<long, zyn_complex16>(KERNELS(z), 0);
}

TEST(Packing, EntriesTakeIntegersOf32Bits) {
  const double a[] = {1, 2, 3, 4};
  // A mask chooses by being nonzero, so 5 and -1 pick 2 and 4 out of a, and the rest of y keeps
  // its 7s.
  const int chosen[] = {0, 5, 0, -1}, places[] = {2, 0};
  double y[4] = {7, 7, 7, 7};
  _arqdPackM(4, a, chosen, y);
  EXPECT_EQ((std::vector(y, y + 4)), (std::vector<double>{2, 4, 7, 7}));
  _arqdPackV_26(2, a, places, y);
  EXPECT_EQ((std::vector(y, y + 4)), (std::vector<double>{3, 1, 7, 7}));
  // With an increment of 0 three elements go to y[0], and the last of them, 3, remains.
  _arqdUnpackI_50(3, a, y, 0);
  EXPECT_EQ(y[0], 3);
}

}  // namespace
