// Warps a tissue into the model's space and keeps its volume: the result is a density map.
#include <algorithm>

#include "fields/density.h"
#include "fields/sides.h"
#include "lib/field/field_files.h"
#include "lib/program/result_log.h"
#include "lib/volume/tissue_edges.h"

namespace {

// Turns one label of a segmented volume into a density map, in which 1 stands for a voxel's worth
// of tissue. main fills these settings and reads the subject and then the field, whose slice count
// comes from the subject. TESSALmap_CleverWay moves the labelled voxels, optionally measures both
// sides of the midline, and stores the densities times a factor as bytes or shorts. The
// measurement uses the unscaled floats, so it depends on neither the factor nor the output type.
struct Settings {
  // -1 means that -v was not given; a byte voxel can't have this value, whereas 0 is a valid
  // label.
  int label = -1;
  Carrying carrying;
  float CompareAxis = -1000;  // column of the midline; 0 or less: no comparison
  // With 20, a density of 1 is stored as 20, and bytes reach their limit of 255 at a density of
  // 12.75, which leaves room for places where the field compresses the tissue.
  int Factor4Scaling = 20;
  bool OutputShortImg = false;
};

// Measures the tissue's volume on both sides of the midline and appends it to the log.
void compareSides(const Volume<float> &map, float midline, const std::string &mapName) {
  // Square millimetres of a voxel's face, times a slice distance of 1 mm: a density sum of 1000
  // becomes about 879 cubic mm. Other voxel sizes need another constant.
  constexpr double voxelVolume = 0.9375 * 0.9375;
  Sides sides;
  // The column alone decides the side, so a voxel's density goes entirely to one side, even at the
  // midline.
  for (int k = 0; k < map.slices(); k++)
    for (int i = 0; i < map.rows(); i++)
      for (int j = 0; j < map.columns(); j++) sides.at(j, midline) += map[k][i][j] * voxelVolume;
  printf("Estimated (Left, Right), ratio= (%f, %f -> %f) %f\n", sides.left, sides.right,
         sides.total(), sides.asymmetry());

  char entry[200];
  snprintf(entry, sizeof entry, "Estimated (Left, Right), ratio= (%f, %f) %f\n", sides.left,
           sides.right, sides.asymmetry());
  appendResult("TessalMap_Results.txt", SetOff::fromFilledLog, "\n\n" + mapName + ":\n" + entry);
}

// Returns the densities times the factor, rounded and limited to the voxel type's range.
template <class T>
Volume<T> scaleMap(const Volume<float> &map, int factor) {
  auto scaled = Volume<T>::like(map);
  // limitToVoxel cuts off fractions, so adding 0.5 first rounds to the nearest integer: density
  // 0.33 times 20 is 6.6, then 7.1, stored as 7. This holds for values that aren't negative, as
  // densities of a label are.
  for (size_t i = 0; i < map.size(); i++)
    scaled.data()[i] = limitToVoxel<T>(0.5 + factor * map.data()[i]);
  return scaled;
}

void OutPutTESSALmapByShort(const std::string &path, const Volume<float> &map, int factor) {
  constexpr short largest = 32767;
  printf("MaxValueofShort=%d\n", largest);
  Volume<short> scaled = scaleMap<short>(map, factor);
  // Makes the range symmetric by raising -32768 to -32767. The explicit <short> is needed because
  // -largest is an int, and std::max can't deduce one type from a short and an int.
  for (short &voxel : scaled) voxel = std::max<short>(voxel, -largest);
  WriteImg(path, scaled);
}

void TESSALmap_CleverWay(const Volume<unsigned char> &subject, const Volume<Fvector3d> &field,
                         const Settings &settings, const char *output) {
  // The content is 1 in voxels with the label and 0 elsewhere; carryContent skips those with 0.
  // The subject is read at the field's indices, so both must have the same size.
  const Volume<float> map =
      carryContent(subject, field, settings.carrying,
                   [&](unsigned char label) { return label == settings.label; });
  if (settings.CompareAxis > 0) compareSides(map, settings.CompareAxis, output);
  printExtremes(map);
  if (settings.OutputShortImg)
    OutPutTESSALmapByShort(output, map, settings.Factor4Scaling);
  else
    WriteImg(output, scaleMap<unsigned char>(map, settings.Factor4Scaling));
}

}  // namespace

int main(int argc, char **argv) {
  Settings settings;
  readOptionLines(
      argc, argv, 3, "<VectorField_subj2Mdl> <segmented subject> <output img>" + fieldDirection,
      joined(
          {{{Option('v', &settings.label),
             "label of the tissue, required: for example 250 for white matter, 150 for grey "
             "matter, 50 for ventricles, 10 for CSF",
             {"<int>", ""}}},
           carryOptions(settings.carrying),
           {{'F',
             "value of a voxel that consists entirely of the tissue; results are limited to "
             "255, or to 32767 with -S",
             &settings.Factor4Scaling},
            {'S', "write 16-bit integers instead of bytes", &settings.OutputShortImg},
            {Option('c', &settings.CompareAxis),
             "column of the model's midline, above 0: also append the tissue's volume on each "
             "side of it to TessalMap_Results.txt, in cubic mm if voxels are 0.9375 x 0.9375 x 1 "
             "mm; left means this column and smaller ones",
             {"<float>", ""}}}}));
  // Also rejects a negative label given explicitly.
  if (settings.label < 0) fail("option -v is required: the label of the tissue");
  if (settings.Factor4Scaling > 255 && !settings.OutputShortImg)
    warn("option -F: values above 255 need 16-bit integers; add -S");
  printf("CompareAxis=%f\nFactor4Scaling=%d\nOutputShortImg=%d\n", settings.CompareAxis,
         settings.Factor4Scaling, settings.OutputShortImg);

  const int side = settings.carrying.side;
  const auto subject = ReadImg<unsigned char>(argv[2], side, side);
  warnWithoutLabel(argv[2], subject, settings.label, "the tissue");
  puts("\n\n^^^^  Segmented Subj image input!");
  printf("image size: image_size=%d  z_size=%d\n", side, subject.slices());
  if (settings.carrying.header) printSizeWords(argv[1]);
  const auto field = ReadField(argv[1], side, subject.slices(), settings.carrying.header);

  TESSALmap_CleverWay(subject, field, settings, argv[3]);
  return 0;
}
