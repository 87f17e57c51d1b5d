/*
 * Registers a sequence of model frames to a sequence of subject frames, with one displacement
 * field for each frame. SequenceRun::run() reads the input, describes the voxels by the tissues
 * around them, selects driving voxels, iterates, and finally smooths and writes the fields. The
 * steps share sequence_, and each needs what the ones before it left there. Volumes and attributes
 * are stored by file path, so a file that serves several frames is read and described once. The
 * program object supplies what differs between programs, such as file names, search radius and
 * smoothing.
 */
#include "registration/tissue-series/sequence_registration.h"

// The pointers lead into `frames`, so they hold only until that vector is resized. readInput()
// gives it its final size.
Frames<ImgAttribute> Sequence::all() {
  Frames<ImgAttribute> all;
  for (Frame<ImgAttribute> &frame : frames) all.push_back(&frame);
  return all;
}
FieldFrames Sequence::fields() {
  FieldFrames fields;
  for (Frame<ImgAttribute> &frame : frames) fields.push_back(&frame.field);
  return fields;
}
AttributeFrames<ImgAttribute> Sequence::models() const {
  AttributeFrames<ImgAttribute> models;
  for (const Frame<ImgAttribute> &frame : frames) models.push_back(&frame.model);
  return models;
}

void FrameFiles::printFirst() const {
  printf("\n\n%s : %s\n", kind, frames[0].path.c_str());
}
void FrameFiles::print() const {
  for (const FrameFile &frame : frames) {
    printf("\n\n%s : %s\n", kind, frame.path.c_str());
    printf("\n\n^^^^ t=%d %s input!\n", frame.number, content);
  }
}

OptionLines sequenceOptions(RunSettings &s) {
  // The shared option O is left out because the list below defines its own, which takes a prefix
  // for several volumes.
  return joined({without("O", volumeOptions(s)),
                 {{'O',
                   "PREFIX: also warp the grey-level volumes PREFIX1, PREFIX2 and so on, as "
                   "Warped.OriginalImg.*, numbered by iteration (999 = start)",
                   &s.originalObject},
                  framesOption('T', s),
                  {'Y', "write warped volumes after every iteration, not only at the end",
                   &s.OutputTemporayResults},
                  Option('V', &s.SigmaT_Initial)}});
}

void printSequenceSettings(const RunSettings &s, int SmoothingTimes, bool folder) {
  printBasicSettings(s, folder);
  printf("\n\n SmoothingTimes=%d\n", SmoothingTimes);
  printf(" t_size=%d\n\n", s.t_size);
  printf(" SigmaT_Initial=%f\n\n\n", s.SigmaT_Initial);
  printf(" InitialUpdate=%d\n", s.InitialUpdate);
}

int countSlices(const std::string &path, const RunSettings &settings) {
  const InputFile file(path);
  const int slices = sliceCount(file, settings.Img_XY, settings.Img_XY, 1);
  if (slices == 0) failWithoutSlice(file, settings.Img_XY, settings.Img_XY);
  return slices;
}

Volume<unsigned char> readFrame(const std::string &path, const RunSettings &settings,
                                const WorkingGrid &grid, int slices) {
  // The file is read at its full size and then sampled to the working grid, so that labels,
  // attributes and fields share the same voxel indices.
  return sampleVolume(ReadImg<unsigned char>(path, settings.Img_XY, settings.Img_XY, slices),
                      settings.XYZres, grid.side, grid.slices);
}

std::vector<DenseMatrix> fitAffineMovements(const Frames<ImgAttribute> &frames,
                                            const std::vector<std::vector<Fvector3d>> &before) {
  // The positions of all frames are joined for one overall fit, which is only printed; the maps
  // returned are those of the single frames. before[t] must list the same voxels in the same order
  // as the present positions of frame t, since points are paired by index.
  std::vector<Fvector3d> from, to;
  for (size_t t = 0; t < frames.size(); t++) {
    const std::vector<Fvector3d> &after = frames[t]->MdlVer.positions;
    from.insert(from.end(), before[t].begin(), before[t].end());
    to.insert(to.end(), after.begin(), after.end());
  }
  const DenseMatrix ofAll = affineMovement(from, to);
  puts("\n\nGlobal matrix:");
  Mat_Print(ofAll);

  puts("\n");
  std::vector<DenseMatrix> maps;
  for (size_t t = 0; t < frames.size(); t++) {
    const int n = frames[t]->MdlVer.size();
    printf("t=%d Total-Focused-Point:%d\n", int(t), n);
    if (n > 0) {
      maps.push_back(affineMovement(before[t], frames[t]->MdlVer.positions));
    } else {
      // A frame without driving voxels gets the identity map. Only the diagonal is set, which
      // counts on a new matrix being 0.
      maps.emplace_back(4, 4);
      for (int i = 0; i < 4; i++) maps.back()[i][i] = 1;
    }
    Mat_Print(maps.back());
  }
  return maps;
}

void correctPositions(const Frames<ImgAttribute> &frames,
                      const std::optional<ShapeCorrection> &shape) {
  if (shape) {
    // The shape model corrects the positions of all frames as one list, in place. They are written
    // back in the order in which they were collected: with 3 and 2 driving voxels, entries 0 to 2
    // go to the first frame and 3 to 4 to the second.
    std::vector<Fvector3d> positions;
    for (const Frame<ImgAttribute> *frame : frames)
      positions.insert(positions.end(), frame->MdlVer.positions.begin(),
                       frame->MdlVer.positions.end());
    shape->StatisticalMapping(positions);
    auto position = positions.begin();
    for (Frame<ImgAttribute> *frame : frames)
      for (Fvector3d &p : frame->MdlVer.positions) p = *position++;
  }
  printf("statistics information %s!\n\n\n", shape ? "added" : "not added");
}

void SequenceRun::run(char **argv) {
  program_.printSettings();
  warnIfRepeated(settings_, program_.confidence());
  readInput(argv);
  describe(model_, Role::model);
  selectModel();
  warnIfFew(countVoxels(sequence_.all(), &Frame<ImgAttribute>::MdlVer), argv[1],
            program_.expectedInput);
  if (program_.subjectHasOwnSlices) subject_.printFirst();
  subject_.print();
  describe(subject_, Role::subject);
  // The attributes are kept until both roles are described, because the subject can use the same
  // files as the model. Each frame has its own copy by now.
  described_.clear();
  selectSubject();
  warnIfFew(countVoxels(sequence_.all(), &Frame<ImgAttribute>::ObjVer), argv[program_.names],
            program_.expectedInput);
  SearchArea area = makeSearchArea(settings_.search_resolution);
  printSearchArea(area.MyHood);
  area.sortByDistance();  // because a subject voxel pulls the first match that it finds
  findStart();
  program_.beforeIterations(sequence_);
  for (int i = 0; i < settings_.iterations; i++) iterate(i, area);
  // The warped volumes of the last iteration are already saved, so this final smoothing shows only
  // in the fields written below.
  program_.smoothFields(sequence_);
  writeFields(sequence_.fields(), settings_.XYZres, program_.coarsestSeparateFields);
  finishRun(settings_.XYZres);
}

// Reads all volumes before anything is written. With -F, findStart() reads the previous field
// later.
void SequenceRun::readInput(char **argv) {
  for (int t = 0; t < settings_.t_size; t++) {
    model_.frames.push_back(program_.modelFile(argv[1], t));
    // With names = 1, as in HeartCycle, this is the same argument as the model's prefix.
    subject_.frames.push_back(program_.subjectFile(argv[program_.names], t));
    if (!settings_.originalObject.empty())
      original_.frames.push_back(program_.subjectFile(settings_.originalObject, t));
  }
  if (!settings_.t_sizeGiven) warnIfMoreVolumes(argv[program_.names], settings_.t_size, 'T');
  model_.printFirst();
  const int slices = countSlices(model_.frames[0].path, settings_);
  grid_ = gridAtRate(settings_, slices);
  requireVoxels(grid_, settings_, slices);
  readFrames(model_, slices);
  model_.print();
  sequence_.masks = program_.readMasks(grid_);
  for (const FrameFiles *files : {&subject_, &original_}) {
    if (files->frames.empty()) continue;
    const std::string &first = files->frames[0].path;
    // Without slices of its own, the subject is read with the slice count of the first model
    // frame.
    const int own = program_.subjectHasOwnSlices ? countSlices(first, settings_) : slices;
    warnIfSlicesDiffer(first, own, slices);
    readFrames(*files, own);
  }
  program_.readMore(grid_);
  previous_ = openPreviousFields(settings_);
  if (previous_) warnIfTooShort(settings_, program_.confidence(), previous_->side(), grid_.side);
  if (settings_.StatisticsEmployedOrNot) program_.shape.emplace(settings_.statistics);

  // This has to precede describe() and the selections, which index the frames by t.
  sequence_.frames.resize(settings_.t_size);
  for (Frame<ImgAttribute> &frame : sequence_.frames)
    frame.field = Volume<Fvector3d>(grid_.side, grid_.side, grid_.slices);
}

void SequenceRun::readFrames(const FrameFiles &files, int slices) {
  // A path that has been read before keeps its volume, even if `slices` is different this time.
  for (const FrameFile &file : files.frames)
    if (volumes_.count(file.path) == 0)
      volumes_[file.path] = readFrame(file.path, settings_, grid_, slices);
}

// Computes the attributes of all frames: tissue boundaries, and the mixture of tissues around them.
void SequenceRun::describe(const FrameFiles &files, Role role) {
  puts("\nfinding WM edges and GM+VN edges ...");
  std::vector<Volume<ImgAttribute> *> added;
  for (const FrameFile &file : files.frames) {
    // A new path gets an empty volume here, and its size of 0 shows that it must still be
    // described. If model and subject share a file, the second call finds it complete and only
    // limits its edges again.
    Volume<ImgAttribute> &attributes = described_[file.path];
    if (attributes.size() == 0) {
      attributes = attributesWith(&ImgAttribute::Tiss, volumes_[file.path]);
      markEdges(attributes, BoundaryCode{settings_.smoothing.GMVN_EDGE});
      added.push_back(&attributes);
    }
    program_.limitEdges(attributes);
  }
  const int radius = ballRadiusAt(settings_.XYZres, tissueBallRadius);
  printf("scale=%d\n", radius);
  puts("Compute geometric features for each edge voxel.");
  const VoxelProportions proportions = {1, 1, 1.5};
  const Margins margins = marginsOf(radius, proportions);
  const std::vector<Fvector3d> ball = describingBall(radius, proportions);
  for (Volume<ImgAttribute> *attributes : added) describeTissue(*attributes, ball, margins);

  std::vector<Volume<ImgAttribute> *> frames;
  for (int t = 0; t < settings_.t_size; t++) {
    Frame<ImgAttribute> &frame = sequence_.frames[t];
    // Each frame gets a copy, since several can come from one path and completeDescription() may
    // change their attributes.
    frames.push_back(role == Role::model ? &frame.model : &frame.subject);
    *frames[t] = described_[files.frames[t].path].copy();
  }
  program_.completeDescription(frames, margins);
  for (int t = 0; t < settings_.t_size; t++)
    WriteImgAttribute(filePrefix(role), *frames[t], std::to_string(t));
}

void SequenceRun::selectModel() {
  const float ratio = sequence_.ratio_iteration;
  const SelectionThresholds thresholds = ratio > 0.5 ? relaxedThresholds(ratio) : firstThresholds;
  for (int t = 0; t < settings_.t_size; t++) {
    Frame<ImgAttribute> &frame = sequence_.frames[t];
    // In the last quarter of a run, all boundary voxels inside the masks are selected, six times
    // each.
    const unsigned char *mask =
        sequence_.masks.empty() || ratio < 0.75 ? nullptr : sequence_.masks[t].data();
    // The difference of addresses is the index of the voxel, which also finds it in the mask. This
    // works only if selectDrivingVoxels() passes references into frame.model, not copies. Outside
    // the masks, the thresholds give 0 or 1.
    const auto timesChosen = [&](const ImgAttribute &a) {
      return mask && mask[&a - frame.model.data()] && a.Edge ? 6 : int(thresholds(a));
    };
    frame.MdlVer = selectDrivingVoxels(
        frame.model, timesChosen, "MdlImg_FocuedEdges" + std::to_string(t), &ImgAttribute::Edge);
    // The selection replaces the list of voxels, so positions and forces must be resized to match
    // it, and the positions updated, before the next step uses them.
    frame.MdlVer.positions.resize(frame.MdlVer.size());
    frame.MdlVer.forces.resize(frame.MdlVer.size());
    frame.updatePositions();
  }
  printf("There are %d focused edge points in model image!\n",
         countVoxels(sequence_.all(), &Frame<ImgAttribute>::MdlVer));
}

void SequenceRun::selectSubject() {
  // The subject's thresholds are constant, so this selection is made once, unlike the model's.
  for (int t = 0; t < settings_.t_size; t++)
    sequence_.frames[t].ObjVer = selectDrivingVoxels(sequence_.frames[t].subject, subjectThresholds,
                                                     "ObjImg_FocuedEdges" + std::to_string(t));
  printf("There are %d focued edge points in the object image!\n",
         countVoxels(sequence_.all(), &Frame<ImgAttribute>::ObjVer));
}

// Sets the fields for the first iteration: zero, or the fields of the previous run.
void SequenceRun::findStart() {
  if (!original_.frames.empty()) {
    if (program_.subjectHasOwnSlices) original_.printFirst();
    original_.print();
  }
  if (!previous_) return;
  OpenDeformationField(*previous_, program_.confidence(), sequence_.fields());
  previous_.reset();
  if (settings_.OutputTemporayResults) saveResults(beforeIterations);
  // Without the update, the fields hold the previous result, but the driving voxels keep the
  // positions from selectModel(), when the fields were still 0.
  if (!settings_.InitialUpdate) {
    puts("No initial update on MdlVer!");
    return;
  }
  puts("Updated by results in the last resolution!");
  for (Frame<ImgAttribute> &frame : sequence_.frames) frame.updatePositions();
}

void SequenceRun::iterate(int i, const SearchArea &area) {
  // The ratio is still that of the iteration before, as it is updated below. With 5 iterations it
  // takes the values 0, 0.25, 0.5, 0.75 and 1, so i = 3 still sees 0.5 and keeps its voxels, while
  // i = 4 selects again with 0.75, the first ratio at which masks count.
  if (sequence_.ratio_iteration > 0.5) {
    puts("focus change!");
    selectModel();
  }
  const int last = settings_.iterations - 1;
  // With a single iteration, `last` is 0 and the ratio keeps its initial value instead of being
  // divided by 0.
  if (last > 0) sequence_.ratio_iteration = float(i) / last;
  const int resolution = program_.searchRadius(sequence_.ratio_iteration);
  printf("\n\n\n****************i=%d:   resolution=%d  ratio_iteration=%f************\n", i,
         resolution, sequence_.ratio_iteration);
  step_(sequence_, area, resolution);
  if (settings_.OutputTemporayResults || i == last) saveResults(i);
}

void SequenceRun::saveResults(int iteration) {
  for (int t = 0; t < settings_.t_size; t++) {
    const Volume<Fvector3d> &field = sequence_.frames[t].field;
    const Stage stage = {int(settings_.XYZres), iteration, t};
    // The warping starts from the labels as they were read and sampled, so volumes_ has to be kept
    // until the last iteration.
    SaveCurrentWarpingResultOnSegmentedObj(volumes_[subject_.frames[t].path], field, stage);
    if (!original_.frames.empty())
      SaveCurrentWarpingResultOnOriginalObjImg(volumes_[original_.frames[t].path], field, stage);
  }
}
