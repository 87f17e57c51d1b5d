// Marks the rim of a skull-stripped volume: non-zero voxels with two or more face neighbours of
// value 0.
#include "lib/program/command_line.h"
#include "lib/volume/neighbourhood.h"
#include "lib/volume/volume_files.h"
#include "seg-tools/mask.h"

int main(int argc, char **argv) {
  const std::string usage =
      "Usage: mask-rim-extract  inp_stripped_image   out_outline\n\tThe background must be 0; "
      "the rim becomes 255. Voxels with only one background neighbour are not marked: about "
      "half of a round surface. Nothing is marked in the first and last slice." +
      slicesOf256 + "\n";
  if (argc != 3) showUsage(usage.c_str());
  readCommandLine(argc, argv, 2, usage.c_str(), {});
  const std::string input = argv[1], output = argv[2];
  announceOpenFailure(input, "r", "Error: Cannot open input file " + input + "\n");
  const auto volume = ReadImg<unsigned char>(input, 256, 256);
  printf("%d slices\n", volume.slices());

  // The first function keeps the grey value as the class of a voxel, so count(0) is the number of
  // face neighbours with value 0.
  const auto rim = classifyByFaceNeighbours(
      volume, [](unsigned char voxel) { return voxel; },
      [](unsigned char voxel, const FaceNeighbours &neighbours) {
        // A voxel on a flat face has one such neighbour and stays unmarked; one on an edge has two
        // and becomes 255. Testing the voxel itself keeps the background out of the rim.
        return voxel && neighbours.count(0) >= 2 ? 255 : 0;
      });
  // Append mode tests whether the file can be written without emptying an existing one.
  announceOpenFailure(output, "a", "Error: Cannot open output file " + output + "\n");
  writeResult(output, rim);
}
