// The mode that the environment variable ZYN_ARQ_MODE asks for, such as "ARQ_EP,ARQ_ERRMODE_IGNORE"; 0
// where it is absent or malformed.
#pragma once

namespace vecmath {

unsigned modeFromEnvironment();

}  // namespace vecmath
