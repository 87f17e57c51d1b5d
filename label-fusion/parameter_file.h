// Reads settings from a text file with lines of the form "name = value". A comment starts with one
// of the characters ; # !
#pragma once

#include <optional>
#include <string>
#include <variant>
#include <vector>

class ParameterFile {
 public:
  // Default for `longestLine`. Longer lines are split, and the remainder is read as a new line.
  static constexpr size_t usualLine = 8190;

  // Ends the program if the file cannot be opened.
  explicit ParameterFile(const std::string &path, size_t longestLine = usualLine);
  ~ParameterFile();

  // Returns the value from the first valid line that defines the name. Each call searches from the
  // start and reports the invalid lines that it finds on the way, so they may be reported several
  // times. A missing name is also reported.
  std::optional<std::string> ReadParseParam(const std::string &name);

 private:
  void complain(const char *format, ...) __attribute__((format(printf, 2, 3)));
  std::optional<std::string> valueIn(const std::string &line, int number, const std::string &name);

  std::string path_;
  std::vector<std::string> lines_;
  bool complained_ = false;
};

// Splits a list at its commas. Spaces are kept.
std::vector<std::string> SeperateStringFromArray(const std::string &text);
// For your own programs; not used here. The same for numbers. An item that does not start with a
// number becomes 0.
std::vector<int> SeperateIntegerFromArray(const std::string &text);
std::vector<float> SeperateFloatFromArray(const std::string &text);

// The name of a setting, and the variable that receives its value. The type of the variable
// determines how the text is read. If the file does not contain the name, the variable is not
// changed.
struct Setting {
  const char *name;
  std::variant<int *, float *, bool *, std::string *, std::vector<std::string> *,
               std::vector<int> *>
      target;
};

// Reads the settings from a file. Spaces and Windows line endings are removed around values and
// around the items of a list. An invalid number ends the program.
void readSettings(const std::string &path, const std::vector<Setting> &settings,
                  size_t longestLine = ParameterFile::usualLine);
