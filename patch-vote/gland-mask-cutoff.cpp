// Makes aligned segmentations binary again, with the values 0 and 255.
#include "lib/program/arguments.h"
#include "patch-vote/subject_images.h"

int main(int argc, char **argv) {
  printForHelp(
      "For subject 5, overwrites PA5_img1_aligned_pro_uc_128.img and so on. Masks must use the "
      "values 0 and 255: voxels below 250 become 0");
  const SubjectImages images(argc, argv, "Subject ID: ", "Number of Images: ");
  const std::string mask = "PA<id>_img<k>_aligned_pro_uc_128.img";
  runSteps({{"",
             {images.all()},
             {{"voxel-level-gate " + mask + " AAA.img -b 250", "AAA.img"},
              // Do not list the result: listed files are removed if the command fails, and this one
              // is the user's own mask.
              {"voxel-level-gate AAA.img " + mask + " -R 0,255"}}}},
           images.subject);
}
