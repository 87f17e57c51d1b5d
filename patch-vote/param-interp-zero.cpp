// Sets the interpolation in an elastix transform file to nearest neighbour, so that labels are not
// mixed.
#include "lib/program/arguments.h"
#include "lib/program/files.h"

int main(int argc, char **argv) {
  requireArguments(argc, argv, 2,
                   "Missing parameters. \nUsage: \n%s InputParaFile OutputParaFile\n", 255);
  InputFile input(argv[1]);
  std::string text(input.length(), '\0');
  input.readAll(text.data(), text.size());
  text += '\n';
  bool found = false;
  for (size_t line = 0, end; (end = text.find('\n', line)) != std::string::npos; line = end + 1) {
    const char *c = &text[line];  // find lines like (FinalBSplineInterpolationOrder 3)
    if (end - line < 33 || c[1] != 'F' || c[6] != 'B' || c[30] != 'r') continue;
    text[line + 32] = '0';
    found = true;
  }
  if (!found)
    warn("%s: copied unchanged, as it has no line (FinalBSplineInterpolationOrder 3)", argv[1]);
  OutputFile output(argv[2]);
  output.write(text.data(), text.size());
  output.close();
  return 0;
}
