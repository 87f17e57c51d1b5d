// Clears the tensors of the voxels that carry one of three labels.
#include "volume-tools/label_blank.h"

constexpr char usage[] =
    "USAGE: tensor-region-clear <inputed_data> <mask img> <output image> \n"
    "\t -s <int>             : image size in x and y dimensions\n"
    "\t -v <int,int,int>     : voxels with these three values in the mask image will be used "
    "remove the content in the input image in the same voxels. CSF=10 \n";

int main(int argc, char **argv) {
  LabelBlanking blanking;
  readCommandLine(argc, argv, 3, usage, {blanking.sideOption(), blanking.labelOption()});
  blanking.print();
  WriteImg(argv[3], blanking.read<DTItensor, unsigned char>(argv[1], argv[2]));
}
