// Prints the fields of an Analyze header, except dim_un0 and funused3. Accepts both byte orders.
#include "lib/program/files.h"
#include "lib/program/option_lines.h"
#include "lib/volume/voxel_value.h"
#include "volume-tools/analyze_header.h"
#include "volume-tools/byte_order.h"

// Swaps the bytes of the numbers up to glmin, except funused3. Later fields are left as stored.
void swap_hdr(dsr &header) {
  // The bindings are references, so the numbers are reversed inside the caller's header.
  auto &[hk, dime, hist] = header;
  // The size of each argument decides how many bytes are reversed, so 16-bit and 32-bit fields can
  // share one call: extents turns four bytes, session_error two. Text and single bytes have no
  // byte order and are left out.
  reverseBytes(hk.sizeof_hdr, hk.extents, hk.session_error, dime.unused1, dime.datatype,
               dime.bitpix, dime.dim_un0, dime.vox_offset, dime.funused1, dime.funused2,
               dime.cal_max, dime.cal_min, dime.compressed, dime.verified, dime.glmax, dime.glmin);
  // The arrays are reversed element by element. Passed whole, dim would be treated as one number
  // of 16 bytes, which would also move dim[0] to the place of dim[7].
  for (int16_t &size : dime.dim) reverseBytes(size);
  for (float &size : dime.pixdim) reverseBytes(size);
}

void ShowHdr(const char *path, const dsr &header) {
  const auto &[hk, dime, hist] = header;
  // data_type and db_name are printed up to the next NUL byte, even if it is in a later field.
  const char *start = reinterpret_cast<const char *>(&header);
  // The precision is the number of bytes from the field to the end of the header, so printf stops
  // there even if no NUL byte follows. For offset 4 it is 344.
  auto text = [&](const char *name, size_t offset) {
    printf("%s: <%.*s> \n", name, int(sizeof header - offset), start + offset);
  };

  printf("Analyze Header Dump of: <%s> \n", path);
  printf("sizeof_hdr: <%d> \n", hk.sizeof_hdr);
  // The offsets must match header_key: data_type follows the four bytes of sizeof_hdr, and db_name
  // follows the ten bytes of data_type.
  text("data_type", 4);
  text("db_name", 14);
  printf("extents: <%d> \n", hk.extents);
  printf("session_error: <%d> \n", hk.session_error);
  printf("regular: <%c> \n", hk.regular);
  printf("hkey_un0: <%c> \n", hk.hkey_un0);
  for (int i = 0; i < 8; i++) printf("dim[%d]: <%d> \n", i, dime.dim[i]);
  // A text field may fill its array without a closing NUL byte. The precision in this and the
  // later text formats equals the array length and keeps printf inside the field.
  printf("vox_units: <%.4s> \n", dime.vox_units);
  printf("cal_units: <%.8s> \n", dime.cal_units);
  printf("unused1: <%d> \n", dime.unused1);
  printf("datatype: <%d> \n", dime.datatype);
  printf("bitpix: <%d> \n", dime.bitpix);
  for (int i = 0; i < 8; i++) printf("pixdim[%d]: <%6.4f> \n", i, dime.pixdim[i]);
  printf("vox_offset: <%6.4f> \n", dime.vox_offset);
  printf("funused1: <%6.4f> \n", dime.funused1);
  printf("funused2: <%6.4f> \n", dime.funused2);
  printf("cal_max: <%6.4f> \n", dime.cal_max);
  printf("cal_min: <%6.4f> \n", dime.cal_min);
  // These two fields are floats, but %d needs an int. A plain cast would be undefined for values
  // beyond the range of int.
  printf("compressed: <%d> \n", limitToVoxel<int>(dime.compressed));
  printf("verified: <%d> \n", limitToVoxel<int>(dime.verified));
  printf("glmax: <%d> \n", dime.glmax);
  printf("glmin: <%d> \n", dime.glmin);
  printf("descrip: <%.80s> \n", hist.descrip);
  printf("aux_file: <%.24s> \n", hist.aux_file);
  // orient is a single char, printed as a number and not as a letter.
  printf("orient: <%d> \n", hist.orient);
  printf("originator: <%.10s> \n", hist.originator);
  printf("generated: <%.10s> \n", hist.generated);
  printf("scannum: <%.10s> \n", hist.scannum);
  printf("patient_id: <%.10s> \n", hist.patient_id);
  printf("exp_date: <%.10s> \n", hist.exp_date);
  printf("exp_time: <%.10s> \n", hist.exp_time);
  printf("hist_un0: <%.3s> \n", hist.hist_un0);
  printf("views: <%d> \n", hist.views);
  printf("vols_added: <%d> \n", hist.vols_added);
  printf("start_field:<%d> \n", hist.start_field);
  printf("field_skip: <%d> \n", hist.field_skip);
  printf("omax: <%d> \n", hist.omax);
  printf("omin: <%d> \n", hist.omin);
  printf("smax: <%d> \n", hist.smax);
  printf("smin: <%d> \n", hist.smin);
}

int main(int argc, char **argv) {
  readOptionLines(argc, argv, 1,
                  "<header file>\n\tdim[1] to dim[3] are the numbers of columns, rows and slices, "
                  "pixdim[1] to pixdim[3] the voxel size in mm.\n\tThe header can have either byte "
                  "order. Use grep -a to search the output: it can contain a NUL byte.",
                  {});
  const char *path = argv[1];

  if (!canOpen(path)) fail("Can't open:<%s>", path);
  dsr header = InputFile(path).value<dsr>();
  // The size field is compared in both byte orders. A stored 348 that reads as 1543569408 becomes
  // 348 again in `turned`, while `size` and the header stay as read.
  int32_t size = header.hk.sizeof_hdr, turned = size;
  reverseBytes(turned);
  if (size != sizeof header && turned != sizeof header)
    fail("%s: not an Analyze header, which starts with its own size, 348", path);
  // dim[0] decides whether the header is swapped. A 4 written in the other byte order reads as
  // 1024, and the numbers 1 to 15 read as 256 to 3840, all above the limit.
  if (header.dime.dim[0] < 0 || header.dime.dim[0] > 15) {
    swap_hdr(header);
    puts("This file has a different Endian type as your current program");
  }
  ShowHdr(path, header);
}
