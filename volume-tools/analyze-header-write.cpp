// Writes the Analyze header that the image-library programs need beside a raw volume.
#include <cstring>

#include "lib/program/command_line.h"
#include "lib/program/files.h"
#include "volume-tools/analyze_header.h"

constexpr char usage[] =
    "USAGE: "
    "\33[40;31m analyze-header-write hdrFilename [options] \n\t  "
    "\33[31;32m -d<int>,<int>,<int>          :width,height,slicenumber(256,256,124 default)\n\t  "
    "\33[31;33m -r<float>,<float>,<float>    :resolution in width,height,depth"
    "(0.9375,0.9375,1.5 defautl)\n\t  "
    "\33[31;34m -t<string>                   :datatype, must be given: BINARY, CHAR, SHORT,INT, "
    "FLOAT, COMPLEX, DOUBLE, or RGB\n\t  "
    "\33[31;35m -n<int>                      :number of volumes (1 default)\n\t  "
    "\33[31;36m -v                           :print the dimension, resolution and datatype\n"
    "\33[0m\n";

constexpr struct {
  const char *name;
  int code, bits;
} voxelTypes[] = {{"BINARY", 1, 1},  {"CHAR", 2, 8},      {"SHORT", 4, 16},   {"INT", 8, 32},
                  {"FLOAT", 16, 32}, {"COMPLEX", 32, 64}, {"DOUBLE", 64, 64}, {"RGB", 128, 24}};

int main(int argc, char **argv) {
  dsr header = {};
  auto &dim = header.dime.dim;
  auto &pixdim = header.dime.pixdim;
  int sizes[] = {256, 256, 124, 1};
  pixdim[1] = pixdim[2] = 0.9375;
  pixdim[3] = 1.5;
  header.dime.datatype = -1;
  bool verbose = false;

  readCommandLine(argc, argv, 1, usage,
                  {{'d', &sizes[0], &sizes[1], &sizes[2]},
                   {'r', &pixdim[1], &pixdim[2], &pixdim[3]},
                   {'t',
                    [&](const char *name) {
                      for (const auto &type : voxelTypes)
                        if (strcmp(name, type.name) == 0) {
                          header.dime.datatype = type.code;
                          header.dime.bitpix = type.bits;
                        }
                    }},
                   {'n', &sizes[3]},
                   {'v', &verbose}},
                  UnknownOption::showsUsage);
  dim[0] = 4;
  for (int i = 0; i < 4; i++) {
    if (sizes[i] < 1 || sizes[i] > INT16_MAX)
      fail("option -%c: a header cannot hold a size of %d", i < 3 ? 'd' : 'n', sizes[i]);
    dim[i + 1] = sizes[i];
  }
  const char *output = argv[1];

  if (verbose) {
    printf(" dimension is %d,%d,%d\n", dim[1], dim[2], dim[3]);
    printf("resolution is %f,%f,%f\n", pixdim[1], pixdim[2], pixdim[3]);
    printf(" volume number is %d, type is %d\n", dim[4], header.dime.datatype);
  }
  if (header.dime.datatype < 0) {
    printf("datatype is an unacceptable datatype \n\n");
    showUsage(usage);
  }

  header.hk.sizeof_hdr = sizeof header;
  header.hk.regular = 'r';
  header.dime.vox_units[0] = header.dime.cal_units[0] = ' ';
  announceOpenFailure(output, "a", "unable to create: " + std::string(output) + "\n");
  OutputFile(output).value(header);
}
