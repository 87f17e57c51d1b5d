// Combines the edges of two volumes. Edges of the first volume get one common value and take
// precedence.
#include "lib/volume/voxel_value.h"
#include "volume-tools/volume_pair.h"

int main(int argc, char **argv) {
  VolumePair pair;
  int SetFirstEdgeMapValueByThis = 254;
  readOptionLines(
      argc, argv, 3, "<edges> <further edges> <output>",
      pair.options(
          {{'f', "new value for the edges of the first volume; elsewhere the second volume is kept",
            &SetFirstEdgeMapValueByThis}}));
  warnIfWrapped<unsigned char>('f', SetFirstEdgeMapValueByThis);
  pair.printSettings();
  printf(" SetFirstEdgeMapValueByThis=%d\n", SetFirstEdgeMapValueByThis);
  pair.read(argv[1], argv[2]);
  pair.writeCombined(argv[3], [=](unsigned char first, unsigned char second) {
    return first ? (unsigned char)SetFirstEdgeMapValueByThis : second;
  });
}
