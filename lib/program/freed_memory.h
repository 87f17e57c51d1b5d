#pragma once

#include <malloc.h>

#include <climits>

// For programs that want the same large blocks again and again: they stay with the program, since
// fresh ones from the system cost more than a pass over them.
inline void keepFreedMemory() {
  mallopt(M_MMAP_MAX, 0);
  mallopt(M_TRIM_THRESHOLD, INT_MAX);
}
