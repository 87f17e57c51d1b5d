// Principal component analysis. Each column of X is a sample.
#pragma once

#include "toolkit/xyz/matrices.h"
#include "toolkit/xyz/volumes.h"

namespace xyz {

// Computes the mean sample, the principal directions as unit columns of P, and their variances in
// descending order. P has a column per dimension or per sample, whichever are fewer.
void PrincipalComponentAnalysis(const DenseMatrix &X, DenseMatrix &P, vector &eigenvalues,
                                vector &mean);
// The same for results that already have the right sizes.
void PrincipalComponentAnalysis_NoNewMemory(const DenseMatrix &X, DenseMatrix &P,
                                            vector &eigenvalues, vector &mean);

// The two methods: VESKPCA for fewer samples than dimensions, by the products of samples, and
// VESKPCA1 for the other case, by the covariance of dimensions.
void VESKPCA(const DenseMatrix &X, DenseMatrix &P, vector &eigenvalues, vector &mean);
constexpr auto VESKPCA_small_memory = VESKPCA;
void VESKPCA1(const DenseMatrix &X, DenseMatrix &P, vector &eigenvalues, vector &mean);

// The number of leading components that together reach this fraction of the summed standard
// deviations.
int clip(const vector &eigenvalues, double fraction);
inline int return_small(int a, int b) {
  return std::min(a, b);
}

}  // namespace xyz
