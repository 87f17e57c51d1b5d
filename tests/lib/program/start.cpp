#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <filesystem>

#include "lib/program/files.h"
#include "tests/support/support.h"

TEST(Start, HelpPrintsTheUsageTextAndIsNoFailure) {
  WorkingFolder folder;
  // With options, with a fixed order of names, on the error stream, and with work to do when there
  // are no arguments.
  for (const char *program : {"warp-regrid", "displacement-thinning", "analyze-header-dump",
                              "visit-path-list", "synthetic-squeeze-warp"}) {
    const Outcome help = run(program, {"--help"});
    EXPECT_EQ(help.status, 0) << program;
    EXPECT_NE(std::min(help.out.find("USAGE"), help.out.find("Usage")), std::string::npos)
        << program << help.out;
    EXPECT_EQ(help.err, "") << program;
    EXPECT_TRUE(std::filesystem::is_empty(".")) << program;
  }
}

namespace {

// A limit on file sizes stands for the full disk.
Outcome writeOnFullDisk(const std::string &path, const char *mode) {
  return runHere([&] {
    signal(SIGXFSZ, SIG_IGN);
    const rlimit limit{100, 100};
    setrlimit(RLIMIT_FSIZE, &limit);
    OutputFile file(path, mode);
    file.print("%s", std::string(200, 'b').c_str());
    file.close();
  });
}

}  // namespace

TEST(OutputFiles, AFailureLeavesWhatWasThere) {
  WorkingFolder folder;
  std::filesystem::create_directory("elsewhere");
  writeText("elsewhere/target", "old");
  std::filesystem::create_symlink("elsewhere/target", "link");
  const auto before = folderContents();
  for (const char *mode : {"w", "a"}) {
    const Outcome outcome = writeOnFullDisk("link", mode);
    EXPECT_EQ(outcome.status, 1);
    EXPECT_EQ(outcome.err, "link: File too large\n");
    EXPECT_EQ(readText("elsewhere/target"), "old") << mode;
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator("elsewhere"), {}), 1) << mode;
  }
  EXPECT_EQ(writeOnFullDisk("new", "w").status, 1);
  EXPECT_FALSE(exists("new"));

  // The same when the program ends for another reason before the file is complete.
  runHere([] {
    OutputFile file("link");
    file.print("half");
    fail("something else");
  });
  EXPECT_EQ(readText("link"), "old");
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator("elsewhere"), {}), 1);
}
