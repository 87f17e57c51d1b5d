// Stand-in for all programs that the patch-vote programs start. Unless it only logs its arguments,
// it cuts a slice from a volume as the extractors do.
#include <cstring>
#include <vector>

#include "tests/support/stand_in_log.h"

namespace {

template <class T>
std::vector<T> readAll(const std::string &name) {
  std::ifstream file(name, std::ios::binary | std::ios::ate);
  if (!file) exit(1);
  std::vector<T> items(file.tellg() / sizeof(T));
  file.seekg(0).read((char *)items.data(), items.size() * sizeof(T));
  return items;
}

template <class T>
void writeAll(const std::string &name, const std::vector<T> &items) {
  std::ofstream(name, std::ios::binary).write((const char *)items.data(), items.size() * sizeof(T));
}

std::string headerOf(const std::string &name) {
  return std::filesystem::path(name).replace_extension(".hdr");
}

// Volume and slice are Analyze pairs of floats. The remaining two axes keep their order.
void cutSlice(const std::string &volume, const std::string &output, int index, int axis) {
  std::vector<char> header = readAll<char>(headerOf(volume));
  const std::vector<float> voxels = readAll<float>(volume);
  short size[4];  // number of dimensions, then the sizes along x, y and z
  memcpy(size, &header[40], sizeof size);
  if (index >= size[axis + 1]) exit(1);

  const size_t strides[] = {1, size_t(size[1]), size_t(size[1]) * size[2]};
  const int first = axis == 0, second = axis == 2 ? 1 : 2;
  std::vector<float> slice;
  for (int y = 0; y < size[second + 1]; y++)
    for (int x = 0; x < size[first + 1]; x++)
      slice.push_back(voxels[index * strides[axis] + y * strides[second] + x * strides[first]]);
  const short sliceSize[] = {2, size[first + 1], size[second + 1], 1};
  memcpy(&header[40], sliceSize, sizeof sliceSize);
  writeAll(output, slice);
  writeAll(headerOf(output), header);
}

}  // namespace

int main(int argc, char **argv) {
  if (!onlyLogs(argc, argv))
    cutSlice(argv[1], argv[2], atoi(argv[3]), argc > 4 ? atoi(argv[4]) : 2);
}
