// Aligns the treatment segmentations with the planning segmentation, using affine maps.
#include "patch-vote/subject_images.h"

int main(int argc, char **argv) {
  printForHelp(
      "For subject 5, aligns PA5_img2_aligned_pro_uc_128.img and so on with "
      "PA5_img1_aligned_pro_uc_128.img, and writes PA52to1Affine.img and so on. The images need "
      "Analyze headers");
  printForHelp("Needs the external programs flirt and voxel-level-gate, see guide/outside.md");
  printForHelp("Masks must use 0 and 255: a mask of 0 and 1 becomes empty");
  const SubjectImages images(argc, argv, "Subject ID: ", "Number of Images: ");
  const std::string aligned = "PA<id><k>to1Affine.img", matrix = "PA<id><k>to1Matrix";
  // Input and output are the same file, so each gate step replaces the aligned image.
  const std::string gate = "voxel-level-gate " + aligned + " " + aligned;
  // flirt must come first, because it writes the image that both gate steps then change in place.
  // For subject 5 and scan 2 the files are PA52to1Affine.img and PA52to1Matrix;
  // treatment-frame-warp reads both of them later.
  runSteps({{"",
             {images.treatments()},
             {{"flirt -interp nearestneighbour -in PA<id>_img<k>_aligned_pro_uc_128.img -ref "
               "PA<id>_img1_aligned_pro_uc_128.img -out " +
                   aligned + " -omat " + matrix,
               aligned + " " + matrix},
              {gate + " -b 50", aligned},
              {gate + " -R 0,255", aligned}}}},
           images.subject);
}
