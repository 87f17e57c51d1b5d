// Warps the treatment scans and their segmentations to match the planning segmentation.
#include "lib/program/arguments.h"
#include "patch-vote/subject_images.h"

// Builds the command that applies the field of scan k to an image. The field must exist by then,
// so main puts the VORMEX_Dev step first.
static CommandTemplate warp(const std::string &image, const std::string &output,
                            const std::string &options) {
  return {"warp-apply-byte IntraHField<k-2>.raw " + image + " " + output + ".img -v 128 -s 128" +
              options,
          output + ".img"};
}

// The numbers repeat the size and voxel size that the help text of main demands, so they must
// change together.
static CommandTemplate writeHeader(const std::string &image) {
  return {"makeaheader " + image + ".hdr 0 128 128 25 1 1 3", image + ".hdr", image + ".img"};
}

int main(int argc, char **argv) {
  printForHelp(
      "Run treatment-frame-linear first. For subject 5, the scans are PA5_img1_aligned_uc_128.img "
      "and so on");
  printForHelp(
      "The results are IntraWarpedVXOri0.img for scan 2, IntraWarpedVX0.img for its segmentation, "
      "IntraWarpedVXOri1.img for scan 3 and so on");
  printForHelp(
      "All scans, including the planning scan, must have 128 x 128 x 25 voxels of 1 x 1 x 3 mm");
  const SubjectImages images(argc, argv,
                             "Current Subject ID: ", "Total Number of Imgaes for this Subject: ");
  // Stored because two groups of steps use it, and a second call of treatments() could repeat its
  // warning.
  const Loop treatments = images.treatments();
  const std::string planning = "PA<id>PlanningSegVX.img", mask = "IntraAffineSegVX<k-2>.img",
                    scan = "IntraAffineOri<k-2>.img", field = "IntraHField<k-2>.raw";
  const std::string recode = "mask-recode-150 PA<id>_img1_aligned_pro_uc_128.img " + planning;
  // The groups depend on each other in this order: the planning mask is recoded once, then each
  // treatment mask is recoded and each scan moved with the matrix from treatment-frame-linear, and
  // finally the field is computed from the masks and applied. For subject 5 and scan 3, k-2 is 1,
  // so IntraHField1.raw warps PA53to1Affine.img into IntraWarpedVX1.img.
  runSteps({{recode, {}, {{recode, planning}}},
            {"",
             {treatments},
             {{"mask-recode-150 PA<id><k>to1Affine.img " + mask, mask},
              {"flirt -interp trilinear -in PA<id>_img<k>_aligned_uc_128.img -ref "
               "PA<id>_img1_aligned_uc_128.img -applyxfm -init PA<id><k>to1Matrix -out " +
                   scan,
               scan}}},
            {"",
             {treatments},
             {{"VORMEX_Dev " + planning + " " + mask + " " + field +
                   " -B -F -fs 5 -v 1,1,15 -i 20 -N -X 128 -m 0.8 -t 0.9",
               field},
              warp("PA<id><k>to1Affine.img", "IntraWarpedVX<k-2>", " -I"),
              warp(scan, "IntraWarpedVXOri<k-2>", ""),
              writeHeader("IntraWarpedVX<k-2>"),
              writeHeader("IntraWarpedVXOri<k-2>")}}},
           images.subject);
}
