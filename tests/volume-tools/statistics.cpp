#include "tests/support/support.h"

namespace {

using Words = std::vector<unsigned short>;
using Bytes = std::vector<unsigned char>;

// A second build of the program, which calls a stand-in for gnuplot. The stand-in copies its
// commands and the histogram file into "plot", and fails if there is a file "refuse".
const std::string plotting = "../tests/ushort-stats-plot-with-stand-in";

// Puts the input name and the slice size of 2 x 2 before the options, so a case lists just what
// differs. A file of n voxels then holds n / 4 slices.
Outcome statistics(std::vector<std::string> options,
                   const std::string &program = "ushort-stats-plot") {
  options.insert(options.begin(), {"in", "-x", "2", "-y", "2"});
  return run(program, options, "\n");
}

}  // namespace

TEST(UshortStats, CountsSumsAndLabels) {
  WorkingFolder folder;
  // Ten voxels are two whole slices and two left-over voxels, 1 and 2. The sum leaves those out: 9
  // + 9 + 65535 + 65535 + 7 + 7 = 131102. With -z 1 the last four voxels are summed instead: 7 + 0
  // + 1 + 2 = 10.
  writeFile<unsigned short>("in", {9, 9, 65535, 0, 65535, 7, 7, 0, 1, 2});
  const struct {
    std::vector<std::string> options;
    const char *out;
  } cases[] = {
      {{"-S"}, "6\n"},
      {{"-s"}, "131102\n"},
      {{"-v", "-s"}, "sum of nonZero Vols intensity is 131102\n"},
      {{"-s", "-z", "1"}, "10\n"},  // reads the end of the file
      {{"-l", "7,0,65535"}, "2.6 0.0 2.6 \n"},
      {{"-v", "-V", "1,2,3", "-l", "9"},
       "resolution (3.000000,2.000000,1.000000)\nlabels you want to pick is 9\n12.0 \n"},
      {{}, ""},
  };
  for (const auto &c : cases) {
    const Outcome outcome = statistics(c.options);
    EXPECT_EQ(outcome.status, 0);
    EXPECT_EQ(outcome.out, c.out);
  }
  EXPECT_EQ(statistics({"-S", "-z", "3"}).err, "in: the file is shorter than 2 x 2 x 3 voxels\n");
  EXPECT_EQ(statistics({"-q"}).out.substr(0, 25), "USAGE: ushort-stats-plot ");

  // The sum needs more than 32 bits, and the volume more than single precision.
  writeFile("in", Words(1 << 17, 65535));
  EXPECT_EQ(statistics({"-s"}).out, "8589803520\n");
  EXPECT_EQ(statistics({"-l", "65535"}).out, "172800.0 \n");
}

TEST(UshortStats, PercentileHistogramAndBytes) {
  WorkingFolder folder;
  Words volume = {0, 0, 0, 100};
  volume.insert(volume.end(), 100, 20);
  volume.insert(volume.end(), 200, 50);
  writeFile("in", volume);
  // The first number of -h is a percentile of the 301 voxels above 0, the second a lower bound.
  // 99% of 301 is 297.99, which the running count reaches at 50 (100 + 200 voxels). The file lists
  // the values strictly between the bound and that value. In the bytes, 1.2 times the value
  // becomes 255, so 20 gives 20 * 255 / 60 = 85, and values below the bound become 0.
  const struct {
    const char *histogram, *value, *file;
    Bytes bytes;  // expected output for the values 0, 100 and 20
  } cases[] = {
      {"99,0", "50", "0 0\n20 100\n", {0, 255, 85}},
      {"100,0", "100", "0 0\n20 100\n50 200\n", {0, 212, 42}},
      {"60", "50", "0 0\n20 100\n", {0, 255, 85}},
      {"60,20", "50", "0 0\n", {0, 255, 85}},
      {"60,21", "50", "0 0\n", {0, 255, 0}},
      {"101,0", "0", "0 0\n", {0, 255, 255}},
  };
  for (const auto &c : cases) {
    const Outcome outcome = statistics({"-v", "-b", "-h", c.histogram, "-o", "bytes"});
    EXPECT_EQ(outcome.status, 0);
    EXPECT_EQ(outcome.err, "");
    EXPECT_NE(outcome.out.find(std::string("% of the hist is ") + c.value + "\n"),
              std::string::npos)
        << outcome.out;
    EXPECT_EQ(readText("hist.dat"), c.file) << c.histogram;
    const Bytes bytes = readFile<unsigned char>("bytes");
    EXPECT_EQ((Bytes{bytes[0], bytes[3], bytes[4]}), c.bytes) << c.histogram;
  }
}

TEST(UshortStats, DrawsAndPlots) {
  WorkingFolder folder;
  Words volume(130, 5);
  volume.insert(volume.end(), 69, 7);
  volume.push_back(9);
  writeFile("in", volume);
  // The longest bar has 80 - 15 points, so each point stands for 2 voxels.
  const Outcome outcome = statistics({"-h", "100,0"}, plotting);
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  // At 2 voxels per point, 130 voxels need 65 points and 69 need 34.5, drawn as 35. The value 9
  // has no bar, because it is itself the 100% value.
  EXPECT_EQ(outcome.out, "for the below histogram, each point represents 2 points\n    5\33[33m" +
                             std::string(65, '.') + "\33[0m130\n    7\33[33m" +
                             std::string(35, '.') + "\33[0m69\npress any key to quit.....");
  EXPECT_EQ(readText("plot"),
            "set terminal x11;set title 'histgrams of the input image volume'\n\n"
            "set xlabel 'Intensity';set ylabel 'Points'\n\nset autoscale y\n\n"
            "plot 'hist.dat' with impulses,'hist.dat' with lines\n0 0\n5 130\n7 69\n");
  EXPECT_FALSE(exists("hist.dat"));

  // If gnuplot fails, the histogram file is kept.
  writeText("refuse", "");
  const Outcome failed = statistics({"-h", "100,0"}, plotting);
  EXPECT_EQ(failed.status, 1);
  EXPECT_NE(failed.err.find("the histogram is in hist.dat\n"), std::string::npos) << failed.err;
  EXPECT_EQ(readText("hist.dat"), "0 0\n5 130\n7 69\n");
}

TEST(ValueSpan, IsPrintedForBytesAndShorts) {
  WorkingFolder folder;
  writeFile<unsigned short>("in", {1000, 4000, 65535, 1000});
  EXPECT_EQ(run("value-span-probe", {"in", "-d", "2,2,1", "-t", "1"}).out, "1000-65535\n");
  // The file has four voxels but eight are asked for; the absent ones count as 0, which lowers the
  // minimum.
  EXPECT_EQ(run("value-span-probe", {"in", "-d", "2,2,2", "-t", "1"}).out, "0-65535\n");
  // Without -t the same file is read as bytes. The first six are 232, 3, 160, 15, 255 and 255,
  // hence 3-255.
  EXPECT_EQ(run("value-span-probe", {"in", "-d", "1,2,3"}).out, "3-255\n");
  EXPECT_EQ(run("value-span-probe", {"in", "-t", "2"}).status, 1);
}
