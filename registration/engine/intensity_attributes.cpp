/*
 * Derives statistics from grey volumes, scales them to the byte range, and picks the thresholds
 * that decide which voxels are driving voxels. describeGreyValues fills in mean, deviation and
 * contrast; greatestAttributes then gathers the maxima over the frames, and normaliseAttributes
 * divides by them, so the steps must run in that order. The threshold search builds histograms of
 * whole frames, margins included, and passes them to lowerThreshold.
 */
#include "registration/engine/intensity_attributes.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>

#include "lib/volume/voxel_value.h"
#include "registration/engine/iteration_results.h"

void WriteImgAttribute(const std::string &prefix, const Volume<IntensityAttribute> &attributes,
                       const std::string &frame) {
  // Files are named by position, not by member: deviation goes to _Edge, mean to _Geometric,
  // contrast to _VNvolume and edge to _CSFBG.
  writeAttributes(
      prefix, attributes, frame,
      {&IntensityAttribute::grey, &IntensityAttribute::deviation, &IntensityAttribute::mean,
       &IntensityAttribute::contrast, &IntensityAttribute::edge});
}

void printThresholds(const char *name, const IntensityThresholds &t) {
  printf("%s.Variance_UP=%d, %s.CannyEdge_UP=%d, %s.CannyMinimalRequiredEdgeValue=%d\n", name,
         t.Variance_UP, name, t.CannyEdge_UP, name, t.CannyMinimalRequiredEdgeValue);
}
void printSelection(float share, const IntensityThresholds &ofModel) {
  printf("CurrentRequirePercent=%f\n", share);
  printf("MdlThreshold.Variance_UP=%d, MdlThreshold.CannyEdge_UP=%d\n", ofModel.Variance_UP,
         ofModel.CannyEdge_UP);
}

namespace {

template <class Real>
unsigned char weakestKept(const ValueCounts &strengths, float share) {
  // Real decides ties. With 60 voxels of strength 10, 40 of strength 20 and a share of 0.6, float
  // finds 60 / 100 equal to the share and returns 10. In double the quotient is slightly below the
  // float share, and the result is 20.
  Real edges = 0, sum = 0;
  for (int v = 1; v < 256; v++) edges += strengths[v];
  for (int v = 1; v < 256; v++) {
    sum += strengths[v];
    if (sum / edges >= share) return v;
  }
  // Without edge voxels, 0 / 0 is NaN and fails the comparison, so the result is 0.
  return 0;
}

}  // namespace

unsigned char weakestEdgeKept(const ValueCounts &strengths, float share, bool inSeries) {
  return inSeries ? weakestKept<double>(strengths, share) : weakestKept<float>(strengths, share);
}

float lowerThreshold(const ValueCounts &values, int least, float others, float n, float share,
                     unsigned char &threshold) {
  float above = 0;
  // `above` counts the values greater than v. With 5 voxels at 255, 10 at 254, n = 100 and a share
  // of 0.1, v = 254 gives 0.05 and v = 253 gives 0.15, so the threshold becomes 253. If `least` is
  // 255, the threshold stays as it was.
  for (int v = 254; v >= least; v--) {
    above += values[v + 1];
    threshold = v;
    if ((others + above) / n > share) break;
  }
  return above;
}

namespace {

// A voxel in the ball, given by its index relative to the centre, and the number of offsets that
// are truncated to this voxel.
struct Place {
  ptrdiff_t voxel;
  int times;
};
std::vector<Place> placesOf(const std::vector<Fvector3d> &offsets,
                            const Volume<IntensityAttribute> &volume) {
  std::map<ptrdiff_t, int> times;
  // The casts truncate towards zero, so 0.7 and -0.7 both become 0. The map merges such offsets
  // and lists the voxels in ascending order.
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

bool isMeant(const IntensityAttribute &a, Background background) {
  return background == Background::counts || a.grey != 0;
}

template <class Attributes, class Use>
void forEachInnerVoxel(Attributes &attributes, const Margins &margins, Background background,
                       Use use) {
  for (int k = margins.slices; k < attributes.slices() - margins.slices; k++)
    for (int i = margins.inSlice; i < attributes.rows() - margins.inSlice; i++)
      for (int j = margins.inSlice; j < attributes.columns() - margins.inSlice; j++)
        if (isMeant(attributes[k][i][j], background)) use(attributes[k][i][j]);
}

float countOf(const IntensityFrames &frames, Background background) {
  long long n = 0;
  for (const Volume<IntensityAttribute> *frame : frames)
    n += std::count_if(frame->begin(), frame->end(),
                       [&](const IntensityAttribute &a) { return isMeant(a, background); });
  return n;
}

}  // namespace

void describeGreyValues(Volume<IntensityAttribute> &attributes,
                        const std::vector<Fvector3d> &offsets, const Margins &margins,
                        Background background, bool inSeries) {
  // The reads below have no bounds test, so the margins must be at least as wide as the reach of
  // the offsets. The offsets must not be empty, because n is a divisor.
  const std::vector<Place> places = placesOf(offsets, attributes);
  const auto grey = byteOf(attributes, &IntensityAttribute::grey);
  const int n = offsets.size();
#pragma omp parallel for schedule(dynamic)
  // Slices can run in parallel because each iteration writes only to its own voxels, and none
  // changes a grey value.
  for (int k = margins.slices; k < grey.slices() - margins.slices; k++)
    for (int i = margins.inSlice; i < grey.rows() - margins.inSlice; i++)
      for (int j = margins.inSlice; j < grey.columns() - margins.inSlice; j++) {
        IntensityAttribute &a = attributes[k][i][j];
        if (!isMeant(a, background)) continue;
        const unsigned char *here = &grey[k][i][j];
        // Integer sums are exact, whatever the order.
        long long sum = 0, squares = 0;
        for (const Place &p : places) {
          const int value = here[p.voxel];
          sum += p.times * value;
          squares += p.times * value * value;
        }
        // The mean is truncated, and both the deviation and the split refer to this integer. For
        // 10, 10 and 40 it is 20, the squared deviations add up to 1800 - 2400 + 1200 = 600, the
        // deviation is 14 and the contrast 40 - 10 = 30.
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
        a.mean = atMost255(mean);
        a.deviation = atMost255(std::sqrt(double(deviations) / n));
        // With 30 at every offset, `bright` is 0 and the contrast is -30: a series stores 0, a
        // pair 226.
        a.contrast = inSeries
                         ? std::max(0, contrastOf<double>(brightSum, bright, darkSum, n - bright))
                         : contrastOf<float>(brightSum, bright, darkSum, n - bright);
      }
}

IntensityAttribute greatestAttributes(const IntensityFrames &frames, const Margins &margins) {
  // Starting at 1 keeps the divisors in normaliseAttributes from being 0, even if no voxel is
  // visited.
  IntensityAttribute greatest = {1, 1, 1, 1, 1};
  for (const Volume<IntensityAttribute> *frame : frames)
    forEachInnerVoxel(*frame, margins, Background::leftOut, [&](const IntensityAttribute &a) {
      greatest = {std::max(greatest.grey, a.grey), std::max(greatest.mean, a.mean),
                  std::max(greatest.deviation, a.deviation),
                  std::max(greatest.contrast, a.contrast), std::max(greatest.edge, a.edge)};
    });
  printf("MaxAttribute.Tiss=%d\nMaxAttribute.Edge=%d\n", greatest.grey, greatest.deviation);
  printf("MaxAttribute.Geom=%d\nMaxAttribute.VNvlm=%d\n", greatest.mean, greatest.contrast);
  printf("MaxAttribute.CSFBG=%d\n", greatest.edge);
  return greatest;
}

void normaliseAttributes(Volume<IntensityAttribute> &attributes, const Margins &margins,
                         const IntensityAttribute &greatest, Background background) {
  forEachInnerVoxel(attributes, margins, background, [&](IntensityAttribute &a) {
    // The cap matters with Background::counts, because the maxima leave out the background: with a
    // maximum of 100, a background deviation of 120 would give 306. Nonzero grey values stay
    // nonzero, so the background can still be told apart afterwards.
    a = {atMost255(a.grey * 255 / greatest.grey), atMost255(a.mean * 255 / greatest.mean),
         atMost255(a.deviation * 255 / greatest.deviation),
         atMost255(a.contrast * 255 / greatest.contrast), atMost255(a.edge * 255 / greatest.edge)};
  });
}

void SearchThresholdForObtainingTopXPercentOfDrivingVoxels(const IntensityFrames &frames,
                                                           IntensityThresholds &thresholds,
                                                           float share, Background background) {
  const float n = countOf(frames, background);
  ValueCounts edges = {}, deviations = {};
  for (const Volume<IntensityAttribute> *frame : frames)
    for (const IntensityAttribute &a : *frame) edges[a.edge]++;
  const float found = lowerThreshold(edges, thresholds.CannyMinimalRequiredEdgeValue, 0, n, share,
                                     thresholds.CannyEdge_UP);
  // No deviation exceeds 255, so at first the edges alone select voxels.
  thresholds.Variance_UP = 255;
  if (!(found / n < share)) return;
  // Voxels already selected by their edge are left out, so that none counts twice. If edges gave
  // 60 of 1000 voxels and the share is 0.1, the deviation has to add more than 40.
  for (const Volume<IntensityAttribute> *frame : frames)
    for (const IntensityAttribute &a : *frame)
      if (a.edge <= thresholds.CannyEdge_UP) deviations[a.deviation]++;
  lowerThreshold(deviations, 0, found, n, share, thresholds.Variance_UP);
}

float CannyEdgePercentInImg(const IntensityFrames &frames, Background background) {
  long long edges = 0;
  for (const Volume<IntensityAttribute> *frame : frames)
    edges += std::count_if(frame->begin(), frame->end(),
                           [](const IntensityAttribute &a) { return a.edge != 0; });
  // The result is a fraction: 50 edge voxels among 1000 give 0.05.
  return edges / countOf(frames, background);
}
