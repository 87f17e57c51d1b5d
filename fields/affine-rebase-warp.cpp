// Converts a field that was computed for an aligned volume into a field for the original volume.
#include "lib/field/affine_file.h"
#include "lib/field/field_files.h"
#include "lib/program/option_lines.h"

namespace {

// Changes the displacement of each voxel so that it ends at target(voxel, old displacement).
template <class Target>
void redirect(Volume<Fvector3d> &field, Target target) {
#pragma omp parallel for
  for (int k = 0; k < field.slices(); k++)
    for (int i = 0; i < field.rows(); i++)
      for (int j = 0; j < field.columns(); j++) {
        const Fvector3d voxel = {float(i), float(j), float(k)};
        // A voxel's old displacement is read before it is replaced, and no other voxel is written,
        // so the loop can run in parallel.
        field[k][i][j] = target(voxel, field[k][i][j]) - voxel;
      }
}

}  // namespace

int main(int argc, char **argv) {
  int bareSide = 0;
  bool modelSide = false, WriteHeadInField = false;
  readOptionLines(
      argc, argv, 2,
      "<VectorField> <transformed VectorField>\n"
      "\tThe field must map the model to an aligned subject. The result maps the model "
      "to the original subject.\n"
      "\tGlobalTransformation.Affine, in the current folder, must map the original to the "
      "aligned volume.",
      {{Option('v', &bareSide),
        "width and height of the slices, in voxels; required if the field file does "
        "not start with its size",
        {"<int>", ""}},
       {'I',
        "the model was aligned, not the subject: the result maps the original model to the subject",
        &modelSide},
       {'H',
        "with -v: write the field's size at the start of the result; without -v, it "
        "is always written",
        &WriteHeadInField}});
  puts(bareSide ? "No head in vector field file!"
                : "There is size information in vector field file!");
  Volume<Fvector3d> field = ReadFieldOfEitherForm(argv[1], bareSide);

  if (modelSide) puts("inverse");
  const AffineFile affine = RequireTransformation(globalTransformation);
  printTransformation(affine);
  if (modelSide) {
    const AffineMap map = fileMap(affine);
    Mat_Print(map.matrix);
    // The field is sampled away from the voxel being written, so the result needs its own volume;
    // in place, later voxels would read displacements already changed.
    auto rebased = Volume<Fvector3d>::like(field);
    redirect(rebased, [&](const Fvector3d &voxel, const Fvector3d &) {
      const Fvector3d start = map(voxel);
      // Stays zero where the start lies outside the field, which leaves the affine map alone to
      // act. Example along one axis: if the map adds 5, voxel 10 starts at 15; a displacement of 2
      // there ends at 17, so 7 is stored.
      Fvector3d displacement = {};
      InterpolatedDisplacement(displacement, field, start.x, start.y, start.z);
      return start + displacement;
    });
    field = std::move(rebased);
  } else {
    // The field ends in the aligned subject, and the inverse leads back to the original. If the
    // file's map adds 5, voxel 10 with displacement 3 ends at 13, goes back to 8 and gets -2. Only
    // the voxel's own displacement is used, so this works in place.
    const AffineMap map = inverseFileMap(affine);
    redirect(field, [&](const Fvector3d &voxel, const Fvector3d &displacement) {
      return map(voxel + displacement);
    });
  }

  // A bare field stays bare unless -H is given; a field read with its size is written with it.
  if (bareSide && !WriteHeadInField)
    WriteImg(argv[2], field);
  else
    WriteDeformationField(argv[2], field);
  return 0;
}
