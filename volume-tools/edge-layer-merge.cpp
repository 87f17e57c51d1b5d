// Lays the edges of one volume, all with the same value, over those of another.
#include "volume-tools/volume_pair.h"

int main(int argc, char **argv) {
  VolumePair pair;
  int SetFirstEdgeMapValueByThis = 254;
  readOptionLines(
      argc, argv, 3, "<edges> <further edges> <output>",
      pair.options(
          {{'f', "value that the first edges get; the further ones show where there are none",
            &SetFirstEdgeMapValueByThis}}));
  pair.printSettings();
  printf(" SetFirstEdgeMapValueByThis=%d\n", SetFirstEdgeMapValueByThis);
  pair.read(argv[1], argv[2]);
  pair.writeCombined(argv[3], [=](unsigned char first, unsigned char second) {
    return first ? (unsigned char)SetFirstEdgeMapValueByThis : second;
  });
}
