/*
 * Turns the partner index of each vertex into a colour, treating a negative index as no partner.
 */
#include "toolkit/mesh/connection_colours.h"

#include <cstdio>

#include "lib/mesh/vertex_colours.h"

void SaveConnectionTypeAsSurfaceColor(const PartLinks &links) {
  std::vector<float> colours;
  for (int partner : links.New_nbr_BetweenRegions) colours.push_back(partner < 0 ? 1 : 0.5f);
  writeVertexColours(colours);
  puts("\n\nBoundary connection file has been written!");
}
