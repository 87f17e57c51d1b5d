// Biopsy needles and the cancer samples that they hit. Positions are (row, column, slice) in the
// common space of all samples.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "lib/program/option_lines.h"
#include "lib/volume/gaussian_filter.h"

constexpr int biopsySide = 256;

// The cancer voxels of one prostate.
using Sample = std::vector<Ivector3d>;

// Reads numbered samples. All have the slices of the one that is read first.
struct SampleReader {
  std::string prefix = "Pcancer";
  int slices = 0;

  // The prefix is the first word of the option's value.
  OptionLine option() {
    return {Option('C', [this](const char *value) { prefix = firstWord(value); }),
            "front part of the samples' names; a number and .img follow. 10 marks cancer there, in "
            "slices of 256 x 256 voxels",
            textOf(&prefix)};
  }
  std::string name(int number) const { return prefix + std::to_string(number) + ".img"; }
  Sample read(int number);

  static std::string firstWord(const char *value);
};

// The voxels around a position that a needle takes out.
struct NeedleBox {
  // Slices are thicker than pixels. Tests of a plan take a cube all the same: a thickness of 1.
  explicit NeedleBox(double radius, double sliceThickness = 1.36);
  bool hits(const Sample &sample, const Fvector3d &needle) const;
  bool anyHits(const Sample &sample, const std::vector<Fvector3d> &needles) const;

  int pixels, slices;  // on either side
};

// How many samples have cancer at each voxel, if asked smoothed for robustness.
class ProbabilityMap {
 public:
  ProbabilityMap(const std::vector<Sample> &samples, int slices, bool smooth);

  // The samples that count from now on.
  void include(const std::vector<bool> &samples);

  // The largest whole number, and its first voxel by rows, columns, slices. Without one the
  // position stays as it was.
  int findMaximum(Fvector3d &position) const;

 private:
  const std::vector<Sample> &samples_;
  bool smooth_;
  GaussianFilter filter_;
  std::vector<bool> included_;
  Volume<double> counts_;
  std::vector<Ivector3d> places_;  // where a count can be above 0
};

// Places one needle after the other where most of those samples have cancer that are not hit yet.
struct GreedyPlanner {
  int needles = 6;
  double radius = 2;
  int steps = 7;     // the position found behind the last needle is only printed
  int subjects = 0;  // what the printed rates refer to
  // Called with each sample that is looked at while at most three are left.
  std::function<void(int sample)> announce = [](int) {};

  // Clears the marks of the samples that are hit.
  std::vector<Fvector3d> plan(const std::vector<Sample> &samples, std::vector<bool> &left,
                              ProbabilityMap &map) const;
};
