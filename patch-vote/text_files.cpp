/*
 * Reads a whole file into a stream in memory and parses points from it.
 */
#include "patch-vote/text_files.h"

#include "lib/program/files.h"

std::istringstream openText(const std::string &name) {
  const auto text = readItems<char>(name);
  return std::istringstream({text.begin(), text.end()});
}

std::vector<Point> readPoints(const std::string &name, bool countsUnfinished) {
  std::istringstream file = openText(name);
  std::vector<Point> points;
  // The end is reached while reading the third number only if nothing follows it, not even white
  // space.
  for (Point p; file >> p[0] >> p[1] >> p[2];)
    if (countsUnfinished || !file.eof()) points.push_back(p);
  // The loop also stops at a word that is not a number, and then the end is not reached.
  if (!file.eof())
    fail("%s: point %zu does not consist of three numbers", name.c_str(), points.size() + 1);
  return points;
}
