#include "label-fusion/atlas_registration.h"

#include <atomic>
#include <filesystem>

#include "lib/program/command_table.h"
#include "lib/program/scratch_folder.h"
#include "lib/program/start_program.h"
#include "lib/volume/volume_files.h"

namespace fs = std::filesystem;

namespace {

using std::to_string;

std::string headerOf(const std::string &image) {
  return fs::path(image).replace_extension(".hdr");
}

struct Failure {};  // thrown after the error has been reported

// Runs the external programs for one atlas. Commands and file names are templates, filled in from
// `values`. The programs run in a scratch folder, so their temporary files cannot overwrite the
// user's files.
class AtlasPrograms {
 public:
  AtlasPrograms(const std::string &folder, const Values &values)
      : folder_(folder), values_(values), fromFolder_(values), commands_(folder) {
    for (const char *image : {"target", "image", "labels"})
      fromFolder_[image] = fs::absolute(values.at(image));
  }

  // Prints the command, with the image names as the user gave them, followed by `lineEnd`. Then
  // runs it.
  void run(const std::string &words, const std::string &makes, const char *lineEnd = "\n") {
    printf("%s%s", commandText(fillWords(words, values_)).c_str(), lineEnd);
    if (!commands_.run({fillWords(words, fromFolder_), fillWords(makes, values_)})) throw Failure();
  }

  std::string path(const std::string &file) const {
    return folder_ + "/" + fillWords(file, values_)[0];
  }
  void remove(const std::string &files) const {
    for (const std::string &file : fillWords(files, values_))
      ::remove((folder_ + "/" + file).c_str());
  }

  // Reads a volume, which must have the size of the target.
  Bytes readLike(const Bytes &target, const std::string &file) const {
    const InputFile result(path(file));
    if (result.length() != (long long)target.size()) {
      warn("%s: %lld bytes instead of %d x %d x %d voxels", result.path().c_str(), result.length(),
           target.rows(), target.columns(), target.slices());
      throw Failure();
    }
    return ReadImg<unsigned char>(result.path(), target.rows(), target.columns(), target.slices());
  }

 private:
  const std::string folder_;
  const Values values_;
  Values fromFolder_;
  CommandSequence commands_;
};

// Calls work(atlas, number) for every atlas, several at a time. Numbers start at 1. After a
// failure, it waits for the external programs of the other atlases before it ends the program:
// otherwise they would keep running.
template <class Work>
void forEach(std::vector<Atlas> &atlases, Work work) {
  std::atomic<bool> failed{false};
#pragma omp parallel for schedule(dynamic)
  for (size_t i = 0; i < atlases.size(); i++) {
    if (failed) continue;
    try {
      work(atlases[i], to_string(i + 1));
    } catch (const Failure &) {
      failed = true;
    }
  }
  if (failed) exit(1);
}

// Aligns the atlases' images and labels with the target. Also writes the affine files my_mat1,
// my_mat2 and so on, which registerDeformably() needs.
void registerLinearly(const Atlas &target, const std::string &folder, std::vector<Atlas> &atlases) {
  forEach(atlases, [&](Atlas &atlas, const std::string &n) {
    AtlasPrograms programs(folder, {{"n", n},
                                    {"target", headerOf(target.imageName)},
                                    {"image", headerOf(atlas.imageName)},
                                    {"labels", headerOf(atlas.labelName)}});
    programs.run(
        "flirt -ref <target> -in <image> -out Temp<n>.img -omat temp_mat<n> -dof 12 "
        "-searchrx -20 20 -searchry -20 20 -searchrz -20 20 -cost normcorr",
        "Temp<n>.img temp_mat<n>");
    atlas.image = programs.readLike(target.image, "Temp<n>.img");
    programs.run(
        "flirt -ref <target> -in <labels> -out Temp<n>.hdr -init temp_mat<n> -applyxfm "
        "-interp nearestneighbour",
        "Temp<n>.img", "\n\n");
    atlas.labels = programs.readLike(target.image, "Temp<n>.img");
    programs.run("external-affine-convert temp_mat<n> my_mat<n> -r 1,1,1 -R 1,1,1", "my_mat<n>");
    programs.remove("Temp<n>.img Temp<n>.hdr temp_mat<n>");
  });
}

// Continues from the results of registerLinearly().
void registerDeformably(const FusionSettings &s, const Atlas &target, const std::string &folder,
                        const std::string &programFolder, std::vector<Atlas> &atlases) {
  const std::string header = headerOf(target.imageName);
  const std::vector<int> &counts = s.Demons_Iterations;
  const Values common = {{"target", header},
                         {"programs", programFolder},
                         {"sigma", to_string(s.Demons_Sigma)},
                         {"iterations", to_string(counts[0]) + "x" + to_string(counts[1]) + "x" +
                                            to_string(counts[2])},
                         {"size", to_string(s.Image_X_Size) + "," + to_string(s.Image_Y_Size) +
                                      "," + to_string(s.Image_Z_Size)}};
  const auto programsFor = [&](const Atlas &atlas, const std::string &n) {
    Values values = {{"n", n}, {"image", atlas.imageName}, {"labels", atlas.labelName}};
    values.insert(common.begin(), common.end());
    return AtlasPrograms(folder, values);
  };

  // Write all files before starting any external program: a write error ends this program at once,
  // and external programs would keep running.
  for (size_t i = 0; i < atlases.size(); i++) {
    const AtlasPrograms programs = programsFor(atlases[i], to_string(i + 1));
    WriteImg(programs.path("SubjectImage-<n>.img"), atlases[i].image);
    WriteImg(programs.path("SubjectLabelImage-<n>.img"), atlases[i].labels);
    for (const char *copy : {"SubjectImage-<n>.hdr", "SubjectLabelImage-<n>.hdr"})
      fs::copy_file(header, programs.path(copy));
  }

  forEach(atlases, [&](Atlas &atlas, const std::string &n) {
    AtlasPrograms programs = programsFor(atlas, n);
    programs.run(
        "DemonsRegistration -f <target> -m SubjectImage-<n>.hdr -o __Intensity-<n>.hdr "
        "-O __deform-<n>.mha -w SubjectLabelImage-<n>.hdr -u __Label-<n>.hdr -s <sigma> "
        "-i <iterations> -e",
        "__Intensity-<n>.img __Label-<n>.img __deform-<n>.mha");
    puts("Demons regsitration done.");
    programs.run("field-mha-unpack __deform-<n>.mha __deform-<n>.img", "__deform-<n>.img");

    // Add the affine alignment to the field, so that the field leads from the target to the atlas's
    // original files. These are then resampled only once.
    programs.run(
        "<programs>affine-rebase-warp __deform-<n>.img my_deform-<n>.img -v <size> -s my_mat<n>",
        "my_deform-<n>.img");
    programs.remove(
        "__deform-<n>.mha __Intensity-<n>.img __Intensity-<n>.hdr __Label-<n>.img __Label-<n>.hdr "
        "SubjectImage-<n>.img SubjectImage-<n>.hdr SubjectLabelImage-<n>.img "
        "SubjectLabelImage-<n>.hdr");

    const std::string result = "_DeformRegResult_<n>.img",
                      warp = "<programs>warp-apply-byte my_deform-<n>.img ";
    programs.run(warp + "<image> " + result + " -v <size> -u 1,1,1", result);
    atlas.image = programs.readLike(target.image, result);
    programs.run(warp + "<labels> " + result + " -v <size> -u 1,1,1 -I", result);
    atlas.labels = programs.readLike(target.image, result);
    programs.remove("my_mat<n> my_deform-<n>.img");
  });
}

}  // namespace

void registerAtlases(const FusionSettings &settings, const Atlas &target,
                     const std::string &programFolder, std::vector<Atlas> &atlases) {
  if (!settings.NeedLinearReg) return;
  if (settings.NeedDeformableReg)
    for (const char *program : {"affine-rebase-warp", "warp-apply-byte"})
      const InputFile found(programFolder + program);
  try {
    ScratchFolder scratch("registration");
    registerLinearly(target, scratch.path(), atlases);
    if (settings.NeedDeformableReg)
      registerDeformably(settings, target, scratch.path(), programFolder, atlases);
    scratch.handOver();
  } catch (const std::runtime_error &error) {
    fail("%s", error.what());
  }
  if (!settings.NeedDeformableReg || !settings.SaveRegResult) return;
  for (size_t i = 0; i < atlases.size(); i++) {
    const std::string n = to_string(i + 1);
    WriteImg("_DeformRegResult_" + n + ".img", atlases[i].image);
    WriteImg("_DeformRegResult_Label_" + n + ".img", atlases[i].labels);
  }
}
