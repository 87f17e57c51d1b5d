// From two scans to a registered, measured result.
#include <algorithm>
#include <cmath>
#include <numeric>
#include <sstream>

#include "tests/guide/pages.h"

namespace {

using Bytes = std::vector<unsigned char>;

double meanWhere(const Bytes &labels, int label, const Bytes &values) {
  double sum = 0, count = 0;
  for (size_t i = 0; i < labels.size(); i++)
    if (labels[i] == label) sum += values[i], count++;
  return sum / count;
}

}  // namespace

TEST(Guide, LeadsFromScansToAMeasuredResult) {
  const Page page("GUIDE.md");

  // The figures that the page names.
  std::istringstream overlaps(readText("overlaps.txt"));
  for (const double missing : {0.16, 0.04, 0.34, 0.09, 0.17, 0.06}) {
    std::string line;
    std::getline(overlaps, line);
    EXPECT_NEAR(atof(line.substr(line.rfind(' ') + 1).c_str()), missing, 0.005) << line;
  }

  const Bytes model = readFile<unsigned char>("model"),
              subject = readFile<unsigned char>("subject"),
              t1 = readFile<unsigned char>("t1.bytes.iso"),
              warped = readFile<unsigned char>("warped-t1.img"),
              density = readFile<unsigned char>("grey-density");
  ASSERT_EQ(warped.size(), model.size());
  ASSERT_EQ(density.size(), model.size());
  EXPECT_TRUE(exists("warped-t1.nii.gz"));
  for (const int tissue : {250, 150, 50})
    EXPECT_NEAR(meanWhere(model, tissue, warped), meanWhere(subject, tissue, t1), 6) << tissue;

  const double grey = std::count(subject.begin(), subject.end(), 150),
               carried = std::accumulate(density.begin(), density.end(), 0.0) / 20,
               inPlace = meanWhere(model, 150, density) / 20 *
                         std::count(model.begin(), model.end(), 150);
  EXPECT_NEAR(carried / grey, 1, 0.01);
  EXPECT_GT(inPlace / grey, 0.8);
}
