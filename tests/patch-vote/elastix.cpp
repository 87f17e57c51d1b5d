/*
 * Runs the warp drivers with the real registration programs and checks that labels return to their
 * place voxel by voxel. Image and labels are computed from one distance function, once around
 * column 15 and once around column 18 for the atlas, so the right answer is known exactly. The
 * last part checks what happens if a result or an input is missing.
 */
#include <cmath>

#include "tests/support/images.h"
#include "tests/support/stand_ins.h"

// ResultImageFormat is left out on purpose, because the test adds it for the first runs and omits
// it later.
static const char parameters[] = R"((FixedImageDimension 3)
(MovingImageDimension 3)
(FixedInternalImagePixelType "float")
(MovingInternalImagePixelType "float")
(Registration "MultiResolutionRegistration")
(FixedImagePyramid "FixedSmoothingImagePyramid")
(MovingImagePyramid "MovingSmoothingImagePyramid")
(Interpolator "LinearInterpolator")
(ResampleInterpolator "FinalBSplineInterpolator")
(Resampler "DefaultResampler")
(Metric "AdvancedMeanSquares")
(Optimizer "RegularStepGradientDescent")
(Transform "TranslationTransform")
(ImageSampler "Full")
(NumberOfResolutions 1)
(MaximumNumberOfIterations 50)
(MaximumStepLength 0.5)
(ResultImagePixelType "float")
(DefaultPixelValue 0)
)";

// Runs the real elastix and transformix on an atlas that is shifted by 3 columns. Its labels 100
// and 200 must not be mixed.
TEST(AtlasWarp, AlignsLabelsWithTheImage) {
  StandIns standIns({});
  // Copies the atlas with its header to the output name, so the grey values reach elastix
  // unchanged.
  writeText("stand-ins/tone-curve-align",
            "#!/bin/sh\ncp \"$2\" \"$3\" && cp \"${2%.img}.hdr\" \"${3%.img}.hdr\"\n");
  std::filesystem::permissions("stand-ins/tone-curve-align", std::filesystem::perms::owner_all);
  const auto distance = [](int k, int i, int j, int centre) {
    return sqrt(pow(j - centre, 2) + 1.3 * pow(i - 14, 2) + 2 * pow(k - 9, 2));
  };
  const auto image = [&](int centre) {
    return makeImage(32, 30, 20, [=](int k, int i, int j) {
      return 200 * exp(-pow(distance(k, i, j, centre), 2) / 60);
    });
  };
  // The two labels touch at the centre, where linear interpolation would give values between 100
  // and 200.
  const auto labels = [&](int centre) {
    return makeImage(32, 30, 20, [=](int k, int i, int j) {
      return distance(k, i, j, centre) >= 7 ? 0 : j > centre ? 200 : 100;
    });
  };
  writeFloatImage("image.img", image(15));
  writeFloatImage("Atlas1.img", image(18));
  writeFloatImage("Atlas1_Pro.img", labels(18));
  const std::string format = "(ResultImageFormat \"img\")\n";
  writeText("parameters.txt", parameters + format);
  // atlas-warp-twostage reads this file for its first stage.
  writeText("Par0001translation.txt", parameters + format);
  for (const char *program : {"atlas-warp-onestage", "atlas-warp-twostage"}) {
    const Outcome outcome = run(program, {"image.img", "parameters.txt", "1"});
    ASSERT_EQ(outcome.status, 0) << outcome.err << outcome.out;
    EXPECT_EQ(readFloatImage<3>("Aligned_Atlas1_Pro.img").voxels, labels(15).voxels) << program;
    // Otherwise the second program could pass with the result of the first.
    std::filesystem::remove("Aligned_Atlas1_Pro.img");
  }

  // Without ResultImageFormat, elastix writes another format. The result.0.img of the earlier run
  // must not be used instead.
  writeText("parameters.txt", parameters);
  const Outcome outcome = run("atlas-warp-onestage", {"image.img", "parameters.txt", "1"});
  EXPECT_EQ(outcome.status, 1);
  EXPECT_NE(
      outcome.err.find("because result.0.img was not written: cp result.0.img Aligned_Atlas1.img"),
      std::string::npos)
      << outcome.err;

  std::filesystem::remove("Atlas1_Pro.img");
  EXPECT_EQ(run("atlas-warp-onestage", {"image.img", "parameters.txt", "1"}).err,
            "Atlas1_Pro.img: No such file or directory\n");
}
