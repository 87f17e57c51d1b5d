/*
 * Dumps data for inspection: the polar image goes straight from polarImage to WriteImg, while the
 * filters are recomputed from the bank and printed as text, scale by scale.
 */
#include "toolkit/volume/gabor_pieces.h"

#include <cstdio>

#include "lib/volume/volume_files.h"

void PolarizeImg(const ByteImage &image, Fvector2d centre) {
  WriteImg("PolarImg.img", polarImage(image, centre));
}

namespace {

// Prints one text line per matrix row, then a blank line that separates this block from the next.
void writeMatrix(OutputFile &file, const DenseMatrix &matrix) {
  for (int r = 0; r < matrix.rows; r++) {
    for (int c = 0; c < matrix.cols; c++) file.print("%7.4f  ", matrix[r][c]);
    file.print("\n");
  }
  file.print("\n");
}

}  // namespace

void CalculateAndSaveGaborFilters_ForVisualEffect(const GaborBank &bank) {
  OutputFile file("Gabor.view.text");
  for (int s = 0; s < bank.scales; s++)
    for (int n = 0; n < bank.orientations; n++) {
      printf("GetGabor (%d, %d)\n", s, n);
      const ComplexMatrix filter = Gabor(bank, s, n);
      file.print("Real (S,O)=(%d, %d)\n", s, n);
      writeMatrix(file, filter.real);
      file.print("Imginary (S,O)=(%d, %d)\n", s, n);
      writeMatrix(file, filter.imaginary);
    }
  file.close();
}
