// Tests guide/study.md: registers two groups of subjects. One subject fails at first.
#include <algorithm>
#include <numeric>

#include "lib/image/float_image.h"
#include "tests/guide/pages.h"

// Returns by how many per cent the patients' grey matter differs from the controls' within a mask.
static double changeWithin(const std::string &mask) {
  const auto inside = readFile<float>(mask);
  const auto sum = [&](const std::string &group) {
    const auto density = readFile<float>(group);
    return std::inner_product(density.begin(), density.end(), inside.begin(), 0.0);
  };
  return 100 * (sum("patient.img") / sum("control.img") - 1);
}

TEST(Study, RegistersEverySubjectAndListsFailedOnes) {
  const Page page("guide/study.md");
  EXPECT_EQ(readText("again"), "patient2\n");
  EXPECT_NE(page.printed.find("patient2/subject-t1.nii.gz"), std::string::npos) << page.printed;
  for (const char *subject : {"control1", "control2", "patient1", "patient2"}) {
    const std::string folder = subject;
    EXPECT_TRUE(exists(folder + "/finished")) << folder;
    EXPECT_FALSE(exists(folder + "/work")) << folder;
    const std::string overlaps = readText(folder + "/overlaps.txt"),
                      white = overlaps.substr(overlaps.find("250 warped"));
    EXPECT_NEAR(atof(white.substr(white.find("0.")).c_str()), 0.03, 0.01) << folder;
  }
  EXPECT_TRUE(exists("mean-t1.nii.gz"));

  const auto subject = readFile<unsigned char>("control1/subject");
  const auto voxels = [&](int label) {
    return " " + std::to_string(std::count(subject.begin(), subject.end(), label));
  };
  EXPECT_EQ(readText("volumes.txt").find("control1" + voxels(250) + voxels(150) + "\n"), 0);

  // The maps for statistics must lie on the model's scan.
  const auto model = readFloatImage<3>("../made-up/control1/model.nii.gz"),
             map = readFloatImage<3>("control1/grey.nii.gz");
  EXPECT_EQ(map.size, model.size);
  EXPECT_EQ(map.origin, model.origin);
  EXPECT_EQ(map.direction, model.direction);

  expectFigures("change.txt", {-22, -3}, 0.5);
  expectFigures("change.txt", {changeWithin("lower"), changeWithin("upper")}, 0.001);
  EXPECT_TRUE(exists("change.nii.gz"));
  EXPECT_EQ(readText("change.png").substr(1, 3), "PNG");

  // The size of a head must not affect the result. Clear every second voxel of one subject, as if
  // its brain had half the volume.
  for (const char *name : {"patient1/subject", "patient1/grey-density"}) {
    auto voxels = readFile<unsigned char>(name);
    for (size_t i = 0; i < voxels.size(); i += 2) voxels[i] = 0;
    writeFile(name, voxels);
  }
  const std::string commands = commandsOf("guide/study.md", "sh");
  const Outcome again =
      runCommands("here=$PWD; cd ../../../project; . guide/paths; cd \"$here\"\n" +
                  commands.substr(commands.rfind("eval ")));
  EXPECT_EQ(again.status, 0) << again.err;
  expectFigures("change.txt", {-22, -3}, 0.5);

  // The script must also work in a new shell, in which the programs are not on the search path.
  EXPECT_EQ(runCommands("./register control1").status, 0) << readText("control1/log");
}
