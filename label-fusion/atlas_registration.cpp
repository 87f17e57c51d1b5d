#include "label-fusion/atlas_registration.h"

#include <filesystem>
#include <sstream>
#include <stdexcept>

#include "lib/program/start_program.h"
#include "lib/volume/volume_files.h"

namespace fs = std::filesystem;

namespace {

using std::to_string;

std::string headerOf(const std::string &image) {
  return fs::path(image).replace_extension(".hdr");
}

// The words of a command; each % stands for the next of the names, whatever that holds.
std::vector<std::string> command(const std::string &text, const std::vector<std::string> &names) {
  std::istringstream stream(text);
  std::vector<std::string> words;
  auto name = names.begin();
  for (std::string word; stream >> word;) words.push_back(word == "%" ? *name++ : word);
  return words;
}

struct Expected {
  std::string file;
  size_t bytes = 0;  // 0: any number but that
};

// Starts a program that is to leave these files. What an earlier run has left must not pass for its
// results.
void start(const std::vector<std::string> &words, const std::vector<Expected> &results,
           const char *lineEnd = "\n") {
  for (const Expected &result : results) fs::remove(result.file);
  const std::string text = commandText(words);
  printf("%s%s", text.c_str(), lineEnd);
  if (!startProgram(words)) throw std::runtime_error("this command failed: " + text);
  for (const Expected &result : results) {
    const size_t bytes = fs::exists(result.file) ? fs::file_size(result.file) : 0;
    if (bytes == 0 || (result.bytes && bytes != result.bytes))
      throw std::runtime_error("this command left " + to_string(bytes) + " bytes in " +
                               result.file + ", not its result: " + text);
  }
}

void removeFiles(const std::vector<std::string> &files) {
  for (const std::string &file : files) fs::remove(file);
}

// Every file of the working folder whose name begins like this.
void removeAll(const std::string &beginning) {
  std::vector<std::string> files;
  for (const fs::directory_entry &entry : fs::directory_iterator("."))
    if (entry.path().filename().string().rfind(beginning, 0) == 0) files.push_back(entry.path());
  removeFiles(files);
}

// Calls work(atlas, number) for many atlases at a time. To end the program in between would leave
// the programs of the others running.
template <class Work>
void forEach(std::vector<Atlas> &atlases, Work work) {
  std::string failure;
#pragma omp parallel for schedule(dynamic)
  for (size_t i = 0; i < atlases.size(); i++) {
    bool failed;
#pragma omp critical
    failed = !failure.empty();
    if (failed) continue;
    try {
      work(atlases[i], to_string(i + 1));
    } catch (const std::exception &error) {
#pragma omp critical
      if (failure.empty()) failure = error.what();
    }
  }
  if (!failure.empty()) fail("%s", failure.c_str());
}

Bytes readLike(const Bytes &target, const std::string &path) {
  return ReadImg<unsigned char>(path, target.rows(), target.columns(), target.slices());
}

}  // namespace

void registerLinearly(const Atlas &target, std::vector<Atlas> &atlases) {
  const std::string reference = headerOf(target.imageName);
  forEach(atlases, [&](Atlas &atlas, const std::string &n) {
    const std::string image = "Temp" + n + ".img", header = "Temp" + n + ".hdr";
    const std::string matrix = "temp_mat" + n, affine = "my_mat" + n;
    const Expected volume = {image, target.image.size()};
    start(command("flirt -ref % -in % -out % -omat % -dof 12 -searchrx -20 20 -searchry -20 20 "
                  "-searchrz -20 20 -cost normcorr",
                  {reference, headerOf(atlas.imageName), image, matrix}),
          {volume, {matrix}});
    atlas.image = readLike(target.image, image);
    start(command("flirt -ref % -in % -out % -init % -applyxfm -interp nearestneighbour",
                  {reference, headerOf(atlas.labelName), header, matrix}),
          {volume}, "\n\n");
    atlas.labels = readLike(target.image, image);
    start(command("external-affine-convert % % -r 1,1,1 -R 1,1,1", {matrix, affine}), {{affine}});
    removeFiles({image, header, matrix});
  });
}

void registerDeformably(const FusionSettings &s, const Atlas &target,
                        const std::string &programFolder, std::vector<Atlas> &atlases) {
  const std::string reference = headerOf(target.imageName);
  const std::string size =
      to_string(s.Image_X_Size) + "," + to_string(s.Image_Y_Size) + "," + to_string(s.Image_Z_Size);
  const std::vector<int> &counts = s.Demons_Iterations;
  const std::string iterations =
      to_string(counts[0]) + "x" + to_string(counts[1]) + "x" + to_string(counts[2]);

  // Before any program runs: a failure to write ends this one at once.
  for (size_t i = 0; i < atlases.size(); i++) {
    const std::string n = to_string(i + 1);
    WriteImg("SubjectImage-" + n + ".img", atlases[i].image);
    WriteImg("SubjectLabelImage-" + n + ".img", atlases[i].labels);
  }

  forEach(atlases, [&](Atlas &atlas, const std::string &n) {
    const std::string image = "SubjectImage-" + n, labels = "SubjectLabelImage-" + n;
    for (const std::string &name : {image, labels})
      fs::copy_file(reference, name + ".hdr", fs::copy_options::overwrite_existing);
    const std::string warpedImage = "__Intensity-" + n, warpedLabels = "__Label-" + n;
    const std::string demonsField = "__deform-" + n + ".mha", rawField = "__deform-" + n + ".img";
    const size_t voxels = target.image.size();
    start(command("DemonsRegistration -f % -m % -o % -O % -w % -u % -s % -i % -e",
                  {reference, image + ".hdr", warpedImage + ".hdr", demonsField, labels + ".hdr",
                   warpedLabels + ".hdr", to_string(s.Demons_Sigma), iterations}),
          {{warpedImage + ".img", voxels}, {warpedLabels + ".img", voxels}, {demonsField}});
    puts("Demons regsitration done.");
    start(command("field-mha-unpack % %", {demonsField, rawField}), {{rawField}});

    // From the target past the affine alignment to the atlas's own files, which are resampled once.
    const std::string affine = "my_mat" + n, field = "my_deform-" + n + ".img";
    start(command("% % % -v % -s %",
                  {programFolder + "affine-rebase-warp", rawField, field, size, affine}),
          {{field}});
    for (const std::string &name : {warpedImage, warpedLabels, image, labels})
      removeAll(name + ".");
    removeFiles({demonsField});

    const std::string result = "_DeformRegResult_" + n + ".img", warp = "warp-apply-byte";
    start(command("% % % % -v % -u 1,1,1",
                  {programFolder + warp, field, atlas.imageName, result, size}),
          {{result, voxels}});
    atlas.image = readLike(target.image, result);
    start(command("% % % % -v % -u 1,1,1 -I",
                  {programFolder + warp, field, atlas.labelName, result, size}),
          {{result, voxels}});
    atlas.labels = readLike(target.image, result);
    removeFiles({affine, field});
  });

  for (size_t i = 0; s.SaveRegResult && i < atlases.size(); i++) {
    const std::string n = to_string(i + 1);
    WriteImg("_DeformRegResult_" + n + ".img", atlases[i].image);
    WriteImg("_DeformRegResult_Label_" + n + ".img", atlases[i].labels);
  }
}
