// Complex functions beside those of std::complex, which take one number at a time
#include <cmath>
#include <complex>
#include <random>

#include "bench/vecmath/peers.hpp"
#include "zyn_vecmath.h"

namespace {

// The same numbers as the peers have them
template <class A>
struct Standard {
  using Type = A;
};
template <>
struct Standard<zyn_complex8> {
  using Type = std::complex<float>;
};
template <>
struct Standard<zyn_complex16> {
  using Type = std::complex<double>;
};
// Copies the numbers into a vector of the type the peers work on. The cast relies on the library's
// complex types having the layout of std::complex, the real part before the imaginary one. Real
// numbers keep their type and are only copied.
template <class A>
auto standard(const std::vector<A>& x) {
  const auto* first = reinterpret_cast<const typename Standard<A>::Type*>(x.data());
  return std::vector(first, first + x.size());
}

// Parts from -3 to 3. They are random: products of evenly spread ones cancel too often.
template <class A>
std::vector<A> numbers(int n, int seed = 1) {
  // The same seed gives the same numbers. Functions of two arguments take seeds 1 and 2, as equal
  // operands would make every difference 0 and every quotient 1.
  std::mt19937 random(seed);
  std::uniform_real_distribution<double> part(-3, 3);
  std::vector<A> x(n);
  for (A& v : x) {
    if constexpr (std::is_floating_point_v<A>)
      v = part(random);
    else
      v.re = part(random), v.im = part(random);
  }
  return x;
}

// The kernels of a dispatch table, each once
template <class Kernel>
void compareKernels(const std::string& type, Kernel* const (&table)[3], int n, auto ours, auto theirs) {
  // The peer is the same at every accuracy, so the lines for one function differ only in the
  // kernel.
  const auto compare = [&](const char* accuracy, Kernel* kernel) {
    bench::compare(type + accuracy + std::to_string(n), n, [&] { ours(kernel); }, {{"std::complex", theirs}});
  };
  // The table holds LA, HA and EP in this order. Where one kernel serves two levels it is not
  // timed again: LA is left out if it is HA's kernel, and EP if it is LA's. With three equal
  // entries only the HA line appears.
  if (table[0] != table[1]) compare(" LA, ", table[0]);
  compare(" HA, ", table[1]);
  if (table[2] != table[0]) compare(" EP, ", table[2]);
}

// For functions of one argument. The types of argument and result are deduced from the table and
// may differ: Abs turns complex numbers into real ones, and CIS does the opposite.
template <class A, class R>
void compareFunction(const std::string& type, void (*(&table)[3])(int, const A*, R*), int n, auto peer) {
  const std::vector<A> a = numbers<A>(n);
  const auto z = standard(a);
  std::vector<R> r(n);
  // The peer writes to a vector of its own, in its own type, so the two sides do not share
  // results.
  auto s = standard(r);
  const auto theirs = [&] {
    for (int i = 0; i < n; ++i) s[i] = peer(z[i]);
    bench::keep(s.data());
  };
  compareKernels(
      type, table, n, [&](auto kernel) { kernel(n, a.data(), r.data()); }, theirs);
}
// For functions of two arguments, chosen by the signature of the table's kernels. Here both
// arguments and the result have one type.
template <class C>
void compareFunction(const std::string& type, void (*(&table)[3])(int, const C*, const C*, C*), int n,
                     auto peer) {
  const std::vector<C> a = numbers<C>(n), b = numbers<C>(n, 2);
  const auto z = standard(a), w = standard(b);
  std::vector<C> r(n);
  auto s = standard(r);
  const auto theirs = [&] {
    for (int i = 0; i < n; ++i) s[i] = peer(z[i], w[i]);
    bench::keep(s.data());
  };
  compareKernels(
      type, table, n, [&](auto kernel) { kernel(n, a.data(), b.data(), r.data()); }, theirs);
}

// One function of doubles with the given numbers for its first argument
void compareNumbers(const std::string& what, void (*ours)(int, const zyn_complex16*, zyn_complex16*),
                    auto peer, const std::vector<zyn_complex16>& a) {
  // The length follows from the given numbers, and the entry point is called directly instead of a
  // kernel from a table.
  const int n = static_cast<int>(a.size());
  std::vector<zyn_complex16> r(n);
  const auto z = standard(a);
  auto s = standard(r);
  const auto theirs = [&] {
    for (int i = 0; i < n; ++i) s[i] = peer(z[i]);
    bench::keep(s.data());
  };
  bench::compare(what, n, [&] { ours(n, a.data(), r.data()); }, {{"std::complex", theirs}});
}
// The form for two arguments; the type of ours selects it. Only the first argument is given.
void compareNumbers(const std::string& what,
                    void (*ours)(int, const zyn_complex16*, const zyn_complex16*, zyn_complex16*), auto peer,
                    const std::vector<zyn_complex16>& a) {
  const int n = static_cast<int>(a.size());
  // The second argument is always ordinary, with parts from -3 to 3. So a product of a huge number
  // and this one stays within range.
  std::vector<zyn_complex16> b = numbers<zyn_complex16>(n, 2), r(n);
  const auto z = standard(a), w = standard(b);
  auto s = standard(r);
  const auto theirs = [&] {
    for (int i = 0; i < n; ++i) s[i] = peer(z[i], w[i]);
    bench::keep(s.data());
  };
  bench::compare(what, n, [&] { ours(n, a.data(), b.data(), r.data()); }, {{"std::complex", theirs}});
}

// Ordinary numbers, of which one in eight is another one
void compareMixed(const char* what, void (*ours)(int, const zyn_complex16*, zyn_complex16*), auto peer,
                  zyn_complex16 other) {
  std::vector<zyn_complex16> a = numbers<zyn_complex16>(1000);
  // Places 0, 8, 16 and so on, 125 of 1000. Spread like this, the special numbers keep turning up
  // among ordinary ones instead of forming one block that is dealt with at once.
  for (std::size_t i = 0; i < a.size(); i += 8) a[i] = other;
  compareNumbers(what, ours, peer, a);
}

// Ordinary, tiny and huge numbers side by side: the tails of wave packets are tiny, and the steps of
// complex-step derivatives.
void compareSizes(const std::string& function, auto ours, auto peer) {
  // The factors are chosen so that squares leave the range of double: a part of 2e200 has the
  // square 4e400, which overflows, and one of 2e-200 has 4e-400, which becomes zero. In "steps"
  // only the imaginary part is tiny.
  const struct {
    const char* name;
    double re, im;  // what both parts are multiplied by
  } sizes[] = {
      {", ordinary", 1, 1}, {", tiny", 1e-200, 1e-200}, {", steps", 1, 1e-200}, {", huge", 1e200, 1e200}};
  for (const auto& [name, re, im] : sizes) {
    std::vector<zyn_complex16> a = numbers<zyn_complex16>(1000);
    // Each size starts from the same random numbers, so only the scale differs between the lines.
    for (zyn_complex16& z : a) z.re *= re, z.im *= im;
    compareNumbers(function + name, ours, peer, a);
  }
}

}  // namespace

// Pastes the name into those of two dispatch tables, c for float and z for double. The peer must
// be a generic lambda, since it is called with both types.
#define COMPARE(function, n, ...)                                              \
  compareFunction("float", zyn_arq_kernel_c##function##_ttab, n, __VA_ARGS__); \
  compareFunction("double", zyn_arq_kernel_z##function##_ttab, n, __VA_ARGS__);
#define ELEMENTARY(function, ...) \
  BENCH(Complex##function) { COMPARE(function, 1000, __VA_ARGS__) }
// Those that long vectors keep waiting for memory
#define ARITHMETIC(function, ...)         \
  BENCH(Complex##function) {              \
    for (const int n : {1000, 1000000}) { \
      COMPARE(function, n, __VA_ARGS__)   \
    }                                     \
  }

// The peers are lambdas because the names of overloaded functions such as std::conj cannot be
// passed as they are. At a million numbers an array of double complex takes 16 MB, against 16 kB
// at a thousand.
ARITHMETIC(Add, [](auto a, auto b) { return a + b; })
ARITHMETIC(Sub, [](auto a, auto b) { return a - b; })
ARITHMETIC(Conj, [](auto z) { return std::conj(z); })
ARITHMETIC(Mul, [](auto a, auto b) { return a * b; })
ARITHMETIC(MulByConj, [](auto a, auto b) { return a * std::conj(b); })
ARITHMETIC(Div, [](auto a, auto b) { return a / b; })

ELEMENTARY(Abs, [](auto z) { return std::abs(z); })
ELEMENTARY(Arg, [](auto z) { return std::arg(z); })
ELEMENTARY(CIS, [](auto x) { return std::polar(decltype(x){1}, x); })
ELEMENTARY(Sqrt, [](auto z) { return std::sqrt(z); })
ELEMENTARY(Exp, [](auto z) { return std::exp(z); })
ELEMENTARY(Ln, [](auto z) { return std::log(z); })
ELEMENTARY(Log10, [](auto z) { return std::log10(z); })
ELEMENTARY(Pow, [](auto a, auto b) { return std::pow(a, b); })
ELEMENTARY(Sin, [](auto z) { return std::sin(z); })
ELEMENTARY(Cos, [](auto z) { return std::cos(z); })
ELEMENTARY(Tan, [](auto z) { return std::tan(z); })
ELEMENTARY(Sinh, [](auto z) { return std::sinh(z); })
ELEMENTARY(Cosh, [](auto z) { return std::cosh(z); })
ELEMENTARY(Tanh, [](auto z) { return std::tanh(z); })
ELEMENTARY(Asin, [](auto z) { return std::asin(z); })
ELEMENTARY(Acos, [](auto z) { return std::acos(z); })
ELEMENTARY(Atan, [](auto z) { return std::atan(z); })
ELEMENTARY(Asinh, [](auto z) { return std::asinh(z); })
ELEMENTARY(Acosh, [](auto z) { return std::acosh(z); })
ELEMENTARY(Atanh, [](auto z) { return std::atanh(z); })

BENCH(ComplexMixed) {
  const auto exp = [](auto z) { return std::exp(z); };
  const auto log = [](auto z) { return std::log(z); };
  const auto cosh = [](auto z) { return std::cosh(z); };
  // A phase of 1e6 is about 159000 turns, which must be taken off before the sine and cosine can
  // be computed.
  compareMixed("Exp, phases of many turns", _arqzExp, exp, {1, 1e6});
  // The exponential of -1000 is below the smallest double, so both parts of the result become
  // zero.
  compareMixed("Exp, results of zero", _arqzExp, exp, {-1000, 1});
  compareMixed("Exp, NaNs", _arqzExp, exp, {NAN, NAN});
  // The logarithm of zero has an infinite real part.
  compareMixed("Ln, zeros", _arqzLn, log, {0, 0});
  // The results are near 1e306, close to the largest double, about 1.8e308, but do not overflow.
  compareMixed("Cosh, large numbers", _arqzCosh, cosh, {705, 1});
}

// The type of each library function selects the form of compareNumbers for one or two arguments.
// For Mul, Div and Pow the scaled numbers are the first operand: the dividend and the base.
BENCH(ComplexSizes) {
  compareSizes("Mul", _arqzMul, [](auto a, auto b) { return a * b; });
  compareSizes("Div", _arqzDiv, [](auto a, auto b) { return a / b; });
  compareSizes("Pow", _arqzPow, [](auto a, auto b) { return std::pow(a, b); });
  compareSizes("Sqrt", _arqzSqrt, [](auto z) { return std::sqrt(z); });
  compareSizes("Ln", _arqzLn, [](auto z) { return std::log(z); });
  compareSizes("Asin", _arqzAsin, [](auto z) { return std::asin(z); });
  compareSizes("Acosh", _arqzAcosh, [](auto z) { return std::acosh(z); });
  compareSizes("Atan", _arqzAtan, [](auto z) { return std::atan(z); });
  compareSizes("Tanh", _arqzTanh, [](auto z) { return std::tanh(z); });
}
