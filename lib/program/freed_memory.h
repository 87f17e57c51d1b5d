#pragma once

#include <malloc.h>

#include <climits>

// Keeps freed memory in the process. This speeds up programs that allocate the same large blocks
// repeatedly: getting fresh memory from the system takes longer than a pass over the data.
inline void keepFreedMemory() {
  mallopt(M_MMAP_MAX, 0);
  mallopt(M_TRIM_THRESHOLD, INT_MAX);
}
