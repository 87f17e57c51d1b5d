/*
 * Checks how the command-line tools react to bad or unusual arguments. The first test takes each
 * program through a series of refusals in one folder: a name too few, a missing input, a short
 * input and then bad option values. The second runs a program with and without extra options and
 * demands equal files. The third covers cases that do not fit the tables, such as missing samples.
 * The steps of the first test build on each other, because the input file changes between them.
 */
#include "tests/support/support.h"

// Too few names, a missing input, an input shorter than one slice and invalid options must lead to
// a message or the usage text, status 1 and no output file.
TEST(SegmentationTools, RefuseUnusableArguments) {
  using Options = std::vector<std::string>;
  const struct {
    std::string program;
    std::vector<std::string> names;  // inputs are called "in", results "out"
    std::vector<Options> options;    // each must be refused
  } programs[] = {
      {"binary-morph-suite",
       {"in", "out"},
       {{"-t", "6"}, {"-t", "-1"}, {"-v", "0"}, {"-l", "2", "-t", "3"}}},
      {"biopsy-plan-greedy", {"in"}, {{"-K", "-1"}, {"-M", "0"}}},
      {"biopsy-plan-packed", {"in"}, {{"-K", "-1"}, {"-M", "0"}}},
      {"biopsy-track-raster", {"in", "out"}, {{"-d", "0,1,1"}}},
      {"brain-mask-cleanup", {"in", "out"}, {{"-n", "0"}, {"-C", "-3"}}},
      {"edge-flow-field", {"in", "out"}, {{"-s", "0"}}},
      {"elderly-mask-cleanup", {"in", "out"}, {{"-n", "0"}}},
      {"foreground-region-mask", {"in", "out"}, {{"-n", "0"}}},
      {"label-overlap-score", {"in", "in"}, {}},
      {"label-refine-tissue", {"in", "in", "out"}, {}},
      {"lesion-trend-detect", {"in"}, {{"-f", "3"}}},
      {"mask-gap-seal", {"in", "out"}, {{"-n", "0"}, {"-T", "-1"}}},
      {"mask-majority-smooth", {"in", "out"}, {{"-s", "-1"}, {"-s", "50000"}, {"-c", "2"}}},
      {"mask-rim-extract", {"in", "out"}, {}},
      {"mask-spur-trim", {"in", "out"}, {{"-n", "0"}}},
      {"seed-fill-volume", {"in", "out"}, {{"-n", "-1"}}},
      {"shared-support-count", {"in", "in", "out"}, {}},
      {"tissue-mean-image", {"in", "in", "out"}, {{"-z", "0"}, {"-z", "1,-1"}}},
      {"tissue-timecourse-map", {"in"}, {{"-t", "0"}}},
  };
  for (const auto &p : programs) {
    WorkingFolder folder;
    expectRefusal(p.program, {p.names.begin(), p.names.end() - 1}, true);
    Options arguments = p.names;
    // This program also needs -t, so the names alone must give the usage text. The options of a
    // case come after this -t 1, and a second -t among them has to win.
    if (p.program == "binary-morph-suite") {
      expectRefusal(p.program, arguments, true);
      arguments = with(arguments, {"-t", "1"});
    }
    expectRefusal(p.program, arguments);
    writeText("in", "no slice");
    // The timecourse program gets "in" as its only name, and its data is read from numbered files
    // such as in.1.
    writeText("in.1", "no slice");
    if (p.program != "label-overlap-score") expectRefusal(p.program, arguments);
    // These 131072 bytes are two full slices of 256 x 256, so from here on only the option can be
    // the reason for a refusal. The file in.1 remains too short, yet the message for -t 0 must
    // name the option.
    writeText("in", std::string(1 << 17, '\1'));
    for (const Options &options : p.options) {
      expectRefusal(p.program, with(arguments, options));
      // The first element of a case must be the option at fault. In {"-l", "2", "-t", "3"} the
      // message has to name -l, and -t 3 only selects an operation that uses it.
      EXPECT_NE(run(p.program, with(arguments, options)).err.find("option " + options[0]),
                std::string::npos)
          << p.program;
    }
  }
}

// Scripts may give options that have no effect in this run. Their values must not be refused.
TEST(SegmentationTools, AcceptAnyValueForUnusedOptions) {
  // The values in more are appended to the arguments. Where both contain the same option, as with
  // -C 1000 and -C 2147483647, the later one counts and must lead to the same files.
  const struct {
    std::string program;
    std::vector<std::string> arguments, more;
  } cases[] = {
      {"binary-morph-suite", {"in", "out", "-t", "0"}, {"-m", "0"}},
      {"binary-morph-suite", {"in", "out", "-t", "2"}, {"-v", "0"}},
      {"brain-mask-cleanup", {"in", "out", "-C", "1000"}, {"-C", "2147483647"}},
      {"edge-flow-field", {"in", "out", "-r", "1", "-i", "0"}, {"-s", "0", "-i", "-1"}},
      {"mask-spur-trim", {"in", "out"}, {"-T", "-1"}},
      {"mask-spur-trim", {"in", "out"}, {"-T", "2147483647"}},
      {"tissue-timecourse-map", {"in", "-t", "1"}, {"-p", "12"}},
  };
  for (const auto &c : cases) {
    const auto result = [&](const std::vector<std::string> &arguments) {
      WorkingFolder folder;
      for (const char *name : {"in", "in.1"}) writeText(name, std::string(1 << 17, '\xff'));
      // The stored field has 12 bytes, three floats, for each of the 131072 voxels. The case with
      // -r 1 starts from it, which is why its -s has no effect.
      writeText("force.vector.result", std::string(12 << 17, '\0'));
      const Outcome outcome = run(c.program, arguments);
      EXPECT_EQ(outcome.status, 0) << outcome.err;
      return folderContents();
    };
    EXPECT_TRUE(result(c.arguments) == result(with(c.arguments, c.more))) << c.program;
  }
}

TEST(SegmentationTools, RefuseMissingNamesAndSamples) {
  WorkingFolder folder;
  expectRefusal("mask-rim-extract", {"in", "out", "more"}, true);
  // A full slice is long enough as input, but it holds only zeros and the folder has no samples.
  writeText("atlas", std::string(65536, '\0'));
  expectRefusal("biopsy-plan-greedy", {"atlas"});
  expectRefusal("biopsy-plan-loo", {});
  expectRefusal("biopsy-plan-loo", {"-M", "0"});
  expectRefusal("biopsy-plan-holdout", {"-K", "0"});
  expectRefusal("biopsy-plan-holdout", {"-h"}, true);
  expectRefusal("label-volume-survey", {}, true);
  expectRefusal("label-volume-survey", {"absent"});
}
