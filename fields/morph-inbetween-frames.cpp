// Computes intermediate images between two volumes, given the field between them.
#include <algorithm>

#include "lib/field/field_files.h"
#include "lib/field/pieces.h"
#include "lib/program/option_lines.h"

namespace {

// All frames need the same displacements, so several frames are computed in one pass over the
// pieces.
constexpr int framesAtOnce = 16;

using Image = Volume<unsigned char>;

// Like nearestIndex, but without the range test, for coordinates of 0 or more. Comparing the
// fraction is exact; coordinate + 0.5 could be rounded in single precision.
inline int nearestInside(float coordinate) {
  const int whole = int(coordinate);
  return whole + (coordinate - whole >= 0.5f);
}

// Finds the voxel that each piece has reached after part of its displacement. The last row, column
// and slice are treated as outside.
class Targets {
 public:
  Targets(const PieceWalk &walk, const Image &grid)
      : rows_(grid.rows() - 1),
        columns_(grid.columns() - 1),
        slices_(grid.slices() - 1),
        row_(walk.paddedPieces()),
        column_(row_),
        slice_(row_) {}

  // Finds the voxels that the pieces have reached after the fraction `part` of their displacement.
  // `allInside` is the result of allInside(pieces).
  void find(const Pieces &pieces, float part, bool allInside) {
    if (allInside)
      find(pieces, part, [](float coordinate, int) { return nearestInside(coordinate); });
    else
      find(pieces, part, nearestIndex);
  }

  // Whether all pieces stay inside the grid during the whole displacement, at coordinates of 0 or
  // more. As displacements are straight, it is enough to test both ends.
  bool allInside(const Pieces &pieces) const {
    const auto between = [](float start, float way, int n) {
      return (start >= 0) & (start < n - 0.5f) & (start + way >= 0) & (start + way < n - 0.5f);
    };
    bool inside = true;
    for (int p = 0; p < pieces.count; p++)
      inside &= between(pieces.row[p], pieces.x[p], rows_) &
                between(pieces.column[p], pieces.y[p], columns_) &
                between(pieces.slice[p], pieces.z[p], slices_);
    return inside;
  }

  bool inside(int p) const { return (row_[p] | column_[p] | slice_[p]) >= 0; }
  template <class Grid>
  auto &voxel(Grid &grid, int p) const {
    return grid[slice_[p]][row_[p]][column_[p]];
  }

 private:
  template <class Index>
  void find(const Pieces &pieces, float part, Index index) {
#pragma omp simd
    for (int p = 0; p < pieces.padded; p++) {
      row_[p] = index(pieces.row[p] + part * pieces.x[p], rows_);
      column_[p] = index(pieces.column[p] + part * pieces.y[p], columns_);
      slice_[p] = index(pieces.slice[p] + part * pieces.z[p], slices_);
    }
  }

  const int rows_, columns_, slices_;
  std::vector<int> row_, column_, slice_;
};

// Returns the weight of image B in a frame: 0 for the first frame, 1 for the last.
float shareOfB(int frame, int last) {
  return last == 0 ? 0 : float(frame) / last;
}

// Blends the values of both images for each piece. `a` contains the values of image A; `b` is the
// value of image B, already multiplied by its weight.
void blend(const std::vector<float> &a, float shareA, float b, std::vector<int> &blended) {
  // Larger than the rounding errors. Without it, two equal labels could give a label lower by 1.
  constexpr float tolerance = 1e-4f;
#pragma omp simd
  for (size_t p = 0; p < a.size(); p++) blended[p] = int(shareA * a[p] + b + tolerance);
}

// Computes the images in `frames`, which are numbered from `first`. `last` is the number of the
// last frame that the program writes.
void buildFrames(const Image &a, const Image &b, const Volume<Fvector3d> &field, int s, int first,
                 int last, std::vector<Image> &frames) {
  PieceWalk walk(field, s);
  Targets source(walk, a), target(walk, a);
  std::vector<float> fromA(walk.paddedPieces());
  std::vector<int> blended(walk.paddedPieces());
  for (int z = 0; z < b.slices(); z++)
    walk.slice(
        z, [](int, int) { return true; },
        [&](int i, int j, const Pieces &pieces) {
          const bool allInside = target.allInside(pieces);
          source.find(pieces, 1, allInside);
          for (int p = 0; p < pieces.count; p++)
            fromA[p] = source.inside(p) ? source.voxel(a, p) : -1;
          const float fromB = b[z][i][j];
          for (size_t f = 0; f < frames.size(); f++) {
            const float shareB = shareOfB(first + int(f), last), shareA = 1 - shareB;
            target.find(pieces, shareA, allInside);
            blend(fromA, shareA, shareB * fromB, blended);
            for (int p = 0; p < pieces.count; p++)
              if (allInside || (fromA[p] >= 0 && target.inside(p)))
                target.voxel(frames[f], p) = blended[p];
          }
        });
}

}  // namespace

int main(int argc, char **argv) {
  int last = 10, side = 256, s = 1;
  readOptionLines(
      argc, argv, 4,
      "<img A> <img B> <Deformation B to A> <output img base name>\n\tWith the field of a "
      "registration, A is the subject and B the model.\n\tVoxels without a counterpart in the "
      "other image are 0 in all resulting images, and so are the last row, column and slice.",
      {{'m',
        "number N of steps from A to B: writes N + 1 images, from NAME.interp0 (A) to "
        "NAME.interpN (B)",
        &last, 0},
       {'s', "width and height of the slices, in voxels", &side},
       {'r',
        "split each voxel into 2 r + 1 pieces along each axis; larger values close the "
        "gaps that appear where the field stretches an image. Unless this is 0, the "
        "content of the images between A and B is shifted by a third to half a voxel "
        "towards the first row, column and slice",
        &s}});
  printf("NumofImgsToInterp=%d\nSampleNum=%d\n", last, s);

  const Image a = ReadImg<unsigned char>(argv[1], side, side);
  puts("\n\n^^^^  Image A input!");
  printf("image size: image_size=%d  z_size=%d\n", side, a.slices());
  const Image b = ReadImg<unsigned char>(argv[2], side, side, a.slices());
  puts("\n\n^^^^  Image B input!");
  Volume<Fvector3d> stored = ReadField(argv[3], side);
  printf("given: Last_image_size=%d Last_z_size=%d\n", side, stored.slices());
  const Volume<Fvector3d> field = fieldOnGrid(argv[3], std::move(stored), side, a.slices());
  printf("interval=%f SampleNum=%d\nstart interpolation ...\n", pieceInterval(s), s);

  for (int first = 0; first <= last; first += framesAtOnce) {
    std::vector<Image> frames;
    for (int i = first; i <= std::min(last, first + framesAtOnce - 1); i++)
      frames.emplace_back(side, side, a.slices());
    buildFrames(a, b, field, s, first, last, frames);
    for (size_t i = 0; i < frames.size(); i++) {
      printf("output image %d\n", first + int(i));
      WriteImg(argv[4] + (".interp" + std::to_string(first + i)), frames[i]);
    }
  }
  return 0;
}
