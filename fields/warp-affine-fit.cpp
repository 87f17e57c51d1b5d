// Fits an affine map, a similarity or a rotation to a deformation field.
#include <algorithm>
#include <cmath>

#include "lib/field/affine_file.h"
#include "lib/field/field_files.h"
#include "lib/numeric/alignment.h"
#include "lib/program/option_lines.h"
#include "lib/volume/tissue_edges.h"

namespace {

// A side of 0 means that the field file starts with its own size. The two fit switches do not
// exclude each other; if neither is set, the general affine map is fitted.
struct Settings {
  int bareSide = 0;
  bool RotationOnly = false, RigidOnly = false, DigitalEffect = false,
       UseEdgeCorrespondences = true;
};

// On a segmented brain used with -A, this takes in the labels 50, 150 and 250 and leaves out 10.
bool isUsed(unsigned char voxel) {
  return voxel > 20;
}

// The voxels to which the map is fitted, and their displaced positions, the targets.
struct Points {
  // Only references are kept, so the volumes must outlive this object and must not change during a
  // fit. The fits walk through the points several times and rely on finding the same ones, for
  // instance when they divide by an earlier count.
  const Volume<Fvector3d> &field;
  const Volume<unsigned char> &brain;

  // Calls use(voxel, target) in file order. Both positions are arrays: row, column, slice.
  template <class Use>
  void forEach(Use use) const {
    for (int k = 0; k < field.slices(); k++)
      for (int i = 0; i < field.rows(); i++)
        for (int j = 0; j < field.columns(); j++) {
          const Fvector3d &v = field[k][i][j];
          if (!isUsed(brain[k][i][j]) || lacksInverse(v)) continue;
          // Positions are in voxels, without regard to voxel sizes. Voxel (10, 20, 5) with the
          // vector (1.5, -2, 0) has the target (11.5, 18, 5).
          const float voxel[3] = {float(i), float(j), float(k)};
          const float target[3] = {i + v.x, j + v.y, k + v.z};
          use(voxel, target);
        }
  }
};

// Holds sums while findCenters() walks through the points, and means afterwards.
struct Centers {
  double count = 0, voxel[3] = {}, target[3] = {};
};

// A template because callers pass both float positions and double centers.
template <class T>
Fvector3d toVector(const T *v) {
  return {float(v[0]), float(v[1]), float(v[2])};
}

void printCenterDisplacement(const Fvector3d &center) {
  printf("center displacement=(%f, %f, %f)\n", center.x, center.y, center.z);
}

void printPair(const char *title, const double *voxel, const double *target) {
  printf("Model %s (%f,%f,%f)  ->  Obj (%f,%f,%f)\n", title, voxel[0], voxel[1], voxel[2],
         target[0], target[1], target[2]);
}

Centers findCenters(const Points &points) {
  Centers centers;
  points.forEach([&](const float *voxel, const float *target) {
    centers.count++;
    for (int i = 0; i < 3; i++) {
      centers.voxel[i] += voxel[i];
      centers.target[i] += target[i];
    }
  });
  for (int i = 0; i < 3; i++) {
    centers.voxel[i] /= centers.count;
    centers.target[i] /= centers.count;
  }
  printPair("center", centers.voxel, centers.target);
  return centers;
}

// Returns the covariance of the targets (rows) with the voxels (columns): the sum over all voxels,
// divided by `divisor`.
DenseMatrix covariance(const Points &points, const Centers &centers, double divisor) {
  // Row i belongs to the target's axis and column j to the voxel's, so the matrix leads from
  // voxels to targets. Swapping the two would give the transpose, and with it the opposite
  // rotation.
  DenseMatrix sums(3, 3);
  points.forEach([&](const float *voxel, const float *target) {
    for (int i = 0; i < 3; i++)
      for (int j = 0; j < 3; j++)
        sums[i][j] += (target[i] - centers.target[i]) * (voxel[j] - centers.voxel[j]) / divisor;
  });
  return sums;
}

// Returns the variance of the voxels' positions, summed over the axes. Prints the variances of
// voxels and targets along each axis.
float variance(const Points &points, const Centers &centers) {
  double voxel[3] = {}, target[3] = {};
  points.forEach([&](const float *v, const float *t) {
    for (int i = 0; i < 3; i++) {
      const double fromVoxel = v[i] - centers.voxel[i], fromTarget = t[i] - centers.target[i];
      voxel[i] += fromVoxel * fromVoxel;
      target[i] += fromTarget * fromTarget;
    }
  });
  for (int i = 0; i < 3; i++) {
    voxel[i] /= centers.count;
    target[i] /= centers.count;
  }
  printPair("var", voxel, target);
  // The targets' variances are only printed; the scale in the rigid fit needs just the voxels'
  // spread.
  return voxel[0] + voxel[1] + voxel[2];
}

// Expects a map from voxels to targets, taken about the two centers. The matrix is stored
// inverted, so it leads from targets back to voxels, while center1 remains the voxels' center and
// center2 the targets'.
AffineFile aroundCenters(DenseMatrix map, const Centers &centers) {
  AffineFile affine{std::move(map), toVector(centers.voxel), toVector(centers.target)};
  printCenterDisplacement(affine.center2);
  Mat_Inverse(affine.M, affine.M);
  return affine;
}

AffineFile Compute_RotationTransformation(const Points &points) {
  const Centers centers = findCenters(points);
  // The divisor can be 1 because a common positive factor in the covariance does not alter the
  // rotation that is taken from it.
  DenseMatrix rotation = covariance(points, centers, 1);
  Mat_RemoveScalingsInMatrix(rotation, rotation, 0);
  return aroundCenters(std::move(rotation), centers);
}

AffineFile Compute_RigidTransformation(const Points &points) {
  const Centers centers = findCenters(points);
  const float spread = variance(points, centers);
  // Divided by the count, just as variance() does, so that the number of voxels cancels out in the
  // scale.
  DenseMatrix map = covariance(points, centers, centers.count), U(3, 3), W(3, 3), V(3, 3);
  Mat_UVdecomposition(map, U, W, V, 1);
  // The scale is the sum of the covariance's singular values over the voxels' spread. If the
  // targets are the voxels enlarged twice, and the variances are 4, 5 and 6, then W holds 8, 10
  // and 12, and 30 / 15 gives 2.
  const float scale = float((W[0][0] + W[1][1] + W[2][2]) / spread);
  printf("\npara=%f\n", scale);

  // The covariance carries scalings of its own. They have to go before the fitted scale is
  // multiplied in, or both would end up in the map.
  Mat_RemoveScalingsInMatrix(map, map, 0);
  puts("Transform3D:");
  Mat_Print(map);
  for (int i = 0; i < 3; i++)
    for (int j = 0; j < 3; j++) map[i][j] *= scale;
  return aroundCenters(std::move(map), centers);
}

// Unlike the other two fits, this one does not start from the centers of the points: AffineFit
// collects the pairs and yields matrix and shift together. In a single slice, all voxels have
// slice position 0, so the pairs say nothing about the map's effect along that axis.
AffineFile Compute_LinearTransformation(const Points &points) {
  if (points.field.slices() == 1) warn("option -A: for a single slice, add -R or -r");
  AffineFit fit;
  points.forEach(
      [&](const float *voxel, const float *target) { fit.add(toVector(voxel), toVector(target)); });
  const DenseMatrix map = fit.map();

  AffineFile affine;
  // Takes rows and columns 0 to 2, the matrix part. Column 3 of the fitted map is the shift, which
  // goes into center2 below.
  Mat_Copy(affine.M, map, 0, 0, 0, 0, 2, 2);
  // Any point together with its image can express the shift, so the middle of the volume will do.
  // The divisions are between integers: 124 slices give 62, and 5 give 2.
  const float center[3] = {float(points.field.rows() / 2), float(points.field.columns() / 2),
                           float(points.field.slices() / 2)};
  float moved[3];
  Mat_times_Vector(moved, affine.M, center);
  // Uses the matrix from voxels to targets, so it must come before the inversion below. With an
  // identity matrix and a shift of 3 rows, the center (128, 128, 62) moves to (131, 128, 62).
  for (int i = 0; i < 3; i++) moved[i] = float(moved[i] + map[i][3]);
  affine.center1 = toVector(center);
  affine.center2 = toVector(moved);
  printCenterDisplacement(affine.center2);
  Mat_Inverse(affine.M, affine.M);
  return affine;
}

// Adds 0.5 and truncates towards zero. So -1.7 becomes -1, not -2.
void roundDisplacements(Volume<Fvector3d> &field) {
  for (Fvector3d &v : field)
    v = {float(std::trunc(v.x + 0.5)), float(std::trunc(v.y + 0.5)), float(std::trunc(v.z + 0.5))};
}

}  // namespace

int main(int argc, char **argv) {
  Settings settings;
  readOptionLines(
      argc, argv, 3,
      "<VectorField> <segmented brain> <output affine file>\n\tThe brain must be in the field's "
      "space: for the field of a registration, use the model. Apply the result with "
      "affine-resample-volume, without -I.\n\tWithout -A, the brain must have the labels 250 "
      "(white matter), 150 (grey matter), 50 (ventricles) and 10 (CSF).",
      {{Option('v', &settings.bareSide),
        "width and height of the slices, in voxels; required if the field file does not start with "
        "its size",
        {"<int>", ""}},
       {'R', "fit only a rotation and a shift", &settings.RotationOnly},
       {'r', "fit only a rotation, a shift and one scale for all axes", &settings.RigidOnly},
       {'D',
        "round displacements to whole voxels first; negative ones become up to 1.5 voxels too high",
        &settings.DigitalEffect},
       {'A', "use all brain voxels above 20, not only those at tissue boundaries",
        &settings.UseEdgeCorrespondences, false}});
  puts("\n\n\n\nCompute_TransformFromDisplacementField...\n");
  puts(settings.bareSide ? "No head in vector field file!"
                         : "There is size information in vector field file!");
  printf("RotationOnly=%d\n\nRigidOnly=%d\n\nDigitalEffect=%d\nUseEdgeCorrespondences=%d\n",
         settings.RotationOnly, settings.RigidOnly, settings.DigitalEffect,
         settings.UseEdgeCorrespondences);

  // Read before the brain, whose expected rows, columns and slices are taken from the field.
  Volume<Fvector3d> field = ReadFieldOfEitherForm(argv[1], settings.bareSide);
  if (settings.DigitalEffect) roundDisplacements(field);
  puts("To open a brain image ...");
  auto brain = ReadImg<unsigned char>(argv[2], field.rows(), field.columns(), field.slices());
  puts("\n\n^^^^ Brain image input!");

  if (settings.UseEdgeCorrespondences) warnWithoutTissue(argv[2], brain);

  // With both -R and -r, both fits use the same voxels, and the result of the second fit overwrites
  // that of the first.
  bool classify = settings.UseEdgeCorrespondences;
  // Shared by all three fits: prepares the brain if that is still to be done, checks that voxels
  // are left, then computes the map and writes it to the output file.
  const auto fit = [&](const char *title, AffineFile (*compute)(const Points &)) {
    puts(title);
    // Replaces the labels in `brain` itself. A second run would look for tissue labels in a volume
    // that no longer holds the segmentation, hence the flag is cleared right after.
    if (classify) Get_WMedge_GmVnEdge_FromSegmentedImg(brain);
    classify = false;
    // Checked only now, because finding the edges can change which voxels are above the threshold.
    if (std::none_of(brain.begin(), brain.end(), isUsed))
      fail(
          "%s: no voxels for the fit: there must be boundaries between the labels 250, 150, 50 and "
          "10 or, with -A, values above 20",
          argv[2]);
    Write_Transformation(argv[3], compute({field, brain}));
  };
  if (settings.RotationOnly)
    fit("Rotation transformation only ...", Compute_RotationTransformation);
  if (settings.RigidOnly) fit("Rigid transformation ...", Compute_RigidTransformation);
  if (!settings.RotationOnly && !settings.RigidOnly)
    fit("General linear transformation ...", Compute_LinearTransformation);
  return 0;
}
