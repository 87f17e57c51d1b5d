// Creates atlases and a parameter file, and runs the fusion programs.
#pragma once

#include <cmath>
#include <map>

#include "tests/support/support.h"

using Bytes = std::vector<unsigned char>;

// All sizes differ, so that swapped rows and columns are noticed.
constexpr int rows = 16, columns = 14, slices = 12;

template <class Value>
Bytes volume(Value value) {
  return makeVolume<unsigned char>(rows, columns, slices, value);
}

// Intensities that are never 0. No two patches of 3 x 3 x 3 voxels are equal.
inline int texture(int k, int i, int j) {
  return 100 + 60 * std::sin(1.3 * i + 0.2 * j) * std::cos(0.9 * j + 0.1 * k) +
         30 * std::sin(1.7 * k + 0.3 * i);
}

// Label 150 inside label 10.
inline int nestedLabels(int k, int i, int j) {
  const double distance = std::hypot(i - 7.5, 1.1 * (j - 6.5), 1.2 * (k - 5.5));
  return distance < 2.5 ? 150 : distance < 5 ? 10 : 0;
}

using Settings = std::map<std::string, std::string>;

class Bench {
 public:
  void add(const Bytes &image, const Bytes &labels) {
    count_++;
    writeFile("image" + std::to_string(count_) + ".img", image);
    writeFile("labels" + std::to_string(count_) + ".img", labels);
  }

  // Writes the parameter file "p". The given settings replace the defaults below.
  void writeParameters(Settings settings) const {
    const std::string count = std::to_string(count_), others = std::to_string(count_ - 1);
    settings.insert({{"Image_X_Size", std::to_string(rows)},
                     {"Image_Y_Size", std::to_string(columns)},
                     {"Image_Z_Size", std::to_string(slices)},
                     {"AtlasNum", count},
                     {"AtlasFiles", list("image")},
                     {"AtlasPath", "./"},
                     {"LabelFiles", list("labels")},
                     {"LabelPath", "./"},
                     {"BestAtlasNum", others},
                     {"EnsampleAtlasNum", others},
                     {"EnsampleBaseNum", others},
                     {"EmsampleTimes", "1"},
                     {"TotalIter", "1"},
                     {"DilationRadius", "1"},
                     {"Sigma", "1"},
                     {"NCC_Threshold", "0.9"},
                     {"SelectPercentage", "0.1"},
                     {"Q2L1L2Iterations", "20"},
                     {"SparsenessLambda", "0.1"}});
    std::string text;
    for (const auto &[key, value] : settings) text += key + " = " + value + "\n";
    writeText("p", text);
  }

  // Labels the first atlas, using the others, and writes the labels to "result".
  Outcome fuse(const std::string &method, Settings settings = {}) const {
    settings["PBL_Method"] = method;
    writeParameters(settings);
    const char *program = method == "iterative" ? "joint-fusion-iterative" : "atlas-fusion-bench";
    return run(program, {"p", "report", "1", "result"});
  }

 private:
  std::string list(const std::string &name) const {
    std::string names;
    for (int i = 1; i <= count_; i++)
      names += (i > 1 ? "," : "") + name + std::to_string(i) + ".img";
    return names;
  }

  WorkingFolder folder_;
  int count_ = 0;
};
