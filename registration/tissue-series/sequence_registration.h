// Registers the frames of a segmented sequence to those of a model. One run works at one
// subsampling factor and writes fields from which the next, finer run can start.
//
// A program derives from SequenceProgram and overrides the functions in which it differs. It must
// be `final`, so that the compiler can inline its matching rules.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <type_traits>

#include "lib/program/waiting_threads.h"
#include "registration/engine/deformation_step.h"
#include "registration/engine/driving_voxels.h"
#include "registration/engine/earlier_searches.h"
#include "registration/engine/iteration_results.h"
#include "registration/engine/run.h"
#include "registration/engine/run_options.h"
#include "registration/engine/series_smoothing.h"
#include "registration/engine/shape_correction.h"
#include "registration/engine/similarity.h"
#include "registration/engine/tissue_attributes.h"

// The state of the run.
struct Sequence {
  std::vector<Frame<ImgAttribute>> frames;
  std::vector<Volume<unsigned char>> masks;  // one per frame of the model, or none
  float ratio_iteration = 0;                 // 0 in the first iteration, 1 in the last one
  int Start_Search_Point = 0;  // number of the driving voxel that the next step visits first

  Frames<ImgAttribute> all();
  FieldFrames fields();
  AttributeFrames<ImgAttribute> models() const;
};

struct FrameFile {
  std::string path;
  int number;  // the frame's number in the log
};

// The files of one kind for all frames, such as those of the model. `kind` and `content` are their
// names in the log.
struct FrameFiles {
  const char *kind, *content;
  std::vector<FrameFile> frames;

  // Prints an extra line for the first frame, whose size is determined before the frames are read.
  void printFirst() const;
  void print() const;
};

struct SequenceProgram : RasterSearch<MatchingRules<ImgAttribute>> {
  RunSettings settings;
  std::optional<ShapeCorrection> shape;  // set after reading the input, if the settings ask for it

  SequenceProgram() {
    imageSetting = "image setting";
    settings.t_size = 5;
    settings.OutputTemporayResults = false;
  }
  virtual OptionLines options() = 0;
  virtual void printSettings() const = 0;

  std::string expectedInput = expectedVolumes(tissue::expectedLabels);  // for warnIfFew

  int names = 2;  // number of names on the command line
  // The names in the usage text, and lines about the files.
  std::string files = "<model.segmented.image> <obj.segmented.image>";
  bool subjectHasOwnSlices = true;  // false: the subject has as many slices as the model
  // The files of frame t, which is counted from 0.
  virtual FrameFile modelFile(const std::string &prefix, int t) const = 0;
  virtual FrameFile subjectFile(const std::string &prefix, int t) const = 0;
  virtual std::vector<Volume<unsigned char>> readMasks(const WorkingGrid &) const { return {}; }
  virtual void readMore(const WorkingGrid &) {}

  // Programs can override limitEdges to change the tissue boundaries of a frame, and
  // completeDescription to change the attributes of all frames afterwards.
  virtual void limitEdges(Volume<ImgAttribute> &) const {}
  virtual void completeDescription(const std::vector<Volume<ImgAttribute> *> &,
                                   const Margins &) const {}

  // How much of each displacement in the previous fields is rescaled to the new grid, 0 to 1.
  virtual float confidence() const { return settings.ConfidenceOnLastDeformation; }
  virtual void beforeIterations(Sequence &) {}
  virtual int searchRadius(float ratio) const {
    return searchRadiusAt(ratio, settings.search_resolution);
  }
  // Whether a subject voxel pulls the model voxel that matches best, not the nearest one that
  // matches.
  static constexpr bool bestMatches = false;
  static constexpr bool movesAffinely = true;               // whether to pull fields to affine maps
  virtual void smoothFields(Sequence &sequence) const = 0;  // also called after the last iteration
  virtual void smoothAfterStep(Sequence &sequence) const {
    smoothFields(sequence);
    if (sequence.ratio_iteration < 0.75) smoothFields(sequence);
  }
  // The highest subsampling factor for which each frame's field is also written to its own file.
  float coarsestSeparateFields = 2;

  bool attracts(const ImgAttribute &model, const ImgAttribute &subject,
                float threshold) const override {
    return similarity(subject, model) > threshold;
  }
  float agreement(const ImgAttribute &model, const ImgAttribute &subject) const override {
    return similarity(subject, model);
  }
  float addWeight(float sum, bool more) const override { return sum + (more ? 1.2 : 1.0); }
  float weight(float distance, int sigma) const override { return bellCurve(distance, sigma); }
  Fvector3d displacementByForce(const Fvector3d &force, const Fvector3d &, const Fvector3d &,
                                float ratio, int) const override {
    return scaledForce(force, ratio);
  }
  void printSearch(int increment, int shift, int voxels, int) const override {
    printf("incre=%d  max=%d   searched Num=%d\n", increment, shift + 1, voxels);
  }
  void printSurroundings(const Surroundings &) const override {}
};

// The options of all sequence programs, and the settings that they all print first.
OptionLines sequenceOptions(RunSettings &settings);
void printSequenceSettings(const RunSettings &settings, int SmoothingTimes, bool folder = true);

int countSlices(const std::string &path, const RunSettings &settings);
// Reads a frame and subsamples it to the run's grid. Slices missing from the file are filled with
// 0.
Volume<unsigned char> readFrame(const std::string &path, const RunSettings &settings,
                                const WorkingGrid &grid, int slices);

// A whole run, except for the deformation step, which is passed as a function. Its argument
// `resolution` is the width of the search range.
class SequenceRun {
 public:
  using Step = std::function<void(Sequence &, const SearchArea &, int resolution)>;

  SequenceRun(SequenceProgram &program, Step step)
      : program_(program), settings_(program.settings), step_(step) {}
  void run(char **argv);

 private:
  void readInput(char **argv);
  void readFrames(const FrameFiles &files, int slices);
  void describe(const FrameFiles &files, Role role);
  void selectModel();
  void selectSubject();
  void findStart();
  void iterate(int i, const SearchArea &area);
  void saveResults(int iteration);

  SequenceProgram &program_;
  RunSettings &settings_;
  const Step step_;
  Sequence sequence_;
  WorkingGrid grid_;
  FrameFiles model_{"model image", "Segmented modle image", {}},
      subject_{"subject image", "Segmented subject image", {}},
      original_{"Original subject image", "original subject image", {}};
  // The keys are paths, because several frames can share a file.
  std::map<std::string, Volume<unsigned char>> volumes_;
  std::map<std::string, Volume<ImgAttribute>> described_;
  std::unique_ptr<SequenceFieldFile> previous_;
};

// Returns, for each frame, the affine map that best fits the movement of its driving voxels, or the
// identity if the frame has no driving voxels. Also prints the fit for all frames together.
std::vector<DenseMatrix> fitAffineMovements(const Frames<ImgAttribute> &frames,
                                            const std::vector<std::vector<Fvector3d>> &before);

// Corrects the positions of the first driving voxels, counted across all frames, if there is a
// shape model.
void correctPositions(const Frames<ImgAttribute> &frames,
                      const std::optional<ShapeCorrection> &shape);

template <class Program>
void AffinDeform3D(Sequence &sequence, const Program &rules, const SearchArea &area,
                   int resolution) {
  const Frames<ImgAttribute> frames = sequence.all();
  const float ratio = sequence.ratio_iteration;
  std::vector<std::vector<Fvector3d>> before;
  for (Frame<ImgAttribute> *frame : frames) {
    frame->keepField();
    before.push_back(frame->MdlVer.positions);
  }

  const int shift = std::max(1, resolution / 2);
  printf("Shift=%d\n", shift);
  const float threshold = rules.threshold(ratio);
  printf("SMR_THR=%f\n", threshold);
  printf("before ObjVer_Num=%d\n", countVoxels(frames, &Frame<ImgAttribute>::ObjVer));
  if (rules.computesForces(ratio)) {
    if constexpr (Program::bestMatches)
      SearchTheNearestVertexForEachLandmark_March2003(frames, rules, threshold, shift + 1);
    else
      SearchTheNearestVertexForEachLandmark(frames, rules, area, threshold);
  }

  const int increment = std::max(1, shift / 3);
  const Surroundings around = surroundingsOf(2 * shift + 3, rules, frames[0]->field);
  printf("nbr num:%d with rad %d\n", around.side, int(around.offsets.size()));
  rules.printSearch(increment, shift, countVoxels(frames, &Frame<ImgAttribute>::MdlVer),
                    resolution);
  const Candidates candidates = rules.candidates(shift, increment);
  puts("Suggested Weights on t Directions ... ");
  printf("%d:  %f\n", 0, 1.0);
  visitDrivingVoxels(frames,
                     SearchPlan<Program>{rules, around, candidates, threshold, shift, ratio},
                     sequence.Start_Search_Point);

  if constexpr (Program::movesAffinely) {
    for (Frame<ImgAttribute> *frame : frames) frame->updatePositions();
    const std::vector<DenseMatrix> maps = fitAffineMovements(frames, before);
    printf("\n\nGlobalConstraint by matrix %f\n", 0.0);
    const float share = rules.localShare(ratio);
    printf("\nConsistence on All T:  Iteration ratio %f -> LocalRatio=%f\n", ratio, share);
    for (size_t t = 0; t < frames.size(); t++)
      pullTowardsAffineMap(frames[t]->field, frames[t]->startField, maps[t], share);
  } else {
    puts("\n\nGlobal linear constraints not added!\n\n");
  }
  rules.smoothAfterStep(sequence);
  for (Frame<ImgAttribute> *frame : frames) frame->updatePositions();
  correctPositions(frames, rules.shape);
}

template <class Program>
void registerSequence(const char *name, int argc, char **argv) {
  static_assert(std::is_final_v<Program>,
                "a program must be final, so that its rules can be inlined");
  letWaitingThreadsSleep(argv);
  puts(name);
  Program program;
  readOptionLines(argc, argv, program.names, program.files, program.options());
  SequenceRun(program, [&](Sequence &sequence, const SearchArea &area, int resolution) {
    AffinDeform3D(sequence, program, area, resolution);
  }).run(argv);
}
