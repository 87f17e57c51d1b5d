// Aligns the treatment scans with the planning scan by their bones. Built twice: for Analyze scans,
// and for MetaImage scans, which are first converted to Analyze images.
#include <filesystem>

#include "lib/program/arguments.h"
#include "lib/program/fail.h"
#include "lib/program/leftovers.h"
#include "patch-vote/subject_images.h"

namespace {

// Set by the build. Both variants of each choice below are compiled, so both must remain valid
// code.
constexpr bool converts = CONVERTS;

// Only the converting program has step titles; the other one gets empty strings.
std::string heading(const char *text) {
  return converts ? text : "";
}

// Applies the matrix that was estimated from the bones to another image of the same scan. Scan and
// segmentation use the same matrix file and so stay aligned with each other.
Step resample(const char *text, const Loop &treatments, const std::string &image,
              const std::string &options, const std::string &output) {
  // `options` is joined directly to "-in", so it must be empty or end in a blank.
  const CommandTemplate flirt{
      "flirt -dof 6 " + options + "-in " + image +
          ".<pair> -ref img1.<pair> -applyxfm -init PA<id><k>to1Rigid -out " + output,
      output};
  if (!converts) return {"", {treatments}, {flirt}};
  // flirt reads the converted pair, so the conversion has to come before it and the removal after
  // it.
  return {text,
          {treatments},
          {{"metaio-analyze-saver " + image + ".mhd " + image + ".hdr",
            image + ".hdr " + image + ".img"},
           flirt,
           {"rm -r " + image + ".img"},
           {"rm -r " + image + ".hdr"}}};
}

// The converted treatment scans are removed afterwards, even if the run is stopped early. So the
// program must not start if anything with one of their names exists, including folders and broken
// links.
void requireNoPairs(int count) {
  // Starts at 2, as image 1 is the planning scan. For three images these are eight names, img2.img
  // to img3_pro.hdr.
  std::vector<std::string> names;
  for (int k = 2; k <= count; k++)
    for (const char *ending : {".img", ".hdr", "_pro.img", "_pro.hdr"})
      names.push_back("img" + std::to_string(k) + ending);
  // All names are checked before the first one is registered for removal. Otherwise a refused
  // start could already have registered a file that belongs to the user.
  for (const std::string &name : names)
    if (std::filesystem::exists(std::filesystem::symlink_status(name)))
      fail(
          "%s exists already, but this program needs the name for a temporary file. Remove it if "
          "it is left over from a killed run",
          name.c_str());
  for (const std::string &name : names) removeAtEnd(name);
}

}  // namespace

int main(int argc, char **argv) {
  printForHelp(converts ? "Aligns img2.mhd, img3.mhd and so on, with their segmentations, "
                          "img2_pro.mhd and so on, to the planning scan, img1.mhd"
                        : "Aligns img2.img, img3.img and so on, with their segmentations, "
                          "img2_pro.img and so on, to the planning scan, img1.img");
  printForHelp(
      "For subject 5, the results are PA5_img2_aligned_origin.img, PA5_img2_aligned_pro.img and so "
      "on");
  printForHelp("Needs the external programs flirt and voxel-level-gate, see guide/outside.md");
  printForHelp("Voxels above 1200 are treated as bone: add 1024 to scans in Hounsfield units");
  const SubjectImages images(argc, argv,
                             "Current Subject ID: ", "Total Number of Imgaes for this Subject: ");
  // Must happen before any step runs, as the steps create files with these names.
  if (converts) requireNoPairs(images.number);
  const Loop treatments = images.treatments();
  // The planning scan is thresholded too, because its bone image is the reference for every
  // matrix.
  std::vector<Step> steps = {
      {heading("Binary Thresholding"),
       {images.all()},
       {{"voxel-level-gate img<k>.<form> img<k>_bone.img -b 1200", "img<k>_bone.img"}}},
      {heading("Estimating Transformation Matrix"),
       {treatments},
       {{"flirt -dof 6 -in img<k>_bone.img -ref img1_bone.img -omat PA<id><k>to1Rigid",
         "PA<id><k>to1Rigid"}}}};
  // Both resampling steps use img1.hdr as their reference, so it is converted once, ahead of them.
  if (converts)
    steps.push_back({"Initialize Planning Image",
                     {},
                     {{"metaio-analyze-saver img1.mhd img1.hdr", "img1.hdr img1.img"}}});
  steps.push_back(resample("Generate Aligned Treatment Image", treatments, "img<k>", "",
                           "PA<id>_img<k>_aligned_origin.img"));
  // Nearest neighbour interpolation keeps the labels intact; blending would create values between
  // them.
  steps.push_back(resample("Generate Aligned Segmentation Groundtruth", treatments, "img<k>_pro",
                           "-interp nearestneighbour ", "PA<id>_img<k>_aligned_pro.img"));
  Values values = images.subject;
  // `form` is the ending of the input scans, `pair` that of the files flirt reads when resampling.
  values["form"] = converts ? "mhd" : "img";
  values["pair"] = converts ? "hdr" : "img";
  runSteps(steps, values);
}
