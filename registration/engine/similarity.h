// How well the attributes of a model voxel and a subject voxel agree, from 0 to 1.
#pragma once

#include <array>

#include "lib/numeric/vectors.h"

// 1 - |d| / 255 for the difference d of two bytes, from -255 to 255.
inline constexpr std::array<double, 511> byteAgreement = [] {
  std::array<double, 511> table{};
  for (int d = -255; d <= 255; d++) table[d + 255] = 1 - (d < 0 ? -d : d) / 255.0;
  return table;
}();

// The values of byteAgreement, but computed as (255 - |d|) / 255, which rounds differently.
inline constexpr std::array<double, 511> byteLikeness = [] {
  std::array<double, 511> table{};
  for (int d = -255; d <= 255; d++) table[d + 255] = (255 - (d < 0 ? -d : d)) / 255.0;
  return table;
}();
inline double likeness(unsigned char a, unsigned char b) {
  return byteLikeness[255 + a - b];
}

// The product of byteAgreement for all differences, rounded to single precision after each factor.
template <class... Byte>
float productOfAgreements(Byte... differences) {
  float similarity = 1;
  ((similarity = float(similarity * byteAgreement[255 + differences])), ...);
  return similarity;
}

// The similarity of two voxels. It is 0 if they lie on different kinds of boundary.
inline float similarity(const ImgAttribute &a, const ImgAttribute &b) {
  if (a.Edge != b.Edge) return 0;
  return productOfAgreements(a.Geom - b.Geom, a.VNvlm - b.VNvlm, a.CSFBG - b.CSFBG,
                             a.Tiss - b.Tiss);
}

inline float similarity(const HeadImgAttribute &a, const HeadImgAttribute &b) {
  if (a.Edge != b.Edge) return 0;
  return productOfAgreements(a.Geom - b.Geom, a.CSFvlm - b.CSFvlm, a.BGvlm - b.BGvlm,
                             a.Tiss - b.Tiss);
}

// How much the edge strengths of two matching driving voxels may differ. `threshold` is the minimum
// similarity for driving voxels to match.
inline float edgeDifference(float threshold) {
  return 255 * (1.0 - threshold);
}
