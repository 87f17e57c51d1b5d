// Tests guide/files.md: runs its Python code on files written by the programs.
#include <algorithm>
#include <cmath>

#include "lib/numeric/vectors.h"
#include "tests/guide/pages.h"

namespace {

constexpr int side = 256;

// A failed ASSERT only leaves this function: the remaining commands are skipped, but the calling
// test goes on.
void runAll(const std::vector<std::string> &commands) {
  for (const std::string &command : commands) {
    // The assignment to PATH has its own line, so that it applies to the whole command, including
    // loops and several programs in a row.
    const Outcome outcome =
        runCommands("PATH='" BUILD_FOLDER "/bin:" BUILD_FOLDER "/guide':$PATH\n" + command);
    ASSERT_EQ(outcome.status, 0) << command << '\n' << outcome.out << outcome.err;
  }
}

// Debian installs numpy for /usr/bin/python3, which need not be the first python3 on the search
// path.
void runPython(const std::string &lines) {
  writeText("lines.py", lines);
  const Outcome outcome = runCommands("/usr/bin/python3 lines.py");
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  // Python warnings go to the error output too, so they also fail the test.
  EXPECT_EQ(outcome.err, "");
}

// Writes a volume whose voxels depend on their position relative to a ball of radius 12 with its
// centre at row 100, column 120, slice 20. `value` receives the distance from the ball's surface
// (negative inside) and the row.
template <class Value>
void writeAroundBall(const std::string &path, Value value) {
  writeFile(path, makeVolume<unsigned char>(side, side, 40, [&](int k, int i, int j) {
              return value(std::hypot(i - 100, j - 120, k - 20) - 12, i);
            }));
}

}  // namespace

TEST(Guide, ReadsAndWritesFilesInPython) {
  const WorkingFolder folder;

  writeText("needles", "1 5 3\n 100 150 6\n 1 0 0\n 0 1 0\n");
  // The three translations differ in size and sign, so mixed-up axes are noticed. They are in the
  // order column, row, slice, but the field made from them has the row first: (-4, 3, 5). Row 100,
  // column 120, slice 2 is therefore mapped to 96, 123, 7.
  writeText("matrix", "1 0 0 3\n 0 1 0 -4\n 0 0 1 5\n 0 0 0 1\n");
  writeFile("zero.field", std::vector<Fvector3d>(3 * side * side));
  writeFile("labels", std::vector<unsigned char>(side * side, 7));
  writeFile("all.tensors", makeVolume<DTItensor>(side, side, 1, [](int, int i, int j) {
              return i == 100 && j == 120 ? DTItensor{1, 2, 3, 4, 5, 6} : DTItensor{};
            }));
  // The second disc lies four rows further down, so the planar field must point along the rows and
  // hardly along the columns.
  for (const int shift : {0, 4})
    writeFile(shift ? "moved.slice" : "slice",
              makeVolume<unsigned char>(side, side, 1, [&](int, int i, int j) {
                return std::hypot(i - 100 - shift, j - 120) < 30 ? 200 : 0;
              }));
  // The order matters: the affine file is needed for bare.field, which becomes sized.field, which
  // is repeated in sequence.field. DeformationField.float.img is a fixed name, so it is renamed to
  // the one the page uses.
  runAll({"biopsy-track-raster needles volume -d 256,256,12",
          "external-affine-convert matrix GlobalTransformation.Affine -r 1,1,1 -R 1,1,1",
          "affine-rebase-warp zero.field bare.field -v 256 -I",
          "warp-header-prepend bare.field sized.field -X 256",
          "warp-repeat-series sized.field sequence.field -t 2",
          "intensity-pair-planar slice moved.slice -R 0.1 -r 12",
          "mv DeformationField.float.img planar.field",
          "tensor-region-clear all.tensors labels tensors"});

  writeAroundBall("ball", [](double distance, int) { return distance < 0 ? 50 : 0; });
  // A shell about one voxel thick around the surface of the ball.
  writeAroundBall("edges", [](double d, int) { return std::fabs(d) < 0.6 ? 255 : 0; });
  writeAroundBall("colour.r", [](double, int) { return 255; });
  // Green equals the row, so the colour sampled at each vertex shows whether it was taken at the
  // right position.
  writeAroundBall("colour.g", [](double, int row) { return row; });
  writeAroundBall("colour.b", [](double, int) { return 0; });
  // The loop writes four samples of the same surface, numbered 0 to 3: one unscaled and three
  // stretched by 1.2 along one axis. The trainer then gets -t 4, and the Python code rebuilds
  // sample 1 from the trained shapes.
  runAll({"mask-isosurface ball ball.txt -v 50 -s 2", "contour-mesh-import ball.txt -m",
          "contour-vertex-export ball.txt points", "kolt3D edges edges -i 1 -l 24",
          "mesh-vertex-sampler colour -h 10",
          "n=0; for scale in 1,1,1 1.2,1,1 1,1.2,1 1,1,1.2; do"
          "  mesh-shift-rescale MDL.ver.norm.nbr sample.ver.norm.nbr$n -h 10 -V $scale;"
          "  n=$((n + 1)); done",
          "shape-mode-trainer -h 10 -t 4"});

  // Kept in memory because the file is deleted and made again below.
  const std::string mesh = readText("MDL.ver.norm.nbr");
  // The code from the page runs between a preamble and the checks and shares their variables, so
  // names such as `volume`, `positions` or `faces` must stay the same on the page. The preamble
  // supplies `d`, indexed by column, row, slice and component. Its six values are the products of
  // (1, 2, 3) with itself, divided by 14e3, so the trace is 14 / 14e3 = 0.001. The checks also
  // need outward normals and faces. The last entry of a row in `neighbours` is the index of its
  // last neighbour, so the ring has one more vertex than that number.
  runPython(R"(
import numpy
d = numpy.zeros((256, 256, 2, 6))
d[120, 100, 1] = numpy.array([1, 2, 3, 4, 6, 9]) / 14e3  # along (1, 2, 3)
)" + commandsOf("guide/files.md", "python") +
            R"(
def same(a, b, tolerance=1e-3):
    np.testing.assert_allclose(a, b, atol=tolerance)

drawn = np.argwhere(volume)
same(drawn.min(axis=0), [4, 95, 150])
same(drawn.max(axis=0), [8, 105, 152])

same(mapped, [96, 123, 7])
same(field[2, 100, 120], [-4, 3, 5])
same(sized, field)
same(sequence, [field, field])
along_rows, along_columns = planar[60:150, 80:160].mean(axis=(0, 1))
assert along_rows > 0.5 and abs(along_columns) < 0.3
same(tensors[0, 100, 120], [1, 2, 3, 4, 5, 6])

centre = [100, 120, 20]
same(positions.mean(axis=0), centre, 0.1)
assert ((positions - centre) * normals).sum(axis=1).min() > 0
assert len(curvatures) == n and not curvatures.any()  # convex
same(sorted(points.tolist()), sorted(positions.tolist()))
same(colours, np.transpose([0 * curvatures + 1, positions[:, 0] / 255, 0 * curvatures]), 0.02)
a, b, c = positions[faces].transpose(1, 0, 2)
assert (np.cross(b - a, c - a) * (a - centre)).sum(axis=1).min() > 0
for vertex, row in enumerate(neighbours):
    ring = row[:row[-1] + 1].tolist()
    assert len(set(ring)) == len(ring) and after[vertex, ring[-1]] == ring[0]
for vertex in faces[0]:
    assert set(faces[0]) <= {vertex, *neighbours[vertex, :neighbours[vertex, -1] + 1]}
shape = np.fromfile('sample.ver.norm.nbr1', '<f4', 3 * n)
same(A @ (B @ shape) + m, shape, 0.01)
)");

  // The Python code has written a copy of the surface, and a volume in which a single voxel has a
  // tensor, with diffusion along one direction only.
  runAll({"tensor-anisotropy-image tensors anisotropy", "rm MDL.ver.norm.nbr",
          "contour-mesh-import surface.txt -u"});
  const auto anisotropy = readFile<unsigned char>("anisotropy");
  ASSERT_EQ(anisotropy.size(), 2 * side * side);
  // Slice 1, row 100, column 120: the voxel that the preamble addressed as d[120, 100, 1]. A
  // mix-up of rows and columns would put the value elsewhere.
  EXPECT_EQ(anisotropy[(side + 100) * side + 120], 208);
  EXPECT_EQ(std::count(anisotropy.begin(), anisotropy.end(), 0), 2 * side * side - 1);
  // The old file was removed first, so this compares what the import has written from the copy,
  // byte by byte.
  EXPECT_EQ(readText("MDL.ver.norm.nbr"), mesh);
}

// In NIfTI files, too, the components of vectors point left, back and up, although NIfTI
// coordinates increase to the right and to the front.
TEST(Guide, DescribesFieldImages) {
  const WorkingFolder folder;
  for (const bool moves : {false, true}) {
    const std::string name = moves ? "moving" : "fixed";
    writeFile(name + ".img", makeVolume<unsigned char>(26, 28, 24, [&](int k, int i, int j) {
                // The moving blob has its centre at row 14, column 12, and the fixed one at row
                // 12, column 13. That is 2 rows down and 1 column back, or 4 and -2 mm with voxels
                // of 2 mm.
                const double row = i - 12 - 2 * moves, column = j - 13 + moves, slice = k - 11;
                return 200 * std::exp(-(row * row + column * column + slice * slice) / 30);
              }));
    writeText(name + ".images", name + ".hdr\n");
  }
  runAll(
      {"for name in fixed moving; do"
       "  analyze-header-write $name.hdr -d 28,26,24 -r 2,2,2 -t CHAR; done",
       "distribution-warp-alt -f fixed.hdr -m moving.hdr -F fixed.images -M moving.images"
       " -o warped.hdr -O field.nii.gz"});
  // The voxels of a NIfTI-1 file of this kind start at byte 352, after the 348-byte header and 4
  // more bytes. The components are stored one after the other, each with slices, rows and columns.
  // The vector at the centre of the fixed blob has the column direction first, hence (-2, 4, 0).
  runPython(R"(
import gzip
import numpy as np
voxels = gzip.open('field.nii.gz').read()[352:]
field = np.frombuffer(voxels, '<f4').reshape(3, 24, 26, 28)
np.testing.assert_allclose(field[:, 11, 12, 13], [-2, 4, 0], atol=0.2)
)");
}
