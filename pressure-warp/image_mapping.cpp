#include "pressure-warp/image_mapping.h"

#include <omp.h>

#include "lib/volume/trilinear.h"
#include "lib/volume/volume_files.h"
#include "pressure-warp/lattice.h"

namespace {

using Image = Volume<unsigned char>;

// The last sample, in the lattice's order, that lies in a given row, column or slice of voxels.
struct LastSample {
  int cell = -1;
  float share = 0;
};
std::vector<LastSample> lastSamples(const AxisSamples &samples, int voxels) {
  std::vector<LastSample> last(voxels);
  for (int number = 0; number < samples.count; number++)
    for (int cell = 0; cell < samples.cells; cell++) {
      const int voxel = int(samples.place(cell, number));
      if (voxel < voxels) last[voxel] = {cell, samples.share(number)};
    }
  return last;
}

// Writes the displacement of each voxel, in grid units; 0 beyond the last grid points.
void writeFullField(const Settings &s, const Volume<Fvector3d> &displacement) {
  const Lattice lattice = Lattice::upToFaces(s, s.fineness);
  const auto inSlice = lastSamples(lattice.inSlice, s.side),
             slices = lastSamples(lattice.slices, s.solvedSlices);
  const GridField field(displacement);
  Volume<Fvector3d> full(s.side, s.side, s.solvedSlices);
#pragma omp parallel for
  for (int k = 0; k < s.solvedSlices; k++)
    for (int i = 0; i < s.side; i++) {
      const LastSample &z = slices[k], &x = inSlice[i];
      if (z.cell < 0 || x.cell < 0) continue;
      const auto line = field.line(s.offset + z.cell, x.cell, z.share, x.share);
      for (int j = 0; j < s.side; j++)
        if (inSlice[j].cell >= 0)
          full[k][i][j] = toVector(line.at(inSlice[j].cell, inSlice[j].share));
    }
  printf("org_z_size = %d org_image_size = %d\n", s.solvedSlices, s.side);
  WriteImg(s.fieldPath("vector_field_full"), full);
}

// Blends the input voxel of each sample into the output voxel at the sample's new position,
// truncated. Samples closer to the output voxel have more weight.
Image mapWeighted(const Settings &s, const Image &input, const Volume<Fvector3d> &displacement) {
  Image output(s.side, s.side, s.outputSlices());
  auto weights = Image::like(output);
  printf("Allocated indicator array %d X %d X %d\n", output.slices(), s.side, s.side);
  const SampleWalk walk(s, displacement, Lattice::upToFaces(s, s.fineness), output.slices());
  walk(omp_get_max_threads(), 0, [&](const Ivector3d &from, Lanes to, const Band &band) {
    const int slice = truncatedIndex(to[2], output.slices() - 1);
    if (!band.contains(slice) || !input.contains(from)) return;
    const int row = truncatedIndex(to[0], s.side - 1), column = truncatedIndex(to[1], s.side - 1);
    if (row < 0 || column < 0) return;
    const float x = to[0] - row, y = to[1] - column, z = to[2] - slice;
    const double weight = 10 / (x * x + 0.1 + y * y + z * z);
    unsigned char &voxel = output[slice][row][column], &sum = weights[slice][row][column];
    const double blended = sum * voxel + input[from] * weight;
    voxel = truncateToVoxel<unsigned char>(blended / (sum + weight) + 0.5);
    // The sum of the weights is stored in a byte and wraps around.
    sum = truncateToVoxel<unsigned char>(sum + weight);
  });
  return output;
}

struct NearestMap {
  Image output, hit;
};

// Copies the input voxel of each sample to the output voxel nearest to the sample's new position.
// With a reference map, samples move from the output to the input: the output voxel of each sample
// gets the input voxel nearest to the new position.
NearestMap mapNearest(const Settings &s, const Image &input,
                      const Volume<Fvector3d> &displacement) {
  NearestMap map = {Image(s.side, s.side, s.outputSlices()),
                    Image(s.side, s.side, s.outputSlices())};
  const SampleWalk walk(s, displacement, Lattice::upToFaces(s, 1), s.talairach * s.otherSlices);
  const int bands = s.referenceMap ? 1 : omp_get_max_threads();
  walk(bands, 0.5f, [&](Ivector3d from, Lanes place, const Band &band) {
    Ivector3d to = {truncatedIndex(place[0], s.side), truncatedIndex(place[1], s.side),
                    truncatedIndex(place[2], s.talairach * s.otherSlices)};
    if (!band.contains(to.z)) return;
    if (s.referenceMap) std::swap(from, to);
    if (!input.contains(from) || !map.output.contains(to)) return;
    map.output[to] = input[from];
    map.hit[to] = 1;
  });
  return map;
}

// Returns a value, derived from the neighbours, for a voxel that no sample has reached. In the
// first and the last slice, only neighbours in the same slice are used.
unsigned char fillGap(const NearestMap &map, int k, int i, int j, bool interpolate) {
  const int reach = k > 0 && k < map.hit.slices() - 1;
  double sum = 0, weights = 0;
  for (int z = -reach; z <= reach; z++)
    for (int x = -1; x <= 1; x++)
      for (int y = -1; y <= 1; y++) {
        if (!map.hit[k + z][i + x][j + y]) continue;
        const unsigned char value = map.output[k + z][i + x][j + y];
        if (!interpolate) return value;
        const double weight = 1 / (x * x + 0.1 + y * y + 2.56 * z * z);
        sum += weight * value;
        weights += weight;
      }
  return weights > 0 ? truncateToVoxel<unsigned char>(sum / weights + 0.5) : 0;
}

// Copies the mapped image to `filled` and fills its gaps. Skips the outermost rows and columns,
// which stay 0 in `filled`.
void fillGaps(const Settings &s, const NearestMap &map, Image &filled) {
  puts("Filling the gaps!");
#pragma omp parallel for
  for (int k = 0; k < filled.slices(); k++)
    for (int i = 1; i < s.side - 1; i++)
      for (int j = 1; j < s.side - 1; j++)
        filled[k][i][j] = map.hit[k][i][j]
                              ? map.output[k][i][j]
                              : fillGap(map, k, i, j, s.gapFilling == Settings::interpolated);
}

Image mapNearestAndFill(const Settings &s, const Image &input,
                        const Volume<Fvector3d> &displacement) {
  const int slices = s.outputSlices(), targetSlices = slices / s.talairach;
  puts("Will be doing NNB interpolation");
  Image filled = Image::tryMake(s.side, s.side, slices);
  if (!filled.size()) fail("Could not allocate memory for output image");
  if (s.talairach == 1 && s.ventricles)
    puts("Zeroing the output array");
  else if (s.talairach == 1)
    printf("Allocated output array of size %d X %d X %d\n", targetSlices, s.side, s.side);
  else if (s.ventricles)
    puts("Reallocating arrays to hold double the size of the output");
  printf("Allocated indicator array %d X %d X %d for filling in the gaps\n", slices, s.side,
         s.side);
  puts("Done with the mapping of the contours---Now doing a 3D interpolation");
  printf("temp_size= %d\n", targetSlices);

  NearestMap map = mapNearest(s, input, displacement);
  if (s.gapFilling == Settings::none) return std::move(map.output);
  fillGaps(s, map, filled);
  return filled;
}

Image warpImage(const Settings &s, const Image &input, const Volume<Fvector3d> &displacement) {
  if (s.interpolation == Settings::nearest) return mapNearestAndFill(s, input, displacement);
  if (s.interpolation == Settings::weighted) return mapWeighted(s, input, displacement);
  return Image(s.side, s.side, s.outputSlices());
}

void layTarget(const Settings &s, const Image &target, Image &output) {
  puts("ALLOCATED MEMORY\nREAD SUPERPOSITION FILE");
  const size_t slice = size_t(s.side) * s.side;
  const int d = s.wholeSpacing(), padding = (d - s.solvedSlices % d) % d;
  const size_t outlined = slice * std::max(target.slices() - padding, 0);
  for (size_t n = 0; n < target.size(); n++) {
    const unsigned char value = target.data()[n];
    const bool shown = s.display == 0 ? value == 255 && n < outlined
                                      : s.display == 1 && (value == 0 || value == 2);
    if (shown) output.data()[n] = value;
  }
}

void layTumour(const Settings &s, const Image &tumour, Image &output) {
  printf("Allocated space for tumor-indicator array %s\nRead tumor-indicator array\n",
         s.sourceMask.c_str());
  for (size_t n = 0; n < tumour.size(); n++)
    if (tumour.data()[n] == 1) output.data()[n] = 255;
}

}  // namespace

Overlays readOverlays(const Settings &s) {
  const int slices = s.outputSlices();
  Overlays overlays;
  if (s.display != 2 && s.talairach == 1)
    overlays.target = ReadImg<unsigned char>(s.target, s.side, s.side, slices);
  if (s.tumour && s.referenceMap)
    overlays.tumour = ReadImg<unsigned char>(s.sourceMask, s.side, s.side, slices);
  return overlays;
}

void mapImage(const Settings &s, const Image &input, const Volume<Fvector3d> &displacement,
              const Overlays &overlays) {
  puts("ALLOCATING MEMORY FOR THE OUTPUT FILE....DONE\nUPSAMPLING THE VECTOR FIELD");
  writeFullField(s, displacement);
  Image output = warpImage(s, input, displacement);
  puts("DONE WITH INTERPOLATION: OUTPUTING WARPED DATA");
  OutputFile file(s.imagePath());
  puts("OPENED OUT_FILE");
  if (overlays.target.size()) layTarget(s, overlays.target, output);
  puts("OUTPUTING");
  if (overlays.tumour.size()) layTumour(s, overlays.tumour, output);
  file.write(output.data(), output.size());
  file.close();
}
