// Files that registrations write along the way: attribute volumes, the warped subject, and the
// model's surface moved by the field.
#pragma once

#include <array>
#include <string>

#include "lib/mesh/mesh_files.h"
#include "lib/volume/volume_files.h"
#include "registration/engine/attribute_volumes.h"

// Writes the attribute image set "prefix_Tissue", "prefix_Edge" and so on, in sequences followed by
// the frame's number. `bytes` selects the attributes.
template <class Attribute>
void writeAttributes(const std::string &prefix, const Volume<Attribute> &attributes,
                     const std::string &frame,
                     const std::array<unsigned char Attribute::*, 5> &bytes) {
  const char *const names[] = {"_Tissue", "_Edge", "_Geometric", "_VNvolume", "_CSFBG"};
  for (int n = 0; n < 5; n++) WriteImg(prefix + names[n] + frame, byteOf(attributes, bytes[n]));
}
void WriteImgAttribute(const std::string &prefix, const Volume<ImgAttribute> &attributes,
                       const std::string &frame = "");

// The end of a result's name. Results from before the first iteration have the number 999.
struct Stage {
  int rate, iteration;
  int frame = -1;  // of a sequence, from 0
};
constexpr int beforeIterations = 999;
std::string resultName(const std::string &stem, const Stage &stage);

// Maps an interpolated value back to a label.
unsigned char tissueLabel(unsigned char value);

// Writes the subject's labels warped by the field: interpolated and mapped back to labels, or taken
// from the nearest voxel.
void SaveCurrentWarpingResultOnSegmentedObj(const Volume<unsigned char> &subject,
                                            const Volume<Fvector3d> &field, const Stage &stage,
                                            bool interpolate = true,
                                            unsigned char (*label)(unsigned char) = tissueLabel);

void SaveCurrentWarpingResultOnOriginalObjImg(const Volume<unsigned char> &volume,
                                              const Volume<Fvector3d> &field, const Stage &stage);

// If the file cannot be opened, prints messages and returns a surface without vertices.
MeshVertices ReadModelSurfVer(const std::string &path, int max_nbr);

// Writes the surface with each vertex moved by the field at its nearest voxel.
void SaveDeformedModelSurfVer(const MeshVertices &surface, const Volume<Fvector3d> &field,
                              const Stage &stage);
