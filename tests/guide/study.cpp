// Many subjects, one of which fails at first.
#include "tests/guide/pages.h"

TEST(Study, RegistersEverySubjectAndTellsWhichFailed) {
  const Page page("guide/study.md");
  EXPECT_EQ(readText("again"), "subject3\n");
  EXPECT_NE(page.printed.find("subject3/subject-t1.nii.gz"), std::string::npos) << page.printed;
  for (const char *subject : {"subject1", "subject2", "subject3"}) {
    const std::string folder = subject;
    EXPECT_TRUE(exists(folder + "/finished")) << folder;
    EXPECT_FALSE(exists(folder + "/work")) << folder;
    const std::string overlaps = readText(folder + "/overlaps.txt"),
                      white = overlaps.substr(overlaps.find("250 warped"));
    EXPECT_NEAR(atof(white.substr(white.find("0.")).c_str()), 0.04, 0.01) << folder;
  }
  EXPECT_TRUE(exists("mean-t1.nii.gz"));

  // In a new shell, which does not know where the programs are.
  EXPECT_EQ(runCommands("./register subject1").status, 0) << readText("subject1/log");
}
