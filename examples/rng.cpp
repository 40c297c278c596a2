// Two simulations that share one sequence without overlap, and one that is saved and goes on later.
#include <cstdio>
#include <vector>

#include "zyn_rng.h"

// Pi, from the share of points that fall into the quarter of a circle.
static double estimatePi(StreamHeader* stream, int points) {
  std::vector<double> xy(2 * points);
  _ebodRngUniform(0, stream, 2 * points, xy.data(), 0, 1);
  int inside = 0;
  for (int i = 0; i < points; ++i) inside += xy[2 * i] * xy[2 * i] + xy[2 * i + 1] * xy[2 * i + 1] < 1;
  return 4.0 * inside / points;
}

int main() {
  const int points = 1'000'000;
  const uint32_t seed = 2024, dimensions = 2;
  StreamHeader *first, *second, *quasi, *later;
  __eboNewStreamEx(&first, BrngPhilox4x32x10, 1, &seed);
  __eboCopyStream(&second, first);
  __eboSkipAheadStream(second, 2 * points);  // to where the first will stop
  __eboNewStreamEx(&quasi, BrngSobol, 1, &dimensions);

  std::puts("rng: pi from a million random points");
  std::printf("  first simulation    %.6f\n", estimatePi(first, points));
  std::printf("  second simulation   %.6f\n", estimatePi(second, points));
  std::printf("  quasi-random points %.6f\n", estimatePi(quasi, points));

  std::vector<char> image(__eboGetStreamSize(second));
  __eboSaveStreamM(second, image.data());
  __eboLoadStreamM(&later, image.data());
  std::printf("  saved and loaded    %s\n", estimatePi(second, points) == estimatePi(later, points)
                                                ? "goes on with the same numbers"
                                                : "went astray");
  for (StreamHeader* stream : {first, second, quasi, later}) __eboDeleteStream(&stream);
}
