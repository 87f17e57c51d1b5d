// Warps a functional volume into the model's space and keeps the sum of its values.
#include <algorithm>
#include <cmath>
#include <numeric>

#include "fields/density.h"
#include "lib/field/field_files.h"

namespace {

// Moves the values of a float volume along a field by carryContent, with each value itself as the
// content. With -n, the sums before and after the move, both taken by total(), give one factor for
// the whole result. The start value 0.0 makes the summation run in double; a float sum would lose
// small values in a large volume.
double total(const Volume<float> &volume) {
  return std::accumulate(volume.begin(), volume.end(), 0.0);
}

}  // namespace

int main(int argc, char **argv) {
  Carrying carrying;
  bool normalize = false;
  readOptionLines(
      argc, argv, 3, "<VectorField_subj2Mdl> <subject, floats> <output img>" + fieldDirection,
      joined(
          {carryOptions(carrying),
           {{'n',
             "scale the result so that the sum of its values equals that of the subject, even if "
             "content has left the volume",
             &normalize}}}));
  if (normalize) puts("normalize total function ");

  const int side = carrying.side;
  const auto subject = ReadImg<float>(argv[2], side, side);
  puts("\n\n^^^^  Subj fMRI input!");
  printf("image size: image_size=%d  z_size=%d\n", side, subject.slices());
  if (!std::all_of(subject.begin(), subject.end(), [](float v) { return std::isfinite(v); }))
    warn("%s: contains NaN or infinite values, which spread to other voxels; set them to 0 first",
         argv[2]);
  if (carrying.header) printSizeWords(argv[1]);
  // The subject must be read first, because its slice count is passed on to read the field.
  const auto field = ReadField(argv[1], side, subject.slices(), carrying.header);

  Volume<float> map = carryContent(subject, field, carrying, [](float value) { return value; });
  if (normalize) {
    // If the subject sums to 1000 and the map to 800, rate is 1.25. A map that sums to 0 keeps its
    // values, as no factor could change its sum.
    const double mapTotal = total(map), rate = mapTotal == 0 ? 1 : total(subject) / mapTotal;
    printf("rate=%f\n", rate);
    for (float &voxel : map) voxel *= rate;
  }
  WriteImg(argv[3], map);
  return 0;
}
