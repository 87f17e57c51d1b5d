// Volumes of attributes: what a registration knows of each voxel.
#pragma once

#include <vector>

#include "lib/volume/volume.h"

// Those of a series, a frame each. A single volume is a series of one.
template <class Attribute>
using AttributeFrames = std::vector<const Volume<Attribute> *>;

// The kind of edge that a voxel lies on, 0 for none. Attributes that don't call it Edge have their
// own function of this name.
template <class Attribute>
unsigned char edgeOf(const Attribute &a) {
  return a.Edge;
}

// They are taken apart into byte volumes, and put together from them.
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
