/*
 * Smooths the fields of a series in place, in a fixed order: the first field is cleared, the later
 * ones are smoothed within their frames, then all go through the smoothing over time, and finally
 * the limits on faces and slices are restored. The two rule structures tell the smoothing routines
 * how strongly to treat each voxel, with a separate factor for edges. Both stages use the same
 * switch for this: a null edge pointer makes edges count as ordinary voxels.
 */
#include "registration/engine/series_smoothing.h"

#include <cmath>
#include <cstdio>

#include "lib/field/field_smoothing.h"
#include "lib/field/track_smoothing.h"
#include "registration/engine/intensity_attributes.h"

namespace {

// How strongly edges are smoothed, relative to other voxels.
float adaptiveFactor(const SeriesSmoothing &smoothing) {
  const double times = smoothing.SmoothingTimes;
  // Returning early for 0 passes avoids a division by zero. With 2 passes the formula gives about
  // 0.53, with 8 about 0.22.
  if (!smoothing.AdaptiveSmoothing || times <= 1) return 1;
  return (3 - 2 * std::exp(-times * times / 2 / 64)) / times;
}

void printFactors(float plain, float onEdges, bool adaptive) {
  printf("LocalRatio=%f", plain);
  if (adaptive)
    printf("  AdpRatio=%f\n\n", onEdges);
  else
    puts("\n");
}

template <class Attribute>
struct WithinFrame : PlainSmoothing {
  // Replaces the plain factor on edges, so it must already include it.
  float onEdges;
  const Attribute *edges;      // null: edges are smoothed like other voxels
  const Fvector3d *residuals;  // null: no residuals

  Lanes step(size_t voxel, Lanes toMean) const {
    // The residual is subtracted before scaling, so it is damped by the same factor as the pull to
    // the mean.
    if (residuals) toMean -= toLanes(residuals[voxel]);
    return toMean * (edges && edgeOf(edges[voxel]) ? onEdges : factor);
  }
};

template <class Attribute>
struct OverTime : TrackRule {
  float onEdges;
  const AttributeFrames<Attribute> *edges;  // null: edges are smoothed like other voxels

  float share(int t, size_t voxel) const {
    return edges && edgeOf((*edges)[t]->data()[voxel]) ? onEdges : factor;
  }
};

float spatialFactor(const SeriesSmoothing &smoothing, float ratio) {
  const float factor = smoothing.Laplacian_SmoothCoeff_Spatial;
  if (!smoothing.fadesLate || ratio < 0.8f) return factor;
  // The rest falls from 1 at ratio 0.8 to 0 at the end. At 0.9 it is 0.5, which leaves 0.51 of the
  // factor; the 0.01 keeps a little smoothing at ratio 1.
  const float rest = (1 - ratio) / (1 - 0.8f);
  return (0.01 + rest) * factor;
}

void holdFaces(Volume<Fvector3d> &field) {
  const int rows = field.rows(), columns = field.columns(), slices = field.slices();
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < rows; i++) {
      Fvector3d *row = field[k][i];
      // Rows that lie in a face are cleared whole; the others touch faces only at their two ends.
      if (k == 0 || k == slices - 1 || i == 0 || i == rows - 1)
        std::fill(row, row + columns, Fvector3d{});
      row[0] = row[columns - 1] = {};
    }
}

}  // namespace

std::vector<Ivector3d> beginSmoothing(const GuassianSmooth &filter, bool printsWeights) {
  puts("smoothing deformation field ...");
  std::vector<Ivector3d> offsets = calculate_hood_byIncreasingRadius(3);
  puts("Suggested Weights on t Directions ... ");
  if (printsWeights) filter.printWeights();
  return offsets;
}

template <class Attribute>
void SmoothDeformationField(const FieldFrames &fields, const AttributeFrames<Attribute> &attributes,
                            float ratio, const SeriesSmoothing &smoothing,
                            const std::vector<Volume<Fvector3d>> &residuals) {
  // With open ends the filter is built for one frame fewer, because the first frame is left out
  // over time.
  const int frames = fields.size(), filtered = smoothing.ends == Ends::open ? frames - 1 : frames;
  const GuassianSmooth filter(filtered, 1, 1, smoothing.ends);
  const auto offsets = beginSmoothing(filter, !smoothing.UsePredictMdlAsSmoothFilter);
  std::fill(fields[0]->begin(), fields[0]->end(), Fvector3d{});
  const FieldFrames moving(fields.begin() + 1, fields.end());
  const bool adaptive = smoothing.AdaptiveSmoothing && ratio > 0.1;

  const float edgeFactor = adaptiveFactor(smoothing), spatial = spatialFactor(smoothing, ratio);
  // The printed edge factor depends on AdaptiveSmoothing alone, so it also appears in the first
  // tenth of the run, when edges are still smoothed with the plain factor.
  printFactors(spatial, spatial * edgeFactor, smoothing.AdaptiveSmoothing);
  std::vector<WithinFrame<Attribute>> rules;
  // Rule t - 1 belongs to moving[t - 1], which is frame t, so this loop must start at the same
  // frame as moving.
  for (int t = 1; t < frames; t++)
    rules.push_back({{spatial},
                     spatial * edgeFactor,
                     adaptive ? attributes[t]->data() : nullptr,
                     residuals.empty() ? nullptr : residuals[t].data()});
  smoothInPlace(moving, offsets, rules);

  const float temporal = smoothing.Laplacian_SmoothCoeff_Temporal;
  printFactors(temporal, temporal * edgeFactor, smoothing.AdaptiveSmoothing);
  puts("Smoothing on t dimension!");
  smoothAlongTracks(
      fields, filter, separateTracks,
      OverTime<Attribute>{{temporal, 1}, temporal * edgeFactor, adaptive ? &attributes : nullptr});
  puts("Smoothing finished!");

  // This has to follow both smoothing stages, since averaging can bring nonzero values back onto
  // faces and into z.
  for (Volume<Fvector3d> *field : moving) {
    if (smoothing.holdsFaces) holdFaces(*field);
    if (smoothing.withinSlices)
      for (Fvector3d &v : *field) v.z = 0;
  }
  puts("End");
}

// The template's body is visible only here, so each further attribute type needs its own
// instantiation.
template void SmoothDeformationField(const FieldFrames &, const AttributeFrames<ImgAttribute> &,
                                     float, const SeriesSmoothing &,
                                     const std::vector<Volume<Fvector3d>> &);
template void SmoothDeformationField(const FieldFrames &, const IntensityFrames &, float,
                                     const SeriesSmoothing &,
                                     const std::vector<Volume<Fvector3d>> &);
