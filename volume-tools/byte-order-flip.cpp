// Reverses the byte order of every number in a file.
#include <memory>
#include <new>

#include "lib/program/files.h"
#include "lib/program/option_lines.h"
#include "volume-tools/byte_order.h"

int main(int argc, char **argv) {
  readOptionLines(argc, argv, 3, "<input> <output> <bytes per number: 2, 4 or 8>", {});
  const char *input = argv[1], *output = argv[2];
  int itemBytes = 0;
  // The number is checked before either file is opened and before it is used as a divisor below.
  readNumbers(argv[3], &itemBytes);
  if (itemBytes != 2 && itemBytes != 4 && itemBytes != 8) {
    puts("the bytes number must be 2(short) 4(int/flaot) 8(double/long)");
    return 1;
  }

  announceOpenFailure(input, "r", "Error open file\n");
  InputFile file(input);
  const size_t length = file.length();
  // With nothrow, a failed allocation gives a null pointer, which the next test needs; a plain new
  // would throw instead.
  const std::unique_ptr<unsigned char[]> data(new (std::nothrow) unsigned char[length]);
  if (!data) {
    puts("Error allocation memory for deforamtion field");
    return 1;
  }
  // The whole input is in memory before the output is opened, so the two names may refer to the
  // same file.
  if (file.read(data.get(), length) != length) {
    puts("Error reading in deforamtion field");
    return 1;
  }
  if (const size_t rest = length % itemBytes)
    warn("%s: the length is no multiple of %d bytes, so the last %zu bytes are copied", input,
         itemBytes, rest);
  // Works in place on whole numbers only. For 10 bytes and a size of 4, two numbers are reversed
  // and the last two bytes stay as they were.
  flipByteOrder(data.get(), itemBytes, length / itemBytes);

  announceOpenFailure(output, "a", "Error open filei " + std::string(output) + "\n");
  OutputFile(output, "wb", "Error writing in deforamtion field\n").write(data.get(), length);
}
