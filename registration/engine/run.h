// Functions for all programs that use RunSettings: the subsampled grid, the schedule of the search,
// and the field file from which the next run starts.
#pragma once

#include <algorithm>
#include <memory>

#include "lib/field/field_files.h"
#include "lib/volume/volume.h"
#include "registration/engine/settings.h"

// Subsamples the volume onto the model's grid. Missing slices are filled with 0.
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

// The size of the run's volumes. `side` is the number of rows and of columns.
struct WorkingGrid {
  int side, slices;
};

// Returns and prints the grid for a model with this many slices. `slicesInLog` is the name under
// which the number of slices is printed.
WorkingGrid gridAtRate(const RunSettings &settings, int slices, const char *slicesInLog = "Img_Z");
// Ends the program if subsampling leaves no voxels or if the field file cannot be written. Called
// before the long computation.
void requireVoxels(const WorkingGrid &grid, const RunSettings &settings, int slices);

// The radius of the balls that describe a voxel's neighbourhood, in subsampled voxels. The radius
// is at least 3.
int ballRadiusAt(float rate, double atFullResolution);

// Warns if a volume has fewer than four driving voxels, and names the file and what it should
// contain. If the volume is the model, most programs fail later when they fit an affine map, with a
// message that does not name the file.
void warnIfFew(int drivingVoxels, const char *path, const std::string &expectedInput);
// Returns the last part of this warning. `voxels` says what the voxels must contain.
std::string expectedVolumes(const std::string &voxels);
// Returns the lines that follow the names of the input files in the usage text. `field` names the
// resulting file, and `mapping` says from where to where it leads.
std::string usageNotes(std::string voxels, const std::string &field, const std::string &mapping);
// For volumes with too few driving voxels.
constexpr char sizeAdvice[] =
    "Check the size of the slices. If there are few slices, start with a smaller -s";

// Warns if displacements of the previous run would be applied twice. Without -U, the first
// iteration takes the movement in the previous field for its own and repeats it. This only
// compensates for displacements that have not been rescaled and are therefore too short on the
// finer grid. `confidence` is the fraction of each displacement that is rescaled.
void warnIfRepeated(const RunSettings &settings, float confidence);

// Warns if no displacement of the previous run is rescaled, although its grid was coarser.
void warnIfTooShort(const RunSettings &settings, float confidence, int previousSide, int side);

// The width of the search range, half on each side. It shrinks from `atStart` during a run. `ratio`
// is the fraction of the iterations done.
int searchRadiusAt(float ratio, int atStart);

// Returns and prints the number of extra smoothing passes after a step. It is higher early in a run
// and on coarse grids.
int hierarchicalSmoothing(int AdditionalSmth, float rate, float ratio, int iteration);

// For registrations driven by edges: the fraction of voxels to select as driving voxels. It grows
// during a run, but never exceeds `most` or the limit in the settings.
float drivingShareAt(float ratio, const EdgeSettings &edges, float most = 1);
// The factor for the minimum edge strength. It falls from 1 to 0 during a run.
double edgeFloorAt(float ratio);

// The field file that a run writes and the next one starts from.
constexpr char fieldFile[] = "DeformationField.float.img";
// Names the fields of all frames in the usage text.
constexpr char frameFields[] = "of each frame, DeformationField.float.img.t0 and so on,";
// Opens the fields of all frames of the earlier run, if the settings ask for it. Warns if that run
// had fewer frames.
std::unique_ptr<SequenceFieldFile> openPreviousFields(const RunSettings &settings);
// Writes the fields of all frames: to one file if the subsampling factor `rate` is at least 1, and
// to one file per frame if it is at most `coarsestSeparate`.
void writeFields(const FieldFrames &fields, float rate, float coarsestSeparate);

// Prints the last line of a run.
void finishRun(float rate);
