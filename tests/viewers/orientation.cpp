/*
 * Checks Orientation, which turns lines marked in three views into a rotation of a volume, and the
 * functions for lines, stretching and colours used to display it. The usual order is to set
 * landmarks 0 and 1, let level_plumb find the angle, let form_matrix add it to the rotation, and
 * then call compute_angles or alignImage. The helpers mark and turn shorten these steps.
 */
#include "viewers/reorient/orientation.h"

#include <cmath>
#include <random>

#include "tests/support/support.h"
#include "viewers/reorient/display_colours.h"

namespace {

using Bytes = std::vector<unsigned char>;

// The fixed seed makes calls with the same sizes return equal volumes, so a test can hand one to
// an Orientation and compare with another.
Volume<unsigned char> randomVolume(int rows, int columns, int slices) {
  std::mt19937 random(1);
  Volume<unsigned char> volume(rows, columns, slices);
  for (unsigned char &voxel : volume) voxel = static_cast<unsigned char>(random());
  return volume;
}

void mark(Orientation &o, View view, const Fvector2d &p, const Fvector2d &q) {
  o.setLandmark(0, view, p);
  o.setLandmark(1, view, q);
}

// Marks a line at this angle, levels it and rotates the volume.
void turn(Orientation &o, View view, double degrees) {
  const double radians = degrees * M_PI / 180;
  mark(o, view, {0, 0}, {float(100 * std::cos(radians)), float(100 * std::sin(radians))});
  // level_plumb only finds the angle; the rotation changes when form_matrix takes it over.
  o.level_plumb(view, false);
  o.form_matrix();
}

// The same line at 45 degrees needs 45 to become level and 45 - 90 = -45 to become plumb. The view
// decides which of the three angles is set. Two equal points define no line, so the angles stay 0.
TEST(Orientation, findsTheAnglesThatLevelALine) {
  const struct {
    View view;
    Fvector2d end;
    bool plumb;
    const char *angles;
  } cases[] = {
      {transverse, {20, 20}, false, "Roll is 45.000001 deg, yaw is 0.000000 deg, pitch is -0.0"},
      {transverse, {20, 20}, true, "Roll is -45.000001 deg, yaw is 0.000000 deg, pitch is -0.0"},
      {sagittal, {20, 20}, false, "Roll is 0.000000 deg, yaw is 0.000000 deg, pitch is 45.000001"},
      {coronal, {10, 20}, false, "Roll is 0.000000 deg, yaw is 90.000003 deg, pitch is -0.0"},
      {transverse, {10, 10}, false, "Points not paired.\nRoll is 0.000000 deg"},
  };
  for (const auto &c : cases) {
    const Outcome outcome = runHere([&] {
      Orientation o(Volume<unsigned char>(8, 8, 8), {1, 1, 1});
      mark(o, c.view, {10, 10}, c.end);
      o.level_plumb(c.view, c.plumb);
      o.show_angles();
    });
    // Only the beginning is compared, which leaves the last digits of the pitch open.
    EXPECT_EQ(outcome.out.substr(0, std::string(c.angles).size()), c.angles);
  }
}

TEST(Orientation, measuresTransverseAnglesInMillimetres) {
  Orientation o(Volume<unsigned char>(8, 8, 8), {1, 2, 1});
  // With voxels of 1 x 2 mm, the point (2, 1) is 2 mm away along both axes, hence 45 degrees.
  mark(o, transverse, {0, 0}, {2, 1});
  o.level_plumb(transverse, false);
  o.form_matrix();
  o.compute_angles();
  EXPECT_NEAR(o.finalAngles().roll, M_PI / 4, 1e-6);
}

TEST(Orientation, recoversTheAnglesOfARotation) {
  Orientation o(Volume<unsigned char>(8, 8, 8), {1, 1, 1});
  // Indexed by view, in the order transverse, sagittal, coronal. The three angles are found first
  // and then enter the rotation in a single form_matrix.
  const Fvector2d ends[] = {{3, 1}, {5, 2}, {4, -3}};
  for (View view : {transverse, sagittal, coronal}) {
    mark(o, view, {0, 0}, ends[view]);
    o.level_plumb(view, false);
  }
  o.form_matrix();
  o.compute_angles();
  EXPECT_NEAR(o.finalAngles().roll, std::atan(1 / 3.0), 1e-6);
  // The final pitch has the opposite sign of the one that show_angles prints after level_plumb for
  // a line rising like this.
  EXPECT_NEAR(o.finalAngles().pitch, -std::atan(2 / 5.0), 1e-6);
  EXPECT_NEAR(o.finalAngles().yaw, -std::atan(3 / 4.0), 1e-6);
  // The indices of the matrix start at 1. Its rows must be perpendicular and of length 1, so the
  // products are 1 for i == j and otherwise 0.
  const SquareMatrix &R = o.rotationMatrix();
  for (int i = 1; i <= 3; i++)
    for (int j = 1; j <= 3; j++)
      EXPECT_NEAR(R[i][1] * R[j][1] + R[i][2] * R[j][2] + R[i][3] * R[j][3], i == j, 1e-6);
}

TEST(Orientation, combinesSuccessiveRotations) {
  Orientation o(Volume<unsigned char>(8, 8, 8), {1, 1, 1});
  turn(o, transverse, 20);
  turn(o, transverse, 20);
  o.compute_angles();
  EXPECT_NEAR(o.finalAngles().roll, 40 * M_PI / 180, 1e-6);

  // The second angle applies to the view that has already been rotated.
  o.restart();
  turn(o, transverse, 45);
  turn(o, coronal, 30);
  const SquareMatrix &R = o.rotationMatrix();
  const float s = std::sqrt(0.5f);
  EXPECT_NEAR(R[1][1], s * std::sqrt(0.75f), 1e-6);
  // This is -sin 30, with 0 beside it. In the opposite order of rotations both elements would have
  // the size 0.5 * 0.707 = 0.354.
  EXPECT_NEAR(R[3][1], -0.5, 1e-6);
  EXPECT_NEAR(R[3][2], 0, 1e-6);
}

TEST(Orientation, acceptsRightAnglesDespiteRounding) {
  for (int x = 0; x < 50; x++) {
    Orientation o(Volume<unsigned char>(8, 8, 8), {1, 1, 1});
    turn(o, coronal, x);
    turn(o, transverse, 90);
    // After a right angle, rounding can push a sine or cosine slightly beyond 1, for which the
    // inverse functions return NaN. The different first angles try different roundings.
    o.compute_angles();
    EXPECT_FALSE(std::isnan(o.finalAngles().roll)) << x;
  }
}

TEST(Orientation, reslicesWithoutChangeBeforeAnyRotation) {
  for (int mode : {0, 1}) {
    Orientation o(randomVolume(7, 9, 6), {0.9375f, 1, 1.5f});
    o.alignImage(mode);
    const auto expected = randomVolume(7, 9, 6);
    // The volume has 9 columns, 7 rows and 6 slices. Even without a rotation, the last plane along
    // each axis comes out as 0.
    for (int k = 0; k < 6; k++)
      for (int j = 0; j < 7; j++)
        for (int i = 0; i < 9; i++)
          ASSERT_EQ(o.resliced()[k][j][i], i < 8 && j < 6 && k < 5 ? expected[k][j][i] : 0);
  }
}

TEST(Orientation, rotatesByARightAngle) {
  const int side = 24;
  const auto volume = randomVolume(side, side, side);
  for (int mode : {0, 1}) {
    Orientation o(randomVolume(side, side, side), {0.9375f, 0.9375f, 0.9375f});
    // A vertical line, so levelling it takes a rotation by 90 degrees.
    mark(o, transverse, {3, 1}, {3, 8});
    o.level_plumb(transverse, false);
    o.form_matrix();
    o.alignImage(mode);
    // The rotation is about voxel 12, not about 11.5: row 5 is 7 before it and comes from column
    // 24 - 5 = 19, which is 7 after it. The loops leave out the margin, where the source may lie
    // on or beyond the last planes.
    for (int k = 1; k < side - 2; k++)
      for (int j = 3; j < side - 2; j++)
        for (int i = 1; i < side - 2; i++) ASSERT_EQ(o.resliced()[k][j][i], volume[k][i][side - j]);
  }
}

// The last plane along each axis never contributes to the result, whatever the angle.
TEST(Orientation, ignoresTheLastPlanes) {
  Volume<unsigned char> volume(11, 13, 12);
  // Only the last planes are bright, so the smallest contribution from them would show up as a
  // level above 0.
  for (int k = 0; k < 12; k++)
    for (int j = 0; j < 11; j++)
      for (int i = 0; i < 13; i++) volume[k][j][i] = k == 11 || j == 10 || i == 12 ? 255 : 0;
  Orientation o(std::move(volume), {1, 1, 1});
  for (View view : {transverse, sagittal, coronal}) turn(o, view, 30);
  for (int mode : {0, 1}) {
    o.alignImage(mode);
    for (int level : o.resliced()) ASSERT_EQ(level, 0);
  }
}

TEST(Orientation, showsPlanes) {
  Volume<unsigned char> volume(3, 4, 5);
  for (int k = 0; k < 5; k++)
    for (int j = 0; j < 3; j++)
      for (int i = 0; i < 4; i++) volume[k][j][i] = static_cast<unsigned char>(40 * k + 10 * j + i);
  const Orientation o(std::move(volume), {2, 1, 2});
  GreyPicture picture = o.picture(transverse, 2);
  // Slice 2, row 1, column 3: 80 + 10 + 3.
  EXPECT_EQ(picture.levels[1 * 4 + 3], 93);
  picture = o.picture(sagittal, 1);
  EXPECT_EQ(picture.columns, 3);
  // Slices are twice as thick as a row is high, so 5 slices are stretched to 10 rows, and one row
  // of zeros is appended. viewHeight does not count that row.
  EXPECT_EQ(picture.rows, 11);
  EXPECT_EQ(o.viewHeight(sagittal), 10);
  // The levels are 160 + 20 + 1 = 181 for slice 4 and 141 for slice 3, with 161 halfway between
  // them.
  EXPECT_EQ(picture.levels[2], 181);      // the last slice is at the top
  EXPECT_EQ(picture.levels[3 + 2], 161);  // interpolated between the last two slices
  picture = o.picture(coronal, 2);
  EXPECT_EQ(picture.columns, 4);
  // Here thickness and width are both 2, so the 5 slices are not stretched; only the row of zeros
  // is added.
  EXPECT_EQ(picture.rows, 6);
  EXPECT_EQ(picture.levels[4 * 4 + 3], 23);  // the first slice, then a row of zeros
  EXPECT_EQ(picture.levels[5 * 4 + 3], 0);
}

TEST(Orientation, keepsTheRotationWhenTheOriginalIsShown) {
  Orientation o(randomVolume(9, 9, 9), {1, 1, 1});
  // There is nothing to show until alignImage has produced a volume.
  EXPECT_FALSE(o.viewReslicedImage());
  const Bytes straight = o.picture(transverse, 4).levels;
  o.alignImage(1);
  ASSERT_TRUE(o.viewReslicedImage());
  mark(o, transverse, {0, 0}, {5, 3});
  o.level_plumb(transverse, false);
  o.triplane_rotate();
  const Bytes turned = o.picture(transverse, 4).levels;
  EXPECT_NE(turned, straight);
  o.swapImageBack();
  // Going back to the original volume changes the source of the picture but not the rotation
  // applied to it. Only restart removes that.
  EXPECT_EQ(o.picture(transverse, 4).levels, turned);
  o.restart();
  EXPECT_EQ(o.picture(transverse, 4).levels, straight);
}

TEST(Orientation, findsTheRotationBetweenPointLists) {
  Orientation o(Volume<unsigned char>(8, 8, 8), {1, 1, 1});
  const std::vector<Fvector3d> Q = {{0, 0, 0}, {4, 0, 0}, {0, 5, 0}, {0, 0, 7}, {1, 2, 3}};
  std::vector<Fvector3d> P;
  // A quarter turn about z together with a shift of 10 along x. The shift must not affect the
  // matrix found.
  for (const Fvector3d &q : Q) P.push_back({10 - q.y, q.x, q.z});
  o.rotmat({P[0], P[1], P[2]}, {Q[0], Q[1], Q[2]});
  // Three pairs of points are not enough: the matrix is still the identity. The quarter turn would
  // have 0 here.
  EXPECT_EQ(o.rotationMatrix()[1][1], 1);
  o.rotmat(P, Q);
  const float expected[3][3] = {{0, -1, 0}, {1, 0, 0}, {0, 0, 1}};
  for (int i = 0; i < 3; i++)
    for (int j = 0; j < 3; j++) EXPECT_NEAR(o.rotationMatrix()[i + 1][j + 1], expected[i][j], 1e-5);
}

TEST(Orientation, writesNoFileAfterAFailure) {
  WorkingFolder folder;
  const Outcome outcome = runHere([] {
    Orientation o(Volume<unsigned char>(8, 8, 8), {1, 1, 1});
    o.save_angles();
    o.save2disk();
    o.angleresample_call("in", "out");
  });
  EXPECT_EQ(outcome.out,
            "Angles not final. \nRotated image not produced yet.\nAngles not final. \n");
  Orientation o(Volume<unsigned char>(8, 8, 8), {1, 1, 1});
  // A resliced volume is valid only for the rotation it was made with, so alignImage has to be
  // called again after each turn before the result can be saved.
  o.alignImage(0);
  turn(o, transverse, 30);
  o.save2disk();  // refused: resliced before the rotation
  EXPECT_TRUE(folderContents().empty());

  o.alignImage(0);
  o.form_matrix();  // all angles are 0, so the rotation stays the same
  o.save2disk();
  EXPECT_FALSE(folderContents().empty());
}

TEST(Lines, extendToTheBorders) {
  const struct {
    Fvector2d p, q;
    PixelLine line;
  } cases[] = {
      {{10, 20}, {30, 20}, {0, 20, 100, 20}}, {{10, 20}, {10, 50}, {10, 0, 10, 100}},
      {{10, 10}, {20, 20}, {0, 0, 100, 100}}, {{20, 10}, {30, 20}, {10, 0, 100, 90}},
      {{20, 10}, {10, 20}, {0, 30, 30, 0}},
  };
  // The second line follows y = x - 10 and meets the borders at (10, 0) and (100, 90); the falling
  // one follows y = 30 - x. A vertical line has no slope and needs a case of its own.
  for (const auto &c : cases) {
    const PixelLine line = lineThrough(c.p, c.q, 100);
    EXPECT_EQ(std::vector<int>({line.x1, line.y1, line.x2, line.y2}),
              std::vector<int>({c.line.x1, c.line.y1, c.line.x2, c.line.y2}));
  }
}

TEST(Stretching, appendsAZero) {
  const unsigned char samples[] = {10, 20, 40};
  // Each sample is followed by the mean of itself and the next. The last has no successor and is
  // repeated, which gives 3 * 2 values and the final zero.
  EXPECT_EQ(stretch(samples, 3, 2), (Bytes{10, 15, 20, 30, 40, 40, 0}));
}

TEST(DisplayColours, followGammaAndMap) {
  WorkingFolder folder;
  EXPECT_EQ(transferred(1, 77), 77);
  // The level is scaled to 0 to 1 and raised to 1 / gamma: 255 * sqrt(64 / 255) = 127.7, rounded
  // to 128.
  EXPECT_EQ(transferred(2, 64), 128);
  // Without a map file the colours are a grey scale of 256 levels, also adjusted by gamma.
  EXPECT_EQ(displayColours("missing", 2)[64].y, 128);
  writeText("map", "3\n0 255 0 0\n1 0 64 0\n2 1 2 3\n");
  const std::vector<UCvector3d> colours = displayColours("map", 2);
  ASSERT_EQ(colours.size(), 3u);
  EXPECT_EQ(colours[1].y, 128);
  std::string many = "300\n";
  for (int i = 0; i < 300; i++) many += "0 1 1 1\n";
  writeText("map", many);
  // Longer maps are cut off at 256 colours.
  EXPECT_EQ(displayColours("map", 1).size(), 256u);
}

TEST(DisplayColours, areAllocatedEvenlySpacedFirst) {
  const std::vector<int> levels = levelsInHalvingSteps();
  // Each round halves the distance between the levels, so however many can be allocated, they are
  // spread over the whole range.
  EXPECT_EQ(std::vector<int>(levels.begin(), levels.begin() + 5),
            (std::vector<int>{0, 128, 64, 192, 32}));
  EXPECT_EQ(levels.size(), 256u);
  // 80 is 16 away from 64 but 48 away from 128. The result is the index of the colour, not the
  // colour.
  EXPECT_EQ(nearestColour({{0, 0, 0}, {128, 128, 128}, {64, 64, 64}}, {80, 80, 80}), 2);
}

}  // namespace
