// Files for a look at what the Gabor features are made of.
#pragma once

#include "lib/volume/gabor.h"

// PolarImg.img: the polar image that features are taken from.
void PolarizeImg(const ByteImage &image, Fvector2d centre);

// Gabor.view.text: the numbers of all filters.
void CalculateAndSaveGaborFilters_ForVisualEffect(const GaborBank &bank);
