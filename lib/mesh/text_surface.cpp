#include "lib/mesh/text_surface.h"

#include <algorithm>
#include <cctype>
#include <cmath>

#include "lib/program/files.h"

namespace {

class TextReader {
 public:
  explicit TextReader(const std::string &path) : file_(path) {}

  int count() {
    const int number = integer();
    if (number < 0)
      fail("%s: contains %d, but counts and corners cannot be negative", file_.path().c_str(),
           number);
    const int next = fgetc(file_.stream());
    if (next != EOF && !isspace(next))
      fail("%s: counts and corners must be whole numbers without decimal points",
           file_.path().c_str());
    return number;
  }
  Fvector3d point() {
    Fvector3d p;
    require(fscanf(file_.stream(), "%f%f%f", &p.x, &p.y, &p.z) == 3);
    return p;
  }

  // Ends the program if a file read in the standard form has both counts at the start. The number
  // of triangles has then been read as the first coordinate, and one coordinate is left over. Call
  // this after reading the vertices.
  void refuseCountsFirst(float firstCoordinate) {
    const long long position = ftello(file_.stream());
    float next;
    if (firstCoordinate > 0 && firstCoordinate == std::floor(firstCoordinate) &&
        fscanf(file_.stream(), "%f", &next) == 1 && next != firstCoordinate) {
      long long corners = 0;
      while (fscanf(file_.stream(), "%*s") != EOF) corners++;
      if (corners == 3 * double(firstCoordinate))
        fail(
            "%s: the number of triangles comes before the vertices. Only contour-mesh-import -y "
            "and bone-mesh-match -Y read this form",
            file_.path().c_str());
    }
    file_.seek(position);
  }

  // Reads the number of triangles before the vertices. If it is negative, it is a coordinate.
  int countBeforeVertices() {
    const int number = integer();
    if (number < 0) failAsStandard();
    return number;
  }

  // Ends the program if a file read with both counts at the start has the number of triangles after
  // the vertices. The first coordinate, or its whole part, has then been read as that number. Call
  // this after reading the vertices.
  void refuseStandard(int triangles, float lastCoordinate) {
    const long long position = ftello(file_.stream());
    float next = 0;
    long long numbers = fscanf(file_.stream(), "%f", &next) == 1;
    while (fscanf(file_.stream(), "%*s") != EOF) numbers++;
    if (numbers > 0 && numbers != 3LL * triangles &&
        (numbers == 3 * double(lastCoordinate) || numbers == 1 + 3 * double(next)))
      failAsStandard();
    file_.seek(position);
  }

 private:
  int integer() {
    int number;
    require(fscanf(file_.stream(), "%d", &number) == 1);
    return number;
  }
  [[noreturn]] void failAsStandard() {
    fail("%s: the number of triangles comes after the vertices; leave out option -y or -Y",
         file_.path().c_str());
  }
  void require(bool read) {
    if (!read)
      fail("%s: %s", file_.path().c_str(),
           feof(file_.stream()) ? "the file ends before the surface is complete"
                                : "contains other text where a number is expected");
  }

  InputFile file_;
};

}  // namespace

TextSurface readTextSurface(const std::string &path, TextForm form, bool withFaces) {
  TextReader text(path);
  TextSurface surface;
  const int vertices = text.count();
  if (form == TextForm::countsFirst) surface.faceCount = text.countBeforeVertices();
  for (int v = 0; v < vertices; v++) surface.vertices.push_back(text.point());
  if (form == TextForm::standard && vertices > 0) text.refuseCountsFirst(surface.vertices[0].x);
  if (form == TextForm::countsFirst && vertices > 0)
    text.refuseStandard(surface.faceCount, surface.vertices.back().z);
  if (!withFaces) return surface;
  if (form == TextForm::standard) surface.faceCount = text.count();
  for (int f = 0; f < surface.faceCount; f++) {
    const int a = text.count(), b = text.count(), c = text.count();
    surface.faces.push_back({a, b, c});
  }
  return surface;
}

std::vector<Fvector3d> rowsFirst(std::vector<Fvector3d> vertices) {
  for (Fvector3d &v : vertices) std::swap(v.x, v.y);
  return vertices;
}

int countCornersFromZero(Faces &faces) {
  int smallest = 10000;
  for (Ivector3d &face : faces) {
    face = {face.x - 1, face.y - 1, face.z - 1};
    smallest = std::min({smallest, face.x, face.y, face.z});
  }
  for (Ivector3d &face : faces) face = {face.x - smallest, face.y - smallest, face.z - smallest};
  return smallest;
}
