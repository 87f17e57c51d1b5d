// Combines the feature maps of an image into one image with a vector per voxel.
#include "lib/image/float_image.h"
#include "lib/image/guard.h"
#include "lib/image/image_files.h"
#include "lib/program/arguments.h"

int main(int argc, char **argv) {
  constexpr int channels = 23;
  printForHelp("Reads Prefix_f1.img to Prefix_f23.img. Voxels of the result are always 1 mm wide");
  requireArguments(argc, argv, 2, "Missing Parameters \nUsage: %s Prefix OutputVectorImageName\n");
  guarded({}, [&] {
    // The inner parentheses make a std::string first, since two C strings cannot be added. Prefix
    // P and number 3 give P_f3.img.
    const auto channelName = [&](int d) { return argv[1] + ("_f" + std::to_string(d)) + ".img"; };
    // The first map sets the grid for the result and is the one that all maps are read against. It
    // is read again in the loop for its values.
    const ImageGrid<3> grid = readFloatImage<3>(channelName(1));
    const auto vectors = itk::VectorImage<float, 3>::New();
    // Only the region is set, so spacing and origin keep ITK's defaults of 1 and 0.
    vectors->SetRegions(
        itk::Size<3>{{size_t(grid.size[0]), size_t(grid.size[1]), size_t(grid.size[2])}});
    // The vector length must be known before Allocate, which reserves that many floats per voxel.
    vectors->SetVectorLength(channels);
    vectors->Allocate();
    for (int d = 1; d <= channels; d++) {
      printf("Dimension No.%d\n", d);
      const FloatImage<3> channel = readFloatImageLike(channelName(d), channelName(1), grid);
      // The values of one voxel lie next to each other, so map d fills every 23rd float from d - 1
      // on. Voxel 2 of map 3 goes to 2 + 2 * 23 = 48.
      float *component = vectors->GetBufferPointer() + d - 1;
      for (size_t i = 0; i < channel.voxels.size(); i++)
        component[i * channels] = channel.voxels[i];
    }
    puts("Prepare to Write the Output");
    writeImage(argv[2], vectors);
  });
  return 0;
}
