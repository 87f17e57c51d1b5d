// Turns a volume: angles from pairs of points that should lie level or plumb, one rotation made of
// them, and the volume seen through it. Everything but the window.
#pragma once

#include <string>
#include <vector>

#include "lib/volume/volume.h"

using SquareMatrix = std::vector<std::vector<float>>;
SquareMatrix sqmatmult(int n, const SquareMatrix &A, const SquareMatrix &B);

enum View { transverse, sagittal, coronal };

// Grey levels, row after row.
struct GreyPicture {
  int columns, rows;
  std::vector<unsigned char> levels;
};

class Orientation {
 public:
  struct Angles {
    float pitch = 0, yaw = 0, roll = 0;  // in radians, about the x, y and z axes
  };

  // Voxel sizes in millimetres along columns, rows and slices.
  Orientation(Volume<unsigned char> image, const Fvector3d &resolution);

  int width() const { return image.columns(); }
  int height() const { return image.rows(); }
  int z_size() const { return image.slices(); }
  // How many planes a view has.
  int planes(View view) const {
    return view == transverse ? z_size() : view == sagittal ? width() : height();
  }
  // As high as a view's pictures show something.
  int viewHeight(View view) const;

  // Points of set 0 and 1 in the pixels of a view's pictures.
  void setLandmark(int set, View view, const Fvector2d &point);
  bool paired(View view) const { return pointflag[0][view] && pointflag[1][view]; }
  const Fvector2d &landmark(int set, View view) const { return landmarks[set][view]; }

  // The angle that makes the line between a view's points level, or plumb.
  void level_plumb(View view, bool plumb);
  // Turns the volume by the angles so far, and starts anew with them.
  void form_matrix();
  // The angles that the whole rotation consists of.
  void compute_angles();
  void show_angles() const;
  void show_final_angles() const;
  void show_matrix() const;
  const SquareMatrix &rotationMatrix() const { return R; }
  const Angles &finalAngles() const { return final_angles; }

  // Makes the resliced volume, between voxels (mode 1) or from the nearest ones (mode 0).
  void alignImage(int mode);
  const Volume<unsigned char> &resliced() const { return rotatedImage; }

  void angleresample_call(const std::string &input, const std::string &output) const;
  void save_angles() const;
  void save2disk() const;

  GreyPicture picture(View view, int plane) const;
  // What the pictures show from now on.
  void triplane_rotate();    // form_matrix, and the volume as read through it
  bool viewReslicedImage();  // false when there is none
  void swapImageBack();      // the volume as read, in place of the resliced one
  void restart();

  // Offered: the window does not call the next two.

  // The volume at the place that the rotation carries a voxel to; 0 outside.
  float transform(const Volume<unsigned char> &volume, int i, int j, int k) const;
  // The rotation that carries the points Q nearest to the points P, about their centres.
  void rotmat(const std::vector<Fvector3d> &P, const std::vector<Fvector3d> &Q);

 private:
  struct Mapping;
  Mapping mapping() const;
  template <class Sample>
  void reslice(Sample sample);

  Volume<unsigned char> image, rotatedImage;
  Fvector3d resolution, centroid[2];
  SquareMatrix R;
  SquareMatrix rotationOfResliced;  // empty without a resliced volume
  Angles data, final_angles;
  bool got_final_angles = false, rotation = false, reslicedImageViewed = false;
  Fvector2d landmarks[2][3] = {};
  bool pointflag[2][3] = {};
};

// n samples over n * factor entries and one more, which is 0.
std::vector<unsigned char> stretch(const unsigned char *samples, int n, float factor);

// The line through two points from border to border of a picture that is `width` wide.
struct PixelLine {
  int x1, y1, x2, y2;
};
PixelLine lineThrough(const Fvector2d &p, const Fvector2d &q, int width);
