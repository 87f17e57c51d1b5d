// Scales all displacements of a field to a percentage of their length.
#include "lib/field/field_files.h"
#include "lib/program/arguments.h"

int main(int argc, char **argv) {
  std::string input, output;
  int side, slices, percentage;
  readLabelledArguments(argc, argv, "Parameter Error!",
                        {{"Deformation field name: ", &input},
                         {"XY Size of Deformation Field: ", &side, 1},
                         {"Z Size of Deformation Field: ", &slices, 1},
                         {"Percentage to sample: ", &percentage},
                         {"Output field name: ", &output}});
  if (!canOpen(input)) fputs("File error: ", stderr);
  Volume<Fvector3d> field(side, side, slices);
  InputFile file(input);
  findFirstVector(file, side, side);
  file.readAll(field.data(), field.size());
  const double factor = 0.01 * percentage;
  for (size_t i = 0; i < field.size(); i++) {
    Fvector3d &vector = field.data()[i];
    vector = {float(vector.x * factor), float(vector.y * factor), float(vector.z * factor)};
  }
  WriteImg(output, field);
  return 0;
}
