// Shows a surface.
#include "libvolume/files.h"
#include "viewers/framework/xgl.h"

namespace {

const char usage[] =
    R"(USAGE: mesh-shade-viewer Tulv.ver.norm.nbr Tulv.faces.hi 
	 -h <int>             : number of maximum neighborhood
	 -f <int>             : number of feature points displayed to view correspondence (0,..)
	 -p <int>             : display ?-th point (0,..)
	 -r <float>           : roatation angle (0.~360.)
	 -c <float>           : paint surface using color(0~1.0)
	 -t                   : display the surface as transparent one
	 -l                   : inverse the lighting direction
	 -s <int>,<int>,<int> : shift surface
	 -b                   : use boundary value as surface grey value, from Boundary.Strong.Color
	 -B                   : use boundary value as surface color, from Boundary.Strong.Color
	 -w                   : white background
	 -z <float>           : zoom scale ((0~1.0)1.0: normal size)
	 -V <float>,<float>,<float>:  voxel dimensions (0.9375,0.9375,1.5)
	 -S <int>             : show ?-th subsurface only (>0)
	 -C <float>,<float>,<float>:  cut surface for viewing indside stuff (Maxx,Maxy,Maxz)
	 -T <float>           : Color Threshold for surface boundary(0~1.0), i.e. 0.7
	 -O <float>,<float>,<float>:  color for displaying the surface
)";

}  // namespace

int main(int argc, char **argv) {
  SurfaceOptions options;
  Fvector3d &colour = options.colour;
  readCommandLine(argc, argv, 2, usage,
                  surfaceOptions(options, {{'O', &colour.x, &colour.y, &colour.z}}));
  printSettings(options);
  printf("ColorX=%f, ColorY=%f, ColorZ=%f\n", colour.x, colour.y, colour.z);

  puts(argv[1]);
  const MeshVertices mesh = readMeshVertices(argv[1], options.max_nbr);
  puts(argv[2]);
  const Faces faces = readFaces(argv[2], mesh.count());
  printf(" current_faces=%d\n current_vertices=%d\n\n", int(faces.size()), mesh.count());
  printf("WhiteBacground=%d\n", options.whiteBackground);
  const SurfaceScene scene = meshScene(mesh, faces, options);
  showScene(scene, argc, argv);
}
