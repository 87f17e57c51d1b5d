/*
 * Checks how a parameter file is split into names and values, and how those values become typed
 * settings. The tests write a small file p and read it back, either directly or within runHere,
 * which captures the printed text, the error text and the exit status. Expected messages are
 * mostly compared in full, so a changed word or line break in the reader fails here.
 */
#include "label-fusion/parameter_file.h"

#include "tests/support/support.h"

namespace {

struct Line {
  const char *text, *name;
  // Empty if the lookup must find nothing.
  std::optional<std::string> value;
  const char *fault;  // error message about the line, or ""
};

}  // namespace

TEST(ParameterFile, SplitsLinesIntoNamesAndValues) {
  WorkingFolder folder;
  // A name ends at its first blank, so "Atlas Num" defines Atlas. Quoted values reach from the
  // first quote to the last. A # starts a comment even between quotes, which is why "/data/#1/"
  // loses its end quote. One line-end character is dropped: "5\r" becomes "5", but "5\r\n" keeps
  // its \r.
  const Line lines[] = {
      {"PatchSize = 2 ; radius", "PatchSize", "2 ", ""},
      {"  PatchSize   =   5\r\n", "PatchSize", "5\r", ""},
      {"PatchSize=5\r", "PatchSize", "5", ""},
      {"Atlas Num = 5", "Atlas", "5", ""},
      {"a = b = c", "a", "b = c", ""},
      {"Path = before \"/data/atlas/\" after", "Path", "/data/atlas/", ""},
      {"Name = \"a\" b \"c\"", "Name", "a\" b \"c", ""},
      {"patchsize = 5", "PatchSize", {}, ""},
      {"; PatchSize = 2", "PatchSize", {}, ""},
      {"PatchSize ! = 2", "PatchSize", {}, ""},
      {"Sigma 3", "Sigma", {}, ""},
      {"Path = \"/data/#1/\"", "Path", {}, "Missing end quote"},
      {"Sigma =", "Sigma", {}, "Missing value"},
      {"Sigma = \t ; none", "Sigma", {}, "Missing value"},
      {" \t= 3", "Sigma", {}, "Missing variable name"},
  };
  for (const Line &line : lines) {
    writeText("p", std::string("\n") + line.text);
    const Outcome outcome = runHere([&] {
      const auto value = ParameterFile("p").ReadParseParam(line.name);
      printf("%s", value ? value->c_str() : "nothing");
    });
    EXPECT_EQ(outcome.out, line.value.value_or("nothing")) << line.text;
    std::string complaint;
    if (*line.fault)
      complaint = "\nError reading parameter file p line 2 - " + std::string(line.fault) + ".";
    // A faulty line defines nothing, so the failed lookup is reported directly after the fault.
    if (!line.value)
      complaint +=
          "Error reading parameter file p - Variable " + std::string(line.name) + " not found.\n";
    EXPECT_EQ(outcome.err, complaint) << line.text;
  }
}

TEST(ParameterFile, ReadsSettingsOfAllTypes) {
  WorkingFolder folder;
  // The first definition of count wins, and its number ends before "abc", so the result is 12 and
  // not 7.
  writeText("p",
            "count = 12abc\ncount = 7\nshare = -2.5e1 # comment\nyes = true\nno = ok\n"
            "text = two words ; of many\r\nnames = a.img, b.img ,c.img\r\nlevels = 30, 20,10\r\n"
            "absent =\n");
  // A setting without a value must leave its variable alone, so absent keeps this 3.
  int count = 0, absent = 3;
  float share = 0;
  bool yes = false, no = true;
  std::string text;
  std::vector<std::string> names;
  std::vector<int> levels;
  readSettings("p", {{"count", &count},
                     {"absent", &absent},
                     {"share", &share},
                     {"yes", &yes},
                     {"no", &no},
                     {"text", &text},
                     {"names", &names},
                     {"levels", &levels}});
  EXPECT_EQ(count, 12);
  EXPECT_EQ(absent, 3);
  EXPECT_EQ(share, -25);
  EXPECT_TRUE(yes);
  EXPECT_FALSE(no);
  EXPECT_EQ(text, "two words");
  EXPECT_EQ(names, (std::vector<std::string>{"a.img", "b.img", "c.img"}));
  EXPECT_EQ(levels, (std::vector<int>{30, 20, 10}));
  // The plain split keeps blanks and an empty last element, whereas the names read above lose
  // their blanks.
  EXPECT_EQ(SeperateStringFromArray("a, b,"), (std::vector<std::string>{"a", " b", ""}));
  EXPECT_EQ(SeperateFloatFromArray("1.5, x,-2"), (std::vector<float>{1.5f, 0, -2}));
}

// A long line may be split within a definition. The rest is read as a new line.
TEST(ParameterFile, SplitsLongLines) {
  WorkingFolder folder;
  writeText("p", "a = " + std::string(8186, 'x') + "b = 2\nc =\n");
  const Outcome outcome = runHere([] {
    ParameterFile file("p");
    printf("%zu %s", file.ReadParseParam("a")->size(), file.ReadParseParam("b")->c_str());
    file.ReadParseParam("d");
  });
  EXPECT_EQ(outcome.out, "8186 2");
  EXPECT_NE(outcome.err.find("line 3 - Missing value"), std::string::npos) << outcome.err;
}

TEST(ParameterFile, RefusesInvalidNumbers) {
  WorkingFolder folder;
  int count;
  std::vector<int> counts;
  // 99999999999 consists of digits but exceeds the largest 32-bit int, 2147483647. It must be
  // refused, not cut to fit.
  for (const std::string value : {"two", "99999999999", "-", "-,1", ""})
    for (const Setting &setting : {Setting{"count", &count}, {"count", &counts}}) {
      // The \r must not show up in the message, which has the colon directly after the value.
      writeText("p", "count = " + value + "\r\n");
      const Outcome outcome = runHere([&] { readSettings("p", {setting}); });
      EXPECT_EQ(outcome.status, 1) << value;
      EXPECT_EQ(outcome.err, "p: count = " + value + ": not a number\n");
    }
  const Outcome outcome = runHere([] { readSettings("missing", {}); });
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(outcome.err, "\nError: Could not find file missing\n");
}
