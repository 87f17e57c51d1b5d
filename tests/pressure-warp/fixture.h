// A small volume to warp: 24 slices of 64 x 64 voxels, on a grid of 16 x 16 points.
#pragma once

#include <random>

#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

using Bytes = std::vector<unsigned char>;

class Warp : public testing::Test {
 protected:
  static constexpr int slices = 24;

  Warp() {
    setInput(64, [](int, int, int) { return 0; });
    setLandmarks({}, {});
  }

  template <class Value>
  void setInput(int side, Value value) {
    side_ = side;
    input_ = makeVolume<unsigned char>(side, side, slices, value);
    writeFile("in", input_);
    writeFile("target", Bytes(input_.size()));
  }
  void setTexture(int side = 64) {
    std::mt19937 random;
    setInput(side, [&](int, int, int) { return 1 + random() % 255; });
  }
  void setLandmarks(const std::vector<Fvector3d> &from, const std::vector<Fvector3d> &to) {
    writeFile("from", from);
    writeFile("to", to);
  }

  // Successful runs that write no image exit with status 1.
  Outcome warp(const std::vector<std::string> &options, int status = 0) const {
    const Outcome outcome =
        run("elastic-pressure-warp",
            with({"in", "from", "to", "out", "target", "-N", std::to_string(side_)}, options));
    EXPECT_EQ(outcome.status, status) << testing::PrintToString(options) << outcome.err;
    EXPECT_EQ(outcome.err, "") << testing::PrintToString(options);
    return outcome;
  }

  // Returns a voxel of the input, or 0 outside the volume.
  int input(int slice, int row, int column) const {
    const bool inside =
        slice >= 0 && slice < slices && row >= 0 && row < side_ && column >= 0 && column < side_;
    return inside ? input_[(slice * side_ + row) * side_ + column] : 0;
  }

  // Compares a file of `count` slices with value(slice, row, column), up to the first difference.
  template <class T = unsigned char, class Value>
  void expectVolume(const std::string &path, int count, Value value) const {
    const std::vector<T> voxels = readFile<T>(path);
    ASSERT_EQ(voxels.size(), size_t(count) * side_ * side_) << path;
    size_t n = 0;
    for (int k = 0; k < count; k++)
      for (int i = 0; i < side_; i++)
        for (int j = 0; j < side_; j++)
          ASSERT_EQ(voxels[n++], value(k, i, j)) << path << " at " << k << " " << i << " " << j;
  }

  // Returns a function that is 1 inside a ball and 0 outside.
  static auto ball(double radius, double slice = 12, double row = 30, double column = 30) {
    return [=](int k, int i, int j) { return std::hypot(k - slice, i - row, j - column) < radius; };
  }
  template <class Value>
  void writeMask(const std::string &path, Value value) const {
    writeFile(path, makeVolume<unsigned char>(side_, side_, slices, value));
  }

 private:
  WorkingFolder folder_;
  int side_;
  Bytes input_;
};
