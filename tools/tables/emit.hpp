// How generators print tables: as C++ arrays of exact hexadecimal constants. A generator is one program that
// prints one header to its standard output.
#pragma once
#include <cerrno>  // program_invocation_short_name
#include <cstdio>

#include "tools/real.hpp"

inline void print(double x) { std::printf("%a, ", x); }
inline void print(float x) { std::printf("%af, ", x); }
inline void print(long double x) { std::printf("%LaL, ", x); }
inline void print(std::uint32_t x) { std::printf("0x%xu, ", x); }
inline void print(std::uint64_t x) { std::printf("0x%lxu, ", x); }
template <class T>
constexpr const char* typeName = std::is_same_v<T, float>           ? "float"
                                 : std::is_same_v<T, double>        ? "double"
                                 : std::is_same_v<T, long double>   ? "long double"
                                 : std::is_same_v<T, std::uint32_t> ? "std::uint32_t"
                                                                    : "std::uint64_t";

// table<double, 2>("expRows", 64, [](int i, double (&row)[2]) {...}) prints expRows[64][2], a row at a
// time. With `columns` of 1 the table is flat. Each table stands in an inline namespace named after its
// generator: two headers may use one name, and the linker would take one table for the other.
template <class T, int columns, class F>
void table(const char* name, int rows, F fill) {
  std::printf("inline namespace %s {\n", program_invocation_short_name);
  std::printf("alignas(64) inline constexpr %s %s[%d]", typeName<T>, name, rows);
  if (columns > 1) std::printf("[%d]", columns);
  std::printf(" = {\n");
  for (int i = 0; i < rows; ++i) {
    T row[columns];
    fill(i, row);
    std::printf(columns > 1 ? "  {" : "  ");
    for (const T x : row) print(x);
    std::printf(columns > 1 ? "},\n" : "\n");
  }
  std::printf("};\n}\n");
}
inline void head() {
  std::printf("// Made by a generator in tools/tables.\n#pragma once\n#include <cstdint>\n");
}
