// Tables of the hyperbolic functions. Rows that are known are taken as they are, the others fitted.
#include <algorithm>
#include <array>
#include <map>

#include "tools/tables/emit.hpp"
#include "tools/tables/fit.hpp"

static Real cosh(const Real& x) { return Real::call(mpfr_cosh, x); }
static Real sinh(const Real& x) { return Real::call(mpfr_sinh, x); }
static Real tanh(const Real& x) { return Real::call(mpfr_tanh, x); }

template <class T, int columns>
using Known = std::map<int, std::array<T, columns>>;
template <class T, int columns, class F>
static void table(const char* name, int rows, const Known<T, columns>& known, F fill) {
  table<T, columns>(name, rows, [&](int j, T(&row)[columns]) {
    if (const auto found = known.find(j); found != known.end())
      std::copy(found->second.begin(), found->second.end(), row);
    else
      fill(j, row);
  });
}

// f around j ln 2 / 16 by cubics whose first coefficient is what twice the third lacks, up to row `less`
// those of f(x) - x
template <class F>
static void cubics(const char* name, const Known<float, 4>& known, int less, F f) {
  table<float, 4>(name, 256, known, [&](int j, float(&row)[4]) {
    const Real step = Real::ln2() / 16, at = step * j;
    const auto c = fit(3, at - step / 2, at + step / 2, at, 1,
                       [&](const Real& x) { return j < less ? f(x) - x : f(x); });
    for (int k = 1; k < 4; ++k) row[k] = c[k].toFloat();
    row[0] = (j < less ? c[0] : c[0] - 2 * Real(row[2])).toFloat();
  });
}

// tanh by polynomials in x between floats whose bits grow by `step`, from `base` on
template <int columns>
static void tanhOfFloats(const char* name, int rows, const Known<double, columns>& known, int degree,
                         std::uint32_t base, std::uint32_t step) {
  const auto limit = [=](int k) { return Real(std::bit_cast<float>(base + k * step)); };
  table<double, columns>(name, rows, known, [&](int k, double(&row)[columns]) {
    const auto c = fit(degree, limit(k), limit(k + 1), 0, 1, tanh);
    std::fill(row, row + columns, 0);
    for (int i = 0; i <= degree; ++i) row[i] = c[i].toDouble();
  });
}

int main() {
  head();
  const auto power = [](int j, int steps) { return exp2(Real(j) / steps) / 2; };

  cubics("coshCubics",
         {{0, {0x1.99ffd8p-15f, 0x1.c6b542p-24f, 0x1.fff998p-2f, 0x1.d93306p-10f}},
          {1, {-0x1.480946p-15f, 0x1.63009cp-5f, 0x1.004012p-1f, 0x1.d93c46p-8f}},
          {16, {-0x1.9a0314p-15f, 0x1.8p-1f, 0x1.400334p-1f, 0x1.0001p-3f}},
          {240, {-0x1.480076p-1f, 0x1p14f, 0x1.00029p13f, 0x1.55556ap11f}},
          {255, {-0x1.39f742p0f, 0x1.ea4afap14f, 0x1.ea4fe2p13f, 0x1.46e432p12f}}},
         0, cosh);
  cubics("sinhCubics",
         {{0, {0, 0x1.00a85cp-45f, -0x1.82407cp-36f, 0x1.55565cp-3f}},
          {1, {0x1.c6bb6cp-17f, 0x1.ec10c4p-11f, 0x1.630354p-6f, 0x1.559ab4p-3f}},
          {31, {0x1.c44cecp-2f, 0x1.0bb5acp0f, 0x1.c8e156p-1f, 0x1.5cf992p-2f}},
          {32, {-0x1.33825p-14f, 0x1.1p1f, 0x1.e004cep-1f, 0x1.6aac16p-2f}},
          {240, {-0x1.480476p-1f, 0x1p14f, 0x1.00029p13f, 0x1.5557eap11f}},
          {255, {-0x1.39f84ep0f, 0x1.ea4afap14f, 0x1.ea4fe2p13f, 0x1.46e4dap12f}}},
         32, sinh);

  // Halves of 2^(j/N) and 2^(-j/N), with rests or as a difference
  table<double, 2>("coshPowers", 256, [&](int j, double(&row)[2]) {
    row[0] = power(j, 256).toDouble();
    row[1] = power(-j, 256).toDouble();
  });
  table<double, 4>("coshPowersInParts", 128, [&](int j, double(&row)[4]) {
    row[0] = power(j, 128).toDouble();
    row[1] = (power(j, 128) - row[0]).toDouble();
    row[2] = power(-j, 128).toDouble();
    row[3] = 0;
  });
  table<double, 2>("sinhPowers", 128, [&](int j, double(&row)[2]) {
    row[0] = (power(j, 128) - power(-j, 128)).toDouble();
    row[1] = power(-j, 128).toDouble();
  });
  table<double, 4>("sinhPowersInParts", 16, [&](int j, double(&row)[4]) {
    row[0] = power(j, 16).toDouble();
    row[1] = (power(j, 16) - row[0]).toDouble();
    row[2] = power(-j, 16).toDouble();
    row[3] = (power(-j, 16) - row[2]).toDouble();
  });

  tanhOfFloats<4>(
      "tanhFloat", 134,
      {{0, {0, 1.0000000080972835, -3.8282289125186144e-06, -0.33309708258468135}},
       {1, {-1.8473839563304073e-08, 1.0000021512359671, -8.9060316132629438e-05, -0.33195076126442213}},
       {64, {-0.0095551962301900824, 1.0753981257948841, -0.21441940992357175, -0.099374856036331352}},
       {128, {0.99977006049919159, 8.1754506267987145e-05, -9.7271220572267476e-06, 3.871371052824003e-07}},
       {132, {0.99998998351648494, 2.9174104711285036e-06, -2.8394934003075231e-07, 9.2331927454019049e-09}},
       {133, {1, 0, 0, 0}}},
      3, 0x3CF80000, 0x80000);
  tanhOfFloats<8>(
      "tanhFloatHA", 27,
      {{0,
        {0, 1.0000000000965834, -5.5761989111658212e-08, -0.33332811536435064, -0.00017871682066632896,
         0.13610485446766843, -0.019881317678173079, 0}},
       {1,
        {-4.4990638966813576e-08, 1.0000022764794505, -4.9440622833826527e-05, -0.33273516453609925,
         -0.0043636811335905799, 0.15260884063885347, -0.048187338227744583, 0}},
       {13,
        {0.010129890425879345, 0.91979929744439415, 0.27090066831866394, -0.83506904327505127,
         0.53405197356917644, -0.15668473304807845, 0.018466102503395459, 0}},
       {25,
        {0.99758203214635166, 0.0015078285922746656, -0.0003930435469050952, 5.4795559491202845e-05,
         -4.307563496220413e-06, 1.809828683198534e-07, -3.1741788757216728e-09, 0}},
       {26, {1, 0, 0, 0, 0, 0, 0, 0}}},
      6, 0x3DE00000, 0x200000);

  // The rest of tanh at the centre, the coefficients, and minus the centre
  table<double, 14>(
      "tanhDouble", 60,
      {{0,
        {0, 0, 1, -2.2641324065961031e-14, -0.33333333332733495, -6.1657913857114935e-10, 0.13333336553530611,
         -9.6680215638798597e-07, -0.053950559160515929, -0.00020089404395508289, 0.023253339490596985,
         -0.0053200028115862903, 0, 0}},
       {1,
        {1.2486633753371638e-18, 0.13203707039220292, 0.98256621204224448, -0.12973516410442201,
         -0.31039221968554859, 0.084228334061286894, 0.11417761546709672, -0.046034792851159481,
         -0.040958016017993704, 0.022899219705835677, 0.014030516357845817, -0.01071246110873285, -0.1328125,
         0}},
       {24,
        {1.5122912151425781e-17, 0.74815447032973537, 0.44026488852563311, -0.32938614447967501,
         0.099676753615267497, 0.035221772688006643, -0.049793247039783585, 0.018192757370372199,
         0.0042700208455590978, -0.0077790686040546788, 0.0031690744807225347, 0.00048174627665165858,
         -0.96875, 0}},
       {57,
        {1.387454417328249e-17, 0.99999999999999656, 6.8556357628647423e-15, -6.8556356079983431e-15,
         4.570381865813342e-15, -2.2851921735717113e-15, 9.1431096613582213e-16, -3.0476684470801038e-16,
         8.6541833718624586e-17, -2.1639435512220305e-17, 5.3426496264944718e-18, -1.066938163384541e-18, -17,
         0}},
       {58,
        {6.1570692644619891e-17, 0.99999999999999978, 3.2094782472250759e-16, -3.2094782471034977e-16,
         2.1396520500284237e-16, -1.0698260284680292e-16, 4.2793269043350788e-17, -1.4264419580749163e-17,
         4.0737000299658215e-18, -1.0184389399752018e-18, 2.3287912461042189e-19, -4.6556039649086543e-20,
         -18.530773732699249, 0}},
       {59, {0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}}},
      [](int k, double(&row)[14]) {
        const auto limit = [](int k) {
          return Real(std::bit_cast<double>((0x3FBE0000ull + k * 0x20000ull) << 32));
        };
        const Real centre = (limit(k) + limit(k + 1)) / 2;
        const auto c = fit(10, limit(k), limit(k + 1), centre, 1, tanh);
        for (int i = 0; i <= 10; ++i) row[i + 1] = c[i].toDouble();
        row[0] = (c[0] - row[1]).toDouble();
        row[12] = -centre.toDouble();
        row[13] = 0;
      });
}
