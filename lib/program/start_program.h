// Starting other programs. No shell takes part: every word arrives as it is, whatever it holds.
#pragma once

#include <string>
#include <vector>

// Starts the program named by the first word, looked for on the search path unless the name holds a
// slash, waits for its end and says whether it ended with status 0. Standard output is flushed
// before, so that what both print keeps its order. With an output file the program's standard
// output goes there; the file does not outlive a failure. What the program cannot say itself (not
// found, killed) is told on the error stream. Threads may start programs at the same time.
bool startProgram(const std::vector<std::string> &words, const std::string &outputFile = "");

// The words with blanks between them: a command as people read it.
std::string commandText(const std::vector<std::string> &words);

// For programs that drive others through a fixed order of commands and go on after a failure:
//
//   CommandSequence commands;
//   commands.run({"cp", image, "Img1.img"});
//   commands.run({"cat", "Img1.img", "Img2.img"}, "Stack.img");
//   return commands.exitStatus();
class CommandSequence {
 public:
  // Names a command that failed on the error stream. Says whether it worked, for what only makes
  // sense after a success.
  bool run(const std::vector<std::string> &words, const std::string &outputFile = "");

  // 1 after any failure.
  int exitStatus() const { return failed_; }

 private:
  bool failed_ = false;
};
