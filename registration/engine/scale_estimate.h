// Estimates the size of the subject relative to the model along each axis, before the first
// iteration.
#pragma once

#include <cstdio>

#include "registration/engine/attribute_volumes.h"
#include "registration/engine/matching.h"

// The scale factors tried for each axis.
std::vector<float> scalingsTried();

// Changes the field so that all displaced positions are scaled about the centre and limited to
// [0, limit] along each axis.
void scaleField(Volume<Fvector3d> &field, const Fvector3d &centre, const Fvector3d &scaling,
                const Ivector3d &limit);

// Scales the positions of the model's driving voxels. Returns the fraction of them that then have a
// subject voxel with the same edge code in the ball around them. Only every third driving voxel is
// tested, but the result is divided by the number of all, so it is at most about 1/3.
template <class Attribute>
float shareNearSameEdge(const Registration<Attribute> &run, const Fvector3d &centre,
                        const Fvector3d &scaling, const std::vector<Fvector3d> &ball) {
  const int n = run.MdlVer.size();
  float share = 0;
  for (int i = 0; i < n; i += 3) {
    const Fvector3d &p = run.MdlVer.positions[i];
    const Fvector3d scaled = {scaling.x * (p.x - centre.x) + centre.x,
                              scaling.y * (p.y - centre.y) + centre.y,
                              scaling.z * (p.z - centre.z) + centre.z};
    const unsigned char edge = edgeOf(run.MdlVer.attributes[i]);
    for (const Fvector3d &o : ball) {
      const Attribute *voxel = truncatedVoxel(run.subject, scaled + o);
      if (voxel && edgeOf(*voxel) == edge) {
        share += 1 / float(n);
        break;
      }
    }
  }
  return share;
}

// Finds the scale factors for which shareNearSameEdge is largest, and applies them to the field.
// `degreeName` is the name of that fraction in the log. Positions may end up to `beyond` voxels
// past the last voxel of an axis.
template <class Attribute>
void EstimatingScalingAndShiftOf3DSurfaceFromImg(Registration<Attribute> &run,
                                                 const char *degreeName = "MaxDegree",
                                                 int beyond = 1) {
  puts("Estimating the scaling and the shifting");
  const int n = run.MdlVer.size();
  if (n == 0) {
    puts("no driving voxels: the scaling cannot be estimated, and the field is not changed");
    return;
  }
  Fvector3d centre = {};
  for (const Fvector3d &p : run.MdlVer.positions)
    centre = centre + Fvector3d{p.x / n, p.y / n, p.z / n};

  const std::vector<float> scalings = scalingsTried();
  const int tried = scalings.size(), triples = tried * tried * tried;
  auto scaling = [&](int triple) {
    return Fvector3d{scalings[triple / tried / tried], scalings[triple / tried % tried],
                     scalings[triple % tried]};
  };
  const std::vector<Fvector3d> ball = calculate_hood_special(3);
  std::vector<float> shares(triples);
#pragma omp parallel for schedule(dynamic)
  for (int t = 0; t < triples; t++) shares[t] = shareNearSameEdge(run, centre, scaling(t), ball);

  float most = -1;
  Fvector3d best = {1, 1, 1};
  for (int t = 0; t < triples; t++) {
    const Fvector3d s = scaling(t);
    printf("scaling.x=%f  scaling.y=%f  scaling.z=%f\n", s.x, s.y, s.z);
    if (shares[t] > most) {
      most = shares[t];
      best = s;
    }
    printf("      %s=%f\n", degreeName, most);
  }
  printf(" estimated_shift.x=%f\n estimated_shift.y=%f\n estimated_shift.z=%f\n", 0.0, 0.0, 0.0);
  printf(" estimated_scaling.x=%f\n estimated_scaling.y=%f\n estimated_scaling.z=%f\n", best.x,
         best.y, best.z);

  scaleField(run.field, centre, best,
             {run.field.rows() - 1 + beyond, run.field.columns() - 1 + beyond,
              run.field.slices() - 1 + beyond});
  puts("Estimation finished!");
  run.updatePositions();
  puts("Estimation finished!");  // printed twice on purpose
}
