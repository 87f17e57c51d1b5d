#include "lib/program/command_table.h"

#include <algorithm>
#include <cstdio>
#include <set>
#include <sstream>

#include "lib/program/start_program.h"

Loop count(const std::string &name, int first, int last) {
  return count(name, first, last, "", 0);
}

Loop count(const std::string &name, int first, int last, const std::string &other, int offset) {
  Loop loop;
  for (long i = first; i <= last; i++)
    loop.push_back({{name, std::to_string(i)}, {other, std::to_string(i + offset)}});
  return loop;
}

namespace {

std::string fill(const std::string &text, const Values &values) {
  std::string filled;
  size_t done = 0;
  for (size_t open; (open = text.find('<', done)) != std::string::npos;) {
    const size_t close = text.find('>', open);
    filled += text.substr(done, open - done) + values.at(text.substr(open + 1, close - open - 1));
    done = close + 1;
  }
  return filled + text.substr(done);
}

std::vector<std::string> fillWords(const std::string &text, const Values &values) {
  std::istringstream stream(text);
  std::vector<std::string> words;
  for (std::string word; stream >> word;) words.push_back(fill(word, values));
  return words;
}

class Runner {
 public:
  void repeat(const Step &step, size_t loop, const Values &values) {
    if (loop == step.loops.size()) {
      for (const Command &command : step.commands) run(command, values);
      return;
    }
    for (const Values &pass : step.loops[loop]) {
      Values inner = pass;
      inner.insert(values.begin(), values.end());
      repeat(step, loop + 1, inner);
    }
  }

  int exitStatus() const { return commands_.exitStatus(); }

 private:
  void run(const Command &command, const Values &values) {
    const std::vector<std::string> words = fillWords(command.words, values),
                                   made = fillWords(command.makes, values);
    // A file that is made is named once; named twice, it is read as well.
    std::vector<std::string> read(words.begin() + 1, words.end());
    for (const std::string &file : made) {
      const auto output = std::find(read.begin(), read.end(), file);
      if (output != read.end()) read.erase(output);
    }
    const auto bad = std::find_if(read.begin(), read.end(),
                                  [&](const std::string &file) { return bad_.count(file) > 0; });
    bool worked = false;
    if (bad != read.end()) {
      fprintf(stderr, "not started for want of %s: %s\n", bad->c_str(), commandText(words).c_str());
    } else {
      if (command.deletesOlder)
        for (const std::string &file : made) remove(file.c_str());
      worked = commands_.run(words);
    }
    for (const std::string &file : made) {
      if (worked)
        bad_.erase(file);
      else
        bad_.insert(file);
    }
  }

  CommandSequence commands_;
  std::set<std::string> bad_;
};

}  // namespace

int runSteps(const std::vector<Step> &steps, const Values &values) {
  Runner runner;
  for (const Step &step : steps) {
    if (!step.heading.empty()) {
      puts(fill(step.heading, values).c_str());
      fflush(stdout);
    }
    runner.repeat(step, 0, values);
  }
  return runner.exitStatus();
}
