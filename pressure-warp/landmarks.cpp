#include "pressure-warp/landmarks.h"

#include <algorithm>
#include <filesystem>

#include "lib/field/field_files.h"
#include "lib/program/files.h"
#include "lib/program/leftovers.h"
#include "lib/program/start_program.h"
#include "lib/volume/volume.h"

namespace fs = std::filesystem;

namespace {

// Scratch files. The external programs expect these names.
const std::string infoFile = "infofile000", mixedLandmarks = "mixedlands000",
                  convertedLandmarks = "temporary000", splitSources = "separatelands1000",
                  splitTargets = "separatelands2000";

// Runs an external program that creates these files, and ends this program if one of them is
// missing. Scripts may return any status, so the files are used even if the external program fails,
// unless they are empty. Files from an earlier run are set aside first and restored if they are not
// replaced.
void make(const std::vector<std::string> &files, const std::vector<std::string> &command) {
  std::string missing;
  {
    const SignalsWait wait;
    const std::vector<EarlierFile> earlier(files.begin(), files.end());
    const bool worked = startProgram(command);
    std::error_code none;
    for (const std::string &file : files) {
      // A program that was killed may have created the file without writing to it.
      if (!worked && fs::is_empty(file, none)) fs::remove(file, none);
      if (missing.empty() && !fs::exists(file, none)) missing = file;
    }
  }
  if (!missing.empty()) fail("%s: not written by %s", missing.c_str(), command[0].c_str());
}

void placeLandmarks(const Settings &s) {
  puts("Please provide landmarks");
  OutputFile info(infoFile);
  info.print("%s\n%d\n%s\n0\n%s\ndummy\n", s.input.c_str(), s.talairach / 2, s.target.c_str(),
             mixedLandmarks.c_str());
  info.close();
  make({mixedLandmarks}, {"error", "-" + infoFile});
  make({convertedLandmarks}, {"brelt_to_lands", mixedLandmarks, convertedLandmarks});
  rename(convertedLandmarks.c_str(), mixedLandmarks.c_str());
}

// Converts from voxels to grid units. Grid slices also include the empty ones below the data.
Fvector3d gridPosition(const Fvector3d &voxel, const Settings &s) {
  const Fvector3d p = voxel / s.spacing;
  return {p.x, p.y, p.z + s.offset};
}

// Whether a position lies on a grid of this size, or less than one step outside it.
bool isOnGrid(const Fvector3d &p, const Ivector3d &size) {
  return p.x > -1 && p.x < size.x && p.y > -1 && p.y < size.y && p.z > -1 && p.z < size.z;
}

// The first and the last of n grid points never move, so landmarks between them are tied to the
// nearest movable point.
int nearestGridPoint(float coordinate, int n) {
  if (coordinate <= 0) return 0;
  if (coordinate >= n - 1) return n - 1;
  return std::max(std::min(int(coordinate + 0.5f), n - 2), 1);
}

}  // namespace

std::vector<Landmark> readLandmarks(const Settings &s) {
  // Read these files first, so that errors show up before the user spends an hour placing
  // landmarks.
  auto sources = readPointList(s.sourcePoints), targets = readPointList(s.targetPoints);
  requireTargets(sources, s.sourcePoints, targets, s.targetPoints);
  if (s.placeLandmarks) {
    if (!s.reuseLandmarks) placeLandmarks(s);
    make({splitSources, splitTargets},
         {"split_markers", mixedLandmarks, splitSources, splitTargets, std::to_string(s.window)});
    const auto from = readItems<Fvector3d>(splitSources), to = readItems<Fvector3d>(splitTargets);
    for (const std::string &path : {infoFile, splitSources, splitTargets}) remove(path.c_str());
    requireTargets(from, splitSources, to, splitTargets);
    sources.insert(sources.begin(), from.begin(), from.end());
    targets.insert(targets.begin(), to.begin(), to.begin() + from.size());
  }
  const int count = int(sources.size());
  printf("Total number of corresponding points: %d\nDONE\n", count);
  puts("READING CORRESPONDENCE FILES...DONE");

  std::vector<Landmark> landmarks;
  const Ivector3d size = {s.gridSide, s.gridSide, s.gridSlices};
  // Target points may lie beyond the grid's last points.
  const int reach = std::max({256, s.gridSide, s.gridSlices});
  for (int n = 0; n < count; n++) {
    const Fvector3d source = gridPosition(sources[n], s), target = gridPosition(targets[n], s);
    if (!isOnGrid(source, size) || !isOnGrid(target, {reach, reach, reach})) continue;
    const Ivector3d tied = {nearestGridPoint(source.x, size.x), nearestGridPoint(source.y, size.y),
                            nearestGridPoint(source.z, size.z)};
    landmarks.push_back({source, target, tied});
  }
  if (landmarks.size() < sources.size())
    warn("%d of %d landmarks lie outside the grid and are ignored", count - int(landmarks.size()),
         count);
  printf("DONE\nDETERMINING  THE  I AND F FUNCTIONS fOR %d POINTS\n", count);
  return landmarks;
}

Volume<Spring> tieLandmarks(const Settings &s, const std::vector<Landmark> &landmarks) {
  Volume<Spring> springs(s.gridSide, s.gridSide, s.gridSlices);
  for (const auto &[source, target, tied] : landmarks) {
    const Fvector3d moved = target - source;
    springs[tied] = {1, {tied.x + moved.x, tied.y + moved.y, tied.z + moved.z}};
  }
  return springs;
}
