// Shows two surfaces in one window.
#include "lib/program/files.h"
#include "viewers/framework/xgl.h"

namespace {

const char usage[] =
    R"(USAGE: mesh-pair-overlay Tulv.ver.norm.nbr1 Tulv.faces.hi1 Tulv.ver.norm.nbr2 Tulv.faces.hi2
	 -H <int>              : number of maximum neighborhood for the 1st surface 
	 -h <int>              : number of maximum neighborhood for the 2nd surface
	 -i                    : reverse the color used to display surface
	 -s <int>,<int>,<int>  : shift the second surface
	 -r <float>            : roatation angle
	 -t                    : display the second surface as transparent one
	 -l                    : inverse the lighting direction
	 -z <float>            : zoom scale ((0~1.0)1.0: normal size)
	 -V <float>,<float>,<float>:  voxel dimensions (0.9375x0.9375x1.5)
	 -c <float>,<float>,<float>:  shift the display center
	 -C <float>,<float>,<float>:  color for displaying the second surface
)";

Option threeNumbers(char letter, Fvector3d &v) {
  return {letter, &v.x, &v.y, &v.z};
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

int main(int argc, char **argv) {
  PairOptions options;
  readCommandLine(argc, argv, 4, usage,
                  {{'H', &options.max_nbr[0], 1},
                   {'h', &options.max_nbr[1], 1},
                   {'i', &options.reversedGreys},
                   threeNumbers('s', options.shift),
                   {'r', &options.ang},
                   {'t', &options.transparent},
                   {'l', &options.lightingInverse},
                   {'w', &options.whiteBackground},
                   {'z', &options.zoom_ratio},
                   threeNumbers('V', options.ratio),
                   threeNumbers('c', options.centerShift),
                   threeNumbers('C', options.colour)});
  printSettings(options);

  const auto printNames = [&](int k) { printf("%s\n%s\n", argv[1 + 2 * k], argv[2 + 2 * k]); };
  Mesh surfaces[2];
  for (int k : {0, 1}) {
    printNames(k);
    surfaces[k].vertices = readMeshVertices(argv[1 + 2 * k], options.max_nbr[k]);
    surfaces[k].faces = readFaces(argv[2 + 2 * k], surfaces[k].vertices.count());
  }
  for (int k : {0, 1}) {
    printNames(k);
    printf(" current_faces=%d\n current_vertices=%d\n\n", int(surfaces[k].faces.size()),
           surfaces[k].vertices.count());
  }
  const SurfaceScene scene = pairScene(surfaces, options);
  showScene(scene, argc, argv);
}
