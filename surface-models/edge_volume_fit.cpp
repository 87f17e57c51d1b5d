/*
 * Prepares a fit to a ready-made edge volume and writes its results. The constructor fills the
 * settings from the command line, loads the edges and stops if none is strong enough, then loads
 * the model and turns its normals round. The scan only yields a printed centre. Saving uses the
 * surface as it is at that moment, so it can be called repeatedly during a fit.
 */
#include "surface-models/edge_volume_fit.h"

#include <algorithm>

#include "lib/volume/extent.h"
#include "lib/volume/volume_files.h"

namespace {

constexpr int side = 256;

}  // namespace

// `takesThreshold` selects between two kinds of program: one with -w and a main part that moves
// first, and one with a fixed threshold for the whole model. Defaults are set before parsing, so
// that options can replace them.
EdgeVolumeFit::EdgeVolumeFit(int argc, char **argv, const char *size, const char *sizeName,
                             int neighbourhood, bool takesThreshold) {
  int display_carved = 255, display_flashNum = 2;
  float display_scale = 1;
  fit.max_nbr = 10;
  fit.Statistical_factor = 0.1f;
  fit.MaxNeighborSize = neighbourhood;
  // Without -w, no option can change this value, so it also decides which volumes are refused
  // below.
  if (!takesThreshold) fit.Edge_threshold = 100;
  // The shared -e and -v are left out, since both return here with texts that depend on the
  // program. The three display values are local: they are parsed and printed, but have no effect
  // on the fit.
  OptionLines options =
      joined({without("ev", searchOptions(fit)),
              shapeOptions(fit, StatisticsEmployedOrNot),
              {{'v', size, &fit.MaxNeighborSize},
               {'e',
                takesThreshold ? "only for models with such a main part: first scale the model by "
                                 "0.85 to 1.35 to the best fit of this part, without a shift"
                               : "first scale the whole model, and shift it by up to 2 slices, to "
                                 "the best fit; rows and columns are not shifted",
                &fit.EstimateTransformOrNot},
               Option('c', &display_carved),
               Option('f', &display_flashNum),
               Option('s', &display_scale)}});
  if (takesThreshold)
    options.push_back({'w',
                       "minimum edge strength, 0 to 255, that attracts the surface; the main part "
                       "always needs 250",
                       &fit.Edge_threshold});
  readOptionLines(
      argc, argv, 2,
      "<edge volume> <scan>" + fitFiles + slicesOf256 +
          " The scan does not affect the result: name the edge volume twice.\n\tCorrect the result "
          "with mesh-shift-rescale -s -0.5,-0.5,-0.5." +
          (takesThreshold
               ? "\n\tAt first, only the main part of the ventricles moves: the part of the model "
                 "that has 2399 vertices. Other parts follow after 30% of the iterations."
               : "\n\tEdges of 100 or more attract the surface, even those of other structures. So "
                 "use the edges of a mask (0 and 255) of the structure, with -a 1. If it is small "
                 "or long, such as the hippocampus, use mesh-fit-gated instead: here, the surface "
                 "can lose its ends or collapse. In a scan, only the ventricles can be fitted: "
                 "place the model within 4 voxels of them, and use -r 9 -a 1."),
      joined({options, ignoredOptions("x:y:z:")}));
  // Zero rings are refused only in programs without -w; the others accept them.
  if (!takesThreshold && fit.MaxNeighborSize == 0) failForOption('v', "0");
  char more[200];
  snprintf(more, sizeof more, " carvedV=%d\n flashNum=%d\n scale=%f\n", display_carved,
           display_flashNum, display_scale);
  printSettings(fit, more, sizeName);
  if (takesThreshold) printf(" Edge_threshold=%f\n", fit.Edge_threshold);
  printf("\n");

  edges = ReadImg<unsigned char>(argv[1], side, side);
  // With any threshold, edges from 250 on attract the main part of the ventricles.
  const float least = std::min(fit.Edge_threshold, 250.0f);
  // With -w 255, `least` is 250, so a volume whose strongest voxel is 252 passes: it can still
  // attract the main part. Without -w, `least` is 100, and a maximum of 99 ends the program.
  if (*std::max_element(edges.begin(), edges.end()) < least)
    fail("%s: no voxel reaches %g, so nothing attracts the surface", argv[1], least);
  // The number of slices comes from the edge volume, so the scan is read with the same dimensions.
  const auto data = ReadImg<unsigned char>(argv[2], side, side, edges.slices());
  surface = readModel("", fit.max_nbr);
  const Fvector3d center = contentCentroid(data, 10).mean();
  printf("center.x=%f center.y=%f center.z=%f\n", center.x, center.y, center.z);
  surface.mesh.normals = reversed(std::move(surface.mesh.normals));
}

void EdgeVolumeFit::save(int number) {
  const std::vector<Fvector3d> &positions = surface.mesh.positions;
  const std::vector<float> curvatures = calculate_curvature(surface);
  SaveResults(surface, positions, number);
  OutputFile file("Tulv.ver.norm.kappa" + std::to_string(number));
  // Three blocks follow each other without a count: all positions, all normals, all curvatures. A
  // reader needs the number of vertices from elsewhere, and there must be a normal and a curvature
  // for each position.
  file.write(positions.data(), positions.size());
  file.write(surface.mesh.normals.data(), positions.size());
  file.write(curvatures.data(), curvatures.size());
  file.close();
}
