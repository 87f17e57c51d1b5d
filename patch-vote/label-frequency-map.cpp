// Computes for each voxel the fraction of atlases that label it.
#include "lib/image/float_image.h"
#include "lib/image/guard.h"
#include "lib/program/arguments.h"
#include "lib/program/text_files.h"

int main(int argc, char **argv) {
  printForHelp(
      "AtlasSegNameList contains the names of the segmentations, one per line. They must be image "
      "files with headers. Voxels above 0 count as labelled. The result can be the mask of "
      "patch-vote-masked");
  requireArguments(argc, argv, 3, "Usage: \n%s NumberOfAtlas AtlasSegNameList OutputImageName \n");
  const int atlases = toInteger(argv[1]);
  // At least one atlas is needed, because the first name provides the grid and the count is a
  // divisor.
  if (atlases < 1) fail("NumberOfAtlas: %s is below 1", argv[1]);
  std::istringstream list = openText(argv[2]);
  std::vector<std::string> names;
  // Stops after the requested number of names, so further lines are ignored. An empty line counts
  // as a name.
  for (std::string name; int(names.size()) < atlases; names.push_back(name))
    if (!std::getline(list, name)) fail("%s lists fewer than %d images", argv[2], atlases);
  guarded({}, [&] {
    const ImageGrid<3> grid = readFloatImage<3>(names[0]);
    FloatImage<3> share(grid);
    // The first image is read again here, so that its labels are counted too.
    for (const std::string &name : names) {
      const FloatImage<3> labels = readFloatImageLike(name, names[0], grid);
      // The comparison adds 0 or 1, so labels of 1 and 255 count alike.
      for (size_t i = 0; i < share.voxels.size(); i++) share.voxels[i] += labels.voxels[i] > 0;
    }
    // Turns counts into fractions: a voxel labelled by 3 of 4 atlases gets 0.75.
    for (float &voxel : share.voxels) voxel = float(voxel / double(atlases));
    writeFloatImage(argv[3], share);
  });
  return 0;
}
