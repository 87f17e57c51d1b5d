#include "lib/program/start_program.h"

#include <sys/stat.h>

#include <csignal>
#include <filesystem>
#include <sstream>

#include "lib/program/files.h"
#include "lib/program/scratch_folder.h"
#include "tests/support/support.h"

TEST(StartProgram, WordsArriveAsTheyAre) {
  WorkingFolder folder;
  const Outcome outcome = runHere([] {
    printf("before|");
    const bool worked = startProgram({"printf", "%s|", "a b;touch x", "", "$HOME '\"*"});
    printf(worked ? "after" : "failed");
  });
  EXPECT_EQ(outcome.out, "before|a b;touch x||$HOME '\"*|after");
  EXPECT_EQ(outcome.err, "");
}

TEST(StartProgram, AScriptNeedsNoInterpreterLine) {
  WorkingFolder folder;
  writeText("says-word", "echo \"$1\"\n");
  chmod("says-word", 0700);
  EXPECT_TRUE(startProgram({"./says-word", "hello"}, "out"));
  EXPECT_EQ(readText("out"), "hello\n");
  // Without a slash only the search path counts.
  EXPECT_EQ(runHere([] { startProgram({"says-word"}); }).err,
            "says-word: No such file or directory\n");
}

TEST(StartProgram, SaysWhetherItWorked) {
  WorkingFolder folder;
  const struct {
    std::vector<std::string> words;
    const char *outputFile, *message;
  } failures[] = {
      {{"sh", "-c", "exit 3"}, "", ""},
      {{"sh", "-c", "echo half; exit 1"}, "out", ""},
      {{"sh", "-c", "kill -9 $$"}, "", "sh: Killed\n"},
      {{"./missing"}, "out", "./missing: No such file or directory\n"},
      {{"true"}, "missing/out", "missing/out: No such file or directory\n"},
  };
  for (const auto &failure : failures) {
    const Outcome outcome = runHere(
        [&] { puts(startProgram(failure.words, failure.outputFile) ? "worked" : "failed"); });
    EXPECT_EQ(outcome.out, "failed\n") << commandText(failure.words);
    EXPECT_EQ(outcome.err, failure.message);
    EXPECT_FALSE(exists("out")) << commandText(failure.words);
  }
}

TEST(StartProgram, StartsItInAFolder) {
  WorkingFolder folder;
  std::filesystem::create_directory("below");
  EXPECT_TRUE(startProgram({"touch", "here"}, "", "below"));
  EXPECT_TRUE(exists("below/here"));
}

TEST(CommandSequence, GoesOnAfterAFailureAndEndsWithStatus1) {
  WorkingFolder folder;
  CommandSequence commands;
  EXPECT_TRUE(commands.run({{"echo", "1"}, {}, {}, "first"}));
  EXPECT_EQ(commands.exitStatus(), 0);
  const Outcome outcome = runHere([&] {
    commands.run({{"false", "a", "b"}});
    commands.run({{"false"}, {}, {}, "out"});
    commands.run({{"cp", "first", "second"}});
    exit(commands.exitStatus());
  });
  EXPECT_EQ(outcome.err, "this command failed: false a b\nthis command failed: false > out\n");
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(readText("second"), "1\n");
}

// A file of an earlier run lies under every name.
TEST(CommandSequence, OldFilesAreNoResults) {
  const struct {
    const char *what;
    std::vector<Command> commands;
    const char *told;
    std::map<std::string, std::string> left;
  } cases[] = {
      {"a command that fails",
       {{{"cp", "missing", "a"}, {"a"}}, {{"cp", "a", "b"}, {"b"}}, {{"cp", "in", "c"}, {"c"}}},
       "this command failed: cp missing a\nnot started for want of a: cp a b\n",
       {{"c", "new"}}},
      {"one that leaves its file out",
       {{{"test", "-f", "in"}, {"a"}}, {{"cp", "a", "b"}, {"b"}}},
       "this command left no a: test -f in\nnot started for want of a: cp a b\n",
       {{"c", "old"}}},
      {"a file that no word names",
       {{{"cp", "missing", "a"}, {"a"}}, {{"cp", "in", "b"}, {"b"}, {"a"}}},
       "this command failed: cp missing a\nnot started for want of a: cp in b\n",
       {{"c", "old"}}},
      {"a second try",
       {{{"cp", "missing", "a"}, {"a"}}, {{"cp", "in", "a"}, {"a"}}, {{"cp", "a", "b"}, {"b"}}},
       "this command failed: cp missing a\n",
       {{"a", "new"}, {"b", "new"}, {"c", "old"}}},
      {"a file changed in place stays, but serves nobody",
       {{{"grep", "other", "a", "a"}, {"a"}}, {{"cp", "a", "b"}, {"b"}}},
       "this command failed: grep other a a\nnot started for want of a: cp a b\n",
       {{"a", "old"}, {"c", "old"}}},
      // As with programs that only show their words.
      {"a rehearsal without input",
       {{{"true", "missing", "x"}, {"x"}}, {{"true", "x", "y"}, {"y"}}},
       "",
       {{"a", "old"}, {"b", "old"}, {"c", "old"}}},
  };
  for (const auto &c : cases) {
    SCOPED_TRACE(c.what);
    WorkingFolder folder;
    writeText("in", "new");
    for (const char *name : {"a", "b", "c"}) writeText(name, "old");
    const Outcome outcome = runHere([&] {
      CommandSequence sequence;
      for (const Command &command : c.commands) sequence.run(command);
      exit(sequence.exitStatus());
    });
    std::string told;
    std::istringstream lines(outcome.err);
    for (std::string line; getline(lines, line);)
      if (line.find("cp: ") != 0) told += line + "\n";
    EXPECT_EQ(told, c.told);
    EXPECT_EQ(outcome.status, *c.told != 0);
    auto left = folderContents();
    left.erase("in");
    EXPECT_EQ(left, c.left);
  }
}

// What stands at the place of a link belongs to others, too.
TEST(CommandSequence, ALinkStaysALink) {
  WorkingFolder folder;
  writeText("elsewhere", "old");
  writeText("in", "new");
  std::filesystem::create_symlink("elsewhere", "a");
  CommandSequence commands;
  EXPECT_FALSE(commands.run({{"test", "-f", "in"}, {"a"}}));
  EXPECT_TRUE(commands.run({{"cp", "in", "a"}, {"a"}}));
  EXPECT_EQ(readText("elsewhere"), "new");
}

TEST(ScratchFolder, GoesWhenTheProgramEndsEarly) {
  WorkingFolder folder;
  const auto work = [](bool endsEarly) {
    return runHere([=] {
      const ScratchFolder scratch("part");
      writeText(scratch.path() + "/result", "new");
      if (endsEarly) exit(1);
      handOverFiles(scratch.path());
    });
  };
  EXPECT_EQ(work(true).status, 1);
  EXPECT_TRUE(std::filesystem::is_empty("."));
  EXPECT_EQ(work(false).status, 0);
  EXPECT_EQ(folderContents(), (std::map<std::string, std::string>{{"result", "new"}}));
}

// Ctrl-C, too, leaves nothing half-written, and the shell sees that it was Ctrl-C.
TEST(Leftovers, GoWhenTheProgramIsStopped) {
  for (int signal : {SIGINT, SIGTERM, SIGHUP}) {
    WorkingFolder folder;
    writeText("result", "old");
    const Outcome outcome = runHere([=] {
      const ScratchFolder scratch("part");
      std::filesystem::create_directory(scratch.path() + "/below");
      writeText(scratch.path() + "/below/file", "new");
      OutputFile file("result");
      file.print("half");
      raise(signal);
    });
    EXPECT_EQ(outcome.status, 128 + signal);
    EXPECT_EQ(folderContents(), (std::map<std::string, std::string>{{"result", "old"}}));
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator("."), {}), 1);
  }
}
