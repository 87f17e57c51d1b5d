#include "lib/numeric/arrays.h"

#include <sys/mman.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>

#include "lib/program/fail.h"

namespace {

// Alignment of the elements, which follow the pointer tables. A cache line suits every type.
constexpr size_t elementAlignment = 64;

// Larger than any memory, but small enough to add several without overflow.
constexpr size_t tooMuch = SIZE_MAX / 8;

size_t product(size_t a, size_t b) {
  size_t result;
  return __builtin_mul_overflow(a, b, &result) ? tooMuch : std::min(result, tooMuch);
}

// Asks for large memory pages, which make the first write to a new volume several times faster.
// This is only a hint, so failures are ignored.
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
  // One extra byte: even an empty array needs an address.
  char *block = static_cast<char *>(calloc(tableBytes + elementBytes + 1, 1));
  if (!block) return nullptr;
  adviseLargePages(block, tableBytes + elementBytes);

  // The entries of each pointer table point to consecutive parts of the next table; the entries of
  // the last table point to the elements.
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
    fail("not enough memory for an array of %.0f MB", megabytes);
  }
  return array;
}

void freeArray(void *array) {
  free(array);
}
