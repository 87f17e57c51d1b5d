/*
 * Runs class-share-maps and class-share-plain on small images and checks the maps they write,
 * which hold for each voxel how many of the listed images have a label there. Each test sets up
 * its own working folder, writes images, a list of their names and sometimes a label file, and
 * then starts a program with these relative names. The results come back as map files, printed
 * messages and an exit status. Where no label file is given, the expected labels are 0, 10, 150
 * and 250.
 */
#include <sys/stat.h>

#include <random>
#include <thread>

#include "lib/image/float_image.h"
#include "tests/support/support.h"

namespace {

// Gives the slices a spacing other than 1, so that a test can tell whether a map keeps the spacing
// of its images.
FloatImage<3> makeImage(std::array<int, 3> size) {
  ImageGrid<3> grid;
  grid.size = size;
  grid.spacing = {0.9375, 0.9375, 1.5};
  return FloatImage<3>(grid);
}

}  // namespace

TEST(ClassShare, MapsAreCounts) {
  WorkingFolder folder;
  // The fixed seed gives the same images in every run.
  std::mt19937 generator(3);
  const int labels[] = {0, 10, 150, 250};
  std::vector<float> counts[4];
  std::string list;
  for (int n = 0; n < 5; n++) {
    FloatImage<3> image = makeImage({7, 6, 5});
    // Only the first image makes the vectors grow, filled with 0. For later images the size is
    // already right, so the counts are kept.
    for (auto &count : counts) count.resize(image.voxels.size());
    for (size_t i = 0; i < image.voxels.size(); i++) {
      const int choice = generator() % 4;
      image.voxels[i] = labels[choice];
      counts[choice][i]++;
    }
    // The names are separated by newlines, but none follows the last one, so the list also tests a
    // final line without an end.
    list += (n ? "\n" : "") + ("image" + std::to_string(n)) + ".mha";
    writeFloatImage("image" + std::to_string(n) + ".mha", image);
  }
  writeText("list", list);
  const Outcome outcome = run("class-share-maps", {"3", "list", "."});
  ASSERT_EQ(outcome.status, 0);
  EXPECT_EQ(outcome.err, "");
  // In the order of labels, since counts is indexed by the same choice. Value 0 is expected in the
  // background map.
  const char *const maps[] = {"label_background.hdr", "label_010.hdr", "label_150.hdr",
                              "label_250.hdr"};
  for (int n = 0; n < 4; n++) {
    const auto map = readFloatImage<3>(maps[n]);
    EXPECT_EQ(map.voxels, counts[n]) << maps[n];
    EXPECT_FLOAT_EQ(map.spacing[2], 1.5);
  }
  // This is an Analyze 7.5 header: a NIfTI header would end in "ni1".
  const std::string header = readText(maps[1]);
  // The first four bytes are the header size in little-endian order: 0x5c + 256 = 348. The
  // explicit length 4 is needed because the literal contains zero bytes.
  EXPECT_EQ(header.substr(0, 4), std::string("\x5c\1\0\0", 4));
  EXPECT_NE(header.substr(344, 2), "ni");

  ASSERT_EQ(run("class-share-plain", {"3", "list", "./"}).status, 0);
  const auto plain = readFloatImage<3>("label150.hdr");
  EXPECT_EQ(plain.voxels, counts[2]);
  // Unlike class-share-maps, this program is expected to write spacing 1 instead of the images'
  // 1.5, and no background map.
  EXPECT_EQ(plain.spacing[2], 1);
  EXPECT_FALSE(exists("labelbackground.hdr"));
}

TEST(ClassShare, ValuesNextToALabelCountInProportion) {
  WorkingFolder folder;
  ImageGrid<2> grid;
  grid.size = {4, 1};
  FloatImage<2> image(grid);
  image.voxels = {0, 10, 11, 12.5};
  writeFloatImage("image.mha", image);
  // Listing the image twice doubles each share, so a voxel that equals a label counts 2.
  writeText("list", "image.mha image.mha\n");
  // The leading 3 is the number of labels to read, so the pair "12 twelve" is left over.
  writeText("labels", "3 10 ten 11 eleven\n0 nothing 12 twelve");
  const Outcome outcome = run("class-share-maps", {"2", "list", ".", "labels", "more"});
  EXPECT_EQ(outcome.out.substr(0, 28), "ten:10\neleven:11\nnothing:0\nf");
  EXPECT_EQ(outcome.err.find("surplus argument 'more' is ignored\nlabels: labels used: 3. "), 0u)
      << outcome.err;
  EXPECT_NE(outcome.err.find("\nlist: the maps are wrong"), std::string::npos) << outcome.err;
  // A value at distance 1 from a label still counts, by the ratio of the smaller to the larger or
  // its inverse: 11 gives 2 * 11 / 10 = 2.2 for label 10, and 10 gives 2 * 10 / 11 for label 11.
  // The value 12.5 is too far from both. The background is 2 minus the other maps, so it is
  // negative where they add up to more than 2, as in 2 - 2.2 - 2 = -2.2.
  const std::pair<const char *, std::vector<float>> maps[] = {
      {"label_010.hdr", {0, 2, 2.2f, 0}},
      {"label_011.hdr", {0, 2 * (10 / 11.f), 2, 0}},
      {"label_000.hdr", {2, 0, 0, 0}},
      {"label_background.hdr", {0, 2 - 2 - 2 * (10 / 11.f), 2 - 2.2f - 2, 2}}};
  for (const auto &[name, expected] : maps) {
    const auto map = readFloatImage<2>(name);
    for (int i = 0; i < 4; i++) EXPECT_NEAR(map.voxels[i], expected[i], 1e-6) << name << ' ' << i;
  }
  // The image list serves as a label file here. It does not begin with a number, so no label is
  // read, yet the program succeeds.
  const Outcome none = run("class-share-maps", {"2", "list", ".", "list"});
  EXPECT_EQ(none.status, 0);
  EXPECT_EQ(none.err.find("list: labels used: 0. "), 0u);
  writeText("labels", "1 150 GM");
  EXPECT_EQ(
      run("class-share-maps", {"2", "list", ".", "labels"}).err.find("list: no image contains any"),
      0u);
  // Announces four labels but holds one. The one that could be read is still used.
  writeText("labels", "4 10 GM");
  const Outcome one = run("class-share-plain", {"2", "list", ".", "labels"});
  // The length 56 is that of the expected text, so both must change together.
  EXPECT_EQ(one.out.substr(0, 56), "labels not correctly read, expecting:4 got:1\nGM:10\nfiles");
  EXPECT_EQ(one.err.find("labels: labels used: 1. "), 0u);
}

TEST(ClassShare, ReadsLabelsFromAPipe) {
  WorkingFolder folder;
  writeFloatImage("image.mha", makeImage({3, 3, 3}));
  writeText("list", "image.mha");
  ASSERT_EQ(mkfifo("pipe", 0600), 0);
  // Opening a pipe for writing blocks until a reader opens it, so the writer needs a thread of its
  // own while run starts the program. A pipe also gives its content only once, so the labels
  // cannot be read a second time.
  std::thread writer([] { writeText("pipe", "1 0 nothing"); });
  EXPECT_EQ(run("class-share-maps", {"3", "list", ".", "pipe"}).err, "");
  // A thread must be joined before it is destroyed, or the test program ends. If the program never
  // opened the pipe, this would wait forever.
  writer.join();
}

TEST(ClassShare, RefusesUnusableArguments) {
  WorkingFolder folder;
  writeFloatImage("a.mha", makeImage({3, 3, 3}));
  // One slice more than a.mha, so the two cannot share a map.
  writeFloatImage("b.mha", makeImage({3, 3, 4}));
  writeText("empty", "");
  writeText("unequal", "a.mha b.mha");
  writeText("missing", "a.mha c.mha");
  writeText("good", "a.mha");
  const struct {
    std::vector<std::string> arguments;
    const char *complaint;
  } cases[] = {
      {{"3", "empty", "."}, "empty: no images"},
      {{"3", "unequal", "."}, "b.mha"},
      {{"3", "missing", "."}, "c.mha"},
      {{"4", "good", "."}, "Unsupported dimension"},
      {{"3", "good", "nowhere"}, "nowhere/label_010.hdr"},
      {{"3", "good", ""}, "the output folder has no name"},
      {{"3", "good", ".", "absent"}, "absent: No such file"},
      {{"3", "good", ".", "."}, ".: Is a directory"},
      {{"3", "good"}, "imageDimension inputList outputFolder [inputLabelFile]"},
  };
  for (const auto &c : cases) {
    const Outcome outcome = run("class-share-maps", c.arguments);
    EXPECT_EQ(outcome.status, 1);
    EXPECT_NE(outcome.err.find(c.complaint), std::string::npos) << outcome.err;
    // All cases share one folder, so a map left behind by one refusal would make the later cases
    // fail too.
    EXPECT_FALSE(exists("label_010.hdr"));
  }
  const Outcome outcome = run("class-share-plain", {"3", "absent", "."});
  EXPECT_EQ(outcome.status, 1);
  // This program is expected to complain on standard output, not on standard error.
  EXPECT_NE(outcome.out.find("Could not open file list:absent"), std::string::npos);
}
