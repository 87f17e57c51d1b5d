// The options of a run, and the sizes derived from them.
#pragma once

#include <string>

struct Settings {
  std::string input, sourcePoints, targetPoints, output, target;

  // The solver.
  float spacing = 4;  // distance between grid points, in voxels
  int offset = 5;     // number of empty grid slices at each end, above and below the data
  int sweeps = 100;
  float laplacian = 20000 / 100000.0f;  // L, the weight of the Laplacian
  float omega = 1;
  int boundary = 1;  // 1: first fit the landmarks' bounding boxes
  bool tumour = false;

  // Landmarks placed by hand.
  bool placeLandmarks = false, reuseLandmarks = false;
  int window = 4;

  // The ventricles.
  bool ventricles = false;
  std::string sourceMask, targetMask;
  float elasticity = 1;  // of the ventricles, relative to tissue
  bool scaledStiffness = false;
  bool numberIsStrain = false, strainGiven = false;
  float strain = 0;
  float voxelRatio = 1.5f;
  int closing = 1;

  // The pull on the ventricles' boundary.
  bool boundaryPull = false;
  float pullWeight = 1;
  int smallestRadius = 2, largestRadius = 8;
  float smallestMass = 3;
  float sliceRatio = 1.5957447f;
  bool useNormals = false;

  // The results.
  bool writeFields = false, writeDeformation = false;
  float deformationScale = 100;
  std::string contours;
  bool contoursOnly = false;
  enum Interpolation { nearest = 0, weighted = 1 };
  int interpolation = nearest;
  enum GapFilling { none = 0, interpolated = 1, copied = 2 };
  int gapFilling = interpolated;
  int fineness = 2;  // samples per voxel along each axis
  int display = 2;   // overlay: 0 = target voxels of 255, 1 = those of 0 or 2, 2 = nothing
  bool referenceMap = false;
  bool tissueMaps = false, countMap = false;
  int smoothing = 3;
  float roundOffScale = 20;
  int talairach = 1;  // output slices per slice of the target

  // Sizes. The grid covers the input or, with a reference map, the target. `solvedSlices` is the
  // number of slices in that volume, `otherSlices` is that of the other volume.
  int side = 256;
  int solvedSlices = 0, otherSlices = 0;
  int gridSide = 0, gridSlices = 0;

  // Stiffness of the ventricles minus that of tissue, which is 1.
  float stiffening() const { return (1 - elasticity) / elasticity; }
  int wholeSpacing() const { return int(spacing); }
  int outputSlices() const { return talairach * (referenceMap ? solvedSlices : otherSlices); }
  bool makesImage() const {
    return !tissueMaps && !countMap && (!contoursOnly || contours.empty());
  }
  // Fields are written next to the input, not next to the output.
  std::string fieldPath(const char *name) const { return input + "." + name + "_" + kind(); }
  std::string imagePath() const { return output + "." + kind(); }
  std::string kind() const { return ventricles ? "pressure" : "correspondence"; }
};

// Reads the command line. Invalid arguments end the program with the usage text or a message.
Settings readSettings(int argc, char **argv);

// Determines the numbers of slices from the lengths of the input and target files.
void measureVolumes(Settings &settings);
// Derives the size of the grid from the number of slices.
void layGrid(Settings &settings);

// Ends the program if the file cannot be read.
void requireFile(const std::string &path);
