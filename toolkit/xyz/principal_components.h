// Principal component analysis. Each column of X is a sample.
#pragma once

#include "toolkit/xyz/matrices.h"
#include "toolkit/xyz/volumes.h"

namespace xyz {

// Computes the mean sample, the principal directions as unit columns of P, and their variances in
// descending order. P has one column per dimension or per sample, whichever is fewer.
void PrincipalComponentAnalysis(const DenseMatrix &X, DenseMatrix &P, vector &eigenvalues,
                                vector &mean);
// The same, but P and the two vectors must already have the right sizes.
void PrincipalComponentAnalysis_NoNewMemory(const DenseMatrix &X, DenseMatrix &P,
                                            vector &eigenvalues, vector &mean);

// The two methods. VESKPCA is for fewer samples than dimensions, and uses the scalar products of
// the samples. VESKPCA1 is for all other cases, and uses the covariance matrix of the dimensions.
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
