#include "rng/stream/checks.hpp"

bool stateIsSound(const StreamHeader* stream) {
  // The routine that makes a state tells what it must look like.
  static const struct {
    decltype(BrngProperties::initStream) initStream;
    StateCheck* isSound;
  } checks[] = {
      {__eboBRngMCG31M1InitStream, isSoundMCG31M1},
      {__eboBRngMCG59InitStream, isSoundMCG59},
  };
  for (const auto& check : checks)
    if (Generator(stream->id).row().initStream == check.initStream) return check.isSound(stream);
  return true;
}

bool chunkFits(const StreamHeader*, std::uint32_t, std::uint32_t) { return true; }
