#include <algorithm>

#include "libvolume/command_line.h"
#include "registration/common/field_files.h"
#include "registration/common/pieces.h"

namespace {

const char usage[] =
    R"(USAGE: morph-inbetween-frames <img A> <img B> <Deformation B to A> <output img base name>
	 -s <int>             : xy_size for input image image size, default : 256 
	 -m <int>             : the number of images to interpolate 
)";

// Every frame needs the same displacements, so several are built in one walk over the pieces.
constexpr int framesAtOnce = 16;

using Image = Volume<unsigned char>;

// The voxels that the pieces of one voxel reach after a part of their way. Voxels of the last row,
// column and slice count as outside.
class Targets {
 public:
  explicit Targets(const PieceWalk &walk)
      : row_(walk.paddedPieces()), column_(row_), slice_(row_) {}

  void find(const Pieces &pieces, float part, const Image &grid) {
    const int rows = grid.rows() - 1, columns = grid.columns() - 1, slices = grid.slices() - 1;
#pragma omp simd
    for (int p = 0; p < pieces.padded; p++) {
      row_[p] = nearestIndex(pieces.row[p] + part * pieces.x[p], rows);
      column_[p] = nearestIndex(pieces.column[p] + part * pieces.y[p], columns);
      slice_[p] = nearestIndex(pieces.slice[p] + part * pieces.z[p], slices);
    }
  }
  bool inside(int p) const {
    return (row_[p] | column_[p] | slice_[p]) >= 0;
  }
  template <class Grid>
  auto &voxel(Grid &grid, int p) const {
    return grid[slice_[p]][row_[p]][column_[p]];
  }

 private:
  std::vector<int> row_, column_, slice_;
};

// How far a frame lies on the way from image A to image B.
float shareOfB(int frame, int last) {
  return last == 0 ? 0 : float(frame) / last;
}

// The frames from `first` on, as many as `frames` has room for.
void buildFrames(const Image &a, const Image &b, const Volume<Fvector3d> &field, int s, int first,
                 int last, std::vector<Image> &frames) {
  PieceWalk walk(field, s);
  Targets source(walk), target(walk);
  std::vector<float> fromA(walk.paddedPieces());
  for (int z = 0; z < b.slices(); z++)
    walk.slice(
        z, [](int, int) { return true; },
        [&](int i, int j, const Pieces &pieces) {
          source.find(pieces, 1, a);
          for (int p = 0; p < pieces.count; p++)
            fromA[p] = source.inside(p) ? source.voxel(a, p) : -1;
          for (size_t f = 0; f < frames.size(); f++) {
            const float shareB = shareOfB(first + int(f), last), shareA = 1 - shareB;
            target.find(pieces, shareA, frames[f]);
            for (int p = 0; p < pieces.count; p++)
              if (fromA[p] >= 0 && target.inside(p))
                target.voxel(frames[f], p) =
                    (unsigned char)(shareA * fromA[p] + shareB * b[z][i][j]);
          }
        });
}

}  // namespace

int main(int argc, char **argv) {
  int last = 10, side = 256, s = 1;
  readCommandLine(argc, argv, 4, usage, {{'m', &last, 0}, {'s', &side}, {'r', &s, 0}});
  printf("NumofImgsToInterp=%d\nSampleNum=%d\n", last, s);

  const Image a = ReadImg<unsigned char>(argv[1], side, side);
  puts("\n\n^^^^  Image A input!");
  printf("image size: image_size=%d  z_size=%d\n", side, a.slices());
  const Image b = ReadImg<unsigned char>(argv[2], side, side, a.slices());
  puts("\n\n^^^^  Image B input!");
  const Volume<Fvector3d> stored = ReadImg<Fvector3d>(argv[3], side, side);
  printf("given: Last_image_size=%d Last_z_size=%d\n", side, stored.slices());
  Volume<Fvector3d> field(side, side, a.slices());
  carryField(stored, 1, 1, field);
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
