#include <numeric>

#include "fields/density.h"
#include "lib/field/field_files.h"
#include "lib/program/command_line.h"

namespace {

const char usage[] =
    R"(USAGE: density-preserve-func <VectorField_subj2Mdl> <Subj fMRI (float)> <Warped Subj fMRI in template>
	 -h                   : there is head information in vector field 
	 -s <int>             : resample rate (i.e. 1,2,) 
	 -H                   : get TESSAL map by hard distribution of subvolumes 
	 -X <int>             : image size at x and y dimensions (should be same) 
	 -n                   : scale the result to the same total as the input 
)";

double total(const Volume<float> &volume) {
  return std::accumulate(volume.begin(), volume.end(), 0.0);
}

}  // namespace

int main(int argc, char **argv) {
  bool header = false, soft = true, normalize = false;
  int s = 1, side = 256;
  readCommandLine(argc, argv, 3, usage,
                  {switchWithValue('h', &header),
                   {'s', &s, 0},
                   {'H', &soft, false},
                   {'X', &side},
                   {'n', &normalize}});
  if (normalize) puts("normalize total function ");

  const auto subject = ReadImg<float>(argv[2], side, side);
  puts("\n\n^^^^  Subj fMRI input!");
  printf("image size: image_size=%d  z_size=%d\n", side, subject.slices());
  if (header) printSizeWords(argv[1]);
  const auto field = ReadField(argv[1], side, subject.slices(), header);

  Volume<float> map = carryContent(subject, field, s, soft, [](float value) { return value; });
  if (normalize) {
    const double mapTotal = total(map), rate = mapTotal == 0 ? 1 : total(subject) / mapTotal;
    printf("rate=%f\n", rate);
    for (float &voxel : map) voxel *= rate;
  }
  WriteImg(argv[3], map);
  return 0;
}
