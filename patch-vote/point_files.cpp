/*
 * Parses a text file into points, and rejects or warns about lists that would parse but probably
 * mean something else.
 */
#include "patch-vote/point_files.h"

#include "lib/program/text_files.h"

std::vector<Point> readPoints(const std::string &name, bool countsUnfinished) {
  std::istringstream file = openText(name);
  // Users may give the list of slice-mass-center, or number their points. Such lists would be read
  // across line ends.
  std::string line;
  float x, y, z, more, next;
  getline(file, line);
  // Only the count matters here. "12.5 80" gives 2 and "1 12.5 80 3" gives 4; both would be
  // regrouped into wrong triples.
  const int numbers = sscanf(line.c_str(), "%f%f%f%f%f", &x, &y, &z, &more, &next);
  if (numbers == 2 || numbers == 4)
    fail("%s: each point needs three numbers: column, row and slice", name.c_str());
  // getline() has consumed the first line, so reading restarts from the full text.
  file = std::istringstream(file.str());
  std::vector<Point> points;
  for (Point p; file >> p[0];) {
    // Reaching the end while reading the third number means that nothing follows it.
    const bool isWhole = bool(file >> p[1] >> p[2]);
    if (isWhole && (countsUnfinished || !file.eof()))
      points.push_back(p);
    else if (file.eof())
      warn("%s: the last point is ignored, because %s", name.c_str(),
           isWhole ? "no line end follows it" : "a number is missing in this or an earlier line");
  }
  for (const Point &p : points)
    if (p[0] == 0 && p[1] == 0) {
      warn("%s: contains points in column 0 and row 0; remove those of slices without rectum",
           name.c_str());
      break;
    }
  // Without the end reached, the loop stopped at text that is not a number.
  if (!file.eof())
    fail("%s: point %zu does not consist of three numbers", name.c_str(), points.size() + 1);
  return points;
}
