// Registers the first atlases of all ages as a series.
#include "atlas/commands.h"
#include "lib/program/arguments.h"

int main(int argc, char **argv) {
  std::string side, slices, iterations, years;
  const std::vector<std::string> ages =
      readCountedArguments(argc, argv, "Parameter Error!",
                           {{"Size in X and Y Dimension: ", &side, 1},
                            {"Number of Slices in Z Dimension: ", &slices, 1},
                            {"Number of Iterations: ", &iterations},
                            {"Number of Years: ", &years}},
                           "Ages: ");
  VolumeCommands commands(side, slices);
  for (size_t u = 0; u < ages.size(); u++)
    commands.exportBytes(ages[u] + "InitialAtlas.img",
                         "IniAtlas0" + std::to_string(u + 1) + "_qmv");
  commands.registerSeries("cohort-series-warp", "IniAtlas", int(ages.size()), years, iterations,
                          "0.07");
}
