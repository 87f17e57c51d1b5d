// Principal components of samples, one in each column of X.
#pragma once

#include "toolkit/xyz/matrices.h"
#include "toolkit/xyz/volumes.h"

namespace xyz {

// Fills the mean sample, the directions as unit columns of P, and their variances in descending
// order. Samples with more dimensions than there are samples go through the small matrix of their
// products, and then P has a column for each sample instead of each dimension.
void PrincipalComponentAnalysis(const DenseMatrix &X, DenseMatrix &P, vector &eigenvalues,
                                vector &mean);
// Into storage of the right sizes.
void PrincipalComponentAnalysis_NoNewMemory(const DenseMatrix &X, DenseMatrix &P,
                                            vector &eigenvalues, vector &mean);

// The two methods, by products of samples and by the covariance of dimensions.
void VESKPCA(const DenseMatrix &X, DenseMatrix &P, vector &eigenvalues, vector &mean);
constexpr auto VESKPCA_small_memory = VESKPCA;
void VESKPCA1(const DenseMatrix &X, DenseMatrix &P, vector &eigenvalues, vector &mean);

// How many leading components hold this share of the summed standard deviations.
int clip(const vector &eigenvalues, double fraction);
inline int return_small(int a, int b) {
  return std::min(a, b);
}

}  // namespace xyz
