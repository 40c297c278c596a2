// Compiles a function for several widths of vectors and takes the widest that the processor has. All give the
// same bits: every operation rounds by itself, and nothing is fused or reordered.
#pragma once

#define WIDEST __attribute__((target_clones("arch=x86-64-v4", "arch=x86-64-v3", "default"), flatten))
