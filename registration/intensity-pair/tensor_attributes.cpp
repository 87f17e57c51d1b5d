/*
 * Turns each diffusion tensor into a set of bytes and chooses the thresholds that select driving
 * voxels. Eigenvalues come first and yield one common scale, which the later conversions of
 * eigenvalues, local statistics and tensor edges to bytes share. The anisotropy is derived from
 * the eigenvalue bytes, and its edges from that map. Compute_RotationInvariantStatisticalFeatures
 * runs these steps in the required order and ends with the threshold search, which needs all edge
 * and anisotropy bytes. A scale of 0 means that too few tensors were found, and the steps that
 * would divide by it are skipped.
 */
#include "registration/intensity-pair/tensor_attributes.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "lib/volume/gaussian_filter.h"
#include "lib/volume/plane_edges.h"
#include "lib/volume/tensors.h"
#include "lib/volume/volume_files.h"

// Averages a block of input tensors for each voxel of the output grid. The block starts at the
// output index times the rate.
Volume<DTItensor> DownSampleDTI(const Volume<DTItensor> &tensors, int side, int slices, float rate,
                                TensorSampling how, float sliceRatio) {
  Volume<DTItensor> sampled(side, side, slices);
  // The rate is rounded to a whole block size: 2.4 gives 2 and 2.5 gives 3. Rates below 0.5 would
  // give 0, so the size is at least 1.
  const int block = how == TensorSampling::single ? 1 : std::max(1, int(0.5 + rate));
#pragma omp parallel for
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < side; i++)
      for (int j = 0; j < side; j++) {
        DTItensor sum = {};
        int count = 0;
        for (int m = 0; m < block; m++)
          for (int g = 0; g < block; g++)
            for (int h = 0; h < block; h++) {
              // Positions are cut to integers after scaling. With k = 3, m = 1, a rate of 2 and a
              // sliceRatio of 1.5, the slice is 7 / 1.5 = 4.67, so 4 is read.
              const int slice = (m + k * rate) / sliceRatio, row = g + i * rate,
                        column = h + j * rate;
              if (!tensors.contains(slice, row, column)) continue;
              sum = sum + tensors[slice][row][column];
              count++;
            }
        // Dividing by the tensors actually found keeps blocks that extend beyond the volume at
        // full strength. A block entirely outside leaves the voxel as it was created.
        if (count > 0) sampled[k][i][j] = sum / count;
      }
  return sampled;
}

// Returns the eigenvalues with a scale for converting them to bytes. The scale is half of a high
// percentile of the largest eigenvalues and not half of the maximum, so a few extreme tensors
// cannot compress the range of all others.
Eigenvalues ComputeEigenVectorsEigenValues_FromDTIimage(const Volume<DTItensor> &tensors) {
  puts("\n\nComputing eigenValues for each tensor in DT image ...");
  printPlanes(tensors.slices(), 10, "z=%d\n");
  auto values = Volume<Fvector3d>::like(tensors);
  const size_t n = tensors.size();
  float largest = 0;
#pragma omp parallel for schedule(dynamic, 1024) reduction(max : largest)
  // Each thread keeps its own maximum, and the reduction combines them after the loop. The writes
  // to values do not collide because each index belongs to one thread.
  for (size_t i = 0; i < n; i++) {
    if (isZero(tensors.data()[i])) continue;
    values.data()[i] = eigenvalues(tensors.data()[i]);
    largest = std::max(largest, values.data()[i].x);
  }

  constexpr int bins = 5000;
  // The largest value falls in bin 4999, and very small ones would get -1, hence the clamp. A
  // positive v.x implies that largest is positive, so the division is valid.
  std::vector<long long> histogram(bins);
  for (const Fvector3d &v : values)
    if (v.x > 0) histogram[std::clamp(int(v.x / largest * bins - 1), 0, bins - 1)]++;
  // The walk goes down from the top bin until more than a thousandth of all voxels is passed,
  // background included. With a million voxels that is more than 1000. If this happens at bin 2500
  // and largest is 4, the scale is 2500 / 5000 * 4 / 2 = 1.
  const float beyond = n * 0.001;
  float sum = 0;
  for (int bin = bins - 1; bin >= 0; bin--) {
    sum += histogram[bin];
    if (sum > beyond) return {std::move(values), float(bin) / bins * largest / 2};
  }
  // Reached if no more than a thousandth of the voxels have a positive largest eigenvalue. Callers
  // must test for this scale of 0 before dividing.
  return {std::move(values), 0};
}

namespace {

// Maps -1 to 0, 0 to 127 and 1 to 254; limitToVoxel handles what lies outside the range of a byte.
unsigned char scaledByte(double byScale) {
  return limitToVoxel<unsigned char>(127 * (byScale + 1));
}

void describeSurroundings(const Volume<DTItensor> &tensors, const std::vector<Fvector3d> &ball,
                          const Margins &margins, float scale, Volume<DTIattribute> &attributes) {
  // Each offset becomes a distance in the linear storage, with x counting rows and y columns. In
  // slices of 256 x 256, the offset x = 1, y = 2, z = -1 gives (-256 + 1) * 256 + 2 = -65278. The
  // cast comes first so that the product is computed in the wide type.
  std::vector<ptrdiff_t> places;
  for (const Fvector3d &o : ball)
    places.push_back((ptrdiff_t(int(o.z)) * tensors.rows() + int(o.x)) * tensors.columns() +
                     int(o.y));
  const int n = places.size();
  auto add = [](float &sum, float deviation) { sum += double(deviation) * deviation; };
#pragma omp parallel for schedule(dynamic)
  // The pointers below are not checked, so the margins must cover the reach of the ball. Voxels in
  // the margins keep the Mean and Vari they were created with.
  for (int k = margins.slices; k < tensors.slices() - margins.slices; k++)
    for (int i = margins.inSlice; i < tensors.rows() - margins.inSlice; i++)
      for (int j = margins.inSlice; j < tensors.columns() - margins.inSlice; j++) {
        DTIattribute &a = attributes[k][i][j];
        // Voxels with hardly any tensor are skipped, so Self must already be filled in.
        if (a.Self[0] <= 10) continue;
        const DTItensor *here = &tensors[k][i][j];
        // Mean and variance are taken for each of the six components separately, in two passes,
        // because the deviations need the finished mean. The eigenvalues are computed only
        // afterwards, from these two tensors.
        DTItensor mean = {}, variance = {};
        for (ptrdiff_t place : places) mean = mean + here[place];
        mean = mean / n;
        for (ptrdiff_t place : places) {
          const DTItensor d = here[place] - mean;
          add(variance.Dxx, d.Dxx);
          add(variance.Dyy, d.Dyy);
          add(variance.Dzz, d.Dzz);
          add(variance.Dxy, d.Dxy);
          add(variance.Dxz, d.Dxz);
          add(variance.Dyz, d.Dyz);
        }
        variance = variance / n;
        const Fvector3d m = isZero(mean) ? Fvector3d{} : eigenvalues(mean),
                        v = isZero(variance) ? Fvector3d{} : eigenvalues(variance);
        const float means[] = {m.x, m.y, m.z}, variances[] = {v.x, v.y, v.z};
        for (int e = 0; e < 3; e++) {
          a.Mean[e] = eigenvalueByte(means[e], scale);
          // The root brings the variance back to the unit of the eigenvalues, so the same scale
          // fits: a deviation equal to the scale gives 127.
          const double deviation = std::sqrt(double(variances[e]));
          a.Vari[e] = scaledByte((deviation - scale) / scale);
        }
      }
}

// Formats for the log: a heading for each axis, and a line for every few planes.
constexpr char heading[] = "\n\n  %c dimension\n", line[] = "   %dth slice\n";

// The strength of a gradient tensor: the mean size of its eigenvalues, with the sign of its
// determinant.
float signedSize(const DTItensor &d) {
  if (isZero(d)) return 0;
  const Fvector3d e = eigenvalues(d);
  const float size = (e.x + e.y + e.z) / 3, determinant = d.Dxx * (d.Dyy * d.Dzz - d.Dyz * d.Dyz) -
                                                          d.Dxy * (d.Dxy * d.Dzz - d.Dxz * d.Dyz) +
                                                          d.Dxz * (d.Dxy * d.Dyz - d.Dxz * d.Dyy);
  // The sign separates gradients of the same size but opposite direction, which the size alone
  // would make equal.
  return determinant < 0 ? -size : size;
}

}  // namespace

unsigned char eigenvalueByte(float value, float scale) {
  // A value equal to the scale gives 127, twice the scale 254 and zero 0. Without a positive scale
  // the result is 0 instead of a division by zero.
  return scale > 0 ? scaledByte((value - scale) / scale) : 0;
}

// Runs the steps in a fixed order: eigenvalue bytes, local statistics, anisotropy with its edges,
// tensor edges, thresholds. Both minimal strengths must be set before the search at the end, which
// uses them as lower limits.
Volume<DTIattribute> Compute_RotationInvariantStatisticalFeatures(
    const Volume<DTItensor> &tensors, const TensorDescription &description,
    TensorThresholds &thresholds) {
  printf("\n\n%s\n", std::string(70, '*').c_str());
  puts("Compute statistical features for each edge voxel.");
  const VoxelProportions proportions = {1, 1, 1.5};
  const std::vector<Fvector3d> ball = describingBall(description.radius, proportions);
  const Eigenvalues eigen = ComputeEigenVectorsEigenValues_FromDTIimage(tensors);
  auto attributes = Volume<DTIattribute>::like(tensors);
  // Self is filled for all voxels first, since describeSurroundings reads it to skip voxels and
  // GetFAfromAttribute computes the anisotropy from it.
  for (size_t i = 0; i < attributes.size(); i++) {
    const Fvector3d &e = eigen.values.data()[i];
    const float values[] = {e.x, e.y, e.z};
    for (int n = 0; n < 3; n++)
      attributes.data()[i].Self[n] = eigenvalueByte(values[n], eigen.scale);
  }
  if (eigen.scale > 0)
    describeSurroundings(tensors, ball, marginsOf(description.radius, proportions), eigen.scale,
                         attributes);

  // Edges are detected in the anisotropy before it is smoothed.
  const auto FA = GetFAfromAttribute(attributes);
  const auto edgesOfFA = Cubic_FAedgeDetectionBythree2DcannyMethod(FA, description.sigma);
  thresholds.CannyFAedge_MinimalRequiredStrongness =
      weakestEdgeKept(countValues(edgesOfFA), description.weakEdges);
  setByte(attributes, &DTIattribute::FAedge, edgesOfFA);
  setByte(attributes, &DTIattribute::FA, Smoothing3dUCimageWithGuassian(FA, 0.8f));
  // The scale is passed as the offset too, so the two cancel and an edge byte is 127 * magnitude /
  // scale.
  const auto edges = Cubic_TensorEdgeDetectionBythree2DcannyMethod(tensors, description.sigma,
                                                                   eigen.scale, eigen.scale);
  thresholds.CannyTensorEdge_MinimalRequiredStrongness =
      weakestEdgeKept(countValues(edges), description.weakEdges);
  setByte(attributes, &DTIattribute::Edge, edges);
  SearchThresholdForObtainingTopXPercentOfDrivingVoxels(attributes, thresholds,
                                                        description.drivingShare);
  return attributes;
}

unsigned char anisotropyByte(const unsigned char (&self)[3]) {
  // The mean is cut to an integer, so the result is approximate for small values.
  const int a = self[0], b = self[1], c = self[2], mean = (a + b + c) / 3;
  const int spread = (a - mean) * (a - mean) + (b - mean) * (b - mean) + (c - mean) * (c - mean);
  // For (200, 50, 50) the mean is 100 and the spread 15000, so the result is 255 * sqrt(15000 /
  // 45000) = 147. A single eigenvalue, as in (200, 0, 0), gives 208. The small constant avoids a
  // division by zero for an empty voxel, which gets 0.
  return std::min(255.0, 255 * std::sqrt(spread / (a * a + b * b + c * c + 0.000001)));
}

Volume<unsigned char> GetFAfromAttribute(const Volume<DTIattribute> &attributes) {
  auto FA = Volume<unsigned char>::like(attributes);
  std::transform(attributes.begin(), attributes.end(), FA.begin(),
                 [](const DTIattribute &a) { return anisotropyByte(a.Self); });
  return FA;
}

Volume<unsigned char> Smoothing3dUCimageWithGuassian(const Volume<unsigned char> &volume,
                                                     float sigma) {
  printf("smoothing 3D UC img, with Smooth_Sigma=%f\n", sigma);
  const GaussianFilter filter = makeGaussianFilter(sigma, 0.005);
  printf("filter_width=%d\n", filter.radius);
  // The filter works on floats, so rounding happens once at the end, where adding 0.5 turns 12.6
  // into 13.
  auto values = Volume<float>::like(volume);
  std::copy(volume.begin(), volume.end(), values.begin());
  values = filterVolume(filter, values, [](int row) {
    if (row % 10 == 0) printf("i=%d\n", row);
  });
  auto smoothed = Volume<unsigned char>::like(volume);
  std::transform(values.begin(), values.end(), smoothed.begin(),
                 [](float value) { return limitToVoxel<unsigned char>(0.5 + value); });
  return smoothed;
}

Volume<unsigned char> Cubic_FAedgeDetectionBythree2DcannyMethod(const Volume<unsigned char> &FA,
                                                                double sigma) {
  printf("\n\nDetecting deges from FA map, with Guassian sigma=%f\n\n", sigma);
  return detectInSlicesAndRows(FA, ByteEdges(sigma, 1), {heading, line, 10});
}

Volume<unsigned char> Cubic_TensorEdgeDetectionBythree2DcannyMethod(
    const Volume<DTItensor> &tensors, double sigma, float offset, float scale) {
  printf("\nDetecting tensor edge by modified Canny edge detector, with Guassian sigma=%f", sigma);
  const EdgeKernel kernel(sigma);
  // Handles one plane: smooths the tensors, takes a gradient tensor in each direction, reduces
  // both to signed numbers and passes these to findEdges. Pixels that are not edges keep the value
  // already in found.
  auto detect = [&](int columns, int rows, const DTItensor *plane, unsigned char *found) {
    const size_t n = size_t(columns) * rows;
    // Planes without any tensor have no edges and are left early. A scale that is not positive
    // also ends here, before the division below.
    if (!(scale > 0) || std::all_of(plane, plane + n, isZero)) return;
    const auto gradient = edgeGradient<DTItensor>(
        kernel, columns, rows, [&](int p, int step) { return kernel.smooth(plane, p, step); },
        "TensorGsmooth_x", "TensorGsmooth_y");
    auto x = makeEdgePlane<float>(columns, rows, "x"), y = makeEdgePlane<float>(columns, rows, "y");
    std::transform(gradient.x.begin(), gradient.x.end(), x.begin(), signedSize);
    std::transform(gradient.y.begin(), gradient.y.end(), y.begin(), signedSize);
    findEdges(kernel, columns, rows, x.data(), y.data(), [&](int p, double magnitude, bool isEdge) {
      if (isEdge) found[p] = scaledByte((magnitude - offset) / scale);
    });
  };
  return detectInSlicesAndRows(tensors, detect, {heading, line, 20});
}

// Fills the requested share in three stages: first tensor edges, then anisotropy edges, then high
// anisotropy. A voxel is selected if its byte exceeds the threshold of one of the stages.
void SearchThresholdForObtainingTopXPercentOfDrivingVoxels(const Volume<DTIattribute> &attributes,
                                                           TensorThresholds &t, float share) {
  long long withTensor = 0;
  ValueCounts edges = {}, edgesOfFA = {}, FA = {};
  for (const DTIattribute &a : attributes) {
    withTensor += a.Self[0] > 10;
    edges[a.Edge]++;
  }
  // The shares are cumulative and relative to the voxels with a tensor. For a share of 0.36,
  // tensor edges may supply up to 0.108, both kinds of edges together up to 0.324, and anisotropy
  // the rest.
  const float n = withTensor, shareByTensors = 0.3f * share, shareByEdges = 0.9 * share;
  float found = lowerThreshold(edges, t.CannyTensorEdge_MinimalRequiredStrongness, 0, n,
                               shareByTensors, t.CannyTensorEdge_CurrentThreshold);
  // Voxels already selected by their tensor edge are left out of these counts, so that none is
  // counted twice.
  for (const DTIattribute &a : attributes)
    if (a.Edge <= t.CannyTensorEdge_CurrentThreshold) edgesOfFA[a.FAedge]++;
  // No byte exceeds 255, so this start value selects nothing until the search lowers it.
  t.CannyFAedge_CurrentThreshold = 255;
  found += lowerThreshold(edgesOfFA, t.CannyFAedge_MinimalRequiredStrongness, found, n,
                          shareByEdges, t.CannyFAedge_CurrentThreshold);
  t.FA_CurrentThreshold = 255;
  // If the edges already supply the share, the anisotropy threshold stays at 255. A volume without
  // tensors also returns here, because the comparison with a quotient by zero is false.
  if (!(share > found / n)) return;
  for (const DTIattribute &a : attributes)
    if (a.Edge <= t.CannyTensorEdge_CurrentThreshold && a.FAedge <= t.CannyFAedge_CurrentThreshold)
      FA[a.FA]++;
  lowerThreshold(FA, 0, found, n, share, t.FA_CurrentThreshold);
}

float CannyEdgePercentInImg(const Volume<DTIattribute> &attributes) {
  double edges = 0, withTensor = 0;
  for (const DTIattribute &a : attributes) {
    // A voxel that lies on both kinds of edges is counted once.
    edges += a.Edge != 0 || a.FAedge != 0;
    withTensor += a.Self[0] > 10;
  }
  return edges / withTensor;
}

void WriteDTIattribute(const std::string &prefix, const Volume<DTIattribute> &attributes) {
  // Collects one byte per voxel through the given function and writes it as a separate volume. The
  // names count eigenvalues from 1st, whereas the array indices start at 0.
  auto write = [&](const char *name, auto byte) {
    auto bytes = Volume<unsigned char>::like(attributes);
    std::transform(attributes.begin(), attributes.end(), bytes.begin(), byte);
    WriteImg(prefix + name, bytes);
  };
  write("_1stSelf", [](const DTIattribute &a) { return a.Self[0]; });
  write("_1stMean", [](const DTIattribute &a) { return a.Mean[0]; });
  write("_1stVari", [](const DTIattribute &a) { return a.Vari[0]; });
  write("_Edge", [](const DTIattribute &a) { return a.Edge; });
  write("_FA", [](const DTIattribute &a) { return a.FA; });
  write("_FAedge", [](const DTIattribute &a) { return a.FAedge; });
  write("_2stSelf", [](const DTIattribute &a) { return a.Self[1]; });
  write("_3stSelf", [](const DTIattribute &a) { return a.Self[2]; });
  write("_2stMean", [](const DTIattribute &a) { return a.Mean[1]; });
  write("_3stMean", [](const DTIattribute &a) { return a.Mean[2]; });
  write("_2stVari", [](const DTIattribute &a) { return a.Vari[1]; });
  write("_3stVari", [](const DTIattribute &a) { return a.Vari[2]; });
}
