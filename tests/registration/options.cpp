// Checks that options change the results of the registrations, and that the documented defaults are
// right.
#include "tests/support/options.h"

#include "guide/data/phantom.h"
#include "lib/field/field_files.h"
#include "lib/mesh/mesh_files.h"
#include "lib/mesh/shape_model.h"
#include "tests/registration/differences.h"
#include "tests/registration/waves.h"

namespace {

using Options = std::vector<std::string>;

// Selects the input that writeInput makes: label phantoms, grey waves, the same waves in a single
// slice, or six tensor components per voxel.
enum class Kind { tissue, grey, planar, tensors };

// Writes a model and a subject, a sequence of three frames for each, masks, a mesh and a shape
// model.
void writeInput(Kind kind) {
  const int side = 32, slices = kind == Kind::planar ? 1 : 16;
  // Writes one image whose content is moved by shift rows. Grey images and tensors also move by
  // half as many columns, so that both directions matter.
  const auto write = [=](const std::string &path, double shift) {
    if (kind == Kind::tissue) return writeFile(path, phantom(side, slices, {shift}));
    const auto grey = waves(side, slices, {shift, shift / 2}, 0.7);
    if (kind != Kind::tensors) return writeFile(path, grey);
    std::vector<DTItensor> tensors;
    // The float loop variable avoids integer division. A grey level of 180 gives 0.9, 0.6, 0.45,
    // 0.2, 0, 0, so the tensors follow the same pattern as the grey images.
    for (const float g : grey) tensors.push_back({g / 200, g / 300, g / 400, g / 900, 0, 0});
    writeFile(path, tensors);
  };
  write("model", 0);
  write("subject", 1.5);
  // The model sequence stands still while the subject drifts by 0.8, 1.6 and 2.4 rows. This gives
  // options that act along time something to change.
  for (int t = 1; t <= 3; t++) {
    write("model" + std::to_string(t), 0);
    write("subject" + std::to_string(t), 0.8 * t);
    // Masks of ones, one for each frame and as large as the image.
    writeFile("mask" + std::to_string(t), std::vector<char>(side * side * slices, 1));
  }
  // No affine map can turn this mesh into the mean shape of the shape model.
  std::vector<Fvector3d> mesh;
  // A grid of 5 x 4 x 3 points: vertex 37 is at (2, 3, 1).
  for (int v = 0; v < 60; v++) mesh.push_back({float(v % 5), float(v / 5 % 4), float(v / 20)});
  writeMeshVertices(modelVertexFile, mesh, mesh, NeighbourRows(60, 13));
  ShapeModel shapes(60);
  // 180 coordinates for the 60 vertices. The squares modulo 23 scatter them between 0 and 22, with
  // no relation to the grid above.
  for (int i = 0; i < 180; i++) shapes.mean[i] = i * i % 23;
  shapes.write(shapeModelFile);
}

// The input is written once and shared by the cases, which run one after the other in the same
// folder.
void expectEffects(Kind kind, const std::vector<OptionEffects> &cases) {
  WorkingFolder folder;
  writeInput(kind);
  for (const OptionEffects &effects : cases) expectOptionEffects(effects);
}

}  // namespace

TEST(RegistrationOptions, TakeEffectForTissueLabels) {
  // The size -X 32 must match the side in writeInput. Few iterations keep the many runs short, yet
  // leave enough of them for the options to show.
  const Options pair = {"model", "subject", "-i", "4", "-X", "32"},
                sequence = {"-T", "3", "-i", "4", "-X", "32"};
  const Options brain = with({"model", "subject", "-M", "mask", "-C"}, sequence),
                heart = with({"subject"}, sequence);
  // The fourth entry of a row lists documented defaults, which must not change the results when
  // given explicitly. The fifth lists changes that must. Some options are tried on top of another
  // one: -b together with -d, and -A of the anchored program together with -E 2.
  expectEffects(
      Kind::tissue,
      {{"tissue-pair-standard",
        pair,
        "",
        {"-R", "0.025", "-r", "6", "-s", "1", "-m", "0.1", "-c", "0.01", "-E", "0", "-p", "0.5,1"},
        {{"-R", "0.1"},
         {"-r", "2"},
         {"-s", "2"},
         {"-m", "0.9"},
         {"-c", "0.5"},
         {"-e"},
         {"-O", "subject1"},
         {"-E", "1"},
         {"-N"},
         {"-Y"},
         {"-T"},
         {"-B"},
         {"-p", "0.2,1"},
         {"-p", "0.5,2"}}},
       {"tissue-pair-standard", with(pair, {"-d"}), "", {"-b", "0.1"}, {{"-b", "0.5"}}},
       {"tissue-pair-extrasmooth", pair, "", {"-A", "3"}, {{"-A", "0"}}},
       {"tissue-sequence-warp",
        brain,
        "",
        {"-S", "0.58", "-E", "0"},
        {{"-S", "0.3"}, {"-H", "0.2"}, {"-E", "1"}, {"-Y"}}},
       {"tissue-series-pair",
        with({"model", "subject", "-M", "mask", "-s", "2"}, sequence),
        "",
        {"-S", "0.58"},
        {{"-S", "0.3"}, {"-H", "0.2"}}},
       {"beat-cycle-anchored",
        heart,
        "",
        {"-S", "0.58", "-L", "0.58", "-E", "1", "-c", "0.5"},
        {{"-S", "0.3"}, {"-L", "0.3"}, {"-E", "2"}, {"-c", "0.1"}}},
       {"beat-cycle-anchored", with(heart, {"-E", "2"}), "", {}, {{"-A"}}},
       {"beat-cycle-chained",
        heart,
        "",
        {"-S", "0.58", "-L", "0.1", "-E", "0"},
        {{"-S", "0.3"}, {"-L", "0.3"}, {"-E", "1"}}}});
}

TEST(RegistrationOptions, TakeEffectForPairsDrivenByEdges) {
  const Options pair = {"model", "subject", "-i", "6", "-X", "32"};
  // The value of -h is checked as a default alone, without a change to go with it.
  expectEffects(
      Kind::grey,
      {{"intensity-pair-edges",
        pair,
        "",
        {"-P", "0.26", "-G", "1.5", "-M", "0.25", "-A", "0.65", "-h", "-7"},
        {{"-P", "0.5"}, {"-G", "1"}, {"-M", "0.9"}, {"-A", "0.05"}, {"-E", "1"}, {"-N"}}}});
  // These images have one slice, which is why they need a folder and an input of their own.
  expectEffects(Kind::planar,
                {{"intensity-pair-planar",
                  pair,
                  "",
                  {"-r", "2", "-P", "0.26", "-A", "0.65", "-a", "3", "-p", "0"},
                  {{"-r", "6"}, {"-P", "0.05"}, {"-A", "0.05"}, {"-a", "0"}, {"-p", "5"}}}});
  expectEffects(Kind::tensors, {{"tensor-pair-elastic",
                                 pair,
                                 "",
                                 {"-P", "0.36", "-G", "1.5", "-M", "0.5", "-S", "0.6"},
                                 {{"-P", "0.1"}, {"-G", "1"}, {"-M", "0.9"}, {"-S", "0.1"}}}});
}

TEST(RegistrationOptions, TakeEffectForGreyLevelSeries) {
  const Options series = {"subject", "-f", "3", "-i", "6", "-X", "32"};
  // One list serves three programs, so a value here must differ from the default in each of them.
  // For -P, 0.5 stands against 0.35, 0.3 and 0.1; a value equal to the default could have no
  // effect.
  const std::vector<Options> changes = {{"-P", "0.5"}, {"-G", "0.9"}, {"-M", "0.9"}, {"-A", "0.05"},
                                        {"-S", "0.3"}, {"-L", "0.3"}, {"-E", "1"},   {"-T"}};
  // The defaults that the programs have in common are collected first, and each row adds its own.
  // The heart program shares just the smoothing ones.
  const Options smoothing = {"-S", "0.58", "-L", "0.58", "-E", "0"},
                edges = with(smoothing, {"-G", "1.5", "-M", "0.25", "-A", "0.65"});
  expectEffects(
      Kind::grey,
      {{"series-joint-intensity", series, "", with(edges, {"-P", "0.35"}), changes},
       {"series-align-cerebrum", series, "", with(edges, {"-P", "0.3"}), changes},
       {"series-align-cerebrum", with(series, {"-c", "5", "-E", "3"}), "", {}, {{"-O"}, {"-a"}}},
       {"series-align-heart", series, "", with(smoothing, {"-P", "0.1", "-G", "1.1"}), changes}});
}

TEST(RegistrationOptions, EstimateFindsTheAxisAlongWhichTheSubjectIsLarger) {
  WorkingFolder folder;
  const int side = 56, slices = 64;
  // The phantom has no folds. With folds there would be an edge nearby for every scaling.
  const auto subject = phantom(side, slices, {0, 0, 0}),
             model = makeVolume<unsigned char>(side, side, slices, [&](int k, int i, int j) {
               // Model slice k shows the subject at 1.3 times its distance from the middle, 31.5,
               // so the subject is larger along the slices. Slice 40 takes 8.5 * 1.3 + 31.5 =
               // 42.55, rounded to 43. Slice 0 would need slice -9 and stays empty.
               const int from = std::lround((k - 31.5) * 1.3 + 31.5);
               return from < 0 || from >= slices ? 0 : subject[(from * side + i) * side + j];
             });
  writeFile("model", model);
  writeFile("subject", subject);
  // With no iterations, the field comes from the estimate of -e alone.
  run("tissue-pair-standard", {"model", "subject", "-X", "56", "-i", "0", "-e"});
  // A zero field gives the mismatch without registration, and the estimate must bring it below
  // half of that.
  EXPECT_LT(differences(model, subject, ReadSizedField("DeformationField.float.img")),
            differences(model, subject, Volume<Fvector3d>(side, side, slices)) / 2);
}

// In some programs, -C implies -U. The others warn if -U is missing.
TEST(RegistrationOptions, ConfidenceCanImplyAnInitialUpdate) {
  const struct {
    Kind kind;
    Options command;
    bool implied;
  } cases[] = {{Kind::grey, {"intensity-pair-edges", "model", "subject"}, true},
               {Kind::tissue, {"beat-cycle-anchored", "subject", "-T", "2"}, true},
               {Kind::tissue, {"tissue-series-pair", "model", "subject", "-T", "1"}, false},
               {Kind::tissue, {"tissue-pair-standard", "model", "subject"}, false}};
  for (const auto &c : cases) {
    const std::string &program = c.command[0];
    std::string warning;
    // Runs the program in a fresh folder and returns the contents of its files, so two calls can
    // be compared as a whole. The warning is overwritten by each call and belongs to the latest
    // one.
    const auto results = [&](const Options &options) {
      WorkingFolder folder;
      writeInput(c.kind);
      Volume<Fvector3d> field(32, 32, 16);
      std::fill(field.begin(), field.end(), Fvector3d{2, 0, 0});
      // More than three words mean a program for sequences, which gets a field file with two
      // frames. Pairs get a single field.
      if (c.command.size() > 3)
        WriteDeformationField_AsAwhole("DeformationField.float.img", {&field, &field});
      else
        WriteDeformationField("DeformationField.float.img", field);
      const Options more = with({"-X", "32", "-i", "1", "-F"}, options);
      const Outcome outcome = run(program, with({c.command.begin() + 1, c.command.end()}, more));
      EXPECT_EQ(outcome.status, 0) << outcome.err;
      warning = outcome.err;
      return folderContents();
    };
    // The constant displacement of 2 rows must show in the results, or the comparisons below
    // couldn't tell whether -U was in effect.
    const auto moved = results({"-U"});
    EXPECT_FALSE(moved == results({}));
    // A confidence of 0 equals a plain -U in programs where -C implies it. In the others it
    // changes nothing and, as the next check shows, gives no warning.
    EXPECT_EQ(moved == results({"-C", "0"}), c.implied) << program;
    EXPECT_EQ(warning, "");
    results({"-C", "1"});
    // rfind with position 0 tests whether the text starts with the message: it returns 0 if so and
    // npos otherwise.
    EXPECT_EQ(warning.rfind("option -C: add -U; ", 0), c.implied ? std::string::npos : 0)
        << program;
    results({"-C", "1", "-U"});
    EXPECT_EQ(warning, "");
  }
}

TEST(RegistrationOptions, DisplacementsOfACoarserRunMustBeRescaled) {
  const struct {
    Kind kind;
    Options command;
    std::string advice;
  } cases[] = {{Kind::tissue, {"tissue-pair-standard", "model", "subject"}, "-C 1 -U"},
               {Kind::tissue, {"beat-cycle-anchored", "subject", "-T", "2"}, "-C 1"},
               {Kind::grey, {"series-align-cerebrum", "subject", "-f", "2"}, "-C 1"}};
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeInput(c.kind);
    // Half the image size along each axis, 16 x 16 x 8 against 32 x 32 x 16, as a run at half the
    // resolution would leave it.
    Volume<Fvector3d> field(16, 16, 8);
    // Writes the coarse field anew for each run, because a run stores its own full-size field
    // under the same name.
    const auto warning = [&](const Options &options) {
      if (c.command.size() > 3)
        WriteDeformationField_AsAwhole("DeformationField.float.img", {&field, &field});
      else
        WriteDeformationField("DeformationField.float.img", field);
      const Options more = with({"-X", "32", "-i", "1", "-F"}, options);
      return run(c.command[0], with({c.command.begin() + 1, c.command.end()}, more)).err;
    };
    EXPECT_EQ(warning({}).rfind("option -F: add " + c.advice + ", or ", 0), 0u) << c.command[0];
    // Following the advice must silence the warning. The pair program needs -U as well, since -C
    // doesn't imply it there.
    EXPECT_EQ(warning(c.advice == "-C 1" ? Options{"-C", "1"} : Options{"-C", "1", "-U"}), "");
  }
}
