// Collects the column components of the displacements in the middle slice of several fields.
#include "lib/field/field_files.h"
#include "lib/program/option_lines.h"

namespace {

struct Settings {
  int side = 256, slices = 124;
  int frames = 12;
  int scale = 1;
  int row = -1, column = -1, slice = -1;

  // The value -1 in row, column or slice means that no voxel was chosen. Then check() skips the
  // range test, no text file is written, and main() returns 255.
  bool listsPoint() const { return row != -1 && column != -1 && slice != -1; }
};

// Has to run before anything is allocated or read, since the sampling and the seeks in main() and
// FrameReader rely on the ranges tested here.
void check(const Settings &s) {
  if (s.side < 1 || s.slices < 1) fail("option -s: a field needs at least one voxel");
  // An exact division keeps the sampling within the slice and makes it end at the border: with a
  // side of 256 and a scale of 4 there are 64 samples per row, the last of them at column 64 * 4 -
  // 1 = 255.
  if (s.side % s.scale != 0)
    fail("option -m: %d does not divide the slice width, %d", s.scale, s.side);
  if (s.listsPoint() && (s.row < 0 || s.row >= s.side || s.column < 0 || s.column >= s.side ||
                         s.slice < 0 || s.slice >= s.slices))
    fail("option -c: voxel %d,%d,%d is outside the fields", s.row, s.column, s.slice);
}

// Reads only those parts of the fields that are needed: the middle slice and one vector.
class FrameReader {
 public:
  // Keeps a reference to the settings, so they must outlive the reader. The buffer holds a single
  // slice, whatever the size of the fields.
  explicit FrameReader(const Settings &settings)
      : settings_(settings), middle_(settings.side, settings.side, 1) {}

  // If a file is too short, the values of the previous frame are kept.
  void read(const std::string &path) {
    InputFile file(path);
    const Settings &s = settings_;
    // Found anew for each file, and before the slices are counted, because both the count and
    // seek() depend on where the vectors start.
    firstVector_ = findFirstVector(file, s.side, s.side).start;
    const int stored = sliceCount(file, s.side, s.side, sizeof(Fvector3d), firstVector_);
    printf("my_z_size=%d ", stored);
    warnIfSlicesDiffer(path, stored, s.slices);
    // The middle comes from the number of slices in the options, not from the file. With 124 it is
    // slice 62, so a file needs at least 63 slices to replace the buffer.
    if (s.slices / 2 < stored) {
      seek(file, s.slices / 2, 0, 0);
      file.readAll(middle_.data(), middle_.size());
    }
    if (s.listsPoint() && s.slice < stored) {
      seek(file, s.slice, s.row, s.column);
      point_ = file.value<Fvector3d>();
    }
  }

  const Fvector3d &middle(int row, int column) const { return middle_[0][row][column]; }
  const Fvector3d &point() const { return point_; }

 private:
  // Turns a voxel into a byte position behind the header. The slice is a long long, so that the
  // products are computed in 64 bits. With a side of 256, slice 62 starts at vector 62 * 256 * 256
  // = 4063232.
  void seek(InputFile &file, long long slice, int row, int column) {
    const long long vector = (slice * settings_.side + row) * settings_.side + column;
    file.seek(firstVector_ + vector * (long long)sizeof(Fvector3d));
  }

  const Settings &settings_;
  long long firstVector_ = 0;
  Volume<Fvector3d> middle_;
  Fvector3d point_ = {};
};

// The path has one vector per field that was read, so the first line of the table belongs to
// PREFIX2 and there is one line fewer than there are frames.
void listPoint(const Settings &s, const std::vector<Fvector3d> &path) {
  printf("\nspecific point: %d,%d,%d\n", s.row, s.column, s.slice);
  // Long enough for any voxel: five letters, two dots and three numbers of at most 11 characters
  // make 40.
  char name[60];
  snprintf(name, sizeof name, "DefOn%d.%d.%d", s.row, s.column, s.slice);
  OutputFile file(name);
  file.print("x         y         z\n");
  for (const Fvector3d &v : path) file.print("%8.5f %8.5f %8.5f\n", v.x, v.y, v.z);
  file.close();
}

}  // namespace

int main(int argc, char **argv) {
  Settings s;
  readOptionLines(
      argc, argv, 2,
      "<prefix> <output 3D vector field>\n\tReads the fields PREFIX2, PREFIX3 and so on, one for "
      "each frame after the first. Rename the fields of a registration first: NAME.t1 to PREFIX2, "
      "NAME.t2 to PREFIX3 and so on.\n\tThe result is a bare field file with one slice per frame. "
      "The first slice is zero-filled; the others are the middle slices of the fields, with only "
      "their column components.",
      {{'s', "width (= height) of the slices, in voxels, and number of slices", &s.side, &s.slices},
       {'t', "number of frames; with 5, the last field is PREFIX5", &s.frames, 1},
       {'m',
        "use every n-th row and column, starting with number n - 1, and divide the displacements "
        "by n; n must divide the width of the slices",
        &s.scale, 1},
       {Option('c', &s.row, &s.column, &s.slice),
        "row, column and slice of a voxel: also write its displacements to a text file, "
        "DefOnROW.COLUMN.SLICE; without -c, the exit status is 255",
        {"<int,int,int>", ""}}});
  check(s);
  const int sampledSide = s.side / s.scale;
  printf("original image_size=%d  z_size=%d  t_size=%d\n", s.side, s.slices, s.frames);
  printf("scale for downsample deformations: %d\n", s.scale);
  printf("temporal deformation field: (x,y,z)=(%d,%d,%d)\n", sampledSide, sampledSide, s.frames);

  // Frames take the place of slices. The loop below starts at 1, so nothing is written to slice 0.
  Volume<Fvector3d> motion(sampledSide, sampledSide, s.frames);
  std::vector<Fvector3d> path;
  // One reader serves all files, because it carries the middle slice and the vector over from one
  // frame to the next when a file is too short.
  FrameReader frame(s);
  // Index k counts from 0 but file names count from 1: k = 1 reads PREFIX2 and fills slice 1; with
  // 12 frames, the last step reads PREFIX12 and fills slice 11.
  for (int k = 1; k < s.frames; k++) {
    const std::string name = argv[1] + std::to_string(k + 1);
    printf("\n\nDeformation Field: %s\n", name.c_str());
    frame.read(name);
    // Added even if no voxel was chosen. The vectors are then zero and are not used.
    path.push_back(frame.point());
    // Each sample is the last voxel of a square of s.scale x s.scale voxels.
    for (int i = 0; i < sampledSide; i++)
      for (int j = 0; j < sampledSide; j++)
        motion[k][i][j].y = frame.middle((i + 1) * s.scale - 1, (j + 1) * s.scale - 1).y / s.scale;
  }
  printf("\n\n output deformation:%s\n", argv[2]);
  WriteImg(argv[2], motion);

  // Scripts rely on this status if no point is given.
  if (!s.listsPoint()) return 255;
  listPoint(s, path);
  return 0;
}
