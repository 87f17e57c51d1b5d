/*
 * Smooths sequences of displacement fields in place, in two families of functions. The _Dec30 and
 * _Dec2 variants share pullTogether, which handles space and time in one pass: at a voxel it
 * gathers a spatial mean per frame, filters these means over time, and moves the vectors towards
 * the result. They differ in the temporal filter they hand to it. The _record and _Record variants
 * first smooth within the frames and then, as a separate step, along tracks through the frames.
 * The rule objects decide how far a vector moves towards its mean, and the lists of rules run
 * parallel to the lists of fields.
 */
#include "toolkit/registration/earlier_smoothing.h"

#include <cstdio>

#include "lib/field/track_smoothing.h"
#include "lib/volume/trilinear.h"
#include "toolkit/field/frame_filters.h"

namespace {

// At each voxel: computes the neighbourhood mean in every frame, applies `filter` to this sequence
// of means, and moves the vector of each frame towards the result.
template <class Filter>
void pullTogether(const FieldFrames &fields, const std::vector<Ivector3d> &offsets,
                  const std::vector<WithMask> &rules, Filter filter) {
  // The sizes come from the first field, so the sequence must not be empty and all fields must
  // have the same dimensions.
  const int rows = fields[0]->rows(), columns = fields[0]->columns(), slices = fields[0]->slices();
  // The outer lambda builds a worker that owns copies of `filter` and `means`. State that the
  // filter keeps between voxels is therefore not shared between workers.
  orderedPipeline(slices, rows, 1, [&] {
    return [&, filter, means = FrameVectors(fields.size())](int k, int i) mutable {
      for (int j = 0; j < columns; j++) {
        // The means of all frames must be ready before the filter runs, because it mixes frames.
        // The fields are changed in place, so neighbours that were visited earlier contribute
        // vectors that are already smoothed.
        for (size_t t = 0; t < fields.size(); t++)
          means[t] = meanOfNeighbours(*fields[t], k, i, j, offsets, PlainSmoothing{});
        // The filter overwrites the means and must keep their number, since the next loop reads
        // one per frame.
        filter(means);
        for (size_t t = 0; t < fields.size(); t++) {
          Fvector3d &v = (*fields[t])[k][i][j];
          const Lanes toMean = means[t] - toLanes(v);
          // The pointer difference is the linear index of the voxel, which a rule can use to look
          // up a mask or an attribute.
          v = toVector(toLanes(v) + rules[t].step(&v - fields[t]->data(), toMean));
          // The position is given as row, column, slice, although the fields are indexed with the
          // slice first: x runs along rows and y along columns.
          clampToVolume(v, {i, j, k}, rows, columns, slices);
        }
      }
    };
  });
}

// Reports the rule of the first frame as representative of the sequence, so `rules` must have at
// least one entry.
void printFactors(const std::vector<WithMask> &rules, float w) {
  printf("LocalRatio=%f\nHippoRatio=%f  wt=%f\n", rules[0].factor, rules[0].inMask, w);
}

void printTemporal(float factor) {
  printf("LocalRatio=%f\n\nSmoothing on t dimension!\n", factor);
}

// Track rule for cyclic motion: replaces the last vector by the one that leads from the end of the
// track to its start. Neither the track nor the vectors may be empty.
struct ClosedMotion : AlongMotion {
  void adjust(const std::vector<Ivector3d> &track, FrameVectors &vectors) const {
    const Ivector3d &start = track.front(), &end = track.back();
    // A track from (10,20,5) to (13,18,5) gets the last vector (-3,2,0).
    vectors.back() = Lanes{float(start.x - end.x), float(start.y - end.y), float(start.z - end.z)};
  }
};

// Rule that slows smoothing at edge voxels. `edges` is indexed like the field's data, so the
// attributes must have the same layout as the field.
struct EdgesAlmostHeld : PlainSmoothing {
  const ImgAttribute *edges;  // null: edges are smoothed like other voxels

  Lanes step(size_t voxel, Lanes toMean) const {
    // With a factor of 0.3, an edge voxel moves 0.02 of the way to its mean, other voxels 0.3.
    return toMean * (edges && edges[voxel].Edge ? factor / 15 : factor);
  }
};

// For each of the two fields: follows its vector at this voxel to the target, and pulls the other
// field's vector at the target towards the opposite displacement.
void drawToInverse(Volume<Fvector3d> &a, Volume<Fvector3d> &b, int k, int i, int j, float factor) {
  // The two directions run one after the other, so the second can already see a vector that the
  // first has changed.
  for (auto [from, to] : {std::pair(&a, &b), std::pair(&b, &a)}) {
    const Fvector3d u = (*from)[k][i][j];
    // A vector that leads to no voxel of the other field has no counterpart to pull, and nothing
    // changes.
    if (const Fvector3d *met = nearestVoxel(*to, {i + u.x, j + u.y, k + u.z})) {
      // nearestVoxel gives a const pointer; its offset from the start of the data yields the same
      // voxel for writing.
      Fvector3d &v = to->data()[met - to->data()];
      // The goal for v is -u, and v covers the share `factor` of the distance. For u.x = 2, v.x =
      // -1 and a factor of 0.5, v.x becomes -1 + (-2 + 1) * 0.5 = -1.5.
      v = v + (Fvector3d{} - u - v) * factor;
    }
  }
}

}  // namespace

void SmoothDeformationField_Dec30(const SmoothedSequence &sequence,
                                  const SequenceSmoothing &smoothing) {
  const bool predicts = smoothing.UsePredictMdlAsSmoothFilter;
  const GuassianSmooth filter(sequence.fields.size(), 1, 0.5, Ends::open);
  const auto offsets = beginSmoothing(filter, !predicts);
  const auto rules = rulesWithMasks(sequence, smoothing);
  printFactors(rules, smoothing.T_weig);
  printf("%s smoothing filter is used on t dimension.\n", predicts ? "Predict-based" : "Guassian");
  // `scratch` is captured by value and survives from voxel to voxel, so a worker reuses its own
  // buffer. This is why the lambda has to be mutable.
  pullTogether(sequence.fields, offsets, rules,
               [&, scratch = FrameVectors()](FrameVectors &means) mutable {
                 if (predicts)
                   PredictBasedSmooth(means);
                 else
                   filter(means.data(), scratch);
               });
  puts("End");
}

void SmoothDeformationField_Dec2(const SmoothedSequence &sequence,
                                 const SequenceSmoothing &smoothing) {
  // This filter is used for nothing but beginSmoothing; the averaging over time is done by the
  // lambda below.
  const auto offsets = beginSmoothing(GuassianSmooth(1, 0, 1, Ends::open), false);
  for (int offset : {-1, 0, 1}) printf("%d:  %f\n", offset, 1.0);
  const auto rules = rulesWithMasks(sequence, smoothing, 0.9f);
  const float w = smoothing.T_weig;
  printFactors(rules, w);
  pullTogether(sequence.fields, offsets, rules, [w](FrameVectors &means) {
    // Beyond its ends, the sequence is extended with copies of the first and the last frame.
    const FrameVectors m = means;
    const int last = int(m.size()) - 1;
    // A single frame has no neighbours in time and keeps its spatial mean.
    if (last < 1) return;
    // The missing neighbour is the frame itself, which adds its weight w to the 1 of the centre.
    // With w = 0.5, the means 2, 4, 8 become (2 + 3) / 2 = 2.5, (1 + 4 + 4) / 2 = 4.5 and (2 + 12)
    // / 2 = 7.
    means[0] = (w * m[1] + (1 + w) * m[0]) / (1 + 2 * w);
    means[last] = (w * m[last - 1] + (1 + w) * m[last]) / (1 + 2 * w);
    for (int t = 1; t < last; t++) means[t] = (w * m[t - 1] + m[t] + w * m[t + 1]) / (1 + 2 * w);
  });
  puts("End");
}

void SmoothDeformationField_record(const FieldFrames &fields,
                                   const AttributeFrames<ImgAttribute> &models,
                                   const SeriesSmoothing &smoothing) {
  const GuassianSmooth filter(fields.size(), 1, 0.5, Ends::cyclic);
  const auto offsets = beginSmoothing(filter, !smoothing.UsePredictMdlAsSmoothFilter);
  const float spatial = smoothing.Laplacian_SmoothCoeff_Spatial,
              temporal = smoothing.Laplacian_SmoothCoeff_Temporal;
  printf("LocalRatio=%f\n\n", spatial);
  // The first frame maps to itself, so its field is zero. It is left out of the spatial smoothing
  // but takes part in the smoothing along tracks.
  std::fill(fields[0]->begin(), fields[0]->end(), Fvector3d{});
  std::vector<EdgesAlmostHeld> rules;
  // Starts at 1 to match the shortened list of fields below: rules[t - 1] belongs to fields[t].
  // `models` is read only with AdaptiveSmoothing and then needs an entry for each of these frames.
  for (size_t t = 1; t < fields.size(); t++)
    rules.push_back({{spatial}, smoothing.AdaptiveSmoothing ? models[t]->data() : nullptr});
  // The shortened list holds pointers to the same volumes, so the caller's fields are smoothed.
  smoothInPlace(FieldFrames(fields.begin() + 1, fields.end()), offsets, rules);
  printTemporal(temporal);
  smoothAlongTracks(fields, filter, separateTracks, TrackRule{temporal, 1});
  puts("Smoothing finished!\nEnd");
}

void SmoothDeformationField_Record(const FieldFrames &fields, float rate, float ratio,
                                   const SeriesSmoothing &smoothing) {
  const GuassianSmooth filter(fields.size(), 1, 0.5, Ends::cyclic);
  const auto offsets = beginSmoothing(filter, !smoothing.UsePredictMdlAsSmoothFilter);
  // This factor is also the strength of the pull towards the inverse at the end: the spatial
  // coefficient normally, the temporal one once the late stage has replaced it.
  float factor = smoothing.Laplacian_SmoothCoeff_Spatial;
  printf("LocalRatio=%f\n\n", factor);
  smoothInPlace(fields, offsets, std::vector<PlainSmoothing>(fields.size(), {factor}));
  // The comparison is made in double, where a float ratio of 0.8f is slightly above 0.8 and
  // already counts as late.
  const bool late = ratio > 0.8;
  if (late) {
    factor = smoothing.Laplacian_SmoothCoeff_Temporal;
    printTemporal(factor);
    // ClosedMotion makes the last vector of a track lead back to its start. This vector can be very
    // long, and the filter mixes it into the other frames, so a track can reach any row.
    smoothAlongTracks(fields, filter, fields[0]->rows(), ClosedMotion{{{factor}, fields}});
    puts("Smoothing finished!");
  }
  puts("process on consistence requirements, and others...\n");
  if (late || rate != 4) {
    const Volume<Fvector3d> &grid = *fields[0];
    // Pairs frame t with frame size - 1 - t. Stopping at half the size visits a pair once, which
    // suffices because drawToInverse works in both directions. Of 5 fields, 0 pairs with 4 and 1
    // with 3, while field 2 has no partner and stays as it is.
    for (int k = 0; k < grid.slices(); k++)
      for (int i = 0; i < grid.rows(); i++)
        for (int j = 0; j < grid.columns(); j++)
          for (size_t t = 0; t < fields.size() / 2; t++)
            drawToInverse(*fields[t], *fields[fields.size() - 1 - t], k, i, j, factor);
  }
  puts("End");
}
