// The constants of vector functions on 64 bytes are in place before the first call, and in processes that
// fork.
//
// g++ loads many of them only into the lanes that need them. Where no lane does, and nothing has touched that
// page of memory yet, such a load takes 250 cycles and leaves the page as it is: some functions would take 40
// times as long.

extern "C" const char constants64[], constants64End[];  // made by CMakeLists.txt

[[gnu::constructor, gnu::no_sanitize_address]] static void touchConstants() {
  for (const char* page = constants64; page < constants64End; page += 4096) asm volatile("" : : "r"(*page));
}
