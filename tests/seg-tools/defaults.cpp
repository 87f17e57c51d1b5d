/*
 * Runs the tools twice, without options and with the preset values in the table, and demands the
 * same printed text and the same files. makeScan supplies the noisy input, and the test derives a
 * mask and a label volume from further scans. The lambda sets up a folder with these inputs, runs
 * one program there and returns what it printed and left behind. Both runs must see identical
 * inputs, so the data depends on fixed seeds only.
 */
#include <random>

#include "tests/support/support.h"

namespace {

using Arguments = std::vector<std::string>;

// Makes a noisy scan with balls of all sizes, so that most settings change the result.
std::vector<unsigned char> makeScan(unsigned seed) {
  std::mt19937 random(seed);
  // A seed fixes the scan with any standard library, because the raw output of mt19937 is
  // specified exactly. The standard distributions give no such promise.
  const auto upTo = [&](int n) { return int(random() % n); };
  struct Ball {
    int slice, row, column, radius, grey;
  };
  std::vector<Ball> balls = {{4, 128, 128, 70, 110}};
  // Greys are 0, 110 or 220, and later balls overwrite earlier ones, so a ball of grey 0 cuts a
  // hole. Columns lie between 40 and 215 and radii are at most 9, so j stays within 31 to 224
  // without a clamp.
  for (int n = 0; n < 400; n++)
    balls.push_back({upTo(8), 40 + upTo(176), 40 + upTo(176), 1 + upTo(9), upTo(3) * 110});
  std::vector<unsigned char> voxels(8 * 65536);
  for (unsigned char &voxel : voxels) voxel = upTo(9);
  for (const Ball &ball : balls)
    for (int k = 0; k < 8; k++)
      for (int i = std::max(0, ball.row - ball.radius); i <= std::min(255, ball.row + ball.radius);
           i++)
        for (int j = ball.column - ball.radius; j <= ball.column + ball.radius; j++) {
          const int z = k - ball.slice, x = i - ball.row, y = j - ball.column;
          if (x * x + y * y + z * z <= ball.radius * ball.radius)
            voxels[(k * 256 + i) * 256 + j] = ball.grey + upTo(9);
        }
  return voxels;
}

}  // namespace

// Users and scripts rely on the defaults: a run without options must equal one with these values.
TEST(SegmentationTools, HaveTheExpectedDefaults) {
  const struct {
    std::string program;
    Arguments names, presets;
    const char *input = "";
  } cases[] = {
      {"binary-morph-suite",
       {"mask", "out", "-t", "2"},
       {"-d", "256,256", "-n", "300", "-m", "3", "-g", "1658"}},
      {"binary-morph-suite", {"mask", "out", "-t", "3"}, {"-r", "3", "-v", "1.5", "-l", "0.3"}},
      {"biopsy-plan-greedy", {"in", "-O"}, {"-K", "6", "-M", "20", "-C", "Pcancer", "-R", "2"}},
      {"biopsy-plan-packed", {"in", "-O"}, {"-K", "6", "-M", "20", "-C", "Pcancer", "-R", "2"}},
      {"biopsy-plan-loo", {}, {"-K", "6", "-M", "20", "-C", "Pcancer", "-R", "2"}},
      {"biopsy-plan-holdout",
       {},
       {"-K", "6", "-M", "20", "-C", "Pcancer", "-R", "2", "-B", "65"},
       "1,1,0 2,2,0 3,3,0 4,4,0 5,5,0 6,6,0 7,7,0"},
      {"biopsy-track-raster", {"needles", "out"}, {"-d", "256,256,124"}},
      {"brain-mask-cleanup", {"in", "out"}, {"-n", "1", "-R", "500", "-C", "0", "-X", "256"}},
      {"edge-flow-field",
       {"in", "out"},
       {"-t", "60", "-i", "200", "-s", "1", "-l", "0.05", "-r", "0"}},
      {"elderly-mask-cleanup", {"in", "out"}, {"-t", "10", "-n", "1", "-R", "500"}},
      {"foreground-region-mask",
       {"in", "out"},
       {"-t", "10", "-n", "1", "-R", "3000", "-X", "256", "-B", "0"}},
      {"label-overlap-score",
       {"in", "mask"},
       {"-s", "256", "-h", "0", "-t", "0", "-e", "0", "-L", "255"}},
      {"mask-gap-seal", {"mask", "out"}, {"-n", "3", "-T", "0"}},
      {"mask-majority-smooth", {"mask", "out"}, {"-s", "1", "-c", "0.5"}},
      {"mask-spur-trim", {"mask", "out"}, {"-n", "3", "-T", "0"}},
      {"seed-fill-volume",
       {"in", "out"},
       {"-n", "1", "-z", "1", "-g", "128", "-t", "300", "-X", "256"}},
      {"tissue-mean-image", {"in", "labels", "out"}, {"-z", "1.8,2"}},
      {"tissue-timecourse-map", {"frame"}, {"-v", "256", "-t", "5"}},
  };
  const std::vector<unsigned char> scan = makeScan(1);
  std::vector<unsigned char> mask = makeScan(2), labels = scan;
  for (unsigned char &voxel : mask) voxel = voxel > 50 ? 255 : 0;
  // With noise, the balls have greys of 110 to 118 or 220 to 228, so these limits give them the
  // labels 150 and 250. The background of 0 to 8 becomes 0.
  for (unsigned char &voxel : labels) voxel = voxel > 200 ? 250 : voxel > 50 ? 150 : 0;
  for (const auto &c : cases) {
    const auto result = [&](const Arguments &options) {
      WorkingFolder folder;
      writeFile("in", scan);
      writeFile("mask", mask);
      writeFile("labels", labels);
      writeText("needles", "1 30 4  128 128 62  0 0 1  1 0 0");
      for (int t = 1; c.program == "tissue-timecourse-map" && t <= 6; t++)
        writeFile("frame." + std::to_string(t), makeScan(t));
      // Each sample has cancer at a different position.
      for (int s = 1; c.program[0] == 'b' && s <= 90; s++) {
        // The step of 2560 is ten rows of 256 voxels, and 3 * s is at most 270, so no two samples
        // share a position. The largest index, 61662 for s = 74, still fits into the slice.
        std::vector<unsigned char> sample(65536);
        sample[2560 * (s % 25) + 3 * s] = 10;
        writeFile("Pcancer" + std::to_string(s) + ".img", sample);
      }
      const Outcome outcome = run(c.program, with(c.names, options), c.input);
      EXPECT_EQ(outcome.status, 0) << c.program << outcome.err;
      // The pair is built before the folder object is destroyed, so the files still exist when
      // they are read.
      return std::pair(outcome.out, folderContents());
    };
    EXPECT_TRUE(result({}) == result(c.presets)) << c.program;
  }
}
