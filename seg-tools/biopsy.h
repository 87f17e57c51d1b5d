// Plans biopsy needles and tests which cancer samples they hit. Positions are (row, column, slice)
// in voxels, in a space common to all samples.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "lib/program/option_lines.h"
#include "lib/volume/gaussian_filter.h"

constexpr int biopsySide = 256;

// The positions of all cancer voxels of one prostate.
using Sample = std::vector<Ivector3d>;

// Reads numbered sample files. The first file determines the number of slices; any further slices
// in later files are ignored.
struct SampleReader {
  std::string prefix = "Pcancer";
  int slices = 0;

  // Only the first word of the option's value is used.
  OptionLine option() {
    return {Option('C', [this](const char *value) { prefix = firstWord(value); }),
            "prefix of the sample files PREFIX1.img, PREFIX2.img and so on: aligned volumes of "
            "different prostates, in which 10 marks cancer; slices must have 256 x 256 voxels (pad "
            "smaller ones with grid-rescale-byte -N -c)",
            textOf(&prefix)};
  }
  std::string name(int number) const { return prefix + std::to_string(number) + ".img"; }
  Sample read(int number);

  static std::string firstWord(const char *value);
};

// The voxels that a needle removes. A needle is treated as a small box, not as a rod.
struct NeedleBox {
  // `sliceThickness` is in voxel widths. biopsy-plan-loo and biopsy-plan-holdout test needles with
  // a thickness of 1, which makes the box a cube of voxels.
  explicit NeedleBox(double radius, double sliceThickness = 1.36);
  bool hits(const Sample &sample, const Fvector3d &needle) const;
  bool anyHits(const Sample &sample, const std::vector<Fvector3d> &needles) const;

  int pixels, slices;  // number of voxels from the centre to each side
};

// Counts the samples that have cancer at each voxel. With `smooth`, the counts are smoothed, so
// that plans suit new samples better.
class ProbabilityMap {
 public:
  static OptionLine option(bool *smooth) {
    return {'S',
            "smooth the samples first: the plan then hits more cancers in new prostates, but can "
            "miss lesions of fewer than three slices, rows or columns",
            smooth};
  }
  ProbabilityMap(const std::vector<Sample> &samples, int slices, bool smooth);

  // Selects the samples to count.
  void include(const std::vector<bool> &samples);

  // Rounds all counts down, returns the largest one and sets `position` to its voxel. Ties go to
  // the lowest row, then column, then slice. If all counts are below 1, `position` does not change.
  int findMaximum(Fvector3d &position) const;

 private:
  const std::vector<Sample> &samples_;
  bool smooth_;
  GaussianFilter filter_;
  std::vector<bool> included_;
  Volume<double> counts_;
  std::vector<Ivector3d> places_;  // voxels whose count can be above 0
};

// Places needles one by one, each at the voxel where the largest number of samples missed so far
// have cancer.
struct GreedyPlanner {
  int needles = 6;
  double radius = 2;
  int steps = 7;     // number of positions to find; those after the last needle are only printed
  int subjects = 0;  // number of samples, for the printed detection rates
  // Called for each sample that is tested while three or fewer samples are left to hit.
  std::function<void(int sample)> announce = [](int) {};

  // `left` marks the samples to hit. The function clears the marks of samples that its needles hit.
  // The last needle is only included if `steps` is larger than `needles`.
  std::vector<Fvector3d> plan(const std::vector<Sample> &samples, std::vector<bool> &left,
                              ProbabilityMap &map) const;
};
