// Lays the edges of one volume, all with the same value, over those of another.
#include "volume-tools/volume_pair.h"

constexpr char usage[] =
    "USAGE: edge-layer-merge <inputed_data1> <inputed_data2> <output_data>\n"
    "\t -s <int>             : image size in x and y dimensions\n"
    "\t -h <int>             : head size one for image data one\n"
    "\t -t <int>             : head size two for image data two\n"
    "\t -f <int>             : the value that the first edge map will be set\n"
    "The first edge map will keep the same, while the second edge map will be added into "
    "the place where the the first edge map has 0 value.\n";

int main(int argc, char **argv) {
  VolumePair pair;
  int SetFirstEdgeMapValueByThis = 254;
  readCommandLine(argc, argv, 3, usage, pair.options({{'f', &SetFirstEdgeMapValueByThis}}));
  pair.printSettings();
  printf(" SetFirstEdgeMapValueByThis=%d\n", SetFirstEdgeMapValueByThis);
  pair.read(argv[1], argv[2]);
  pair.writeCombined(argv[3], [=](unsigned char first, unsigned char second) {
    return first ? (unsigned char)SetFirstEdgeMapValueByThis : second;
  });
}
