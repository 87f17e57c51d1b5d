#include "lib/field/affine_file.h"
#include "lib/field/field_files.h"
#include "lib/program/command_line.h"

namespace {

const char usage[] =
    R"(USAGE: affine-rebase-warp <VectorField> <transformed VectorField>
	 
	 The current deformation field is from model to the affine transformed subject. The goal of this program is to make the deformation field pointing from the model to the original subject, using transformation parameters saved under GlobalTransformation.Affine in the currect directory 
	 
	 -v <int>             : xy_size (i.e. 256 ) in vector field for the case that there is no head info in the file
	 -I                   : The current one, the deformation is from the rigid transformed model to a certain subject. If we have file GlobalTransformation.Affine that links the rigid transformed model to its original version, then we can make the deformation field directly from the original model to that certain subject. 
	 -H                   : write the sizes of fields (image_size, z_size) into the file
)";

// Replaces every voxel's vector by the way to target(voxel).
template <class Target>
void redirect(Volume<Fvector3d> &field, Target target) {
#pragma omp parallel for
  for (int k = 0; k < field.slices(); k++)
    for (int i = 0; i < field.rows(); i++)
      for (int j = 0; j < field.columns(); j++) {
        const Fvector3d voxel = {float(i), float(j), float(k)};
        field[k][i][j] = target(voxel, field[k][i][j]) - voxel;
      }
}

}  // namespace

int main(int argc, char **argv) {
  int bareSide = 0;
  bool modelSide = false, WriteHeadInField = false;
  readCommandLine(argc, argv, 2, usage,
                  {{'v', &bareSide, 1}, {'I', &modelSide}, {'H', &WriteHeadInField}});
  puts(bareSide ? "No head in vector field file!"
                : "There is size information in vector field file!");
  Volume<Fvector3d> field = ReadFieldOfEitherForm(argv[1], bareSide);

  if (modelSide) puts("inverse");
  const AffineFile affine = RequireTransformation(globalTransformation);
  printTransformation(affine);
  if (modelSide) {
    const AffineMap map = fileMap(affine);
    Mat_Print(map.matrix);
    auto rebased = Volume<Fvector3d>::like(field);
    redirect(rebased, [&](const Fvector3d &voxel, const Fvector3d &) {
      const Fvector3d start = map(voxel);
      Fvector3d displacement = {};
      InterpolatedDisplacement(displacement, field, start.x, start.y, start.z);
      return start + displacement;
    });
    field = std::move(rebased);
  } else {
    const AffineMap map = inverseFileMap(affine);
    redirect(field, [&](const Fvector3d &voxel, const Fvector3d &displacement) {
      return map(voxel + displacement);
    });
  }

  if (bareSide && !WriteHeadInField)
    WriteImg(argv[2], field);
  else
    WriteDeformationField(argv[2], field);
  return 0;
}
