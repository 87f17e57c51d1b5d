/*
 * Reads and writes point lists as text. One template parses both integer and real points, and
 * another formats them, so files and standard output get identical text. The public functions only
 * choose the point type and the matching scan format.
 */
#include "toolkit/xyz/points.h"

namespace xyz {

namespace {

// `format` must suit the component type, since fscanf stores through the pointers unchecked: %d
// for int, %f for float.
template <class Point>
std::vector<Point> readList(const std::string &path, const char *format) {
  announceOpenFailure(path, "r", "file open failed, read_points(" + path + ")\n");
  InputFile file(path);
  // Each point takes up more than one byte of text, so a count above the file's length must be
  // wrong.
  int count = 0;
  if (fscanf(file.stream(), "%d", &count) != 1 || count < 0 || count > file.length())
    fail("%s: the number of points in the first line is missing or invalid", path.c_str());
  std::vector<Point> list(count);
  for (Point &p : list)
    if (fscanf(file.stream(), format, &p.x, &p.y, &p.z) != 3) break;
  return list;
}

template <class Point>
std::string textOf(const std::vector<Point> &list) {
  std::string text = std::to_string(list.size()) + "\n";
  // std::to_string writes reals with six decimals, so 0.0000001 is stored as 0.000000.
  for (const Point &p : list)
    text += std::to_string(p.x) + "," + std::to_string(p.y) + "," + std::to_string(p.z) + "\n";
  return text;
}

void writeText(const std::string &text, const std::string &path) {
  announceOpenFailure(path, "a", "file open failed, write_points\n");
  OutputFile file(path);
  file.write(text.data(), text.size());
  file.close();
}

}  // namespace

points read_points(const std::string &path) {
  return readList<Ivector3d>(path, "%d,%d,%d");
}
fpoints read_fpoints(const std::string &path) {
  return readList<Fvector3d>(path, "%f,%f,%f");
}

void write_points(const points &list, const std::string &path) {
  writeText(textOf(list), path);
}
void write_fpoints(const fpoints &list, const std::string &path) {
  writeText(textOf(list), path);
}

void display_points(const points &list) {
  fputs(textOf(list).c_str(), stdout);
}
void display_fpoints(const fpoints &list) {
  fputs(textOf(list).c_str(), stdout);
}

}  // namespace xyz
