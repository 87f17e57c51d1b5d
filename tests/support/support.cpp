/*
 * Gives tests a temporary current folder, file access, and a way to run a program or a piece of
 * code in a child process and collect its status and output. Both run and runHere go through
 * runChild, and the expect functions build on run or on a function that the caller passes. The
 * current folder and the environment belong to the whole process, so these helpers must not be
 * used from several threads at once.
 */
#include "tests/support/support.h"

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "lib/program/leftovers.h"
#include "lib/program/start_program.h"

namespace fs = std::filesystem;

WorkingFolder::WorkingFolder() : before_(fs::current_path()) {
  // mkdtemp overwrites the six X characters in place, so it needs a modifiable string, and `name`
  // is the real path afterwards.
  std::string name = fs::temp_directory_path() / "imaging-test-XXXXXX";
  if (!mkdtemp(name.data())) {
    perror(name.c_str());
    abort();
  }
  path_ = name;
  fs::current_path(path_);
}

WorkingFolder::~WorkingFolder() {
  // The process must leave the folder before it is deleted, or its current folder would no longer
  // exist. Nested objects must be destroyed in reverse order, as scopes do.
  fs::current_path(before_);
  fs::remove_all(path_);
}

void expectSameForAnyThreads(const std::function<Outcome()> &run) {
  const char *const name = "OMP_NUM_THREADS", *const set = getenv(name);
  // Copied because setenv may invalidate the text that getenv returned. Below, `set` only tells
  // whether the variable existed.
  const std::string before = set ? set : "";
  std::string lines[2];
  std::map<std::string, std::string> files[2];
  for (int i : {0, 1}) {
    setenv(name, i ? "8" : "1", 1);
    WorkingFolder folder;
    const Outcome outcome = run();
    EXPECT_EQ(outcome.status, 0) << outcome.err;
    lines[i] = outcome.out;
    // Must be read before `folder` goes out of scope and deletes the files.
    files[i] = folderContents();
  }
  EXPECT_TRUE(lines[0] == lines[1]);
  EXPECT_TRUE(files[0] == files[1]);
  set ? setenv(name, before.c_str(), 1) : unsetenv(name);
}

double printed(const Outcome &outcome, const std::string &label, int which) {
  size_t at = outcome.out.find(label);
  // For `which` = 2 this searches twice more, each time one character after the last match, and
  // stops early if there are too few.
  for (int n = 0; n < which && at != std::string::npos; n++) at = outcome.out.find(label, at + 1);
  EXPECT_NE(at, std::string::npos) << label;
  return at == std::string::npos ? 0 : atof(outcome.out.c_str() + at + label.size());
}

bool exists(const std::string &path) {
  return fs::exists(path);
}

std::string readText(const std::string &path) {
  std::ifstream file(path, std::ios::binary);
  // A missing file is recorded as a failure, but the test goes on with an empty text.
  EXPECT_TRUE(file) << "cannot read " << path;
  std::ostringstream text;
  text << file.rdbuf();
  return text.str();
}

std::map<std::string, std::string> folderContents() {
  std::map<std::string, std::string> files;
  for (const auto &entry : std::filesystem::directory_iterator("."))
    files[entry.path().filename()] = readText(entry.path());
  return files;
}

void writeText(const std::string &path, const std::string &text) {
  std::ofstream file(path, std::ios::binary);
  file << text;
  // Closing first writes out the buffer, so the check below also notices a disk that is full. The
  // assertion leaves only this function, not the calling test.
  file.close();
  ASSERT_TRUE(file) << "cannot write " << path;
}

namespace {

bool isChild = false;

}  // namespace

// The leak sanitizer calls this function at exit. The sanitizer is turned off in child processes:
// it cannot check a forked copy of a process with threads, and its warning would appear on the
// error stream, which the tests compare.
extern "C" int __lsan_is_turned_off() {
  return isChild;
}

namespace {

// Runs `body` in a child process. The child's streams are files, not pipes, so that a lot of output
// cannot block it.
Outcome runChild(const std::string &input, const std::function<void()> &body) {
  FILE *streams[3] = {tmpfile(), tmpfile(), tmpfile()};
  fwrite(input.data(), 1, input.size(), streams[0]);
  rewind(streams[0]);
  // Text still waiting in the parent's buffers would be copied by fork and written a second time
  // by the child.
  fflush(nullptr);
  const pid_t child = fork();
  if (child == 0) {
    isChild = true;
    handleSignals();
    for (int i = 0; i < 3; i++) dup2(fileno(streams[i]), i);
    body();
    fflush(nullptr);
    // Skips the exit handlers and destructors that the child inherited, which is why the buffers
    // are flushed explicitly above.
    _exit(0);
  }
  int state = 0;
  waitpid(child, &state, 0);
  // A child ended by abort, signal 6, gives 128 + 6 = 134.
  Outcome outcome{WIFEXITED(state) ? WEXITSTATUS(state) : 128 + WTERMSIG(state), "", ""};
  for (int i = 1; i < 3; i++) {
    std::string &text = i == 1 ? outcome.out : outcome.err;
    // Parent and child share the file position, which is at the end of what the child wrote.
    rewind(streams[i]);
    char buffer[65536];
    for (size_t n; (n = fread(buffer, 1, sizeof buffer, streams[i])) > 0;) text.append(buffer, n);
  }
  for (FILE *stream : streams) fclose(stream);
  return outcome;
}

}  // namespace

static std::string programPath(const std::string &program) {
  return PROGRAM_FOLDER "/" + program;
}

Outcome run(const std::string &program, const std::vector<std::string> &arguments,
            const std::string &input) {
  const std::string path = programPath(program);
  std::vector<char *> argv{const_cast<char *>(path.c_str())};
  for (const std::string &argument : arguments)
    argv.push_back(const_cast<char *>(argument.c_str()));
  argv.push_back(nullptr);
  return runChild(input, [&] {
    execv(path.c_str(), argv.data());
    // Reached only if execv fails. 127 is also what a shell returns for a command that it cannot
    // find.
    perror(path.c_str());
    _exit(127);
  });
}

std::vector<std::string> with(std::vector<std::string> arguments,
                              const std::vector<std::string> &more) {
  arguments.insert(arguments.end(), more.begin(), more.end());
  return arguments;
}

void expectRefusal(const std::string &program, const std::vector<std::string> &arguments,
                   bool usage) {
  const Outcome outcome = run(program, arguments);
  std::string call = program;
  for (const std::string &argument : arguments) call += " " + argument;
  EXPECT_EQ(outcome.status, 1) << call;
  // Covers both modes: the error stream must be empty with `usage` and must hold a message without
  // it.
  EXPECT_EQ(outcome.err.empty(), usage) << call << ": " << outcome.err;
  EXPECT_TRUE(!usage || !outcome.out.empty()) << call;
  EXPECT_FALSE(exists("out")) << call;
}

void expectCheckedOutput(const std::string &program, const std::vector<std::string> &arguments) {
  EXPECT_EQ(run(program, arguments).status, 0) << program;
  // Every write to /dev/full fails as on a full disk, so a program that ignores write errors would
  // wrongly succeed here.
  EXPECT_FALSE(startProgram(with({programPath(program)}, arguments), "/dev/full")) << program;
}

// Failed expectations inside `code` are recorded in the child only, so check the returned status
// and output instead.
Outcome runHere(const std::function<void()> &code) {
  return runChild("", code);
}
