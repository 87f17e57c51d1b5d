/*
 * Checks the matrix functions: element operations, inverses, decompositions, Fourier transforms
 * and the alignment of point sets. Most tests build matrices from literal rows with make, call a
 * function and compare the result through rows or expectNear, exactly or within a tolerance. Code
 * that prints or ends the program is run through runHere, which returns its output and status. The
 * random matrices and points come from one shared seed that advances with each number, so the
 * numbers a test gets depend on which tests ran before it.
 */
#include <algorithm>
#include <cmath>
#include <complex>

#include "lib/numeric/alignment.h"
#include "lib/numeric/matrix_numeric.h"
#include "tests/support/support.h"
#include "toolkit/numeric/matrix_kit.h"
#include "toolkit/numeric/solver_kit.h"

namespace {

using Rows = std::vector<std::vector<double>>;

// The first row sets the number of columns, so there must be at least one row and no row may be
// longer than the first.
template <class T = double>
MatrixOf<T> make(const Rows &rows) {
  MatrixOf<T> m(int(rows.size()), int(rows[0].size()));
  for (int r = 0; r < m.rows; r++) std::copy(rows[r].begin(), rows[r].end(), m[r]);
  return m;
}

// The reverse of make. The elements are converted to double, so matrices of any element type can
// be compared with the same literals.
template <class T>
Rows rows(const MatrixOf<T> &m) {
  Rows result;
  for (int r = 0; r < m.rows; r++) result.emplace_back(m[r], m[r] + m.cols);
  return result;
}

// The sizes are asserted first because the loops would otherwise read outside the expected rows. A
// failed assertion leaves only this function, and the calling test goes on.
void expectNear(const DenseMatrix &m, const Rows &expected, double tolerance) {
  ASSERT_EQ(m.rows, int(expected.size()));
  ASSERT_EQ(m.cols, int(expected[0].size()));
  for (int r = 0; r < m.rows; r++)
    for (int c = 0; c < m.cols; c++)
      EXPECT_NEAR(m[r][c], expected[r][c], tolerance) << r << ", " << c;
}

// The columns of B must equal the rows of C; otherwise Mat_A_equal_BxC ends the program.
DenseMatrix product(const DenseMatrix &B, const DenseMatrix &C) {
  DenseMatrix A(B.rows, C.cols);
  Mat_A_equal_BxC(A, B, C);
  return A;
}

DenseMatrix transposed(const DenseMatrix &A) {
  DenseMatrix T(A.cols, A.rows);
  for (int r = 0; r < A.rows; r++)
    for (int c = 0; c < A.cols; c++) T[c][r] = A[r][c];
  return T;
}

// The generators take the address and change the value. In Numerical Recipes a negative seed
// starts a new sequence, so a run of the same tests repeats the same numbers.
long seed = -7;

DenseMatrix randomMatrix(int rows, int cols) {
  DenseMatrix m(rows, cols);
  for (int r = 0; r < rows; r++)
    for (int c = 0; c < cols; c++) m[r][c] = gasdev(&seed);
  return m;
}

const Rows identity3 = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
const Rows identity4 = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

}  // namespace

TEST(Matrices, ElementOperations) {
  DenseMatrix a = make({{1, 2}, {3, 4}}), b = make({{5, 6}, {7, 8}}), c(2, 2);
  Mat_Product(c, a, b);
  EXPECT_EQ(rows(c), (Rows{{5, 12}, {21, 32}}));
  Mat_Sum(c, a, b);
  EXPECT_EQ(rows(c), (Rows{{6, 8}, {10, 12}}));
  Mat_Substract(c, a, b);
  EXPECT_EQ(rows(c), (Rows{{-4, -4}, {-4, -4}}));
  Mat_Abs(c);
  EXPECT_EQ(rows(c), (Rows{{4, 4}, {4, 4}}));
  // Both flips work in place, so the second starts from the result of the first.
  Mat_Fliplr(a);
  EXPECT_EQ(rows(a), (Rows{{2, 1}, {4, 3}}));
  Mat_Flipud(a);
  EXPECT_EQ(rows(a), (Rows{{4, 3}, {2, 1}}));

  double mean, deviation;
  Mat_Mean(&mean, make({{1, 2, 3, 4}}));
  // The result is the standard deviation, not its square: the squares 2.25, 0.25, 0.25 and 2.25
  // have the mean 1.25, whose root is expected.
  Mat_Variance(&deviation, make({{1, 2, 3, 4}}));
  EXPECT_EQ(mean, 2.5);
  EXPECT_DOUBLE_EQ(deviation, std::sqrt(1.25));

  float flat[6];
  Mat_Vector(make({{1, 2, 3}, {4, 5, 6}}), flat);
  EXPECT_EQ(std::vector<float>(flat, flat + 6), (std::vector<float>{1, 2, 3, 4, 5, 6}));

  UcharMatrix *bytes;
  Create_uc_Matrix(&bytes, 3, 2);
  (*bytes)[0][1] = 255;
  // The 255 moves from row 0, column 1 to row 2, column 1 and then to row 2, column 0.
  Mat_uc_Flipud(*bytes);
  Mat_uc_Fliplr(*bytes);
  EXPECT_EQ(rows(*bytes), (Rows{{0, 0}, {0, 0}, {255, 0}}));
  Mat_Zeros_uc(*bytes);
  EXPECT_EQ(rows(*bytes), (Rows{{0, 0}, {0, 0}, {0, 0}}));
  Free_uc_Matrix(bytes);
}

TEST(Matrices, Shift) {
  const DenseMatrix m = make({{1, 2, 3, 4}, {5, 6, 7, 8}, {9, 10, 11, 12}, {13, 14, 15, 16}});
  DenseMatrix shifted(4, 4);
  // Element (r, c) comes from (r + 2, c + 2), counted modulo 4, so the four quadrants change
  // places diagonally.
  Mat_Shift(shifted, m, 2);
  EXPECT_EQ(rows(shifted), (Rows{{11, 12, 9, 10}, {15, 16, 13, 14}, {3, 4, 1, 2}, {7, 8, 5, 6}}));
  Mat_Shift(shifted, m, 1);
  // With a shift of 1 the first element comes from (1, 1), which is 6, and the last wraps around
  // to (0, 0).
  EXPECT_EQ(shifted[0][0], 6);
  EXPECT_EQ(shifted[3][3], 1);
  for (const int whole : {0, 4}) {
    Mat_Shift(shifted, m, whole);
    EXPECT_EQ(rows(shifted), rows(m));
  }
}

TEST(Matrices, BlocksThatDoNotFitAreNotCopied) {
  const Rows untouched = {{0, 0, 0}, {0, 0, 0}, {0, 0, 0}};
  // The corners (r0, c0) and (r1, c1) both belong to the block, so 0, 0, 1, 1 is a block of 2 x 2
  // elements. A block that does not fit is left out as a whole, not cut off at the border.
  const struct {
    int toRow, toColumn, r0, c0, r1, c1;
    Rows expected;
  } cases[] = {
      {1, 1, 0, 0, 1, 1, {{0, 0, 0}, {0, 1, 2}, {0, 4, 5}}},
      {0, 0, 0, 0, 2, 2, {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}},
      {0, 0, -1, 0, 1, 1, untouched},  // the block reaches outside the source
      {0, 0, 0, 0, 3, 1, untouched},
      {0, 0, 0, 1, 0, 3, untouched},
      {0, 0, 2, 2, 1, 1, untouched},  // the block has no elements
      {1, 1, 0, 0, 2, 1, untouched},  // the block is too high or too wide for the destination
      {1, 1, 0, 0, 1, 2, untouched},
  };
  const Rows source = {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}};
  const DenseMatrix from = make(source);
  const IntMatrix ints = make<int>(source);
  for (const auto &c : cases) {
    // The destination is new for each case and starts with zeros, so a partial copy would show up
    // as other numbers.
    DenseMatrix to(3, 3);
    Mat_Copy(to, from, c.toRow, c.toColumn, c.r0, c.c0, c.r1, c.c1);
    EXPECT_EQ(rows(to), c.expected);
    IntMatrix toInts(3, 3);
    Mat_i_Copy(toInts, ints, c.toRow, c.toColumn, c.r0, c.c0, c.r1, c.c1);
    EXPECT_EQ(rows(toInts), c.expected);
  }
}

TEST(Matrices, Print) {
  const float v[] = {1, -2.5f};
  const Outcome outcome = runHere([&] {
    const DenseMatrix m = make({{1, -2.5}});
    Mat_Print(m);
    vector_Print(v, 2);
    // This changes the format of both print functions from a width of 12 with 3 decimals to 6
    // decimals without padding.
    printMatricesInFull();
    Mat_Print(m);
    vector_Print(v, 2);
  });
  EXPECT_EQ(outcome.out,
            "\n       1.000       -2.500 \n"
            "\n       1.000       -2.500 "
            "\n1.000000  -2.500000  \n"
            "\n1.000000 -2.500000 ");
}

TEST(Matrices, InvalidArgumentsEndTheProgram) {
  const auto numerical = [](const std::string &message) {
    return "Numerical Recipes run-time error...\n" + message + "\n...now exiting to system...\n";
  };
  // Some functions report errors on the standard output and others on the error output, and the
  // cases fix which one it is.
  const struct {
    std::function<void()> code;
    std::string out, err;
  } cases[] = {
      {[] { nrerrorKOLT("a message"); }, "", numerical("a message")},
      {[] { DenseMatrix(1 << 30, 1 << 30); }, "",
       numerical("allocation failure in CreateMatrix()")},
      {[] {
         DenseMatrix a(2, 2), b(2, 3);
         Mat_Substract(a, a, b);
       },
       "", numerical("Mat_Substract fail!")},
      {[] {
         DenseMatrix a(2, 2), b(2, 3);
         Mat_EqualCopy(a, b);
       },
       "Matrix copy: matrix dimension error!\n", ""},
      {[] {
         // A negative destination row ends the program, whereas a block that is too large for the
         // destination is skipped without a message.
         DenseMatrix a(2, 2), b(2, 2);
         Mat_Copy(a, b, -1, 0, 0, 0, 1, 1);
       },
       "matrix dimension error!\n", ""},
      {[] { product(DenseMatrix(2, 3), DenseMatrix(2, 3)); }, "Matrix operation error!\n", ""},
      {[] {
         // The inverse of a 3 x 2 matrix needs a 2 x 3 result, so this size is refused.
         DenseMatrix a(3, 2), r(3, 2);
         Mat_Inverse(a, r);
       },
       "", numerical("marix size not matching")},
      {[] {
         DenseMatrix a(3, 3);
         Mat_Inverse(a, a);
       },
       "", numerical("gaussj: Singular Matrix-2")},
      {[] {
         // The height depends on the column alone, so all 100 points lie in one plane. They do not
         // determine an affine transform in space, and the equations for it are singular.
         std::vector<Fvector3d> plane;
         for (int i = 0; i < 100; i++)
           plane.push_back({90.0f + i % 10, 70.0f + i / 10, i % 10 / 7.0f});
         const std::vector<Fvector3d> model = plane;
         DenseMatrix inverse(4, 4);
         AlignmentObjectToModel(model.data(), plane.data(), inverse, 100);
       },
       "", numerical("gaussj: Singular Matrix-2")},
      {[] {
         // A NaN on the diagonal must end the program too, though with another message than a
         // matrix of zeros.
         DenseMatrix a = make({{1, 0}, {0, NAN}});
         Mat_Inverse(a, a);
       },
       "", numerical("gaussj: Singular Matrix-1")},
      {[] {
         // With a NaN the iteration cannot converge, so the limit of 30 iterations is what ends
         // it.
         DenseMatrix a = make({{1, 2}, {NAN, 3}});
         Mat_RemoveScalingsInMatrix(a, a, 0);
       },
       "", numerical("no convergence in 30 svdcmp iterations")},
      {[] {
         DenseMatrix a(3, 3), b(3, 3);
         Mat_FFT2(a, b, a, b);
       },
       "", numerical("four1: the length must be a power of 2")},
  };
  for (const auto &c : cases) {
    const Outcome outcome = runHere(c.code);
    EXPECT_EQ(outcome.status, 1) << c.out << c.err;
    EXPECT_EQ(outcome.out, c.out);
    // The sanitizer prints a warning before the message.
    EXPECT_NE(outcome.err.find(c.err), std::string::npos) << outcome.err;
  }
}

TEST(Inverse, OfKnownAndRandomMatrices) {
  DenseMatrix m = make({{4, 7}, {2, 6}});
  // Source and result may be the same matrix. The determinant is 4 * 6 - 7 * 2 = 10, so the first
  // element becomes 6 / 10.
  Mat_Inverse(m, m);
  expectNear(m, {{0.6, -0.7}, {-0.2, 0.4}}, 1e-6);
  for (int i = 0; i < 20; i++) {
    const DenseMatrix A = randomMatrix(4, 4);
    DenseMatrix inverse(4, 4);
    Mat_Inverse(A, inverse);
    // The tolerance is wide because a random matrix can be close to singular, which magnifies
    // rounding errors.
    expectNear(product(inverse, A), identity4, 1e-3);
  }
}

TEST(Inverse, OfATallMatrixIsThePseudoInverse) {
  const Outcome outcome = runHere([] {
    // The result is the inverse of AtA times At. AtA is diagonal with 1 and 4, its inverse has 1
    // and 0.25, and 0.25 * 2 gives the 0.5 in the result. Mat_Inverse prints these steps itself,
    // before Mat_Print adds the result.
    const DenseMatrix A = make({{1, 0}, {0, 2}, {0, 0}});
    DenseMatrix R(2, 3);
    Mat_Inverse(A, R);
    Mat_Print(R);
  });
  const std::string one = "       1.000 ", zero = "       0.000 ", two = "       2.000 ",
                    four = "       4.000 ", half = "       0.500 ", quarter = "       0.250 ";
  EXPECT_EQ(outcome.out, "At\n\n" + one + zero + zero + "\n" + zero + two + zero + "\n" +  //
                             "A\n\n" + one + zero + "\n" + zero + two + "\n" + zero + zero + "\n" +
                             "AtA\n\n" + one + zero + "\n" + zero + four + "\n" +  //
                             "AtAI\n\n" + one + zero + "\n" + zero + quarter + "\n" + "\n" + one +
                             zero + zero + "\n" + zero + half + zero + "\n");
}

TEST(Elimination, SolvesAndReportsSingularMatrices) {
  // The second matrix has zeros on its diagonal and can only be solved by choosing pivots
  // elsewhere. In the third, the second row is twice the first, so it has no inverse.
  const struct {
    float a[4];
    int singular;
    float inverse[4];
  } cases[] = {
      {{2, 0, 0, 2}, 0, {0.5, 0, 0, 0.5}},
      {{0, 1, 1, 0}, 0, {0, 1, 1, 0}},
      {{1, 2, 2, 4}, 2, {}},
      {{0, 0, 0, 0}, 2, {}},
  };
  for (const auto &c : cases) {
    // The indices of these matrices run from 1 to 2, and the same ranges have to be given when
    // they are freed.
    float **a = matrixKOLT(1, 2, 1, 2), **b = matrixKOLT(1, 2, 1, 1);
    for (int i = 0; i < 4; i++) a[1 + i / 2][1 + i % 2] = c.a[i];
    b[1][1] = 6;
    b[2][1] = 8;
    // On success, a is replaced by its inverse and b by the solution; the first case gives 0.5 * 6
    // = 3. For a singular matrix only the returned number is checked.
    EXPECT_EQ(eliminate(a, 2, b, 1), c.singular);
    if (!c.singular) {
      for (int i = 0; i < 4; i++) EXPECT_EQ(a[1 + i / 2][1 + i % 2], c.inverse[i]);
      EXPECT_EQ(b[1][1], c.inverse[0] * 6 + c.inverse[1] * 8);
    }
    free_matrixKOLT(a, 1, 2, 1, 2);
    free_matrixKOLT(b, 1, 2, 1, 1);
  }
}

TEST(Decomposition, ProductOfTheFactorsIsTheMatrix) {
  DenseMatrix U(4, 4), W(4, 4), V(4, 4);
  for (int i = 0; i < 50; i++) {
    DenseMatrix A = randomMatrix(4, 4);
    // When i is a multiple of 10, both copies are made and three rows are equal, which leaves rank
    // 2. At 5, 15 and so on only the last row is a copy.
    if (i % 5 == 0) std::copy_n(A[0], 4, A[3]);   // rank 3
    if (i % 10 == 0) std::copy_n(A[0], 4, A[1]);  // rank 2
    Mat_UVdecomposition(A, U, W, V, 0);
    for (int k = 0; k < 4; k++) EXPECT_GE(W[k][k], 0);
    expectNear(product(product(U, W), transposed(V)), rows(A), 1e-5);
    expectNear(product(V, transposed(V)), identity4, 1e-5);
    // U must be orthogonal even at a lower rank, where the columns that belong to singular values
    // of 0 do not follow from the matrix.
    expectNear(product(U, transposed(U)), identity4, 1e-5);
  }
  Mat_UVdecomposition(DenseMatrix(4, 4), U, W, V, 0);
  EXPECT_EQ(rows(W), rows(DenseMatrix(4, 4)));
}

TEST(Decomposition, NearestRotation) {
  const double c = std::cos(0.5), s = std::sin(0.5);
  // The factor 2 is removed from a rotation, and pure scaling leaves the identity. The third case
  // shows that a reflection stays one: the result has determinant -1 and is not a proper rotation.
  const struct {
    Rows a, expected;
  } cases[] = {
      {{{2 * c, -2 * s, 0}, {2 * s, 2 * c, 0}, {0, 0, 2}}, {{c, -s, 0}, {s, c, 0}, {0, 0, 1}}},
      {{{2, 0, 0}, {0, 3, 0}, {0, 0, 4}}, identity3},
      {{{-2, 0, 0}, {0, 3, 0}, {0, 0, 4}}, {{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}}},
  };
  for (const auto &k : cases) {
    DenseMatrix m = make(k.a);
    Mat_RemoveScalingsInMatrix(m, m, 0);
    expectNear(m, k.expected, 1e-6);
  }
}

TEST(Decomposition, ConvergesNearTheIdentity) {
  // The elements differ from the identity by a few 1e-7, close to the precision of a float. If the
  // iteration did not settle here, the program would end with the message about 30 iterations.
  DenseMatrix m = make({{1 - 3e-7, -1e-7, 2e-7}, {2e-7, 1 - 1e-7, 3e-7}, {3e-7, 4e-7, 1 + 4e-7}});
  Mat_RemoveScalingsInMatrix(m, m, 0);
  expectNear(m, identity3, 2e-6);
}

TEST(Decomposition, EigenvectorsInDescendingOrder) {
  float values[3];
  DenseMatrix vectors(3, 3);
  Mat_Calculate_EigenVectors_EigenValues(make({{1, 0, 0}, {0, 3, 0}, {0, 0, 2}}), values, vectors,
                                         0);
  EXPECT_EQ(std::vector<float>(values, values + 3), (std::vector<float>{3, 2, 1}));
  // The values 3, 2, 1 belong to the axes 1, 2, 0, so column k has its only nonzero element in row
  // (k + 1) % 3. The sign of an eigenvector is arbitrary, hence the absolute value.
  for (int k = 0; k < 3; k++) EXPECT_EQ(std::fabs(vectors[(k + 1) % 3][k]), 1);

  // For each eigenvector v with eigenvalue w, A v = w v.
  const DenseMatrix B = randomMatrix(3, 3), A = product(B, transposed(B));
  Mat_Calculate_EigenVectors_EigenValues(A, values, vectors, 0);
  const DenseMatrix image = product(A, vectors);
  for (int k = 0; k < 3; k++)
    for (int r = 0; r < 3; r++) EXPECT_NEAR(image[r][k], values[k] * vectors[r][k], 1e-5);
}

TEST(Decomposition, PrintsItsFactors) {
  const Outcome outcome = runHere([] {
    DenseMatrix U(1, 1), W(1, 1), V(1, 1);
    // The last argument turns on the printing. Singular values are not negative, so the sign of -2
    // goes into u: -1 * 2 * 1. After the report, the three results follow in the order U, V, W.
    Mat_UVdecomposition(make({{-2}}), U, W, V, 1);
  });
  EXPECT_EQ(outcome.out,
            "\nCheck product against original matrix:\n"
            "Original matrix:\n      -2.000 \n"
            "Product u*w*(v-transpose):\n      -2.000 \n"
            "Decomposition matrices:\nMatrix u\n      -1.000 \n"
            "Diagonal of matrix w\n       2.000 \n"
            "Matrix v-transpose\n       1.000 \n"
            "\n      -1.000 \n\n       1.000 \n\n       2.000 \n");
}

TEST(Transform, ForwardAndInverse) {
  // The forward transform has a positive exponent and no scaling: a 1 at position 1 gives 1, i,
  // -1, -i, and four ones add up to 4. The inverse therefore has to divide by the number of
  // elements.
  const struct {
    Rows in, real, imaginary;
  } cases[] = {
      {{{7}}, {{7}}, {{0}}},
      {{{0, 1, 0, 0}}, {{1, 0, -1, 0}}, {{0, 1, 0, -1}}},
      {{{1, 0}, {0, 0}}, {{1, 1}, {1, 1}}, {{0, 0}, {0, 0}}},
      {{{1, 1}, {1, 1}}, {{4, 0}, {0, 0}}, {{0, 0}, {0, 0}}},
  };
  for (const auto &c : cases) {
    const DenseMatrix in = make(c.in), zero(in.rows, in.cols);
    DenseMatrix real(in.rows, in.cols), imaginary(in.rows, in.cols);
    Mat_FFT2(real, imaginary, in, zero);
    expectNear(real, c.real, 1e-15);
    expectNear(imaginary, c.imaginary, 1e-15);
    // The results overwrite the inputs, which must work for both parts at once.
    Mat_IFFT2(real, imaginary, real, imaginary);
    expectNear(real, c.in, 1e-15);
  }

  // The two sides differ in length, so a mix-up of rows and columns would change the result.
  const DenseMatrix real = randomMatrix(8, 32), imaginary = randomMatrix(8, 32);
  DenseMatrix outReal(8, 32), outImaginary(8, 32);
  Mat_FFT2(outReal, outImaginary, real, imaginary);
  std::complex<double> expected = 0;  // element (3, 5), computed from the definition
  for (int r = 0; r < 8; r++)
    for (int c = 0; c < 32; c++)
      expected += std::complex<double>(real[r][c], imaginary[r][c]) *
                  std::polar(1.0, 2 * M_PI * (3 * r / 8.0 + 5 * c / 32.0));
  EXPECT_NEAR(outReal[3][5], expected.real(), 1e-12);
  EXPECT_NEAR(outImaginary[3][5], expected.imag(), 1e-12);
  Mat_IFFT2(outReal, outImaginary, outReal, outImaginary);
  expectNear(outReal, rows(real), 1e-14);
  expectNear(outImaginary, rows(imaginary), 1e-14);
}

TEST(Alignment, AlignsTheObjectToTheModelAndReturnsTheInverse) {
  // The matrix also scales and shears, so a method that finds only rotations and shifts would
  // fail.
  const DenseMatrix toModel =
      make({{1.1, 0.2, 0, 3}, {-0.1, 0.9, 0.1, -5}, {0, 0.3, 1.2, 7}, {0, 0, 0, 1}});
  std::vector<Fvector3d> object(40), model;
  for (Fvector3d &p : object) {
    p = {50 * ran1(&seed), 50 * ran1(&seed), 50 * ran1(&seed)};
    model.push_back(applyAffine(toModel, p));
  }
  // The alignment overwrites the object's points, so the originals are kept to check the way back.
  const std::vector<Fvector3d> before = object;
  DenseMatrix inverse(4, 4);
  // The model comes first. Points with the same index belong together, and both arrays must have
  // as many points as the last argument says.
  AlignmentObjectToModel(model.data(), object.data(), inverse, int(object.size()));
  for (size_t i = 0; i < object.size(); i++) {
    const Fvector3d back = applyAffine(inverse, object[i]);
    for (const auto axis : {&Fvector3d::x, &Fvector3d::y, &Fvector3d::z}) {
      EXPECT_NEAR(object[i].*axis, model[i].*axis, 1e-3);
      EXPECT_NEAR(back.*axis, before[i].*axis, 2e-3);
    }
  }
  // The returned matrix maps aligned points back to the object, so it must undo toModel.
  expectNear(product(inverse, toModel), identity4, 1e-3);
}
