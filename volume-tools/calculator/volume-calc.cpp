// The volume calculator: applies one operation to two volumes and writes the result. Compiled for
// three voxel types.
#include "lib/volume/volume_files.h"
#include "volume-tools/byte_order.h"
#include "volume-tools/calculator/orientation.h"
#include "volume-tools/calculator/sizes.h"
#include "volume-tools/calculator/smoothing.h"
#include "volume-tools/calculator/two_volumes.h"
#include "volume-tools/calculator/values.h"

namespace {

// Sets the number of slices, unless it was given, and returns the size of the file's header. All
// bytes before the last volume are the header, unless the file consists of whole volumes only: then
// it has none.
template <class T>
long long measureInput(Settings &s) {
  InputFile file(s.original);
  const int held = sliceCount(file, s.rows, s.columns, sizeof(T), 0, false);
  if (!s.slicesGiven) s.slices = held;
  if (s.slices < 1) failWithoutSlice(file, s.rows, s.columns);
  if (s.verbose) printf("filesize is %lld, zs=%d,calced zs = %d", file.length(), s.slices, held);

  long long volume;
  // Too large for any memory. Allocating the volume will fail with a message.
  if (__builtin_mul_overflow((long long)s.rows * s.columns, s.slices * (long long)sizeof(T),
                             &volume))
    return 0;
  if (file.length() % volume == 0) return 0;
  const long long header = file.length() - volume;
  printf("Input Image has header in it with size of %lld\n", header);
  // Headers of Analyze and NIfTI have 348 and 352 bytes. Others may be due to a wrong slice size,
  // or to a wrong -z if they are as large as a slice.
  if (header != 348 && header != 352 && (!s.slicesGiven || header >= volume / s.slices))
    warn("%s: the first %lld bytes are skipped as a header; check sizes and voxel type",
         s.original.c_str(), header);
  return std::max(header, 0LL);
}

// Voxels missing from the file are 0. With swapped bytes, a file that is too short ends the program
// instead.
template <class T>
Volume<T> readInput(const std::string &path, long long header, const Settings &s,
                    bool checksType = true) {
  InputFile file(path);
  auto volume = allocateVolume<T>(s.rows, s.columns, s.slices);
  file.seek(header);
  const size_t bytes = volume.size() * sizeof(T);
  const size_t held = file.read(volume.data(), bytes);
  if (held < bytes && s.swapBytes)
    failWithStatus255(" Error in dataFormatEndianTypeConversionArray data reading");
  if (held < bytes) warnAboutShortFile(file, held, bytes);
  if (s.swapBytes) flipByteOrder(volume.data(), sizeof(T), volume.size());
  if constexpr (std::is_same_v<T, unsigned char>)
    if (checksType) warnIfVoxelsAreWider(path, volume);
  return volume;
}

template <class T>
void operate(Run<T> &run) {
  switch (run.settings.operation) {
    case Operation::none:
    case Operation::changeSliceCount:
      return;  // for -C, makeOutput has already copied the slices to keep
    case Operation::maximum:
      return takeMaximum(run);
    case Operation::replace:
      return replaceByPositive(run);
    case Operation::mask:
      return maskFirst(run);
    case Operation::keepWherePositive:
      return keepWherePositive(run);
    case Operation::maskValue:
      return maskOneValue(run);
    case Operation::fillZeros:
      return fillZeros(run);
    case Operation::merge:
      return merge(run);
    case Operation::correctBias:
      return correctBias(run);
    case Operation::scaledDifference:
      return scaledDifference(run);
    case Operation::relativeDifference:
      return relativeDifference(run);

    case Operation::keepLabels:
      return keepLabels(run);
    case Operation::deleteLabel:
      return deleteLabel(run);
    case Operation::fillHoles:
      return copyFirst(run);  // -f has never filled holes, it only copies
    case Operation::reverseIntensity:
      return reverseIntensity(run);
    case Operation::threshold:
      return threshold(run);
    case Operation::subtractAbove:
      return subtractAbove(run);
    case Operation::equalise:
      return equalise(run);
    case Operation::meanUnderMask:
      return printMeanUnderMask(run);
    case Operation::clearNearMaximum:
      return clearNearMaximum(run);
    case Operation::scaleIntensity:
      return scaleIntensity(run);
    case Operation::smooth:
      return smooth(run);

    case Operation::shift:
      return shift(run);
    case Operation::reorient:
      return reorient(run);
    case Operation::flip:
      return flip(run);

    case Operation::empty:
      return clear(run);
    case Operation::pickSlices:
      return pickSlices(run);
    case Operation::pad:
      return pad(run);
    case Operation::cut:
      return cut(run);
  }
}

}  // namespace

int main(int argc, char **argv) {
  Run<VOXEL> run;
  Settings &s = run.settings = readSettings(argc, argv, Build<VOXEL>::hasFullUsage);
  if (s.verbose)
    printf("c_maxValue = %.0f,dataFormat is %c\n", double(Build<VOXEL>::maxValue),
           Build<VOXEL>::dataFormat);
  const long long header = measureInput<VOXEL>(s);
  if (s.verbose) {
    printf("Input image para: xs=%d,ys=%d,zs=%d\n", s.rows, s.columns, s.slices);
    printf("operation is %d\n", int(s.operation));
  }

  run.first = readInput<VOXEL>(s.original, header, s);
  // If the second file is as long as the first, it has a header of the same size.
  const bool alike = InputFile(s.partner).length() == InputFile(s.original).length();
  // A bias field consists of floats: correctBias() reads it again.
  const bool hasSameType = s.operation != Operation::correctBias;
  run.second = readInput<VOXEL>(s.partner, alike ? header : 0, s, hasSameType);
  if (!alike && hasSameType) warnIfLonger(InputFile(s.partner), run.second.size() * sizeof(VOXEL));
  if (s.verbose) puts("memory allocated successfully");
  if (s.verbose && s.swapBytes) puts("small endian!");
  makeOutput(run);
  operate(run);

  if (s.verbose) puts("save output image");
  if (run.difference.size())
    WriteImg(s.output, run.difference);
  else
    WriteImg(s.output, run.output);
}
