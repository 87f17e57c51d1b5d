#include "lib/image/image_files.h"

#include <sys/resource.h>

#include <csignal>
#include <cstring>
#include <filesystem>

#include "tests/support/support.h"

using Volume3 = itk::Image<float, 3>;
using Field = itk::Image<itk::Vector<float, 3>, 3>;

static Volume3::Pointer makeImage(int side) {
  const auto image = Volume3::New();
  image->SetRegions(Volume3::SizeType{{size_t(side), size_t(side) + 1, size_t(side) + 2}});
  image->Allocate();
  const double spacing[] = {1, 2, 0.5};
  image->SetSpacing(spacing);
  for (size_t i = 0; i < image->GetPixelContainer()->Size(); i++)
    image->GetBufferPointer()[i] = float(i * 7919 % 65537) / 7;
  memcpy(image->GetBufferPointer(), "\x1f\x8b\x08\x40", 4);  // as compressed files begin
  return image;
}

// Runs code as a program that prints what ITK throws.
static Outcome attempt(const std::function<void()> &code) {
  return runHere([&] {
    try {
      code();
    } catch (const itk::ExceptionObject &error) {
      printf("%s", error.GetDescription());
    }
  });
}

TEST(ImageFiles, EveryFormBringsBackWhatWasWrittenWithoutAWord) {
  WorkingFolder folder;
  const Outcome outcome = attempt([] {
    const Volume3::Pointer image = makeImage(7);
    for (const char *name :
         {"a.mha", "b.mhd", "c.nii", "d.nii.gz", "e.hdr", "f.img", "g.nrrd", "h.img.gz"}) {
      writeImage(name, image);
      const Volume3::Pointer back = readImage<Volume3>(name);
      if (back->GetLargestPossibleRegion() != image->GetLargestPossibleRegion() ||
          back->GetSpacing() != image->GetSpacing() ||
          memcmp(back->GetBufferPointer(), image->GetBufferPointer(), 7 * 8 * 9 * sizeof(float)))
        printf("%s differs\n", name);
    }
  });
  EXPECT_EQ(outcome.out, "");
  EXPECT_EQ(outcome.err, "");
  EXPECT_EQ(outcome.status, 0);
  // An Analyze 7.5 pair: 348 bytes without the mark of a NIfTI header, and bare voxels.
  const std::string header = readText("e.hdr");
  EXPECT_EQ(header.size(), 348u);
  EXPECT_EQ(header.substr(344), std::string(4, '\0'));
  EXPECT_EQ(readText("e.img").size(), 7 * 8 * 9 * sizeof(float));
}

TEST(ImageFiles, WhatIsNotAWholeImageIsRefused) {
  WorkingFolder folder;
  const Volume3::Pointer image = makeImage(30);
  writeText("text.mha", "no image");
  writeImage("scalar.mha", image);
  for (const std::string sizes : {"0 1 1", "4194304 2097152 2097152"})
    writeText(sizes.substr(0, 1) + ".mha",
              "ObjectType = Image\nNDims = 3\nDimSize = " + sizes +
                  "\nElementType = MET_SHORT\nElementDataFile = LOCAL\n");
  const auto header = [](const std::string &dimensions, const std::string &sizes) {
    return "NDims = " + dimensions + "\nDimSize = " + sizes +
           "\nElementType = MET_UCHAR\nElementDataFile = LOCAL\n";
  };
  for (const std::string dimensions : {"0", "-1", "1000"})
    writeText("count" + dimensions + ".mha", header(dimensions, "2 2 2") + "12345678");
  writeText("series.mha", header("4", "2 2 1 2") + "12345678");
  const struct {
    std::function<void()> code;
    const char *message;
  } cases[] = {
      {[] { readImage<Volume3>("count0.mha"); }, "count0.mha: 0 dimensions are not possible"},
      {[] { readImageHeader("count-1.mha"); }, "count-1.mha: -1 dimensions are not possible"},
      {[] { readImageHeader("count1000.mha"); }, "count1000.mha: 1000 dimensions"},
      {[] { readImage<Volume3>("series.mha"); }, "series.mha: 4 dimensions in place of 3"},
      {[] { readImage<Volume3>("missing.mha"); }, "The file doesn't exist"},
      {[] { readImage<Volume3>("text.mha"); }, "text.mha"},
      {[] { readImage<Volume3>("0.mha"); }, "0.mha: impossible sizes"},
      {[] { readImage<Volume3>("4.mha"); }, "4.mha: impossible sizes"},
      {[] { readImage<Field>("scalar.mha"); }, "scalar.mha: 1 components a voxel in place of 3"},
      {[&] { writeImage("name.unknown", image); }, "name.unknown"},
      {[&] { writeImage("missing/a.mha", image); }, "missing/a.mha: No such file or directory"},
  };
  for (const auto &c : cases)
    EXPECT_NE(attempt(c.code).out.find(c.message), std::string::npos) << attempt(c.code).out;

  for (const std::string name : {"a.mha", "b.nii", "c.nii.gz", "d.img"}) {
    writeImage(name, image);
    std::filesystem::resize_file(name, std::filesystem::file_size(name) - 100);
    EXPECT_NE(
        attempt([&] { readImage<Volume3>(name); }).out.find(name + ": the file ends too early"),
        std::string::npos);
  }
}

TEST(ImageFiles, AFourthSizeOfOneIsNone) {
  WorkingFolder folder;
  writeText("a.mha",
            "NDims=4\nDimSize=2 2 2 1\nElementType=MET_UCHAR\nElementDataFile=LOCAL\n12345678");
  EXPECT_EQ(readImage<Volume3>("a.mha")->GetPixel({{1, 1, 1}}), '8');
}

TEST(ImageFiles, VoxelsMayStandBehindAHeaderOfTheirOwn) {
  WorkingFolder folder;
  writeText("a.mhd",
            "ObjectType = Image\nNDims = 3\nDimSize = 4 3 2\nHeaderSize = 10\n"
            "ElementType = MET_UCHAR\nElementDataFile = a.raw\n");
  writeText("a.raw", std::string(10 + 23, '\7'));
  EXPECT_NE(attempt([] { readImage<Volume3>("a.mhd"); }).out.find("the file ends too early"),
            std::string::npos);
  writeText("a.raw", std::string(10, '\7') + std::string(24, '\5'));
  EXPECT_EQ(readImage<Volume3>("a.mhd")->GetPixel({{3, 2, 1}}), 5);
}

TEST(ImageFiles, AFullDiskIsAnErrorAndLeavesNothing) {
  WorkingFolder folder;
  const Volume3::Pointer image = makeImage(30);
  for (const std::string name : {"a.mha", "b.mhd", "c.nii", "d.nii.gz", "e.hdr"}) {
    // A limit on file sizes stands for the full disk.
    const Outcome outcome = attempt([&] {
      signal(SIGXFSZ, SIG_IGN);
      const rlimit limit{10000, 10000};
      setrlimit(RLIMIT_FSIZE, &limit);
      writeImage(name, image);
    });
    EXPECT_NE(outcome.out, "") << name;
  }
  EXPECT_TRUE(std::filesystem::is_empty("."));
}

TEST(ImageFiles, ProgramsThatFailEarlyEndInOrder) {
  WorkingFolder folder;
  // The library's threads may still be starting: a crash does not show in every run.
  for (int i = 0; i < 30; i++) {
    const Outcome outcome = run("axis-mirror", {"in.mha", "out.mha", "1", "0", "x"});
    ASSERT_EQ(outcome.status, 1);
    ASSERT_EQ(outcome.err, "x is not a whole number\n");
  }
}
