// A program for each width measures the library on vectors of that width.
#include "vecmath/frame/widest.hpp"

namespace vecmath {

int widestVectors() { return VECTOR_BYTES; }

}  // namespace vecmath
