// A stream for the length of a test, with its draws as vectors.
#pragma once
#include <gtest/gtest.h>

#include <initializer_list>
#include <vector>

#include "tests/support/registers.hpp"
#include "zyn_rng.h"

// Owns one library stream and deletes it at the end of its scope, whether it was created from an
// id and seeds, copied, or taken over as a raw handle. The drawing methods are const but work on
// the stream behind the handle, so the order of calls matters. Each draw must return status 0 and
// leave the vector registers clean.
class Stream {
 public:
  explicit Stream(int id, std::initializer_list<std::uint32_t> seeds = {})
      : Stream(id, std::vector<std::uint32_t>(seeds)) {}
  Stream(int id, const std::vector<std::uint32_t>& seeds) {
    EXPECT_EQ(__eboNewStreamEx(&stream_, id, static_cast<int>(seeds.size()), seeds.data()), 0);
  }
  // Takes ownership, so the caller must not delete the stream.
  explicit Stream(StreamHeader* stream) : stream_(stream) {}
  // The library makes a second stream; sharing the pointer would delete it twice.
  Stream(const Stream& other) { EXPECT_EQ(__eboCopyStream(&stream_, other.stream_), 0); }
  ~Stream() {
    if (stream_) __eboDeleteStream(&stream_);
  }
  Stream& operator=(const Stream&) = delete;
  operator StreamHeader*() const { return stream_; }

  std::vector<double> doubles(int n, double a = 0, double b = 1) const {
    std::vector<double> r(n);
    EXPECT_EQ(cleanly([&] { return _ebodRngUniform(0, stream_, n, r.data(), a, b); }), 0);
    return r;
  }
  std::vector<float> floats(int n, float a = 0, float b = 1) const {
    std::vector<float> r(n);
    EXPECT_EQ(cleanly([&] { return _ebosRngUniform(0, stream_, n, r.data(), a, b); }), 0);
    return r;
  }
  // The generator's integers, as many 32-bit words each as it makes.
  std::vector<std::uint32_t> words(int n) const {
    BrngProperties row;
    EXPECT_EQ(__eboGetBrngProperties(stream_->id, &row), 0);
    // wordSize is in bytes: 10 integers of 8 bytes need 20 words.
    std::vector<std::uint32_t> r(std::size_t(n) * row.wordSize / 4);
    EXPECT_EQ(cleanly([&] { return row.integers(stream_, n, r.data()); }), 0);
    return r;
  }

 private:
  StreamHeader* stream_ = nullptr;
};
