#include "rng/stream/checks.hpp"

#include "rng/qrng/sequence.hpp"

bool stateIsSound(const StreamHeader* stream) {
  // The routine that makes a state tells what it must look like.
  static constexpr struct {
    decltype(BrngProperties::initStream) initStream;
    StateCheck* isSound;
  } checks[] = {
      {__eboBRngMCG31M1InitStream, isSoundMCG31M1},
      {__eboBRngR250InitStream, isSoundR250},
      {__eboBRngMRG32K3AInitStream, isSoundMRG32K3A},
      {__eboBRngMCG59InitStream, isSoundMCG59},
      {__eboBRngWHInitStream, isSoundWH},
      {__eboBRngSobolInitStream, isSoundSobol},
      {__eboBRngNiederrInitStream, isSoundNiederr},
      {__eboBRngMT19937InitStream, isSoundMT19937},
      {__eboBRngMT2203InitStream, isSoundMT2203},
      {__eboBRngSFMT19937InitStream, isSoundSFMT19937},
      {__eboBRngARS5InitStream, isSoundARS5},
      {__eboBRngPHILOX4X32X10InitStream, isSoundPhilox},
  };
  for (const auto& check : checks)
    if (Generator(stream->id).row().initStream == check.initStream) return check.isSound(stream);
  return true;
}

bool chunkFits(const StreamHeader* stream, std::uint32_t key, std::uint32_t size) {
  const auto initStream = Generator(stream->id).row().initStream;
  const std::int64_t dimension =
      initStream == __eboBRngSobolInitStream || initStream == __eboBRngNiederrInitStream
          ? state<QrngState>(stream).dimension
          : 0;
  switch (key) {
    case chunkFloatGaussian:
    case chunkFloatGamma:
      return size == 8;
    case chunkDoubleGaussian:
    case chunkDoubleGamma:
      return size == 16;
    case chunkPoisson:
      return size == 696;
    case chunkNegativeBinomial:
      return size == 1328;
    case chunkBinomial:
      return size == 544;
    case chunkHypergeometric:
      return size == 600 || (size >= 48 && size % 8 == 0);
    case chunkSobolNumbers:
      return size == sobolNumbersBytes(dimension);
    case chunkSobolPoint:
      return size == 4 * dimension;
    case chunkNiederreiter:
      return size == 132 * dimension;
    default:
      return true;
  }
}
