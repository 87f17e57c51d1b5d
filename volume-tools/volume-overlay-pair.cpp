// The mean of two volumes.
#include "volume-tools/volume_pair.h"

constexpr char usage[] =
    "USAGE: volume-overlay-pair <inputed_data1> <inputed_data2> <output_data>\n"
    "\t -s <int>             : image size in x and y dimensions\n"
    "\t -h <int>             : head size one for image data one\n"
    "\t -t <int>             : head size two for image data two\n";

int main(int argc, char **argv) {
  VolumePair pair;
  readCommandLine(argc, argv, 3, usage, pair.options());
  pair.printSettings();
  puts("");
  pair.read(argv[1], argv[2]);
  pair.writeCombined(argv[3], [](int a, int b) { return (a + b) / 2; });
}
