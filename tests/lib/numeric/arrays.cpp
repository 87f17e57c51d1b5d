/*
 * Checks the allocators for arrays of one to four dimensions, the Volume class and the conversion
 * of numbers to voxels. Sizes are passed as rows, columns, slices, frames, but elements are
 * indexed in the order frame, slice, row, column. The tests compare the address of an element with
 * its computed offset from the first, which shows that the memory has no gaps. Allocations that
 * must fail are run through runHere, which reports the exit status and the printed text.
 */
#include "toolkit/numeric/arrays.h"

#include <cstdint>

#include "lib/volume/volume.h"
#include "lib/volume/voxel_value.h"
#include "tests/support/support.h"

TEST(Arrays, AreIndexedByFrameSliceRowColumnWithoutGaps) {
  float ****V = Falloc4d(4, 5, 6, 7);
  for (int t = 0; t < 7; t++)
    for (int k = 0; k < 6; k++)
      for (int i = 0; i < 4; i++)
        for (int j = 0; j < 5; j++) {
          ASSERT_EQ(&V[t][k][i][j], V[0][0][0] + ((t * 6 + k) * 4 + i) * 5 + j);
          // Each element is set to 1 after it was found to be 0, so two indices that shared an
          // element would be noticed.
          ASSERT_EQ(V[t][k][i][j], 0);
          V[t][k][i][j] = 1;
        }
  // The sizes are given from the outermost dimension inwards, without the columns.
  Ffree4d(V, 7, 6, 4);

  int **A = Ialloc2d(3, 2);
  EXPECT_EQ(&A[2][1], A[0] + 5);
  Ifree2d(A, 3);
  double *d = Dalloc1d(3);
  EXPECT_EQ(d[2], 0);
  free(d);
}

TEST(Arrays, CanHaveAnElementSizeChosenAtRunTime) {
  // The element size in bytes comes first. The last element is (4 * 3 + 2) * 4 + 3 = 59.
  short ***V = reinterpret_cast<short ***>(MyAlloc3d(2, 3, 4, 5));
  EXPECT_EQ(&V[4][2][3], V[0][0] + 59);
  EXPECT_EQ(V[4][2][3], 0);
  // After the element size come the slices and the rows.
  Myfree3d(2, 5, 3, V);
  int **A = reinterpret_cast<int **>(MyAlloc2d(4, 3, 4));
  EXPECT_EQ(&A[2][3], A[0] + 11);
  Myfree2d(4, 3, A);
  char *bytes = static_cast<char *>(MyAlloc1d(4, 3));
  EXPECT_EQ(bytes[11], 0);
  Myfree1d(bytes);
}

TEST(Arrays, EndTheProgramIfTheyCannotBeAllocated) {
  // No system can allocate 2^62 bytes. The four sizes of the second case overflow 64 bits.
  const struct {
    std::function<void()> make;
    int status;
    const char *out, *err;
  } cases[] = {
      {[] { Dalloc3d(1 << 20, 1 << 20, 1 << 19); }, 1, "",
       "not enough memory for an array of 4611686018427 MB\n"},
      {[] { Dalloc4d(1 << 30, 1 << 30, 1 << 30, 1 << 30); }, 1, "",
       "not enough memory for an array of "},
      {[] { UCalloc2d(4, -1); }, 1, "", "an array cannot have -1 elements along an axis\n"},
      {[] { MyAlloc1d(1 << 30, 1 << 30); }, 255, "error in allocate 1d memory\n", ""},
  };
  for (const auto &c : cases) {
    const Outcome outcome = runHere(c.make);
    EXPECT_EQ(outcome.status, c.status) << c.out << c.err;
    EXPECT_EQ(outcome.out, c.out);
    // The sanitizer prints a warning before the message.
    EXPECT_NE(outcome.err.find(c.err), std::string::npos) << outcome.err;
  }
}

TEST(Arrays, VolumesCanBeMovedAndStoreTheirSizes) {
  Volume<Svector3d> a(3, 4, 5);
  a[4][2][3] = {1, 2, 3};
  const Volume<Svector3d> b = std::move(a);
  // The element set through a[4][2][3] is the last of the 60, and its value survives the move.
  EXPECT_EQ(b.data()[b.size() - 1].z, 3);
  const Volume<char> c = Volume<char>::like(b);
  EXPECT_EQ(c.rows() * 100 + c.columns() * 10 + c.slices(), 345);
  EXPECT_TRUE(b.contains(4, 2, 3));
  // Row 3 is outside the rows 0 to 2.
  EXPECT_FALSE(b.contains(4, 3, 2));
  EXPECT_EQ(a.size(), 0u);
  EXPECT_EQ(Volume<int>(0, 4, 5).data(), nullptr);
}

TEST(VoxelValue, IsTruncatedToTheLowBitsOrLimitedToTheRange) {
  const double infinity = std::numeric_limits<double>::infinity();
  const double nan = std::numeric_limits<double>::quiet_NaN();
  // Truncation drops the fraction and keeps the low 8 bits: 300 - 256 = 44, and -257 + 512 = 255.
  // Limiting gives 255 and 0 for these. NaN becomes 0 in both.
  const struct {
    double value;
    int truncated, limited;
  } bytes[] = {{2.9, 2, 2},    {-0.9, 0, 0}, {-1, 255, 0},       {256.5, 0, 255},   {300, 44, 255},
               {-257, 255, 0}, {nan, 0, 0},  {infinity, 0, 255}, {-infinity, 0, 0}, {1e30, 0, 255}};
  for (const auto &c : bytes) {
    EXPECT_EQ(truncateToVoxel<unsigned char>(c.value), c.truncated) << c.value;
    EXPECT_EQ(limitToVoxel<unsigned char>(c.value), c.limited) << c.value;
  }
  EXPECT_EQ(truncateToVoxel<short>(-2.7), -2);
  EXPECT_EQ(limitToVoxel<int>(-1e10), std::numeric_limits<int>::min());
  EXPECT_EQ(truncateToVoxel<float>(2.5), 2.5f);
}
