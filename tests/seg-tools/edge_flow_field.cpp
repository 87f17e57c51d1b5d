/*
 * Compares the edge-flow-field program with a slow calculation made in the test itself. The first
 * test reads the initial field that the program wrote, checks it along three lines against
 * respond(), then checks the status and magnitude files. After that it repeats the iterations on
 * the same field and compares the outcome with the final file. The constants in these checks must
 * match the options given to the run. The other tests cover a start from a stored field and an
 * input of one slice.
 */
#include <algorithm>
#include <cmath>
#include <random>

#include "lib/numeric/vectors.h"
#include "lib/volume/volume.h"
#include "tests/support/support.h"

namespace {

constexpr int side = 256, slices = 20;

size_t at(int slice, int row, int column) {
  return (size_t(slice) * side + row) * side + column;
}

// Computes the edge response along one line of voxels, directly from the definition of the kernels.
std::vector<double> respond(std::vector<double> line, double sigma) {
  const auto gaussian = [&](double x) { return std::exp(-x * x / (2 * sigma * sigma)); };
  std::vector<double> smoothing, derivative;
  // At least two weights are made, and more while the Gaussian is above 0.005. With sigma 1.2 it
  // is 0.044 at 3 and 0.004 at 4, so k runs from 0 to 3 and the kernel spans 7 voxels.
  for (int k = 0; k < 2 || gaussian(k) > 0.005; k++) {
    smoothing.push_back(gaussian(k) + gaussian(k - 0.5) + gaussian(k + 0.5));
    derivative.push_back(gaussian(k + 0.5) - gaussian(k - 0.5));
  }
  const int n = smoothing.size(), length = line.size();
  // The loop below counts smoothing[0] twice, although the centre occurs once in the symmetric
  // kernel. Starting at minus that weight corrects this.
  double sum = -smoothing[0];
  for (double weight : smoothing) sum += 2 * weight;
  // Pass 0 smooths, and passes 1 and 2 each apply the derivative kernel. The derivative weight at
  // the centre is 0, so only pass 0 needs a term for k = 0.
  for (int pass = 0; pass < 3; pass++) {
    std::vector<double> result(length);
    // Positions closer than n - 1 to an end stay 0 in each pass, and the next pass reads these
    // zeros. The expected values near the ends include this effect.
    for (int p = n - 1; p <= length - n; p++) {
      if (pass == 0) result[p] = smoothing[0] / sum * line[p];
      for (int k = 1; k < n; k++)
        result[p] += pass == 0 ? smoothing[k] / sum * (line[p - k] + line[p + k])
                               : derivative[k] * (line[p - k] - line[p + k]);
    }
    line = result;
  }
  return line;
}

}  // namespace

TEST(EdgeFlowField, FindsEdgesAndSpreadsThem) {
  WorkingFolder folder;
  std::mt19937 generator(5);
  // The generator is called only inside the block, so the greys depend on the order in which
  // makeVolume visits the voxels. The edges lie at rows 100/101 and 149/150 and at columns 90/91.
  const auto volume = makeVolume<unsigned char>(side, side, slices, [&](int, int i, int j) {
    return i > 100 && i < 150 && j > 90 ? 100 + generator() % 100 : 20;
  });
  writeFile("in", volume);
  const Outcome outcome =
      run("edge-flow-field", {"in", "out", "-i", "2", "-s", "1.2", "-t", "40", "-l", "0.1"});
  ASSERT_EQ(outcome.status, 0) << outcome.err;

  auto field = readFile<Fvector3d>("out.vector.initial");
  // Each line runs along one axis and checks the component for that axis: x follows the rows, y
  // the columns and z the slices. The third line stays inside the block, so it sees only the
  // noise.
  const struct {
    size_t start, step;
    int length;
    float Fvector3d::*component;
  } lines[] = {{at(9, 0, 120), side, side, &Fvector3d::x},
               {at(9, 120, 0), 1, side, &Fvector3d::y},
               {at(0, 120, 120), side * side, slices, &Fvector3d::z}};
  for (const auto &line : lines) {
    std::vector<double> grey;
    for (int p = 0; p < line.length; p++) grey.push_back(volume[line.start + p * line.step]);
    const std::vector<double> expected = respond(grey, 1.2f);
    for (int p = 0; p < line.length; p++)
      EXPECT_NEAR(field[line.start + p * line.step].*line.component, expected[p], 1e-3) << p;
  }

  const auto magnitude = [](const Fvector3d &v) {
    return std::sqrt(v.x * v.x + v.y * v.y + v.z * v.z);
  };
  const auto status = readFile<unsigned char>("out.status"),
             magnitudes = readFile<unsigned char>("out.vector.initial.mag");
  int wrong = 0, strong = 0;
  for (size_t i = 0; i < field.size(); i++) {
    const float length = magnitude(field[i]);
    strong += status[i] == 255;
    // Lengths within 1e-4 of the limit 40 may fall on either side, because the program may round
    // differently.
    wrong += std::fabs(length - 40) > 1e-4 && (status[i] == 255) != (length > 40);
    // The tolerance of just over 1 accepts both rounding and truncation to a byte. Lengths above
    // 255 must be stored as 255.
    wrong += std::abs(magnitudes[i] - std::min(length, 255.f)) > 1.001;
  }
  EXPECT_EQ(wrong, 0);
  EXPECT_GT(strong, 1000);

  // Each iteration changes the field in place.
  for (int sweep = 0; sweep < 2; sweep++)
    for (int k = 1; k < slices - 1; k++)
      for (int i = 1; i < side - 1; i++)
        for (int j = 1; j < side - 1; j++) {
          // Voxels with a non-zero status keep their vector, as do those on the faces of the
          // volume, which the loops leave out.
          if (status[at(k, i, j)]) continue;
          // The loops below add the centre once more, so its total weight is -8.
          Fvector3d sum = field[at(k, i, j)] * -9;
          for (int c = -1; c <= 1; c++)
            for (int a = -1; a <= 1; a++)
              for (int b = -1; b <= 1; b++) sum = sum + field[at(k + c, i + a, j + b)];
          // Writing into the same field matters: voxels visited later read the new values of
          // earlier ones. Another loop order or a separate output buffer would give other results.
          field[at(k, i, j)] = field[at(k, i, j)] + sum / 8 * 0.1f;
        }
  const auto result = readFile<Fvector3d>("out.vector.result");
  double largest = 0;
  for (size_t i = 0; i < field.size(); i++)
    largest = std::max(largest, double(magnitude(result[i] - field[i])));
  EXPECT_LT(largest, 1e-3);
}

TEST(EdgeFlowField, StartsFromAnEarlierField) {
  WorkingFolder folder;
  writeFile("in", std::vector<unsigned char>(side * side * 3));
  // The run must be refused because force.vector.result does not exist yet.
  expectRefusal("edge-flow-field", {"in", "out", "-r", "1"});
  // The square of 1e30 is infinite in single precision.
  writeFile("force.vector.result", std::vector<Fvector3d>(side * side * 3, {0, 1e30f, 0}));
  ASSERT_EQ(run("edge-flow-field", {"in", "out", "-r", "1", "-i", "3"}).status, 0);
  // No initial field is calculated when the run starts from a stored one.
  EXPECT_FALSE(exists("out.vector.initial"));
  EXPECT_EQ(readFile<unsigned char>("out.vector.result.mag")[at(1, 9, 9)], 255);
}

TEST(EdgeFlowField, AcceptsASingleSlice) {
  WorkingFolder folder;
  writeFile("in", std::vector<unsigned char>(side * side, 9));
  const Outcome outcome = run("edge-flow-field", {"in", "out", "-i", "1"});
  EXPECT_EQ(outcome.status, 0);
  // A constant slice has no edges. That leads to a message, but the status stays 0 and the result
  // is still written.
  EXPECT_NE(outcome.err.find("in: no edges were found"), std::string::npos);
  EXPECT_EQ(readFile<Fvector3d>("out.vector.result").size(), size_t(side) * side);
}
