#include "lib/program/start_program.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>

namespace {

void explain(const std::string &name, const char *reason) {
  fprintf(stderr, "%s: %s\n", name.c_str(), reason);
}

// Where nothing is to be redirected, `output` is standard output itself.
bool startAndWait(const std::vector<std::string> &words, int output) {
  std::vector<char *> arguments;
  for (const std::string &word : words) arguments.push_back(const_cast<char *>(word.c_str()));
  arguments.push_back(nullptr);

  // The child borrows this process's memory until it becomes the program: gigabytes of volumes need
  // not be copied, and its error number is seen here.
  volatile int error = 0;
  const pid_t child = vfork();
  if (child == 0) {
    if (output == STDOUT_FILENO || dup2(output, STDOUT_FILENO) != -1)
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

bool startProgram(const std::vector<std::string> &words, const std::string &outputFile) {
  fflush(stdout);
  if (outputFile.empty()) return startAndWait(words, STDOUT_FILENO);

  const int output = open(outputFile.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
  if (output == -1) {
    explain(outputFile, strerror(errno));
    return false;
  }
  const bool worked = startAndWait(words, output);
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

bool CommandSequence::run(const std::vector<std::string> &words, const std::string &outputFile) {
  const bool worked = startProgram(words, outputFile);
  if (worked) return true;
  failed_ = true;
  const std::string redirection = outputFile.empty() ? "" : " > " + outputFile;
  fprintf(stderr, "this command failed: %s%s\n", commandText(words).c_str(), redirection.c_str());
  return false;
}
