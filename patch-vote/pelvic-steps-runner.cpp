// Prepares a patient and nine atlases for the votes: rescales the feature maps, finds landmarks on
// the rectum, uses them to align the atlases, and cuts out the region of interest.
#include "lib/program/arguments.h"
#include "lib/program/command_table.h"

namespace {

// Entry 0 belongs to atlas 1, because the file names count from 1.
const int atlasSlices[] = {33, 37, 33, 39, 46, 40, 33, 40, 25};
constexpr int channels = 53;

// Supplies the atlas number and its slice count together, so that a command cannot combine one
// atlas with the slices of another. Pass 0 gives i = 1 and n_i = 33, pass 8 gives i = 9 and n_i =
// 25.
Loop eachAtlas() {
  return {std::size(atlasSlices), [](long pass) -> Values {
            return {{"i", std::to_string(pass + 1)}, {"n_i", std::to_string(atlasSlices[pass])}};
          }};
}

// Builds the command list. The steps communicate only through files, so a name written by one step
// must be spelled the same where a later step reads it; the shared strings and lambdas below keep
// these names equal.
std::vector<Step> makeSteps() {
  const Loop atlases = eachAtlas(), maps = count("d", 1, channels);
  // Landmark files of the patient and of an atlas.
  const std::string patient = "TopRectumSurfacePointTestImage.txt",
                    atlas = "TopRectumSurfacePointAtlas<i>.txt";
  // These are the pruned lists that step 13 writes, not the raw ones from step 12. The patient
  // comes first, then the atlas. The blanks at both ends matter, because the string is appended
  // directly to a program name and followed directly by the next argument.
  const std::string landmarks = " PruneNullRows" + patient + " PruneNullRows" + atlas + " ";
  const std::string image = "PA_<id>_<dir>_C.img ";
  // Input and output are the same file, so the later steps find the rescaled values under the old
  // name.
  const auto rescale = [](const std::string &map) {
    return CommandTemplate{"channel-rescaler " + map + " " + map, map};
  };
  // The scan, the feature maps and the labels of an atlas are all shifted with the same two
  // landmark files, which keeps them in register with each other. The patient's scan is passed
  // each time, ahead of the image to be moved.
  const auto shift = [&](const std::string &program, const std::string &moving,
                         const std::string &output) {
    return CommandTemplate{program + landmarks + image + moving + " " + output, output};
  };
  // Points and image must belong to the same position: the patient's own landmarks go with the
  // patient's scan, but an aligned atlas needs the shifted landmarks from step 16.
  const auto cut = [](const std::string &points, const std::string &name, const std::string &output,
                      const std::string &box) {
    // Do not list the results: listed files are removed if the command fails. The votes need only
    // the box, which is valid even if the image cannot be cut.
    return CommandTemplate{"rectal-box-cutter " + points + " " + name + " " + output +
                           " <X> <Y> <Z> " + box};
  };
  // The order follows the data: centroids are needed for the crest points, these are pruned, the
  // pruned lists drive the alignment, and the aligned images and points are cut last. Feature maps
  // must be rescaled before step 14 shifts them. An empty title continues the step above it,
  // usually to repeat for the atlases what was done for the patient. Steps that loop over both
  // atlases and maps run 9 * 53 = 477 commands.
  return {
      {"------------------- Step9: Normalize the Feature Map ----------------------------",
       {maps},
       {rescale("<TP>PA_<id>_f<d>.img")}},
      {"", {atlases, maps}, {rescale("<AP>Atlas<i>_f<d>.img")}},

      {"------------------- Step10: Already manually done ----------------------------", {}, {}},

      {"------------------- Step11: Calculate the Centroid of the Rectum for each slice "
       "----------------------------",
       {},
       {{"slice-mass-center RegionGrowTest.img RectumCentroidPointTest.txt <n>",
         "RectumCentroidPointTest.txt"}}},
      {"",
       {atlases},
       {{"slice-mass-center RegionGrowAtlas<i>.img RectumCentroidPointAtlas<i>.txt <n_i>",
         "RectumCentroidPointAtlas<i>.txt"}}},

      {"-------------------------- Step 12: Extract the Top Rectum Surface Point for each Slice "
       "----------------------------",
       {},
       {{"rectum-crest-finder RegionGrowTest.img RectumCentroidPointTest.txt <n> " + patient,
         patient}}},
      {"",
       {atlases},
       {{"rectum-crest-finder RegionGrowAtlas<i>.img RectumCentroidPointAtlas<i>.txt <n_i> " +
             atlas,
         atlas}}},

      {"-------------------------- Step 13: Remove Zero-Zero Entry in the Output of Step 12 "
       "----------------------------",
       {},
       {{"PruneNullRows " + patient + " PruneNullRows" + patient + " <n>",
         "PruneNullRows" + patient}}},
      {"",
       {atlases},
       {{"PruneNullRows " + atlas + " PruneNullRows" + atlas + " <n_i>", "PruneNullRows" + atlas}}},

      {"-------------------------- Step 14: Use ICP to Rigidly Align the Top Rectum Surface Points "
       "from each Atlas to the Testing Image ----------------------------",
       {atlases},
       {shift("surface-shift-intensity", "Atlas<i>_P<id>_M.img", "Aligned_Atlas<i>.img")}},
      {"",
       {atlases, maps},
       {shift("surface-shift-intensity", "<AP>Atlas<i>_f<d>.img", "Aligned_Atlas<i>_f<d>.img")}},

      {"-------------------------- Step 15: Similar to Step 14, but for Segmentation Groundtruth "
       "of Atlases ----------------------------",
       {atlases},
       {shift("surface-shift-labels", "Atlas<i>_Pro_P<id>.img", "Aligned_Atlas<i>_Pro.img")}},

      {"-------------------------- Step 16: Generate the Aligned Top Rectum Surface Point set of "
       "each Atlas Image ----------------------------",
       {atlases},
       {{"crest-translate-list" + landmarks + "Aligned_Atlas<i>_TopSurface.txt",
         "Aligned_Atlas<i>_TopSurface.txt"}}},

      {"--------------------------  Step 17: Crop the ROI and Generate the ROI txt File "
       "----------------------------",
       {},
       {cut("PruneNullRows" + patient, image, "Crop_PA_<id>_<dir>_C.img", "TestingROI.txt")}},
      {"",
       {atlases},
       {cut("Aligned_Atlas<i>_TopSurface.txt", "Aligned_Atlas<i>.img", "Crop_Atlas<i>_P<id>_M.img",
            "Atlas<i>ROI.txt")}},
  };
}

}  // namespace

int main(int argc, char **argv) {
  printForHelp(
      "Writes the aligned atlases, Aligned_Atlas1.img and so on, with their labels and feature "
      "maps, and TestingROI.txt for the votes. Needs the external program PruneNullRows, see "
      "guide/outside.md.\nOverwrites all feature maps with maps rescaled to the range 0 to 255. "
      "Both paths must end in /.\nFor patient 7 and direction TRA, reads PA_7_TRA_C.img (scan), "
      "RegionGrowTest.img (rectum mask) and PA_7_f1.img to PA_7_f53.img (feature maps). For each "
      "atlas, reads Atlas1_P7_M.img (scan), Atlas1_Pro_P7.img (labels), RegionGrowAtlas1.img and "
      "Atlas1_f1.img to Atlas1_f53.img. The atlases must have 33, 37, 33, 39, 46, 40, 33, 40 and "
      "25 slices");
  requireArguments(argc, argv, 8,
                   "Missing parameters. \nUsage: \n%s TestPatientID Direction(TRA,COR,SAG) "
                   "NumOfSlicesTestImg FeatureMapTestImagePath FeatureMapAtlasImagePath ROI_X_Size "
                   "ROI_Y_Size ROI_Z_Size\n",
                   255);
  // Converts to an integer and back, so that the commands receive plain decimal numbers. The
  // patient, the direction and both paths are passed on as given.
  const auto number = [&](int position) { return std::to_string(toInteger(argv[position])); };
  printf("Number of Slices for Testing Image: %s\n", number(3).c_str());
  // These values fill the placeholders that stay the same for the whole run, while <i>, <n_i> and
  // <d> come from the loops. Paths are joined to file names without a separator: TP = maps/ and id
  // = 7 turn <TP>PA_<id>_f<d>.img into maps/PA_7_f1.img for the first map.
  runSteps(makeSteps(), {{"id", argv[1]},
                         {"dir", argv[2]},
                         {"n", number(3)},
                         {"TP", argv[4]},
                         {"AP", argv[5]},
                         {"X", number(6)},
                         {"Y", number(7)},
                         {"Z", number(8)}});
}
