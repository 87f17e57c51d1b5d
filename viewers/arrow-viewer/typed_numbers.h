// Numbers that are typed in the terminal while a window goes on: asking for them never waits.
#pragma once

#include <string>

class TypedNumbers {
 public:
  TypedNumbers();

  enum Answer { nothingYet, numbers, somethingElse, endOfInput };
  // Takes this many numbers, on one line or several, or the line on which something else stands.
  Answer take(float *values, int count);

 private:
  void read();

  std::string typed_;
  bool ended_ = false;
};
