// Several fields in one file: bare ones, sized ones as registrations write them, or a sequence
// field file.
#pragma once

#include <vector>

#include "lib/field/field_files.h"

// Where the vectors of each field begin. Ends the program if there is no field, or one of another
// size. Left-over slices cause a warning.
inline std::vector<long long> fieldsInStack(InputFile &stack, int side, int slices) {
  const auto checkSlices = [&](int held) {
    if (held != slices)
      fail("%s: a field has %d slices, not %d", stack.path().c_str(), held, slices);
  };
  const long long sliceBytes = (long long)sizeof(Fvector3d) * side * side;
  std::vector<long long> fields;
  long long sizes = 0;
  if (findFirstVector(stack, side, side) == sequenceFieldHeader) {
    stack.seek(sizeof(int));
    checkSlices(stack.value<int>());
    sizes = sequenceFieldHeader;
  }
  for (long long at = sizes; (stack.length() - at) / sliceBytes >= slices;
       at += slices * sliceBytes) {
    stack.seek(at);
    // No displacement has the bits of a small integer.
    if (stack.value<int>() == side) {
      checkSlices(stack.value<int>());
      sizes += sizedFieldHeader;
      at += sizedFieldHeader;
    }
    fields.push_back(at);
  }
  const int stored = sliceCount(stack, side, side, sizeof(Fvector3d), sizes),
            rest = stored % slices;
  if (fields.empty())
    fail("%s: its %d slices are less than a field of %d", stack.path().c_str(), stored, slices);
  if (rest > 0)
    fprintf(stderr, "%s: the last %d slices fill no field of %d\n", stack.path().c_str(), rest,
            slices);
  return fields;
}
