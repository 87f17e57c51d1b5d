// Starts other programs without a shell: every word is passed on unchanged. program_start.h
// describes how signals are handled meanwhile.
#pragma once

#include <set>
#include <string>
#include <vector>

// Runs the program named by the first word, searched for in PATH unless it contains a slash, and
// returns whether it ended with status 0. Standard output is flushed first, so that the output of
// both programs stays in order. If the program cannot be started or is killed, a message goes to
// the error stream. `outputFile` receives the program's standard output, and keeps its old content
// after a failure. `folder` becomes the program's current folder, but `outputFile` is relative to
// the current folder of the caller. May be called by several threads at a time.
bool startProgram(const std::vector<std::string> &words, const std::string &outputFile = "",
                  const std::string &folder = "");

// The words separated by spaces, for messages.
std::string commandText(const std::vector<std::string> &words);

// Whether this is an external program: one that guide/outside.md lists, or any that is started by a
// path, such as ./flirt. Programs of this collection are always started by name.
bool isExternal(const std::string &program);

struct Command {
  std::vector<std::string> words;
  std::vector<std::string> makes = {};  // all files that later steps or programs need
  std::vector<std::string> reads = {};  // input files that are not named in `words`
  std::string output = {};              // file for its standard output; not repeated in `makes`
};

// Runs a fixed sequence of commands that exchange files:
//
//   CommandSequence commands;
//   commands.run({{"warp-pair-chain", first, second, "Both"}, {"Both"}});
//   commands.run({{"warp-inverter", "Both", "Back"}, {"Back"}});
//
// Files of earlier runs are never mistaken for results, and are kept if a command does not write
// them. After a failure the sequence continues, but skips commands that need a missing file.
//
// A command has failed unless its exit status is 0 or `doubtfulStatus`. But external programs are
// often wrapper scripts, which return odd statuses. If such a script has written all its files,
// they are used, unless the status means that a program was killed (129 to 254).
class CommandSequence {
 public:
  // File names are relative to `folder`, in which the programs run.
  explicit CommandSequence(const std::string &folder = "") : folder_(folder) {}

  // Returns whether the command worked. If it failed, did not write one of its files or was
  // skipped, a message on the error stream names it.
  bool run(const Command &command);

  using Files = std::vector<std::string>;
  // Returns the first of `files` that was not written because a command failed, or "" if there is
  // none. Call this before you read the commands' files yourself.
  std::string missingOf(const Files &files) const;

 private:
  std::string pathOf(const std::string &file) const {
    return folder_.empty() || file[0] == '/' ? file : folder_ + "/" + file;
  }
  // Both return the problem for a message, or "" if there is none.
  std::string obstacleTo(const Command &command, const Files &reads) const;
  std::string runAndCheck(const Command &command, const Files &makes, const Files &reads) const;

  const std::string folder_;
  std::set<std::string> missing_;
};
