// Stand-in for the external programs that register atlases and apply fields. The name by which it
// is started selects the program. Headers are text files with the size of the volume and the number
// of voxels by which it was shifted.
//
// The environment variable STAND_IN_FAILS contains the name of a program that must fail, and a
// number. If the number is below 10, the program does nothing and exits with this status.
// Otherwise, its result is cut or extended to this number of bytes; only flirt supports this.
// "-again" after the name means the program's second call, for the labels.
#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>

#include "lib/field/affine_file.h"
#include "lib/volume/volume_files.h"

namespace {

namespace fs = std::filesystem;

using Bytes = Volume<unsigned char>;

struct Header {
  int rows, columns, slices;
  Ivector3d moved;
};

std::string withEnding(const std::string &name, const char *ending) {
  return fs::path(name).replace_extension(ending);
}

Header readHeader(const std::string &name) {
  std::ifstream file(withEnding(name, ".hdr"));
  Header h;
  file >> h.rows >> h.columns >> h.slices >> h.moved.x >> h.moved.y >> h.moved.z;
  if (!file) fail("%s: no header", name.c_str());
  return h;
}

Bytes readVolume(const std::string &name, const Header &h) {
  return ReadImg<unsigned char>(withEnding(name, ".img"), h.rows, h.columns, h.slices);
}

// The matrix maps the atlas to the target. Its axes are in the order column, row, slice.
void writeMatrix(const std::string &path, const Ivector3d &moved) {
  std::ofstream(path) << "1 0 0 " << -moved.y << "\n0 1 0 " << -moved.x << "\n0 0 1 " << -moved.z
                      << "\n0 0 0 1\n";
}
Ivector3d readMatrix(const std::string &path) {
  std::ifstream file(path);
  double m[16];
  for (double &element : m) file >> element;
  return {-int(m[7]), -int(m[3]), -int(m[11])};
}

void flirt(std::map<std::string, std::string> options) {
  const Header header = readHeader(options["-in"]);
  const Bytes image = readVolume(options["-in"], header);
  if (options.count("-omat")) writeMatrix(options["-omat"], header.moved);
  const Ivector3d moved = readMatrix(options[options.count("-omat") ? "-omat" : "-init"]);
  Bytes result = Bytes::like(image);
  for (int k = 0; k < image.slices(); k++)
    for (int i = 0; i < image.rows(); i++)
      for (int j = 0; j < image.columns(); j++) {
        const Ivector3d from = Ivector3d{i, j, k} + moved;
        if (image.contains(from)) result[k][i][j] = image[from];
      }
  WriteImg(withEnding(options["-out"], ".img"), result);
  std::ofstream(withEnding(options["-out"], ".hdr")) << "written by flirt\n";
}

void demons(std::map<std::string, std::string> options) {
  const Header header = readHeader(options["-f"]);
  WriteImg(withEnding(options["-o"], ".img"), readVolume(options["-m"], header));
  WriteImg(withEnding(options["-u"], ".img"), readVolume(options["-w"], header));
  WriteImg(options["-O"], Volume<Fvector3d>(header.rows, header.columns, header.slices));
}

void applyField(char **argv, std::map<std::string, std::string> options) {
  int rows, columns, slices;
  sscanf(options["-v"].c_str(), "%d,%d,%d", &rows, &columns, &slices);
  auto field = ReadImg<Fvector3d>(argv[1], rows, columns, slices);
  if (options.count("-s")) {
    const AffineMap map = inverseFileMap(RequireTransformation(options["-s"]));
    for (int k = 0; k < slices; k++)
      for (int i = 0; i < rows; i++)
        for (int j = 0; j < columns; j++) {
          const Fvector3d voxel = {float(i), float(j), float(k)};
          field[k][i][j] = map(voxel + field[k][i][j]) - voxel;
        }
    WriteImg(argv[2], field);
  } else {
    const auto image = ReadImg<unsigned char>(argv[2], rows, columns, slices);
    WriteImg(argv[3], warpVolume(image, field, !options.count("-I")));
  }
}

}  // namespace

int main(int argc, char **argv) {
  std::map<std::string, std::string> options;
  for (int i = 1; i < argc; i++) options[argv[i]] = i + 1 < argc ? argv[i + 1] : "";
  const std::string program = fs::path(argv[0]).filename();
  const std::string step =
      program + (options.count("-applyxfm") || options.count("-I") ? "-again" : "");
  std::string failing;
  int how = 0;
  if (const char *text = getenv("STAND_IN_FAILS")) std::istringstream(text) >> failing >> how;
  const bool fails = failing == step;
  if (fails && how < 10) return how;
  if (program == "flirt")
    flirt(options);
  else if (program == "DemonsRegistration")
    demons(options);
  else if (program == "field-mha-unpack")
    fs::copy_file(argv[1], argv[2], fs::copy_options::overwrite_existing);
  else
    applyField(argv, options);
  if (fails) fs::resize_file(withEnding(options["-out"], ".img"), how);
}
