// How a few patches add up to another: coefficients that are not negative, and mostly 0.
#pragma once

#include <string>
#include <vector>

// A matrix by its columns, one patch each.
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
  float rsL2 = 0;  // relative weight of the squared coefficients
};

// Minimises 1/2 |Ax - y|^2 plus the weighted sum of x by accelerated gradient steps and returns
// what is left. The weight z, from 0 to 1, is relative to the largest one under which x is not 0.
// Refused arguments leave x as it is, with a line in the log.
float L1L2Solver(const Dictionary &A, const std::vector<double> &y, std::vector<double> &x, float z,
                 const EPStruct &options, std::string &log);

struct Q2L2L1Struct {
  double lambda;
  int maxIter;
};

// Minimises 1/2 |Ax - b|^2 + 1/2 x'Bx + lambda/2 times the sum of x, one coefficient after the
// other. B is symmetric, row by row.
std::vector<double> Solve(const Dictionary &A, const std::vector<double> &B,
                          const std::vector<double> &b, const Q2L2L1Struct &options);
// Offered: the same for coefficients of either sign.
std::vector<double> Solve_NoPositiveConstraint(const Dictionary &A, const std::vector<double> &B,
                                               const std::vector<double> &b,
                                               const Q2L2L1Struct &options);
