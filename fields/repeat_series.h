// The programs that make a sequence field file of one field.
#pragma once

#include "lib/field/field_files.h"
#include "lib/program/command_line.h"

// prepare(field, frames) does what else a program reads before it writes.
template <class Prepare>
int repeatField(int argc, char **argv, Prepare prepare) {
  const char usage[] = "USAGE: " PROGRAM R"( <3D VectorField> <4D VectorField> 
	 -t <int>     : t_size; must be given  
)";
  int frames = 5;
  if (argc < 4) showUsage(usage);
  readCommandLine(argc, argv, 2, usage, {{'t', &frames, 1}});

  puts("\n\nSave 3D deformation field as 4D deformation ...");
  Volume<Fvector3d> field = ReadSizedField(argv[1]);
  printf("image_size=%d z_size=%d ", field.rows(), field.slices());
  prepare(field, frames);
  printf("t_size=%d\nfinished\n\n", frames);

  WriteDeformationField_AsAwhole(argv[2], FieldFrames(frames, &field));
  return 0;
}
