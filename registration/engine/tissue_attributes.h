// Attributes of a segmented brain volume: the kind of tissue boundary at each voxel, and the
// mixture of tissues in a ball around each boundary voxel.
#pragma once

#include <cstdint>
#include <vector>

#include "lib/volume/neighbourhood.h"
#include "lib/volume/tissue_edges.h"
#include "lib/volume/volume.h"
#include "registration/engine/attribute_volumes.h"

// Sets Edge to the boundary code that `classify` computes from the labels of a voxel and its face
// neighbours.
template <class Attribute, class Classify>
void markEdges(Volume<Attribute> &attributes, Classify classify) {
  setByte(attributes, &Attribute::Edge,
          classifyByFaceNeighbours(
              attributes, [](const Attribute &a) { return a.Tiss; }, classify));
}

// Sets Edge to the boundary code of each voxel. Grey matter next to ventricles gets the given code.
void Get_WMedge_GmVnEdge_FromSegmentedImg(Volume<ImgAttribute> &attributes,
                                          unsigned char greyNextToVentricle);

// Up to four counts, which are added and subtracted together.
typedef uint32_t Counts __attribute__((vector_size(16)));

// Counts the voxels with certain properties in a ball around any voxel.
class BallCounts {
 public:
  // count(voxel) returns the numbers that a voxel adds to the counts. Positions outside the volume
  // add `outside`.
  template <class T, class Count>
  BallCounts(const Volume<T> &volume, const std::vector<Fvector3d> &ball, Count count,
             Counts outside = Counts{})
      : BallCounts(volume.rows(), volume.columns(), volume.slices(), ball) {
#pragma omp parallel for
    for (int k = 0; k < running_.slices(); k++)
      for (int i = 0; i < running_.rows(); i++)
        for (int j = 0; j < running_.columns() - 1; j++) {
          const int slice = k - reach_.z, row = i - reach_.x, column = j - reach_.y;
          running_[k][i][j + 1] =
              running_[k][i][j] +
              (volume.contains(slice, row, column) ? count(volume[slice][row][column]) : outside);
        }
  }

  Counts operator()(int slice, int row, int column) const {
    const Counts *here = &running_[Ivector3d{row, column, slice} + reach_];
    Counts sum = {};
    for (ptrdiff_t end : ends_) sum += here[end];
    for (ptrdiff_t start : starts_) sum -= here[start];
    return sum;
  }

 private:
  BallCounts(int rows, int columns, int slices, const std::vector<Fvector3d> &ball);

  // `running_` holds cumulative counts along each row. The count for a run of adjacent voxels is
  // the difference of two cumulative counts, so each row of the ball takes one subtraction.
  Ivector3d reach_;  // radius of the ball along each axis; also the margin of `running_`
  Volume<Counts> running_;
  std::vector<ptrdiff_t> starts_, ends_;
};

// Returns the offsets of the ball that is used to describe a voxel's neighbourhood. Prints their
// number.
std::vector<Fvector3d> describingBall(int radius, const VoxelProportions &proportions = {});

// 1.2 * count / n as a byte, where 255 stands for 1 or more. roundedShare rounds count / n to
// single precision first.
unsigned char roundedShare(int count, int n);
unsigned char exactShare(int count, int n);

// The radius of the balls that describe tissue, in voxels at full resolution.
constexpr double tissueBallRadius = 7;

// The width of the border, in voxels, in which a ball would extend beyond the volume.
struct Margins {
  int slices = 0, inSlice = 0;
};
inline Margins marginsOf(int radius, const VoxelProportions &proportions) {
  return {int(radius / proportions.z), int(radius / proportions.x)};
}

// Calls describe(voxel, counts) for all voxels outside the margins. If a voxel is not on a
// boundary, the counts are 0.
template <class Attribute, class Describe>
void describeEdges(Volume<Attribute> &attributes, const BallCounts &counts, const Margins &margins,
                   Describe describe) {
#pragma omp parallel for schedule(dynamic)
  for (int k = margins.slices; k < attributes.slices() - margins.slices; k++)
    for (int i = margins.inSlice; i < attributes.rows() - margins.inSlice; i++)
      for (int j = margins.inSlice; j < attributes.columns() - margins.inSlice; j++) {
        Attribute &a = attributes[k][i][j];
        describe(a, a.Edge ? counts(k, i, j) : Counts{});
      }
}

// The thresholds that select driving voxels by their attributes.
struct SelectionThresholds {
  unsigned char geometric, band, ventricle, ventricleMost, fluid;

  bool operator()(const ImgAttribute &a) const {
    const int bandFloor = band / 1.1;
    return a.Edge != 0 && a.VNvlm <= ventricleMost &&
           (a.Geom > geometric || (a.Geom < band && a.Geom > bandFloor) || a.VNvlm > ventricle ||
            a.CSFBG > fluid);
  }
};

constexpr SelectionThresholds subjectThresholds = {229, 102, 63, 255, 63};
// For the model at the start of a run.
constexpr SelectionThresholds firstThresholds = {229, 102, 21, 255, 63};
// For the model later in the run, when its driving voxels are selected again.
SelectionThresholds relaxedThresholds(float ratio);

// Sets the attributes that describe the ball around every boundary voxel: Geom to the fraction that
// is not white matter, VNvlm to the fraction of ventricles, CSFBG to the fraction of fluid and
// background. roundedShare and exactShare convert the fractions to bytes. Other voxels get 0, but
// voxels in the margins are not changed.
void Compute_GeometricFeatures(Volume<ImgAttribute> &attributes, int radius,
                               const VoxelProportions &proportions);
void describeTissue(Volume<ImgAttribute> &attributes, const std::vector<Fvector3d> &ball,
                    const Margins &margins);
