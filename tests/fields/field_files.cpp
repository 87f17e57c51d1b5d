// Tests of the programs that convert and combine field files.
#include <algorithm>

#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

namespace {

using Field = std::vector<Fvector3d>;

constexpr int side = 8, slices = 6;

// A linear field. All its numbers are multiples of 1/2, so that means and interpolation are exact.
Field ramp(int side, int slices, float factor = 1) {
  // Slice 2, row 1, column 3 with factor 1 gives (2, -0.5, 2). The factor scales all three parts,
  // so the mean of several ramps is the ramp with the mean factor.
  return makeVolume<Fvector3d>(side, side, slices, [&](int k, int i, int j) {
    return Fvector3d{factor * (i + 1), factor * (j * 0.5f - k), factor * k};
  });
}

// Gives the integers as raw bytes, the form of the size in front of a field: side, slices and, for
// a sequence, the number of frames.
std::string words(const std::vector<int> &numbers) {
  return std::string(reinterpret_cast<const char *>(numbers.data()), numbers.size() * sizeof(int));
}

// Writes the fields one after another with no size in front. Callers that need one add words()
// themselves.
template <class... Fields>
void writeStack(const std::string &path, const Fields &...fields) {
  std::string bytes;
  for (const Field &field : {fields...})
    bytes.append(reinterpret_cast<const char *>(field.data()), field.size() * sizeof(Fvector3d));
  writeText(path, bytes);
}

// The comparison is exact, which works because the test fields use multiples of 1/2. The sizes
// must agree before voxels are compared. A failed ASSERT ends this function but not the test that
// called it.
void expectField(const std::string &path, const Field &expected) {
  const Field field = readFile<Fvector3d>(path);
  ASSERT_EQ(field.size(), expected.size()) << path;
  for (size_t v = 0; v < field.size(); v++) {
    ASSERT_EQ(field[v].x, expected[v].x) << path << " " << v;
    ASSERT_EQ(field[v].y, expected[v].y) << path << " " << v;
    ASSERT_EQ(field[v].z, expected[v].z) << path << " " << v;
  }
}

}  // namespace

TEST(FieldFiles, HeadersAreAddedAndFieldsRepeated) {
  WorkingFolder folder;
  writeStack("bare", ramp(side, slices));
  const std::string vectors = readText("bare");
  // The side is given, and the number of slices follows from the file: 384 vectors / 64 per slice
  // = 6.
  ASSERT_EQ(run("warp-header-prepend", {"bare", "sized", "-X", "8"}).status, 0);
  EXPECT_EQ(readText("sized"), words({side, slices}) + vectors);

  ASSERT_EQ(run("warp-repeat-series", {"sized", "series", "-t", "3"}).status, 0);
  EXPECT_EQ(readText("series"), words({side, slices, 3}) + vectors + vectors + vectors);

  // warp-series-chain also requires the fields between the frames.
  writeStack("Field.1.img.RigSubj1ToNext", ramp(side, slices));
  const Outcome outcome = run("warp-series-chain", {"sized", "chain", "-t3"});
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(outcome.err, "Field.1.img.RigSubj2ToNext: No such file or directory\n");
  EXPECT_FALSE(exists("chain"));
  // This field has 2 slices instead of 6, but the chain still equals the repeated field: the file
  // has to exist, while its content does not affect the result.
  writeStack("Field.1.img.RigSubj2ToNext", ramp(side, 2));
  ASSERT_EQ(run("warp-series-chain", {"sized", "chain", "-t3"}).status, 0);
  EXPECT_EQ(readText("chain"), readText("series"));
}

TEST(FieldFiles, SeveralFieldsAreAveragedAndSliced) {
  WorkingFolder folder;
  // The mean is (1 + 3 - 8 + 2) / 4 = -0.5, the factor expected of the averaged field.
  const float factors[] = {1, 3, -8, 2};
  // The expected slices begin and end with one of zeros. Between them is slice 5 of each field, in
  // the order of the stack.
  Field expected(side * side);
  for (const float factor : factors) {
    const Field field = ramp(side, slices, factor);
    expected.insert(expected.end(), field.end() - side * side, field.end());
  }
  expected.resize(expected.size() + side * side);
  // All, some or none of the fields start with their size, as written by registrations. A sequence
  // has only one header.
  constexpr int sequence = -1;
  // The stack without headers must come last, because the checks after the loop use it as 24 bare
  // slices.
  for (const int sized : {4, sequence, 2, 0}) {
    std::string stack;
    for (int n = 0; n < 4; n++) {
      writeStack("field", ramp(side, slices, factors[n]));
      // With -1 for a sequence, no field gets its own header, and the single one is put in front
      // of the stack below.
      stack += (n < sized ? words({side, slices}) : "") + readText("field");
    }
    writeText("stack", (sized == sequence ? words({side, slices, 4}) : "") + stack);
    EXPECT_EQ(run("warp-stack-mean", {"stack", "mean", "-X", "8", "-Z", "6"}).err, "");
    expectField("mean", ramp(side, slices, -0.5f));
    ASSERT_EQ(run("warp-series-slice", {"stack", "slices", "-X", "8", "-Z", "6", "-z", "5"}).status,
              0);
    expectField("slices", expected);
    // With headers throughout or one for the sequence, a different -X or -Z contradicts the file
    // and must be refused. The other two stacks are not tested for this.
    if (sized == 2 || sized == 0) continue;
    expectRefusal("warp-stack-mean", {"stack", "out", "-X", "8", "-Z", "5"});
    expectRefusal("warp-stack-mean", {"stack", "out", "-X", "4", "-Z", "6"});
  }

  // The default slice is 62, even if the fields have fewer slices.
  const Outcome outcome = run("warp-series-slice", {"stack", "none", "-X", "8", "-Z", "6"});
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(outcome.err, "option -z: a field with 6 slices has no slice 62 (the first one is 0)\n");
  EXPECT_FALSE(exists("none"));

  // If the 24 slices are not a multiple of -Z, some or all of them cannot be used.
  for (const std::vector<std::string> &command : std::vector<std::vector<std::string>>{
           {"warp-stack-mean"}, {"warp-series-slice", "-z", "0"}}) {
    // The first word is the program; its own options go after the files. Slicing needs -z 0
    // because the default slice 62 does not exist here.
    const std::vector<std::string> arguments =
        with({"stack", "out", "-X", "8"}, {command.begin() + 1, command.end()});
    expectRefusal(command[0], with(arguments, {"-Z", "25"}));
    EXPECT_EQ(run(command[0], arguments).err, "stack: has only 24 slices, but a volume has 124\n");
    // 24 slices are two volumes of 10 and 4 left over. This gives a message, but the whole volumes
    // are used.
    EXPECT_EQ(run(command[0], with(arguments, {"-Z", "10"})).err,
              "stack: the last 4 slices are ignored: not a whole volume of 10 slices\n");
    // The second command must also start without this file, as its first run has to be refused.
    remove("out");
  }
}

TEST(FieldFiles, FieldsAreResampled) {
  WorkingFolder folder;
  writeStack("field", ramp(side, slices));
  ASSERT_EQ(run("warp-regrid", {"field", "fine", "-v", "8", "-o", "16"}).status, 0);
  const Field fine = readFile<Fvector3d>("fine");
  ASSERT_EQ(fine.size(), size_t(16 * 16 * 12));
  // The old field has (2, -1.25, 2) there. The new voxels are half as large, so the displacements
  // count double: (4, -2.5, 4).
  const Fvector3d &v = fine[(4 * 16 + 2) * 16 + 3];  // slice 2, row 1, column 1.5 of the old grid
  EXPECT_EQ(v.x, 4);
  EXPECT_EQ(v.y, -2.5f);
  EXPECT_EQ(v.z, 4);
  // Row 15 is at 7.5 on the old grid, beyond its last row 7, so there is nothing to interpolate.
  EXPECT_EQ(fine.back().x, 0);  // last row, column and slice

  ASSERT_EQ(run("warp-regrid", {"field", "coarse", "-v", "8", "-o", "4"}).status, 0);
  // Voxel i is at 2i on the old grid, and displacements are halved: x is (2i + 1) / 2 = i + 0.5.
  expectField("coarse", makeVolume<Fvector3d>(4, 4, 3, [](int k, int i, int j) {
                return Fvector3d{i + 0.5f, j * 0.5f - k, float(k)};
              }));
  // 6 slices would shrink to 6 / 8, less than one.
  EXPECT_EQ(run("warp-regrid", {"field", "none", "-v", "8", "-o", "1"}).status, 1);
  EXPECT_FALSE(exists("none"));

  // 27 slices become exactly 63. In single precision, 27 * (7 / 3) is slightly less.
  Field thin(3 * 3 * 27);
  thin[100] = {100000, 100000, 100000};  // the mark of voxels without an inverse
  writeFile("thin", thin);
  ASSERT_EQ(run("warp-regrid", {"thin", "wide", "-v", "3", "-o", "7"}).status, 0);
  const Field wide = readFile<Fvector3d>("wide");
  EXPECT_EQ(wide.size(), size_t(7 * 7 * 63));
  // The mark must not be mixed with displacements.
  const auto marks = std::count_if(wide.begin(), wide.end(), [](const Fvector3d &v) {
    return v.x == 100000 && v.y == 100000 && v.z == 100000;
  });
  const auto zeros = std::count_if(wide.begin(), wide.end(), [](const Fvector3d &v) {
    return v.x == 0 && v.y == 0 && v.z == 0;
  });
  EXPECT_GT(marks, 0);
  // A blend of mark and zero, or a mark scaled by 7 / 3 like a displacement, would be in neither
  // count.
  EXPECT_EQ(marks + zeros, long(wide.size()));
}

TEST(FieldFiles, MotionIsSampledOverTheFrames) {
  WorkingFolder folder;
  writeStack("frame2", ramp(side, slices));
  writeStack("frame3", ramp(side, 3, 2));  // no middle slice, so that of frame 2 is used again
  writeStack("frame4", ramp(side, slices, 4));
  // Frame 4 starts with its size and frames 2 and 3 do not; both forms are accepted in one series.
  writeText("frame4", words({side, slices}) + readText("frame4"));
  const std::vector<std::string> arguments = {"frame", "motion", "-s", "8,6", "-t", "4", "-m", "2"};
  const Outcome outcome = run("motion-series-sample", arguments);
  // The short frame is reported in the status, but the motion is written all the same.
  EXPECT_EQ(outcome.status, 255);
  EXPECT_EQ(outcome.err, "frame3: has 3 slices instead of 6; check sizes and voxel types\n");
  // Frame 1 has no file and counts as no motion. Frame 3 repeats the factor of frame 2.
  const float factors[] = {0, 1, 1, 4};
  expectField("motion", makeVolume<Fvector3d>(4, 4, 4, [&](int k, int, int j) {
                // This is y of the ramp in the middle slice 3 at columns 1, 3, 5 and 7, divided by
                // the step of 2. In frame 4, column 1 gives 4 * (0.5 - 3) / 2 = -5.
                return Fvector3d{0, factors[k] * ((2 * j + 1) * 0.5f - 3) / 2, 0};
              }));

  // Row 1, column 4, slice 2 holds (2, 0, 2) times the factor. Frame 3 does have slice 2, so its
  // own factor 2 shows up here, and the status is 0.
  EXPECT_EQ(run("motion-series-sample", with(arguments, {"-c", "1,4,2"})).status, 0);
  EXPECT_EQ(readText("DefOn1.4.2"),
            "x         y         z\n 2.00000  0.00000  2.00000\n 4.00000  0.00000  4.00000\n"
            " 8.00000  0.00000  8.00000\n");

  for (const std::vector<std::string> &wrong :
       std::vector<std::vector<std::string>>{{"-c", "1,8,2"}, {"-c", "1,2,-2"}, {"-m", "3"}}) {
    // The runs before have left this file, which would make the check below fail. The wrong values
    // are a column beyond 7, a negative slice and a step that does not divide 8.
    remove("motion");
    EXPECT_EQ(run("motion-series-sample", with(arguments, wrong)).status, 1) << wrong[1];
    EXPECT_FALSE(exists("motion"));
  }
}

TEST(FieldFiles, VectorsOutsideAMaskAreCleared) {
  WorkingFolder folder;
  writeStack("field", ramp(side, slices));
  writeFile("mask",
            makeVolume<unsigned char>(side, side, 4, [](int, int i, int j) { return i * 16 + j; }));
  const Field field = ramp(side, slices);
  for (const int threshold : {0, 50}) {
    ASSERT_EQ(run("warp-zero-outside",
                  {"field", "mask", "out", "-s", "8", "-t", std::to_string(threshold)})
                  .status,
              0);
    expectField("out", makeVolume<Fvector3d>(side, side, slices, [&](int k, int i, int j) {
                  // A value equal to the threshold is kept: with 50, row 3 starts at column 2.
                  // Slices 4 and 5 have no mask and are cleared even with threshold 0.
                  return k < 4 && i * 16 + j >= threshold ? field[(k * side + i) * side + j]
                                                          : Fvector3d{};
                }));
  }
}
