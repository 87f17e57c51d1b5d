// Writes a volume in which the voxels at tag points are marked.
#include <cmath>
#include <sstream>

#include "lib/program/option_lines.h"
#include "lib/volume/trilinear.h"
#include "lib/volume/volume_files.h"
#include "mesh-tools/tag_points.h"

namespace {

// A point consists of three coordinates, three numbers that are not used here, and an optional
// label.
class TagReader {
 public:
  explicit TagReader(const std::string &path) : file_(path) {
    std::istringstream header(tagHeader);
    for (std::string expected; header >> expected;) {
      char word[32] = "";
      if (fscanf(file_.stream(), "%31s", word) != 1 || word != expected)
        fail("%s: is not an MNI Tag Point File for one volume", path.c_str());
    }
  }

  // Reads the next point. Returns false at the end of the list.
  bool next(Fvector3d &point) {
    int c = nextCharacter();
    if (c == '"') {
      while ((c = fgetc(file_.stream())) != '"')
        if (c == EOF) fail("%s: a label has no closing quotation mark", file_.path().c_str());
      c = nextCharacter();
    }
    if (c == ';' || c == EOF) return false;
    ungetc(c, file_.stream());
    float unused;
    if (fscanf(file_.stream(), "%f%f%f%f%f%f", &point.x, &point.y, &point.z, &unused, &unused,
               &unused) != 6)
      fail("%s: after %d points, six numbers or a semicolon are expected", file_.path().c_str(),
           points_);
    points_++;
    return true;
  }

 private:
  int nextCharacter() {
    int c;
    do {
      c = fgetc(file_.stream());
    } while (isspace(c));
    return c;
  }

  InputFile file_;
  int points_ = 0;
};

}  // namespace

int main(int argc, char **argv) {
  TagGrid grid;
  readOptionLines(argc, argv, 3,
                  "<brainImag_file> <tag_file> <output_file>\n\tThe first file only determines the "
                  "number of slices.",
                  grid.options());
  grid.check();
  printf("\nimage_size=%d\n", grid.image_size);
  auto marks = Volume<unsigned char>::like(
      ReadImg<unsigned char>(argv[1], grid.image_size, grid.image_size));
  printf("slice number = %d\n", marks.slices());

  TagReader tags(argv[2]);
  for (Fvector3d p; tags.next(p);) {
    const int row = nearestIndex(std::fabs(p.y) / grid.ratioY, marks.rows()),
              column = nearestIndex(p.x / grid.ratioX, marks.columns()),
              slice = nearestIndex(p.z / grid.ratioZ, marks.slices());
    if (row >= 0 && column >= 0 && slice >= 0) marks[slice][row][column] = 255;
  }
  WriteImg(argv[3], marks);
  puts("\ntransformation finished!");
  return 0;
}
