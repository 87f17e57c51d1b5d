/*
 * Writes what the solved grid holds: an image of local volume change, the position and
 * displacement fields, and contour points carried along by the displacement. The three public
 * functions do not depend on each other. The grid has s.offset extra slices at each end; the image
 * and the fields leave them out, and writeContours adds the offset when it looks up a point.
 */
#include "pressure-warp/grid_results.h"

#include <cstdio>

#include "lib/field/jacobian.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"
#include "pressure-warp/lattice.h"

namespace {

// Writes a field without the empty slices above and below the data.
void writeDataSlices(const Settings &s, const char *name, const Volume<Fvector3d> &field) {
  OutputFile file(s.fieldPath(name));
  const int slices = s.gridSlices - 2 * s.offset;
  file.write(field[s.offset][0], size_t(slices) * s.gridSide * s.gridSide);
  file.close();
}

// The grid cell that contains a coordinate; outside the grid, the nearest cell.
int cellFor(float coordinate, int points) {
  // The last cell starts at points - 2, so that its far corner exists. With 10 points, 12.3 gives
  // 8; a negative coordinate or NaN gives 0.
  return coordinate > 0 ? int(std::min(coordinate, points - 2.0f)) : 0;
}

}  // namespace

void writeDeformation(const Settings &s, const Volume<Fvector3d> &displacement,
                      const Volume<Spring> &springs) {
  const int n = s.gridSide, slices = s.gridSlices;
  Volume<unsigned char> growth(n - 1, n - 1, slices - 2 * s.offset - 1);
  const auto isDeep = [](int at, int n) { return at >= 2 && at < n - 2; };
  for (int k = s.offset; k < slices - s.offset - 1; k++)
    for (int i = 0; i < n - 1; i++)
      for (int j = 0; j < n - 1; j++) {
        // Landmark cells are left out, but tied points in the outer two layers of the grid are
        // treated like any others.
        const bool isLandmark =
            springs[k][i][j].tied && isDeep(k, slices) && isDeep(i, n) && isDeep(j, n);
        const float change = volumeChange(displacement, k, i, j);
        if (change > 0 && !isLandmark)
          growth[k - s.offset][i][j] = truncateToVoxel<unsigned char>(s.deformationScale * change);
      }
  WriteImg("deformation", growth);
}

void writeFields(const Settings &s, const Volume<Lanes> &position,
                 const Volume<Fvector3d> &displacement) {
  // The slice coordinates still count from the grid's first slice, including the offset.
  auto positions = Volume<Fvector3d>::like(position);
  std::transform(position.begin(), position.end(), positions.begin(), toVector);
  puts("get the deformation vector ! ");
  printf("z_size = %d image_size = %d offset = %d \n", s.gridSlices, s.gridSide, s.offset);
  writeDataSlices(s, "position_field", positions);
  printf("z_size = %d image_size = %d\n", s.gridSlices, s.gridSide);
  writeDataSlices(s, "vector_field", displacement);
}

void writeContours(const Settings &s, const Volume<Fvector3d> &displacement,
                   std::vector<Fvector3d> points) {
  printf("Now outputing the atlas contours\n%d contour points\n", int(points.size()));
  const GridField field(displacement, {s.spacing, s.spacing, s.spacing});
  const float side = s.side - 1, lastSlice = s.talairach * s.otherSlices - 1;
  for (Fvector3d &p : points) {
    // These are grid coordinates, while p stays in input voxels. With spacing 4 and offset 3, z =
    // 10 becomes slice 5.5: cell 5 and a fraction of 0.5.
    const float row = p.x / s.spacing, column = p.y / s.spacing, slice = s.offset + p.z / s.spacing;
    const int i = cellFor(row, s.gridSide), j = cellFor(column, s.gridSide),
              k = cellFor(slice, s.gridSlices);
    p = p + toVector(field.line(k, i, slice - k, row - i).at(j, column - j));
    // The displacement must be added before z is converted to output slices, the unit of
    // lastSlice.
    p.z *= s.talairach;
    // Points outside are reported but still written, so the file keeps the number and order of the
    // points.
    if (!(p.x >= 0 && p.x <= side && p.y >= 0 && p.y <= side && p.z >= 0 && p.z <= lastSlice))
      puts("OOOps!!! A surface point mapped outside the allowable domain---Exiting");
  }
  OutputFile file(s.contours + ".warped");
  file.write(points.data(), points.size());
  file.close();
}
