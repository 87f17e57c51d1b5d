// Writes a map for each label: the number of segmentations that have this label at each voxel.
// Compiled as two programs. Unlike class-share-plain, class-share-maps also writes a map for voxels
// with none of the labels, and keeps the images' spacing.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "lib/image/float_image.h"
#include "lib/image/guard.h"
#include "lib/program/arguments.h"
#include "lib/program/command_line.h"
#include "lib/program/fail.h"
#include "lib/program/files.h"
#include "lib/program/freed_memory.h"
#include "lib/program/text_files.h"

namespace {

// The value selects the voxels and names the map's file; the name is just printed.
struct SegLabel {
  int value;
  std::string name;
};

struct Arguments {
  std::string imageList, outputFolder;
  std::vector<SegLabel> labels;
};

// Appends the pairs of value and name to `labels`, and stops at the announced number or at the
// first pair that can't be read. If the number itself is unreadable, it becomes 0 and no label is
// taken.
void read_labels(const std::string &path, std::vector<SegLabel> &labels) {
  announceOpenFailure(path, "r", "failed to open the label file:" + path + "\n");
  std::istringstream file = openText(path);
  int count = 0, taken = 0;
  file >> count;
  // The count is tested before reading, so that a surplus pair stays in the stream for the check
  // below.
  for (SegLabel label; taken < count && file >> label.value >> label.name; taken++)
    labels.push_back(label);
  if (taken < count) printf("labels not correctly read, expecting:%d got:%d\n", count, taken);
  SegLabel next;
  // Tries to read one pair more than announced: success means that the number at the top is too
  // small for the list.
  if (taken == 0 || taken < count || file >> next.value >> next.name)
    warn(
        "%s: labels used: %d. The file must contain the number of labels, then the value and name "
        "of each; names must be single words",
        path.c_str(), taken);
}

void print_labels(const std::vector<SegLabel> &labels) {
  for (const SegLabel &label : labels) printf("%s:%d\n", label.name.c_str(), label.value);
}

// Returns what a voxel adds to the map of a label. Values that differ from the label by up to 1 add
// value / label. For label 0, only the value 0 counts.
float shareOf(float voxel, float label) {
  // Keeps label 0 away from the division below.
  if (label == 0) return voxel == 0;
  // For label 10, a voxel of 9 adds 0.9, 10 adds 1 and 11 adds 1.1, while 12 adds nothing.
  return voxel >= label - 1 && voxel <= label + 1 ? voxel / label : 0;
}

// Adds up the images one after the other, so that just one of them is in memory beside the maps.
// The files are written after the last image.
template <int D>
void CountLabels(const Arguments &arguments) {
  const std::vector<std::string> names = ReadFileList(arguments.imageList);
  if (names.empty()) fail("%s: no images", arguments.imageList.c_str());

  ImageGrid<D> grid;  // taken from the last image and used for the maps
  std::vector<FloatImage<D>> maps;
  FloatImage<D> background;
  bool hasLabels = false, hasMixedLabels = false;
  for (const std::string &name : names) {
    // The background is empty until the first image has set its size.
    const bool isFirst = background.voxels.empty();
    const FloatImage<D> image =
        isFirst ? readFloatImage<D>(name) : readFloatImageLike<D>(name, "the previous image", grid);
    if (isFirst) {
      maps.assign(arguments.labels.size(), FloatImage<D>(ImageGrid<D>(image)));
      // Starts at the number of images, and loses whatever a label's map gains. With 5 images, of
      // which 3 have label 10 at a voxel, that map ends at 3 and the background at 2.
      background.voxels.assign(image.voxels.size(), names.size());
    }
    // Copies the grid without the voxels; the next image is read against it.
    grid = image;
    // The voxels are split into parts that stay in the cache while all labels are counted.
    constexpr size_t part = 4096;
#pragma omp parallel for reduction(|| : hasLabels, hasMixedLabels)
    // Threads work on separate ranges of voxels, so the maps and the background need no lock. The
    // two flags are shared, which is why they are reduced.
    for (size_t first = 0; first < image.voxels.size(); first += part)
      for (size_t n = 0; n < maps.size(); n++) {
        const float label = arguments.labels[n].value;
        for (size_t i = first; i < std::min(first + part, image.voxels.size()); i++) {
          const float share = shareOf(image.voxels[i], label);
          maps[n].voxels[i] += share;
          background.voxels[i] -= share;
          hasLabels |= share != 0;
          // A distance of exactly 1 points to a neighbouring whole label. Fractions such as 9.5
          // for label 10 are counted without setting this flag.
          hasMixedLabels |= share != 0 && std::fabs(image.voxels[i] - label) == 1;
        }
      }
  }
  if (!maps.empty() && !hasLabels)
    warn("%s: no image contains any of the labels. Without a label file, these are 10, 150 and 250",
         arguments.imageList.c_str());
  if (hasMixedLabels)
    warn(
        "%s: the maps are wrong, because they include voxels that differ from the label by 1. "
        "Multiply all labels by 2, for example",
        arguments.imageList.c_str());

  // Keeps the size, which has to match the number of voxels, and resets the rest of the grid to
  // its defaults.
  if (IS_PLAIN) {
    ImageGrid<D> plain;
    plain.size = grid.size;
    grid = plain;
  }
  std::string folder = arguments.outputFolder;
  // back() needs a folder name that isn't empty; main has checked this.
  if (folder.back() != '/' && folder.back() != '\\') folder += '/';
  const auto write = [&](const std::string &name, FloatImage<D> &map) {
    // Replaces the map's grid and leaves its voxels as they are.
    static_cast<ImageGrid<D> &>(map) = grid;
    writeFloatImage(folder + name + ".hdr", map);
  };
  for (size_t n = 0; n < maps.size(); n++) {
    char name[32];
    snprintf(name, sizeof name, IS_PLAIN ? "label%03d" : "label_%03d", arguments.labels[n].value);
    write(name, maps[n]);
  }
  if (!IS_PLAIN) write("label_background", background);
}

}  // namespace

int main(int argc, char **argv) {
  if (argc < 4) {
    printForHelp(IS_PLAIN ? "Writes a map for each label: label010.hdr and so on. The maps don't "
                            "keep the images' voxel size, position and orientation"
                          : "Writes a map for each label, label_010.hdr and so on, and "
                            "label_background.hdr for voxels with none of them. The maps keep the "
                            "images' voxel size, but not their position and orientation");
    printForHelp(
        "inputList contains the names of the images, which must have a header: MetaImage, NIfTI or "
        "Analyze. Their labels must differ by more than 1, even those that are not mapped. The "
        "label file contains the number of labels, then the value of each and its name, a single "
        "word; by default, the labels are 10, 150 and 250");
    fprintf(stderr, "Usage: %s imageDimension inputList outputFolder [inputLabelFile]\n", argv[0]);
    return 1;
  }
  warnAboutSurplus(argc, argv, 5);
  Arguments arguments = {argv[2], argv[3], {}};
  if (arguments.outputFolder.empty()) fail("the output folder has no name");
  if (argc > 4) {
    read_labels(argv[4], arguments.labels);
    print_labels(arguments.labels);
  } else {
    arguments.labels = {{10, "VN+CSF"}, {150, "GM"}, {250, "WM"}};
    puts("no label file input, default labels used");
  }
  keepFreedMemory();
  const int imageDimension = atoi(argv[1]);
  // atoi returns 0 for text that isn't a number, so such input ends here too.
  if (imageDimension != 2 && imageDimension != 3) fail("Unsupported dimension: %s", argv[1]);
  // The dimension is a template argument, so the choice at run time has to be made between two
  // instances.
  guarded({}, [&] { imageDimension == 2 ? CountLabels<2>(arguments) : CountLabels<3>(arguments); });
}
