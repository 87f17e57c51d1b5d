/*
 * Smooths the fields of a series and measures how far each vector departs from its neighbours.
 * smoothMotion() first smooths each field by itself, in place, and then over time along tracks
 * that follow these same fields. reachOfMotion() bounds how many rows a track can cross in that
 * second step.
 */
#include "registration/tissue-series/cycle_smoothing.h"

#include <cmath>
#include <cstdio>

#include "lib/field/field_smoothing.h"
#include "lib/field/track_smoothing.h"

namespace {

// How many rows a track can move away from its start during smoothing. With a factor from 0 to 1,
// smoothed vectors stay within the range of the original ones, which limits the distance.
int reachOfMotion(const FieldFrames &fields, float factor) {
  const int rows = fields[0]->rows();
  float most = 0;
  for (const Volume<Fvector3d> *field : fields)
    for (const Fvector3d &v : *field) {
      // No bound can be derived from such a value, so the full number of rows is returned.
      if (!std::isfinite(v.x)) return rows;
      most = std::max(most, std::abs(v.x));
    }
  // With 5 fields and a largest displacement of 2 rows, the reach is 4 * 2.5 + 1 = 11, or all rows
  // if there are no more than 11.
  const double reach = (fields.size() - 1) * (most + 0.5) + 1;
  return factor >= 0 && factor <= 1 && reach < rows ? int(reach) : rows;
}

}  // namespace

std::vector<Volume<Fvector3d>> DifferenceOfInitialDeformationFieldFromLastResolution(
    const FieldFrames &fields) {
  const auto offsets = calculate_hood_byIncreasingRadius(3);
  std::vector<Volume<Fvector3d>> differences;
  for (const Volume<Fvector3d> *field : fields) {
    differences.push_back(Volume<Fvector3d>::like(*field));
    // The first volume is added but not filled, so that the result has one entry for each field.
    if (differences.size() == 1) continue;
#pragma omp parallel for
    for (int k = 0; k < field->slices(); k++)
      for (int i = 0; i < field->rows(); i++)
        for (int j = 0; j < field->columns(); j++)
          differences.back()[k][i][j] =
              toVector(meanOfNeighbours(*field, k, i, j, offsets, PlainSmoothing{}) -
                       toLanes((*field)[k][i][j]));
  }
  return differences;
}

void smoothMotion(const FieldFrames &fields, const SeriesSmoothing &smoothing) {
  const GuassianSmooth filter(fields.size(), 1, 0.5, Ends::cyclic);
  const auto offsets = beginSmoothing(filter, !smoothing.UsePredictMdlAsSmoothFilter);
  const float spatial = smoothing.Laplacian_SmoothCoeff_Spatial,
              temporal = smoothing.Laplacian_SmoothCoeff_Temporal;
  printf("LocalRatio=%f\n\n", spatial);
  smoothInPlace(fields, offsets, std::vector<PlainSmoothing>(fields.size(), {spatial}));
  printf("LocalRatio=%f\n\nSmoothing on t dimension!\n", temporal);
  // The reach must be measured after the smoothing within the frames, which changes the vectors.
  smoothAlongTracks(fields, filter, reachOfMotion(fields, temporal),
                    AlongMotion{{temporal}, fields});
  puts("Smoothing finished!\nEnd");
}
