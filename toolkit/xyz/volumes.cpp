/*
 * Provides the basic operations on volumes: reading, writing, printing and voxelwise arithmetic,
 * along with vectors, random numbers and fatal errors. Files hold bare voxels, so a volume must
 * have its final size before it is read. Float volumes pass through one shared reader and one
 * shared writer, which convert between float and the stored type; the public functions choose the
 * type, the rounding and the error text. Errors print a message and end the program instead of
 * returning a status.
 */
#include "toolkit/xyz/volumes.h"

#include <sys/stat.h>

#include <cfloat>
#include <cmath>
#include <cstdarg>
#include <cstdlib>
#include <ctime>
#include <functional>
#include <numeric>

#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

namespace xyz {

// Does not return, and callers rely on that: new_vector has no value to return after it. The
// message goes to standard output, which exit flushes, but the destructors of the callers' local
// objects do not run.
void stop(const char *format, ...) {
  va_list values;
  va_start(values, format);
  vprintf(format, values);
  va_end(values);
  exit(1);
}

void no_mem_exit(const char *allocator) {
  stop("Error : Could not allocate memory: %s", allocator);
}

void file_open_error(const std::string &name) {
  stop("file open error : %s\n", name.c_str());
}

namespace {

// The format must suit the voxel type after promotion: float is passed as double, unsigned char as
// int. The puts calls in the loop headers end each row and add an empty line after each slice.
template <class T>
void display(const Volume<T> &volume, const char *format) {
  for (int z = 0; z < volume.slices(); z++, puts(""))
    for (int y = 0; y < volume.rows(); y++, puts(""))
      for (int x = 0; x < volume.columns(); x++) printf(format, volume[z][y][x]);
}

std::string openFailure(const std::string &path) {
  return "file open failed: " + path + "\n";
}

std::string openFailureOfImage3d(const std::string &path) {
  return "file can not be opened: " + path + "\n";
}

// The size of d decides how many voxels are read. An unknown type is only noticed after the file
// has been opened.
void readFloats(dbox &d, const std::string &path, const std::string &type,
                const std::string &notice) {
  announceOpenFailure(path, "r", notice);
  InputFile file(path);
  const auto asFloat = [](auto stored) { return float(stored); };
  if (type == "float")
    readConverted<float>(file, d.data(), d.size(), asFloat);
  else if (type == "unshort")
    readConverted<unsigned short>(file, d.data(), d.size(), asFloat);
  else if (type == "byte")
    readConverted<unsigned char>(file, d.data(), d.size(), asFloat);
  else
    stop("format error in read_dbox()\n");
}

// Writes value(v) for each voxel v, truncated and clamped to the range of the stored type.
template <class Stored, class Value>
void writeConverted(const dbox &d, const std::string &path, const std::string &notice,
                    Value value) {
  // The whole volume is converted before the file is opened. As the result of value(v) is
  // truncated, callers that want rounding add 0.5 in `value`: 2.6 becomes 3.1 and is stored as 3.
  std::vector<Stored> stored(d.size());
  std::transform(d.begin(), d.end(), stored.begin(),
                 [&](float v) { return limitToVoxel<Stored>(value(v)); });
  announceOpenFailure(path, "a", notice);
  OutputFile file(path);
  file.write(stored.data(), stored.size());
  file.close();
}

float unchanged(float v) {
  return v;
}

}  // namespace

void display_dbox(const dbox &d) {
  display(d, "%f ");
}

void display_bbox(const bbox &b) {
  display(b, "%3d ");
}

void threshold_dbox(dbox &d, float threshold) {
  // A voxel equal to the threshold becomes 255.
  for (float &v : d) v = v < threshold ? 0 : 255;
}

void half_intensity_bbox(bbox &b) {
  // Rounds up, so that no voxel above 0 becomes 0: 1 stays 1, and 255 becomes 128. The sum is
  // computed as int and does not overflow.
  for (unsigned char &v : b) v = (v + 1) / 2;
}

void minux_bbox(const bbox &a, const bbox &b, bbox &out) {
  // Differences wrap around modulo 256: 3 - 5 gives 254.
  std::transform(a.begin(), a.end(), b.begin(), out.begin(), std::minus<unsigned char>());
}

long long difference_bbox(const bbox &a, const bbox &b) {
  // Counts the voxels that differ, however large the difference is. The start value 0LL makes the
  // count a long long.
  return std::inner_product(a.begin(), a.end(), b.begin(), 0LL, std::plus<>(),
                            std::not_equal_to<>());
}

void mask_bbox(const bbox &in, bbox &out, int threshold) {
  std::transform(in.begin(), in.end(), out.begin(), [=](int v) { return v > threshold ? v : 0; });
}

void read_dbox(dbox &d, const std::string &path, const std::string &type) {
  readFloats(d, path, type, openFailure(path));
}

void read_bbox(bbox &b, const std::string &path) {
  announceOpenFailure(path, "r", openFailure(path));
  InputFile(path).read(b.data(), b.size());
}

void read_image3d(image3d &volume, const std::string &path, const std::string &type) {
  // Checked here because readFloats would also accept "unshort".
  if (type != "float" && type != "byte") stop("format error in read_image3d()\n");
  readFloats(volume, path, type, openFailureOfImage3d(path));
}

// The mode only matters for "unshort" and "byte". An unsupported mode and an unknown type end the
// program with different messages, before the file is opened.
void write_dbox(const dbox &d, const std::string &path, const std::string &type, int mode) {
  const std::string notice = openFailure(path);
  if (type == "float") {
    writeConverted<float>(d, path, notice, unchanged);
  } else if (type == "short") {
    writeConverted<short>(d, path, notice, unchanged);
  } else if (type == "unshort" && mode == 0) {
    writeConverted<unsigned short>(d, path, notice, [](float v) { return v + 0.5; });
  } else if (type == "unshort" && mode == 1) {
    // Stores magnitudes: -3.2 becomes 3.7 and is written as 3, whereas mode 0 clamps it to 0.
    writeConverted<unsigned short>(d, path, notice, [](float v) { return std::fabs(v) + 0.5; });
  } else if (type == "byte" && mode == 0) {
    // Stretches the range from min to max over 0 to 255: with 50 and 250, a voxel of 100 becomes
    // 63.75 and is stored as 63. The search for the maximum starts at 0, so max is never negative.
    const float max = std::accumulate(d.begin(), d.end(), 0.0f, fmaxf);
    const float min = std::accumulate(d.begin(), d.end(), FLT_MAX, fminf);
    printf("writing byte: max = %f, min = %f\n", max, min);
    // Equal bounds would make the scaling below divide by 0.
    if (max == min) stop("max==min!\n");
    writeConverted<unsigned char>(d, path, notice,
                                  [=](float v) { return (v - min) / (max - min) * 255; });
  } else if (type == "byte" && mode == 1) {
    writeConverted<unsigned char>(d, path, notice, [](float v) { return v + 0.5; });
  } else if (type == "unshort" || type == "byte") {
    stop("no such choice\n");
  } else {
    stop("format error in write_dbox()\n");
  }
}

void write_bbox(const bbox &b, const std::string &path) {
  announceOpenFailure(path, "a", openFailure(path));
  WriteImg(path, b);
}

void write_image3d(const image3d &volume, const std::string &path, const std::string &type) {
  const std::string notice = openFailureOfImage3d(path);
  if (type == "float")
    writeConverted<float>(volume, path, notice, unchanged);
  else if (type == "byte")
    writeConverted<unsigned char>(volume, path, notice, [](float v) {
      // floor rounds halves up for negative values too: -0.7 gives floor(-0.2) = -1, where plain
      // truncation would give 0. The conversion to a byte happens here, before the clamping in
      // writeConverted.
      return truncateToVoxel<unsigned char>(std::floor(0.5 + v));
    });
  else
    stop("format error in write_image3d()\n");
}

vector new_vector(int n) {
  try {
    return vector(n);
  } catch (const std::exception &) {
    stop("mem error in new_vector()\n");
  }
}

void display_signal(const signal &s) {
  printf("signal size is %d\n", int(s.size()));
  for (float v : s) printf("%f\n", v);
}

void display_vector(const vector &v) {
  for (double value : v) printf("%10.6f\n", value);
}

int fileExists(const std::string &path) {
  struct stat status;
  // Also true for directories. A path that cannot be examined, for example for lack of permission,
  // counts as missing.
  return stat(path.c_str(), &status) == 0;
}

void vesk_randomize() {
  // The clock counts whole seconds, so two runs started within the same second draw the same
  // numbers. Without this call, rand produces the same sequence in each run.
  srand(unsigned(time(nullptr)));
}

double uniform_noise() {
  // The divisor is 2^31, so with a RAND_MAX of 2^31 - 1 the result can be 0 but stays below 1.
  return rand() / 2147483648.0;
}

// Uses the polar method of Marsaglia. The second parameter is the variance, not the standard
// deviation: 4 spreads the values by a factor of 2.
double gaussian_noise(double mean, double variance) {
  double u, s;
  do {
    u = 2 * uniform_noise() - 1;
    const double v = 2 * uniform_noise() - 1;
    s = u * u + v * v;
  } while (s >= 1 || s == 0);
  return u * std::sqrt(-2 * std::log(s) / s) * std::sqrt(float(variance)) + mean;
}

}  // namespace xyz
