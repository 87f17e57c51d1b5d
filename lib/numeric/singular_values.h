// The Golub-Reinsch singular value decomposition beneath svdcmpKOLT and cres::svdcmp.
#pragma once

// a[1..m][1..n] = U diag(w) V^T: a becomes U, w[1..n] gets the singular values, 0 or positive and
// unsorted, v[1..n][1..n] gets V. False when a value does not converge.
//
// Work, float or double, is the type in which the superdiagonal is kept and small elements are told
// from nothing: the wider one iterates until they have vanished altogether.
template <class Work>
bool decomposeSingularValues(float **a, int m, int n, float *w, float **v);
