#include "tests/support/options.h"

#include <filesystem>

#include "surface-models/shape_training.h"
#include "tests/surface-models/meshes.h"

namespace {

constexpr int side = 256, slices = 40, max_nbr = 9;
const Fvector3d centre = {60, 60, 20};

// Returns a model of two parts that are close together. Both need to move to fit the images.
TestMesh makeModel() {
  return joined(sphere(6, 0, centre + Fvector3d{1, 0, 0}, 9),
                sphere(4, 0, centre + Fvector3d{0, 17, 0}, 6));
}

// Places a model where cavity-surface-fit expects it: in the middle of the enlarged volume. Also
// doubles its height, because the program halves the height of the model if the volume has few
// slices.
TestMesh inZoomedSpace(TestMesh mesh) {
  for (Fvector3d &p : mesh.positions)
    p = {128 + p.x - centre.x, 128 + p.y - centre.y - 3.7f, 62 + 2 * (p.z - slices / 2 + 2)};
  return mesh;
}

// Writes the inputs of all programs: two balls as edges with strengths of 70 to 255, as labels and
// as a painting; landmarks and a patient's bone around one of the balls; a shape model; and a
// second model for -D.
void writeInputs() {
  const TestMesh model = makeModel();
  writeModel(model, max_nbr);
  std::vector<Shape> samples(4, model.positions);
  for (int j = 0; j < 4; j++)
    for (Fvector3d &p : samples[j]) p.z += p.x * p.x / 900 * j + p.y * p.x / 700 * (j % 2);
  Training_3D_BasedOnEigenVector_ImprovedAgain(samples,
                                               std::vector<float>(model.positions.size(), 1))
      .write(shapeModelFile);
  TestMesh other = model;
  for (Fvector3d &p : other.positions) p.x += 2;
  writeModel(other, max_nbr, "other-");

  const auto distance = [](int k, int i, int j) {
    const Fvector3d p = {float(i), float(j), float(k)};
    return std::min(Fvector3dmag(p - centre) - 11,
                    Fvector3dmag(p - centre - Fvector3d{0, 18, 0}) - 7);
  };
  writeFile("edges", makeVolume<unsigned char>(side, side, slices, [&](int k, int i, int j) {
              return std::fabs(distance(k, i, j)) < 1 ? 70 + (i * 31 + j * 57 + k * 91) % 186 : 0;
            }));
  writeFile("labels", makeVolume<unsigned char>(side, side, slices, [&](int k, int i, int j) {
              return distance(k, i, j) < 0 ? 150 : 10;
            }));
  std::vector<unsigned char> marks(side * side * slices);
  for (const Fvector3d &p : sphere(2, 0, centre, 12).positions)
    marks[(int(p.z + 0.5f) * side + int(p.x + 0.5f)) * side + int(p.y + 0.5f)] = 90;
  writeFile("marks", marks);
  writeFile("painting", makeVolume<unsigned char>(side, side, slices, [&](int k, int i, int j) {
              return distance(k, i, j) >= 0 ? 0 : j < 71 ? 255 : 204;
            }));
  const std::vector<Fvector3d> patient = sphere(5, 0, centre, 12).positions;
  std::string text = std::to_string(patient.size()) + "\n";
  for (const Fvector3d &p : patient)
    text += std::to_string(p.y) + " " + std::to_string(p.x) + " " + std::to_string(p.z) + "\n";
  writeText("patient", text);
}

}  // namespace

TEST(SurfaceFits, ApplyTheirOptions) {
  WorkingFolder folder;
  writeInputs();
  const std::string result = "Tulv.ver.norm.nbr3";
  const std::vector<std::string> quick = {"-i", "4", "-r", "6", "-h", "9"},
                                 common = {"-R", "0.05", "-a", "0.2", "-m", "0.1", "-v", "8"};
  struct Case {
    std::string program;
    std::vector<std::string> names, defaults;
    std::vector<std::vector<std::string>> changes;
  };
  const Case cases[] = {
      {"mesh-fit-gated", {"edges", "edges"}, {"-b", "0.1", "-w", "80"}, {{"-d"}, {"-w", "150"}}},
      {"kolt3D", {"edges", "edges"}, {"-b", "0.1", "-v", "3"}, {{"-d"}}},
      {"landmark-mesh-fit",
       {"labels", "marks"},
       {"-b", "0", "-w", "80", "-D", "./"},
       {{"-n"}, {"-b", "0.5"}, {"-D", "other-"}}},
      {"mesial-shape-fit",
       {"labels", "marks"},
       {"-b", "0", "-w", "160", "-c", "0.05", "-L", "1"},
       {{"-L", "2"}, {"-c", "0.2"}, {"-w", "200"}, {"-b", "0.5"}}},
      {"gland-surface-fit",
       {"painting", "-x", "1", "-z", "1"},
       {"-b", "0", "-c", "0.05"},
       {{"-c", "0.2"}, {"-b", "0.5"}}},
      {"bone-mesh-match", {"patient"}, {"-c", "0.05", "-S", "1"}, {{"-c", "0.2"}, {"-S", "3"}}},
      {"cavity-surface-fit",
       {"labels", "-g", "1", "-u", "1"},
       {"-b", "0.1", "-w", "80", "-j", "0.1", "-D", "./"},
       {{"-d"}, {"-j", "0.5"}, {"-D", "other-"}}}};
  // -S is a fraction of the iterations. With only four iterations, many values would have the same
  // effect.
  expectOptionEffects({"landmark-mesh-fit",
                       {"labels", "marks", "-i", "20", "-r", "6", "-h", "9"},
                       "Tulv.ver.norm.nbr19",
                       {"-S", "0.5"},
                       {{"-S", "0.7"}}});
  for (const Case &c : cases) {
    if (c.program == "cavity-surface-fit") writeModel(inZoomedSpace(makeModel()), max_nbr);
    expectOptionEffects(
        {c.program, with(c.names, quick), result, with(common, c.defaults), c.changes});
  }
}

TEST(SurfaceFits, ReadAllFilesOfTheModelFromItsFolder) {
  const std::vector<std::string> programs[] = {
      {"landmark-mesh-fit", "labels", "marks"},
      {"cavity-surface-fit", "labels", "-g", "1", "-u", "1", "-d"}};
  for (const std::vector<std::string> &program : programs) {
    WorkingFolder folder;
    writeInputs();
    const auto fit = [&](const std::vector<std::string> &options) {
      const Outcome outcome =
          run(program[0], with(with({program.begin() + 1, program.end()}, options),
                               {"-i", "4", "-r", "6", "-h", "9", "-b", "0.5"}));
      EXPECT_EQ(outcome.status, 0) << outcome.err;
      return readText("Tulv.ver.norm.nbr3");
    };
    const std::string here = fit({});
    std::filesystem::create_directory("model");
    for (const std::string file : {modelVertexFile, modelFaceFile, shapeModelFile})
      std::filesystem::rename(file, "model/" + file);
    EXPECT_TRUE(fit({"-D", "model/"}) == here) << program[0];
  }
}

// The contrast of the stripes increases from row to row, so there are edges of many strengths.
TEST(CavitySurfaceFit, AppliesItsOptionsForEdges) {
  WorkingFolder folder;
  writeModel(makeModel(), max_nbr);
  writeFile("stripes", makeVolume<unsigned char>(side, side, 6, [](int k, int i, int j) {
              return (j + 4 * k) / 16 % 2 ? i / 3 : 0;
            }));
  expectOptionEffects({"cavity-surface-fit",
                       {"stripes", "-h", "9", "-i", "0"},
                       "EdgeMap.bin",
                       {"-k", "100", "-c", "2.5", "-g", "1.8", "-u", "2"},
                       {{"-k", "95"}, {"-c", "2"}, {"-g", "1.5"}, {"-u", "1"}}});
}
