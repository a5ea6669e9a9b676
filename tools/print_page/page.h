// What a page goes through before an engine prints it; the database has the numbers for each step.
#pragma once

#include "imaging/stoat.h"
#include "tools/print_page/picture.h"

struct Printing {
    std::u16string engine;
    tag_IQMode mode = IQ_MODE_PHOTO;
    tag_IQAdjustment adjustment = IQ_ADJUST_NORMAL;
    tag_IQScreen screen = IQ_SCREEN_MEDIUM;
    LONG bits = 1;  // of a dot
    LONG contrast = 3;
    LONG darkness = 3;
    LONG scale = 100;  // percent
    bool adaptsToPaper = false;
};

// The dots that the engine gets, from white (0) to full ones (255). Throws ComError when the database refuses.
Picture PreparePage(const Picture& page, const Printing& printing, ILumevance& database);
