/*
 * Takes a grey-level series at one subsampling factor from its input files to the written fields.
 * SeriesRun::run fixes the order: frames are read and sampled, described by attributes, reduced to
 * driving voxels, given the fields of an earlier run if there are any, passed to step_ once per
 * iteration, and at last smoothed and written. Series carries the attributes, fields and iteration
 * fraction between these stages. The program object holds the settings and the selection
 * thresholds, which describe sets and relaxSelection later changes.
 */
#include "registration/intensity-series/series_registration.h"

#include "lib/volume/plane_edges.h"

// The constructor of a derived program runs after this one and can replace these defaults, as the
// heart program does with 25 iterations.
SeriesProgram::SeriesProgram() {
  settings.t_size = 33;
  settings.Deform_RATE = 0.07f;
  settings.MatchingDegreeOfMdlOnImgEdge = 0.75f;
  settings.iterations = 50;
  settings.series.SmoothingTimes = 0;
  settings.edges.leastStartPercent = 0.05f;
  settings.finerRun = "-F -C 1";
}

// The pointers, here and in allAttributes, refer to elements of the vectors and become invalid
// when a vector grows, so take them only after readInput has added the last frame.
FieldFrames Series::allFields() {
  FieldFrames all;
  for (Volume<Fvector3d> &field : fields) all.push_back(&field);
  return all;
}
IntensityFrames Series::allAttributes() const {
  IntensityFrames all;
  for (const Volume<IntensityAttribute> &frame : attributes) all.push_back(&frame);
  return all;
}

OptionLines SeriesProgram::options() {
  RunSettings &s = settings;
  // describe uses FullDirectionEdge only if edgesAcrossSlices is set. Other programs still accept
  // the option, but list it without a description. The lambda holds `this`, so the options must
  // not outlive the program.
  const Option allPlanes('T', [this] {
    FullDirectionEdge = true;
    printf("FullDirectionEdge=%d", 1);
  });
  // The shared 'a' and 'D' are taken out because both letters are defined anew below.
  return joined(
      {without("aDU", searchOptions(s)),
       edgeOptions(s.edges),
       smoothingOptions(s.series),
       {framesOption('f', s), adaptiveOption('a', s.series),
        edgesAcrossSlices
            ? OptionLine(allPlanes, "also detect edges in planes of constant column index")
            : OptionLine(allPlanes),
        Option('D', &s.statistics.MdlDirtory), Option('b', &s.statistics.Statistical_factor),
        Option('d', &s.StatisticsEmployedOrNot),
        Option('p', &s.series.UsePredictMdlAsSmoothFilter)}});
}

void SeriesProgram::advance(Series &series) const {
  // IniSTEP starts at 0, so the first call gives 1, the second 0, and so on.
  series.IniSTEP = 1 - series.IniSTEP;
  printf("IniSTEP=%d\n", series.IniSTEP);
}

void SeriesProgram::smoothFields(Series &series) const {
  SmoothDeformationField(series.allFields(), series.allAttributes(), series.ratio_iteration,
                         settings.series);
}

void SeriesProgram::smoothAfterStep(Series &series) const {
  smoothFields(series);
  // These passes come on top of the one above: SmoothingTimes = 2 gives three in all.
  for (int i = 0; i < settings.series.SmoothingTimes; i++) smoothFields(series);
}

void SeriesRun::run(const std::string &prefix) {
  const RunSettings &s = settings_;
  printf(
      "\n\n search_resolution=%d\n iter=%d\n Deform_RATE=%f\n Statistical_factor=%f\n "
      "MatchingDegreeOfMdlOnImgEdge=%f\n\n",
      s.search_resolution, s.iterations, s.Deform_RATE, s.statistics.Statistical_factor,
      s.MatchingDegreeOfMdlOnImgEdge);
  printFileSettings(s);
  printf("\n\n SmoothingTimes=%d\n %s=%d\n", s.series.SmoothingTimes, program_.sideInLog, s.Img_XY);
  printf(" ConfidenceOnLastDeformation=%f\n", s.ConfidenceOnLastDeformation);
  program_.printFieldSettings();
  printEdgeSettings(s.edges);
  printf(" t_size=%d\n\n AdaptiveSmoothing=%d\n", s.t_size, s.series.AdaptiveSmoothing);
  printf(" Laplacian_SmoothCoeff_Spatial=%f\n", s.series.Laplacian_SmoothCoeff_Spatial);
  printf(" Laplacian_SmoothCoeff_Temporal=%f\n", s.series.Laplacian_SmoothCoeff_Temporal);
  program_.printLastSettings();

  readInput(prefix);
  describe();
  for (int t = 0; t < series_.frames(); t++)
    WriteImgAttribute(filePrefix(Role::model), series_.attributes[t], std::to_string(t));
  selectVoxels();
  warnIfFew(series_.FixedVerMdl1st.size(), (prefix + "1").c_str(), expectedVolumes(seriesVoxels));
  if (previous_) {
    OpenDeformationField(*previous_, s.ConfidenceOnLastDeformation, series_.allFields());
    // The earlier fields serve only as a starting point, so their object is released before the
    // iterations.
    previous_.reset();
    saveWarped(beforeIterations);
  }
  const float edges = CannyEdgePercentInImg(series_.allAttributes());
  printf("Percent of Canny edge points in Mdl image %f\n", edges);
  CurrentRequirePercent_ = s.edges.StartPercent;
  // Kept because relaxSelection overwrites the threshold but has to scale it from this first
  // value.
  leastEdgeAtStart_ = program_.MdlThreshold.CannyMinimalRequiredEdgeValue;
  for (int i = 0; i < s.iterations; i++) iterate(i, edges);
  // The warped volumes of the last iteration were saved inside iterate, so they show the fields
  // before this last pass.
  program_.smoothFields(series_);
  writeFields(series_.allFields(), s.XYZres, 4);
  finishRun(s.XYZres);
}

// Reads all input files before anything is written.
void SeriesRun::readInput(const std::string &prefix) {
  const int side = settings_.Img_XY;
  const auto nameOf = [&](int t) { return prefix + std::to_string(t); };
  if (!settings_.t_sizeGiven) warnIfMoreVolumes(prefix, settings_.t_size, 'f');
  printf("\n\nmodel image : %s\n", nameOf(1).c_str());
  // The first frame is read ahead of the loop because its slice count determines the working grid.
  // The loop then uses it again for t = 1. File numbers start at 1, frame indices at 0.
  auto frame = ReadImg<unsigned char>(nameOf(1), side, side);
  const int slices = frame.slices();
  const WorkingGrid grid = gridAtRate(settings_, slices, program_.slicesInLog);
  requireVoxels(grid, settings_, slices);
  for (int t = 1; t <= settings_.t_size; t++) {
    const std::string name = nameOf(t);
    printf("\n\nimage : %s\n", name.c_str());
    if (t > 1) frame = ReadImg<unsigned char>(name, side, side);
    // All frames share the grid of the first one, so a frame with fewer slices ends the run.
    if (frame.slices() < slices)
      fail("%s: has %d slices, but the first frame has %d", name.c_str(), frame.slices(), slices);
    warnIfSlicesDiffer(name, frame.slices(), slices);
    printf("\n\n^^^^ t=%d image input!\n", t);
    series_.attributes.push_back(attributesWith(
        &IntensityAttribute::grey, sampleVolume(frame, settings_.XYZres, grid.side, grid.slices)));
    series_.fields.emplace_back(grid.side, grid.side, grid.slices);
  }
  // Opened here, but its fields are loaded in run, once all frames have their own field to receive
  // them.
  previous_ = openPreviousFields(settings_);
  if (previous_)
    warnIfTooShort(settings_, settings_.ConfidenceOnLastDeformation, previous_->side(), grid.side);
}

void SeriesRun::describe() {
  const int radius = ballRadiusAt(settings_.XYZres, 3);
  printf("scale=%d\n", radius);
  puts("Compute geometric features for each edge voxel.");
  const VoxelProportions proportions = {1, 1, program_.sliceProportion};
  const std::vector<Fvector3d> ball = describingBall(radius, proportions);
  const Margins margins = marginsOf(radius, proportions);
  const EdgeSettings &settings = settings_.edges;
  // Edge strengths are counted over all frames together, so that one edge threshold, found after
  // the loop, holds for the whole series.
  ValueCounts strengths = {};
  for (Volume<IntensityAttribute> &frame : series_.attributes) {
    describeGreyValues(frame, ball, margins, Background::leftOut, true);
    const auto grey = byteOf(frame, &IntensityAttribute::grey);
    const auto edges = program_.edgesAcrossSlices
                           ? Cubic_edgeDetectionBythree2DcannyMethod(
                                 grey, settings.CannyGuassianSigma, program_.FullDirectionEdge)
                           : Cubic_edgeDetectionBy2DcannyMethod(grey, settings.CannyGuassianSigma);
    setByte(frame, &IntensityAttribute::edge, edges);
    const ValueCounts ofFrame = countValues(edges);
    for (int v = 0; v < 256; v++) strengths[v] += ofFrame[v];
  }
  IntensityThresholds &thresholds = program_.MdlThreshold;
  thresholds.CannyMinimalRequiredEdgeValue =
      weakestEdgeKept(strengths, settings.PercentOfLowCannyEdge, true);
  // These are pointers, so the threshold search below sees the normalised attributes. One set of
  // greatest values scales every frame, which keeps attributes comparable between frames.
  const IntensityFrames all = series_.allAttributes();
  const IntensityAttribute greatest =
      greatestAttributes(program_.measuredByFirstFrame ? IntensityFrames{all[0]} : all, margins);
  for (Volume<IntensityAttribute> &frame : series_.attributes)
    normaliseAttributes(frame, margins, greatest);
  SearchThresholdForObtainingTopXPercentOfDrivingVoxels(all, thresholds, settings.StartPercent);
  printThresholds("MdlThreshold", thresholds);
}

void SeriesRun::selectVoxels() {
  int all = 0;
  for (int t = 0; t < series_.frames(); t++) {
    auto chosen = selectDrivingVoxels(series_.attributes[t], program_.MdlThreshold,
                                      "MdlImg_FocuedEdges" + std::to_string(t));
    // Counts before the move below empties the list. Later frames contribute only to this total;
    // the matching starts from the voxels of the first frame.
    all += chosen.size();
    if (t == 0) series_.FixedVerMdl1st = std::move(chosen.voxels);
  }
  program_.printSelection(series_.FixedVerMdl1st.size(), all);
}

// In the second half of a run, selects more and more driving voxels.
void SeriesRun::relaxSelection(float edges) {
  puts("focus change!");
  const float ratio = series_.ratio_iteration;
  CurrentRequirePercent_ = drivingShareAt(ratio, settings_.edges, program_.mostDriving(edges));
  // Scales the starting value, not the current one, so repeated calls do not compound: a factor of
  // 0.5 on 40 gives 20 each time, not 20 and then 10.
  program_.MdlThreshold.CannyMinimalRequiredEdgeValue = edgeFloorAt(ratio) * leastEdgeAtStart_;
  SearchThresholdForObtainingTopXPercentOfDrivingVoxels(
      series_.allAttributes(), program_.MdlThreshold, CurrentRequirePercent_);
  selectVoxels();
}

void SeriesRun::iterate(int i, float edges) {
  // ratio_iteration still belongs to the previous iteration here. With 50 iterations, i = 26 sees
  // 25 / 50 = 0.5 and keeps the selection; i = 27 is the first to relax it.
  if (series_.ratio_iteration > 0.5) relaxSelection(edges);
  printSelection(CurrentRequirePercent_, program_.MdlThreshold);
  series_.ratio_iteration = float(i) / settings_.iterations;
  const int resolution = searchRadiusAt(series_.ratio_iteration, settings_.search_resolution);
  printf("\n\n\n****************i=%d:   resolution=%d  ratio_iteration=%f************\n", i,
         resolution, series_.ratio_iteration);
  step_(series_, resolution);
  // The last iteration is saved whatever the setting says.
  if (settings_.OutputTemporayResults || i == settings_.iterations - 1) saveWarped(i);
}

// Each frame is warped by its own field, which brings it onto the voxels of the first frame. The
// iteration and frame numbers in the name keep the results apart.
void SeriesRun::saveWarped(int iteration) {
  for (int t = 0; t < series_.frames(); t++)
    WriteImg(resultName("Res.img.sample", {int(settings_.XYZres), iteration, t}),
             warpVolume(byteOf(series_.attributes[t], &IntensityAttribute::grey), series_.fields[t],
                        true));
}
