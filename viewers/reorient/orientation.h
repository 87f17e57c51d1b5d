// Rotates a volume upright. The angles are computed from pairs of points on lines that should be
// horizontal or vertical. They are combined into one rotation, which is applied to the views and
// the resliced volume. The window itself is in window.h.
#pragma once

#include <string>
#include <vector>

#include "lib/volume/volume.h"

using SquareMatrix = std::vector<std::vector<float>>;
SquareMatrix sqmatmult(int n, const SquareMatrix &A, const SquareMatrix &B);

enum View { transverse, sagittal, coronal };

// A grey-level picture, stored row by row.
struct GreyPicture {
  int columns, rows;
  std::vector<unsigned char> levels;
};

class Orientation {
 public:
  struct Angles {
    float pitch = 0, yaw = 0, roll = 0;  // in radians, about the x, y and z axes
  };

  // `resolution`: voxel width, voxel height and slice spacing, in mm.
  Orientation(Volume<unsigned char> image, const Fvector3d &resolution);

  int width() const { return image.columns(); }
  int height() const { return image.rows(); }
  int z_size() const { return image.slices(); }
  // Number of planes in a view.
  int planes(View view) const {
    return view == transverse ? z_size() : view == sagittal ? width() : height();
  }
  // Height of a view's drawing area, in pixels.
  int viewHeight(View view) const;

  // Stores the first (set 0) or second (set 1) point of a view, in pixels.
  void setLandmark(int set, View view, const Fvector2d &point);
  bool paired(View view) const { return pointflag[0][view] && pointflag[1][view]; }
  const Fvector2d &landmark(int set, View view) const { return landmarks[set][view]; }

  // Computes the angle that makes the line between a view's two points horizontal or, with `plumb`,
  // vertical.
  void level_plumb(View view, bool plumb);
  // Adds the current angles to the rotation and resets them to 0.
  void form_matrix();
  // Computes the final angles, which describe the whole rotation.
  void compute_angles();
  void show_angles() const;
  void show_final_angles() const;
  void show_matrix() const;
  const SquareMatrix &rotationMatrix() const { return R; }
  const Angles &finalAngles() const { return final_angles; }

  // Computes the resliced volume by trilinear interpolation (mode 1) or from the nearest voxels
  // (mode 0).
  void alignImage(int mode);
  const Volume<unsigned char> &resliced() const { return rotatedImage; }

  void angleresample_call(const std::string &input, const std::string &output) const;
  void save_angles() const;
  void save2disk() const;

  GreyPicture picture(View view, int plane) const;
  // These functions choose what the pictures show.
  void triplane_rotate();    // calls form_matrix and shows the rotated original volume
  bool viewReslicedImage();  // shows the resliced volume; returns false if there is none
  void swapImageBack();      // if the resliced volume is shown, shows the original one instead
  void restart();

  // For your own programs; the window does not call the next two.

  // Interpolates the volume at the position to which the rotation maps a voxel. Returns 0 outside
  // the volume, and also beyond its second-to-last row, column or slice.
  float transform(const Volume<unsigned char> &volume, int i, int j, int k) const;
  // Computes the rotation that best maps the points Q to the points P, each about their centroid.
  void rotmat(const std::vector<Fvector3d> &P, const std::vector<Fvector3d> &Q);

 private:
  struct Mapping;
  Mapping mapping() const;
  template <class Sample>
  void reslice(Sample sample);

  Volume<unsigned char> image, rotatedImage;
  Fvector3d resolution, centroid[2];
  SquareMatrix R;
  SquareMatrix rotationOfResliced;  // empty if there is no resliced volume
  Angles data, final_angles;
  bool got_final_angles = false, rotation = false, reslicedImageViewed = false;
  Fvector2d landmarks[2][3] = {};
  bool pointflag[2][3] = {};
};

// Stretches n samples to n * factor entries by linear interpolation and appends a 0.
std::vector<unsigned char> stretch(const unsigned char *samples, int n, float factor);

// The line through two points, extended to the left, right and top borders of a picture with
// `width` columns. A vertical line ends at row `width`.
struct PixelLine {
  int x1, y1, x2, y2;
};
PixelLine lineThrough(const Fvector2d &p, const Fvector2d &q, int width);
