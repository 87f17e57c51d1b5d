// Everything a run is told, and the sizes that follow from it.
#pragma once

#include <string>

struct Settings {
  std::string input, sourcePoints, targetPoints, output, target;

  // The solver.
  float spacing = 4;  // grid points lie so many voxels apart
  int offset = 5;     // empty grid slices above and below the data
  int sweeps = 100;
  float laplacian = 20000 / 100000.0f;  // L, the weight of the Laplacian
  float omega = 1;
  int boundary = 1;  // 1: the grid's faces follow the landmarks' boxes
  bool tumour = false;

  // Landmarks placed by hand.
  bool placeLandmarks = false, reuseLandmarks = false;
  int window = 4;

  // The ventricles.
  bool ventricles = false;
  std::string sourceMask, targetMask;
  float elasticity = 1;  // of the ventricles against the tissue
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
  int fineness = 2;  // samples a voxel along an axis
  int display = 2;   // 0: with the target's outlines, 1: with its background
  bool referenceMap = false;
  bool tissueMaps = false, countMap = false;
  int smoothing = 3;
  float roundOffScale = 20;
  int talairach = 1;  // output slices for one slice of the target

  // Sizes. With a reference map the grid is that of the target, and the input is the other volume.
  int side = 256;
  int solvedSlices = 0, otherSlices = 0;
  int gridSide = 0, gridSlices = 0;

  // How much stiffer the tissue is where there are only ventricles.
  float stiffening() const { return (1 - elasticity) / elasticity; }
  int wholeSpacing() const { return int(spacing); }
  int outputSlices() const { return talairach * (referenceMap ? solvedSlices : otherSlices); }
  bool makesImage() const {
    return !tissueMaps && !countMap && (!contoursOnly || contours.empty());
  }
  // The fields lie beside the input.
  std::string fieldPath(const char *name) const { return input + "." + name + "_" + kind(); }
  std::string imagePath() const { return output + "." + kind(); }
  std::string kind() const { return ventricles ? "pressure" : "correspondence"; }
};

// Ends the program with the usage text or a message when the run would not be possible.
Settings readSettings(int argc, char **argv);

// Take the volumes' sizes from the lengths of the input and the target, and the grid's from these.
void measureVolumes(Settings &settings);
void layGrid(Settings &settings);

// For files that the run must be able to read.
void requireFile(const std::string &path);
