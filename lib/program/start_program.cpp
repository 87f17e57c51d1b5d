#include "lib/program/start_program.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>

namespace {

void explain(const std::string &name, const char *reason) {
  fprintf(stderr, "%s: %s\n", name.c_str(), reason);
}

// Where nothing is to be redirected, `output` is standard output itself.
bool startAndWait(const std::vector<std::string> &words, int output, const std::string &folder) {
  std::vector<char *> arguments;
  for (const std::string &word : words) arguments.push_back(const_cast<char *>(word.c_str()));
  arguments.push_back(nullptr);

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
  int state = 0;
  while (child != -1 && waitpid(child, &state, 0) == -1)
    if (errno != EINTR) {
      error = errno;
      break;
    }
  if (error) explain(words[0], strerror(error));
  if (!error && WIFSIGNALED(state)) explain(words[0], strsignal(WTERMSIG(state)));
  return !error && state == 0;
}

}  // namespace

bool startProgram(const std::vector<std::string> &words, const std::string &outputFile,
                  const std::string &folder) {
  fflush(stdout);
  if (outputFile.empty()) return startAndWait(words, STDOUT_FILENO, folder);

  const int output = open(outputFile.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
  if (output == -1) {
    explain(outputFile, strerror(errno));
    return false;
  }
  const bool worked = startAndWait(words, output, folder);
  struct stat status;
  if (!worked && fstat(output, &status) == 0 && S_ISREG(status.st_mode)) unlink(outputFile.c_str());
  close(output);
  return worked;
}

std::string commandText(const std::vector<std::string> &words) {
  std::string text;
  for (const std::string &word : words) text += (text.empty() ? "" : " ") + word;
  return text;
}

// A link stays a link: other programs may find its file by another name.
static void removeOld(const std::string &file) {
  struct stat status;
  if (lstat(file.c_str(), &status) != 0) return;
  if (S_ISREG(status.st_mode)) unlink(file.c_str());
  if (S_ISLNK(status.st_mode) && truncate(file.c_str(), 0) != 0) errno = 0;
}

static bool hasContent(const std::string &file) {
  struct stat status;
  return stat(file.c_str(), &status) == 0 && S_ISREG(status.st_mode) && status.st_size > 0;
}

bool CommandSequence::run(const Command &command) {
  std::vector<std::string> makes = command.makes;
  // A file that is made is named once. Named twice, it is read as well, and must not be removed.
  std::vector<std::string> reads(command.words.begin() + 1, command.words.end());
  for (const std::string &file : makes) {
    const auto output = std::find(reads.begin(), reads.end(), file);
    if (output != reads.end()) reads.erase(output);
  }
  if (!command.output.empty()) makes.push_back(command.output);

  const std::string problem = problemOf(command, makes, reads);
  for (const std::string &file : makes) {
    if (problem.empty())
      missing_.erase(file);
    else
      missing_.insert(file);
  }
  if (problem.empty()) return true;
  removeMade(makes, reads);
  failed_ = true;
  const std::string redirection = command.output.empty() ? "" : " > " + command.output;
  fprintf(stderr, "%s: %s%s\n", problem.c_str(), commandText(command.words).c_str(),
          redirection.c_str());
  return false;
}

void CommandSequence::removeMade(const Files &makes, const Files &reads) const {
  for (const std::string &file : makes)
    if (!std::count(reads.begin(), reads.end(), file)) removeOld(pathOf(file));
}

std::string CommandSequence::problemOf(const Command &command, const Files &makes,
                                       const Files &reads) const {
  for (const Files *files : {&reads, &command.reads})
    for (const std::string &file : *files)
      if (missing_.count(file)) return "not started for want of " + file;
  // A program that finds nothing to read either fails or only shows how it is called: so a sequence
  // can be tried without its programs.
  const auto isThere = [&](const std::string &file) { return hasContent(pathOf(file)); };
  const bool hasInput = std::any_of(reads.begin(), reads.end(), isThere);
  if (hasInput) removeMade(makes, reads);
  const std::string output = command.output.empty() ? "" : pathOf(command.output);
  if (!startProgram(command.words, output, folder_)) return "this command failed";
  for (const std::string &file : makes)
    if (hasInput && !isThere(file)) return "this command left no " + file;
  return "";
}
