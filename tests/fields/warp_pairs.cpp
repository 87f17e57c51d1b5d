/*
 * Runs warp-pair-chain and warp-pair-swapxy on small fields and checks the combined displacement:
 * the vector of the field applied first, plus the other field sampled where that vector leads. The
 * expected results come from a linear formula, from rotations that add up, from a field and its
 * inverse, and from comparing the two programs with each other. The two take their input fields in
 * opposite order, so swapping arguments changes what is tested. The last test covers exit codes,
 * messages and leftover files when the input or options are unusable.
 */
#include <cmath>

#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

namespace {

// Writes a field file. value(slice, row, column) returns the displacement.
template <class Value>
void writeField(const std::string &path, int rows, int columns, int slices, Value value) {
  writeFile(path, makeVolume<Fvector3d>(rows, columns, slices, value));
}

// A tolerance of 0 demands equal values. `where` only labels a failure.
void expectNear(const Fvector3d &v, const Fvector3d &expected, float tolerance,
                const std::string &where) {
  EXPECT_NEAR(v.x, expected.x, tolerance) << where;
  EXPECT_NEAR(v.y, expected.y, tolerance) << where;
  EXPECT_NEAR(v.z, expected.z, tolerance) << where;
}

std::string place(int slice, int row, int column) {
  return "slice " + std::to_string(slice) + ", row " + std::to_string(row) + ", column " +
         std::to_string(column);
}

}  // namespace

TEST(WarpPairChain, AppliesTheSecondFieldThenTheFirst) {
  WorkingFolder folder;
  const int side = 6, slices = 5;
  // Linear in slice and row, so a sample halfway between voxels can be computed by calling this
  // with fractions.
  const auto first = [](float slice, float row) {
    return Fvector3d{0.1f * row, 0, -0.05f * slice};
  };
  writeField("first", side, side, slices, [&](int k, int i, int) { return first(k, i); });
  writeField("second", side, side, slices, [](int k, int i, int j) {
    // Displacements that cannot be converted to an index must not cause a crash.
    if (k == 1 && i == 1 && j == 1) return Fvector3d{1e30f, NAN, 0};
    return Fvector3d{0.5f, 1, -0.25f};
  });
  const Outcome outcome = run("warp-pair-chain", {"first", "second", "out", "-d", "6,6,5"});
  EXPECT_EQ(outcome.status, 0);
  const auto out = readFile<Fvector3d>("out");
  ASSERT_EQ(out.size(), size_t(side * side * slices));

  const Fvector3d nothing{0, 0, 0};
  // `sample` is what the first field should add to the second one's (0.5, 1, -0.25). Voxel (2, 3,
  // 1) leads to slice 1.75, row 3.5, column 2, which gives x = 0.35 + 0.5 = 0.85. Where a position
  // is in the last row or column, its fractions are dropped: row 5.5 and slice 1.75 are read as
  // row 5 and slice 1. In both at once, or outside, nothing is added.
  const struct {
    int slice, row, column;
    Fvector3d sample;
  } cases[] = {
      {2, 3, 1, first(1.75f, 3.5f)},  // inside: interpolation of a linear field is exact
      {2, 5, 1, first(1, 5)},         // in the last row: no interpolation
      {2, 3, 4, first(1, 3)},         // in the last column
      {2, 5, 4, nothing},             // in the last row and column
      {2, 3, 5, nothing},             // outside
      {0, 3, 1, nothing},             // below slice 0
  };
  for (const auto &c : cases)
    expectNear(out[(c.slice * side + c.row) * side + c.column],
               {c.sample.x + 0.5f, c.sample.y + 1, c.sample.z - 0.25f}, 1e-6f,
               place(c.slice, c.row, c.column));
  // Only x is compared, because y is NAN, which is not equal even to itself.
  EXPECT_EQ(out[(1 * side + 1) * side + 1].x, 1e30f);
}

TEST(WarpPairChain, SixRotationsByFiveDegreesMakeThirty) {
  WorkingFolder folder;
  const int side = 33;
  const float centre = 16;
  // The displacement is the rotated position minus the position itself, both relative to the
  // centre. It is linear in row and column, so interpolation adds no error beyond rounding.
  const auto rotation = [=](double degrees) {
    return [=](int, int i, int j) {
      const double angle = degrees * M_PI / 180, x = i - centre, y = j - centre;
      return Fvector3d{float(x * cos(angle) - y * sin(angle) - x),
                       float(x * sin(angle) + y * cos(angle) - y), 0};
    };
  };
  writeField("step", side, side, 3, rotation(5));
  // A rotation by 0 degrees is a field of zeros, the starting point for the sum.
  writeField("sum", side, side, 3, rotation(0));
  // "sum" is both the second input and the output, so each run adds 5 degrees to the result of the
  // one before. This needs a program that has read its inputs before it overwrites the file.
  for (int i = 0; i < 6; i++)
    ASSERT_EQ(run("warp-pair-chain", {"step", "sum", "sum", "-d", "33,33,3"}).status, 0);
  const auto sum = readFile<Fvector3d>("sum");
  const auto expected = rotation(30);
  // Rotation keeps the distance from the centre, so positions closer than 16 voxels never leave
  // the grid. The corners do, and are left out. The slice is the middle one of three, as the last
  // slice has no next one to interpolate with.
  for (int i = 0; i < side; i++)
    for (int j = 0; j < side; j++)
      if (std::hypot(i - centre, j - centre) < centre)
        expectNear(sum[(side + i) * side + j], expected(1, i, j), 1e-4f, place(1, i, j));
}

TEST(WarpPairChain, AFieldAndItsInverseCancelOut) {
  WorkingFolder folder;
  const int side = 24, slices = 12;
  const auto wave = [](int k, int i, int j) {
    return Fvector3d{1.5f * sinf(0.2f * j), cosf(0.15f * i), 0.5f * sinf(0.2f * k)};
  };
  writeField("field", side, side, slices, wave);
  ASSERT_EQ(run("warp-inverter", {"field", "inverse", "-X", "24"}).status, 0);
  // At each voxel the field is applied first, and then the inverse at the place where it leads.
  // The sum should be close to zero.
  ASSERT_EQ(run("warp-pair-chain", {"inverse", "field", "out", "-d", "24,24,12"}).status, 0);
  const auto out = readFile<Fvector3d>("out");
  // The field moves at most 1.5 rows, 1 column and 0.5 slices. The margins are wider, so the
  // samples compared here stay away from the border.
  for (int k = 3; k < slices - 3; k++)
    for (int i = 4; i < side - 4; i++)
      for (int j = 4; j < side - 4; j++)
        expectNear(out[(k * side + i) * side + j], {0, 0, 0}, 0.1f, place(k, i, j));
}

TEST(WarpPairSwapxy, ExpectsTheFieldsInReverseOrder) {
  WorkingFolder folder;
  const int side = 8, slices = 6;
  writeField("a", side, side, slices, [](int k, int i, int j) {
    return Fvector3d{sinf(i + 2.f * j), cosf(k + 1.f * j), 0.5f * sinf(i + k)};
  });
  // No component is negative, so positions can only leave the grid at its far end. They are all
  // multiples of 1/8, which a float holds exactly, so the two programs can be compared without a
  // tolerance.
  writeField("b", side, side, slices, [](int k, int i, int j) {
    return Fvector3d{0.25f * (j % 3), 0.125f * (i % 5), 0.5f * (k % 2)};
  });
  ASSERT_EQ(run("warp-pair-chain", {"a", "b", "chained", "-d", "8,8,6"}).status, 0);
  // Here b, the field applied first, is the first argument; for warp-pair-chain it was the second.
  const Outcome outcome = run("warp-pair-swapxy", {"b", "a", "combined", "-d", "8,8,6", "-S"});
  EXPECT_EQ(outcome.out.substr(0, outcome.out.find("max")),
            "switch X<->Y is ON\nswitch X<->Y is ON\nswitching X<->Y\n");
  const auto chained = readFile<Fvector3d>("chained"), combined = readFile<Fvector3d>("combined");
  const auto b = readFile<Fvector3d>("b");
  ASSERT_EQ(combined.size(), b.size());
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < side; i++)
      for (int j = 0; j < side; j++) {
        const size_t p = (k * side + i) * side + j;
        // If the first field leads to or beyond the last row, column or slice, warp-pair-swapxy
        // ignores the second one.
        const bool interior =
            i + b[p].x < side - 1 && j + b[p].y < side - 1 && k + b[p].z < slices - 1;
        expectNear(combined[p], interior ? chained[p] : b[p], 0, place(k, i, j));
      }
}

TEST(WarpPairSwapxy, GridsMayDiffer) {
  WorkingFolder folder;
  // Slices are not square, to test that X is the number of columns.
  writeFile("zero", std::vector<Fvector3d>(8 * 7 * 6));
  // Three rows of four columns, while the option -e below gives the columns first: 4,3,3.
  writeField("small", 3, 4, 3, [](int, int, int) { return Fvector3d{1, 2, 3}; });
  ASSERT_EQ(run("warp-pair-swapxy", {"zero", "small", "out", "-e", "4,3,3", "-d", "8,7,6"}).status,
            0);
  const auto out = readFile<Fvector3d>("out");
  ASSERT_EQ(out.size(), 8u * 7 * 6);
  for (int k = 0; k < 6; k++)
    for (int i = 0; i < 7; i++)
      for (int j = 0; j < 8; j++) {
        // The first field is zero, so each voxel samples the small field at its own index. The
        // last slice, row and column of that field do not count: of 3 slices, 3 rows and 4
        // columns, 2, 2 and 3 remain.
        const bool inside = k < 2 && i < 2 && j < 3;
        expectNear(out[(k * 7 + i) * 8 + j], inside ? Fvector3d{1, 2, 3} : Fvector3d{0, 0, 0}, 0,
                   place(k, i, j));
      }

  // A single size applies to both fields. Fields of one slice are read with two floats per voxel,
  // but written with three.
  writeFile<float>("flat", {1, 2, 3, 4});
  // The same floats after a four-byte header that holds the size 2. Both files must give the same
  // result.
  writeText("sized", std::string("\2\0\0\0", 4) + readText("flat"));
  for (const char *name : {"flat", "sized"}) {
    ASSERT_EQ(run("warp-pair-swapxy", {name, name, "out", "-e", "2,1,1"}).status, 0);
    // With one row and one slice, each voxel is in the last ones, so the second field is ignored.
    // The output is the first field with a 0 added to each vector.
    EXPECT_EQ(readFile<float>("out"), (std::vector<float>{1, 2, 0, 3, 4, 0}));
  }
}

TEST(WarpPairs, RefuseUnusableFilesAndOptions) {
  WorkingFolder folder;
  // An empty file can be opened but holds no vectors, so the cases below fail for other reasons
  // than a missing input.
  writeText("short", "");
  // `out` is the start of the standard output, and `err` a part of the error output. /dev/full can
  // be opened, but writing to it fails, which tests an error that only shows up after the
  // computation.
  const struct {
    const char *program;
    std::vector<std::string> arguments;
    const char *out, *err;
  } cases[] = {
      {"warp-pair-chain", {"short", "short"}, "This program composites", ""},
      {"warp-pair-chain", {"short", "short", "out"}, "This program composites", ""},
      {"warp-pair-chain",
       {"short", "short", "out", "-d", "4,4"},
       "This program composites",
       "option -d: 4,4 is not the size of a field\n"},
      {"warp-pair-chain",
       {"short", "short", "out", "-d", "4,3,2"},
       "This program composites",
       "option -d: slices must be square, not 4 x 3\n"},
      {"warp-pair-chain",
       {"short", "missing", "out", "-d", "4,4,3"},
       "begin program\ninput1: short\n",
       "missing: No such file or directory\n"},
      {"warp-pair-chain",
       {"short", "short", "no/out", "-d", "4,4,3"},
       "begin program\n",
       "no/out: No such file or directory\n"},
      {"warp-pair-swapxy",
       {"short", "short", "out", "-d", "4,4"},
       "This program synthesizes",
       "option -d: 4,4 is not the size of a field\n"},
      {"warp-pair-swapxy",
       {"missing", "short", "out", "-d", "4,4,3"},
       "file open error in read_deformationfield\n",
       "missing: No such file or directory\n"},
      {"warp-pair-swapxy",
       {"short", "short", "no/out", "-d", "4,4,3"},
       "file open failed in write_deformationfield()\n",
       "no/out: No such file or directory\n"},
      {"warp-pair-swapxy",
       {"short", "short", "/dev/full", "-d", "4,4,3"},
       "",
       "/dev/full: No space left on device\n"},
  };
  for (const auto &c : cases) {
    const Outcome outcome = run(c.program, c.arguments);
    EXPECT_EQ(outcome.status, 1) << c.arguments.back();
    // Searching backwards from position 0 can only match at the start.
    EXPECT_EQ(outcome.out.rfind(c.out, 0), 0u) << outcome.out;
    // A warning about the short file may come first.
    EXPECT_NE(outcome.err.find(c.err), std::string::npos) << outcome.err;
    // An empty `err` would be found in any text, so this line is what demands that there are no
    // error messages in those cases.
    EXPECT_EQ(outcome.err.empty(), std::string(c.err).empty()) << outcome.err;
    EXPECT_FALSE(exists("out"));
  }
  // These are 2.16e14 vectors of 12 bytes, about 2.6e15 bytes, more than can be allocated. The
  // program has to report this and exit with 1, not crash.
  const Outcome noMemory =
      run("warp-pair-swapxy", {"short", "short", "out", "-d", "60000,60000,60000"});
  EXPECT_EQ(noMemory.status, 1);
  EXPECT_EQ(noMemory.out, "Error : Could not allocate memory: new_deformationfield");

  // Missing vectors are 0, and unknown options are skipped.
  const Outcome outcome = run("warp-pair-chain", {"short", "short", "out", "-q", "-d", "4,4,3"});
  EXPECT_EQ(outcome.status, 0);
  EXPECT_EQ(outcome.out,
            "option error\nbegin program\ninput1: short\ninput2: short\noutput: out\n"
            "deformation size: 4, 4, 3\nReading deformation 1...\nReading deformation 2...\n"
            "Compositing deformations...\nmax df = 0.000000\n-DONE-\n");
  // 4 * 4 * 3 vectors of 12 bytes are 576 bytes, and a float 0 consists of zero bytes.
  EXPECT_EQ(readText("out"), std::string(576, '\0'));
}
