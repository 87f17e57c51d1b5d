// Composes two deformation fields.
#pragma once

#include <algorithm>
#include <cmath>

#include "lib/field/field_files.h"
#include "lib/program/command_line.h"
#include "lib/volume/trilinear.h"

// Number of columns, rows and slices, as given by an option.
struct FieldSize {
  int x = 0, y = 0, z = 0;
};

// An option with the value X,Y,Z. Unless these are three positive numbers, the program prints the
// usage text and ends.
inline Option sizeOption(char letter, FieldSize *size, const char *usage) {
  return Option(letter, [=](const char *value) {
    const int read = readNumbers(value, &size->x, &size->y, &size->z);
    if (read == 3 && size->x > 0 && size->y > 0 && size->z > 0) return;
    warn("option -%c: %s is not the size of a field", letter, value);
    showUsage(usage);
  });
}

inline void warnAboutUnknownOption() {
  puts("option error");
}

// Changes `field` to the composition of both fields, which applies `field` first, then `next`. Each
// displacement is extended by the displacement that `next` has at the displaced position, if any.
// The grids may differ.
inline void chain(Volume<Fvector3d> &field, const Volume<Fvector3d> &next, CellRules rules) {
#pragma omp parallel for schedule(dynamic)
  for (int k = 0; k < field.slices(); k++)
    for (int i = 0; i < field.rows(); i++)
      for (int j = 0; j < field.columns(); j++) {
        Fvector3d &v = field[k][i][j], further = {0, 0, 0};
        InterpolatedDisplacement(further, next, i + v.x, j + v.y, k + v.z, rules);
        v = v + further;
      }
}

// Writes the field and prints the length of its largest displacement.
inline void writeChain(const std::string &path, const Volume<Fvector3d> &field) {
  announceOpenFailure(path, "a", "file open failed in write_deformationfield()\n");
  WriteImg(path, field);
  float longest = 0;
  for (const Fvector3d &v : field) longest = std::max(longest, v.x * v.x + v.y * v.y + v.z * v.z);
  printf("max df = %f\n", std::sqrt(longest));
}
