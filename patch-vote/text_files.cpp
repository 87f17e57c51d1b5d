#include "patch-vote/text_files.h"

#include <cerrno>
#include <cstring>
#include <filesystem>

#include "lib/program/fail.h"

std::ifstream openText(const std::string &name) {
  std::ifstream file(name);
  // The system opens folders, too.
  if (file && std::filesystem::is_directory(name)) fail("%s: %s", name.c_str(), strerror(EISDIR));
  if (!file) fail("%s: %s", name.c_str(), strerror(errno));
  return file;
}

std::vector<Point> readPoints(const std::string &name, bool countsUnfinished) {
  std::ifstream file = openText(name);
  std::vector<Point> points;
  for (Point p; file >> p[0] >> p[1] >> p[2];)
    if (countsUnfinished || !file.eof()) points.push_back(p);
  if (!file.eof())
    fail("%s: point %zu does not hold three numbers", name.c_str(), points.size() + 1);
  return points;
}
