/*
 * Checks the messages, the size of the polar image and the layout of the filter listing.
 */
#include "toolkit/volume/gabor_pieces.h"

#include <algorithm>

#include "tests/support/support.h"

TEST(GaborPieces, AreWritten) {
  WorkingFolder folder;
  GaborBank bank;
  bank.halfWidth = 1;
  const Outcome outcome = runHere([&] {
    PolarizeImg(ByteImage(8, 8, 1), {7, 4});
    CalculateAndSaveGaborFilters_ForVisualEffect(bank);
  });
  EXPECT_EQ(outcome.out.find("Polariing image ... finished\nGetGabor (0, 0)\nGetGabor (0, 1)\n"),
            0u);
  EXPECT_EQ(readText("PolarImg.img").size(), 64u);
  const std::string text = readText("Gabor.view.text");
  // There are 4 * 6 filters with two parts each. A part takes a header, three rows for halfWidth 1
  // and a blank line.
  EXPECT_EQ(std::count(text.begin(), text.end(), '\n'), 24 * 2 * 5);
  EXPECT_EQ(text.find("Real (S,O)=(0, 0)\n"), 0u);
  EXPECT_NE(text.find("\n\nImginary (S,O)=(3, 5)\n"), std::string::npos);
}
