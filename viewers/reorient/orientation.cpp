/*
 * Keeps one rotation R and applies it to a volume. setLandmark stores two points of a view,
 * level_plumb turns them into a pending angle in `data`, and form_matrix multiplies the pending
 * angles into R and clears them. compute_angles then splits R into the final angles, which
 * save_angles and angleresample_call need. Reslicing and rotated pictures go through the output
 * voxels and use Mapping to find where each one lies in the source. Matrix indices run from 1; row
 * and column 0 are padding.
 */
#include "viewers/reorient/orientation.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <stdexcept>

#include "lib/numeric/cres.h"
#include "lib/program/fail.h"
#include "lib/program/scratch_folder.h"
#include "lib/program/start_program.h"
#include "lib/volume/voxel_value.h"

namespace {

constexpr double pi = 3.141592653589793;

// The multiplication is in single precision, which affects the printed digits.
double degrees(float radians) {
  return float(radians * 180) / pi;
}

SquareMatrix identity() {
  SquareMatrix m(4, std::vector<float>(4));
  for (int i = 0; i < 4; i++) m[i][i] = 1;
  return m;
}

// Because of rounding, the sine of a right angle can be slightly above 1.
float arcSine(float sine) {
  // An excess below 1e-5 is taken for rounding and clamped; a larger one is passed on and gives
  // NaN.
  return float(std::asin(std::fabs(sine) < 1 + 1e-5f ? std::clamp(sine, -1.0f, 1.0f) : sine));
}

// Unlike OutputFile, this function returns after a failure, so that the window stays open.
bool save(const char *path, const char *complaint, const void *bytes, size_t count) {
  std::string reason;
  try {
    PartFolder part(path);
    FILE *const file = fopen(part.newFile().c_str(), "wb");
    const bool written = file && fwrite(bytes, 1, count, file) == count;
    // Buffered data may fail to reach the disk only when the file is closed, so the result of
    // fclose counts as well as that of fwrite.
    if (file && fclose(file) == 0 && written) {
      part.handOver();
      return true;
    }
    reason = strerror(errno);
  } catch (const std::runtime_error &error) {
    reason = error.what();
  }
  warn("%s: %s: %s", complaint, path, reason.c_str());
  return false;
}

}  // namespace

SquareMatrix sqmatmult(int n, const SquareMatrix &A, const SquareMatrix &B) {
  SquareMatrix product(n, std::vector<float>(n));
  for (int i = 0; i < n; i++)
    for (int j = 0; j < n; j++)
      for (int k = 0; k < n; k++) product[i][j] += A[i][k] * B[k][j];
  return product;
}

Orientation::Orientation(Volume<unsigned char> volume, const Fvector3d &voxelSizes)
    : image(std::move(volume)), resolution(voxelSizes), R(identity()) {
  // Both centroids start in the middle of the volume, so the rotation turns about it: 256 columns
  // of 0.9375 mm put x at 120 mm. rotmat replaces them.
  centroid[0] = centroid[1] = {width() * resolution.x / 2, height() * resolution.y / 2,
                               z_size() * resolution.z / 2};
}

int Orientation::viewHeight(View view) const {
  if (view == transverse) return height();
  // Slices are stretched so that a pixel covers the same distance both ways: 124 slices at 1.5 mm
  // with pixels of 0.9375 mm give 0.5 + 198.4, so 198 rows.
  return int(0.5f + z_size() * resolution.z / (view == sagittal ? resolution.y : resolution.x));
}

void Orientation::setLandmark(int set, View view, const Fvector2d &point) {
  landmarks[set][view] = point;
  pointflag[set][view] = true;
}

// Uses the slope of the line, so the order of the two points does not matter. With square pixels
// in the transverse view, (100, 100) and (200, 110) give atan(0.1), a roll of 5.7 degrees. The
// result replaces the pending angle rather than adding to it, and R changes only in form_matrix.
void Orientation::level_plumb(View view, bool plumb) {
  const Fvector2d p = landmarks[0][view], q = landmarks[1][view];
  const float dx = q.x - p.x, dy = q.y - p.y;
  if (!paired(view) || (dx == 0 && dy == 0)) {
    puts("Points not paired.");
    return;
  }
  // Only the transverse view can have pixels that are not square.
  const double x = view == transverse ? double(dx) * resolution.x : dx;
  const double y = view == transverse ? double(dy) * resolution.y : dy;
  // If just one of x and y is 0, a division by it gives an infinity, whose arc tangent is a right
  // angle.
  const double angle = plumb ? -std::atan(x / y) : std::atan(y / x);
  if (view == transverse) data.roll = float(angle);
  if (view == sagittal) data.pitch = float(-angle);
  if (view == coronal) data.yaw = float(angle);
}

// M is the product of the rotations about x, y and z, in that order, by pitch, yaw and roll.
// Without pending angles its 3 by 3 part is the identity and the rotation stays the same, but the
// final angles must still be computed again.
void Orientation::form_matrix() {
  const float cp = float(std::cos(double(data.pitch))), sp = float(std::sin(double(data.pitch))),
              cy = float(std::cos(double(data.yaw))), sy = float(std::sin(double(data.yaw))),
              cr = float(std::cos(double(data.roll))), sr = float(std::sin(double(data.roll)));
  const SquareMatrix M = {{0, 0, 0, 0},
                          {0, cr * cy, -sr * cy, sy},
                          {0, cr * sy * sp + sr * cp, -sr * sy * sp + cr * cp, -cy * sp},
                          {0, -cr * sy * cp + sr * sp, sr * sy * cp + cr * sp, cy * cp}};
  // R * M, not M * R, because the points were picked in views already rotated by R.
  R = sqmatmult(4, R, M);
  got_final_angles = false;
  data = {};
  rotation = true;
}

// Reads the angles from entries with the form of M in form_matrix: R[1][3] is sin(yaw), R[1][2] is
// -sin(roll) * cos(yaw) and R[2][3] is -cos(yaw) * sin(pitch). Arc sines lie between -90 and 90
// degrees, so this presumes total angles within that range.
void Orientation::compute_angles() {
  final_angles.yaw = arcSine(R[1][3]);
  const float c = float(std::cos(double(final_angles.yaw)));
  if (c == 0) {
    puts("90 degree rotation is too large");
    return;
  }
  final_angles.roll = arcSine(-R[1][2] / c);
  final_angles.pitch = arcSine(-R[2][3] / c);
  got_final_angles = true;
}

void Orientation::show_angles() const {
  printf("Roll is %f deg, yaw is %f deg, pitch is %f deg.\n", degrees(data.roll), degrees(data.yaw),
         -degrees(data.pitch));
}

void Orientation::show_final_angles() const {
  if (!got_final_angles) {
    puts("Angles not final");
    return;
  }
  const double roll = degrees(final_angles.roll), yaw = degrees(final_angles.yaw),
               pitch = degrees(final_angles.pitch);
  printf("Finally, roll is %f deg, yaw is %f deg, pitch is %f deg.\n", roll, yaw, -pitch);
  // angleresample takes all three stored angles with reversed signs. The line above reverses pitch
  // alone, so the two lines differ only in the signs of roll and yaw.
  printf("For angleresample, roll is %f deg, yaw is %f deg, pitch is %f deg.\n", -roll, -yaw,
         -pitch);
}

void Orientation::show_matrix() const {
  for (const std::vector<float> &row : R) {
    for (float element : row) printf("%f\t", element);
    printf("\n");
  }
}

// Maps a voxel of the rotated volume to its position in the original volume, in voxels.
struct Orientation::Mapping {
  float m[3][3];
  Fvector3d resolution, from, to;

  // Offsets are taken in mm because voxels need not be cubes; dividing by the voxel sizes turns
  // the result into an index position again. With the identity and equal centroids, (i, j, k) maps
  // to itself.
  Fvector3d operator()(int i, int j, int k) const {
    const Fvector3d q = Fvector3d{i * resolution.x, j * resolution.y, k * resolution.z} - from;
    const auto row = [&](int r) { return m[r][0] * q.x + m[r][1] * q.y + m[r][2] * q.z; };
    return {(to.x + row(0)) / resolution.x, (to.y + row(1)) / resolution.y,
            (to.z + row(2)) / resolution.z};
  }
};

Orientation::Mapping Orientation::mapping() const {
  Mapping map = {{}, resolution, centroid[1], centroid[0]};
  for (int i = 0; i < 3; i++)
    for (int j = 0; j < 3; j++) map.m[i][j] = R[i + 1][j + 1];
  return map;
}

namespace {

float trilinear(const Volume<unsigned char> &volume, const Fvector3d &s) {
  // The eight neighbours include index + 1, so a position may reach at most the second-to-last
  // index: 254 of 256 columns. The negated condition also rejects NaN. A volume with a single
  // slice gives 0 everywhere.
  if (!(s.x >= 0 && s.x <= volume.columns() - 2 && s.y >= 0 && s.y <= volume.rows() - 2 &&
        s.z >= 0 && s.z <= volume.slices() - 2))
    return 0;
  const int i = int(s.x), j = int(s.y), k = int(s.z);
  const float fx = s.x - i, fy = s.y - j, fz = s.z - k;
  float sum = 0;
  for (int a : {0, 1})
    for (int b : {0, 1})
      for (int c : {0, 1})
        sum +=
            volume[k + c][j + b][i + a] * (a ? fx : 1 - fx) * (b ? fy : 1 - fy) * (c ? fz : 1 - fz);
  return sum;
}

unsigned char rounded(float level) {
  return static_cast<unsigned char>(level + 0.5f);
}

unsigned char nearest(const Volume<unsigned char> &volume, const Fvector3d &s) {
  const int i = limitToVoxel<int>(s.x + 0.5f), j = limitToVoxel<int>(s.y + 0.5f),
            k = limitToVoxel<int>(s.z + 0.5f);
  const bool inside = i >= 0 && i <= volume.columns() - 2 && j >= 0 && j <= volume.rows() - 2 &&
                      k >= 0 && k <= volume.slices() - 2;
  return inside ? volume[k][j][i] : 0;
}

}  // namespace

float Orientation::transform(const Volume<unsigned char> &volume, int i, int j, int k) const {
  return trilinear(volume, mapping()(i, j, k));
}

// Fetches each output voxel from the original image, so no gaps arise and repeated reslicing does
// not add up interpolation losses. The threads write to separate slices and only read `map` and
// `image`.
template <class Sample>
void Orientation::reslice(Sample sample) {
  auto result = Volume<unsigned char>::like(image);
  const Mapping map = mapping();
#pragma omp parallel for schedule(dynamic)
  for (int k = 0; k < z_size(); k++)
    for (int j = 0; j < height(); j++)
      for (int i = 0; i < width(); i++) result[k][j][i] = sample(image, map(i, j, k));
  rotatedImage = std::move(result);
}

void Orientation::alignImage(int mode) {
  if (R[1][1] == 0) {
    puts("Please do \"Align\" first to find rotation matrix.");
    return;
  }
  if (mode == 1) {
    puts("Reslicing image with trilinear interpolation... Please wait...");
    fflush(stdout);
    reslice([](const auto &volume, const Fvector3d &s) { return rounded(trilinear(volume, s)); });
  } else {
    puts("Reslicing image by nearest neighbor... Please wait...");
    fflush(stdout);
    reslice(nearest);
  }
  // save2disk compares this copy with R to refuse a volume that was resliced for an earlier
  // rotation.
  rotationOfResliced = R;
  puts("Done reslicing image.");
}

void Orientation::angleresample_call(const std::string &input, const std::string &output) const {
  if (!got_final_angles) {
    puts("Angles not final. ");
    return;
  }
  std::vector<std::string> words = {"angleresample", "-n", "3", "-b", "-r"};
  const auto append = [&](std::initializer_list<double> numbers) {
    for (double number : numbers) words.push_back(std::to_string(number));
  };
  // The order is pitch, yaw, roll, each with reversed sign; save_angles writes the same triple.
  append({-degrees(final_angles.pitch), -degrees(final_angles.yaw), -degrees(final_angles.roll)});
  words.push_back("-V");
  append({resolution.x, resolution.y, resolution.z});
  words.push_back(input);
  words.push_back(output);
  if (startProgram(words))
    puts("rotation Done");
  else
    warn("angleresample failed: %s is missing or incomplete", output.c_str());
}

void Orientation::save_angles() const {
  if (!got_final_angles) {
    puts("Angles not final. ");
    return;
  }
  char line[200];
  const int length = snprintf(line, sizeof line, "%f %f %f \n", -degrees(final_angles.pitch),
                              -degrees(final_angles.yaw), -degrees(final_angles.roll));
  if (save("angles.deg", "open angle file", line, length))
    puts("Final angles are saved in degrees in angles.deg as floating format");
}

void Orientation::save2disk() const {
  // R is never empty, so this test also catches a volume that was never resliced or was dropped by
  // restart.
  if (rotationOfResliced != R) {
    puts(rotationOfResliced.empty()
             ? "Rotated image not produced yet."
             : "The rotation has changed since the image was resliced: reslice it again.");
    return;
  }
  if (save("reslicedImage", "failed to open file to write", rotatedImage.data(),
           rotatedImage.size()))
    puts(
        "The first image has been aligned with second image\n"
        "and has been saved in file \"reslicedImage\"");
}

GreyPicture Orientation::picture(View view, int plane) const {
  const Volume<unsigned char> &vimg = reslicedImageViewed ? rotatedImage : image;
  const Mapping map = mapping();
  // While `rotation` is set, only the voxels of the requested plane are interpolated, so a view
  // can follow R without reslicing. viewReslicedImage clears the flag, because rotatedImage is
  // already turned.
  const auto level = [&](int i, int j, int k) {
    return rotation ? rounded(trilinear(vimg, map(i, j, k))) : vimg[k][j][i];
  };
  if (view == transverse) {
    GreyPicture picture = {width(), height(), {}};
    for (int j = 0; j < height(); j++)
      for (int i = 0; i < width(); i++) picture.levels.push_back(level(i, j, plane));
    return picture;
  }

  // The last slice is shown at the top.
  const float factor = resolution.z / (view == sagittal ? resolution.y : resolution.x);
  GreyPicture picture = {view == sagittal ? height() : width(), 0, {}};
  std::vector<unsigned char> samples(z_size());
  // Each picture column is one line of voxels along z, in reverse slice order, stretched to
  // pixels. All columns come out equally long, so the resize takes effect in the first pass only.
  for (int c = 0; c < picture.columns; c++) {
    for (int k = 0; k < z_size(); k++)
      samples[z_size() - 1 - k] = view == sagittal ? level(plane, c, k) : level(c, plane, k);
    const std::vector<unsigned char> column = stretch(samples.data(), z_size(), factor);
    picture.rows = int(column.size());
    picture.levels.resize(size_t(picture.rows) * picture.columns);
    for (int r = 0; r < picture.rows; r++)
      picture.levels[size_t(r) * picture.columns + c] = column[r];
  }
  return picture;
}

void Orientation::triplane_rotate() {
  form_matrix();
  reslicedImageViewed = false;
}

bool Orientation::viewReslicedImage() {
  if (rotationOfResliced.empty()) {
    puts("Rotated image not produced yet.");
    return false;
  }
  reslicedImageViewed = true;
  rotation = false;
  return true;
}

void Orientation::swapImageBack() {
  if (reslicedImageViewed) reslicedImageViewed = rotation = false;
}

void Orientation::restart() {
  reslicedImageViewed = rotation = got_final_angles = false;
  // An empty matrix marks the resliced volume as absent; the voxels in rotatedImage stay until the
  // next reslicing.
  rotationOfResliced.clear();
  final_angles = {};
  R = identity();
  for (auto &set : pointflag) std::fill(std::begin(set), std::end(set), false);
}

// Least-squares fit by singular value decomposition. H sums the products of the centred points;
// after svdcmp it holds the left factor U, and the result is U times V transposed. P and Q must be
// equally long, with matching points at equal positions, in mm like the centroids, which are
// overwritten here and used by mapping().
void Orientation::rotmat(const std::vector<Fvector3d> &P, const std::vector<Fvector3d> &Q) {
  const int N = int(P.size());
  if (N <= 3) {
    puts("Please select at least 4 pairs of landmarks.");
    return;
  }
  puts("Computing centroids... ");
  const std::vector<Fvector3d> *const lists[] = {&P, &Q};
  for (int set : {0, 1}) {
    Fvector3d sum = {0, 0, 0};
    for (const Fvector3d &p : *lists[set]) sum = sum + p;
    const Fvector3d c = centroid[set] = sum / N;
    printf("%f\t%f\t%f\n", c.x, c.y, c.z);
  }

  puts("Translating and rescaling... ");
  float H[4][4] = {}, V[4][4] = {}, w[4];  // indexed from 1
  for (int n = 0; n < N; n++) {
    const Fvector3d a = P[n] - centroid[0], b = Q[n] - centroid[1];
    const float as[] = {a.x, a.y, a.z}, bs[] = {b.x, b.y, b.z};
    for (int i = 0; i < 3; i++)
      for (int j = 0; j < 3; j++) H[i + 1][j + 1] += as[i] * bs[j];
  }
  float *rowsOfH[] = {H[0], H[1], H[2], H[3]}, *rowsOfV[] = {V[0], V[1], V[2], V[3]};
  cres::svdcmp(rowsOfH, 3, 3, w, rowsOfV);
  for (int i = 1; i <= 3; i++)
    for (int j = 1; j <= 3; j++) {
      R[i][j] = 0;
      for (int t = 1; t <= 3; t++) R[i][j] += H[i][t] * V[j][t];
    }
  puts("Done computing rotation matrix.");
}

// With n = 3 and factor 1.6 there are int(1 + 4.8) = 5 entries. Entry 3 lies at u = 3 / 1.6 =
// 1.875 and mixes 0.125 of sample 1 with 0.875 of sample 2; entry 4 keeps its 0. Positions past
// the last sample repeat it.
std::vector<unsigned char> stretch(const unsigned char *samples, int n, float factor) {
  std::vector<unsigned char> result(int(1 + n * factor));
  for (int t = 0; t + 1 < int(result.size()); t++) {
    const float u = t / factor;
    const int p = std::min(int(u), n - 1), next = std::min(p + 1, n - 1);
    result[t] = static_cast<unsigned char>(samples[p] * (p + 1 - u) + (u - p) * samples[next]);
  }
  return result;
}

PixelLine lineThrough(const Fvector2d &p, const Fvector2d &q, int width) {
  const float dx = q.x - p.x, dy = q.y - p.y;
  if (dx == 0) return {int(p.x), 0, int(p.x), width};
  if (dy == 0) return {0, int(p.y), width, int(p.y)};
  const auto whole = [](float pixel) { return limitToVoxel<short>(pixel); };
  // The column where the line crosses row 0. For p = (10, 10) and q = (20, 30) the left end would
  // lie near row -10, so it moves to row 0, near column 5. Ends below the picture are kept.
  const int top = whole(p.x - p.y * dx / dy + 0.5f);
  PixelLine line = {0, whole(p.y - p.x * dy / dx + 0.5f), width,
                    whole((width - p.x) * dy / dx + p.y + 0.5f)};
  if (line.y1 < 0) line.x1 = top, line.y1 = 0;
  if (line.y2 < 0) line.x2 = top, line.y2 = 0;
  return line;
}
