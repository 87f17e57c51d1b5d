/*
 * Tests the programs that align sequences of volumes, given either a model and a subject for each
 * frame or the frames of one heart cycle. Input files are numbered from 1, as in subject1, while
 * output files and SequenceFieldFile count frames from 0. The fields of a run's frames normally
 * share one DeformationField.float.img, which is also the input of a run with -F, so where a test
 * makes several runs, a later one can depend on an earlier one. The checks use these fields, the
 * images written beside them and the log.
 */
#include <filesystem>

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

const char *const fieldFile = "DeformationField.float.img";

struct Program {
  const char *name;
  bool cycle = false;  // whether it reads one heart cycle instead of a model and a subject

  // The names are prefixes, to which the programs add the number of the frame. A heart cycle needs
  // no model files because its models are frames of the subject too.
  Outcome operator()(const std::vector<std::string> &options) const {
    const auto names =
        cycle ? std::vector<std::string>{"subject"} : std::vector<std::string>{"model", "subject"};
    return run(name, with(with(names, options), {"-X", "64"}));
  }
};
// Copies of these objects share the name pointer, so the tests can tell programs apart by
// comparing name with ==, without comparing text.
const Program warp = {"tissue-sequence-warp"}, pair = {"tissue-series-pair"},
              anchored = {"beat-cycle-anchored", true}, chained = {"beat-cycle-chained", true};

void writeFrames(const std::string &prefix, const std::vector<Labels> &frames) {
  for (size_t t = 0; t < frames.size(); t++) writeFile(prefix + std::to_string(t + 1), frames[t]);
}

// Writes three frames of a model and of a subject. The subject is shifted by two rows, in all
// frames or, with `moves`, only in the second one.
void writeInput(bool moves = false) {
  writeFrames("model", {model, model, model});
  writeFrames("subject", {moves ? model : shifted, shifted, moves ? model : shifted});
}

void writeConstantFields(const Fvector3d &v, int frames, int side, int slices) {
  Volume<Fvector3d> field(side, side, slices);
  std::fill(field.begin(), field.end(), v);
  // One field stands for all frames: the list holds the same pointer as many times as there are
  // frames, so the vectors need not be copied.
  WriteDeformationField_AsAwhole(fieldFile, FieldFrames(frames, &field));
}

}  // namespace

TEST(Sequence, ProgramsUndoAMotion) {
  const struct {
    Program program;
    std::vector<std::string> options;
    // The share of the differences, summed over all frames, below which a run must end.
    double rest;
    // What the field of each frame has to align. anchored matches the first frame to every frame.
    // chained matches each frame to the next one and the last to the first, so with the shift in
    // the second frame the pairs are model and shifted, shifted and model, model and model.
    std::vector<std::pair<const Labels *, const Labels *>> pairs;  // of model and subject
  } cases[] = {
      {warp, {"-C"}, 1 / 3.0, {{&model, &shifted}, {&model, &shifted}, {&model, &shifted}}},
      {anchored, {"-L", "0"}, 0.5, {{&model, &model}, {&model, &shifted}, {&model, &model}}},
      {chained, {"-L", "0"}, 0.6, {{&model, &shifted}, {&shifted, &model}, {&model, &model}}},
  };
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeInput(c.program.cycle);
    const Outcome outcome = c.program(with(c.options, {"-T", "3", "-i", "15"}));
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    // The 15 iterations are numbered 0 to 14, and this image is written for the last one but not
    // for the one before.
    EXPECT_TRUE(exists("Res.img.sample1.14.t2") && !exists("Res.img.sample1.13.t2"));
    SequenceFieldFile fields(fieldFile);
    ASSERT_EQ(fields.frames(), 3);
    int before = 0, after = 0;
    for (int t = 0; t < 3; t++) {
      const auto &[from, to] = c.pairs[t];
      // A pair of equal frames adds nothing to correct here but can add to `after`, so the limit
      // also covers damage to frames that need no motion.
      before += differences(*from, *to, Volume<Fvector3d>(side, side, slices));
      const auto field = fields.frame(t);
      after += differences(*from, *to, field);
      // The subject is shifted by rows, not by columns.
      EXPECT_NEAR(meanDisplacement(field).y, 0, 0.03) << c.program.name;
    }
    EXPECT_LT(after, before * c.rest) << c.program.name;
    // The field of each frame is also written to its own file.
    const std::string all = readText(fieldFile);
    // The file has 12 bytes before its three frames, hence (12 + 3 * frame) / 3 - 4 = frame. The
    // file of a single frame starts with only the first 8 of these bytes, followed by its vectors.
    const size_t frame = all.size() / 3 - 4;
    for (int t = 0; t < 3; t++)
      EXPECT_TRUE(readText(fieldFile + (".t" + std::to_string(t))) ==
                  all.substr(0, 8) + all.substr(12 + t * frame, frame));
  }
}

TEST(Sequence, EqualFramesStayInPlace) {
  for (const Program &program : {warp, pair, anchored, chained}) {
    WorkingFolder folder;
    writeFrames("model", {model, model});
    writeFrames("subject", {model, model});
    std::vector<std::string> options = {"-T", "2", "-i", "8"};
    // At full resolution, warp without -C would look for motion files, and none are written for it
    // here. pair gets one filled with zeros, for a subject that does not move.
    if (program.name == warp.name) options.push_back("-C");
    if (program.name == pair.name)
      writeFile("Field.1.img.RigSubj1ToNext", std::vector<Fvector3d>(model.size()));
    ASSERT_EQ(program(options).status, 0);
    SequenceFieldFile fields(fieldFile);
    for (int t = 0; t < 2; t++) {
      const auto field = fields.frame(t);
      EXPECT_LT(differences(model, model, field), int(model.size()) / 40) << program.name;
      EXPECT_LT(meanLength(field), 0.02) << program.name;
      if (program.name != anchored.name) continue;
      // Displacements are 0 in the first frame and on the faces of all frames.
      for (int k = 0; k < slices; k++)
        for (int i = 0; i < side; i++)
          for (int j = 0; j < side; j++) {
            const bool fixed = t == 0 || k == 0 || k == slices - 1 || i == 0 || i == side - 1 ||
                               j == 0 || j == side - 1;
            ASSERT_TRUE(!fixed || Fvector3dmag(field[k][i][j]) == 0);
          }
    }
  }
}

TEST(Sequence, StartsFromTheFieldsOfACoarserRun) {
  const struct {
    Program program;
    std::vector<std::string> options;
    // What the stored vectors are multiplied by. The option -C is a plain switch for warp, but
    // takes a number for pair and chained: 0.5 gives the factor 1.5, and 1 gives the factor 2.
    float factor;
  } cases[] = {{warp, {}, 1},
               {warp, {"-E", "4"}, 1.5},
               {pair, {}, 1},
               {pair, {"-C", "1"}, 2},
               {chained, {"-C", "0.5"}, 1.5}};
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeInput();
    writeConstantFields({1, -2, 0.5}, 3, 16, 8);  // one frame more than the run needs
    // The run works on 32 x 32 x 16 voxels, twice the size of the stored fields in each direction.
    // With -i 0, no iteration changes the vectors after they are read.
    const Outcome outcome = c.program(with(c.options, {"-s", "2", "-F", "-i", "0", "-T", "2"}));
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    EXPECT_NE(outcome.out.find(c.program.cycle ? "Updated by results in the last resolution!"
                                               : "No initial update on MdlVer!"),
              std::string::npos);
    SequenceFieldFile fields(fieldFile);
    for (int t = 0; t < 2; t++) {
      const Fvector3d v = fields.frame(t)[8][15][16];
      EXPECT_NEAR(v.x, c.factor, 1e-5) << c.program.name;
      EXPECT_NEAR(v.y, -2 * c.factor, 1e-5);
      EXPECT_NEAR(v.z, 0.5 * c.factor, 1e-5);
    }
  }
}

// Without -U, the driving voxels start at their original positions. The displacement from the
// previous fields is then treated as a result of the first iteration and applied a second time.
TEST(Sequence, DrivingVoxelsCanStartFromThePreviousFields) {
  for (bool update : {false, true}) {
    WorkingFolder folder;
    writeInput();
    // The stored vectors already equal the shift of two rows. With -U nothing is left to correct
    // and x stays near 2; without it, the same two rows are added again, which gives 4.
    writeConstantFields({2, 0, 0}, 2, side, slices);
    std::vector<std::string> options = {"-F", "-C", "-i", "1", "-T", "2"};
    if (update) options.push_back("-U");
    ASSERT_EQ(warp(options).status, 0);
    const float x = SequenceFieldFile(fieldFile).frame(1)[16][30][30].x;
    EXPECT_NEAR(x, update ? 2 : 4, 0.3);
  }
}

// beat-cycle-anchored preserves the differences between neighbouring vectors of the previous
// fields, despite the smoothing.
TEST(Sequence, AnAnchoredCycleKeepsTheDetailOfItsFields) {
  WorkingFolder folder;
  writeInput();
  // The vectors are 0 in the first frame and on the faces, where an anchored cycle keeps them at 0
  // anyway. Inside the second frame, the column component alternates from row to row: 0.5 in row
  // 11, 0 in row 12. Plain averaging over neighbours would flatten this pattern.
  Volume<Fvector3d> still(side, side, slices), detailed(side, side, slices);
  for (int k = 1; k < slices - 1; k++)
    for (int i = 1; i < side - 1; i++)
      for (int j = 1; j < side - 1; j++) detailed[k][i][j] = {0, i % 2 * 0.5f, 0};
  WriteDeformationField_AsAwhole(fieldFile, {&still, &detailed});
  ASSERT_EQ(anchored({"-F", "-i", "0", "-T", "2", "-L", "0"}).status, 0);
  const auto field = SequenceFieldFile(fieldFile).frame(1);
  for (int i = 10; i < 20; i++) EXPECT_NEAR(field[16][i][30].y, i % 2 * 0.5, 1e-4);
}

// The subject moves up by one row from frame to frame, and the motion files lead back to the frame
// before. Along these paths all displaced positions are equal, so smoothing must not change the
// fields.
TEST(Sequence, SmoothingFollowsTheSubjectsMotion) {
  WorkingFolder folder;
  writeInput();
  Volume<Fvector3d> correspondence(side, side, slices);
  // A voxel in row 30 of frame 0 corresponds to row 31 of frame 1 and row 32 of frame 2. Displaced
  // by 0, -1 and -2 rows, all three end up in row 30.
  std::fill(correspondence.begin(), correspondence.end(), Fvector3d{1, 0, 0});
  WriteImg("Field.1.img.RigSubj1ToNext", correspondence);
  WriteImg("Field.1.img.RigSubj2ToNext", correspondence);
  std::vector<Volume<Fvector3d>> stored;
  for (int t = 0; t < 3; t++) {
    stored.emplace_back(side, side, slices);
    std::fill(stored[t].begin(), stored[t].end(), Fvector3d{float(-t), 0, 0});
  }
  for (const Program &program : {warp, pair}) {
    // Written anew for each program, because a run replaces the file. The addresses are taken only
    // now that `stored` has stopped growing, since growth can move its elements.
    WriteDeformationField_AsAwhole(fieldFile, {&stored[0], &stored[1], &stored[2]});
    const Outcome outcome = program({"-F", "-i", "0", "-T", "3"});
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    EXPECT_NE(outcome.out.find("Correspondence field: Field.1.img.RigSubj2ToNext\n"),
              std::string::npos);
    SequenceFieldFile fields(fieldFile);
    for (int t = 0; t < 3; t++) EXPECT_NEAR(fields.frame(t)[16][30][30].x, -t, 1e-4);
  }
}

TEST(Sequence, CyclesMatchTheRightFrames) {
  const struct {
    Program program;
    // The numbers of the subject files, counted from 1, that the frames 0, 1 and 2 use as model
    // and as subject. In the chained cycle the last frame is matched to file 1, which closes the
    // cycle.
    int models[3], subjects[3];
    std::vector<const char *> defaults;
  } cases[] = {{anchored,
                {1, 1, 1},
                {1, 2, 3},
                {"smoothFactor=0.500000", "SmoothingTimes=1", "Temporal=0.580000"}},
               {chained,
                {1, 2, 3},
                {2, 3, 1},
                {"smoothFactor=0.010000", "SmoothingTimes=0", "Temporal=0.100000"}}};
  for (const auto &c : cases) {
    WorkingFolder folder;
    // Three different volumes, so that a frame taken from the wrong file cannot pass the
    // comparison.
    writeFrames("subject", {model, shifted, phantom(side, slices, {0, 1})});
    const Outcome outcome = c.program({"-i", "0", "-T", "3"});
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    for (const char *setting : c.defaults)
      EXPECT_NE(outcome.out.find(setting), std::string::npos) << setting;
    for (int t = 0; t < 3; t++) {
      const std::string frame = std::to_string(t);
      EXPECT_TRUE(readText("MdlImg_Tissue" + frame) ==
                  readText("subject" + std::to_string(c.models[t])));
      EXPECT_TRUE(readText("ObjImg_Tissue" + frame) ==
                  readText("subject" + std::to_string(c.subjects[t])));
    }
  }
}

TEST(Sequence, AllEdgesInsideMasksAreSelectedLateInARun) {
  WorkingFolder folder;
  writeInput();
  writeFrames("mask", {Labels(model.size(), 1), Labels(model.size(), 0), Labels(model.size(), 0)});
  const Outcome outcome = warp({"-M", "mask", "-C", "-T", "3", "-i", "5", "-s", "2"});
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  // Equal files mean that every edge voxel of the masked first frame has been selected. In the
  // second frame the mask is empty, and the selection must differ from the edges.
  EXPECT_TRUE(readText("MdlImg_FocuedEdges0") == readText("MdlImg_Edge0"));
  EXPECT_FALSE(readText("MdlImg_FocuedEdges1") == readText("MdlImg_Edge1"));
  // Each edge voxel inside the mask is selected six times.
  int edges = 0, driving = 0;
  for (char voxel : readText("MdlImg_Edge0")) edges += voxel != 0;
  for (char voxel : readText("MdlImg_FocuedEdges1")) driving += voxel != 0;
  // The first frame contributes 6 for each of its edge voxels. The other two have equal models and
  // empty masks, so the count from frame 1 is taken twice.
  EXPECT_NE(outcome.out.find("There are " + std::to_string(6 * edges + 2 * driving) +
                             " focused edge points in model image!"),
            std::string::npos);
  // In a run of four iterations, the last selection is made too early to use the masks.
  warp({"-M", "mask", "-C", "-T", "3", "-i", "4", "-s", "2"});
  EXPECT_FALSE(readText("MdlImg_FocuedEdges0") == readText("MdlImg_Edge0"));

  // If the first mask file is missing, the program continues without masks and prints a warning.
  std::filesystem::remove("mask1");
  EXPECT_EQ(warp({"-M", "mask", "-T", "3", "-i", "0", "-s", "2"}).err,
            "mask1 cannot be opened: no masks are used\n");
}

TEST(Sequence, FilesAndOutputDoNotDependOnTheNumberOfThreads) {
  const std::pair<Program, std::vector<std::string>> cases[] = {
      {warp, {"-C", "-E", "2"}}, {anchored, {"-A", "-E", "2"}}, {chained, {"-L", "0.6"}}};
  for (const auto &c : cases) {
    SCOPED_TRACE(c.first.name);
    expectSameForAnyThreads([&] {
      writeInput(true);
      return c.first(with(c.second, {"-i", "4", "-T", "3"}));
    });
  }
}

// Counts the steps of a run in its log.
TEST(Sequence, StepsFollowTheirSchedule) {
  const struct {
    Program program;
    std::vector<std::string> options;
    int smoothings;
    // The first digit logged after "resolution=" in each of the five iterations; 65421 stands for
    // 6, 5, 4, 2 and 1.
    std::string radii;
  } cases[] = {{warp, {"-C"}, 9, "65421"},      {warp, {"-C", "-E", "2"}, 14, "65421"},
               {pair, {"-E", "2"}, 9, "65421"}, {anchored, {}, 14, "65444"},
               {chained, {}, 9, "65421"},       {chained, {"-E", "2"}, 19, "65421"}};
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeInput();
    // There is a mesh, but no shape model.
    std::vector<Fvector3d> mesh;
    // 13, 11 and 7 have no common factor, so a position would repeat only after 13 * 11 * 7 = 1001
    // vertices, and these 400 are all different.
    for (int i = 0; i < 400; i++) mesh.push_back({float(i % 13), float(i % 11), float(i % 7)});
    writeMeshVertices(modelVertexFile, mesh, mesh, NeighbourRows(400, 13));
    const std::string log = c.program(with(c.options, {"-s", "2", "-i", "5", "-T", "2", "-d"})).out;
    const auto count = [&](const std::string &text) {
      int n = 0;
      for (size_t at = log.find(text); at != std::string::npos; at = log.find(text, at + 1)) n++;
      return n;
    };
    EXPECT_EQ(count("smoothing deformation field ..."), c.smoothings) << c.program.name;
    EXPECT_EQ(count("focus change!"), 1);
    EXPECT_EQ(count("TotalMatchingPoints="), c.program.name == anchored.name ? 4 : 0);
    EXPECT_EQ(count("<- break=1") > 0, c.program.name == anchored.name);
    EXPECT_EQ(count("statistics information added!"), 5);
    std::string radii;
    for (int i = 0; i < 5; i++) {
      const std::string line = "i=" + std::to_string(i) + ":   resolution=";
      radii += log[log.find(line) + line.size()];
    }
    EXPECT_EQ(radii, c.radii) << c.program.name;
  }
}

TEST(Sequence, AnAnchoredCycleIgnoresTheShareOfWhiteMatterIfThereIsNone) {
  for (bool hasWhite : {false, true}) {
    WorkingFolder folder;
    Labels grey = model;
    std::replace(grey.begin(), grey.end(), 250, 150);
    // At most the second frame has white matter, yet the file checked below belongs to the first
    // one. Whether there is white matter is therefore decided for the whole sequence, not for each
    // frame.
    writeFrames("subject", {grey, hasWhite ? model : grey});
    ASSERT_EQ(anchored({"-i", "0", "-T", "2"}).status, 0);
    const std::string shares = readText("ObjImg_Geometric0");
    // The braces make a string of two characters, with the codes 0 and 127. Without white matter,
    // the file must not contain any other value.
    EXPECT_EQ(shares.find_first_not_of(std::string{0, 127}) == std::string::npos, !hasWhite);
    EXPECT_NE(shares.find(hasWhite ? char(255) : 127), std::string::npos);
  }
}

// In an anchored cycle, the content may be cut off at the faces of its bounding box. These faces
// are not treated as boundaries between tissues.
TEST(Sequence, AnAnchoredCycleHasNoEdgesOnTheFacesOfItsContent) {
  for (const Program &program : {anchored, chained}) {
    WorkingFolder folder;
    // A block of one tissue, in slices 10 to 19, rows 15 to 39 and columns 20 to 49. It fills its
    // bounding box, so its whole surface lies on the faces of that box and there are no boundaries
    // inside.
    Labels block(model.size());
    for (int k = 10; k < 20; k++)
      for (int i = 15; i < 40; i++)
        std::fill_n(&block[(k * side + i) * side + 20], 30, (unsigned char)150);
    writeFrames("subject", {block});
    ASSERT_EQ(program({"-i", "0", "-T", "1"}).status, 0);
    const std::string edges = readText("MdlImg_Edge0");
    // True on the left means that no voxel is marked as an edge. chained has to find edges, which
    // shows that the empty result of anchored does not come from the block itself.
    EXPECT_EQ(edges.find_first_not_of('\0') == std::string::npos, program.name == anchored.name);
  }
}

TEST(Sequence, AZeroFilledFrameStaysInPlace) {
  WorkingFolder folder;
  writeInput();
  const Labels blank(model.size());
  writeFile("model2", blank);
  writeFile("subject2", blank);
  ASSERT_EQ(warp({"-s", "2", "-i", "3", "-T", "2"}).status, 0);
  SequenceFieldFile fields(fieldFile);
  for (const Fvector3d &v : fields.frame(1)) ASSERT_LT(Fvector3dmag(v), 1e-4);
  EXPECT_GT(Fvector3dmag(fields.frame(0)[8][16][16]), 0.1);

  // Now both model frames are blank. With no driving voxel left in the whole sequence, the run
  // must fail, while one blank frame was accepted above.
  writeFile("model1", blank);
  const Outcome outcome = warp({"-s", "2", "-i", "3", "-T", "2"});
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(outcome.err.rfind("model: only 0 driving voxels", 0), 0u) << outcome.err;
  EXPECT_NE(outcome.err.find(", with the labels 250 (white"), std::string::npos) << outcome.err;
}

TEST(Sequence, ARunFinerThanTheScansWritesOneFieldPerFrameOnly) {
  WorkingFolder folder;
  writeInput();
  const Outcome outcome = run(warp.name, {folder.path() + "/model", "subject", "-X", "64", "-C",
                                          "-s", "0.5", "-i", "0", "-T", "1"});
  EXPECT_EQ(outcome.status, 0);
  // Nothing is printed, unlike in the standard tissue-pair program, which warns in this case. Here
  // the displacements are still written, to the file of each frame.
  EXPECT_EQ(outcome.err, "");
  EXPECT_TRUE(exists("DeformationField.float.img.t0") && !exists("DeformationField.float.img"));
}

TEST(Sequence, SlicesThatAFrameLacksAreZero) {
  WorkingFolder folder;
  writeInput();
  writeFile("model2", Labels(model.begin(), model.begin() + model.size() / 2));
  ASSERT_EQ(warp({"-C", "-i", "0", "-T", "2"}).status, 0);
  const std::string tissue = readText("MdlImg_Tissue1");
  // model2 has only the first 16 of the 32 slices. The first half of the output must equal this
  // file, and everything after it must be 0.
  EXPECT_TRUE(tissue.substr(0, tissue.size() / 2) == readText("model2"));
  EXPECT_EQ(tissue.find_first_not_of('\0', tissue.size() / 2), std::string::npos);
}

TEST(Sequence, WarnsAboutFramesThatAreNotUsedOrHaveNoEarlierField) {
  for (const Program &program : {warp, chained}) {
    WorkingFolder folder;
    writeFrames("model", std::vector<Labels>(6, model));
    writeFrames("subject", std::vector<Labels>(6, model));
    writeConstantFields({}, 5, 16, 8);
    const auto warnings = [&](const std::vector<std::string> &options) {
      return program(with(options, {"-s", "2", "-F", "-i", "0"})).err;
    };
    // The order of these calls matters, because each run leaves its own field file to the next.
    // The run with -T 5 leaves five frames, too few for -T 6; that run leaves six, more than -T 4
    // needs.
    EXPECT_EQ(warnings({}), "subject6 is not used: without -T, there are 5 volumes\n");
    EXPECT_EQ(warnings({"-T", "5"}), "");
    EXPECT_EQ(warnings({"-T", "6"}),
              "DeformationField.float.img: has only 5 of 6 frames; the others start without "
              "displacements\n");
    EXPECT_EQ(warnings({"-T", "4"}), "");  // the earlier run had more frames
  }
}

TEST(Sequence, ErrorsNameTheirCauseAndNothingIsWritten) {
  const struct {
    const char *missing;
    std::vector<std::string> options;
    const char *message;
  } cases[] = {
      {"model2", {"-C"}, "./model2: No such file or directory\n"},
      {"subject2", {"-C"}, "subject2: No such file or directory\n"},
      {"", {}, "Field.1.img.RigSubj1ToNext: No such file or directory\n"},
      {"", {"-C", "-F"}, "DeformationField.float.img: No such file or directory\n"},
      {"", {"-C", "-O", "grey"}, "grey1: No such file or directory\n"},
      {"", {"-C", "-d"}, "./MDL.ver.norm.nbr: No such file or directory\n"},
      {"", {"-T", "0"}, "option -T: '0' is not a valid value\n"},
      {"", {"-s", "0"}, "option -s: must be greater than 0, not 0\n"},
      {"", {"-R", "5"}, "option -R: must be 0 to 1, not 5\n"},
      {"", {"-m", "75"}, "option -m: must be 0 to 1, not 75\n"},
      {"", {"-S", "3"}, "option -S: must be 0 to 1, not 3\n"},
      {"",
       {"-s", "40"},
       "option -s: subsampling 64 x 64 x 32 voxels by 40 leaves none. Is this size right?\n"},
  };
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeInput();
    std::filesystem::remove(c.missing);
    const auto before = folderContents();
    // The options of the case come after -T 2, so that a case can give a -T of its own.
    const Outcome outcome = warp(with({"-T", "2"}, c.options));
    EXPECT_EQ(outcome.status, 1);
    EXPECT_EQ(outcome.err, c.message);
    EXPECT_TRUE(folderContents() == before) << c.message;
  }
  // Each of these calls has one name too few: warp needs a model and a subject, and a heart cycle
  // needs its subject.
  expectRefusal("tissue-sequence-warp", {"model"}, true);
  expectRefusal("beat-cycle-chained", {}, true);
}
