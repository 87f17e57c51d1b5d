// Warps an image file by a field image on the same grid, and keeps the file's data type if
// writeAs() supports it.
#include <getopt.h>
#include <itkLinearInterpolateImageFunction.h>
#include <itkNearestNeighborInterpolateImageFunction.h>

#include <algorithm>
#include <cmath>
#include <iostream>

#include "fields/component_types.h"
#include "fields/field_resample.h"
#include "lib/program/command_line.h"

namespace {

const char usage[] = R"(Usage: field-resample-typed <Input> <Output> <Deformation Field>
Warp image
The field must be in mm (LPS), and on the same grid as the image, or voxels end up in the wrong place.
With -H, it must be in voxels, and its header must contain the size and the voxel size of the image.
The result has the image's type if that is unsigned char, short, int or float; otherwise double.
For integer types, fractions are cut off, not rounded.

  -H, --vormex                 The field's vectors are in voxels, row first, as in raw field files
  -I, --interpolator=<uint>    Interpolator
                                 1: Linear (default)
                                 2: Nearest Neighbor
                                 3: BSpline (2nd Order)
                                 4: BSpline (3nd Order)

Contact: the maintainers of this collection
)";

using Image = itk::Image<double, 3>;
using Field = itk::Image<itk::Vector<double, 3>, 3>;

struct Settings {
  bool vormex = false;
  int interpolator = 1;
};

// `argv` starts with the name of the field file, followed by the options. getopt treats this name
// as the program's, and prints it before its messages.
Settings readOptions(int argc, char **argv) {
  const option longOptions[] = {
      {"vormex", no_argument, nullptr, 'H'}, {"interpolator", required_argument, nullptr, 'I'}, {}};
  Settings settings;
  for (int found; (found = getopt_long(argc, argv, "HI:", longOptions, nullptr)) != -1;) {
    if (found == 'H') settings.vormex = true;
    if (found != 'I') continue;
    if (readNumbers(optarg, &settings.interpolator) != 1 || settings.interpolator < 1 ||
        settings.interpolator > 4) {
      warn("option -I: '%s' is not a number from 1 to 4, so 1 (linear) is used", optarg);
      settings.interpolator = 1;
    }
  }
  warnAboutSurplus(argc, argv, optind);
  return settings;
}

itk::InterpolateImageFunction<Image>::Pointer makeInterpolator(int number) {
  switch (number) {
    case 2:
      return itk::NearestNeighborInterpolateImageFunction<Image>::New().GetPointer();
    case 3:
    case 4:
      return splineInterpolator<Image>(number - 1);
    default:
      return itk::LinearInterpolateImageFunction<Image>::New().GetPointer();
  }
}

using Vector = Field::PixelType;

template <class ImageOrField, class Change>
void changePixels(ImageOrField &image, Change change) {
  auto *const pixels = image.GetBufferPointer();
  std::for_each(pixels, pixels + image.GetPixelContainer()->Size(), change);
}

// Converts displacements (row, column, slice) in voxels to (x, y, z) in millimetres along the
// grid's axes.
void useMillimetres(Field &field) {
  changePixels(field, [spacing = field.GetSpacing()](Vector &v) {
    std::swap(v[0], v[1]);
    for (int i = 0; i < 3; i++) v[i] *= spacing[i];
  });
}

// Rotates displacements from the patient's axes to the grid's axes.
void turnOntoGrid(Field &field) {
  const Field::DirectionType toGrid(field.GetDirection().GetTranspose());
  changePixels(field, [&](Vector &v) { v = toGrid * v; });
}

// Whether the slices have the same size, and the voxels as well, apart from rounding in the
// headers.
bool haveOneSize(const Image &image, const Field &field) {
  const auto size = image.GetLargestPossibleRegion().GetSize(),
             fieldSize = field.GetLargestPossibleRegion().GetSize();
  return size[0] == fieldSize[0] && size[1] == fieldSize[1] &&
         (image.GetSpacing() - field.GetSpacing()).GetNorm() < 0.001 * image.GetSpacing()[0];
}

// The same for the number of slices, the orientation and the position.
bool haveOnePlace(const Image &image, const Field &field) {
  const auto turn = image.GetDirection() - field.GetDirection();
  return image.GetLargestPossibleRegion() == field.GetLargestPossibleRegion() &&
         turn.GetVnlMatrix().absolute_value_max() < 0.001 &&
         image.GetOrigin().EuclideanDistanceTo(field.GetOrigin()) < 0.1 * image.GetSpacing()[0];
}

void run(const char *input, const char *output, const char *fieldName, const Settings &settings) {
  std::cout << "Reading input: " << input << std::endl;
  const Image::Pointer image = readImage<Image>(input);
  std::cout << "Number of Components Per Pixel: " << image->GetNumberOfComponentsPerPixel()
            << "\nReading deformation field: " << fieldName << std::endl;
  const Field::Pointer field = readImage<Field>(fieldName);
  // With -H, the subject may have more or fewer slices than the model.
  if (!haveOneSize(*image, *field) || !(settings.vormex || haveOnePlace(*image, *field)))
    std::cerr << input << ": not on the same grid as " << fieldName
              << ", so voxels end up in the wrong place; "
              << (settings.vormex ? "correct the size and the voxel size in the field's header\n"
                                  : "if both headers are right, use field-resample-nearest\n");
  if (settings.vormex)
    useMillimetres(*field);
  else
    turnOntoGrid(*field);

  // Each voxel uses the vector with the same index, whatever positions the headers give. So the
  // field gets the image's geometry.
  const Image::DirectionType direction = image->GetDirection();
  Image::DirectionType identity;
  identity.SetIdentity();
  image->SetDirection(identity);
  field->SetDirection(identity);
  field->SetOrigin(image->GetOrigin());
  field->SetSpacing(image->GetSpacing());
  const Image::Pointer warped =
      warpImage(*image, *field, makeInterpolator(settings.interpolator).GetPointer());

  warped->SetDirection(direction);

  using Type = itk::IOComponentEnum;
  const Type type = readImageHeader(input)->GetComponentType();
  // writeAs cuts off fractions, so rounding errors would lower many voxels by 1.
  if (type == Type::UCHAR || type == Type::SHORT || type == Type::INT)
    changePixels(*warped, [](double &v) { v += std::copysign(1e-5, v); });
  std::cout << "Writing output file: " << output << std::endl;
  writeAs<GreyImage>(type, output, *warped);
}

}  // namespace

int main(int argc, char **argv) {
  if (argc < 4) {
    std::cout << usage;
    return 0;
  }
  const Settings settings = readOptions(argc - 3, argv + 3);
  guarded({"ExceptionObject caught!", stderr, /*status*/ 1, /*withPlace*/ true},
          [&] { run(argv[1], argv[2], argv[3], settings); });
  return 0;
}
