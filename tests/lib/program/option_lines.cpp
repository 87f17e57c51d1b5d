/*
 * Checks that one table of options serves two purposes: it produces the usage text when the names
 * are missing, and it fills the variables otherwise. The defaults in the text are the values that
 * the variables hold at the time of the call.
 */
#include "lib/program/option_lines.h"

#include "tests/support/support.h"

TEST(OptionLines, ShowTypesAndDefaultsOfTheSettings) {
  const auto start = [](std::vector<std::string> arguments) {
    return runHere([&] {
      std::vector<char *> argv;
      for (std::string &argument : arguments) argv.push_back(argument.data());
      float factor = 0.025f;
      int times = 1, side = 256;
      // The mask starts empty, so its line in the usage text shows no default.
      std::string folder = "./", mask;
      bool quick = false, checked = false;
      readOptionLines(int(argv.size()), argv.data(), 1, "<in>",
                      {{'p', "strength and number of passes", &factor, &times},
                       {'X', "width of the slices", &side, [&] { checked = true; }},
                       {'D', "folder", &folder},
                       {'M', "mask", &mask},
                       {'q', "save time", &quick},
                       Option('a', &factor),
                       ignoredOption('t', false)});
      // Folder and mask are printed without a space, which gives ./m below. The last number shows
      // whether the function attached to -X has run.
      printf("%g %d %d %s%s %d %d", factor, times, side, folder.c_str(), mask.c_str(), quick,
             checked);
    });
  };
  // Only the last part of the program's path is shown. Options without a description are gathered
  // in the final line.
  EXPECT_EQ(start({"bin/smooth"}).out,
            "USAGE: smooth <in>\n"
            "\t -p <float,int>         : strength and number of passes; default: 0.025,1\n"
            "\t -X <int>               : width of the slices; default: 256\n"
            "\t -D <string>            : folder; default: ./\n"
            "\t -M <string>            : mask\n"
            "\t -q                     : save time\n"
            "\tAccepted but ignored: -a <any> -t\n");
  EXPECT_EQ(start({"smooth", "in", "-p", "0.5,2", "-X", "64", "-M", "m", "-q", "-t"}).out,
            "0.5 2 64 ./m 1 1");
}
