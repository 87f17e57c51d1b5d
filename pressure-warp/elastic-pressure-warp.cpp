// Warps a brain volume like an elastic body, driven by landmarks, by a pressure in its ventricles
// and by the boundary of the target's ventricles.
#include <cmath>

#include "lib/field/field_files.h"
#include "lib/program/waiting_threads.h"
#include "lib/volume/volume_files.h"
#include "pressure-warp/boundary_pull.h"
#include "pressure-warp/count_maps.h"
#include "pressure-warp/grid_results.h"
#include "pressure-warp/image_mapping.h"

namespace {

std::vector<Fvector3d> readContours(const Settings &s) {
  if (s.contours.empty()) return {};
  if (!canOpen(s.contours)) fail("Error: Cannot open contour file %s", s.contours.c_str());
  return readPointList(s.contours);
}

// Ends the program if a result cannot be written. This is checked early, because placing landmarks
// by hand may take an hour.
void requirePlaces(const Settings &s) {
  std::vector<std::string> results;
  if (s.makesImage()) results = {s.fieldPath("vector_field_full"), s.imagePath()};
  if (s.writeFields)
    for (const char *field : {"position_field", "vector_field"})
      results.push_back(s.fieldPath(field));
  for (const std::string &result : results) requireWritable(result);
}

Volume<Lanes> startPositions(const Settings &s, const StartMap &start) {
  Volume<Lanes> position(s.gridSide, s.gridSide, s.gridSlices);
  for (int k = 0; k < position.slices(); k++)
    for (int i = 0; i < position.rows(); i++)
      for (int j = 0; j < position.columns(); j++) position[k][i][j] = toLanes(start(k, i, j));
  return position;
}

// Ends the program if the relaxation has diverged.
void requireBalance(const Body &body, const StartMap &start) {
  const Settings &s = body.settings;
  const float farthest = std::max(s.gridSide, s.gridSlices);
  for (int k = 0; k < s.gridSlices; k++)
    for (int i = 0; i < s.gridSide; i++)
      for (int j = 0; j < s.gridSide; j++) {
        const Fvector3d moved = toVector(body.position[k][i][j]) - start(k, i, j);
        for (float way : {moved.x, moved.y, moved.z})
          if (!(std::fabs(way) <= farthest))
            fail("option -w: the relaxation diverges with %g; use a lower value", s.omega);
      }
}

// Runs the solver's stages. Each continues from the positions that the previous one has reached.
void deform(const Ventricles &ventricles, const StartMap &start, Body &body) {
  const Settings &s = body.settings;
  puts("INITIALIZING VECTOR FIELD");
  printf("0 press =  %f\n", s.strain);
  const float strain = s.ventricles ? ventricularStrain(s, ventricles, start) : s.strain;
  printf("1 press =  %f\n", strain);
  printStartMap(s, start);
  printf("DONE\nSTARTING ITERATIONS\ntumor = %d\n", s.tumour);

  int counter = warp(body);
  if (s.ventricles) counter = expand_vents(counter, ventricles, strain, body);
  if (s.boundaryPull) pullBoundary(counter, ventricles, strain, body);
  requireBalance(body, start);
}

Volume<Fvector3d> displacementOf(const Volume<Lanes> &position) {
  auto displacement = Volume<Fvector3d>::like(position);
  for (int k = 0; k < position.slices(); k++)
    for (int i = 0; i < position.rows(); i++)
      for (int j = 0; j < position.columns(); j++)
        displacement[k][i][j] =
            toVector(position[k][i][j]) - Fvector3d{float(i), float(j), float(k)};
  return displacement;
}

}  // namespace

int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  Settings s = readSettings(argc, argv);
  measureVolumes(s);
  printf("READING DATA.....");
  auto input = ReadImg<unsigned char>(s.input, s.side, s.side);
  puts("DONE");
  layGrid(s);
  puts("ALLOCATING MEMORY....DONE");
  const Ventricles ventricles = s.ventricles ? readVentricles(s, input) : Ventricles();
  puts(s.boundaryPull ? "ALLOCATING FOR GRADIENT FORCES\nDONE" : "DONE");
  const Overlays overlays = readOverlays(s);
  const std::vector<Fvector3d> contours = readContours(s);
  requirePlaces(s);
  const std::vector<Landmark> landmarks = readLandmarks(s);

  const StartMap start = makeStartMap(s, landmarks);
  Body body = {s, tieLandmarks(s, landmarks), startPositions(s, start)};
  deform(ventricles, start, body);
  const Volume<Fvector3d> displacement = displacementOf(body.position);

  if (s.writeDeformation) writeDeformation(s, displacement, body.springs);
  if (s.writeFields) writeFields(s, body.position, displacement);
  if (!s.contours.empty()) writeContours(s, displacement, contours);
  // Successful runs that write no image exit with status 1, here and below: scripts expect it.
  if (!s.contours.empty() && s.contoursOnly) return 1;
  if (s.tissueMaps) {
    mapTissues(s, input, displacement);
    return 1;
  }
  if (s.countMap) {
    mapPetCounts(s, input, displacement);
    return 1;
  }
  mapImage(s, input, displacement, overlays);
  return 0;
}
