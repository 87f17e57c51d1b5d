/*
 * Checks how external programs are started and what becomes of files when something goes wrong.
 * The tests climb from startProgram, which runs one program, to CommandSequence, which judges by
 * exit status and result files whether later commands may use a result, and on to ScratchFolder,
 * PartFolder and OutputFile, which hold new content back until it is complete. Failures, signals
 * and file size limits act on processes made by runHere, and the test then examines the working
 * folder that both share.
 */
#include "lib/program/start_program.h"

#include <fcntl.h>
#include <omp.h>
#include <sched.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <sstream>

#include "lib/program/files.h"
#include "lib/program/leftovers.h"
#include "lib/program/program_start.h"
#include "lib/program/scratch_folder.h"
#include "tests/support/support.h"

TEST(StartProgram, WordsArePassedOnUnchanged) {
  WorkingFolder folder;
  const Outcome outcome = runHere([] {
    // This text is still buffered when the program starts. It must be flushed first, or it would
    // appear behind the program's own output.
    printf("before|");
    // No shell may interpret the words: the semicolon, the dollar sign and the quotes arrive as
    // they are, and the empty word shows up as the two adjacent bars.
    const bool worked = startProgram({"printf", "%s|", "a b;touch x", "", "$HOME '\"*"});
    printf(worked ? "after" : "failed");
  });
  EXPECT_EQ(outcome.out, "before|a b;touch x||$HOME '\"*|after");
  EXPECT_EQ(outcome.err, "");
}

TEST(StartProgram, ScriptsNeedNoInterpreterLine) {
  WorkingFolder folder;
  // The kernel refuses to execute a text file without an interpreter line, so it has to be handed
  // to a shell.
  writeText("says-word", "echo \"$1\"\n");
  chmod("says-word", 0700);
  EXPECT_TRUE(startProgram({"./says-word", "hello"}, "out"));
  EXPECT_EQ(readText("out"), "hello\n");
  // A name without a slash is only searched for in PATH.
  EXPECT_EQ(runHere([] { startProgram({"says-word"}); }).err,
            "says-word: this program is not on the search path, or its interpreter is missing; see "
            "guide/outside.md\n");
}

TEST(StartProgram, ReturnsWhetherTheProgramSucceeded) {
  WorkingFolder folder;
  // A plain failure status is left to the caller and causes no message, but a signal or a program
  // that cannot be started is reported.
  const struct {
    std::vector<std::string> words;
    const char *outputFile, *message;
  } failures[] = {
      {{"sh", "-c", "exit 3"}, "", ""},
      {{"sh", "-c", "echo half; exit 1"}, "out", ""},
      {{"sh", "-c", "kill -9 $$"}, "", "sh: Killed\n"},
      {{"./missing"}, "out", "./missing: No such file or directory\n"},
  };
  for (const auto &failure : failures) {
    const Outcome outcome = runHere(
        [&] { puts(startProgram(failure.words, failure.outputFile) ? "worked" : "failed"); });
    EXPECT_EQ(outcome.out, "failed\n") << commandText(failure.words);
    EXPECT_EQ(outcome.err, failure.message);
    // The second case has already written a line to out, which must not remain as if it were a
    // result.
    EXPECT_FALSE(exists("out")) << commandText(failure.words);
  }
  // If the output file cannot be opened, the program must not run at all; otherwise started would
  // exist.
  const Outcome outcome = runHere([] { startProgram({"touch", "started"}, "missing/out"); });
  EXPECT_EQ(outcome.err, "missing/out: No such file or directory\n");
  EXPECT_FALSE(exists("started"));
}

TEST(StartProgram, RunsTheProgramInAFolder) {
  WorkingFolder folder;
  std::filesystem::create_directory("below");
  // The empty second argument means that the output is not redirected.
  EXPECT_TRUE(startProgram({"touch", "here"}, "", "below"));
  EXPECT_TRUE(exists("below/here"));
}

TEST(CommandSequence, ContinuesAfterAFailureAndEndsWithStatus1) {
  WorkingFolder folder;
  CommandSequence commands;
  // A command consists of its words, the files it creates, further input files and the file that
  // receives its output.
  EXPECT_TRUE(commands.run({{"echo", "1"}, {}, {}, "first"}));
  EXPECT_FALSE(hasFailed);
  // hasFailed is a global variable. The failures set it in the process of runHere only, while the
  // files are written to the shared folder.
  const Outcome outcome = runHere([&] {
    commands.run({{"false", "a", "b"}});
    commands.run({{"false"}, {}, {}, "out"});
    commands.run({{"cp", "first", "second"}});
    exit(hasFailed);
  });
  EXPECT_EQ(outcome.err, "this command failed: false a b\nthis command failed: false > out\n");
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(readText("second"), "1\n");
}

// Files of an earlier run exist under every name. They must not be used as results, and are only
// removed if a failed command has overwritten them.
TEST(CommandSequence, OldFilesAreNotMistakenForResults) {
  // Both names belong to the same small script below, but they are judged differently. Status 1
  // from the first one means that its result is unusable; from the second one, an external
  // program, it only raises doubt if the files were written.
  const std::string ours = "population-mean-demons", script = "flirt";
  // A result counts as written only if the command has changed it and it is not empty. Statuses
  // such as 1, 127 or 255 from an external program then cause a warning, and later commands still
  // run; 137 is 128 + 9, a killed program, whose files are removed. Old files that a failed
  // command has not touched stay, and so does a changed file that is also an input.
  const struct {
    const char *what;
    // After the script of sh -c, the word in is merely the script's $0. It is there to name an
    // input file to the sequence.
    std::vector<Command> commands;
    // The expected messages, without those of cp itself.
    std::string told;
    std::string left;  // content of a, b and c at the end
  } cases[] = {
      {"a command that fails",
       {{{"cp", "missing", "a"}, {"a"}}, {{"cp", "a", "b"}, {"b"}}, {{"cp", "in", "c"}, {"c"}}},
       "this command failed: cp missing a\nnot started because a was not written: cp a b\n",
       "old old new "},
      {"a command that does not create its file",
       {{{"test", "-f", "in"}, {"a"}}, {{"cp", "a", "b"}, {"b"}}},
       "this command did not write a: test -f in\nnot started because a was not written: cp a b\n",
       "old old old "},
      {"a command without input files that does not replace an old file",
       {{{"true", "missing"}, {"a"}}},
       "this command did not write a: true missing\n",
       "old old old "},
      {"a command that only empties its file",
       {{{"sh", "-c", ": >a", "in"}, {"a"}}},
       "this command did not write a: sh -c : >a in\n",
       "- old old "},
      {"an input file that is not among the command's words",
       {{{"cp", "missing", "a"}, {"a"}}, {{"cp", "in", "b"}, {"b"}, {"a"}}},
       "this command failed: cp missing a\nnot started because a was not written: cp in b\n",
       "old old old "},
      {"a second attempt",
       {{{"cp", "missing", "a"}, {"a"}}, {{"cp", "in", "a"}, {"a"}}, {{"cp", "a", "b"}, {"b"}}},
       "this command failed: cp missing a\n",
       "new new old "},
      {"a program that does not exist",
       {{{"./missing", "in", "a"}, {"a"}}, {{"./missing", "in"}, {}, {}, "b"}},
       "./missing: No such file or directory\nthis command failed: ./missing in a\n"
       "./missing: No such file or directory\nthis command failed: ./missing in > b\n",
       "old old old "},
      {"a result that cannot be written",
       {{{"cat", "in"}, {}, {}, "missing/a"}, {{"cp", "in", "c"}, {"c"}}},
       "missing/a: No such file or directory: cat in > missing/a\n",
       "old old new "},
      {"a script whose last line fails",
       {{{"/bin/sh", "-c", "cp in a; exit 1"}, {"a"}}, {{"cp", "a", "b"}, {"b"}}},
       "this command wrote its files, but ended with status 1: /bin/sh -c cp in a; exit 1\n",
       "new new old "},
      {"a script with an unknown command, and one that returns -1",
       {{{"/bin/sh", "-c", "cp in a; missing 2>&-"}, {"a"}},
        {{"/bin/sh", "-c", "cp a b; exit 255"}, {"b"}}},
       "this command wrote its files, but ended with status 127: /bin/sh -c cp in a; missing 2>&-\n"
       "this command wrote its files, but ended with status 255: /bin/sh -c cp a b; exit 255\n",
       "new new old "},
      {"a program of the collection that fails",
       {{{ours, "1"}, {"a"}}, {{"cp", "a", "b"}, {"b"}}},
       "this command failed: " + ours + " 1\nnot started because a was not written: cp a b\n",
       "- old old "},
      {"a program of the collection that reports an odd status of an external program",
       {{{ours, "4"}, {"a"}}, {{ours, "4"}}},
       "this command wrote its files, but ended with status 4: " + ours + " 4\n" +
           "this command wrote its files, but ended with status 4: " + ours + " 4\n",
       "new old old "},
      {"external programs, which are known by name or named by a path",
       {{{script, "1"}, {"a"}}, {{"./" + ours, "1"}, {"a"}}},
       "this command wrote its files, but ended with status 1: " + script + " 1\n" +
           "this command wrote its files, but ended with status 1: ./" + ours + " 1\n",
       "new old old "},
      {"a program that creates only one of two files",
       {{{"/bin/sh", "-c", "cp in a; exit 1"}, {"a", "b"}}},
       "this command failed: /bin/sh -c cp in a; exit 1\n",
       "- old old "},
      {"a script whose program was killed",
       {{{"/bin/sh", "-c", "cp in a; exit 137"}, {"a"}}},
       "this command failed: /bin/sh -c cp in a; exit 137\n",
       "- old old "},
      {"a test run without input files",
       {{{"true", "missing", "x"}, {"x"}}, {{"true", "x", "y"}, {"y"}}},
       "",
       "old old old "},
      // The result is also an input, under another name.
      {"an input named by another path",
       {{{"cp", "./a", "a"}, {"a"}}},
       "this command failed: cp ./a a\n",
       "old old old "},
      {"an input named by a link",
       {{{"cp", "link", "a"}, {"a"}}},
       "this command failed: cp link a\n",
       "old old old "},
      {"an input changed in place by a program that fails",
       {{{"sh", "-c", "echo half >a; exit 1", "link"}, {"a", "b"}}},
       "this command failed: sh -c echo half >a; exit 1 link\n",
       "half\n old old "},
      {"the second file of a failed command",
       {{{"test", "c", "-ef", "a"}, {"c", "b"}}, {{"cp", "b", "x"}, {"x"}}},
       "this command failed: test c -ef a\nnot started because b was not written: cp b x\n",
       "old old old "},
  };
  for (const auto &c : cases) {
    SCOPED_TRACE(c.what);
    WorkingFolder folder;
    writeText("in", "new");
    for (const char *name : {"a", "b", "c"}) writeText(name, "old");
    std::filesystem::create_symlink("a", "link");
    for (const std::string &name : {ours, script}) {
      // The first argument chooses the exit status, so one script can act out both success and
      // failure. It has no interpreter line and relies on being run by a shell.
      writeText(name, "cp in a; exit $1");
      chmod(name.c_str(), 0700);
    }
    // b is the file to watch, as it is often the result of a command that must not be started.
    const auto date = std::filesystem::last_write_time("b");
    const Outcome outcome = runHere([&] {
      // The current folder comes first, so that the two scripts are found by their bare names.
      setenv("PATH", ".:/usr/bin:/bin", 1);
      CommandSequence sequence;
      for (const Command &command : c.commands) sequence.run(command);
      // A doubtful result also leads to status 1, although the sequence has continued with it.
      exit(hasFailed || isDoubtful);
    });
    std::string told, left;
    std::istringstream lines(outcome.err);
    // Lines that begin with cp: are dropped, because their wording belongs to cp and not to the
    // sequence.
    for (std::string line; getline(lines, line);)
      if (line.find("cp: ") != 0) told += line + "\n";
    EXPECT_EQ(told, c.told);
    // Something is told exactly when the status is 1, so no failure passes silently and no success
    // causes a message.
    EXPECT_EQ(outcome.status, !c.told.empty());
    for (const char *name : {"a", "b", "c"}) left += (exists(name) ? readText(name) : "-") + " ";
    EXPECT_EQ(left, c.left);
    // An old file must keep its date too, even if it was examined or set aside in the meantime.
    EXPECT_EQ(readText("b") == "old", std::filesystem::last_write_time("b") == date);
  }
}

// If a result's path is a link, the target of the link must be written, as others may use it. The
// link must not be replaced by a file.
TEST(CommandSequence, ResultsAreWrittenThroughLinks) {
  WorkingFolder folder;
  writeText("elsewhere", "old");
  writeText("in", "new");
  std::filesystem::create_symlink("elsewhere", "a");
  CommandSequence commands;
  // The program succeeds but leaves a alone, so the old content behind the link must not pass for
  // a result.
  EXPECT_FALSE(commands.run({{"test", "-f", "in"}, {"a"}}));
  EXPECT_EQ(readText("elsewhere"), "old");
  EXPECT_TRUE(commands.run({{"cp", "in", "a"}, {"a"}}));
  EXPECT_EQ(readText("elsewhere"), "new");
  // A half-written file is removed, but not the link.
  EXPECT_FALSE(commands.run({{"sh", "-c", "echo half >a; exit 137"}, {"a"}}));
  EXPECT_FALSE(exists("elsewhere"));
  EXPECT_TRUE(std::filesystem::is_symlink("a"));
}

// The half-written files of the started program are removed before the sequence ends, even if that
// program handles the signal and then ends with a status that external programs may have.
TEST(CommandSequence, ASignalAlsoStopsTheStartedProgram) {
  for (const std::string handler : {"", "trap 'exit 1' TERM; "})
    for (const int signal : {SIGINT, SIGTERM, SIGPIPE}) {
      WorkingFolder folder;
      writeText("in", "new");
      const Outcome outcome = runHere([&] {
        // The script writes half a result, sends the signal to the process that started it and
        // then waits for up to 600 * 0.1 seconds. It is still running when the sequence has to
        // stop it.
        const std::string script = handler + "echo half >a; kill -" + std::to_string(signal) +
                                   " $PPID; for i in $(seq 600); do sleep 0.1; done";
        CommandSequence commands;
        commands.run({{"/bin/sh", "-c", script, "in"}, {"a"}});
        // Reached only if the sequence survives the signal; the file b would then show up in the
        // folder.
        writeText("b", "the sequence continued");
      });
      EXPECT_EQ(outcome.status, 128 + signal);
      EXPECT_EQ(folderContents(), (std::map<std::string, std::string>{{"in", "new"}}));
      // The started program ends because of the signal, which must not be reported as a failed
      // command.
      EXPECT_EQ(outcome.err.find("this command"), std::string::npos) << outcome.err;
    }
}

TEST(ScratchFolder, IsDeletedIfTheProgramEndsEarly) {
  WorkingFolder folder;
  const auto work = [](bool endsEarly) {
    return runHere([=] {
      ScratchFolder scratch("part");
      writeText(scratch.path() + "/result", "new");
      // exit does not destroy local objects, so the folder cannot be deleted by the destructor of
      // scratch here.
      if (endsEarly) exit(1);
      // Moves the content of the scratch folder into the current folder; without this call it
      // would be discarded.
      scratch.handOver();
    });
  };
  EXPECT_EQ(work(true).status, 1);
  EXPECT_TRUE(std::filesystem::is_empty("."));
  EXPECT_EQ(work(false).status, 0);
  EXPECT_EQ(folderContents(), (std::map<std::string, std::string>{{"result", "new"}}));
}

// A file with a second hard link is not replaced, but overwritten. The limit on file sizes
// simulates a full disk.
TEST(ScratchFolder, AFullDiskLosesNeitherOldNorNewContent) {
  WorkingFolder folder;
  const std::string content(200, 'n');
  writeText("result", "old");
  // Replacing result by a new file would leave further with the old content. Overwriting keeps
  // both names on the same file, but can fail halfway.
  std::filesystem::create_hard_link("result", "further");
  const Outcome outcome = runHere([&] {
    PartFolder part("result");
    // Written before the limit is set, so that only the transfer to result meets the full disk.
    writeText(part.newFile(), content);
    // With the signal ignored, a write beyond 100 bytes fails with an error instead of ending the
    // process.
    signal(SIGXFSZ, SIG_IGN);
    const rlimit limit{100, 100};
    setrlimit(RLIMIT_FSIZE, &limit);
    try {
      part.handOver();
    } catch (const std::runtime_error &error) {
      fail("%s", error.what());
    }
  });
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(outcome.err.find("result: File too large; the new content is kept in "), 0u);
  EXPECT_EQ(readText("result"), "old");
  // The message ends with the path of the kept content. The length of 23 characters cuts off the
  // line break behind it.
  EXPECT_EQ(readText(outcome.err.substr(outcome.err.rfind(' ') + 1, 23)), content);
}

// A user who only needs the header of an image may link its voxel file to /dev/null.
TEST(ScratchFolder, DevicesAndPipesAreNotReplaced) {
  WorkingFolder folder;
  std::filesystem::create_symlink("/dev/null", "result");
  ASSERT_EQ(mkfifo("pipe", 0600), 0);
  // Opening the pipe for both reading and writing does not wait for a partner on Linux, and it
  // provides the reader that handOver needs.
  const int pipe = open("pipe", O_RDWR);
  ScratchFolder scratch("part");
  for (const char *name : {"/result", "/pipe"}) writeText(scratch.path() + name, "new");
  scratch.handOver();
  EXPECT_TRUE(std::filesystem::is_character_file("result"));
  EXPECT_TRUE(std::filesystem::is_fifo("pipe"));
  char content[4] = "";
  EXPECT_EQ(read(pipe, content, 3), 3);
  EXPECT_STREQ(content, "new");
  close(pipe);
}

// Half-written files are removed even after Ctrl-C, and the shell sees which signal ended the
// program.
TEST(Leftovers, AreRemovedAfterASignal) {
  for (int signal :
       {SIGINT, SIGQUIT, SIGTERM, SIGHUP, SIGPIPE, SIGXFSZ, SIGXCPU, SIGABRT, SIGUSR1}) {
    WorkingFolder folder;
    writeText("result", "old");
    const Outcome outcome = runHere([=] {
      // Some of these signals, such as SIGQUIT and SIGABRT, write a memory image by default, which
      // could be left in the folder.
      const rlimit noMemoryImage{0, 0};
      setrlimit(RLIMIT_CORE, &noMemoryImage);
      const ScratchFolder scratch("part");
      // The nested folder requires the removal to descend, as a folder can only be removed when it
      // is empty.
      std::filesystem::create_directory(scratch.path() + "/below");
      writeText(scratch.path() + "/below/file", "new");
      OutputFile file("result");
      file.print("half");
      raise(signal);
    });
    EXPECT_EQ(outcome.status, 128 + signal);
    EXPECT_EQ(folderContents(), (std::map<std::string, std::string>{{"result", "old"}}));
    // The count includes folders, so not even an empty scratch folder may remain.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator("."), {}), 1);
  }
}

// The first process of a container ignores signals for which it has no handler.
TEST(Leftovers, SignalsAlsoEndTheFirstProcessOfAContainer) {
  WorkingFolder folder;
  const Outcome outcome = runHere([] {
    // The calling process stays where it is; only its next child becomes process 1 of the new
    // namespace. The call needs privileges, and 77 tells the test to skip itself.
    if (unshare(CLONE_NEWPID) != 0) _exit(77);
    const pid_t first = fork();
    if (first == 0) {
      handleSignals();
      OutputFile file("result");
      raise(SIGTERM);
      // Reached only if the signal has had no effect. Status 0 then makes the comparison below
      // fail.
      _exit(0);
    }
    int state = 0;
    waitpid(first, &state, 0);
    // Process 1 cannot end itself by a signal with its default action, so it has to exit with 128
    // + the signal's number instead.
    _exit(WEXITSTATUS(state));
  });
  if (outcome.status == 77) GTEST_SKIP() << "needs root";
  EXPECT_EQ(outcome.status, 128 + SIGTERM);
  EXPECT_TRUE(std::filesystem::is_empty("."));
}

// At whatever moment a signal arrives, both files of a pair must come from the same version.
TEST(Leftovers, SignalsNeverSeparateAPairOfFiles) {
  for (int run = 0; run < 25; run++) {
    WorkingFolder folder;
    const Outcome outcome = runHere([run] {
      // Determined before the fork, since the child would otherwise get its own number.
      const pid_t self = getpid();
      if (fork() == 0) {
        // The delays grow from 3 ms to about 18.9 ms in steps of 0.661 ms, while a new version
        // takes a little over 1 ms. The signal thus arrives at different stages of a transfer.
        usleep(3000 + 661 * run);
        kill(self, SIGTERM);
        _exit(0);
      }
#pragma omp parallel num_threads(4)
      // There is no work sharing: each thread runs the whole loop on a pair of its own until the
      // signal ends the process.
      for (int n = 0;; n++) {
        PartFolder part("pair" + std::to_string(omp_get_thread_num()));
        // Both halves carry the number of the round, so files from different rounds can be told
        // apart.
        for (const char *half : {"", ".half"}) writeText(part.newFile() + half, std::to_string(n));
        usleep(1000);
        part.handOver();
      }
    });
    EXPECT_EQ(outcome.status, 128 + SIGTERM) << outcome.err;
    // Not const, because looking up a missing name adds an empty string. A pair that is missing
    // altogether thus passes, but a single half does not.
    std::map<std::string, std::string> left = folderContents();
    for (const std::string pair : {"pair0", "pair1", "pair2", "pair3"})
      EXPECT_EQ(left[pair], left[pair + ".half"]);
  }
}

TEST(Leftovers, IgnoredSignalsStayIgnored) {
  WorkingFolder folder;
  const Outcome outcome = runHere([] {
    // Set before the output file is created, as nohup does for a program it starts. The handlers
    // for cleaning up must leave such a signal ignored.
    signal(SIGHUP, SIG_IGN);
    OutputFile file("result");
    raise(SIGHUP);
    // There is no call of close, so the file has to be completed when it goes out of scope.
    file.print("whole");
  });
  EXPECT_EQ(outcome.status, 0);
  EXPECT_EQ(folderContents(), (std::map<std::string, std::string>{{"result", "whole"}}));
}
