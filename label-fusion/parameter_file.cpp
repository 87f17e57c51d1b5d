/*
 * Loads a text file into memory as lines, looks up names in them, and converts the values to the
 * types of the caller's variables. Each lookup scans the lines from the start and stops at the
 * first one that yields a value. The type of the pointer in a setting selects the convert()
 * overload, and lists are split at commas and converted item by item. Problems with lines are only
 * printed, while an invalid number ends the program once the remaining settings have been read.
 */
#include "label-fusion/parameter_file.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdarg>
#include <cstdlib>
#include <cstring>

#include "lib/program/files.h"

namespace {

constexpr char blanks[] = " \t";

// Removes spaces and the carriage return of Windows files.
std::string trimmed(const std::string &text) {
  constexpr char ends[] = " \t\r";
  // For a blank text, start is size(), and substr() returns an empty string there, although npos +
  // 1 wraps to 0.
  const size_t start = std::min(text.find_first_not_of(ends), text.size());
  return text.substr(start, text.find_last_not_of(ends) + 1 - start);
}

// These functions convert a text to the type of the target. They return false if the target is a
// number and the text is not a valid one. If the text does not start with a number, the target
// becomes 0.
bool convert(const std::string &text, int *target) {
  char *end;
  const long value = strtol(text.c_str(), &end, 10);
  *target = std::clamp(value, long(INT_MIN), long(INT_MAX));
  // Text after the number is accepted, so "12 mm" gives 12. A value outside the range of int is
  // clamped, and the comparison then reports it as invalid.
  return end != text.c_str() && *target == value;
}
bool convert(const std::string &text, float *target) {
  char *end;
  *target = strtod(text.c_str(), &end);
  return end != text.c_str() && std::isfinite(*target);
}
// Only the first character counts, so "Yes" and "1" are true. text[0] is tested because strchr()
// would find the terminating zero of an empty text.
bool convert(const std::string &text, bool *target) {
  *target = text[0] && strchr("YyTt1", text[0]);
  return true;
}
bool convert(const std::string &text, std::string *target) {
  *target = trimmed(text);
  return true;
}
template <class T>
bool convert(const std::string &text, std::vector<T> *target) {
  // Items after an invalid one are still converted: "1,x,3" gives 1, 0, 3 and returns false.
  bool right = true;
  target->clear();
  for (const std::string &item : SeperateStringFromArray(text))
    right &= convert(item, &target->emplace_back());
  return right;
}

template <class T>
std::vector<T> separate(const std::string &text) {
  std::vector<T> items;
  convert(text, &items);
  return items;
}

}  // namespace

ParameterFile::ParameterFile(const std::string &path, size_t longestLine) : path_(path) {
  if (!canOpen(path)) fail("\nError: Could not find file %s", path.c_str());
  InputFile file(path);
  std::string text(file.length(), 0);
  text.resize(file.read(text.data(), text.size()));
  for (size_t start = 0, length; start < text.size(); start += length) {
    // `end` is the position after the line break, or the end of the text if there is none.
    // longestLine must be at least 1, so that the piece is not empty and the loop advances.
    const size_t end = std::min(text.find('\n', start), text.size() - 1) + 1;
    length = std::min(end - start, longestLine);
    std::string line = text.substr(start, length);
    // Removes one character only, so a line that ended in "\r\n" keeps its \r until trimmed() is
    // applied.
    if (line.back() == '\n' || line.back() == '\r') line.pop_back();
    lines_.push_back(line);
  }
}

// The messages do not end with a line break, so one is added at the end.
ParameterFile::~ParameterFile() {
  if (complained_) fputc('\n', stderr);
}

void ParameterFile::complain(const char *format, ...) {
  complained_ = true;
  va_list values;
  va_start(values, format);
  vfprintf(stderr, format, values);
  va_end(values);
}

std::optional<std::string> ParameterFile::valueIn(const std::string &line, int number,
                                                  const std::string &name) {
  // The comment is cut off before quotes are examined, so a quoted value cannot contain ; # or !
  const size_t equals = line.find('='), comment = line.find_first_of(";#!");
  if (equals == std::string::npos || comment < equals) return {};
  std::string value = line.substr(equals + 1, comment - equals - 1);

  auto faulty = [&](const char *fault) {
    complain("\nError reading parameter file %s line %d - %s.", path_.c_str(), number, fault);
    return std::nullopt;
  };
  const size_t quote = value.find('"'), lastQuote = value.rfind('"');
  if (quote != std::string::npos) {
    if (quote == lastQuote) return faulty("Missing end quote");
    value = value.substr(quote + 1, lastQuote - quote - 1);
  }
  const size_t nameStart = line.find_first_not_of(blanks);
  if (nameStart == equals) return faulty("Missing variable name");
  const size_t valueStart = value.find_first_not_of(blanks);
  if (valueStart == std::string::npos) return faulty("Missing value");

  const size_t nameEnd = std::min(line.find_first_of(blanks, nameStart), equals);
  // The name is compared after the checks, so faults are also reported in lines that define other
  // names.
  if (line.compare(nameStart, nameEnd - nameStart, name) != 0) return {};
  return value.substr(valueStart);
}

std::optional<std::string> ParameterFile::ReadParseParam(const std::string &name) {
  for (size_t i = 0; i < lines_.size(); i++)
    if (auto value = valueIn(lines_[i], i + 1, name)) return value;
  complain("Error reading parameter file %s - Variable %s not found.", path_.c_str(), name.c_str());
  return {};
}

std::vector<std::string> SeperateStringFromArray(const std::string &text) {
  std::vector<std::string> items;
  for (size_t start = 0, comma = 0; comma != std::string::npos; start = comma + 1) {
    // "a, b," gives "a", " b" and "". An empty text gives one empty item.
    comma = text.find(',', start);
    items.push_back(text.substr(start, comma - start));
  }
  return items;
}
std::vector<int> SeperateIntegerFromArray(const std::string &text) {
  return separate<int>(text);
}
std::vector<float> SeperateFloatFromArray(const std::string &text) {
  return separate<float>(text);
}

void readSettings(const std::string &path, const std::vector<Setting> &settings,
                  size_t longestLine) {
  std::string noNumber;
  {
    // The inner block destroys `file` before fail() is called, so that the destructor can still
    // end the line of messages.
    ParameterFile file(path, longestLine);
    for (const Setting &setting : settings) {
      const std::optional<std::string> text = file.ReadParseParam(setting.name);
      if (!text) continue;
      const std::string value = trimmed(*text);
      const bool right =
          std::visit([&](auto target) { return convert(value, target); }, setting.target);
      if (!right && noNumber.empty()) noNumber = setting.name + (" = " + value);
    }
  }
  if (!noNumber.empty()) fail("%s: %s: not a number", path.c_str(), noNumber.c_str());
}
