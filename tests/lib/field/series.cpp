// Tests the fields of a series: filters over time, and the file that passes fields to the next run.
#include <cmath>

#include "lib/field/track_smoothing.h"
#include "tests/support/support.h"
#include "toolkit/field/frame_filters.h"

namespace {

// Filters a sequence with these x values, y = 2 x and z = 0. Returns the x values of the result.
template <class Filter>
std::vector<float> filtered(const std::vector<float> &values, Filter filter) {
  // With y tied to x and z at zero, one list of expected values also shows that a filter treats
  // the components alike and does not mix them.
  FrameVectors sequence;
  for (float x : values) sequence.push_back(Lanes{x, 2 * x, 0, 0});
  filter(sequence);
  std::vector<float> result;
  for (const Lanes &v : sequence) {
    result.push_back(v[0]);
    EXPECT_FLOAT_EQ(v[1], 2 * v[0]);
    EXPECT_EQ(v[2], 0);
  }
  return result;
}

// The filter is built only when it is applied, because it needs the length of the sequence.
// Everything else is captured by value, so the returned function can outlive this call.
auto gaussian(int reach, double sigma, Ends ends) {
  return [=](FrameVectors &sequence) {
    FrameVectors scratch;
    GuassianSmooth(sequence.size(), reach, sigma, ends)(sequence.data(), scratch);
  };
}

// The header is written as given, even if it is too short or contradicts the number of vectors.
// The x values count up, so each vector is different, while y is 0.5 everywhere.
void writeSequence(const std::vector<int> &words, int vectors) {
  OutputFile file("field");
  file.write(words.data(), words.size());
  for (int i = 0; i < vectors; i++) file.value(Fvector3d{float(i), 0.5f, 0});
  file.close();
}

}  // namespace

TEST(FrameFilters, ReturnTheExpectedMeans) {
  // The weight of a direct neighbour for a sigma of 1. With open ends, the sum is divided by the
  // weights that are present, so the first of {1, 2, 5} becomes (1 + 2w) / (1 + w). With cyclic
  // ends, the last frame, 5, counts as its other neighbour.
  const float w = std::exp(-0.5);
  const struct {
    std::function<void(FrameVectors &)> filter;
    std::vector<float> from, to;
  } cases[] = {
      {gaussian(1, 1, Ends::open),
       {1, 2, 5},
       {(1 + w * 2) / (1 + w), (w + 2 + w * 5) / (1 + 2 * w), (w * 2 + 5) / (1 + w)}},
      {gaussian(1, 1, Ends::cyclic),
       {1, 2, 5},
       {(w * 5 + 1 + w * 2) / (1 + 2 * w), (w + 2 + w * 5) / (1 + 2 * w),
        (w * 2 + 5 + w) / (1 + 2 * w)}},
      {gaussian(1, 0.5, Ends::cyclic), {3}, {3}},
      {gaussian(4, 4, Ends::open), {7, 7, 7, 7}, {7, 7, 7, 7}},
      {gaussian(1, 1, Ends::open), {}, {}},
      {JacobSmoothing, {1, 3, 8, 2}, {2, 4, 13 / 3.0f, 5}},
      {JacobSmoothing, {4}, {4}},
      {[](FrameVectors &s) { LaplacianSmooth(s, 2); }, {1, 4, 7, 0}, {2, 4, 4.5, 7 / 3.0f}},
      {PredictBasedSmooth, {0, 1, 4, 9}, {-0.8f, 5 / 3.0f, 14 / 3.0f, 8.2f}},
      {PredictBasedSmooth, {1, 5}, {1, 5}},
      {MotionSmoothness, {3, 6}, {7, 2}},
      {MotionSmoothness, {0, 3, 12, 0}, {-3, 4, 3, 11}},
      {LinearApproximation, {0, 3, 0}, {1, 1, 1}},
      {LinearApproximation, {1, 3, 5, 7}, {1, 3, 5, 7}},
      {LinearApproximation, {2}, {2}},
  };
  for (size_t c = 0; c < std::size(cases); c++) {
    const auto result = filtered(cases[c].from, cases[c].filter);
    ASSERT_EQ(result.size(), cases[c].to.size());
    for (size_t t = 0; t < result.size(); t++)
      EXPECT_NEAR(result[t], cases[c].to[t], 2e-6) << "case " << c << ", frame " << t;
  }
}

// A stored field of 4 x 4 x 3 vectors is carried to a grid twice as fine. The expected factor is 1
// + confidence: 0.5 turns a y of 0.5 into 0.75. Surplus stored frames are ignored, and frames that
// were not stored become 0.
TEST(SequenceField, IsTransferredFrameByFrame) {
  const struct {
    float confidence;
    int storedFrames, runFrames;
    float factor;
    int slices = 6;  // with 7, the coarser run has used every second slice as well
  } cases[] = {{0, 2, 2, 1}, {1, 2, 2, 2}, {0.5, 3, 2, 1.5}, {0, 1, 2, 1}, {1, 2, 2, 2, 7}};
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeSequence({4, 3, c.storedFrames}, 4 * 4 * 3 * c.storedFrames);
    std::vector<Volume<Fvector3d>> fields;
    for (int t = 0; t < c.runFrames; t++) fields.emplace_back(8, 8, c.slices);
    const Outcome outcome = runHere([&] {
      SequenceFieldFile file("field");
      OpenDeformationField(file, c.confidence, {&fields[0], &fields[1]});
      WriteDeformationField_AsAwhole("result", {&fields[0], &fields[1]});
      WriteDeformationField_AsSeparate("result", {&fields[0], &fields[1]});
    });
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    EXPECT_NE(outcome.out.find("Last_image_size=4 Last_z_size=3\nt_size=" +
                               std::to_string(c.storedFrames) + "\n"),
              std::string::npos);
    SequenceFieldFile result("result");
    EXPECT_EQ(result.frames(), 2);
    for (int t = 0; t < 2; t++) {
      // This voxel is at slice 1, row 1, column 1.5 of the stored field. Its x component would lead
      // out of the volume, so it is shortened to end at the border.
      const Fvector3d v = result.frame(t)[2][2][3];
      const bool stored = t < c.storedFrames;
      EXPECT_EQ(v.y, stored ? 0.5f * c.factor : 0);
      // In the first frame, x is 16 + 4 + 1.5 = 21.5 before any factor. From row 2, only 5 rows
      // are left up to the last one, 7.
      EXPECT_EQ(v.x, stored ? 5 : 0);
      // The last slice, 5 or 6, corresponds to 2.5 or 3 in the stored field, beyond its last
      // slice, 2. It must still get a displacement.
      EXPECT_EQ(result.frame(t)[c.slices - 1][2][3].y, v.y);
      const std::string frame = readText("result.t" + std::to_string(t));
      // The common file starts with 12 bytes, for side, slices and frames; the file of a single
      // frame has only the first two numbers, 8 bytes. After that, the vectors must be the same
      // byte for byte, frame after frame.
      EXPECT_EQ(frame.substr(8),
                readText("result").substr(12 + t * (frame.size() - 8), frame.size() - 8));
      EXPECT_EQ(readText("result").substr(0, 8), frame.substr(0, 8));
    }
  }
}

TEST(SequenceField, RefusesImpossibleSizes) {
  const struct {
    std::vector<int> words;
    const char *message;
  } cases[] = {
      {{0, 3, 1},
       "field: the file starts with an impossible field size, 0 x 0 x 3. If it is a bare field "
       "file, add its size with warp-header-prepend\n"},
      {{4, -1, 1},
       "field: the file starts with an impossible field size, 4 x 4 x -1. If it is a bare field "
       "file, add its size with warp-header-prepend\n"},
      {{2, 3, 0},
       "field: the number of frames in the header, 0, does not match the file's length\n"},
      {{2, 3, 3},
       "field: the number of frames in the header, 3, does not match the file's length\n"},
      {{2, 8, 1},
       "field: the file starts with the field size 2 x 2 x 8, but is too short for it\n"},
      {{2}, "field: the file is too short\n"},
  };
  // The 24 vectors are two frames of 2 x 2 x 3, so a header with 0 or 3 frames contradicts the
  // length. A size of 2 x 2 x 8 needs 32 vectors for a single frame. The header of one number gets
  // no vectors, so that the file ends inside the header.
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeSequence(c.words, c.words.size() > 1 ? 24 : 0);
    const Outcome outcome = runHere([] { SequenceFieldFile("field"); });
    EXPECT_EQ(outcome.status, 1);
    EXPECT_EQ(outcome.err, c.message);
  }
}
