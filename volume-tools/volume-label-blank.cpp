// Clears all voxels with one of three labels, and counts the remaining voxels above 0.
#include "volume-tools/label_blank.h"

// Gets a volume from blanking.read, counts its voxels above 0 and writes it out. The options in
// main decide the voxel types of input and labels, and each combination is its own instantiation
// of maskOut.
template <class Voxel, class Label>
void maskOut(const LabelBlanking &blanking, char **argv) {
  const auto volume = blanking.read<Voxel, Label>(argv[1], argv[2]);
  // 16-bit voxels are signed here, so negative ones are written but not counted.
  const long long positive =
      std::count_if(volume.begin(), volume.end(), [](Voxel voxel) { return voxel > 0; });
  printf("NumOfNonzeroVoxels=%lld    %d\n", positive, positive > 0);
  WriteImg(argv[3], volume);
}

int main(int argc, char **argv) {
  LabelBlanking blanking;
  bool allTwoBytes = false, inputTwoBytes = false;
  readOptionLines(
      argc, argv, 3, "<input> <labels> <output>",
      joined({blanking.options(),
              {{'b', "both inputs have 16-bit voxels", &allTwoBytes},
               {'m', "the input has 16-bit voxels, the labels are bytes", &inputTwoBytes}}}));
  blanking.print();
  // Tested first, so -b wins if -m is given too.
  if (allTwoBytes)
    maskOut<short, short>(blanking, argv);
  else if (inputTwoBytes)
    maskOut<short, unsigned char>(blanking, argv);
  else
    maskOut<unsigned char, unsigned char>(blanking, argv);
}
