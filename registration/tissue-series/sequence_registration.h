// The body of the registrations of segmented sequences: one run matches the frames of a subject to
// those of a model at one sampling rate, and leaves its fields to the next run.
//
// A program is a record that derives from SequenceProgram and overrides what it does otherwise. It
// is `final`, so that its matching rules are compiled into the loops.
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
  std::vector<Volume<unsigned char>> masks;  // of the model; empty without
  float ratio_iteration = 0;                 // the share of the iterations already begun
  int Start_Search_Point = 0;                // the driving voxel that the next step visits first

  Frames<ImgAttribute> all();
  FieldFrames fields();
  AttributeFrames<ImgAttribute> models() const;
};

struct FrameFile {
  std::string path;
  int number;  // in the log
};

// The files for the frames of one role, and what the log calls them.
struct FrameFiles {
  const char *kind, *content;
  std::vector<FrameFile> frames;

  // Before the first frame a program may have looked for its size.
  void printFirst() const;
  void print() const;
};

struct SequenceProgram : RasterSearch<MatchingRules<ImgAttribute>> {
  RunSettings settings;
  std::optional<ShapeCorrection> shape;  // once the input has been read, if the settings ask for it

  SequenceProgram() {
    imageSetting = "image setting";
    settings.t_size = 5;
    settings.OutputTemporayResults = false;
  }
  virtual OptionLines options() = 0;
  virtual void printSettings() const = 0;

  // Where frame t is found, counted from 0.
  int names = 2;  // on the command line: the model's and the subject's
  const char *files = "<model.segmented.image> <obj.segmented.image>";  // in the usage text
  bool subjectHasOwnSlices = true;                                      // or as many as the model
  virtual FrameFile modelFile(const std::string &prefix, int t) const = 0;
  virtual FrameFile subjectFile(const std::string &prefix, int t) const = 0;
  virtual std::vector<Volume<unsigned char>> readMasks(const WorkingGrid &) const { return {}; }
  virtual void readMore(const WorkingGrid &) {}

  // Changes to the tissue boundaries of a frame, and to the description of all.
  virtual void limitEdges(Volume<ImgAttribute> &) const {}
  virtual void completeDescription(const std::vector<Volume<ImgAttribute> *> &,
                                   const Margins &) const {}

  // The share of the previous fields' displacements that is converted to this run's voxels.
  virtual float confidence() const { return settings.ConfidenceOnLastDeformation; }
  virtual void beforeIterations(Sequence &) {}
  virtual int searchRadius(float ratio) const {
    return searchRadiusAt(ratio, settings.search_resolution);
  }
  static constexpr bool bestMatches = false;  // subject voxels pull the best model voxel
  static constexpr bool movesAffinely = true;
  virtual void smoothFields(Sequence &sequence) const = 0;  // also once at the end
  virtual void smoothAfterStep(Sequence &sequence) const {
    smoothFields(sequence);
    if (sequence.ratio_iteration < 0.75) smoothFields(sequence);
  }
  float coarsestSeparateFields = 2;  // the rate up to which each frame's field has a file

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

// The options and the first settings in the log that all sequence programs have.
OptionLines sequenceOptions(RunSettings &settings);
void printSequenceSettings(const RunSettings &settings, int SmoothingTimes, bool folder = true);

int countSlices(const std::string &path, const RunSettings &settings);
// A frame at the run's sampling rate. What a short file lacks is 0.
Volume<unsigned char> readFrame(const std::string &path, const RunSettings &settings,
                                const WorkingGrid &grid, int slices);

// All of a run but the deformation step, which takes a search radius.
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
  // By the files' paths: one file can serve several frames.
  std::map<std::string, Volume<unsigned char>> volumes_;
  std::map<std::string, Volume<ImgAttribute>> described_;
  std::unique_ptr<SequenceFieldFile> previous_;
};

// The all-frames fit, which only the log needs, and one for each frame. A frame in which nothing
// drives stays as it is.
std::vector<DenseMatrix> fitAffineMovements(const Frames<ImgAttribute> &frames,
                                            const std::vector<std::vector<Fvector3d>> &before);

// Corrects the first driving voxels, whatever their frame.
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
  static_assert(std::is_final_v<Program>, "the loops would call its rules one by one");
  letWaitingThreadsSleep(argv);
  puts(name);
  Program program;
  readOptionLines(argc, argv, program.names, program.files, program.options());
  SequenceRun(program, [&](Sequence &sequence, const SearchArea &area, int resolution) {
    AffinDeform3D(sequence, program, area, resolution);
  }).run(argv);
}
