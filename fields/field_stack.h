// Bare fields one behind the other in a file.
#pragma once

#include "lib/volume/volume_files.h"

// How many there are. Ends the program when there is none; a rest is told on the error stream.
inline int fieldsInStack(const InputFile &stack, int side, int slices) {
  const int stored = sliceCount(stack, side, side, sizeof(Fvector3d)), rest = stored % slices;
  if (stored < slices)
    fail("%s: its %d slices are less than a field of %d", stack.path().c_str(), stored, slices);
  if (rest > 0)
    fprintf(stderr, "%s: the last %d slices fill no field of %d\n", stack.path().c_str(), rest,
            slices);
  return stored / slices;
}
