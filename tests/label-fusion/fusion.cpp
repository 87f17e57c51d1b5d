#include "tests/label-fusion/bench.h"

namespace {

constexpr const char *methods[] = {"MV", "LWV", "NonLocal", "SPBL", "JPBL", "iterative"};

}  // namespace

TEST(Fusion, GivesBackTheLabelsOfIdenticalAtlases) {
  const Bytes image = volume(texture), labels = volume(nestedLabels);
  Bench bench;
  for (int i = 0; i < 4; i++) bench.add(image, labels);
  for (const char *method : methods) {
    const Outcome outcome = bench.fuse(method);
    EXPECT_EQ(outcome.status, 0) << method << outcome.err;
    const std::string report =
        "#1 (10) = 1.000000\n#2 (150) = 1.000000\nOverall Ratio is 1.000000\n";
    EXPECT_EQ(readText("report"), report) << method;
    EXPECT_NE(outcome.out.find(report + "Work took "), std::string::npos) << method;
    EXPECT_EQ(readFile<unsigned char>("result"), labels) << method;
  }
}

TEST(Fusion, SearchesAroundThePoint) {
  auto cube = [](int k, int i, int j) {
    return i >= 4 && i < 12 && j >= 3 && j < 11 && k >= 2 && k < 10 ? 7 : 0;
  };
  Bench bench;
  bench.add(volume(texture), volume(cube));
  for (int n = 0; n < 3; n++)
    bench.add(volume([](int k, int i, int j) { return texture(k, i + 1, j); }),
              volume([&](int k, int i, int j) { return cube(k, i + 1, j); }));
  bench.fuse("MV");
  EXPECT_EQ(readText("report"), "#1 (7) = 0.875000\nOverall Ratio is 0.875000\n");
  for (const char *radius : {"0", "1"}) {
    bench.fuse("NonLocal", {{"PatchSize", "1"},
                            {"SearchSize", "1"},
                            {"DilationRadius", "3"},
                            {"MultipleEstimationRadius", radius}});
    EXPECT_EQ(readText("report"), "#1 (7) = 1.000000\nOverall Ratio is 1.000000\n") << radius;
  }
}

// One exact atlas against two whose grey values are one off.
TEST(Fusion, LocalVotesWeighByLikeness) {
  auto halves = [](int, int i, int) { return i < rows / 2 ? 1 : 2; };
  Bench bench;
  bench.add(volume(texture), volume(halves));
  bench.add(volume(texture), volume([](int, int, int) { return 1; }));
  for (int i = 0; i < 2; i++)
    bench.add(volume([](int k, int i, int j) { return texture(k, i, j) + 1; }),
              volume([](int, int, int) { return 2; }));
  const struct {
    const char *method, *sigma;
    int label;
  } cases[] = {
      {"MV", "1", 2}, {"LWV", "1", 1}, {"LWV", "2", 2}, {"LWV", "0.001", 1}, {"LWV", "0", 1}};
  for (const auto &c : cases) {
    bench.fuse(c.method, {{"Sigma", c.sigma}});
    EXPECT_EQ(readFile<unsigned char>("result"), Bytes(rows * columns * slices, c.label))
        << c.method << c.sigma;
  }
}
