// Volumes of other voxel types as bytes: what they are read and shown as. Extremes are found in the
// volume where a mode is 1; any other mode is the extreme itself.
#pragma once

#include <string>
#include <vector>

#include "lib/volume/volume.h"

// In the volume's order, which must be as large. Every value less the minimum is scaled so that the
// maximum becomes 255; what lies beyond is cut off. With the maximum mode -1 the low bytes are
// kept.
void fit_short2byte(const short *src, unsigned char *dst, int columns, int rows, int slices,
                    int maxmode, int minmode);
void fit_ushort2byte(const unsigned short *src, unsigned char *dst, int columns, int rows,
                     int slices, int maxmode, int minmode);

// The same with both extremes given, in the source's type.
void imscale_byte(const unsigned char *src, unsigned char *dst, int columns, int rows, int slices,
                  int max, int min);
void imscale_short(const short *src, unsigned char *dst, int columns, int rows, int slices, int max,
                   int min);
void imscale_ushort(const unsigned short *src, unsigned char *dst, int columns, int rows,
                    int slices, int max, int min);
void imscale_float(const float *src, unsigned char *dst, int columns, int rows, int slices,
                   const float *max, const float *min);

// Maxima are at least 0 and minima at most 1000000 for volumes of floats.
unsigned char find_maxbyte(const unsigned char *volume, int columns, int rows, int slices);
unsigned char find_minbyte(const unsigned char *volume, int columns, int rows, int slices);
short find_maxshort(const short *volume, int columns, int rows, int slices);
short find_minshort(const short *volume, int columns, int rows, int slices);
unsigned short find_maxushort(const unsigned short *volume, int columns, int rows, int slices);
unsigned short find_minushort(const unsigned short *volume, int columns, int rows, int slices);
float find_maxfloat(const float *volume, int columns, int rows, int slices);
float find_minfloat(const float *volume, int columns, int rows, int slices);

// Readers of raw volumes. A header of 1 is as long as what the file holds beyond whole slices. With
// 0 slices all are read; without a whole one the volume is empty. The two that scale truncate.
Volume<unsigned char> read_image8(const std::string &path, int columns, int rows, int slices,
                                  int header);
Volume<unsigned char> read_short_image(const std::string &path, int columns, int rows, int slices,
                                       int header, int maxmode, int minmode);
// Into a volume that stands. Returns 0 without a whole slice.
int mread_short_image(const std::string &path, unsigned char *dst, int columns, int rows,
                      int slices, int header, int maxmode, int minmode);

// n samples over n * factor entries, each from the nearest one, and one more, which is 0.
std::vector<unsigned char> stretch_nn(const unsigned char *samples, int n, float factor);
