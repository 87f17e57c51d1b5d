// Estimates the inverse of a deformation field.
#include <omp.h>

#include <algorithm>
#include <cmath>

#include "lib/field/field_files.h"
#include "lib/field/pieces.h"
#include "lib/program/option_lines.h"
#include "lib/program/progress.h"

namespace {

const auto everyVoxel = [](int, int) { return true; };

// The field moves each voxel in pieces (see pieces.h). Stores, for each row, the range of slices
// that its pieces reach.
class Landings {
 public:
  Landings(const Volume<Fvector3d> &field, int s)
      : rows_(field.rows()), spans_(size_t(field.slices()) * field.rows()) {
#pragma omp parallel
    {
      PieceWalk walk(field, s);
#pragma omp for
      for (int z = 0; z < field.slices(); z++)
        walk.slice(z, everyVoxel, [&](int row, int, const Pieces &pieces) {
          Span &span = spans_[z * rows_ + row];
          for (int p = 0; p < pieces.count; p++) {
            const float slice = pieces.slice[p] + pieces.z[p];
            span.lowest = std::min(span.lowest, slice);
            span.highest = std::max(span.highest, slice);
          }
        });
    }
  }

  // Whether a piece of the row can contribute to slices `first` to `end` - 1.
  bool touch(int slice, int row, int first, int end) const {
    const Span &span = spans_[slice * rows_ + row];
    return span.highest > first - 2 && span.lowest < end + 1;
  }

 private:
  struct Span {
    float lowest = INFINITY, highest = -INFINITY;
  };
  size_t rows_;
  std::vector<Span> spans_;
};

// Computes slices `first` to `end` - 1 of the inverse. Each voxel gets the weighted mean of the
// reversed displacements of all pieces that are moved next to it. Only rows of the field for which
// chosen(slice, row) is true are visited.
template <class Chosen>
void invertInto(Volume<Fvector3d> &inverse, int first, int end, const Volume<Fvector3d> &field,
                int s, Progress &progress, Chosen chosen) {
  // Pieces that end up just outside the grid still contribute to voxels at its border, so `sums`
  // has a margin. The fourth lane sums the weights.
  constexpr int margin = 2;
  Volume<Lanes> sums(field.rows() + 2 * margin, field.columns() + 2 * margin,
                     end - first + 2 * margin);
  PieceWalk walk(field, s);
  PieceScatter<Lanes> scatter(sums, margin, false, walk.paddedPieces(), first,
                              inverse.slices() + 2 * margin);
  for (int z = 0; z < field.slices(); z++, progress.step())
    walk.slice(
        z, [&](int row, int) { return chosen(z, row); },
        [&](int, int, const Pieces &pieces) {
          scatter.add(
              pieces, [](float r, float c, float s) { return r * c * s; },
              [&](int p) {
                return Lanes{pieces.x[p], pieces.y[p], pieces.z[p], 1};
              });
        });

  for (int k = first; k < end; k++)
    for (int i = 0; i < inverse.rows(); i++)
      for (int j = 0; j < inverse.columns(); j++) {
        const Lanes sum = sums[k - first + margin][i + margin][j + margin];
        inverse[k][i][j] = sum[3] > 0 ? toVector(sum / -sum[3]) : noInverse;
      }
}

// `slices` is the number of slices of the result.
Volume<Fvector3d> EstimateInverseDeformationField(const Volume<Fvector3d> &field, int s,
                                                  int slices) {
  for (int z = 0; z < field.slices(); z++) printf("z=%d\n", z);
  Volume<Fvector3d> inverse(field.rows(), field.columns(), slices);
  // Each thread computes some slices of the result and adds the pieces in a fixed order, so that
  // the sums are the same for any number of threads.
  const int threads = std::min(omp_get_max_threads(), slices);
  Progress progress("inverting", (long long)threads * field.slices());
  if (threads == 1 || field.rows() == 1) {
    invertInto(inverse, 0, slices, field, s, progress, everyVoxel);
    return inverse;
  }
  const Landings landings(field, s);
#pragma omp parallel for schedule(static, 1)
  for (int t = 0; t < threads; t++) {
    const int first = (long long)slices * t / threads, end = (long long)slices * (t + 1) / threads;
    invertInto(inverse, first, end, field, s, progress, [&](int slice, int row) {
      // In the last slice, a piece can get the displacement of the previous piece, even from
      // another row. So no row may be left out.
      return slice == field.slices() - 1 || landings.touch(slice, row, first, end);
    });
  }
  return inverse;
}

}  // namespace

int main(int argc, char **argv) {
  int side = 256, s = 1, slices = 0;
  bool header = false;
  readOptionLines(
      argc, argv, 2,
      "<VectorField> <output-reversed-field>\n\tVoxels without an inverse get 100000 along each "
      "axis.",
      {{switchWithValue('h', &header), startsWithSize + "; the result does not"},
       {'s',
        "split each voxel into 2 s + 1 pieces along each axis; larger values close the gaps where "
        "the field enlarges the volume",
        &s},
       {'z', "number of slices in the result, if more than in the field", &slices},
       {'X', "width and height of the slices, in voxels; not used with -h", &side}});

  const auto field = header ? ReadSizedField(argv[1]) : ReadField(argv[1], side);
  if (header) printf("image_size=%d z_size=%d\n", field.rows(), field.slices());
  printf("vector field size: image_size=%d  z_size=%d\n", field.rows(), field.slices());
  slices = std::max(slices, field.slices());
  printf("Your required slice number is %d\n", slices);
  if (header) printSizeWords(argv[1]);
  printf("interval=%f SampleNum=%d\n", pieceInterval(s), s);

  WriteImg(argv[2], EstimateInverseDeformationField(field, s, slices));
  return 0;
}
