// What registrations write to show their progress: attribute volumes, the warped subject, and the
// model's surface moved by the field.
#pragma once

#include <array>
#include <string>

#include "lib/mesh/mesh_files.h"
#include "lib/volume/volume_files.h"
#include "registration/engine/attribute_volumes.h"

// Writes the attribute image set "prefix_Tissue", "prefix_Edge" and so on; of a sequence's frame
// with its number behind. `bytes` tells what goes under these names.
template <class Attribute>
void writeAttributes(const std::string &prefix, const Volume<Attribute> &attributes,
                     const std::string &frame,
                     const std::array<unsigned char Attribute::*, 5> &bytes) {
  const char *const names[] = {"_Tissue", "_Edge", "_Geometric", "_VNvolume", "_CSFBG"};
  for (int n = 0; n < 5; n++) WriteImg(prefix + names[n] + frame, byteOf(attributes, bytes[n]));
}
void WriteImgAttribute(const std::string &prefix, const Volume<ImgAttribute> &attributes,
                       const std::string &frame = "");

// The end of a result's name. Results made before the first iteration have the number 999.
struct Stage {
  int rate, iteration;
  int frame = -1;  // of a sequence, from 0
};
constexpr int beforeIterations = 999;
std::string resultName(const std::string &stem, const Stage &stage);

// The label for an interpolated value between two labels.
unsigned char tissueLabel(unsigned char value);

// The subject's labels warped by the field: interpolated and made labels again, or taken from the
// nearest voxel.
void SaveCurrentWarpingResultOnSegmentedObj(const Volume<unsigned char> &subject,
                                            const Volume<Fvector3d> &field, const Stage &stage,
                                            bool interpolate = true,
                                            unsigned char (*label)(unsigned char) = tissueLabel);

void SaveCurrentWarpingResultOnOriginalObjImg(const Volume<unsigned char> &volume,
                                              const Volume<Fvector3d> &field, const Stage &stage);

// Without the file messages say so, and the surface has no vertices.
MeshVertices ReadModelSurfVer(const std::string &path, int max_nbr);

// Writes the surface with its vertices moved by the field at their nearest voxels.
void SaveDeformedModelSurfVer(const MeshVertices &surface, const Volume<Fvector3d> &field,
                              const Stage &stage);
