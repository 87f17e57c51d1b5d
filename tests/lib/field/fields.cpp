#include <cmath>

#include "lib/field/field_files.h"
#include "lib/field/pieces.h"
#include "lib/volume/trilinear.h"
#include "tests/support/support.h"

namespace {

// A linear volume, so that interpolation is exact. Its slopes are powers of two, so that nothing is
// rounded.
template <class T>
Volume<T> ramp(int rows, int columns, int slices) {
  Volume<T> v(rows, columns, slices);
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < rows; i++)
      for (int j = 0; j < columns; j++) v[k][i][j] = T(16 * i + 8 * j + 4 * k);
  return v;
}

Volume<Fvector3d> rampField(int side, int slices) {
  Volume<Fvector3d> field(side, side, slices);
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < side; i++)
      for (int j = 0; j < side; j++) field[k][i][j] = {i * 0.25f, j * 0.5f, -k * 0.125f};
  return field;
}

}  // namespace

TEST(Trilinear, InterpolatesInsideAndNearTheBorder) {
  const auto bytes = ramp<unsigned char>(5, 6, 4);
  const struct {
    float row, column, slice;
    int value, nearest;
  } cases[] = {
      {1.5, 2.25, 1.5, 48, 56},  // 24 + 18 + 6
      {4, 2, 1, 84, 84},         // on the last row: that voxel's own value, not interpolated
      {4.75, 2.5, 1.5, 84, 0},   // beyond the last row: still the value of voxel (4, 2, 1)
      {4, 5, 1, 0, 108},         // on the last row and the last column: 0
      {-0.5, 0, 0, 0, 0},        // extrapolated below the type's range
      {-0.25, 2, 1, 16, 20},     // extrapolated
      {-1, 2, 1, 0, 20},         // outside; the nearest voxel is still used down to -1.5
      {-1.75, 2, 1, 0, 0},       //
      {NAN, 2, 1, 0, 0},         //
      {1, 100000, 1, 0, 0},      //
      {1, 2, -INFINITY, 0, 0},   //
  };
  for (const auto &c : cases) {
    EXPECT_EQ(InterpolatedIntensity(bytes, c.row, c.column, c.slice), c.value) << c.row;
    EXPECT_EQ(NearestIntensity(bytes, c.row, c.column, c.slice), c.nearest) << c.row;
  }

  // Some programs change these rules.
  const CellRules noExtrapolation = {false, false}, everyLastPlane = {true, true},
                  noLastPlane = {true, false, false};
  EXPECT_EQ(InterpolatedIntensity(bytes, -0.25f, 2, 1, noExtrapolation), 0);
  EXPECT_EQ(InterpolatedIntensity(bytes, 0, 2, 1, noExtrapolation), 20);
  EXPECT_EQ(InterpolatedIntensity(bytes, 4, 5, 1, everyLastPlane), 108);
  EXPECT_EQ(InterpolatedIntensity(bytes, 4.5f, 5.5f, 3.5f, everyLastPlane), 116);
  EXPECT_EQ(InterpolatedIntensity(bytes, 5, 5, 1, everyLastPlane), 0);
  EXPECT_EQ(InterpolatedIntensity(bytes, 4, 2, 1, noLastPlane), 0);

  // Values are limited to the range of the type. On a voxel, large integers are not rounded.
  Volume<int> ints(2, 2, 2);
  ints[0][0][0] = 123456789;
  EXPECT_EQ(InterpolatedIntensity(ints, 0, 0, 0), 123456789);
  Volume<short> shorts(2, 2, 2);
  shorts[0][0][0] = -30000;
  EXPECT_EQ(InterpolatedIntensity(shorts, -0.5, 0, 0), -32768);
  EXPECT_EQ(InterpolatedIntensity(shorts, 0.75f, 0, 0), -7500);
}

TEST(Trilinear, KeepsLabelsInUniformAreas) {
  Volume<unsigned char> labels(2, 2, 2);
  for (const int label : {1, 150, 250}) {
    std::fill(labels.begin(), labels.end(), label);
    for (int n = 0; n < 97 * 97; n++) {
      const float row = n % 97 / 97.0f, column = n / 97 / 97.0f, slice = n % 89 / 89.0f;
      ASSERT_EQ(InterpolatedIntensity(labels, row, column, slice), label);
    }
  }
}

TEST(Trilinear, LeavesDisplacementsOutsideUnchanged) {
  const auto field = rampField(5, 4);
  Fvector3d v = {7, 8, 9};
  EXPECT_FALSE(InterpolatedDisplacement(v, field, 4, 4, 1));
  EXPECT_EQ(v.x, 7);
  EXPECT_TRUE(InterpolatedDisplacement(v, field, -0.5, 1.5, 2.5));
  EXPECT_EQ(v.x, -0.125f);
  EXPECT_EQ(v.y, 0.75f);
  EXPECT_EQ(v.z, -0.3125f);
}

TEST(Fields, AreTransferredToAFinerGridAndClamped) {
  const auto old = rampField(8, 6);
  Volume<Fvector3d> field(16, 16, 12);
  for (Fvector3d &v : field) v = {-1, -1, -1};
  carryField(old, 0.5f, 2, field);
  const struct {
    int slice, row, column;
    Fvector3d v;
  } cases[] = {
      {4, 2, 3, {0.5, 1.5, -0.5}},  // between two old columns
      {4, 15, 3, {3.5, 1, -0.5}},   // on the last old row: no interpolation
      {4, 15, 15, {-1, -1, -1}},    // on the last old row and column: unchanged
  };
  for (const auto &c : cases) {
    const Fvector3d &v = field[c.slice][c.row][c.column];
    EXPECT_EQ(v.x, c.v.x) << c.row;
    EXPECT_EQ(v.y, c.v.y) << c.row;
    EXPECT_EQ(v.z, c.v.z) << c.row;
  }

  field[0][0][0] = {-3, -0.5, -7};
  field[10][10][10] = {20, 4.5, 0.5};
  clampToVolume(field);
  EXPECT_EQ(field[0][0][0].x, 0);
  EXPECT_EQ(field[10][10][10].x, 5);
  EXPECT_EQ(field[10][10][10].y, 4.5f);
  EXPECT_EQ(field[10][10][10].z, 0.5f);
}

TEST(Fields, SizedFilesRoundTripAndBrokenOnesAreRefused) {
  WorkingFolder folder;
  WriteDeformationField("field", rampField(4, 3));
  EXPECT_EQ(readText("field").size(), 8u + 12 * 4 * 4 * 3);
  const auto back = ReadSizedField("field");
  EXPECT_EQ(back.slices(), 3);
  EXPECT_EQ(back[2][3][1].z, -0.25f);

  // A sized file is also recognised if a bare one is expected.
  EXPECT_EQ(ReadField("field", 4)[2][3][1].z, -0.25f);
  EXPECT_EQ(ReadField("field", 4, 2)[1][3][1].z, back[1][3][1].z);
  EXPECT_EQ(runHere([] { ReadField("field", 4, 2); }).err,
            "field: only the first 392 of 584 bytes are used; check sizes and voxel types\n");
  EXPECT_EQ(runHere([] { ReadField("field", 8); }).err,
            "field: the field's slices have 4 x 4 vectors, not 8 x 8\n");
  EXPECT_EQ(runHere([] { ReadOblongField("field", 4, 8); }).err,
            "field: the field's slices have 4 x 4 vectors, not 4 x 8\n");

  // If the first two numbers don't agree with the length of the file, it is a bare field.
  const struct {
    int side, slices;
    size_t words;
  } bare[] = {{2, 2, 2 + 3 * 9}, {2, 3, 2 + 3 * 8}, {1, 1, 3 * 2}};
  for (const auto &c : bare) {
    std::vector<int> words(c.words);
    words[0] = c.side;
    words[1] = c.slices;
    writeFile("field", words);
    EXPECT_NE(ReadField("field", c.side)[0][0][0].x, 0) << c.side << " " << c.slices;
  }
  EXPECT_EQ(runHere([] { ReadField("field", 2, slicesByLength, true); }).err,
            "field: does not start with its size; leave out -h\n");
  // Read as the sizes in a header, the first numbers of these bare fields would mean 0 bytes.
  for (const float first : {0, 1}) {
    writeFile<Fvector3d>("field", {{first, 1, 1}, {}, {}, {}});
    EXPECT_EQ(ReadField("field", 2)[0][0][0].y, 1);
  }

  const struct {
    std::vector<int> words;
    const char *message;
  } cases[] = {
      {{4}, "field: the file is too short\n"},
      {{4, 0, 0},
       "field: the file starts with an impossible field size, 4 x 4 x 0. If it is a bare field "
       "file, add its size with warp-header-prepend\n"},
      {{1, 2, 0, 0, 0},
       "field: the file starts with the field size 1 x 1 x 2, but is too short for it\n"},
      {{1 << 30, 1 << 30, 0},
       "field: the file starts with an impossible field size, 1073741824 x 1073741824 x "
       "1073741824. If it is a bare field file, add its size with warp-header-prepend\n"},
  };
  for (const auto &c : cases) {
    writeFile("field", c.words);
    const Outcome outcome = runHere([] { ReadSizedField("field"); });
    EXPECT_EQ(outcome.status, 1);
    EXPECT_EQ(outcome.err, c.message);
  }
}

TEST(Fields, OtherNumbersThanFloatsCauseAWarning) {
  WorkingFolder folder;
  const auto warning = [] { return runHere([] { ReadOblongField("field", 8, 8); }).err; };
  std::vector<double> doubles(8 * 8 * 6, 0.7);
  doubles[0] = 0;  // in most fields, the first voxel does not move
  writeFile("field", doubles);
  EXPECT_EQ(warning(),
            "field: contains impossible displacements; are its numbers 32-bit floats?\n");
  // An inverse field that was resampled to a grid 16 times as fine.
  writeFile("field", std::vector<float>(8 * 8 * 3, 16 * noInverse.x));
  EXPECT_EQ(warning(), "");
}

// Several frames must not be read as one field with many slices.
TEST(Fields, ASequenceIsNotReadAsOneField) {
  WorkingFolder folder;
  Volume<Fvector3d> field = rampField(4, 3);
  const std::string refusal =
      "field: this is a sequence field file with 2 frames. Give the field of a single frame; "
      "registrations with -s 1 or -s 2 also write these, to NAME.t0, NAME.t1 and so on\n";
  const struct {
    std::function<Volume<Fvector3d>()> read;
    std::string message;  // for two frames
  } cases[] = {
      {[] { return ReadSizedField("field"); }, refusal},
      {[] { return ReadField("field", 4); }, refusal},
      {[] { return ReadField("field", 4, slicesByLength, true); }, refusal},
      {[] { return ReadField("field", 4, 4); }, refusal},
      {[] { return ReadField("field", 4, 3); }, refusal},
      {[] { return ReadOblongField("field", 4, 4, 6); }, refusal},
      {[] { return ReadOblongField("field", 4, 4); }, ""},
      {[] { return ReadOblongField("field", 4, 4, 3); }, refusal},
  };
  for (const auto &[read, message] : cases) {
    WriteDeformationField_AsAwhole("field", {&field});
    EXPECT_EQ(read()[2][3][1].z, -0.25f);
    WriteDeformationField_AsAwhole("field", {&field, &field});
    EXPECT_EQ(runHere([&] { read(); }).err, message);
  }
}

// At a voxel that is in both the last row and the last column, for example, the field cannot be
// interpolated.
TEST(Pieces, WithTwoLastIndicesMoveLikeTheOneBefore) {
  Volume<Fvector3d> field(3, 4, 2);
  for (size_t i = 0; i < field.size(); i++) field.data()[i] = {float(i), 0, 0};
  PieceWalk walk(field, 0);
  std::vector<float> moves;
  for (int k = 0; k < 2; k++)
    walk.slice(
        k, [](int, int) { return true; },
        [&](int, int, const Pieces &pieces) { moves.push_back(pieces.x[0]); });
  EXPECT_EQ(moves, (std::vector<float>{0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 10,
                                       12, 13, 14, 14, 16, 17, 18, 18, 18, 18, 18, 18}));
}
