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

#include "lib/program/files.h"
#include "lib/program/leftovers.h"

namespace {

// Returns the status as a shell tells it: above 125 for a program that did not start or was killed.
// Where nothing is to be redirected, `output` is standard output itself.
int startAndWait(const std::vector<std::string> &words, int output, const std::string &folder) {
  std::vector<char *> arguments;
  for (const std::string &word : words) arguments.push_back(const_cast<char *>(word.c_str()));
  arguments.push_back(nullptr);

  fflush(stdout);
  if (SignalsWait::isStopped()) return 127;
  // The child borrows this process's memory until it becomes the program: gigabytes of volumes need
  // not be copied, and its error number is seen here.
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
  if (error || WIFSIGNALED(state))
    fprintf(stderr, "%s: %s\n", words[0].c_str(),
            error ? strerror(error) : strsignal(WTERMSIG(state)));
  return error ? 127 : WIFSIGNALED(state) ? 128 + WTERMSIG(state) : WEXITSTATUS(state);
}

}  // namespace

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

ExpectedFile::ExpectedFile(const std::string &path) : path_(path) {
  if (stat(path.c_str(), &before_) != 0) before_ = {};
  timespec mark = before_.st_mtim;
  if (mark.tv_nsec-- == 0) mark = {mark.tv_sec - 1, 999'999'999};
  setDate(mark);
  if (stat(path.c_str(), &marked_) != 0) marked_ = {};
}

ExpectedFile::~ExpectedFile() {
  if (!isNew()) setDate(before_.st_mtim);
}

void ExpectedFile::setDate(const timespec &date) const {
  const timespec times[] = {{0, UTIME_OMIT}, date};
  // Somebody else's file keeps its date.
  if (wasThere() && utimensat(AT_FDCWD, path_.c_str(), times, 0) != 0) errno = 0;
}

bool ExpectedFile::isNew() const {
  struct stat now;
  return stat(path_.c_str(), &now) == 0 &&
         (now.st_dev != marked_.st_dev || now.st_ino != marked_.st_ino ||
          now.st_size != marked_.st_size || now.st_mtim.tv_sec != marked_.st_mtim.tv_sec ||
          now.st_mtim.tv_nsec != marked_.st_mtim.tv_nsec);
}

bool CommandSequence::run(const Command &command) {
  const SignalsWait wait;
  Files makes = command.makes, reads(command.words.begin() + 1, command.words.end());
  // A file that is made is named once. Named twice, it is read as well.
  for (const std::string &file : makes) {
    const auto output = std::find(reads.begin(), reads.end(), file);
    if (output != reads.end()) reads.erase(output);
  }
  if (!command.output.empty()) makes.push_back(command.output);

  const std::string problem = problemOf(command, makes, reads);
  if (problem.empty()) {
    for (const std::string &file : makes) missing_.erase(file);
    return true;
  }
  missing_.insert(makes.begin(), makes.end());
  if (!SignalsWait::isStopped()) tell(problem, command);  // else the command is not to blame
  return false;
}

void CommandSequence::tell(const std::string &problem, const Command &command) {
  failed_ = true;
  const std::string redirection = command.output.empty() ? "" : " > " + command.output;
  fprintf(stderr, "%s: %s%s\n", problem.c_str(), commandText(command.words).c_str(),
          redirection.c_str());
}

std::string CommandSequence::missingOf(const Files &files) const {
  const auto missing = std::find_if(files.begin(), files.end(),
                                    [&](const std::string &file) { return missing_.count(file); });
  return missing == files.end() ? "" : *missing;
}

std::string CommandSequence::problemOf(const Command &command, const Files &makes,
                                       const Files &reads) {
  for (const Files *files : {&reads, &command.reads})
    if (const std::string file = missingOf(*files); !file.empty())
      return "not started for want of " + file;
  const std::string output = command.output.empty() ? "" : pathOf(command.output);
  if (!output.empty() && !canOpen(output, "a")) return output + ": " + strerror(errno);
  // A program that finds nothing to read either fails or only shows how it is called: so a sequence
  // can be tried without its programs.
  const auto isThere = [&](const std::string &file) {
    struct stat status;
    return stat(pathOf(file).c_str(), &status) == 0 && S_ISREG(status.st_mode) &&
           status.st_size > 0;
  };
  const bool hasInput = std::any_of(reads.begin(), reads.end(), isThere);
  std::deque<ExpectedFile> results;
  for (const std::string &file : makes) results.emplace_back(pathOf(file));

  const int status = output.empty() ? startAndWait(command.words, STDOUT_FILENO, folder_)
                                    : !startProgram(command.words, output, folder_);
  std::string problem;
  for (size_t i = 0; i < makes.size() && problem.empty(); i++)
    if ((status != 0 || hasInput || results[i].wasThere()) &&
        !(results[i].isNew() && isThere(makes[i])))
      problem = "this command left no " + makes[i];
  // The last line of a script may fail when its work is done: then the files serve all the same.
  const bool mayBeDone = status < 126 && !makes.empty() && !SignalsWait::isStopped();
  if (status != 0 && !(mayBeDone && problem.empty())) problem = "this command failed";
  if (status != 0 && problem.empty())
    tell("this command made its files, but ended with status " + std::to_string(status), command);
  if (problem.empty()) return problem;
  // What is half-done goes, unless it is what the command was given.
  for (size_t i = 0; i < makes.size(); i++) {
    const std::string file = pathOf(makes[i]);
    std::error_code error;
    const auto isFile = [&](const std::string &input) {
      return std::filesystem::equivalent(pathOf(input), file, error);
    };
    if (results[i].isNew() && std::none_of(reads.begin(), reads.end(), isFile))
      unlink(fileBehindLinks(file).c_str());
  }
  return problem;
}
