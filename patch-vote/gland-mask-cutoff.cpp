// Makes aligned segmentations binary again, with the values 0 and 255.
#include <algorithm>

#include "lib/program/arguments.h"
#include "lib/program/files.h"
#include "patch-vote/subject_images.h"

// Ends the program if the mask would be overwritten with zeros.
static void requireBrightVoxels(const std::string &path) {
  if (!canOpen(path)) return;  // the first step will report it
  const auto voxels = readItems<unsigned char>(path);
  const int highest = voxels.empty() ? 0 : *std::max_element(voxels.begin(), voxels.end());
  if (highest > 0 && highest < 250)
    fail("%s: the highest value is %d, but masks must use 0 and 255", path.c_str(), highest);
}

int main(int argc, char **argv) {
  printForHelp(
      "For subject 5, overwrites PA5_img1_aligned_pro_uc_128.img and so on. Before the alignment, "
      "masks must have had the values 0 and 255. Voxels below 250 become 0");
  printForHelp("Needs the external program voxel-level-gate, see guide/outside.md");
  const SubjectImages images(argc, argv, "Subject ID: ", "Number of Images: ");
  const std::string mask = "PA<id>_img<k>_aligned_pro_uc_128.img";
  Values values = images.subject;
  for (int k = 1; k <= images.number; k++) {
    values["k"] = std::to_string(k);
    requireBrightVoxels(fillWords(mask, values)[0]);
  }
  runSteps({{"",
             {images.all()},
             {{"voxel-level-gate " + mask + " AAA.img -b 250", "AAA.img"},
              // Do not list the result: listed files are removed if the command fails, and this one
              // is the user's own mask.
              {"voxel-level-gate AAA.img " + mask + " -R 0,255"}}}},
           images.subject);
}
