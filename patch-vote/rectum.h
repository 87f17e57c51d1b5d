// Finds the rectum in a binary image: all voxels above 200.
#pragma once

#include <algorithm>
#include <cstdio>

#include "lib/image/float_image.h"
#include "lib/image/guard.h"
#include "lib/program/fail.h"

inline bool isRectum(float voxel) {
  return voxel > 200;
}

struct RectumSlice {
  float x = 0, y = 0;  // centroid: column and row
  float lastRow = 0;   // last row that contains a voxel of the rectum
};

// Returns the position of the rectum in a slice. All values are 0 if the slice shows no rectum.
inline RectumSlice measureRectum(const FloatImage<3> &image, int slice) {
  RectumSlice rectum;
  float count = 0, sumX = 0, sumY = 0;
  const auto [width, height, slices] = image.size;
  const float *voxel = &image.voxels[size_t(slice) * width * height];
  for (int y = 0; y < height; y++)
    for (int x = 0; x < width; x++)
      if (isRectum(*voxel++)) {
        count++;
        sumX += x;
        sumY += y;
        rectum.lastRow = float(y);
      }
  if (count != 0) rectum.x = sumX / count, rectum.y = sumY / count;
  return rectum;
}

// Reads the image, and prints a warning if it shows no rectum.
inline FloatImage<3> readRectum(const char *name) {
  return guarded({"ExceptionObject caught !", stdout, 255}, [&] {
    const FloatImage<3> image = readFloatImage<3>(name);
    if (std::none_of(image.voxels.begin(), image.voxels.end(), isRectum))
      warn("%s: no rectum found, as no voxel is above 200", name);
    return image;
  });
}
