// Deformation fields in files and on other grids.
//
// A bare field file is a raw volume of Fvector3d, which WriteImg writes. A sized field file has two
// integers in front, slice side and slice count; a sequence field file a third, its frames.
#pragma once

#include <string>
#include <vector>

#include "lib/volume/volume_files.h"

constexpr long long sizedFieldHeader = 2 * sizeof(int), sequenceFieldHeader = 3 * sizeof(int);

// Ends the program when the size words are below 1 or announce more than the file holds.
Volume<Fvector3d> ReadSizedField(const std::string &path);

// Reads a sized field file, or a bare one when its side is given, and prints its size.
Volume<Fvector3d> ReadFieldOfEitherForm(const std::string &path, int bareSide);

// Moves to the first vector of a field file and returns the length of the header before it.
// Programs that expect a bare field file are often given a sized one, several of these in one file,
// or a sequence field file: the header's numbers must agree with the length of the file. Ends the
// program if they name another slice size, or if the file is a text.
long long findFirstVector(InputFile &file, int rows, int columns);

// For programs that know the size of a field's slices from elsewhere. With `header` the file is
// said to be a sized one. Vectors that the file lacks are 0.
Volume<Fvector3d> ReadField(const std::string &path, int side, int slices = slicesByLength,
                            bool header = false);
// The same for slices that need not be square.
Volume<Fvector3d> ReadOblongField(const std::string &path, int rows, int columns,
                                  int slices = slicesByLength);
void printSizeWords(const std::string &path);

// Reads a bare field file into the first slices of a field, as many as both have, and prints how
// many the file holds. The field's other slices stay as they are.
void Open3dDeformationField(const std::string &path, Volume<Fvector3d> &field);

// Writes a sized field file.
void WriteDeformationField(const std::string &path, const Volume<Fvector3d> &field);

// Fills the field from one on another grid: the voxel at index p takes `factor` times what the old
// field holds at ratio * p. Voxels for which the old field has no value keep theirs.
void carryField(const Volume<Fvector3d> &old, float ratio, float factor, Volume<Fvector3d> &field);

// The field with another number of rows, columns and slices: what it has there, as it is, and 0
// elsewhere. On the edges where two last planes meet it is 0, too.
Volume<Fvector3d> fieldOnGrid(Volume<Fvector3d> field, int side, int slices);

// The fields of a sequence of volumes, wherever they are kept. All have one size.
using FieldFrames = std::vector<Volume<Fvector3d> *>;

// A sequence field file, whose frames are read one at a time. Ends the program when the size words
// are below 1 or announce more than the file holds.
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
// One sized field file for each frame, its number from 0 behind the prefix.
void WriteDeformationField_AsSeparate(const std::string &prefix, const FieldFrames &fields);

// Fills the field from that of a coarser run, enlarged by the ratio of their slice counts.
// `confidence`, 0 to 1: how much of each displacement is rescaled from old to new voxels.
void OpenDeformationField(const Volume<Fvector3d> &previous, float confidence,
                          Volume<Fvector3d> &field);

// The same for a sequence. Frames that only one of the runs has are left out.
void OpenDeformationField(SequenceFieldFile &previous, float confidence, const FieldFrames &fields);

// Shortens the displacement of voxel p to the border if it leads out of the volume.
inline void clampToVolume(Fvector3d &v, const Ivector3d &p, int rows, int columns, int slices) {
  if (p.x + v.x < 0) v.x = -p.x;
  if (p.y + v.y < 0) v.y = -p.y;
  if (p.z + v.z < 0) v.z = -p.z;
  if (p.x + v.x >= rows - 1) v.x = rows - 1 - p.x;
  if (p.y + v.y >= columns - 1) v.y = columns - 1 - p.y;
  if (p.z + v.z >= slices - 1) v.z = slices - 1 - p.z;
}
void clampToVolume(Volume<Fvector3d> &field);  // for all voxels
// Whether clampToVolume would leave the displacement as it is.
inline bool staysInVolume(const Fvector3d &v, const Ivector3d &p, int rows, int columns,
                          int slices) {
  return p.x + v.x >= 0 && p.y + v.y >= 0 && p.z + v.z >= 0 && p.x + v.x < rows - 1 &&
         p.y + v.y < columns - 1 && p.z + v.z < slices - 1;
}
