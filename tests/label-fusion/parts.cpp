/*
 * Tests the building blocks of label fusion one by one on small volumes. Most expected results
 * come from a slow but simple reference written out in the test, such as a loop over every offset
 * of a patch; the others are worked out by hand. The random volumes have fixed seeds, so a run can
 * be repeated. Several comparisons are exact, even for floats, so a change in the order of
 * candidates or in rounding can fail a test.
 */
#include <cmath>

#include "label-fusion/atlas_registration.h"
#include "label-fusion/coefficients.h"
#include "label-fusion/intensities.h"
#include "label-fusion/patch_votes.h"
#include "tests/support/support.h"
#include "toolkit/label-fusion/routines.h"

namespace {

// Calls value with slice, row and column, in this order, although the sizes are given as rows,
// columns and slices.
template <class T = unsigned char, class Value>
Volume<T> make(int rows, int columns, int slices, Value value) {
  Volume<T> volume(rows, columns, slices);
  const std::vector<T> voxels = makeVolume<T>(rows, columns, slices, value);
  std::copy(voxels.begin(), voxels.end(), volume.begin());
  return volume;
}

// The voxels range from 0 to values - 1. The seed is set on each call, so equal arguments give
// equal volumes, but this also restarts the global sequence of rand.
Bytes randomBytes(int rows, int columns, int slices, int values, unsigned seed) {
  srand(seed);
  return make(rows, columns, slices, [=](int, int, int) { return rand() % values; });
}

std::vector<unsigned char> voxelsOf(const Bytes &volume) {
  return {volume.begin(), volume.end()};
}

// Keeps the offsets whose length is at most the radius. Radius 1 gives 7 of them: the centre and
// its six direct neighbours.
Neighbourhood ball(int radius) {
  Neighbourhood offsets;
  for (const Ivector3d &o : offsetCube(radius))
    if (o.x * o.x + o.y * o.y + o.z * o.z <= radius * radius) offsets.push_back(o);
  return offsets;
}

}  // namespace

TEST(LabelMaps, DilationAndClosingAgreeWithSimpleMorphology) {
  // With radius 0, the ball is only its centre, so both operations must leave the shapes as they
  // are.
  for (int radius = 0; radius < 5; radius++) {
    const Bytes sparse = make(
        9, 11, 8, [](int k, int i, int j) { return (k * 37 + i * 61 + j * 17) % 97 == 0 ? 3 : 0; });
    Bytes mask = Bytes::like(sparse);
    // Set voxels are 3 in sparse but 255 in the mask. Equal results therefore require EnlargeMask
    // to accept other nonzero values than 255.
    std::transform(sparse.begin(), sparse.end(), mask.begin(), [](int v) { return v ? 255 : 0; });
    EXPECT_EQ(voxelsOf(EnlargeMask(sparse, radius)), voxelsOf(Dilation(mask, 0, 255, ball(radius))))
        << radius;

    // Label 3 is a block that does not touch the border. Labels 1 and 2 are scattered around it.
    srand(radius);
    // The block covers slices 4 and 5, rows 3 to 5 and columns 3 to 7. Elsewhere, a quarter of the
    // voxels draw again from 0, 1 and 2, so labels 1 and 2 each take about one voxel in twelve.
    Bytes closed = make(9, 11, 8, [](int k, int i, int j) {
      const bool inBlock = k / 2 == 2 && i / 3 == 1 && j > 2 && j < 8;
      return inBlock ? 3 : rand() % 4 ? 0 : rand() % 3;
    });
    const ClassTables classes(closed);
    Bytes expected = closed.copy();
    // The labels are closed in ascending order, each on the result of the previous one. Where two
    // closings overlap, the higher label wins, and a label that has lost voxels is not closed
    // again. LabelClosing must reproduce this order.
    for (int label = 1; label < 4; label++) {
      std::transform(expected.begin(), expected.end(), mask.begin(),
                     [=](int v) { return v == label ? 255 : 0; });
      mask = Closing(mask, 0, 255, ball(radius));
      for (size_t i = 0; i < mask.size(); i++)
        if (mask.data()[i]) expected.data()[i] = label;
    }
    LabelClosing(closed, radius, classes);
    EXPECT_EQ(voxelsOf(closed), voxelsOf(expected)) << radius;
  }
}

TEST(LabelMaps, TiesGoToTheLowerIndexOrLabel) {
  // Higher scores come first, and the equal scores of atlases 1 and 2 keep their index order. If
  // more atlases are requested than exist, the remaining entries are 0.
  EXPECT_EQ(SelectBestAtlases({1.5, 2, 2}, 2), (std::vector<int>{1, 2}));
  EXPECT_EQ(SelectBestAtlases({1, 2}, 4), (std::vector<int>{1, 0, 0, 0}));

  // Each row is an atlas and each column a voxel. Column 0 is a tie between 5 and 7, column 1 has
  // a majority for 5, and column 2 is a tie between 0 and 9. All atlases vote 7 in column 3, but
  // it lies outside the mask and must stay 0.
  const unsigned char votes[4][4] = {{5, 5, 0, 7}, {7, 5, 0, 7}, {7, 7, 9, 7}, {5, 0, 9, 7}};
  std::vector<Bytes> maps;
  for (const auto &row : votes)
    maps.push_back(make(1, 4, 1, [&](int, int, int j) { return row[j]; }));
  const Bytes mask = make(1, 4, 1, [](int, int, int j) { return j < 3; });
  EXPECT_EQ(voxelsOf(MajorityVoting(pointersTo(maps), mask)),
            (std::vector<unsigned char>{5, 5, 0, 0}));
}

TEST(Intensities, AreNormalisedByTheirNeighbourhood) {
  const Bytes image = randomBytes(13, 7, 12, 250, 1);
  const Volume<float> result = NormalizedIntensityImage(image);
  // The neighbourhood has 11 x 11 x 11 = 1331 voxels. With only 7 columns, it reaches past the
  // border at every point, so the treatment of the border is always part of the comparison.
  for (const Ivector3d &p : listPoints(image, image)) {
    double sum = 0, squares = 0;
    for (const Ivector3d &o : offsetCube(5)) sum += clampedVoxel(image, p + o);
    const double mean = sum / 1331;
    for (const Ivector3d &o : offsetCube(5))
      squares += std::pow(clampedVoxel(image, p + o) - mean, 2);
    ASSERT_NEAR(result[p], (image[p] - mean) / std::sqrt(squares / 1331), 1e-5);
  }
  // A constant image has a standard deviation of 0, and the formula would give 0 / 0. The result
  // must be 0 everywhere instead.
  EXPECT_EQ(
      GetNonZeroPointNum(NormalizedIntensityImage(make(6, 6, 6, [](int, int, int) { return 93; }))),
      0);
}

// All candidates must be found, in order and with the correct distances, whether several points of
// a row are searched at once or a single point. The threshold must be lowered until there are
// enough candidates.
TEST(PatchSearch, FindsAllCandidatesAboveTheThreshold) {
  constexpr int rows = 6, columns = 20, slices = 5;
  const Bytes target = randomBytes(rows, columns, slices, 200, 2);
  std::vector<Bytes> atlases;
  for (int seed : {3, 4}) atlases.push_back(randomBytes(rows, columns, slices, 200, seed));
  // The first three points share a row and a slice and are searched in one call, with a gap
  // between columns 3 and 17. The other two are searched singly and lie at the border, one of them
  // in the last corner.
  const std::vector<Ivector3d> points = {{0, 2, 1}, {0, 3, 1}, {0, 17, 1}, {5, 19, 4}, {3, 0, 0}};

  auto patch = [](const Bytes &image, const Ivector3d &centre, bool normalised) {
    std::vector<float> values;
    for (const Ivector3d &o : offsetCube(1)) values.push_back(clampedVoxel(image, centre + o));
    if (normalised) NormalizePatch(values.data(), values.size());
    return values;
  };
  // Product of 2mn / (m² + n²) for the means and the same ratio for the standard deviations. It is
  // 1 if both agree. Means of 100 and 50 with equal variances give 10000 / 12500 = 0.8.
  auto similarity = [](const std::vector<float> &a, const std::vector<float> &b) {
    auto variance = [](const std::vector<float> &v) {
      float sum = 0;
      for (float value : v) sum += std::pow(value - VectorMean(v), 2);
      return sum / v.size();
    };
    const double m = VectorMean(a), n = VectorMean(b), v = variance(a), w = variance(b);
    return 4 * m * n * std::sqrt(v * w) / ((m * m + n * n) * (v + w));
  };

  for (bool normalised : {false, true})
    for (int atLeast : {0, 1, 12}) {
      // With atLeast 0, the step is 0 as well, so the threshold stays at 0.98.
      const PatchSearchRules rules = {1, 1, normalised, 0.98, atLeast ? 0.05 : 0, atLeast};
      const PatchSearch search(target, pointersTo(atlases), extentOf(points), rules);
      // Five entries are used, one for each point, so laneCount must be at least 5.
      std::vector<Candidate> found[laneCount];
      search.find(&points[0], 3, found);
      search.find(&points[3], 1, &found[3]);
      search.find(&points[4], 1, &found[4]);
      for (size_t n = 0; n < points.size(); n++) {
        std::vector<Candidate> expected;
        float factor = 1;
        // Each round starts again with an empty list and a lower threshold: 0.98, then 0.931, then
        // 0.882. The candidates thus stay in window order, and by atlas within a position, instead
        // of being sorted by the round that admitted them. Similarity is always taken from the raw
        // patches; only the distance depends on normalised.
        do {
          expected.clear();
          search.visitWindow(points[n], [&](const Ivector3d &p) {
            for (int a = 0; a < 2; a++)
              if (similarity(patch(target, points[n], false), patch(atlases[a], p, false)) >=
                  0.98f * factor)
                expected.push_back({a, p,
                                    ComputeSSD(patch(target, points[n], normalised),
                                               patch(atlases[a], p, normalised))});
          });
          factor -= 0.05;
        } while (int(expected.size()) < atLeast);
        ASSERT_EQ(found[n].size(), expected.size()) << n;
        for (size_t i = 0; i < expected.size(); i++) {
          EXPECT_EQ(found[n][i].atlas, expected[i].atlas);
          EXPECT_EQ(found[n][i].centre.y, expected[i].centre.y);
          EXPECT_EQ(found[n][i].distance, expected[i].distance);
        }
      }
    }
}

TEST(PatchVoting, SumsTheVotesOfAllCandidatesAndOffsets) {
  constexpr int rows = 6, columns = 7, slices = 5;
  const Bytes image = randomBytes(rows, columns, slices, 200, 5);
  std::vector<Bytes> atlases;
  for (int seed : {6, 7}) atlases.push_back(randomBytes(rows, columns, slices, 9, seed));
  // Labels 6 to 8 only exist in the atlases, so they belong to the background.
  const ClassTables classes(randomBytes(rows, columns, slices, 6, 8));
  // Slice 2 keeps only rows 0 to 2, so some patches reach voxels outside the mask, whose votes
  // must be dropped.
  const Bytes mask = make(rows, columns, slices, [](int k, int i, int) { return k != 2 || i < 3; });
  const Points points = listPoints(mask, image), voxels = listPoints(mask, mask);
  const PatchVoting voting({image, pointersTo(atlases), extentOf(points), {0, 1}},
                           pointersTo(atlases), classes, 1);

  // Some weights are negative, and some are 0.
  auto weight = [](int atlas, const Ivector3d &p) { return (p.x + 2 * p.y + p.z + atlas) % 5 - 1; };
  auto weigh = [&](const Ivector3d &, Candidates &candidates, std::string &) {
    for (Candidate &c : candidates) c.weight = weight(c.atlas, c.centre);
  };
  const Volume<int> numbers = numberVoxels(voxels, mask);
  // Holds classes.count() sums for each voxel, one voxel after another.
  std::vector<float> expected(voxels.size() * classes.count());
  for (const Ivector3d &point : points)
    for (const Ivector3d &offset : offsetCube(1)) {
      // Numbers start at 1, and 0 stands for a voxel that is not in the list. Offsets beyond the
      // border are clamped, so a border voxel can receive several votes from the same point and
      // candidate.
      const int voxel = clampedVoxel(numbers, point + offset);
      voting.search().visitWindow(point, [&](const Ivector3d &p) {
        for (int a = 0; voxel && a < 2; a++)
          expected[(voxel - 1) * classes.count() +
                   classes.classOf[clampedVoxel(atlases[a], p + offset)]] += weight(a, p);
      });
    }
  // The weights are whole numbers from -1 to 3. Their sums are exact in float whatever the order
  // of addition, which permits a comparison for equality.
  EXPECT_EQ(voting.sumVotes(points, weigh, voxels, mask), expected);
}

TEST(Coefficients, KeepTheClosest) {
  std::vector<Candidate> candidates;
  // The atlas number records the original position. Atlases 0 and 3 tie at 3, and the earlier one
  // must come first. NAN and INFINITY are never kept, so asking for all 6 returns 4.
  for (float distance : {3.0f, NAN, 1.0f, 3.0f, INFINITY, 0.5f})
    candidates.push_back({int(candidates.size()), {0, 0, 0}, distance});
  auto keep = [&](int count) {
    std::vector<Candidate> kept = candidates;
    keepClosest(kept, count);
    std::vector<int> atlases;
    for (const Candidate &c : kept) atlases.push_back(c.atlas);
    return atlases;
  };
  EXPECT_EQ(keep(3), (std::vector<int>{5, 2, 0}));
  EXPECT_EQ(keep(6), (std::vector<int>{5, 2, 0, 3}));
}

TEST(Solvers, SubtractTheWeightIfTheMatrixIsTheIdentity) {
  constexpr int n = 5;
  Dictionary identity(n, n);
  for (int i = 0; i < n; i++) identity[i][i] = 1;
  const std::vector<double> y = {4, -1, 10, 2.5, 0};
  std::vector<double> x(n);
  std::string log;
  L1L2Solver(identity, y, x, 0.25, {}, log);
  // The penalty is relative to the largest entry: 0.25 * 10 = 2.5. So 4 becomes 1.5, while -1 and
  // 2.5 become 0.
  for (int i = 0; i < n; i++) EXPECT_NEAR(x[i], std::max(y[i] - 2.5, 0.0), 1e-9);
  L1L2Solver(identity, {0.7, 0.1, 0, 0, 0}, x, 1, {}, log);  // lambda is rounded to just below 0.7
  EXPECT_EQ(x, std::vector<double>(n));
  EXPECT_EQ(log, "");
  L1L2Solver(identity, y, x, 1.5, {}, log);
  EXPECT_EQ(log, "z should be in [0 1]\n");

  const std::vector<double> none(n * n);
  x = Solve(identity, none, y, {3, 10});
  // Here the penalty is absolute and half of it is subtracted, as (y - x)² + 3x is smallest at x =
  // y - 1.5.
  for (int i = 0; i < n; i++) EXPECT_EQ(x[i], std::max(y[i] - 1.5, 0.0));
  x = Solve_NoPositiveConstraint(identity, none, y, {3, 10});
  // Without the constraint, negative results stay: -1 becomes -2.5.
  for (int i = 0; i < n; i++) EXPECT_EQ(x[i], y[i] - 1.5);
}

// In two of the three cases, the unconstrained solution has a negative coefficient. The best
// permitted solution then has a coefficient of 0.
TEST(Solvers, FindNonNegativeLeastSquaresSolutions) {
  Dictionary A(2, 2);
  // The first index selects the coefficient: A[0] is the vector (1, 0) and A[1] is (1, 1). For (1,
  // 3), the unconstrained solution is (-2, 3). With the first coefficient at 0, the best second
  // one is (1 + 3) / 2 = 2.
  A[0][0] = 1, A[1][0] = 1, A[1][1] = 1;
  std::vector<double> x(2);
  std::string log;
  for (const auto &[a, b, first, second] :
       {std::array{3.0, 1.0, 2.0, 1.0}, {1.0, 3.0, 0.0, 2.0}, {2.0, -1.0, 2.0, 0.0}}) {
    L1L2Solver(A, {a, b}, x, 0, {}, log);
    EXPECT_NEAR(x[0], first, 1e-3);
    EXPECT_NEAR(x[1], second, 1e-3);
    const std::vector<double> same = Solve(A, {0, 0, 0, 0}, {a, b}, {0, 100});
    EXPECT_NEAR(same[0], first, 1e-6);
    EXPECT_NEAR(same[1], second, 1e-6);
  }
  L1L2Solver(A, {INFINITY, 1}, x, 0.5, {}, log);  // must not run for ever
  // The penalty for the pair of coefficients reduces the second one to 0.
  EXPECT_NEAR(Solve(A, {0, 5, 5, 0}, {3, 1}, {0, 100})[1], 0, 1e-9);
}

// Missing programs must be reported before the linear registration, which takes minutes.
TEST(AtlasRegistration, ChecksForExternalProgramsFirst) {
  FusionSettings settings;
  settings.NeedLinearReg = settings.NeedDeformableReg = true;
  std::vector<Atlas> atlases;
  // The error text must consist of this message alone, so nothing else may complain before the
  // check.
  EXPECT_EQ(runHere([&] { registerAtlases(settings, {}, "missing/", atlases); }).err,
            "missing/affine-rebase-warp: No such file or directory\n");
}
