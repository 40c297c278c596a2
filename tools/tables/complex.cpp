// Tables of the complex functions
#include "tools/tables/emit.hpp"

int main() {
  head();
  const auto parts = [](const Real& x, long double(&row)[2]) {
    row[0] = x.toLongDouble();
    row[1] = (x - row[0]).toLongDouble();
  };
  // Sines of 64 points of the circle and arc tangents of k/64, in extended precision
  table<long double, 2>("extSines", 64, [&](int k, long double(&row)[2]) {
    parts(k % 32 == 0 ? Real(0) : sin(Real(k) * Real::pi() / 32), row);
  });
  table<long double, 2>("extArctangents", 65, [&](int k, long double(&row)[2]) {
    parts(Real::call(mpfr_atan, Real(k) / 64), row);
  });

  // Sine and cosine of 512 points of the circle, each in two parts
  table<double, 4>("complexCircle", 512, [](int k, double(&row)[4]) {
    const Real angle = Real::pi() * k / 256;
    const auto parts = [](bool zero, const Real& x, double* part) {
      part[0] = zero ? 0 : x.grid(26).toDouble();
      part[1] = zero ? 0 : (x - part[0]).toDouble();
    };
    parts(k % 256 == 0, sin(angle), row);
    parts(k % 256 == 128, cos(angle), row + 2);
  });

  // c next to 1 / (1 + k/128), with 10 places after the point, 0, and -ln c in two parts
  table<double, 4>("complexLogarithms", 128, [](int k, double(&row)[4]) {
    const Real c = (Real(1) / (Real(1) + Real(k) / 128)).grid(10), logarithm = -log(c);
    row[0] = c.toDouble();
    row[1] = 0;
    row[2] = logarithm.grid(42).toDouble();
    row[3] = (logarithm - row[2]).toDouble();
  });
  // Directions (x, y) around the half circle with their angles in two parts: (63, k) for k < 64, (k, 63) in
  // row 127 - k, and the same with negative x
  table<double, 4>("complexDirections", 256, [](int row, double(&r)[4]) {
    const int k = row % 128;
    r[0] = k < 64 ? 63 : 127 - k;
    r[1] = k < 64 ? k : 63;
    if (row >= 128) r[0] = -r[0];
    const Real angle = Real::call(mpfr_atan2, Real(r[1]), Real(r[0]));
    r[2] = angle.grid(45).toDouble();
    r[3] = (angle - r[2]).toDouble();
  });
}
