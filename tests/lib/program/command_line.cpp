/*
 * Checks how a command line is turned into variables: first a fixed number of names, then options
 * that overwrite defaults. The helper parse declares one variable for each kind of setting, lets
 * readCommandLine fill them in a separate process and prints them in one line. A case therefore
 * compares three things: the exit status, this line and the messages on the error stream.
 */
#include "lib/program/command_line.h"

#include <cmath>

#include "tests/support/support.h"

namespace {

// If readCommandLine ends the process, the final printf is not reached and the output lacks the
// line of values. The arguments are taken by value because argv needs pointers to writable
// characters.
Outcome parse(std::vector<std::string> arguments) {
  return runHere([&] {
    std::vector<char *> argv;
    for (std::string &argument : arguments) argv.push_back(argument.data());
    int side = 256, times = 1;
    float factor = 0.5f;
    bool nearest = false, forces = true;
    unsigned char grey = 150;
    char axis = 'z';
    std::string name = "none";
    // The 2 is the number of names. For -s, the 1 is the smallest value allowed; for -N, false is
    // the value that the switch assigns, whereas -I assigns true.
    readCommandLine(int(argv.size()), argv.data(), 2, "USAGE: program <a> <b>\n",
                    {{'s', &side, 1},
                     {'f', &factor},
                     {'p', &factor, &times},
                     {'I', &nearest},
                     {'N', &forces, false},
                     {'O', &name},
                     partialOption('q', &factor, &times),
                     {'g', &grey, &axis, &times},
                     switchWithValue('H', &nearest),
                     lenientOption('l', &times),
                     ignoredOption('h', true)});
    // The grey value is printed as a number with the axis directly behind it, so the defaults
    // appear as 150z.
    printf("%s %s %d %g %d %d %d %s %d%c", argv[1], argv[2], side, factor, times, nearest, forces,
           name.c_str(), grey, axis);
  });
}

}  // namespace

TEST(CommandLine, ReadsNamesThenOptions) {
  // An ordinary option needs all its values, so -p 0.25 fails, while -q 2 sets the factor and
  // leaves times at 1. Values must fit their variable: 4294967297 is 2^32 + 1 and would become 1
  // if cut to 32 bits, and a grey value must lie between 0 and 255. Whole numbers may be written
  // as 64.0, but not as 64.5. The usage text goes to the output, whereas complaints about
  // arguments go to the error stream.
  const struct {
    std::vector<std::string> arguments;
    int status;
    const char *out, *err;
  } cases[] = {
      {{"p", "a", "b"}, 0, "a b 256 0.5 1 0 1 none 150z", ""},
      {{"p", "a", "b", "-s", "64", "-p", "0.25,3", "-I", "-N", "-O", "grey level.img", "-h", "1"},
       0,
       "a b 64 0.25 3 1 0 grey level.img 150z",
       ""},
      {{"p", "a", "b", "-q", "2"}, 0, "a b 256 2 1 0 1 none 150z", ""},
      {{"p", "a", "b", "-g", " 255.0,y,2mm"}, 0, "a b 256 0.5 2 0 1 none 255y", ""},
      {{"p", "a", "b", "-l", "one,two"},
       0,
       "a b 256 0.5 0 0 1 none 150z",
       "option -l: 'one,two' is not a number and counts as 0\n"},
      {{"p", "a", "b", "-l", "0"}, 0, "a b 256 0.5 0 0 1 none 150z", ""},
      // A value after this switch is ignored.
      {{"p", "a", "b", "-H", "1", "-s", "64"}, 0, "a b 64 0.5 1 1 1 none 150z", ""},
      {{"p", "a", "b", "-H", "-s", "64"}, 0, "a b 64 0.5 1 1 1 none 150z", ""},
      {{"p", "a", "b", "-s64", "-H1"}, 0, "a b 64 0.5 1 1 1 none 150z", ""},
      {{"p", "a", "b", "-H"}, 0, "a b 256 0.5 1 1 1 none 150z", ""},
      // The names may begin with a minus, but must not be options.
      {{"p", "-x.img", "-1", "-z", "-I"},
       0,
       "-x.img -1 256 0.5 1 1 1 none 150z",
       "p: invalid option -- 'z'\noption -z is ignored\n"},
      {{"p", "a", "-s", "64"}, 1, "", "a name is missing before -s; options follow the names\n"},
      {{"p", "a", "b", "", "-H", "1", "-N", "2", "-s", "64", "c"},
       0,
       "a b 64 0.5 1 1 0 none 150z",
       "surplus argument '2' is ignored\nsurplus argument 'c' is ignored\n"},
      {{"p", "a", "b", "c", "-I"}, 1, "", "'c' is one name too many\n"},
      {{"p", "a"}, 1, "USAGE: program <a> <b>\n", ""},
      {{"p", "a", "b", "-s", "x"}, 1, "", "option -s: 'x' is not a valid value\n"},
      {{"p", "a", "b", "-s", "4294967297"},
       1,
       "",
       "option -s: '4294967297' is not a valid value\n"},
      {{"p", "a", "b", "-s", "0"}, 1, "", "option -s: '0' is not a valid value\n"},
      {{"p", "a", "b", "-s", "64.0"}, 0, "a b 64 0.5 1 0 1 none 150z", ""},
      {{"p", "a", "b", "-s", "64.5"}, 1, "", "option -s: '64.5' is not a valid value\n"},
      {{"p", "a", "b", "-s", "64,32"},
       0,
       "a b 64 0.5 1 0 1 none 150z",
       "option -s: ',32' at the end of '64,32' is ignored\n"},
      {{"p", "a", "b", "-f", "0,5"}, 1, "", "option -f: '0,5' is not a valid value\n"},
      {{"p", "a", "b", "-p", "nan,2"}, 1, "", "option -p: 'nan,2' is not a valid value\n"},
      {{"p", "a", "b", "-p", "0.25"}, 1, "", "option -p: '0.25' is not a valid value\n"},
      {{"p", "a", "b", "-g", "256,y,2"}, 1, "", "option -g: '256,y,2' is not a valid value\n"},
      {{"p", "a", "b", "-g", "-1,y,2"}, 1, "", "option -g: '-1,y,2' is not a valid value\n"},
      {{"p", "a", "b", "-q", "2,4294967297"},
       1,
       "",
       "option -q: '2,4294967297' is not a valid value\n"},
  };
  for (const auto &c : cases) {
    const Outcome outcome = parse(c.arguments);
    EXPECT_EQ(outcome.status, c.status);
    EXPECT_EQ(outcome.out, c.out);
    EXPECT_EQ(outcome.err, c.err);
  }
}

TEST(CommandLine, RefusesSizesAndRatesThatAreNotAboveZero) {
  // Several values can be checked in one call, and a single bad one is enough to end the program.
  EXPECT_EQ(runHere([] { requirePositive('r', 0.1f, 3); }).status, 0);
  const Outcome outcome = runHere([] { requirePositive('r', 0.1f, -3); });
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(outcome.err, "option -r: must be greater than 0, not -3\n");
  // NaN is neither above nor below 0, so a check that only looks for values of 0 or less would let
  // it pass.
  EXPECT_EQ(runHere([] { requirePositive('r', std::nanf("")); }).status, 1);
}
