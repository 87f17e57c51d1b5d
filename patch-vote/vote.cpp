/*
 * Labels the pixels of a box in each requested slice with the votes of atlas slices. Settings
 * arrive through the argument lists and readVoteArguments; runVote then checks them, reads the
 * box, cuts the volumes into slice files if asked to, and passes each slice to a Run. The slice
 * files link the steps: cutSlices creates them under fixed names, and Run reads them back by the
 * same names. For a slice, Run collects the target pixels still open and the voting atlas slices,
 * spreads the pixels over threads with a SliceVote each, and writes one image per map.
 */
#include "patch-vote/vote.h"

#include <omp.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "lib/image/guard.h"
#include "lib/image/image_files.h"
#include "lib/program/fail.h"
#include "lib/program/files.h"
#include "lib/program/progress.h"
#include "lib/program/scratch_folder.h"
#include "lib/program/start_program.h"
#include "lib/program/text_files.h"
#include "lib/volume/volume_files.h"
#include "patch-vote/slice_vote.h"

// The order of the list is the order on the command line. The entries hold addresses of fields, so
// vote must stay in place until readVoteArguments has filled it.
std::vector<Argument> partArguments(VoteSettings &vote) {
  return {{"TestImageName", &vote.target},
          {"AlignedAtalsImagePrefix", &vote.atlasPrefix},
          {"BeginAtlasPrefix", &vote.firstAtlas},
          {"EndAtlasPrefix", &vote.lastAtlas},
          {"NumberofAtlas", &vote.atlasCount},
          {"NumberofDivision", &vote.parts, 1},
          {"DivisionThisThreadMaster", &vote.part, 1},
          {"PatchSize", &vote.patchSide, 1},
          {"SearchVolumeSize", &vote.searchSide, 1},
          {"PreSelectionPara", &vote.threshold},
          {"ConverstionSemaphore", &vote.cutsSlices},
          {"BeginSliceIndex", &vote.firstSlice},
          {"EndSliceIndex", &vote.lastSlice}};
}

std::vector<Argument> scaledPartArguments(VoteSettings &vote, const std::vector<Argument> &more) {
  return joined(joined(partArguments(vote),
                       {{"WeightPara", &vote.weightScale}, {"SearchOffSet", &vote.slicesAside, 0}}),
                more);
}

// comparesChannels must be set before the call, because it decides the number passed with
// NumberofFeatureDim. OutputProbMapName has no field to be stored in.
std::vector<Argument> featureArguments(VoteSettings &vote) {
  return {{"TestImageName", &vote.target},
          {"AlignedAtalsImagePrefix", &vote.atlasPrefix},
          {"TestImageFeaturePrefix", &vote.targetFeatures},
          {"AlignedAtlasFeaturePrefix", &vote.atlasFeatures},
          {"NumberofAtlas", &vote.atlasCount},
          {"NumberofFeatureDim", &vote.channels, vote.comparesChannels ? 1 : INT_MIN},
          {"OutputProbMapName"}};
}

// Names neither target nor atlases, which are in featureArguments. The two PreSelection values are
// the limits for the ratios in SliceVote::compareMoments.
std::vector<Argument> momentArguments(VoteSettings &vote) {
  return {{"PatchSize", &vote.patchSide, 1},          {"SearchVolumeSize", &vote.searchSide, 1},
          {"PreSelectionMean", &vote.threshold},      {"PreSelectionVar", &vote.varianceThreshold},
          {"ConverstionSemaphore", &vote.cutsSlices}, {"BeginSliceIndex", &vote.firstSlice},
          {"EndSliceIndex", &vote.lastSlice}};
}

// Returns the file name for an atlas: '#' is replaced by the number of the atlas.
static std::string numbered(const std::string &prefix, const std::string &name, int atlas) {
  // The name must contain '#'. Prefix P, name A#_x.img and atlas 3 give PA3_x.img. Without the
  // mark, find returns npos and npos + 1 wraps to 0, so the whole name would stand on both sides
  // of the number.
  const size_t mark = name.find('#');
  return prefix + name.substr(0, mark) + std::to_string(atlas) + name.substr(mark + 1);
}

// Returns the arguments that need an explanation, with their meaning.
static std::vector<std::pair<std::string, std::string>> meanings(const VoteSettings &vote) {
  const bool usesMaps = vote.comparesChannels;
  // The distance between patches depends on the brightness of the images. If its scale is fixed and
  // intensities reach 255, normalised patches all get the same weight, and only the best of the raw
  // ones counts.
  const std::string range = vote.fixedScale ? "0 to 5 (as floats)" : "0 to 255";
  // Programs with a fixed scale also search a fixed number of slices.
  const std::string slices = vote.fixedScale ? "; " + std::to_string(2 * vote.slicesAside + 1) +
                                                   " slices of each atlas are searched"
                                             : "";
  // Covers the arguments of several programs; readVoteArguments prints those whose name occurs in
  // the program's own list, so the spelling must be the same in both places.
  return {
      {"TestImageName",
       std::string("volume to label; all images must be in Analyze format") +
           (usesMaps ? "" : ". Rescale it and the atlases to intensities from " + range)},
      {"AlignedAtalsImagePrefix",
       "PREFIX for the atlases " + numbered("PREFIX", vote.atlasImage, 1) +
           " and so on, with their labels, " + numbered("PREFIX", vote.atlasLabels, 1) +
           (vote.without5And7 ? "; atlases 5 and 7 are ignored" : "")},
      {"EndAtlasPrefix",
       "number of the last atlas that votes; BeginAtlasPrefix is that of the first"},
      {"NumberofFeatureDim",
       usesMaps
           ? "number of feature maps, TestImageFeaturePrefix_f1.img and so on, and for atlas "
             "1 AlignedAtlasFeaturePrefix1_f1.img and so on. Rescale them to floats from 0 to 50"
           : "use 0, since feature maps have no effect"},
      {"OutputProbMapName", "no effect; the results are " + vote.maps[0] + "_S1.img and so on"},
      {"NumberofDivision",
       "number of runs that share the work; part 1 of 2 of slice 3 is written to "
       "ProbSlice_S3_T2_Part1.img"},
      {"DivisionThisThreadMaster", "part that this run labels, counted from 1"},
      {"NumberofAtlas", "number of atlases; all must exist, even those that do not vote"},
      {"LabelUpperValue", "highest label that is counted; LabelLowerValue is the lowest"},
      {"PatchSize",
       usesMaps ? "no effect" : "width of the patches that are compared, in pixels (odd)"},
      {"SearchVolumeSize",
       "width of the square that is searched in each atlas slice, in pixels (odd)" + slices},
      {"PreSelectionPara",
       "patches vote if their similarity is above this value, such as 0.95; 1 means equal mean and "
       "variance"},
      {"PreSelectionMean",
       "patches vote if the ratio of their means is between this value, such as 0.9, and its "
       "reciprocal"},
      {"PreSelectionVar", "the same for the ratio of their variances"},
      {"PreSelectionDiff",
       "pixels vote if the sum of squared differences over all feature maps is below this value"},
      {"ConverstionSemaphore",
       "1 cuts all volumes into slices first, 0 uses the slices of an earlier run"},
      {"EndSliceIndex", "last slice to label, counted from 1; BeginSliceIndex is the first"},
      {"WeightPara", "the smaller this value, such as 0.03, the more the best matches count"},
      {"SearchOffSet", "number of neighbouring slices that are searched on each side"},
      {"Direction(X=0,Y=1,Z=2)",
       "axis perpendicular to the slices. Their columns and rows are y and z for 0, x and z for 1"},
      {"SecondLabelUpperValue",
       "the last four arguments are two ranges of labels, whose votes are also written to "
       "ProbSliceFirstLabel_S3_T2_Part1.img and ProbSliceSecondLabel_S3_T2_Part1.img. Labels in "
       "both ranges only count for the first"},
      {"InitialMaskName",
       "pixels that are 0 or 1 in this volume keep this value; only the others are labelled"}};
}

void readVoteArguments(int argc, char **argv, const VoteSettings &vote,
                       const std::vector<Argument> &arguments) {
  printForHelp(
      "The result for each pixel is the fraction of votes for a label, weighted by similarity, or "
      "NaN if no atlas has a similar patch. TestingROI.txt defines the box to label: first column "
      "and row, counted from 0, width and height");
  for (const auto &[name, meaning] : meanings(vote))
    for (const Argument &argument : arguments)
      if (name == argument.name) printForHelp((name + ": " + meaning).c_str());
  readArguments(argc, argv, arguments);
  // argv[0] is the program, so arguments[i] belongs to argv[i + 1], and argv[i] is the argument
  // before it. An upper value must therefore directly follow its lower value in the list.
  // SecondLabelUpperValue matches too, since strstr searches inside the name.
  for (size_t i = 1; i < arguments.size(); i++)
    if (strstr(arguments[i].name, "LabelUpperValue") && atof(argv[i + 1]) < atof(argv[i]))
      warn("%s: %s is below the lower value, %s", arguments[i].name, argv[i + 1], argv[i]);
}

namespace {

const char boxFile[] = "TestingROI.txt";

// Ends the program unless the range is empty (first > last) or lies within 1 ... count. `limit` is
// the reason for the message, such as "scan.img has".
void requireRange(const char *what, int first, int last, const std::string &limit, int count) {
  // 1 to 0 is empty and passes, while 0 to 0 is a range of one number and fails.
  if (first <= last && (first < 1 || last > count))
    fail("%s %d to %d were requested, but %s only 1 to %d", what, first, last, limit.c_str(),
         count);
}

void check(const VoteSettings &vote, int sliceCount) {
  if (vote.parts > 0 && vote.part > vote.parts)
    fail("DivisionThisThreadMaster: there is no part %d of %d", vote.part, vote.parts);
  // A patch reaches patchSide / 2 pixels to each side of its centre, so 4 would give the same
  // reach of 2 as 5.
  if (!vote.comparesChannels && vote.patchSide % 2 == 0)
    fail("PatchSize: %d is not odd", vote.patchSide);
  // The negated comparison also rejects NaN.
  if (!(vote.weightScale > 0)) fail("WeightPara: must be greater than 0, not %g", vote.weightScale);
  requireRange("Atlases", vote.firstAtlas, vote.lastAtlas, "NumberofAtlas allows", vote.atlasCount);
  requireRange("Slices", vote.firstSlice, vote.lastSlice, vote.target + " has", sliceCount);
  // A range that ends with slice 0 is empty on purpose: the run only cuts the slices.
  if (vote.lastSlice != 0) warnIfEmptyRange(vote.firstSlice, vote.lastSlice);
}

struct Box {
  int x, y, width, height;
  // A box that extends beyond the slices is valid. rectal-box-cutter writes such boxes.
  bool touches(const ImageGrid<2> &slice) const {
    // With x = -5 and width 5 the box ends at column -1 and misses the slice; with x = -4 it
    // covers column 0.
    return width > 0 && height > 0 && x < slice.size[0] && y < slice.size[1] &&
           long(x) + width > 0 && long(y) + height > 0;
  }
};

Box readBox() {
  std::istringstream file = openText(boxFile);
  Box box;
  if (!(file >> box.x >> box.y >> box.width >> box.height))
    fail("%s: must contain four integers: x y width height", boxFile);
  return box;
}

// Slices are numbered from 1. Together with channelName, feature map 2 of target slice 3 becomes
// TestFeature_f2_S3.img.
std::string sliceFile(const std::string &prefix, int number) {
  return prefix + "_S" + std::to_string(number) + ".img";
}

std::string channelName(const std::string &prefix, int channel) {
  return prefix + "_f" + std::to_string(channel);
}

// Reads only the header: a vote is often divided among many runs, and none of them needs the whole
// volume.
int lengthAlong(const std::string &image, unsigned axis) {
  const itk::ImageIOBase::Pointer header = readImageHeader(image);
  if (!header) throw std::runtime_error(image + ": cannot be read as an image");
  // An axis that the image lacks has length 1, so a two-dimensional image counts as one slice
  // along axis 2.
  return axis < header->GetNumberOfDimensions() ? int(header->GetDimensions(axis)) : 1;
}

struct Cut {
  std::string volume, slice;
  int index;  // of the slice in the volume, from 0
};

// Lists one cut per volume and slice, for all atlases up to atlasCount, even those that do not
// vote. Without a mask or feature maps, 2 atlases and 10 slices give (1 + 2 * 2) * 10 = 50 cuts.
// Feature maps are included whenever channels is at least 1.
std::vector<Cut> listCuts(const VoteSettings &vote, int sliceCount) {
  std::vector<Cut> cuts;
  const auto cut = [&](const std::string &volume, const std::string &prefix) {
    for (int n = 1; n <= sliceCount; n++) cuts.push_back({volume, sliceFile(prefix, n), n - 1});
  };
  const auto cutFeatures = [&](const std::string &volumes, const std::string &prefix) {
    for (int d = 1; d <= vote.channels; d++)
      cut(channelName(volumes, d) + ".img", channelName(prefix, d));
  };
  cut(vote.target, "TestImageSlice");
  if (vote.masked) cut(vote.mask, "MaskImageSlice");
  cutFeatures(vote.targetFeatures, "TestFeature");
  for (int a = 1; a <= vote.atlasCount; a++) {
    const std::string number = std::to_string(a);
    cut(numbered(vote.atlasPrefix, vote.atlasImage, a), "AtlasImage" + number);
    cut(numbered(vote.atlasPrefix, vote.atlasLabels, a), "AtlasPro" + number);
    cutFeatures(vote.atlasFeatures + number, "AtlasFeature" + number);
  }
  return cuts;
}

// Slice files left over from another patient have the same names, so the program ends unless all
// slices can be cut. New slices are first written to a scratch folder, because other runs may be
// cutting or reading the same files.
void cutSlices(const VoteSettings &vote, int sliceCount) {
  const std::vector<Cut> cuts = listCuts(vote, sliceCount);
  ScratchFolder folder("slices");
  const auto newSlice = [&](const Cut &cut) { return folder.path() + "/" + cut.slice; };
  Progress progress("cutting slices", cuts.size());
  // Shared by the threads, hence the atomic accesses. A parallel loop cannot be left early, so
  // after a failure the remaining cuts are skipped one by one.
  bool failed = false;
#pragma omp parallel for schedule(monotonic : dynamic, 1)
  for (size_t i = 0; i < cuts.size(); i++) {
    bool stops;
#pragma omp atomic read
    stops = failed;
    if (stops) continue;
    std::vector<std::string> words{vote.extractor, cuts[i].volume, newSlice(cuts[i]),
                                   std::to_string(cuts[i].index)};
    // The direction is an extra last word; without it the extractor gets just the volume, the
    // output file and the index from 0.
    if (!vote.direction.empty()) words.push_back(vote.direction);
    if (!CommandSequence().run({words, {newSlice(cuts[i])}})) {
#pragma omp atomic write
      failed = true;
    }
    progress.step();
  }
  if (failed) exit(1);
  for (const Cut &cut : cuts) {
    // Some extractors end with status 0 even if the volume is missing.
    if (!canOpen(newSlice(cut)))
      fail("%s did not create %s from %s", vote.extractor.c_str(), cut.slice.c_str(),
           cut.volume.c_str());
    // Index 0 occurs once per listed volume, so its length is compared with the slice count a
    // single time.
    if (cut.index == 0)
      warnIfSlicesDiffer(cut.volume, lengthAlong(cut.volume, vote.axis), sliceCount);
  }
  // Reached only when every new slice can be opened, so a failed cut hands over nothing.
  folder.handOver();
}

// Flushes each line, because output to a file or pipe would otherwise wait in a buffer during a
// long computation.
void announce(const std::string &line) {
  puts(line.c_str());
  fflush(stdout);
}

// Labels the slices of one run. loadAll and checkMask, where used, come before labelSlice, and
// warnWithoutVotes comes last because it judges what all labelled slices have left in hasContent_
// and hasVotes_. vote_ is a reference, so the settings must outlive the run.
class Run {
 public:
  // The border lets a patch centred on an edge pixel stay inside the stored data: side 5 needs 2
  // extra pixels. Feature maps are compared pixel by pixel and need none.
  Run(const VoteSettings &vote, int sliceCount, const Box &box)
      : vote_(vote),
        sliceCount_(sliceCount),
        box_(box),
        slices_(vote.comparesChannels ? 0 : vote.patchSide / 2) {}

  void loadAll();
  void checkMask();
  void labelSlice(int number);
  void warnWithoutVotes() const;

 private:
  // Loads the images that are compared for a slice: the slice itself, or its feature maps.
  std::vector<const Slice *> load(const std::string &image, const std::string &features,
                                  int number);
  std::vector<const Slice *> loadTarget(int number) {
    return load("TestImageSlice", "TestFeature", number);
  }
  std::vector<const Slice *> loadAtlas(int atlas, int number) {
    const std::string suffix = std::to_string(atlas);
    return load("AtlasImage" + suffix, "AtlasFeature" + suffix, number);
  }
  // Pixels of the box, or of this run's part of it, that lie within the slice.
  std::vector<Span> spansToLabel(const ImageGrid<2> &grid) const;
  std::string mapFile(const std::string &map, int slice) const;
  void lookForVotes(const Slice &target, const std::vector<Span> &spans, const FloatImage<2> &map);

  const VoteSettings &vote_;
  const int sliceCount_;
  const Box box_;
  // Owns the slices of the run. Pointers returned by load stay valid while more slices are added,
  // because a std::map does not move its elements.
  SliceStore slices_;
  // Whether the pixels labelled so far differ in intensity, and whether any patch has voted.
  bool hasContent_ = false, hasVotes_ = false;
};

std::vector<const Slice *> Run::load(const std::string &image, const std::string &features,
                                     int number) {
  if (!vote_.comparesChannels) return {&slices_.load(sliceFile(image, number))};
  std::vector<const Slice *> channels;
  for (int d = 1; d <= vote_.channels; d++)
    channels.push_back(&slices_.load(sliceFile(channelName(features, d), number)));
  return channels;
}

// The returned pointers are ignored: the calls fill slices_, where labelSlice later finds the same
// names. Every slice of every atlas up to atlasCount is requested, even if it does not vote. Masks
// and labels are not loaded here.
void Run::loadAll() {
  const std::string loaded = vote_.comparesChannels ? "Finish Reading in All the Feature Maps From "
                                                    : "Finish Reading in All the Slices From ";
  for (int n = 1; n <= sliceCount_; n++) loadTarget(n);
  announce(loaded + "Testing Image");
  for (int a = 1; a <= vote_.atlasCount; a++)
    for (int n = 1; n <= sliceCount_; n++) loadAtlas(a, n);
  announce(loaded + "Atlas Images");
}

// Users may give a mask of the region to label, which leaves nothing undecided. Runs that only
// label some slices may lack the others.
void Run::checkMask() {
  // Returns without a warning at the first missing slice or undecided pixel. NaN counts as
  // undecided, since it differs from both 0 and 1.
  for (int n = 1; n <= sliceCount_; n++) {
    const std::string file = sliceFile("MaskImageSlice", n);
    if (!canOpen(file)) return;
    for (float value : slices_.load(file).pixels)
      if (value != 0 && value != 1) return;
  }
  warn("%s: all pixels are 0 or 1, so none is labelled; set undecided pixels to 0.5",
       vote_.mask.c_str());
}

std::vector<Span> Run::spansToLabel(const ImageGrid<2> &grid) const {
  // The last part takes the rows left over by the division: height 50 in 3 parts gives bands of
  // 16, 16 and 18 rows. With parts 0 the band is 0 and the whole box remains.
  const long band = vote_.parts ? box_.height / vote_.parts : 0;
  const long first = box_.y + (vote_.part - 1) * band,
             last = vote_.part < vote_.parts ? first + band : long(box_.y) + box_.height;
  // Clips the box to the slice: x = -3 and width 10 leave columns 0 to 6.
  const int from = std::max(0, box_.x),
            to = int(std::min<long>(grid.size[0], long(box_.x) + box_.width));
  std::vector<Span> spans;
  if (from < to)
    for (long y = std::max(0L, first); y < std::min<long>(grid.size[1], last); y++)
      spans.push_back({int(y), from, to});
  return spans;
}

std::string Run::mapFile(const std::string &map, int slice) const {
  // The names of divided runs must match partName in tile-merge-plane, which adds the parts up.
  if (vote_.parts == 0) return sliceFile(map, slice);
  return map + "_S" + std::to_string(slice) + "_T" + std::to_string(vote_.parts) + "_Part" +
         std::to_string(vote_.part) + ".img";
}

// The flags gather over all slices. Looking at the first map suffices, because the maps share the
// weights, so a pixel without votes is NaN in each of them. With no spans the loops do not run and
// spans[0] is not read.
void Run::lookForVotes(const Slice &target, const std::vector<Span> &spans,
                       const FloatImage<2> &map) {
  for (const Span &span : spans)
    for (int x = span.from; x < span.to; x++) {
      hasContent_ |= target.row(span.y)[x] != target.row(spans[0].y)[spans[0].from];
      hasVotes_ |= !std::isnan(map.voxels[size_t(span.y) * map.size[0] + x]);
    }
}

// Patches of constant intensity, such as empty air, never vote, so a part of the box may have no
// votes for a good reason.
void Run::warnWithoutVotes() const {
  if (!hasContent_ || hasVotes_) return;
  warn(
      "%s: no pixel was labelled, because no atlas has a similar patch. Check the atlas numbers "
      "and the PreSelection arguments",
      vote_.target.c_str());
}

// Copies mask values of 0 and 1 to the map, and returns the remaining pixels.
std::vector<Span> decideByMask(const Slice &mask, const std::vector<Span> &spans,
                               FloatImage<2> &map) {
  // Mask values 1, 0.5, 0.5, 0, 0.5 in columns 0 to 4 decide columns 0 and 3 and return the spans
  // 1 to 3 and 4 to 5, whose ends are exclusive. The spans keep the ascending order of rows that
  // SliceVote::ask relies on.
  std::vector<Span> open;
  for (const Span &span : spans)
    for (int x = span.from; x < span.to; x++) {
      const float value = mask.row(span.y)[x];
      if (value == 0 || value == 1)
        map.voxels[size_t(span.y) * map.size[0] + x] = value == 1;
      else if (!open.empty() && open.back().y == span.y && open.back().to == x)
        open.back().to++;
      else
        open.push_back({span.y, x, x + 1});
    }
  return open;
}

void Run::labelSlice(int number) {
  announce("------------------------ SliceNumber " + std::to_string(number) +
           " -----------------------------");
  const Slice *mask = vote_.masked ? &slices_.load(sliceFile("MaskImageSlice", number)) : nullptr;
  const std::vector<const Slice *> target = loadTarget(number);
  // With loadsAhead the maps take the grid of slice 1, otherwise that of the slice itself. The
  // reference outlives the temporary vector because the Slice belongs to slices_.
  const ImageGrid<2> &grid = (vote_.loadsAhead ? loadTarget(1) : target)[0]->grid;
  std::vector<FloatImage<2>> maps(vote_.maps.size(), FloatImage<2>(grid));
  announce("Finishing Initializing Probability Map");

  if (number == vote_.firstSlice && !box_.touches(grid))
    warn("%s: the box lies outside the slices, which have %d x %d pixels", boxFile, grid.size[0],
         grid.size[1]);
  std::vector<Span> spans = spansToLabel(grid);
  // The mask fills the first map alone; decided pixels leave the spans and get no votes.
  if (mask) spans = decideByMask(*mask, spans, maps[0]);
  // The spans are divided among the threads. The votes for each pixel are added in the same order,
  // whatever the number of threads.
  std::vector<std::pair<std::vector<const Slice *>, const Slice *>> voters;
  // The atlas slices are loaded here, before the threads start, so that slices_ does not change
  // while they read. If no pixel is open, no atlas is loaded.
  for (int a = vote_.firstAtlas; a <= vote_.lastAtlas && !spans.empty(); a++) {
    if (vote_.without5And7 && (a == 5 || a == 7)) continue;
    // Neighbours are clipped to the volume: in a volume of 30 slices, slice 1 with slicesAside 2
    // searches slices 1 to 3.
    const int first = std::max(1, number - vote_.slicesAside),
              last = int(std::min<long>(sliceCount_, long(number) + vote_.slicesAside));
    for (int n = first; n <= last; n++) {
      auto atlas = loadAtlas(a, n);
      voters.push_back({atlas, &slices_.load(sliceFile("AtlasPro" + std::to_string(a), n))});
    }
  }
  // There are no more shares than spans, so each share has the row that SliceVote::ask needs;
  // without spans the loop does not run. 10 spans in 4 shares are cut at 0, 2, 5, 7 and 10.
  const int shares = std::min<int>(omp_get_max_threads(), spans.size());
#pragma omp parallel for schedule(static, 1)
  for (int t = 0; t < shares; t++) {
    SliceVote slice(vote_, target,
                    {spans.begin() + spans.size() * t / shares,
                     spans.begin() + spans.size() * (t + 1) / shares});
    for (const auto &[atlas, labels] : voters) slice.ask(atlas, *labels);
    // The shares cover different pixels, so the threads can write to the same maps.
    slice.writeShares(maps);
  }
  lookForVotes(*target[0], spans, maps[0]);
  for (size_t m = 0; m < maps.size(); m++) writeFloatImage(mapFile(vote_.maps[m], number), maps[m]);
}

}  // namespace

// The slice count comes from the header of the target volume, so that file is needed even if the
// slices of an earlier run are used. The checks and the box come before cutSlices, so wrong
// settings end the program before new slices are made.
int runVote(const VoteSettings &vote) {
  guarded({""}, [&] {
    const int sliceCount = lengthAlong(vote.target, vote.axis);
    check(vote, sliceCount);
    const Box box = readBox();
    if (vote.cutsSlices == 1) cutSlices(vote, sliceCount);
    announce(std::to_string(box.x) + " " + std::to_string(box.y) + "\n" +
             std::to_string(box.width) + " " + std::to_string(box.height));

    Run run(vote, sliceCount, box);
    if (vote.loadsAhead) run.loadAll();
    if (vote.masked) run.checkMask();
    if (vote.parts)
      announce("------------------------ Fast Process Part " + std::to_string(vote.part) +
               "---------------------------");
    // An empty range skips this loop, as in a run that only cuts slices.
    for (int i = vote.firstSlice; i <= vote.lastSlice; i++) run.labelSlice(i);
    run.warnWithoutVotes();
  });
  return 0;
}
