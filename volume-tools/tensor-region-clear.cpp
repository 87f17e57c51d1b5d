// Clears the tensors of all voxels with one of three labels.
#include "volume-tools/label_blank.h"

int main(int argc, char **argv) {
  LabelBlanking blanking;
  readOptionLines(argc, argv, 3, "<tensors> <labels> <output>", blanking.options());
  blanking.print();
  WriteImg(argv[3], blanking.read<DTItensor, unsigned char>(argv[1], argv[2]));
}
