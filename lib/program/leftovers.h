// Folders that must not outlive the program, however it ends: by itself, after a failure, or
// because somebody stops it.
#pragma once

#include <string>

void removeAtEnd(const std::string &folder);

// It is gone already, or is to stay.
void forgetLeftover(const std::string &folder);

// While a program that was started is at work, Ctrl-C is meant for it, too. This one goes on until
// it has cleared away what the other has left half-done, and then ends by the same signal.
class InterruptsWait {
 public:
  InterruptsWait();
  ~InterruptsWait();
  InterruptsWait(const InterruptsWait &) = delete;
  InterruptsWait &operator=(const InterruptsWait &) = delete;
};
