// Writes a volume in which the voxels at tag points are marked.
#include <cmath>
#include <iterator>

#include "lib/program/option_lines.h"
#include "lib/program/text_files.h"
#include "lib/volume/trilinear.h"
#include "lib/volume/volume_files.h"
#include "mesh-tools/tag_points.h"

namespace {

// Returns the text of a file without labels, which are in quotation marks, and without comments,
// which begin with % or # and end with the line.
std::string readNumbersOnly(const std::string &path) {
  const std::string text = openText(path).str();
  std::string rest;
  for (size_t i = 0; i < text.size();) {
    if (text[i] == '"') {
      i = text.find('"', i + 1);
      if (i++ == text.npos) fail("%s: a label has no closing quotation mark", path.c_str());
    } else if (text[i] == '%' || text[i] == '#') {
      i = text.find('\n', i);
    } else {
      rest += text[i++];
    }
  }
  return rest;
}

// Returns the points of a tag point file. Each line contains the three coordinates of a point, and
// may contain three more numbers, which are not used.
std::vector<Fvector3d> readTags(const std::string &path) {
  std::istringstream file(readNumbersOnly(path));
  std::istringstream header(tagHeader);
  for (std::string expected, word; header >> expected;)
    if (!(file >> word) || word != expected)
      fail("%s: is not an MNI Tag Point File for one volume", path.c_str());

  std::string list;
  std::getline(file, list, ';');
  std::istringstream lines(list);
  std::vector<Fvector3d> points;
  for (std::string line; std::getline(lines, line);) {
    std::istringstream text(line);
    const std::vector<float> numbers{std::istream_iterator<float>(text), {}};
    if (!text.eof() || (numbers.size() != 3 && numbers.size() % 6 != 0))
      fail("%s: after %zu points, three or six numbers are expected, not '%s'", path.c_str(),
           points.size(), line.c_str());
    for (size_t n = 0; n < numbers.size(); n += 6)
      points.push_back({numbers[n], numbers[n + 1], numbers[n + 2]});
  }
  return points;
}

}  // namespace

int main(int argc, char **argv) {
  TagGrid grid;
  readOptionLines(
      argc, argv, 3,
      std::string("<brainImag_file> <tag_file> <output_file>\n\tSets the voxels at the "
                  "points to 255. The first file only determines the number of slices.") +
          tagAxes + " The sign of y is ignored.",
      grid.options());
  grid.check();
  printf("\nimage_size=%d\n", grid.image_size);
  auto marks = Volume<unsigned char>::like(
      ReadImg<unsigned char>(argv[1], grid.image_size, grid.image_size));
  printf("slice number = %d\n", marks.slices());

  int outside = 0;
  for (const Fvector3d &p : readTags(argv[2])) {
    const int row = nearestIndex(std::fabs(p.y) / grid.ratioY, marks.rows()),
              column = nearestIndex(p.x / grid.ratioX, marks.columns()),
              slice = nearestIndex(p.z / grid.ratioZ, marks.slices());
    if (row >= 0 && column >= 0 && slice >= 0)
      marks[slice][row][column] = 255;
    else
      outside++;
  }
  if (outside > 0) warn("%s: points outside the volume, which are left out: %d", argv[2], outside);
  WriteImg(argv[3], marks);
  puts("\ntransformation finished!");
  return 0;
}
