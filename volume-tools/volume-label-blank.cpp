// Clears the voxels that carry one of three labels and counts those that stay.
#include "volume-tools/label_blank.h"

constexpr char usage[] =
    "USAGE: volume-label-blank <inputed_data> <mask img> <output image> \n"
    "\t -s <int>             : image size in x and y dimensions\n"
    "\t -v <int,int,int>     : voxels with these three values in the mask image will be used "
    "remove the content in the input image in the same voxels. CSF=10 \n"
    "\t -b                   : all input images (including mask) are at two bytes\n"
    "\t -m                   : input image is at two bytes, while mask image is at one byte\n";

template <class Voxel, class Label>
void maskOut(const LabelBlanking &blanking, char **argv) {
  const auto volume = blanking.read<Voxel, Label>(argv[1], argv[2]);
  const int positive =
      std::count_if(volume.begin(), volume.end(), [](Voxel voxel) { return voxel > 0; });
  printf("NumOfNonzeroVoxels=%d    %d\n", positive, positive > 0);
  WriteImg(argv[3], volume);
}

int main(int argc, char **argv) {
  LabelBlanking blanking;
  bool allTwoBytes = false, inputTwoBytes = false;
  readCommandLine(
      argc, argv, 3, usage,
      {blanking.sideOption(), blanking.labelOption(), {'b', &allTwoBytes}, {'m', &inputTwoBytes}});
  blanking.print();
  if (allTwoBytes)
    maskOut<short, short>(blanking, argv);
  else if (inputTwoBytes)
    maskOut<short, unsigned char>(blanking, argv);
  else
    maskOut<unsigned char, unsigned char>(blanking, argv);
}
