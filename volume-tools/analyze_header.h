// The Analyze 7.5 header, laid out as in the file.
#pragma once

#include <cstdint>

// 40 bytes. The two texts fill bytes 4 to 31, so extents falls on a multiple of four without
// padding.
struct header_key {
  int32_t sizeof_hdr;
  char data_type[10];
  char db_name[18];
  int32_t extents;
  int16_t session_error;
  char regular;
  char hkey_un0;
};

// 108 bytes. The 16-bit numbers and texts before pixdim take 36 bytes, which keeps the floats
// aligned.
struct image_dimension {
  int16_t dim[8];
  char vox_units[4];
  char cal_units[8];
  int16_t unused1;
  int16_t datatype;
  int16_t bitpix;
  int16_t dim_un0;
  float pixdim[8];
  float vox_offset;
  float funused1, funused2, funused3;
  float cal_max, cal_min;
  float compressed, verified;
  int32_t glmax, glmin;
};

// 200 bytes, of which the single bytes and texts take 168.
struct data_history {
  char descrip[80];
  char aux_file[24];
  char orient;
  char originator[10];
  char generated[10];
  char scannum[10];
  char patient_id[10];
  char exp_date[10];
  char exp_time[10];
  char hist_un0[3];
  int32_t views, vols_added, start_field, field_skip;
  int32_t omax, omin, smax, smin;
};

struct dsr {
  header_key hk;
  image_dimension dime;
  data_history hist;
};
// Catches padding or a changed field size, but not two exchanged fields of equal size.
static_assert(sizeof(dsr) == 348, "the header must be as long as in the file");
