#include "lib/mesh/vertex_colours.h"

#include "lib/program/files.h"

namespace {

template <class T>
void write(const std::vector<T> &items) {
  OutputFile file(vertexColourFile);
  file.write(items.data(), items.size());
  file.close();
}

bool holdsColours(const InputFile &file, int vertices) {
  return 3 * (file.length() / (long long)(sizeof(Fvector3d))) > vertices;
}

}  // namespace

void writeVertexColours(const std::vector<float> &values) {
  write(values);
}

void writeVertexColours(const std::vector<Fvector3d> &colours) {
  write(colours);
}

std::vector<float> readVertexValues(int vertices) {
  InputFile file(vertexColourFile);
  if (holdsColours(file, vertices))
    fprintf(stderr, "%s: holds red, green and blue; they are read as single values\n",
            vertexColourFile);
  std::vector<float> values(vertices);
  file.read(values.data(), vertices * sizeof(float));
  return values;
}

std::vector<Fvector3d> readVertexColours(int vertices) {
  InputFile file(vertexColourFile);
  if (!holdsColours(file, vertices)) return {};
  std::vector<Fvector3d> colours(vertices);
  file.read(colours.data(), vertices * sizeof(Fvector3d));
  return colours;
}
