/*
 * Writes small raw volumes into a scratch folder, runs morph-inbetween-frames on them and compares
 * the frames it leaves there with values computed from the same formulas. One test gives it a
 * constant field that carries one volume onto the other, so content must travel. The other gives
 * it a field of zeros, so only the brightness may change.
 */
#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

namespace {

constexpr int side = 12, slices = 9;

// The largest value is 20 + 55 + 77 + 24 = 176, which fits in a byte. The smallest is 20, so
// texture cannot be mistaken for the 0 that fills the empty rows of B.
unsigned char texture(int k, int i, int j) {
  return 20 + 5 * i + 7 * j + 3 * k;
}

std::vector<unsigned char> frame(int i) {
  return readFile<unsigned char>("out.interp" + std::to_string(i));
}

}  // namespace

// B is A, shifted by four rows. In the middle frame, all voxels are shifted by two rows and keep
// their values.
TEST(MorphInbetweenFrames, MovesContentAlongTheField) {
  WorkingFolder folder;
  writeFile("a", makeVolume<unsigned char>(side, side, slices, texture));
  writeFile("b", makeVolume<unsigned char>(side, side, slices, [](int k, int i, int j) {
              return i < 4 ? 0 : texture(k, i - 4, j);
            }));
  writeFile("field", makeVolume<Fvector3d>(side, side, slices, [](int, int, int) {
              return Fvector3d{-4, 0, 0};
            }));
  for (const char *pieces : {"0", "1"}) {
    const Outcome outcome = run("morph-inbetween-frames",
                                {"a", "b", "field", "out", "-s", "12", "-m", "2", "-r", pieces});
    ASSERT_EQ(outcome.status, 0);
    EXPECT_FALSE(exists("out.interp3"));
    for (int n = 0; n <= 2; n++) {
      const auto out = frame(n);
      ASSERT_EQ(out.size(), size_t(side * side * slices));
      // Each frame is checked for the same source rows, 1 to 6. Frame 2 has them in rows 5 to 10.
      for (int k = 0; k < slices - 1; k++)
        for (int i = 2 * n + 1; i < side - 5 + 2 * n; i++)
          for (int j = 0; j < side - 1; j++)
            EXPECT_EQ(out[(k * side + i) * side + j], texture(k, i - 2 * n, j))
                << n << " " << k << " " << i << " " << j;
    }
  }
}

// Also tests a single frame, and more frames than the program computes at once.
TEST(MorphInbetweenFrames, BlendsWithoutMovement) {
  WorkingFolder folder;
  writeFile("a", std::vector<unsigned char>(6 * 6 * 3, 200));
  writeFile("b", std::vector<unsigned char>(6 * 6 * 3, 40));
  writeFile("field", std::vector<Fvector3d>(6 * 6 * 3));
  for (const int last : {0, 32}) {
    ASSERT_EQ(run("morph-inbetween-frames",
                  {"a", "b", "field", "out", "-s", "6", "-m", std::to_string(last)})
                  .status,
              0);
    for (int n = 0; n <= last; n++)
      EXPECT_EQ(frame(n),
                makeVolume<unsigned char>(6, 6, 3,
                                          [&](int k, int i, int j) {
                                            // From 200 to 40 in 32 steps is 5 per frame. The last
                                            // row, column and slice stay 0.
                                            return i == 5 || j == 5 || k == 2 ? 0 : 200 - 5 * n;
                                          }))
          << n;
  }

  ASSERT_EQ(run("morph-inbetween-frames", {"a", "a", "field", "out", "-s", "6", "-m", "23"}).status,
            0);
  // The fractions n / 23 are not exact in binary, so a blend that rounds down could give 199.
  for (int n = 0; n <= 23; n++) EXPECT_EQ(frame(n)[0], 200) << n;
}
