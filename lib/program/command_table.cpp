/*
 * Turns steps into commands: runSteps prints a step's heading, repeat goes through its nested
 * loops, and the innermost level fills in the templates and passes them to one CommandSequence,
 * shared by all steps. Headings are filled before the loops start, so they can only use the values
 * given to runSteps.
 */
#include "lib/program/command_table.h"

#include <algorithm>
#include <cstdio>
#include <sstream>

#include "lib/program/start_program.h"

// From 3 to 5 with offset 10, there are 3 passes, and pass 0 gives 3 and 13. If `last` is below
// `first`, there are none.
Loop count(const std::string &name, int first, int last, const std::string &other, int offset) {
  return {std::max(0L, long(last) - first + 1), [=](long pass) -> Values {
            return {{name, std::to_string(first + pass)},
                    {other, std::to_string(first + pass + offset)}};
          }};
}

static std::string fill(const std::string &text, const Values &values) {
  std::string filled;
  size_t done = 0;
  for (size_t open; (open = text.find('<', done)) != std::string::npos;) {
    const size_t close = text.find('>', open);
    // An unknown name makes at() throw. Inserted values are not searched for further names.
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

static void repeat(const Step &step, size_t loop, const Values &values, CommandSequence &sequence) {
  if (loop == step.loops.size()) {
    for (const auto &[words, makes, reads] : step.commands)
      sequence.run({fillWords(words, values), fillWords(makes, values), fillWords(reads, values)});
    return;
  }
  for (long pass = 0; pass < step.loops[loop].passes; pass++) {
    Values inner = step.loops[loop].values(pass);
    // insert keeps existing entries, so an inner loop's value hides an outer one of the same name.
    inner.insert(values.begin(), values.end());
    repeat(step, loop + 1, inner, sequence);
  }
}

void runSteps(const std::vector<Step> &steps, const Values &values) {
  CommandSequence sequence;
  for (const Step &step : steps) {
    if (!step.heading.empty()) {
      puts(fill(step.heading, values).c_str());
      fflush(stdout);
    }
    repeat(step, 0, values, sequence);
  }
}
