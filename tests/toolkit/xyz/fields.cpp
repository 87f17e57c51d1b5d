#include "toolkit/xyz/fields.h"

#include <cmath>

#include "tests/support/support.h"
#include "toolkit/xyz/field_arithmetic.h"
#include "toolkit/xyz/smoothing.h"
#include "toolkit/xyz/volume_warp.h"

using namespace xyz;

namespace {

deformationfield constantField(int x, int y, int z, const Fvector3d &v) {
  deformationfield field = new_deformationfield(x, y, z);
  std::fill(field.begin(), field.end(), v);
  return field;
}

void expectVector(const Fvector3d &v, const Fvector3d &expected, const std::string &where = "") {
  EXPECT_FLOAT_EQ(v.x, expected.x) << where;
  EXPECT_FLOAT_EQ(v.y, expected.y) << where;
  EXPECT_FLOAT_EQ(v.z, expected.z) << where;
}

void expectField(const deformationfield &field, const Fvector3d &expected) {
  forEachVoxel(extent(field), [&](int x, int y, int z) {
    expectVector(field[z][y][x], expected,
                 std::to_string(x) + "," + std::to_string(y) + "," + std::to_string(z));
  });
}

// Runs the code and returns what it printed.
template <class Code>
std::string printed(Code code) {
  testing::internal::CaptureStdout();
  code();
  return testing::internal::GetCapturedStdout();
}

}  // namespace

TEST(FieldFiles, SwitchExchangesTheFirstTwoComponents) {
  WorkingFolder folder;
  const deformationfield field = constantField(2, 2, 2, {3, 0, 4});
  EXPECT_EQ(printed([&] { write_deformationfield_with_switch(field, "f", true); }),
            "switching X<->Y\nmax df = 5.000000\n");
  const auto stored = readFile<float>("f");
  EXPECT_EQ(stored.size(), 24u);
  EXPECT_EQ(stored[1], 3);
  deformationfield back = new_deformationfield(2, 2, 2);
  EXPECT_EQ(printed([&] { read_deformationfield_with_switch(back, "f", true); }),
            "switch X<->Y is ON\n");
  expectField(back, {3, 0, 4});

  // write_deformationfield stores fields with a single slice as two floats per voxel.
  write_deformationfield(constantField(4, 3, 1, {1, 2, 3}), "f");
  EXPECT_EQ(readText("f").size(), 96u);
  deformationfield flat = constantField(4, 3, 1, {0, 0, 9});
  read_deformationfield(flat, "f");
  expectField(flat, {1, 2, 9});

  write_deformationfield(field, "f");
  deformationfield part = constantField(2, 1, 1, {9, 9, 9});
  read_small_deformationfield(part, "f", {1, 2, 0, 0, 0, 0}, 2, 2, 2);
  expectVector(part[0][0][0], {3, 0, 4});
  expectVector(part[0][0][1], {0, 0, 0});
}

TEST(FieldFiles, WholeVoxelFields) {
  WorkingFolder folder;
  writeFile<short>("byte", {-3, 5, 100});
  writeFile<float>("float", {-3, 2.5f, 1e9f});
  const struct {
    const char *format;
    float scale;
    Svector3d v;
  } cases[] = {
      {"byte", 0.5f, {2, -1, 50}}, {"float", 0.5f, {1, -1, 32767}}, {"float", 1, {3, -3, 32767}}};
  for (const auto &c : cases) {
    short_deformationfield field = new_short_deformationfield(1, 1, 1);
    printed([&] {
      read_short_deformationfield_with_switch_and_scale(field, c.format, c.format, true, c.scale);
    });
    const Svector3d v = field[0][0][0];
    EXPECT_EQ(v.x, c.v.x) << c.format;
    EXPECT_EQ(v.y, c.v.y) << c.format;
    EXPECT_EQ(v.z, c.v.z) << c.format;
  }
}

TEST(FieldArithmetic, DifferencesAndInverse) {
  WorkingFolder folder;
  const deformationfield zero = new_deformationfield(6, 6, 6);
  const deformationfield shift = constantField(6, 6, 6, {1, 0, 0});
  deformationfield out = new_deformationfield(6, 6, 6);
  minus_deformationfield(shift, shift, out);
  expectField(out, {0, 0, 0});

  subtract_deformationfield(shift, zero, out);
  EXPECT_EQ(readText("test.img").size(), 6u * 6 * 6 * 4);
  EXPECT_NEAR(out[1][4][1].x, 1, 1e-6);
  EXPECT_NEAR(out[3][3][0].x, 1.37, 0.01);  // at the border, only one side contributes
  subtract_deformationfield_smallsize(shift, zero, out, 0, 5, 0, 5, 0, 5);
  EXPECT_NEAR(out[3][3][1].x, 1.37, 0.01);
  EXPECT_EQ(out[3][3][0].x, 0);

  deformationfield inverse;
  EXPECT_EQ(printed([&] {
              inverse = inverse_deformationfield(constantField(10, 10, 10, {1, 0, 0}));
            }),
            "begin inverse deformationfield\nnumber = 919\n");
  expectVector(inverse[8][8][1], {-1, 0, 0});
  expectVector(inverse[4][4][0], {0, 0, 0});
  expectVector(inverse[4][4][9], {-0.6f, 0, 0});
}

TEST(FieldArithmetic, Jacobian) {
  const struct {
    int x, y, z;
    float slope, value;
    const char *printed;
  } cases[] = {{4, 3, 2, 0, 1, "max is 1\nmin is 1\n"},
               {4, 3, 2, 0.1f, 1.1f, "max is 1\nmin is 1\n"},
               {4, 3, 2, -2, -1, "max is 0\nmin is -1\n"},
               {4, 3, 1, 1, 2, "max is 2\nmin is 1\n"}};
  for (const auto &c : cases) {
    deformationfield f = new_deformationfield(c.x, c.y, c.z);
    forEachVoxel(extent(f), [&](int x, int y, int z) { f[z][y][x].x = c.slope * x; });
    dbox J = new_dbox(c.x, c.y, c.z);
    EXPECT_EQ(printed([&] { Calculate_Jakobian(f, J); }), c.printed);
    for (float v : J) EXPECT_NEAR(v, c.value, 1e-6);
  }
}

TEST(VolumeWarp, BackwardAndForward) {
  dbox source = new_dbox(4, 3, 3);
  forEachVoxel(extent(source),
               [&](int x, int y, int z) { source[z][y][x] = 9 * z + 3 * y + x + 1; });
  deformationfield f = constantField(4, 3, 3, {0.5f, 1, 0});
  f[0][0][1] = {100, 0, 0};
  const dbox V = volume_transform(source, f);
  EXPECT_EQ(V[0][0][0], 4.5f);
  EXPECT_EQ(V[0][0][1], 0);
  EXPECT_EQ(V[0][1][0], 0);  // 0, because the target is in the last row

  dbox out = new_dbox(4, 3, 3);
  std::fill(out.begin(), out.end(), -1);
  volume_transform_nointerpolation(source, f, out);
  EXPECT_EQ(out[0][0][0], 5);   // halves are rounded up
  EXPECT_EQ(out[0][0][1], -1);  // not changed, because the target is outside
  EXPECT_EQ(out[2][1][2], source[2][2][3]);

  // volume_transformation only computes voxels around the content, and clamps targets to the
  // volume.
  dbox content = new_dbox(4, 3, 3);
  content[0][0][0] = 1;
  volume_transformation(content, source, f);
  EXPECT_EQ(content[1][1][1], source[1][2][2]);
  EXPECT_EQ(content[0][0][1], source[0][0][3]);
  EXPECT_EQ(content[0][0][2], 0);
}

TEST(VolumeWarp, ForwardPushOfLabels) {
  // Lower labels replace higher ones; background is never replaced.
  dbox labels = new_dbox(4, 1, 1);
  const float before[] = {10, 150, 0, 250};
  std::copy(before, before + 4, labels.begin());
  const dbox pushed = volume_transform_forward(labels, constantField(4, 1, 1, {1, 0, 0}));
  EXPECT_EQ(std::vector<float>(pushed.begin(), pushed.end()), (std::vector<float>{10, 10, 0, 250}));
}

TEST(VolumeWarp, Splatting) {
  dbox constant = new_dbox(4, 3, 3);
  std::fill(constant.begin(), constant.end(), 100);
  constant[0][0][0] = 99;
  for (int i = 0; i < 5; i++)
    constant[2][i % 3][i % 4] = float(i);  // too many different values to be labels
  const struct {
    Fvector3d v;
    const char *printed;
    float corner;
  } cases[] = {{{0, 0, 0}, "got = 0\n", 99},
               {{0.5f, 0, 0}, "got = 0\n", 99},  // a weight of 0.5 is enough
               {{1, 0, 0}, "got = 0\n", 0},      // too few neighbours to fill the hole
               {{50, 0, 0}, "got = 36\n", 0}};   // all targets are outside
  for (const auto &c : cases) {
    dbox out;
    EXPECT_EQ(printed([&] {
                out = volume_transform_forward_splat(constant, constantField(4, 3, 3, c.v));
              }),
              c.printed);
    EXPECT_NEAR(out[0][0][0], c.corner, 1e-4);
  }

  // This hole has enough neighbours to be filled.
  deformationfield away = new_deformationfield(4, 3, 3);
  away[1][1][2] = {50, 0, 0};
  printed([&] { EXPECT_EQ(volume_transform_forward_splat(constant, away)[1][1][2], 100); });

  dbox labels = new_dbox(3, 1, 1);
  labels[0][0][0] = 30;
  labels[0][0][1] = 40;
  labels[0][0][2] = 251;
  const dbox snapped =
      volume_transform_forward_splat_simple(labels, new_deformationfield(3, 1, 1), true);
  EXPECT_EQ(std::vector<float>(snapped.begin(), snapped.end()), (std::vector<float>{10, 10, 250}));
}

TEST(Smoothing, NeighbourhoodTable) {
  const points hood = generate_hood_byIncreasingRadius(3, 1, 1, 1);
  ASSERT_EQ(hood.size(), 27u);
  const Ivector3d expected[] = {{0, 0, 0}, {-1, -1, -1}, {-1, 0, -1}, {-1, 1, -1}, {0, -1, -1}};
  for (int i = 0; i < 5; i++) {
    EXPECT_EQ(hood[i].x, expected[i].x) << i;
    EXPECT_EQ(hood[i].y, expected[i].y) << i;
    EXPECT_EQ(hood[i].z, expected[i].z) << i;
  }
  // Halves are rounded up.
  const Ivector3d last = generate_hood_byIncreasingRadius(3, 2, 2, 2).back();
  EXPECT_EQ(last.y, 1);
  EXPECT_EQ(generate_hood_byIncreasingRadius(3, 2, 2, 2)[1].x, 0);
}

TEST(Smoothing, ByNeighbourMeans) {
  const auto spike = [] {
    deformationfield f = new_deformationfield(5, 6, 7);
    f[2][5][2] = {0.26f, 0, 0};
    return f;
  };
  printed([&] {
    deformationfield f = spike();
    Smooth_DeformationField(f, 0);
    expectVector(f[2][5][2], {0.26f, 0, 0});
    f[6][1][4] = {3, -3, 1};
    f[0][5][0] = {7, 1, -1};
    Smooth_DeformationField(f, 0);
    expectVector(f[6][1][4], {0, -1, 0});  // targets stay inside the volume
    expectVector(f[0][5][0], {4, 0, 0});

    f = spike();
    Smooth_DeformationField_Without_BoundaryConstraints(f, 0);
    expectVector(f[2][5][2], {0, 0, 0});
    expectVector(f[1][4][1], {0.01f, 0, 0});
    expectVector(f[3][4][3], {0.01f, 0, 0});  // computed from the old field
    Smooth_DeformationField_Without_BoundaryConstraints(f, 1);
    expectVector(f[3][4][3], {0.01f, 0, 0});

    // An edge voxel keeps its displacement if its target is an edge as well.
    bbox edges = new_bbox(5, 6, 7), targets = new_bbox(5, 6, 7);
    f = new_deformationfield(5, 6, 7);
    f[2][4][1] = {2, 1, 3};
    edges[2][4][1] = 100;
    targets[5][5][3] = 2;
    Smooth_DeformationField_With_Edge_Preserving(f, edges, targets, 1);
    expectVector(f[2][4][1], {2, 1, 3});
    // Without edges, all voxels are smoothed equally.
    clear_bbox(edges);
    Smooth_DeformationField_With_Edge_Preserving(f, edges, targets, 1);
    EXPECT_LT(f[2][4][1].x, 0.2f);
  });
  const Outcome alone = runHere([] {
    deformationfield f = new_deformationfield(1, 1, 1);
    Smooth_DeformationField(f, 0.5f);
  });
  EXPECT_EQ(alone.status, 1);
  EXPECT_NE(alone.out.find("why? there is something wrong in smooth field\n"), std::string::npos);
}

TEST(Smoothing, Markov) {
  WorkingFolder folder;
  const deformationfield u0 = constantField(3, 4, 5, {1, 0, 0});
  deformationfield u = constantField(3, 4, 5, {2, 0, 0});
  // Without smoothing, each step halves the distance to u0, so the energy falls to a quarter.
  std::string text = printed([&] { Markov_Smoothing(u0, u, 1, 0); });
  EXPECT_EQ(text.substr(0, text.find("\niteration: 2")),
            "iteration: 0, value 60.000000\niteration: 1, value 15.000000");
  EXPECT_NEAR(u[1][1][1].x, 1, 1e-6);
  // A sum in single precision would lose the small energies.
  u = constantField(3, 1, 1, {1, 0, 0});
  u[0][0][0].x = 4096;
  text = printed([&] { Markov_Smoothing(new_deformationfield(3, 1, 1), u, 1, 0); });
  EXPECT_EQ(text.rfind("iteration: 0, value 16777218.000000\n", 0), 0u) << text;

  // Up to a lambda of 2.4, steps are the gradient divided by 2 + 2 lambda / n for n neighbours. The
  // energy after the first step was computed with numpy.
  u = new_deformationfield(3, 3, 3);
  u[1][1][1].x = 1;
  text = printed([&] { Markov_Smoothing(new_deformationfield(3, 3, 3), u, 1, 2.4f); });
  EXPECT_NE(text.find("iteration: 1, value 4.3606"), std::string::npos) << text;

  // Smoothing flattens a spike. A weight map of zeros does not make the smoothing weaker.
  const deformationfield start = new_deformationfield(3, 4, 5);
  for (float lambda : {2, 5}) {
    deformationfield even = start.copy(), weighted = start.copy();
    even[1][1][1].x = weighted[1][1][1].x = 1;
    text = printed([&] { Markov_Smoothing(start, even, 1, lambda); });
    EXPECT_EQ(
        printed([&] { Markov_Smoothing_Weights(start, weighted, 1, new_dbox(3, 4, 5), lambda); }),
        text);
    EXPECT_EQ(readFile<float>("temp.weight"), std::vector<float>(60, lambda));
    EXPECT_LT(std::fabs(even[1][1][1].x), 0.01f);
  }

  // A single voxel does not change.
  deformationfield alone = constantField(1, 1, 1, {2, 0, 0});
  printed([&] { Markov_Smoothing(new_deformationfield(1, 1, 1), alone, 1, 1); });
  expectField(alone, {2, 0, 0});

  // If lambda is 0, the prior has no effect and the field converges to u0. This takes more than 30
  // steps.
  dbox V = new_dbox(3, 4, 5);
  u = constantField(3, 4, 5, {2, 0, 0});
  Markov_Smoothing_Prior(u0, u, 1, V, 0);
  EXPECT_NEAR(u[1][1][1].x, 1, 0.01);
  EXPECT_EQ(V[0][0][0], 0.005f);

  // It flattens a spike.
  std::fill(V.begin(), V.end(), 1);
  deformationfield spike = new_deformationfield(3, 4, 5), smoothed = new_deformationfield(3, 4, 5);
  spike[1][1][1].x = smoothed[1][1][1].x = 1;
  Markov_Smoothing_Prior(spike, smoothed, 1, V, 2);
  EXPECT_LT(smoothed[1][1][1].x, 0.8f);
  // If the variance is small, the spike is kept.
  std::fill(V.begin(), V.end(), 0.01);
  smoothed[1][1][1].x = 1;
  Markov_Smoothing_Prior(spike, smoothed, 1, V, 2);
  EXPECT_GT(smoothed[1][1][1].x, 0.95f);
}
