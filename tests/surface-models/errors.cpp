/*
 * Checks how the surface programs react to missing, malformed or unsuitable input: with the usage
 * text, an error, a warning, or an unchanged result. The tests call writeInputs in a fresh folder
 * to get one valid model and a set of good and bad files, then replace or add what their case
 * needs before they run a program. The exit status separates the outcomes: 1 for input that is
 * refused, 0 for a fit that ran and only warned. Several tests also compare files, since a refused
 * run must not leave a result behind.
 */
#include "lib/mesh/shape_model.h"
#include "tests/surface-models/meshes.h"

namespace {

constexpr int slice = 256 * 256;

// Writes a model, an image with one bright block far from the model, and several invalid files.
void writeInputs() {
  writeModel(sphere(3, 0, {60, 60, 6}, 5), 9);
  std::vector<unsigned char> image(slice * 12);
  // Four neighbouring voxels in slice 6, row 100, columns 100 to 103. The model's centre is at row
  // 60, column 60, with a radius of 5, so the block is well outside it.
  for (int p = 0; p < 4; p++) image[slice * 6 + 256 * 100 + 100 + p] = 150;
  writeFile("image", image);
  writeFile("black", std::vector<unsigned char>(slice * 2));
  // Three bytes are less than one slice of 65536.
  writeText("short", "123");
  writeText("empty.surface", "0\n0\n");
  // The only face refers to vertex 4, but there are three vertices.
  writeText("broken.surface", "3\n0 0 0\n1 0 0\n0 1 0\n1\n1 2 4\n");
  // Both counts stand on the first line, while the other surface files give the number of faces
  // after the vertices.
  writeText("counts.surface", "3 1\n0 0 0\n1 0 0\n0 1 2\n1 2 3\n");
}

}  // namespace

// Too few arguments must produce the usage text on standard output, with nothing on the error
// stream. The last check differs: its arguments are complete but -v is 0, so an error message is
// expected.
TEST(SurfaceFits, ShowTheirUsage) {
  const std::vector<std::vector<std::string>> commands = {
      {"cavity-surface-fit"},    {"mesh-fit-gated", "a"},    {"kolt3D", "a"},
      {"mesial-shape-fit", "a"}, {"landmark-mesh-fit", "a"}, {"gland-surface-fit"},
      {"bone-mesh-match"},       {"shape-mode-trainer"}};
  for (const auto &command : commands)
    expectRefusal(command[0], {command.begin() + 1, command.end()}, true);
  expectRefusal("kolt3D", {"a", "b", "-v", "0"});
}

TEST(SurfaceFits, RejectInvalidInput) {
  WorkingFolder folder;
  writeInputs();
  const TestMesh other = sphere(2, 0, {60, 60, 6}, 5);
  writeMeshVertices("Tulv.ver.norm.nbr999", other.positions, other.positions, rowsOf(other, 9));
  // Taken after the last input is written, so that any later difference comes from a program. All
  // commands share this folder, so a file left by one could also change how the next one behaves.
  const auto before = folderContents();
  const std::vector<std::vector<std::string>> commands = {
      {"cavity-surface-fit", "none", "-h", "9"},
      {"cavity-surface-fit", "short", "-h", "9"},
      {"cavity-surface-fit", "black", "-h", "9"},
      {"cavity-surface-fit", "image", "-h", "8"},
      {"cavity-surface-fit", "image", "-h", "9", "-D", "none/"},
      {"cavity-surface-fit", "image", "-h", "9", "-g", "0"},
      {"cavity-surface-fit", "image", "-h", "9", "-u", "0"},
      {"cavity-surface-fit", "image", "-h", "9", "-c", "0"},
      {"mesh-fit-gated", "image", "image", "-h", "9", "-r", "-5"},
      {"kolt3D", "image", "none", "-h", "9"},
      {"kolt3D", "image", "image", "-h", "9", "-R", "5"},
      {"kolt3D", "image", "image", "-h", "9", "-b", "2"},
      {"mesial-shape-fit", "image", "image", "-b", "2"},
      {"mesial-shape-fit", "image", "image", "-c", "5"},
      {"kolt3D", "black", "image", "-h", "9"},  // no edges
      {"mesh-fit-gated", "black", "image", "-h", "9"},
      {"mesh-fit-gated", "image", "image", "-h", "9", "-e"},  // the model has no main part
      {"landmark-mesh-fit", "image", "none"},
      {"mesial-shape-fit", "image", "image", "-n"},  // the placement file belongs to another model
      {"mesial-shape-fit", "image", "image", "-e", "-x", "0"},
      {"gland-surface-fit", "image"},  // the model has only one part
      {"gland-surface-fit", "image", "-z", "0"},
      {"bone-mesh-match", "empty.surface"},  // neither -h nor Tulv.max_nbr.h is given
      {"bone-mesh-match", "empty.surface", "-h", "9"},
      {"bone-mesh-match", "counts.surface", "-h", "9"},
      {"bone-mesh-match", "broken.surface", "-h", "9", "-O"},
      {"bone-mesh-match", "broken.surface", "-h", "9", "-S", "0"},
      {"bone-mesh-match", "broken.surface", "-h", "0"}};
  // The first item is the program and the rest are its arguments.
  for (const auto &command : commands) {
    const Outcome outcome = run(command[0], {command.begin() + 1, command.end()});
    EXPECT_EQ(outcome.status, 1) << testing::PrintToString(command);
    EXPECT_NE(outcome.err, "") << testing::PrintToString(command);
    // Compares names and contents, which catches changed input files as well as new ones.
    EXPECT_EQ(folderContents(), before) << testing::PrintToString(command);
  }
}

TEST(SurfaceFits, ReportAModelOutsideTheVolume) {
  WorkingFolder folder;
  writeInputs();
  writeFile("unmarked", std::vector<unsigned char>(slice * 12));
  // Replaces the model from writeInputs. Its centre is at row 400, but the image has only rows 0
  // to 255, so all vertices lie outside.
  writeModel(sphere(3, 0, {400, 60, 6}, 5), 9);
  expectRefusal("mesial-shape-fit", {"image", "unmarked"});
  // The message must count every vertex of the model, 92 of 92.
  const Outcome outcome = run("kolt3D", {"image", "image", "-h", "9", "-i", "1"});
  EXPECT_NE(outcome.err.find("92 of 92 vertices lie outside"), std::string::npos) << outcome.err;
}

// The fits run, but return the model as it is, or a wrong surface.
TEST(SurfaceFits, WarnAboutUnsuitableInput) {
  // The folder must exist before the inputs are written, and the model is then replaced by one
  // with two separate parts. The centres are 20 rows apart and the radii are 5, so the parts do
  // not touch. With a single part, gland-surface-fit would refuse to run instead of warning.
  WorkingFolder folder;
  writeInputs();
  writeModel(joined(sphere(3, 0, {60, 60, 6}, 5), sphere(2, 0, {80, 60, 6}, 5)), 9);
  writeFile("empty", std::vector<unsigned char>(slice * 12));
  const struct {
    std::vector<std::string> command, warnings;
  } cases[] = {{{"cavity-surface-fit", "image", "-S"}, {"value 50"}},
               {{"cavity-surface-fit", "image"}, {"append zero-filled slices", "smaller -k"}},
               {{"landmark-mesh-fit", "empty", "empty"}, {"value 150", "no landmarks"}},
               {{"mesial-shape-fit", "empty", "empty"}, {"value 150", "no landmarks"}},
               {{"gland-surface-fit", "image"}, {"value 204", "value 255"}}};
  // Option -i 0 asks for no iterations, so the warnings must come from looking at the input. Each
  // listed text has to appear, but other messages are allowed.
  for (const auto &[command, warnings] : cases) {
    const Outcome outcome =
        run(command[0], with({command.begin() + 1, command.end()}, {"-h", "9", "-i", "0"}));
    EXPECT_EQ(outcome.status, 0) << outcome.err;
    for (const std::string &warning : warnings)
      EXPECT_NE(outcome.err.find(warning), std::string::npos) << command[0] << outcome.err;
  }
}

// With these step sizes, every iteration enlarges the surface.
TEST(SurfaceFits, DoNotWriteSurfacesThatDiverge) {
  WorkingFolder folder;
  writeInputs();
  writeText("patient", "2\n0 0 0\n90 0 0\n");
  // Two step sizes that differ by a factor of 100 must both be caught. The message has to name -R,
  // the option to change, and the diverged surface must not be written.
  for (const std::string stepSize : {"0.3", "30"}) {
    const Outcome outcome = run("bone-mesh-match", {"patient", "-h", "9", "-R", stepSize});
    EXPECT_EQ(outcome.status, 1);
    EXPECT_NE(outcome.err.find("option -R"), std::string::npos);
    EXPECT_FALSE(exists("Tulv.ver.norm.nbr24"));
  }
}

// A file that is not a shape model of this mesh must not change the result.
TEST(SurfaceFits, ContinueWithoutAShapeModel) {
  const struct {
    std::string program;
    std::vector<std::string> images, option;
  } cases[] = {{"kolt3D", {"image", "image"}, {"-d"}},
               {"mesh-fit-gated", {"image", "image"}, {"-d"}},
               {"cavity-surface-fit", {"image"}, {"-d"}},
               {"landmark-mesh-fit", {"image", "image"}, {"-b", "0.1"}}};
  for (const auto &[program, images, option] : cases) {
    // A new folder for each program, so that the truncated shape model of one case cannot reach
    // the next.
    WorkingFolder folder;
    writeInputs();
    const std::vector<std::string> command = with(images, {"-h", "9", "-i", "1"});
    ASSERT_EQ(run(program, command).status, 0);
    // The reference result without the option. It is kept in memory because the runs below write
    // the same file again.
    const std::string without = readText("Tulv.ver.norm.nbr0");
    // The order matters: the first pass needs the shape model file to be absent, and the second
    // creates it.
    for (bool truncated : {false, true}) {
      // 92 * 19 doubles take 13984 bytes, 368 fewer than the 14352 that the output must mention.
      if (truncated) writeFile(shapeModelFile, std::vector<double>(92 * 19));
      const Outcome outcome = run(program, with(command, option));
      EXPECT_EQ(outcome.status, 0);
      EXPECT_NE(outcome.out.find(truncated ? "14352" : "cannot open file"), std::string::npos);
      EXPECT_NE(outcome.err.find(shapeModelFile), std::string::npos);
      // The text is compared exactly, so even a tiny influence of the unusable shape model on a
      // vertex would show.
      EXPECT_EQ(readText("Tulv.ver.norm.nbr0"), without);
    }
  }
}
