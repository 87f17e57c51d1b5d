/*
 * Tests the three builds of the volume calculator, one for each voxel type. Typed tests run the
 * same cases on bytes, shorts and floats, while the plain tests cover arithmetic, headers,
 * warnings, smoothing and errors that depend on one type. The usual path is to write the files
 * "first" and "second", call calculate, which picks the program from the voxel type, and read
 * "out" or the captured messages. The files hold bare voxels without their dimensions, so each
 * call must pass a slice size that matches them.
 */
#include <cmath>
#include <filesystem>
#include <numeric>

#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

namespace {

// There is no general definition, so a test that asks for a fourth voxel type does not link.
template <class T>
const char *program();
template <>
const char *program<unsigned char>() {
  return "volume-calc-byte";
}
template <>
const char *program<short>() {
  return "volume-calc-short";
}
template <>
const char *program<float>() {
  return "volume-calc-float";
}

using Arguments = std::vector<std::string>;

// Runs the calculator on the files "first" and "second", with slices of this size.
template <class T>
Outcome calculate(int rows, int columns, const Arguments &options, const std::string &input = "") {
  // The size comes before the options, so a test can override it: with {"-x", "0"} the program
  // gets -x twice and the later value counts.
  Arguments arguments = {
      "first", "second", "out", "-x", std::to_string(rows), "-y", std::to_string(columns)};
  arguments.insert(arguments.end(), options.begin(), options.end());
  // The input is what the program reads when it prompts for a number.
  return run(program<T>(), arguments, input);
}

// Each test gets a fixture of its own, so it starts in its own folder and sees no files of another
// test.
template <class T>
class Calculator : public testing::Test {
 protected:
  WorkingFolder folder;
};
using Voxels = testing::Types<unsigned char, short, float>;
TYPED_TEST_SUITE(Calculator, Voxels);

}  // namespace

TYPED_TEST(Calculator, CombinesVoxels) {
  using T = TypeParam;
  writeFile<T>("first", {0, 10, 20, 100, 100, 200, 250});
  writeFile<T>("second", {5, 0, 30, 51, 100, 0, 250});
  // The two files pair zero with nonzero, equal and different values, so that each operation shows
  // how it treats a 0 on either side. For example, -A adds 0 and 5 to 5, but takes the mean of 100
  // and 51.
  const struct {
    Arguments options;
    // T(75.5) is 75 for bytes and shorts, and stays 75.5 for floats.
    std::vector<T> expected;
  } cases[] = {
      {{}, {0, 0, 0, 0, 0, 0, 0}},
      {{"-a"}, {5, 10, 30, 100, 100, 200, 250}},
      {{"-A"}, {5, 10, 25, T(75.5), 100, 200, 250}},
      {{"-r"}, {5, 10, 30, 51, 100, 200, 250}},
      {{"-n"}, {0, 0, 20, 100, 100, 0, 250}},
      {{"-h"}, {5, 10, 20, 100, 100, 200, 250}},
      {{"-m", "0"}, {0, 0, 20, 100, 100, 0, 250}},
      {{"-m", "-1"}, {0, 10, 0, 0, 0, 200, 0}},
      {{"-M", "100,20"}, {0, 10, 20, 20, 20, 200, 250}},
      {{"-T", "20,200,0,-1,251"}, {0, 0, 0, 100, 100, 200, 251}},
      {{"-T", "20"}, {0, 0, 0, 0, 0, 0, 0}},
      {{"-z", "1", "-w", "100"}, {0, 10, 20, 0, 0, 100, 150}},
      {{"-l", "10,,200,300"}, {0, 10, 0, 0, 0, 200, 0}},
      {{"-D", "100"}, {0, 10, 20, 0, 0, 200, 250}},
      {{"-0"}, {0, 10, 20, 100, 100, 0, 0}},
      {{"-Z", "75"}, {0, 10, 20, 100, 100, 200, 250}},
      {{"-f", "1"}, {0, 10, 20, 100, 100, 200, 250}},
      {{"-i", "-a"}, {5, 10, 30, 100, 100, 200, 250}},  // only the last operation takes effect
  };
  // For -T 20,200,0,-1,251, voxels up to 20 become 0, those above 200 become 251, and -1 keeps the
  // ones between, including 200 itself.
  for (const auto &c : cases) {
    const Outcome outcome = calculate<T>(1, 7, c.options);
    EXPECT_EQ(outcome.status, 0) << outcome.err;
    EXPECT_EQ(readFile<T>("out"), c.expected) << testing::PrintToString(c.options);
  }
}

TYPED_TEST(Calculator, MovesAndResizes) {
  using T = TypeParam;
  const int rows = 4, columns = 5, slices = 3;
  // The values run from 1 to 60, so they fit into a byte and none is 0. A 0 in the output can
  // therefore only stand for a position outside the input.
  const auto input = makeVolume<T>(rows, columns, slices,
                                   [](int k, int i, int j) { return 1 + 20 * k + 5 * i + j; });
  writeFile("first", input);
  writeFile("second", input);

  // The input position (slice, row, column) of an output voxel. If it is outside the input, the
  // output is 0.
  using Source = std::function<Ivector3d(int k, int i, int j)>;
  const Source same = [](int k, int i, int j) { return Ivector3d{k, i, j}; };
  // Slice -1 is outside the input, so this describes an output of zeros.
  const Source nowhere = [](int, int, int) { return Ivector3d{-1, 0, 0}; };
  const Source rowsReversed = [](int k, int i, int j) { return Ivector3d{k, 3 - i, j}; };
  const struct {
    Arguments options;
    int rows, columns, slices;
    Source source;
  } cases[] = {
      {{"-C", "2"}, 4, 5, 2, same},
      {{"-C", "5"}, 4, 5, 5, same},
      {{"-C", "0"}, 4, 5, 3, nowhere},
      {{"-e", "7"}, 4, 5, 7, nowhere},
      {{"-P", "1"},
       4,
       5,
       2,
       [](int k, int i, int j) {
         // A single number is the first slice, and the range runs to the end: slices 1 and 2.
         return Ivector3d{1 + k, i, j};
       }},
      {{"-P", "0,2,2"},
       4,
       5,
       2,
       [](int k, int i, int j) {
         // The third number is the step, so slice 1 is left out.
         return Ivector3d{2 * k, i, j};
       }},
      {{"-P", "3,9"}, 4, 5, 0, nowhere},
      {{"-P", "2,1"}, 4, 5, 3, nowhere},
      {{"-p", "3,1"},
       7,
       6,
       3,
       [](int k, int i, int j) {
         // Half of the padding, rounded down, goes before the image: 3 / 2 = 1 row and 1 / 2 = 0
         // columns. The other 2 rows and 1 column follow it.
         return Ivector3d{k, i - 1, j};
       }},
      {{"-C", "2", "-p", "2,2"},
       6,
       7,
       2,
       [](int k, int i, int j) {
         return Ivector3d{k, i - 1, j - 1};
       }},
      {{"-c", "2,3"},
       2,
       2,
       3,
       [](int k, int i, int j) {
         // Cutting halves in the same way: of 3 columns, 1 goes on the left and 2 on the right, so
         // columns 1 and 2 remain.
         return Ivector3d{k, i + 1, j + 1};
       }},
      {{"-c", "2,2,1,-1"},
       2,
       3,
       3,
       [](int k, int i, int j) {
         // The offsets are subtracted from the centred start: row 2 / 2 - 1 = 0 and column 2 / 2 +
         // 1 = 2.
         return Ivector3d{k, i, j + 2};
       }},
      {{"-S", "H,1"},
       4,
       5,
       3,
       [](int k, int i, int j) {
         // The image moves right by one column and wraps around, so column 0 comes from column 4.
         return Ivector3d{k, i, (j + 4) % 5};
       }},
      {{"-S", "V,-9"},
       4,
       5,
       3,
       [](int k, int i, int j) {
         // Shifts larger than the image wrap too: 9 rows up in an image of 4 rows is the same as 1
         // row up.
         return Ivector3d{k, (i + 9) % 4, j};
       }},
      {{"-S", "h,1"}, 4, 5, 3, nowhere},
      {{"-O", "xzy"},
       3,
       5,
       4,
       [](int k, int i, int j) {
         // Rows and slices trade places, so the 3 slices become 3 rows and the 4 rows become 4
         // slices.
         return Ivector3d{i, k, j};
       }},
      {{"-O", "zyx"},
       5,
       4,
       3,
       [](int k, int i, int j) {
         return Ivector3d{k, j, i};
       }},
      {{"-O", "-x-zy"},
       3,
       5,
       4,
       [](int k, int i, int j) {
         // A minus sign reverses an axis. This is the exchange of "xzy" with slices and rows both
         // counted from their ends.
         return Ivector3d{2 - i, 3 - k, j};
       }},
      {{"-O", "yzx"},
       5,
       3,
       4,
       [](int k, int i, int j) {
         // All three axes move: output rows come from columns, output columns from slices and
         // output slices from rows.
         return Ivector3d{j, k, i};
       }},
      {{"-F", "0"}, 4, 5, 3, rowsReversed},
      {{"-F", "rows"}, 4, 5, 3, rowsReversed},
      {{"-F", "1"},
       4,
       5,
       3,
       [](int k, int i, int j) {
         return Ivector3d{k, i, 4 - j};
       }},
      {{"-F", "2"},
       4,
       5,
       3,
       [](int k, int i, int j) {
         return Ivector3d{2 - k, i, j};
       }},
      {{"-C", "2", "-F", "2"},
       4,
       5,
       2,
       [](int k, int i, int j) {
         // The order is reversed within the 3 input slices, not within the 2 that are kept, so the
         // output has slices 2 and 1.
         return Ivector3d{2 - k, i, j};
       }},
      {{"-C", "5", "-i", "-F", "2"},
       4,
       5,
       5,
       [](int k, int i, int j) {
         // The reversed input fills the first three slices, and the two added ones stay 0.
         return Ivector3d{k < 3 ? 2 - k : -1, i, j};
       }},
  };
  for (const auto &c : cases) {
    const auto expected = makeVolume<T>(c.rows, c.columns, c.slices, [&](int k, int i, int j) {
      // In this vector, x is the slice, y the row and z the column.
      const Ivector3d from = c.source(k, i, j);
      // Without this check, row -1 of a padded image would read a voxel of the slice before, or in
      // front of the vector.
      const bool inside = from.x >= 0 && from.x < slices && from.y >= 0 && from.y < rows &&
                          from.z >= 0 && from.z < columns;
      return inside ? input[(from.x * rows + from.y) * columns + from.z] : T(0);
    });
    const Outcome outcome = calculate<T>(rows, columns, c.options);
    EXPECT_EQ(outcome.status, 0) << outcome.err;
    EXPECT_EQ(readFile<T>("out"), expected) << c.options[0] << c.options[1];
  }
}

TYPED_TEST(Calculator, OppositeOperationsRestoreTheInput) {
  using T = TypeParam;
  const auto input =
      makeVolume<T>(6, 5, 4, [](int k, int i, int j) { return (37 * k + 11 * i + 5 * j) % 120; });
  // Each back step undoes its step only if it gets the size in between. For example, padding 6 x 5
  // slices by 3 rows and 5 columns gives 9 x 10.
  const struct {
    int rows, columns;  // size of the slices between the two steps
    Arguments step, back;
  } cases[] = {
      {4, 5, {"-O", "xzy"}, {"-O", "xzy"}},  {6, 5, {"-F", "0"}, {"-F", "0"}},
      {6, 5, {"-F", "1"}, {"-F", "1"}},      {6, 5, {"-F", "2"}, {"-F", "2"}},
      {6, 5, {"-S", "H,3"}, {"-S", "H,-3"}}, {6, 5, {"-S", "V,-2"}, {"-S", "V,2"}},
      {9, 10, {"-p", "3,5"}, {"-c", "3,5"}}, {5, 4, {"-O", "y-zx"}, {"-O", "-xyz"}},
  };
  for (const auto &c : cases) {
    writeFile("first", input);
    writeFile("second", input);
    calculate<T>(6, 5, c.step);
    // The result of the first step becomes the input of the second. It is copied as bytes,
    // whatever the voxel type.
    writeText("first", readText("out"));
    calculate<T>(c.rows, c.columns, c.back);
    EXPECT_EQ(readFile<T>("out"), input) << c.step[0] << c.step[1];
  }
}

// Results outside the voxel type keep their low bits. Fractions are cut off first.
TEST(CalculatorBuilds, DifferInTheirArithmetic) {
  WorkingFolder folder;
  // The type of expected may differ from the voxel type, because it decides how "out" is read.
  const auto expect = [](auto first, auto second, const Arguments &options, auto expected) {
    using T = decltype(first);
    writeFile<T>("first", {first});
    writeFile<T>("second", {second});
    EXPECT_EQ(calculate<T>(1, 1, options).status, 0);
    EXPECT_EQ(readFile<decltype(expected)>("out"), std::vector{expected}) << options[0];
  };
  using Byte = unsigned char;
  expect(Byte(255), Byte(0), {"-i"}, Byte(0));
  // The factor is 75 divided by the option: 75 / 150 halves 255 to 127.5, which is cut to 127.
  expect(Byte(255), Byte(0), {"-Z", "150"}, Byte(127));
  // 75 / 25 = 3 gives 300, and 300 - 256 = 44.
  expect(Byte(100), Byte(0), {"-Z", "25"}, Byte(44));
  expect(Byte(0), Byte(1), {"-M", "0,300"}, Byte(44));
  // Shorts are subtracted from 32767. 32767 + 32768 = 65535, whose low 16 bits read as -1.
  expect(short(-32768), short(0), {"-i"}, short(-1));
  expect(short(-3), short(2), {"-A"}, short(0));
  // Just below 2^32, floats are 256 apart. A result about 100 below it rounds up to 2^32, and one
  // about 200 below it, as in the next line, rounds to 2^32 - 256.
  expect(100.0f, 0.0f, {"-i"}, 4294967296.0f);
  expect(200.0f, 0.0f, {"-i"}, 4294967040.0f);
  expect(1e-30f, 1e-30f, {"-A"}, 2e-30f);  // their product underflows to 0, so they are added

  // Two operations write floats whatever the voxel type.
  expect(Byte(10), Byte(40), {"-s", "2"}, -60.0f);
  // -s multiplies the difference by its number, (10 - 40) * 2 = -60 above, but a first voxel of 0
  // stays 0.
  expect(Byte(0), Byte(40), {"-s", "2"}, 0.0f);
  // -d gives the change in percent, divided by its number: 100 * (110 - 100) / 100 / 2 = 5. If the
  // second voxel is 0, the result is 0 instead of a division by 0.
  expect(short(110), short(100), {"-d", "2"}, 5.0f);
  expect(short(110), short(0), {"-d", "2"}, 0.0f);
  expect(1.5f, 1.0f, {"-s", "0.5"}, 0.25f);
}

TEST(CalculatorBuilds, ReadTheBiasFieldAsFloats) {
  WorkingFolder folder;
  writeFile<unsigned char>("first", {200, 101, 100});
  // The field is one value short, and the voxel without a value becomes 0. The others are
  // multiplied: 200 * 1.5 = 300 wraps to 44, and 101 * 0.5 is cut to 50.
  writeFile<float>("second", {1.5, 0.5});
  EXPECT_EQ(calculate<unsigned char>(1, 3, {"-b"}).status, 0);
  EXPECT_EQ(readFile<unsigned char>("out"), (std::vector<unsigned char>{44, 50, 0}));

  // No warning about the voxel type.
  writeFile("first", std::vector<unsigned char>(512, 100));
  std::vector<float> bias(512, 0.9f);
  std::fill(bias.begin() + 110, bias.end(), 0.5f);
  writeFile("second", bias);
  EXPECT_EQ(calculate<unsigned char>(64, 8, {"-b"}).err, "");
}

TEST(CalculatorInput, MaySkipAHeaderAndSwapBytes) {
  WorkingFolder folder;
  // These 8 bytes are two slices of 1 x 2 shorts. The header is what the first file has beyond
  // whole slices, or beyond the slices given by -z: 10 bytes leave 2, and 12 bytes with -z 2 leave
  // 4. If the file is too short, the size is negative and the data is read from the start, with
  // zeros at the end.
  writeFile<short>("second", {0, 0, 0, 0});
  const struct {
    std::vector<short> file;
    Arguments options;
    int status;
    const char *out;
    // Bytes are swapped after the header is skipped: 256 is 0x0100 and becomes 1, and 2 becomes
    // 0x0200 = 512.
    std::vector<short> expected;
  } cases[] = {
      {{9, 1, 2, 3, 4},
       {"-f", "1"},
       0,
       "Input Image has header in it with size of 2\n",
       {1, 2, 3, 4}},
      {{1, 2, 3, 4, 5, 6},
       {"-z", "2", "-f", "1"},
       0,
       "Input Image has header in it with size of 4\n",
       {3, 4, 5, 6}},
      {{1, 2, 3, 4}, {"-z", "1", "-f", "1"}, 0, "", {1, 2}},
      {{1, 2},
       {"-z", "2", "-f", "1"},
       0,
       "Input Image has header in it with size of -4\n",
       {1, 2, 0, 0}},
      {{9, 256, 2},
       {"-E", "0", "-f", "1"},
       0,
       "Input Image has header in it with size of 2\n",
       {1, 512}},
      {{1, 2},
       {"-z", "2", "-E", "0", "-f", "1"},
       255,
       "Input Image has header in it with size of -4\n",
       {}},
  };
  for (const auto &c : cases) {
    writeFile("first", c.file);
    // The output of an earlier case would hide that a failing case writes none.
    std::filesystem::remove("out");
    const Outcome outcome = calculate<short>(1, 2, c.options);
    EXPECT_EQ(outcome.status, c.status);
    EXPECT_EQ(outcome.out, c.out);
    if (c.status == 0)
      EXPECT_EQ(readFile<short>("out"), c.expected) << c.out;
    else
      EXPECT_FALSE(exists("out"));
  }
}

TEST(CalculatorInput, SkipsBothHeadersIfTheFilesHaveTheSameLength) {
  WorkingFolder folder;
  // Both files have 6 bytes for slices of 4, so 9 and 99 are skipped as headers. The larger voxels
  // of 1, 2 and 5, 0 remain.
  writeFile<short>("first", {9, 1, 2});
  writeFile<short>("second", {99, 5, 0});
  EXPECT_EQ(calculate<short>(1, 2, {"-a"}).status, 0);
  EXPECT_EQ(readFile<short>("out"), (std::vector<short>{5, 2}));
}

TEST(CalculatorWarnings, NameTheFileOrOption) {
  WorkingFolder folder;
  const struct {
    int bytes;
    Arguments options;
    const char *warning;
  } cases[] = {
      {400 + 352, {"-a"}, ""},  // a NIfTI header
      {400 + 50, {"-z", "2", "-a"}, ""},
      {400 + 50, {"-a"}, "first: the first 50 bytes are skipped as a header; check "},
      {1200, {"-z", "2", "-a"}, "first: the first 400 bytes are skipped as a header; check "},
      {400, {"-T", "5,9,300,-1,256"}, "option -T: 300 is outside the range, so 44 "},
      {400, {"-T", "5,9,0,-1,255"}, ""},
      {400, {"-M", "0,300"}, "option -M: 300 is outside the range, so 44 is used instead\n"},
      {400, {"-C", "1"}, ""},
      {400, {"-P", "1,9"}, "option -P: the volume has 1 slices, but none from 1 to 9\n"},
  };
  for (const auto &c : cases) {
    for (const char *name : {"first", "second"}) writeFile(name, std::vector<char>(c.bytes));
    // 450 bytes are two slices of 10 x 20 and 50 bytes more. The other sizes are meant for slices
    // of 20 x 20, which have 400 bytes.
    const Outcome outcome = calculate<unsigned char>(c.bytes == 450 ? 10 : 20, 20, c.options);
    EXPECT_EQ(outcome.status, 0);
    EXPECT_EQ(outcome.err.substr(0, std::string(c.warning).size()), c.warning);
    // The comparison above looks at the start of the message alone, so an empty warning would
    // match anything. This check makes sure that nothing was printed.
    EXPECT_EQ(outcome.err.empty(), !*c.warning) << outcome.err;
  }
}

TEST(CalculatorBuilds, ComputeExactMeansOfLargeVolumes) {
  WorkingFolder folder;
  for (const char *name : {"first", "second"})
    writeFile(name, std::vector<unsigned char>(512 * 512, 255));
  // The total is 262144 * 255 = 66846720. Above 2^24 = 16777216, a float cannot hold every whole
  // number, so a running total of that type would be rounded.
  EXPECT_EQ(calculate<unsigned char>(512, 512, {"-R", "255"}).out, "255.000000\n");
}

TYPED_TEST(Calculator, PrintsMeasurements) {
  using T = TypeParam;
  writeFile<T>("first", {10, 20, 40, 250});
  writeFile<T>("second", {1, 2, 1, 3});
  // The mean covers the voxels whose second value is 1: (10 + 40) / 2 = 25. No second value is 9,
  // so the next call prints a mean of nothing.
  EXPECT_EQ(calculate<T>(1, 4, {"-R", "1"}).out, "25.000000\n");
  EXPECT_NE(calculate<T>(1, 4, {"-R", "9"}).out.find("nan"), std::string::npos);
  EXPECT_EQ(readFile<T>("out"), (std::vector<T>{10, 20, 40, 250}));
  EXPECT_EQ(calculate<T>(1, 4, {"-0"}).out,
            sizeof(T) == 1 ? "" : " 10.000000 20.000000 40.000000 250.000000fmax = 250.000000\n");
  EXPECT_EQ(calculate<T>(1, 4, {"-l", "10,150,250"}).out, "JUNK 1,JUNK 2,JUNK\n");
  // A number that is not positive makes the program ask for one, so the 4 from the input takes the
  // place of -2.
  EXPECT_EQ(calculate<T>(1, 4, {"-d", "-2", "-v"}, "4").out.find("please input the delta age: "),
            0u);
  EXPECT_EQ(readFile<float>("out")[3], float(247.0 / 3 * 100 / 4));
  EXPECT_EQ(calculate<T>(1, 4, {"-Z", "-1"}, "-75").out, "please input zoom factor: ");
  // The factor is 75 / -75 = -1. As a byte, -10 is stored as 246.
  EXPECT_EQ(readFile<T>("out")[0], T(-10));
}

TYPED_TEST(Calculator, SpreadsOneValueOverAllLevels) {
  using T = TypeParam;
  // The value 100 must be spread over all levels. The other voxels are 0 or above the levels, and
  // must not change.
  const auto input = makeVolume<T>(64, 512, 2, [](int k, int i, int) {
    // A byte cannot hold 300, so in that build the whole second slice is 100.
    return k == 0 ? 0 : i == 0 && sizeof(T) > 1 ? 300 : 100;
  });
  writeFile("first", input);
  writeFile("second", input);
  EXPECT_EQ(calculate<T>(64, 512, {"-Q"}).out, "MAXGRAY = 256\n");
  const auto output = readFile<T>("out");
  // 256 is accepted as a level too, so there are 257 counters.
  std::vector<int> levels(257);
  for (size_t p = 0; p < input.size(); p++)
    if (input[p] == 100) {
      // The value is used as an index in the next line, so a level out of range must end the test
      // first. Floats must also be whole numbers.
      ASSERT_TRUE(output[p] >= 0 && output[p] <= 256 && output[p] == int(output[p]));
      levels[int(output[p])]++;
    } else {
      ASSERT_EQ(output[p], input[p]);
    }
  // About 127 voxels per level.
  for (int level = 1; level < 255; level++) EXPECT_NEAR(levels[level], 127, 70) << level;
}

TYPED_TEST(Calculator, DetectsTheShiftAndTheSliceOrder) {
  using T = TypeParam;
  // Columns 3 and 4 are the darkest in the right half of the middle slice.
  const auto darkColumns = makeVolume<T>(3, 6, 3, [](int k, int, int j) {
    // The left half of the middle slice is darker still, with 10, and in the other slices column 5
    // is the darkest on the right. Looking in the wrong half or slice would therefore find another
    // shift.
    return k != 1 ? 60 - 10 * j : j == 3 || j == 4 ? 20 : j == 5 ? 30 : 10;
  });
  writeFile("first", darkColumns);
  writeFile("second", darkColumns);
  EXPECT_EQ(calculate<T>(3, 6, {"-S", "D"}).out,
            "D direction shifting amount is 0\nthe program will decide the horizontal shifting\n"
            "Calculated horizontal shifting is 3\n");
  const auto shifted = readFile<T>("out");
  // The row 60, 50, 40, 30, 20, 10 moves by 3 columns and wraps around.
  EXPECT_EQ(std::vector<T>(shifted.begin(), shifted.begin() + 6),
            (std::vector<T>{30, 20, 10, 60, 50, 40}));

  // Bright voxels among the first slices reverse the order, but only in the middle third of the
  // rows.
  const int background = sizeof(T) == 4 ? 0 : 10;
  const struct {
    int slices, row, slice;
    const char *out;
  } cases[] = {{40, 2, 3, "1\n"}, {40, 3, 3, "1\n"}, {40, 1, 3, ""},
               {40, 4, 3, ""},    {40, 2, 36, ""},   {9, 2, 3, "1\n"}};
  for (const auto &c : cases) {
    const auto input = makeVolume<T>(6, 10, c.slices, [&](int k, int i, int) {
      // The rows 0 to 5 have their middle third at 2 and 3. With 9 slices, reversing moves the
      // bright row from slice 3 to 8 - 3 = 5, so it can be seen.
      return k == c.slice && i == c.row ? 200 : background;
    });
    writeFile("first", input);
    writeFile("second", input);
    EXPECT_EQ(calculate<T>(6, 10, {"-F", "5"}).out, c.out) << c.row << " " << c.slice;
    // An empty message means that the order was kept, so the output must equal the input, and
    // otherwise it must differ.
    EXPECT_EQ(readFile<T>("out") == input, c.out[0] == 0);
  }
}

TEST(CalculatorSmoothing, PreservesTheTotalOfFloats) {
  WorkingFolder folder;
  const int side = 11;
  auto input = makeVolume<float>(side, side, side, [](int k, int i, int j) {
    return k == 5 && i == 5 && j == 5 ? 1000 : k == 0 ? 7 : 0;
  });
  writeFile("first", input);
  // The -1 excludes slice 0 from smoothing. If it took part, its 121 voxels of 7 would add 847 to
  // the total.
  for (float &voxel : input) voxel = voxel == 7 ? -1 : 0;  // the mask
  writeFile("second", input);
  EXPECT_EQ(
      calculate<float>(side, side, {"-g", "2"}).out,
      "\n\nsmoothing y direction with kwidth=5 ..\n\nsmoothing x direction with kwidth=5..\n\n"
      "smoothing z direction with kwidth=3..");
  const auto output = readFile<float>("out");
  EXPECT_NEAR(std::accumulate(output.begin(), output.end(), 0.0), 1000, 1e-3);
  const auto at = [&](int k, int i, int j) { return output[(k * side + i) * side + j]; };
  // The centre keeps 1000 times the middle weights of the three passes: 0.2716068 * 0.2716068 *
  // 0.37288. The last one is larger because the z pass spreads over 3 slices instead of 5.
  EXPECT_NEAR(at(5, 5, 5), 27.508, 1e-3);
  // Two voxels from the centre, the weight has fallen to half.
  EXPECT_NEAR(at(5, 7, 5) / at(5, 5, 5), 0.1358034 / 0.2716068, 1e-6);
  for (int d = -3; d <= 3; d++) {
    // The result must be symmetric about the centre, and the next line checks that rows and
    // columns are treated alike.
    EXPECT_EQ(at(5 + d, 4, 3), at(5 - d, 6, 7));
    EXPECT_EQ(at(5, 5 + d, 4), at(5, 4, 5 + d));
    // A width of 3 reaches one slice to each side.
    EXPECT_EQ(at(5 + d, 5, 5) > 0, std::abs(d) <= 1);
  }
}

TEST(CalculatorSmoothing, CutsOffFractionsOfIntegersAtEveryStep) {
  WorkingFolder folder;
  const std::vector<unsigned char> input(9 * 9 * 9, 100);
  writeFile("first", input);
  writeFile("second", input);
  calculate<unsigned char>(9, 9, {"-g", "2"});
  const auto output = readFile<unsigned char>("out");
  // Each product is cut off, not just the sum. The first pass gives 27 + 2 * 22 + 2 * 13 = 97, the
  // second 26 + 2 * 22 + 2 * 13 = 96, and the third 35 + 2 * 30 = 95.
  EXPECT_EQ(output[(4 * 9 + 4) * 9 + 4], 95);
  // At the border, the weights that fall outside the volume are lost: the first pass leaves 63.6 of
  // 100, and two more passes follow.
  EXPECT_EQ(output[(4 * 9 + 4) * 9], 58);
  // With the fractions cut off, the passes leave 27 + 22 + 13 = 62, then 16 + 2 * 14 + 2 * 8 = 60,
  // then 22 + 2 * 18 = 58. The last column mirrors the first.
  EXPECT_EQ(output[(4 * 9 + 4) * 9 + 8], 58);
}

TEST(CalculatorErrors, EndTheProgramWithoutOutput) {
  WorkingFolder folder;
  // 4 x 4 x 2 floats are the 128 bytes named in a message below. The NaN matters for the threshold
  // case.
  writeFile<float>("first", std::vector<float>(4 * 4 * 2, NAN));
  writeFile<float>("second", std::vector<float>(4 * 4 * 2, 1));
  const struct {
    Arguments options;
    int status;
    const char *message;
  } cases[] = {
      {{"-x", "0"}, 1, "first: a slice cannot have 0 x 4 voxels"},
      {{"-x", "40"}, 1, "first: has only 128 bytes, less than one slice of 40 x 4 voxels"},
      {{"-T", "5"},
       255,
       "first: contains NaN, which is neither below nor above a threshold\n"
       "Error in parsing threshold,exist"},
      {{"-F", "3"}, 1, "ERROR in flipping"},
      {{"-O", "zx"}, 1, "error passing orientation parameters"},
      {{"-O", "zxq"}, 1, "error passing orientation parameters"},
      {{"-O", "zxx"}, 1, "error passing orientation parameters"},
      {{"-p", "-2,4"}, 1, " padding value must greater than zero!!"},
      {{"-c", "1,-1"}, 1, " cutting value must greater than zero!!"},
      {{"-c", "2,2,2,0"}, 1, " cutting and offset value not matching"},
      {{"-c", "2,2,0,-2"}, 1, "option -c: the window does not fit into slices of 4 x 4 voxels"},
      {{"-c", "4,0"}, 1, "option -c: the window does not fit into slices of 4 x 4 voxels"},
      {{"-P", "-1,2"}, 1, "option -P: '-1,2' is not a valid value"},
      {{"-P", "0,2,0"}, 1, "option -P: '0,2,0' is not a valid value"},
      {{"-Z", "0"}, 1, "option -Z: must be above 0, not 0"},
      {{"-g", "0"}, 1, "option -g: the width cannot be 0.000000 with voxels of 0.937500 mm"},
      {{"-p", "2147483647,2147483647"}, 255, "memory allocation casted error"},
      {{"-E", "0", "-z", "3"}, 255, " Error in dataFormatEndianTypeConversionArray data reading"},
  };
  // For -c 2,2,0,-2 the window has 2 columns and starts at 2 / 2 + 2 = 3, but the last column is
  // 3.
  for (const auto &c : cases) {
    const Outcome outcome = calculate<float>(4, 4, c.options);
    EXPECT_EQ(outcome.status, c.status) << c.options[1];
    EXPECT_EQ(outcome.err, std::string(c.message) + "\n");
    EXPECT_FALSE(exists("out"));
  }

  // Each file is put back after its turn, so that the other one is the only one gone.
  for (const char *missing : {"first", "second"}) {
    std::filesystem::rename(missing, "gone");
    const Outcome outcome = calculate<float>(4, 4, {});
    EXPECT_EQ(outcome.status, 1);
    EXPECT_EQ(outcome.err, std::string(missing) + ": No such file or directory\n");
    std::filesystem::rename("gone", missing);
  }
}

TYPED_TEST(Calculator, ShowsItsUsage) {
  using T = TypeParam;
  writeFile<T>("first", {1});
  writeFile<T>("second", {1});
  const Outcome tooFew = run(program<T>(), {"first", "second"});
  EXPECT_EQ(tooFew.status, 1);
  EXPECT_EQ(tooFew.out.find("USAGE: "), 0u);
  // -Q is listed in the full usage, which is checked below, but not in this one.
  EXPECT_EQ(tooFew.out.find(" -Q "), std::string::npos);
  EXPECT_EQ(calculate<T>(1, 1, {"-q"}).out, tooFew.out);
  EXPECT_EQ(calculate<T>(1, 1, {"-a", "-m"}).status, 1);

  // volume-calc-byte ignores option -1.
  const Outcome full = calculate<T>(1, 1, {"-1", "-a"});
  // The comparison gives 1 for shorts and floats, which stop with the usage, and 0 for bytes,
  // where -a runs normally.
  EXPECT_EQ(full.status, sizeof(T) > 1);
  EXPECT_EQ(full.out.find(" -Q ") != std::string::npos, sizeof(T) > 1);
}
