/*
 * Runs four registration programs for image series on synthetic frames and checks the fields,
 * warped images, messages and exit codes that they leave behind. A test opens a WorkingFolder,
 * writes the frames into it, starts a program there and reads the results back, so the folder
 * object has to be in scope from the first write to the last read. Displacements have x along
 * rows, y along columns and z along slices, whereas volumes are indexed slice, row, column. Frame
 * 0 is the reference that later frames are aligned with.
 */
#include <cmath>
#include <random>

#include "lib/field/field_files.h"
#include "tests/registration/differences.h"
#include "tests/registration/waves.h"
#include "tests/support/support.h"

namespace {

using Bytes = std::vector<unsigned char>;
constexpr char fieldFile[] = "DeformationField.float.img";
// The programs get the side through -X and derive the slice count from the file size, so a frame
// must hold side * side * slices bytes, here 55296. Some tests shadow both names with sizes of
// their own.
constexpr int side = 48, slices = 24;

const std::string joint = "series-joint-intensity", mamma = "series-align-mamma",
                  cerebrum = "series-align-cerebrum", heart = "series-align-heart";

// Input files count from 1, but fields, attribute images and warped results count from 0: seq1 is
// frame 0.
void writeFrames(const std::vector<Bytes> &frames) {
  for (size_t t = 0; t < frames.size(); t++) writeFile("seq" + std::to_string(t + 1), frames[t]);
}

// The default needs the :: because a plain side would name the parameter itself.
Outcome runOn(const std::string &program, int frames, const std::vector<std::string> &options,
              int side = ::side) {
  return run(program,
             with({"seq", "-X", std::to_string(side), "-f", std::to_string(frames)}, options));
}

std::vector<Volume<Fvector3d>> readFields() {
  SequenceFieldFile file(fieldFile);
  std::vector<Volume<Fvector3d>> fields;
  for (int t = 0; t < file.frames(); t++) fields.push_back(file.frame(t));
  return fields;
}

// Repeats a pointer to one volume for the frames, so memory holds a single field however many are
// written.
void writeConstantFields(const Fvector3d &v, int frames, int side, int slices) {
  Volume<Fvector3d> field(side, side, slices);
  std::fill(field.begin(), field.end(), v);
  WriteDeformationField_AsAwhole(fieldFile, FieldFrames(frames, &field));
}

// The mean over voxels in the middle, whose whole neighbourhood is textured.
template <class Value>
double meanInside(int side, int slices, Value value) {
  // For 48 x 48 x 24 voxels this covers slices 6 to 17 and rows and columns 16 to 31, 3072 values
  // together. With a side or slice count of 1 the ranges are empty and the result is 0 / 0.
  double sum = 0;
  int n = 0;
  for (int k = slices / 4; k < slices * 3 / 4; k++)
    for (int i = side / 3; i < side * 2 / 3; i++)
      for (int j = side / 3; j < side * 2 / 3; j++, n++) sum += value(k, i, j);
  return sum / n;
}
double difference(const Bytes &a, const Bytes &b, int side, int slices) {
  return meanInside(side, slices, [&](int k, int i, int j) {
    const size_t at = (size_t(k) * side + i) * side + j;
    // The bytes are promoted to int before the subtraction, so 10 - 20 gives -10 and does not wrap
    // to 246.
    return std::abs(a[at] - b[at]);
  });
}

}  // namespace

TEST(IntensitySeries, EqualFramesStayInPlace) {
  Bytes noise(size_t(side) * side * slices);
  std::mt19937 random(3);
  // Grey levels run from 1 to 200, so no voxel is 0, and the fixed seed repeats the same noise in
  // each test run.
  for (unsigned char &voxel : noise) voxel = 1 + random() % 200;
  for (const std::string &program : {joint, mamma, cerebrum, heart}) {
    SCOPED_TRACE(program);
    WorkingFolder folder;
    writeFrames({noise, noise, noise});
    ASSERT_EQ(runOn(program, 3, {"-i", "5"}).status, 0);
    float farthest = 0;
    for (const Volume<Fvector3d> &field : readFields())
      for (const Fvector3d &v : field)
        farthest = std::max({farthest, std::abs(v.x), std::abs(v.y), std::abs(v.z)});
    // The joint program may leave a tiny displacement, while the other three must leave exactly 0.
    EXPECT_LE(farthest, program == joint ? 0.001 : 0);
    // Iterations count from 0, so the result of the fifth carries a 4.
    const Bytes grey = readFile<unsigned char>("MdlImg_Tissue2"),
                warped = readFile<unsigned char>("Res.img.sample1.4.t2");
    for (size_t i = 0; i < grey.size(); i++) {
      // Unpacks column, row and slice from the index: 2351 = 1 * 2304 + 0 * 48 + 47 is slice 1,
      // row 0, column 47. The last layer along each axis is exempt from the comparison.
      const bool last =
          i % side == side - 1 || i / side % side == side - 1 || i / (side * side) == slices - 1;
      if (last) continue;
      ASSERT_NEAR(grey[i], warped[i], 1) << i;
    }
  }
}

// Along a flat face, many displacements match equally well. With -r 14, 0 is not on the raster of
// displacements.
TEST(IntensitySeries, BoxesStayInPlace) {
  const Bytes box = makeVolume<unsigned char>(side, side, slices, [](int k, int i, int j) {
    // Distance to the nearest border of the volume. It gives nested boxes with faces between
    // depths 4 and 5 and between 7 and 8, and with 24 slices the depth reaches 11, so the
    // brightest box spans slices 8 to 15.
    const int depth = std::min({k, slices - 1 - k, i, side - 1 - i, j, side - 1 - j});
    return depth < 5 ? 20 : depth < 8 ? 120 : 220;
  });
  for (const std::string &program : {joint, mamma, cerebrum, heart}) {
    WorkingFolder folder;
    writeFrames({box, box});
    ASSERT_EQ(runOn(program, 2, {"-i", "3", "-r", "14"}).status, 0);
    EXPECT_LT(meanLength(readFields()[1]), 0.001) << program;
  }
}

TEST(IntensitySeries, UndoesAMotion) {
  // Shifts are in voxels, in the order row, column, slice. The motion for mamma has no slice part,
  // as the tests below expect z to stay 0 in its fields.
  const struct {
    std::string program;
    WaveShift shift;
    int iterations;
    std::vector<std::string> options;
  } cases[] = {{joint, {1, 2, 1}, 20, {}},
               {mamma, {0, 2, 0}, 40, {}},
               {cerebrum, {1, 2, 1}, 20, {}},
               {heart, {1, 2, 1}, 20, {"-L", "0"}}};
  for (const auto &c : cases) {
    SCOPED_TRACE(c.program);
    WorkingFolder folder;
    const Bytes first = waves(side, slices), moved = waves(side, slices, c.shift);
    writeFrames({first, moved, moved});
    ASSERT_EQ(runOn(c.program, 3, with({"-i", std::to_string(c.iterations)}, c.options)).status, 0);
    const auto fields = readFields();
    // With 20 iterations the final images are numbered 19.
    const std::string last = "Res.img.sample1." + std::to_string(c.iterations - 1) + ".t";
    for (int t : {1, 2}) {
      auto mean = [&](float Fvector3d::*component) {
        return meanInside(side, slices,
                          [&](int k, int i, int j) { return fields[t][k][i][j].*component; });
      };
      // A displacement leads from a voxel of the first frame to its match in frame t, so it has
      // the sign of the shift.
      EXPECT_NEAR(mean(&Fvector3d::x), c.shift.row, 0.75);
      EXPECT_NEAR(mean(&Fvector3d::y), c.shift.column, 0.75);
      EXPECT_NEAR(mean(&Fvector3d::z), c.shift.slice, 0.75);
      const std::string frame = std::to_string(t);
      const Bytes grey = readFile<unsigned char>("MdlImg_Tissue0");
      // Warping must remove more than half of the grey-level difference that the unwarped frame
      // shows.
      EXPECT_LT(
          difference(grey, readFile<unsigned char>(last + frame), side, slices),
          0.5 * difference(grey, readFile<unsigned char>("MdlImg_Tissue" + frame), side, slices));
    }
  }
}

// Compares sums over the fields with recorded ones, to detect any change in the results.
TEST(IntensitySeries, FieldsEqualTheRecordedOnes) {
  // Two base settings that the cases extend, so that many options influence the recorded sums at
  // once.
  const std::vector<std::string> slowly = {"-i", "12", "-a", "-E", "2"},
                                 widely = {"-i", "6", "-r", "9", "-P", "0.5", "-m", "0.5"};
  const struct {
    std::string program;
    std::vector<std::string> options;
    Fvector3d sum;  // of all fields
  } cases[] = {
      {joint, with(slowly, {"-T", "-c", "0.5", "-R", "0.3"}), {33229.86f, 16390.63f, 16100.17f}},
      {joint, widely, {33181.37f, 20061.69f, 18263.64f}},
      {mamma, with(slowly, {"-c", "5", "-R", "0.1"}), {8943.03f, 2111.66f, 0}},
      {mamma, with(widely, {"-c", "1", "-O"}), {16325.87f, 10525.04f, 0}},
      {cerebrum, with(slowly, {"-c", "5", "-R", "0.1"}), {11867.26f, 2916.71f, 6294.20f}},
      {cerebrum, with(widely, {"-c", "1", "-O"}), {17221.80f, 9266.78f, 8010.50f}},
      {heart, with(slowly, {"-c", "1"}), {8440.94f, 5095.99f, 4760.69f}},
      {heart, with(widely, {"-R", "0.3", "-s", "0.7"}), {87487.94f, 71595.65f, 42722.84f}},
  };
  for (const auto &c : cases) {
    SCOPED_TRACE(c.program);
    WorkingFolder folder;
    const int side = 30, slices = 14;
    writeFrames({waves(side, slices, {}, 0.7), waves(side, slices, {1, 1, 0.5}, 0.7),
                 waves(side, slices, {1.5, 2, 1}, 0.7), waves(side, slices, {0.5, -1, 0}, 0.7)});
    ASSERT_EQ(runOn(c.program, 4, with({"-G", "1"}, c.options), side).status, 0);
    double x = 0, y = 0, z = 0;
    // Frame 0 is left out of the sums, as it is the reference.
    for (const char *frame : {".t1", ".t2", ".t3"})
      for (const Fvector3d &v : ReadSizedField(std::string(fieldFile) + frame)) {
        x += v.x;
        y += v.y;
        z += v.z;
      }
    // Three fields of the input's size have 37800 vectors, so a tolerance of 0.1 allows an average
    // change of about 0.000003 voxels per vector.
    EXPECT_NEAR(x, c.sum.x, 0.1);
    EXPECT_NEAR(y, c.sum.y, 0.1);
    EXPECT_NEAR(z, c.sum.z, 0.1);
  }
}

TEST(IntensitySeries, ACoarseRunFirstHelpsWithLargeShifts) {
  const int side = 64, slices = 32;
  const struct {
    std::string program;
    double columns, length;
    std::vector<std::string> options;
  } cases[] = {{joint, 14, 3, {"-i", "25"}}, {cerebrum, 8, 1.5, {}}};
  for (const auto &c : cases) {
    SCOPED_TRACE(c.program);
    WorkingFolder folder;
    writeFrames(
        {waves(side, slices, {}, c.length), waves(side, slices, {0, c.columns, 0}, c.length)});
    // Returns the share of the original difference that is left after a run: 1 means no
    // improvement, 0 a perfect match.
    auto rest = [&](const std::vector<std::string> &options) {
      // ASSERT_EQ can't be used here, because it returns without a value and this lambda returns a
      // double.
      EXPECT_EQ(runOn(c.program, 2, with(c.options, options), side).status, 0);
      const Bytes first = readFile<unsigned char>("MdlImg_Tissue0");
      // The joint case sets 25 iterations. The cerebrum case sets none, so 49 relies on a default
      // of 50.
      const std::string last = c.program == joint ? "24" : "49";
      return difference(first, readFile<unsigned char>("Res.img.sample1." + last + ".t1"), side,
                        slices) /
             difference(first, readFile<unsigned char>("MdlImg_Tissue1"), side, slices);
    };
    // Shows that the shift is too large for a direct run. Without this check, the success below
    // would prove nothing about the coarse run.
    EXPECT_GT(rest({}), 0.5);
    // Must come directly before the last run: it replaces the field file of the direct run with a
    // coarse one, from which -F then starts.
    ASSERT_EQ(runOn(c.program, 2, with(c.options, {"-s", "2"}), side).status, 0);
    EXPECT_LT(rest({"-F", "-C", "1"}), 0.25);
  }
}

TEST(IntensitySeries, StartsFromTheFieldsOfACoarserRun) {
  // No iterations and no smoothing, so the fields that come out are the initial ones, merely
  // enlarged to the image size.
  const std::vector<std::string> untouched = {"-F", "-i", "0", "-S", "0", "-L", "0"};
  for (const std::string &program : {joint, mamma, cerebrum, heart})
    for (const float confidence : {0, 1}) {
      SCOPED_TRACE(program);
      WorkingFolder folder;
      writeFrames({waves(side, slices), waves(side, slices)});
      // One frame more than the run needs.
      writeConstantFields({1, 0.5, 0.25}, 3, side / 2, slices / 2);
      ASSERT_EQ(runOn(program, 2, with(untouched, {"-C", std::to_string(confidence)})).status, 0);
      const auto fields = readFields();
      ASSERT_EQ(fields.size(), 2u);
      // Displacements count in voxels, which are half as large in the finer image. Confidence 1
      // therefore doubles them, {1, 0.5, 0.25} becoming {2, 1, 0.5}, and confidence 0 keeps the
      // numbers. These values are exact in binary, so EXPECT_EQ is possible.
      const float scale = confidence + 1;
      const Fvector3d inside = fields[1][8][9][10], face = fields[1][8][9][0],
                      first = fields[0][8][9][10];
      EXPECT_EQ(inside.x, scale);
      EXPECT_EQ(inside.y, 0.5 * scale);
      EXPECT_EQ(inside.z, program == mamma ? 0 : 0.25 * scale);
      // In column 0, the joint program keeps the displacement and the others hold it at 0.
      EXPECT_EQ(face.x, program == joint ? scale : 0);
      // The file gave frame 0 a displacement too, but the reference has to stay in place.
      EXPECT_EQ(first.x, 0);
      // Without iterations, the warped image is still written, under the number 999.
      EXPECT_TRUE(exists("Res.img.sample1.999.t1"));
    }
}

TEST(IntensitySeries, NormalisesAttributesByTheFirstFrameOrByAll) {
  // A ball around row 24, column 24, slice 12. Slices count double, so its radius of 18 reaches
  // less than 9 slices from the centre.
  Bytes ball = makeVolume<unsigned char>(side, side, slices, [](int k, int i, int j) {
    return std::hypot(i - 24, j - 24, 2 * (k - 12)) < 18 ? 100 : 0;
  });
  Bytes bright = ball;
  // 100 becomes 200, which still fits into a byte.
  for (unsigned char &voxel : bright) voxel *= 2;
  for (const std::string &program : {joint, cerebrum}) {
    SCOPED_TRACE(program);
    WorkingFolder folder;
    writeFrames({ball, bright});
    ASSERT_EQ(runOn(program, 2, {"-i", "0"}).status, 0);
    const size_t middle = (12 * side + 24) * side + 24;
    auto value = [&](const std::string &attribute, int frame) {
      // The int makes a failed check print a number instead of a character.
      return int(readFile<unsigned char>("MdlImg_" + attribute + std::to_string(frame))[middle]);
    };
    // Frame 0 has grey level 100 and the brightest frame 200. Scaled by all frames, it becomes 100
    // / 200 * 255 = 127.5, stored as 127; scaled by the first frame, it becomes 255.
    EXPECT_EQ(value("Geometric", 0), program == joint ? 255 : 127);
    EXPECT_EQ(value("Tissue", 0), program == joint ? 255 : 127);
    EXPECT_EQ(value("Tissue", 1), 255);
    // The centre lies deep inside a uniform region, so it is no edge.
    EXPECT_EQ(value("Edge", 1), 0);
    EXPECT_EQ(value("VNvolume", 1), 0);
  }
}

TEST(IntensitySeries, SubsamplingDecidesWhichFieldFilesAreWritten) {
  // A rate of 1 gives both kinds of file, a smaller one the separate files and a larger one the
  // whole file.
  const struct {
    std::string rate;
    bool whole, separate;
  } cases[] = {{"0.5", false, true}, {"1", true, true}, {"8", true, false}};
  for (const auto &c : cases) {
    SCOPED_TRACE(c.rate);
    WorkingFolder folder;
    const int side = 16, slices = 9;
    writeFrames({waves(side, slices), waves(side, slices, {1})});
    EXPECT_EQ(runOn(cerebrum, 2, {"-s", c.rate, "-i", "0"}, side).status, 0);
    EXPECT_EQ(exists(fieldFile), c.whole);
    EXPECT_EQ(exists(std::string(fieldFile) + ".t1"), c.separate);
  }
}

TEST(IntensitySeries, ErrorsNameTheirCause) {
  // One folder serves all cases. A field left by one of them would make the later -F case find its
  // file.
  WorkingFolder folder;
  const Bytes frame = waves(side, slices);
  // One byte short: 55295 / 2304 rounds down to 23 slices.
  writeFrames({frame, Bytes(frame.begin(), frame.end() - 1)});
  // Black frames have nothing to align, and flat2 is twice as long as flat1. The two rows with
  // equal arguments look for different messages of the same run.
  writeFile("flat1", Bytes(frame.size(), 0));
  writeFile("flat2", Bytes(frame.size() * 2, 0));
  const struct {
    std::vector<std::string> arguments;
    std::string message;
  } cases[] = {
      {{"seq", "-X", "48", "-f", "3"}, "seq2: has 23 slices, but the first frame has 24\n"},
      {{"flat", "-X", "48", "-f", "3"}, "flat3: No such file or directory\n"},
      {{"flat", "-X", "48", "-f", "2", "-F"}, "DeformationField.float.img: No such file"},
      {{"flat", "-X", "48", "-f", "2"}, "flat1: only 0 driving voxels"},
      {{"flat", "-X", "48", "-f", "2"}, "flat2: has 48 slices instead of 24; "},
      {{"flat", "-X", "48", "-f", "2", "-s", "0"}, "option -s"},
      {{"flat", "-X", "48", "-f", "2", "-G", "0.02"}, "option -G"},
      {{"flat", "-X", "48", "-f", "2", "-S", "3"}, "option -S: must be 0 to 1, not 3"},
      {{"flat", "-X", "48", "-f", "2", "-L", "10"}, "option -L: must be 0 to 1, not 10"},
      {{"flat", "-X", "48", "-f", "2", "-C", "7"}, "option -C: must be 0 to 1, not 7"},
      {{"flat", "-X", "48", "-f", "0"}, "option -f"},
  };
  for (const auto &c : cases) {
    const Outcome outcome = run(joint, c.arguments);
    EXPECT_EQ(outcome.status, 1) << c.message;
    EXPECT_NE(outcome.err.find(c.message), std::string::npos) << outcome.err;
    EXPECT_FALSE(exists(fieldFile));
  }
  for (const std::string &program : {joint, mamma, heart}) {
    const Outcome usage = run(program, {});
    EXPECT_EQ(usage.status, 1);
    // Position 0 means that the output begins with the usage text.
    EXPECT_EQ(usage.out.find("USAGE: " + program + " <seq*>\n"), 0u);
  }
}

// A single frame has no other frame to be compared with.
TEST(IntensitySeries, ASingleFrameStaysInPlace) {
  for (const std::string &program : {joint, mamma, cerebrum, heart}) {
    WorkingFolder folder;
    writeFrames({waves(side, slices)});
    ASSERT_EQ(runOn(program, 1, {"-i", "2"}).status, 0) << program;
    const auto fields = readFields();
    ASSERT_EQ(fields.size(), 1u);
    for (const Fvector3d &v : fields[0]) ASSERT_EQ(v.x, 0);
  }
}

TEST(IntensitySeries, ResultsDoNotDependOnTheNumberOfThreads) {
  for (const std::string &program : {joint, heart}) {
    WorkingFolder folder;
    writeFrames({waves(side, slices), waves(side, slices, {1, 1}), waves(side, slices, {0, 2, 1})});
    std::string logs[2], fields[2];
    for (int several : {0, 1}) {
      // Has to be set before the program starts, since OpenMP reads the variable at start-up.
      setenv("OMP_NUM_THREADS", several ? "5" : "1", 1);
      logs[several] = runOn(program, 3, {"-i", "6"}).out;
      fields[several] = readText(fieldFile);
    }
    EXPECT_EQ(logs[0], logs[1]) << program;
    // EXPECT_TRUE keeps a failure from printing the binary contents of both files.
    EXPECT_TRUE(fields[0] == fields[1]) << program;
  }
}
