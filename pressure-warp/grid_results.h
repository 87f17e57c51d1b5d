// What is written of the solved grid itself, and the contours that it carries along.
#pragma once

#include <vector>

#include "lib/numeric/lanes.h"
#include "pressure-warp/landmarks.h"

// One byte a grid point: how much the volume grows there. 0 at landmarks and where the body is
// folded.
void writeDeformation(const Settings &settings, const Volume<Fvector3d> &displacement,
                      const Volume<Spring> &springs);

void writeFields(const Settings &settings, const Volume<Lanes> &position,
                 const Volume<Fvector3d> &displacement);

// Writes the contour points as they are carried into the target.
void writeContours(const Settings &settings, const Volume<Fvector3d> &displacement,
                   std::vector<Fvector3d> points);
