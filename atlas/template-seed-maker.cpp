// Registers the initial atlases of all ages as a series.
#include "atlas/commands.h"
#include "lib/program/arguments.h"
#include "lib/program/files.h"

int main(int argc, char **argv) {
  std::string side, slices, iterations, years;
  const std::vector<std::string> ages =
      readCountedArguments(argc, argv, "Parameter Error!",
                           {{"Size in X and Y Dimension: ", &side, 1},
                            {"Number of Slices in Z Dimension: ", &slices, 1},
                            {"Number of Iterations: ", &iterations},
                            {"Number of Years: ", &years}},
                           "Ages: ");
  // Move the volumes of an earlier series out of the way: if this run fails, growth-template-driver
  // must not find them.
  const int count = int(ages.size());
  const auto earlier = [](const std::string &volume) { return volume + ".earlier"; };
  for (int u = 1; u <= count; u++) {
    const std::string volume = registeredVolume("IniAtlas", u);
    rename(volume.c_str(), earlier(volume).c_str());
  }
  VolumeCommands commands(side, slices);
  for (int u = 1; u <= count; u++)
    commands.exportBytes(ages[u - 1] + "InitialAtlas.img",
                         "IniAtlas0" + std::to_string(u) + "_qmv");
  if (!commands.registerSeries("cohort-series-warp", "IniAtlas", count, years, iterations, "0.07"))
    return 0;  // the status becomes 1 at the end of the program, as a command has failed
  for (int u = 1; u <= count; u++) {
    const std::string volume = registeredVolume("IniAtlas", u);
    if (!canOpen(volume) && canOpen(earlier(volume)))
      fail(
          "%s: not written by cohort-series-warp. The volumes of the earlier series are kept as %s",
          volume.c_str(), earlier(volume).c_str());
  }
  for (int u = 1; u <= count; u++) remove(earlier(registeredVolume("IniAtlas", u)).c_str());
}
