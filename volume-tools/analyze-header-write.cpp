// Writes an Analyze header for a raw volume, so that image programs can read it.
#include <cstring>

#include "lib/program/files.h"
#include "lib/program/option_lines.h"
#include "volume-tools/analyze_header.h"

namespace fs = std::filesystem;

// The name is what the user gives to -t, code goes into datatype, and bits is the size of one
// voxel, which also serves to work out the expected length of the volume.
constexpr struct {
  const char *name;
  int code, bits;
} voxelTypes[] = {{"BINARY", 1, 1},  {"CHAR", 2, 8},      {"SHORT", 4, 16},   {"INT", 8, 32},
                  {"FLOAT", 16, 32}, {"COMPLEX", 32, 64}, {"DOUBLE", 64, 64}, {"RGB", 128, 24}};

int main(int argc, char **argv) {
  // Starts with all zeros, so the fields that are not set below are written as 0 or empty text.
  dsr header = {};
  auto &dim = header.dime.dim;
  auto &pixdim = header.dime.pixdim;
  // These are ints, although the header stores 16-bit numbers, so that sizes that are too large
  // can still be recognised after the options are read.
  int sizes[] = {256, 256, 124, 1};
  pixdim[1] = pixdim[2] = 0.9375;
  pixdim[3] = 1.5;
  // Marks the type as not chosen. No code in voxelTypes is negative.
  header.dime.datatype = -1;
  bool verbose = false;

  const std::string usage = readOptionLines(
      argc, argv, 1,
      "<header file>\n\tThe volume must have the same name, but end in .img instead of .hdr.",
      {{'d', "number of columns, rows and slices", &sizes[0], &sizes[1], &sizes[2]},
       {'r', "voxel width, voxel height and slice spacing, in mm", &pixdim[1], &pixdim[2],
        &pixdim[3]},
       {Option('t',
               [&](const char *name) {
                 // The comparison is exact, including upper case. A name that is not in the table
                 // changes nothing, so without an earlier valid -t the type stays -1 and is
                 // reported further down.
                 for (const auto &type : voxelTypes)
                   if (strcmp(name, type.name) == 0) {
                     header.dime.datatype = type.code;
                     header.dime.bitpix = type.bits;
                   }
               }),
        "voxel type, required: CHAR (bytes, also masks), SHORT (signed 16-bit), INT, FLOAT, "
        "DOUBLE, COMPLEX, RGB or BINARY (one bit)",
        {"<string>", ""}},
       {'n', "number of volumes in the file", &sizes[3]},
       {'v', "print size, voxel size and type", &verbose}},
      UnknownOption::showsUsage);
  // dim[0] is the number of dimensions; the sizes follow in dim[1] to dim[4].
  dim[0] = 4;
  for (int i = 0; i < 4; i++) {
    // Checked before the number is narrowed to 16 bits, where 40000 would turn into -25536.
    if (sizes[i] < 1 || sizes[i] > INT16_MAX)
      fail("option -%c: a header cannot store a size of %d", i < 3 ? 'd' : 'n', sizes[i]);
    dim[i + 1] = sizes[i];
  }
  const char *output = argv[1];

  if (verbose) {
    printf(" dimension is %d,%d,%d\n", dim[1], dim[2], dim[3]);
    printf("resolution is %f,%f,%f\n", pixdim[1], pixdim[2], pixdim[3]);
    printf(" volume number is %d, type is %d\n", dim[4], header.dime.datatype);
  }
  // Tested before the output is touched.
  if (header.dime.datatype < 0) {
    printf("datatype is an unacceptable datatype \n\n");
    showUsage(usage.c_str());
  }

  header.hk.sizeof_hdr = sizeof header;
  header.hk.regular = 'r';
  header.dime.vox_units[0] = header.dime.cal_units[0] = ' ';
  // Users may name the volume or a NIfTI file. The header of a NIfTI pair has 352 bytes.
  if (fs::is_regular_file(output) && fs::file_size(output) > 352)
    fail("%s: is longer than a header, so it is not replaced. Name the header, such as scan.hdr",
         output);
  // Mode "a" does not truncate, so trying to open an existing header this way leaves its content
  // in place.
  announceOpenFailure(output, "a", "unable to create: " + std::string(output) + "\n");
  OutputFile(output).value(header);

  const fs::path volume = fs::path(output).replace_extension(".img");
  // The first factor is widened so that the product is not computed as an int. Adding 7 rounds up
  // to whole bytes: 10 BINARY voxels need 2 bytes. With the default sizes, SHORT gives 16252928
  // bytes.
  const uintmax_t bits = uintmax_t(dim[1]) * dim[2] * dim[3] * dim[4] * header.dime.bitpix,
                  bytes = (bits + 7) / 8;
  // The header has already been written at this point. A volume of another length only causes a
  // warning, and a missing one is accepted silently.
  if (fs::is_regular_file(volume) && fs::file_size(volume) != bytes)
    warn("%s: has %ju bytes, but %s describes %ju; check -d, -t and -n", volume.c_str(),
         fs::file_size(volume), output, bytes);
}
