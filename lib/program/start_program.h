// Starting other programs. No shell takes part: every word arrives as it is, whatever it holds.
#pragma once

#include <set>
#include <string>
#include <vector>

// Starts the program named by the first word, looked for on the search path unless the name holds a
// slash, waits for its end and says whether it ended with status 0. Standard output is flushed
// before, so that what both print keeps its order. With an output file the program's standard
// output goes there; after a failure the file is as it was. What the program cannot say itself (not
// found, killed) is told on the error stream. Threads may start programs at the same time. With a
// folder it is the program's working folder.
bool startProgram(const std::vector<std::string> &words, const std::string &outputFile = "",
                  const std::string &folder = "");

// The words with blanks between them: a command as people read it.
std::string commandText(const std::vector<std::string> &words);

struct Command {
  std::vector<std::string> words;
  std::vector<std::string> makes = {};  // the files that others rely on
  std::vector<std::string> reads = {};  // files that it needs beside those that its words name
  std::string output = {};              // a file for its standard output, made as well
};

// For programs that drive others through a fixed order of commands, which meet in files:
//
//   CommandSequence commands;
//   commands.run({{"warp-pair-chain", first, second, "Both"}, {"Both"}});
//   commands.run({{"warp-inverter", "Both", "Back"}, {"Back"}});
//
// A file that lies there from earlier work never passes for the one that a command should make, and
// stays when the command does not make it. After a failure the work goes on, but nothing is started
// that needs a file which was not made. Where all files of a command are new, they serve, whatever
// its status: the scripts around outside programs return odd ones.
class CommandSequence {
 public:
  // All names count from the folder in which the programs are started.
  explicit CommandSequence(const std::string &folder = "") : folder_(folder) {}

  // Names a command that failed, left a file out or was not started on the error stream. Says
  // whether it worked.
  bool run(const Command &command);

  using Files = std::vector<std::string>;
  // The first of these files that should have been made and was not, or nothing. For what the
  // program reads itself.
  std::string missingOf(const Files &files) const;

 private:
  std::string pathOf(const std::string &file) const {
    return folder_.empty() || file[0] == '/' ? file : folder_ + "/" + file;
  }
  std::string problemOf(const Command &command, const Files &makes, const Files &reads);
  void tell(const std::string &problem, const Command &command);

  const std::string folder_;
  std::set<std::string> missing_;
};
