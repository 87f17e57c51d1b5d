/*
 * Checks that the programs refuse bad files and options. One set of small inputs serves all of
 * them, and a command line that works is spoiled in one place at a time, so that a refusal can be
 * traced to that change. Separate tests cover options that are left out or impossible, and affine
 * files of the wrong length.
 */
#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

namespace {

void writeInputs() {
  // This field has no size in front. Read as a size, its first number 0.5f would be 1056964608,
  // which is why -h must be refused for it.
  const std::vector<Fvector3d> field(8 * 8 * 4, {0.5f, 0, 0});
  writeFile("field", field);
  // The header is two little-endian integers, side 8 and 4 slices. The length 8 is given because
  // the text would otherwise end at the first zero byte.
  writeText("sized", std::string("\x8\0\0\0\x4\0\0\0", 8) + readText("field"));
  // 250 is also the label that the density-preserve-map case asks for with -v.
  writeFile("image", std::vector<unsigned char>(8 * 8 * 4, 250));
  writeFile("values", std::vector<float>(8 * 8 * 4, 1));
  writeFile("large", std::vector<unsigned char>(256 * 256 * 2, 100));
  writeFile("points", field);
  writeText("flirt", "1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1");
  // An affine file is 12 doubles, 96 bytes: here nine for the identity matrix, then three zeros.
  const double identity[] = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0};
  writeText("affine", std::string(reinterpret_cast<const char *>(identity), sizeof identity));
  // Some programs read this fixed name without getting it as an argument.
  writeText("GlobalTransformation.Affine", readText("affine"));
}

}  // namespace

// Missing input, an output file that cannot be created, and invalid options: the program prints a
// message, ends with status 1 and writes nothing.
TEST(FieldTools, RefuseUnusableFilesAndOptions) {
  const struct {
    const char *program;
    // The wrong option is appended to the working arguments, where it overrides an earlier value.
    // If it is empty, that check is skipped.
    std::vector<std::string> arguments, wrongOption;
  } cases[] = {
      {"affine-chain-compose", {"affine", "affine", "out"}, {}},
      {"affine-rebase-warp", {"field", "out", "-v", "8"}, {"-v", "0"}},
      {"affine-rebase-warp", {"sized", "out", "-I"}, {"-v", "-8"}},
      {"affine-resample-volume", {"image", "out", "-v", "8"}, {"-v", "0"}},
      {"density-map-rescale", {"image", "out", "-X", "8,8", "-V", "1"}, {"-X", "8,0"}},
      {"density-preserve-func", {"field", "values", "out", "-X", "8"}, {"-s", "-1"}},
      {"density-preserve-map", {"field", "image", "out", "-X", "8", "-v", "250"}, {"-X", "0"}},
      {"external-affine-convert", {"flirt", "out"}, {"-r", "1,0,1"}},
      {"landmark-error-check", {"sized", "points", "points", "-O", "out"}, {"-v", "-8"}},
      {"moment-pose-align", {"large", "large", "out"}, {"-t", "100"}},
      {"moment-pose-i386", {"large", "large", "out"}, {"-x", "0,256"}},
      {"sparse-warp-apply", {"points", "points", "image", "out", "-v", "8"}, {"-v", "0"}},
      {"warp-affine-fit", {"field", "image", "out", "-v", "8", "-A"}, {"-v", "0"}},
      {"warp-apply-byte", {"field", "image", "out", "-v", "8", "-s", "8"}, {"-s", "0"}},
      {"warp-apply-float", {"field", "values", "out", "-v", "8", "-s", "8"}, {"-v", "0"}},
      {"warp-header-prepend", {"field", "out", "-X", "8"}, {"-X", "0"}},
      {"warp-inverter", {"sized", "out", "-h", "1"}, {"-s", "-1"}},
      {"warp-inverter", {"field", "out", "-X", "8"}, {"-X", "0"}},
      {"warp-regrid", {"field", "out", "-v", "8", "-o", "8"}, {"-o", "0"}},
      {"warp-regularizer", {"field", "image", "out", "-s", "8"}, {"-s", "0"}},
      {"warp-repeat-series", {"sized", "out", "-t", "2"}, {"-t", "0"}},
      {"warp-series-slice", {"field", "out", "-X", "8", "-Z", "2", "-z", "1"}, {"-z", "2"}},
      {"warp-stack-mean", {"field", "out", "-X", "8", "-Z", "2"}, {"-Z", "0"}},
      {"warp-volume-change", {"field", "out", "-v", "8"}, {"-v", "0"}},
      {"warp-zero-outside", {"field", "image", "out", "-s", "8"}, {"-s", "0"}},
  };
  for (const auto &c : cases) {
    // A new folder for every case, so that "out" from an earlier program cannot be mistaken for
    // this one's.
    WorkingFolder folder;
    writeInputs();
    expectRefusal(c.program, {}, true);
    // Spoils one file name per run and stops at the first option, so files must come first in a
    // case. For affine-chain-compose, this makes three runs: two with an input that does not exist
    // and one with an output in a folder that does not exist.
    for (size_t i = 0; i < c.arguments.size() && c.arguments[i][0] != '-'; i++) {
      std::vector<std::string> arguments = c.arguments;
      arguments[i] = arguments[i] == "out" ? "no folder/out" : "missing";
      expectRefusal(c.program, arguments);
    }
    if (!c.wrongOption.empty()) expectRefusal(c.program, with(c.arguments, c.wrongOption));
    // The unchanged arguments must work, or the refusals above would prove nothing. This run comes
    // last because it creates "out".
    EXPECT_EQ(run(c.program, c.arguments).status, 0) << c.program;
    EXPECT_TRUE(exists("out")) << c.program;
  }
}

TEST(FieldTools, RefuseMissingAndImpossibleOptions) {
  WorkingFolder folder;
  writeInputs();
  // The size matches the files, so that -m is the only reason to refuse.
  expectRefusal("morph-inbetween-frames",
                {"image", "image", "field", "out", "-s", "8", "-m", "-1"});
  expectRefusal("synthetic-squeeze-warp", {"-s", "0"});
  expectRefusal("warp-grid-render", {"field", "out", "-d", "0"});
  expectRefusal("warp-grid-render", {"field", "out"});  // smaller than one slice
  expectRefusal("density-preserve-map", {"field", "image", "out", "-X", "8"});  // no label
  expectRefusal("density-map-rescale", {"image", "out", "-X", "8,8"});          // no factor
  expectRefusal("warp-repeat-series", {"sized", "out"}, true);  // no number of frames
  // An empty argument does not count as a number of frames either.
  expectRefusal("warp-repeat-series", {"sized", "out", ""}, true);
  expectRefusal("warp-regularizer", {"field", "image", "out", "-s", "8", "-a", "2"});
  // With -h, the field must start with its size.
  expectRefusal("density-preserve-map", {"field", "image", "out", "-X", "8", "-v", "250", "-h"});
}

// Neither a short file nor a text matrix that has not been converted is read as an affine file.
TEST(FieldTools, RefuseWrongAffineFiles) {
  WorkingFolder folder;
  writeInputs();
  // 15 numbers, one less than a 4 by 4 matrix needs.
  writeText("short", "1 0 0 0 0 1 0 0 0 0 1 0 0 0 0");
  // An affine file has 96 bytes. The first content is one byte too short; the second is text of
  // 101 bytes, long enough to be read as 12 doubles if only a minimum length were checked.
  for (const std::string &content : {std::string(95, '\0'), std::string(100, '1') + "\n"}) {
    writeText("GlobalTransformation.Affine", content);
    for (const char *mode : {"-I", "-L"})
      expectRefusal("affine-resample-volume", {"image", "out", "-v", "8", mode});
    for (const char *mode : {"-I", "-H"})
      expectRefusal("affine-rebase-warp", {"field", "out", "-v", "8", mode});
    // "affine" is still valid, so the second matrix must be the cause.
    expectRefusal("affine-chain-compose", {"affine", "GlobalTransformation.Affine", "out"});
  }
  expectRefusal("external-affine-convert", {"short", "out"});
}
