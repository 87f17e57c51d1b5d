/*
 * Runs the warp-apply programs on a volume whose values are a linear function of position, and
 * compares the output with that function evaluated at the displaced position. A template repeats
 * the same shifts for four voxel types, with and without interpolation. A separate test uses a
 * field smaller than the image, where voxels without a vector have to keep their values.
 */
#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

namespace {

constexpr int side = 8, slices = 6;

// A linear volume, for which interpolation is exact.
float ramp(float slice, float row, float column) {
  // At most 28 + 14 + 40 = 82, so the plain ramp fits in a byte.
  return 4 * row + 2 * column + 8 * slice;
}

void writeShift(const Fvector3d &shift) {
  writeFile("field",
            makeVolume<Fvector3d>(side, side, slices, [&](int, int, int) { return shift; }));
}

bool between(float coordinate, float low, float high) {
  return coordinate >= low && coordinate < high;
}

template <class T>
void shiftsARamp(const std::string &program, float offset) {
  WorkingFolder folder;
  const auto value = [&](float k, float i, float j) { return ramp(k, i, j) + offset; };
  writeFile("image", makeVolume<T>(side, side, slices, value));
  const struct {
    // Halves go up, not to the even number: 0.5 becomes 1 and 2.5 becomes 3.
    Fvector3d shift, nearest;  // `nearest`: the shift with -I
  } cases[] = {
      {{1, 0, 0}, {1, 0, 0}},
      {{0, -2, 1}, {0, -2, 1}},
      {{0.5, 0.25, 0}, {1, 0, 0}},
      {{1.25, 2.5, 1.5}, {1, 3, 2}},
  };
  for (const auto &c : cases)
    for (const bool interpolate : {true, false}) {
      writeShift(c.shift);
      std::vector<std::string> arguments = {"field", "image", "out", "-v", "8", "-s", "8"};
      if (!interpolate) arguments.push_back("-I");
      ASSERT_EQ(run(program, arguments).status, 0);
      const auto out = readFile<T>("out");
      ASSERT_EQ(out.size(), size_t(side * side * slices));
      const Fvector3d &shift = interpolate ? c.shift : c.nearest;
      // Advanced in the loop header, so that `continue` does not put it out of step.
      size_t voxel = 0;
      for (int k = 0; k < slices; k++)
        for (int i = 0; i < side; i++)
          for (int j = 0; j < side; j++, voxel++) {
            // The last row, column and slice follow special rules.
            if (i == side - 1 || j == side - 1 || k == slices - 1) continue;
            const float x = i + shift.x, y = j + shift.y, z = k + shift.z;
            // Inside means that the next row, column and slice exist too. Positions that are
            // neither inside nor outside are not checked: row 6 shifted by 1 gives x = 7, which is
            // in the volume but has no next row.
            const bool inside =
                between(x, 0, side - 1) && between(y, 0, side - 1) && between(z, 0, slices - 1);
            const bool outside =
                !between(x, 0, side) || !between(y, -1, side) || !between(z, 0, slices);
            if (inside || outside) {
              // The conversion to T drops the fraction: for short, -1000 + 2.5 = -997.5 becomes
              // -997.
              EXPECT_EQ(out[voxel], inside ? T(value(z, x, y)) : T(0))
                  << program << " " << k << " " << i << " " << j;
            }
          }
    }
}

}  // namespace

// The offsets need the range of each type: -1000 needs a sign, 100000 is too large for a short,
// and 0.5 is lost in an integer.
TEST(WarpApply, ShiftsEveryVoxelType) {
  shiftsARamp<unsigned char>("warp-apply-byte", 0);
  shiftsARamp<short>("warp-apply-short", -1000);
  shiftsARamp<int>("warp-apply-int", 100000);
  shiftsARamp<float>("warp-apply-float", 0.5);
}

TEST(WarpApply, ASmallFieldOnlyMovesTheVoxelsThatItCovers) {
  WorkingFolder folder;
  writeFile("image", makeVolume<unsigned char>(side, side, slices, ramp));
  writeFile("field", makeVolume<Fvector3d>(4, 4, 3, [](int, int, int) {
              return Fvector3d{1, 0, 0};
            }));
  const Outcome outcome =
      run("warp-apply-byte", {"field", "image", "out", "-v", "4", "-s", "8", "-I"});
  EXPECT_EQ(outcome.out,
            "No head in vector field file!\n\n\n^^^^  Original object image input!\n"
            "image size: image_size=8  z_size=6\ngiven: Last_image_size=4 Last_z_size=3\n"
            "vector field size: image_size=4  z_size=3\nINTERPOLATE=0\n");
  EXPECT_EQ(outcome.err,
            "field: has 3 slices of 4 x 4 vectors, but the volume has 6 of 8 x 8; voxels without a "
            "vector are not moved\n");
  EXPECT_EQ(readFile<unsigned char>("out"),
            makeVolume<unsigned char>(side, side, slices, [](int k, int i, int j) {
              // Counts in how many directions the voxel is the last one of the field. With one it
              // still moves; with two or three it stays, such as slice 0, row 3, column 3.
              const int last = (i == 3) + (j == 3) + (k == 2);
              const bool moved = i < 4 && j < 4 && k < 3 && last < 2;
              return ramp(k, moved ? i + 1 : i, j);
            }));

  // Voxels with two last indices are not moved either.
  writeFile("field", std::vector<Fvector3d>(side * side * slices, {1, 0, 0}));
  ASSERT_EQ(run("warp-apply-byte", {"field", "image", "out", "-v", "8", "-s", "8", "-I"}).status,
            0);
  const auto out = readFile<unsigned char>("out");
  EXPECT_EQ(out[(5 * side + 7) * side + 3], ramp(5, 7, 3));
  // The ramp is 40 + 12 + 14 = 66 here. A moved voxel would have the 70 of row 4.
  EXPECT_EQ(out[(5 * side + 3) * side + 7], ramp(5, 3, 7));
}
