/*
 * Tests the programs that make, combine, print and use affine files, by running them on small
 * inputs and comparing the results with values worked out by hand or with those of a second
 * program. writeAffine and expectAffine share the 96-byte file format. In the expected files,
 * centre 2 is the point to which centre 1 is mapped, while the matrix belongs to the opposite
 * direction: enlarging by 1.25 is stored as 0.8. Coordinates are in the order row, column, slice.
 */
#include <algorithm>
#include <cmath>

#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

namespace {

// The contents of an affine file: the matrix, then the two centres.
using Numbers = std::vector<double>;

// affine-rebase-warp and affine-resample-volume get no path of an affine file as an argument; they
// take the map from this name in the working folder.
const char file[] = "GlobalTransformation.Affine";

// Stores nine doubles and six floats, 72 + 24 = 96 bytes, in the byte order of the machine.
// `numbers` must have at least 15 entries.
void writeAffine(const std::string &path, const Numbers &numbers) {
  std::string bytes(reinterpret_cast<const char *>(numbers.data()), 9 * sizeof(double));
  for (int i = 9; i < 15; i++) {
    const float center = float(numbers[i]);
    bytes.append(reinterpret_cast<const char *>(&center), sizeof center);
  }
  writeText(path, bytes);
}

// The size is asserted before the casts, since the loop reads all 96 bytes. The centres start
// behind the nine doubles, at byte 72.
void expectAffine(const std::string &path, const Numbers &expected, double tolerance,
                  const std::string &about) {
  const std::string bytes = readText(path);
  ASSERT_EQ(bytes.size(), 96u) << about;
  const double *matrix = reinterpret_cast<const double *>(bytes.data());
  const float *centers = reinterpret_cast<const float *>(matrix + 9);
  for (int i = 0; i < 15; i++)
    EXPECT_NEAR(i < 9 ? matrix[i] : centers[i - 9], expected[i], tolerance) << about << " " << i;
}

}  // namespace

TEST(Affine, FlirtMatricesAreConverted) {
  WorkingFolder folder;
  // -r gives the voxel sizes before the map, -R those after it. In the case with thick slices,
  // centre 1 lies at row 128 mm and slice 62 * 2 = 124 mm. The rotation turns this into row -124
  // mm and slice 128 mm, so centre 2 has row -124 and slice 128 / 4 = 32. On the way back, one
  // slice of 4 mm makes 4 rows and one row makes -0.5 slices, which gives the entries 4 and -0.5.
  const struct {
    const char *matrix;
    std::vector<std::string> options;
    Numbers expected;
  } cases[] = {
      {"1 0 0 0  0 1 0 0  0 0 1 0  0 0 0 1",
       {},
       {1, 0, 0, 0, 1, 0, 0, 0, 1, 128, 128, 62, 128, 128, 62}},
      // flirt's first coordinate is the column, ours is the row.
      {"1 0 0 5\n0 1 0 -7\n0 0 1 2\n0 0 0 1\n",
       {"-r", "1,1,1", "-R", "1,1,1"},
       {1, 0, 0, 0, 1, 0, 0, 0, 1, 128, 128, 62, 121, 133, 64}},
      {"1 0 0 0  0 1 0 0  0 0 1 0  0 0 0 1",
       {"-r", "2,2,2", "-R", "1,1,1"},
       {0.5, 0, 0, 0, 0.5, 0, 0, 0, 0.5, 128, 128, 62, 256, 256, 124}},
      // A rotation by 90 degrees.
      {"0 -1 0 0  1 0 0 0  0 0 1 0  0 0 0 1",
       {"-r", "1,1,1", "-R", "1,1,1"},
       {0, -1, 0, 1, 0, 0, 0, 0, 1, 128, 128, 62, 128, -128, 62}},
      // A rotation that exchanges the row and slice axes, with thick slices.
      {"1 0 0 0  0 0 -1 0  0 1 0 0  0 0 0 1",
       {"-r", "1,1,2", "-R", "1,1,4"},
       {0, 0, 4, 0, 1, 0, -0.5, 0, 0, 128, 128, 62, -124, 128, 32}},
      // Missing sizes keep their defaults.
      {"1 0 0 0  0 1 0 0  0 0 1 0  0 0 0 1",
       {"-r", "1.875"},
       {0.5, 0, 0, 0, 1, 0, 0, 0, 1, 128, 128, 62, 256, 128, 62}},
  };
  for (const auto &c : cases) {
    writeText("flirt", c.matrix);
    const Outcome outcome = run("external-affine-convert", with({"flirt", "out"}, c.options));
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    expectAffine("out", c.expected, 1e-4, c.matrix);
  }
}

// The composed map applies A first, then B.
TEST(Affine, FilesAreComposedAndPrinted) {
  WorkingFolder folder;
  // A takes its centre (0, 0, 0) to (3, 2, 1), which is (2, 2, 1) from B's first centre. B's
  // stored 2 halves the row offset on the way forward, so the point ends at (1, 2, 1) + (0, 0, 5)
  // = (1, 2, 6). As the matrices describe the way back, their product is A times B.
  writeAffine("b", {2, 0, 0, 0, 1, 0, 0, 0, 1, 1, 0, 0, 0, 0, 5});
  writeAffine("a", {0, 1, 0, -1, 0, 0, 0, 0, 1, 0, 0, 0, 3, 2, 1});
  ASSERT_EQ(run("affine-chain-compose", {"b", "a", "chain"}).status, 0);
  expectAffine("chain", {0, 1, 0, -2, 0, 0, 0, 0, 1, 0, 0, 0, 1, 2, 6}, 1e-6, "chain");

  // The determinant is 2 * 3 * -4 = -24, but the magnitude is printed without the sign.
  writeAffine("a", {2, 0, 0, 0, 3, 0, 0, 0, -4, 1, 2, 3, 4, 5, 6});
  const Outcome dump = run("affine-file-dump", {"a"});
  EXPECT_EQ(dump.status, 0);
  EXPECT_EQ(dump.out,
            "\n2.000000  0.000000  0.000000  \n0.000000  3.000000  0.000000  \n"
            "0.000000  0.000000  -4.000000  \ncenter1=(1.000000, 2.000000, 3.000000)\n"
            "center2=(4.000000, 5.000000, 6.000000)\nmatrix magnitude=24.000000\n");

  // One byte less and one byte more than the 96 of a valid file. The program still prints a dump,
  // with magnitude 0, so only the status and the messages tell that the file was not read.
  writeText("short", std::string(95, '\0'));
  writeText("long", std::string(97, '\0'));
  for (const char *path : {"missing", "short", "long"}) {
    const Outcome unreadable = run("affine-file-dump", {path});
    EXPECT_EQ(unreadable.status, 1);
    EXPECT_EQ(unreadable.out.substr(0, 17), "cannot open file\n");
    EXPECT_NE(unreadable.out.find("matrix magnitude=0.000000\n"), std::string::npos);
    EXPECT_EQ(unreadable.err.find(path), 0u) << unreadable.err;
  }
}

// If a field without displacements is rebased, it moves a volume in the same way as the affine
// file.
TEST(Affine, RebasedFieldsAgreeWithResampledVolumes) {
  WorkingFolder folder;
  constexpr int side = 32, slices = 12;
  // The values run from 1 to 250, so a 0 in a result can only mean that the voxel was taken from
  // outside the volume.
  writeFile("image", makeVolume<unsigned char>(side, side, slices, [](int k, int i, int j) {
              return 1 + (i * 37 + j * 11 + k * 5) % 250;
            }));
  writeFile("zero", std::vector<Fvector3d>(side * side * slices));
  const Numbers maps[] = {
      {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 2, -3, 1},
      {0.5, 0, 0, 0, 2, 0, 0, 0.25, 1, 16, 16, 6, 15, 16.5, 6},
  };
  for (const Numbers &map : maps) {
    writeAffine(file, map);
    // -I has opposite meanings in the two programs.
    for (const bool forward : {true, false}) {
      const std::vector<std::string> flag = {"-I"}, none = {};
      ASSERT_EQ(
          run("affine-rebase-warp", with({"zero", "rebased", "-v", "32"}, forward ? flag : none))
              .status,
          0);
      ASSERT_EQ(run("warp-apply-byte", {"rebased", "image", "warped", "-v", "32", "-s", "32", "-I"})
                    .status,
                0);
      ASSERT_EQ(run("affine-resample-volume",
                    with({"image", "resampled", "-v", "32"}, forward ? none : flag))
                    .status,
                0);
      const auto warped = readFile<unsigned char>("warped"),
                 resampled = readFile<unsigned char>("resampled");
      ASSERT_EQ(resampled.size(), size_t(side * side * slices));
      int inside = 0;
      for (size_t v = 0; v < warped.size(); v++) {
        // Counts the axes along which the voxel is the last one. Voxel 31 is last only in its row
        // and is compared; voxel 1023, at row 31 and column 31, is last along two axes and is
        // skipped.
        const int last = (v % side == side - 1) + (v / side % side == side - 1) +
                         (v / (side * side) == slices - 1);
        if (last > 1) continue;
        EXPECT_EQ(warped[v], resampled[v]) << forward << " " << v;
        inside += resampled[v] != 0;
      }
      // Without this, two results that are zero nearly everywhere would also agree.
      EXPECT_GT(inside, side * side * slices / 4);
    }
  }
}

TEST(Affine, RebasingByTheIdentityKeepsAField) {
  WorkingFolder folder;
  writeAffine(file, {1, 0, 0, 0, 1, 0, 0, 0, 1, 4, 4, 2, 4, 4, 2});
  const auto field = makeVolume<Fvector3d>(8, 8, 5, [](int k, int i, int j) {
    return Fvector3d{i * 0.25f, -j * 0.5f, float(k)};
  });
  writeFile("bare", field);
  for (const char *mode : {"-H", "-HI"}) {
    ASSERT_EQ(run("affine-rebase-warp", {"bare", "sized", "-v", "8", mode}).status, 0);
    // This run gets no -v, unlike the first, so the size has to come from the header that -H put
    // in front of the field.
    ASSERT_EQ(run("affine-rebase-warp", {"sized", "again"}).status, 0);
    const std::string again = readText("again");
    ASSERT_EQ(again.size(), 8 + field.size() * sizeof(Fvector3d));
    // The header is two little-endian integers, 8 for the side and 5 for the slices. The length is
    // given because the text contains zero bytes.
    EXPECT_EQ(again.substr(0, 8), std::string("\x8\0\0\0\x5\0\0\0", 8));
    writeText("again", again.substr(8));
    const auto rebased = readFile<Fvector3d>("again");
    for (size_t v = 0; v < field.size(); v++) {
      const int last = (v % 8 == 7) + (v / 8 % 8 == 7) + (v / 64 == 4);
      if (last > 1) continue;
      EXPECT_NEAR(rebased[v].x, field[v].x, 1e-5);
      EXPECT_NEAR(rebased[v].y, field[v].y, 1e-5);
      EXPECT_NEAR(rebased[v].z, field[v].z, 1e-5);
    }
  }
}

namespace {

constexpr int fitSide = 24, fitSlices = 16;

// A cube of white matter within a layer of grey matter, centred at row 11, column 12, slice 8.
unsigned char brain(int k, int i, int j) {
  // The largest offset along an axis makes the shapes cubes: offsets up to 3 are white matter, 4
  // and 5 grey matter. The whole brain is 11 voxels wide and lies inside the volume.
  const int distance = std::max({std::abs(k - 8), std::abs(i - 11), std::abs(j - 12)});
  return distance < 4 ? 250 : distance < 6 ? 150 : 0;
}

// Writes the field of the map p -> center + shift + matrix (p - center), where `center` is the
// centre of the brain. The voxels of the middle slice have no inverse: warp-inverter marks them by
// 100000 along each axis, and affine-rebase-warp has rotated these marks by 45 degrees.
void writeLinearField(const float matrix[3][3], const Fvector3d &shift) {
  writeFile("field", makeVolume<Fvector3d>(fitSide, fitSide, fitSlices, [&](int k, int i, int j) {
              if (k == 8) return Fvector3d{0, -141421, 100000};
              const float p[3] = {i - 11.f, j - 12.f, k - 8.f};
              float q[3];
              // A field holds displacements, not positions, so p is subtracted. With the factor
              // 1.25 and a shift of 1, row 15 has p = 4 and gets 5 - 4 + 1 = 2.
              for (int a = 0; a < 3; a++)
                q[a] = matrix[a][0] * p[0] + matrix[a][1] * p[1] + matrix[a][2] * p[2] - p[a];
              return Fvector3d{q[0] + shift.x, q[1] + shift.y, q[2] + shift.z};
            }));
}

}  // namespace

TEST(WarpAffineFit, FindsLinearMaps) {
  WorkingFolder folder;
  writeFile("brain", makeVolume<unsigned char>(fitSide, fitSide, fitSlices, brain));
  const float turn[3][3] = {{0, -1, 0}, {1, 0, 0}, {0, 0, 1}};
  const float enlarge[3][3] = {{1.25, 0, 0}, {0, 1.25, 0}, {0, 0, 1.25}};
  // The expected matrices undo the map, so 1.25 becomes 0.8. -R finds only a rotation and must
  // return the identity for an enlargement, and so must -RA, whereas -r and -A also find the
  // scale.
  const Numbers turnBack = {0, 1, 0, -1, 0, 0, 0, 0, 1}, shrink = {0.8, 0, 0, 0, 0.8, 0, 0, 0, 0.8},
                keep = {1, 0, 0, 0, 1, 0, 0, 0, 1};
  const struct {
    const float (*map)[3];
    const char *option;
    Numbers matrix;
  } cases[] = {
      {turn, "-R", turnBack},  {turn, "-r", turnBack},  {turn, "-A", turnBack},
      {enlarge, "-R", keep},   {enlarge, "-r", shrink}, {enlarge, "-A", shrink},
      {turn, "-Rr", turnBack}, {enlarge, "-RA", keep},
  };
  for (const auto &c : cases) {
    writeLinearField(c.map, {1, -2, 0.5});
    const Outcome outcome = run("warp-affine-fit", {"field", "brain", "out", "-v", "24", c.option});
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    Numbers expected = c.matrix;
    const bool general = std::string(c.option) == "-A";
    // The file of the general fit is centred on the volume, the others on the brain.
    const float from[3] = {general ? 12.f : 11.f, 12, 8};
    float to[3];
    // Only the row of `from` can differ from the brain's centre, so the first column of the map is
    // enough. For -A and the enlargement, the offset 12 - 11 = 1 becomes 1.25, and centre 2 is
    // (13.25, 10, 8.5).
    for (int a = 0; a < 3; a++) to[a] = c.map[a][0] * (from[0] - 11);
    expected.insert(expected.end(),
                    {from[0], from[1], from[2], 11 + to[0] + 1, 12 + to[1] - 2, 8 + to[2] + 0.5});
    expectAffine("out", expected, 2e-5, c.option);
  }
}

TEST(WarpAffineFit, RefusesABrainWithoutTissue) {
  WorkingFolder folder;
  writeFile("field", std::vector<Fvector3d>(fitSide * fitSide * fitSlices));
  writeFile("brain", std::vector<unsigned char>(fitSide * fitSide * fitSlices, 10));
  for (const std::string option : {"-R", "-r", "-A"}) {
    const Outcome outcome = run("warp-affine-fit", {"field", "brain", "out", "-v", "24", option});
    EXPECT_EQ(outcome.status, 1);
    EXPECT_NE(outcome.err.find("brain: no voxels for the fit"), std::string::npos);
    EXPECT_EQ(outcome.err.find("brain: hardly any voxel") == 0, option != "-A");
    EXPECT_FALSE(exists("out"));
  }

  // A single slice has no extent across the slices, so it cannot determine a full 3 x 3 matrix.
  writeFile("slice", std::vector<unsigned char>(fitSide * fitSide, 150));
  writeFile("field", std::vector<Fvector3d>(fitSide * fitSide));
  const Outcome outcome = run("warp-affine-fit", {"field", "slice", "out", "-v", "24", "-A"});
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(outcome.err.find("option -A: for a single slice, add -R or -r\n"), 0u);
}

// Sums over millions of voxels need double precision.
TEST(WarpAffineFit, MeasuresLargeVolumesExactly) {
  WorkingFolder folder;
  // The row indices of the 4194304 voxels add up to 4194304 * 127.5 = 534773760, far above 2^24,
  // beyond which a float cannot hold every integer. The centre is the mean index, (0 + 255) / 2 =
  // 127.5 and (0 + 63) / 2 = 31.5; the second centre adds the shift.
  constexpr int side = 256, slices = 64;
  writeFile("field", std::vector<Fvector3d>(side * side * slices, {1, -2, 0.5}));
  writeFile("brain", std::vector<unsigned char>(side * side * slices, 150));
  for (const char *option : {"-RA", "-rA"}) {
    ASSERT_EQ(run("warp-affine-fit", {"field", "brain", "out", "-v", "256", option}).status, 0);
    expectAffine("out", {1, 0, 0, 0, 1, 0, 0, 0, 1, 127.5, 127.5, 31.5, 128.5, 125.5, 32}, 1e-6,
                 option);
  }
}
