// Writes a synthetic model and subject for the guide, the demonstration and the benchmark.
#include "guide/data/phantom.h"
#include "lib/program/files.h"
#include "lib/program/option_lines.h"

// Writes every eighth voxel of the subject's brain along each axis, with its position in the model.
void writePoints(const std::string &path, int side, int slices, const PhantomShape &subject) {
  OutputFile file(path);
  // Starting at 4 in steps of 8 gives 8 rows and 8 columns for a side of 64, and 4 slices for 32,
  // so at most 256 points.
  for (int k = 4; k < slices; k += 8)
    for (int i = 4; i < side; i += 8)
      for (int j = 4; j < side; j += 8) {
        // phantom() subtracts rowShift from the row before this mapping. It is left out here, so
        // the points match the subject only while its rowShift is 0, as main() sets it.
        const auto [x, y, z] = straightened(
            {phantomPosition(i, side), phantomPosition(j, side), phantomPosition(k, slices)},
            subject);
        // Ventricle size and loss keep the model's values. A loss from 0 to 1 only turns cortex
        // into fluid, so it does not move the brain's outer border.
        if (phantomLabel(x, y, z, subject.folding))
          file.print("%d %d %d %.1f %.1f %.1f\n", i, j, k, phantomVoxel(x, side),
                     phantomVoxel(y, side), phantomVoxel(z, slices));
      }
  file.close();
}

int main(int argc, char **argv) {
  int side = 64, slices = 32;
  double folding = 1, bend = 1, ventricle = 1, loss = 0;
  bool upright = false;
  std::string points;
  readOptionLines(
      argc, argv, 2, "<model> <subject>",
      {{'s', "width and height of the slices, in voxels, and number of slices", &side, &slices},
       {'f', "fineness of the folds; use smaller values for small volumes", &folding},
       {'b', "how much the subject differs from the model; 0: not at all, 1: a lot", &bend},
       {'u', "don't tilt the subject, so that an alignment hardly turns it", &upright},
       {'v', "size of the subject's ventricle, relative to the model's", &ventricle},
       {'l', "fraction by which the subject's cortex is thinner in the first half of the slices",
        &loss},
       {'p',
        "write points of the subject to this file, each followed by the corresponding point of the "
        "model: row, column, slice",
        &points}});
  requirePositive('s', side, slices);
  // The first shape is the model, the second the subject. Both use the same folding, so with a
  // bend of 0 and the default ventricle and loss the two volumes are identical.
  const PhantomShape shapes[] = {{0, 0, folding}, {0, bend, folding, ventricle, loss, upright}};
  for (int i : {0, 1}) {
    const std::vector<unsigned char> voxels = phantom(side, slices, shapes[i]);
    OutputFile file(argv[1 + i]);
    file.write(voxels.data(), voxels.size());
    file.close();
  }
  if (!points.empty()) writePoints(points, side, slices, shapes[1]);
}
