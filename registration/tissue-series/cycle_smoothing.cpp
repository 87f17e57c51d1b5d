#include "registration/tissue-series/cycle_smoothing.h"

#include <cmath>
#include <cstdio>

#include "lib/field/field_smoothing.h"
#include "lib/field/track_smoothing.h"
#include "lib/volume/trilinear.h"

namespace {

// A track follows the fields from frame to frame.
struct AlongMotion : TrackRule {
  const FieldFrames &fields;

  Ivector3d voxel(int t, const Ivector3d &, const Ivector3d &p) const {
    const Volume<Fvector3d> &field = *fields[t - 1];
    const Fvector3d &u = field[p.z][p.x][p.y];
    return {nearestOf(p.x + u.x, field.rows()), nearestOf(p.y + u.y, field.columns()),
            nearestOf(p.z + u.z, field.slices())};
  }
};

struct ClosedMotion : AlongMotion {
  void adjust(const std::vector<Ivector3d> &track, FrameVectors &vectors) const {
    const Ivector3d &start = track.front(), &end = track.back();
    vectors.back() = Lanes{float(start.x - end.x), float(start.y - end.y), float(start.z - end.z)};
  }
};

// How far tracks can lead from their row while they are smoothed. A factor up to 1 keeps every
// vector between those that there were before.
int reachOfMotion(const FieldFrames &fields, float factor) {
  const int rows = fields[0]->rows();
  float most = 0;
  for (const Volume<Fvector3d> *field : fields)
    for (const Fvector3d &v : *field) {
      if (!std::isfinite(v.x)) return rows;
      most = std::max(most, std::abs(v.x));
    }
  const double reach = (fields.size() - 1) * (most + 0.5) + 1;
  return factor >= 0 && factor <= 1 && reach < rows ? int(reach) : rows;
}

void smoothWithinFrames(const FieldFrames &fields, const std::vector<Ivector3d> &offsets,
                        float factor) {
  printf("LocalRatio=%f\n\n", factor);
  smoothInPlace(fields, offsets, std::vector<PlainSmoothing>(fields.size(), {factor}));
}

void printTemporal(float factor) {
  printf("LocalRatio=%f\n\n", factor);
  puts("Smoothing on t dimension!");
}

struct EdgesAlmostHeld : PlainSmoothing {
  const ImgAttribute *edges;  // null while they count like other voxels

  Lanes step(size_t voxel, Lanes toMean) const {
    return toMean * (edges && edges[voxel].Edge ? factor / 15 : factor);
  }
};

// Draws each field of a pair to the negative of the other, at the voxels to which that one leads.
void drawToInverse(Volume<Fvector3d> &a, Volume<Fvector3d> &b, int k, int i, int j, float factor) {
  for (auto [from, to] : {std::pair(&a, &b), std::pair(&b, &a)}) {
    const Fvector3d u = (*from)[k][i][j];
    if (const Fvector3d *met = nearestVoxel(*to, {i + u.x, j + u.y, k + u.z})) {
      Fvector3d &v = to->data()[met - to->data()];
      v = v + (Fvector3d{} - u - v) * factor;
    }
  }
}

}  // namespace

std::vector<Volume<Fvector3d>> DifferenceOfInitialDeformationFieldFromLastResolution(
    const FieldFrames &fields) {
  const auto offsets = calculate_hood_byIncreasingRadius(3);
  std::vector<Volume<Fvector3d>> differences;
  for (const Volume<Fvector3d> *field : fields) {
    differences.push_back(Volume<Fvector3d>::like(*field));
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

void SmoothDeformationField_record(const FieldFrames &fields, const AttributeFrames &models,
                                   const SeriesSmoothing &smoothing) {
  const GuassianSmooth filter(fields.size(), 1, 0.5, Ends::cyclic);
  const auto offsets = beginSmoothing(filter, !smoothing.UsePredictMdlAsSmoothFilter);
  const float spatial = smoothing.Laplacian_SmoothCoeff_Spatial,
              temporal = smoothing.Laplacian_SmoothCoeff_Temporal;
  printf("LocalRatio=%f\n\n", spatial);
  std::fill(fields[0]->begin(), fields[0]->end(), Fvector3d{});
  std::vector<EdgesAlmostHeld> rules;
  for (size_t t = 1; t < fields.size(); t++)
    rules.push_back({{spatial}, smoothing.AdaptiveSmoothing ? models[t]->data() : nullptr});
  smoothInPlace(FieldFrames(fields.begin() + 1, fields.end()), offsets, rules);
  printTemporal(temporal);
  smoothAlongTracks(fields, filter, separateTracks, TrackRule{temporal, 1});
  puts("Smoothing finished!\nEnd");
}

void smoothMotion(const FieldFrames &fields, const SeriesSmoothing &smoothing) {
  const GuassianSmooth filter(fields.size(), 1, 0.5, Ends::cyclic);
  const auto offsets = beginSmoothing(filter, !smoothing.UsePredictMdlAsSmoothFilter);
  smoothWithinFrames(fields, offsets, smoothing.Laplacian_SmoothCoeff_Spatial);
  const float factor = smoothing.Laplacian_SmoothCoeff_Temporal;
  printTemporal(factor);
  smoothAlongTracks(fields, filter, reachOfMotion(fields, factor), AlongMotion{{factor}, fields});
  puts("Smoothing finished!\nEnd");
}

void SmoothDeformationField_Record(const FieldFrames &fields, float rate, float ratio,
                                   const SeriesSmoothing &smoothing) {
  const GuassianSmooth filter(fields.size(), 1, 0.5, Ends::cyclic);
  const auto offsets = beginSmoothing(filter, !smoothing.UsePredictMdlAsSmoothFilter);
  float factor = smoothing.Laplacian_SmoothCoeff_Spatial;
  smoothWithinFrames(fields, offsets, factor);
  const bool late = ratio > 0.8;
  if (late) {
    factor = smoothing.Laplacian_SmoothCoeff_Temporal;
    printTemporal(factor);
    // What closes a cycle can be longer than any vector before.
    smoothAlongTracks(fields, filter, fields[0]->rows(), ClosedMotion{{{factor}, fields}});
    puts("Smoothing finished!");
  }
  puts("process on consistence requirements, and others...\n");
  if (late || rate != 4) {
    const Volume<Fvector3d> &grid = *fields[0];
    for (int k = 0; k < grid.slices(); k++)
      for (int i = 0; i < grid.rows(); i++)
        for (int j = 0; j < grid.columns(); j++)
          for (size_t t = 0; t < fields.size() / 2; t++)
            drawToInverse(*fields[t], *fields[fields.size() - 1 - t], k, i, j, factor);
  }
  puts("End");
}
