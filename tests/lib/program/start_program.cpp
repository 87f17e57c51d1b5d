#include "lib/program/start_program.h"

#include <sys/stat.h>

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

TEST(CommandSequence, GoesOnAfterAFailureAndEndsWithStatus1) {
  WorkingFolder folder;
  CommandSequence commands;
  EXPECT_TRUE(commands.run({"echo", "1"}, "first"));
  EXPECT_EQ(commands.exitStatus(), 0);
  const Outcome outcome = runHere([&] {
    commands.run({"false", "a", "b"});
    commands.run({"false"}, "out");
    commands.run({"cp", "first", "second"});
    exit(commands.exitStatus());
  });
  EXPECT_EQ(outcome.err, "this command failed: false a b\nthis command failed: false > out\n");
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(readText("second"), "1\n");
}
