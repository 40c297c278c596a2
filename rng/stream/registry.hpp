// How a generator makes itself known:
//
//   const Registration<R250> registration(BrngR250, ROUTINES(R250), {.seedCount = 252});
//
// Only its id and its routines, which callers see, are declared in zyn_rng.h. The size of its streams follows
// from its state. A state with isSound() is asked whether the generator can go on from what a damaged image
// may have left there.
#pragma once
#include "rng/stream/stream.hpp"

namespace rng {

struct Routines {
  decltype(BrngProperties::initStream) initStream;
  decltype(BrngProperties::floats) floats;
  decltype(BrngProperties::doubles) doubles;
  decltype(BrngProperties::integers) integers;
};
#define ROUTINES(name) \
  { __eboBRng##name##InitStream, __ebosBRng##name, __ebodBRng##name, __eboiBRng##name }

struct Traits {
  std::int32_t seedCount;  // about how many numbers make the state; only callers read it
  bool includesZero = true;
  std::int32_t wordSize = 4, bits = 32;  // as in BrngProperties
  bool hasRandomBits = false;            // the upper 32 of them, or all; for _eboiRngUniformBits32
  std::int32_t members = 1;
  bool (*isSound)(const StreamHeader* stream) = nullptr;  // where a state can't tell by itself
};

void registerGenerator(BrngId id, std::int32_t stateSize, const Routines& routines, const Traits& traits);

template <class State>
struct Registration {
  Registration(BrngId id, const Routines& routines, Traits traits) {
    if constexpr (requires(const State& state) { state.isSound(); })
      if (!traits.isSound)
        traits.isSound = [](const StreamHeader* stream) { return state<State>(stream).isSound(); };
    registerGenerator(id, streamBytes<State>, routines, traits);
  }
};

// Whether the generator can go on from the stream's state
bool stateIsSound(const StreamHeader* stream);
bool hasRandomBits(const StreamHeader* stream);

}  // namespace rng
