// The body of a pair registration: one run matches a subject volume to a model volume at one
// sampling rate and leaves its field to the next run.
//
// A program is a record that derives from PairProgram, states what it does otherwise, and adds
//   Attribute                         what a voxel carries
//   usage                             the usage text
//   describe                          computes the attributes from the tissue labels, writes them
//   selectModel, selectSubject        choose the driving voxels
//   smoothField                       smooths the field once more at the end
//   saveWarpedLabels                  writes the warped subject
#pragma once

#include "registration/engine/attribute_bytes.h"
#include "registration/engine/deformation_step.h"
#include "registration/engine/driving_voxels.h"
#include "registration/engine/iteration_results.h"
#include "registration/engine/pair_options.h"
#include "registration/engine/scale_estimate.h"
#include "registration/engine/waiting_threads.h"

struct PairProgram : MatchingRules {
  PairSettings settings;

  // The model's driving voxels are chosen anew once this share of the iterations is done.
  static constexpr float focusRatio = 0.5;
  static constexpr char degreeName[] = "MaxDegree";

  int searchRadius(int iteration, float ratio) const;
  // The radius of the balls that describe a voxel's surroundings, given that at full resolution.
  int ballRadius(double atFullResolution) const {
    return std::max(3, int(1.0 / settings.XYZres * atFullResolution));
  }
  // How much of the previous field's displacements keeps its length in voxels; the rest is scaled
  // to the new grid.
  float unscaledShare() const;

  void readWithModel(const std::string &, int) {}

  template <class Run>
  void updateStart(Run &run) const {
    if (!settings.InitialUpdate) {
      puts("No initial update for VerMdl!");
      return;
    }
    fputs("Update VerMdl by the result from the last resolution.", stdout);
    run.updatePositions();
  }

  template <class Run>
  void correctPositions(Run &run) const {
    if (settings.StatisticsEmployedOrNot)
      StatisticalMapping(run.MdlVer.positions, settings.statistics);
    printf("statistics information %s!\n\n\n",
           settings.StatisticsEmployedOrNot ? "added" : "not added");
  }

  // Called after every step, before and after its results are written.
  template <class Run>
  void afterStep(Run &, int) const {}
  template <class Run>
  void afterResults(Run &, int) const {}
};

// The volume at the sampling rate, on the model's grid: 0 where the volume has no slices.
Volume<unsigned char> sampleVolume(const Volume<unsigned char> &volume, float rate, int side,
                                   int slices);

template <class Program>
class PairRegistration {
  using Attribute = typename Program::Attribute;

 public:
  int run(int argc, char **argv) {
    letWaitingThreadsSleep(argv);
    readCommandLine(argc, argv, 2, Program::usage, program_.options());
    program_.printSettings();
    readInput(settings_.statistics.MdlDirtory + argv[1], argv[2]);
    program_.describe(run_.model, "MdlImg");
    program_.selectModel(run_);
    puts("\n\n^^^^ Segmented object image input!");
    program_.describe(run_.subject, "ObjImg");
    program_.selectSubject(run_);
    findStart();
    for (int i = 0; i < settings_.iterations; i++) iterate(i);
    program_.smoothField(run_);
    if (settings_.XYZres >= 1) WriteDeformationField(fieldFile, run_.field);
    printf("Deformation step on scale %d has been finished!\n", int(settings_.XYZres));
    return 0;
  }

 private:
  static constexpr char fieldFile[] = "DeformationField.float.img";

  // All files are read before the first one is written.
  void readInput(const std::string &modelPath, const char *subjectPath) {
    printf("\n\nmodel image : %s\n", modelPath.c_str());
    const int side = settings_.Img_XY;
    const float rate = settings_.XYZres;
    const auto model = ReadImg<unsigned char>(modelPath, side, side);
    puts("\n\n^^^^ Segmented modle image input!");
    program_.readWithModel(modelPath, model.slices());

    const int image_size = limitToVoxel<int>(side / rate);
    const int z_size = limitToVoxel<int>(model.slices() / rate);
    printf("Im_XY=%d\n Img_Z=%d\n", side, model.slices());
    printf("image_size=%d\n z_size=%d\n", image_size, z_size);
    if (image_size < 1 || z_size < 1)
      fail("option -s: a sampling rate of %g leaves nothing of %d x %d x %d voxels", rate, side,
           side, model.slices());
    run_.field = Volume<Fvector3d>(image_size, image_size, z_size);
    run_.model = withLabels(sampleVolume(model, rate, image_size, z_size));

    auto readAndSample = [&](const std::string &path) {
      return sampleVolume(ReadImg<unsigned char>(path, side, side), rate, image_size, z_size);
    };
    subjectLabels_ = readAndSample(subjectPath);
    run_.subject = withLabels(subjectLabels_);
    if (!settings_.originalObject.empty()) original_ = readAndSample(settings_.originalObject);
    if (settings_.readsPreviousField) previousField_ = ReadSizedField(fieldFile);
    // Every iteration reads the mesh. If it is missing, the first need not be waited for.
    if (settings_.StatisticsEmployedOrNot) InputFile(settings_.statistics.meshPath());
  }

  static Volume<Attribute> withLabels(const Volume<unsigned char> &labels) {
    auto attributes = Volume<Attribute>::like(labels);
    setByte(attributes, &Attribute::Tiss, labels);
    return attributes;
  }

  // The field before the first iteration: estimated, or taken over from the run before.
  void findStart() {
    if (original_.size()) puts("\n\n^^^^  Original object image input!");
    if (!settings_.surface.empty() && settings_.XYZres == 1) {
      puts("\n\n^^^^  Surface model input!");
      surface_.max_nbr = settings_.statistics.max_nbr;
      hasSurface_ = ReadModelSurfVer(settings_.surface, surface_);
    }
    if (settings_.EstimateTransformOrNot) {
      EstimatingScalingAndShiftOf3DSurfaceFromImg(run_, Program::degreeName);
      saveWarpedSubject(beforeIterations);
      saveSurface(beforeIterations);
    }
    if (settings_.readsPreviousField) {
      OpenDeformationField(previousField_, program_.unscaledShare(), run_.field);
      previousField_ = {};
      saveWarpedSubject(beforeIterations);
      saveSurface(beforeIterations);
      program_.updateStart(run_);
    }
  }

  void iterate(int i) {
    if (run_.ratio_iteration > Program::focusRatio) {
      puts("focus change!");
      program_.selectModel(run_);
    }
    run_.ratio_iteration = float(i) / settings_.iterations;
    const int resolution = program_.searchRadius(i, run_.ratio_iteration);
    printf("\n\n\n****************i=%d:   resolution=%d  ratio_iteration=%f************\n", i,
           resolution, run_.ratio_iteration);
    AffinDeform3D(run_, program_, resolution);
    program_.afterStep(run_, i);
    if (settings_.OutputTemporayResults || i == settings_.iterations - 1) saveWarpedSubject(i);
    saveSurface(i);
    program_.afterResults(run_, i);
  }

  Stage stage(int iteration) const { return {int(settings_.XYZres), iteration}; }

  void saveWarpedSubject(int iteration) {
    program_.saveWarpedLabels(subjectLabels_, run_.field, stage(iteration));
    if (original_.size())
      SaveCurrentWarpingResultOnOriginalObjImg(original_, run_.field, stage(iteration));
  }

  void saveSurface(int iteration) {
    if (hasSurface_) SaveDeformedModelSurfVer(surface_, run_.field, stage(iteration));
  }

  Program program_;
  PairSettings &settings_ = program_.settings;
  Registration<Attribute> run_;
  Volume<unsigned char> subjectLabels_, original_;
  Volume<Fvector3d> previousField_;
  ModelSurface surface_;
  bool hasSurface_ = false;
};
