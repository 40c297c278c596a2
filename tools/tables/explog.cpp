// Tables of the exponentials and logarithms.
#include "tools/tables/emit.hpp"

// 2^(j/count) in two parts
template <class T>
void powers(const char* name, int count) {
  table<T, 2>(name, count, [=](int j, T(&row)[2]) {
    const Real power = exp2(Real(j) / count);
    row[0] = power.to<T>();
    row[1] = (power - row[0]).template to<T>();
  });
}
// 2^(j/count) as one number
template <class T>
void nearestPowers(const char* name, int count) {
  table<T, 1>(name, count, [=](int j, T(&row)[1]) { row[0] = exp2(Real(j) / count).template to<T>(); });
}

int main() {
  head();
  powers<float>("exp2By64Float", 64);
  powers<float>("exp2By128Float", 128);
  powers<double>("exp2By64", 64);
  powers<double>("exp2By128", 128);
  nearestPowers<double>("exp2By128Nearest", 128);
  nearestPowers<double>("exp2By1024", 1024);
  // 2^(j/64) and the rest relative to it
  table<double, 2>("exp2By64Relative", 64, [](int j, double(&row)[2]) {
    const Real power = exp2(Real(j) / 64);
    row[0] = power.toDouble();
    row[1] = ((power - row[0]) / row[0]).toDouble();
  });
}
