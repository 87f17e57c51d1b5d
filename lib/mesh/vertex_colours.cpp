/*
 * Writes and reads the vertex colour file, which has no header. The readers therefore infer the
 * kind of content from the file's length and the caller's vertex count. A wrong length only causes
 * a warning, and reading goes on.
 */
#include "lib/mesh/vertex_colours.h"

#include "lib/program/files.h"

namespace {

template <class T>
void write(const std::vector<T> &items) {
  OutputFile file(vertexColourFile);
  file.write(items.data(), items.size());
  file.close();
}

// Whether the file contains colours, that is, more values than the mesh has vertices.
bool holdsColours(const InputFile &file, int vertices) {
  // The division drops incomplete triples, so one value per vertex never counts as colours: for
  // 100 vertices, 400 bytes give 3 * 33 = 99, while colours give 300.
  return 3 * (file.length() / (long long)(sizeof(Fvector3d))) > vertices;
}

// Prints a warning and returns false if the file does not contain `each` values per vertex.
bool isOfThisMesh(const InputFile &file, int vertices, int each) {
  const long long values = file.length() / (long long)sizeof(float);
  if (values == (long long)each * vertices) return true;
  warn("%s: contains %lld values, but the mesh has %d vertices. Was it made for another mesh?",
       vertexColourFile, values, vertices);
  return false;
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
  const bool colours = holdsColours(file, vertices);
  // The length check comes first, so a file of the wrong length gets only that warning.
  if (isOfThisMesh(file, vertices, colours ? 3 : 1) && colours)
    warn("%s: contains three values per vertex (red, green and blue), but is read as if it had one",
         vertexColourFile);
  std::vector<float> values(vertices);
  // From a colour file this takes the first values in sequence: entries 0 to 2 are the first
  // vertex's red, green and blue.
  file.read(values.data(), vertices * sizeof(float));
  return values;
}

std::vector<Fvector3d> readVertexColours(int vertices) {
  InputFile file(vertexColourFile);
  if (!holdsColours(file, vertices)) return {};
  isOfThisMesh(file, vertices, 3);
  std::vector<Fvector3d> colours(vertices);
  file.read(colours.data(), vertices * sizeof(Fvector3d));
  return colours;
}
