// Writes the solved grid, and contour points that are moved by it.
#pragma once

#include <vector>

#include "lib/numeric/lanes.h"
#include "pressure-warp/landmarks.h"

// Writes the file "deformation": the local volume change at each grid point, times
// `deformationScale`, as bytes. It is 0 where the body is folded. It is also 0 at landmarks, unless
// they are less than two grid points from the grid's faces.
void writeDeformation(const Settings &settings, const Volume<Fvector3d> &displacement,
                      const Volume<Spring> &springs);

void writeFields(const Settings &settings, const Volume<Lanes> &position,
                 const Volume<Fvector3d> &displacement);

// Moves the contour points into the target and writes them to a new file, which has the name of the
// contour file with .warped appended.
void writeContours(const Settings &settings, const Volume<Fvector3d> &displacement,
                   std::vector<Fvector3d> points);
