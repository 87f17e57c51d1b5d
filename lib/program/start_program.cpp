#include "lib/program/start_program.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <deque>
#include <filesystem>
#include <tuple>

#include "lib/program/files.h"
#include "lib/program/leftovers.h"
#include "lib/program/program_start.h"

namespace fs = std::filesystem;

namespace {

// Runs a program and returns its status as a shell does: 127 if the program did not start, 128 +
// signal if it was killed. `output` is STDOUT_FILENO if nothing is redirected.
int startAndWait(const std::vector<std::string> &words, int output, const std::string &folder) {
  std::vector<char *> arguments;
  for (const std::string &word : words) arguments.push_back(const_cast<char *>(word.c_str()));
  arguments.push_back(nullptr);

  fflush(stdout);
  if (SignalsWait::isStopped()) return 127;
  // vfork shares this process's memory until the program starts: gigabytes of volumes need not be
  // copied, and the child's errno is visible here.
  volatile int error = 0;
  const pid_t child = vfork();
  if (child == 0) {
    if ((output == STDOUT_FILENO || dup2(output, STDOUT_FILENO) != -1) &&
        (folder.empty() || chdir(folder.c_str()) == 0))
      execvp(arguments[0], arguments.data());
    error = errno;
    _exit(127);
  }
  if (child == -1) error = errno;
  SignalsWait::handOnTo(child);
  int state = -1;
  while (child != -1 && waitpid(child, &state, 0) == -1 && errno == EINTR) continue;
  SignalsWait::handOnTo(0);
  if (error == ENOENT && words[0].find('/') == std::string::npos)
    warn(
        "%s: this program is not on the search path, or its interpreter is missing; see "
        "guide/outside.md",
        words[0].c_str());
  else if (error || WIFSIGNALED(state))
    warn("%s: %s", words[0].c_str(), error ? strerror(error) : strsignal(WTERMSIG(state)));
  return error ? 127 : WIFSIGNALED(state) ? 128 + WTERMSIG(state) : WEXITSTATUS(state);
}

// Whether this is a regular file that is not empty.
bool hasContent(const std::string &path) {
  std::error_code none;
  return fs::is_regular_file(path, none) && !fs::is_empty(path, none);
}

// Detects whether a program has written a file that may exist already. The file's modification time
// is set back by 1 ns, so that any later write, however quick, changes it. If nothing is written,
// the file gets its own time back.
class ExpectedFile {
 public:
  // Messages call the file `name`.
  ExpectedFile(const std::string &name, const std::string &path)
      : name_(name), path_(path), before_(look()) {
    timespec mark = before_.st_mtim;
    if (mark.tv_nsec-- == 0) mark = {mark.tv_sec - 1, 999'999'999};
    setDate(mark);
    marked_ = look();
  }
  ~ExpectedFile() {
    if (!isNew()) setDate(before_.st_mtim);
  }
  ExpectedFile(const ExpectedFile &) = delete;
  ExpectedFile &operator=(const ExpectedFile &) = delete;

  const std::string &name() const { return name_; }
  const std::string &path() const { return path_; }
  bool wasThere() const { return before_.st_size > 0; }
  bool isNew() const {
    const auto traits = [](const struct stat &s) {
      return std::tuple(s.st_dev, s.st_ino, s.st_size, s.st_mtim.tv_sec, s.st_mtim.tv_nsec);
    };
    const struct stat now = look();
    return now.st_nlink > 0 && traits(now) != traits(marked_);
  }

 private:
  struct stat look() const {
    struct stat found;
    return stat(path_.c_str(), &found) == 0 ? found : (struct stat){};
  }
  void setDate(const timespec &date) const {
    const timespec times[] = {{0, UTIME_OMIT}, date};
    // Fails for other users' files, whose modification time then stays as it is.
    if (wasThere() && utimensat(AT_FDCWD, path_.c_str(), times, 0) != 0) errno = 0;
  }

  const std::string name_, path_;
  struct stat before_, marked_;
};

void report(const std::string &problem, const Command &command) {
  const std::string redirection = command.output.empty() ? "" : " > " + command.output;
  warn("%s: %s%s", problem.c_str(), commandText(command.words).c_str(), redirection.c_str());
}

// Checks a command that has ended. Returns why its results cannot be used, or "" if they can. If
// they can be used despite an odd exit status, prints a warning and sets isDoubtful.
std::string judge(const Command &command, int status, const std::deque<ExpectedFile> &results,
                  bool mustWrite) {
  const auto missing =
      std::find_if(results.begin(), results.end(), [&](const ExpectedFile &result) {
        return (status != 0 || mustWrite || result.wasThere()) &&
               !(result.isNew() && hasContent(result.path()));
      });
  const bool isComplete = missing == results.end();
  if (status == 0) return isComplete ? "" : "this command did not write " + missing->name();

  // A script may return any status after doing its work, even -1. 129 to 254 means killed.
  const bool mayHaveWorked = isExternal(command.words[0])
                                 ? !results.empty() && (status <= 128 || status == 255)
                                 : status == doubtfulStatus;
  if (!isComplete || !mayHaveWorked || SignalsWait::isStopped()) return "this command failed";
  isDoubtful = true;
  report("this command wrote its files, but ended with status " + std::to_string(status), command);
  return "";
}

// Removes the files that a failed command has written, except those that were also its input.
void removeHalfWritten(const std::deque<ExpectedFile> &results,
                       const std::vector<std::string> &inputs) {
  for (const ExpectedFile &result : results) {
    const auto isResult = [&](const std::string &input) {
      std::error_code error;
      return fs::equivalent(input, result.path(), error);
    };
    if (result.isNew() && std::none_of(inputs.begin(), inputs.end(), isResult))
      unlink(fileBehindLinks(result.path()).c_str());
  }
}

}  // namespace

bool isExternal(const std::string &program) {
  static const std::set<std::string> names = {"ConvertITKDemonToVORMEX",
                                              "DemonsRegistration",
                                              "DemonsRegistrationOld",
                                              "ImageReadExtractWrite",
                                              "PruneNullRows",
                                              "VORMEX_Dev",
                                              "ZORVAN_command",
                                              "angleresample",
                                              "brelt_to_lands",
                                              "cohort-series-warp",
                                              "cohort-series-warp-pyramid",
                                              "elastix",
                                              "error",
                                              "field-mha-unpack",
                                              "flirt",
                                              "makeaheader",
                                              "plane-cut-single",
                                              "split_markers",
                                              "tone-curve-align",
                                              "transformix",
                                              "voxel-level-gate"};
  return names.count(program) || program.find('/') != program.npos;
}

bool startProgram(const std::vector<std::string> &words, const std::string &outputFile,
                  const std::string &folder) {
  const SignalsWait wait;
  if (outputFile.empty()) return startAndWait(words, STDOUT_FILENO, folder) == 0;
  OutputFile output(outputFile);
  const bool worked = startAndWait(words, output.number(), folder) == 0;
  worked ? output.close() : output.drop();
  return worked;
}

std::string commandText(const std::vector<std::string> &words) {
  std::string text;
  for (const std::string &word : words) text += (text.empty() ? "" : " ") + word;
  return text;
}

bool CommandSequence::run(const Command &command) {
  const SignalsWait wait;
  Files makes = command.makes, reads(command.words.begin() + 1, command.words.end());
  // If the command names a result file once, the file is only written. If it is named twice, it is
  // also read.
  for (const std::string &file : makes) {
    const auto output = std::find(reads.begin(), reads.end(), file);
    if (output != reads.end()) reads.erase(output);
  }
  if (!command.output.empty()) makes.push_back(command.output);

  std::string problem = obstacleTo(command, reads);
  if (problem.empty()) problem = runAndCheck(command, makes, reads);
  if (problem.empty()) {
    for (const std::string &file : makes) missing_.erase(file);
    return true;
  }
  missing_.insert(makes.begin(), makes.end());
  if (!SignalsWait::isStopped()) {  // otherwise the signal is to blame
    hasFailed = true;
    report(problem, command);
  }
  return false;
}

std::string CommandSequence::missingOf(const Files &files) const {
  for (const std::string &file : files)
    if (missing_.count(file)) return file;
  return "";
}

std::string CommandSequence::obstacleTo(const Command &command, const Files &reads) const {
  for (const Files *files : {&reads, &command.reads})
    if (const std::string file = missingOf(*files); !file.empty())
      return "not started because " + file + " was not written";
  const std::string output = command.output.empty() ? "" : pathOf(command.output);
  return output.empty() || canOpen(output, "a") ? "" : output + ": " + strerror(errno);
}

std::string CommandSequence::runAndCheck(const Command &command, const Files &makes,
                                         const Files &reads) const {
  Files inputs;
  for (const std::string &file : reads) inputs.push_back(pathOf(file));
  std::deque<ExpectedFile> results;
  for (const std::string &file : makes) results.emplace_back(file, pathOf(file));
  // If none of its input files exists, a command may succeed without writing anything. This allows
  // a sequence to be tried out with stub programs.
  const bool mustWrite = std::any_of(inputs.begin(), inputs.end(), hasContent);

  const int status = command.output.empty()
                         ? startAndWait(command.words, STDOUT_FILENO, folder_)
                         : !startProgram(command.words, pathOf(command.output), folder_);
  const std::string problem = judge(command, status, results, mustWrite);
  if (!problem.empty()) removeHalfWritten(results, inputs);
  return problem;
}
