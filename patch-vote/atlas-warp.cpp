// Uses elastix to register all atlases, with their labels, to an image. Built twice: the two-stage
// version finds a translation first, before the registration set up in the user's parameter file.
#include "lib/program/arguments.h"
#include "lib/program/command_table.h"
#include "lib/program/files.h"

int main(int argc, char **argv) {
  printForHelp(
      "Reads Atlas1.img, with its labels Atlas1_Pro.img, and so on. Writes Aligned_Atlas1.img and "
      "Aligned_Atlas1_Pro.img. TransformationFile is a parameter file for elastix, which must "
      "contain (ResultImageFormat \"img\"). All images must be Analyze images; the atlases get the "
      "intensity range of TestImageFile");
  if (TRANSLATES)
    printForHelp("A parameter file for the translation, Par0001translation.txt, is also needed");
  requireArguments(argc, argv, 3,
                   "Missing parameters. \nUsage: \n%s TestImageFile TransformationFile "
                   "NumberofAtlas\n",
                   255);
  const int atlasCount = toInteger(argv[3]);
  // If the labels were not converted, transformix may read Atlas1_Pro.nii.gz instead, which lies
  // elsewhere than the Analyze images.
  for (int i = 1; i <= atlasCount; i++) {
    const std::string atlas = "Atlas" + std::to_string(i);
    if (canOpen(atlas + ".img")) InputFile(atlas + "_Pro.img");
  }
  const Loop atlases = count("i", 1, atlasCount);
  const std::string stages = TRANSLATES ? "-p Par0001translation.txt -p <P>" : "-p <P>";
  runSteps(
      {{"", {atlases}, {{"tone-curve-align <T> Atlas<i>.img Atlas<i>_M.img", "Atlas<i>_M.img"}}},
       {"",
        {atlases},
        {{"elastix -f <T> -m Atlas<i>_M.img -out ./ " + stages,
          "result.<last>.img result.<last>.hdr TransformParameters.<last>.txt"},
         {"cp result.<last>.img Aligned_Atlas<i>.img", "Aligned_Atlas<i>.img"},
         {"cp result.<last>.hdr Aligned_Atlas<i>.hdr", "Aligned_Atlas<i>.hdr"},
         {"param-interp-zero TransformParameters.<last>.txt T_Order0.txt", "T_Order0.txt"},
         {"transformix -in Atlas<i>_Pro.img -out ./ -tp T_Order0.txt", "result.img result.hdr"},
         {"cp result.img Aligned_Atlas<i>_Pro.img", "Aligned_Atlas<i>_Pro.img"},
         {"cp result.hdr Aligned_Atlas<i>_Pro.hdr", "Aligned_Atlas<i>_Pro.hdr"}}}},
      {{"T", argv[1]}, {"P", argv[2]}, {"last", TRANSLATES ? "1" : "0"}});
}
