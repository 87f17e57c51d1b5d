/*
 * Checks that the volume programs turn down bad input in a controlled way. The first test takes
 * every program in its table through three refusals: too few names, an input that does not exist
 * and a size of 0. The others use numbers that overflow or reach the limits of their type, and an
 * output that cannot be printed. The tables hold the arguments, and loops pass them to
 * expectRefusal or run, so a new program or number needs just one more entry.
 */
#include "tests/support/support.h"

// Too few file names, a missing input and a size of 0 must give a message, status 1 and no output
// file.
TEST(VolumeTools, RejectMissingFilesAndSizesOfZero) {
  const struct {
    std::string program;
    std::vector<std::string> names;     // input and output files
    std::vector<std::string> zeroSize;  // empty if the program has no size option
  } programs[] = {
      {"analyze-header-dump", {"in"}, {}},
      {"batch-16to8", {"i", ".img"}, {"-v", "0"}},
      {"batch-real-8bit", {"i", ".img"}, {"-v", "0,1"}},
      {"box-cut-byte", {"in", "out"}, {"-d", "0,1"}},
      {"box-cut-float", {"in", "out"}, {"-D", "1,0,1"}},
      {"box-cut-int", {"in", "out"}, {"-d", "1,0"}},
      {"box-cut-short", {"in", "out"}, {"-D", "1,1,-1"}},
      {"byte-order-flip", {"in", "out", "4"}, {}},
      {"deviation-rgb-split", {"in", "out"}, {}},
      {"edge-layer-merge", {"in", "in", "out"}, {"-s", "0"}},
      {"frame-interleave", {"in", "out"}, {"-d", "1,1,0"}},
      {"frame-stack-builder", {"in", "out"}, {"-s", "0,50"}},
      {"grid-rescale-byte", {"in", "out"}, {"-d", "0,1"}},
      {"grid-rescale-float", {"in", "out"}, {"-D", "0"}},
      {"header-16to8-cast", {"in", "out"}, {"-x", "0"}},
      {"intensity-cooccurrence", {"in", "in", "out"}, {"-x", "0"}},
      {"intensity-profile-align", {"in", "in", "out"}, {"-a", "0,1"}},
      {"lesion-image-synth", {"in", "out"}, {"-d", "1,0"}},
      {"occupied-extent-block", {"in", "out"}, {"-v", "0"}},
      {"oriented-filter-edges", {"in", "out"}, {"-S", "0,1"}},
      {"scaled-8bit-export", {"in", "out"}, {"-d", "0,0"}},
      {"sixteen-to-eight", {"in", "out"}, {"-d", "0,0"}},
      {"slab-range-extract", {"in", "out"}, {"-v", "0"}},
      {"slice-rank-filter", {"in", "out"}, {"-x", "0"}},
      {"slice-shift-match", {"in", "in", "in", "out", "out"}, {}},
      {"slice-stack-8bit", {"i", ".img"}, {"-v", "0"}},
      {"slice-upscale-iter", {"in", "out"}, {"-s", "0", "-x", "1"}},
      {"stack-mean-rescale", {"in", "out"}, {"-z", "0"}},
      {"stroke-value-swap", {"in", "out"}, {"-x", "0"}},
      {"tensor-region-clear", {"in", "in", "out"}, {"-s", "0"}},
      {"tissue-image-synth", {"in", "out"}, {"-d", "1,0"}},
      {"ushort-stats-plot", {"in"}, {"-S", "-x", "0"}},
      {"value-span-probe", {"in"}, {"-d", "1,0,1"}},
      {"volume-difference", {"in", "in", "out"}, {}},
      {"volume-juxtapose", {"in", "in", "out"}, {"-s", "0"}},
      {"volume-label-blank", {"in", "in", "out"}, {"-s", "0"}},
      {"volume-overlay-pair", {"in", "in", "out"}, {"-s", "0"}},
      {"volume-slicer-views", {"in"}, {"-v", "x", "-s", "0,1"}},
  };
  // The order of the steps matters: the input files may not exist until the second refusal has
  // been checked. A new folder for each program keeps the files of the one before from getting in
  // the way.
  for (const auto &p : programs) {
    WorkingFolder folder;
    // Leaving out the last name makes the list one too short. For a program with a single name,
    // nothing is left.
    expectRefusal(p.program, {p.names.begin(), p.names.end() - 1}, true);

    std::vector<std::string> arguments = p.names;
    // This program gets sizes above 0 here, so that the input that does not exist is what remains
    // to be refused.
    if (p.program == "slice-upscale-iter") arguments = {"in", "out", "-s", "2", "-x", "8"};
    expectRefusal(p.program, arguments);

    // The other names serve programs that add a number to the name they are given, such as "i" and
    // ".img", or "in" for frame-stack-builder. With 131072 bytes in each file, the size of 0 is
    // the fault to be found.
    for (const char *name : {"in", "in1", "i0.img", "i00.img"})
      writeText(name, std::string(1 << 17, '\1'));
    if (p.zeroSize.empty()) continue;
    expectRefusal(p.program, with(p.names, p.zeroSize));
  }
}

// 2^32 + 1 would become 1 if only its low 32 bits were used.
TEST(VolumeTools, RejectNumbersThatWouldWrapAround) {
  WorkingFolder folder;
  writeText("in", std::string(1 << 16, '\1'));
  // After wrapping, these would be ordinary requests, for example a box of 1 x 10 x 10, and the
  // program would run as if nothing were wrong.
  const struct {
    std::string program;
    std::vector<std::string> arguments;
  } cases[] = {
      {"box-cut-byte", {"in", "out", "-D", "4294967297,10,10"}},
      {"oriented-filter-edges", {"in", "out", "-S", "256,256", "-M", "1,4294967297"}},
      {"volume-calc-byte", {"in", "in", "out", "-z", "1", "-D", "4294967297"}},
      {"volume-calc-byte", {"in", "in", "out", "-z", "1", "-p", "4294967297,1"}},
      {"volume-multitool", {"in", "out", "-t", "4294967297"}},
      {"volume-multitool", {"in", "out", "-C", "4294967297,4,1"}},
  };
  for (const auto &c : cases) expectRefusal(c.program, c.arguments);
}

// Extreme numbers must not cause a crash or an endless run.
TEST(VolumeTools, CopeWithExtremeNumbers) {
  WorkingFolder folder;
  // 4096 bytes are one slice of 64 x 64 or 16 slices of 16 x 16, the sizes used below.
  writeText("in", std::string(1 << 12, '\1'));
  const struct {
    std::string program;
    std::vector<std::string> arguments;
    // Some extreme values are accepted and others refused. The sizes 2^21 * 2^21 * 2^22 multiply
    // to 2^64, which is 0 in 64 bits, and the range from -2^31 to 2^31 - 1 has 2^32 slices, which
    // is 0 in 32 bits. Neither may pass as a small volume.
    int status;
  } cases[] = {
      {"batch-16to8", {"i", ".img", "-v", "16", "-s", "2147483647"}, 1},
      {"oriented-filter-edges",
       {"in", "out", "-S", "64,64", "-C", "4,1e-30", "-M", "2,2147483647"},
       0},
      {"slab-phantom-maker", {"out", "-a", "-2147483648"}, 0},
      {"slab-range-extract", {"in", "out", "-v", "16", "-c", "-2147483648,2147483647"}, 1},
      {"volume-calc-byte",
       {"in", "in", "out", "-x", "2097152", "-y", "2097152", "-z", "4194304"},
       255},
      {"volume-juxtapose", {"in", "in", "out", "-s", "16", "-w", "2147483647"}, 0},
      {"volume-multitool", {"in", "out", "-x", "16", "-E", "2147483647"}, 0},
  };
  for (const auto &c : cases) {
    const Outcome outcome = run(c.program, c.arguments);
    EXPECT_EQ(outcome.status, c.status) << c.program << ": " << outcome.err;
    // A message must come with each failure and with no success.
    EXPECT_EQ(outcome.err.empty(), c.status == 0) << c.program << ": " << outcome.err;
  }
}

TEST(VolumeTools, FailIfTheResultCannotBePrinted) {
  WorkingFolder folder;
  // Eight bytes fill the 2 x 2 x 2 volume exactly, so the input itself gives no reason to fail.
  writeText("in", "12345678");
  expectCheckedOutput("value-span-probe", {"in", "-d", "2,2,2", "-t", "0"});
}
