// Approximates a patch by a weighted sum of other patches. The weights are not negative, and most
// of them are 0.
#pragma once

#include <string>
#include <vector>

// A matrix, stored by columns. Each column is a patch.
struct Dictionary {
  Dictionary(int length, int count)
      : length(length), count(count), values(size_t(length) * count) {}
  double *operator[](int column) { return &values[size_t(column) * length]; }
  const double *operator[](int column) const { return &values[size_t(column) * length]; }

  int length, count;
  std::vector<double> values;
};

struct EPStruct {
  bool initFromATy = false;  // start from A'y, not from 0
  int maxIter = 100;
  float rsL2 = 0;  // weight of the squared coefficients, relative to the largest element of A'y
};

// Finds the x >= 0 that minimises 1/2 |Ax - y|^2 + 1/2 rho |x|^2 + lambda * sum(x), by accelerated
// gradient steps, and returns the minimum. Here, rho = rsL2 * m and lambda = z * m, where m is the
// largest element of A'y. z must be from 0 to 1; if it is 1, all coefficients are 0. Invalid
// arguments are reported in the log and leave x unchanged.
float L1L2Solver(const Dictionary &A, const std::vector<double> &y, std::vector<double> &x, float z,
                 const EPStruct &options, std::string &log);

struct Q2L2L1Struct {
  double lambda;
  int maxIter;
};

// Finds the x >= 0 that minimises 1/2 |Ax - b|^2 + 1/2 x'Bx + lambda/2 * sum(x), changing one
// coefficient at a time. B must be symmetric.
std::vector<double> Solve(const Dictionary &A, const std::vector<double> &B,
                          const std::vector<double> &b, const Q2L2L1Struct &options);
// For your own programs; not used here. The same, but coefficients may be negative.
std::vector<double> Solve_NoPositiveConstraint(const Dictionary &A, const std::vector<double> &B,
                                               const std::vector<double> &b,
                                               const Q2L2L1Struct &options);
