// A filter for short sequences of vectors, one for each frame of a series.
#pragma once

#include <vector>

#include "lib/numeric/lanes.h"

using FrameVectors = std::vector<Lanes>;

// Whether a sequence is cut off at its ends, or closes to a cycle in which the first frame follows
// the last.
enum class Ends { open, cyclic };

// The Gaussian mean over the frames at most `reach` away.
class GuassianSmooth {
 public:
  GuassianSmooth(int frames, int reach, double sigma, Ends ends);

  int frames() const { return taps_.size(); }
  void operator()(Lanes *sequence, FrameVectors &scratch) const;
  // One line for every distance from -reach on.
  void printWeights() const;

 private:
  struct Tap {
    int frame;
    float weight;
  };
  int reach_;
  std::vector<float> weights_;
  std::vector<std::vector<Tap>> taps_;  // for each frame the ones that it takes the mean of,
  std::vector<float> sums_;             // and the sum of their weights
};
