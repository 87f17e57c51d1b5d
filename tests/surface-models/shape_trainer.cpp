/*
 * Runs shape-mode-trainer on bent copies of a sphere and checks the files, exit status and
 * messages that it leaves. writeSamples() puts the model and numbered samples into the current
 * folder, so each test creates its WorkingFolder first. The program reads them and writes its
 * results there, and readShapes() or readMeshVertices() loads these for comparison. In the first
 * test the order of the runs matters: -n aligns the samples, -t trains on them, and -c, -p and -e
 * need the resulting shape model.
 */
#include "lib/mesh/shape_model.h"
#include "tests/surface-models/meshes.h"

namespace {

constexpr int max_nbr = 7;

std::string sampleFile(int i) {
  return "sample.ver.norm.nbr" + std::to_string(i);
}

// Writes a sphere as the model, and up to four samples of it, each bent in a different way. Four
// samples differ in three modes, as many as a shape model has.
TestMesh writeSamples(int samples) {
  const TestMesh model = sphere(4, 0, {50, 60, 70}, 20);
  writeModel(model, max_nbr);
  for (int i = 0; i < samples; i++) {
    MeshVertices sample = readMeshVertices(modelVertexFile, max_nbr);
    for (Fvector3d &p : sample.positions) {
      const Fvector3d d = (p - Fvector3d{50, 60, 70}) / 20;
      const float bends[] = {d.x * d.x, d.y * d.z, d.z * d.z * d.z, 0};
      // Sample i is also moved by 3 * i along z, so sample 2 lies 6 higher and there is something
      // to align. Sample 3 is bent by 0 in x and by 3 * d.x * d.x in y.
      p = p + Fvector3d{bends[i % 4], bends[(i + 1) % 4], float(i)} * 3;
    }
    writeMeshVertices(sampleFile(i), sample);
  }
  return model;
}

ShapeModel readShapes(int vertices) {
  ShapeModel model(vertices);
  InputFile file(shapeModelFile);
  EXPECT_EQ(file.length(), 156 * vertices);
  model.read(file);
  return model;
}

}  // namespace

TEST(ShapeModeTrainer, ReproducesItsSamples) {
  WorkingFolder folder;
  const int vertices = int(writeSamples(4).positions.size());
  ASSERT_EQ(run("shape-mode-trainer", {"-h", "7", "-n", "4"}).status, 0);
  const MeshVertices average = readMeshVertices("average.sample", max_nbr);
  for (int v = 0; v < vertices; v++) {
    Fvector3d sum = {0, 0, 0};
    // The samples are read again after -n, because the average must be that of the samples as this
    // run leaves them.
    for (int i = 0; i < 4; i++) sum = sum + readMeshVertices(sampleFile(i), max_nbr).positions[v];
    ASSERT_LT(Fvector3dmag(average.positions[v] - sum / 4), 1e-4);
  }
  EXPECT_EQ(run("shape-mode-trainer", {"-h", "7", "-t", "4"}).err, "");
  const ShapeModel shapes = readShapes(vertices);
  for (int q = 0; q < 3; q++) {
    double squares = 0;
    for (int k = 0; k < 3 * vertices; k++) {
      squares += shapes.A[k][q] * shapes.A[k][q];
      // Without a weight, B is exactly the transpose of A. The checks of the weighted model rely
      // on this when they compare B with shapes.A.
      ASSERT_EQ(shapes.A[k][q], shapes.B[q][k]);
    }
    EXPECT_NEAR(squares, 1, 1e-9);
  }

  const Outcome outcome = run("shape-mode-trainer", {"-h", "7", "-c"}, sampleFile(2) + "\n");
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  const MeshVertices sample = readMeshVertices(sampleFile(2), max_nbr),
                     corrected = readMeshVertices(sampleFile(2) + ".Corrected", max_nbr);
  // The modes hold all of the variation, so correcting a training sample must give back nearly the
  // same sample.
  for (int v = 0; v < vertices; v++)
    ASSERT_LT(Fvector3dmag(sample.positions[v] - corrected.positions[v]), 0.01);
  EXPECT_EQ(run("shape-mode-trainer", {"-h", "7", "-p", "4"}).status, 0);
  EXPECT_EQ(run("shape-mode-trainer", {"-h", "7", "-e", "0.2"}).status, 0);

  // If all vertices have the same weight, matrix A is divided by this weight and matrix B
  // multiplied by it.
  const Outcome combined = run("shape-mode-trainer", {"-h", "7", "-n", "4", "-t", "4,8"});
  ASSERT_EQ(combined.status, 0);
  EXPECT_EQ(combined.err.rfind("only the last of the options", 0), 0u) << combined.err;
  const ShapeModel weighted = readShapes(vertices);
  for (int k = 0; k < 3 * vertices; k++) {
    // Absolute values are compared because the sign of an eigenvector is arbitrary. With the
    // weight 8, an entry of 0.4 becomes 0.05 in A and 3.2 in B.
    ASSERT_NEAR(std::fabs(weighted.A[k][0] * 8), std::fabs(shapes.A[k][0]), 1e-5);
    ASSERT_NEAR(std::fabs(weighted.B[0][k] / 8), std::fabs(shapes.A[k][0]), 1e-5);
    ASSERT_NEAR(weighted.mean[k], shapes.mean[k], 1e-3);
  }
}

// Three samples differ in only two modes.
TEST(ShapeModeTrainer, OmitsModesThatAreOnlyNoise) {
  WorkingFolder folder;
  const int vertices = int(writeSamples(3).positions.size());
  // Without -n, a message is expected, but the shape model must still be written.
  EXPECT_EQ(
      run("shape-mode-trainer", {"-h", "7", "-t", "3"}).err,
      "sample.ver.norm.nbr2: not aligned with MDL.ver.norm.nbr; align all samples with -n first\n");
  const ShapeModel shapes = readShapes(vertices);
  for (int k = 0; k < 3 * vertices; k++) ASSERT_EQ(shapes.A[k][2], 0);
}

TEST(ShapeModeTrainer, RejectsInvalidInput) {
  WorkingFolder folder;
  writeSamples(4);
  // Sample 3 gets a different mesh, so the runs that include it must fail.
  const TestMesh other = sphere(3, 0, {50, 60, 70}, 20);
  writeMeshVertices(sampleFile(3), other.positions, other.positions, rowsOf(other, max_nbr));
  const auto before = folderContents();
  const struct {
    std::vector<std::string> options;
    std::string input;
  } cases[] = {{{"-n", "4"}, ""},       {{"-n", "0"}, ""}, {{"-t", "2"}, ""},
               {{"-t", "3,0"}, ""},     {{"-t", "4"}, ""}, {{"-c"}, sampleFile(0)},
               {{"-c"}, sampleFile(3)}, {{"-c"}, ""},      {{"-n", "5"}, ""},
               {{"-p", "3"}, ""},       {{"-e", "1"}, ""},  // no shape model
               {{"-h", "7"}, ""}};                          // no mode
  for (const auto &c : cases) {
    const Outcome outcome = run("shape-mode-trainer", with({"-h", "7"}, c.options), c.input);
    EXPECT_EQ(outcome.status, 1) << c.options[0];
    EXPECT_NE(outcome.err, "") << c.options[0];
  }
  // A run that fails must leave the folder as it was.
  EXPECT_EQ(folderContents(), before);
}
