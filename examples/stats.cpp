// Heights and weights of people, who come in groups: means, deviations and the correlation of all so far, and
// quantiles of the heights without keeping anybody's data.
#include <cmath>
#include <cstdio>
#include <random>

#include "zyn_stats.h"

int main() {
  const int64_t variables = 2, storage = SSStorageColumns, full = SSMatrixFull, one = 1, three = 3;
  int64_t people = 1000;
  double group[1000][2] = {};  // height in cm and weight in kg
  double mean[2], correlation[2][2], weightSums[2] = {0, 0};
  const double orders[] = {0.05, 0.5, 0.95}, error = 0.001;
  double quantiles[2][3];

  SSTask* task = nullptr;
  __ebodSSNewTask(&task, &variables, &people, &storage, group[0], nullptr, nullptr, 1);
  __ebodSSEditTask(task, SSParamWeightSums, weightSums);
  __ebodSSEditCovCor(task, mean, nullptr, nullptr, correlation[0], &full);
  __ebodSSEditStreamQuantiles(task, &three, orders, quantiles[0], &one, &error);

  std::mt19937 random(1);
  std::normal_distribution<double> normal;
  int status = 0;
  for (int groups = 0; groups < 50; ++groups) {
    for (auto& [height, weight] : group) {
      height = 171 + 9 * normal(random);
      weight = 22 * std::pow(height / 100, 2) + 8 * normal(random);
    }
    status |= _ebodSSBasic(task, SSEstimateCorrelation, SSMethodOnePass, nullptr);
    status |= _ebodSSStreamQuantiles(task, 0, SSMethodStreamAbsorb, nullptr);
  }
  people = 0;  // nobody new: only the quantiles
  status |= _ebodSSStreamQuantiles(task, 0, SSMethodStreamQuantiles, nullptr);
  __eboSSDeleteTask(&task);
  if (status != SSStatusOk) return 1;

  std::printf("stats: %.0f people in 50 groups\n", weightSums[0]);
  std::printf("  height %.1f cm, deviation %.1f\n", mean[0], std::sqrt(correlation[0][0]));
  std::printf("  weight %.1f kg, deviation %.1f\n", mean[1], std::sqrt(correlation[1][1]));
  std::printf("  correlation %.2f\n", correlation[0][1]);
  std::printf("  nine of ten are between %.1f and %.1f cm\n", quantiles[0][0], quantiles[0][2]);
}
