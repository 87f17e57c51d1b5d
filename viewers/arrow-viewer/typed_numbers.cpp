#include "viewers/arrow-viewer/typed_numbers.h"

#include <poll.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>

#include "lib/program/command_line.h"

// The system stops a background program that reads from the terminal. If the program ignores
// SIGTTIN, it continues, and only the read fails.
TypedNumbers::TypedNumbers() {
  signal(SIGTTIN, SIG_IGN);
}

void TypedNumbers::read() {
  char text[1000];
  for (pollfd input = {STDIN_FILENO, POLLIN, 0}; !ended_ && poll(&input, 1, 0) > 0;) {
    const ssize_t bytes = ::read(STDIN_FILENO, text, sizeof text);
    if (bytes < 0) return;
    typed_.append(text, bytes);
    ended_ = bytes == 0;
  }
}

TypedNumbers::Answer TypedNumbers::take(float *values, int count) {
  read();
  // The last line may not be finished yet.
  const size_t complete = ended_ ? typed_.size() : typed_.rfind('\n') + 1;
  const std::string lines = typed_.substr(0, complete);
  const char *text = lines.c_str();
  int given = 0;
  while (given < count && readNext(text, &values[given])) given++;
  size_t taken = text - lines.c_str();
  const size_t next = lines.find_first_not_of(" \t\r\n", taken);
  if (given < count && next == std::string::npos) return ended_ ? endOfInput : nothingYet;
  if (given < count) taken = std::min(lines.find('\n', next), lines.size());
  typed_.erase(0, taken);
  return given == count ? numbers : somethingElse;
}
