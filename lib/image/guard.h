// Catches exceptions from ITK and other libraries, and reports them. Does not need ITK's headers.
#pragma once

#include <cstdio>
#include <exception>

// How a program reports an exception, and its exit status.
struct Complaint {
  const char *heading = "ExceptionObject caught !";  // printed on a separate line, unless empty
  FILE *stream = stderr;
  int status = 1;
  bool withPlace = false;  // also print where in the library the exception was thrown
};

// Prints the message of an exception to the error stream.
void printError(const std::exception &error);

// Prints the message and ends the program.
[[noreturn]] void complain(const Complaint &complaint, const std::exception &error);

// Runs a step of a program and returns its result. If it throws, the program ends with a message.
template <class Step>
auto guarded(const Complaint &complaint, Step step) {
  try {
    return step();
  } catch (const std::exception &error) {
    complain(complaint, error);
  }
}
