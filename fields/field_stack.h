// Finds the fields in a file that contains several: bare fields, sized fields as written by
// registrations, or the frames of a sequence field file.
#pragma once

#include <vector>

#include "lib/field/field_files.h"

// A usage line for programs that read such a file.
inline const std::string stackOrigin = "\n\tUse cat to join several fields into one file.";

// Returns the position of each field's first vector, in bytes. Ends the program if the file
// contains no whole field, or a field of another size. Left-over slices cause a warning.
inline std::vector<long long> fieldsInStack(InputFile &stack, int side, int slices) {
  const auto checkSlices = [&](int held) {
    if (held != slices)
      fail("%s: contains a field with %d slices, not %d", stack.path().c_str(), held, slices);
  };
  const long long sliceBytes = (long long)sizeof(Fvector3d) * side * side;
  std::vector<long long> fields;
  long long sizes = 0;
  if (const FieldLayout layout = findFirstVector(stack, side, side); layout.frames > 0) {
    checkSlices(layout.slices);
    sizes = layout.start;
  }
  for (long long at = sizes; (stack.length() - at) / sliceBytes >= slices;
       at += slices * sliceBytes) {
    stack.seek(at);
    // If this integer is the slice width, it is the start of a header. As part of a vector, it
    // would be a float below 1e-40.
    if (stack.value<int>() == side) {
      checkSlices(stack.value<int>());
      sizes += sizedFieldHeader;
      at += sizedFieldHeader;
    }
    fields.push_back(at);
  }
  volumeCount(stack.path(), sliceCount(stack, side, side, sizeof(Fvector3d), sizes), slices);
  return fields;
}
