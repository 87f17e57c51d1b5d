#pragma once

#include <malloc.h>

#include <climits>

// Keeps freed memory in the process. For programs that allocate the same large blocks repeatedly:
// fresh memory from the system costs more than a pass over it.
inline void keepFreedMemory() {
  mallopt(M_MMAP_MAX, 0);
  mallopt(M_TRIM_THRESHOLD, INT_MAX);
}
