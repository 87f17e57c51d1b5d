/*
 * Turns one plane of a vector field, or the box around it, into coloured lines that the caller can
 * draw. FieldPlane picks the plane and the nodes to draw, and converts a row and column within the
 * plane to a voxel of the field. The grid and arrow functions each build one from the settings,
 * walk over its nodes and return the strokes. Nothing is kept between calls except the plane
 * number, which is corrected in the caller's settings.
 */
#include "viewers/arrow-viewer/slice_drawing.h"

#include <algorithm>

namespace {

Fvector3d bytes(int red, int green, int blue) {
  return {red / 255.0f, green / 255.0f, blue / 255.0f};
}

// The nodes drawn in one plane, addressed by row and column within the plane.
class FieldPlane {
 public:
  FieldPlane(const Volume<Fvector3d> &field, PlaneSettings &settings)
      : field_(field), view_(settings.VIEW) {
    const int planes = view_ == 'X'   ? field.columns()
                       : view_ == 'Y' ? field.rows()
                                      : field.slices();
    // The corrected number is also written back, so the caller's next step up or down starts from
    // a plane that exists.
    plane_ = settings.zSlice = std::clamp(settings.zSlice, 0, planes - 1);
    // Seen along X, the plane has the rows of the field and its slices as columns; along Y, the
    // slices are its rows.
    const int rows = view_ == 'Y' ? field.slices() : field.rows(),
              columns = view_ == 'X' ? field.slices() : field.columns();
    // The outermost rows and columns are left out. With 256 rows and a spacing of 5, the rows are
    // 1, 6, ... 251. Fewer than 3 rows give none.
    for (int r = 1; r < rows - 1; r += settings.GAP) drawnRows.push_back(r);
    for (int c = 1; c < columns - 1; c += settings.GAP) drawnColumns.push_back(c);
  }

  Fvector3d node(int r, int c) const {
    const Ivector3d p = voxel(r, c);
    return {float(p.x), float(p.y), float(p.z)};
  }
  const Fvector3d &vector(int r, int c) const {
    const Ivector3d p = voxel(r, c);
    return field_[p.z][p.y][p.x];  // in this viewer x is the column
  }

  std::vector<int> drawnRows, drawnColumns;

 private:
  // Returns (x, y, z). In plane 10 along X, row 3 and column 7 give (10, 3, 7), which vector()
  // reads as field_[7][3][10].
  Ivector3d voxel(int r, int c) const {
    if (view_ == 'X') return {plane_, r, c};
    if (view_ == 'Y') return {c, plane_, r};
    return {c, r, plane_};
  }

  const Volume<Fvector3d> &field_;
  char view_;
  int plane_;
};

}  // namespace

std::vector<Stroke> meshStrokes(const Volume<Fvector3d> &field, PlaneSettings &settings) {
  const FieldPlane plane(field, settings);
  const Fvector3d &undefined = settings.undefined;
  const auto point = [&](int r, int c) {
    const Fvector3d &v = plane.vector(r, c), node = plane.node(r, c);
    // All three components must match. Such a node stays at its undeformed place, so the grid
    // lines remain unbroken.
    const bool isUndefined = v.x == undefined.x && v.y == undefined.y && v.z == undefined.z;
    return ColouredPoint{isUndefined             ? node
                         : settings.ABSOLUTE_POS ? v
                                                 : node + v,
                         settings.meshColour};
  };
  std::vector<Stroke> strokes;
  for (int r : plane.drawnRows) {
    strokes.emplace_back();
    for (int c : plane.drawnColumns) strokes.back().push_back(point(r, c));
  }
  for (int c : plane.drawnColumns) {
    strokes.emplace_back();
    for (int r : plane.drawnRows) strokes.back().push_back(point(r, c));
  }
  return strokes;
}

std::vector<Stroke> arrowStrokes(const Volume<Fvector3d> &field, PlaneSettings &settings) {
  const FieldPlane plane(field, settings);
  const Fvector3d &undefined = settings.undefined;
  const Fvector3d tail = bytes(250, 250, 0), head = bytes(250, 50, 50);
  // Squared, to compare with squared lengths below. A threshold of 0 keeps all arrows.
  const float shortest = settings.THRESH_LEN * settings.THRESH_LEN;
  std::vector<Stroke> strokes;
  for (int r : plane.drawnRows)
    for (int c : plane.drawnColumns) {
      const Fvector3d &v = plane.vector(r, c), node = plane.node(r, c);
      if (v.x == undefined.x || v.y == undefined.y || v.z == undefined.z) continue;
      Fvector3d d = settings.ABSOLUTE_POS ? v - node : v;
      // With a threshold of 2, (1, 1, 1) has the squared length 3, below 4, so both ends fall on
      // the node.
      if (shortest > d.x * d.x + d.y * d.y + d.z * d.z) d = {0, 0, 0};
      const float zoom = settings.ZOOMS, zoomAcross = settings.VIEW == 'Z' ? 1 : zoom;
      d = {d.x * zoom, d.y * zoom, d.z * zoomAcross};
      // The node is the middle of the arrow: with a zoom of 1.5, a displacement of (2, 0, 0) at x
      // = 6 runs from 3 to 9.
      strokes.push_back({{node - d, tail}, {node + d, head}});
    }
  return strokes;
}

std::vector<Stroke> boxStrokes(const Fvector3d &size) {
  const Fvector3d colour = {1, 1, 0.35f};
  const auto corner = [&](int x, int y, int z) {
    return ColouredPoint{{x * size.x, y * size.y, z * size.z}, colour};
  };
  std::vector<Stroke> strokes;
  // Each of the four pairs (a, b) gives one edge along each axis, 12 in all.
  for (int a : {0, 1})
    for (int b : {0, 1}) {
      strokes.push_back({corner(0, a, b), corner(1, a, b)});
      strokes.push_back({corner(a, 0, b), corner(a, 1, b)});
      strokes.push_back({corner(a, b, 0), corner(a, b, 1)});
    }
  return strokes;
}
