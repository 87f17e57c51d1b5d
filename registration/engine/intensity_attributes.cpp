#include "registration/engine/intensity_attributes.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>

#include "lib/volume/voxel_value.h"

Histogram histogramOf(const Volume<unsigned char> &bytes) {
  Histogram histogram = {};
  for (unsigned char byte : bytes) histogram[byte]++;
  return histogram;
}

namespace {

template <class Real>
unsigned char weakestKept(const Histogram &strengths, float share) {
  Real edges = 0, sum = 0;
  for (int v = 1; v < 256; v++) edges += strengths[v];
  for (int v = 1; v < 256; v++) {
    sum += strengths[v];
    if (sum / edges >= share) return v;
  }
  return 0;
}

}  // namespace

unsigned char weakestEdgeKept(const Histogram &strengths, float share, bool inSeries) {
  return inSeries ? weakestKept<double>(strengths, share) : weakestKept<float>(strengths, share);
}

float lowerThreshold(const Histogram &values, int least, float others, float n, float share,
                     unsigned char &threshold) {
  float above = 0;
  for (int v = 254; v >= least; v--) {
    above += values[v + 1];
    threshold = v;
    if ((others + above) / n > share) break;
  }
  return above;
}

namespace {

// The voxels on which the offsets fall, and how many on each.
struct Place {
  ptrdiff_t voxel;
  int times;
};
std::vector<Place> placesOf(const std::vector<Fvector3d> &offsets,
                            const Volume<ImgAttribute> &volume) {
  std::map<ptrdiff_t, int> times;
  for (const Fvector3d &o : offsets)
    times[(ptrdiff_t(int(o.z)) * volume.rows() + int(o.x)) * volume.columns() + int(o.y)]++;
  std::vector<Place> places;
  for (const auto &[voxel, n] : times) places.push_back({voxel, n});
  return places;
}

unsigned char atMost255(int value) {
  return std::min(value, 255);
}

template <class Real>
int contrastOf(long long brightSum, int bright, long long darkSum, int dark) {
  return (bright ? Real(brightSum) / bright : 0) - (dark ? Real(darkSum) / dark : 0);
}

bool isMeant(const ImgAttribute &a, Voxels voxels) {
  return voxels == Voxels::all || a.Tiss != 0;
}

template <class Attributes, class Use>
void forEachInnerVoxel(Attributes &attributes, const Margins &margins, Voxels voxels, Use use) {
  for (int k = margins.slices; k < attributes.slices() - margins.slices; k++)
    for (int i = margins.inSlice; i < attributes.rows() - margins.inSlice; i++)
      for (int j = margins.inSlice; j < attributes.columns() - margins.inSlice; j++)
        if (isMeant(attributes[k][i][j], voxels)) use(attributes[k][i][j]);
}

float countOf(const AttributeFrames &frames, Voxels voxels) {
  long long n = 0;
  for (const Volume<ImgAttribute> *frame : frames)
    n += std::count_if(frame->begin(), frame->end(),
                       [&](const ImgAttribute &a) { return isMeant(a, voxels); });
  return n;
}

}  // namespace

void describeGreyValues(Volume<ImgAttribute> &attributes, const std::vector<Fvector3d> &offsets,
                        const Margins &margins, Voxels voxels, bool inSeries) {
  const std::vector<Place> places = placesOf(offsets, attributes);
  const auto grey = byteOf(attributes, &ImgAttribute::Tiss);
  const int n = offsets.size();
#pragma omp parallel for schedule(dynamic)
  for (int k = margins.slices; k < grey.slices() - margins.slices; k++)
    for (int i = margins.inSlice; i < grey.rows() - margins.inSlice; i++)
      for (int j = margins.inSlice; j < grey.columns() - margins.inSlice; j++) {
        ImgAttribute &a = attributes[k][i][j];
        if (!isMeant(a, voxels)) continue;
        const unsigned char *here = &grey[k][i][j];
        // All sums are whole numbers.
        long long sum = 0, squares = 0;
        for (const Place &p : places) {
          const int value = here[p.voxel];
          sum += p.times * value;
          squares += p.times * value * value;
        }
        const int mean = sum / n;
        long long brightSum = 0;
        int bright = 0;
        for (const Place &p : places) {
          const int value = here[p.voxel], times = value > mean ? p.times : 0;
          brightSum += times * value;
          bright += times;
        }
        const long long deviations = squares - 2 * mean * sum + (long long)n * mean * mean;
        const long long darkSum = sum - brightSum;
        a.Geom = atMost255(mean);
        a.Edge = atMost255(std::sqrt(double(deviations) / n));
        a.VNvlm = inSeries ? std::max(0, contrastOf<double>(brightSum, bright, darkSum, n - bright))
                           : contrastOf<float>(brightSum, bright, darkSum, n - bright);
      }
}

ImgAttribute greatestAttributes(const AttributeFrames &frames, const Margins &margins) {
  ImgAttribute greatest = {1, 1, 1, 1, 1};
  for (const Volume<ImgAttribute> *frame : frames)
    forEachInnerVoxel(*frame, margins, Voxels::grey, [&](const ImgAttribute &a) {
      greatest = {std::max(greatest.Edge, a.Edge), std::max(greatest.Tiss, a.Tiss),
                  std::max(greatest.Geom, a.Geom), std::max(greatest.VNvlm, a.VNvlm),
                  std::max(greatest.CSFBG, a.CSFBG)};
    });
  printf("MaxAttribute.Tiss=%d\nMaxAttribute.Edge=%d\n", greatest.Tiss, greatest.Edge);
  printf("MaxAttribute.Geom=%d\nMaxAttribute.VNvlm=%d\n", greatest.Geom, greatest.VNvlm);
  printf("MaxAttribute.CSFBG=%d\n", greatest.CSFBG);
  return greatest;
}

void normaliseAttributes(Volume<ImgAttribute> &attributes, const Margins &margins,
                         const ImgAttribute &greatest, Voxels voxels) {
  forEachInnerVoxel(attributes, margins, voxels, [&](ImgAttribute &a) {
    a = {atMost255(a.Edge * 255 / greatest.Edge), atMost255(a.Tiss * 255 / greatest.Tiss),
         atMost255(a.Geom * 255 / greatest.Geom), atMost255(a.VNvlm * 255 / greatest.VNvlm),
         atMost255(a.CSFBG * 255 / greatest.CSFBG)};
  });
}

void SearchThresholdForObtainingTopXPercentOfDrivingVoxels(const AttributeFrames &frames,
                                                           IntensityThresholds &thresholds,
                                                           float share, Voxels voxels) {
  const float n = countOf(frames, voxels);
  Histogram edges = {}, deviations = {};
  for (const Volume<ImgAttribute> *frame : frames)
    for (const ImgAttribute &a : *frame) edges[a.CSFBG]++;
  const float found = lowerThreshold(edges, thresholds.CannyMinimalRequiredEdgeValue, 0, n, share,
                                     thresholds.CannyEdge_UP);
  thresholds.Variance_UP = 255;
  if (!(found / n < share)) return;
  for (const Volume<ImgAttribute> *frame : frames)
    for (const ImgAttribute &a : *frame)
      if (a.CSFBG <= thresholds.CannyEdge_UP) deviations[a.Edge]++;
  lowerThreshold(deviations, 0, found, n, share, thresholds.Variance_UP);
}

float CannyEdgePercentInImg(const AttributeFrames &frames, Voxels voxels) {
  long long edges = 0;
  for (const Volume<ImgAttribute> *frame : frames)
    edges += std::count_if(frame->begin(), frame->end(),
                           [](const ImgAttribute &a) { return a.CSFBG != 0; });
  return edges / countOf(frames, voxels);
}
