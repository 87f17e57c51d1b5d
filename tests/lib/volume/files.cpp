/*
 * Writes raw volumes, pipes and deliberately damaged files into a working folder and checks what
 * reading them back yields. Sizes come from the file length unless a slice count is given, so the
 * tests cover leftovers, missing voxels and skipped headers. Code that prints or ends with an
 * error goes through runHere, which hands back its output, messages and exit status for exact
 * comparison.
 */
#include <fcntl.h>
#include <poll.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cmath>
#include <csignal>
#include <cstring>
#include <functional>
#include <thread>

#include "lib/volume/volume_files.h"
#include "tests/support/support.h"

TEST(Files, AFieldOfFullSizeIsReadAsItWasWritten) {
  WorkingFolder folder;
  Volume<Fvector3d> field(256, 256, 124);
  size_t i = 0;
  for (Fvector3d &v : field) {
    // The three components follow different periods, so a shifted or swapped value changes the
    // bytes. The index stays below 2^24, so float(i) is exact.
    v = {float(i), float(i % 977), -float(i % 31)};
    i++;
  }
  WriteImg("field", field);
  // 256 * 256 * 124 voxels of 12 bytes each are 97517568 bytes.
  EXPECT_EQ(InputFile("field").length(), 97517568);
  const Volume<Fvector3d> back = ReadImg<Fvector3d>("field", 256, 256);
  ASSERT_EQ(back.slices(), 124);
  EXPECT_EQ(memcmp(back.data(), field.data(), field.size() * sizeof(Fvector3d)), 0);
}

TEST(Files, SliceCountsAndShortFiles) {
  WorkingFolder folder;
  // The file has 16 bytes. With slices of 2 x 1 shorts, skipping 2 bytes leaves 14, which is 3
  // whole slices of 4 bytes; the last short, 7, is dropped. Asking for 3 slices of 2 x 2 needs 24
  // bytes, so the tail is filled with 0.
  writeFile<short>("v", {9, 1, 2, 3, 4, 5, 6, 7});
  // Arguments: rows, columns, slices, bytes to skip. Expected: slices, first and last voxel.
  const int cases[][7] = {
      {2, 1, slicesByLength, 0, 4, 9, 7},
      {2, 1, slicesByLength, 2, 3, 1, 6},
      {2, 2, 3, 0, 3, 9, 0},
      {2, 1, 1, 4, 1, 2, 3},
  };
  for (const auto &c : cases) {
    const Volume<short> v = ReadImg<short>("v", c[0], c[1], c[2], c[3]);
    EXPECT_EQ(v.slices(), c[4]);
    EXPECT_EQ(v.data()[0], c[5]);
    EXPECT_EQ(v.data()[v.size() - 1], c[6]);
  }
}

TEST(Files, AFileOfTheWrongSizeCausesAWarning) {
  WorkingFolder folder;
  writeText("v", "abcde");
  const struct {
    int side, asked, held;
    const char *message;
  } cases[] = {
      {2, slicesByLength, 1,
       "v: the last 1 bytes are ignored: not a whole slice of 2 x 2 voxels\n"},
      {2, slicesIfAny, 1, "v: the last 1 bytes are ignored: not a whole slice of 2 x 2 voxels\n"},
      {2, 1, 1, "v: only the first 4 of 5 bytes are used; check sizes and voxel types\n"},
      {2, 2, 2, "v: the file ends after 5 of 8 bytes; the missing voxels are set to 0\n"},
      {3, slicesIfAny, 0, "v: has only 5 bytes, less than one slice of 3 x 3 voxels\n"},
      {1, 5, 5, ""},
  };
  // A file shorter than one slice is tolerated with slicesIfAny, which gives an empty volume and a
  // message. With slicesByLength the same shortage ends the program, as the test of failures below
  // shows.
  for (const auto &c : cases) {
    const Outcome outcome =
        runHere([&] { printf("%d", ReadImg<char>("v", c.side, c.side, c.asked).slices()); });
    EXPECT_EQ(outcome.out, std::to_string(c.held));
    EXPECT_EQ(outcome.err, c.message);
  }
}

TEST(Files, OtherVoxelTypesAndFormatsAreNotTakenForBytes) {
  WorkingFolder folder;
  constexpr int side = 64, slices = 12;
  const auto volume = [](const std::function<int(int, int)> &value) {
    return makeVolume<unsigned char>(side, side, slices,
                                     [&](int, int i, int j) { return value(i, j); });
  };
  const auto isInside = [](int i, int j) { return std::hypot(i - 32, j - 32) < 25; };
  // Tiles of 5 x 5 pixels carry the labels 50 to 250 inside a disc of radius 25, and 0 surrounds
  // it. All slices are alike.
  const auto labels =
      volume([&](int i, int j) { return isInside(i, j) ? 50 * ((i / 5 + j / 5) % 5 + 1) : 0; });
  std::vector<short> mask, ct;
  std::vector<float> floats, fractions, negative;
  for (const int label : labels) {
    mask.push_back(label > 0);
    ct.push_back(10 * label - 1024);
    floats.push_back(label);
    fractions.push_back(label / 7.0f);
    negative.push_back(label ? label / -7.0f : 0);
  }
  // Each of these files is a whole number of 64 x 64 byte slices, for example 24 for the shorts,
  // so the length gives no hint and the voxel type must be recognised from the contents.
  writeFile("words", std::vector<short>(labels.begin(), labels.end()));
  writeFile("ints", std::vector<int>(labels.begin(), labels.end()));
  writeFile("longs", std::vector<long long>(labels.begin(), labels.end()));
  writeFile("doubles", std::vector<double>(fractions.begin(), fractions.end()));
  writeFile("mask", mask);
  writeFile("ct", ct);
  writeFile("floats", floats);
  writeFile("fractions", fractions);
  writeFile("negative", negative);
  for (const std::string name :
       {"words", "ints", "longs", "doubles", "mask", "ct", "floats", "fractions", "negative"})
    EXPECT_EQ(runHere([&] { ReadImg<unsigned char>(name, side, side); }).err,
              name +
                  ": seems to have voxels of 16 bits or more, but is read as bytes; check the "
                  "voxel type\n");

  // Volumes of bytes in which lines or marks look like wider voxels.
  const std::vector<unsigned char> valid[] = {
      labels,
      volume([&](int i, int j) { return j % 2 && isInside(i, j) ? 50 : 0; }),
      volume([](int, int j) { return j % 2 ? 255 : 0; }),
      volume([](int i, int j) { return i % 2 && j % 2 ? 255 : 0; }),
      volume([](int i, int j) { return i / 2 == 15 && j % 2 ? 255 : 0; }),
      volume([](int, int j) { return j == 30 || j == 32 ? 255 : 0; })};
  // A false alarm would be as bad as a missed one, so these volumes must be read without any
  // message. The pointer difference prints the index of the volume that failed.
  for (const auto &bytes : valid) {
    writeFile("bytes", bytes);
    EXPECT_EQ(runHere([&] { ReadImg<unsigned char>("bytes", side, side); }).err, "")
        << &bytes - valid;
  }

  // 1029 bytes are enough for a slice of 32 x 32, so the files below are refused for their header
  // marks and not for being too short.
  const std::string rest(1029, '\0');
  for (const std::string start : {"\x1f\x8b\x08", "ObjectType = Image", "NDims = 3"}) {
    writeText("scan", start + rest);
    EXPECT_EQ(runHere([&] { ReadImg<unsigned char>("scan", 32, 32); }).status, 1) << start;
  }
  // Here the mark stands at byte 128 instead of at the start, so looking at the first bytes alone
  // would miss it.
  writeText("scan", std::string(128, '\0') + "DICM" + rest);
  EXPECT_EQ(runHere([&] { ReadImg<unsigned char>("scan", 32, 32); }).status, 1);
  // The file has 344 + 3 + 1029 = 1376 bytes. Skipping 352 leaves exactly 1024, one slice, so the
  // last check of this test can expect no message at all.
  writeText("scan.nii", std::string(344, 'a') + "n+1" + rest);
  EXPECT_EQ(runHere([&] { ReadImg<unsigned char>("scan.nii", 32, 32); }).err,
            "scan.nii: this is an image file with a header. Convert it to a raw file first, see "
            "guide/files.md\n");
  // The header can be skipped.
  EXPECT_EQ(runHere([&] { ReadImg<unsigned char>("scan.nii", 32, 32, slicesByLength, 352); }).err,
            "");
}

// Programs first check whether a file can be opened, and may open inputs several times.
TEST(Files, NamedPipesCanBeUsedAsFiles) {
  WorkingFolder folder;
  for (const char *name : {"in", "out"}) ASSERT_EQ(mkfifo(name, 0600), 0);
  const auto voxels = makeVolume<short>(64, 64, 32, [](int k, int i, int j) { return k * i + j; });
  // Opening a pipe for writing waits for a reader, so the writer needs its own thread. It can be
  // joined only after the data was read, because 262144 bytes exceed the default capacity of a
  // Linux pipe.
  std::thread writer([&] { writeFile("in", voxels); });
  EXPECT_TRUE(canOpen("in"));
  // The writer sends the voxels once, but both the length and the volume depend on them. What is
  // read to find the length must therefore still be available to ReadImg.
  EXPECT_EQ(InputFile("in").length(), 2 * 64 * 64 * 32);
  const Volume<short> volume = ReadImg<short>("in", 64, 64);
  writer.join();

  // The check must not open and close the pipe: a reader would take that for the end of the data.
  pollfd listener = {open("out", O_RDONLY | O_NONBLOCK), POLLIN, 0};
  EXPECT_TRUE(canOpen("out", "a"));
  // poll reports a hang-up even if only POLLIN was requested. A result of 0 thus shows that no
  // writer has come and gone.
  EXPECT_EQ(poll(&listener, 1, 0), 0);
  close(listener.fd);

  std::vector<short> passedOn;
  // The reader must already be under way when WriteImg opens the pipe, or both would wait for each
  // other in one thread. Its result may be used only after the join.
  std::thread reader([&] { passedOn = readFile<short>("out"); });
  WriteImg("out", volume);
  reader.join();
  EXPECT_EQ(passedOn, voxels);
}

TEST(Files, FailuresNameTheFileAndLeaveNoIncompleteFile) {
  WorkingFolder folder;
  writeText("short", "abc");
  const struct {
    std::function<void()> code;
    const char *message;
  } cases[] = {
      {[] { myopen("missing", "r"); }, "missing: No such file or directory\n"},
      {[] { ReadImg<char>(".", 1, 1); }, ".: Is a directory\n"},
      {[] { ReadImg<char>("short", 2, 2); },
       "short: has only 3 bytes, less than one slice of 2 x 2 voxels\n"},
      {[] { ReadImg<char>("short", 1, 3, slicesByLength, 1); },
       "short: has only 2 bytes after the 1-byte header, less than one slice of 1 x 3 voxels\n"},
      {[] { ReadImg<char>("short", 0, 2); }, "short: a slice cannot have 0 x 2 voxels\n"},
      {[] { InputFile("short").value<int>(); }, "short: the file is too short\n"},
      {[] { WriteImg("/dev/full", Volume<char>(64, 64, 64)); },
       "/dev/full: No space left on device\n"},
      {[] { WriteImg("/dev/full", Volume<char>(1, 1, 1)); },
       "/dev/full: No space left on device\n"},
  };
  // /dev/full refuses every write. The volume of one byte matters because so little data can sit
  // in a buffer, and the error then appears only when the file is flushed or closed.
  for (const auto &c : cases) {
    const Outcome outcome = runHere(c.code);
    EXPECT_EQ(outcome.status, 1) << c.message;
    EXPECT_EQ(outcome.err, c.message);
  }

  // Opening with "a" would create the file, so a mere check must not leave one behind.
  EXPECT_TRUE(canOpen("new", "a"));
  EXPECT_FALSE(exists("new"));

  // A limit on file sizes simulates a full disk. The incomplete file must be removed.
  const Outcome outcome = runHere([] {
    // By default this signal ends the process. When it is ignored, the write beyond 1000 bytes
    // fails with an ordinary error that WriteImg can report before it cleans up.
    signal(SIGXFSZ, SIG_IGN);
    const rlimit limit{1000, 1000};
    setrlimit(RLIMIT_FSIZE, &limit);
    WriteImg("cut", Volume<char>(64, 64, 64));
  });
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(outcome.err, "cut: File too large\n");
  EXPECT_FALSE(exists("cut"));
}
