/*
 * Leaves the scan to contentExtent and passes its corners on; note the parameter order, in which
 * the maximum comes first and the minimum second.
 */
#include "toolkit/registration/bounding_box.h"

#include <cstdio>

#include "lib/volume/extent.h"

void FindBoundingBoxFromUCImg(const Volume<unsigned char> &volume, Ivector3d &largest,
                              Ivector3d &smallest) {
  const Extent box = contentExtent(volume, 0, 10000, -10000);
  smallest = box.min;
  largest = box.max;
  printf("bounding box: min(%d,%d,%d) <-> max(%d,%d,%d)", smallest.x, smallest.y, smallest.z,
         largest.x, largest.y, largest.z);
}
