// Finds lesions in a series of scans by fitting a step over time to the intensities of every voxel.
#include <cmath>
#include <string>
#include <vector>

#include "lib/field/field_files.h"
#include "lib/numeric/wide_registers.h"
#include "lib/program/option_lines.h"
#include "lib/program/waiting_threads.h"
#include "lib/volume/trilinear.h"
#include "lib/volume/volume_files.h"

using Scan = Volume<unsigned char>;

// Reads the scans and warps the later ones to the first one.
std::vector<Scan> readAlignedScans(const std::string &name, int count, int side) {
  const auto announce = [&](int t) {
    const std::string path = name + "0" + std::to_string(t) + "_qmv.img.iso_y1";
    printf("\n\n alinged image: %s\n", path.c_str());
    return path;
  };
  announce(1);  // The name of the first scan is printed twice on purpose.
  std::vector<Scan> scans;
  for (int t = 1; t <= count; t++) {
    const std::string path = announce(t);
    Scan scan =
        ReadImg<unsigned char>(path, side, side, t == 1 ? slicesByLength : scans[0].slices());
    printf("\n\n^^^^ t=%d image input!\n", t);
    if (t > 1) {
      const std::string fieldPath = "Field.1.img.1to" + std::to_string(t);
      printf("\n\n deformation field: %s\n", fieldPath.c_str());
      scan = warpVolume(scan, ReadField(fieldPath, side, scan.slices()), true);
    }
    scans.push_back(std::move(scan));
  }
  return scans;
}

// An intensity that changes from `before` to `after` at a point in time, which is counted in scans
// from 0.
struct Step {
  double before, after, time;
};

// A point in time between two scans, at which series are interpolated to compute their moments.
struct Sample {
  int index;
  float weight, nextWeight;
  double time;
};

std::vector<Sample> makeSamples(int N) {
  std::vector<Sample> samples;
  for (int s = 0; s < 300 * N; s++) {
    const float time = s / 300.0;
    const int index = int(time);
    const float fraction = index < N - 1 ? time - index : 0;
    samples.push_back({index, 1 - fraction, fraction, s / 300.0});
  }
  return samples;
}

// Moments are computed for several voxels at a time. This doesn't change the results.
constexpr int lanes = 4;
typedef float Floats __attribute__((vector_size(4 * lanes)));
typedef double Doubles __attribute__((vector_size(8 * lanes)));

struct Series {
  std::vector<Floats> values;  // one per scan, and a last one that is only read with weight 0
  Doubles M0 = {}, M1 = {}, M2 = {};

  FOR_WIDE_REGISTERS void takeMoments(const std::vector<Sample> &samples) {
    for (const Sample &sample : samples) {
      const Floats between =
          values[sample.index] * sample.weight + values[sample.index + 1] * sample.nextWeight;
      const Doubles value = __builtin_convertvector(between, Doubles);
      const Doubles first = sample.time * value / 300;
      M0 += value / 300;
      M1 += first;
      M2 += sample.time * first;
    }
  }
};

// Returns a step function with the same moments as the N values of one voxel. The moments allow two
// points in time for the step; the better fit wins. If there is no solution within the series, the
// function is constant.
Step EstimationOfCurveParameters(const Series &series, int voxel, int N) {
  constexpr double tiny = 0.0001;
  const double M0 = series.M0[voxel], P = 2 * series.M1[voxel], Q = 3 * series.M2[voxel];
  const double N2 = double(N) * N, N3 = N2 * N;
  const double E = (Q - N2 * M0) / (Q - N * P + tiny), F = E - 1, B = -E * N;
  const double D = B * B - 4 * F * N2;
  if (D <= 0) return {Q / N3, Q / N3, 0};

  const auto stepAt = [&](double time) -> Step {
    const bool inside = time > 0 && time < N - 1;
    if (!inside) time = 0;
    const double after = (time * P - Q) / (time * N2 - N3 + tiny);
    return {inside ? (M0 - after * N + time * after) / (time + tiny) : after, after, time};
  };
  const auto residual = [&](const Step &step) {
    double sum = 0;
    for (int l = 0; l < N; l++) {
      const double difference =
          series.values[l][voxel] - (l <= step.time ? step.before : step.after);
      sum += difference * difference;
    }
    return sum;
  };
  const double R = std::sqrt(D);
  const Step first = stepAt((R - B) / 2 / (F + tiny)), second = stepAt((-B - R) / 2 / (F + tiny));
  return residual(first) < residual(second) ? first : second;
}

struct Result {
  Scan before, after, time, drop;

  void set(size_t voxel, const Step &step) {
    const auto toByte = [](float value) { return limitToVoxel<unsigned char>(value + 0.5); };
    const float levelBefore = float(step.before) * 200, levelAfter = float(step.after) * 200;
    before.data()[voxel] = toByte(levelBefore);
    after.data()[voxel] = toByte(levelAfter);
    time.data()[voxel] = toByte(step.time);
    drop.data()[voxel] = limitToVoxel<unsigned char>(levelBefore - levelAfter);
  }
};

Result DetectingWMLs(const std::vector<Scan> &scans) {
  puts("\ndetect WMLs ...");
  const int N = scans.size();
  const std::vector<Sample> samples = makeSamples(N);
  const auto empty = [&] { return Scan::like(scans[0]); };
  Result result = {empty(), empty(), empty(), empty()};
  const size_t sliceSize = size_t(scans[0].rows()) * scans[0].columns();
  for (int k = 0; k < scans[0].slices(); k++) {
    printf("k=%d\n", k);
    // Voxels with a mean of at most 1 are skipped: all results are 0.
    std::vector<size_t> bright;
    for (size_t voxel = k * sliceSize; voxel < (k + 1) * sliceSize; voxel++) {
      int sum = 0;
      for (const Scan &scan : scans) sum += scan.data()[voxel];
      if (sum > N) bright.push_back(voxel);
    }
#pragma omp parallel for schedule(dynamic, 16)
    for (size_t first = 0; first < bright.size(); first += lanes) {
      const int count = std::min(bright.size() - first, size_t(lanes));
      Series series = {std::vector<Floats>(N + 1)};
      for (int l = 0; l < N; l++)
        for (int v = 0; v < count; v++)
          series.values[l][v] = scans[l].data()[bright[first + v]] / 200.0f;
      series.takeMoments(samples);
      for (int v = 0; v < count; v++)
        result.set(bright[first + v], EstimationOfCurveParameters(series, v, N));
    }
  }
  return result;
}

void WriteResultingImgs(const std::string &name, const Result &result, int count) {
  const auto empty = Scan::like(result.before);
  for (int t = 1; t <= count; t++)
    WriteImg(name + "." + std::to_string(t), t == 1       ? result.before
                                             : t == 2     ? result.time
                                             : t == 3     ? result.drop
                                             : t == count ? result.after
                                                          : empty);
}

int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  std::string MdlDirtory = "./";
  int image_size = 256, t_size = 9;
  readOptionLines(
      argc, argv, 1,
      "<prefix of the scans: AE for AE01_qmv.img.iso_y1, AE02_qmv.img.iso_y1 and so on>\n\tFits a "
      "step over time to each voxel. If the lesions are bright, invert the scans.\n\tNeeds the "
      "fields Field.1.img.1to2, Field.1.img.1to3 and so on, which map the first scan to the later "
      "ones.\n\tResImg.1 is the intensity before the step, ResImg.2 the time of the step (about "
      "the number of scans before it), ResImg.3 the drop in intensity, and the last file, ResImg.9 "
      "for 9 scans, the intensity after the step.\n\tGive the first scan twice, as scans 1 and 2, "
      "or the drop of lesions that first appear in the second scan is too small.",
      {{'X', "width and height of the slices, in voxels", &image_size},
       {'f', "number of scans, at least 4", &t_size},
       Option('D', &MdlDirtory),
       ignoredOption('O', false)});
  printf(" Model directory: %s\n image_size=%d\n t_size=%d\n\n", MdlDirtory.c_str(), image_size,
         t_size);
  printf("\n\n ************\n");
  puts(
      "The required image sequence should be histogram-corrected, spatially-aligned image sequenc");
  if (t_size < 4) fail("option -f: %d scans are too few, at least 4 are needed", t_size);
  WriteResultingImgs("ResImg", DetectingWMLs(readAlignedScans(argv[1], t_size, image_size)),
                     t_size);
}
