// Volumes of attributes: the properties of each voxel that a registration compares.
#pragma once

#include <vector>

#include "lib/volume/volume.h"

// The attributes of a series, one volume per frame. A single volume is treated as a series of one.
template <class Attribute>
using AttributeFrames = std::vector<const Volume<Attribute> *>;

// The edge code or edge strength of a voxel, 0 if it is not on an edge. Attribute types without a
// member Edge have overloads.
template <class Attribute>
unsigned char edgeOf(const Attribute &a) {
  return a.Edge;
}

// The following functions copy one attribute of all voxels to or from a byte volume.
template <class Attribute>
Volume<unsigned char> byteOf(const Volume<Attribute> &attributes, unsigned char Attribute::*byte) {
  auto bytes = Volume<unsigned char>::like(attributes);
#pragma omp parallel for
  for (size_t i = 0; i < bytes.size(); i++) bytes.data()[i] = attributes.data()[i].*byte;
  return bytes;
}

template <class Attribute>
void setByte(Volume<Attribute> &attributes, unsigned char Attribute::*byte,
             const Volume<unsigned char> &bytes) {
#pragma omp parallel for
  for (size_t i = 0; i < bytes.size(); i++) attributes.data()[i].*byte = bytes.data()[i];
}

template <class Attribute>
Volume<Attribute> attributesWith(unsigned char Attribute::*byte,
                                 const Volume<unsigned char> &bytes) {
  auto attributes = Volume<Attribute>::like(bytes);
  setByte(attributes, byte, bytes);
  return attributes;
}
