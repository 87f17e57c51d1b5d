// Shows two surfaces in one window.
#include "lib/program/files.h"
#include "viewers/framework/xgl.h"

namespace {

// Stores the addresses of the fields of v, not their values, so v must outlive the returned line.
OptionLine threeNumbers(char letter, const char *meaning, Fvector3d &v) {
  return {letter, meaning, &v.x, &v.y, &v.z};
}

void printSettings(const PairOptions &o) {
  printf(
      "\n\nmax_nbr(1st)=%d\nmax_nbr(2nd)=%d\nshiftX=%f\nshiftY=%f\nshiftZ=%f\n"
      "TransparentSecondSurf=%d\nzoom_ratio=%f\n",
      o.max_nbr[0], o.max_nbr[1], o.shift.x, o.shift.y, o.shift.z, o.transparent, o.zoom_ratio);
  printf(" ratioX=%f\n ratioY=%f\n ratioZ=%f\n", o.ratio.x, o.ratio.y, o.ratio.z);
  printf(" centerSHIFT=(%f, %f, %f)\n", o.centerShift.x, o.centerShift.y, o.centerShift.z);
  printf("lightingInverse=%d\n\n", o.lightingInverse);
}

}  // namespace

// The options are read first because the limits for reading the meshes come from them; pairScene
// then combines both meshes into the scene that is shown.
int main(int argc, char **argv) {
  PairOptions options;
  // The 4 file names come first on the command line, so argv[1] to argv[4] can be used directly
  // below. The lines hold pointers into options, whose values are therefore final only after this
  // call.
  readOptionLines(
      argc, argv, 4,
      "Tulv.ver.norm.nbr1 Tulv.faces.hi1 Tulv.ver.norm.nbr2 Tulv.faces.hi2" + sceneKeys,
      {{'H', "maximum number of neighbours per vertex in the first mesh file", &options.max_nbr[0],
        1},
       {'h', "maximum number of neighbours per vertex in the second mesh file", &options.max_nbr[1],
        1},
       {'i', "draw the first surface darker than the second; by default, the second is darker",
        &options.reversedGreys},
       threeNumbers('s', "shift the second surface by this many rows, columns and slices",
                    options.shift),
       {'r', "initial rotation about the horizontal axis, in degrees", &options.ang},
       {'t', "hide two in nine faces of the second surface, so that you can see through it",
        &options.transparent},
       {'l', "light the surfaces from the other side; use it if they appear dark",
        &options.lightingInverse},
       {'w', "white background", &options.whiteBackground},
       {'z', "zoom factor; values below 1 make the surfaces smaller", &options.zoom_ratio},
       threeNumbers('V',
                    "scale factors for rows, columns and slices, such as the voxel size; negative "
                    "ones mirror the surfaces",
                    options.ratio),
       threeNumbers('c', "move the centre of the view by this many rows, columns and slices",
                    options.centerShift),
       threeNumbers('C', "colour of the second surface: red, green, blue, 0 to 1",
                    options.colour)});
  printSettings(options);

  // For k = 0 these are argv[1] and argv[2], for k = 1 argv[3] and argv[4].
  const auto printNames = [&](int k) { printf("%s\n%s\n", argv[1 + 2 * k], argv[2 + 2 * k]); };
  Mesh surfaces[2];
  for (int k : {0, 1}) {
    printNames(k);
    // "Hh"[k] picks the letter of the option that sets this limit: 'H' for the first file, 'h' for
    // the second.
    surfaces[k].vertices = readMeshVertices(argv[1 + 2 * k], options.max_nbr[k], "Hh"[k]);
    // Takes the vertices of the same surface, so they must be read before.
    surfaces[k].faces = readFaces(argv[2 + 2 * k], surfaces[k].vertices);
  }
  // A second pass, so that the counts of both surfaces appear together after all files have been
  // read.
  for (int k : {0, 1}) {
    printNames(k);
    printf(" current_faces=%d\n current_vertices=%d\n\n", int(surfaces[k].faces.size()),
           surfaces[k].vertices.count());
  }
  // The registered drawing keeps pointers to the scene's arrays. As showScene does not return,
  // this local variable lasts until the program ends.
  const SurfaceScene scene = pairScene(surfaces, options);
  showScene(scene, argc, argv);
}
