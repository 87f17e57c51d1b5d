// Writes a sequence field file in which all frames are the same field.
#pragma once

#include "lib/field/field_files.h"
#include "lib/program/option_lines.h"

// The main function of warp-repeat-series and warp-series-chain. Calls prepare(field, frames)
// before the output file is created, so that a program can read more input. `note` is added to the
// usage text.
template <class Prepare>
int repeatField(int argc, char **argv, Prepare prepare, const std::string &note = "") {
  int frames = 0;
  const std::string usage =
      readOptionLines(argc, argv, 2, "<3D VectorField with sizes> <4D VectorField>" + note,
                      {{Option('t', &frames, 1), "number of frames, required", {"<int>", ""}}});
  if (frames == 0) showUsage(usage.c_str());

  puts("\n\nSave 3D deformation field as 4D deformation ...");
  Volume<Fvector3d> field = ReadSizedField(argv[1]);
  printf("image_size=%d z_size=%d ", field.rows(), field.slices());
  prepare(field, frames);
  printf("t_size=%d\nfinished\n\n", frames);

  WriteDeformationField_AsAwhole(argv[2], FieldFrames(frames, &field));
  return 0;
}
