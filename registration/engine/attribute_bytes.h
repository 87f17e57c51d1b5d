// Attribute volumes taken apart into byte volumes, and put together from them.
#pragma once

#include "lib/volume/volume.h"

// The pointer to member selects the byte, so one template serves every unsigned char member of an
// attribute type.
template <class Attribute>
Volume<unsigned char> byteOf(const Volume<Attribute> &attributes, unsigned char Attribute::*byte) {
  auto bytes = Volume<unsigned char>::like(attributes);
#pragma omp parallel for
  for (size_t i = 0; i < bytes.size(); i++) bytes.data()[i] = attributes.data()[i].*byte;
  return bytes;
}

// Overwrites one member and keeps the others. The loop runs over `bytes`, so `attributes` needs at
// least as many voxels, in the same order.
template <class Attribute>
void setByte(Volume<Attribute> &attributes, unsigned char Attribute::*byte,
             const Volume<unsigned char> &bytes) {
#pragma omp parallel for
  for (size_t i = 0; i < bytes.size(); i++) attributes.data()[i].*byte = bytes.data()[i];
}

// Members other than `byte` stay as like() made them.
template <class Attribute>
Volume<Attribute> attributesWith(unsigned char Attribute::*byte,
                                 const Volume<unsigned char> &bytes) {
  auto attributes = Volume<Attribute>::like(bytes);
  setByte(attributes, byte, bytes);
  return attributes;
}
