// Tables of the tangent around the points pi j / rows of its period.
//
// Near the pole at pi/2 the tangent is the reciprocal of the distance to it and a smooth rest g:
//
//   tan(a + r) = pole / (pi/2 - a - r) + g(r),   pole = 1 for a from pi/4 up to 3 pi/4, otherwise 0
//
// A row holds pi/2 - a in two parts, the pole, and the coefficients of g: the first in two parts, the
// second as a power of two and a rest, the others as they are. Zeros fill it up to whole vectors.
#include <algorithm>
#include <array>
#include <cmath>
#include <map>

#include "tools/tables/emit.hpp"
#include "tools/tables/fit.hpp"

// Rows that were fitted with the rounding of their coefficients in view, without the first coefficient's
// upper part. They stay as they are, since last digits of results depend on them, and serve their mirror
// images too.
// clang-format off
static const std::map<int, std::array<float, 5>> settledFloat = {
  {0, {0, 0, 0, 0x1.5559bap-2, 0}},
  {1, {0x1.1d1a34p-32, 0x1.3bf4p-11, 0x1.92725ap-6, 0x1.563112p-2, 0x1.10ba76p-6}},
  {16, {-0x1.80c2a4p-28, 0x1.5f6198p-3, 0x1.f0ed96p-2, 0x1.2ef00ep-1, 0x1.a1086ep-2}},
  {31, {0x1.f9211ap-26, -0x1.7f296p-4, 0x1.d0aa1ep0, 0x1.2e9ecep1, 0x1.6d8c1p1}},
  {32, {0x1.1b1b08p-27, -0x1.f02f62p-4, -0x1.068bd6p-4, 0x1.3bfb58p-5, -0x1.a59edep-7}},
  {48, {-0x1.145506p-28, 0x1.807f44p-4, -0x1.c2a12cp-6, 0x1.a4c8e4p-6, -0x1.3424ep-8}},
  {63, {0x1.c4a35cp-32, 0x1.557f72p-4, -0x1.acf8cp-10, 0x1.6c994ap-6, -0x1.9bd102p-10}},
  {64, {0, 0x1.555556p-4, 0, 0x1.6bc516p-6, 0}},
  {96, {0x1.82p-41, -0x1p-25, -0x1p1, 0x1.556f9p1, -0x1.aac3b6p1}},
};
static const std::map<int, std::array<double, 8>> settledDouble = {
  {0, {0, 0, 0, 0x1.5555555555559p-2, 0, 0x1.1111110fe825dp-3, 0, 0x1.ba1eec0271523p-5}},
  {1, {-0x1.a268eb2c67108p-62, 0x1.3bdbead8cf8p-13, 0x1.923461ae96d62p-7, 0x1.5589fb822d5eep-2, 0x1.0c326dcdcfcdp-7, 0x1.116a999125b7fp-3, 0x1.300cc26596adap-8, 0x1.b7b6f1de289a8p-5}},
  {64, {0x1.ac07996df1e94p-56, -0x1.f02f6222c71fbp-4, -0x1.068bd68baefc3p-4, 0x1.3c0213e30b2a4p-5, -0x1.a5494a0dd32b3p-7, 0x1.940cd1d8e923ep-8, -0x1.3cc1be5088783p-9, 0x1.fa4a6a27659eep-12}},
  {127, {-0x1.31ad41335b3d2p-63, 0x1.555fdc752e0b2p-4, -0x1.acf3df3195d3p-11, 0x1.6c241fe6b7d5fp-6, -0x1.105dd68706fd9p-13, 0x1.157ccaee0e30bp-9, -0x1.320e95c86aab5p-16, 0x1.6cc59ff7e57f3p-12}},
  {128, {0, 0x1.5555555555555p-4, 0, 0x1.6c16c16c4a87ep-6, 0, 0x1.15658c88fb22bp-9, 0, 0x1.5feb9dabeddc8p-11}},
  {192, {0x1.492b176df05p-63, 0, -0x1.000000000010ap1, 0x1.5555555555614p1, -0x1.aaaaaa890ef4dp1, 0x1.1111110018c73p2, -0x1.5b108fb920a0bp2, 0x1.ba285d6669571p2}},
  {255, {0x1.a268eb3bb9b7ap-62, 0x1.3bdbead8cf8p-13, -0x1.923461ae96d62p-7, 0x1.5589fb822d5eep-2, -0x1.0c326dcdcfcd2p-7, 0x1.116a999125b8ap-3, -0x1.300cc26580304p-8, 0x1.b7b6f1dcf22d1p-5}},
};
// clang-format on

template <class T, int degree, int columns>
static void tangent(const char* name, int rows, const std::map<int, std::array<T, degree + 1>>& settled) {
  table<T, columns>(name, rows, [&](int j, T(&row)[columns]) {
    const bool middle = j == rows / 2, pole = j >= rows / 4 && j < rows - rows / 4;
    const Real angle = Real::pi() * j / rows, distance = middle ? Real(0) : Real::pi() / 2 - angle;
    const auto smooth = [&](const Real& r) {
      return pole ? tan(angle + r) - 1 / (distance - r) : tan(angle + r);
    };
    const Real width = Real::pi() / (2 * rows);
    const auto c = fit(degree, -width, width, 0, 1, smooth);

    std::fill(row, row + columns, 0);
    row[0] = distance.to<T>();
    row[1] = (distance - row[0]).template to<T>();
    row[2] = pole;
    if (!middle && j != 0) row[3] = smooth(0).template to<T>();
    const Real slope = middle ? Real(1) / 3 : c[1];  // a point of the fit lies on the pole there
    row[5] = std::ldexp(1, std::ilogb((slope / 0.75).toDouble()));

    const bool mirrored = !settled.count(j) && j != rows / 4 && j != rows - rows / 4;
    const auto found = settled.find(mirrored ? rows - j : j);
    for (int k = 0; k <= degree; ++k) {
      T& coefficient = row[k == 0 ? 4 : 5 + k];
      if (found == settled.end())
        coefficient = (k > 1 ? c[k] : c[k] - row[3 + 2 * k]).template to<T>();
      else
        coefficient = mirrored && k % 2 == 0 ? -found->second[k] : found->second[k];
    }
  });
}

int main() {
  head();
  tangent<float, 4, 12>("tangentFloat", 128, settledFloat);
  tangent<double, 7, 14>("tangentDouble", 256, settledDouble);
}
