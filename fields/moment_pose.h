// Aligns one volume to another by centre and principal axes. Two programs do so, which differ in
// one option.
#pragma once

#include <cmath>

#include "fields/moments.h"
#include "lib/field/affine_file.h"
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"

struct PoseSettings {
  int rows = 256, columns = 256;
  MomentRules rules;
  bool generalCase = false;
  bool RigidTransformOnly = false;
  bool BrainCaseWhereOrientDiffLT90degree = false;
  std::string OtherImgFile;  // another image, to be moved in the same way
};

// `own` is the option that only this program has. `limits` is a usage line about the volumes.
inline void readPoseOptions(int argc, char **argv, PoseSettings &settings, const OptionLine &own,
                            const std::string &limits) {
  readOptionLines(argc, argv, 3,
                  "data_A data_B transformed_A\n"
                  "\tMoves data_A onto data_B. Also writes the map to GlobalTransformation.Affine, "
                  "in the current folder.\n\t-g and -R need cubic voxels.\n"
                  "\tVoxels of value 204 have half the weight of others." +
                      limits,
                  {{'g',
                    "rotate A, and scale it along its principal axes; by default, it is only "
                    "shifted and scaled along the axes of the volume",
                    &settings.generalCase},
                   {'R', "only shift and rotate A, without scaling", &settings.RigidTransformOnly},
                   {'B',
                    "with -R, if both heads face roughly the same way: make sure that A is not "
                    "turned by 180 degrees",
                    &settings.BrainCaseWhereOrientDiffLT90degree},
                   {'T', "also move this image in the same way as A, and write it as NAME.rig",
                    &settings.OtherImgFile},
                   own,
                   ignoredOption('F', false)});
}

// The columns are eigenvectors, whose signs are arbitrary. reverse() changes the sign of column i,
// and agreement() is positive if column i points in roughly the same direction in both matrices.
inline void reverse(DenseMatrix &vectors, int i) {
  printf("******* reversed on the %dth eigenvector!\n", i);
  for (int j = 0; j < 3; j++) vectors[j][i] = -vectors[j][i];
}
inline float agreement(const DenseMatrix &vectors, const DenseMatrix &target, int i) {
  float product = 0;
  for (int j = 0; j < 3; j++) product += target[j][i] * vectors[j][i];
  return product;
}

inline void alignSigns(DenseMatrix &vectors, const DenseMatrix &target) {
  for (int i = 0; i < 3; i++)
    if (!(agreement(vectors, target, i) >= 0)) reverse(vectors, i);
  Mat_Print(vectors);
}

// Whether the columns form a right-handed coordinate system.
inline bool isRightHanded(const DenseMatrix &v) {
  return v[0][0] * (v[1][1] * v[2][2] - v[2][1] * v[1][2]) -
             v[1][0] * (v[0][1] * v[2][2] - v[2][1] * v[0][2]) +
             v[2][0] * (v[0][1] * v[1][2] - v[1][1] * v[0][2]) >
         0;
}

// Reverses one vector if the map would otherwise mirror the head.
inline void alignHandedness(DenseMatrix &vectors, const DenseMatrix &target) {
  if (isRightHanded(vectors) == isRightHanded(target)) return;
  int least = 0;
  for (int i = 1; i < 3; i++)
    if (agreement(vectors, target, i) < agreement(vectors, target, least)) least = i;
  reverse(vectors, least);
}

// Returns a * diag(scaleA) * diag(scaleB) * b^T.
inline DenseMatrix combineAxes(const DenseMatrix &a, const double *scaleA, const double *scaleB,
                               const DenseMatrix &b) {
  DenseMatrix scaled(3, 3), transposed(3, 3), result(3, 3);
  for (int i = 0; i < 3; i++)
    for (int j = 0; j < 3; j++) {
      scaled[i][j] = a[i][j] * scaleA[j] * scaleB[j];
      transposed[i][j] = b[j][i];
    }
  Mat_A_equal_BxC(result, scaled, transposed);
  return result;
}

// Returns the matrix that maps the principal axes of B to those of A. With RigidTransformOnly, it
// is a rotation without scaling.
inline DenseMatrix mapPrincipalAxes(const DenseMatrix &momentsA, const DenseMatrix &momentsB,
                                    const PoseSettings &settings) {
  DenseMatrix axesA(3, 3), axesB(3, 3);
  float lengthsA[3], lengthsB[3];
  Mat_Calculate_EigenVectors_EigenValues(momentsA, lengthsA, axesA, 0);
  Mat_Calculate_EigenVectors_EigenValues(momentsB, lengthsB, axesB, 0);
  Mat_Print(axesA);
  Mat_Print(axesB);
  if (settings.BrainCaseWhereOrientDiffLT90degree || settings.generalCase) alignSigns(axesA, axesB);
  if (settings.RigidTransformOnly || settings.generalCase) alignHandedness(axesA, axesB);

  double scaleA[3] = {1, 1, 1}, scaleB[3] = {1, 1, 1};
  if (!settings.RigidTransformOnly)
    for (int i = 0; i < 3; i++) {
      scaleA[i] = std::sqrt(double(lengthsA[i]));
      scaleB[i] = 1 / std::sqrt(double(lengthsB[i]));
    }
  return combineAxes(axesA, scaleA, scaleB, axesB);
}

// Returns the matrix that scales B along rows, columns and slices, so that its content is spread as
// widely as A's.
inline DenseMatrix scaleAxes(const DenseMatrix &momentsA, const DenseMatrix &momentsB) {
  DenseMatrix scale(3, 3);
  float ratios[3];
  for (int i = 0; i < 3; i++) {
    ratios[i] = float(momentsA[i][i] / momentsB[i][i]);
    scale[i][i] = std::sqrt(double(ratios[i]));
  }
  printf("\ndelta %f %f %f \n", ratios[0], ratios[1], ratios[2]);
  Mat_Print(scale);
  return scale;
}

// Returns an affine file whose inverse maps positions in B to A.
inline AffineFile findPose(const Volume<unsigned char> &a, const Volume<unsigned char> &b,
                           char **names, const PoseSettings &settings) {
  const Fvector3d centerA = CenterOf3DImage(a, settings.rules, names[0]);
  const Fvector3d centerB = CenterOf3DImage(b, settings.rules, names[1]);
  const DenseMatrix momentsA = MomentsOf3DImage(a, centerA, settings.rules);
  const DenseMatrix momentsB = MomentsOf3DImage(b, centerB, settings.rules);

  AffineFile pose{mapPrincipalAxes(momentsA, momentsB, settings), centerA, centerB};
  if (!settings.generalCase) {
    DenseMatrix scale = scaleAxes(momentsA, momentsB);
    if (!settings.RigidTransformOnly) pose.M = std::move(scale);
  }
  if (settings.RigidTransformOnly) Mat_Print(pose.M);
  for (int i = 0; i < 3; i++)
    for (int j = 0; j < 3; j++)
      if (!std::isfinite(pose.M[i][j]))
        fail("%s, %s: cannot be aligned, because the content of one volume is flat", names[0],
             names[1]);
  return pose;
}

inline Volume<unsigned char> readVolume(const std::string &path, const PoseSettings &settings) {
  printf("%s!\n", path.c_str());
  return ReadImg<unsigned char>(path, settings.rows, settings.columns);
}

inline void writeMoved(const std::string &path, const Volume<unsigned char> &moved) {
  puts(path.c_str());
  WriteImg(path, moved);
}

inline int alignByMoments(char **names, const PoseSettings &settings) {
  printf("generalCase=%d\n", settings.generalCase);
  if (!settings.OtherImgFile.empty()) puts("Same transformation on the second image!");
  const Volume<unsigned char> a = readVolume(names[0], settings),
                              b = readVolume(names[1], settings);
  Volume<unsigned char> other;
  bool complete = true;
  if (!settings.OtherImgFile.empty()) {
    complete = canOpen(settings.OtherImgFile);
    if (complete)
      other = readVolume(settings.OtherImgFile, settings);
    else
      perror(settings.OtherImgFile.c_str());
  }

  const AffineFile pose = findPose(a, b, names, settings);
  const AffineMap map = inverseFileMap(pose);
  const auto move = [&](const Volume<unsigned char> &image) {
    auto moved = Volume<unsigned char>::like(b);
    resample(image, map, false, moved);
    return moved;
  };
  puts("\nFinally calculated transformation:");
  Mat_Print(pose.M);
  puts("\n\n");
  Write_Transformation(globalTransformation, pose);
  writeMoved(names[2], move(a));
  if (other.size()) writeMoved(settings.OtherImgFile + ".rig", move(other));
  return complete ? 0 : 1;
}
