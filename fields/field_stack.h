// Fields one behind the other in a file, bare ones or as a registration leaves them, with their
// sizes in front.
#pragma once

#include <vector>

#include "lib/field/field_files.h"

// Where the fields' vectors begin. Ends the program when there is no field, or one of another size;
// a rest is told on the error stream.
inline std::vector<long long> fieldsInStack(InputFile &stack, int side, int slices) {
  findFirstVector(stack, side, side);
  const long long sliceBytes = (long long)sizeof(Fvector3d) * side * side;
  std::vector<long long> fields;
  long long sizes = 0;
  for (long long at = 0; (stack.length() - at) / sliceBytes >= slices; at += slices * sliceBytes) {
    stack.seek(at);
    // No displacement has the bits of a small integer.
    if (stack.value<int>() == side) {
      if (const int held = stack.value<int>(); held != slices)
        fail("%s: a field has %d slices, not %d", stack.path().c_str(), held, slices);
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
