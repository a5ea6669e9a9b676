// The page filters of mink.dll, for pages in memory.
#pragma once

#include "imaging/mink.h"
#include "kit/scan/page_image.h"
#include "platform/system/optional_library.h"

class MinkLibrary {
  public:
    explicit operator bool() const { return static_cast<bool>(library_); }

    // Both throw error::FilterMissing, error::ImageFilterFailed or error::OutOfMemory.
    void Load();  // unless it is there
    // Rows of `page` are padded to 4 bytes (WholePage::TakeImage), 4 and 8 bits have the largest value for white. Those of
    // the result aren't padded.
    PageImage Execute(PageImage page, int dotsPerInch, ZELK_IMG_PRM& parameters) const;

  private:
    OptionalLibrary library_;
    decltype(ZELK_ImgFlt_Execute)* execute_ = nullptr;
};
