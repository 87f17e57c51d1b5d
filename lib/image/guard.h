// The one guard around what libraries may throw, usable without ITK's headers.
#pragma once

#include <cstdio>
#include <exception>

// What a program says when a library throws, and how it ends.
struct Complaint {
  const char *heading = "ExceptionObject caught !";  // a line of its own, unless empty
  FILE *stream = stderr;
  int status = 1;
  bool withPlace = false;  // also where in the library it was thrown
};

[[noreturn]] void complain(const Complaint &complaint, const std::exception &error);

// Runs a step of a program and hands on its result.
template <class Step>
auto guarded(const Complaint &complaint, Step step) {
  try {
    return step();
  } catch (const std::exception &error) {
    complain(complaint, error);
  }
}
