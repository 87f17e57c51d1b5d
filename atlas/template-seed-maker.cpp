// Registers the initial atlases of all ages as a series.
#include "atlas/commands.h"
#include "lib/program/arguments.h"
#include "lib/program/files.h"

int main(int argc, char **argv) {
  printForHelp(
      "Reads 70InitialAtlas.img and so on, one volume of floats for each age. Writes the series as "
      "IniAtlas01_qmv.img.iso_y1 and so on");
  std::string side, slices, iterations, years;
  const std::vector<std::string> ages =
      readCountedArguments(argc, argv, "Parameter Error!",
                           {{"Size in X and Y Dimension: ", &side, 1},
                            {"Number of Slices in Z Dimension: ", &slices, 1},
                            {"Number of Iterations: ", &iterations},
                            {"Number of Years: ", &years}},
                           "Ages: ");
  const int count = int(ages.size());
  std::vector<std::string> images, volumes;
  for (int u = 1; u <= count; u++) {
    images.push_back("IniAtlas0" + std::to_string(u) + "_qmv");
    volumes.push_back(registeredVolume("IniAtlas", u));
  }
  // If this run fails, growth-template-driver must not find the volumes of an earlier series.
  const std::vector<EarlierFile> earlier(volumes.begin(), volumes.end());
  VolumeCommands commands(side, slices);
  for (int u = 0; u < count; u++) commands.exportBytes(ages[u] + "InitialAtlas.img", images[u]);
  bool worked =
      commands.registerSeries("cohort-series-warp", "IniAtlas", count, years, iterations, "0.07");
  // Some scripts end with status 0 although they have failed.
  for (int u = 0; u < count; u++)
    if (canOpen(images[u] + ".img") && !canOpen(volumes[u])) worked = false;
  if (worked) return 0;
  for (const std::string &volume : volumes) remove(volume.c_str());
  fail("%s: not written. Any volumes of earlier runs are kept, with .earlier in their names",
       volumes[0].c_str());
}
