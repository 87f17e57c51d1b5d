// Writes intermediate results of the Gabor features to files, for inspection.
#pragma once

#include "lib/volume/gabor.h"

// Writes PolarImg.img, the polar image from which the features are computed.
void PolarizeImg(const ByteImage &image, Fvector2d centre);

// Writes Gabor.view.text, the coefficients of all filters.
void CalculateAndSaveGaborFilters_ForVisualEffect(const GaborBank &bank);
