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
      const size_t from = t == 1 ? start : voxels_.back()[start];
      const int slice = from / inSlice, row = from % inSlice / side, column = from % side;
      // Slices that the file lacks stay in place.
      const Fvector3d d = slice < field.slices() ? field[slice][row][column] : Fvector3d{};
      const int toRow = nearestOf(row + d.x, side);
      voxels[start] = nearestOf(slice + d.z, slices) * inSlice + size_t(toRow) * side +
                      nearestOf(column + d.y, side);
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

// The factors outside the mask's regions and inside.
struct Factors {
  float local, inMask;

  Factors(const SequenceSmoothing &smoothing, float most)
      : local(smoothing.Laplacian_SmoothCoeff),
        inMask(std::min(smoothing.Hippo_Weight * local, most)) {}
};

// The regions of a frame count from half of the run on. Null when there are none.
const unsigned char *maskOf(const SmoothedSequence &sequence, size_t frame) {
  return sequence.masks.empty() || sequence.ratio <= 0.5 ? nullptr : sequence.masks[frame].data();
}

struct WithMask : PlainSmoothing {
  float inMask;
  const unsigned char *mask;

  bool isMasked(size_t voxel) const { return mask && mask[voxel]; }
  Lanes step(size_t voxel, Lanes toMean) const {
    return toMean * (isMasked(voxel) ? inMask : factor);
  }
};

struct InsideTissue : WithMask {
  const ImgAttribute *model;
  unsigned char GMVN_EDGE;

  bool changes(size_t voxel) const { return model[voxel].Tiss != 0; }
  Lanes step(size_t voxel, Lanes toMean) const {
    const unsigned char edge = model[voxel].Edge;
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

// Pulls every vector to what filter(means) makes of the means around its voxel in all frames.
template <class Filter>
void pullTogether(const SmoothedSequence &sequence, const std::vector<Ivector3d> &offsets,
                  const Factors &factors, Filter filter) {
  const FieldFrames &fields = sequence.fields;
  const int rows = fields[0]->rows(), columns = fields[0]->columns(), slices = fields[0]->slices();
  orderedPipeline(slices, rows, 1, [&] {
    return [&, filter, means = FrameVectors(fields.size())](int k, int i) mutable {
      for (int j = 0; j < columns; j++) {
        for (size_t t = 0; t < fields.size(); t++)
          means[t] = meanOfNeighbours(*fields[t], k, i, j, offsets, PlainSmoothing{});
        filter(means);
        for (size_t t = 0; t < fields.size(); t++) {
          Fvector3d &v = (*fields[t])[k][i][j];
          const WithMask rule = {{factors.local}, factors.inMask, maskOf(sequence, t)};
          v = toVector(toLanes(v) + rule.step(&v - fields[t]->data(), means[t] - toLanes(v)));
          clampToVolume(v, i, j, k, rows, columns, slices);
        }
      }
    };
  });
}

}  // namespace

void SmoothDeformationField(const SmoothedSequence &sequence, const SequenceSmoothing &smoothing) {
  const int frames = sequence.fields.size();
  const GuassianSmooth filter(frames, frames, frames, Ends::open);
  const auto offsets = beginSmoothing(filter, !smoothing.UsePredictMdlAsSmoothFilter);
  const Factors factors(smoothing, 1);
  printf("LocalRatio=%f\nHippoRatio=%f \n", factors.local, factors.inMask);
  std::vector<WithMask> rules;
  for (int t = 0; t < frames; t++)
    rules.push_back({{factors.local}, factors.inMask, maskOf(sequence, t)});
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
  const Factors factors(smoothing, 1);
  std::vector<InsideTissue> rules;
  for (int t = 0; t < frames; t++)
    rules.push_back({{{factors.local}, factors.inMask, maskOf(sequence, t)},
                     sequence.models[t]->data(),
                     edges.GMVN_EDGE});
  for (int pass = 0; pass < edges.SmoothingTimes; pass++) {
    printf("%d-th smoothing ... ", pass);
    printf("LocalRatio=%f\nHippoRatio=%f \n", factors.local, factors.inMask);
    smoothInPlace(sequence.fields, offsets, rules);
    if (!smoothsOverTime(sequence, smoothing)) continue;
    if (pass == 0 && sequence.correspondences) sequence.correspondences->print();
    smoothOverTime(sequence, smoothing, filter, "Smoothing on t finished!");
  }
  puts("End of edge-preserving smoothing!");
}

void SmoothDeformationField_Dec30(const SmoothedSequence &sequence,
                                  const SequenceSmoothing &smoothing) {
  const bool predicts = smoothing.UsePredictMdlAsSmoothFilter;
  const GuassianSmooth filter(sequence.fields.size(), 1, 0.5, Ends::open);
  const auto offsets = beginSmoothing(filter, !predicts);
  const Factors factors(smoothing, 1);
  printf("LocalRatio=%f\nHippoRatio=%f  wt=%f\n", factors.local, factors.inMask, smoothing.T_weig);
  printf("%s smoothing filter is used on t dimension.\n", predicts ? "Predict-based" : "Guassian");
  pullTogether(sequence, offsets, factors, [&, scratch = FrameVectors()](FrameVectors &m) mutable {
    if (predicts)
      PredictBasedSmooth(m);
    else
      filter(m.data(), scratch);
  });
  puts("End");
}

void SmoothDeformationField_Dec2(const SmoothedSequence &sequence,
                                 const SequenceSmoothing &smoothing) {
  const auto offsets = beginSmoothing(GuassianSmooth(1, 0, 1, Ends::open), false);
  for (int offset : {-1, 0, 1}) printf("%d:  %f\n", offset, 1.0);
  const Factors factors(smoothing, 0.9f);
  const float w = smoothing.T_weig;
  printf("LocalRatio=%f\nHippoRatio=%f  wt=%f\n", factors.local, factors.inMask, w);
  pullTogether(sequence, offsets, factors, [w](FrameVectors &means) {
    // Beyond the ends the first and the last frame go on.
    const FrameVectors m = means;
    const int last = int(m.size()) - 1;
    if (last < 1) return;
    means[0] = (w * m[1] + (1 + w) * m[0]) / (1 + 2 * w);
    means[last] = (w * m[last - 1] + (1 + w) * m[last]) / (1 + 2 * w);
    for (int t = 1; t < last; t++) means[t] = (w * m[t - 1] + m[t] + w * m[t + 1]) / (1 + 2 * w);
  });
  puts("End");
}
