// Maps how similar each voxel's neighbourhood in a subject is to the neighbourhood of one point in
// the model.
#include <algorithm>
#include <cmath>

#include "lib/program/option_lines.h"
#include "lib/volume/ball.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"
#include "mesh-tools/ball_statistics.h"

namespace {

// Copies the label of every XYZres-th voxel along each axis. Voxels outside the input are 0.
Volume<ImgAttribute> sampleLabels(const Volume<unsigned char> &labels, float XYZres, int image_size,
                                  int z_size) {
  Volume<ImgAttribute> attributes(image_size, image_size, z_size);
  // Slices beyond the end of the labels stay 0, which matters for a subject with fewer slices than
  // the model.
  for (int k = 0; k < z_size && k < labels.slices() / XYZres; k++)
    for (int i = 0; i < image_size; i++)
      for (int j = 0; j < image_size; j++) {
        // The position is rounded down: at a factor of 1.5, indices 0, 1, 2 and 3 read voxels 0,
        // 1, 3 and 4.
        const int slice = int(XYZres * k), row = int(XYZres * i), column = int(XYZres * j);
        if (labels.contains(slice, row, column))
          attributes[k][i][j].Tiss = labels[slice][row][column];
      }
  return attributes;
}

// The features that are computed for each voxel. The remaining one, CSFBG, is always 0.
constexpr unsigned char ImgAttribute::*features[] = {&ImgAttribute::Tiss, &ImgAttribute::Edge,
                                                     &ImgAttribute::Geom, &ImgAttribute::VNvlm};

// Computes the features of all labelled voxels and scales each feature to the range 0 to 255.
// Returns the highest value v such that spread or contrast is above v in more than a tenth of these
// voxels.
int Compute_GeometricFeatures(Volume<ImgAttribute> &attributes, int radius) {
  puts("Compute geometric features for each edge voxel.");
  const std::vector<Ivector3d> ball = ballOffsets(radius, attributes.rows(), {1, 1, 1.5});
  // A compact copy, since every label is read many times.
  auto labels = Volume<unsigned char>::like(attributes);
  std::transform(attributes.begin(), attributes.end(), labels.begin(),
                 [](const ImgAttribute &a) { return a.Tiss; });
  // Distances in memory from a voxel to its neighbours, for volumes stored by slice, row and
  // column: one slice up and one column back in slices of 256 x 256 is 256 * 256 - 1 = 65535.
  std::vector<ptrdiff_t> offsets;
  for (const Ivector3d &o : ball)
    offsets.push_back((ptrdiff_t(o.z) * labels.rows() + o.x) * labels.columns() + o.y);

#pragma omp parallel
  {
    // Each thread needs its own buffer, so it is declared inside the parallel region.
    std::vector<unsigned char> values(ball.size());
#pragma omp for schedule(dynamic)
    // Slices differ in how many labelled voxels they have, so threads fetch them one at a time
    // rather than in equal shares.
    for (int k = 0; k < labels.slices(); k++)
      for (int i = 0; i < labels.rows(); i++)
        for (int j = 0; j < labels.columns(); j++) {
          const unsigned char *const voxel = &labels[k][i][j];
          if (*voxel == 0) continue;
          // If two opposite corners of the cube around a voxel are inside the volume, so is the
          // whole ball, and the test for each neighbour can be skipped. This relies on no offset
          // being larger than radius.
          const bool inner = labels.contains(k - radius, i - radius, j - radius) &&
                             labels.contains(k + radius, i + radius, j + radius);
          int count = 0;
          for (size_t n = 0; n < ball.size(); n++)
            if (inner || labels.contains(Ivector3d{i, j, k} + ball[n]))
              values[count++] = voxel[offsets[n]];
          const BallStatistics statistics = ballStatistics(values.data(), count);
          attributes[k][i][j] = {statistics.spread, *voxel, statistics.mean, statistics.contrast,
                                 0};
        }
  }

  ImgAttribute maximum = {};
  size_t labelled = 0;
  for (const ImgAttribute &a : attributes) {
    if (a.Tiss == 0) continue;
    labelled++;
    for (auto feature : features) maximum.*feature = std::max(maximum.*feature, a.*feature);
  }
  size_t histogram[256] = {};  // of max(spread, contrast)
  for (ImgAttribute &a : attributes) {
    // Integer scaling to the volume's own maximum: with a maximum of 150, a value of 60 becomes 60
    // * 255 / 150 = 102. A feature that is 0 everywhere is left alone, to avoid dividing by 0.
    if (a.Tiss != 0)
      for (auto feature : features)
        if (maximum.*feature > 0) a.*feature = a.*feature * 255 / maximum.*feature;
    // Unlabelled voxels are counted too, but their features are 0, so they land in bin 0, which
    // the loop below adds only after its last test.
    histogram[std::max(a.Edge, a.VNvlm)]++;
  }
  size_t above = 0;
  // At each test, above holds the voxels in higher bins only. With 1000 labelled voxels, 60 at 255
  // and 50 at 254, the share is 0.06 at 254 and 0.11 at 253, so the result is 253. Without
  // labelled voxels, 0 / 0 does not compare as above 0.1 and the result is 0.
  for (int value = 255; value >= 0; value--) {
    if (double(above) / labelled > 0.1) return value;
    above += histogram[value];
  }
  return 0;
}

// Multiplies one factor per feature, each falling from 1 for equal bytes to 0 for a difference of
// 255. Differences of 51 in two features give 0.8 * 0.8 = 0.64, and one difference of 255 makes
// the result 0 whatever the others are.
float SimilarityBetweenFeaturesInMdlAndObjImgs(const ImgAttribute &subject,
                                               const ImgAttribute &model) {
  float similarity = 1;
  for (auto byte : {&ImgAttribute::Tiss, &ImgAttribute::CSFBG, &ImgAttribute::VNvlm,
                    &ImgAttribute::Geom, &ImgAttribute::Edge})
    similarity = float(similarity * (1 - std::abs(model.*byte - subject.*byte) / 255.0));
  return similarity;
}

}  // namespace

int main(int argc, char **argv) {
  float XYZres = 1;
  std::string MdlDirtory = "./";
  int Img_XY = 256, scale = 3;
  Ivector3d s = {128, 128, 64};
  readOptionLines(
      argc, argv, 2,
      "<model.original.image> <obj.original.image>\n\tBoth images must be segmentations with the "
      "same labels, at least 40 apart; obj is the subject.\n\tThe map is written to "
      "SimilarityMap.N, where N is the radius (-n), with the size of the subsampled model; 200 "
      "means identical.",
      {{'s', "subsample by this factor along each axis", &XYZres},
       {'D', "folder of the model, ending in /", &MdlDirtory},
       {'X', "width and height of the slices, in voxels", &Img_XY},
       {'n', "radius of the neighbourhoods that are compared, in subsampled voxels", &scale, 0},
       {'P', "point of the model: row, column, slice, in subsampled voxels", &s.x, &s.y, &s.z}});
  requirePositive('s', XYZres);
  printf(" Model directory: %s\n Sampling rate: %f\nImg_XY=%d\nscale=%d\ns=(%d,%d,%d)\n",
         MdlDirtory.c_str(), XYZres, Img_XY, scale, s.x, s.y, s.z);
  const std::string modelFile = modelPath(MdlDirtory, argv[1]);
  printf("\n\nmodel image : %s\n", modelFile.c_str());
  const auto modelLabels = ReadImg<unsigned char>(modelFile, Img_XY, Img_XY),
             subjectLabels = ReadImg<unsigned char>(argv[2], Img_XY, Img_XY);
  puts("\n\n^^^^ Segmented modle image input!");
  // The size comes from the model and is used for the subject as well, so that both are sampled on
  // the same grid.
  const int image_size = int(Img_XY / XYZres), z_size = int(modelLabels.slices() / XYZres);
  printf("Im_XY=%d\n Img_Z=%d\nimage_size=%d\n z_size=%d\n", Img_XY, modelLabels.slices(),
         image_size, z_size);

  Volume<ImgAttribute> model = sampleLabels(modelLabels, XYZres, image_size, z_size);
  if (!model.contains(s))
    fail(
        "option -P: voxel (%d,%d,%d) is outside the model, which has %d x %d x %d subsampled "
        "voxels",
        s.x, s.y, s.z, image_size, image_size, z_size);
  printf("Mdl_PointerTop5Percent=%d\n", Compute_GeometricFeatures(model, scale));
  puts("\n\n^^^^ Segmented object image input!");
  Volume<ImgAttribute> subject = sampleLabels(subjectLabels, XYZres, image_size, z_size);
  printf("Obj_PointerTop5Percent=%d\n", Compute_GeometricFeatures(subject, scale));

  // Taken only now, since Compute_GeometricFeatures replaces the labels in model by scaled
  // features. It refers into model, which must stay unchanged while the map is made.
  const ImgAttribute &point = model[s];
  auto map = Volume<unsigned char>::like(subject);
  std::transform(subject.begin(), subject.end(), map.begin(), [&](const ImgAttribute &voxel) {
    return limitToVoxel<unsigned char>(200 *
                                       SimilarityBetweenFeaturesInMdlAndObjImgs(voxel, point));
  });
  const std::string name = "SimilarityMap." + std::to_string(scale);
  printf("Similarity map is saved in the file of  %s\n", name.c_str());
  WriteImg(name, map);
  return 0;
}
