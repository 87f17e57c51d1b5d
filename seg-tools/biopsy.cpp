/*
 * Turns sample volumes into lists of cancer voxels, and finds needle positions that hit as many
 * samples as possible. The reader makes the lists, and the map adds them up to a count per voxel.
 * In each step, the planner drops the samples hit by the previous needle, has the map count the
 * rest, and takes the voxel with the largest count as the next position. The map refers to the
 * caller's samples, so these must outlive it and keep their order.
 */
#include "seg-tools/biopsy.h"

#include <algorithm>
#include <cmath>
#include <sstream>
#include <tuple>

#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

std::string SampleReader::firstWord(const char *value) {
  std::string word;
  std::istringstream(value) >> word;
  return word;
}

Sample SampleReader::read(int number) {
  const auto volume = ReadImg<unsigned char>(name(number), biopsySide, biopsySide);
  // Zero means that no file has been read yet, so one reader must be used for all samples that
  // belong together.
  if (slices == 0) slices = volume.slices();
  warnIfSlicesDiffer(name(number), volume.slices(), slices);
  Sample sample;
  // Slices beyond the first file's number are skipped, and a shorter volume is read only to its
  // end.
  for (int k = 0; k < std::min(slices, volume.slices()); k++)
    for (int i = 0; i < biopsySide; i++)
      for (int j = 0; j < biopsySide; j++)
        if (volume[k][i][j] == 10) sample.push_back({i, j, k});
  if (sample.empty())
    warn("%s: no voxel has the value 10, which marks cancer", name(number).c_str());
  return sample;
}

// For a radius of 2, this gives 2 pixels and, since 2 / 1.36 = 1.47, one slice to each side. A
// negative radius gives -1, and as no distance is that small, such a needle hits nothing.
NeedleBox::NeedleBox(double radius, double sliceThickness)
    : pixels(radius < 0 ? -1 : limitToVoxel<int>(radius)),
      slices(radius < 0 ? -1 : limitToVoxel<int>(radius / sliceThickness)) {}

bool NeedleBox::hits(const Sample &sample, const Fvector3d &needle) const {
  // Fractions are cut off, so 138.9 means voxel 138. The values stay doubles, so even huge
  // coordinates typed by a user can't overflow an int.
  const double x = std::trunc(needle.x), y = std::trunc(needle.y), z = std::trunc(needle.z);
  return std::any_of(sample.begin(), sample.end(), [&](const Ivector3d &voxel) {
    return std::fabs(voxel.x - x) <= pixels && std::fabs(voxel.y - y) <= pixels &&
           std::fabs(voxel.z - z) <= slices;
  });
}

bool NeedleBox::anyHits(const Sample &sample, const std::vector<Fvector3d> &needles) const {
  return std::any_of(needles.begin(), needles.end(),
                     [&](const Fvector3d &needle) { return hits(sample, needle); });
}

ProbabilityMap::ProbabilityMap(const std::vector<Sample> &samples, int slices, bool smooth)
    : samples_(samples),
      smooth_(smooth),
      filter_(smooth ? makeGaussianFilter(0.6, 0.005) : GaussianFilter{0, {{0, 0, 0, 1}}}),
      included_(samples.size()),
      counts_(biopsySide, biopsySide, slices) {
  // include() visits all taps for each cancer voxel, so dropping those with weight 0 saves time
  // without changing a count.
  auto &taps = filter_.taps;
  taps.erase(std::remove_if(taps.begin(), taps.end(), [](const Tap &tap) { return !tap.weight; }),
             taps.end());

  // `included_` starts all false, so this adds every sample. Voxels without a count now can't get
  // one from fewer samples, so findMaximum() needs to search only `places_`. The order of the
  // loops below decides which voxel wins a tie.
  include(std::vector<bool>(samples.size(), true));
  for (int i = 0; i < biopsySide; i++)
    for (int j = 0; j < biopsySide; j++)
      for (int k = 0; k < slices; k++)
        if (counts_[k][i][j] > 0) places_.push_back({i, j, k});
}

void ProbabilityMap::include(const std::vector<bool> &samples) {
  for (size_t s = 0; s < samples.size(); s++) {
    // Only samples whose selection changes are added or subtracted, which keeps repeated calls
    // cheap.
    if (samples[s] == included_[s]) continue;
    const int sign = samples[s] ? 1 : -1;
    for (const Ivector3d &voxel : samples_[s])
      for (const Tap &tap : filter_.taps) {
        const int slice = voxel.z + tap.slice, row = voxel.x + tap.row,
                  column = voxel.y + tap.column;
        if (counts_.contains(slice, row, column)) counts_[slice][row][column] += sign * tap.weight;
      }
  }
  included_ = samples;
}

int ProbabilityMap::findMaximum(Fvector3d &position) const {
  if (smooth_) printf("filter_width=%d\n", filter_.radius + 1);
  int maximum = 0;
  for (const Ivector3d &place : places_) {
    // The weights of five identical samples can sum to slightly less than 5.
    const int count = int(counts_[place] + 1e-6);
    // Only a larger count replaces the maximum, so the first of several equal places wins, and a
    // count that rounds down to 0 is never chosen.
    if (count <= maximum) continue;
    maximum = count;
    position = {float(place.x), float(place.y), float(place.z)};
  }
  return maximum;
}

std::vector<Fvector3d> GreedyPlanner::plan(const std::vector<Sample> &samples,
                                           std::vector<bool> &left, ProbabilityMap &map) const {
  const NeedleBox box(radius);
  int Left_Prostates = std::count(left.begin(), left.end(), true);
  std::vector<Fvector3d> found;
  static bool hasWarned = false;  // one warning is enough for many plans
  // Step r first tests needle r - 1, then looks for needle r. Marks thus lag one needle behind the
  // positions.
  for (int r = 0; r < steps; r++) {
    for (size_t s = 0; s < samples.size(); s++) {
      if (!left[s]) continue;
      if (Left_Prostates <= 3) announce(s);
      if (r == 0 || !box.hits(samples[s], found[r - 1])) continue;
      left[s] = false;
      Left_Prostates--;
    }
    if (r > 0) {
      printf("current detection rata=%f\n\n\n", 1 - double(Left_Prostates) / subjects);
      printf("Left_Prostates=%d\n", Left_Prostates);
    }
    if (Left_Prostates < 1) {
      printf("100 percent detection rate has been reached!\ntrue needle number %d\n", r);
      return found;
    }
    map.include(left);
    Fvector3d position = {0, 0, 0};
    // Warns only about needles that stay in the plan, not about a position that is cut off at the
    // end.
    if (map.findMaximum(position) == 0 && r < needles && !hasWarned) {
      warn(
          "from needle %d on, positions are (0,0,0) and useless: no more cancer is found; with -S, "
          "lesions must be at least three voxels thick",
          r + 1);
      hasWarned = true;
    }
    printf("%dth needle position: (%f,%f,%f)\n", r, position.x, position.y, position.z);
    found.push_back(position);
  }
  // Cuts off positions found in additional steps.
  found.resize(needles);
  return found;
}
