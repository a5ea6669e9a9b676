// What the host does with each page between scanner and application.
//
// Pages come in 8 bits a sample, grey as ink (0 is white) and colour as light, at the size of the scanned window, which
// their tags tell. They leave as the settings want them.
#pragma once

#include <memory>

#include "kit/scan/page_filter.h"

class PloverDriverC;

namespace tag {
inline constexpr int PageSide = 30600;  // 0 front, 1 back; goes no further than this stage
}  // namespace tag

// Called on the application's thread before a scan starts; settings are those of the scan from here on.
std::unique_ptr<PageStage> MakePageStage(PloverDriverC& driver);
