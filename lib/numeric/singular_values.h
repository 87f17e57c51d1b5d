// The Golub-Reinsch singular value decomposition, used by svdcmpKOLT and cres::svdcmp.
#pragma once

// Decomposes a[1..m][1..n] = U diag(w) V^T. a is replaced by U; w[1..n] receives the singular
// values, which are not negative and not sorted; v[1..n][1..n] receives V. Returns false if a value
// does not converge.
//
// Work, float or double, is the type of the superdiagonal and of the test for negligible elements.
// With double, the iteration continues until the elements of the superdiagonal are much smaller.
template <class Work>
bool decomposeSingularValues(float **a, int m, int n, float *w, float **v);
