/*
 * Runs the tools that clear voxels or tensors by label, compute anisotropy images, swap a voxel
 * value and split an error map into colours, on data small enough to work out by hand. Tests write
 * their inputs, run a program and compare its messages and output files with fixed values. Several
 * cases in a test reuse the same file names, so each input must be written before its own run.
 */
#include <cmath>

#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

namespace {

using Bytes = std::vector<unsigned char>;
using Words = std::vector<short>;

}  // namespace

TEST(LabelBlank, ClearsVoxelsByTheirLabels) {
  WorkingFolder folder;
  writeFile<unsigned char>("bytes", {7, 8, 9, 6});
  writeFile<short>("words", {700, -8, 9, 6});
  writeFile<unsigned char>("labels", {10, 0, 250});  // the last label is missing and is read as 0
  writeFile<short>("wide labels", {10, 256, 0, 250});
  // Without -v, voxels with label 0 are cleared; with -v, those with one of the listed labels are.
  // -m marks 16-bit voxels and -b 16-bit labels. Label 256 must not count as 0, which it would
  // become if wide labels were cut to 8 bits.
  const struct {
    std::vector<std::string> arguments;
    // The printed count covers voxels above 0: {700, -8, 0, 6} gives 2, and -8 is not counted.
    const char *last;
    Words expected;
  } cases[] = {
      {{"bytes", "labels"}, "NumOfNonzeroVoxels=2    1\n", {7, 0, 9, 0}},
      {{"bytes", "labels", "-v", "266,10,250"}, "NumOfNonzeroVoxels=2    1\n", {0, 8, 0, 6}},
      {{"words", "labels", "-m", "-v", "10,250,0"}, "NumOfNonzeroVoxels=0    0\n", {0, 0, 0, 0}},
      {{"words", "wide labels", "-m", "-b"}, "NumOfNonzeroVoxels=2    1\n", {700, -8, 0, 6}},
      {{"words", "wide labels", "-b", "-v", "10,0,250"},
       "NumOfNonzeroVoxels=0    0\n",
       {0, -8, 0, 0}},
  };
  for (const auto &c : cases) {
    std::vector<std::string> arguments = c.arguments;
    arguments.insert(arguments.begin() + 2, {"out", "-s", "2"});
    const Outcome outcome = run("volume-label-blank", arguments);
    EXPECT_EQ(outcome.status, 0);
    // 266 does not fit an 8-bit label, so a warning must start the error text in that case and in
    // no other.
    EXPECT_EQ(outcome.err.find("option -v: 266 ") == 0, c.arguments.back() == "266,10,250");
    EXPECT_NE(outcome.out.find(c.last), std::string::npos) << outcome.out;
    if (c.arguments[0] == "words") {
      EXPECT_EQ(readFile<short>("out"), c.expected);
    } else {
      EXPECT_EQ(readFile<unsigned char>("out"), Bytes(c.expected.begin(), c.expected.end()));
    }
  }
}

TEST(Tensors, AreClearedByLabels) {
  WorkingFolder folder;
  writeFile<DTItensor>("in", {{1, 2, 3, 4, 5, 6}, {1, 1, 1, 1, 1, 1}, {2, 2, 2, 2, 2, 2}, {}});
  writeFile<unsigned char>("labels", {10, 50, 150, 50});
  EXPECT_EQ(run("tensor-region-clear", {"in", "labels", "out", "-s", "2", "-v", "50,150,150"}).out,
            " image_size=2\n MaskValue.v1=50 MaskValue.v2=150\n MaskValue.v3=150\nz_size=1\n");
  std::vector<float> expected = {1, 2, 3, 4, 5, 6};
  // Labels 50 and 150 clear three of the four tensors, so 18 zeros follow the six floats of the
  // first.
  expected.resize(24);
  EXPECT_EQ(readFile<float>("out"), expected);
}

TEST(Tensors, AnisotropyOfKnownEigenvalues) {
  WorkingFolder folder;
  // A tensor with eigenvalues a, b and 0, rotated by 45 degrees about the z axis.
  auto turned = [](float a, float b) {
    // The order is xx, yy, zz, xy, xz, yz. turned(1, 0) gives xx = yy = xy = 0.5, whose
    // eigenvalues are 0.5 + 0.5 and 0.5 - 0.5.
    return DTItensor{(a + b) / 2, (a + b) / 2, 0, (a - b) / 2, 0, 0};
  };
  writeFile<DTItensor>("in", {{1, 1, 1, 0, 0, 0},
                              {0, 0, 1, 0, 0, 0},
                              {1, -1, 0, 0, 0, 0},
                              {0.001, 0, 0, 0, 0, 0},
                              {},
                              turned(1, 0),
                              turned(1, -1),
                              {0, 0, 0, 0, 0, 1},
                              {3, 2, 1, 0, 0, 0}});
  // Eigenvalues 1, -1 and 0 are expected to give 147, the same as 1, 1 and 0 would: 255 * sqrt((2
  // / 3) / 2).
  const Outcome outcome = run("tensor-anisotropy-image", {"in", "out", "-s", "3"});
  EXPECT_EQ(outcome.out, "image_size=3,  z_size=1\n\n\ncalculating FA map...\nz=0\n");
  // The last value, for eigenvalues 3, 2 and 1, is 255 * sqrt(2 / 14).
  EXPECT_EQ(readFile<unsigned char>("out"), (Bytes{0, 208, 147, 147, 0, 208, 147, 147, 96}));

  writeFile<DTItensor>("in", {{1, 1, 1, 0, NAN, 0}});
  EXPECT_EQ(run("tensor-anisotropy-image", {"in", "out", "-s", "1"}).err,
            "in: a tensor contains NaN or an infinite number. Set such tensors to 0, and store "
            "32-bit floats\n");
  const char impossible[] =
      "in: the tensors are impossible. Each must be six 32-bit floats: xx, yy, zz, xy, xz, yz\n";
  // In the first three, an off-diagonal 1.1 exceeds 1, the root of the product of its two diagonal
  // values. The last has a negative diagonal.
  for (const DTItensor &wrong : {DTItensor{1, 1, 1, 1.1f, 0, 0},
                                 {1, 1, 1, 0, 1.1f, 0},
                                 {1, 1, 1, 0, 0, 1.1f},
                                 {-1, -1, -1, 0, 0, 0}}) {
    writeFile<DTItensor>("in", {{}, wrong});
    EXPECT_EQ(run("tensor-anisotropy-image", {"in", "out", "-s", "1"}).err, impossible);
  }
  // Six doubles take the space of two float tensors, so the tool sees meaningless numbers.
  writeFile<double>("in", {1.7, 0.3, 0.4, 0.1, 0.2, 0.1});
  EXPECT_EQ(run("tensor-anisotropy-image", {"in", "out", "-s", "1"}).err, impossible);
  writeFile<DTItensor>("in", {{}, {0.002, 0.001, 0.001, 0, 0, 0}});
  EXPECT_EQ(
      run("tensor-anisotropy-image", {"in", "out", "-s", "1"}).err,
      "in: the tensors are too small for um^2/ms; multiply them by 1000 if they are in mm^2/s\n");
  // In air, noise makes most tensors impossible. Along oblique fibres, all numbers are similar.
  for (const std::vector<DTItensor> &valid :
       {std::vector<DTItensor>{{2, 1, 1, 0, 0, 0}, {1, 0, -1, 1, 0, 1}, {-1, 0, 1, -1, 0, -1}},
        {{1, 1, 1, 0.8f, 0.8f, 0.8f}}}) {
    writeFile("in", valid);
    EXPECT_EQ(run("tensor-anisotropy-image", {"in", "out", "-s", "1"}).err, "");
  }
}

TEST(StrokeValue, IsReplacedIfPresent) {
  WorkingFolder folder;
  writeFile<unsigned char>("in", {0, 255, 254, 255});
  // No byte can equal 300, so there is nothing to replace and no file is written.
  EXPECT_EQ(
      run("stroke-value-swap", {"in", "out", "-x", "2", "-y", "2", "-o", "300"}).out,
      " zoom=1.000000\n x-size=2\n y-size=2\n ValueOrig=300\n ValueCurrent=0\n\nin\nz_size=1\n"
      "No operation on file!\n");
  EXPECT_FALSE(exists("out"));
  EXPECT_EQ(
      run("stroke-value-swap", {"in", "out", "-x", "2", "-y", "2", "-o", "255", "-c", "300"}).err,
      "option -c: 300 is outside the range, so 44 is used instead\n");
  // 300 - 256 = 44 replaces each 255, while 254 is left alone.
  EXPECT_EQ(readFile<unsigned char>("out"), (Bytes{0, 44, 254, 44}));
}

TEST(ErrorMap, IsSplitIntoColours) {
  WorkingFolder folder;
  Bytes volume(65536);
  // Voxel 0 is black and 255 white. The other values listed run from dark red through green to
  // blue as they grow.
  const struct {
    unsigned char voxel, red, green, blue;
  } cases[] = {{255, 255, 255, 255}, {230, 0, 0, 239}, {200, 0, 95, 255}, {128, 127, 255, 143},
               {70, 255, 159, 0},    {1, 143, 0, 0},   {0, 0, 0, 0}};
  for (size_t i = 0; i < std::size(cases); i++) volume[i] = cases[i].voxel;
  writeFile("in", volume);
  EXPECT_EQ(run("deviation-rgb-split", {"in", "out"}).status, 0);
  const Bytes red = readFile<unsigned char>("out.red"),
              green = readFile<unsigned char>("out.green"),
              blue = readFile<unsigned char>("out.blue");
  for (size_t i = 0; i < std::size(cases); i++) {
    EXPECT_EQ(red[i], cases[i].red) << i;
    EXPECT_EQ(green[i], cases[i].green) << i;
    EXPECT_EQ(blue[i], cases[i].blue) << i;
  }
}
