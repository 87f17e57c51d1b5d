/*
 * Tests programs that make or filter volumes, and one that lists subjects by their image files.
 * Each test writes a small input, runs a program and checks single voxels, whole volumes or
 * printed text against values worked out by hand or by a plain reimplementation. Volumes are flat
 * arrays ordered by slice, row and column, so voxel (k, i, j) is at (k * rows + i) * columns + j.
 */
#include <algorithm>
#include <cmath>
#include <filesystem>

#include "tests/support/support.h"

namespace {

using Bytes = std::vector<unsigned char>;

// Slices of 8 rows and 9 columns, and a small central box.
const std::vector<std::string> names = {"in", "out", "-d", "8,9", "-r", "1"};
// No shading, no noise and no partial volume.
const std::vector<std::string> plain = {"-A", "0", "-B", "0", "-C", "0",
                                        "-s", "0", "-a", "0", "-b", "0"};

}  // namespace

TEST(ImageSynth, IntensitiesDependOnClassAndBox) {
  WorkingFolder folder;
  // Expected intensities of each label inside and outside the central box, first in
  // lesion-image-synth, then in tissue-image-synth.
  const struct {
    int label;
    std::vector<std::string> options;
    int inLesion, outLesion, inTissue, outTissue;
  } cases[] = {{50, {}, 35, 35, 35, 35},      {150, {}, 97, 89, 95, 89},
               {250, {}, 102, 111, 104, 111}, {200, {}, 116, 180, 200, 200},
               {77, {}, 77, 77, 77, 77},      {250, {"-w", "300"}, 62, 44, 57, 44}};
  for (const auto &c : cases) {
    // Seven slices put the centre at slice 3, row 4 and column 4. Every voxel has the same label,
    // so differences in the output come from the box and the border alone.
    writeFile("in", Bytes(8 * 9 * 7, c.label));
    for (bool lesion : {true, false}) {
      const Outcome outcome = run(lesion ? "lesion-image-synth" : "tissue-image-synth",
                                  with(with(names, plain), c.options));
      EXPECT_EQ(outcome.status, 0);
      // The warning about -w must open the error text, and must be absent without that option. The
      // expected intensity outside the box is then 300 - 256 = 44.
      EXPECT_EQ(outcome.err.find("option -w: 300 "), c.options.empty() ? std::string::npos : 0);
      EXPECT_EQ(outcome.out.find("LESION") != std::string::npos, lesion);
      // 77 is not a default label of either program, and 200 is one for lesion-image-synth but not
      // for tissue-image-synth. Voxels without a listed label keep their value, which is why the
      // table expects 77 and 200 unchanged.
      EXPECT_EQ(outcome.err == "in: no voxel has one of the labels of -i\n",
                c.label == 77 || (c.label == 200 && !lesion));
      const Bytes out = readFile<unsigned char>("out");
      const auto expectAt = [&](int slice, int row, int column, int value) {
        EXPECT_EQ(out[(slice * 8 + row) * 9 + column], value)
            << c.label << " at " << slice << "," << row << "," << column;
      };
      // The box reaches one row and one column to each side of the centre, but lies within one
      // slice.
      for (int step : {-1, 0, 1}) {
        expectAt(3, 4 + step, 4, lesion ? c.inLesion : c.inTissue);
        expectAt(3, 4, 4 + step, lesion ? c.inLesion : c.inTissue);
      }
      // One slice further, or two rows or columns further, is already outside the box.
      for (int step : {-1, 1}) {
        expectAt(3 + step, 4, 4, lesion ? c.outLesion : c.outTissue);
        expectAt(3, 4 + 2 * step, 4, lesion ? c.outLesion : c.outTissue);
        expectAt(3, 4, 4 + 2 * step, lesion ? c.outLesion : c.outTissue);
      }
      // The first slice, the last row and the last column are 0 in the output, although the input
      // has the label there too.
      EXPECT_EQ(out[(0 * 8 + 4) * 9 + 4], 0);
      EXPECT_EQ(out[(3 * 8 + 7) * 9 + 4], 0);
      EXPECT_EQ(out[(3 * 8 + 4) * 9 + 8], 0);
    }
  }
  EXPECT_EQ(run("tissue-image-synth", with(names, {"-l", "9"})).status, 1);
}

TEST(ImageSynth, ShadingIsARampAroundTheClassIntensity) {
  WorkingFolder folder;
  writeFile("in", Bytes(8 * 9 * 7, 50));
  EXPECT_EQ(
      run("tissue-image-synth", with(with(names, plain), {"-A", "2", "-B", "1", "-C", "5"})).status,
      0);
  // A step between slices counts 1.6 times as much as one within a slice, so -C 5 adds 8 per
  // slice. At slice, row and column 1 this gives 35 - 5 - 3 - 16 = 11. The samples avoid the
  // outermost voxels, which are 0.
  const Bytes out = readFile<unsigned char>("out");
  // 35 + 2 (row - 3.5) + (column - 4) + 8 (slice - 3)
  for (int k : {1, 5})
    for (int i : {1, 6})
      for (int j : {1, 7})
        EXPECT_EQ(out[(k * 8 + i) * 9 + j], 35 + 2 * i - 7 + j - 4 + 8 * (k - 3));

  // In single precision, the sum of a very steep ramp is as inaccurate as that of a very large
  // volume. The centre must still keep its intensity.
  writeFile("in", Bytes(33 * 31 * 9, 50));
  // Sizes of 33, 31 and 9 are odd, so each ramp is exactly 0 at the voxel (4, 16, 15), and any
  // error in the computed centre would be multiplied by 1e5.
  for (const std::string axis : {"-A", "-B", "-C"}) {
    const auto arguments = with(with(names, plain), {"-d", "33,31", axis, "1e5"});
    EXPECT_EQ(run("tissue-image-synth", arguments).status, 0);
    EXPECT_EQ(readFile<unsigned char>("out")[(4 * 33 + 16) * 31 + 15], 35) << axis;
  }
}

TEST(ImageSynth, NoiseHasTheRightDeviationAndIsReproducible) {
  WorkingFolder folder;
  const int side = 32, slices = 32;
  writeFile("in", Bytes(side * side * slices, 77));
  const auto arguments = with(with(names, plain), {"-d", "32,32", "-s", "6"});
  EXPECT_EQ(run("tissue-image-synth", arguments).status, 0);
  const Bytes first = readFile<unsigned char>("out");
  EXPECT_EQ(run("tissue-image-synth", arguments).status, 0);
  // Equal arguments must give equal bytes, so the noise may not depend on the time or on an
  // earlier run.
  EXPECT_EQ(readFile<unsigned char>("out"), first);

  // Each voxel gets its own noise and half the noise of its six neighbours, so the standard
  // deviation grows by a factor of sqrt(1 + 6 / 4). Each of the seven additions cuts off half an
  // intensity level on average.
  double sum = 0, squares = 0;
  int count = 0;
  // Leaves out two layers at each face, because voxels there are 0 or lack full neighbours. 28 *
  // 28 * 28 = 21952 voxels remain.
  for (int k = 2; k < slices - 2; k++)
    for (int i = 2; i < side - 2; i++)
      for (int j = 2; j < side - 2; j++, count++) {
        const double voxel = first[(k * side + i) * side + j];
        sum += voxel;
        squares += voxel * voxel;
      }
  const double mean = sum / count;
  // The label 77 is kept as the intensity, and seven cuts of 0.5 lower the mean to 73.5. The
  // expected deviation is 6 * 1.58 = 9.49.
  EXPECT_NEAR(mean, 77 - 3.5, 0.3);
  EXPECT_NEAR(std::sqrt(squares / count - mean * mean), 6 * std::sqrt(2.5), 0.2);
}

TEST(ImageSynth, PartialVolumeAveragesNeighbours) {
  WorkingFolder folder;
  Bytes volume(5 * 5 * 5);
  volume[62] = 200;  // the centre; its value is not a label
  writeFile("in", volume);
  // The labels are listed so that 200 is not among them. A voxel weighs 1, its two neighbours in
  // other slices 0.5 each and the four in its slice 0.25 each, so the weights add up to 1 + 1 + 1
  // = 3. Results are truncated: 66.7 becomes 66. Diagonal neighbours get nothing.
  EXPECT_EQ(run("lesion-image-synth", {"in", "out", "-d", "5,5", "-i", "1,2,3,4", "-A", "0", "-B",
                                       "0", "-C", "0", "-s", "0", "-a", "0.5", "-b", "0.25"})
                .status,
            0);
  const Bytes out = readFile<unsigned char>("out");
  EXPECT_EQ(out[62], 66);       // 200 / 3
  EXPECT_EQ(out[62 + 25], 33);  // 100 / 3
  EXPECT_EQ(out[62 + 5], 16);   // 50 / 3
  EXPECT_EQ(out[62 + 6], 0);
}

TEST(Phantom, HasThreeTubes) {
  WorkingFolder folder;
  auto voxel = [](const Bytes &v, int k, int i, int j) { return v[(k * 256 + i) * 256 + j]; };

  const Outcome outcome = run("slab-phantom-maker", {"out"});
  EXPECT_EQ(outcome.out, "thick=40\nangle=30\n");
  Bytes volume = readFile<unsigned char>("out");
  ASSERT_EQ(volume.size(), 128u * 256 * 256);
  EXPECT_EQ(voxel(volume, 64, 128 + 75, 128), 255);  // the lower tube ends after 60 + 20 voxels
  EXPECT_EQ(voxel(volume, 64, 128 + 80, 128), 0);    //
  // The point 26 rows up and 45 columns across is 52 voxels from the centre at almost exactly 30
  // degrees, so it lies on the axis of a tube. The point 45 rows straight up is 39 voxels from
  // both axes, more than the radius of 20.
  EXPECT_EQ(voxel(volume, 64, 128 - 26, 128 + 45), 255);  // the upper tubes, at 30 degrees
  EXPECT_EQ(voxel(volume, 64, 128 - 26, 128 - 45), 255);  //
  EXPECT_EQ(voxel(volume, 64, 128 - 45, 128), 0);         //
  EXPECT_EQ(voxel(volume, 84, 128 + 30, 128), 255);
  EXPECT_EQ(voxel(volume, 85, 128 + 30, 128), 0);

  // At 90 degrees the two upper tubes coincide. At this thickness a tube is one voxel wide, which
  // leaves rows 69 to 127 above the centre and 129 to 187 below it.
  EXPECT_EQ(run("slab-phantom-maker", {"out", "-t", "0.9", "-a", "90"}).status, 0);
  volume = readFile<unsigned char>("out");
  int count = 0;
  for (unsigned char v : volume) count += v == 255;
  EXPECT_EQ(count, 2 * 59);  // a vertical line without the centre itself
  EXPECT_EQ(voxel(volume, 64, 128 - 59, 128), 255);
  run("slab-phantom-maker", {"out", "-t", "0", "-a", "0"});
  volume = readFile<unsigned char>("out");
  EXPECT_EQ(voxel(volume, 64, 128, 128 - 59), 255);
  EXPECT_EQ(voxel(volume, 64, 128, 128 + 59), 255);

  // A thickness of 128 is accepted and gives an empty volume, while a negative one fails before a
  // file is made.
  EXPECT_EQ(run("slab-phantom-maker", {"out", "-t", "128"}).status, 0);
  EXPECT_EQ(readFile<unsigned char>("out"), Bytes(128 * 256 * 256));
  EXPECT_EQ(run("slab-phantom-maker", {"out2", "-t", "-2"}).status, 1);
  EXPECT_FALSE(exists("out2"));
}

TEST(RankFilter, ReturnsTheMedianOfEachWindow) {
  WorkingFolder folder;
  const int X = 9, Y = 11, Z = 9;
  srand(1);
  // About a third of the voxels are 9, so windows contain many equal values. The fixed seed makes
  // the volume repeatable.
  const Bytes volume = makeVolume<unsigned char>(
      X, Y, Z, [](int, int, int) { return rand() % 3 ? rand() % 256 : 9; });
  writeFile("in", volume);
  for (int w : {0, 1, 2, 4, 5}) {
    const Outcome outcome =
        run("slice-rank-filter", {"in", "out", "-x", "9", "-y", "11", "-w", std::to_string(w)});
    // One dot is printed per slice that has a full window. For w = 4 that is 9 - 8 = 1 slice, and
    // for w = 5 none, where max avoids a negative length.
    EXPECT_EQ(outcome.out, std::string(std::max(0, Z - 2 * w), '.'));
    EXPECT_EQ(outcome.err.empty(), w < 5) << outcome.err;  // a warning about an empty result
    const Bytes expected = makeVolume<unsigned char>(X, Y, Z, [&](int k, int i, int j) -> int {
      if (k < w || k >= Z - w || i < w || i >= X - w || j < w || j >= Y - w) return 0;
      Bytes window;
      for (int dk = -w; dk <= w; dk++)
        for (int di = -w; di <= w; di++)
          for (int dj = -w; dj <= w; dj++)
            window.push_back(volume[((k + dk) * X + i + di) * Y + j + dj]);
      std::sort(window.begin(), window.end());
      // A window has (2w + 1)^3 voxels, an odd number, so the median is a single element: index 13
      // of 27 for w = 1.
      return window[window.size() / 2];
    });
    EXPECT_EQ(readFile<unsigned char>("out"), expected) << w;
  }
  EXPECT_EQ(run("slice-rank-filter", {"none", "out"}).out, "Error: Cannot open filenone\n");
}

TEST(VisitPaths, ListsSubjectsWithAnImage) {
  WorkingFolder folder;
  auto addImage = [](const std::string &subject, const std::string &visit, const char *ending) {
    const std::string code = subject + "0" + visit, path = "year" + visit + "/" + code + "/MRI/";
    std::filesystem::create_directories(path);
    writeText(path + code + "_acpc.img" + ending, "");
  };
  addImage("ZB", "1", "");
  addImage("AB", "3", ".Z");
  addImage("AB", "1", "");
  addImage("CD", "12", ".Z");
  addImage("EF", "2", ".gz");
  // The number given with -y is an exclusive limit: 3 covers visits 1 and 2, so AB is found
  // through visit 1, and CD with visit 12 needs 13. Subjects are sorted and listed once even with
  // several images. EF is absent because its ending is .gz.
  const struct {
    const char *years, *subjects;
  } cases[] = {{"13", "AB\nCD\nZB\n"}, {"3", "AB\nZB\n"}, {"1", ""}, {"0", ""}};
  for (const auto &c : cases)
    EXPECT_EQ(run("visit-path-list", {"-d", ".", "-y", c.years}).out,
              std::string("Dir=.\ntotalYear=") + c.years + "\n" + c.subjects);
  EXPECT_EQ(run("visit-path-list", {"-d", "nowhere"}).err,
            "nowhere: no subject has an image in this folder\n");
  EXPECT_EQ(run("visit-path-list", {"-d", "."}).err, "");
}
