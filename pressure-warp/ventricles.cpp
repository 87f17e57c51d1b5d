/*
 * Turns two ventricle masks into a force field that makes the source's ventricles grow or shrink
 * during the relaxation. readVentricles cleans the masks, averages the source's onto the grid and
 * takes differences, which are nonzero where the ventricles begin or end. ventricularStrain
 * compares the mask volumes, corrected for the scaling of the start map, and yields the strain.
 * expand_vents multiplies the differences by a pressure that rises towards that strain and hands
 * the result to relax. The volumes are summed before the masks are altered, so closing does not
 * change the ratio.
 */
#include "pressure-warp/ventricles.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "lib/volume/volume_files.h"

namespace {

constexpr unsigned char boundaryMark = 255;

// Calls use(voxel) for the slice's voxels at offsets -reach ... reach - 1 from (row, column).
template <class Use>
void overWindow(unsigned char **slice, int side, int row, int column, int reach, Use use) {
  // Both ends are clipped to the slice, and the upper end is exclusive. A reach of 1 therefore
  // covers 2 by 2 voxels, at offsets -1 and 0.
  const int lastRow = std::min(row + reach, side), lastColumn = std::min(column + reach, side);
  for (int i = std::max(row - reach, 0); i < lastRow; i++)
    for (int j = std::max(column - reach, 0); j < lastColumn; j++) use(slice[i][j]);
}

// Calls use(slice, row, column, result) for each voxel of value 1. `result` is initially 0 and
// replaces the mask at the end.
template <class Use>
void morph(Volume<unsigned char> &mask, Use use) {
  // The results go to a second volume, so that voxels already changed do not affect those still to
  // be tested.
  auto result = Volume<unsigned char>::like(mask);
#pragma omp parallel for
  // Threads share the result without locks. This holds as long as `use` writes to slice k alone,
  // as dilate and erode do.
  for (int k = 0; k < mask.slices(); k++)
    for (int i = 0; i < mask.rows(); i++)
      for (int j = 0; j < mask.columns(); j++)
        if (mask[k][i][j] == 1) use(k, i, j, result);
  mask = std::move(result);
}

// The sum of the values goes to `volume`, which is the voxel count if the mask holds just 0 and 1.
// A largest value other than 1, as in an empty mask, only causes a warning.
Volume<unsigned char> readMask(const std::string &path, int side, int slices, float &volume) {
  requireFile(path);
  auto mask = ReadImg<unsigned char>(path, side, side, slices);
  // The start value 0LL makes the sum a long long. With a start value of the voxel type, it would
  // wrap around.
  volume = std::accumulate(mask.begin(), mask.end(), 0LL);
  if (*std::max_element(mask.begin(), mask.end()) != 1)
    warn("%s: a mask must contain 1 inside and 0 elsewhere", path.c_str());
  return mask;
}

// Closes holes in the mask. With -G, the mask is only dilated.
void closeHoles(const Settings &s, Volume<unsigned char> &mask) {
  // A reach beyond the slice's side changes nothing, and the cap keeps row + reach within an int.
  const int reach = std::min(s.closing, s.side);
  dilate(mask, reach);
  if (!s.boundaryPull) erode(mask, reach);
}

// Each cell gets the share of its voxels that are in the mask: with d = 4, 32 voxels of 64 give
// 0.5. The loops leave out the padding, the first and last data slices, and the last row and
// column.
Volume<float> fractionOnGrid(const Settings &s, const Volume<unsigned char> &mask) {
  Volume<float> fraction(s.gridSide, s.gridSide, s.gridSlices);
  const int d = s.wholeSpacing();
  const float voxels = s.spacing * s.spacing * s.spacing;
#pragma omp parallel for
  // Stopping one grid slice before the end of the data keeps the reads inside the mask, even if
  // the last layer is only partly filled. With 125 slices, d = 4 and an offset of 5, k ends at 35
  // and the last slice read is 4 * 30 + 3 = 123.
  for (int k = s.offset + 1; k < s.gridSlices - s.offset - 1; k++)
    for (int i = 0; i < s.gridSide - 1; i++)
      for (int j = 0; j < s.gridSide - 1; j++) {
        int sum = 0;
        for (int slice = d * (k - s.offset), c = 0; c < d; c++)
          for (int row = d * i, a = 0; a < d; a++)
            for (int b = 0; b < d; b++) sum += mask[slice + c][row + a][d * j + b];
        fraction[k][i][j] = sum / voxels;
      }
  return fraction;
}

// Inside the ventricles and far outside, neighbouring fractions are equal and the slope is 0, so
// the pressure acts only near the walls. The loops stop one short because each difference reads
// the next cell.
Volume<Lanes> slopeOf(const Volume<float> &fraction) {
  auto slope = Volume<Lanes>::like(fraction);
  for (int k = 0; k < fraction.slices() - 1; k++)
    for (int i = 0; i < fraction.rows() - 1; i++)
      for (int j = 0; j < fraction.columns() - 1; j++)
        slope[k][i][j] = toLanes(forwardDifferences(fraction, k, i, j));
  return slope;
}

Volume<unsigned char> markBoundary(const Volume<unsigned char> &mask) {
  auto marks = Volume<unsigned char>::like(mask);
#pragma omp parallel for
  for (int k = 0; k < mask.slices() - 1; k++)
    for (int i = 0; i < mask.rows() - 1; i++)
      for (int j = 0; j < mask.columns() - 1; j++) {
        const Fvector3d g = forwardDifferences(mask, k, i, j);
        // A step of 1 between rows or columns reaches the threshold in either direction. A step
        // between slices alone gives 1 / 2.56 = 0.39 and is not marked. In a row 0 1 1 0, the
        // first 0 and the last 1 are marked.
        if (g.x * g.x + g.y * g.y + g.z * g.z / 2.56 > 0.99) marks[k][i][j] = boundaryMark;
      }
  return marks;
}

}  // namespace

// Piecewise linear, with a steeper line for shrinking: 0.5 gives -1.425, 1 gives 0 and 2 gives
// 1.66. The lines end at about -2 and 5, so the limits cause no large jump.
float strainOfRatio(float ratio) {
  if (ratio < 0.3) return -2;
  if (ratio <= 1) return (ratio - 1) * 2.85;
  if (ratio <= 4) return (ratio - 1) * 1.66;
  // If neither mask contains ventricles, the ratio is NaN.
  return ratio > 4 ? 5 : 0;
}

// NaN fails both comparisons, so two empty masks give no warning.
void warnAboutLimits(const char *source, float ratio) {
  if (ratio < 0.3 || ratio > 4)
    warn(
        "%s: a volume ratio of %g is beyond the limits, 0.3 to 4; give a strain (-Q -p) to exceed "
        "them",
        source, ratio);
}

void dilate(Volume<unsigned char> &mask, int reach) {
  morph(mask, [&](int k, int i, int j, Volume<unsigned char> &result) {
    overWindow(result[k], mask.rows(), i, j, reach, [](unsigned char &voxel) { voxel = 1; });
  });
}

// A voxel stays if its whole window is nonzero. The window is clipped at the slice's edge, so a
// mask that touches the edge is not worn away from there. It has the same offsets as in dilate, so
// a lone voxel that was dilated shrinks back to its own place.
void erode(Volume<unsigned char> &mask, int reach) {
  morph(mask, [&](int k, int i, int j, Volume<unsigned char> &result) {
    bool whole = true;
    overWindow(mask[k], mask.rows(), i, j, reach,
               [&](unsigned char voxel) { whole &= voxel != 0; });
    result[k][i][j] = whole;
  });
}

Ventricles readVentricles(const Settings &s, Volume<unsigned char> &input) {
  Ventricles v;
  auto source = readMask(s.sourceMask, s.side, s.solvedSlices, v.sourceVolume);
  // Draws the mask as it was read. After closeHoles, voxels outside the given tumour could be
  // overwritten, too. The mask and the input must have the same size, since one index serves both.
  if (s.tumour && !s.referenceMap)
    for (size_t n = 0; n < source.size(); n++)
      if (source.data()[n] == 1) input.data()[n] = 200;
  closeHoles(s, source);
  v.fraction = fractionOnGrid(s, source);
  v.slope = slopeOf(v.fraction);

  v.target = readMask(s.targetMask, s.side, s.otherSlices, v.targetVolume);
  closeHoles(s, v.target);
  v.marks = markBoundary(v.target);
  return v;
}

float ventricularStrain(const Settings &s, const Ventricles &v, const StartMap &start) {
  // Width of the grid after its outer rows or columns have moved with the sides of the boxes. With
  // 64 points, a source box of 40 and a target box of 44, it is 64 + 44 - 40 = 68.
  const auto widened = [&](float Fvector3d::*axis) {
    return s.gridSide + (start.target.high.*axis - start.target.low.*axis) -
           (start.source.high.*axis - start.source.low.*axis);
  };
  const float change = widened(&Fvector3d::y) * widened(&Fvector3d::x) * start.sliceScale /
                       (s.gridSide * s.gridSide);
  printf("Global volumetric change = %f\n", change);
  if (s.strainGiven) return s.strain;
  // The start map has already multiplied the source's volume by `change`, so only the rest is left
  // to the pressure. For volumes of 3000 and 2000 and a change of 1.2, the ratio is 1.25 and the
  // strain 0.415.
  const float ratio = v.targetVolume / (v.sourceVolume * change), strain = strainOfRatio(ratio);
  warnAboutLimits(s.targetMask.c_str(), ratio);
  printf(
      "RATIO OF VENTRICULAR VOLUMES AFTER GLOBAL VOLUMETRIC CHANGE = %f  ---->  VENTICULAR STRAIN "
      "= %f\n",
      ratio, strain);
  return strain;
}

// Works out the pressure for each remaining sweep in advance, so that the callbacks given to relax
// only look it up by n, counted from the start of this stage.
int expand_vents(int counter, const Ventricles &ventricles, float strain, Body &body) {
  const Settings &s = body.settings;
  printf("ENTERING VENTICULAR ENLARGEMENT MODULE\n2 press =  %f\nPRESS=%f\n", strain, strain);
  const int last = 2 * s.sweeps;
  // Nothing is left to do, and the table below would have no first element or a negative size.
  if (counter >= last) return counter;

  std::vector<float> pressures(last - counter, strain / 10);
  // The sixth root of 10, about 1.468. Six such steps raise the pressure from a tenth of the
  // strain to the full strain.
  const float step = std::exp(std::log(10.0) / 6);
  for (int n = 0; n < last - counter; n++) {
    if (n > 0) pressures[n] = pressures[n - 1];
    if (isFifth(counter + n, s.sweeps)) pressures[n] *= step;
  }
  const auto announce = [&](int n) {
    if (isFifth(counter + n, s.sweeps))
      printf("COUNTER=%d   press=%f\n", counter + n, pressures[n]);
  };

  const float L = s.laplacian, M = L / 2, G = s.stiffening();
  const auto pressureAt = [&](int n, int k, int i, int j) {
    PointTerms terms;
    // The slope points towards higher fractions, so the minus sign makes a positive strain push
    // outwards and a negative one pull inwards. With M = L / 2, the factor 2 * L + 3 * M is 3.5 *
    // L.
    terms.force =
        -(2 * L + 3 * M) * pressures[n] * ventricles.slope[k][i][j] / Lanes{1, 1, s.voxelRatio, 1};
    return terms;
  };
  const auto pressureOnScaledTissue = [&](int n, int k, int i, int j) {
    const Lanes slope = ventricles.slope[k][i][j];
    const float share = G * ventricles.fraction[k][i][j];
    PointTerms terms;
    terms.force = -(2 * L + 3 * M) * pressures[n] * (1 - share) * slope;
    // Rises from 1 in tissue to 1 + G = 1 / elasticity in a cell that is all ventricle: 2 for an
    // elasticity of 0.5. The growth term is the matching difference of this stiffness between
    // neighbouring cells.
    terms.stiffness = 1 + share;
    terms.growth = G * slope;
    return terms;
  };
  if (s.scaledStiffness)
    relax<float, true>(body, last - counter, announce, [&] { return pressureOnScaledTissue; });
  else
    relax<float>(body, last - counter, announce, [&] { return pressureAt; });
  // The next stage continues counting from here, whatever sweep this one began with.
  return last;
}
