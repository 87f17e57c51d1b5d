// Tests GUIDE.md: registers two scans and measures the result.
#include <algorithm>
#include <cmath>
#include <filesystem>
#include <numeric>
#include <sstream>

#include "lib/image/float_image.h"
#include "lib/image/image_files.h"
#include "tests/guide/pages.h"

namespace {

using Labels = std::vector<unsigned char>;

double meanWhere(const Labels &labels, int label, const Labels &values) {
  double sum = 0, count = 0;
  for (size_t i = 0; i < labels.size(); i++)
    if (labels[i] == label) sum += values[i], count++;
  return sum / count;
}

// Correlation of the first image with the second one shifted by this many voxels.
double correlation(const FloatImage<3> &a, const FloatImage<3> &b, int x, int y, int z) {
  double n = 0, sumA = 0, sumB = 0, squaresA = 0, squaresB = 0, products = 0;
  const auto [width, height, depth] = a.size;
  const auto at = [&](const FloatImage<3> &image, int i, int j, int k) {
    return double(image.voxels[(size_t(k) * height + j) * width + i]);
  };
  for (int k = 1; k < depth - 1; k++)
    for (int j = 1; j < height - 1; j++)
      for (int i = 1; i < width - 1; i++) {
        const double u = at(a, i, j, k), v = at(b, i + x, j + y, k + z);
        n++, sumA += u, sumB += v, squaresA += u * u, squaresB += v * v, products += u * v;
      }
  return (products - sumA * sumB / n) /
         std::sqrt((squaresA - sumA * sumA / n) * (squaresB - sumB * sumB / n));
}

// Expects the result to be aligned with the model in a viewer: its header must be the same, and any
// shift by a voxel must lower the correlation.
void expectToLieOnTheModel(const std::string &result) {
  const FloatImage<3> model = readFloatImage<3>("../made-up/model-t1.nii.gz"),
                      image = readFloatImage<3>(result);
  ASSERT_EQ(image.size, model.size) << result;
  EXPECT_EQ(image.spacing, model.spacing) << result;
  EXPECT_EQ(image.origin, model.origin) << result;
  EXPECT_EQ(image.direction, model.direction) << result;
  const double inPlace = correlation(image, model, 0, 0, 0);
  EXPECT_GT(inPlace, 0.95) << result;
  for (const auto &[x, y, z] : {std::array{1, 0, 0}, {0, 1, 0}, {0, 0, 1}})
    for (const int side : {-1, 1})
      EXPECT_GT(inPlace, correlation(image, model, side * x, side * y, side * z) + 0.005)
          << result << " moved by " << side * x << " " << side * y << " " << side * z;
}

// A T1 in which air is not 0 must give almost the same intensities, even outside the scan.
void expectSameIntensitiesForOtherAir() {
  FloatImage<3> scan = readFloatImage<3>("../made-up/subject-t1.nii.gz");
  for (float &voxel : scan.voxels) voxel = voxel / 50 - 2;
  writeFloatImage("../made-up/other air.nii.gz", scan);
  const Outcome outcome = runCommands(
      "here=$PWD; cd ../../../project; . guide/paths; cd \"$here\"; side=80\n"
      "along subject '../made-up/other air.nii.gz' other.floats\n"
      "in_bytes other.floats other");
  ASSERT_EQ(outcome.status, 0) << outcome.err;

  const Labels t1 = readFile<unsigned char>("t1"), other = readFile<unsigned char>("other");
  ASSERT_EQ(other.size(), t1.size());
  int greatest = 0;
  for (size_t i = 0; i < t1.size(); i++) greatest = std::max(greatest, std::abs(other[i] - t1[i]));
  EXPECT_LE(greatest, 2);
}

// If the subject's T1 is half as bright and has a few very bright voxels, the field must be nearly
// the same. It may differ by fractions of a voxel, because the rigid alignment is not exactly the
// same.
void expectSimilarFieldForOtherIntensities() {
  using Field = itk::Image<itk::Vector<float, 3>, 3>;
  const auto field = readImage<Field>("field.mha");
  const Labels subject = readFile<unsigned char>("subject");

  FloatImage<3> t1 = readFloatImage<3>("../made-up/subject-t1.nii.gz");
  for (float &voxel : t1.voxels) voxel /= 2;
  for (size_t i = t1.voxels.size() / 3; i < t1.voxels.size(); i += t1.voxels.size() / 20)
    t1.voxels[i] = 30000;
  writeFloatImage("../made-up/other greys.nii.gz", t1);

  const std::string commands = commandsOf("GUIDE.md", "sh"),
                    section = commands.substr(commands.find("mkdir -p ~/imaging/greys"));
  const Outcome outcome = runCommands(
      "cd ../../../project; . guide/paths; side=80\n"
      "t1=~/imaging/made-up/other\\ greys.nii.gz\n" +
      section);
  ASSERT_EQ(outcome.status, 0) << outcome.err;

  const auto other = readImage<Field>("field.mha");
  double distance = 0, length = 0;
  for (size_t i = 0; i < subject.size(); i++)
    if (subject[i] > 100) {
      distance += (other->GetBufferPointer()[i] - field->GetBufferPointer()[i]).GetNorm();
      length += field->GetBufferPointer()[i].GetNorm();
    }
  EXPECT_LT(distance, 0.25 * length);
}

}  // namespace

TEST(Guide, RegistersScansAndMeasuresTheResult) {
  const Page page("GUIDE.md");
  expectToLieOnTheModel("warped-t1.nii.gz");
  expectSimilarFieldForOtherIntensities();
  std::filesystem::current_path("../registration");
  expectToLieOnTheModel("warped-t1.nii.gz");
  expectSameIntensitiesForOtherAir();

  // The synthetic subject is not tilted, so the alignment must hardly turn it.
  std::istringstream matrix(readText("turned.matrix"));
  for (int i = 0; i < 12; i++) {
    double value = NAN;
    matrix >> value;
    if (i % 4 < 3) {
      EXPECT_NEAR(value, i % 5 == 0, 0.03) << i;
    }
  }

  // The values of 1 - Dice given on the page.
  expectFigures("overlaps.txt", {0.13, 0.04, 0.30, 0.11, 0.27, 0.05}, 0.005);

  // The T1's few very bright voxels must not darken the white matter.
  const Labels model = readFile<unsigned char>("model"),
               subject = readFile<unsigned char>("subject"), t1 = readFile<unsigned char>("t1"),
               density = readFile<unsigned char>("grey-density");
  EXPECT_NEAR(meanWhere(subject, 250, t1), 190, 5);

  // The T1 is interpolated, unlike the labels.
  const std::vector<float> floats = readFile<float>("t1.floats");
  EXPECT_TRUE(
      std::any_of(floats.begin(), floats.end(), [](float v) { return v != std::floor(v); }));

  const double grey = std::count(subject.begin(), subject.end(), 150),
               carried = std::accumulate(density.begin(), density.end(), 0.0) / 20,
               inPlace = meanWhere(model, 150, density) / 20 *
                         std::count(model.begin(), model.end(), 150);
  EXPECT_NEAR(carried / grey, 1, 0.01);
  EXPECT_GT(inPlace / grey, 0.8);
}
