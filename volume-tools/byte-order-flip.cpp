// Reverses the bytes of every item of a file.
#include <cstdlib>
#include <vector>

#include "libvolume/command_line.h"
#include "libvolume/files.h"
#include "volume-tools/byte_order.h"

constexpr char usage[] =
    "\n"
    "This is used to transform big endian/small endian back and forth\n"
    "Usage\n"
    "byte-order-flip input output bytes(default float = 4)\n";

int main(int argc, char **argv) {
  readCommandLine(argc, argv, 3, usage, {});
  const char *input = argv[1], *output = argv[2];
  const int itemBytes = atoi(argv[3]);
  if (itemBytes != 2 && itemBytes != 4 && itemBytes != 8) {
    puts("the bytes number must be 2(short) 4(int/flaot) 8(double/long)");
    return 1;
  }

  if (!canOpen(input)) puts("Error open file");
  InputFile file(input);
  std::vector<unsigned char> data(file.length());
  file.readAll(data.data(), data.size());
  flipByteOrder(data.data(), itemBytes, data.size() / itemBytes);

  if (!canOpen(output, "a")) printf("Error open filei %s\n", output);
  OutputFile(output).write(data.data(), data.size());
}
