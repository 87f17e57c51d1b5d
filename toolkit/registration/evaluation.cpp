/*
 * Compares two label volumes through a displacement field and writes the number of mismatches to a
 * small text file. The loops follow the field's dimensions, so the model must cover the same grid,
 * while the subject may differ in size.
 */
#include "toolkit/registration/evaluation.h"

#include "lib/program/files.h"
#include "lib/volume/trilinear.h"

void EvaluationOfRegistration(const Volume<unsigned char> &model,
                              const Volume<unsigned char> &subject, const Volume<Fvector3d> &field,
                              int rate, int iteration) {
  long long different = 0;
  for (int k = 0; k < field.slices(); k++)
    for (int i = 0; i < field.rows(); i++)
      for (int j = 0; j < field.columns(); j++) {
        const Fvector3d &v = field[k][i][j];
        const unsigned char *voxel = truncatedVoxel(subject, {i + v.x, j + v.y, k + v.z});
        // Outside the subject, a model voxel counts as different unless its own label is 0.
        different += model[k][i][j] != (voxel ? *voxel : 0);
      }
  const std::string name = "Diff.sample" + std::to_string(rate) + "." + std::to_string(iteration);
  OutputFile file(name);
  file.print("%s:  %lld\n", name.c_str(), different);
  file.close();
}
