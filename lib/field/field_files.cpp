/*
 * Loads deformation fields from files that may or may not start with a size header, writes them
 * back, and carries them between grids. The readers first compare the leading integers with the
 * file's length to find where the vectors start, then load the volume from there and test a sample
 * of it. Fields of a coarser run are resampled by carryField, padded with copied slices and
 * finally clamped, in that order. Input that cannot be used ends the program through fail, while
 * doubtful input only gives a warning.
 */
#include "lib/field/field_files.h"

#include <algorithm>
#include <cctype>

#include "lib/volume/trilinear.h"

namespace {

// Ends the program unless the file is long enough for a header and a field of this size.
void requireField(const InputFile &file, int side, int slices, long long header) {
  // Read as an integer, the first float of a bare field file is 0, negative or very large.
  if (side < 1 || slices < 1 || side > 1000000)
    fail(
        "%s: the file starts with an impossible field size, %d x %d x %d. If it is a bare field "
        "file, add its size with warp-header-prepend",
        file.path().c_str(), side, side, slices);
  // Dividing step by step gives the number of complete slices without computing side * side *
  // slices, which could overflow with numbers from a wrong header.
  if ((file.length() - header) / (long long)sizeof(Fvector3d) / side / side < slices)
    fail("%s: the file starts with the field size %d x %d x %d, but is too short for it",
         file.path().c_str(), side, side, slices);
}

// Recognises the header of a field file if its numbers agree with the length of the file.
FieldLayout readLayout(InputFile &file) {
  // A file this short cannot hold three integers and a vector, so it counts as bare and nothing is
  // read from it.
  if (file.length() <= sequenceFieldHeader) return {};
  const int side = file.value<int>(), slices = file.value<int>(), frames = file.value<int>();
  // Callers read the header again from the beginning, so the position must be restored.
  file.seek(0);
  const long long vectors = file.length() / (long long)sizeof(Fvector3d);
  // This also bounds side * side * slices by the number of vectors in the file, so the product
  // below cannot overflow.
  if (side < 1 || slices < 1 || (long long)side * side > vectors / slices) return {};
  const long long field = (long long)side * side * slices * sizeof(Fvector3d),
                  inFrames = file.length() - sequenceFieldHeader;
  // The remainder is also 0 if several sized fields are joined. With side 2 and 1 slice, a field
  // takes 48 bytes and its header 8, so lengths of 56 and 112 both match.
  if (file.length() % (sizedFieldHeader + field) == 0) return {sizedFieldHeader, side, slices, 0};
  // In the same example, 3 frames take 12 + 3 * 48 = 156 bytes. The third integer must then be 3.
  if (inFrames % field == 0 && inFrames / field == frames)
    return {sequenceFieldHeader, side, slices, frames};
  return {};
}

// Ends the program if the file contains several frames.
void requireOneFrame(const InputFile &file, const FieldLayout &layout) {
  if (layout.frames > 1)
    fail(
        "%s: this is a sequence field file with %d frames. Give the field of a single frame; "
        "registrations with -s 1 or -s 2 also write these, to NAME.t0, NAME.t1 and so on",
        file.path().c_str(), layout.frames);
}

// Warns if the vectors are far too long for any volume, or not numbers, as happens with 64-bit
// floats. The limit is high because other programs may have enlarged noInverse.
Volume<Fvector3d> checked(const std::string &path, Volume<Fvector3d> field) {
  // The comparison is negated so that NaN, which fails every comparison, also leads to the
  // warning. The mark noInverse, 100000, stays far below the limit.
  for (size_t i = 0; i < field.size(); i += 101)  // a sample is enough
    if (!(std::fabs(field.data()[i].x) <= 1e10)) {
      warn("%s: contains impossible displacements; are its numbers 32-bit floats?", path.c_str());
      break;
    }
  return field;
}

}  // namespace

void refuseText(const InputFile &file, const char *expected) {
  // Binary numbers practically never consist of printable characters with a line ending.
  const std::string start = file.start(1000);
  const bool printable = std::all_of(start.begin(), start.end(),
                                     [](char c) { return (c >= ' ' && c <= '~') || isspace(c); });
  // An empty text would pass the test for printable characters, but has no line ending and is
  // therefore not refused.
  if (printable && start.find('\n') != start.npos)
    fail("%s: this is a text file, not %s", file.path().c_str(), expected);
}

std::vector<Fvector3d> readPointList(const std::string &path) {
  InputFile file(path);
  refuseText(file, "a point list");
  return readItems<Fvector3d>(path);
}

// Points and targets are paired by index. The longer list is not shortened here, so callers must
// loop over the points and not over the targets.
void requireTargets(const std::vector<Fvector3d> &points, const std::string &from,
                    const std::vector<Fvector3d> &targets, const std::string &to) {
  if (targets.size() < points.size())
    fail("%s: %d points, but %s has %d", to.c_str(), int(targets.size()), from.c_str(),
         int(points.size()));
  if (targets.size() > points.size())
    warn("%s: only the first %d of %d points are used, as %s has no more", to.c_str(),
         int(points.size()), int(targets.size()), from.c_str());
}

Volume<Fvector3d> ReadSizedField(const std::string &path) {
  InputFile file(path);
  const FieldLayout layout = readLayout(file);
  requireOneFrame(file, layout);
  const int side = file.value<int>();
  const int slices = file.value<int>();
  // If the layout was not recognised, start is 0 and the two size integers are skipped anyway. A
  // sequence file with a single frame keeps its start of 12 bytes.
  const long long start = std::max(layout.start, sizedFieldHeader);
  requireField(file, side, slices, start);
  return checked(path, ReadImg<Fvector3d>(path, side, side, slices, start));
}

Volume<Fvector3d> ReadFieldOfEitherForm(const std::string &path, int bareSide) {
  Volume<Fvector3d> field = bareSide ? ReadField(path, bareSide) : ReadSizedField(path);
  if (!bareSide) printf("image_size=%d z_size=%d\n", field.rows(), field.slices());
  printf("vector field size: image_size=%d  z_size=%d\n", field.rows(), field.slices());
  puts("Vector fields reading finished!");
  return field;
}

void printSizeWords(const std::string &path) {
  InputFile file(path);
  const int side = file.value<int>(), slices = file.value<int>();
  printf("Last_image_size=%d Last_z_size=%d\n", side, slices);
}

FieldLayout findFirstVector(InputFile &file, int rows, int columns) {
  refuseText(file, "a field file");
  refuseImageFile(file);
  const FieldLayout layout = readLayout(file);
  // A header stores one side for square slices, so both dimensions must equal it. A bare file has
  // nothing to compare and passes.
  if (layout.start > 0 && (layout.side != rows || layout.side != columns))
    fail("%s: the field's slices have %d x %d vectors, not %d x %d", file.path().c_str(),
         layout.side, layout.side, rows, columns);
  file.seek(layout.start);
  return layout;
}

Volume<Fvector3d> ReadField(const std::string &path, int side, int slices, bool header) {
  InputFile file(path);
  const FieldLayout layout = findFirstVector(file, side, side);
  requireOneFrame(file, layout);
  long long start = layout.start;
  // This is reached only if the header did not agree with the file's length. A recognised header
  // is skipped with or without -h.
  if (header && start == 0) {
    if (file.value<int>() != side)
      fail("%s: does not start with its size; leave out -h", path.c_str());
    start = sizedFieldHeader;
  }
  return checked(path, ReadImg<Fvector3d>(path, side, side, slices, start));
}

Volume<Fvector3d> ReadOblongField(const std::string &path, int rows, int columns, int slices) {
  InputFile file(path);
  const FieldLayout layout = findFirstVector(file, rows, columns);
  // With slicesByLength, several frames are allowed, because they are read as one long stack of
  // slices.
  if (slices != slicesByLength) requireOneFrame(file, layout);
  return checked(path, ReadImg<Fvector3d>(path, rows, columns, slices, layout.start));
}

void Open3dDeformationField(const std::string &path, Volume<Fvector3d> &field) {
  InputFile file(path);
  const long long skip = findFirstVector(file, field.rows(), field.columns()).start;
  const int stored = sliceCount(file, field.rows(), field.columns(), sizeof(Fvector3d), skip);
  printf("given: Last_image_size=%d Last_z_size=%d\n", field.rows(), stored);
  // Reading stops at the end of the shorter of the two, so the file can never overrun the field.
  const int slices = std::min(stored, field.slices());
  file.readAll(field.data(), size_t(slices) * field.rows() * field.columns());
}

void WriteDeformationField(const std::string &path, const Volume<Fvector3d> &field) {
  // The number of columns is not stored, so a field must have square slices to be read back
  // correctly.
  WriteImg(path, field, {field.rows(), field.slices()});
}

// The two volumes must be different ones, as the threads read `old` while they write `field`. With
// ratio 0.5 and factor 2, voxel 10 takes the vector at position 5, and a component of 3 becomes 6.
void carryField(const Volume<Fvector3d> &old, float ratio, float factor, Volume<Fvector3d> &field) {
#pragma omp parallel for
  for (int k = 0; k < field.slices(); k++)
    for (int i = 0; i < field.rows(); i++)
      for (int j = 0; j < field.columns(); j++) {
        Fvector3d v;
        if (InterpolatedDisplacement(v, old, i * ratio, j * ratio, k * ratio))
          field[k][i][j] = v * factor;
      }
}

Volume<Fvector3d> fieldOnGrid(const std::string &path, Volume<Fvector3d> field, int side,
                              int slices) {
  if (field.rows() != side || field.slices() != slices) {
    warn(
        "%s: has %d slices of %d x %d vectors, but the volume has %d of %d x %d; voxels without a "
        "vector are not moved",
        path.c_str(), field.slices(), field.rows(), field.rows(), slices, side, side);
    Volume<Fvector3d> carried(side, side, slices);
    carryField(field, 1, 1, carried);
    return carried;
  }
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < side; i++) {
      // Counts how many of the last slice and last row this row lies in. One is enough to clear
      // its final vector, which is also in the last column; with both, the whole row is cleared.
      const int last = (k == slices - 1) + (i == side - 1);
      if (last > 0) field[k][i][side - 1] = {};
      if (last > 1) std::fill_n(field[k][i], side, Fvector3d{});
    }
  return field;
}

namespace {

// The ratio of a coarser run's grid to that of `field`. The sizes of a coarser grid are rounded
// down, so the larger of the two ratios is the more accurate one.
float gridRatio(int side, int slices, const Volume<Fvector3d> &field) {
  // If 101 rows were reduced to 50 and 40 slices to 20, the ratios are 0.495 and 0.5, and 0.5 is
  // used.
  return std::max(float(side) / field.rows(), float(slices) / field.slices());
}

// Fills `field` with the field of a coarser run. Slices beyond the end of the coarser grid are
// copies of the one before them.
void takeOver(const Volume<Fvector3d> &previous, float ratio, float factor,
              Volume<Fvector3d> &field) {
  carryField(previous, ratio, factor, field);
  // Slices must be visited in ascending order, so that a copy can itself be copied to the next
  // slice. With ratio 0.5 and 10 old slices, slice 20 maps to 10 and repeats slice 19.
  for (int k = 1; k < field.slices(); k++)
    if (k * ratio >= previous.slices())
      std::copy_n(field[k - 1][0], size_t(field.rows()) * field.columns(), field[k][0]);
  // This must come last, since enlarged or copied vectors may lead out of the volume.
  clampToVolume(field);
}

}  // namespace

void OpenDeformationField(const Volume<Fvector3d> &previous, float confidence,
                          Volume<Fvector3d> &field) {
  printf("Last_image_size=%d Last_z_size=%d\n", previous.rows(), previous.slices());
  // 1.0 - unscaled is not always `confidence`, as `unscaled` is rounded. Results depend on it.
  const float ratio = gridRatio(previous.rows(), previous.slices(), field),
              unscaled = 1 - confidence;
  // With ratio 0.5, confidence 1 doubles the vectors, 0.5 multiplies them by 1.5, and 0 leaves
  // their length unchanged.
  takeOver(previous, ratio, unscaled + (1.0 - unscaled) * (1 / ratio), field);
}

SequenceFieldFile::SequenceFieldFile(const std::string &path) : file_(path) {
  file_.readAll(words_, 3);
  // Must precede the division below: it ensures that a frame has a size above 0 and that one frame
  // fits into the file.
  requireField(file_, side(), slices(), sizeof words_);
  const long long frame = (long long)sizeof(Fvector3d) * side() * side() * slices();
  if (frames() < 1 || (file_.length() - (long long)sizeof words_) / frame < frames())
    fail("%s: the number of frames in the header, %d, does not match the file's length",
         path.c_str(), frames());
}

// `t` counts from 0 and must be below frames(); it is not checked here. With side 2 and 1 slice,
// frame 2 starts at byte 12 + 2 * 48 = 108.
Volume<Fvector3d> SequenceFieldFile::frame(int t) {
  Volume<Fvector3d> field(side(), side(), slices());
  file_.seek((long long)sizeof words_ + (long long)sizeof(Fvector3d) * field.size() * t);
  file_.readAll(field.data(), field.size());
  return field;
}

void WriteDeformationField_AsAwhole(const std::string &path, const FieldFrames &fields) {
  OutputFile file(path);
  // The order of these integers is the one that SequenceFieldFile expects. The size is taken from
  // the first field, so the list must not be empty.
  for (const int word : {fields[0]->rows(), fields[0]->slices(), int(fields.size())})
    file.value(word);
  for (const Volume<Fvector3d> *field : fields) file.write(field->data(), field->size());
  file.close();
}

void WriteDeformationField_AsSeparate(const std::string &prefix, const FieldFrames &fields) {
  for (size_t t = 0; t < fields.size(); t++) {
    const std::string name = prefix + ".t" + std::to_string(t);
    printf("\n\nsubject image : %s\n", name.c_str());
    WriteDeformationField(name, *fields[t]);
  }
}

void OpenDeformationField(SequenceFieldFile &previous, float confidence,
                          const FieldFrames &fields) {
  printf("Last_image_size=%d Last_z_size=%d\n", previous.side(), previous.slices());
  printf("t_size=%d\n", previous.frames());
  const float ratio = gridRatio(previous.side(), previous.slices(), *fields[0]),
              factor = (1 - confidence) + double(confidence) * (1 / ratio);
  // Only one frame of the coarser run is loaded at a time. Fields beyond its last frame keep their
  // contents.
  for (int t = 0; t < std::min<int>(previous.frames(), fields.size()); t++)
    takeOver(previous.frame(t), ratio, factor, *fields[t]);
}

void clampToVolume(Volume<Fvector3d> &field) {
  // Component x belongs to the row, y to the column and z to the slice. In a volume of 10 rows, a
  // displacement of 5 from row 7 is shortened to 2, ending at row 9.
  for (int k = 0; k < field.slices(); k++)
    for (int i = 0; i < field.rows(); i++)
      for (int j = 0; j < field.columns(); j++)
        clampToVolume(field[k][i][j], {i, j, k}, field.rows(), field.columns(), field.slices());
}
