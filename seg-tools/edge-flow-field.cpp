// Computes a field of edge forces and spreads it into regions without edges.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>
#include <vector>

#include "lib/numeric/vector_geometry.h"
#include "lib/program/option_lines.h"
#include "lib/program/ordered_pipeline.h"
#include "lib/program/waiting_threads.h"
#include "lib/volume/volume_edges.h"
#include "lib/volume/volume_files.h"

using Forces = Volume<Fvector3d>;

// Merges the three separate edge volumes, one for each axis, into one vector per voxel.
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

// Lengths are cut to whole numbers: 60.9 is stored as 60, although main compares the exact length
// with the threshold and treats it as above 60.
Volume<unsigned char> magnitudes(const Forces &forces) {
  auto result = Volume<unsigned char>::like(forces);
  std::transform(forces.begin(), forces.end(), result.begin(), [](const Fvector3d &force) {
    const float length = magnitude(force);
    return length < 255 ? int(length) : 255;  // NaN also becomes 255
  });
  return result;
}

template <class T>
void write(const std::string &name, const Volume<T> &volume) {
  puts(name.c_str());
  WriteImg(name, volume);
}

// Number of slices that a thread works on at a time, each two rows behind the previous slice. Rows
// at that distance don't depend on each other, so the processor can overlap their long chains of
// sums.
constexpr int lanes = 4;

// For each inner voxel of a row, stores in `others` the sum of its neighbours' forces minus 8 times
// its own force. The sum leaves out the previous voxel of the row, whose force changes before it is
// needed. `sums` is scratch space.
void sumNeighbours(const Forces &forces, int slice, int row, float *__restrict sums,
                   float *__restrict others) {
  // A row is handled as a flat array of floats, three per voxel, so that the loops below can run
  // over all components alike.
  const int numbers = 3 * forces.columns();
  // Reaches one row and one slice to either side, so callers must pass inner rows of inner slices.
  const auto rowAt = [&](int k, int i) { return &forces[slice + k][row + i][0].x; };
  // The first three rows are in the previous slice, `d` and `e` lie beside the row in its own
  // slice, and the last three are in the next slice.
  const float *const a = rowAt(-1, -1), *const b = rowAt(-1, 0), *const c = rowAt(-1, 1),
                     *const d = rowAt(0, -1), *const force = rowAt(0, 0), *const e = rowAt(0, 1),
                     *const f = rowAt(1, -1), *const g = rowAt(1, 0), *const h = rowAt(1, 1);
  // Adding up the eight surrounding rows first lets three neighbouring voxels share each sum.
  for (int n = 0; n < numbers; n++)
    sums[n] = 0.0f + a[n] + b[n] + c[n] + d[n] + e[n] + f[n] + g[n] + h[n];
  // An offset of 3 is the same component of the next voxel. This covers 24 neighbours from the
  // surrounding rows and one from the row itself; diffuseRows adds the 26th, the previous voxel.
  for (int n = 3; n < numbers - 3; n++)
    others[n] = sums[n - 3] + sums[n] + sums[n + 3] + force[n + 3] - 8 * force[n];
}

// Updates the weak forces in several rows with the sums from sumNeighbours. Each voxel uses the new
// force of the voxel before it.
void diffuseRows(const std::vector<Ivector3d> &places, Forces &forces,
                 const Volume<unsigned char> &status, float rate, std::vector<float> &buffer) {
  const int columns = forces.columns(), numbers = 3 * columns, count = places.size();
  // `before` holds, for each lane, the current force of the voxel to the left.
  float *force[lanes], *others[lanes], before[lanes][3];
  const unsigned char *strong[lanes];
  for (int l = 0; l < count; l++) {
    const int slice = places[l].z, row = places[l].x;
    force[l] = &forces[slice][row][0].x;
    strong[l] = status[slice][row];
    // The first row of the buffer is the scratch space for sumNeighbours, followed by one row of
    // sums per lane.
    others[l] = &buffer[(l + 1) * numbers];
    // Finishes the sums of all lanes before the loop below changes any force. This is valid
    // because no row in `places` is a neighbour of another.
    sumNeighbours(forces, slice, row, buffer.data(), others[l]);
    // The chain starts with the border voxel, which is never updated itself.
    std::copy_n(force[l], 3, before[l]);
  }
  for (int j = 1; j < columns - 1; j++)
    for (int l = 0; l < count; l++)
      for (int c = 0; c < 3; c++) {
        const int n = 3 * j + c;
        // If the voxel and its 26 neighbours all have the value 1, `others` is 25 - 8 = 17. With a
        // rate of 0.05 the result is 1 + 18 / 8 * 0.05 = 1.1125.
        const float moved = force[l][n] + (others[l][n] + before[l][c]) / 8 * rate;
        // A strong force stays as it is, but is still passed on to the next voxel.
        before[l][c] = force[l][n] = strong[l][j] ? force[l][n] : moved;
      }
}

// Sweeps through the volume in place. The lanes and the pipeline keep the order of a plain loop
// over slices and rows: a voxel sees new forces from earlier slices and rows, and old ones from
// later ones.
void Interpolation_Gradient(Forces &forces, const Volume<unsigned char> &status, int iterations,
                            float rate) {
  // Counts inner slices and rows; the faces of the volume keep their forces. With fewer than three
  // slices, nothing is updated.
  const int slices = std::max(forces.slices() - 2, 0), rows = forces.rows() - 2;
  for (int iteration = 0; iteration < iterations; iteration++) {
    printf("iter=%d\n\n", iteration);
    for (int slice = 0; slice < slices; slice++) printf("  z=%d\n", slice + 1);
    // The first lane at row r needs row r + 1 of the slice before it, which the previous group's
    // last lane reaches at step r + 1 + 6. Hence the distance of 7 steps for four lanes. The 6
    // additional steps let the last lane finish its rows.
    orderedPipeline((slices + lanes - 1) / lanes, rows + 2 * (lanes - 1), 2 * lanes - 1, [&] {
      return [&, buffer = std::vector<float>(3 * (lanes + 1) * forces.columns())](
                 int group, int step) mutable {
        std::vector<Ivector3d> places;
        for (int l = 0; l < lanes; l++) {
          const int slice = group * lanes + l, row = step - 2 * l;
          // Leaves out lanes that haven't started, have finished, or lie behind the last slice;
          // the list can be empty. Adding 1 skips the border.
          if (slice < slices && row >= 0 && row < rows) places.push_back({row + 1, 0, slice + 1});
        }
        diffuseRows(places, forces, status, rate, buffer);
      };
    });
  }
}

int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  int threshold = 60, iterations = 200, readsForces = 0;
  float sigma = 1, rate = 0.05;
  readOptionLines(
      argc, argv, 2,
      "<volume> <prefix of the results>\n\tWrites the forces to PREFIX.vector.result, three floats "
      "per voxel: the second derivatives along rows, columns and slices, positive on the dark side "
      "of every edge.\n\tFirst pad the volume with ten copies of the first slice at the start and "
      "ten of the last slice at the end (20 with -s 2), or there are false edges." +
          slicesOf256,
      {{'t', "forces above this magnitude are kept, and spread into regions with weaker forces",
        &threshold},
       {'i', "number of iterations; always give 10, as the default leads to useless values",
        &iterations},
       {'s', "sigma of the Gaussian for edge detection, in voxels", &sigma},
       {'r',
        "1: start with the forces in the file force.vector.result instead of computing them from "
        "the edges",
        &readsForces},
       {'l',
        "how strongly the neighbours change a weak force in each iteration; larger values make "
        "weak forces grow faster",
        &rate}});
  if (!readsForces) requirePositive('s', sigma);
  printf("threshold=%d\niter=%d\nlearning=%f\nSigma=%f\nreead=%d\n\n", threshold, iterations, rate,
         sigma, readsForces);
  // Needed even if the forces come from a file, because its number of slices gives the size of
  // that file.
  const auto volume = ReadImg<unsigned char>(argv[1], 256, 256);
  const std::string output = argv[2];

  Forces forces;
  if (readsForces) {
    forces = ReadImg<Fvector3d>("force.vector.result", 256, 256, volume.slices());
    puts("file read!!!");
  } else {
    forces = Calculte_EdgeForace(volume, sigma);
    if (std::all_of(forces.begin(), forces.end(),
                    [](auto &force) { return magnitude(force) == 0; }))
      warn(
          "%s: no edges were found, so all forces are 0; if there are few slices, add copies of "
          "the first and the last one",
          argv[1]);
    write(output + ".vector.initial.mag", magnitudes(forces));
    write(output + ".vector.initial", forces);
    puts("result written!!!");
  }

  // Fixed before the first iteration: a weak force that grows beyond the threshold later still
  // counts as weak.
  auto status = Volume<unsigned char>::like(forces);
  std::transform(forces.begin(), forces.end(), status.begin(),
                 [&](const Fvector3d &force) { return magnitude(force) > threshold ? 255 : 0; });
  write(output + ".status", status);
  Interpolation_Gradient(forces, status, iterations, rate);
  write(output + ".vector.result", forces);
  write(output + ".vector.result.mag", magnitudes(forces));
  puts("result written!!!");
}
