// Brisca's library for pages of documents, "quorlmisc.dll". It looks for the page with quorlip's own DetectWidth.
#pragma once

#include "makers/brisca/quorlip.h"

// Whether the image, a side without its rim, has at most `most` parts of `whole` printed. `level`: light below which a dot is print.
int IsBlankPageEx(const BriscaImage* image, int most, int level, int whole);
int IsBlankPage(const BriscaImage* image, int percent, int level);
