/*
 * Holds the arithmetic and checks around a run: the grid and the schedules that depend on the
 * fraction of iterations done, warnings about unsuitable input or options, and the field files
 * that link one run to the next. The grid has to be computed before it can be checked, and the
 * check comes before the long computation. The schedules keep no state.
 */
#include "registration/engine/run.h"

#include <cmath>
#include <cstdio>

#include "lib/program/files.h"
#include "lib/volume/voxel_value.h"

int searchRadiusAt(float ratio, int atStart) {
  // The Gaussian has sigma 0.6, as 0.36 is its square. From 12 at the start, the range is 8 at
  // ratio 0.5 and 2 at ratio 1; it never falls below 1.
  return std::max(1, int(std::exp(-(ratio * ratio) / 2.0 / 0.36) * atStart));
}

int hierarchicalSmoothing(int AdditionalSmth, float rate, float ratio, int iteration) {
  const float smoothing = AdditionalSmth * ((ratio / -2 + 1) * rate);
  // Adding 0.5 before the cut to int rounds to the nearest number: 3 passes at rate 2 and ratio
  // 0.5 give 4.5, hence 5.
  const int times = 0.5 + smoothing;
  printf("level=%f:  iter=%d  hierarchicalSmth=%d\n", rate, iteration, times);
  return times;
}

WorkingGrid gridAtRate(const RunSettings &settings, int slices, const char *slicesInLog) {
  const int side = settings.Img_XY;
  const WorkingGrid grid = {limitToVoxel<int>(side / settings.XYZres),
                            limitToVoxel<int>(slices / settings.XYZres)};
  printf("Im_XY=%d\n %s=%d\n", side, slicesInLog, slices);
  printf("image_size=%d\n z_size=%d\n", grid.side, grid.slices);
  return grid;
}

void requireVoxels(const WorkingGrid &grid, const RunSettings &settings, int slices) {
  const int side = settings.Img_XY;
  if (grid.side < 1 || grid.slices < 1)
    fail("option -s: subsampling %d x %d x %d voxels by %g leaves none. Is this size right?", side,
         side, slices, settings.XYZres);
  if (settings.XYZres >= 1) requireWritable(fieldFile);
}

int ballRadiusAt(float rate, double atFullResolution) {
  // For a radius of 10 at full resolution, rate 2 gives 5, while rate 4 gives 2 after the cut and
  // is raised to 3.
  return std::max(3, int(1.0 / rate * atFullResolution));
}

void warnIfFew(int drivingVoxels, const char *path, const std::string &expectedInput) {
  if (drivingVoxels < 4)
    warn("%s: only %d driving voxels (distinctive voxels to match)%s", path, drivingVoxels,
         expectedInput.c_str());
}

std::string expectedVolumes(const std::string &voxels) {
  return "; " + voxels + ". " + sizeAdvice;
}

std::string usageNotes(std::string voxels, const std::string &field, const std::string &mapping) {
  // Changes only the function's own copy, so the caller can pass the same text to
  // expectedVolumes(), which needs it in mid-sentence.
  voxels[0] = std::toupper(voxels[0]);
  return "\n\tThe field " + field + " maps each voxel of " + mapping +
         ". Warp volumes by it with warp-apply-*. You can ignore most other files.\n\t" + voxels +
         ".";
}

void warnIfRepeated(const RunSettings &settings, float confidence) {
  if (settings.readsPreviousField && !settings.InitialUpdate && settings.iterations > 0 &&
      confidence > 0.5)
    warn("option -C: add -U; without it, displacements of the earlier run are applied twice");
}

void warnIfTooShort(const RunSettings &settings, float confidence, int previousSide, int side) {
  // Finding "-C 1" first proves that the text has at least four characters, so substr(3) below
  // cannot throw.
  if (confidence == 0 && previousSide < side && settings.iterations > 0 &&
      settings.finerRun.find("-C 1") != std::string::npos)
    warn("option -F: add %s, or the displacements of the coarser run stay too short",
         settings.finerRun.substr(3).c_str());
}

float drivingShareAt(float ratio, const EdgeSettings &edges, float most) {
  const double r = ratio;
  // Grows with the square of the ratio: from 0.05 at the start, the share is 0.2875 at ratio 0.5,
  // unless a limit is lower.
  return std::min({float(r * r * (1.0 - edges.StartPercent) + edges.StartPercent), most,
                   edges.MaxPercentOfAllowedDrivingVoxels});
}

double edgeFloorAt(float ratio) {
  // Stays near 1 for most of the run and drops late: about 0.81 at ratio 0.9.
  return 1 - std::pow(double(ratio), 16);
}

std::unique_ptr<SequenceFieldFile> openPreviousFields(const RunSettings &settings) {
  if (!settings.readsPreviousField) return nullptr;
  auto previous = std::make_unique<SequenceFieldFile>(fieldFile);
  if (previous->frames() < settings.t_size)
    warn("%s: has only %d of %d frames; the others start without displacements", fieldFile,
         previous->frames(), settings.t_size);
  return previous;
}

void writeFields(const FieldFrames &fields, float rate, float coarsestSeparate) {
  // The two conditions are independent, so a run can write both forms or neither.
  if (rate >= 1) WriteDeformationField_AsAwhole(fieldFile, fields);
  if (rate <= coarsestSeparate) WriteDeformationField_AsSeparate(fieldFile, fields);
}

void finishRun(float rate) {
  printf("Deformation step on scale %d has been finished!\n", int(rate));
}
