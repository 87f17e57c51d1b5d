/*
 * Checks warp-inverter in three ways: against a constant field whose inverse is known, by warping
 * a volume there and back, and by comparing runs with different numbers of threads. The tests
 * write raw fields into a working folder, run the program and read the inverse back. Voxels that
 * no vector reaches hold 100000 in the inverse. The field's size comes either from two integers at
 * the start of the file or from -X.
 */
#include <cmath>

#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

namespace {

// Puts the side and the number of slices as two ints before the vectors. The vectors are written
// first and read back as bytes; readText finishes before writeText replaces the file.
void writeSizedField(const std::string &path, int side, int slices,
                     const std::vector<Fvector3d> &vectors) {
  writeFile(path, vectors);
  const int words[] = {side, slices};
  writeText(path,
            std::string(reinterpret_cast<const char *>(words), sizeof words) + readText(path));
}

}  // namespace

TEST(WarpInverter, ReversesAConstantField) {
  WorkingFolder folder;
  writeSizedField("field", 10, 4, std::vector<Fvector3d>(10 * 10 * 4, {3, 0, 0}));
  // The field moves row 0 to row 3, so nothing arrives in rows 0 to 2. With -z 6, the two
  // additional slices contain only the mark; -z 2 does not shorten the inverse below the field's
  // four slices.
  const struct {
    std::vector<std::string> options;
    int slices, firstRow;  // the first row with an inverse
  } cases[] = {
      {{"-h", "1", "-s", "0"}, 4, 3},
      // -X is ignored. Without -s 0, the pieces are smaller and reach one more row.
      {{"-h", "1", "-X", "77"}, 4, 2},
      {{"-h", "1", "-s", "0", "-z", "6"}, 6, 3},
      {{"-h", "1", "-s", "0", "-z", "2"}, 4, 3},
  };
  for (const auto &c : cases) {
    ASSERT_EQ(run("warp-inverter", with({"field", "inverse"}, c.options)).status, 0);
    const auto inverse = readFile<Fvector3d>("inverse");
    ASSERT_EQ(inverse.size(), size_t(10 * 10 * c.slices));
    for (size_t v = 0; v < inverse.size(); v++) {
      // For example, v = 237 is slice 2, row 3, column 7.
      const int row = v / 10 % 10, slice = v / 100;
      const bool reached = row >= c.firstRow && slice < 4;
      EXPECT_NEAR(inverse[v].x, reached ? -3 : 100000, 1e-5) << slice << " " << row;
      EXPECT_NEAR(inverse[v].y, reached ? 0 : 100000, 1e-5) << slice << " " << row;
    }
  }
}

// A volume is almost unchanged after warping by a smooth field and then by its inverse.
TEST(WarpInverter, TheInverseUndoesAWarp) {
  WorkingFolder folder;
  constexpr int side = 64, slices = 20;
  // The bell is 1 at slice 10, row 30, column 34, so the field moves voxels by at most 3 rows, 2
  // columns and 1 slice.
  const auto bell = [](int k, int i, int j, float width) {
    return std::exp(-((i - 30) * (i - 30) + (j - 34) * (j - 34) + (k - 10) * (k - 10)) /
                    (2 * width * width));
  };
  const auto blob = makeVolume<float>(side, side, slices,
                                      [&](int k, int i, int j) { return 1000 * bell(k, i, j, 5); });
  writeFile("blob", blob);
  writeFile("field", makeVolume<Fvector3d>(side, side, slices, [&](int k, int i, int j) {
              const float push = bell(k, i, j, 8);
              return Fvector3d{3 * push, -2 * push, push};
            }));
  ASSERT_EQ(run("warp-inverter", {"field", "inverse", "-X", "64"}).status, 0);
  ASSERT_EQ(run("warp-apply-float", {"field", "blob", "there", "-v", "64", "-s", "64"}).status, 0);
  ASSERT_EQ(run("warp-apply-float", {"inverse", "there", "back", "-v", "64", "-s", "64"}).status,
            0);
  const auto there = readFile<float>("there"), back = readFile<float>("back");
  float moved = 0, missed = 0;
  for (size_t v = 0; v < blob.size(); v++) {
    const int row = v / side % side, column = v % side, slice = v / (side * side);
    // Near the border, a warp may need values from outside the volume.
    if (slice < 2 || slice > slices - 3 || row == 0 || column == 0) continue;
    moved = std::max(moved, std::abs(there[v] - blob[v]));
    missed = std::max(missed, std::abs(back[v] - blob[v]));
  }
  // The first limit makes sure that the warp has changed the blob at all; otherwise an empty field
  // would pass, too. The second allows an error of 3% of the peak of 1000.
  EXPECT_GT(moved, 300);
  EXPECT_LT(missed, 30);
}

// Each thread computes some slices. Pieces at the border between the slices of two threads
// contribute to both.
TEST(WarpInverter, EveryNumberOfThreadsGivesTheSameInverse) {
  for (const char *pieces : {"0", "1", "2"})
    expectSameForAnyThreads([=] {
      // Displacements of up to 5 slices in a volume of 9 carry many pieces into slices of other
      // threads.
      writeFile("field", makeVolume<Fvector3d>(12, 12, 9, [](int k, int i, int j) {
                  return Fvector3d{std::sin(i + 2.0f * k), std::cos(j * 1.5f),
                                   5 * std::sin(i * 0.9f + j + k)};
                }));
      return run("warp-inverter", {"field", "inverse", "-X", "12", "-s", pieces});
    });
}
