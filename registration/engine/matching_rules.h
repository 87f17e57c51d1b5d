// The rules of a deformation step: which voxels match, how neighbourhoods are compared, which
// displacements are tried.
//
// A program derives from MatchingRules and overrides the rules in which it differs; `override`
// catches misspelt names. The innermost loops call some rules for every pair of voxels compared. If
// the program is `final`, the compiler can inline them.
#pragma once

#include <cstdio>

#include "lib/numeric/vector_geometry.h"
#include "registration/engine/attribute_volumes.h"
#include "registration/engine/choices.h"
#include "registration/engine/settings.h"

// A force is the displacement by which the subject's driving voxels pull a driving voxel of the
// model.

// Multiplies a force by a factor that rises from 1 at the start of a run to 1.5 at its end.
Fvector3d scaledForce(const Fvector3d &force, float ratio);
// Returns what is left of a force after the current step has changed the voxel's displacement from
// `start` to `now`.
Fvector3d restOfForce(const Fvector3d &force, const Fvector3d &start, const Fvector3d &now);
// Shortens the vector to the length `most` if it is longer. Inline, because series call it for
// every voxel of a neighbourhood.
inline Fvector3d shortened(const Fvector3d &v, float most) {
  const float length = Fvector3dmag(v);
  return length > most ? v / (length / most) : v;
}

template <class Attribute>
struct MatchingRules {
  // Whether a driving voxel of the subject may pull one of the model. `threshold` is the minimum
  // similarity.
  virtual bool attracts(const Attribute &model, const Attribute &subject,
                        float threshold) const = 0;
  // Whether a driving voxel of the model may move to a voxel of the subject. Can set `similarity`,
  // which is only printed in the log.
  virtual bool matches(const Attribute &model, const Attribute &subject, float threshold,
                       float & /*similarity*/) const {
    return attracts(model, subject, threshold);
  }
  float similarityAtFirst = Match::none;  // value of `similarity` before each search

  // How well two voxels of the neighbourhoods agree, from 0 to 1.
  virtual float agreement(const Attribute &model, const Attribute &subject) const = 0;
  // Whether the agreement with this model voxel has weight 1.2 instead of 1.
  virtual bool countsMore(const Attribute &model) const { return edgeOf(model) != 0; }
  // Whether these two voxels of the neighbourhoods are compared at all. Only DisplacementSearch
  // calls this rule.
  virtual bool comparable(const Attribute &, const Attribute &) const { return true; }
  // Adds the weight of a pair of voxels to the sum of the weights. `more` is the result of
  // countsMore().
  virtual float addWeight(float sum, bool more) const {
    sum += 1;
    if (more) sum += 0.2;
    return sum;
  }

  // The minimum similarity for two driving voxels to match. Here and below, `ratio` is the fraction
  // of the iterations done.
  virtual float threshold(float ratio) const { return (1 - ratio) * 0.8 + 0.001; }

  int mostSubjectVoxels = 20000;  // approximate maximum number of subject voxels that exert forces
  const char *imageSetting = "   image setting";  // log line before the search for forces
  // Whether forces are still computed at this point of the run, and whether they are still applied.
  virtual bool computesForces(float ratio) const { return ratio <= 0.85; }
  virtual bool usesForces(float ratio) const { return computesForces(ratio); }
  // The displacement to apply for a force. Since the force was computed, the current step may have
  // changed the voxel's displacement from `start` to `now`.
  virtual Fvector3d displacementByForce(const Fvector3d &force, const Fvector3d &start,
                                        const Fvector3d &now, float ratio, int reach) const {
    return shortened(scaledForce(restOfForce(force, start, now), ratio), reach + 1);
  }

  // The neighbourhood of a driving voxel. Each voxel in it follows the driving voxel's displacement
  // with a weight that depends on the distance between the two.
  // Series and the search for forces ignore `proportions` and take voxels to be cubes.
  VoxelProportions proportions;
  virtual std::vector<Ivector3d> offsets(int side, const VoxelProportions &proportions) const {
    return calculate_hood_byIncreasingRadius(side, proportions);
  }
  virtual float distance(const Ivector3d &offset) const { return meanComponent(toFloat(offset)); }
  virtual float weight(float distance, int sigma) const { return GuassianWeight(distance, sigma); }

  // The displacements to try. By default the result is the best match, and a match above
  // `goodEnough` ends the search. With `allCount` the result is the weighted mean of all matches,
  // or the best match if onlyBestCounts() returns true.
  virtual Candidates candidates(int reach, int increment) const {
    return candidatesByShell(reach, increment);
  }
  float goodEnough = INFINITY;
  bool allCount = false;
  virtual bool onlyBestCounts(float /*ratio*/) const { return false; }

  // At the end of a step the field is pulled towards an affine map. The fraction localShare /
  // localDivisor of the difference remains.
  virtual float localShare(float /*ratio*/) const { return 1; }
  double localDivisor = 1.2;
  int dimensions = 3;  // of the affine map

  virtual void printPhase() const {}
  virtual void printSubvolume() const {
    puts("total 68921 in the search area!\nSubvolume num:41 with rad 68921");
  }
  virtual void printSearch(int increment, int shift, int voxels, int resolution) const {
    printf("incre=%d  max=%d   searched Num=%d    t=%d\n", increment, shift + 1, voxels,
           std::min(resolution / 10, 2));
  }
  virtual void printDegree(int voxel, const Match &match) const {
    printf("s=%d  MaxDegree=%f\n", voxel, match.degree);
  }
  virtual void printUpdate(int voxels, int voxel, const Match &match) const {
    const Fvector3d &d = match.displacement;
    printf("%d->   OL(%d)=%f: (%f,%f,%f)\n", voxels, voxel, match.degree, d.x, d.y, d.z);
  }
  virtual void printSurroundings(const Surroundings &around) const {
    printf("            Current Sigma =%f  volNum=%d\n", float(around.side),
           int(around.offsets.size()));
  }
};

// The rules of the older search: displacements on a raster are tried, and the field is pulled more
// strongly towards the affine map early in a run.
template <class Rules>
struct RasterSearch : Rules {
  Candidates candidates(int reach, int increment) const override {
    return shortestFirst(candidatesInRaster(reach, increment));
  }
  float localShare(float ratio) const override {
    return 0.25 + 0.65 * std::exp(-(ratio - 1.0) * (ratio - 1.0) / (2 * 0.25 * 0.25));
  }
};
