/*
 * Checks how one plane of a small vector field becomes strokes for a grid and for arrows. A single
 * settings object passes through the calls, so a slice number corrected by one call stays
 * corrected for the next.
 */
#include "viewers/arrow-viewer/slice_drawing.h"

#include "tests/support/points.h"
#include "tests/support/support.h"

namespace {

TEST(SliceDrawing, showsAFieldAsGridAndArrows) {
  const float undefined = -5000;
  Volume<Fvector3d> field(4, 5, 3);
  for (int z = 0; z < 3; z++)
    for (int y = 0; y < 4; y++)
      for (int x = 0; x < 5; x++)
        field[z][y][x] =
            x == 3 && y == 1 ? Fvector3d{undefined, 0, 0} : Fvector3d{x == 1 ? 0.5f : 3, 0, 4};
  PlaneSettings settings;
  settings.GAP = 2;
  settings.ABSOLUTE_POS = false;
  settings.THRESH_LEN = 5;  // the length of most vectors
  settings.zSlice = 1;
  // The nodes are columns 1 and 3 of row 1.
  std::vector<Stroke> strokes = meshStrokes(field, settings);
  ASSERT_EQ(strokes.size(), 3u);
  expectPoint(strokes[0][0].position, {1.5f, 1, 5});
  expectPoint(strokes[0][1].position, {3 + undefined, 1, 1});
  // The vector in column 1 has length sqrt(0.25 + 16), about 4.03, so it shrinks to a point. The
  // undefined one in column 3 yields no stroke.
  strokes = arrowStrokes(field, settings);
  ASSERT_EQ(strokes.size(), 1u);
  expectPoint(strokes[0][1].position, {1, 1, 1});  // below the threshold: a point

  settings.GAP = 1;
  strokes = arrowStrokes(field, settings);
  ASSERT_EQ(strokes.size(), 5u);
  expectPoint(strokes[1][0].position, {2 - 4.5f, 1, 1 - 4});
  expectPoint(strokes[1][1].position, {2 + 4.5f, 1, 1 + 4});
  EXPECT_LT(strokes[1][1].colour.y, strokes[1][0].colour.y);

  settings.VIEW = 'Y';
  settings.zSlice = 100;
  strokes = arrowStrokes(field, settings);
  EXPECT_EQ(settings.zSlice, 3);
  ASSERT_EQ(strokes.size(), 3u);
  // Components within the plane reach 1.5 times their length to each side: 3 becomes 4.5 and 4
  // becomes 6.
  expectPoint(strokes[1][1].position, {2 + 4.5f, 3, 1 + 6});
  settings.VIEW = 'X';
  EXPECT_EQ(meshStrokes(field, settings).size(), 3u);
}

}  // namespace
