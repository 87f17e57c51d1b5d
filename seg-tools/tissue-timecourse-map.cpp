// Maps how much each voxel of a series of volumes varies over time.
#include <cmath>
#include <string>
#include <vector>

#include "lib/program/option_lines.h"
#include "lib/volume/float_volume.h"
#include "lib/volume/gaussian_filter.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

using Frame = Volume<unsigned char>;

// Reads name.1 to name.count. All frames must have the same number of slices, because variation
// uses one voxel index for all of them, and the first frame sets that number.
std::vector<Frame> readFrames(const std::string &name, int count, int side) {
  std::vector<Frame> frames;
  for (int t = 1; t <= count; t++) {
    const std::string path = name + "." + std::to_string(t);
    printf("%s:\n", path.c_str());
    frames.push_back(ReadImg<unsigned char>(path, side, side));
    const int slices = frames.back().slices();
    printf("   image size: image_size=%d  z_size=%d\n", side, slices);
    if (slices != frames[0].slices())
      fail("%s: %d slices, but the first frame has %d", path.c_str(), slices, frames[0].slices());
    printf("   %dth image reading finished!\n", t - 1);
  }
  return frames;
}

// Replaces the frame by its smoothed copy. The filter works on floats, and the result is converted
// back to bytes only at the end.
void Smoothing3DimageWithGuassian(Frame &frame, float sigma) {
  printf("Smooth_Sigma=%f\n", sigma);
  const GaussianFilter filter = makeGaussianFilter(sigma, 0.005, true);
  filter.print();
  const auto smooth = filterVolume(filter, toFloats(frame), [](int row) {
    if (row % 30 == 0) printf("i=%d\n", row);
  });
  // Adding 0.5 makes a conversion that drops the fraction round to the nearest value: 99.6 becomes
  // 100.1 and then 100.
  std::transform(smooth.begin(), smooth.end(), frame.begin(),
                 [](float value) { return limitToVoxel<unsigned char>(value + 0.5); });
}

// Returns the ratio of a voxel's standard deviation over time to its mean, times 255. Ratios up to
// 0.2 give 0.
unsigned char variation(const std::vector<Frame> &frames, size_t voxel) {
  // The values 100, 100, 100, 100 and 200 have the mean 120 and squared differences of 8000 in
  // total, so the deviation is sqrt(8000 / 5) = 40, the ratio 1/3 and the result 85.
  float sum = 0, squares = 0;
  for (const Frame &frame : frames) sum += frame.data()[voxel];
  const float mean = sum / frames.size();
  for (const Frame &frame : frames) {
    const float difference = frame.data()[voxel] - mean;
    squares += difference * difference;
  }
  const float deviation = std::sqrt(double(squares / frames.size())), ratio = deviation / mean;
  // If the mean is 0, all values are 0 and the ratio is NaN, which fails the comparison and gives
  // 0. A ratio can exceed 1: 0, 0, 0, 0 and 50 give 2, hence the limit.
  return ratio > 0.2 ? limitToVoxel<unsigned char>(255 * ratio) : 0;
}

int main(int argc, char **argv) {
  int image_size = 256, times = 5;
  bool timesGiven = false;
  Ivector3d point = {-1, -1, -1};
  readOptionLines(
      argc, argv, 1,
      "<prefix of the volumes: Left.byte for Left.byte.1, Left.byte.2 and so on>\n\tSmooths each "
      "volume slightly, then writes map.img: the ratio of standard deviation to mean over time, "
      "times 255. Ratios up to 0.2 become 0.",
      {{'v', "width and height of the slices, in voxels", &image_size},
       {followedBy({'t', &times, 1}, [&] { timesGiven = true; }), "number of volumes",
        textOf(&times)},
       Option('p', [&](const char *value) { readNumbers(value, &point.x, &point.y, &point.z); })});
  printf("image_size=%d\n(sx,sy,sz)=(%d,%d,%d)\n", image_size, point.x, point.y, point.z);

  if (!timesGiven) warnIfMoreVolumes(argv[1] + std::string("."), times, 't');
  std::vector<Frame> frames = readFrames(argv[1], times, image_size);
  for (Frame &frame : frames) Smoothing3DimageWithGuassian(frame, 0.5);
  auto map = Frame::like(frames[0]);
#pragma omp parallel for
  // Each pass writes only its own element and reads frames that no longer change, so the passes
  // can run in parallel.
  for (size_t i = 0; i < map.size(); i++) map.data()[i] = variation(frames, i);
  puts("save map ...");
  WriteImg("map.img", map);
}
