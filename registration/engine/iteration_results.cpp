/*
 * Writes the intermediate results of a registration: attribute volumes, warped volumes and the
 * deformed surface. Warped volumes and surfaces get their names from resultName, so that results
 * with the same stem but different stages do not overwrite each other. The saving functions warp
 * or move copies and leave their inputs unchanged, so the registration can go on with the same
 * data.
 */
#include "registration/engine/iteration_results.h"

#include <algorithm>

#include "lib/volume/trilinear.h"
#include "registration/engine/tissue_attributes.h"

void WriteImgAttribute(const std::string &prefix, const Volume<ImgAttribute> &attributes,
                       const std::string &frame) {
  writeAttributes(prefix, attributes, frame,
                  {&ImgAttribute::Tiss, &ImgAttribute::Edge, &ImgAttribute::Geom,
                   &ImgAttribute::VNvlm, &ImgAttribute::CSFBG});
}

std::string resultName(const std::string &stem, const Stage &stage) {
  // For rate 2 and iteration 10 the stem is followed by 2.10, and frame 3 of a sequence adds .t3.
  const std::string name =
      stem + std::to_string(stage.rate) + "." + std::to_string(stage.iteration);
  return stage.frame < 0 ? name : name + ".t" + std::to_string(stage.frame);
}

unsigned char tissueLabel(unsigned char value) {
  // The lower two limits belong to the class above them, the upper two to the class below: 30 is
  // already ventricle, 100 is still ventricle, and 200 is still grey matter.
  if (value < 5) return tissue::background;
  if (value < 30) return tissue::fluid;
  if (value <= 100) return tissue::ventricle;
  return value <= 200 ? tissue::greyMatter : tissue::whiteMatter;
}

void SaveCurrentWarpingResultOnSegmentedObj(const Volume<unsigned char> &subject,
                                            const Volume<Fvector3d> &field, const Stage &stage,
                                            bool interpolate,
                                            unsigned char (*label)(unsigned char)) {
  Volume<unsigned char> warped = warpVolume(subject, field, interpolate);
  if (interpolate) {
    // Interpolation yields values between the labels. The table calls `label` once per byte value
    // instead of once per voxel, so its result must depend on nothing but the value.
    unsigned char labels[256];
    for (int value = 0; value < 256; value++) labels[value] = label(value);
    for (unsigned char &voxel : warped) voxel = labels[voxel];
  }
  WriteImg(resultName("Res.img.sample", stage), warped);
}

void SaveCurrentWarpingResultOnOriginalObjImg(const Volume<unsigned char> &volume,
                                              const Volume<Fvector3d> &field, const Stage &stage) {
  WriteImg(resultName("Warped.OriginalImg.sample", stage), warpVolume(volume, field, true));
}

MeshVertices ReadModelSurfVer(const std::string &path, int max_nbr) {
  printf("%s: max_nbr=%d\n\n\n", path.c_str(), max_nbr);
  if (!canOpen(path)) {
    puts(
        "\n\nThis is invalidate surface model. \n"
        "Program will not output any deformation result on the surface model.\n");
    warn("%s cannot be opened: no surface is moved", path.c_str());
    return {};
  }
  return readMeshVertices(path, max_nbr);
}

void SaveDeformedModelSurfVer(const MeshVertices &surface, const Volume<Fvector3d> &field,
                              const Stage &stage) {
  std::vector<Fvector3d> moved = surface.positions;
  // The displacement is looked up at the vertex's old position. Normals and neighbours are written
  // unchanged.
  for (Fvector3d &v : moved)
    if (const Fvector3d *displacement = nearestVoxel(field, v)) v = v + *displacement;
  writeMeshVertices(resultName("SurfaceMdl.Deformed.ver.norm.nbr.sample", stage), moved,
                    surface.normals, surface.neighbours);
}
