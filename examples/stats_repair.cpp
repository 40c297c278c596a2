// Heights and weights of people, some of whom gave their height in metres: outlier detection finds them, and
// simulated heights take the place of theirs.
#include <cmath>
#include <cstdio>
#include <random>
#include <vector>

#include "zyn_stats.h"

// The height of an outlier is marked as missing in the same array that the task was given, so the
// second call works on what the first one found.
int main() {
  const int64_t variables = 2, people = 1000, storage = SSStorageColumns;
  std::mt19937 random(1);
  std::normal_distribution<double> normal;
  struct Person {
    double height, weight;  // in cm and kg
  };
  std::vector<Person> group(people);
  double trueMean = 0, typedMean = 0;
  for (int i = 0; i < people; ++i) {
    // Every twentieth person, from the first, types metres: 171 cm becomes 1.71. That makes 50 of
    // 1000. The weight still follows from the height in cm, so it stays plausible.
    const double height = 171 + 9 * normal(random), typed = i % 20 ? height : height / 100;
    group[i] = {typed, 22 * std::pow(height / 100, 2) + 8 * normal(random)};
    trueMean += height / people;
    typedMean += typed / people;
  }

  SSTask* task = nullptr;
  __ebodSSNewTask(&task, &variables, &people, &storage, &group[0].height, nullptr, nullptr, 1);
  const int64_t three = 3, five = 5;
  const double search[] = {2, 0.05 / people, 0.005};
  std::vector<double> weights(people);
  __ebodSSEditOutDetect(task, &three, search, weights.data());
  int status = _ebodSSOutliersDetection(task, 0, SSMethodOutliersDetection, nullptr);

  int outliers = 0;
  for (int i = 0; i < people; ++i)
    if (weights[i] == 0) {
      group[i].height = -NAN;  // marks a missing value
      ++outliers;
    }
  const int sets = 20;
  const double simulation[] = {0, 0, 0, sets, double(outliers)};
  // One number for each outlier in each set: 50 outliers in 20 sets need 1000.
  std::vector<double> heights(sets * outliers);
  const int64_t size = heights.size();
  __ebodSSEditMissingVals(task, &five, simulation, nullptr, nullptr, nullptr, nullptr, &size, heights.data(),
                          nullptr, nullptr);
  status |= _ebodSSMissingValues(task, 0, SSMethodMissingValues, nullptr);
  // Deleted before the status is looked at, so that the early return leaves no task behind.
  __eboSSDeleteTask(&task);
  if (status != SSStatusOk) return 1;

  // The group now holds the last set. Another set has another mean.
  double others = 0, sum = 0, squares = 0;
  // The heights that were not replaced are the same in every set, so their sum is formed once.
  for (int i = 0; i < people; ++i)
    if (weights[i] != 0) others += group[i].height;
  for (int set = 0; set < sets; ++set) {
    double mean = others / people;
    // The sets lie one after another: with 50 outliers, set 3 begins at entry 150.
    for (int k = 0; k < outliers; ++k) mean += heights[set * outliers + k] / people;
    sum += mean;
    squares += mean * mean;
  }
  // The deviation of the sets' means from each other, as the root of the mean square less the
  // squared mean.
  const double mean = sum / sets, spread = std::sqrt(squares / sets - mean * mean);
  std::printf("stats: %d of %d heights are in metres\n", outliers, int(people));
  std::printf("  mean as typed %.1f cm, repaired %.2f +- %.2f, true %.2f\n", typedMean, mean, spread,
              trueMean);
}
