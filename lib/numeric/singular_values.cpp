#include "lib/numeric/singular_values.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "lib/numeric/matrix_numeric.h"

float pythag(float p, float q) {
  float larger = std::fabs(q), smaller = std::fabs(p);
  if (smaller > larger) std::swap(smaller, larger);
  if (larger == 0) return 0;
  const float quotient = smaller / larger;
  return float(larger * std::sqrt(1.0 + quotient * quotient));
}

template <class Work>
bool decomposeSingularValues(float **a, int m, int n, float *w, float **v) {
  std::vector<Work> e(n + 1);  // the superdiagonal: e[i] is above w[i]
  float largest = 0;
  constexpr int lastPass = 30;
  int pass = 1;  // counted from 1 for each singular value
  const auto negligible = [&](Work value) {
    // The last pass is less strict. If singular values are nearly equal, as in a matrix close to
    // the identity, rounding can prevent an element from ever vanishing.
    if (pass == lastPass) return std::fabs(value) <= 1e-6 * largest;
    return Work(std::fabs(value) + largest) == largest;
  };
  const auto withSignOf = [](double value, float sign) { return sign >= 0 ? value : -value; };
  const auto rotate = [](float **matrix, int rows, int p, int q, float cosine, float sine) {
    for (int row = 1; row <= rows; row++) {
      const float x = matrix[row][p], y = matrix[row][q];
      matrix[row][p] = x * cosine + y * sine;
      matrix[row][q] = y * cosine - x * sine;
    }
  };

  // Reduce the matrix to bidiagonal form by alternate reflections of columns and rows.
  float g = 0, scale = 0;
  for (int i = 1; i <= n; i++) {
    const int next = i + 1;
    e[i] = scale * g;
    g = scale = 0;
    if (i <= m) {
      for (int k = i; k <= m; k++) scale += std::fabs(a[k][i]);
      if (scale != 0) {
        float sum = 0;
        for (int k = i; k <= m; k++) {
          a[k][i] /= scale;
          sum += a[k][i] * a[k][i];
        }
        const float f = a[i][i];
        g = float(-withSignOf(std::sqrt(sum), f));
        const float h = f * g - sum;
        a[i][i] = f - g;
        for (int j = next; j <= n; j++) {
          sum = 0;
          for (int k = i; k <= m; k++) sum += a[k][i] * a[k][j];
          const float factor = sum / h;
          for (int k = i; k <= m; k++) a[k][j] += factor * a[k][i];
        }
        for (int k = i; k <= m; k++) a[k][i] *= scale;
      }
    }
    w[i] = scale * g;
    g = scale = 0;
    if (i <= m && i != n) {
      for (int k = next; k <= n; k++) scale += std::fabs(a[i][k]);
      if (scale != 0) {
        float sum = 0;
        for (int k = next; k <= n; k++) {
          a[i][k] /= scale;
          sum += a[i][k] * a[i][k];
        }
        const float f = a[i][next];
        g = float(-withSignOf(std::sqrt(sum), f));
        const float h = f * g - sum;
        a[i][next] = f - g;
        for (int k = next; k <= n; k++) e[k] = a[i][k] / h;
        for (int j = next; j <= m; j++) {
          sum = 0;
          for (int k = next; k <= n; k++) sum += a[j][k] * a[i][k];
          for (int k = next; k <= n; k++) a[j][k] += sum * e[k];
        }
        for (int k = next; k <= n; k++) a[i][k] *= scale;
      }
    }
    largest = std::max(largest, float(std::fabs(w[i]) + std::fabs(e[i])));
  }

  // Accumulate the row reflections in v.
  for (int i = n; i >= 1; i--) {
    const int next = i + 1;
    if (i < n) {
      if (g != 0) {
        // Two divisions, because the product of the divisors can underflow.
        for (int j = next; j <= n; j++) v[j][i] = a[i][j] / a[i][next] / g;
        for (int j = next; j <= n; j++) {
          float sum = 0;
          for (int k = next; k <= n; k++) sum += a[i][k] * v[k][j];
          for (int k = next; k <= n; k++) v[k][j] += sum * v[k][i];
        }
      }
      for (int j = next; j <= n; j++) v[i][j] = v[j][i] = 0;
    }
    v[i][i] = 1;
    g = float(e[i]);
  }

  // Accumulate the column reflections in a.
  for (int i = std::min(m, n); i >= 1; i--) {
    const int next = i + 1;
    for (int j = next; j <= n; j++) a[i][j] = 0;
    if (w[i] != 0) {
      const float inverse = 1 / w[i];
      for (int j = next; j <= n; j++) {
        float sum = 0;
        for (int k = next; k <= m; k++) sum += a[k][i] * a[k][j];
        const float factor = sum / a[i][i] * inverse;
        for (int k = i; k <= m; k++) a[k][j] += factor * a[k][i];
      }
      for (int k = i; k <= m; k++) a[k][i] *= inverse;
    } else {
      for (int k = i; k <= m; k++) a[k][i] = 0;
    }
    a[i][i] += 1;
  }

  // Implicit QR steps on the bidiagonal matrix find the singular values, from the last to the
  // first.
  for (int k = n; k >= 1; k--) {
    for (pass = 1;; pass++) {
      // Find the block of rows first ... k that can be treated separately. It starts where e[first]
      // is negligible, or where w[first - 1] is; in the second case, e[first] is then eliminated.
      int first = k;
      while (first > 1 && !negligible(e[first]) && !negligible(w[first - 1])) first--;
      if (first > 1 && !negligible(e[first])) {
        float c = 0, s = 1;
        for (int i = first; i <= k; i++) {
          const float f = float(s * e[i]);
          e[i] = c * e[i];
          if (negligible(f)) break;
          const float length = pythag(f, w[i]), inverse = 1 / length;
          c = w[i] * inverse;
          s = -f * inverse;
          w[i] = length;
          rotate(a, m, first - 1, i, c, s);
        }
      }
      if (first == k) {
        if (w[k] < 0) {
          w[k] = -w[k];
          for (int j = 1; j <= n; j++) v[j][k] = -v[j][k];
        }
        break;
      }
      if (pass == lastPass) return false;

      // Compute the shift from the last two rows.
      const double top = w[first], y = w[k - 1], z = w[k], g = e[k - 1], h = e[k];
      float f = float(((y - z) * (y + z) + (g - h) * (g + h)) / (2 * h * y));
      f = float(((top - z) * (top + z) + h * (y / (f + withSignOf(pythag(f, 1), f)) - h)) / top);

      // The shift creates an element outside the bidiagonal form. Rotations move it down until it
      // disappears.
      float x = w[first], c = 1, s = 1;
      for (int j = first; j < k; j++) {
        const int i = j + 1;
        float above = float(e[i]), beside = s * above;
        above *= c;
        const float length = pythag(f, beside);
        e[j] = length;
        if (length != 0) {
          c = f / length;
          s = beside / length;
        }
        f = x * c + above * s;
        above = above * c - x * s;
        beside = w[i] * s;
        const float diagonal = w[i] * c;
        rotate(v, n, j, i, c, s);
        w[j] = pythag(f, beside);
        if (w[j] != 0) {
          const float inverse = 1 / w[j];
          c = f * inverse;
          s = beside * inverse;
        }
        f = c * above + s * diagonal;
        x = c * diagonal - s * above;
        rotate(a, m, j, i, c, s);
      }
      e[first] = 0;
      e[k] = f;
      w[k] = x;
    }
  }
  return true;
}

template bool decomposeSingularValues<float>(float **, int, int, float *, float **);
template bool decomposeSingularValues<double>(float **, int, int, float *, float **);
