// Computes a field of edge forces and lets it flow into the regions without edges.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>
#include <vector>

#include "libfield/ordered_pipeline.h"
#include "libvolume/command_line.h"
#include "libvolume/files.h"
#include "libvolume/vector_geometry.h"
#include "libvolume/volume_edges.h"

constexpr char usage[] =
    "USAGE: edge-flow-field <src_file> <force_file> \n"
    "\t -t <int>             : threshold (100)\n"
    "\t -i <int>             : iteration number (50)\n"
    "\t -s <float>           : Guassian variance (1.0)\n"
    "\t -r <int>             : read force vector or not (0: not)\n"
    "\t -l <float>           : learning parameter\n";

using Forces = Volume<Fvector3d>;

Forces Calculte_EdgeForace(const Volume<unsigned char> &volume, float sigma) {
  const AxisEdges edges = findAxisEdges(volume, sigma, 2, false);
  const auto &[x, y, z] = edges.along;
  Forces forces = Forces::like(volume);
  for (size_t i = 0; i < forces.size(); i++)
    forces.data()[i] = {x.data()[i], y.data()[i], z.data()[i]};
  return forces;
}

float magnitude(const Fvector3d &force) {
  return Fvector3dmag(force);
}

Volume<unsigned char> magnitudes(const Forces &forces) {
  auto result = Volume<unsigned char>::like(forces);
  std::transform(forces.begin(), forces.end(), result.begin(), [](const Fvector3d &force) {
    const float length = magnitude(force);
    return length < 255 ? int(length) : 255;  // also when it is no number
  });
  return result;
}

template <class T>
void write(const std::string &name, const Volume<T> &volume) {
  puts(name.c_str());
  WriteImg(name, volume);
}

// Moves a row's weak forces toward those around them. Each voxel sees the new force of the one
// before it.
void diffuseRow(Forces &forces, const Volume<unsigned char> &status, int slice, int row, float rate,
                std::vector<float> &sums) {
  const int numbers = 3 * forces.columns();
  std::fill(sums.begin(), sums.end(), 0.0f);
  for (int k = slice - 1; k <= slice + 1; k++)
    for (int i = row - 1; i <= row + 1; i++) {
      if (k == slice && i == row) continue;
      const float *neighbours = &forces[k][i][0].x;
      for (int n = 0; n < numbers; n++) sums[n] += neighbours[n];
    }
  float *force = &forces[slice][row][0].x;
  for (int j = 1; j < forces.columns() - 1; j++) {
    if (status[slice][row][j]) continue;
    for (int n = 3 * j; n < 3 * j + 3; n++) {
      const float others = sums[n - 3] + sums[n] + sums[n + 3] + force[n + 3] - 8 * force[n];
      force[n] += (others + force[n - 3]) / 8 * rate;
    }
  }
}

void Interpolation_Gradient(Forces &forces, const Volume<unsigned char> &status, int iterations,
                            float rate) {
  for (int iteration = 0; iteration < iterations; iteration++) {
    printf("iter=%d\n\n", iteration);
    orderedPipeline(std::max(forces.slices() - 2, 0), forces.rows() - 2, 1, [&] {
      return [&, sums = std::vector<float>(3 * forces.columns())](int slice, int row) mutable {
        if (row == 0) printf("  z=%d\n", slice + 1);
        diffuseRow(forces, status, slice + 1, row + 1, rate, sums);
      };
    });
  }
}

int main(int argc, char **argv) {
  int threshold = 60, iterations = 200, readsForces = 0;
  float sigma = 1, rate = 0.05;
  readCommandLine(
      argc, argv, 2, usage,
      {{'t', &threshold}, {'i', &iterations, 0}, {'s', &sigma}, {'r', &readsForces}, {'l', &rate}});
  if (!(sigma > 0)) showUsage(usage);
  printf("threshold=%d\niter=%d\nlearning=%f\nSigma=%f\nreead=%d\n\n", threshold, iterations, rate,
         sigma, readsForces);
  const auto volume = ReadImg<unsigned char>(argv[1], 256, 256);
  const std::string output = argv[2];

  Forces forces;
  if (readsForces) {
    forces = ReadImg<Fvector3d>("force.vector.result", 256, 256, volume.slices());
    puts("file read!!!");
  } else {
    forces = Calculte_EdgeForace(volume, sigma);
    write(output + ".vector.initial.mag", magnitudes(forces));
    write(output + ".vector.initial", forces);
    puts("result written!!!");
  }

  auto status = Volume<unsigned char>::like(forces);
  std::transform(forces.begin(), forces.end(), status.begin(),
                 [&](const Fvector3d &force) { return magnitude(force) > threshold ? 255 : 0; });
  write(output + ".status", status);
  Interpolation_Gradient(forces, status, iterations, rate);
  write(output + ".vector.result", forces);
  write(output + ".vector.result.mag", magnitudes(forces));
  puts("result written!!!");
}
