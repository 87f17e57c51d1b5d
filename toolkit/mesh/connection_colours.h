// Shows in a surface viewer where the parts of a mesh are linked.
#pragma once

#include "lib/mesh/mesh_graph.h"

// Writes the vertex colour file: 0.5 for vertices with a partner in another part, 1 for the others.
void SaveConnectionTypeAsSurfaceColor(const PartLinks &links);
