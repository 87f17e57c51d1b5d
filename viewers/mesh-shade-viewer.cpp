// Shows a surface.
#include "lib/program/files.h"
#include "viewers/framework/xgl.h"

int main(int argc, char **argv) {
  SurfaceOptions options;
  // An alias into options: the numbers given with -O land in options.colour, and so reach
  // meshScene.
  Fvector3d &colour = options.colour;
  readOptionLines(
      argc, argv, 2,
      "Tulv.ver.norm.nbr Tulv.faces.hi" + sceneKeys +
          "\n\t-z and -V scale the surface about the mean position of its vertices. The limits of "
          "-C apply after -s, -z and -V.",
      joined({surfaceOptions(options),
              {{'O',
                "colour of the surface: red, green, blue, 0 to 1; replaces the colours of "
                "-b, -c, -f and -p",
                &colour.x, &colour.y, &colour.z}}}));
  printSettings(options);
  printf("ColorX=%f, ColorY=%f, ColorZ=%f\n", colour.x, colour.y, colour.z);

  // Names are printed before reading, so if reading ends the program, the last name shown is that
  // of the file concerned.
  puts(argv[1]);
  const MeshVertices mesh = readMeshVertices(argv[1], options.max_nbr);
  puts(argv[2]);
  const Faces faces = readFaces(argv[2], mesh);
  printf(" current_faces=%d\n current_vertices=%d\n\n", int(faces.size()), mesh.count());
  printf("WhiteBacground=%d\n", options.whiteBackground);
  // Must exist as long as the window is open, because the drawing uses its arrays in place.
  const SurfaceScene scene = meshScene(mesh, faces, options);
  showScene(scene, argc, argv);
}
