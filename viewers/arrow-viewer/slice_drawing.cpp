#include "viewers/arrow-viewer/slice_drawing.h"

#include <memory>

namespace {

Fvector3d bytes(int red, int green, int blue) {
  return {red / 255.0f, green / 255.0f, blue / 255.0f};
}

// The vectors of one plane, and the nodes that are drawn.
class FieldPlane {
 public:
  FieldPlane(const WarpVolume &field, PlaneSettings &settings)
      : view_(settings.VIEW), vectors_(take(field, settings.zSlice)) {
    // The first attempt has corrected the number of a plane that doesn't exist.
    if (!vectors_) vectors_ = take(field, settings.zSlice);
    slice_ = settings.zSlice;
    rows_ = view_ == 'Y' ? field.getZdim() : field.getYdim();
    columns_ = view_ == 'X' ? field.getZdim() : field.getXdim();
    for (int r = 1; vectors_ && r < rows_ - 1; r += settings.GAP) drawnRows.push_back(r);
    for (int c = 1; vectors_ && c < columns_ - 1; c += settings.GAP) drawnColumns.push_back(c);
  }

  const Pt3d &vector(int r, int c) const { return vectors_[size_t(r) * columns_ + c]; }
  Pt3d node(int r, int c) const {
    if (view_ == 'X') return {float(slice_), float(r), float(c)};
    if (view_ == 'Y') return {float(c), float(slice_), float(r)};
    return {float(c), float(r), float(slice_)};
  }

  std::vector<int> drawnRows, drawnColumns;

 private:
  const Pt3d *take(const WarpVolume &field, int &slice) {
    if (view_ == 'Z') return field.getZslice(slice);
    owned_.reset(view_ == 'X' ? field.getXslice(slice) : field.getYslice(slice));
    return owned_.get();
  }

  char view_;
  std::unique_ptr<Pt3d[]> owned_;
  const Pt3d *vectors_;
  int slice_, rows_, columns_;
};

}  // namespace

std::vector<Stroke> meshStrokes(const WarpVolume &field, PlaneSettings &settings) {
  const FieldPlane plane(field, settings);
  const Fvector3d &undefined = settings.undefined;
  const auto point = [&](int r, int c) {
    const Pt3d &v = plane.vector(r, c), node = plane.node(r, c);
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

std::vector<Stroke> arrowStrokes(const WarpVolume &field, PlaneSettings &settings) {
  const FieldPlane plane(field, settings);
  const Fvector3d &undefined = settings.undefined;
  const Fvector3d tail = bytes(250, 250, 0), head = bytes(250, 50, 50);
  const float shortest = settings.THRESH_LEN * settings.THRESH_LEN;
  std::vector<Stroke> strokes;
  for (int r : plane.drawnRows)
    for (int c : plane.drawnColumns) {
      const Pt3d &v = plane.vector(r, c), node = plane.node(r, c);
      if (v.x == undefined.x || v.y == undefined.y || v.z == undefined.z) continue;
      Pt3d d = settings.ABSOLUTE_POS ? v - node : v;
      if (shortest > d.x * d.x + d.y * d.y + d.z * d.z) d = {0, 0, 0};
      const float zoom = settings.ZOOMS, zoomAcross = settings.VIEW == 'Z' ? 1 : zoom;
      d = {d.x * zoom, d.y * zoom, d.z * zoomAcross};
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
  for (int a : {0, 1})
    for (int b : {0, 1}) {
      strokes.push_back({corner(0, a, b), corner(1, a, b)});
      strokes.push_back({corner(a, 0, b), corner(a, 1, b)});
      strokes.push_back({corner(a, b, 0), corner(a, b, 1)});
    }
  return strokes;
}
