// Edges of volumes: how strongly the grey value changes along each axis.
#pragma once

#include <array>

#include "lib/volume/volume.h"

struct AxisEdges {
  std::array<Volume<float>, 3> along;  // rows, columns, slices
  int margin;                          // so far from the borders the response is 0
};

// Smooths the volume along each axis by itself and takes so many derivatives along it. Tells how
// far it is; `showsRows`: with every derivative, too.
AxisEdges findAxisEdges(const Volume<unsigned char> &volume, float sigma, int derivatives,
                        bool showsRows);
