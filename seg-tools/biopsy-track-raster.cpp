// Draws the needles in a list into a new volume. Each one is half a cylinder with its own value.
#include <cmath>
#include <vector>

#include "lib/numeric/vector_geometry.h"
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"

// Only the half of the needle that faces the direction `side` is drawn.
struct Needle {
  // Each vector holds row, column and slice in x, y and z. `axis` and `side` must have length 1
  // and be at right angles, or the needle is drawn distorted.
  Fvector3d center, axis, side;
};

struct NeedleList {
  float halfLength, radius;
  std::vector<Needle> needles;
};

NeedleList readNeedles(const char *path) {
  InputFile input(path);
  FILE *const file = input.stream();
  int count = 0;
  NeedleList list;
  bool isComplete = fscanf(file, "%d %f %f", &count, &list.halfLength, &list.radius) == 3;
  const auto read = [&](Fvector3d &v) {
    // After the first failure nothing more is read, and `isComplete` stays false. A needle that is
    // only partly read may still enter the list, but the check after the loop rejects the whole
    // list.
    isComplete = isComplete && fscanf(file, "%f %f %f", &v.x, &v.y, &v.z) == 3;
  };
  for (int i = 0; isComplete && i < count; i++) {
    Needle needle;
    for (Fvector3d *v : {&needle.center, &needle.axis, &needle.side}) read(*v);
    list.needles.push_back(needle);
  }
  if (!isComplete) fail("%s: not a needle list, or incomplete", path);
  // Another number after the last needle shows that the list is longer than its first number says.
  if (float surplus; fscanf(file, "%f", &surplus) == 1)
    warn("%s: begins with the number %d, so only that many needles are drawn", path, count);
  return list;
}

// Steps through the needle voxel by voxel: `t` runs along its axis, `s` and `u` across it. Returns
// whether any voxel of the needle is in the volume.
bool draw(Volume<unsigned char> &volume, const Needle &needle, const NeedleList &list, int value) {
  // At right angles to both directions, and of length 1 if they are. The three vectors then form a
  // grid with a spacing of one voxel.
  const Fvector3d across = crossProduct(needle.axis, needle.side);
  // Steps are whole voxels from the centre: a half length of 10.7 gives `t` from -10 to 10, so 21
  // layers.
  const int length = std::floor(list.halfLength), radius = std::floor(list.radius);
  bool isVisible = false;
  for (int t = -length; t <= length; t++)
    for (int s = -radius; s <= radius; s++)
      for (int u = 0; u <= radius; u++) {
        // The limit itself is excluded. With radius 2, the point s = 0, u = 2 is skipped. With
        // radius 2.5, s = 1, u = 2 is drawn (distance 2.24), but s = 2, u = 2 is not (2.83).
        if (!(std::sqrt(double(u) * u + double(s) * s) < list.radius)) continue;
        // Adding 0.5 makes the conversion to int below round to the nearest voxel: 10.6 becomes
        // 11.1, then 11.
        const Fvector3d q = needle.center + needle.axis * t + across * s + needle.side * u +
                            Fvector3d{0.5, 0.5, 0.5};
        // The test comes before the conversion to int, which cuts towards zero: -0.3 would become
        // 0 and draw a voxel at the edge.
        if (q.x >= 0 && q.x < volume.rows() && q.y >= 0 && q.y < volume.columns() && q.z >= 0 &&
            q.z < volume.slices()) {
          // The volume is indexed by slice, row and column, so z comes first. Where needles
          // overlap, the later one replaces the earlier.
          volume[int(q.z)][int(q.x)][int(q.y)] = value;
          isVisible = true;
        }
      }
  return isVisible;
}

int main(int argc, char **argv) {
  int X = 256, Y = 256, Z = 124;
  readOptionLines(
      argc, argv, 2,
      "<needle list file> <output image>\n\tThe list starts with the number of needles, half their "
      "length, and their radius. Each needle then has nine numbers: its centre, the direction of "
      "its axis, and a direction at right angles to the axis. Lengths are in voxels, coordinates "
      "in the order row, column, slice.\n\tBoth directions must have length 1. Only the half of "
      "the needle that faces the second direction is drawn. Slanted needles have small gaps. The "
      "first needle gets the value 10, the next one 20, and so on.",
      {{'d', "number of rows, columns and slices of the image", &X, &Y, &Z}});
  requirePositive('d', X, Y, Z);
  printf("\nInput biopsy TXT file = %s, will generate a biopsy image %s of size (%d, %d, %d)\n",
         argv[1], argv[2], X, Y, Z);
  const NeedleList list = readNeedles(argv[1]);
  const int count = list.needles.size();
  if (count > 25)
    warn("%s: only the first 25 needles get 10 to 250, the next ones get 4, 14 and so on", argv[1]);
  printf("Generating %d needles, each of semi length %f and radius %f\n\n", count, list.halfLength,
         list.radius);

  Volume<unsigned char> volume(X, Y, Z);
  for (int i = 0; i < count; i++) {
    const Needle &needle = list.needles[i];
    printf("Needle #%d...centered at (%2.2f, %2.2f, %2.2f)\n", i, needle.center.x, needle.center.y,
           needle.center.z);
    // For two directions of length 1, this magnitude is the sine of the angle between them. At 60
    // degrees it is 0.87, which differs from 1 by more than 0.05 and gives the warning. The needle
    // is drawn all the same.
    if (std::abs(Fvector3dmag(crossProduct(needle.axis, needle.side)) - 1) > 0.05)
      warn("%s: needle #%d is distorted: its directions must have length 1 and be at right angles",
           argv[1], i);
    // Voxels are bytes, so the 26th needle's value of 260 is stored as 260 - 256 = 4.
    if (!draw(volume, needle, list, 10 * i + 10))
      warn("%s: no voxel of needle #%d is in the image", argv[1], i);
  }
  WriteImg(argv[2], volume);
  printf("\nAll the %d needles have been drawn into %s\n", count, argv[2]);
  printf(
      "\nNote: \n\tthe 1-st needle has intensity 10, \n\tthe 2-nd need has intensity 20\n"
      "\tAnd so on.\n");
}
