// What the host does with the pages of a scan, from the settings: pages are straightened, cropped and made black and
// white by mink. What it does the scanner mustn't do as well.
#pragma once

#include <optional>

#include "drivers/wendrel/driver.h"
#include "imaging/mink.h"

// The settings that make the host filter pages at all.
bool NeedsFilter(SettingOwner& driver, bool bothSides);

struct SideFilter {
    ZELK_IMG_PRM parameters;
    int scannedBits = 1;            // a pixel, that the filter needs
    bool isColourNegative = false;  // mink reverses other pages only
    std::optional<RECT> area{};     // to be cut out of the page that the filter has made

    // Then the scanner delivers all levels as they are.
    bool SetsBrightness() const;
    bool SetsContrast() const { return parameters.whiteLevel || parameters.contrast; }
};

// `side` is a value of "Window". Who looks for the paper's edges needs levels as they are: a lighter picture has a lighter
// backing. Its tone is made behind the search.
SideFilter MakeSideFilter(WendrelDriverC& driver, int side, bool findsEdges);
