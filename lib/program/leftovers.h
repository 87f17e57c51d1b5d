// Removes files and folders that must not outlive the program, whether it ends normally, after a
// failure or by a signal. program_start.h describes the order of events.
#pragma once

#include <sys/types.h>

#include <string>

void handleSignals();  // called before main in every program
// Removes the file or folder when the program ends, if it still exists. To keep it, rename it.
void removeAtEnd(const std::string &path);

// Signals are deferred while an object of this class exists. This leaves time to move finished
// files into place, or to let a called program end and remove its half-written files. Then the
// deferred signal ends the program.
class SignalsWait {
 public:
  SignalsWait();
  ~SignalsWait();
  SignalsWait(const SignalsWait &) = delete;
  SignalsWait &operator=(const SignalsWait &) = delete;

  static bool isStopped();
  // Registers the program that this thread is waiting for, so that a signal stops that program as
  // well. 0 ends the registration.
  static void handOnTo(pid_t program);
};
