/*
 * Reports failures, allocates and frees the blocks behind the bounded arrays, and reads raw voxel
 * files. Both readers share one template that copies the bytes as they are, so 16-bit voxels must
 * have the machine's own byte order.
 */
#include "toolkit/numeric/bounded_arrays.h"

#include <cstdio>
#include <cstdlib>

#include "lib/program/fail.h"

void bndError(const char *message) {
  warn("Run-time error in the bounded arrays:\n%s\nNow exiting to system.", message);
  exit(1);
}

void *bndAllocate(size_t bytes, const char *message) {
  void *block = malloc(bytes);
  // For zero bytes malloc may return null, which ends the program here too.
  if (!block) bndError(message);
  return block;
}

void bndFree(void *block) {
  free(block);
}

namespace {

template <class T>
int readVoxels(T *buffer, size_t count, const char *name) {
  FILE *file = fopen(name, "rb");
  if (!file) return -1;
  // If the file is too short, the rest of the buffer stays unchanged.
  [[maybe_unused]] const size_t given = fread(buffer, sizeof(T), count, file);
  fclose(file);
  return 0;
}

}  // namespace

int bndReadByte(unsigned char *buffer, size_t count, const char *name) {
  return readVoxels(buffer, count, name);
}
int bndReadUshort(unsigned short *buffer, size_t count, const char *name) {
  return readVoxels(buffer, count, name);
}
