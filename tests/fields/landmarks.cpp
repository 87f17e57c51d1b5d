/*
 * Checks two programs that work with lists of points. landmark-error-check moves points by a field
 * and measures their distances to the targets, and sparse-warp-apply moves single voxels from
 * points to targets. Both lists are raw 32-bit floats, three per point, in the order row, column,
 * slice. The last test gives both programs the same unusable lists and expects both to refuse
 * them.
 */
#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

namespace {

constexpr int side = 12, slices = 8;

size_t voxel(int slice, int row, int column) {
  return (slice * side + row) * side + column;
}

}  // namespace

TEST(Landmarks, TheFieldsErrorIsMeasured) {
  WorkingFolder folder;
  // Every point moves by one row. The first goes to (1.4, 0.2, 0.9), which differs from its target
  // by (3, -4, 0), so the distance is 5. The third differs by (0, -30, 40), so the distance is 50.
  // The mean is (5 + 0 + 50 + 0 + 0) / 5 = 11.
  std::vector<Fvector3d> field(side * side * slices, {1, 0, 0});
  field[voxel(0, 3, 0)] = {100000, 100000, 100000};  // the mark of voxels without an inverse
  writeFile("field", field);
  writeFile<Fvector3d>("points",
                       {{0.4f, 0.2f, 0.9f}, {5, 6, 7.5f}, {9, 9, 2}, {3, 0, 0}, {5, 5, 8}});
  // Errors of 5, 0 and 50 voxels. The fourth point has no inverse and the fifth is outside the
  // field, but the mean is still over five points. The sixth target belongs to no point.
  writeFile<Fvector3d>("targets", {{-1.6f, 4.2f, 0.9f}, {6, 6, 7.5f}, {10, 39, -38}, {}, {}, {}});
  const Outcome outcome =
      run("landmark-error-check", {"field", "points", "targets", "-v", "12", "-O", "error map"});
  EXPECT_EQ(outcome.status, 0);
  const size_t results = outcome.out.find("there are");
  ASSERT_NE(results, std::string::npos);
  EXPECT_EQ(outcome.out.substr(results),
            "there are totoally 5 landmarks!\nposition 0: (0.400000,0.200000,0.900000)\n"
            "num=2 (9,9,2): (0.000000,-30.000000,40.000000) 50.000000\n"
            "position: (9.000000,9.000000,2.000000)\nmax=50.000000\naverage=11.000000\n"
            "max=50.000000\nwrite error image ...\n\n");
  EXPECT_EQ(outcome.err,
            "targets: only the first 5 of 6 points are used, as points has no more\n"
            "points: 2 of 5 landmarks lie outside the field or in voxels without an "
            "inverse. They count as distance 0\n");
  std::vector<unsigned char> map(side * side * slices);
  // The map marks the voxel in which a point starts, with the fractions cut off: (0.4, 0.2, 0.9)
  // belongs to voxel (0, 0, 0). Points without an error or without an inverse leave 0.
  map[voxel(0, 0, 0)] = 127;
  map[voxel(2, 9, 9)] = 255;
  EXPECT_EQ(readFile<unsigned char>("error map"), map);
}

TEST(Landmarks, VoxelsMoveWithTheirPoints) {
  WorkingFolder folder;
  // The values run from 1 to 185, so no voxel of the image can be mistaken for an empty one in the
  // output.
  writeFile("image", makeVolume<unsigned char>(side, side, slices, [](int k, int i, int j) {
              return 1 + k * 20 + i * 3 + j;
            }));
  // The second point moves to the same voxel as the first and overwrites it. The third leaves the
  // image.
  writeFile<Fvector3d>("points", {{1.7f, 2, 3}, {4, 5, 6}, {7, 8, 1}, {2, 2, 2}});
  writeFile<Fvector3d>("targets", {{10.5f, 3.49f, 7}, {11, 3, 6.5f}, {7, 8, -4}, {3, 0, -0.75f}});
  EXPECT_EQ(run("sparse-warp-apply",
                {"points", "targets", "image", "out", "-v", "12", "-f", "sparse field"})
                .err,
            "points: 1 of 4 points start or end outside the volume and are dropped\n");
  std::vector<unsigned char> expected(side * side * slices);
  // Starts are cut off, but ends are rounded by adding 0.5 and cutting off. The second point ends
  // at (11, 3, 6.5), which is row 11, column 3, slice 7. The slice of the fourth, -0.75 + 0.5 =
  // -0.25, becomes 0, so this point stays in the volume.
  expected[voxel(7, 11, 3)] = 1 + 6 * 20 + 4 * 3 + 5;
  expected[voxel(0, 3, 0)] = 1 + 2 * 20 + 2 * 3 + 2;
  EXPECT_EQ(readFile<unsigned char>("out"), expected);
  const auto field = readFile<Fvector3d>("sparse field");
  ASSERT_EQ(field.size(), expected.size());
  // The displacement is measured from the start voxel and not from the exact point: 10.5 - 1 =
  // 9.5. The field also keeps the third point, which is dropped from the image: -4 - 1 = -5.
  EXPECT_EQ(field[voxel(3, 1, 2)].x, 9.5f);
  EXPECT_EQ(field[voxel(1, 7, 8)].z, -5);
  EXPECT_EQ(field[voxel(0, 0, 0)].x, 0);
}

TEST(Landmarks, ListsThatDoNotMatchAreRefused) {
  WorkingFolder folder;
  writeFile("field", std::vector<Fvector3d>(side * side * slices));
  writeFile("image", std::vector<unsigned char>(side * side * slices));
  writeFile("two", std::vector<Fvector3d>(2));
  writeFile("one", std::vector<Fvector3d>(1));
  // These 33 bytes would hold two whole points of 12 bytes, as many as "two" has, so the number of
  // points alone does not reveal the text file.
  writeText("text", "10.5 20 30\n10.5 20 30\n10.5 20 30\n");
  const struct {
    const char *points, *targets, *message;
  } cases[] = {{"two", "one", "This is invalidate file: one\n"},
               {"two", "none", "This is invalidate file: none\n"},
               {"none", "two", "This is invalidate file: none\n"},
               {"two", "text", "text: this is a text file, not a point list\n"},
               {"text", "two", "text: this is a text file, not a point list\n"}};
  for (const auto &c : cases) {
    const Outcome check =
        run("landmark-error-check", {"field", c.points, c.targets, "-v", "12", "-O", "out"});
    const Outcome warp =
        run("sparse-warp-apply", {c.points, c.targets, "image", "out", "-v", "12"});
    for (const Outcome &outcome : {check, warp}) {
      EXPECT_EQ(outcome.status, 1);
      EXPECT_NE((outcome.out + outcome.err).find(c.message), std::string::npos) << outcome.out;
    }
    EXPECT_FALSE(exists("out"));
    // Only if the point list itself is missing does landmark-error-check still print its results,
    // all zero, before it fails.
    EXPECT_EQ(check.out.find("max=0.000000\naverage=0.000000\n") != std::string::npos,
              std::string(c.points) == "none");
  }
  writeText("empty", "");
  EXPECT_EQ(run("landmark-error-check", {"field", "empty", "two", "-v", "12"}).err,
            "empty: contains no points; each one must be three 32-bit floats\n");
}
