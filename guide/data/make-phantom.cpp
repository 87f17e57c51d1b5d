// Writes a made-up model and subject, for the demonstration and the benchmark.
#include "guide/data/phantom.h"
#include "lib/program/files.h"
#include "lib/program/option_lines.h"

// Every eighth voxel of the brain along each axis.
void writePoints(const std::string &path, int side, int slices, const PhantomShape &subject) {
  OutputFile file(path);
  for (int k = 4; k < slices; k += 8)
    for (int i = 4; i < side; i += 8)
      for (int j = 4; j < side; j += 8) {
        const auto [x, y, z] = straightened(
            {phantomPosition(i, side), phantomPosition(j, side), phantomPosition(k, slices)},
            subject.bend);
        if (phantomLabel(x, y, z, subject.folding))
          file.print("%d %d %d %.1f %.1f %.1f\n", i, j, k, phantomVoxel(x, side),
                     phantomVoxel(y, side), phantomVoxel(z, slices));
      }
  file.close();
}

int main(int argc, char **argv) {
  int side = 64, slices = 32;
  double folding = 1, bend = 1, ventricle = 1, loss = 0;
  std::string points;
  readOptionLines(
      argc, argv, 2, "<model> <subject>",
      {{'s', "side of the slices and their number", &side, &slices},
       {'f', "how fine the folds are", &folding},
       {'b', "how much the subject differs from the model", &bend},
       {'v', "size of its ventricle", &ventricle},
       {'l', "how much of its cortex is missing in the first half of the slices", &loss},
       {'p', "write places of the subject here, each with that in the model: row, column, slice",
        &points}});
  requirePositive('s', side, slices);
  const PhantomShape shapes[] = {{0, 0, folding}, {0, bend, folding, ventricle, loss}};
  for (int i : {0, 1}) {
    const std::vector<unsigned char> voxels = phantom(side, slices, shapes[i]);
    OutputFile file(argv[1 + i]);
    file.write(voxels.data(), voxels.size());
    file.close();
  }
  if (!points.empty()) writePoints(points, side, slices, shapes[1]);
}
