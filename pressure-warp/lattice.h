// The solved displacement between the grid points, and the lattice of samples by which volumes are
// carried along.
#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "lib/numeric/lanes.h"
#include "lib/volume/volume.h"
#include "pressure-warp/settings.h"

// The displacement of every grid point, in grid units or multiplied by the scales of its
// components. Interpolation adds differences: where the displacement is the same all around it is
// exact, so that a region that moves as a whole gets neither holes nor doubles.
class GridField {
 public:
  explicit GridField(const Volume<Fvector3d> &displacement, const Fvector3d &scales = {1, 1, 1})
      : field_(Volume<Lanes>::like(displacement)) {
    for (size_t n = 0; n < field_.size(); n++)
      field_.data()[n] = toLanes(displacement.data()[n]) * toLanes(scales);
  }

  // A line along the columns, these shares of the way from slice k and row i to the next ones.
  struct Line {
    const Lanes *below, *belowNext, *above, *aboveNext;
    float slice, row;

    // At a grid column.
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

// The samples along one axis: so many in every cell of the grid, numbered from 0, and `perVoxel` of
// them a voxel. Counting them keeps those on whole voxels there.
struct AxisSamples {
  float spacing;
  int cells, count, perVoxel;

  float place(int cell, int number) const { return cell * spacing + number / float(perVoxel); }
  float share(int number) const { return number / (perVoxel * spacing); }
};

struct Lattice {
  AxisSamples inSlice, slices;

  // The cells end with samples on their far faces, so that there is none beyond the last grid
  // points.
  static Lattice upToFaces(const Settings &s, int fineness) {
    return make(s, fineness, s.gridSlices - 2 * s.offset - 1,
                [](float inCell) { return int(inCell) + 1; });
  }
  // One sample for every voxel and output slice.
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

// The slices of the volume that one thread looks after.
struct Band {
  int first, last;
  bool contains(int slice) const { return slice >= first && slice < last; }
};

class SampleWalk {
 public:
  // The samples are carried into a volume with so many slices, several to one of the grid's volume.
  SampleWalk(const Settings &settings, const Volume<Fvector3d> &displacement,
             const Lattice &lattice, int slices)
      : lattice_(lattice),
        talairach_(settings.talairach),
        firstLayer_(settings.offset),
        slices_(slices),
        solvedSlices_(settings.solvedSlices),
        field_(displacement,
               {settings.spacing, settings.spacing, settings.spacing * settings.talairach}) {}

  // Calls visit(from, to, band) for every sample: `from` is its voxel, `to` the place to which it
  // is carried (row, column, slice), with `rounding` added to both. What reaches a voxel reaches it
  // in the lattice's order, offset after offset. Every band has a thread, which may change no more
  // than its band's slices and also meets samples that go elsewhere.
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
    // Copies, or every byte that the visit writes could have changed them.
    const AxisSamples inSlice = lattice_.inSlice, slices = lattice_.slices;
    const int k = firstLayer_ + layer;
    const GridField::Line line =
        field_.line(k, row, slices.share(number.z), inSlice.share(number.x));
    const float across = inSlice.share(number.y);
    const float rowPlace = inSlice.place(row, number.x), slicePlace = slices.place(layer, number.z);
    Ivector3d from = {int(rowPlace + rounding), 0, int(slicePlace + rounding)};
    // The grid's last cells may reach further than the volume for which it was solved.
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

  // The cells' rows (layer, row) from which samples may be carried into the band.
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
        // A sample may be rounded up and may reach one slice further. One that leaves the volume
        // may stay on the first or the last slice.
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
