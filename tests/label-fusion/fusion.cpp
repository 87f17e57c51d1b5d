/*
 * Runs the label-fusion programs on small synthetic volumes and checks their reports, printed text
 * and output volumes. A test fills a Bench, whose first volume is the target to be labelled and
 * whose later ones are the atlases that vote. The Bench then writes the parameter file "p" and
 * starts a program in its working folder. Each run reuses the names "p", "report" and "result", so
 * a test must read its files before it starts the next run.
 */
#include "tests/label-fusion/bench.h"

namespace {

// All but the last are values of PBL_Method for atlas-fusion-bench. With "iterative", fuse()
// starts joint-fusion-iterative instead.
constexpr const char *methods[] = {"MV", "LWV", "NonLocal", "SPBL", "JPBL", "iterative"};

// Label 7 in a box of 8 x 8 x 8 voxels. At least two voxels stay free on every side, so tests can
// move the box by up to two rows without cutting it off: with i + 2, it fills rows 2 to 9 instead
// of 4 to 11.
int cube(int k, int i, int j) {
  return i >= 4 && i < 12 && j >= 3 && j < 11 && k >= 2 && k < 10 ? 7 : 0;
}

}  // namespace

// With identical atlases, every vote is unanimous and every patch has an exact match, so any
// deviation from the input labels is an error of the method and not of the data.
TEST(Fusion, ReproducesTheLabelsOfIdenticalAtlases) {
  const Bytes image = volume(texture), labels = volume(nestedLabels);
  Bench bench;
  for (int i = 0; i < 4; i++) bench.add(image, labels);
  for (const char *method : methods) {
    const Outcome outcome = bench.fuse(method, {{"TotalIter", "3"}});
    EXPECT_EQ(outcome.status, 0) << method << outcome.err;
    // The second iteration of JPBL brings no improvement, so there must not be a third one, which
    // would be printed as number 4.
    EXPECT_EQ(outcome.out.find("\n4: "), std::string::npos) << method;
    // The report numbers the labels from 1 in ascending order, with the label's value in brackets.
    // The background, label 0, has no line of its own.
    const std::string report =
        "#1 (10) = 1.000000\n#2 (150) = 1.000000\nOverall Ratio is 1.000000\n";
    EXPECT_EQ(readText("report"), report) << method;
    // The program must also print the whole report, directly before the line with the running
    // time.
    EXPECT_NE(outcome.out.find(report + "Work took "), std::string::npos) << method;
    EXPECT_EQ(readFile<unsigned char>("result"), labels) << method;
  }
}

TEST(Fusion, ClosesTheLabelsOfTargetAndAtlases) {
  // The cube without one voxel in its interior, which a closing with radius 1 can fill.
  auto holed = [](int k, int i, int j) { return k == 5 && i == 7 && j == 6 ? 0 : cube(k, i, j); };
  // The hole is first in the target and then in the only voting atlas. If the programs closed just
  // one of the two, the result and the target would differ by one voxel in one of these rounds,
  // and the ratio could reveal it.
  for (const bool atTarget : {true, false}) {
    Bench bench;
    bench.add(volume(texture), atTarget ? volume(holed) : volume(cube));
    bench.add(volume(texture), atTarget ? volume(cube) : volume(holed));
    bench.fuse("MV", {{"ClosingRadius", "1"}});
    EXPECT_EQ(readText("report"), "#1 (7) = 1.000000\nOverall Ratio is 1.000000\n") << atTarget;
  }
}

// The atlases are copies of the target, moved by one row: what the target has in row i, they have
// in row i - 1. A method that compares patches within one voxel can undo this, while a vote at the
// same position can't.
TEST(Fusion, SearchesAroundThePoint) {
  Bench bench;
  bench.add(volume(texture), volume(cube));
  for (int n = 0; n < 3; n++)
    bench.add(volume([](int k, int i, int j) { return texture(k, i + 1, j); }),
              volume([&](int k, int i, int j) { return cube(k, i + 1, j); }));
  bench.fuse("MV");
  // The target's cube fills rows 4 to 11 and the atlases' cubes rows 3 to 10. They share 7 of 8
  // rows, which gives 0.875. This shows that the perfect result below comes from the search.
  EXPECT_EQ(readText("report"), "#1 (7) = 0.875000\nOverall Ratio is 0.875000\n");
  for (const char *radius : {"0", "1"}) {
    bench.fuse("NonLocal", {{"PatchSize", "1"},
                            {"SearchSize", "1"},
                            {"DilationRadius", "3"},
                            {"MultipleEstimationRadius", radius}});
    EXPECT_EQ(readText("report"), "#1 (7) = 1.000000\nOverall Ratio is 1.000000\n") << radius;
  }
}

// The target's cube ends at row 11, but those of the atlases end at row 9. The labels must thus
// advance by two rows, while DilationRadius keeps its default of 1.
TEST(Fusion, StructuresCanGrowWithEachIteration) {
  Bench bench;
  bench.add(volume(texture), volume(cube));
  for (int n = 0; n < 3; n++)
    bench.add(volume([](int k, int i, int j) { return texture(k, i + 2, j); }),
              volume([](int k, int i, int j) { return cube(k, i + 2, j); }));
  const Outcome outcome =
      bench.fuse("JPBL", {{"PatchSize", "1"}, {"SearchSize", "2"}, {"TotalIter", "2"}});
  // The first iteration is printed as number 2 and the second as number 3. The second one must
  // bring the result closer to the target.
  EXPECT_GT(printed(outcome, "\n3: "), printed(outcome, "\n2: "));
}

// One atlas matches exactly. The intensities of the other two are higher by 1.
TEST(Fusion, LocalVotesAreWeightedBySimilarity) {
  // The target has both labels because LWV gives only labels that occur in the target's own file.
  // With a single label here, the other one could not win.
  auto halves = [](int, int i, int) { return i < rows / 2 ? 1 : 2; };
  Bench bench;
  bench.add(volume(texture), volume(halves));
  bench.add(volume(texture), volume([](int, int, int) { return 1; }));
  for (int i = 0; i < 2; i++)
    bench.add(volume([](int k, int i, int j) { return texture(k, i, j) + 1; }),
              volume([](int, int, int) { return 2; }));
  // The exact atlas votes for 1 and the two brighter ones for 2. Majority voting thus gives 2.
  // With LWV, the pair wins only if each of its votes weighs more than half as much as the exact
  // one, which must be so for Sigma 2 but not for Sigma 1. The values 0.001 and 0 test the limit
  // at which only the exact match counts.
  const struct {
    const char *method, *sigma;
    int label;
  } cases[] = {
      {"MV", "1", 2}, {"LWV", "1", 1}, {"LWV", "2", 2}, {"LWV", "0.001", 1}, {"LWV", "0", 1}};
  for (const auto &c : cases) {
    bench.fuse(c.method, {{"Sigma", c.sigma}});
    // The label must be the same in the entire volume, including the voxels at its border, whose
    // patches are incomplete.
    EXPECT_EQ(readFile<unsigned char>("result"), Bytes(rows * columns * slices, c.label))
        << c.method << c.sigma;
  }
}

// The expected values were computed by a simple implementation of each method, which only loops
// over points, atlases and voxels. The cases are chosen so that every threshold, count and weight
// of the methods affects the result.
TEST(Fusion, AgreesWithASimpleImplementation) {
  Bench bench;
  for (int n = 0; n < 5; n++)
    bench.add(volume([=](int k, int i, int j) {
                // Adds a pattern of 0 to 22 that differs between the atlases and is 0 for the
                // target. For n = 2 and i = j = k = 1, it is 2 * (7 + 5 + 3 + 4) % 23 = 38 % 23 =
                // 15. As texture() is at most 190, the sum still fits into a byte.
                return texture(k, i, j) + n * (7 * i + 5 * j + 3 * k + 2 * n) % 23;
              }),
              volume([=](int k, int i, int j) {
                // Each n gets its own shift of (k, i, j): none for 0, then (0, 1, 0), (0, 0, -1),
                // (1, 1, -1) and (1, 0, 0). The atlases therefore disagree along the edges of the
                // labels.
                return nestedLabels(k + n / 3, i + n % 2, j - n / 2 % 2);
              }));
  // The agreement is text, so the comparison covers all six printed decimals without a tolerance.
  const struct {
    const char *method;
    Settings settings;
    const char *agreement;
  } cases[] = {
      {"LWV", {{"NeedNormalization", "1"}, {"Sigma", "0.5"}}, "0.728411"},
      {"NonLocal",
       {{"NeedNormalization", "1"},
        {"Sigma", "0.3"},
        {"MultipleEstimationRadius", "1"},
        {"NCC_Threshold", "0.7"}},
       "0.694254"},
      // All votes have the weight 1, which leads to many ties.
      {"NonLocal", {{"SearchSize", "0"}, {"Sigma", "1e30"}, {"NCC_Threshold", "0"}}, "0.694058"},
      {"SPBL", {{"NCC_Threshold", "0.9998"}}, "0.702686"},
      {"SPBL",
       {{"NeedNormalization", "1"},
        {"MultipleEstimationRadius", "1"},
        {"NCC_Threshold", "0.99"},
        {"DilationRadius", "2"}},
       "0.699082"},
      {"JPBL",
       {{"QuadticTermStrethness", "500"},
        {"QuadticTermStrethness_Second", "0.5"},
        {"TotalIter", "3"},
        {"SelectPercentage", "0.2"}},
       "0.733399"},
      {"JPBL",
       {{"NeedNormalization", "1"},
        {"MultipleEstimationRadius", "1"},
        {"QuadticTermStrethness", "5"},
        {"QuadticTermStrethness_Second", "0.3"},
        {"TotalIter", "3"},
        {"NCC_Threshold", "0.99"}},
       "0.692670"},
      {"iterative",
       {{"Sigma", "50"},
        {"QuadticTermStrethness", "500"},
        {"QuadticTermStrethness_Second", "900"},
        {"TotalIter", "3"}},
       "0.714074"},
      {"iterative",
       {{"NeedNormalization", "1"},
        {"MultipleEstimationRadius", "1"},
        {"Sigma", "0.5"},
        {"QuadticTermStrethness", "1"},
        {"QuadticTermStrethness_Second", "3"},
        {"TotalIter", "3"},
        {"NCC_Threshold", "0.99"}},
       "0.683041"},
  };
  for (const auto &c : cases) {
    Settings settings = c.settings;
    // insert() keeps existing keys, so the case with SearchSize 0 is not changed to 1.
    settings.insert({{"PatchSize", "1"}, {"SearchSize", "1"}});
    EXPECT_EQ(bench.fuse(c.method, settings).status, 0);
    const std::string report = readText("report");
    EXPECT_EQ(report.substr(report.find("Overall")),
              std::string("Overall Ratio is ") + c.agreement + "\n")
        << c.method;
  }
}

// There is only one candidate per voxel, which must be used whatever the threshold is.
TEST(Fusion, WorksWithASingleAtlas) {
  const Bytes labels = volume(nestedLabels);
  Bench bench;
  bench.add(volume(texture), labels);
  // Swapping k and i gives the atlas intensities unlike the target's, so that its patches can fail
  // the high threshold. Its labels are still the right ones, and the result must equal them.
  bench.add(volume([](int k, int i, int j) { return texture(i, k, j); }), labels);
  for (const char *method : {"SPBL", "JPBL", "iterative"})
    for (const char *threshold : {"0.9999", "0"}) {
      const Outcome outcome = bench.fuse(
          method, {{"NCC_Threshold", threshold}, {"TotalIter", "2"}, {"PatchSize", "1"}});
      EXPECT_EQ(outcome.status, 0) << outcome.err;
      EXPECT_EQ(readFile<unsigned char>("result"), labels) << method << threshold;
    }
}

TEST(Fusion, MatchesHistograms) {
  Bench bench;
  const Bytes image = volume(texture), labels = volume(nestedLabels);
  bench.add(image, labels);
  // Halving integers drops the lowest bit, so matching can't restore the target's intensities
  // exactly. This is why a difference remains below.
  bench.add(volume([](int k, int i, int j) { return texture(k, i, j) / 2; }), labels);
  const Bytes none(image.size());
  bench.add(none, labels);
  bench.fuse("MV", {{"MatchHistogram", "yes"}, {"SaveRegResult", "yes"}});
  // An atlas that is 0 everywhere must pass through unchanged. In contrast, a mask with the values
  // 0 and 100 is refused, as RefusesInvalidSettings checks.
  EXPECT_EQ(readFile<float>("BestAtals-2.img"), std::vector<float>(none.begin(), none.end()));
  const auto matched = readFile<float>("BestAtals-1.img");
  ASSERT_EQ(matched.size(), image.size());
  double difference = 0;
  for (size_t i = 0; i < image.size(); i++) difference += std::fabs(matched[i] - image[i]);
  EXPECT_EQ(difference, 2972);  // about 1 per voxel, as with a simple implementation
}

TEST(Fusion, ResultsDoNotDependOnTheNumberOfThreads) {
  Bench bench;
  for (int n = 0; n < 4; n++)
    bench.add(volume([=](int k, int i, int j) { return texture(k, i + n / 2, j + n % 2) + n; }),
              volume([=](int k, int i, int j) { return nestedLabels(k, i + n / 2, j + n % 2); }));
  const Settings settings = {{"PatchSize", "1"},
                             {"SearchSize", "1"},
                             {"ClosingRadius", "2"},
                             {"MultipleEstimationRadius", "1"},
                             {"NeedNormalization", "1"},
                             {"EmsampleTimes", "2"},
                             {"SparsenessLambda", "0.9"},
                             {"TotalIter", "2"},
                             {"QuadticTermStrethness", "0.5"}};
  // The running time differs from run to run, so the output is compared only up to it.
  auto withoutTime = [](const std::string &out) { return out.substr(0, out.find("Work took")); };
  for (const char *method : methods) {
    std::string report[2], out[2];
    Bytes result[2];
    for (int many : {0, 1}) {
      // The fusion program inherits this variable from the test's process.
      setenv("OMP_NUM_THREADS", many ? "4" : "1", 1);
      out[many] = withoutTime(bench.fuse(method, settings).out);
      report[many] = readText("report");
      result[many] = readFile<unsigned char>("result");
    }
    EXPECT_EQ(report[0], report[1]) << method;
    EXPECT_EQ(out[0], out[1]) << method;
    EXPECT_EQ(result[0], result[1]) << method;
  }
  // The variable outlives this test, so it is set to a fixed value that does not depend on the
  // last round of the loop.
  setenv("OMP_NUM_THREADS", "2", 1);
}

TEST(Fusion, SavesTheResultOfEachIteration) {
  Bench bench;
  for (int i = 0; i < 5; i++) bench.add(volume(texture), volume(nestedLabels));
  const Outcome outcome = bench.fuse("iterative", {{"TotalIter", "2"},
                                                   {"EmsampleTimes", "2"},
                                                   {"EnsampleAtlasNum", "3"},
                                                   {"EnsampleBaseNum", "2"},
                                                   {"MultipleEstimationRadius", "1"}});
  EXPECT_EQ(readFile<unsigned char>("IntermediateResult-2.img"), readFile<unsigned char>("result"));
  EXPECT_FALSE(exists("IntermediateResult-3.img"));
  // Identical atlases leave no doubt about any label, hence an entropy of 0 everywhere.
  EXPECT_EQ(readFile<float>("Entropy.img"), std::vector<float>(rows * columns * slices));
  EXPECT_EQ(readFile<float>("Confidence.img").size(), size_t(rows * columns * slices));
  // The two best atlases are in every subset; the third one is random.
  int subsets = 0;
  // Four atlases remain beside the target, numbered from 0. A subset has three, two of which are
  // fixed, so the third is 2 or 3.
  for (const char *drawn : {"2", "3"}) {
    const std::string subset = "Ensample order is: \n0 \n1 \n" + std::string(drawn) + " \n\n";
    // Stepping past the start of each match keeps the loop from finding it again forever.
    for (size_t at = 0; (at = outcome.out.find(subset, at)) != std::string::npos; at++) subsets++;
  }
  // Two iterations with two subsets each make four, whichever atlases are drawn.
  EXPECT_EQ(subsets, 4) << outcome.out;

  // With 0 iterations there is no fusion, and the result has no labels.
  const Outcome none = bench.fuse("iterative", {{"TotalIter", "0"}, {"SelectPercentage", "10"}});
  EXPECT_EQ(none.status, 0);
  // Both settings only cause a warning here, and the program still succeeds. JPBL, however,
  // refuses 0 iterations, as the next test checks.
  EXPECT_NE(none.err.find("p: TotalIter = 0, "), std::string::npos) << none.err;
  EXPECT_NE(none.err.find("p: SelectPercentage = 10 keeps all"), std::string::npos) << none.err;
  EXPECT_EQ(readFile<unsigned char>("result"), Bytes(rows * columns * slices));
}

TEST(Fusion, RefusesInvalidSettings) {
  Bench bench;
  // One target and two atlases make the defaults of BestAtlasNum, EnsampleAtlasNum and
  // EnsampleBaseNum 2. An EnsampleAtlasNum of 3 is thus above the first limit, and 1 is below the
  // other.
  for (int i = 0; i < 3; i++) bench.add(volume(texture), volume(nestedLabels));
  writeFile("zeros", Bytes(rows * columns * slices));
  writeFile("mask", volume([](int, int i, int) { return i < 4 ? 0 : 100; }));
  // Each case changes valid settings just enough to cause its message. Some cases occur twice
  // because one run must print two messages. The first case shows that a value ends before a
  // semicolon and that names of methods are case-sensitive. In the case with two commas, the empty
  // name ends the list, so only one file counts.
  const struct {
    Settings settings;
    const char *message;
  } cases[] = {
      {{{"PBL_Method", "mv ; majority\r"}}, "PBL_Method is \"mv\", not one of"},
      {{{"Image_X_Size", "0"}}, "Image_X_Size = 0"},
      {{{"Image_Z_Size", "13"}}, "image2.img: the file is shorter than 16 x 14 x 13 voxels"},
      {{{"PatchSize", "-1"}}, "PatchSize = -1"},
      {{{"SearchSize", "two"}}, "SearchSize = two"},
      {{{"AtlasNum", "1"}}, "AtlasNum = 1"},
      {{{"AtlasNum", "4"}}, "AtlasNum = 4, but AtlasFiles lists 3"},
      {{{"LabelFiles", "labels1.img,,labels3.img"}}, "LabelFiles lists 1"},
      {{{"AtlasFiles", "image1.img,image2.img,missing"}}, "./missing"},
      {{{"AtlasFiles", "zeros,image2.img,image3.img"}, {"MatchHistogram", "1"}},
       "./zeros: too few different intensities for a histogram\n"},
      {{{"AtlasFiles", "image1.img,mask,image3.img"}, {"MatchHistogram", "1"}},
       "./mask: too few different intensities for a histogram\n"},
      {{{"BestAtlasNum", "0"}}, "BestAtlasNum = 0"},
      {{{"BestAtlasNum", "3"}, {"AtlasFiles", "image1.img,image2.img,missing"}},
       "p: BestAtlasNum = 3, but there are only 2 atlases "},
      {{{"PBL_Method", "JPBL"}, {"EmsampleTimes", "0"}}, "EmsampleTimes = 0"},
      {{{"PBL_Method", "JPBL"}, {"TotalIter", "0"}}, "TotalIter = 0"},
      {{{"PBL_Method", "JPBL"}, {"EnsampleAtlasNum", "0"}}, "EnsampleAtlasNum = 0"},
      {{{"Sigma", "-0.5"}}, "Sigma = -0.5"},
      {{{"EnsampleAtlasNum", "3"}}, "ensmaple atlas num > best atlas num.\n"},
      {{{"EnsampleAtlasNum", "3"}}, "p: BestAtlasNum = 2 is below EnsampleAtlasNum = 3\n"},
      {{{"EnsampleAtlasNum", "1"}}, "ensample atlas num < basenum\n"},
      {{{"EnsampleAtlasNum", "1"}}, "p: EnsampleAtlasNum = 1 is below EnsampleBaseNum = 2\n"},
  };
  for (const auto &c : cases) {
    Settings settings = c.settings;
    settings.insert({"PBL_Method", "MV"});
    // fuse() would replace the PBL_Method of a case by its own argument, so the test writes the
    // file and starts the program itself.
    bench.writeParameters(settings);
    const Outcome outcome = run("atlas-fusion-bench", {"p", "report", "1", "result"});
    EXPECT_EQ(outcome.status, 1) << c.message;
    EXPECT_NE((outcome.out + outcome.err).find(c.message), std::string::npos) << outcome.err;
    // This check needs a folder in which no run has succeeded yet, because an earlier report would
    // still be there.
    EXPECT_FALSE(exists("report")) << c.message;
  }
  // The parameters are valid again, so the refusals below come from the arguments: no number of a
  // target, the numbers 0 and 4 although the three atlases count from 1, and a parameter file that
  // doesn't exist.
  bench.writeParameters({{"PBL_Method", "MV"}});
  for (const std::vector<std::string> &arguments : std::vector<std::vector<std::string>>{
           {"p", "out"}, {"p", "out", "0"}, {"p", "out", "4"}, {"missing", "out", "1"}})
    expectRefusal("atlas-fusion-bench", arguments);
}

TEST(Fusion, UsesTheLabelsOfTheTargetsFile) {
  Bench bench;
  const auto none = volume([](int, int, int) { return 0; });
  bench.add(volume(texture), none);
  for (int i = 0; i < 2; i++) bench.add(volume(texture), volume(nestedLabels));
  const std::string message = "./labels1.img: does not contain label 10.";
  // The missing label causes a message, but the program still writes a result, which is empty
  // because the target's file offers no label to choose.
  EXPECT_NE(bench.fuse("LWV").err.find(message), std::string::npos);
  EXPECT_EQ(readFile<unsigned char>("result"), none);
  // Majority voting keeps all labels.
  EXPECT_EQ(bench.fuse("MV").err.find("does not contain"), std::string::npos);
  EXPECT_EQ(readFile<unsigned char>("result"), volume(nestedLabels));
  // For a target without labels of its own, users can name the label file of an atlas.
  const Outcome outcome =
      bench.fuse("LWV", {{"LabelFiles", "labels2.img,labels2.img,labels3.img"}});
  EXPECT_EQ(outcome.err.find("does not contain"), std::string::npos) << outcome.err;
  // The target's image is unchanged. Naming another label file is enough to make LWV find the
  // labels.
  EXPECT_EQ(readFile<unsigned char>("result"), volume(nestedLabels));
}
