// Writes the solved grid itself, and contour points moved by it.
#pragma once

#include <vector>

#include "lib/numeric/lanes.h"
#include "pressure-warp/landmarks.h"

// Writes the file "deformation": the local volume change at each grid point, times
// `deformationScale`, as bytes. It is 0 where the body is folded and at landmarks, except for those
// within two points of the grid's faces.
void writeDeformation(const Settings &settings, const Volume<Fvector3d> &displacement,
                      const Volume<Spring> &springs);

void writeFields(const Settings &settings, const Volume<Lanes> &position,
                 const Volume<Fvector3d> &displacement);

// Moves the contour points into the target and writes them to the contour file's name + ".warped".
void writeContours(const Settings &settings, const Volume<Fvector3d> &displacement,
                   std::vector<Fvector3d> points);
