// Filters short sequences of vectors, one vector per frame of a series.
#pragma once

#include <vector>

#include "lib/numeric/lanes.h"

using FrameVectors = std::vector<Lanes>;

// In a cyclic sequence, such as a heartbeat, the first frame follows the last one.
enum class Ends { open, cyclic };

// Gaussian smoothing over time, with frames up to `reach` away. `sigma` is in frames.
class GuassianSmooth {
 public:
  GuassianSmooth(int frames, int reach, double sigma, Ends ends);

  int frames() const { return taps_.size(); }
  void operator()(Lanes *sequence, FrameVectors &scratch) const;
  // Prints one line per distance, from -reach to reach.
  void printWeights() const;

 private:
  struct Tap {
    int frame;
    float weight;
  };
  int reach_;
  std::vector<float> weights_;
  std::vector<std::vector<Tap>> taps_;  // the frames that are averaged for each frame
  std::vector<float> sums_;             // for each frame, the sum of the weights in taps_
};
