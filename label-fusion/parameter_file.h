// Settings in a text file: lines of the form name = value, comments behind ";", "#" or "!".
#pragma once

#include <optional>
#include <string>
#include <variant>
#include <vector>

class ParameterFile {
 public:
  // Longer lines are taken for several.
  static constexpr size_t usualLine = 8190;

  // Ends the program when there is no such file.
  explicit ParameterFile(const std::string &path, size_t longestLine = usualLine);
  ~ParameterFile();

  // The value of the first valid line that defines the name. Every request reports the faulty lines
  // that it reads past, and a missing name.
  std::optional<std::string> ReadParseParam(const std::string &name);

 private:
  void complain(const char *format, ...) __attribute__((format(printf, 2, 3)));
  std::optional<std::string> valueIn(const std::string &line, int number, const std::string &name);

  std::string path_;
  std::vector<std::string> lines_;
  bool complained_ = false;
};

// Offered: the items between the commas of a list, blanks included.
std::vector<std::string> SeperateStringFromArray(const std::string &text);
std::vector<int> SeperateIntegerFromArray(const std::string &text);
std::vector<float> SeperateFloatFromArray(const std::string &text);

// A name, and where its value goes; the target's type says how it is read. What the file lacks
// leaves its target as it is.
struct Setting {
  const char *name;
  std::variant<int *, float *, bool *, std::string *, std::vector<std::string> *,
               std::vector<int> *>
      target;
};

// Blanks and a line end from Windows around a value, or around the names of a list, don't belong to
// it. Ends the program when a value that must be a number is none.
void readSettings(const std::string &path, const std::vector<Setting> &settings,
                  size_t longestLine = ParameterFile::usualLine);
