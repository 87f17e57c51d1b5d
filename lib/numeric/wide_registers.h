// FOR_WIDE_REGISTERS compiles a function twice: for all processors, and for those with wider
// registers. Both versions give the same results.
#pragma once

#ifdef __x86_64__
#define FOR_WIDE_REGISTERS __attribute__((target_clones("avx2", "default")))
#else
#define FOR_WIDE_REGISTERS
#endif
