// Files that registrations write in addition to the field: attribute volumes, the warped subject,
// and the model's surface moved by the field.
#pragma once

#include <array>
#include <string>

#include "lib/mesh/mesh_files.h"
#include "lib/volume/volume_files.h"
#include "registration/engine/attribute_volumes.h"

// Writes one byte volume per attribute: prefix_Tissue, prefix_Edge and so on. `frame`, the frame's
// number in a sequence, is appended to the names. `bytes` selects the attributes to write.
template <class Attribute>
void writeAttributes(const std::string &prefix, const Volume<Attribute> &attributes,
                     const std::string &frame,
                     const std::array<unsigned char Attribute::*, 5> &bytes) {
  const char *const names[] = {"_Tissue", "_Edge", "_Geometric", "_VNvolume", "_CSFBG"};
  for (int n = 0; n < 5; n++) WriteImg(prefix + names[n] + frame, byteOf(attributes, bytes[n]));
}
void WriteImgAttribute(const std::string &prefix, const Volume<ImgAttribute> &attributes,
                       const std::string &frame = "");

// The numbers at the end of a result's file name. For results written before the first iteration,
// `iteration` is 999.
struct Stage {
  int rate, iteration;
  int frame = -1;  // in a sequence, counted from 0; -1 for a pair
};
constexpr int beforeIterations = 999;
std::string resultName(const std::string &stem, const Stage &stage);

// The tissue label that is closest to an interpolated value.
unsigned char tissueLabel(unsigned char value);

// Writes the subject's labels warped by the field. With `interpolate`, values are interpolated and
// then mapped back to labels by `label`; otherwise the label of the nearest voxel is used.
void SaveCurrentWarpingResultOnSegmentedObj(const Volume<unsigned char> &subject,
                                            const Volume<Fvector3d> &field, const Stage &stage,
                                            bool interpolate = true,
                                            unsigned char (*label)(unsigned char) = tissueLabel);

void SaveCurrentWarpingResultOnOriginalObjImg(const Volume<unsigned char> &volume,
                                              const Volume<Fvector3d> &field, const Stage &stage);

// Reads the model's surface. If the file cannot be opened, prints messages and returns a surface
// without vertices.
MeshVertices ReadModelSurfVer(const std::string &path, int max_nbr);

// Writes the surface after moving each vertex by the displacement at the nearest voxel. Vertices
// outside the volume stay in place.
void SaveDeformedModelSurfVer(const MeshVertices &surface, const Volume<Fvector3d> &field,
                              const Stage &stage);
