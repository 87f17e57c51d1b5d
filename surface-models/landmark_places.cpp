/*
 * Encodes two volumes as one set of bits per voxel, and scores a model against such bits to find
 * its best scaling and shift. The score of a vertex comes from the selected voxels in a small ball
 * around it, whose number and summed offsets go to BallDegrees::balance. Scores are looked up by
 * point and kind, so that known ones can be reused while the pose search tries its combinations.
 */
#include "surface-models/landmark_places.h"

Targets edgesAndLandmarks(const Volume<unsigned char> &edges,
                          const Volume<unsigned char> &landmarks, float threshold,
                          unsigned char keeping) {
  return {edges.rows(), edges.columns(), edges.slices(), [&](int k, int i, int j) {
            const int strength = edges[k][i][j], mark = landmarks[k][i][j];
            // A value equal to the threshold sets the plain bits but not the strong ones: at a
            // threshold of 255, a mark of 255 is a landmark but not a strong one.
            const int bits = (strength >= threshold ? place::edge | place::suitable : 0) |
                             (mark >= threshold ? place::landmark | place::suitable : 0) |
                             (strength > threshold ? place::strongEdge : 0) |
                             (mark > threshold ? place::strongLandmark : 0);
            return bits | (bits & keeping ? Targets::keeping : 0);
          }};
}

void EstimatingScalingAndShiftOf3DSurfaceFromImg(std::vector<Fvector3d> &positions,
                                                 const Targets &targets,
                                                 const std::vector<unsigned char> &kinds,
                                                 const LandmarkPlacing &placing) {
  const std::vector<Fvector3d> ball = calculate_hood_special(placing.radius);
  ScoresByVoxel known(targets, placing.radius);
  const auto score = [&](int vertex, const Fvector3d &point) {
    const int kind = kinds[vertex];
    return known.get(point, kind, [&](const Fvector3d &p) {
      int count = 0;
      float weight = 1;
      Fvector3d sum = {0, 0, 0};
      for (const Fvector3d &offset : ball) {
        const unsigned char bits = targets.at(p + offset);
        // The shift binds tighter than &, so the wanted bit is first moved to the vertex's kind.
        const bool isLandmark = bits & placing.landmark << kind;
        const int times = isLandmark ? 30 : bits & placing.edge << kind ? 1 : 0;
        // Each landmark voxel also raises the factor for the whole ball: three of them give 1.3.
        if (isLandmark) weight += 0.1;
        count += times;
        sum = sum + offset * float(times);
      }
      return weight * BallDegrees::balance(sum, count, placing.radius) / positions.size();
    });
  };
  std::vector<int> sampled;
  for (int v = 0; v < int(positions.size()); v += placing.every) sampled.push_back(v);
  const std::vector<float> inSlice = valuesFrom(-15, 2, 16);
  EstimatingScalingAndShiftOf3DSurfaceFromImg(
      positions, {placing.scalings, combinations(inSlice, inSlice, valuesFrom(-15, 1, 16)), true},
      sampled, score);
}

std::vector<Fvector3d> scalingsPerAxis() {
  const std::vector<float> scalings = valuesFrom(0.95f, 0.025f, 1.05f);
  return combinations(scalings, scalings, scalings);
}
