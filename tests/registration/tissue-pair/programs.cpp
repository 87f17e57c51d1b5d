/*
 * Tests the tissue-pair programs from the outside: a test puts small volumes into a WorkingFolder,
 * runs a program there and checks its exit status, its messages and the files it leaves. Test and
 * program exchange data through fixed file names, above all model, subject and
 * DeformationField.float.img. The last of these is a result and, with -F, also an input, so a
 * second run in the same folder replaces the field of the first. Program hides the differences in
 * input format and size options, so that one loop can check several programs.
 */
#include <algorithm>
#include <filesystem>
#include <numeric>

#include "guide/data/phantom.h"
#include "lib/field/field_files.h"
#include "lib/mesh/mesh_files.h"
#include "lib/numeric/vector_geometry.h"
#include "tests/registration/differences.h"
#include "tests/support/support.h"

namespace {

constexpr int side = 64, slices = 32;
using Labels = std::vector<unsigned char>;

const Labels model = phantom(side, slices), shifted = phantom(side, slices, {2});

int differencesBefore(const Labels &model, const Labels &subject) {
  return differences(model, subject, Volume<Fvector3d>(side, side, slices));
}
// Takes the field from the current folder, so it describes the latest run there. Call it after a
// run has succeeded and before the next one replaces the file.
int differencesAfter(const Labels &model, const Labels &subject) {
  return differences(model, subject, ReadSizedField("DeformationField.float.img"));
}

struct Program {
  const char *name;
  // The oldest program requires slices of 256 x 256 voxels and a separate volume of the ventricles.
  bool oldest = false;

  // Writes the files that operator() names on the command line, so it has to come first. The
  // oldest program gets each voxel as a block of 4 x 4 x 4, which turns 64 x 64 x 32 voxels into
  // 256 x 256 x 128.
  void writeInput(const Labels &model, const Labels &subject) const {
    if (!oldest) {
      writeFile("model", model);
      writeFile("subject", subject);
      return;
    }
    // Replaces the label 50 of the ventricles by inVentricle; with onlyThere, all other voxels
    // become 0. A voxel of label 50 is thus 10 in model and 50 in model.VN, while one of label 150
    // is 150 in model and 0 in model.VN.
    auto write = [](const char *path, const Labels &labels, int inVentricle, bool onlyThere) {
      writeFile(path, makeVolume<unsigned char>(256, 256, 4 * slices, [&](int k, int i, int j) {
                  // Integer division maps four neighbouring indices to one. For k = 5, i = 9, j =
                  // 3 this reads slice 1, row 2, column 0, at index (1 * 64 + 2) * 64 + 0 = 4224.
                  const int label = labels[(k / 4 * side + i / 4) * side + j / 4];
                  return label == 50 ? inVentricle : onlyThere ? 0 : label;
                }));
    };
    write("model", model, 10, false);
    write("model.VN", model, 50, true);
    write("subject", subject, 10, false);
  }

  Outcome operator()(std::vector<std::string> options) const {
    options.insert(options.begin(), {"model", "subject"});
    // With -s 4 the oldest program works on 256 / 4 = 64 rows and columns and 128 / 4 = 32 slices.
    // Its field then has the size of the small volumes, and the tests can treat it like the
    // others.
    const char *size[] = {oldest ? "-s" : "-X", oldest ? "4" : "64"};
    options.insert(options.end(), size, size + 2);
    return run(name, options);
  }
};

const Program standard = {"tissue-pair-standard"};
// Tests pick the trial and the snapshots program by the indices 1 and 2, so the order matters.
const Program programs[] = {standard,
                            {"tissue-pair-trial"},
                            {"tissue-pair-snapshots"},
                            {"tissue-pair-extrasmooth"},
                            {"tissue-pair-ventricle", true}};

void writeConstantField(const Fvector3d &v, int side, int slices) {
  Volume<Fvector3d> field(side, side, slices);
  std::fill(field.begin(), field.end(), v);
  WriteDeformationField("DeformationField.float.img", field);
}

}  // namespace

TEST(TissuePair, ProgramsUndoAShift) {
  for (const Program &program : programs) {
    WorkingFolder folder;
    program.writeInput(model, shifted);
    const Outcome outcome = program({"-i", "15"});
    ASSERT_EQ(outcome.status, 0) << program.name << outcome.err;
    EXPECT_LT(differencesAfter(model, shifted), differencesBefore(model, shifted) / 3)
        << program.name;
  }
}

TEST(TissuePair, EqualVolumesStayInPlace) {
  for (const Program &program : programs) {
    WorkingFolder folder;
    program.writeInput(model, model);
    ASSERT_EQ(program({"-i", "15"}).status, 0);
    const auto field = ReadSizedField("DeformationField.float.img");
    // The mean of the vectors can be near 0 although single vectors are not, since opposite ones
    // cancel out. The mean length below is stricter, because nothing cancels there.
    EXPECT_LT(Fvector3dmag(meanDisplacement(field)), 0.05) << program.name;
    // Compares pointers, not text. This works because the entry in programs is a copy of standard;
    // an equal string literal elsewhere need not have the same address.
    if (program.name == standard.name) {
      EXPECT_LT(meanLength(field), 0.02);
    }
  }
}

// Along a flat face, many displacements match equally well.
TEST(TissuePair, BoxesStayInPlace) {
  // Nested boxes of tissue. depth counts layers from the nearest face; rows and columns are halved
  // because there are twice as many of them as slices. Label 10 covers the depths 4 and 5, 150
  // covers 6 to 8 and 250 the rest. The boxes reach from row 8, where i / 2 = 4, to row 55, where
  // (63 - 55) / 2 = 4.
  const Labels box = makeVolume<unsigned char>(side, side, slices, [](int k, int i, int j) {
    const int depth =
        std::min({k, slices - 1 - k, i / 2, (side - 1 - i) / 2, j / 2, (side - 1 - j) / 2});
    return depth < 4 ? 0 : depth < 6 ? 10 : depth < 9 ? 150 : 250;
  });
  const Program &trial = programs[1];
  WorkingFolder folder;
  trial.writeInput(box, box);
  ASSERT_EQ(trial({"-i", "5"}).status, 0);
  EXPECT_LT(meanLength(ReadSizedField("DeformationField.float.img")), 0.02);
}

TEST(TissuePair, ACoarseRunFirstHelpsWithLargeShifts) {
  const Labels far = phantom(side, slices, {6});
  WorkingFolder folder;
  standard.writeInput(model, far);
  ASSERT_EQ(standard({}).status, 0);
  // Must be counted here, because the following runs replace the field of this one.
  const int alone = differencesAfter(model, far);
  ASSERT_EQ(standard({"-s", "2"}).status, 0);
  // Starts from the field that the run with -s 2 has just written. -C 1 doubles its vectors,
  // because one voxel there spans two voxels here.
  ASSERT_EQ(standard({"-F", "-C", "1", "-U"}).status, 0);
  EXPECT_LT(differencesAfter(model, far), alone / 2);
}

TEST(TissuePair, StartsFromTheFieldOfACoarserRun) {
  const struct {
    std::vector<std::string> options;
    float factor;
  } cases[] = {{{}, 1}, {{"-C", "1"}, 2}, {{"-E", "4"}, 1.5}};
  for (const auto &c : cases) {
    WorkingFolder folder;
    standard.writeInput(model, shifted);
    writeConstantField({1, -2, 0.5}, side / 2, slices / 2);
    // With -i 0 no iteration changes the displacements, so the output shows just what becomes of
    // the stored field.
    std::vector<std::string> options = {"-F", "-i", "0"};
    options.insert(options.end(), c.options.begin(), c.options.end());
    ASSERT_EQ(standard(options).status, 0);
    const Fvector3d v = ReadSizedField("DeformationField.float.img")[16][30][31];
    EXPECT_FLOAT_EQ(v.x, c.factor);
    EXPECT_FLOAT_EQ(v.y, -2 * c.factor);
    EXPECT_FLOAT_EQ(v.z, 0.5f * c.factor);
  }
}

TEST(TissuePair, TheSurfaceMovesWithTheField) {
  WorkingFolder folder;
  standard.writeInput(model, shifted);
  writeConstantField({1, -2, 0.5}, side, slices);
  // The number of entries in a row of neighbours, where -1 marks an unused one. Option -h gets one
  // less, here 2.
  const int slots = 3;
  // The mesh has two vertices, two normals and two rows of neighbours. The second vertex is outside
  // the volume.
  const std::vector<float> vertices = {10.25, 20.5, 5, 63.6f, 20, 5, 1, 0, 0, 0, -1, 0};
  const std::vector<int> neighbours = {1, -1, -1, 0, -1, -1};
  OutputFile file("mesh");
  file.write(vertices.data(), vertices.size());
  file.write(neighbours.data(), neighbours.size());
  file.close();
  ASSERT_EQ(standard({"-F", "-i", "0", "-S", "mesh", "-h", std::to_string(slots - 1)}).status, 0);
  const std::string result = "SurfaceMdl.Deformed.ver.norm.nbr.sample1.999";
  const auto moved = readFile<float>(result);
  ASSERT_EQ(moved.size(), vertices.size() + neighbours.size());
  // The first vertex moves by (1, -2, 0.5). The second one has x = 63.6, beyond the last row 63,
  // and keeps its place.
  const std::vector<float> expected = {11.25, 18.5, 5.5, 63.6f, 20, 5};
  EXPECT_EQ(std::vector<float>(moved.begin(), moved.begin() + 6), expected);
  // Skips the coordinates: 2 vertices * 3 floats * 4 bytes = 24. The rest is compared as bytes
  // because a neighbour of -1, read as a float, is NaN, which is not equal to itself.
  EXPECT_EQ(readText(result).substr(24), readText("mesh").substr(24));
}

TEST(TissuePair, FilesAndOutputDoNotDependOnTheNumberOfThreads) {
  for (const Program &program : programs) {
    SCOPED_TRACE(program.name);
    expectSameForAnyThreads([&] {
      program.writeInput(model, shifted);
      std::vector<std::string> options = {"-i", "4", "-e"};
      if (!program.oldest) options.insert(options.end(), {"-E", "2", "-B", "-Y"});
      return program(options);
    });
  }
}

TEST(TissuePair, SnapshotsWriteTheFieldOfEveryIteration) {
  WorkingFolder folder;
  const Program &snapshots = programs[2];
  snapshots.writeInput(model, shifted);
  ASSERT_EQ(snapshots({"-s", "2", "-i", "2", "-T"}).status, 0);
  for (const char *name : {"DeformationField.float.img2.0", "DeformationField.float.img2.1",
                           "DeformationField.float.img", "Res.img.sample2.1"})
    EXPECT_TRUE(exists(name)) << name;
  EXPECT_FALSE(exists("Res.img.sample2.0"));
  // The snapshot of the last iteration is not a copy of the final field.
  EXPECT_NE(readText("DeformationField.float.img2.1"), readText("DeformationField.float.img"));
}

// Interpolation produces values between the labels. The input contains all 256 values, to check
// which label each of them becomes.
TEST(TissuePair, ResultsContainOnlyLabels) {
  const struct {
    std::string program;
    std::vector<std::pair<int, int>> labels;  // each with the first value above its range
  } cases[] = {{"tissue-pair-standard", {{0, 5}, {10, 30}, {50, 101}, {150, 201}, {250, 256}}},
               {"tissue-pair-ventricle", {{0, 6}, {10, 54}, {150, 201}, {250, 253}, {255, 256}}}};
  for (const auto &[program, labels] : cases) {
    WorkingFolder folder;
    const auto values = makeVolume<unsigned char>(256, 256, 3, [](int, int, int j) { return j; });
    for (const char *file : {"model", "model.VN", "subject"}) writeFile(file, values);
    // A field of zeros, which -F reads and -i 0 leaves alone. Each voxel keeps its place, so
    // column j of the result shows the label that the value j gets.
    writeConstantField({}, 256, 3);
    ASSERT_EQ(run(program, {"model", "subject", "-i", "0", "-F"}).status, 0);
    Labels expected;
    // resize fills only the elements it adds. For the standard program, {0, 5} gives five zeros
    // and {10, 30} then gives 25 tens, for the values 5 to 29.
    for (const auto &[label, end] : labels) expected.resize(end, label);
    const Labels result = readFile<unsigned char>("Res.img.sample1.999");
    EXPECT_EQ(Labels(result.begin(), result.begin() + 256), expected) << program;
  }
}

TEST(TissuePair, TrialWritesHistogramsOfTissueMixtures) {
  WorkingFolder folder;
  standard.writeInput(model, shifted);
  ASSERT_EQ(run("tissue-pair-trial", {"model", "subject", "-X", "64", "-i", "0"}).status, 0);
  const auto edge = readFile<unsigned char>("ObjImg_Edge"),
             notWhite = readFile<unsigned char>("ObjImg_Geometric"),
             ventricle = readFile<unsigned char>("ObjImg_VNvolume"),
             fluid = readFile<unsigned char>("ObjImg_CSFBG");
  for (const auto &[file, kind] :
       {std::pair("hist_GMCSFBG.img", 120), {"hist_WMVN.img", 180}, {"hist_WMGM.img", 255}}) {
    Labels counts(64 * 64 * 64);
    for (int k = 4; k < slices - 4; k++)
      for (int i = 7; i < side - 7; i++)
        for (int j = 7; j < side - 7; j++) {
          const int voxel = (k * side + i) * side + j;
          if (edge[voxel] != kind) continue;
          // Each of the three values has 64 bins, so 200, 0 and 40 fall into the bins 50, 0 and
          // 10, at index (50 * 64 + 0) * 64 + 10 = 204810.
          unsigned char &count =
              counts[(notWhite[voxel] / 4 * 64 + ventricle[voxel] / 4) * 64 + fluid[voxel] / 4];
          // Stops at 255, since an unsigned char would continue with 0.
          if (count < 255) count++;
        }
    EXPECT_EQ(readFile<unsigned char>(file), counts) << file;
    EXPECT_GT(std::accumulate(counts.begin(), counts.end(), 0), 100) << file;
  }
}

TEST(TissuePair, ExtrasmoothSearchesNarrowlyInTheLastIterationAtFullResolution) {
  for (const char *rate : {"1", "2"}) {
    WorkingFolder folder;
    standard.writeInput(model, shifted);
    const std::string log = run("tissue-pair-extrasmooth", {folder.path() + "/model", "subject",
                                                            "-X", "64", "-i", "2", "-s", rate})
                                .out;
    EXPECT_NE(log.find("i=0:   resolution=6 "), std::string::npos);
    EXPECT_NE(log.find("MatchNum=2"), std::string::npos);  // all matches are averaged
    // The space ends the number; without it, resolution=1 would also match 10 or 16. At full
    // resolution the last iteration narrows the search to 1, while with -s 2 it still uses 4.
    EXPECT_NE(log.find(*rate == '1' ? "i=1:   resolution=1 " : "i=1:   resolution=4 "),
              std::string::npos);
  }
}

TEST(TissuePair, ErrorsNameTheirCauseAndNothingIsWritten) {
  const struct {
    const char *missing;  // input file to remove before the run, if any
    std::vector<std::string> options;
    const char *message;
  } cases[] = {
      {"model", {}, "./model: No such file or directory\n"},
      {"subject", {}, "subject: No such file or directory\n"},
      {"", {"-O", "grey"}, "grey: No such file or directory\n"},
      {"MDL.ver.norm.nbr", {"-d"}, "./MDL.ver.norm.nbr: No such file or directory\n"},
      {"",
       {"-d", "-h", "1073741817"},
       "./MDL.ver.norm.nbr: is too short for a vertex with 1073741817 neighbours; is option -h "
       "right for this mesh?\n"},
      {"DeformationField.float.img",
       {"-F"},
       "DeformationField.float.img: No such file or directory\n"},
      {"",
       {"-F"},
       "DeformationField.float.img: the file starts with the field size 64 x 64 x 32, but is too "
       "short for it\n"},
      {"", {"-s", "0"}, "option -s: must be greater than 0, not 0\n"},
      {"",
       {"-s", "40"},
       "option -s: subsampling 64 x 64 x 32 voxels by 40 leaves none. Is this size right?\n"},
  };
  for (const auto &c : cases) {
    WorkingFolder folder;
    standard.writeInput(model, shifted);
    // The first two ints give the size 64 x 64 x 32. Only twelve bytes follow, enough for one
    // vector instead of 131072, so the size can be read but the data are too short.
    writeFile("DeformationField.float.img", std::vector<int>{64, 32, 0, 0, 0});
    writeText("MDL.ver.norm.nbr", "a mesh");
    std::filesystem::remove(c.missing);
    const auto before = folderContents();
    const Outcome outcome = standard(c.options);
    EXPECT_EQ(outcome.status, 1);
    EXPECT_EQ(outcome.err, c.message);
    EXPECT_TRUE(folderContents() == before) << c.message;
  }
  EXPECT_EQ(run("tissue-pair-standard", {"model"}).status, 1);
}

TEST(TissuePair, ARunFinerThanTheScansWritesNoField) {
  WorkingFolder folder;
  standard.writeInput(model, shifted);
  const Outcome outcome = standard({"-s", "0.5", "-i", "0"});
  EXPECT_EQ(outcome.status, 0);
  EXPECT_EQ(outcome.err,
            "option -s: a run with a factor below 1 (here 0.5) writes no "
            "DeformationField.float.img\n");
  EXPECT_NE(outcome.out.find("\nDeformation step on scale 0 has been finished!\n"),
            std::string::npos);
  EXPECT_FALSE(exists("DeformationField.float.img"));
}

TEST(TissuePair, ChecksBeforeTheRunThatTheFieldCanBeWritten) {
  WorkingFolder folder;
  standard.writeInput(model, shifted);
  // A directory of this name cannot be opened as a file for writing. That MdlImg_Edge is absent
  // afterwards shows that the program gave up before it wrote its edge image.
  std::filesystem::create_directory("DeformationField.float.img");
  EXPECT_EQ(standard({}).err, "DeformationField.float.img: Is a directory\n");
  EXPECT_FALSE(exists("MdlImg_Edge"));
}

TEST(TissuePair, FewSlicesAndWrongLabelsAreNamedAsTheCause) {
  WorkingFolder folder;
  standard.writeInput(model, shifted);
  // The checks below use rfind with position 0, which can match only at the beginning. They
  // compare the start of each message and leave the rest open.
  const std::string coarse = standard({"-s", "6"}).err;
  EXPECT_EQ(
      coarse.rfind("The driving voxels (distinctive voxels to match) all lie in one plane. ", 0),
      0u)
      << coarse;
  std::string labels = readText("model");
  for (char &label : labels) label = label != 0;
  writeText("model", labels);
  const Outcome outcome = standard({});
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(
      outcome.err.rfind("./model: hardly any voxel has the label of a tissue (250, 150 or 50); use "
                        "a segmented brain\n"
                        "model: only 0 driving voxels (distinctive voxels to match); "
                        "the volumes must have one byte per voxel, with the labels 250 (white",
                        0),
      0u)
      << outcome.err;
}

TEST(TissuePair, OldestProgramWarnsAboutVentriclesWithTheirOwnLabel) {
  WorkingFolder folder;
  const Program oldest = {"tissue-pair-ventricle", true};
  oldest.writeInput(model, shifted);
  std::string labels = readText("subject");
  // writeInput has changed the ventricles from 50 to 10 for this program. This changes them back,
  // in the subject only.
  std::replace(labels.begin(), labels.end(), char(10), char(50));
  writeText("subject", labels);
  EXPECT_EQ(oldest({"-i", "0"}).err,
            "subject: ventricles must be labelled 10, not 50, or they are not matched\n");
}

TEST(TissuePair, RunsWithoutAMissingSurfaceOrShapeModel) {
  WorkingFolder folder;
  standard.writeInput(model, shifted);
  // There is a mesh, but no shape model. As many driving voxels as the mesh has vertices are
  // corrected, and these must not all lie in one slice.
  std::vector<Fvector3d> cube;
  // A grid of 10 x 10 x 10 vertices: v = 357 becomes (7, 5, 3). The divisions are done on
  // integers, before the conversion to float.
  for (int v = 0; v < 1000; v++)
    cube.push_back({float(v % 10), float(v / 10 % 10), float(v / 100)});
  writeMeshVertices(modelVertexFile, cube, cube, NeighbourRows(1000, 13));
  const Outcome outcome = standard({"-i", "1", "-S", "mesh", "-d"});
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_NE(outcome.out.find("This is invalidate surface model."), std::string::npos);
  EXPECT_EQ(outcome.err,
            "./TraningResults.3D cannot be opened: -d uses a shape model of zeros\n"
            "mesh cannot be opened: no surface is moved\n");
  EXPECT_NE(outcome.out.find("cannot open file\n"), std::string::npos);
  EXPECT_FALSE(exists("SurfaceMdl.Deformed.ver.norm.nbr.sample1.0"));
}
