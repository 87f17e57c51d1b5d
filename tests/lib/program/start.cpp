#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <regex>
#include <set>

#include "lib/program/files.h"
#include "tests/support/support.h"

TEST(Start, EveryProgramPrintsItsUsageTextWithHelp) {
  std::set<std::string> programs;
  for (const auto &entry : std::filesystem::directory_iterator(PROGRAM_FOLDER))
    programs.insert(entry.path().filename());
  const std::regex complaint("error!|missing|is required|wrong number|no such file",
                             std::regex::icase);
  const std::regex usageLine("(?:(?:USAGE|Usage): *\n?|\n\n)(?:/.*/bin/)?([\\w-]+)|Command tags:");
  WorkingFolder folder;
  for (const std::string &program : programs) {
    const Outcome help = run(program, {"--help"});
    EXPECT_EQ(help.status, 0) << program;
    EXPECT_EQ(help.err, "") << program;
    EXPECT_TRUE(std::filesystem::is_empty(".")) << program;
    EXPECT_FALSE(std::regex_search(help.out, complaint)) << help.out;
    // The first line is the program's purpose. Programs that share a source must each show their
    // own name in the usage line.
    EXPECT_EQ(help.out.find(program + " "), 0u) << help.out;
    std::smatch usage;
    ASSERT_TRUE(std::regex_search(help.out, usage, usageLine)) << help.out;
    if (usage[1].matched) {
      EXPECT_EQ(usage[1], program) << help.out;
    }
  }
}

TEST(Start, CommandsSucceedEvenIfTheCallerIgnoresSIGCHLD) {
  WorkingFolder folder;
  writeText("PA_1_f1.hdr", "header");
  const Outcome outcome = runHere([] {
    signal(SIGCHLD, SIG_IGN);
    execl(PROGRAM_FOLDER "/channel-descriptor-copy", "copy", "1", "2", nullptr);
  });
  EXPECT_EQ(outcome.status, 0) << outcome.err;
}

// After the terminal has been closed, nobody can read the output, but programs must still succeed.
// A program that is started without a standard output opens /dev/null instead: otherwise, the next
// file opened would receive the printed lines.
TEST(Start, ProgramsSucceedWithoutAReaderOfTheirOutput) {
  WorkingFolder folder;
  writeText("field", std::string(12 * 16, '\0'));
  writeText("volume", "0123456789abcdef");
  for (const char *result : {"out", "/dev/stdout"}) {
    const Outcome outcome = runHere([&] {
      signal(SIGPIPE, SIG_IGN);
      int ends[2];
      if (pipe(ends) != 0) abort();
      *result == 'o' ? dup2(ends[1], STDOUT_FILENO) : close(STDOUT_FILENO);
      for (int end : ends) close(end);
      execl(PROGRAM_FOLDER "/warp-apply-byte", "warp", "field", "volume", result, "-v", "4", "-s",
            "4", nullptr);
    });
    EXPECT_EQ(outcome.status, 0) << outcome.err;
  }
  EXPECT_EQ(readText("out").size(), 16u);
}

namespace {

// Simulates a full disk by a limit on file sizes.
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

TEST(OutputFiles, OldFilesAreKeptAfterAFailure) {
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

  // The write fails before the file is closed, when all streams are flushed.
  const Outcome flushed = runHere([] {
    OutputFile file("/dev/full");
    file.print("lost");
    fflush(nullptr);
    file.close();
  });
  EXPECT_EQ(flushed.err, "/dev/full: Input/output error\n");

  // An empty name, as an unset shell variable produces it.
  EXPECT_FALSE(canOpen("", "a"));
  EXPECT_EQ(writeOnFullDisk("", "w").err, ": No such file or directory\n");

  // A link to an open file, such as /dev/stdout.
  const int log = open("log", O_CREAT | O_WRONLY, 0600);
  std::filesystem::create_symlink("/proc/self/fd/" + std::to_string(log), "output");
  EXPECT_EQ(writeOnFullDisk("output", "w").status, 1);
  EXPECT_TRUE(std::filesystem::is_symlink("output"));
  EXPECT_EQ(readText("log"), "");
  close(log);

  // The program ends for another reason before the file is complete.
  runHere([] {
    OutputFile file("link");
    file.print("half");
    fail("something else");
  });
  EXPECT_EQ(readText("link"), "old");
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator("elsewhere"), {}), 1);
}
