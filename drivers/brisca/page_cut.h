// Pages in the hands of the maker's libraries, and the page that is cut out of a scan with the dark roller around it.
#pragma once

#include "kit/scan/page_image.h"
#include "makers/brisca/brisca_image.h"
#include "platform/system/optional_library.h"

namespace brisca {

// How the libraries see a page.
BriscaImage Describe(const PageImage& page, int dotsPerInch);
void CheckResult(DWORD result);  // throws error::OutOfMemory or error::General

// A part of the page. What lies beside it is white.
PageImage TakePart(const PageImage& page, int left, int top, int width, int lines);

struct PageCut {
    struct Part {  // dots
        int left = 0, top = 0, width = 0, lines = 0;
    };
    bool toItsSize = false;  // with this margin around it; otherwise a part of the page is taken
    bool straightens = false;
    int margin = 0;
    Part part;
    int usualLeft = 0, usualTop = 0;  // where the page lies on the scan when it can't be seen
    int pageWidth = 0;                // of the chosen size, when narrower sheets lie in its middle
    int dotsPerInch = 0;
    int wornLight = 0;                  // up to which a worn roller is seen; 0: it is as dark as usual
    int sheetLeft = 0, sheetWidth = 0;  // on the scan, if the scanner has measured it; width 0: it hasn't
};
// `search` has DetectWidth (makers/brisca/quorlip.h), `slant` rm_slant. Without them, the part is taken where it usually
// lies.
struct CutPage {
    PageImage image;
    int left = 0, top = 0;  // of the sheet's corner on it
};
CutPage CutOut(PageImage scan, const PageCut& cut, const OptionalLibrary& search,
               const OptionalLibrary& slant);

}  // namespace brisca
