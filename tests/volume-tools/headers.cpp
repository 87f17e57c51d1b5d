/*
 * Checks the command-line tools that write and print Analyze headers and reverse byte order, by
 * running them and comparing exit status, printed text and files. Every test starts with a
 * WorkingFolder, since the tools mostly get relative file names. The main header test chains the
 * tools: one writes v.hdr, the other prints it. Damaged headers are built byte by byte as strings.
 */
#include <algorithm>

#include "tests/support/support.h"

namespace {

// Reverses the bytes of each item, given as offset and size. An item must lie within the string
// and overlap no other; applying the same list twice restores the input.
std::string reversed(std::string bytes, const std::vector<std::pair<int, int>> &items) {
  for (const auto &[offset, size] : items)
    std::reverse(bytes.begin() + offset, bytes.begin() + offset + size);
  return bytes;
}

}  // namespace

TEST(AnalyzeHeader, IsWrittenAndPrinted) {
  WorkingFolder folder;
  const Outcome written = run("analyze-header-write", {"v.hdr", "-d", "128,100,40", "-r", "1.5,2,3",
                                                       "-n", "3", "-t", "SHORT", "-v"});
  EXPECT_EQ(written.status, 0);
  EXPECT_EQ(written.out,
            " dimension is 128,100,40\nresolution is 1.500000,2.000000,3.000000\n"
            " volume number is 3, type is 4\n");

  std::string text = run("analyze-header-dump", {"v.hdr"}).out;
  for (const char *line :
       {"Analyze Header Dump of: <v.hdr> \nsizeof_hdr: <348> \n", "regular: <r> \n",
        "dim[0]: <4> \ndim[1]: <128> \ndim[2]: <100> \ndim[3]: <40> \ndim[4]: <3> \ndim[5]: <0> \n",
        "vox_units: <\x20> \n", "datatype: <4> \nbitpix: <16> \npixdim[0]: <0.0000> \n",
        "pixdim[1]: <1.5000> \npixdim[2]: <2.0000> \npixdim[3]: <3.0000> \npixdim[4]: <0.0000> \n",
        "start_field:<0> \n"})
    EXPECT_NE(text.find(line), std::string::npos) << line << text;

  // The same header in big-endian byte order.
  std::vector<std::pair<int, int>> items = {{0, 4}, {32, 4}, {36, 2}};
  // The eight 16-bit sizes take bytes 40 to 55. Bytes 56 to 67 are text and have no byte order, so
  // they stay as they are.
  for (int offset = 40; offset < 56; offset += 2) items.push_back({offset, 2});
  for (int offset = 68; offset < 76; offset += 2) items.push_back({offset, 2});
  for (int offset = 76; offset < 148; offset += 4) items.push_back({offset, 4});
  writeText("v.hdr", reversed(readText("v.hdr"), items));
  EXPECT_EQ(run("analyze-header-dump", {"v.hdr"}).out,
            "This file has a different Endian type as your current program\n" + text);
}

TEST(AnalyzeHeader, TextFieldsAreNotReadTooFar) {
  WorkingFolder folder;
  std::string bytes("\x5c\1", 2);  // 348
  // The zeros added here also form the upper two bytes of the size, so the first four bytes read
  // as 0x0000015c.
  bytes.resize(348);
  bytes.replace(14, 18, std::string(18, 'n'));  // db_name without a NUL byte
  // descrip is filled up to byte 227 and aux_file starts at 228, so reading on to a NUL byte would
  // print "aux" within descrip.
  bytes.replace(148, 80, std::string(80, 'd'));
  bytes.replace(228, 3, "aux");
  writeText("v.hdr", bytes);
  const std::string text = run("analyze-header-dump", {"v.hdr"}).out;
  EXPECT_NE(text.find("db_name: <" + std::string(18, 'n') + "> \n"), std::string::npos);
  EXPECT_NE(text.find("descrip: <" + std::string(80, 'd') + "> \naux_file: <aux> \n"),
            std::string::npos);

  // Four equal bytes read the same in both byte orders, so no reversal can turn them into 348. The
  // file is longer than a header, so its length is not what is wrong.
  writeText("v.hdr", std::string(400, '\x1f'));
  EXPECT_EQ(run("analyze-header-dump", {"v.hdr"}).err,
            "v.hdr: not an Analyze header, which starts with its own size, 348\n");
  writeText("v.hdr", "short");
  EXPECT_EQ(run("analyze-header-dump", {"v.hdr"}).status, 1);
  EXPECT_EQ(run("analyze-header-dump", {"none"}).err, "Can't open:<none>\n");
}

TEST(AnalyzeHeader, NeedsAVoxelTypeAndSizesThatFit) {
  WorkingFolder folder;
  for (const char *type : {"char", "UNKNOWN"}) {
    const Outcome outcome = run("analyze-header-write", {"v.hdr", "-t", type});
    EXPECT_EQ(outcome.status, 1);
    EXPECT_EQ(outcome.out.substr(0, 46), "datatype is an unacceptable datatype \n\nUSAGE: ");
    EXPECT_FALSE(exists("v.hdr"));
  }
  // Sizes are stored as 16-bit integers.
  EXPECT_EQ(run("analyze-header-write", {"v.hdr", "-t", "CHAR", "-d", "70000,1,1"}).err,
            "option -d: a header cannot store a size of 70000\n");
  EXPECT_FALSE(exists("v.hdr"));
  EXPECT_EQ(run("analyze-header-write", {"no/v.hdr", "-t", "CHAR"}).out,
            "unable to create: no/v.hdr\n");
  // Users may name the volume or a NIfTI file instead of a header.
  const std::string volume = std::string("\x5c\1\0\0", 4) + std::string(349, 'v');
  // The file begins with 348, as a header does, but is 353 bytes long, 5 more than a header.
  writeText("v.img", volume);
  EXPECT_EQ(run("analyze-header-write", {"v.img", "-t", "CHAR"}).status, 1);
  EXPECT_EQ(readText("v.img"), volume);
  // Writes v.hdr with the given sizes and returns the complaints. The tool compares them with
  // v.img, which must still be there from the step above.
  const auto warning = [](const char *slices) {
    return run("analyze-header-write", {"v.hdr", "-t", "CHAR", "-d", slices}).err;
  };
  EXPECT_EQ(warning("1,1,353"), "");
  EXPECT_EQ(warning("1,1,4"), "v.img: has 353 bytes, but v.hdr describes 4; check -d, -t and -n\n");
}

TEST(ByteOrder, IsReversedInEachNumber) {
  WorkingFolder folder;
  const struct {
    const char *itemBytes, *expected, *warning;
  } cases[] = {{"2", "1032547698", ""},
               {"4", "3210765489",
                "in: the length is no multiple of 4 bytes, so the last 2 bytes are copied\n"},
               {"8", "7654321089",
                "in: the length is no multiple of 8 bytes, so the last 2 bytes are copied\n"}};
  // With items of 4 bytes, 0123 and 4567 are reversed and 89 stays at the end. A second reversal
  // must therefore restore the text.
  for (const auto &c : cases) {
    writeText("in", "0123456789");
    EXPECT_EQ(run("byte-order-flip", {"in", "out", c.itemBytes}).err, c.warning);
    EXPECT_EQ(readText("out"), c.expected);
    // Input and output may be the same file.
    EXPECT_EQ(run("byte-order-flip", {"out", "out", c.itemBytes}).status, 0);
    EXPECT_EQ(readText("out"), "0123456789");
  }
  writeText("in", "");
  EXPECT_EQ(run("byte-order-flip", {"in", "out", "4"}).status, 0);
  EXPECT_EQ(readText("out"), "");
  // /dev/full is a Linux device on which writes fail for lack of space. The complaint goes to
  // standard output.
  writeText("in", "0123");
  EXPECT_EQ(run("byte-order-flip", {"in", "/dev/full", "4"}).out,
            "Error writing in deforamtion field\n");
  const Outcome refused = run("byte-order-flip", {"in", "out3", "3"});
  EXPECT_EQ(refused.status, 1);
  EXPECT_EQ(refused.out, "the bytes number must be 2(short) 4(int/flaot) 8(double/long)\n");
  EXPECT_FALSE(exists("out3"));
}
