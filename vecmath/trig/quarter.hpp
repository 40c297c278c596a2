// Sine and cosine of a single large double, for the kernels of lowest accuracy: their vector code stops at
// 2^23 or 2^24, and what lies beyond is rare enough to be computed one by one.
#pragma once

// x = quarter * pi/2 + rest + restLow modulo 2 pi, with |rest| <= pi/4, for finite |x| >= 2^17.
struct Quarter {
  int quarter;
  double rest, restLow;
};
Quarter reduceQuarter(double x);

double sineBeyondReach(double x);
double cosineBeyondReach(double x);
void sineCosineBeyondReach(double x, double& sine, double& cosine);
