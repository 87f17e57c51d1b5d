// The rules in which the deformation steps of registrations differ.
//
// A program derives from MatchingRules and overrides the rules that it changes; `override` catches
// misspelt names. The innermost loops call some of them for every voxel compared: if the program is
// `final`, they are inlined.
#pragma once

#include <cstdio>

#include "lib/numeric/vector_geometry.h"
#include "registration/engine/attribute_volumes.h"
#include "registration/engine/choices.h"
#include "registration/engine/settings.h"

// Scales a force by 1 at the start of a run, rising to 1.5 at the end.
Fvector3d scaledForce(const Fvector3d &force, float ratio);
// What is left of a force after this step has already moved the voxel from `start` to `now`.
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
  // Whether a driving voxel of the model may move to a voxel of the subject. `similarity` is for
  // the log.
  virtual bool matches(const Attribute &model, const Attribute &subject, float threshold,
                       float & /*similarity*/) const {
    return attracts(model, subject, threshold);
  }
  float similarityAtFirst = Match::none;  // at the start of each search
  // For two voxels near the driving voxels: how well they agree, from 0 to 1; whether this counts
  // 1.2 times; and whether it counts at all, which only DisplacementSearch asks.
  virtual float agreement(const Attribute &model, const Attribute &subject) const = 0;
  virtual bool countsMore(const Attribute &model) const { return edgeOf(model) != 0; }
  virtual bool comparable(const Attribute &, const Attribute &) const { return true; }
  // Adds the weight of one more pair of voxels.
  virtual float addWeight(float sum, bool more) const {
    sum += 1;
    if (more) sum += 0.2;
    return sum;
  }

  // The minimum similarity of driving voxels. `ratio` is the share of the iterations done.
  virtual float threshold(float ratio) const { return (1 - ratio) * 0.8 + 0.001; }
  int mostSubjectVoxels = 20000;                  // maximum that search for model voxels to pull
  const char *imageSetting = "   image setting";  // printed before they do
  // Whether forces from the subject are still computed, and still used.
  virtual bool computesForces(float ratio) const { return ratio <= 0.85; }
  virtual bool usesForces(float ratio) const { return computesForces(ratio); }
  // The displacement due to a force, which was found before this step moved the voxel from `start`.
  virtual Fvector3d displacementByForce(const Fvector3d &force, const Fvector3d &start,
                                        const Fvector3d &now, float ratio, int reach) const {
    return shortened(scaledForce(restOfForce(force, start, now), ratio), reach + 1);
  }

  // The neighbourhood of a driving voxel, and how much each voxel follows it.
  VoxelProportions proportions;  // for DisplacementSearch; forces ignore them
  virtual std::vector<Ivector3d> offsets(int side, const VoxelProportions &proportions) const {
    return calculate_hood_byIncreasingRadius(side, proportions);
  }
  virtual float distance(const Ivector3d &offset) const { return meanComponent(toFloat(offset)); }
  virtual float weight(float distance, int sigma) const { return GuassianWeight(distance, sigma); }

  // The displacements to try. By default the best match wins, and one above `goodEnough` ends the
  // search. With allCount the result is the weighted mean of all matches, or the best one if
  // onlyBestCounts().
  virtual Candidates candidates(int reach, int increment) const {
    return candidatesByShell(reach, increment);
  }
  float goodEnough = INFINITY;
  bool allCount = false;
  virtual bool onlyBestCounts(float /*ratio*/) const { return false; }

  // After the visits the field keeps localShare / localDivisor of its difference from an affine
  // map.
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

// The older search: displacements are tried in raster order, and early in a run the field is pulled
// more strongly towards the affine map.
template <class Rules>
struct RasterSearch : Rules {
  Candidates candidates(int reach, int increment) const override {
    return candidatesInRaster(reach, increment);
  }
  float localShare(float ratio) const override {
    return 0.25 + 0.65 * std::exp(-(ratio - 1.0) * (ratio - 1.0) / (2 * 0.25 * 0.25));
  }
};
