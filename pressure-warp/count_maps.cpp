/*
 * Carries input voxels to their places in the warped volume and adds an amount there, rather than
 * looking up a value for each output voxel. mapTissues and mapPetCounts choose the voxel type, the
 * output names and the function that turns an input value into a Deposit; mapCounts does the rest.
 * It passes the deposits met on a SampleWalk to addWhole or addSpread, and blurs and writes the
 * maps only after the walk has ended.
 */
#include "pressure-warp/count_maps.h"

#include <omp.h>

#include "lib/volume/tissue_edges.h"
#include "lib/volume/trilinear.h"
#include "lib/volume/volume_files.h"
#include "pressure-warp/lattice.h"
#include "pressure-warp/neighbourhood_mean.h"

namespace {

struct MapNames {
  const char *suffix, *message;
};

// The amount that one input voxel adds to a map. A single voxel gets `whole`. With -i 1, the eight
// voxels around the new position share `spread` times the round-off scale instead.
struct Deposit {
  int map;  // index, -1 for none
  float whole, spread;
  // Added in addSpread just before the sum is truncated, so that shares are rounded to about the
  // nearest integer; addWhole ignores it.
  double rounding;
};

template <class T>
void addWhole(const Deposit &deposit, Lanes to, const Band &band, Volume<T> &counts) {
  // nearestIndex returns 0 even for coordinates from -1.5 to -0.5, which are outside the volume.
  const auto nearest = [](float at, int n) { return at < -0.5f ? -1 : nearestIndex(at, n); };
  const int slice = nearest(to[2], counts.slices()), row = nearest(to[0], counts.rows()),
            column = nearest(to[1], counts.columns());
  // Only slices in the caller's band may be written, because the threads share the maps and voxels
  // are updated without a lock.
  if (!band.contains(slice) || row < 0 || column < 0) return;
  T &voxel = counts[slice][row][column];
  voxel = truncateToVoxel<T>(double(voxel) + deposit.whole);
}

// Shares follow trilinear weights, divided by their sum so that together they make scale * spread.
// With a scale of 100, a spread of 1, a rounding of 0.51 and a point at x = y = 0.5 and z = 0,
// four empty voxels get 25 each, as 25.51 is truncated to 25; the other four stay at 0.
template <class T>
void addSpread(const Deposit &deposit, float scale, Lanes to, const Band &band, Volume<T> &counts) {
  const int side = counts.rows(), slices = counts.slices();
  // Amounts moved beyond the first slice are added to it. Those moved beyond the last slice are
  // added to the last two: 95% to the last slice, 5% to the one before.
  const double height = to[2] > slices - 1 ? slices - 1 - 0.05 : std::max(to[2], 0.0f);
  // An accepted point has a further row, column and slice beside it, so the eight voxels below
  // exist. The comparison is negated to reject NaN as well.
  if (!(to[0] >= 0 && to[0] < side - 1 && to[1] >= 0 && to[1] < side - 1 && height >= 0 &&
        height < slices - 1))
    return;
  const int row = int(to[0]), column = int(to[1]), slice = int(height);
  const float x = to[0] - row, y = to[1] - column, z = height - slice;
  float weights[2][2][2], sum = 0;
  for (int a : {0, 1})
    for (int b : {0, 1})
      for (int c : {0, 1})
        sum += weights[a][b][c] = (b ? x : 1 - x) * (c ? y : 1 - y) * (a ? z : 1 - z);
  for (int a : {0, 1}) {
    // The sum above includes corners outside the band, so a voxel's share is the same wherever the
    // bands are divided.
    if (!band.contains(slice + a)) continue;
    for (int b : {0, 1})
      for (int c : {0, 1}) {
        T &voxel = counts[slice + a][row + b][column + c];
        const float share = weights[a][b][c] / (sum / scale) * deposit.spread;
        voxel = truncateToVoxel<T>(share + deposit.rounding + voxel);
      }
  }
}

// depositOf(value) returns the deposit of an input voxel with that value.
template <class T, class DepositOf>
void mapCounts(const Settings &s, const Volume<unsigned char> &input,
               const Volume<Fvector3d> &displacement, const std::vector<MapNames> &names,
               DepositOf depositOf) {
  std::vector<Volume<T>> maps;
  for (size_t n = 0; n < names.size(); n++)
    maps.emplace_back(s.side, s.side, s.talairach * s.otherSlices);
  puts("DONE\nUPSAMPLING THE VECTOR FIELD");

  const SampleWalk walk(s, displacement, Lattice::ofVoxels(s), maps[0].slices());
  walk(omp_get_max_threads(), 0, [&](const Ivector3d &from, Lanes to, const Band &band) {
    if (!input.contains(from)) return;
    const Deposit deposit = depositOf(input[from]);
    if (deposit.map < 0) return;
    if (s.interpolation == Settings::nearest)
      addWhole(deposit, to, band, maps[deposit.map]);
    else
      addSpread(deposit, s.roundOffScale, to, band, maps[deposit.map]);
  });

  puts(" DONE WITH INTERPOLATION: BLURRING THE RESULT\nOPENED OUTPUT FILES");
  // Other interpolation modes also go through addSpread, but their maps are written unblurred.
  const bool smooths = s.smoothing > 0 && (s.interpolation == Settings::nearest ||
                                           s.interpolation == Settings::weighted);
  const Disc disc = find_nbhd(s.smoothing);
  for (size_t n = 0; n < names.size(); n++) {
    printf("Number of neighbors for smoothing:%d\n", disc.voxels());
    if (smooths) image_blur(maps[n], disc);
    puts(names[n].message);
    WriteImg(s.output + names[n].suffix, maps[n]);
  }
}

}  // namespace

void mapTissues(const Settings &s, const Volume<unsigned char> &input,
                const Volume<Fvector3d> &displacement) {
  warnWithoutTissue(s.input, input);
  puts("Invoking the module that preserves the tissue volumes during normalization");
  fputs("ALLOCATING MEMORY FOR THE OUTPUT FILE....", stdout);
  mapCounts<unsigned char>(
      s, input, displacement,
      {{".gm", "OUTPUTING GM"}, {".wm", "OUTPUTING WM"}, {".vn", "OUTPUTING CSF"}},
      [&](unsigned char label) {
        const int map = label == tissue::greyMatter    ? 0
                        : label == tissue::whiteMatter ? 1
                        : label == tissue::ventricle   ? 2
                                                       : -1;
        // Either way a voxel adds roundOffScale in total: addSpread multiplies the 1 by that scale
        // itself.
        return Deposit{map, s.roundOffScale, 1, 0.51};
      });
}

void mapPetCounts(const Settings &s, const Volume<unsigned char> &input,
                  const Volume<Fvector3d> &displacement) {
  puts("Entering module that preserves the PET counts during spatial normalization");
  puts("ALLOCATING MEMORY FOR THE OUTPUT FILE....");
  mapCounts<short>(s, input, displacement, {{"", "OUTPUTING WARPED DATA"}},
                   [](unsigned char value) {
                     // Zeros are skipped, as they add nothing. A value of 7 adds 7 through
                     // addWhole, but 7 times roundOffScale through addSpread.
                     return Deposit{value == 0 ? -1 : 0, float(value), float(value), 0.5};
                   });
}
