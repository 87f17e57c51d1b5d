// Attributes of a segmented brain volume: the kind of tissue boundary on which a voxel lies, and
// the mixture of tissues in a ball around each boundary voxel.
#pragma once

#include <cstdint>
#include <vector>

#include "lib/volume/neighbourhood.h"
#include "lib/volume/tissue_edges.h"
#include "lib/volume/volume.h"
#include "registration/engine/attribute_volumes.h"

// Classifies voxels by their tissue labels and stores the result in Edge.
template <class Attribute, class Classify>
void markEdges(Volume<Attribute> &attributes, Classify classify) {
  setByte(attributes, &Attribute::Edge,
          classifyByFaceNeighbours(
              attributes, [](const Attribute &a) { return a.Tiss; }, classify));
}

// Marks the tissue boundaries in Edge. Grey matter next to ventricles gets the given code.
void Get_WMedge_GmVnEdge_FromSegmentedImg(Volume<ImgAttribute> &attributes,
                                          unsigned char greyNextToVentricle);

// Up to four counts, added and subtracted at once.
typedef uint32_t Counts __attribute__((vector_size(16)));

// Counts voxels in a ball around any voxel.
class BallCounts {
 public:
  // count(voxel) is what a voxel adds; positions outside the volume add `outside`.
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
    const Counts *here = &running_[slice + reach_.z][row + reach_.x][column + reach_.y];
    Counts sum = {};
    for (ptrdiff_t end : ends_) sum += here[end];
    for (ptrdiff_t start : starts_) sum -= here[start];
    return sum;
  }

 private:
  BallCounts(int rows, int columns, int slices, const std::vector<Fvector3d> &ball);

  // The ball consists of runs of columns. With running counts along each row, a run only needs its
  // two ends.
  Ivector3d reach_;  // extent of the ball, and margin of the running counts
  Volume<Counts> running_;
  std::vector<ptrdiff_t> starts_, ends_;
};

// The offsets of the ball that describes a voxel's neighbourhood. Prints their number.
std::vector<Fvector3d> describingBall(int radius, const VoxelProportions &proportions = {});

// 1.2 * count / n as a byte, at most 255. roundedShare rounds to single precision on the way.
unsigned char roundedShare(int count, int n);
unsigned char exactShare(int count, int n);

// The radius of the balls that describe tissue, in voxels at full resolution.
constexpr double tissueBallRadius = 7;

// The border in which a ball would leave the volume.
struct Margins {
  int slices = 0, inSlice = 0;
};
inline Margins marginsOf(int radius, const VoxelProportions &proportions) {
  return {int(radius / proportions.z), int(radius / proportions.x)};
}

// Calls describe(voxel, counts) for all voxels outside the margins. Off edges the counts are 0.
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

// Limits of the attributes by which driving voxels are selected.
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
// For the model: at first, and once its driving voxels are selected again.
constexpr SelectionThresholds firstThresholds = {229, 102, 21, 255, 63};
SelectionThresholds relaxedThresholds(float ratio);

// Describes the ball around every boundary voxel: the share outside white matter in Geom, of
// ventricles in VNvlm, of fluid and background in CSFBG. Voxels in the margins are not changed.
void Compute_GeometricFeatures(Volume<ImgAttribute> &attributes, int radius,
                               const VoxelProportions &proportions);
void describeTissue(Volume<ImgAttribute> &attributes, const std::vector<Fvector3d> &ball,
                    const Margins &margins);
