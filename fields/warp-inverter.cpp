#include <algorithm>
#include <climits>

#include "fields/landings.h"
#include "lib/field/field_files.h"
#include "lib/program/command_line.h"

namespace {

const char usage[] =
    R"(USAGE: warp-inverter <VectorField> <output-reversed-field>
	 -h                   : there is head information in vector field 
	 -s <int>             : upsample rate (i.e. 1,2; default: 1) 
	 -z <int>             : your required z slice numer (should be bigger than z slice number in deformation field) 
	 -X <int>             : image size in XY plane; default: 256 
)";

// Marks voxels of the target grid that no piece reaches.
constexpr float noInverse = 100000;

// Fills the inverse from slice `first` to before `end` with the mean way back of the pieces that
// land around each voxel.
template <class Walk>
void invertInto(Volume<Fvector3d> &inverse, int first, int end, Walk &walk) {
  // Pieces beyond the border still count for the voxels inside, so the grid gets a margin. The
  // fourth lane sums the weights.
  constexpr int margin = 2;
  Volume<Lanes> sums(inverse.rows() + 2 * margin, inverse.columns() + 2 * margin,
                     end - first + 2 * margin);
  PieceScatter<Lanes> scatter(sums, margin, false, walk.paddedPieces(), first,
                              inverse.slices() + 2 * margin);
  walk.visitAll([&](int, int, int, const Pieces &pieces) {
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
        inverse[k][i][j] =
            sum[3] > 0 ? toVector(sum / -sum[3]) : Fvector3d{noInverse, noInverse, noInverse};
      }
}

// On a grid with this many slices.
Volume<Fvector3d> EstimateInverseDeformationField(const Volume<Fvector3d> &field, int s,
                                                  int slices) {
  for (int z = 0; z < field.slices(); z++) printf("z=%d\n", z);
  Volume<Fvector3d> inverse(field.rows(), field.columns(), slices);
  const bool split = field.rows() > 1;  // or pieces move like those of other slices
  fillInThreads(
      field, s, slices, split, [](int, int, int) { return true; },
      [&](int first, int end, auto walk) { invertInto(inverse, first, end, walk); });
  return inverse;
}

}  // namespace

int main(int argc, char **argv) {
  int side = 256, s = 1, slices = 0;
  bool header = false;
  readCommandLine(argc, argv, 2, usage,
                  {switchWithValue('h', &header), {'s', &s, 0}, {'z', &slices}, {'X', &side}});

  const auto field = header ? ReadSizedField(argv[1]) : ReadField(argv[1], side);
  if (header) printf("image_size=%d z_size=%d\n", field.rows(), field.slices());
  printf("vector field size: image_size=%d  z_size=%d\n", field.rows(), field.slices());
  if (slices > INT_MAX / 2) fail("option -z: %d slices are too many", slices);
  slices = std::max(slices, field.slices());
  printf("Your required slice number is %d\n", slices);
  if (header) printSizeWords(argv[1]);
  printf("interval=%f SampleNum=%d\n", pieceInterval(s), s);

  WriteImg(argv[2], EstimateInverseDeformationField(field, s, slices));
  return 0;
}
