/*
 * Checks the numerical helpers: arrays with chosen index ranges, sorting, logarithms, random
 * numbers and solvers for small matrices. Matrices come in two forms: Rows turns nested vectors
 * into the row pointers that the solvers take, while matrixKOLT, dmatrixKOLT and cres::matrix
 * allocate between inclusive bounds, which the matching free call needs again. Code that ends the
 * process and the check of exact random numbers run through runHere, so that they cannot affect
 * other tests.
 */
#include <cmath>

#include "lib/numeric/matrix_numeric.h"
#include "tests/support/support.h"
#include "toolkit/numeric/matrix_kit.h"
#include "toolkit/numeric/solver_kit.h"

TEST(Numeric, VectorsWithAnIndexRangeStartAsZeros) {
  float *v = vectorKOLT(0, 2);
  double *d = dvectorKOLT(-2, -1);
  int *i = ivectorKOLT(1, 3);
  double **m = dmatrixKOLT(1, 2, 3, 4);
  // Both bounds belong to the range: d has the elements -2 and -1, and m has the rows 1 to 2 with
  // the columns 3 to 4. The sum reads both ends of each range.
  EXPECT_EQ(v[0] + v[1] + v[2] + d[-2] + d[-1] + i[1] + i[3] + m[1][3] + m[2][4], 0);
  free_vectorKOLT(v, 0, 2);
  free_dvectorKOLT(d, -2, -1);
  free_ivectorKOLT(i, 1, 3);
  free_dmatrixKOLT(m, 1, 2, 3, 4);
}

TEST(Numeric, SortsTiesByPosition) {
  // Positions count from 0, and equal values keep their order: {2, 2, 1} gives the positions 2, 0,
  // 1. Of equal minima the first one counts, so {5, 1, 1} gives position 1.
  const struct {
    std::vector<double> a, s;
    std::vector<int> k;
    double smallest;
    int position;
  } cases[] = {
      {{3, 1, 2}, {1, 2, 3}, {1, 2, 0}, 1, 1},
      {{2, 2, 1}, {1, 2, 2}, {2, 0, 1}, 1, 2},
      {{5, 1, 1}, {1, 1, 5}, {1, 2, 0}, 1, 1},
      {{-5, 0}, {-5, 0}, {0, 1}, -5, 0},
  };
  for (const auto &c : cases) {
    const int n = int(c.a.size());
    std::vector<double> s(n);
    std::vector<int> k(n);
    sort(s.data(), k.data(), c.a.data(), n);
    EXPECT_EQ(s, c.s);
    EXPECT_EQ(k, c.k);
    double smallest;
    int position;
    minimun(&smallest, &position, c.a.data(), n);
    EXPECT_EQ(smallest, c.smallest);
    EXPECT_EQ(position, c.position);
  }
}

TEST(Numeric, LogarithmToBase2) {
  for (int i = 0; i <= 12; i++) EXPECT_EQ(log2KOLT(1 << i), i);
}

TEST(Numeric, RandomNumbersShareOneSequence) {
  // Run in a separate process, because earlier calls would change the sequence.
  const Outcome outcome = runHere([] {
    long seed = 12345;  // the first call starts the sequence, even with a positive seed
    ran1(&seed);
    // A negative seed restarts the sequence. This is why the last number printed equals the first
    // one.
    seed = -1;
    for (int i = 0; i < 3; i++) printf("%.9g ", ran1(&seed));
    printf("%ld\n", seed);
    seed = -1;
    for (int i = 0; i < 2; i++) printf("%.9g ", gasdev(&seed));
    seed = -1;
    printf("%.9g\n", ran1(&seed));
  });
  EXPECT_EQ(outcome.out,
            "0.415999353 0.091964893 0.75641048 1551901393\n"
            "-0.836853981 -0.172279969 0.415999353\n");
}

TEST(Numeric, NormalDeviatesHaveMean0AndVariance1) {
  long seed = -3;
  double sum = 0, squares = 0;
  constexpr int n = 100000;
  // The mean of 100000 deviates has a standard error of about 0.003 and their variance one of
  // about 0.0045, so the tolerances leave room for chance. The fixed seed makes the result
  // repeatable.
  for (int i = 0; i < n; i++) {
    const double x = gasdev(&seed);
    sum += x;
    squares += x * x;
  }
  EXPECT_NEAR(sum / n, 0, 0.01);
  EXPECT_NEAR(squares / n, 1, 0.02);
}

namespace {

// A matrix in the form that the solvers expect: an array of pointers to rows.
template <class T>
struct Rows {
  // The parameter hides the member and is empty after the move, hence this->values. The pointers
  // are collected after the move because they must refer to the rows that the object owns.
  explicit Rows(std::vector<std::vector<T>> values) : values(std::move(values)) {
    for (auto &row : this->values) pointers.push_back(row.data());
  }
  T **data() { return pointers.data(); }

  std::vector<std::vector<T>> values;
  std::vector<T *> pointers;
};

}  // namespace

TEST(SmallSolvers, Determinants) {
  // A row exchange flips the sign. In the third case the rows change places and the pivots become
  // 2 and 1e-20, which gives -1 * 2 * 1e-20.
  const struct {
    std::vector<std::vector<double>> a;
    double det;
  } cases[] = {
      {{{2, 0}, {0, 3}}, 6},
      {{{0, 1}, {1, 0}}, -1},
      {{{1, 2}, {2, 4}}, -2e-20},  // a pivot of 0 is replaced by 1e-20
      {{{2, 1, 0}, {1, 3, 1}, {0, 1, 4}}, 18},
      {{{7}}, 7},
  };
  for (const auto &c : cases) {
    Rows<double> a(c.a);
    double det;
    cres::matrixDet(&det, a.data(), int(c.a.size()));
    EXPECT_DOUBLE_EQ(det, c.det);
    // The decomposition must not work in the caller's matrix.
    EXPECT_EQ(a.values, c.a);
  }
}

TEST(SmallSolvers, Inverse) {
  Rows<double> a({{4, 7}, {2, 6}});
  // The result may overwrite its own input. The determinant is 4 * 6 - 7 * 2 = 10, so the first
  // element becomes 6 / 10.
  cres::matrixInv(a.data(), a.data(), 2);
  const double expected[2][2] = {{0.6, -0.7}, {-0.2, 0.4}};
  for (int i = 0; i < 4; i++) EXPECT_DOUBLE_EQ(a.values[i / 2][i % 2], expected[i / 2][i % 2]);

  constexpr int n = 6;
  long seed = -5;
  Rows<double> random(std::vector<std::vector<double>>(n, std::vector<double>(n))), inverse(random);
  for (auto &row : random.values)
    for (double &x : row) x = gasdev(&seed);
  // Built anew from the values, so that the pointers refer to rows of its own and not to those of
  // random. Moving the temporary keeps its row buffers, and the pointers stay valid.
  inverse = Rows<double>(random.values);
  cres::matrixInv(inverse.data(), random.data(), n);
  for (int i = 0; i < n; i++)
    for (int j = 0; j < n; j++) {
      double sum = 0;
      for (int k = 0; k < n; k++) sum += random.values[i][k] * inverse.values[k][j];
      EXPECT_NEAR(sum, i == j, 1e-12);
    }
}

TEST(SmallSolvers, PivotsAreChosenByTheirSizeWithinTheRow) {
  // ludcmp counts from 1, so row 0 is empty and column 0 is padding. Relative to the largest
  // element of their rows, the candidates in column 1 are 1/2 and 3/4; row 2 therefore moves up,
  // and one exchange makes the parity -1.
  Rows<double> a({{}, {0, 1, 2}, {0, 3, 4}});
  int indx[3];
  double parity;
  cres::ludcmp(a.data(), 2, indx, &parity);
  EXPECT_EQ(indx[1], 2);
  EXPECT_EQ(parity, -1);
  EXPECT_EQ(a.values[1], (std::vector<double>{0, 3, 4}));
}

TEST(SmallSolvers, ProductOfTheSingularFactorsIsTheMatrix) {
  constexpr int m = 5, n = 3;
  long seed = -11;
  float **a = matrixKOLT(1, m, 1, n), **u = matrixKOLT(1, m, 1, n), **v = matrixKOLT(1, n, 1, n);
  // svdcmp replaces its input by the left factor, so a keeps the original for the comparison.
  for (int i = 1; i <= m; i++)
    for (int j = 1; j <= n; j++) u[i][j] = a[i][j] = gasdev(&seed);
  float w[n + 1];
  cres::svdcmp(u, m, n, w, v);
  for (int i = 1; i <= m; i++)
    for (int j = 1; j <= n; j++) {
      float sum = 0;
      // The third factor is stored untransposed, hence v[j][k] and not v[k][j].
      for (int k = 1; k <= n; k++) sum += u[i][k] * w[k] * v[j][k];
      EXPECT_NEAR(sum, a[i][j], 1e-5);
    }
  free_matrixKOLT(a, 1, m, 1, n);
  free_matrixKOLT(u, 1, m, 1, n);
  free_matrixKOLT(v, 1, n, 1, n);
}

TEST(SmallSolvers, SubmatrixSharesItsElements) {
  double **a = cres::matrix(1, 5, 1, 5);
  a[2][2] = 22;
  // Rows 2 to 3 and columns 2 to 3 appear under indices from 1, so view[2][2] is a[3][3].
  double **view = cres::submatrix(a, 2, 3, 2, 3, 1, 1);
  EXPECT_EQ(view[1][1], 22);
  view[2][2] = 33;
  EXPECT_EQ(a[3][3], 33);
  cres::free_submatrix(view, 1);
  cres::free_matrix(a, 1, 5, 1, 5);
}

TEST(SmallSolvers, InvalidArgumentsEndTheProgram) {
  // A row of zeros has no largest element to scale by, and svdcmp refuses fewer rows than columns
  // before it touches the null pointers. The requests for 2^60 elements are too large to be met.
  const struct {
    std::function<void()> code;
    std::string message;
  } cases[] = {
      {[] {
         Rows<double> a({{1, 2, 3}, {0, 0, 0}, {4, 5, 6}});
         double det;
         cres::matrixDet(&det, a.data(), 3);
       },
       "Singular matrix in routine LUDCMP"},
      {[] { cres::svdcmp(nullptr, 2, 3, nullptr, nullptr); },
       "SVDCMP: You must augment A with extra zero rows"},
      {[] { cres::vector(1, 1L << 60); }, "allocation failure in vector()"},
      {[] { cres::imatrix(1, 1, 1, 1L << 60); }, "allocation failure 2 in imatrix()"},
  };
  for (const auto &c : cases) {
    const Outcome outcome = runHere(c.code);
    EXPECT_EQ(outcome.status, 1);
    EXPECT_EQ(outcome.out, "Numerical Recipes run-time error...\n" + c.message +
                               "\n...now exiting to system...\n");
  }
}
