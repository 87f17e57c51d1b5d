/*
 * Runs one unweighted smoothing pass over a field, with factor 0.5.
 */
#include "lib/field/field_smoothing.h"

#include <cstdio>

void SmoothDeformationField(Volume<Fvector3d> &field) {
  puts("smoothing ...");
  smoothInPlace(field, calculate_hood_byIncreasingRadius(3), PlainSmoothing{0.5f});
  puts("End");
}
