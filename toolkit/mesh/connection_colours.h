// Marks the vertices that link the parts of a mesh, for display in a surface viewer.
#pragma once

#include "lib/mesh/mesh_graph.h"

// Writes the vertex colour file: 0.5 for vertices with a partner in another part, 1 for the others.
void SaveConnectionTypeAsSurfaceColor(const PartLinks &links);
