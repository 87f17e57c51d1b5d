// Scales all displacements of a field to a percentage of their length.
#include <cmath>

#include "lib/field/field_files.h"
#include "lib/program/arguments.h"

int main(int argc, char **argv) {
  printForHelp("The percentage is a whole number: 50 halves all displacements");
  std::string input, output;
  int side, slices;
  double percentage;
  readLabelledArguments(argc, argv, "Parameter Error!",
                        {{"Deformation field name: ", &input},
                         {"XY Size of Deformation Field: ", &side, 1},
                         {"Z Size of Deformation Field: ", &slices, 1},
                         {"Percentage to sample: ", &percentage},
                         {"Output field name: ", &output}});
  if (!canOpen(input)) fputs("File error: ", stderr);
  Volume<Fvector3d> field(side, side, slices);
  InputFile file(input);
  // The vectors need not begin at byte 0, so the offset found here is also needed below to work
  // out where the file should end.
  const long long start = findFirstVector(file, side, side).start;
  file.readAll(field.data(), field.size());
  warnIfLonger(file, start + field.size() * sizeof(Fvector3d));
  // growth-template-* passes fractions, which are cut off.
  const double factor = 0.01 * std::trunc(percentage);
  // Multiplies in double and rounds each component to float once: with percentage 50 the factor is
  // 0.5, and (2, -4, 0) becomes (1, -2, 0). A percentage of 0.7 is cut to 0 and gives a field that
  // moves nothing.
  for (size_t i = 0; i < field.size(); i++) {
    Fvector3d &vector = field.data()[i];
    vector = {float(vector.x * factor), float(vector.y * factor), float(vector.z * factor)};
  }
  WriteImg(output, field);
  return 0;
}
