/*
 * Turns the guide's Markdown pages into tests by running their code blocks in a shell. The
 * constructor of Page prepares a copy of the project, gets the page's shell blocks from
 * commandsOf, runs them with runCommands and enters the folder where they ended. Tests can then
 * open the results by relative paths, for instance with expectFigures.
 */
#include "tests/guide/pages.h"

#include <unistd.h>

#include <filesystem>
#include <sstream>

std::string commandsOf(const std::string &page, const std::string &kind) {
  std::istringstream lines(readText(PROJECT_FOLDER "/" + page));
  std::string commands;
  bool inside = false;
  for (std::string line; std::getline(lines, line);)
    if (line.rfind("```", 0) == 0)
      inside = line == "```" + kind;
    else if (inside)
      commands += line + "\n";
  return commands;
}

Outcome runCommands(const std::string &commands) {
  return runHere([&] { execl("/bin/sh", "sh", "-e", "-c", commands.c_str(), nullptr); });
}

Page::Page(const std::string &name) {
  namespace fs = std::filesystem;
  // The space in this name tests that the commands quote their paths.
  const std::string home = folder_.path() + "/her home", project = folder_.path() + "/project";
  fs::create_directory(home);
  fs::create_directory(project);
  // The build is linked, but the guide is copied, so files written into its folder do not reach
  // the real one.
  fs::create_directory_symlink(BUILD_FOLDER, project + "/build");
  fs::copy(PROJECT_FOLDER "/guide", project + "/guide", fs::copy_options::recursive);
  fs::create_symlink(PROJECT_FOLDER "/GUIDE.md", project + "/GUIDE.md");
  fs::current_path(project);
  setenv("HOME", home.c_str(), 1);

  // A shell cannot change the folder of its parent, so it leaves the name in a file. After a
  // failed command this line is not reached, hence the early return below.
  const Outcome outcome = runCommands(commandsOf(name, "sh") + "pwd >\"$HOME/last-folder\"\n");
  EXPECT_EQ(outcome.status, 0) << outcome.out << outcome.err;
  EXPECT_EQ(outcome.err, "");
  printed = outcome.out;
  if (outcome.status != 0) return;
  std::string last = readText(home + "/last-folder");
  last.pop_back();
  fs::current_path(last);
}

void expectFigures(const std::string &path, const std::vector<double> &figures, double tolerance) {
  std::istringstream lines(readText(path));
  for (const double figure : figures) {
    std::string line;
    std::getline(lines, line);
    // Reads what follows the last space or equals sign. Without either, npos + 1 is 0 and the
    // whole line is read.
    EXPECT_NEAR(atof(line.substr(line.find_last_of(" =") + 1).c_str()), figure, tolerance)
        << path << ": " << line;
  }
}
