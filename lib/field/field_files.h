// Reads and writes deformation fields, and transfers them to other grids.
//
// A bare field file is a raw volume of Fvector3d, as written by WriteImg. A sized field file starts
// with two integers, the width and the number of its slices. A sequence field file has a third
// integer, the number of frames.
#pragma once

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "lib/volume/volume_files.h"

// Displacement that warp-inverter gives to voxels without an inverse: the field moves nothing to
// them.
constexpr Fvector3d noInverse = {100000, 100000, 100000};

// Whether this is the vector of a voxel without an inverse. Other programs may have changed the
// mark, for example by rotating the field, so any component above 500 voxels counts as one.
inline bool lacksInverse(const Fvector3d &v) {
  return std::max({std::fabs(v.x), std::fabs(v.y), std::fabs(v.z)}) > 500;
}

constexpr long long sizedFieldHeader = 2 * sizeof(int), sequenceFieldHeader = 3 * sizeof(int);

// Ends the program if this is a text file. `expected`, for the message, names the right kind of
// file, such as "a point list".
void refuseText(const InputFile &file, const char *expected);

// For the usage texts of programs that read point lists.
inline const std::string pointListFormat =
    "\n\tPoint lists contain row, column and slice of each point, as 32-bit floats.";

// The meaning of the option -h of programs that otherwise read fields without a size.
inline const std::string startsWithSize =
    "the field file starts with its size, like those of registrations";

// Reads a point list: the position of each point (row, column, slice) as three floats. Ends the
// program if this is a text file.
std::vector<Fvector3d> readPointList(const std::string &path);

// Checks that each point has a target, the one with the same number in the list `to`. Ends the
// program if there are too few targets, and warns if there are too many: then a point is probably
// missing in the list `from`.
void requireTargets(const std::vector<Fvector3d> &points, const std::string &from,
                    const std::vector<Fvector3d> &targets, const std::string &to);

// Ends the program if a size in the header is below 1, or too large for the length of the file, or
// if this is a sequence field file with several frames.
Volume<Fvector3d> ReadSizedField(const std::string &path);

// Reads a sized field file if `bareSide` is 0, otherwise a bare one with slices of this width and
// height. Prints the size.
Volume<Fvector3d> ReadFieldOfEitherForm(const std::string &path, int bareSide);

// How the fields are stored in a file.
struct FieldLayout {
  long long start = 0;       // position of the first vector, in bytes
  int side = 0, slices = 0;  // size of each field; 0 in a bare field file
  int frames = 0;            // 0 unless this is a sequence field file
};

// Moves to the first vector of a field file. Where a program expects a bare field file, users often
// pass a sized one, several of these joined in one file, or a sequence field file. Their headers
// are recognised if the sizes agree with the length of the file. Ends the program if the header
// gives another slice size, or if this is a text file.
FieldLayout findFirstVector(InputFile &file, int rows, int columns);

// Reads a field whose slices have a known width and height, `side`. If the file is too short, the
// missing vectors are 0. If it has more slices, there is a warning. Ends the program if this is a
// sequence field file with several frames. `header` is set by the option -h: the program also ends
// if the file does not start with its size.
Volume<Fvector3d> ReadField(const std::string &path, int side, int slices = slicesByLength,
                            bool header = false);
// The same for slices that need not be square. With slicesByLength, the frames of a sequence follow
// one another, as the viewers show them.
Volume<Fvector3d> ReadOblongField(const std::string &path, int rows, int columns,
                                  int slices = slicesByLength);
void printSizeWords(const std::string &path);

// Reads a bare field file into an existing field, and prints the number of slices in the file. If
// the file has fewer slices than the field, the last ones of the field are not changed.
void Open3dDeformationField(const std::string &path, Volume<Fvector3d> &field);

// Writes a sized field file.
void WriteDeformationField(const std::string &path, const Volume<Fvector3d> &field);

// Transfers a field to another grid: the vector of voxel p becomes `factor` times that of the old
// field at position `ratio` * p. If the old field has no value at this position, the voxel keeps
// its vector.
void carryField(const Volume<Fvector3d> &old, float ratio, float factor, Volume<Fvector3d> &field);

// Returns the field cropped or zero-padded to another size, without resampling, and prints a
// warning if the sizes differ. `path` is the field's file. Vectors that lie in more than one of the
// last row, last column and last slice of `field` become 0.
Volume<Fvector3d> fieldOnGrid(const std::string &path, Volume<Fvector3d> field, int side,
                              int slices);

// Pointers to the fields of a sequence of volumes, one per frame. All fields have the same size.
using FieldFrames = std::vector<Volume<Fvector3d> *>;

// A sequence field file, whose frames are read one at a time. Ends the program if a number in the
// header is below 1, or too large for the length of the file.
class SequenceFieldFile {
 public:
  explicit SequenceFieldFile(const std::string &path);

  int side() const { return words_[0]; }
  int slices() const { return words_[1]; }
  int frames() const { return words_[2]; }
  Volume<Fvector3d> frame(int t);

 private:
  InputFile file_;
  int words_[3];
};

void WriteDeformationField_AsAwhole(const std::string &path, const FieldFrames &fields);
// Writes one sized field file per frame: PREFIX.t0, PREFIX.t1 and so on.
void WriteDeformationField_AsSeparate(const std::string &prefix, const FieldFrames &fields);

// Fills `field` with the field of a coarser run, enlarged by the ratio of the two grids.
// `confidence`, 0 to 1: how much of each displacement is rescaled to the new voxel size.
void OpenDeformationField(const Volume<Fvector3d> &previous, float confidence,
                          Volume<Fvector3d> &field);

// The same for a sequence. Frames that exist in only one of the runs are skipped.
void OpenDeformationField(SequenceFieldFile &previous, float confidence, const FieldFrames &fields);

// If the displacement of voxel p leads out of the volume, shortens it so that it ends at the
// border.
inline void clampToVolume(Fvector3d &v, const Ivector3d &p, int rows, int columns, int slices) {
  if (p.x + v.x < 0) v.x = -p.x;
  if (p.y + v.y < 0) v.y = -p.y;
  if (p.z + v.z < 0) v.z = -p.z;
  if (p.x + v.x >= rows - 1) v.x = rows - 1 - p.x;
  if (p.y + v.y >= columns - 1) v.y = columns - 1 - p.y;
  if (p.z + v.z >= slices - 1) v.z = slices - 1 - p.z;
}
void clampToVolume(Volume<Fvector3d> &field);  // for all voxels
// Whether the displacement of voxel p ends inside the volume, before the last row, column and
// slice. clampToVolume then leaves it as it is.
inline bool staysInVolume(const Fvector3d &v, const Ivector3d &p, int rows, int columns,
                          int slices) {
  return p.x + v.x >= 0 && p.y + v.y >= 0 && p.z + v.z >= 0 && p.x + v.x < rows - 1 &&
         p.y + v.y < columns - 1 && p.z + v.z < slices - 1;
}
