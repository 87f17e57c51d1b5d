// Registers the frames of a grey-level series to the first one. One run works at one subsampling
// factor and writes fields from which the next, finer run can start.
//
// A program derives from SeriesProgram, changes its settings and overrides the functions in which
// it differs. It must be `final`, so that the compiler can inline its matching rules.
#pragma once

#include <functional>
#include <memory>

#include "lib/program/waiting_threads.h"
#include "registration/engine/driving_voxels.h"
#include "registration/engine/intensity_attributes.h"
#include "registration/engine/iteration_results.h"
#include "registration/engine/matching_rules.h"
#include "registration/engine/run.h"
#include "registration/engine/run_options.h"
#include "registration/engine/series_smoothing.h"

// What the input must contain, for the usage text and a warning.
constexpr char seriesVoxels[] = "the frames must have one byte per voxel";

// The state of the run. The field of a frame maps voxels of the first frame to that frame. The
// first frame's own field is 0.
struct Series {
  std::vector<Volume<IntensityAttribute>> attributes;
  std::vector<Volume<Fvector3d>> fields;
  std::vector<Ivector3d> FixedVerMdl1st;  // the driving voxels of the first frame
  float ratio_iteration = 0;              // fraction of the iterations done
  int IniSTEP = 0;  // first row and column (and slice, if not all are visited) of a step

  int frames() const { return attributes.size(); }
  FieldFrames allFields();
  IntensityFrames allAttributes() const;
};

// How well the attributes other than the intensity agree, from 0 to 1.
inline double likenessWithoutGrey(const IntensityAttribute &a, const IntensityAttribute &b) {
  return likeness(a.deviation, b.deviation) * likeness(a.mean, b.mean) *
         likeness(a.contrast, b.contrast) * likeness(a.edge, b.edge);
}
inline float seriesSimilarity(const IntensityAttribute &a, const IntensityAttribute &b) {
  return likenessWithoutGrey(a, b) * likeness(a.grey, b.grey);
}

struct SeriesProgram : RasterSearch<MatchingRules<IntensityAttribute>> {
  RunSettings settings;
  IntensityThresholds MdlThreshold;  // for selecting the driving voxels

  // Differences between programs.
  float sliceProportion = 1.5f;       // slice spacing / voxel width, for the balls around voxels
  bool edgesAcrossSlices = true;      // detect edges in planes across slices as well
  bool measuredByFirstFrame = false;  // normalise attributes by the first frame only
  const char *sideInLog = "Img_XY", *slicesInLog = "Img_Z";

  bool FullDirectionEdge = false;  // also detect edges in planes of constant column index

  SeriesProgram();
  virtual OptionLines options();
  virtual void printFieldSettings() const {}
  virtual void printLastSettings() const {}
  virtual void printSelection(int ofFirst, int ofAll) const = 0;
  // The limit for the fraction of driving voxels. `edges` is the fraction of edge voxels.
  virtual float mostDriving(float /*edges*/) const { return 1; }

  float threshold(float ratio) const override { return (1 - ratio) * 0.6 + 0.2; }
  bool countsMore(const IntensityAttribute &) const override { return false; }
  bool attracts(const IntensityAttribute &, const IntensityAttribute &, float) const override {
    return false;
  }

  // Whether the smoothing around a moved voxel is limited to the length of its displacement.
  virtual bool capsSmoothing(float ratio) const { return ratio > 0.8; }
  bool visitsEverySlice = true;

  // Shifts the lattice of visited voxels by one voxel, alternating between two positions.
  void advance(Series &series) const;
  void smoothFields(Series &series) const;
  // Does all the smoothing at the end of a step.
  void smoothAfterStep(Series &series) const;
};

// A whole run, except for the deformation step, which is passed as a function. Its argument
// `resolution` is the width of the search range.
class SeriesRun {
 public:
  using Step = std::function<void(Series &, int resolution)>;

  SeriesRun(SeriesProgram &program, Step step)
      : program_(program), settings_(program.settings), step_(step) {}
  void run(const std::string &prefix);

 private:
  void readInput(const std::string &prefix);
  void describe();
  void selectVoxels();
  void relaxSelection(float edges);
  void iterate(int i, float edges);
  void saveWarped(int iteration);

  SeriesProgram &program_;
  RunSettings &settings_;
  const Step step_;
  Series series_;
  std::unique_ptr<SequenceFieldFile> previous_;
  float CurrentRequirePercent_ = 0;
  unsigned char leastEdgeAtStart_ = 0;
};

// Runs a program. `step` is called with the program, the series and the width of the search range.
template <class Program, class Step>
void registerSeries(int argc, char **argv, Step step) {
  static_assert(std::is_final_v<Program>,
                "a program must be final, so that its rules can be inlined");
  letWaitingThreadsSleep(argv);
  Program program;
  const std::string place = program.settings.series.withinSlices ? ", within the same slice" : "";
  readOptionLines(
      argc, argv, 1,
      "<seq*>" + usageNotes(seriesVoxels, frameFields, "the first frame to that frame" + place),
      program.options());
  SeriesRun(program, [&](Series &series, int resolution) {
    step(program, series, resolution);
  }).run(argv[1]);
}
