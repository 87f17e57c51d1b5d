// Tests of the field tools that read and write image files through ITK.
#include <cstring>

#include "lib/image/image_files.h"
#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

namespace {

// The header text in writeHeader repeats these sizes as "DimSize = 16 16 8", so both have to
// change together.
constexpr int side = 16, slices = 8;

using Grey = itk::Image<float, 3>;
using Vectors = itk::VectorImage<double, 3>;

// Writes a MetaImage header for a raw file.
void writeHeader(const std::string &name, const std::string &raw, const char *spacing,
                 const char *type, int components = 1) {
  // The matrix exchanges the first two axes, so a tool that drops the orientation of the grid
  // gives a different result from one that keeps it. The raw file holds only values; their type
  // and the number of channels per voxel come from this header.
  writeText(name,
            "ObjectType = Image\nNDims = 3\nBinaryData = True\nBinaryDataByteOrderMSB = False\n"
            "DimSize = 16 16 8\nElementSpacing = " +
                std::string(spacing) +
                "\nOffset = 3 4 5\nTransformMatrix = 0 1 0 1 0 0 0 0 1\n"
                "ElementNumberOfChannels = " +
                std::to_string(components) + "\nElementType = " + type +
                "\nElementDataFile = " + raw + "\n");
}

// Columns vary fastest, then rows, then slices: voxel(7, 3, 1) is (7 * 16 + 3) * 16 + 1 = 1841.
size_t voxel(int k, int i, int j) {
  return (k * side + i) * side + j;
}

// Calls check(voxel) for the inner voxels, which the fields of these tests do not move out of the
// image.
template <class Check>
void inside(Check check) {
  // These are slices 2 to 4 and rows and columns 4 to 11. Displacements of up to two slices and
  // four rows or columns stay inside the image; a test with a longer one needs narrower limits.
  for (int k = 2; k < slices - 3; k++)
    for (int i = 4; i < side - 4; i++)
      for (int j = 4; j < side - 4; j++) check(voxel(k, i, j));
}

// This program takes the output between the image and the field, while field-resample-nearest and
// field-resample-rebuild take it last.
Outcome runTyped(std::vector<std::string> options) {
  return run("field-resample-typed", with({"image.mhd", "warped.img", "field.mhd"}, options));
}

}  // namespace

// field-resample-typed moves an image by a raw field in the same way as warp-apply-byte.
TEST(FieldResample, TakesRawFields) {
  WorkingFolder folder;
  // The values rise linearly along each axis, so the value between two voxels is known as well.
  // The largest is 20 + 9 * 15 + 4 * 15 + 5 * 7 = 250, which still fits into a byte.
  writeFile("image", makeVolume<unsigned char>(side, side, slices, [](int k, int i, int j) {
              return 20 + 9 * i + 4 * j + 5 * k;
            }));
  writeHeader("image.mhd", "image", "0.5 1 2", "MET_UCHAR");
  // Both rounds describe the same movement. A displacement of 1.5 voxels of 0.5 mm is 0.75 mm, and
  // so is one of 0.75 voxels of 1 mm. The expected volume is therefore the same in both, although
  // the second field's grid differs from the image's and causes a warning.
  for (const auto &[factor, spacing] : {std::pair(1.0f, "0.5 1 2"), std::pair(0.5f, "1 2 4")}) {
    const auto field = [&](float factor) {
      return std::vector<Fvector3d>(side * side * slices, {factor * 1.5f, factor * -2.25f, factor});
    };
    writeFile("field", field(factor));
    writeHeader("field.mhd", "field", spacing, "MET_FLOAT", 3);
    // warp-apply-byte gets no header and thus no voxel size, so its field always has the full
    // displacements, whatever the factor.
    writeFile("raw field", field(1));
    ASSERT_EQ(
        run("warp-apply-byte", {"raw field", "image", "expected", "-v", "16", "-s", "16"}).status,
        0);
    const auto expected = readFile<unsigned char>("expected");
    // The displacements are measured in the field's own voxels.
    const std::string gridWarning =
        factor == 1 ? ""
                    : "image.mhd: not on the same grid as field.mhd, so voxels end up in the wrong "
                      "place; correct the size and the voxel size in the field's header\n";
    // Short options can be joined, and -I takes the rest of the word as its value. In -HI=2 this
    // value is '=2', which is not a number, so the run warns and goes on with linear
    // interpolation.
    for (const std::string options : {"-H", "-HI1", "-HI=2", "-HI4"}) {
      const Outcome outcome = runTyped({options});
      ASSERT_EQ(outcome.status, 0) << outcome.err;
      const std::string optionWarning =
          options == "-HI=2"
              ? "option -I: '=2' is not a number from 1 to 4, so 1 (linear) is used\n"
              : "";
      EXPECT_EQ(outcome.err, optionWarning + gridWarning);
      EXPECT_EQ(outcome.out,
                "Reading input: image.mhd\nNumber of Components Per Pixel: 1\n"
                "Reading deformation field: field.mhd\nWriting output file: warped.img\n");
      const auto warped = readFile<unsigned char>("warped.img");
      ASSERT_EQ(warped.size(), expected.size());
      inside([&](size_t v) { EXPECT_EQ(warped[v], expected[v]); });
    }
  }
  // Without -H, the vectors are read as millimetres along x, y and z. Because of the matrix in the
  // headers, x increases with the row index.
  ASSERT_EQ(runTyped({"--interpolator=2"}).status, 0);
  const auto image = readFile<unsigned char>("image"),
             warped = readFile<unsigned char>("warped.img");
  // The field and its header are still those of the second round: (0.75, -1.125, 0.5) mm. On the
  // image's grid this is 0.75 / 1 rows, -1.125 / 0.5 = -2.25 columns and 0.5 / 2 = 0.25 slices.
  // Interpolator 2 takes the nearest voxel, so the value comes from one row further and two
  // columns back, which is v + 16 - 2.
  inside([&](size_t v) { EXPECT_EQ(warped[v], image[v + side - 2]); });
  // With the image's spacing in the field's header, the grids agree again and the warning has to
  // disappear.
  writeHeader("field.mhd", "field", "0.5 1 2", "MET_FLOAT", 3);
  EXPECT_EQ(run("field-resample-typed", {"image.mhd", "out.mha", "field.mhd"}).err, "");
  EXPECT_EQ(readImage<Grey>("out.mha")->GetDirection()[0][1], 1);

  // If the headers describe different grids, there is a warning.
  const std::string header = readText("field.mhd");
  // Each entry must occur literally in the text from writeHeader. If it doesn't, find returns npos
  // and replace throws std::out_of_range. "Spacing = 0.5" matches the end of the word
  // ElementSpacing.
  for (const auto &[entry, other] : {std::pair("DimSize = 16 16 8", "DimSize = 16 16 7"),
                                     {"Spacing = 0.5", "Spacing = 0.6"},
                                     {"Offset = 3 4 5", "Offset = 3 4 9"},
                                     {"Matrix = 0 1 0 1 0", "Matrix = 1 0 0 0 1"}}) {
    // The change is made in a copy of the header, so each round differs from the image's grid in
    // one property only.
    writeText("field.mhd", std::string(header).replace(header.find(entry), strlen(entry), other));
    const Outcome outcome = runTyped({});
    EXPECT_EQ(outcome.status, 0);
    EXPECT_EQ(outcome.err.find("image.mhd: not on the same grid as field.mhd"), 0u) << other;
    // With -H, vectors and voxels are matched by their indices, and the field may have fewer
    // slices.
    EXPECT_EQ(runTyped({"-H"}).err.empty(), other != std::string("Spacing = 0.6")) << other;
  }
}

TEST(FieldResample, KeepsIntegersThatDoNotMove) {
  WorkingFolder folder;
  const auto image = makeVolume<unsigned char>(
      side, side, slices, [](int k, int i, int j) { return 20 + 9 * i + 4 * j + 5 * k; });
  writeFile("image", image);
  // 0.7 and 0.9 have no exact binary form, so converting an index to millimetres and back can give
  // a number slightly beside the integer. A result just below an integer must not lose 1 when it
  // is stored as a byte. As nothing moves, the whole image is compared, including its border.
  writeHeader("image.mhd", "image", "0.7 0.7 0.9", "MET_UCHAR");
  writeFile("field", std::vector<Fvector3d>(side * side * slices));
  writeHeader("field.mhd", "field", "0.7 0.7 0.9", "MET_FLOAT", 3);
  for (const char *interpolator : {"-I1", "-I4"}) {
    ASSERT_EQ(runTyped({interpolator}).status, 0);
    EXPECT_EQ(readFile<unsigned char>("warped.img"), image) << interpolator;
  }
}

TEST(FieldResample, FixedInterpolatorsKeepTheFieldsGeometry) {
  WorkingFolder folder;
  writeFile("image", makeVolume<short>(side, side, slices, [](int k, int i, int j) {
              return -100 + 9 * i + 4 * j + 5 * k;
            }));
  writeHeader("image.mhd", "image", "1 1 1", "MET_SHORT");
  writeFile("field", std::vector<Fvector3d>(side * side * slices, {1.25f, 0, 0}));
  writeHeader("field.mhd", "field", "1 1 1", "MET_FLOAT", 3);
  // The headers' matrix swaps the first two axes.
  for (const auto &[program, shift] :
       {std::pair("field-resample-nearest", 9.0f), std::pair("field-resample-rebuild", 11.25f)}) {
    ASSERT_EQ(run(program, {"image.mhd", "field.mhd", "out.mha"}).status, 0);
    const Grey::Pointer out = readImage<Grey>("out.mha");
    EXPECT_EQ(out->GetOrigin()[2], 5);
    EXPECT_EQ(out->GetDirection()[0][1], 1);
    const auto image = readFile<short>("image");
    inside([&](size_t v) {
      EXPECT_NEAR(out->GetBufferPointer()[v], image[v] + shift, 0.2) << program;
    });
  }

  // The image is only 16 mm long in this direction, so a displacement of 100 mm takes every sample
  // from outside it. The existing header also describes the new field, which has the same size and
  // type.
  writeFile("field", std::vector<Fvector3d>(side * side * slices, {100, 0, 0}));
  const Outcome outside = run("field-resample-rebuild", {"image.mhd", "field.mhd", "out.mha"});
  EXPECT_EQ(outside.err.find("out.mha: contains only zeros; do the headers of image.mhd"), 0u);
}

TEST(VectorComponentExchange, SwapsTheFirstTwoComponents) {
  WorkingFolder folder;
  writeFile("field", makeVolume<Fvector3d>(side, side, slices, [](int k, int i, int j) {
              return Fvector3d{1.5f + i, -2.25f * j, k - 4.f};
            }));
  writeHeader("field.mhd", "field", "0.5 1 2", "MET_FLOAT", 3);
  const auto field = readFile<Fvector3d>("field");
  // At the voxel that is checked, the field is (1.5 + 3, -2.25 * 1, 7 - 4) = (4.5, -2.25, 3).
  // Integer types lose the fraction, and UCHAR turns the negative number into 0 instead of
  // wrapping it around. The type's name counts only in capitals, and the last -t wins.
  const struct {
    std::vector<std::string> options;
    itk::IOComponentEnum type;
    double x, y, z;  // at slice 7, row 3, column 1
  } cases[] = {
      {{}, itk::IOComponentEnum::FLOAT, -2.25, 4.5, 3},
      {{"-t", "double", "-a", "1", "-i"}, itk::IOComponentEnum::FLOAT, -2.25, 4.5, 3},
      {{"-t", "DOUBLE"}, itk::IOComponentEnum::DOUBLE, -2.25, 4.5, 3},
      {{"-t", "FLOAT", "-t", "SHORT"}, itk::IOComponentEnum::SHORT, -2, 4, 3},
      {{"-t", "UCHAR"}, itk::IOComponentEnum::UCHAR, 0, 4, 3},
  };
  for (const auto &c : cases) {
    const Outcome outcome =
        run("vector-component-exchange", with({"field.mhd", "out.mha"}, c.options));
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    // The type has to come from the file's header, because readImage<Vectors> converts the values
    // to double.
    EXPECT_EQ(readImageHeader("out.mha")->GetComponentType(), c.type);
    const Vectors::Pointer out = readImage<Vectors>("out.mha");
    EXPECT_EQ(out->GetSpacing()[1], 1);
    EXPECT_EQ(out->GetDirection()[0][1], 1);
    // The three components of a voxel lie next to each other, so the voxel's index is multiplied
    // by 3.
    const double *v = out->GetBufferPointer() + 3 * voxel(7, 3, 1);
    EXPECT_EQ(v[0], c.x);
    EXPECT_EQ(v[1], c.y);
    EXPECT_EQ(v[2], c.z);
  }

  // Exchanging twice must restore the field. This also shows that the program can read its own
  // output.
  ASSERT_EQ(run("vector-component-exchange", {"field.mhd", "once.mha"}).status, 0);
  ASSERT_EQ(run("vector-component-exchange", {"once.mha", "twice.mha"}).status, 0);
  const Vectors::Pointer twice = readImage<Vectors>("twice.mha");
  for (size_t v = 0; v < field.size(); v++) {
    ASSERT_EQ(twice->GetBufferPointer()[3 * v], field[v].x);
    ASSERT_EQ(twice->GetBufferPointer()[3 * v + 1], field[v].y);
  }
}

TEST(ImageLibraryPrograms, ReportFailures) {
  WorkingFolder folder;
  writeFile("image", std::vector<unsigned char>(side * side * slices));
  writeHeader("image.mhd", "image", "1 1 1", "MET_UCHAR");
  writeFile("field", std::vector<Fvector3d>(side * side * slices));
  writeHeader("field.mhd", "field", "1 1 1", "MET_FLOAT", 3);
  const char typed[] = "field-resample-typed", nearest[] = "field-resample-nearest",
             exchange[] = "vector-component-exchange";
  // The error output must start with `begin` and contain `reason` anywhere, usually the name of
  // the file at fault.
  const struct {
    const char *program;
    std::vector<std::string> arguments;
    const char *begin, *reason;
  } cases[] = {
      {typed, {"none.mhd", "out.mha", "field.mhd", "more"}, "surplus argument 'more'", "none.mhd"},
      {typed, {"image.mhd", "out.mha", "image.mhd"}, "ExceptionObject caught!\n", "image.mhd"},
      {typed,
       {"image.mhd", "out.unknown", "field.mhd"},
       "ExceptionObject caught!\n",
       "out.unknown"},
      {nearest, {"image.mhd", "none.mhd", "out.mha"}, "Exception thrown \n", "none.mhd"},
      {nearest, {"none.mhd", "field.mhd", "out.mha"}, "Exception thrown \n", "none.mhd"},
      {nearest, {"image.mhd", "field.mhd", "out.unknown"}, "Exception thrown \n", "out.unknown"},
      {nearest, {"image.mhd", "field.mhd"}, "Usage: \n", "inputDeformationField"},
      {exchange, {"none.mhd", "out.mha"}, "ExceptionObject caught!\n", "none.mhd"},
      {exchange, {"image.mhd", "out.mha"}, "image.mhd: ", "two components"},
  };
  for (const auto &c : cases) {
    const Outcome outcome = run(c.program, c.arguments);
    EXPECT_EQ(outcome.status, 1) << c.program << " " << c.arguments[0];
    EXPECT_EQ(outcome.err.find(c.begin), 0u) << outcome.err;
    EXPECT_NE(outcome.err.find(c.reason), std::string::npos) << outcome.err;
    // A run that fails must not leave an output file behind. Each case would also see one left by
    // an earlier case.
    EXPECT_FALSE(exists("out.mha") || exists("out.unknown"));
  }
  // With a single argument, these two print their usage to the standard output and succeed, while
  // field-resample-nearest with too few arguments prints it as an error and returns 1.
  for (const char *program : {typed, exchange}) {
    const Outcome outcome = run(program, {"image.mhd"});
    EXPECT_EQ(outcome.status, 0);
    EXPECT_EQ(outcome.out.find(std::string("Usage: ") + program), 0u);
  }
}
