// What the runs of pairs, sequences and series have in common: the grid at the sampling rate, the
// course of the search, and the field that a run leaves to the next.
#pragma once

#include <algorithm>

#include "lib/field/field_files.h"
#include "lib/volume/volume.h"
#include "registration/engine/settings.h"

// The volume at the sampling rate, on the model's grid: 0 where the volume has no slices.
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

// That for a model of so many slices, which goes to the log, too.
WorkingGrid gridAtRate(const RunSettings &settings, int slices, const char *slicesInLog = "Img_Z");
// Ends the program when the sampling rate leaves nothing of the model, or when the field would have
// no place: before the run takes its time.
void requireVoxels(const WorkingGrid &grid, const RunSettings &settings, int slices);

// The radius of the balls that describe a voxel's surroundings, given that at full resolution.
int ballRadiusAt(float rate, double atFullResolution);

// Without four driving voxels the affine movement has no solution, and the run ends with that
// message. This one names the file, and what was expected in it.
void tellWhenFew(int drivingVoxels, const char *path, const char *expectedInput);

// The search radius narrows in the course of a run.
int searchRadiusAt(float ratio, int atStart);

// How often a field is smoothed after a step: more, the earlier the iteration and the coarser the
// grid. The log tells.
int hierarchicalSmoothing(int AdditionalSmth, float rate, float ratio, int iteration);

// Of registrations that are driven by edges: the share of voxels that drive grows in the course of
// a run, to `most` at most, and the least strength that an edge needs falls to a share of what it
// was.
float drivingShareAt(float ratio, const EdgeSettings &edges, float most = 1);
double edgeFloorAt(float ratio);

// The field that a run leaves to the next.
constexpr char fieldFile[] = "DeformationField.float.img";
// Those of all frames. Up to a rate each frame's field has a file of its own, too.
void writeFields(const FieldFrames &fields, float rate, float coarsestSeparate);

// The last line of a run.
void finishRun(float rate);
