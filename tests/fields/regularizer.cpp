#include <cmath>

#include "fields/regularization.h"
#include "lib/field/field_files.h"
#include "lib/numeric/vector_geometry.h"
#include "tests/support/support.h"

namespace {

constexpr int side = 20, slices = 16;

Fvector3d ramp(float k, float i, float j) {
  return {0.125f * i, -0.0625f * j, 0.03125f * (k + i)};
}

void writeRamp() {
  writeFile("field", makeVolume<Fvector3d>(side, side, slices,
                                           [](int k, int i, int j) { return ramp(k, i, j); }));
}

Outcome regularize(const std::vector<std::string> &options) {
  return run("warp-regularizer", with({"field", "labels", "out", "-s", "20"}, options));
}

}  // namespace

// Smoothing does not change a linear field, except that the field is shifted by half a voxel at the
// start. A confidence above 0 moves it back towards the original. Each pass extends the influence
// of the border by one voxel.
TEST(WarpRegularizer, KeepsALinearField) {
  WorkingFolder folder;
  writeRamp();
  // Flat faces between two tissues are not treated as boundaries.
  writeFile("labels", makeVolume<unsigned char>(side, side, slices, [](int, int i, int) {
              return i < side / 2 ? 250 : 150;
            }));
  const struct {
    const char *confidence;
    float shift;
  } cases[] = {{"0,0", 0.5f}, {"1,0", 0.5f}, {"0,1", 0.5f / 16}, {"0,0.5", 0.5f * 0.31640625f}};
  for (const auto &c : cases) {
    const Outcome outcome = regularize({"-t", "4", "-C", c.confidence});
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    EXPECT_NE(outcome.out.find("The 3th time ...\nmax="), std::string::npos);
    const auto out = readFile<Fvector3d>("out");
    ASSERT_EQ(out.size(), size_t(side * side * slices));
    for (int k = 6; k < slices - 6; k++)
      for (int i = 6; i < side - 6; i++)
        for (int j = 6; j < side - 6; j++) {
          const Fvector3d &v = out[(k * side + i) * side + j],
                          expected = ramp(k - c.shift, i - c.shift, j - c.shift);
          EXPECT_NEAR(v.x, expected.x, 1e-5) << c.confidence;
          EXPECT_NEAR(v.y, expected.y, 1e-5) << c.confidence;
          EXPECT_NEAR(v.z, expected.z, 1e-5) << c.confidence;
        }
  }
}

// Compares one pass over a single tissue voxel and the layer around it with the formula.
TEST(WarpRegularizer, OnlySmoothsTissueAndTheLayerAroundIt) {
  WorkingFolder folder;
  const auto spike = makeVolume<Fvector3d>(side, side, slices, [](int k, int i, int j) {
    return Fvector3d{k == 8 && i == 10 && j == 10 ? 8.f : 0, 0, 0};
  });
  writeFile("field", spike);
  const auto inCap = [](int k, int i, int j) {
    return std::abs(k - 8) <= 1 && std::abs(i - 10) <= 1 && std::abs(j - 10) <= 1;
  };
  writeFile("labels", makeVolume<unsigned char>(side, side, slices, [](int k, int i, int j) {
              return k == 8 && i == 10 && j == 10 ? 10 : 0;
            }));
  // The field at the start: the mean of two voxels along each axis. It is 1 at eight voxels: the
  // tissue voxel and seven voxels of the layer.
  const auto start = [](int k, int i, int j) {
    return (k == 8 || k == 9) && (i == 10 || i == 11) && (j == 10 || j == 11) ? 1.0 : 0.0;
  };
  // All voxels of the tissue and the layer are boundary voxels, so the second confidence has no
  // effect.
  for (const double confidence : {0.0, 0.25, 1.0}) {
    ASSERT_EQ(regularize({"-t", "1", "-C", std::to_string(confidence) + ",0.5"}).status, 0);
    EXPECT_EQ(readFile<unsigned char>("cap.img"),
              makeVolume<unsigned char>(side, side, slices, [&](int k, int i, int j) {
                return k == 8 && i == 10 && j == 10 ? 10 : inCap(k, i, j);
              }));
    const auto out = readFile<Fvector3d>("out");
    for (int k = 6; k < 11; k++)
      for (int i = 8; i < 13; i++)
        for (int j = 8; j < 13; j++) {
          const size_t voxel = (k * side + i) * side + j;
          double expected = start(k, i, j);
          if (inCap(k, i, j)) {
            double sum = 0;
            int members = 0;
            for (int z = k - 1; z <= k + 1; z++)
              for (int x = i - 1; x <= i + 1; x++)
                for (int y = j - 1; y <= j + 1; y++)
                  if (inCap(z, x, y) && !(z == k && x == i && y == j)) {
                    sum += start(z, x, y);
                    members++;
                  }
            expected += confidence * 0.5 * (spike[voxel].x - expected) +
                        (1 - confidence) * 0.5 * (sum / members - expected);
          }
          EXPECT_NEAR(out[voxel].x, expected, 1e-5) << k << " " << i << " " << j;
        }
  }
}

// A whole slice and the background have no inverse.
TEST(WarpRegularizer, FillsGapsInInvertedFields) {
  WorkingFolder folder;
  const auto isTissue = [](int j) { return j > 4; };
  writeFile("field", makeVolume<Fvector3d>(side, side, slices, [&](int k, int i, int j) {
              return k == 8 || !isTissue(j) ? noInverse : ramp(k, i, j);
            }));
  writeFile("labels", makeVolume<unsigned char>(side, side, slices, [&](int, int, int j) {
              return isTissue(j) ? 250 : 0;
            }));
  for (const char *confidence : {"0,0", "1,1"}) {
    ASSERT_EQ(regularize({"-t", "2", "-C", confidence}).status, 0);
    const auto out = readFile<Fvector3d>("out");
    for (int k = 3; k < slices - 3; k++)
      for (int i = 3; i < side - 3; i++)
        for (int j = 5; j < side - 3; j++) {
          const Fvector3d difference = out[(k * side + i) * side + j] - ramp(k, i, j);
          EXPECT_LT(Fvector3dmag(difference), 0.2) << k << " " << i << " " << j;
        }
  }
}

TEST(WarpRegularizer, RefusesToOverwriteItsInput) {
  WorkingFolder folder;
  writeRamp();
  writeFile("cap.img", std::vector<unsigned char>(side * side * slices, 250));
  const auto before = folderContents();
  expectRefusal("warp-regularizer", {"field", "cap.img", "out", "-s", "20"});
  EXPECT_EQ(folderContents(), before);
}

TEST(Regularization, ACoarserGridContainsMeans) {
  Volume<Fvector3d> field(2, 2, 2);
  field[0][0][0].x = 8;
  const Volume<Fvector3d> coarse = DownsampleDeformationField(field, 2);
  ASSERT_EQ(coarse.size(), 1u);
  EXPECT_EQ(coarse[0][0][0].x, 1);
}
