// Writes a sequence field file in which all frames are the same field, like warp-repeat-series.
#include "fields/repeat_series.h"

namespace {

// Reads the fields between consecutive frames. These files must exist, but do not affect the
// result.
void readCorrespondences(const Volume<Fvector3d> &field, int frames) {
  auto correspondence = Volume<Fvector3d>::like(field);
  for (int t = 1; t < frames; t++) {
    const std::string name = "Field.1.img.RigSubj" + std::to_string(t) + "ToNext";
    printf("\n\nCorrespondence field: %s\n", name.c_str());
    Open3dDeformationField(name, correspondence);
  }
}

}  // namespace

int main(int argc, char **argv) {
  return repeatField(argc, argv, readCorrespondences,
                     "\n\tThe files Field.1.img.RigSubj1ToNext, Field.1.img.RigSubj2ToNext and so "
                     "on, one fewer than frames, must exist, but do not affect the result: "
                     "warp-repeat-series does the same without them.");
}
