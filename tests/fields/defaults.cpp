/*
 * Compares runs that leave options out with runs that spell out the defaults. A table row holds a
 * program, its arguments, the result file and the options with their default values. The inputs
 * are written once, before the rows are handled in table order. GlobalTransformation.Affine is an
 * input of the first row and also the result of the pose alignment further down.
 */
#include "lib/numeric/vectors.h"
#include "tests/support/options.h"

// A run without options gives the same result as one with the documented default values.
TEST(FieldTools, UseTheirDefaults) {
  WorkingFolder folder;
  writeFile("field", makeVolume<Fvector3d>(256, 256, 3, [](int k, int i, int j) {
              return Fvector3d{i % 7 * 0.3f, j % 5 * -0.4f, k * 0.2f};
            }));
  writeFile("image", makeVolume<unsigned char>(256, 256, 3, [](int k, int i, int j) {
              // The remainder keeps the sum within a byte. Squares of 3 by 3 pixels share a value:
              // row 3, column 0, slice 1 gives 37 + 53 = 90.
              return (i / 3 * 37 + j / 3 * 91 + k * 53) % 251;
            }));
  writeFile("points", std::vector<Fvector3d>{{70, 50, 1}, {90, 80, 2}});
  writeText("flirt", "1 0 0 5 0 1 0 0 0 0 1 0 0 0 0 1");
  run("external-affine-convert", {"flirt", "GlobalTransformation.Affine"});
  // A frame has 16 vectors, the 4 by 4 by 1 voxels of "-s 4,1". Its y is the frame number, so that
  // reading a wrong frame changes the result.
  for (int t = 2; t <= 12; t++)
    writeFile("frame" + std::to_string(t), std::vector<Fvector3d>(16, {0, float(t), 0}));
  const OptionEffects cases[] = {
      {"affine-resample-volume", {"image", "out"}, "out", {"-v", "256"}},
      {"density-map-rescale", {"image", "out", "-V", "0.5"}, "out", {"-X", "256,256"}},
      {"density-preserve-map",
       {"field", "image", "out", "-v", "50"},
       "out",
       {"-s", "1", "-X", "256", "-F", "20"}},
      {"external-affine-convert", {"flirt", "out"}, "out", {"-r", "0.9375,0.9375,1.5"}},
      {"moment-pose-align", {"image", "image", "out"}, "GlobalTransformation.Affine", {"-t", "10"}},
      {"morph-inbetween-frames",
       {"image", "image", "field", "out"},
       "out.interp5",
       {"-m", "10", "-s", "256", "-r", "1"}},
      {"motion-series-sample",
       {"frame", "out", "-s", "4,1", "-c", "1,1,0"},
       "out",
       {"-t", "12", "-m", "1"}},
      {"sparse-warp-apply", {"points", "points", "image", "out"}, "out", {"-v", "256"}},
      {"synthetic-squeeze-warp", {}, "DeformationStrategy.float.256x256x124.img", {"-s", "17"}},
      {"warp-apply-byte", {"field", "image", "out"}, "out", {"-v", "256", "-s", "256"}},
      {"warp-inverter", {"field", "out"}, "out", {"-s", "1", "-X", "256"}},
      {"warp-regrid", {"field", "out"}, "out", {"-v", "256", "-o", "256"}},
      {"warp-volume-change", {"field", "out"}, "out", {"-v", "256"}},
      {"warp-zero-outside", {"field", "image", "out"}, "out", {"-s", "256", "-t", "0"}},
  };
  for (const OptionEffects &effects : cases) expectOptionEffects(effects);
}
