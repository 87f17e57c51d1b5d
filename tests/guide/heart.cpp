// Tests guide/heart.md: compares the measured motion of a synthetic heart with its known motion.
#include "guide/data/heart.h"

#include <cmath>
#include <fstream>

#include "tests/guide/pages.h"

namespace {

constexpr int side = 64, frames = 6;

// Calls visit(index, position) for each voxel of the page's grid.
template <class Visit>
void forEachVoxel(Visit visit) {
  size_t index = 0;
  for (int k = 0; k < side; k++)
    for (int i = 0; i < side; i++)
      for (int j = 0; j < side; j++)
        visit(index++, HeartPoint{i - side / 2.0, j - side / 2.0, k - side / 2.0});
}

// The error of a displacement from the first frame to another one, in mm.
double errorOf(const HeartPoint &displacement, const HeartPoint &start, int frame) {
  const HeartPoint end = contractedPosition(start, heartContraction(frame - 1, frames));
  return std::hypot(start.x + displacement.x - end.x, start.y + displacement.y - end.y,
                    start.z + displacement.z - end.z);
}

double meanErrorInMuscle() {
  double sum = 0, count = 0;
  for (int frame = 2; frame <= frames; frame++) {
    const auto field = readFile<float>("to" + std::to_string(frame));
    EXPECT_EQ(field.size(), 3 * side * side * side);
    forEachVoxel([&](size_t n, const HeartPoint &p) {
      if (heartTissue(p) != HeartTissue::muscle) return;
      sum += errorOf({field.at(3 * n), field.at(3 * n + 1), field.at(3 * n + 2)}, p, frame);
      count++;
    });
  }
  return sum / count;
}

// The true volume of the left ventricle, in ml. Counts points between voxel centres, because the
// ventricle's base lies exactly on voxel centres.
double trueVolume(int frame) {
  const double contraction = heartContraction(frame - 1, frames);
  int points = 0;
  forEachVoxel([&](size_t, const HeartPoint &p) {
    const HeartPoint relaxed = relaxedPosition({p.x + 0.5, p.y + 0.5, p.z + 0.5}, contraction);
    points += heartTissue(relaxed) == HeartTissue::leftBlood;
  });
  return points / 1000.0;
}

}  // namespace

TEST(Guide, MeasuresABeatingHeart) {
  const Page page("guide/heart.md");
  EXPECT_NEAR(meanErrorInMuscle(), 0.5, 0.01);

  std::ifstream path("DefOn32.48.32");
  std::string heading;
  std::getline(path, heading);
  for (int frame = 2; frame <= frames; frame++) {
    HeartPoint displacement;
    ASSERT_TRUE(path >> displacement.x >> displacement.y >> displacement.z);
    EXPECT_LT(errorOf(displacement, {0, 16, 0}, frame), 1) << "frame " << frame;
  }

  // The table on the page.
  expectFigures("volumes.txt", {13.6, 11.0, 6.9, 5.5, 6.9, 11.0}, 0.05);
  const double trueVolumes[frames] = {13.5, 10.8, 6.9, 5.4, 6.9, 10.8};
  for (int frame = 1; frame <= frames; frame++)
    EXPECT_NEAR(trueVolume(frame), trueVolumes[frame - 1], 0.1) << "frame " << frame;
  EXPECT_EQ(readText("heart.png").substr(1, 3), "PNG");
}
