// Moves landmarks by a field and measures how far they are from their targets.
#include <algorithm>
#include <cmath>

#include "fields/landmarks.h"
#include "lib/field/field_files.h"
#include "lib/program/option_lines.h"
#include "lib/volume/trilinear.h"

namespace {

// Checks a field against pairs of points: each landmark is moved by the vector of its voxel and
// compared with the target of the same index. main reads the field, the landmarks and the targets,
// and measureErrors prints the statistics and returns a volume of distances, which Normalized
// turns into bytes if an output file is named. A bareSide of 0 means that the file starts with its
// size; any other value is the slice width of a file without one.
Volume<Fvector3d> readField(const char *path, int bareSide) {
  puts(bareSide ? "No head in vector field file!"
                : "There is size information in vector field file!");
  Volume<Fvector3d> field = bareSide ? ReadField(path, bareSide) : ReadSizedField(path);
  printf("%sVectorFld_image_size=%d VectorFld_z_size=%d\n", bareSide ? "given: " : "", field.rows(),
         field.slices());
  printf("vector field size: image_size=%d  z_size=%d\n", field.rows(), field.slices());
  return field;
}

// Returns a volume that contains, at the voxel of each landmark, the distance between the displaced
// landmark and its target. Prints the largest and the mean distance. Landmarks outside the field or
// in voxels without an inverse count as distance 0, with a warning that contains `path`, the name
// of their file.
Volume<float> measureErrors(const char *path, const Volume<Fvector3d> &field,
                            const std::vector<Fvector3d> &landmarks,
                            const std::vector<Fvector3d> &targets) {
  auto errors = Volume<float>::like(field);
  float largest = 0;
  double mean = 0;
  int skipped = 0;
  for (size_t n = 0; n < landmarks.size(); n++) {
    // The lists are paired by index, so targets needs at least as many points as landmarks.
    const Fvector3d &p = landmarks[n], &q = targets[n];
    // x is the row, y the column and z the slice: (10.7, 20.2, 5.9) uses the vector at row 10,
    // column 20, slice 5. A negative index marks a position outside the field.
    const int row = truncatedIndex(p.x, field.rows()),
              column = truncatedIndex(p.y, field.columns()),
              slice = truncatedIndex(p.z, field.slices());
    printPointAtOrigin(n, p, {row, column, slice});
    // The index tests must come first, since they keep the field from being read at a negative
    // index.
    if (row < 0 || column < 0 || slice < 0 || lacksInverse(field[slice][row][column])) {
      skipped++;
      continue;
    }
    const Fvector3d &d = field[slice][row][column];
    // The vector is added to the exact position, not to the truncated one. Landmark (10, 20, 5)
    // with vector (1, 0, 0) and target (8, 20, 5) gives (3, 0, 0), a distance of 3.
    const Fvector3d e = {p.x + d.x - q.x, p.y + d.y - q.y, p.z + d.z - q.z};
    const float squared = e.x * e.x + e.y * e.y + e.z * e.z;
    const float distance = float(std::sqrt(double(squared)));
    // If several landmarks share a voxel, the last one's distance stays here, but all of them
    // count in the mean and the maximum.
    errors[slice][row][column] = distance;
    // Divides by the number of all landmarks, including skipped ones: distances 3, 3 and 6 with a
    // fourth landmark skipped give 3, not 4.
    mean += distance / landmarks.size();
    largest = std::max(largest, distance);
    if (distance > 30) {
      printf("num=%d (%d,%d,%d): (%f,%f,%f) %f\n", int(n), row, column, slice, e.x, e.y, e.z,
             distance);
      printf("position: (%f,%f,%f)\n", p.x, p.y, p.z);
    }
  }
  printf("max=%f\naverage=%f\n", largest, mean);
  if (skipped)
    warn(
        "%s: %d of %d landmarks lie outside the field or in voxels without an inverse. They count "
        "as distance 0",
        path, skipped, int(landmarks.size()));
  return errors;
}

// Converts the distances to bytes. Distances of ten voxels or more become 255.
Volume<unsigned char> Normalized(const Volume<float> &errors) {
  auto map = Volume<unsigned char>::like(errors);
  float largest = 0;
  for (size_t i = 0; i < map.size(); i++) {
    const float error = errors.data()[i];
    // Taken before the limit of 255 applies. It can be below the maximum from measureErrors if
    // landmarks share a voxel.
    largest = std::max(largest, error);
    // 5 voxels give 127.5, stored as 127, and 12 give 306, stored as 255. Distances below about
    // 0.04 become 0, like voxels without a landmark.
    map.data()[i] = limitToVoxel<unsigned char>(error / 10 * 255.0);
  }
  printf("max=%f\n", largest);
  return map;
}

}  // namespace

int main(int argc, char **argv) {
  int bareSide = 0;
  std::string OutPfilename;
  readOptionLines(argc, argv, 3,
                  "<VectorField> <point list> <point list of the targets>" + pointListFormat +
                      "\n\tPrints the largest and the mean distance from the moved points to their "
                      "targets, in voxels. For the field of a registration, the points are "
                      "landmarks of the model, and the targets those of the subject.\n\tEach point "
                      "is moved by the vector of its voxel: positions are rounded down.",
                  {{Option('v', &bareSide),
                    "width and height of the slices, in voxels; required if the field file does "
                    "not start with its size",
                    {"<int>", ""}},
                   {'O',
                    "also write a byte volume with the distances at the landmarks' voxels to this "
                    "file; 255 = ten voxels or more",
                    &OutPfilename}});
  const Volume<Fvector3d> field = readField(argv[1], bareSide);
  printf("\nfile name=%s\n", argv[3]);

  std::vector<Fvector3d> landmarks, targets;
  const bool found = readPoints(argv[2], landmarks);
  if (found && landmarks.empty())
    fail("%s: contains no points; each one must be three 32-bit floats", argv[2]);
  if (found) targets = readTargets(argv[3], landmarks, argv[2]);
  const Volume<float> errors = measureErrors(argv[2], field, landmarks, targets);
  // With an unreadable list, measureErrors has already printed its maximum and average when this
  // ends the program, before any volume is written.
  if (!found) fail("%s: the landmarks cannot be read", argv[2]);

  if (!OutPfilename.empty()) {
    const Volume<unsigned char> map = Normalized(errors);
    puts("write error image ...\n");
    WriteImg(OutPfilename, map);
  }
  return 0;
}
