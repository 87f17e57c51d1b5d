// Stand-in for the programs that the atlas programs call. It imitates the external ones, and starts
// those of this collection after logging the call. Images are Analyze pairs. The stand-in never
// moves anything: all fields are zero-filled.
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <iostream>
#include <map>
#include <vector>

#include "tests/support/stand_in_log.h"

namespace {

using std::filesystem::path;

void copyPair(path from, path to) {
  for (const char *ending : {".img", ".hdr"})
    copy_file(from.replace_extension(ending), to.replace_extension(ending),
              std::filesystem::copy_options::overwrite_existing);
}

void writeZeros(const std::string &name, size_t bytes) {
  std::ofstream(name, std::ios::binary) << std::string(bytes, '\0');
}

// Writes an image of one voxel.
void writeVoxel(const std::string &name) {
  writeZeros(name + ".img", 1);
  const std::string header = "'" PROGRAM_FOLDER "/analyze-header-write' " + name + ".hdr";
  if (system((header + " -d1,1,1 -r1,1,1 -tCHAR >/dev/null").c_str()) != 0) exit(1);
}

// Writes a zero-filled field on an image's grid.
void writeField(path name, path image) {
  char header[348];
  std::ifstream(image.replace_extension(".hdr"), std::ios::binary).read(header, sizeof header);
  short size[4];  // number of dimensions, then the sizes along x, y and z
  memcpy(size, &header[40], sizeof size);
  const std::string data = path(name).replace_extension(".raw");
  std::ofstream(name) << "ObjectType = Image\nNDims = 3\nDimSize = " << size[1] << " " << size[2]
                      << " " << size[3]
                      << "\nElementNumberOfChannels = 3\nElementType = MET_FLOAT\n"
                      << "ElementDataFile = " << data << "\n";
  writeZeros(data, 12 * size_t(size[1]) * size[2] * size[3]);
}

// Writes an image on the grid of another one. All its voxels have the value of the first voxel of
// `image`.
void spread(const std::string &image, const std::string &grid, const std::string &output) {
  copyPair(grid, output);
  float value;
  std::ifstream(image, std::ios::binary).read((char *)&value, sizeof value);
  const std::vector<float> voxels(file_size(path(grid)) / sizeof value, value);
  std::ofstream(output, std::ios::binary)
      .write((const char *)voxels.data(), voxels.size() * sizeof value);
}

void registerSeries(const std::string &prefix, int count) {
  for (int u = 1; u <= count; u++) {
    const std::string image = prefix + "0" + std::to_string(u) + "_qmv.img",
                      field = "Field.1.img.1to" + std::to_string(u);
    copy_file(image, image + ".iso_y1", std::filesystem::copy_options::overwrite_existing);
    for (const char *ending : {"", ".reverse"})
      if (u > 1) writeZeros(field + ending, 12 * file_size(path(image)));
  }
}

}  // namespace

int main(int argc, char **argv) {
  const std::string name = path(argv[0]).filename();
  if (onlyLogs(argc, argv)) {
    // The drivers check whether result files are new, so give existing files a new date.
    if (name == "cat") std::cout << std::ifstream(argv[1]).rdbuf();
    if (name == "scaled-8bit-export" && exists(path(argv[1]))) std::ofstream(argv[2]) << "made";
    if (name == "population-mean-demons") writeVoxel("CurrentMeanImage");
    if (name == "ZORVAN_command") writeVoxel("mean_output_reg");
    for (int i = 1; i < argc; i++)
      if (is_regular_file(path(argv[i])))
        last_write_time(path(argv[i]), std::filesystem::file_time_type::clock::now());
    return 0;
  }
  std::map<std::string, std::string> option;
  for (int i = 1; i + 1 < argc; i++) option[argv[i]] = argv[i + 1];

  if (name.rfind("DemonsRegistration", 0) == 0) {
    if (option.count("-b") && !exists(path(option["-b"]))) return 1;
    copyPair(option["-m"], option["-o"]);
    writeField(option["-O"], option["-f"]);
  } else if (name.rfind("flirt", 0) == 0) {
    spread(option["-in"], option["-ref"], option["-out"]);
    std::ofstream(option["-omat"]) << "1 0 0 0\n0 1 0 0\n0 0 1 0\n0 0 0 1\n";
  } else if (name == "tone-curve-align") {
    copyPair(argv[2], argv[3]);
  } else if (name == "elastix") {
    copyPair(option["-m"], "result.0.img");
    std::ofstream("TransformParameters.0.txt") << option["-m"];
  } else if (name == "makeaheader") {
    const std::string size = std::string("-d") + argv[3] + "," + argv[4] + "," + argv[5];
    execlp("analyze-header-write", "analyze-header-write", argv[1], size.c_str(), "-r1,1,1",
           "-tCHAR", nullptr);
    return 1;
  } else if (name == "ConvertITKDemonToVORMEX") {
    copy_file(argv[1], argv[2], std::filesystem::copy_options::overwrite_existing);
    copy_file(path(argv[1]).replace_extension(".raw"), path(argv[2]).replace_extension(".raw"),
              std::filesystem::copy_options::overwrite_existing);
  } else if (name.rfind("cohort-series-warp", 0) == 0) {
    registerSeries(argv[1], atoi(argv[2]));
  } else if (name == "ZORVAN_command") {
    std::string first;
    std::ifstream(argv[2]) >> first;
    copyPair(first, "mean_output_reg.img");
  } else {
    execv((PROGRAM_FOLDER "/" + name).c_str(), argv);
    return 1;
  }
}
