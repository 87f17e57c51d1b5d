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
  std::vector<EarlierFile> earlier;
  for (int u = 1; u <= count; u++) earlier.emplace_back(registeredVolume("IniAtlas", u));
  VolumeCommands commands(side, slices);
  for (int u = 1; u <= count; u++)
    commands.exportBytes(ages[u - 1] + "InitialAtlas.img",
                         "IniAtlas0" + std::to_string(u) + "_qmv");
  const bool worked =
      commands.registerSeries("cohort-series-warp", "IniAtlas", count, years, iterations, "0.07");
  for (const EarlierFile &volume : earlier)
    if (!canOpen(volume.path()) && canOpen(volume.kept()))
      fail("%s: not written. The earlier volumes are kept; this one is now named %s",
           volume.path().c_str(), volume.kept().c_str());
  if (!worked) return 0;  // as a command has failed, the exit status becomes 1
  for (const EarlierFile &volume : earlier) volume.remove();
}
