// Registers a subject volume to a model volume. One run works at one subsampling factor and writes
// a field from which the next, finer run can start.
//
// A program derives from PairProgram and overrides the functions in which it differs. It must be
// `final`, so that the compiler can inline its matching rules.
#pragma once

#include <optional>
#include <type_traits>

#include "lib/program/waiting_threads.h"
#include "registration/engine/deformation_step.h"
#include "registration/engine/driving_voxels.h"
#include "registration/engine/iteration_results.h"
#include "registration/engine/run.h"
#include "registration/engine/run_options.h"
#include "registration/engine/scale_estimate.h"
#include "registration/engine/shape_correction.h"

// `Attribute` is the type of a voxel's attributes, `Voxel` the type of a voxel in the input files.
template <class Attribute, class Voxel = unsigned char>
struct PairProgram : MatchingRules<Attribute> {
  using Run = Registration<Attribute>;
  using Input = Volume<Voxel>;

  RunSettings settings;
  std::optional<ShapeCorrection> shape;  // set after reading the input, if the settings ask for it
  // After this fraction of the iterations, the model's driving voxels are selected again before
  // each iteration.
  float focusRatio = 0.5;
  // Name of the fraction that the scale estimate maximises, for the log.
  const char *degreeName = "MaxDegree";
  // How many voxels beyond the volume the scale estimate may move positions.
  int beyondVolume = 1;
  // Names of the input volumes in the log.
  const char *modelName = "model image", *modelRead = "Segmented modle image",
             *subjectRead = "Segmented object image";

  // The input files as named in the usage text, and lines about them and the result.
  std::string files = "<model.segmented.image> <obj.segmented.image>";
  std::string expectedInput;  // appended to the warning about too few driving voxels
  // Adds to both texts what the voxels must contain.
  void describeInput(const std::string &voxels) {
    files += usageNotes(voxels, fieldFile, "the model to the subject (obj)") +
             " Both must have the same number of slices.";
    expectedInput = expectedVolumes(voxels);
  }
  virtual OptionLines options() = 0;
  virtual void printSettings() const = 0;

  // The functions that read the input, in the order in which they are called.
  virtual Input read(const std::string &path) const {
    return ReadImg<Voxel>(path, settings.Img_XY, settings.Img_XY);
  }
  virtual void readWithModel(const std::string & /*modelPath*/, int /*slices*/) {}
  virtual WorkingGrid gridSize(const Input &model) const {
    return gridAtRate(settings, model.slices());
  }
  virtual Input sample(const Input &volume, int side, int slices) const {
    return sampleVolume(volume, settings.XYZres, side, slices);
  }
  // Computes the attributes of all voxels and writes them to files. Called for the model first.
  virtual Volume<Attribute> describe(const Input &voxels, Role role) = 0;
  virtual void selectModel(Run &run) const = 0;
  virtual void selectSubject(Run &run) const = 0;

  virtual Volume<Fvector3d> readField() const { return ReadSizedField(fieldFile); }
  virtual void takeOver(const Volume<Fvector3d> &previous, Volume<Fvector3d> &field) const {
    OpenDeformationField(previous, confidence(), field);
  }
  virtual void writeField(const Run &run) const { WriteDeformationField(fieldFile, run.field); }
  // How much of each displacement in the previous field is rescaled to the new grid, 0 to 1.
  virtual float confidence() const { return settings.ConfidenceOnLastDeformation; }
  // Moves the driving voxels by the previous field if InitialUpdate is set.
  virtual void updateStart(Run &run) const {
    if (!settings.InitialUpdate) {
      puts("No initial update for VerMdl!");
      return;
    }
    fputs("Update VerMdl by the result from the last resolution.", stdout);
    run.updatePositions();
  }

  virtual void beforeIterations(const Run &) {}
  // Called before the model's driving voxels are selected again. ratio_iteration is still that of
  // the previous iteration.
  virtual void relaxSelection(const Run &) {}
  virtual void printSelection() const {}
  virtual int searchRadius(int /*iteration*/, float ratio) const {
    return searchRadiusAt(ratio, settings.search_resolution);
  }
  virtual void beforeStep(Run &) const {}
  virtual void smoothField(Run &run) const = 0;  // also called once after the last iteration
  virtual void smoothAfterStep(Run &run) const { smoothField(run); }
  virtual void correctPositions(Run &run) const {
    if (shape) shape->StatisticalMapping(run.MdlVer.positions);
    printf("statistics information %s!\n\n\n", shape ? "added" : "not added");
  }

  // Called after every step: afterStep before the warped volumes are written, afterResults after
  // that.
  virtual void afterStep(Run &, int /*iteration*/) const {}
  virtual void saveWarped(const Run &run, const Stage &stage) const = 0;
  virtual void afterResults(const Run &, int /*iteration*/) const {}

  int ballRadius(double atFullResolution) const {
    return ballRadiusAt(settings.XYZres, atFullResolution);
  }
};

template <class Program>
class PairRegistration {
  static_assert(std::is_final_v<Program>,
                "a program must be final, so that its rules can be inlined");

 public:
  void run(int argc, char **argv) {
    letWaitingThreadsSleep(argv);
    readOptionLines(argc, argv, 2, program_.files, program_.options());
    program_.printSettings();
    warnIfRepeated(settings_, program_.confidence());
    readInput(modelPath(settings_.statistics.MdlDirtory, argv[1]), argv[2]);
    run_.model = program_.describe(model_, Role::model);
    model_ = {};
    program_.selectModel(run_);
    checkSelected(run_.MdlVer.size(), argv[1]);
    printf("\n\n^^^^ %s input!\n", program_.subjectRead);
    run_.subject = program_.describe(subject_, Role::subject);
    subject_ = {};
    program_.selectSubject(run_);
    checkSelected(run_.ObjVer.size(), argv[2]);
    findStart();
    program_.beforeIterations(run_);
    for (int i = 0; i < settings_.iterations; i++) iterate(i);
    program_.smoothField(run_);
    if (settings_.XYZres >= 1) program_.writeField(run_);
    finishRun(settings_.XYZres);
  }

 private:
  // A run without iterations needs no driving voxels.
  void checkSelected(int drivingVoxels, const char *path) const {
    if (settings_.iterations > 0) warnIfFew(drivingVoxels, path, program_.expectedInput);
  }

  // Reads all input files except the surface, before anything is written. findStart() reads the
  // surface later.
  void readInput(const std::string &modelPath, const char *subjectPath) {
    printf("\n\n%s : %s\n", program_.modelName, modelPath.c_str());
    const auto model = program_.read(modelPath);
    printf("\n\n^^^^ %s input!\n", program_.modelRead);
    program_.readWithModel(modelPath, model.slices());

    const WorkingGrid grid = program_.gridSize(model);
    requireVoxels(grid, settings_, model.slices());
    if (settings_.XYZres < 1)
      warn("option -s: a run with a factor below 1 (here %g) writes no %s", settings_.XYZres,
           fieldFile);
    run_.field = Volume<Fvector3d>(grid.side, grid.side, grid.slices);
    model_ = program_.sample(model, grid.side, grid.slices);
    {
      const auto subject = program_.read(subjectPath);
      warnIfSlicesDiffer(subjectPath, subject.slices(), model.slices());
      subject_ = program_.sample(subject, grid.side, grid.slices);
    }
    if (const std::string &path = settings_.originalObject; !path.empty()) {
      const auto original = ReadImg<unsigned char>(path, settings_.Img_XY, settings_.Img_XY);
      warnIfSlicesDiffer(path, original.slices(), model.slices());
      original_ = sampleVolume(original, settings_.XYZres, grid.side, grid.slices);
    }
    if (settings_.readsPreviousField) {
      previousField_ = program_.readField();
      warnIfTooShort(settings_, program_.confidence(), previousField_.rows(), grid.side);
    }
    if (settings_.StatisticsEmployedOrNot) program_.shape.emplace(settings_.statistics);
  }

  // Reads the surface, and sets the field for the first iteration: zero, a scaling estimated from
  // the volumes, or the field of the previous run.
  void findStart() {
    if (original_.size()) puts("\n\n^^^^  Original object image input!");
    if (!settings_.surface.empty() && settings_.XYZres == 1) {
      puts("\n\n^^^^  Surface model input!");
      surface_ = ReadModelSurfVer(settings_.surface, settings_.statistics.max_nbr);
    }
    if (settings_.EstimateTransformOrNot) {
      EstimatingScalingAndShiftOf3DSurfaceFromImg(run_, program_.degreeName, program_.beyondVolume);
      saveResults(beforeIterations);
    }
    if (settings_.readsPreviousField) {
      program_.takeOver(previousField_, run_.field);
      previousField_ = {};
      saveResults(beforeIterations);
      program_.updateStart(run_);
    }
  }

  void iterate(int i) {
    if (run_.ratio_iteration > program_.focusRatio) {
      puts("focus change!");
      program_.relaxSelection(run_);
      program_.selectModel(run_);
    }
    program_.printSelection();
    run_.ratio_iteration = float(i) / settings_.iterations;
    const int resolution = program_.searchRadius(i, run_.ratio_iteration);
    printf("\n\n\n****************i=%d:   resolution=%d  ratio_iteration=%f************\n", i,
           resolution, run_.ratio_iteration);
    program_.beforeStep(run_);
    AffinDeform3D(run_, program_, resolution);
    program_.afterStep(run_, i);
    saveResults(i, settings_.OutputTemporayResults || i == settings_.iterations - 1);
    program_.afterResults(run_, i);
  }

  void saveResults(int iteration, bool volumes = true) {
    const Stage stage = {int(settings_.XYZres), iteration};
    if (volumes) program_.saveWarped(run_, stage);
    if (volumes && original_.size())
      SaveCurrentWarpingResultOnOriginalObjImg(original_, run_.field, stage);
    if (surface_.count()) SaveDeformedModelSurfVer(surface_, run_.field, stage);
  }

  Program program_;
  RunSettings &settings_ = program_.settings;
  typename Program::Run run_;
  typename Program::Input model_, subject_;
  Volume<unsigned char> original_;
  Volume<Fvector3d> previousField_;
  MeshVertices surface_;
};
