/*
 * Reads triples of numbers up to the end of the file: an incomplete last triple is dropped
 * silently, but unreadable text or an unopened file is fatal.
 */
#include "patch-vote/point_file.h"

#include <fstream>

#include "libvolume/fail.h"

std::vector<Point> readPoints(const std::string &name, bool countsUnfinished) {
  std::ifstream file(name);
  std::vector<Point> points;
  for (Point p; file >> p[0] >> p[1] >> p[2];)
    if (countsUnfinished || !file.eof()) points.push_back(p);
  if (!file.eof())
    fail("%s: point %zu does not hold three numbers", name.c_str(), points.size() + 1);
  return points;
}
