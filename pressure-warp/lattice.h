// Interpolation of the solved displacement, and the lattice of samples used to warp volumes.
#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "lib/numeric/lanes.h"
#include "lib/volume/volume.h"
#include "pressure-warp/settings.h"

// The displacement of each grid point, in grid units times `scales`. Interpolating as a + (b - a) *
// share is exact between equal displacements, so that a region that moves as a whole gets no holes
// or duplicates from rounding.
class GridField {
 public:
  explicit GridField(const Volume<Fvector3d> &displacement, const Fvector3d &scales = {1, 1, 1})
      : field_(Volume<Lanes>::like(displacement)) {
    for (size_t n = 0; n < field_.size(); n++)
      field_.data()[n] = toLanes(displacement.data()[n]) * toLanes(scales);
  }

  // An interpolated grid row: a fraction `slice` of the way from slice k to k + 1, and a
  // fraction `row` of the way from row i to i + 1.
  struct Line {
    const Lanes *below, *belowNext, *above, *aboveNext;
    float slice, row;

    // The displacement at grid column j.
    Lanes operator[](int j) const {
      return between(between(below[j], belowNext[j], row), between(above[j], aboveNext[j], row),
                     slice);
    }
    Lanes at(int j, float share) const { return between((*this)[j], (*this)[j + 1], share); }
  };
  Line line(int k, int i, float slice, float row) const {
    return {field_[k][i], field_[k][i + 1], field_[k + 1][i], field_[k + 1][i + 1], slice, row};
  }
  static Lanes between(Lanes a, Lanes b, float share) { return a + (b - a) * share; }

  const Volume<Lanes> &points() const { return field_; }

 private:
  Volume<Lanes> field_;
};

// The samples along one axis. Each grid cell has `count` samples, numbered from 0, and each voxel
// has `perVoxel`. Positions are computed from these numbers, so that rounding errors do not
// accumulate.
struct AxisSamples {
  float spacing;
  int cells, count, perVoxel;

  float place(int cell, int number) const { return cell * spacing + number / float(perVoxel); }
  float share(int number) const { return number / (perVoxel * spacing); }
};

struct Lattice {
  AxisSamples inSlice, slices;

  // Each cell also has samples on its far faces, so that the last samples lie on the last grid
  // points.
  static Lattice upToFaces(const Settings &s, int fineness) {
    return make(s, fineness, s.gridSlices - 2 * s.offset - 1,
                [](float inCell) { return int(inCell) + 1; });
  }
  // One sample per voxel within slices, and one per output slice.
  static Lattice ofVoxels(const Settings &s) {
    return make(s, 1, s.gridSlices - 2 * s.offset,
                [](float inCell) { return int(std::ceil(inCell)); });
  }

 private:
  template <class Count>
  static Lattice make(const Settings &s, int fineness, int layers, Count count) {
    const int ofSlice = fineness * s.talairach;
    return {{s.spacing, s.gridSide - 1, count(fineness * s.spacing), fineness},
            {s.spacing, layers, count(ofSlice * s.spacing), ofSlice}};
  }
};

// The slices that one thread writes, excluding `last`.
struct Band {
  int first, last;
  bool contains(int slice) const { return slice >= first && slice < last; }
};

class SampleWalk {
 public:
  // `slices` is the number of slices of the volume into which the samples are moved.
  SampleWalk(const Settings &settings, const Volume<Fvector3d> &displacement,
             const Lattice &lattice, int slices)
      : lattice_(lattice),
        talairach_(settings.talairach),
        firstLayer_(settings.offset),
        slices_(slices),
        solvedSlices_(settings.solvedSlices),
        field_(displacement,
               {settings.spacing, settings.spacing, settings.spacing * settings.talairach}) {}

  // Calls visit(from, to, band) for the samples: `from` is the sample's voxel, `to` its new
  // position (row, column, slice), with `rounding` added to both. Each band has its own thread.
  // `visit` may only change slices of its band and must skip samples that move elsewhere. Samples
  // that reach the same voxel are always visited in the same order, regardless of the number of
  // bands.
  template <class Visit>
  void operator()(int bands, float rounding, Visit visit) const {
#pragma omp parallel for schedule(static, 1)
    for (int b = 0; b < bands; b++) {
      const Band band = {int((long long)slices_ * b / bands),
                         int((long long)slices_ * (b + 1) / bands)};
      const std::vector<Ivector2d> cellRows = rowsReaching(band);
      for (int fx = 0; fx < lattice_.inSlice.count; fx++)
        for (int fy = 0; fy < lattice_.inSlice.count; fy++)
          for (int fz = 0; fz < lattice_.slices.count; fz++)
            for (const auto &[layer, row] : cellRows)
              walkRow(layer, row, {fx, fy, fz}, rounding, band, visit);
    }
  }

 private:
  template <class Visit>
  void walkRow(int layer, int row, const Ivector3d &number, float rounding, const Band &band,
               Visit visit) const {
    // Local copies: otherwise the compiler reloads them after each byte that `visit` writes.
    const AxisSamples inSlice = lattice_.inSlice, slices = lattice_.slices;
    const int k = firstLayer_ + layer;
    const GridField::Line line =
        field_.line(k, row, slices.share(number.z), inSlice.share(number.x));
    const float across = inSlice.share(number.y);
    const float rowPlace = inSlice.place(row, number.x), slicePlace = slices.place(layer, number.z);
    Ivector3d from = {int(rowPlace + rounding), 0, int(slicePlace + rounding)};
    // The grid's last cells may extend beyond the last slice of the volume.
    if (from.z >= solvedSlices_) return;
    Lanes left = line[0];
    for (int j = 0; j < inSlice.cells; j++) {
      const Lanes right = line[j + 1];
      const float columnPlace = inSlice.place(j, number.y);
      from.y = int(columnPlace + rounding);
      const Lanes here = {rowPlace, columnPlace, slicePlace * talairach_, 0};
      visit(from, here + GridField::between(left, right, across) + rounding, band);
      left = right;
    }
  }

  // The rows of cells (layer, row) whose samples may reach the band.
  std::vector<Ivector2d> rowsReaching(const Band &band) const {
    std::vector<Ivector2d> rows;
    for (int layer = 0; layer < lattice_.slices.cells; layer++)
      for (int row = 0; row < lattice_.inSlice.cells; row++) {
        float low = INFINITY, high = -INFINITY;
        for (int k : {layer, layer + 1})
          for (int i : {row, row + 1})
            for (int j = 0; j <= lattice_.inSlice.cells; j++) {
              const float moved = field_.points()[firstLayer_ + k][i][j][2];
              low = std::min(low, moved);
              high = std::max(high, moved);
            }
        // The margin allows for rounding and for visits that also change the next slice. Samples
        // that leave the volume may be added to its first or last slice.
        const float place = layer * lattice_.slices.spacing * talairach_,
                    height = lattice_.slices.spacing * talairach_;
        if (std::min(place + low, float(slices_)) < band.last + 2 &&
            std::max(place + height + high, 0.0f) > band.first - 2)
          rows.push_back({layer, row});
      }
    return rows;
  }

  const Lattice lattice_;
  const int talairach_, firstLayer_, slices_, solvedSlices_;
  const GridField field_;
};
