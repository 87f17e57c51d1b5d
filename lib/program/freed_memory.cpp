/*
 * Tunes glibc's malloc through two process-wide settings.
 */
#include "lib/program/freed_memory.h"

#include <malloc.h>

#include <climits>

void keepFreedMemory() {
  // Otherwise free() would unmap large blocks at once.
  mallopt(M_MMAP_MAX, 0);
  mallopt(M_TRIM_THRESHOLD, INT_MAX);
}
