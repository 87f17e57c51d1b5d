/*
 * Tests programs that label the pixels of a target slice by a weighted vote of similar patches in
 * atlases. The fixture Votes writes synthetic volumes, Vote turns a set of parameters into the
 * command line of a row of the table of programs, and the probability slices that come out are
 * compared with known shares or with Definition, a slow and direct computation of the same vote.
 * Definition reads slice files, so a program must have cut them first. The later tests cover
 * thresholds, division into parts, the commands that cut slices, and the handling of bad input.
 */
#include <algorithm>
#include <cmath>
#include <filesystem>
#include <functional>
#include <map>
#include <regex>
#include <string_view>

#include "lib/image/float_image.h"
#include "tests/support/stand_ins.h"

namespace {

using Plane = FloatImage<2>;
using Words = std::vector<std::string>;

// Selects the test that a patch must pass before it votes, and also the layout of the command line
// and the name of the result file.
enum Comparison { similarity, moments, channels };

// What sets one program apart from the others; Vote and Definition branch on these fields instead
// of having a variant for each program.
struct Program {
  const char *name;
  Comparison comparison;
  // Atlases 5 and 7 get no vote even if they are within the requested range.
  bool without5And7;
  int aside;        // neighbouring slices searched on each side; 0: set on the command line
  bool fixedScale;  // false: the scale is set on the command line
  Words more;       // arguments after the common ones
  // Compares raw values instead of normalised ones. Must be true for channels, whose patches keep
  // a variance of 0 that normalising would divide by.
  bool plainSquares = false;
};

const std::vector<Program> programs = {
    // Must be first: it cuts the slices that the other programs read, except those of the mask.
    {"patch-vote-moments", moments, true, 1, true, {}},
    {"patch-vote-split", similarity, true, 0, false, {}},
    {"patch-vote-plain", similarity, true, 5, true, {}},
    {"patch-vote-dual", similarity, false, 0, false, {"1", "1", "1", "2"}},
    {"patch-vote-masked", similarity, false, 0, false, {"mask.img"}},
    {"patch-vote-banded", similarity, false, 0, false, {"0.5", "1"}},
    {"patch-vote-cropped", similarity, false, 0, false, {}},
    {"patch-vote-oriented", similarity, false, 0, false, {"2"}},
    {"patch-vote-single", moments, true, 5, true, {}},
    {"moments-vote-lite", moments, true, 1, true, {}, true},
    {"patch-vote-descriptor", channels, true, 1, true, {}, true},
};

// The name must be in the table, because the result of the search is dereferenced at once.
const Program &find(std::string_view name) {
  return *std::find_if(programs.begin(), programs.end(),
                       [&](const Program &program) { return program.name == name; });
}

// Arguments of all programs; each program accepts only some of them.
struct Vote {
  // Atlases count from 1, and lastAtlas must not exceed atlases, the total number.
  int firstAtlas = 1, lastAtlas = 3, atlases = 3;
  // Parts count from 1 to parts.
  int parts = 1, part = 1;
  // Side lengths in pixels. The patch must have an odd one to have a centre; the search window may
  // have an even one.
  int patch = 3, search = 1;
  // Kept as text so that the program gets the exact digits: std::to_string would turn 0.0000011
  // into 0.000001, which changes the outcome in HaveExactThresholds.
  std::string threshold = "0.001", varianceThreshold = "0.001";
  // With cuts at 0, the program reads the slice files that are already there. Slices count from 1.
  int cuts = 1, firstSlice = 1, lastSlice = 1;
  std::string scale = "1";
  // Only passed to programs without a fixed scale; the others have their own number in the table.
  int aside = 1;

  // Arguments are told apart by position alone, so the order of these steps matters. With the
  // defaults, patch-vote-split gets: target.img atlas 1 3 3 1 1 3 1 0.001 1 1 1 1 1.
  Words arguments(const Program &program) const {
    const std::string name = program.name;
    const auto text = [](std::initializer_list<int> numbers) {
      Words words;
      for (int number : numbers) words.push_back(std::to_string(number));
      return words;
    };
    Words words{"target.img", "atlas"};
    const bool whole = program.comparison != similarity;
    // These programs take just the number of atlases and so start at atlas 1, whatever firstAtlas
    // says; patch-vote-single is the exception and takes a range.
    if (whole && name != "patch-vote-single")
      words = with(words, {"target", "atlas", std::to_string(atlases), "2", "unused"});
    else
      words = with(words, text({firstAtlas, lastAtlas, atlases}));
    if (!whole) words = with(words, text({parts, part}));
    if (name == "patch-vote-single") words = with(words, {"any", "unused"});
    words = with(with(words, text({patch, search})), {threshold});
    if (program.comparison == moments) words.push_back(varianceThreshold);
    words = with(words, text({cuts, firstSlice, lastSlice}));
    if (!program.fixedScale) words = with(words, {scale, std::to_string(aside)});
    return with(words, program.more);
  }

  // Slice 1 gives FProbSlice_S1.img for channels, ProbSlice_S1.img for moments and
  // ProbSlice_S1_T1_Part1.img for similarity, where each part has its own file. Another map name
  // selects one of the extra results of patch-vote-dual.
  std::string result(const Program &program, int slice,
                     const std::string &map = "ProbSlice") const {
    const std::string name = map + "_S" + std::to_string(slice);
    if (program.comparison == channels) return "F" + name + ".img";
    if (program.comparison == moments) return name + ".img";
    return name + "_T" + std::to_string(parts) + "_Part" + std::to_string(part) + ".img";
  }
};

struct Box {
  int x, y, width, height;
  // The far edges are exclusive: x = 3 with a width of 9 holds columns 3 to 11. The box may start
  // below 0 or reach beyond the slice.
  bool holds(int column, int row) const {
    return column >= x && column < x + width && row >= y && row < y + height;
  }
};

// Simple implementation of the vote: one pixel after the other, one patch after the other. It reads
// the slices that the program under test has cut.
class Definition {
 public:
  Definition(const Program &program, const Vote &vote, int sliceCount)
      : program_(program), vote_(vote), sliceCount_(sliceCount) {}

  // Returns the share of the weight that comes from atlas pixels whose label satisfies counts.
  // Results are compared bit by bit, so the order of the loops and each rounding to float are part
  // of the definition.
  float probability(int slice, int x, int y, const std::function<bool(float)> &counts) {
    // An even search width reaches one pixel further to the right and down: 4 gives h = 1 and
    // offsets from -1 to 2.
    const int h = (vote_.search - 1) / 2, aside = program_.aside ? program_.aside : vote_.aside;
    const Patch target = patch("TestImage", "TestFeature", slice, x, y);
    float votes = 0, weights = 0;
    for (int a = vote_.firstAtlas; a <= vote_.lastAtlas; a++)
      for (int n = slice - aside; n <= slice + aside; n++) {
        // Neighbouring slices beyond the first or last one are left out, not replaced by the
        // nearest slice.
        if ((program_.without5And7 && (a == 5 || a == 7)) || n < 1 || n > sliceCount_) continue;
        const std::string number = std::to_string(a);
        const Plane &labels = plane("AtlasPro" + number, n);
        for (int v = y - h; v <= y - h + vote_.search - 1; v++)
          for (int u = x - h; u <= x - h + vote_.search - 1; u++) {
            // Centres outside the slice are skipped, whereas pixels of a patch that stick out are
            // taken from the edge.
            if (u < 0 || v < 0 || u >= labels.size[0] || v >= labels.size[1]) continue;
            const Patch other = patch("AtlasImage" + number, "AtlasFeature" + number, n, u, v);
            const float d = distance(target, other);
            if (!passes(target, other, d)) continue;
            // The fixed scale is twice the number of values: 18 for a patch of 3 x 3 pixels, 4 for
            // the two channels. That division is done in double precision and then rounded, the
            // other one in single precision.
            const float scaled = program_.fixedScale ? float(d / (2.0 * target.values.size()))
                                                     : d / stof(vote_.scale);
            const float weight = float(exp(-double(scaled)));
            // counts yields 0 or 1, so the weight is either added in full or not at all.
            votes += weight * counts(labels.voxels[v * labels.size[0] + u]);
            weights += weight;
          }
      }
    // If no patch has passed, this is 0 / 0 and gives NaN. The programs write NaN for such pixels
    // too, so it must not be replaced here.
    return votes / weights;
  }

 private:
  // Mean and variance stay 0 for channels, which use neither.
  struct Patch {
    std::vector<float> values;
    float mean = 0, variance = 0;
  };

  // Reads each slice file once and keeps it. The reference stays valid while other planes are
  // added, because a std::map doesn't move its elements; probability relies on this when it holds
  // labels and loads further slices.
  const Plane &plane(const std::string &prefix, int slice) {
    const std::string name = prefix + "_S" + std::to_string(slice) + ".img";
    const auto known = planes_.find(name);
    return known != planes_.end() ? known->second : planes_[name] = readFloatImage<2>(name);
  }

  // Uses either the image or the feature name, depending on the comparison: channels take one
  // value from each of two feature maps at the pixel itself, the others a square of pixels around
  // it.
  Patch patch(const std::string &image, const std::string &feature, int slice, int x, int y) {
    Patch patch;
    if (program_.comparison == channels) {
      for (const char *channel : {"_f1", "_f2"}) {
        const Plane &map = plane(feature + channel, slice);
        patch.values.push_back(map.voxels[y * map.size[0] + x]);
      }
      return patch;
    }
    // Slices of the target image have a longer prefix than its name here, unlike those of the
    // atlases: TestImageSlice_S1.img, but AtlasImage1_S1.img.
    const Plane &pixels = plane(image == "TestImage" ? "TestImageSlice" : image, slice);
    const int r = vote_.patch / 2;
    // Coordinates are clamped, so a patch at the border repeats the edge pixels and always has the
    // full number of values: at x = 0, column -1 is read as column 0.
    for (int v = y - r; v <= y + r; v++)
      for (int u = x - r; u <= x + r; u++)
        patch.values.push_back(pixels.voxels[std::clamp(v, 0, pixels.size[1] - 1) * pixels.size[0] +
                                             std::clamp(u, 0, pixels.size[0] - 1)]);
    // The sums are built in single precision and row by row, but divided in double precision.
    // Another order or type could change the last bit.
    for (float value : patch.values) patch.mean += value;
    patch.mean = float(patch.mean / double(patch.values.size()));
    for (float value : patch.values) patch.variance += (value - patch.mean) * (value - patch.mean);
    patch.variance = float(patch.variance / double(patch.values.size()));
    return patch;
  }

  // Sum of squared differences. Normalised values are divided by the variance, not by its square
  // root, so a brighter copy of a patch isn't at distance 0: for the stripes 10, 20, 30 and their
  // double, six of the nine pixels differ by 0.15 - 0.075, which gives 6 * 0.005625 = 0.03375.
  float distance(const Patch &t, const Patch &a) const {
    float sum = 0;
    for (size_t q = 0; q < t.values.size(); q++) {
      const float difference = program_.plainSquares ? t.values[q] - a.values[q]
                                                     : (t.values[q] - t.mean) / t.variance -
                                                           (a.values[q] - a.mean) / a.variance;
      sum += difference * difference;
    }
    return sum;
  }

  // Each comparison is strict and adds 1e-6 first. If both patches are constant, the ratio of
  // variances is 0 / 0; comparisons with NaN are false, so such a pair doesn't pass.
  bool passes(const Patch &t, const Patch &a, float distance) const {
    const float threshold = stof(vote_.threshold),
                varianceThreshold = stof(vote_.varianceThreshold);
    // Here the threshold is an upper limit, as it applies to a distance and not to a similarity.
    if (program_.comparison == channels) return distance + 1e-6f < threshold;
    if (program_.comparison == moments) {
      // Both ratios must lie between the threshold and its inverse: 0.8 allows means from 0.8 to
      // 1.25 times that of the atlas patch.
      const float level = float(double(t.mean) / a.mean + 1e-6),
                  spread = float(double(t.variance) / a.variance + 1e-6);
      return threshold < level && level < 1.0 / threshold && varianceThreshold < spread &&
             spread < 1.0 / varianceThreshold;
    }
    // Each factor is 1 for equal values and falls as they move apart: means of 20 and 40 give 2 *
    // 800 / 2000 = 0.8. The variances of a patch and its double also give 0.8, hence 0.64 in
    // total.
    const float level = 2 * t.mean * a.mean / (t.mean * t.mean + a.mean * a.mean);
    const double spread =
        2 * sqrt(double(t.variance)) * sqrt(double(a.variance)) / (double(t.variance) + a.variance);
    return float(spread * level + 1e-6f) > threshold;
  }

  // Only references are kept, so program and vote must outlive this object.
  const Program &program_;
  const Vote &vote_;
  int sliceCount_;
  // Never refreshed: once a program has cut new slices, a new Definition is needed to see them.
  std::map<std::string, Plane> planes_;
};

// Writes volumes under all names that the programs expect: both naming schemes for atlases, and
// feature maps.
struct Votes : testing::Test {
  // Width and height differ, so rows and columns can't be swapped unnoticed.
  static constexpr int width = 15, height = 13;
  // Replaces both programs that cut slices; patch-vote-oriented calls the second one.
  StandIns standIns{{"ImageReadExtractWrite", "plane-cut-single"}};

  // Writes the same image under each name. The function gets slice, row and column in this order,
  // so a pixel at x, y is value(k, y, x).
  template <class Value>
  static void writeVolume(const Words &names, int slices, Value value) {
    ImageGrid<3> grid;
    grid.size = {width, height, slices};
    FloatImage<3> image(grid);
    image.voxels = makeVolume<float>(height, width, slices, value);
    for (const std::string &name : names) writeFloatImage(name + ".img", image);
  }
  template <class Value>
  static void writeTarget(int slices, Value value) {
    // The feature maps are copies of the image, so a descriptor is the same grey value twice.
    writeVolume({"target", "target_f1", "target_f2"}, slices, value);
  }
  // Labels go into separate volumes next to the images, with _Pro or _pro in their names.
  template <class Value, class Label>
  static void writeAtlas(int number, int slices, Value value, Label label) {
    const std::string name = "atlas" + std::to_string(number),
                      ct = "atlas_img" + std::to_string(number);
    writeVolume({name, name + "_f1", name + "_f2", ct + "_aligned_uc_128"}, slices, value);
    writeVolume({name + "_Pro", ct + "_aligned_pro_uc_128"}, slices, label);
  }
  // The first line holds the corner, the second one the size; the programs reject a file with only
  // three numbers.
  static void writeBox(const Box &box) {
    writeText("TestingROI.txt", std::to_string(box.x) + " " + std::to_string(box.y) + "\n" +
                                    std::to_string(box.width) + " " + std::to_string(box.height) +
                                    "\n");
  }
};

// Repeatable whole numbers from 1 to 23 for arguments that aren't negative: noise(1, 0, 0, 0) is
// 7919 % 1009 % 23 + 1 = 6.
float noise(int a, int b, int c, int d) {
  return float((a * 7919 + b * 104729 + c * 1299709 + d * 15485863) % 1009 % 23 + 1);
}

TEST_F(Votes, MatchTheDefinitionToTheLastBit) {
  const int slices = 3;
  const Box box{-1, -2, 30, 30};  // extends beyond all edges
  writeBox(box);
  writeTarget(slices, [](int k, int i, int j) { return noise(k, i, j, 0); });
  writeVolume({"mask"}, slices, [](int, int i, int j) { return (i + j) % 4 / 2.0f; });
  // Atlas 5 gets the same noise as the target, so its patches at the same place have distance 0
  // and the highest weight; a program that wrongly lets it vote would stand out. Labels run from
  // -5 / 6 to 17 / 6 and include exactly 0, 1 and 2, the limits of the label ranges below.
  for (int a = 1; a <= 7; a++)
    writeAtlas(
        a, slices, [=](int k, int i, int j) { return noise(k, i, j, a % 5); },
        [=](int k, int i, int j) { return noise(i, j, k, a) / 6 - 1; });
  Vote vote;
  vote.firstAtlas = 4;
  vote.lastAtlas = vote.atlases = 7;
  // An even search width and the middle slice cover the lopsided window and neighbours on both
  // sides. Programs that search five slices to each side run past both ends of the volume.
  vote.search = 4;
  vote.firstSlice = vote.lastSlice = 2;
  for (const Program &program : programs) {
    Vote own = vote;
    // Each kind of comparison has its own range of values, so the limits are set such that some
    // patches pass and others fail.
    if (program.comparison == similarity) own.threshold = "0.9", own.scale = "0.3";
    if (program.comparison == moments) own.threshold = "0.8", own.varianceThreshold = "0.5";
    if (program.comparison == channels) own.threshold = "40";
    const std::string name = program.name;
    // The first program cuts the slices of all atlases, and patch-vote-masked adds those of the
    // mask. The others run with 0 and read these files.
    own.cuts = name == "patch-vote-moments" || name == "patch-vote-masked";
    const Outcome outcome = run(name, own.arguments(program));
    ASSERT_EQ(outcome.status, 0) << name << outcome.err;
    EXPECT_EQ(outcome.err, "") << name;
    // Tells Definition that these programs start at atlas 1, since they can't be given a first
    // atlas.
    if (program.comparison != similarity && name != "patch-vote-single") own.firstAtlas = 1;

    // Pairs each result file with the labels that count for it. By default that is any label but
    // 0, negative ones included.
    std::vector<std::pair<std::string, std::function<bool(float)>>> maps{
        {"ProbSlice", [](float label) { return label != 0; }}};
    const auto isInFirst = [](float label) { return label == 1; };
    // The limits match the extra arguments 0.5 and 1 in the table of programs.
    if (name == "patch-vote-banded")
      maps[0].second = [](float label) { return label >= 0.5 && label <= 1; };
    if (name == "patch-vote-dual")
      maps = {{"ProbSlice", [](float label) { return label > 0; }},
              {"ProbSliceFirstLabel", isInFirst},
              {"ProbSliceSecondLabel", [](float label) { return label > 1 && label <= 2; }}};
    Definition definition(program, own, slices);
    for (const auto &[map, counts] : maps) {
      // Not read through ITK, which would turn NaN into 0.
      const std::vector<float> result = readFile<float>(own.result(program, 2, map));
      ASSERT_EQ(result.size(), size_t(width * height));
      // Counts real fractions. Without this check, results that are 0, 1 or NaN everywhere could
      // agree without testing the weights.
      int between = 0;
      for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
          float expected = box.holds(x, y) ? definition.probability(2, x, y, counts) : 0;
          // Same pattern as the mask volume: 0, 0.5, 1, 1.5. Pixels with 0 or 1 are copied from
          // the mask; those with 0.5 and 1.5 are put to the vote.
          const float mask = (x + y) % 4 / 2.0f;
          if (name == "patch-vote-masked" && box.holds(x, y) && (mask == 0 || mask == 1))
            expected = mask;
          const float found = result[y * width + x];
          // NaN is unequal to itself, so two of them need a test of their own.
          ASSERT_TRUE(found == expected || (std::isnan(found) && std::isnan(expected)))
              << name << " " << map << " at " << x << " " << y << ": " << found << " instead of "
              << expected;
          between += found > 0 && found < 1;
        }
      EXPECT_GT(between, 20) << name << " " << map;
    }
  }

  // The mask's slices are only needed where the run labels pixels.
  std::filesystem::remove("MaskImageSlice_S1.img");
  // Slice 2 is labelled and slices 1 to 3 are searched, so the atlas slices of slice 1 are still
  // read, but not the mask's.
  vote.cuts = 0;
  const Program &masked = find("patch-vote-masked");
  EXPECT_EQ(run(masked.name, vote.arguments(masked)).status, 0);
}

// Atlases and target are identical, so every pixel must get its own label.
TEST_F(Votes, ReproduceTheLabelsOfIdenticalAtlases) {
  const Box box{3, 2, 9, 8};
  writeBox(box);
  const auto texture = [](int, int i, int j) { return noise(0, i, j, 0); };
  // A disc with a radius of 3.5 around row 6, column 7; the box cuts through part of the slice
  // around it.
  const auto isLabelled = [](int, int i, int j) { return hypot(i - 6, j - 7) < 3.5; };
  writeTarget(1, texture);
  // With 0.5 everywhere, the mask decides no pixel and leaves them all to the vote.
  writeVolume({"mask"}, 1, [](int, int, int) { return 0.5; });
  for (int a = 1; a <= 3; a++) writeAtlas(a, 1, texture, isLabelled);
  for (const Program &program : programs) {
    // The default search width of 1 only compares patches at the same place. All three atlases
    // then agree, so the share is exactly 0 or 1.
    const Vote vote;
    const Outcome outcome = run(program.name, vote.arguments(program));
    ASSERT_EQ(outcome.status, 0) << program.name << outcome.err;
    const Plane result = readFloatImage<2>(vote.result(program, 1));
    for (int y = 0; y < height; y++)
      for (int x = 0; x < width; x++)
        ASSERT_EQ(result.voxels[y * width + x], box.holds(x, y) && isLabelled(0, y, x))
            << program.name << " at " << x << " " << y;
  }
  writeVolume({"mask"}, 1, [](int, int i, int) { return i > 5; });
  const Program &masked = find("patch-vote-masked");
  EXPECT_EQ(run(masked.name, Vote().arguments(masked)).err,
            "mask.img: all pixels are 0 or 1, so none is labelled; set undecided pixels to 0.5\n");
  // Columns count from 0, so a box that starts at x = 15 just misses the slice.
  writeBox({width, 0, 9, 8});
  Words arguments = Vote().arguments(find("patch-vote-split"));
  arguments.push_back("more");
  EXPECT_EQ(run("patch-vote-split", arguments).err,
            "surplus argument 'more' is ignored\n"
            "TestingROI.txt: the box lies outside the slices, which have 15 x 13 pixels\n");
  Vote reversed;
  // The box still lies outside the slices, but neither of these runs mentions it: the first stops
  // at the empty range, the second labels nothing.
  reversed.firstSlice = 2;
  EXPECT_EQ(run("patch-vote-split", reversed.arguments(find("patch-vote-split"))).err,
            "Slices 2 to 1: this range is empty\n");
  reversed.lastSlice = 0;  // only cuts the slices
  EXPECT_EQ(run("patch-vote-split", reversed.arguments(find("patch-vote-split"))).err, "");
}

// Every patch of the target has the variance 200 / 3. The second atlas is twice as bright, which
// gives a similarity of 0.64 and a weight of 1/e. The third one is closer, but with the smallest
// scale, both weights are 0 in single precision.
TEST_F(Votes, AreWeightedByDistance) {
  writeBox({5, 5, 4, 4});
  const auto stripes = [](int, int, int j) { return 10 * (j % 3 + 1); };
  writeTarget(1, stripes);
  writeAtlas(1, 1, stripes, [](int, int, int) { return 1; });
  writeAtlas(
      2, 1, [&](int, int, int j) { return 2 * stripes(0, 0, j); }, [](int, int, int) { return 0; });
  writeAtlas(
      3, 1, [&](int, int, int j) { return 1.5 * stripes(0, 0, j); },
      [](int, int, int) { return 1; });
  // In the first case the identical atlas has weight 1 and the brighter one 1/e, so the share is 1
  // / 1.367879 = 0.731059. A threshold of 0.7 shuts out the similarity of 0.64 and leaves 1. In
  // the last case the distances 0.03375 and 0.015 become 337.5 and 150 after scaling; both weights
  // vanish, yet the closer atlas 3 must win.
  const struct {
    int firstAtlas, lastAtlas;
    const char *threshold, *scale;
    double share;
  } cases[] = {
      {1, 2, "0.5", "0.03375", 0.731059}, {1, 2, "0.7", "0.03375", 1}, {2, 3, "0.5", "0.0001", 1}};
  Vote vote;
  vote.aside = 0;
  for (const auto &c : cases) {
    vote.firstAtlas = c.firstAtlas;
    vote.lastAtlas = c.lastAtlas;
    vote.threshold = c.threshold;
    vote.scale = c.scale;
    const Program &split = find("patch-vote-split");
    ASSERT_EQ(run(split.name, vote.arguments(split)).status, 0);
    // Pixel 6, 6 lies inside the box and far enough from the border that no patch is clamped.
    EXPECT_NEAR(readFloatImage<2>(vote.result(split, 1)).voxels[6 * width + 6], c.share, 1e-6);
  }
}

// All comparisons add 1e-6 to the similarity, ratio or distance. For identical patches this decides
// whether they pass.
TEST_F(Votes, HaveExactThresholds) {
  writeBox({5, 5, 4, 4});
  const auto texture = [](int, int i, int j) { return noise(0, i, j, 0); };
  writeTarget(1, texture);
  writeAtlas(1, 1, texture, [](int, int, int) { return 1; });
  // An identical patch has similarity 1, which passes a threshold of 1 only thanks to the added
  // 1e-6. For moments it is the upper limit that decides: 1 / 0.9999995 is about 1.0000005 and
  // lies below 1.000001, while 1 / 0.99999 lies above it. For channels, 0 + 1e-6 isn't below
  // 0.000001 but is below 0.0000011.
  const struct {
    const char *program, *threshold;
    bool passes;
  } cases[] = {{"patch-vote-split", "1", true},
               {"patch-vote-split", "1.000002", false},
               {"patch-vote-moments", "0.9999995", false},
               {"patch-vote-moments", "0.99999", true},
               {"patch-vote-descriptor", "0.000001", false},
               {"patch-vote-descriptor", "0.0000011", true}};
  Vote vote;
  vote.lastAtlas = vote.atlases = 1;
  for (const auto &c : cases) {
    const Program &program = find(c.program);
    vote.threshold = c.threshold;
    const Outcome outcome = run(c.program, vote.arguments(program));
    // A run in which no patch passes still ends with status 0; only the message and the NaN pixels
    // tell.
    ASSERT_EQ(outcome.status, 0);
    EXPECT_EQ(outcome.err.find("no pixel was labelled") == std::string::npos, c.passes)
        << c.program << " " << c.threshold << ": " << outcome.err;
    const float share = readFile<float>(vote.result(program, 1))[6 * width + 6];
    EXPECT_TRUE(c.passes ? share == 1 : std::isnan(share))
        << c.program << " " << c.threshold << ": " << share;
  }
  // Constant patches never vote, but this is normal in air.
  writeTarget(1, [](int, int, int) { return 1; });
  const Program &split = find("patch-vote-split");
  EXPECT_EQ(run(split.name, vote.arguments(split)).err, "");
}

// Ten rows are divided into three parts, the last of which has four rows.
TEST_F(Votes, PartsAddUp) {
  writeBox({2, 1, 11, 10});
  writeTarget(2, [](int k, int i, int j) { return noise(k, i, j, 0); });
  // The atlas differs slightly from the target, so the weights are fractions and a wrong sum would
  // show up.
  writeAtlas(
      1, 2, [](int k, int i, int j) { return noise(k, i, j, 0) + noise(i, j, k, 1) / 9; },
      [](int, int i, int j) { return i > j; });
  Vote vote;
  vote.lastAtlas = vote.atlases = 1;
  vote.search = 3;
  vote.lastSlice = 2;
  const Program &split = find("patch-vote-split");
  // Runs all parts, merges them for both slices and stacks the slices into a volume. A failed
  // assertion only leaves this lambda, not the test.
  const auto stack = [&](const std::string &name) {
    // Only the very first run cuts slices: cuts drops to 0 after it and stays there, so the second
    // call of stack reuses the same files.
    for (vote.part = 1; vote.part <= vote.parts; vote.part++, vote.cuts = 0)
      ASSERT_EQ(run(split.name, vote.arguments(split)).status, 0);
    const std::string parts = std::to_string(vote.parts);
    ASSERT_EQ(run("tile-merge-range", {"ProbSlice", "1", "2", parts, name}).status, 0);
    ASSERT_EQ(
        run("probability-slice-stacker", {name, "target.img", "2", "1", "2", name + ".img"}).status,
        0);
  };
  stack("whole");
  vote.parts = 3;
  stack("parts");
  // Compares the files byte by byte, so dividing the work must not change even the last bit.
  EXPECT_EQ(readText("parts.img"), readText("whole.img"));
  // Two volumes of zeros would also be equal, so the result must contain something else.
  EXPECT_NE(readFile<float>("whole.img"), std::vector<float>(width * height * 2));
}

TEST_F(Votes, CutAllSlicesInOrder) {
  writeBox({0, 0, 5, 5});
  writeTarget(2, [](int, int, int) { return 1; });
  standIns.workAndLogTo("log");
  Vote vote;
  vote.lastAtlas = vote.atlases = 1;
  // Runs a program and compares the log with the commands expected for each volume and slice. File
  // names count slices from 1 but the argument from 0, as in
  // ImageReadExtractWrite|target.img|TestImageSlice_S1.img|0. The string last holds a further
  // argument, if there is one.
  const auto expectCuts = [&](const std::string &program, const std::string &command,
                              const std::string &last,
                              const std::vector<std::pair<std::string, std::string>> &cuts) {
    // Otherwise the log would still contain the commands of the program before.
    std::filesystem::remove("log");
    for (const auto &[volume, slice] : cuts)
      for (const char *ending : {".img", ".hdr"})
        if (!exists(volume + ending))
          std::filesystem::copy(std::string("target") + ending, volume + ending);
    run(program, vote.arguments(find(program)));
    std::string expected;
    for (const auto &[volume, slice] : cuts)
      for (const char *number : {"1", "2"})
        expected += command + "|" + volume + ".img|" + slice + "_S" + number + ".img|" +
                    (*number == '1' ? "0" : "1") + last + "\n";
    // Slices are cut in a scratch folder, whose name is random, and moved when all are complete.
    EXPECT_EQ(std::regex_replace(readText("log"), std::regex("\\.slices-.{6}/"), ""), expected);
  };
  setenv("OMP_NUM_THREADS", "1", 1);  // with more threads, the order varies
  expectCuts("patch-vote-masked", "ImageReadExtractWrite", "",
             {{"target", "TestImageSlice"},
              {"mask", "MaskImageSlice"},
              {"atlas1", "AtlasImage1"},
              {"atlas1_Pro", "AtlasPro1"}});
  expectCuts("patch-vote-moments", "ImageReadExtractWrite", "",
             {{"target", "TestImageSlice"},
              {"target_f1", "TestFeature_f1"},
              {"target_f2", "TestFeature_f2"},
              {"atlas1", "AtlasImage1"},
              {"atlas1_Pro", "AtlasPro1"},
              {"atlas1_f1", "AtlasFeature1_f1"},
              {"atlas1_f2", "AtlasFeature1_f2"}});
  expectCuts("patch-vote-oriented", "plane-cut-single", "|2",
             {{"target", "TestImageSlice"},
              {"atlas_img1_aligned_uc_128", "AtlasImage1"},
              {"atlas_img1_aligned_pro_uc_128", "AtlasPro1"}});
  // The setting belongs to the whole process and would otherwise carry over to the tests that
  // follow.
  unsetenv("OMP_NUM_THREADS");
}

TEST_F(Votes, RejectInvalidInputBeforeStartingAnyProgram) {
  writeTarget(2, [](int, int, int) { return 1; });
  standIns.logTo("log");
  const auto expectStop = [&](const char *program, const char *reason,
                              const std::function<void(Vote &)> &change) {
    Vote vote;
    change(vote);
    const Outcome outcome = run(program, vote.arguments(find(program)));
    EXPECT_EQ(outcome.status, 1) << reason;
    EXPECT_NE(outcome.err.find(reason), std::string::npos) << reason << ": " << outcome.err;
    EXPECT_FALSE(exists("log")) << reason;
  };
  // No box has been written yet, so the file is missing; after that it has one number too few.
  expectStop("patch-vote-split", "TestingROI.txt", [](Vote &) {});
  writeText("TestingROI.txt", "1 2 3\n");
  expectStop("patch-vote-split", "TestingROI.txt", [](Vote &) {});
  writeBox({0, 0, 5, 5});
  expectStop("patch-vote-split", "NumberofDivision", [](Vote &v) { v.parts = 0; });
  expectStop("patch-vote-split", "part 4 of 3", [](Vote &v) { v.parts = 3, v.part = 4; });
  expectStop("patch-vote-split", "DivisionThisThreadMaster", [](Vote &v) { v.part = 0; });
  expectStop("patch-vote-split", "PatchSize: 4", [](Vote &v) { v.patch = 4; });
  // -1 % 2 is -1 in C++, so a test for a remainder of 0 would catch 4 but not this size.
  expectStop("patch-vote-moments", "PatchSize: -1", [](Vote &v) { v.patch = -1; });
  expectStop("patch-vote-split", "SearchVolumeSize", [](Vote &v) { v.search = 0; });
  expectStop("patch-vote-split", "SearchOffSet", [](Vote &v) { v.aside = -1; });
  expectStop("patch-vote-split", "WeightPara", [](Vote &v) { v.scale = "0"; });
  expectStop("patch-vote-split", "Atlases 1 to 4 were requested, but NumberofAtlas",
             [](Vote &v) { v.lastAtlas = 4; });
  // The target has two slices, so the range ends one too late; the next case starts one too early.
  expectStop("patch-vote-split", "Slices 2 to 3",
             [](Vote &v) { v.firstSlice = 2, v.lastSlice = 3; });
  expectStop("patch-vote-moments", "Slices 0 to 1", [](Vote &v) { v.firstSlice = 0; });
}

TEST_F(Votes, NeverUseSlicesOfAnotherPatient) {
  writeBox({0, 0, 5, 5});
  const auto texture = [](int k, int i, int j) { return noise(k, i, j, 0); };
  writeTarget(1, texture);
  // Atlas 3 has one slice more than the target. This only causes a warning at the start of the
  // error output, and the run succeeds.
  for (int a = 1; a <= 3; a++) writeAtlas(a, a == 3 ? 2 : 1, texture, texture);
  const Program &split = find("patch-vote-split");
  Vote vote;
  Outcome outcome = run(split.name, vote.arguments(split));
  EXPECT_EQ(outcome.status, 0);
  EXPECT_EQ(outcome.err.find("atlas3.img: has 2 slices instead of 1;"), 0u) << outcome.err;
  // From here on, no run may create this file again. The slices cut by the first run stay, and the
  // failing runs must not fall back on them.
  std::filesystem::remove(vote.result(split, 1));

  standIns.failOn("atlas2_Pro.img");
  outcome = run(split.name, vote.arguments(split));
  EXPECT_EQ(outcome.status, 1);
  EXPECT_NE(outcome.err.find("this command failed: ImageReadExtractWrite atlas2_Pro.img .slices-"),
            std::string::npos)
      << outcome.err;
  // Some extractors end with status 0 even if there is no volume.
  standIns.failOn("nothing");
  standIns.replace("ImageReadExtractWrite", "[ ! -e \"$1\" ] || exec '" STAND_IN "' \"$@\"");
  // AtlasPro2_S1.img still exists from the first run, but it must not pass for a slice that this
  // run has cut.
  std::filesystem::rename("atlas2_Pro.img", "elsewhere.img");
  outcome = run(split.name, vote.arguments(split));
  EXPECT_EQ(outcome.status, 1);
  EXPECT_NE(outcome.err.find("did not create AtlasPro2_S1.img"), std::string::npos) << outcome.err;
  EXPECT_FALSE(exists(vote.result(split, 1)));
  // Without cutting, the program depends on the files it finds, so a missing slice and then one of
  // the wrong size must stop it.
  vote.cuts = 0;
  std::filesystem::remove("AtlasPro2_S1.img");
  outcome = run(split.name, vote.arguments(split));
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(outcome.err.find("AtlasPro2_S1.img: this slice file is missing; set Conv"), 0u)
      << outcome.err;
  // A readable image, but with 4 x 4 instead of 15 x 13 pixels.
  writeFloatImage("AtlasPro2_S1.img", FloatImage<2>([] {
                    ImageGrid<2> grid;
                    grid.size = {4, 4};
                    return grid;
                  }()));
  outcome = run(split.name, vote.arguments(split));
  EXPECT_EQ(outcome.status, 1);
  EXPECT_NE(outcome.err.find("AtlasPro2_S1.img: 4 x 4 voxels"), std::string::npos) << outcome.err;
  EXPECT_FALSE(exists(vote.result(split, 1)));
}

}  // namespace
