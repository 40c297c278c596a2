// What a damaged stream image could break: states and buffers are taken as they are, and indexes and
// sizes in them would lead outside the stream.
#pragma once
#include "rng/stream/stream.hpp"

namespace rng {

// Whether the generator can go on from the stream's state. Every generator has its check beside it.
using StateCheck = bool(const StreamHeader* stream);
StateCheck stateIsSound;
StateCheck isSoundMCG31M1, isSoundR250, isSoundMRG32K3A, isSoundMCG59, isSoundWH, isSoundSobol,
    isSoundNiederr, isSoundMT19937, isSoundMT2203, isSoundSFMT19937, isSoundARS5, isSoundPhilox;

// Whether a buffer with this key can have this size on this stream, and hold this data.
bool bufferFits(const StreamHeader* stream, std::uint32_t key, std::uint32_t size);
bool bufferIsSound(std::uint32_t key, const void* data, std::uint32_t size);

}  // namespace rng
