// Makes the aligned segmentations binary again, 0 and 255.
#include "lib/program/arguments.h"
#include "patch-vote/subject_images.h"

int main(int argc, char **argv) {
  printForHelp("The masks must hold 0 and 255: one of 0 and 1 becomes empty, in place");
  const SubjectImages images(argc, argv, "Subject ID: ", "Number of Images: ");
  const std::string mask = "PA<id>_img<k>_aligned_pro_uc_128.img";
  runSteps({{"",
             {images.all()},
             {{"voxel-level-gate " + mask + " AAA.img -b 250", "AAA.img"},
              // The mask is the user's own: a failure must not take it away.
              {"voxel-level-gate AAA.img " + mask + " -R 0,255"}}}},
           images.subject);
}
