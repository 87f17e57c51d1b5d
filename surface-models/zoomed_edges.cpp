/*
 * Enlarges a volume by asking, for each voxel of the result, which place in the input it comes
 * from. Zoom::toInput is that mapping, and both the resampling and BackProject3Dver use it, so
 * points found in the enlarged volume return to the places they were sampled from.
 */
#include "surface-models/zoomed_edges.h"

#include <cstdio>

#include "lib/numeric/vector_geometry.h"
#include "lib/program/fail.h"
#include "lib/volume/extent.h"
#include "lib/volume/tissue_edges.h"
#include "lib/volume/zoom.h"

// side / 2 and slices / 2 drop a remainder, so the voxel with these indices maps exactly to
// center. With side 5 and rate 2, x = 4 lies (4 - 2) / 2 = 1 voxel beyond center.x.
Fvector3d Zoom::toInput(const Fvector3d &p) const {
  return {center.x + (p.x - side / 2) / rate, center.y + (p.y - side / 2) / rate,
          center.z + (p.z - slices / 2) / rate / Z_THICKINK};
}

void BackProject3Dver(const std::vector<Fvector3d> &from, std::vector<Fvector3d> &to,
                      const Zoom &zoom) {
  printf("center.x=%f center.y=%f center.z=%f\n", zoom.center.x, zoom.center.y, zoom.center.z);
  to.resize(from.size());
  for (size_t v = 0; v < from.size(); v++) to[v] = zoom.toInput(from[v]);
}

Fvector3d brightCentre(const char *path, const Volume<unsigned char> &volume) {
  const Centroid centroid = contentCentroid(volume, 10);
  if (centroid.empty()) fail("%s: no voxel is above 10", path);
  const Fvector3d center = centroid.mean();
  printf("center.x=%f center.y=%f center.z=%f\n", center.x, center.y, center.z);
  return center;
}

Volume<unsigned char> Scale3DImageByLinearInterpolation(const Volume<unsigned char> &volume,
                                                        const Zoom &zoom) {
  return interpolatedFrom(volume, [&](const Ivector3d &p) {
    return zoom.toInput({float(p.x), float(p.y), float(p.z)});
  });
}

Volume<unsigned char> Scale3DSegmentedImageAndGetEdgeMapOfVentricle(
    const Volume<unsigned char> &labels, const Zoom &zoom) {
  Volume<unsigned char> mask = labels.copy();
  // Interpolating the label numbers themselves would blend them into other labels, so they become
  // 255 or 0 first.
  for (unsigned char &voxel : mask) voxel = voxel == tissue::ventricle ? 255 : 0;
  return Scale3DImageByLinearInterpolation(mask, zoom);
}

void ThresholdingInput3DImage(Volume<unsigned char> &volume, int threshold) {
  printf("\n\nBinarize 3D image. thresholding=%d\n\n", threshold);
  for (unsigned char &voxel : volume) voxel = voxel > threshold ? 255 : 0;
}
