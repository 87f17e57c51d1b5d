// Shared by pairs, sequences and series: the subsampled grid, the schedule of the search, and the
// field that a run leaves for the next.
#pragma once

#include <algorithm>

#include "lib/field/field_files.h"
#include "lib/volume/volume.h"
#include "registration/engine/settings.h"

// Subsamples the volume onto the model's grid. Slices that the volume lacks are 0.
template <class T>
Volume<T> sampleVolume(const Volume<T> &volume, float rate, int side, int slices) {
  Volume<T> sampled(side, side, slices);
  auto from = [=](int at, int n) { return std::min(int(rate * at), n - 1); };
  for (int k = 0; k < slices && volume.slices() / rate > k; k++)
    for (int i = 0; i < side; i++)
      for (int j = 0; j < side; j++)
        sampled[k][i][j] =
            volume[from(k, volume.slices())][from(i, volume.rows())][from(j, volume.columns())];
  return sampled;
}

// The size of the run's volumes.
struct WorkingGrid {
  int side, slices;
};

// The grid for a model with this many slices. Prints it.
WorkingGrid gridAtRate(const RunSettings &settings, int slices, const char *slicesInLog = "Img_Z");
// Ends the program early if subsampling leaves no voxels, or if the field could not be written.
void requireVoxels(const WorkingGrid &grid, const RunSettings &settings, int slices);

// The radius of the balls that describe a neighbourhood, in subsampled voxels, at least 3.
int ballRadiusAt(float rate, double atFullResolution);

// With fewer than four driving voxels the affine fit fails later, with a message of its own. This
// one names the file and what it should contain.
void tellWhenFew(int drivingVoxels, const char *path, const char *expectedInput);

// The width of the search, half of it to each side. It shrinks during a run.
int searchRadiusAt(float ratio, int atStart);

// How often a field is smoothed after a step: more often early in a run and on coarse grids. Prints
// it.
int hierarchicalSmoothing(int AdditionalSmth, float rate, float ratio, int iteration);

// For registrations driven by edges: the share of driving voxels, which grows during a run up to
// `most`, and the factor for the minimum edge strength, which falls from 1 to 0.
float drivingShareAt(float ratio, const EdgeSettings &edges, float most = 1);
double edgeFloorAt(float ratio);

// The field that a run leaves for the next.
constexpr char fieldFile[] = "DeformationField.float.img";
// From rate 1 on, writes all frames' fields to one file; up to rate `coarsestSeparate`, also one
// file per frame.
void writeFields(const FieldFrames &fields, float rate, float coarsestSeparate);

// Prints the last line of a run.
void finishRun(float rate);
