// Volumes of attributes, which describe each voxel to a registration.
#pragma once

#include <vector>

#include "lib/volume/volume.h"

// The attributes of a series, one volume per frame. A single volume is a series of one.
template <class Attribute>
using AttributeFrames = std::vector<const Volume<Attribute> *>;

// The kind of edge on which a voxel lies, 0 for none. Attribute types without a member Edge
// overload it.
template <class Attribute>
unsigned char edgeOf(const Attribute &a) {
  return a.Edge;
}

// Copies of a single attribute, as byte volumes, and the way back.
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
