// Files and folders that must not outlive the program, however it ends: by itself, after a failure,
// or because somebody stops it.
#pragma once

#include <sys/types.h>

#include <string>

void handleSignals();  // every program begins with it
// It may be gone by then. What is to stay gets another name.
void removeAtEnd(const std::string &path);

// Whoever stops this program waits while it lives: until finished files have their places, or until
// a started program has ended and what it left half-done is gone. Then it ends by the same signal.
class SignalsWait {
 public:
  SignalsWait();
  ~SignalsWait();
  SignalsWait(const SignalsWait &) = delete;
  SignalsWait &operator=(const SignalsWait &) = delete;

  static bool isStopped();
  // The program that this thread waits for, or 0. It is to stop, too.
  static void handOnTo(pid_t program);
};
