// Conversion of volumes with other voxel types to bytes. maxmode and minmode: 1 searches the volume
// for the maximum or minimum; any other value is the maximum or minimum itself.
#pragma once

#include <string>
#include <vector>

#include "lib/volume/volume.h"

// Rescale the range from minimum to maximum to the range 0 to 255 and clamp all other values. With
// maxmode -1, the low byte of each value is kept instead. dst must be as large as src.
void fit_short2byte(const short *src, unsigned char *dst, int columns, int rows, int slices,
                    int maxmode, int minmode);
void fit_ushort2byte(const unsigned short *src, unsigned char *dst, int columns, int rows,
                     int slices, int maxmode, int minmode);

// The same for a given maximum and minimum, which are first converted to the voxel type of the
// source.
void imscale_byte(const unsigned char *src, unsigned char *dst, int columns, int rows, int slices,
                  int max, int min);
void imscale_short(const short *src, unsigned char *dst, int columns, int rows, int slices, int max,
                   int min);
void imscale_ushort(const unsigned short *src, unsigned char *dst, int columns, int rows,
                    int slices, int max, int min);
void imscale_float(const float *src, unsigned char *dst, int columns, int rows, int slices,
                   const float *max, const float *min);

// Extreme values of a volume. find_maxfloat never returns less than 0, and find_minfloat never more
// than 1000000.
unsigned char find_maxbyte(const unsigned char *volume, int columns, int rows, int slices);
unsigned char find_minbyte(const unsigned char *volume, int columns, int rows, int slices);
short find_maxshort(const short *volume, int columns, int rows, int slices);
short find_minshort(const short *volume, int columns, int rows, int slices);
unsigned short find_maxushort(const unsigned short *volume, int columns, int rows, int slices);
unsigned short find_minushort(const unsigned short *volume, int columns, int rows, int slices);
float find_maxfloat(const float *volume, int columns, int rows, int slices);
float find_minfloat(const float *volume, int columns, int rows, int slices);

// Read raw volumes. `header` is the number of bytes to skip; 1 means all bytes that exceed a whole
// number of slices. If `slices` is 0, all slices are read, and a file without a whole slice gives a
// volume without voxels. The functions for 16-bit files rescale to bytes and truncate fractions.
Volume<unsigned char> read_image8(const std::string &path, int columns, int rows, int slices,
                                  int header);
Volume<unsigned char> read_short_image(const std::string &path, int columns, int rows, int slices,
                                       int header, int maxmode, int minmode);
// Like read_short_image, but reads into an existing array. Returns 0 if `slices` is 0 and the file
// has no whole slice, otherwise 1.
int mread_short_image(const std::string &path, unsigned char *dst, int columns, int rows,
                      int slices, int header, int maxmode, int minmode);

// Stretches n samples to n * factor entries, each taken from the nearest sample, and appends a 0.
std::vector<unsigned char> stretch_nn(const unsigned char *samples, int n, float factor);
