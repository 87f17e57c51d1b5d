/*
 * Checks that images survive writing and reading in many formats, and that damaged input, a full
 * disk or a clash of names gives a clear message and leaves old files intact. The tests create
 * their files in a working folder, either with the library or as handwritten headers, and then
 * damage, rename, link or protect them. Code that may throw, or that changes limits, users or
 * mounts, runs in a process of its own through attempt(). Its printed output carries the result
 * back, so many tests expect either nothing or a certain message there.
 */
#include "lib/image/image_files.h"

#include <grp.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <csignal>
#include <cstring>
#include <filesystem>
#include <sstream>

#include "lib/program/files.h"
#include "lib/program/start_program.h"
#include "tests/support/images.h"

using Volume3 = itk::Image<float, 3>;
using Field = itk::Image<itk::Vector<float, 3>, 3>;

// The three sides differ, so that exchanged axes are noticed, and so do the spacings. Up to 65537
// voxels, the formula gives no value twice, which exposes voxels that were moved.
static Volume3::Pointer makeImage(int side) {
  const auto image = Volume3::New();
  image->SetRegions(Volume3::SizeType{{size_t(side), size_t(side) + 1, size_t(side) + 2}});
  image->Allocate();
  const double spacing[] = {1, 2, 0.5};
  image->SetSpacing(spacing);
  for (size_t i = 0; i < image->GetPixelContainer()->Size(); i++)
    image->GetBufferPointer()[i] = float(i * 7919 % 65537) / 7;
  // Raw voxels may start with any bytes, so a reader must not decide from them alone that a file
  // is packed.
  memcpy(image->GetBufferPointer(), "\x1f\x8b\x08\x40", 4);  // looks like a compressed file
  return image;
}

// Runs the code in a process of its own, which prints the message of any exception.
static Outcome attempt(const std::function<void()> &code) {
  return runHere([&] {
    try {
      code();
    } catch (const std::exception &error) {
      // An exception ends up as ordinary output with a status of 0, so callers have to look at the
      // text. The name of one tested file contains a %, which must not be taken for a format.
      printf("%s", error.what());
    }
  });
}

// Converts the header fields that describe the voxels to big-endian byte order.
static void makeBigEndian(const std::string &name) {
  std::string bytes = readText(name);
  // Each entry gives the first byte, the end and the width of the numbers in a NIfTI header. The
  // bytes from 40 to 56, for example, are eight numbers of 2 bytes, each reversed on its own. The
  // voxels keep their order, which is enough for a test of the file's length.
  for (const auto &[begin, end, width] :
       {std::array{0, 4, 4}, {40, 56, 2}, {68, 76, 2}, {76, 120, 4}})
    for (int i = begin; i < end; i += width) std::reverse(&bytes[i], &bytes[i + width]);
  writeText(name, bytes);
}

TEST(ImageFiles, AllFormatsReturnWhatWasWrittenWithoutMessages) {
  WorkingFolder folder;
  const Outcome outcome = attempt([] {
    const Volume3::Pointer image = makeImage(7);
    for (const char *name : {"a.mha", "b.mhd", "c.nii", "d.nii.gz", "e.hdr", "f.img", "g.nrrd",
                             "h.img.gz", "./i.spr"}) {
      writeImage(name, image);
      const Volume3::Pointer back = readImage<Volume3>(name);
      // Comparing the bytes is stricter than comparing numbers: 7 x 8 x 9 floats, or 2016 bytes,
      // have to be identical.
      if (back->GetLargestPossibleRegion() != image->GetLargestPossibleRegion() ||
          back->GetSpacing() != image->GetSpacing() ||
          memcmp(back->GetBufferPointer(), image->GetBufferPointer(), 7 * 8 * 9 * sizeof(float)))
        printf("%s differs\n", name);
    }
  });
  EXPECT_EQ(outcome.out, "");
  // Libraries print their warnings here, so a format that works but complains fails the test too.
  EXPECT_EQ(outcome.err, "");
  EXPECT_EQ(outcome.status, 0);
  // An Analyze 7.5 pair has a header of 348 bytes, without the mark of NIfTI, and a file of raw
  // voxels.
  const std::string header = readText("e.hdr");
  EXPECT_EQ(header.size(), 348u);
  EXPECT_EQ(header.substr(344), std::string(4, '\0'));
  EXPECT_EQ(readText("e.img").size(), 7 * 8 * 9 * sizeof(float));
}

TEST(ImageFiles, RefusesIncompleteAndUnsuitableImages) {
  WorkingFolder folder;
  const Volume3::Pointer image = makeImage(30);
  writeText("text.mha", "no image");
  writeImage("scalar.mha", image);
  const auto field = Field::New();
  field->SetRegions(Volume3::SizeType{{2, 2, 2}});
  field->Allocate(true);
  writeImage("field.nii", field);
  writeImage("folder.hdr", image);
  // A folder in place of the voxel file can be opened, but has no voxels to read.
  std::filesystem::remove("folder.img");
  std::filesystem::create_directory("folder.img");
  // The second size is 2^22 x 2^21 x 2^21 = 2^64 voxels. In 64 bits this product wraps around to
  // 0, so it would look like an empty image if the multiplication were not checked. The first
  // digit serves as the file name.
  for (const std::string sizes : {"0 1 1", "4194304 2097152 2097152"})
    writeText(sizes.substr(0, 1) + ".mha",
              "ObjectType = Image\nNDims = 3\nDimSize = " + sizes +
                  "\nElementType = MET_SHORT\nElementDataFile = LOCAL\n");
  // The number of dimensions is separate from the list of sizes, so that the two can contradict
  // each other. The eight bytes that follow fit the sizes, which leaves the dimensions as the only
  // reason for a refusal.
  const auto header = [](const std::string &dimensions, const std::string &sizes) {
    return "NDims = " + dimensions + "\nDimSize = " + sizes +
           "\nElementType = MET_UCHAR\nElementDataFile = LOCAL\n";
  };
  for (const std::string dimensions : {"0", "-1", "1000"})
    writeText("count" + dimensions + ".mha", header(dimensions, "2 2 2") + "12345678");
  writeText("series.mha", header("4", "2 2 1 2") + "12345678");
  writeImage("raw.hdr", image);
  // The pair raw.hdr and raw.img is valid, but this file without an ending is something else.
  // Asking for it must not return the voxels of the pair.
  writeText("raw", "another volume");
  const struct {
    std::function<void()> code;
    const char *message;
  } cases[] = {
      {[] { readImage<Volume3>("count0.mha"); }, "count0.mha: an image cannot have 0 dimensions"},
      {[] { readImageHeader("count-1.mha"); }, "count-1.mha: an image cannot have -1 dimensions"},
      {[] { readImageHeader("count1000.mha"); },
       "count1000.mha: an image cannot have 1000 dimensions"},
      {[] { readImage<Volume3>("series.mha"); }, "series.mha: 4 dimensions instead of 3"},
      {[] { readImage<Volume3>("missing.mha"); }, "The file doesn't exist"},
      {[] { readImage<Volume3>("raw"); }, "raw: image files need an ending"},
      {[] { readImage<Volume3>("text.mha"); }, "text.mha"},
      {[] { readImage<Volume3>("folder.hdr"); }, "folder.hdr: the file is too short"},
      {[] { readImage<Volume3>("0.mha"); }, "0.mha: invalid image size"},
      {[] { readImage<Volume3>("4.mha"); }, "4.mha: invalid image size"},
      {[] { readImage<Field>("scalar.mha"); }, "scalar.mha: 1 components per voxel instead of 3"},
      {[] { readImage<Volume3>("field.nii"); }, "field.nii: 3 components per voxel instead of 1"},
      {[&] { writeImage("name.unknown", image); }, "name.unknown"},
      {[&] { writeImage("missing/a.mha", image); }, "missing/a.mha: No such file or directory"},
      {[&] { writeImage("50%.mhd", image); },
       "50%.mhd: ITK cannot write .mhd files with a % in their names"},
      {[&] { writeImage("a.img.nii.gz", image); }, "a.img.nii.gz: ITK cannot write files with two"},
  };
  for (const auto &c : cases)
    EXPECT_NE(attempt(c.code).out.find(c.message), std::string::npos) << attempt(c.code).out;

  for (const std::string name :
       {"a.mha", "b.nii", "c.nii.gz", "d.img", "big-endian.nii", "damaged.nii.gz"}) {
    writeImage(name, image);
    // The expected length follows from the sizes in the header, so these have to be understood in
    // the other byte order as well.
    if (name == "big-endian.nii") makeBigEndian(name);
    std::string bytes = readText(name);
    // Inverting a byte in the middle keeps the length of the packed file, but spoils what is
    // unpacked from it. The other files lose 100 bytes, which are 25 voxels if they are not
    // packed. For d.img, the header is a separate file and stays complete.
    if (name == "damaged.nii.gz")
      bytes[bytes.size() / 2] ^= 255;
    else
      bytes.resize(bytes.size() - 100);
    writeText(name, bytes);
    EXPECT_NE(attempt([&] { readImage<Volume3>(name); }).out.find(name + ": the file is too short"),
              std::string::npos);
  }
}

// Users may unpack a file, and later get a new version of the packed one.
TEST(ImageFiles, APackedImageIsReadWithItsOwnVoxels) {
  WorkingFolder folder;
  for (const std::string name : {"a.nii", "b.img", "c.hdr"}) {
    // Both files exist side by side with different voxels, so the values show which of them was
    // read.
    writeLine(name + ".gz", {1, 2, 3});
    writeLine(name, {4, 5, 6});
    EXPECT_EQ(voxels(name + ".gz"), (std::vector<float>{1, 2, 3})) << name;
    EXPECT_EQ(voxels(name), (std::vector<float>{4, 5, 6})) << name;
  }
  // One file of a pair may be packed, and the other not.
  writeLine("d.hdr.gz", {1, 2, 3});
  // gunzip replaces the packed file, so this leaves a packed header with plain voxels. The next
  // two commands turn this into the opposite, a plain header with packed voxels.
  ASSERT_TRUE(startProgram({"gunzip", "d.img.gz"}));
  EXPECT_EQ(voxels("d.hdr.gz"), (std::vector<float>{1, 2, 3}));
  ASSERT_TRUE(startProgram({"gunzip", "d.hdr.gz"}));
  ASSERT_TRUE(startProgram({"gzip", "d.img"}));
  EXPECT_EQ(voxels("d.hdr"), (std::vector<float>{1, 2, 3}));
  // The last 8 bytes of a gzip file hold its checksum and length. Cutting off 12 also removes the
  // end of the packed data.
  std::filesystem::resize_file("d.img.gz", std::filesystem::file_size("d.img.gz") - 12);
  EXPECT_NE(attempt([] { voxels("d.hdr"); }).out, "");
}

TEST(ImageFiles, NamesAndHeaderEntriesMayDifferInCase) {
  WorkingFolder folder;
  writeLine("a.hdr", {1, 2, 3});
  writeLine("b.nii.gz", {1, 2, 3});
  for (const auto &[name, capitals] :
       {std::pair("a.hdr", "A.HDR"), {"a.img", "A.IMG"}, {"b.nii.gz", "B.NII.GZ"}})
    std::filesystem::rename(name, capitals);
  writeImage("packed.mha", makeImage(30), Voxels::compressed);
  std::string header = readText("packed.mha");
  // The search starts at "Compressed" because the header has a similar entry, BinaryData, before
  // it. Old and new text both have 11 characters, so the voxels behind the header do not move.
  header.replace(header.find("Data = True", header.find("Compressed")), 11, "Data = true");
  writeText("packed.mha", header);
  const Outcome outcome = attempt([] {
    for (const char *name : {"A.HDR", "B.NII.GZ"})
      if (voxels(name) != std::vector<float>{1, 2, 3}) puts(name);
    voxels("packed.mha");
  });
  EXPECT_EQ(outcome.out + outcome.err, "");
}

TEST(ImageFiles, AFieldCanBeWrittenAsAPair) {
  WorkingFolder folder;
  const auto field = Field::New();
  field->SetRegions(Field::SizeType{{2, 1, 1}});
  field->Allocate();
  // Six different numbers in two voxels reveal components that are stored in another order, such
  // as all x values first.
  const float vectors[] = {1, 2, 3, 4, 5, 6};
  memcpy(field->GetBufferPointer(), vectors, sizeof vectors);
  // Either half of the pair can be named; the other one is found from it.
  for (const char *name : {"a.hdr", "b.img"}) {
    writeImage(name, field);
    EXPECT_EQ(memcmp(readImage<Field>(name)->GetBufferPointer(), vectors, sizeof vectors), 0);
  }
}

// A voxel file is protected if this run has read it through another header. Other existing files
// are overwritten, even if they have no header of their own: `make`, for example, removes old
// headers before it repeats a step.
TEST(ImageFiles, DoNotOverwriteTheVoxelsOfAnInputWithAnotherHeader) {
  WorkingFolder folder;
  const std::string line = "NDims = 1\nDimSize = 3\nElementType = MET_FLOAT\nElementDataFile = ";
  const struct {
    const char *name, *raw, *input;
    std::string header;
  } cases[] = {
      {"a.mhd", "a.raw", "./scan.mhd", line + "a.raw\n"},
      {"b.hdr", "b.img", "./scan.mhd", line + "b.img\n"},
      {"c.mhd", "c.raw", "./scan.mhd", line + "same.raw\n"},  // same.raw is a hard link to c.raw
      {"d.mhd", "d.raw", "d.nhdr",
       "NRRD0004\ntype: float\ndimension: 1\nsizes: 3\nencoding: raw\nendian: little\n"
       "data file: d.raw\n\n"},
  };
  for (const auto &[name, raw, input, header] : cases) {
    writeText(raw, "an earlier run");
    writeLine(name, {1, 2, 3});
    // Here the voxel file was read through the very header that is being replaced, so overwriting
    // it is allowed. The name is copied into the capture because a lambda cannot capture a
    // structured binding directly in C++17.
    EXPECT_EQ(attempt([name = name] { writeLine(name, voxels(name)); }).out, "");  // in place
    EXPECT_EQ(voxels(name), (std::vector<float>{1, 2, 3}));

    writeText(input, header);
    // Two names for one file: comparing names would not reveal that the output would overwrite the
    // input, only the identity of the file does.
    if (header.find("same") != header.npos) std::filesystem::create_hard_link(raw, "same.raw");
    // The output first has a header of its own, then none. The second round must also leave no new
    // header behind, since that would describe the voxels of another image.
    for (const bool isNew : {false, true}) {
      if (isNew) std::filesystem::remove(name);
      const Outcome outcome =
          attempt([name = name, input = input] { writeLine(name, voxels(input)); });
      EXPECT_EQ(
          outcome.out.find(raw + std::string(": File exists; the new content is kept in part-")),
          0u)
          << outcome.out;
      // The refusal must come before the voxels are touched, so the input can still be read.
      EXPECT_EQ(voxels(input), (std::vector<float>{1, 2, 3}));
      EXPECT_EQ(exists(name), !isNew);
    }
  }
}

// The file system has room for the new header, but not for another file.
TEST(ImageFiles, NeverCombineANewHeaderWithOldVoxels) {
  WorkingFolder folder;
  for (const auto &[name, raw] : {std::pair("a.mhd", "a.raw"), {"b.hdr", "b.img"}}) {
    const Outcome outcome = attempt([&, name = name, raw = raw] {
      // The process gets its own view of the mounted file systems, and making it private keeps the
      // new mount from spreading to the others. It disappears with the process. The limit applies
      // to the number of files, not to their bytes.
      if (unshare(CLONE_NEWNS) != 0 || mount("", "/", "", MS_REC | MS_PRIVATE, "") != 0 ||
          mount("none", folder.path().c_str(), "tmpfs", 0, "nr_inodes=5") != 0)
        _exit(77);
      // The current folder is still the one beneath the new mount, so the path has to be entered
      // again.
      std::filesystem::current_path(folder.path());
      for (const char *file : {name, raw}) writeText(file, "old");
      try {
        writeLine(name, {1, 2, 3});
      } catch (const std::exception &) {
        // The new file system is visible only in this process, so the files are read here. If
        // writing succeeds against expectation, nothing is printed and the comparison with "old
        // old" fails.
        printf("%s %s", readText(name).c_str(), readText(raw).c_str());
      }
    });
    if (outcome.status == 77) GTEST_SKIP() << "needs root privileges";
    EXPECT_EQ(outcome.out, "old old") << name;
  }
}

TEST(ImageFiles, AFourthDimensionOfSizeOneIsIgnored) {
  WorkingFolder folder;
  writeText("a.mha",
            "NDims=4\nDimSize=2 2 2 1\nElementType=MET_UCHAR\nElementDataFile=LOCAL\n12345678");
  // The last voxel is the eighth byte, the character 8.
  EXPECT_EQ(readImage<Volume3>("a.mha")->GetPixel({{1, 1, 1}}), '8');
}

TEST(ImageFiles, TheVoxelFileMayHaveAHeaderToo) {
  WorkingFolder folder;
  writeText("a.mhd",
            "ObjectType = Image\nNDims = 3\nDimSize = 4 3 2\nHeaderSize = 10\n"
            "ElementType = MET_UCHAR\nElementDataFile = a.raw\n");
  // One voxel of the 4 x 3 x 2 = 24 is missing. The file still has 33 bytes, more than the voxels
  // need, so the length is judged correctly only if the 10 bytes before them are counted.
  writeText("a.raw", std::string(10 + 23, '\7'));
  EXPECT_NE(attempt([] { readImage<Volume3>("a.mhd"); }).out.find("the file is too short"),
            std::string::npos);
  writeText("a.raw", std::string(10, '\7') + std::string(24, '\5'));
  EXPECT_EQ(readImage<Volume3>("a.mhd")->GetPixel({{3, 2, 1}}), 5);
}

TEST(ImageFiles, AFullDiskIsAnErrorAndKeepsTheOldFile) {
  WorkingFolder folder;
  const Volume3::Pointer image = makeImage(30);
  // The voxels take 119040 bytes, more than any of these limits. With 0, nothing can be written;
  // with 100, even the 348 bytes of an Analyze header are too many; with 10000, that header fits
  // and the voxels fail.
  for (const rlim_t room : {0, 100, 10000})
    for (const std::string name : {"a.mha", "b.mhd", "c.nii", "d.nii.gz", "e.hdr", "f.gipl",
                                   "g.gipl.gz", "h.nia", "i.spr", "j.h5"}) {
      writeText(name, "old");
      // A limit on file sizes simulates the full disk.
      const Outcome outcome = attempt([&] {
        // By default, this signal would end the process. If it is ignored, writing returns an
        // error instead, as on a full disk.
        signal(SIGXFSZ, SIG_IGN);
        rlimit limit;
        getrlimit(RLIMIT_FSIZE, &limit);
        // Only the soft limit is lowered. A process may raise it again up to the hard limit
        // without special rights.
        limit.rlim_cur = room;
        setrlimit(RLIMIT_FSIZE, &limit);
        try {
          writeImage(name, image);
        } catch (...) {
          limit.rlim_cur = limit.rlim_max;  // the message is written to a file, too
          setrlimit(RLIMIT_FSIZE, &limit);
          throw;
        }
      });
      const std::string message = outcome.out + outcome.err;
      if (name != "j.h5") {  // HDF5 prints errors of its own, with the temporary name
        // The space before the name makes sure that the message gives the name the user chose, not
        // one that merely ends in it.
        EXPECT_NE(message.find(" " + name), std::string::npos) << message;
        for (const char *misleading : {".part-", "too short"})
          EXPECT_EQ(message.find(misleading), std::string::npos) << message;
      }
      EXPECT_EQ(readText(name), "old") << name;
      std::filesystem::remove(name);
      // After the old file is removed, nothing may remain: no temporary file, and no second half
      // such as b.raw or e.img.
      EXPECT_TRUE(std::filesystem::is_empty(".")) << name;
    }
}

namespace {

// Runs the code as an ordinary user, even if the tests run as root.
void asUser(const std::function<void()> &code) {
  const Outcome outcome = attempt([&] {
    const gid_t groups[] = {12345, 12346};
    // The user has to change last, since the right to change groups is lost with it. The second
    // group lets this user hand a file over to it, which one of the cases below needs.
    if (getuid() == 0 && (setgroups(2, groups) != 0 || setgid(12345) != 0 || setuid(12345) != 0))
      abort();
    code();
  });
  // Exceptions are only printed by attempt() and do not count as a failure here, because a write
  // to a read-only file is expected to be refused. A process that ended by abort() or a crash does
  // fail.
  ASSERT_LT(outcome.status, 128) << outcome.err;
}

void setAccessList(const char *name) {
  // Version 2, then the permissions of the owner, a named user, the group, the mask and others.
  const uint16_t none = 0xffff, list[] = {2, 0,    1,    6,  none, none, 2,    4,  99, 0,    4,
                                          4, none, none, 16, 4,    none, none, 32, 0,  none, none};
  setxattr(name, "system.posix_acl_access", list, sizeof list, 0);
}

// Describes a file by its permissions, group, number of hard links, the length of its access list,
// and whether it is a symbolic link.
std::string describe(const char *name) {
  // stat() follows a symbolic link and lstat() does not. For a link, the text therefore describes
  // the file it points to, and the last number tells whether the link itself is still there.
  struct stat status, link;
  if (stat(name, &status) != 0 || lstat(name, &link) != 0) return "missing";
  char list[200];
  std::ostringstream text;
  text << status.st_mode << " " << status.st_gid << " " << status.st_nlink << " "
       << getxattr(name, "system.posix_acl_access", list, sizeof list) << " "
       << S_ISLNK(link.st_mode);
  return text.str();
}

}  // namespace

// An existing file, alone or as half of a pair, either gets its new content or keeps the old one.
// Its rights, group and links stay the same.
TEST(ImageFiles, AndOtherFilesKeepTheAttributesOfOldOnes) {
  const Volume3::Pointer image = makeImage(3);
  // 3 x 4 x 5 floats are 240 bytes.
  const std::string voxels(reinterpret_cast<const char *>(image->GetBufferPointer()), 240);
  const struct {
    const char *what;
    std::function<void(const char *name, const std::string &elsewhere)> make;
    bool isReplaced = true;
  } cases[] = {
      {"for the owner only", [](auto name, auto) { chmod(name, 0600); }},
      {"of another group",
       [](auto name, auto) {
         if (chown(name, -1, 12346) == 0) chmod(name, 0660);
       }},
      {"with an access list", [](auto name, auto) { setAccessList(name); }},
      {"with a hard link", [](auto name, auto) { std::filesystem::create_hard_link(name, "x"); }},
      {"a link to another file system",
       [](auto name, auto elsewhere) {
         writeText(elsewhere, "old");
         std::filesystem::remove(name);
         std::filesystem::create_symlink(elsewhere, name);
       }},
      {"in a read-only folder", [](auto, auto) { chmod(".", 0555); }},
      {"read-only", [](auto name, auto) { chmod(name, 0444); }, false},
  };
  for (const auto &c : cases)
    for (const bool isImage : {false, true}) {
      SCOPED_TRACE(std::string(c.what) + (isImage ? ", half of a pair" : ""));
      WorkingFolder folder;
      chmod(".", 0777);
      // /dev/shm is a file system in memory, and a file cannot be renamed from one file system to
      // another. The name of the working folder keeps runs at the same time apart.
      const std::string elsewhere =
          "/dev/shm/" + std::filesystem::path(folder.path()).filename().string();
      // The old files have to belong to the ordinary user, or the later write would meet the
      // rights of a stranger.
      asUser([&] {
        for (const char *name : {"v.img", "v.hdr"}) writeText(name, "old");
        c.make("v.img", elsewhere);
      });
      const std::string before = describe("v.img");
      asUser([&] {
        // New content must not depend on a folder for temporary files elsewhere.
        setenv("TMPDIR", "/missing", 1);
        if (isImage) return writeImage("v.hdr", image);
        OutputFile file("v.img");
        file.write(voxels.data(), voxels.size());
      });
      EXPECT_EQ(describe("v.img"), before);
      // A plain comparison keeps binary voxels out of the message if the test fails.
      EXPECT_TRUE(readText("v.img") == (c.isReplaced ? voxels : "old"));
      // The header changes only if an image was written and its voxels could be replaced. A new
      // header beside old voxels would be wrong.
      EXPECT_EQ(readText("v.hdr") == "old", !isImage || !c.isReplaced);
      std::filesystem::remove(elsewhere);
      // Without this, the files in the read-only folder could not be removed by an ordinary user.
      chmod(".", 0777);
    }
}

TEST(ImageFiles, AnObliqueImageKeepsItsDirectionIfWrittenThroughALink) {
  WorkingFolder folder;
  FloatImage<3> image = makeImage(3, 4, 5, [](int k, int i, int j) { return k + i - j; });
  // A rotation about one axis: 0.8 and 0.6 give columns of length 1. As 0.6 has opposite signs,
  // exchanging rows and columns would be noticed.
  image.direction = {0.8, -0.6, 0, 0.6, 0.8, 0, 0, 0, 1};
  for (const std::string name : {"a.mha", "b.nii", "c.nrrd"}) {
    writeText("scan-" + name, "old");
    std::filesystem::create_symlink("scan-" + name, name);
    writeFloatImage(name, image);
    EXPECT_TRUE(std::filesystem::is_symlink(name)) << name;
    // The file behind the link is read with the library's own reader, and the link with ITK, so
    // both have to agree on the direction. Element 1, -0.6, is row 0, column 1.
    const auto found = readFloatImage<3>("scan-" + name).direction;
    const auto stored = readImage<Volume3>(name)->GetDirection();
    for (int i = 0; i < 9; i++) {
      EXPECT_NEAR(found[i], image.direction[i], 1e-6) << name;
      EXPECT_NEAR(stored(i / 3, i % 3), image.direction[i], 1e-6) << name;
    }
  }
}

TEST(ImageFiles, ProgramsThatFailEarlyDoNotCrash) {
  WorkingFolder folder;
  // ITK's threads may still be starting when the program ends. A crash caused by this would be
  // rare, hence the many runs.
  for (int i = 0; i < 30; i++) {
    // No in.mha exists, so this message also shows that the arguments are checked before the image
    // is read.
    const Outcome outcome = run("axis-mirror", {"in.mha", "out.mha", "1", "0", "x"});
    ASSERT_EQ(outcome.status, 1);
    ASSERT_EQ(outcome.err, "x is not a whole number\n");
  }
}
