// Marks the rim of a skull-stripped volume.
#include "lib/program/command_line.h"
#include "lib/volume/volume_files.h"

constexpr char usage[] = "Usage: mask-rim-extract  inp_stripped_image   out_outline\n";

int main(int argc, char **argv) {
  if (argc != 3) showUsage(usage);
  readCommandLine(argc, argv, 2, usage, {});
  const std::string input = argv[1], output = argv[2];
  announceOpenFailure(input, "r", "Error: Cannot open input file " + input + "\n");
  const auto volume = ReadImg<unsigned char>(input, 256, 256);
  printf("%d slices\n", volume.slices());

  auto rim = Volume<unsigned char>::like(volume);
  for (int k = 1; k < volume.slices() - 1; k++)
    for (int i = 1; i < volume.rows() - 1; i++)
      for (int j = 1; j < volume.columns() - 1; j++) {
        const int background = !volume[k - 1][i][j] + !volume[k + 1][i][j] + !volume[k][i - 1][j] +
                               !volume[k][i + 1][j] + !volume[k][i][j - 1] + !volume[k][i][j + 1];
        if (volume[k][i][j] && background >= 2) rim[k][i][j] = 255;
      }
  announceOpenFailure(output, "a", "Error: Cannot open output file " + output + "\n");
  WriteImg(output, rim);
}
