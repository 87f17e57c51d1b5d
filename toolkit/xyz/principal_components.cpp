/*
 * Finds principal directions from the eigenvectors of the smaller of two matrices. Both methods
 * subtract the mean of each dimension and share one routine that builds the matrix and solves it;
 * they differ in whether it is indexed by samples or by dimensions. The allocating entry point
 * sizes the outputs, then calls the one that picks a method.
 */
#include "toolkit/xyz/principal_components.h"

#include <cmath>
#include <numeric>

namespace xyz {

namespace {

void fillMean(const DenseMatrix &X, vector &mean) {
  for (int i = 0; i < X.rows; i++) mean[i] = std::accumulate(X[i], X[i] + X.cols, 0.0) / X.cols;
}

// Returns the eigenvectors of an n x n matrix. Its element (i, j) is the sum of element(k, i) *
// element(k, j) over all k below `terms`, divided by samples - 1.
template <class Element>
DenseMatrix eigenvectors(int n, int terms, int samples, Element element, vector &eigenvalues) {
  // One sample would make the divisor below 0.
  if (samples <= 1) stop("you have too small samples\n");
  DenseMatrix products(n, n), vectors(n, n);
  for (int i = 0; i < n; i++)
    for (int j = 0; j <= i; j++) {
      double sum = 0;
      for (int k = 0; k < terms; k++) sum += element(k, i) * element(k, j);
      products[i][j] = products[j][i] = sum / (samples - 1);
    }
  signal values(n);
  Mat_Calculate_EigenVectors_EigenValues(products, values.data(), vectors, 0);
  std::copy(values.begin(), values.end(), eigenvalues.begin());
  return vectors;
}

}  // namespace

// If q is an eigenvector of the samples' scalar products, the centred data times q is an
// eigenvector of the covariance matrix with the same eigenvalue. So 50 samples of 10000 dimensions
// need only a 50 x 50 problem. The products are not unit vectors and are normalised afterwards.
void VESKPCA(const DenseMatrix &X, DenseMatrix &P, vector &eigenvalues, vector &mean) {
  fillMean(X, mean);
  const auto centred = [&](int i, int j) { return X[i][j] - mean[i]; };
  const DenseMatrix Q = eigenvectors(X.cols, X.rows, X.cols, centred, eigenvalues);
  for (int j = 0; j < X.cols; j++) {
    double squares = 0;
    for (int i = 0; i < X.rows; i++) {
      P[i][j] = 0;
      for (int k = 0; k < X.cols; k++) P[i][j] += centred(i, k) * Q[k][j];
      squares += P[i][j] * P[i][j];
    }
    // Subtracting the mean removes one dimension, so the last direction can be 0.
    const float norm = std::sqrt(float(squares));
    for (int i = 0; i < X.rows && norm != 0; i++) P[i][j] /= norm;
  }
}

void VESKPCA1(const DenseMatrix &X, DenseMatrix &P, vector &eigenvalues, vector &mean) {
  fillMean(X, mean);
  // The arguments are in the opposite order to VESKPCA, so that the sums run over samples.
  const auto centred = [&](int sample, int i) { return X[i][sample] - mean[i]; };
  Copy_Mat(eigenvectors(X.rows, X.cols, X.cols, centred, eigenvalues), P);
}

void PrincipalComponentAnalysis_NoNewMemory(const DenseMatrix &X, DenseMatrix &P,
                                            vector &eigenvalues, vector &mean) {
  (X.rows > X.cols ? VESKPCA : VESKPCA1)(X, P, eigenvalues, mean);
}

void PrincipalComponentAnalysis(const DenseMatrix &X, DenseMatrix &P, vector &eigenvalues,
                                vector &mean) {
  const int components = return_small(X.rows, X.cols);
  mean = new_vector(X.rows);
  eigenvalues = new_vector(components);
  new_matrix(P, X.rows, components);
  PrincipalComponentAnalysis_NoNewMemory(X, P, eigenvalues, mean);
}

// Eigenvalues 9, 4 and 1 have deviations 3, 2 and 1. For a fraction of 0.8, the shares 0.5 and
// 0.83 give 2 components. If all are 0, the share is NaN, the comparison fails and the result is
// 0.
int clip(const vector &eigenvalues, double fraction) {
  const auto deviation = [](double eigenvalue) { return std::sqrt(float(eigenvalue)); };
  double total = 0, reached = 0;
  for (double eigenvalue : eigenvalues) total += deviation(eigenvalue);
  size_t count = 0;
  while (count < eigenvalues.size() && fraction > reached / total)
    reached += deviation(eigenvalues[count++]);
  return int(count);
}

}  // namespace xyz
