#include "lib/numeric/arrays.h"

#include <sys/mman.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>

#include "lib/program/fail.h"

namespace {

// Where the elements begin behind the pointer tables: a cache line's multiple suits every type.
constexpr size_t elementAlignment = 64;

// Larger than any memory, and small enough that a few of it can be added.
constexpr size_t tooMuch = SIZE_MAX / 8;

size_t product(size_t a, size_t b) {
  size_t result;
  return __builtin_mul_overflow(a, b, &result) ? tooMuch : std::min(result, tooMuch);
}

// Asks for large memory pages, with which a fresh volume is filled several times faster. It is no
// more than a hint, so a refusal does not matter.
void adviseLargePages(char *block, size_t bytes) {
  constexpr size_t page = 4096, worthIt = 4 << 20;
  if (bytes < worthIt) return;
  const size_t toPage = -uintptr_t(block) % page;
  madvise(block + toPage, bytes - toPage, MADV_HUGEPAGE);
}

}  // namespace

void *tryAllocateArray(int dimensions, const int *sizes, size_t elementSize) {
  size_t entries = 1, pointers = 0;
  for (int level = 0; level < dimensions; level++) {
    if (sizes[level] < 0) fail("an array cannot have %d elements along an axis", sizes[level]);
    entries = product(entries, sizes[level]);
    if (level < dimensions - 1) pointers += entries;
  }
  const size_t tableBytes = (product(pointers, sizeof(void *)) + elementAlignment - 1) /
                            elementAlignment * elementAlignment;
  const size_t elementBytes = product(entries, elementSize);
  // One spare byte, since an empty array still needs an address of its own.
  char *block = static_cast<char *>(calloc(tableBytes + elementBytes + 1, 1));
  if (!block) return nullptr;
  adviseLargePages(block, tableBytes + elementBytes);

  // Each level's entries point at consecutive runs of the next level; the last level's at rows.
  void **level = reinterpret_cast<void **>(block);
  size_t levelEntries = 1;
  for (int i = 0; i < dimensions - 1; i++) {
    levelEntries *= sizes[i];
    const bool lastTable = i == dimensions - 2;
    char *next = lastTable ? block + tableBytes : reinterpret_cast<char *>(level + levelEntries);
    const size_t stride = sizes[i + 1] * (lastTable ? elementSize : sizeof(void *));
    for (size_t entry = 0; entry < levelEntries; entry++) level[entry] = next + entry * stride;
    level += levelEntries;
  }
  return block;
}

void *allocateArray(int dimensions, const int *sizes, size_t elementSize) {
  void *array = tryAllocateArray(dimensions, sizes, elementSize);
  if (!array) {
    double megabytes = elementSize / 1e6;
    for (int i = 0; i < dimensions; i++) megabytes *= sizes[i];
    fail("out of memory for an array of %.0f MB", megabytes);
  }
  return array;
}

void freeArray(void *array) {
  free(array);
}
