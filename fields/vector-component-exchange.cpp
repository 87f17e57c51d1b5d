// Swaps the first two components of an image of vectors.
#include <iostream>

#include "fields/component_types.h"
#include "lib/image/guard.h"
#include "lib/program/command_line.h"
#include "lib/program/fail.h"

namespace {

const char usage[] = R"(Usage: vector-component-exchange <Input> <Output>

  -t <string>  Output data type: DOUBLE, FLOAT, SHORT, UCHAR, INT, in capitals; all other
               values are ignored; default: that of the input, or DOUBLE if it has another type

Contact: the maintainers of this collection
)";

using Type = itk::IOComponentEnum;

struct DataType {
  const char *name;
  Type type;
};
constexpr DataType DataTypes[] = {{"DOUBLE", Type::DOUBLE},
                                  {"FLOAT", Type::FLOAT},
                                  {"SHORT", Type::SHORT},
                                  {"UCHAR", Type::UCHAR},
                                  {"INT", Type::INT}};

// Components of a voxel lie next to each other, so a step of `components` leads to the next voxel.
// With three components, 1 2 3 4 5 6 becomes 2 1 3 5 4 6. Needs at least two components, which
// run() checks first.
void exchangeFirstComponents(VectorsImage<double> &image) {
  const size_t components = image.GetNumberOfComponentsPerPixel();
  double *v = image.GetBufferPointer(), *end = v + image.GetPixelContainer()->Size();
  for (; v < end; v += components) std::swap(v[0], v[1]);
}

// `type` is the component type of the output. UNKNOWNCOMPONENTTYPE keeps the input's type.
void run(const char *input, const char *output, Type type) {
  std::cout << "Reading input file: " << input << std::endl;
  // The voxels are converted to double on reading, whatever the file holds. The header is
  // therefore read separately, to learn the file's own component type for the output.
  const auto image = readImage<VectorsImage<double>>(input);
  const auto header = readImageHeader(input);
  const unsigned components = image->GetNumberOfComponentsPerPixel();
  std::cout << "Pixel Type: " << header->GetPixelTypeAsString(header->GetPixelType())
            << "\nComponent Type: " << header->GetComponentTypeAsString(header->GetComponentType())
            << "\nNumber of Components Per Pixel: " << components << std::endl;
  // Has to come before the exchange: with one component, the swap would mix neighbouring voxels,
  // and with none, the loop would not advance.
  if (components < 2) fail("%s: its voxels have fewer than two components", input);

  std::cout << "Switching X-Y..." << std::endl;
  exchangeFirstComponents(*image);
  std::cout << "Writing output file: " << output << std::endl;
  // Converts back from double, to the chosen type or, if there was no choice, to the type found in
  // the header.
  writeAs<VectorsImage>(type == Type::UNKNOWNCOMPONENTTYPE ? header->GetComponentType() : type,
                        output, *image);
}

}  // namespace

int main(int argc, char **argv) {
  if (argc < 3) {
    std::cout << usage;
    return 0;
  }
  // Stays at this value unless -t names a known type, which run() takes as a request for the
  // input's type.
  Type type = Type::UNKNOWNCOMPONENTTYPE;
  // The comparison is exact, so "float" matches nothing and leaves the type as it was.
  const auto chooseType = [&](const std::string &name) {
    for (const DataType &known : DataTypes)
      if (name == known.name) type = known.type;
  };
  readCommandLine(argc, argv, 2, usage,
                  {{'t', chooseType},
                   ignoredOption('a', true),
                   ignoredOption('m', true),
                   ignoredOption('x', true),
                   ignoredOption('s', true),
                   ignoredOption('i', false),
                   ignoredOption('p', true),
                   ignoredOption('r', true)});
  // The options must be read before this point, since the type is passed on here. Reading,
  // exchange and writing all run inside the guard, so an exception from any of them is handled in
  // one place.
  guarded({"ExceptionObject caught!", stderr, /*status*/ 1, /*withPlace*/ true},
          [&] { run(argv[1], argv[2], type); });
  return 0;
}
