// The rules by which registrations differ in their deformation steps.
//
// A program derives from MatchingRules and overrides what it does otherwise; `override` finds a
// misspelt rule. The innermost loops call some of them for every voxel that they compare: a program
// that is `final` has them compiled into the loops.
#pragma once

#include <cstdio>

#include "registration/engine/attribute_volumes.h"
#include "registration/engine/choices.h"
#include "registration/engine/settings.h"

// A force grows by half in the course of a run.
Fvector3d scaledForce(const Fvector3d &force, float ratio);
// What is left of a force for a voxel that the step has moved since the force was found.
Fvector3d restOfForce(const Fvector3d &force, const Fvector3d &start, const Fvector3d &now);
Fvector3d shortened(const Fvector3d &v, float most);

template <class Attribute>
struct MatchingRules {
  // Whether a driving voxel of the subject may pull one of the model, given the least similarity.
  virtual bool attracts(const Attribute &model, const Attribute &subject,
                        float threshold) const = 0;
  // Whether a model driving voxel may move onto a voxel of the subject. Their similarity is for the
  // log.
  virtual bool matches(const Attribute &model, const Attribute &subject, float threshold,
                       float & /*similarity*/) const {
    return attracts(model, subject, threshold);
  }
  float similarityAtFirst = Match::none;  // of each search
  // How well a voxel near the driving voxel agrees with the subject's voxel, from 0 to 1; whether
  // this counts 1.2 times; and, for displacements of driving voxels, whether it counts at all.
  virtual float agreement(const Attribute &model, const Attribute &subject) const = 0;
  virtual bool countsMore(const Attribute &model) const { return edgeOf(model) != 0; }
  virtual bool comparable(const Attribute &, const Attribute &) const { return true; }
  // A sum of such weights with one more.
  virtual float addWeight(float sum, bool more) const {
    sum += 1;
    if (more) sum += 0.2;
    return sum;
  }

  // The least similarity of driving voxels, given the ratio of iterations done.
  virtual float threshold(float ratio) const { return (1 - ratio) * 0.8 + 0.001; }
  int mostSubjectVoxels = 20000;                  // that look for model voxels to pull
  const char *imageSetting = "   image setting";  // what the log says before they do
  // Until when the subject's forces are computed, and until when they are used.
  virtual bool computesForces(float ratio) const { return ratio <= 0.85; }
  virtual bool usesForces(float ratio) const { return computesForces(ratio); }
  // The displacement by a force, which was found before this step moved the voxel from `start`.
  virtual Fvector3d displacementByForce(const Fvector3d &force, const Fvector3d &start,
                                        const Fvector3d &now, float ratio, int reach) const {
    return shortened(scaledForce(restOfForce(force, start, now), ratio), reach + 1);
  }

  // The voxels around a driving voxel, and how much each follows it.
  VoxelProportions proportions;  // for displacements of driving voxels; forces know none
  virtual std::vector<Ivector3d> offsets(int side, const VoxelProportions &proportions) const {
    return calculate_hood_byIncreasingRadius(side, proportions);
  }
  virtual float distance(const Ivector3d &offset) const { return meanComponent(toFloat(offset)); }
  virtual float weight(float distance, int sigma) const { return GuassianWeight(distance, sigma); }

  // What is tried. Of those that fit the best one counts, and one that is good enough ends the
  // search. Or all count, each by how well it fits; of displacements perhaps only the best, late in
  // a run.
  virtual Candidates candidates(int reach, int increment) const {
    return candidatesByShell(reach, increment);
  }
  float goodEnough = INFINITY;
  bool allCount = false;
  virtual bool onlyBestCounts(float /*ratio*/) const { return false; }

  // After the visits the field keeps a share of its difference from an affine map.
  virtual float localShare(float /*ratio*/) const { return 1; }
  double localDivisor = 1.2;  // of that share
  int dimensions = 3;         // of the affine map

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

// The older search: displacements are tried in raster order, and early in a run the field keeps
// little of its difference from the affine map.
template <class Rules>
struct RasterSearch : Rules {
  Candidates candidates(int reach, int increment) const override {
    return candidatesInRaster(reach, increment);
  }
  float localShare(float ratio) const override {
    return 0.25 + 0.65 * std::exp(-(ratio - 1.0) * (ratio - 1.0) / (2 * 0.25 * 0.25));
  }
};
