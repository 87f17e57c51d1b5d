/*
 * Runs the registration programs on synthetic volumes and judges them by exit status, output and
 * the files they leave. A Program writes its input into the current folder, runs there, and then
 * reads the field back from the same folder. Tests therefore create a WorkingFolder first and must
 * read a result before the next run replaces it. The model is mostly a wave pattern and the
 * subject the same pattern shifted, so the expected displacement is the shift. Other tests use
 * constant fields, half volumes or broken files, for which exact values or messages are known.
 */
#include <cstring>
#include <filesystem>
#include <numeric>

#include "lib/field/field_files.h"
#include "lib/numeric/vector_geometry.h"
#include "tests/registration/differences.h"
#include "tests/registration/waves.h"
#include "tests/support/support.h"

namespace {

using Bytes = std::vector<unsigned char>;
constexpr char fieldFile[] = "DeformationField.float.img";

// Tensors whose elements are computed from two wave patterns of different wavelengths.
std::vector<DTItensor> tensorWaves(int side, int slices, const WaveShift &shift) {
  // Both patterns get the same shift, so that the tensors move as a whole.
  const Bytes a = waves(side, slices, shift), b = waves(side, slices, shift, 1.3);
  std::vector<DTItensor> tensors;
  // The three diagonal elements have different divisors, which makes the tensors anisotropic.
  // Where both patterns are 200, the diagonal is 1, 0.67 and 0.5.
  for (size_t i = 0; i < a.size(); i++)
    tensors.push_back({a[i] / 200.0f, b[i] / 300.0f, a[i] / 400.0f, a[i] / 900.0f, b[i] / 1500.0f,
                       (a[i] - b[i]) / 1000.0f});
  return tensors;
}

// The members describe how one program differs from the others: its kind of input, the names of
// its results and whether it handles volumes or a single slice.
struct Program {
  const char *name;
  std::string attribute, result;  // the warped attribute, and the prefix of its file
  int slices = 24;

  void writeInput(const WaveShift &shift, int side = 48) const {
    for (const char *file : {"model", "subject"}) {
      // The first letter tells the subject from the model, which stays unshifted.
      const WaveShift by = *file == 's' ? shift : WaveShift{};
      if (attribute == "FA")
        writeFile(file, tensorWaves(side, slices, by));
      else
        writeFile(file, waves(side, slices, by));
    }
  }
  Outcome operator()(const std::vector<std::string> &options, int side = 48) const {
    return run(name, with({"model", "subject", "-X", std::to_string(side)}, options));
  }

  Volume<Fvector3d> field() const {
    if (slices > 1) return ReadSizedField(fieldFile);
    const auto pairs = readFile<float>(fieldFile);
    // The file of a slice holds one number for the width and then two floats per pixel. For a
    // width of 48 these are 1 + 2 * 48 * 48 = 4609 numbers, and (4609 - 1) / 2 = 48 * 48.
    const int side = std::sqrt((pairs.size() - 1) / 2);
    Volume<Fvector3d> field(side, side, 1);
    for (size_t i = 0; i < field.size(); i++)
      field.data()[i] = {pairs[2 * i + 1], pairs[2 * i + 2], 0};
    return field;
  }
  // The mean of the field over the model's driving voxels.
  Fvector3d meanDisplacement() const {
    // The file has one byte per voxel, in the order of the field, and a byte other than 0 marks a
    // driving voxel. At least one is needed, because the sum is divided by their number.
    const Bytes driving = readFile<unsigned char>("MdlImg_FocuedEdges");
    const auto field = this->field();
    Fvector3d sum = {};
    int n = 0;
    for (size_t i = 0; i < driving.size(); i++)
      if (driving[i]) {
        sum = sum + field.data()[i];
        n++;
      }
    return sum / n;
  }
};
// The first two keep the default of 24 slices. A count of 1 makes field() read pairs of floats.
const Program edges = {"intensity-pair-edges", "Tissue", "Res.img.sample1."},
              elastic = {"tensor-pair-elastic", "FA", "Res.img.sample1."},
              planar = {"intensity-pair-planar", "Tissue", "Warped.OriginalImg.sample1.", 1};

int difference(const Bytes &a, const Bytes &b) {
  int sum = 0;
  // The bytes are promoted to int before the subtraction, so negative differences do not wrap
  // around. b must be at least as long as a.
  for (size_t i = 0; i < a.size(); i++) sum += std::abs(a[i] - b[i]);
  return sum;
}

// Stands in for the result of an earlier run, which a program started with -F reads from the same
// file name.
void writeConstantField(const Fvector3d &v, int side, int slices) {
  Volume<Fvector3d> field(side, side, slices);
  std::fill(field.begin(), field.end(), v);
  WriteDeformationField(fieldFile, field);
}

}  // namespace

TEST(IntensityPair, UndoesAShift) {
  const struct {
    Program program;
    WaveShift shift;
    std::vector<std::string> options;
    double least, most;
  } cases[] = {{edges, {2}, {}, 1.4, 2.6},
               {elastic, {2}, {}, 1.7, 2.3},
               {planar, {1}, {"-R", "0.1"}, 0.5, 1.3}};
  for (const auto &c : cases) {
    WorkingFolder folder;
    c.program.writeInput(c.shift);
    // The iterations are numbered from 0, so the last of 10 writes the warped file whose number is
    // 9.
    const Outcome outcome = c.program(with({"-i", "10"}, c.options));
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    // Only tensor-pair-elastic prints matrices in full, with two spaces at the end of each row.
    EXPECT_EQ(outcome.out.find("  \n") != std::string::npos, c.program.attribute == "FA");
    const Fvector3d mean = c.program.meanDisplacement();
    EXPECT_GT(mean.x, c.least) << c.program.name;
    EXPECT_LT(mean.x, c.most) << c.program.name;
    EXPECT_NEAR(mean.y, 0, 0.3) << c.program.name;
    EXPECT_NEAR(mean.z, 0, 0.3) << c.program.name;
    const Bytes model = readFile<unsigned char>("MdlImg_" + c.program.attribute),
                subject = readFile<unsigned char>("ObjImg_" + c.program.attribute),
                warped = readFile<unsigned char>(c.program.result + "9" +
                                                 (c.program.slices == 1 ? ".raw" : ""));
    // The field alone could look right while the warping is wrong. The warped subject must
    // therefore also come at least twice as close to the model as the unwarped one.
    EXPECT_LT(difference(model, warped), difference(model, subject) / 2) << c.program.name;
  }
}

TEST(IntensityPair, EqualVolumesStayInPlace) {
  const std::pair<Program, double> cases[] = {{edges, 0.02}, {elastic, 0.02}, {planar, 0.1}};
  for (const auto &[program, longest] : cases) {
    WorkingFolder folder;
    program.writeInput({});
    ASSERT_EQ(program({"-i", "10"}).status, 0);
    const auto field = program.field();
    // In the mean displacement opposite vectors cancel out: 1 and -1 give 0. The mean length,
    // which is 1 for these two, also reveals such local movement.
    EXPECT_LT(Fvector3dmag(meanDisplacement(field)), 0.02) << program.name;
    EXPECT_LT(meanLength(field), longest) << program.name;
  }
}

TEST(IntensityPair, ACoarseRunFirstHelpsWithLargeShifts) {
  WorkingFolder folder;
  writeFile("model", waves(64, 32, {}, 1.5));
  writeFile("subject", waves(64, 32, {11}, 1.5));
  ASSERT_EQ(edges({}, 64).status, 0);
  // Read at once, because the following runs overwrite the field and the driving voxels.
  const float alone = edges.meanDisplacement().x;
  // This run leaves the field of the coarse level in the file from which the next run, with -F,
  // starts. Their order must not change.
  ASSERT_EQ(edges({"-s", "2"}, 64).status, 0);
  ASSERT_EQ(edges({"-F", "-U", "-C", "1"}, 64).status, 0);
  const float together = edges.meanDisplacement().x;
  EXPECT_NEAR(together, 11, 2);
  // The first check alone would also pass if the fine run managed the large shift without help.
  EXPECT_GT(together, alone + 2);
}

// Compares sums over the fields with recorded ones, to detect any change in the results.
TEST(IntensityPair, FieldsEqualTheRecordedOnes) {
  const struct {
    Program program;
    std::vector<std::string> options;
    // The input is a volume of 36 x 36 voxels per slice, shifted by 2 rows and 1 column. The sums
    // of planar have no z part, because field() sets it to 0.
    Fvector3d sum;  // of the whole field
  } cases[] = {
      {edges, {"-i", "5", "-B", "-Y", "-E", "2", "-r", "9"}, {45936.81f, 20080.87f, -106.76f}},
      {edges, {"-i", "9", "-s", "2", "-A", "0.5", "-N"}, {1873.23f, 1578.36f, 90.82f}},
      {elastic, {"-i", "7", "-E", "1"}, {49698.41f, 18738.34f, 773.00f}},
      {elastic, {"-i", "3", "-G", "1", "-S", "0.4", "-m", "0.3"}, {48871.20f, 25051.51f, 1398.76f}},
      {planar, {"-i", "12"}, {446.02f, 298.64f, 0}},
      {planar, {"-i", "4", "-r", "14", "-E", "2", "-p", "3", "-a", "1"}, {417.24f, 351.51f, 0}},
  };
  for (const auto &c : cases) {
    WorkingFolder folder;
    c.program.writeInput({2, 1}, 36);
    ASSERT_EQ(c.program(c.options, 36).status, 0);
    // Up to 36 * 36 * 24 = 31104 vectors are added. Doubles keep the rounding of the sum far below
    // the tolerance of 0.1.
    double x = 0, y = 0, z = 0;
    for (const Fvector3d &v : c.program.field()) {
      x += v.x;
      y += v.y;
      z += v.z;
    }
    EXPECT_NEAR(x, c.sum.x, 0.1) << c.program.name;
    EXPECT_NEAR(y, c.sum.y, 0.1) << c.program.name;
    EXPECT_NEAR(z, c.sum.z, 0.1) << c.program.name;
  }
}

TEST(IntensityPair, FilesAndOutputDoNotDependOnTheNumberOfThreads) {
  const Program entropy = {"intensity-pair-entropy", "Tissue", ""};
  for (const Program &program : {edges, elastic, planar, entropy}) {
    SCOPED_TRACE(program.name);
    expectSameForAnyThreads([&] {
      // The input is written inside the function, so that every call provides its own.
      program.writeInput({2});
      // entropy has no prefix for warped files and runs without iterations. The others run 4.
      return program({"-i", program.result.empty() ? "0" : "4", "-E", "2"});
    });
  }
}

TEST(IntensityPair, StartsFromTheFieldOfACoarserRun) {
  for (const bool confident : {false, true}) {
    WorkingFolder folder;
    edges.writeInput({});
    // The field has half the width and half the slices of the input. With -i 0 no iteration
    // changes it, so the result shows just how it was enlarged.
    writeConstantField({1, 2, 0}, 24, 12);
    ASSERT_EQ(edges(with({"-F", "-i", "0"}, confident ? std::vector<std::string>{"-C", "1"}
                                                      : std::vector<std::string>{}))
                  .status,
              0);
    const Fvector3d v = edges.field()[12][20][21];
    // With -C 1 the displacements grow with the volume, by 48 / 24 = 2, and (1, 2) becomes (2, 4).
    // Without the option they keep their length.
    EXPECT_NEAR(v.x, confident ? 2 : 1, 1e-5);
    EXPECT_NEAR(v.y, confident ? 4 : 2, 1e-5);
    const Bytes subject = readFile<unsigned char>("ObjImg_Tissue"),
                warped = readFile<unsigned char>("Res.img.sample1.999");
    // The index of slice 12, row 20 and column 21, the voxel whose displacement was read above.
    const int voxel = (12 * 48 + 20) * 48 + 21;
    // Warping fetches the value from the displaced position in the subject. x moves by rows of 48
    // voxels and y by single columns, so (2, 4) reads 2 * 48 + 4 = 100 voxels further on.
    EXPECT_EQ(warped[voxel], subject[voxel + int(v.x) * 48 + int(v.y)]);
  }
  // The field of a single slice consists of pairs of floats. The scale factor is the ratio of the
  // slice widths.
  WorkingFolder folder;
  planar.writeInput({});
  std::vector<float> stored = {0};
  const int side = 24;
  // The file starts with the width as an integer. Copying the bytes keeps its bit pattern, whereas
  // an assignment would convert 24 to a float.
  memcpy(stored.data(), &side, 4);
  for (int i = 0; i < side * side; i++) stored.insert(stored.end(), {1, 2});
  writeFile(fieldFile, stored);
  ASSERT_EQ(planar({"-F", "-i", "0", "-C", "1"}).status, 0);
  const Fvector3d v = planar.field()[0][20][21];
  EXPECT_NEAR(v.x, 2, 1e-5);
  EXPECT_NEAR(v.y, 4, 1e-5);
  // Unlike the file of pairs, this one holds a vector of three floats for every pixel and no
  // leading width.
  EXPECT_EQ(readFile<Fvector3d>("DeformationField.3D.img.1").size(), 48u * 48);
}

TEST(IntensityPair, EntropyWritesTheSymmetryOfTheSubject) {
  WorkingFolder folder;
  const auto flat = makeVolume<unsigned char>(32, 32, 20, [](int, int, int) { return 100; }),
             ramp = makeVolume<unsigned char>(32, 32, 20, [](int, int i, int) { return 6 * i; });
  writeFile("flat", flat);
  writeFile("ramp", ramp);
  const int voxel = (10 * 32 + 15) * 32 + 15;
  // The model is the ramp in both runs. The features change with the subject, which shows that
  // they describe it and not the model.
  for (const auto &[subject, feature] : {std::pair("flat", 254), std::pair("ramp", 0)}) {
    ASSERT_EQ(run("intensity-pair-entropy", {"ramp", subject, "-X", "32", "-i", "0"}).status, 0);
    for (const char *file : {"Img_fea0", "Img_fea1"})
      EXPECT_EQ(readFile<unsigned char>(file)[voxel], feature);
  }
  // The expected numbers were computed by a plain implementation. The subject has fewer slices than
  // the model.
  writeFile("waves", waves(32, 11, {2, 1}));
  const Outcome probe = run("intensity-pair-entropy", {"ramp", "waves", "-X", "32", "-i", "0"});
  EXPECT_NE(probe.out.find("GlobalMean[2]=135.818182\n"), std::string::npos);
  // rfind with position 0 looks for the text at the very start, so this warning must be the first.
  EXPECT_EQ(probe.err.rfind("waves: has 11 slices instead of 20; ", 0), 0u) << probe.err;
  EXPECT_EQ(probe.err.find("driving voxels"), std::string::npos) << probe.err;
  for (const auto &[file, sum] : {std::pair("Img_fea0", 910884), std::pair("Img_fea1", 1669052)}) {
    const Bytes features = readFile<unsigned char>(file);
    EXPECT_EQ(std::accumulate(features.begin(), features.end(), 0), sum) << file;
  }
  // hist.txt describes a cube in the middle of a full-size head. This volume is too small to
  // contain it.
  EXPECT_EQ(readText("hist.txt").substr(0, 6), "0\n0\n0\n");
  const auto head = makeVolume<unsigned char>(172, 172, 70, [](int, int i, int) {
    // The cube has 4 rows of 90, 2 rows of 91 and 9 rows of 255, which is not counted.
    return i < 160 ? 90 : i < 162 ? 91 : 255;
  });
  writeFile("head", head);
  ASSERT_EQ(run("intensity-pair-entropy", {"head", "head", "-X", "172", "-i", "0"}).status, 0);
  const std::string counts = readText("hist.txt");
  EXPECT_EQ(counts.substr(0, 6), "0\n2\n2\n");
  // These count digits in the whole text and not lines. A line with 12 would add to both counts.
  EXPECT_EQ(std::count(counts.begin(), counts.end(), '2'), 450);
  EXPECT_EQ(std::count(counts.begin(), counts.end(), '1'), 49);
  // The registration itself fails, because there are no driving voxels.
  const Outcome outcome = run("intensity-pair-entropy", {"ramp", "flat", "-X", "32", "-i", "1"});
  EXPECT_EQ(outcome.status, 1);
  EXPECT_NE(outcome.err.find("Singular Matrix"), std::string::npos);
}

TEST(IntensityPair, WritesTensorAttributes) {
  WorkingFolder folder;
  // The first half has the eigenvalues 2, 0 and 0, the second three times 1. In the files 2
  // appears as 254 and 1 as 127.
  const auto halves = makeVolume<DTItensor>(32, 32, 16, [](int, int i, int) {
    return i < 16 ? DTItensor{2, 0, 0, 0, 0, 0} : DTItensor{1, 1, 1, 0, 0, 0};
  });
  writeFile("model", halves);
  ASSERT_EQ(run("tensor-pair-elastic", {"model", "model", "-X", "32", "-i", "0"}).status, 0);
  const struct {
    const char *file;
    int first, second;  // expected values in the two halves
  } cases[] = {{"_1stSelf", 254, 127}, {"_2stSelf", 0, 127}, {"_3stSelf", 0, 127},
               {"_1stMean", 254, 127}, {"_3stMean", 0, 127}, {"_1stVari", 0, 0},
               {"_FA", 208, 0},        {"_Edge", 0, 0},      {"_FAedge", 0, 0}};
  for (const char *prefix : {"MdlImg", "ObjImg"})
    for (const auto &c : cases) {
      const Bytes bytes = readFile<unsigned char>(std::string(prefix) + c.file);
      // Rows 8 and 24 are in the middle of the halves, far from the border between rows 15 and 16,
      // so edges are 0 there.
      EXPECT_NEAR(bytes[(8 * 32 + 8) * 32 + 16], c.first, 1) << c.file;
      EXPECT_NEAR(bytes[(8 * 32 + 24) * 32 + 16], c.second, 1) << c.file;
    }
  const Bytes edge = readFile<unsigned char>("MdlImg_Edge");
  // The border lies between two rows, and the edge may be marked on either of them.
  EXPECT_GT(std::max(edge[(8 * 32 + 15) * 32 + 16], edge[(8 * 32 + 16) * 32 + 16]), 100);

  auto broken = halves;
  // A single bad element in one tensor must be enough to stop the program.
  broken[5].Dxy = NAN;
  writeFile("subject", broken);
  EXPECT_EQ(run("tensor-pair-elastic", {"model", "subject", "-X", "32"}).err,
            "subject: a tensor contains NaN or an infinite number. Set such tensors to 0, and "
            "store 32-bit floats\n");
}

TEST(IntensityPair, DifferencesOfSlicesUseTheWholeIntensityRange) {
  WorkingFolder folder;
  writeFile("model", makeVolume<unsigned char>(32, 32, 1, [](int, int, int) { return 150; }));
  // The lowest and the highest difference occur at 4 pixels each. That is less than 1% of the
  // image, so the intensity range leaves them out. The next ones fill a whole row each and are
  // included.
  writeFile("subject", makeVolume<unsigned char>(32, 32, 1, [](int, int i, int j) {
              // The differences are model minus subject: -100 and 150 at the 4 pixels each, and
              // -20, 0, 120 and 100 in the rows. The range is thus -20 to 120.
              if (j < 4 && (i == 0 || i == 31)) return i == 0 ? 250 : 0;
              return i == 1 ? 170 : i < 16 ? 150 : i == 30 ? 30 : 50;
            }));
  ASSERT_EQ(planar({"-i", "0"}, 32).status, 0);
  // Without iterations nothing moves, so the differences before and after the registration are
  // equal.
  for (const char *file : {"Diff.img.raw", "Diff.before.img.raw"}) {
    const Bytes image = readFile<unsigned char>(file);
    // Column 5 avoids the extreme pixels in columns 0 to 3. A difference d becomes (d + 20) * 255
    // / 140 without its fraction: 0 gives 36, 100 gives 218 and 120 gives 255.
    for (int i = 0; i < 32; i++)
      EXPECT_EQ(image[i * 32 + 5], i == 1 ? 0 : i < 16 ? 36 : i == 30 ? 255 : 218) << file << i;
  }
}

TEST(IntensityPair, ErrorsNameTheirCauseAndNothingIsWritten) {
  const struct {
    const Program &program;
    const char *missing;  // input file to remove before the run, if any
    std::vector<std::string> options;
    const char *message;
  } cases[] = {
      {edges, "model", {}, "./model: No such file or directory\n"},
      {elastic, "subject", {}, "subject: No such file or directory\n"},
      {edges, "", {"-O", "grey"}, "grey: No such file or directory\n"},
      {elastic, fieldFile, {"-F"}, "DeformationField.float.img: No such file or directory\n"},
      {edges,
       "",
       {"-F"},
       "DeformationField.float.img: the file starts with an impossible field size, 0 x 0 x 5. If "
       "it is a bare field file, add its size with warp-header-prepend\n"},
      {planar,
       "",
       {"-F"},
       "DeformationField.float.img: is not the field of a slice of 0 x 0 pixels\n"},
      {planar, "", {"-s", "0"}, "option -s: must be greater than 0, not 0\n"},
      {elastic, "", {"-s", "x"}, "option -s: 'x' is not a valid value\n"},
      {edges,
       "",
       {"-G", "0.03"},
       "option -G: a sigma of 0.03 pixels is too small for edge detection\n"},
  };
  for (const auto &c : cases) {
    WorkingFolder folder;
    c.program.writeInput({});
    // A field file with a size that cannot be right. The programs for volumes read 0 x 0 x 5 from
    // it, and planar reads a width of 0 from the first number. Runs without -F ignore it.
    writeFile(fieldFile, std::vector<int>{0, 5, 0, 0});
    // This must follow the writing of the input, since it may remove one of the files just
    // written.
    std::filesystem::remove(c.missing);
    const Outcome outcome = c.program(c.options);
    EXPECT_EQ(outcome.status, 1);
    EXPECT_EQ(outcome.err, c.message);
    // The message alone is not enough: the program has to notice the error before it writes this
    // file.
    EXPECT_FALSE(exists("MdlImg_FocuedEdges"));
  }
  for (const char *name : {"intensity-pair-edges", "intensity-pair-entropy",
                           "intensity-pair-planar", "tensor-pair-elastic"}) {
    // One file name is too few. The usage goes to the standard output, though the status reports a
    // failure.
    const Outcome usage = run(name, {"model"});
    EXPECT_EQ(usage.status, 1);
    EXPECT_EQ(usage.out.find("USAGE: " + std::string(name)), 0u);
  }
}

TEST(IntensityPair, RunsWithoutMissingSlicesOrSurface) {
  WorkingFolder folder;
  edges.writeInput({});
  // The subject has 10 slices and the model 24. No file called mesh exists either, and neither may
  // stop the run.
  writeFile("subject", waves(48, 10));
  const Outcome outcome = edges({"-i", "0", "-S", "mesh"});
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_NE(outcome.out.find("This is invalidate surface model."), std::string::npos);
  const Bytes subject = readFile<unsigned char>("ObjImg_Tissue");
  EXPECT_NE(std::count(subject.begin(), subject.begin() + 10 * 48 * 48, 0), 10 * 48 * 48);
  // The 24 - 10 = 14 missing slices are filled with 0. The check before makes sure that the slices
  // that do exist were not emptied too.
  EXPECT_EQ(std::count(subject.begin() + 10 * 48 * 48, subject.end(), 0), 14 * 48 * 48);
}
