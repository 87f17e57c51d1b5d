// Removes files and folders that must not outlive the program, whether it ends normally, after a
// failure or by a signal. program_start.h describes the order of events.
#pragma once

#include <sys/types.h>

#include <string>

void handleSignals();  // called before main in every program
// The path need not exist any more by then. To keep a file, rename it.
void removeAtEnd(const std::string &path);

// Defers signals while an object exists, so that finished files can be moved into place, or a
// started program can end and its half-written files be removed. Then the program ends by the same
// signal.
class SignalsWait {
 public:
  SignalsWait();
  ~SignalsWait();
  SignalsWait(const SignalsWait &) = delete;
  SignalsWait &operator=(const SignalsWait &) = delete;

  static bool isStopped();
  // The program that this thread waits for, or 0. A signal stops it as well.
  static void handOnTo(pid_t program);
};
