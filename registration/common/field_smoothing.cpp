/*
 * Draws the vectors of a deformation field towards the mean of their neighbours, in place. Three
 * of the functions repeat or run smoothInPlace with a rule object built on PlainSmoothing, which
 * decides how far a voxel steps towards that mean. The attributes of the model supply the
 * ventricle edges and the tissue for these rules. The fast variant needs no model and applies a
 * sliding mean along rows, columns and slices in turn.
 */
#include "registration/common/field_smoothing.h"

#include <cstdio>

namespace {

bool isVentricleEdge(const ImgAttribute &a, const SmoothingSettings &settings) {
  return a.Edge == settings.GMVN_EDGE || a.Edge == 180;
}

// Ventricle edges move by at most 3 voxels.
struct VentricleEdgesLimited : PlainSmoothing {
  // The rules hold references to the model and the settings, so both must outlive the smoothing
  // call.
  const Volume<ImgAttribute> &model;
  const SmoothingSettings &settings;

  Lanes step(size_t voxel, Lanes toMean) const {
    const Lanes step = toMean * factor;
    if (!isVentricleEdge(model.data()[voxel], settings)) return step;
    const float length = Fvector3dmag(toVector(step));
    // Shortens the step without turning it: a step of length 6 is divided by 2. The limit applies
    // to a single step, so several passes can add up to more than 3.
    return length > 3 ? step / (length / 3) : step;
  }
};

struct InsideBrain : PlainSmoothing {
  const Volume<ImgAttribute> &model;

  bool changes(size_t voxel) const { return model.data()[voxel].Tiss != 0; }
};

// Ventricle edges are almost held, and draw their surroundings along.
struct VentricleEdgesHeld : InsideBrain {
  const SmoothingSettings &settings;

  Lanes step(size_t voxel, Lanes toMean) const {
    const Lanes step = toMean * factor;
    // With a factor of 0.5, an edge voxel goes 0.005 of the way to the mean, and other voxels go
    // half of it.
    return isVentricleEdge(model.data()[voxel], settings) ? step / 100.0f : step;
  }
  static constexpr bool weighted = true;
  bool countsTwice(size_t voxel) const { return isVentricleEdge(model.data()[voxel], settings); }
};

}  // namespace

void SmoothDeformationField(Volume<Fvector3d> &field) {
  puts("smoothing ...");
  smoothInPlace(field, calculate_hood_byIncreasingRadius(3), PlainSmoothing{0.5f});
  puts("End");
}

void SmoothDeformationField(Volume<Fvector3d> &field, const Volume<ImgAttribute> &model,
                            const SmoothingSettings &settings) {
  const PlainSmoothing plain{settings.DfmSmthCoeff};
  puts("\n\nsmoothing ...");
  printf("smoothing factor = %f\n", plain.factor);
  const auto offsets = calculate_hood_byIncreasingRadius(3);
  for (int pass = 0; pass < settings.DfmSmthTimes; pass++) {
    printf("The %d-th time of smoothing deformation field, without edge-preserving!\n", pass);
    // DfmSmthTimes sets the number of passes, but SmoothingTimes chooses the rule: from 2 upwards,
    // the steps of ventricle edges are limited.
    if (settings.SmoothingTimes < 2)
      smoothInPlace(field, offsets, plain);
    else
      smoothInPlace(field, offsets, VentricleEdgesLimited{plain, model, settings});
  }
  puts("End");
}

void SmoothDeformationFieldWithEdgePreserving(Volume<Fvector3d> &field,
                                              const Volume<ImgAttribute> &model, float ratio,
                                              const SmoothingSettings &settings) {
  puts("\nEdge preserving smoothing ...");
  // The factor falls as the ratio grows: 0.75 at ratio 0, 0.6875 at 0.5 and 0.5 at 1.
  const InsideBrain insideBrain{{float(0.75 - 0.25 * ratio * ratio)}, model};
  printf("Hierarchical ratio in edge-preserving smoothing : %f\n", insideBrain.factor);
  const auto offsets = calculate_hood_byIncreasingRadius(3);
  for (int pass = 0; pass < settings.SmoothingTimes; pass++) {
    printf("The %dth time ...\n", pass);
    // Within this loop, the condition holds just when a single pass was requested. With more
    // passes, the ventricle edges are held in each of them, the first included.
    if (settings.SmoothingTimes < 2)
      smoothInPlace(field, offsets, insideBrain);
    else
      smoothInPlace(field, offsets, VentricleEdgesHeld{insideBrain, settings});
  }
  puts("End");
}

namespace {

// Pulls the n vectors of a line halfway to the mean of those at most 3 away.
void smoothLine(Fvector3d *line, int n, size_t stride) {
  Lanes sum = {};
  int count = 0;
  auto add = [&](int at) {
    if (at >= n) return;
    sum += toLanes(line[at * stride]);
    count++;
  };
  // Adds the first three vectors, so that the loop below has to add one more per voxel. Near the
  // ends fewer vectors count: with n = 10, the mean is over 4 at either end and over 7 in the
  // middle.
  for (int at = 0; at < 3; at++) add(at);
  for (int at = 0; at < n; at++) {
    // This one has been smoothed since it was added.
    if (at >= 4) {
      sum -= toLanes(line[(at - 4) * stride]);
      count--;
    }
    add(at + 3);
    const Lanes old = toLanes(line[at * stride]);
    line[at * stride] = toVector(old + (sum / float(count) - old) * 0.5f);
  }
}

}  // namespace

void SmoothDeformationField_FastImplementation(Volume<Fvector3d> &field) {
  puts("smoothing ...");
  const int rows = field.rows(), columns = field.columns(), slices = field.slices();
#pragma omp parallel for
  for (int k = 0; k < slices; k++) {
    for (int i = 0; i < rows; i++) smoothLine(field[k][i], columns, 1);
    // A column is walked with a stride of one row, which requires the rows of a slice to lie next
    // to each other in memory. Threads do not meet here, because both loops stay within slice k.
    for (int j = 0; j < columns; j++) smoothLine(field[k][0] + j, rows, columns);
  }
#pragma omp parallel for
  // Lines across the slices touch the voxels of every slice, so this must wait until the first
  // parallel loop has ended. Here the threads divide the rows among them.
  for (int i = 0; i < rows; i++)
    for (int j = 0; j < columns; j++) smoothLine(field[0][i] + j, slices, size_t(rows) * columns);
  clampToVolume(field);
  puts("End");
}
