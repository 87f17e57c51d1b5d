/*
 * Works on three kinds of data for label fusion: lists of patch values, whole volumes and
 * deformation fields. The priors combine patch distances, mostly from ComputeSSD, with label
 * comparisons. The functions that take an input and an output path read a volume with the size the
 * caller gives, convert it in memory and write the result. Erosion, Opening and Closing all reduce
 * to Dilation. Volumes are indexed [slice][row][column], whereas an Ivector3d holds {row, column,
 * slice}, so loops must build their points in that order.
 */
#include "toolkit/label-fusion/routines.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <ctime>
#include <numeric>

#include "lib/field/field_smoothing.h"
#include "lib/volume/extent.h"
#include "lib/volume/float_volume.h"
#include "lib/volume/histogram_match.h"
#include "lib/volume/trilinear.h"
#include "lib/volume/volume_files.h"

// Returns the sum from before the division, so the caller can undo the scaling: {1, 3} becomes
// {0.25, 0.75} and 4 is returned. The sum must not be 0.
float NormalizeVector(Numbers &v) {
  const float sum = std::accumulate(v.begin(), v.end(), 0.0f);
  for (float &value : v) value /= sum;
  return sum;
}

float VectorMean(const Numbers &v) {
  // The start value must be a float, because std::accumulate adds in the type of that argument and
  // an int would cut off every fraction. An empty list gives NaN.
  return std::accumulate(v.begin(), v.end(), 0.0f) / v.size();
}

float ComputeMeanDiff(const Numbers &a, const Numbers &b) {
  return std::fabs(VectorMean(a) - VectorMean(b));
}

// With equal maxima, index is the first of them. The list must not be empty, since v[index] is
// read unconditionally.
float FindMaxInQueue(const Numbers &v, int &index) {
  index = std::max_element(v.begin(), v.end()) - v.begin();
  return v[index];
}

float FindMinInQueue(const Numbers &v, int &index) {
  index = std::min_element(v.begin(), v.end()) - v.begin();
  return v[index];
}

// Takes a copy, so sorting leaves the caller's list in its order. An even count is not averaged:
// of four values, element 2 after sorting is returned.
float medianvalue(Numbers v) {
  mysort(v.data(), v.size());
  return v[v.size() / 2];
}

void RescalePatch(Numbers &v) {
  for (float &value : v) value /= 255;
}

void NormalizeDistance(Numbers &v) {
  const auto [least, most] = std::minmax_element(v.begin(), v.end());
  // Copies both numbers before the loop, because least and most point into v and their values
  // change as it is rescaled. {2, 4, 6} becomes {0, 0.5, 1}, and {3, 3, 3} becomes {1, 1, 1}. The
  // list must not be empty.
  const float low = *least, span = *most - *least;
  for (float &value : v) value = span == 0 ? value / v.size() : (value - low) / span;
}

float ComputeFirstSecondDifference(Numbers v) {
  // The two extra values guarantee that two elements exist to sort, even for an empty list. {0.2,
  // 0.7} gives 0.2 - 0.7 = -0.5, so the result is never positive.
  v.insert(v.end(), 2, -1);
  std::partial_sort(v.begin(), v.begin() + 2, v.end(), std::greater<>());
  return v[1] - v[0];
}

bool Preselection(const Numbers &a, const Numbers &b, float threshold) {
  const float sumA = std::accumulate(a.begin(), a.end(), 0.0f);
  const float sumB = std::accumulate(b.begin(), b.end(), 0.0f);
  // A first sum of 0 is rejected before it can be a divisor. Sums of 100 and 89.1 differ by 10.9,
  // which is cut to 10, so the ratio is 0.1 and a threshold of 0.105 accepts the pair.
  return sumA != 0 && threshold > std::trunc(std::fabs(sumA - sumB)) / sumA;
}

std::vector<int> RandPermutation(int count) {
  srand(time(nullptr));
  std::vector<int> order(count);
  std::iota(order.begin(), order.end(), 0);
  // Swaps position j with a random one from j to the end. Earlier positions are final, and
  // swapping keeps every number present exactly once. The divisor count - j is at least 1.
  for (int j = 0; j < count; j++) std::swap(order[j], order[j + rand() % (count - j)]);
  return order;
}

// Returns the mean, not the sum, of the squared differences: {1, 2} and {3, 2} give 4 / 2 = 2. The
// length of a decides, so b must be at least as long.
float ComputeSSD(const Numbers &a, const Numbers &b) {
  float sum = 0;
  for (size_t i = 0; i < a.size(); i++) sum += (a[i] - b[i]) * (a[i] - b[i]);
  return sum / a.size();
}

float CalculatePopulationPrior(const Numbers &a, const Numbers &b, unsigned char labelA,
                               unsigned char labelB) {
  return labelA == labelB ? 0 : ComputeSSD(a, b);
}

// One matching label among the two is enough for a prior of 0. Otherwise the distances from the
// target to both patches add up.
float CalculateIndividualPrior(const Numbers &target, unsigned char targetLabel, const Numbers &a,
                               const Numbers &b, unsigned char labelA, unsigned char labelB) {
  if (targetLabel == labelA || targetLabel == labelB) return 0;
  return ComputeSSD(target, a) + ComputeSSD(target, b);
}

float CalculatePopulationPrior2(const Numbers &patch, unsigned char label,
                                const std::vector<Numbers> &patches,
                                const std::vector<unsigned char> &labels) {
  float sums[2] = {}, counts[2] = {};
  for (size_t k = 0; k < patches.size(); k++) {
    const bool same = labels[k] == label;
    // Index 1 collects the patches with the same label, index 0 the others. Distances of 2 and 4
    // to the same label and 6 to another give 3 / 6 = 0.5.
    sums[same] += ComputeSSD(patch, patches[k]);
    counts[same]++;
  }
  if (counts[0] == 0) return 0.001f;
  // The lower limit of 1 avoids 0 / 0 when no patch has the same label; the numerator is then 0.
  return sums[1] / std::max(counts[1], 1.0f) / (sums[0] / counts[0]);
}

// Works on a copy, which is centred in place. An empty list throws at at(0), and no vector may be
// longer than the first. For {1} and {3} the mean is 2, the centred vectors are -1 and 1, and both
// results are 1 + 1 = 2.
Numbers CalculatePopulationPrior3(std::vector<Numbers> vectors) {
  Numbers mean(vectors.at(0).size()), result;
  for (const Numbers &v : vectors)
    for (size_t i = 0; i < v.size(); i++) mean[i] += v[i] / vectors.size();
  for (Numbers &v : vectors)
    for (size_t i = 0; i < v.size(); i++) v[i] -= mean[i];
  for (const Numbers &c : vectors) {
    double sum = 0;  // c'Sc is the sum of (c'v)^2 over all v
    for (const Numbers &v : vectors)
      sum += std::pow(std::inner_product(c.begin(), c.end(), v.begin(), 0.0), 2);
    result.push_back(sum);
  }
  return result;
}

Volume<float> UCImg2FImg(const Bytes &image, bool normalise) {
  Volume<float> result = toFloats(image);
  if (normalise) NormalizeFImg(result);
  return result;
}

Bytes FImg2UCImg(const Volume<float> &image, bool scale) {
  Bytes result = Bytes::like(image);
  std::transform(image.begin(), image.end(), result.begin(), [=](float value) {
    // With `scale`, a value of 0.2 reaches limitToVoxel as 51; without it, values must already be
    // grey levels.
    return limitToVoxel<unsigned char>(value * (scale ? 255.0 : 1.0));
  });
  return result;
}

void ConvertUCImg2FImg(const std::string &input, const std::string &output, int X, int Y, int Z) {
  WriteImg(output, toFloats(ReadImg<unsigned char>(input, X, Y, Z)));
}

void ConvertFImg2UCImg(const std::string &input, const std::string &output, int X, int Y, int Z) {
  WriteImg(output, FImg2UCImg(ReadImg<float>(input, X, Y, Z), false));
}

void EnlargeImage(const std::string &input, const std::string &output, int rows, int columns,
                  int slices, int newRows, int newColumns, int newSlices) {
  printf("Read...");
  const auto image = ReadImg<unsigned char>(input, rows, columns, slices);
  printf("Enlarging...");
  const Bytes enlarged = cutBox(image, {0, 0, 0}, newRows, newColumns, newSlices);
  printf("Writing...");
  WriteImg(output, enlarged);
}

Bytes pickVoxels(const Bytes &image, int step, int division) {
  // Multiplies before dividing, so the size is rounded down only once. With step 2 and division 1,
  // 7 rows become 3, copied from rows 0, 2 and 4. The rounding also keeps every source index
  // inside the image.
  Bytes result(image.rows() * division / step, image.columns() * division / step,
               image.slices() * division / step);
  for (int k = 0; k < result.slices(); k++)
    for (int i = 0; i < result.rows(); i++)
      for (int j = 0; j < result.columns(); j++)
        result[k][i][j] = image[k * step / division][i * step / division][j * step / division];
  return result;
}

void DownSampleImage(const std::string &input, const std::string &output, int X, int Y, int Z,
                     int factor) {
  WriteImg(output, pickVoxels(ReadImg<unsigned char>(input, X, Y, Z), factor, 1));
}

void NearestUpSampleImage(const std::string &input, const std::string &output, int X, int Y, int Z,
                          int factor) {
  WriteImg(output, pickVoxels(ReadImg<unsigned char>(input, X, Y, Z), 1, factor));
}

Volume<float> ComputeGradients(const Bytes &image) {
  auto differences = Volume<Fvector3d>::like(image);
  auto result = Volume<float>::like(image);
  // Starts at 1 because each difference needs the preceding voxel along all three axes.
  for (int k = 1; k < image.slices(); k++)
    for (int i = 1; i < image.rows(); i++)
      for (int j = 1; j < image.columns(); j++) {
        const int v = image[k][i][j], x = image[k][i - 1][j], y = image[k][i][j - 1],
                  z = image[k - 1][i][j];
        // One empty voxel among the four discards the difference, which would otherwise be as
        // large as the grey value itself at the edge of the object.
        if (v && x && y && z) differences[k][i][j] = {float(v - x), float(v - y), float(v - z)};
      }
  const std::vector<Ivector3d> offsets = offsetsByShell(3);
  // Leaves out a border of one voxel, so that the 3 x 3 x 3 neighbourhood needs no bounds check.
  for (int k = 1; k < image.slices() - 1; k++)
    for (int i = 1; i < image.rows() - 1; i++)
      for (int j = 1; j < image.columns() - 1; j++) {
        Fvector3d sum = {};
        for (const Ivector3d &o : offsets) {
          const Ivector3d p = Ivector3d{i, j, k} + o;
          if (image[p]) sum = sum + differences[p];
        }
        // The signed differences are added before the absolute value is taken, so opposite changes
        // cancel, while a steady rise of 5 per voxel adds up to 135 over 27 voxels.
        result[k][i][j] = std::fabs(sum.x) + std::fabs(sum.y) + std::fabs(sum.z);
      }
  NormalizeFImg(result);
  return result;
}

// Negative values are not counted. The condition matches SortConfidenceMap, so the count equals
// the length of its result.
long long GetNonZeroPointNum(const Volume<float> &map) {
  return std::count_if(map.begin(), map.end(), [](float value) { return value > 0; });
}

std::vector<Ivector3d> SortConfidenceMap(const Volume<float> &map) {
  std::vector<Ivector3d> voxels;
  for (int z = 0; z < map.slices(); z++)
    for (int x = 0; x < map.rows(); x++)
      for (int y = 0; y < map.columns(); y++)
        if (map[z][x][y] > 0) voxels.push_back({x, y, z});
  // The stable sort keeps voxels of equal value in scan order, by slice, row and column, which
  // makes the result reproducible.
  std::stable_sort(voxels.begin(), voxels.end(),
                   [&](const Ivector3d &a, const Ivector3d &b) { return map[a] > map[b]; });
  return voxels;
}

Bytes Dilation(const Bytes &in, unsigned char background, unsigned char object,
               const Neighbourhood &neighbourhood) {
  // Reads from `in` and writes to a copy, so that newly set voxels do not spread further in the
  // same pass. Neighbours outside the volume are ignored.
  Bytes out = in.copy();
  for (int k = 0; k < in.slices(); k++)
    for (int i = 0; i < in.rows(); i++)
      for (int j = 0; j < in.columns(); j++)
        if (in[k][i][j] == background &&
            std::any_of(neighbourhood.begin(), neighbourhood.end(), [&](const Ivector3d &o) {
              const Ivector3d p = Ivector3d{i, j, k} + o;
              return in.contains(p) && in[p] == object;
            }))
          out[k][i][j] = object;
  return out;
}

// Dilates the background into the object by swapping the two values. The volume border does not
// erode the object, because Dilation skips outside neighbours.
Bytes Erosion(const Bytes &in, unsigned char background, unsigned char object,
              const Neighbourhood &neighbourhood) {
  return Dilation(in, object, background, neighbourhood);
}

// The neighbourhood should be symmetric, because both passes use the offsets unmirrored. With the
// single offset {1, 0, 0}, an object in rows 5 to 7 shrinks to 5 and 6, then grows to 4 to 6.
Bytes Opening(const Bytes &in, unsigned char background, unsigned char object,
              const Neighbourhood &neighbourhood) {
  return Dilation(Erosion(in, background, object, neighbourhood), background, object,
                  neighbourhood);
}

Bytes Closing(const Bytes &in, unsigned char background, unsigned char object,
              const Neighbourhood &neighbourhood) {
  return Erosion(Dilation(in, background, object, neighbourhood), background, object,
                 neighbourhood);
}

void LabelOpening(const Bytes &map, Bytes &out, const std::vector<unsigned char> &labels) {
  Neighbourhood element = offsetsByShell(3);
  for (int d : {-2, 2}) element.insert(element.end(), {{d, 0, 0}, {0, d, 0}, {0, 0, d}});
  for (const unsigned char label : labels) {
    Bytes object = Bytes::like(map);
    // Gives each label its own mask, in which all other labels count as background. Since the
    // element is symmetric, opening adds no voxels to a mask, so the results cannot overlap and
    // the label order does not matter.
    std::transform(map.begin(), map.end(), object.begin(),
                   [=](unsigned char voxel) { return voxel == label ? 255 : 0; });
    object = Opening(object, 0, 255, element);
    // Voxels that the opening removed keep what `out` held before. `out` must have the size of
    // `map`.
    for (size_t i = 0; i < out.size(); i++)
      if (object.data()[i]) out.data()[i] = label;
  }
}

Volume<Fvector3d> ReadDeformationField(const std::string &path, int X, int Y, int Z, bool header) {
  if (header) {
    InputFile file(path);
    // The initialisers run from left to right, so the first integer in the file is the side and
    // the second the number of slices.
    const int side = file.value<int>(), slices = file.value<int>();
    printf("image_size=%d z_size=%d\n", side, slices);
  }
  return ReadImg<Fvector3d>(path, X, Y, Z, header ? sizedFieldHeader : 0);
}

void WriteDeformationField(const std::string &path, const Volume<Fvector3d> &field, bool header) {
  if (header)
    WriteImg(path, field, {field.columns(), field.slices()});
  else
    WriteImg(path, field);
}

void SmoothDeformationField(Volume<Fvector3d> &field, int iterations, float factor) {
  puts("\n\nsmoothing ...");
  const std::vector<Ivector3d> offsets = calculate_hood_byIncreasingRadius(3);
  printf("smoothing factor = %f\n", factor);
  for (int t = 0; t < iterations; t++) {
    printf("The %d-th time of smoothing deformation field, without edge-preserving!\n", t);
    // Each pass continues from the field that the previous one left, so more iterations smooth
    // more strongly.
    smoothInPlace(field, offsets, PlainSmoothing{factor});
  }
  puts("End");
}

std::vector<Fvector3d> calculate_ring(int inner, int radius, const VoxelProportions &proportions) {
  std::vector<Fvector3d> ring;
  // `inner` is compared with a squared length in voxels, before the proportions apply: with 4, {2,
  // 0, 0} is dropped and {2, 1, 0} is kept.
  for (const Fvector3d &o : calculate_hood_special(radius))
    if (o.x * o.x + o.y * o.y + o.z * o.z > inner)
      ring.push_back({o.x / proportions.x, o.y / proportions.y, o.z / proportions.z});
  return ring;
}

void GetProjectedMeanValue(const GreyCounts &counts, float scaleLow, float scaleHigh,
                           HistogramLandmark &landmarks) {
  const float mean = meanBetween(counts, landmarks.low, landmarks.high + 1);
  // With landmarks 50 and 150, a scale from 0 to 100 and an upper mean of 120, the result is 100 /
  // 100 * (120 - 50) + 0 = 70. The landmarks must differ.
  landmarks.upperProjectedMean =
      (scaleHigh - scaleLow) / (landmarks.high - landmarks.low) *
          (meanBetween(counts, mean, landmarks.high + 1) - landmarks.low) +
      scaleLow;
}
