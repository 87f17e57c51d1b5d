/*
 * Smooths the displacement fields of a sequence in place, first within each frame and then over
 * time. Correspondences chains the stored frame-to-frame fields into one path per voxel of the
 * first frame. Smoothing over time follows these paths or, if there are none and the settings
 * allow it, stays at fixed voxel positions. rulesWithMasks sets how far vectors move in each
 * frame; the edge-preserving variant restricts these rules to tissue and repeats both kinds of
 * smoothing. Fields, models and masks are matched by index, so they must list the frames in the
 * same order.
 */
#include "registration/tissue-series/sequence_smoothing.h"

#include <cmath>

#include "lib/field/track_smoothing.h"
#include "lib/volume/tissue_edges.h"

Correspondences::Correspondences(int frames, int side, int slices) : side_(side) {
  const size_t inSlice = size_t(side) * side, size = inSlice * slices;
  for (int t = 1; t < frames; t++) {
    const auto field = ReadField("Field.1.img.RigSubj" + std::to_string(t) + "ToNext", side);
    storedSlices_.push_back(field.slices());
    std::vector<uint32_t> voxels(size);
#pragma omp parallel for reduction(max : reach_)
    for (size_t start = 0; start < size; start++) {
      // Each path continues where it ended in the previous frame, so the files must be read in
      // order, and the new table may only be appended after the loop has finished reading the last
      // one.
      const size_t from = t == 1 ? start : voxels_.back()[start];
      // With side 256, index 70000 is slice 1, row 17, column 112: 70000 - 65536 = 4464 = 17 * 256
      // + 112.
      const int slice = from / inSlice, row = from % inSlice / side, column = from % side;
      // In slices missing from the file, the displacement is 0.
      const Fvector3d d = slice < field.slices() ? field[slice][row][column] : Fvector3d{};
      const int toRow = nearestOf(row + d.x, side);
      voxels[start] = nearestOf(slice + d.z, slices) * inSlice + size_t(toRow) * side +
                      nearestOf(column + d.y, side);
      // Measured from the start of the path, not from the previous frame: rows 10, 13, 15 give a
      // reach of 5.
      reach_ = std::max(reach_, std::abs(toRow - int(start % inSlice / side)));
    }
    voxels_.push_back(std::move(voxels));
  }
}

void Correspondences::print() const {
  for (size_t t = 0; t < storedSlices_.size(); t++) {
    printf("\n\nCorrespondence field: Field.1.img.RigSubj%dToNext\n", int(t) + 1);
    printf("given: Last_image_size=%d Last_z_size=%d\n", side_, storedSlices_[t]);
  }
}

namespace {

struct InsideTissue : WithMask {
  const ImgAttribute *model;
  unsigned char GMVN_EDGE;

  bool changes(size_t voxel) const { return model[voxel].Tiss != 0; }
  Lanes step(size_t voxel, Lanes toMean) const {
    const unsigned char edge = model[voxel].Edge;
    // Vectors on these edges move only a hundredth of the usual step, 0.0058 instead of 0.58 of
    // `toMean`. Inside the mask they take the full masked step.
    const bool held = edge == GMVN_EDGE || edge == tissue::whiteNextToVentricle;
    return held && !isMasked(voxel) ? toMean * (factor / 100) : WithMask::step(voxel, toMean);
  }
};

struct Positions : TrackRule {
  static constexpr bool positions = true;
};

struct AlongCorrespondences : Positions {
  const Correspondences &correspondences;
  int side;

  // `t` must be at least 1, because the first frame has no table. `x` is the row and `y` the
  // column.
  Ivector3d voxel(int t, const Ivector3d &start, const Ivector3d &) const {
    const uint32_t inSlice = uint32_t(side) * side;
    const uint32_t at =
        correspondences.voxel(t, size_t(start.z) * inSlice + start.x * side + start.y);
    return {int(at % inSlice / side), int(at % side), int(at / inSlice)};
  }
};

void smoothOverTime(const SmoothedSequence &sequence, const SequenceSmoothing &smoothing,
                    const GuassianSmooth &filter, const char *end) {
  puts("Smoothing on t dimension!");
  const Positions rule = {{smoothing.Laplacian_SmoothCoeff}};
  // The pointer alone decides: existing paths are followed even if NoCorrespondence is set.
  const Correspondences *correspondences = sequence.correspondences;
  if (correspondences)
    smoothAlongTracks(sequence.fields, filter, correspondences->reach(),
                      AlongCorrespondences{rule, *correspondences, sequence.fields[0]->rows()});
  else
    smoothAlongTracks(sequence.fields, filter, separateTracks, rule);
  puts(end);
}

bool smoothsOverTime(const SmoothedSequence &sequence, const SequenceSmoothing &smoothing) {
  return smoothing.NoCorrespondence || sequence.correspondences;
}

}  // namespace

std::vector<WithMask> rulesWithMasks(const SmoothedSequence &sequence,
                                     const SequenceSmoothing &smoothing, float most) {
  // With the defaults, 0.58 / 0.9 gives 0.644. A factor of 0.95 would give 1.056 and is cut to 1,
  // so that no vector moves beyond its mean.
  const float factor = smoothing.Laplacian_SmoothCoeff,
              inMask = std::min(smoothing.Hippo_Weight * factor, most);
  const bool masksCount = !sequence.masks.empty() && sequence.ratio > 0.5;
  std::vector<WithMask> rules;
  // The rules point into the masks without owning them, so the masks must outlive the rules.
  for (size_t t = 0; t < sequence.fields.size(); t++)
    rules.push_back({{factor}, inMask, masksCount ? sequence.masks[t].data() : nullptr});
  return rules;
}

void SmoothDeformationField(const SmoothedSequence &sequence, const SequenceSmoothing &smoothing) {
  const int frames = sequence.fields.size();
  const GuassianSmooth filter(frames, frames, frames, Ends::open);
  const auto offsets = beginSmoothing(filter, !smoothing.UsePredictMdlAsSmoothFilter);
  const std::vector<WithMask> rules = rulesWithMasks(sequence, smoothing);
  // Both factors are the same in all frames, so the first rule stands for all. There must be at
  // least one frame.
  printf("LocalRatio=%f\nHippoRatio=%f \n", rules[0].factor, rules[0].inMask);
  smoothInPlace(sequence.fields, offsets, rules);
  if (smoothsOverTime(sequence, smoothing)) {
    if (sequence.correspondences) sequence.correspondences->print();
    smoothOverTime(sequence, smoothing, filter, "Smoothing finished!");
  }
  puts("End");
}

void SmoothDeformationField_edgePreseving(const SmoothedSequence &sequence,
                                          const SequenceSmoothing &smoothing,
                                          const SmoothingSettings &edges) {
  const int frames = sequence.fields.size();
  const GuassianSmooth filter(frames, frames, frames, Ends::open);
  const auto offsets = beginSmoothing(filter, !smoothing.UsePredictMdlAsSmoothFilter);
  std::vector<InsideTissue> rules;
  // rules.size() is still the index of the current frame here, because the rule is added only
  // afterwards.
  for (const WithMask &rule : rulesWithMasks(sequence, smoothing))
    rules.push_back({rule, sequence.models[rules.size()]->data(), edges.GMVN_EDGE});
  for (int pass = 0; pass < edges.SmoothingTimes; pass++) {
    printf("%d-th smoothing ... ", pass);
    printf("LocalRatio=%f\nHippoRatio=%f \n", rules[0].factor, rules[0].inMask);
    smoothInPlace(sequence.fields, offsets, rules);
    if (!smoothsOverTime(sequence, smoothing)) continue;
    if (pass == 0 && sequence.correspondences) sequence.correspondences->print();
    // This step uses one factor for all voxels, so background and ventricle edges are not held
    // back over time.
    smoothOverTime(sequence, smoothing, filter, "Smoothing on t finished!");
  }
  puts("End of edge-preserving smoothing!");
}
