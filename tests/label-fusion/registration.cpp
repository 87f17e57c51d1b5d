#include <cstdlib>
#include <filesystem>
#include <future>
#include <set>

#include "tests/label-fusion/bench.h"

namespace {

// A build of atlas-fusion-bench that calls the stand-ins.
const std::string program = "../tests/fusion-with-stand-ins";

// Creates a target and three atlases, each of which is shifted by a different number of whole
// voxels. The labels stay within the volume.
class Registration : public testing::Test {
 protected:
  Registration() {
    setenv("PATH", (STAND_INS ":" PROGRAM_FOLDER ":" + std::string(getenv("PATH"))).c_str(), 1);
    for (const auto &[z, x, y] : {std::array{0, 0, 0}, {1, -2, 1}, {0, 1, -1}, {-1, 0, 1}}) {
      // The copies z = z and so on are needed because C++17 does not let a lambda capture
      // structured bindings by a default capture.
      bench_.add(volume([&, z = z, x = x, y = y](int k, int i, int j) {
                   return texture(k - z, i - x, j - y);
                 }),
                 volume([&, z = z, x = x, y = y](int k, int i, int j) {
                   return nestedLabels(k - z, i - x, j - y);
                 }));
      atlases_++;
      char header[100];
      snprintf(header, sizeof header, "%d %d %d %d %d %d", rows, columns, slices, x, y, z);
      for (const char *name : {"image", "labels"})
        writeText(name + std::to_string(atlases_) + ".hdr", header);
    }
  }

  // Adds defaults without replacing what the caller has set, since insert skips existing keys. The
  // argument "1" selects the first volume as the target.
  Outcome fuse(Settings settings) {
    settings.insert(
        {{"PBL_Method", "MV"}, {"Demons_Sigma", "2"}, {"Demons_Iterations", "30,20,10"}});
    bench_.writeParameters(settings);
    return run(program, {"p", "report", "1", "result"});
  }

  // Files in the current folder, except the input, the report and the result.
  static std::set<std::string> filesLeft() {
    std::set<std::string> names;
    for (const auto &entry : std::filesystem::directory_iterator("."))
      names.insert(entry.path().filename());
    for (const char *name : {"p", "report", "result"}) names.erase(name);
    for (int i = 1; i <= 4; i++)
      for (const char *name : {"image", "labels"})
        for (const char *ending : {".img", ".hdr"}) names.erase(name + std::to_string(i) + ending);
    return names;
  }

  static std::string folderName() {
    return std::filesystem::current_path().filename().string() + "/";
  }

  Bench bench_;
  // Counts the volumes including the target, and numbers their files from 1.
  int atlases_ = 0;
};

const std::string perfect = "#1 (10) = 1.000000\n#2 (150) = 1.000000\nOverall Ratio is 1.000000\n";
const Settings bothStages = {{"NeedLinearReg", "yes"}, {"NeedDeformableReg", "yes"}};

}  // namespace

TEST_F(Registration, LinearStageAlignsAtlasesWithTheTarget) {
  const Outcome outcome = fuse({{"NeedLinearReg", "yes"}});
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_EQ(readText("report"), perfect);
  // Only the matrices may remain; Temp2 and temp_mat2, which appear in the commands below, must be
  // gone.
  EXPECT_EQ(filesLeft(), (std::set<std::string>{"my_mat1", "my_mat2", "my_mat3"}));
  // Atlases are numbered without the target, so atlas 2 is image3. The labels must reuse the
  // matrix found for the image, with nearest neighbour interpolation, as mixing label numbers
  // would create false labels.
  for (const char *line : {"\nflirt -ref ./image1.hdr -in ./image3.hdr -out Temp2.img -omat "
                           "temp_mat2 -dof 12 -searchrx "
                           "-20 20 -searchry -20 20 -searchrz -20 20 -cost normcorr\n",
                           "\nflirt -ref ./image1.hdr -in ./labels3.hdr -out Temp2.hdr -init "
                           "temp_mat2 -applyxfm -interp "
                           "nearestneighbour\n\n",
                           "\nexternal-affine-convert temp_mat2 my_mat2 -r 1,1,1 -R 1,1,1\n"})
    EXPECT_NE(outcome.out.find(line), std::string::npos) << line << outcome.out;
}

TEST_F(Registration, DeformableStageResamplesTheOriginalAtlases) {
  Settings settings = bothStages;
  settings["SaveRegResult"] = "yes";
  const Outcome outcome = fuse(settings);
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_EQ(readText("report"), perfect);
  std::set<std::string> expected = {"NormalizedSubject.img"};
  for (const char *n : {"1", "2", "3"})
    for (const char *name :
         {"__deform-", "_DeformRegResult_", "_DeformRegResult_Label_", "BestAtals-"})
      expected.insert(std::string(name) + n + ".img");
  EXPECT_EQ(filesLeft(), expected);
  // The labels stay clear of the border, so the whole volume must match. The image has lost the
  // voxels that were shifted out of it, so only its middle is compared.
  EXPECT_EQ(readFile<unsigned char>("_DeformRegResult_Label_2.img"), volume(nestedLabels));
  const Bytes image = readFile<unsigned char>("_DeformRegResult_2.img");
  const Bytes target = volume(texture);
  const int middle = (slices / 2 * rows + rows / 2) * columns + columns / 2;
  EXPECT_EQ(image[middle], target[middle]);
  EXPECT_NE(
      outcome.out.find(
          "\nDemonsRegistration -f ./image1.hdr -m SubjectImage-2.hdr -o __Intensity-2.hdr -O "
          "__deform-2.mha -w SubjectLabelImage-2.hdr -u __Label-2.hdr -s 2.000000 -i 30x20x10 "
          "-e\n"),
      std::string::npos)
      << outcome.out;
}

// An atlas may have the same name as a temporary file or a result of the run. The temporary files
// are in another folder; if a result would overwrite the atlas, the program must refuse to run.
TEST_F(Registration, NeverOverwritesAtlases) {
  for (const std::string name : {"SubjectImage-1", "_DeformRegResult_1"}) {
    std::map<std::string, std::string> before;
    for (const char *ending : {".img", ".hdr"}) {
      before[name + ending] = readText(std::string("image2") + ending);
      writeText(name + ending, before[name + ending]);
    }
    Settings settings = bothStages;
    settings["AtlasFiles"] = "image1.img," + name + ".img,image3.img,image4.img";
    const Outcome outcome = fuse(settings);
    // Only the name with the underscore is that of a result. The flag also serves as the expected
    // exit status: 1 for the refusal, 0 for the normal run.
    const bool isWritten = name[0] == '_';
    EXPECT_EQ(outcome.status, isWritten) << outcome.err;
    EXPECT_EQ(outcome.err.find(name + ".img: this input would be overwritten by the result") !=
                  std::string::npos,
              isWritten);
    EXPECT_TRUE(isWritten || readText("report") == perfect);
    // EXPECT_TRUE keeps the binary contents out of the message if a file has changed.
    for (const auto &[file, text] : before) EXPECT_TRUE(readText(file) == text) << file;
  }
}

// Files of an earlier run exist, but must not be used as results.
TEST_F(Registration, EndsIfAnExternalProgramFailsOrWritesNoResult) {
  // This complete run leaves a report and results behind, which the failing runs below could
  // mistake for their own.
  ASSERT_EQ(fuse(bothStages).status, 0);
  const auto before = filesLeft();
  // A volume has 16 * 14 * 12 = 2688 bytes, so 2687 and 2689 are one too few and one too many.
  // Status 0 imitates a program that claims success but writes nothing.
  const struct {
    const char *step, *message;
  } cases[] = {
      {"flirt 0", "\nthis command did not write Temp"},
      {"flirt 2687", "img: 2687 bytes instead of 16 x 14 x 12 voxels\n"},
      {"flirt 2689", "img: 2689 bytes instead of 16 x 14 x 12 voxels\n"},
      {"flirt-again 0", "\nthis command did not write Temp"},
      {"flirt-again 3", "\nthis command failed: flirt"},
      {"DemonsRegistration 0", "\nthis command did not write __Intensity-"},
      {"field-mha-unpack 0", "\nthis command did not write __deform-"},
      {"affine-rebase-warp 0", "\nthis command did not write my_deform-"},
      {"warp-apply-byte 0", "\nthis command did not write _DeformRegResult_"},
      {"warp-apply-byte-again 0", "\nthis command did not write _DeformRegResult_"},
  };
  for (const auto &c : cases) {
    setenv("STAND_IN_FAILS", c.step, 1);
    const Outcome outcome = fuse(bothStages);
    EXPECT_EQ(outcome.status, 1) << c.step;
    EXPECT_NE(outcome.err.find(c.message), std::string::npos) << c.step << outcome.err;
    EXPECT_EQ(readText("report"), perfect) << c.step;  // from the earlier run
    // A failed run must remove its temporary files but leave the earlier results in place.
    EXPECT_EQ(filesLeft(), before) << c.step;
  }
  // The variable would otherwise stay set for later tests in this process.
  unsetenv("STAND_IN_FAILS");
}

// Labels each atlas of a list in a run of its own: first one after another, then all at the same
// time. The runs take place in a subfolder and use relative paths to the atlases.
TEST_F(Registration, ConcurrentRunsDoNotDisturbEachOther) {
  Settings settings = bothStages;
  settings.insert({{"AtlasPath", "../"}, {"LabelPath", "../../" + folderName()}});
  // Serves to write p; the outcome is ignored, because "../" leads to the atlases only from within
  // runs.
  fuse(settings);
  std::filesystem::create_directory("runs");
  std::filesystem::current_path("runs");
  // Returns the error text if a run fails, so that a mismatch below shows the reason.
  const auto label = [](int id) {
    const std::string n = std::to_string(id);
    const Outcome outcome = run(program, {"../p", "report" + n, n});
    return outcome.status == 0 ? readText("report" + n) : outcome.err;
  };
  std::vector<std::string> alone;
  for (int id = 1; id <= 4; id++) alone.push_back(label(id));
  EXPECT_EQ(alone[0], perfect);
  std::vector<std::future<std::string>> together;
  // std::launch::async is needed: the default policy may delay each run until get is called, and
  // they would no longer overlap.
  for (int id = 1; id <= 4; id++) together.push_back(std::async(std::launch::async, label, id));
  for (int id = 1; id <= 4; id++) EXPECT_EQ(together[id - 1].get(), alone[id - 1]) << id;
  // The current folder belongs to the whole process, so it may only change back after the last
  // get.
  std::filesystem::current_path("..");
}

TEST_F(Registration, DeformableStageRequiresTheTargetsHeader) {
  std::filesystem::remove("image1.hdr");
  const Outcome outcome = fuse(bothStages);
  EXPECT_EQ(outcome.status, 1);
  EXPECT_NE(outcome.err.find("image1.hdr"), std::string::npos) << outcome.err;
  // The missing header must be noticed without leaving matrices or temporary files behind.
  EXPECT_EQ(filesLeft(), (std::set<std::string>{}));
}

TEST_F(Registration, DeformableStageRequiresTheLinearStage) {
  // The linear stage is not switched on implicitly; the message must name the setting that is
  // lacking.
  const Outcome outcome = fuse({{"NeedDeformableReg", "yes"}});
  EXPECT_EQ(outcome.status, 1);
  EXPECT_NE(outcome.err.find("NeedLinearReg"), std::string::npos) << outcome.err;
}
