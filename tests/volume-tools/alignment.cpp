/*
 * Runs the tools that align labels and intensities on volumes with a known answer. For the slice
 * shifts, labels are moved by whole voxels and the tool has to bring them back, together with a
 * grey volume. For the intensity profiles, one volume is computed from another by a linear map
 * that the tool has to find. The search itself is also called directly and compared with trying
 * every combination.
 */
#include <cmath>
#include <cstdlib>

#include "lib/volume/histogram_match.h"
#include "tests/support/support.h"

namespace {

using Bytes = std::vector<unsigned char>;

constexpr int side = 256;

// Shifts the volume by whole voxels. Voxels from outside are 0.
Bytes moved(const Bytes &volume, int slices, int ds, int dr, int dc) {
  // Each voxel takes its value from (k + ds, i + dr, j + dc), so the content moves the opposite
  // way: with ds = 1 slice 2 ends up in slice 1.
  return makeVolume<unsigned char>(side, side, slices, [&](int k, int i, int j) {
    k += ds, i += dr, j += dc;
    const bool inside = k >= 0 && k < slices && i >= 0 && i < side && j >= 0 && j < side;
    return inside ? volume[(k * side + i) * side + j] : 0;
  });
}

Bytes randomLabels(int slices) {
  // The fixed seed makes the volume repeatable.
  srand(1);
  return makeVolume<unsigned char>(side, side, slices, [](int, int, int) { return rand() % 5; });
}

}  // namespace

TEST(ShiftMatch, RealignsShiftedLabels) {
  WorkingFolder folder;
  const int slices = 4;
  const Bytes labels = randomLabels(slices);
  writeFile("required", labels);
  writeFile("segmentation", moved(labels, slices, 1, -1, 1));
  Bytes grey = labels;
  // Labels are at most 4, so adding 100 can't overflow. It also tells real voxels from the zeros
  // that come in at the border.
  for (unsigned char &voxel : grey) voxel += 100;
  writeFile("grey", moved(grey, slices, 1, -1, 1));

  // Reads the first three files and writes the shifted segmentation to s and the shifted grey
  // volume to g.
  const Outcome outcome = run("slice-shift-match", {"required", "segmentation", "grey", "s", "g"});
  EXPECT_EQ(outcome.status, 0);
  // Shifts are printed as row, column, slice.
  EXPECT_NE(outcome.out.find("\nz=2: (1,-1,-1) min=0.000000\n"), std::string::npos);
  EXPECT_NE(outcome.out.find("\ni=9: (0,0,0) min="), std::string::npos);
  const Bytes s = readFile<unsigned char>("s"), g = readFile<unsigned char>("g");
  // Slice 0 is not checked: the shift has moved it out of the volume.
  for (int k = 1; k < slices; k++)
    for (int i = 1; i < side - 1; i++)
      for (int j = 1; j < side - 1; j++) {
        const size_t voxel = (size_t(k) * side + i) * side + j;
        ASSERT_EQ(s[voxel], labels[voxel]) << k << " " << i << " " << j;
        ASSERT_EQ(g[voxel], labels[voxel] + 100) << k << " " << i << " " << j;
      }
}

// The bar spans whole rows, so shifts along the columns match about as well as none. The shortest
// shift that fits is one row. Empty slices fit in many ways and must stay in place.
TEST(ShiftMatch, TiesGoToTheShortestShift) {
  WorkingFolder folder;
  // Only the last slice has a label. With a single slice, only shifts within it are possible.
  for (int slices : {1, 3}) {
    const auto bar = [=](int row) {
      return makeVolume<unsigned char>(side, side, slices, [=](int k, int i, int) {
        return k == slices - 1 && i == row ? 5 : 0;
      });
    };
    writeFile("required", bar(100));
    writeFile("segmentation", bar(101));
    // A constant 7 makes the voxels that come from outside visible as zeros.
    writeFile("grey", Bytes(side * side * slices, 7));
    run("slice-shift-match", {"required", "segmentation", "grey", "s", "g"});
    EXPECT_EQ(readFile<unsigned char>("s"), bar(100)) << slices;
    // Only the last slice is shifted, which leaves one row of zeros.
    const Bytes grey = readFile<unsigned char>("g");
    EXPECT_EQ(std::count(grey.begin(), grey.end(), 0), side) << slices;
  }
}

// The tool's search must give exactly the result of the plain loops below. In one order the
// distance of the peaks grows from 60 to 120, in the other it shrinks by half, so stretching and
// shrinking are both covered.
TEST(ProfileAlign, FindsTheSameMapAsAnExhaustiveSearch) {
  const auto peaks = [](int first, int second, int width) {
    GreyShares h;
    for (int v = 0; v < 256; v++)
      h[v] = 1 / (width + std::pow(v - first, 2)) + 0.6 / (width + std::pow(v - second, 2));
    Vector_Normalization(h);
    return h;
  };
  const GreyShares narrow = peaks(60, 120, 90), wide = peaks(50, 170, 200);
  for (const auto &[a, b] : {std::pair{narrow, wide}, {wide, narrow}}) {
    GreyMap best;
    // Scale factors are added up in float precision. Computing them from a counter would round
    // differently, and the exact comparisons below could fail.
    for (float scale = 0.4; scale < 2.5f; scale = scale + 0.01)
      for (int shift = -150; shift < 150; shift++) {
        GreyShares there = vector_transform(b, shift, scale),
                   back = vector_InverseTransform(a, shift, scale);
        // Stretching leaves gaps between the grey values. They are filled before the histogram is
        // brought back to a common sum, so that distances stay comparable.
        for (GreyShares *h : {&there, &back}) {
          LinearlyInterpolateHistogram(*h);
          Vector_Normalization(*h);
        }
        const float distance = vector_distance(there, a) + vector_distance(back, b);
        // Strictly smaller, so the first of several equal maps is kept.
        if (distance < best.distance) best = {scale, shift, distance};
      }
    const GreyMap found = findMap(a, b, 2.5);
    EXPECT_EQ(found.scale, best.scale);
    EXPECT_EQ(found.shift, best.shift);
    EXPECT_EQ(found.distance, best.distance);
  }
}

TEST(ProfileAlign, RecoversAKnownLinearMap) {
  WorkingFolder folder;
  // Two broad peaks. Each value v of A is 1.5 * (v - 20) in B.
  srand(1);
  // The sum of two random numbers gives a peak that reaches 11 to each side. A has values up to
  // 131, and B up to 1.5 * 111 + 0.5 = 167, so nothing overflows.
  auto peak = [](int center) { return center + rand() % 12 + rand() % 12 - 11; };
  Bytes a(32 * 32 * 8), b(a.size());
  for (size_t i = 0; i < a.size(); i++) {
    if (i % 4 == 0) continue;  // background
    // The peak at 120 gets twice as many voxels as the one at 60, so the two can't be confused.
    a[i] = peak(i % 4 == 1 ? 60 : 120);
    b[i] = 1.5 * (a[i] - 20) + 0.5;
  }
  writeFile("a", a);
  writeFile("b", b);
  // Shorter than A, with values at and beyond the ends of the map. The result below has the full
  // size, with zeros after the fifth voxel.
  writeFile<unsigned char>("other", {0, 60, 120, 255, 1});
  const Outcome outcome = run("intensity-profile-align",
                              {"a", "b", "out", "-a", "32,32", "-b", "64,64", "-o", "other"});
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  float scale = 0, distance = 0;
  int shift = 0;
  const size_t found = outcome.out.find("(scale, shift):");
  ASSERT_NE(found, std::string::npos);
  ASSERT_EQ(sscanf(&outcome.out[found], "(scale, shift): (%f, %d)        mindist: %f", &scale,
                   &shift, &distance),
            3);
  EXPECT_NEAR(scale, 1.5, 0.05);
  EXPECT_NEAR(shift, 20, 2);

  // Repeats the tool's rounding and limits with the printed scale and shift. With 1.5 and 20, the
  // value 60 gives 60, 255 is limited to 255, and 1 gives 1 because its result would be negative.
  // Background stays 0.
  auto mapped = [&](int v) {
    const int value = 0.5 + (v - shift) * scale;
    return v == 0 ? 0 : value < 0 ? 1 : std::min(255, value);
  };
  const Bytes out = readFile<unsigned char>("out");
  ASSERT_EQ(out.size(), a.size());
  // The step is odd, so the samples include background and both peaks.
  for (size_t i = 0; i < a.size(); i += 97) EXPECT_EQ(out[i], mapped(a[i]));
  const Bytes other = readFile<unsigned char>("other.HistMatched");
  ASSERT_EQ(other.size(), a.size());
  EXPECT_EQ(Bytes(other.begin(), other.begin() + 6),
            (Bytes{0, (unsigned char)mapped(60), (unsigned char)mapped(120), 255, 1, 0}));

  // The best scale factor is outside the range that is tried.
  Bytes dark;
  // Mapping A to this volume needs a scale of about 0.25, which is below the smallest one tried.
  for (const int voxel : a) dark.push_back(voxel / 4);
  writeFile("dark", dark);
  EXPECT_EQ(
      run("intensity-profile-align", {"a", "b", "out", "-a", "32,32", "-b", "64,64", "-s", "1.2"})
          .err,
      "option -s: the best scale factor is close to the largest one tried; try a larger maximum\n");
  EXPECT_EQ(
      run("intensity-profile-align", {"a", "dark", "out", "-a", "32,32", "-b", "32,32"}).err,
      "a: the best scale factor is close to the smallest one tried; darken this volume first\n");

  // A maximum of 0.4 leaves no scale to try. Values in A end at 131, far below 250, so too few
  // remain for a histogram. A refused run must not leave an output file.
  const struct {
    const char *option, *value, *message;
  } cases[] = {{"-s", "0.4", "no scale below 0.4 maps the histogram of a to that of b\n"},
               {"-t", "250", "a: too few different intensities for a histogram\n"}};
  for (const auto &c : cases) {
    const Outcome refused = run("intensity-profile-align", {"a", "b", "out2", "-a", "32,32", "-b",
                                                            "64,64", c.option, c.value});
    EXPECT_EQ(refused.status, 1);
    EXPECT_EQ(refused.err, c.message);
    EXPECT_FALSE(exists("out2"));
  }
}
