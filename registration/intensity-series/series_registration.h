// The body of the registrations of grey-level series: one run carries the first frame to all others
// at one sampling rate, and leaves its fields to the next run.
//
// A program is a record that derives from SeriesProgram and states or overrides what it does
// otherwise. It is `final`, so that its matching rules are compiled into the loops.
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

// The state of the run. A frame's field carries the voxels of the first frame to it; that of the
// first frame itself is 0.
struct Series {
  std::vector<Volume<IntensityAttribute>> attributes;
  std::vector<Volume<Fvector3d>> fields;
  std::vector<Ivector3d> FixedVerMdl1st;  // the driving voxels of the first frame
  float ratio_iteration = 0;              // the share of the iterations already begun
  int IniSTEP = 0;                        // the first row and column that a step visits

  int frames() const { return attributes.size(); }
  FieldFrames allFields();
  IntensityFrames allAttributes() const;
};

// How well attributes agree, from 0 to 1.
inline double likenessWithoutGrey(const IntensityAttribute &a, const IntensityAttribute &b) {
  return likeness(a.deviation, b.deviation) * likeness(a.mean, b.mean) *
         likeness(a.contrast, b.contrast) * likeness(a.edge, b.edge);
}
inline float seriesSimilarity(const IntensityAttribute &a, const IntensityAttribute &b) {
  return likenessWithoutGrey(a, b) * likeness(a.grey, b.grey);
}

struct SeriesProgram : RasterSearch<MatchingRules<IntensityAttribute>> {
  RunSettings settings;
  IntensityThresholds MdlThreshold;  // tell which voxels drive

  // In which the programs differ.
  float sliceProportion = 1.5f;  // of the balls that the attributes describe
  bool edgesAcrossSlices = true;
  bool measuredByFirstFrame = false;  // or by all: the attributes that become 255
  const char *sideInLog = "Img_XY", *slicesInLog = "Img_Z";

  bool FullDirectionEdge = false;  // edges are looked for in planes of columns, too

  SeriesProgram();
  virtual OptionLines options();
  virtual void printFieldSettings() const {}
  virtual void printLastSettings() const {}
  virtual void printSelection(int ofFirst, int ofAll) const = 0;
  // The share of voxels that drive at most, given that of edges.
  virtual float mostDriving(float /*edges*/) const { return 1; }

  float threshold(float ratio) const override { return (1 - ratio) * 0.6 + 0.2; }
  bool countsMore(const IntensityAttribute &) const override { return false; }
  bool attracts(const IntensityAttribute &, const IntensityAttribute &, float) const override {
    return false;
  }

  // A step that caps the smoothing makes it no stronger than the displacement.
  virtual bool capsSmoothing(float ratio) const { return ratio > 0.8; }
  bool visitsEverySlice = true;

  // Moves the lattice of visited voxels on.
  void advance(Series &series) const;
  void smoothFields(Series &series) const;
  // What ends a step.
  void smoothAfterStep(Series &series) const;
};

// All of a run but the deformation step, which takes a search radius.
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

// `step` is called with the program, the series and a search radius.
template <class Program, class Step>
void registerSeries(int argc, char **argv, Step step) {
  static_assert(std::is_final_v<Program>, "the loops would call its rules one by one");
  letWaitingThreadsSleep(argv);
  Program program;
  readOptionLines(argc, argv, 1, "<seq*>", program.options());
  SeriesRun(program, [&](Series &series, int resolution) {
    step(program, series, resolution);
  }).run(argv[1]);
}
