// Defines a registration of floating-point volumes, as a new program would.
#include "lib/field/field_smoothing.h"
#include "registration/engine/pair_registration.h"
#include "tests/support/support.h"

namespace {

struct Height {
  unsigned char Edge;
  float value;
};

// Input voxels are plain floats, which describe turns into Height voxels. Selection and comparison
// then work on these. isSlope serves both selections, so that model and subject choose their
// driving voxels by the same rule.
struct HeightPair final : PairProgram<Height, float> {
  OptionLines options() override {
    return {{'X', "width and height of the slices, in voxels", &settings.Img_XY}};
  }
  void printSettings() const override {}

  // The driving voxels are those on slopes.
  Volume<Height> describe(const Volume<float> &heights, Role) override {
    auto attributes = Volume<Height>::like(heights);
    for (int k = 0; k < heights.slices(); k++)
      for (int i = 1; i < heights.rows() - 1; i++)
        for (int j = 1; j < heights.columns() - 1; j++) {
          // The rise spans rows i - 1 and i + 1, so the loops must leave out the first and the
          // last row. Changes along columns or slices do not count.
          const float value = heights[k][i][j], rise = heights[k][i + 1][j] - heights[k][i - 1][j];
          attributes[k][i][j] = {std::abs(rise) > 0.1f, value};
        }
    return attributes;
  }
  static bool isSlope(const Height &a) { return a.Edge; }
  void selectModel(Run &run) const override { Select3DEdgePointsInModelTO1D(run, isSlope); }
  void selectSubject(Run &run) const override { Select3DEdgePointsInObjectTO1D(run, isSlope); }

  float agreement(const Height &model, const Height &subject) const override {
    // Equal values agree by 1, and values that differ by 1 or more by 0. A difference of 0.25
    // gives 0.75.
    return 1 - std::min(1.0f, std::abs(model.value - subject.value));
  }
  bool attracts(const Height &model, const Height &subject, float threshold) const override {
    // A slope never attracts a voxel that is none, however well their values agree.
    return model.Edge == subject.Edge && agreement(model, subject) > threshold;
  }
  void smoothField(Run &run) const override { SmoothDeformationField(run.field); }
  void saveWarped(const Run &, const Stage &) const override {}
};

std::vector<float> hill(float row) {
  return makeVolume<float>(32, 32, 16, [=](int k, int i, int j) {
    // The top, of height 1, lies at the given row, column 15 and slice 8.
    const float x = (i - row) / 6, y = (j - 15) / 7.0f, z = (k - 8) / 5.0f;
    return std::exp(-x * x - y * y - z * z);
  });
}

}  // namespace

TEST(Engine, RegistersVolumesOfOtherVoxelTypes) {
  WorkingFolder folder;
  writeFile("model", hill(15));
  writeFile("subject", hill(17));
  const Outcome outcome = runHere([] {
    setenv("OMP_WAIT_POLICY", "passive", 1);  // otherwise the run would restart this test program
    // The count passed to run is 5, so it leaves out the closing nullptr.
    const char *arguments[] = {"heights", "model", "subject", "-X", "32", nullptr};
    PairRegistration<HeightPair>().run(5, const_cast<char **>(arguments));
  });
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  // This is the top of the model's hill. The field leads from the model to the subject, whose top
  // is at row 17 instead of 15. x counts rows, hence 17 - 15 = 2.
  const Fvector3d middle = ReadSizedField("DeformationField.float.img")[8][15][15];
  EXPECT_NEAR(middle.x, 2, 0.5);
  EXPECT_NEAR(middle.y, 0, 0.3);
  EXPECT_NEAR(middle.z, 0, 0.3);
}
