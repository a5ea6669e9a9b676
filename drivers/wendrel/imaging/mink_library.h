// The page filters of mink.dll, for pages in memory.
#pragma once

#include "imaging/mink.h"
#include "kit/scan/page_image.h"
#include "platform/system/optional_library.h"

class MinkLibrary {
  public:
    MinkLibrary() = default;
    explicit MinkLibrary(OptionalLibrary library);  // that somebody has loaded and looked at

    explicit operator bool() const { return static_cast<bool>(library_); }

    // Both throw error::FilterMissing, error::ImageFilterFailed or error::OutOfMemory.
    void Load();  // unless it is there
    // Rows of `page` are padded to 4 bytes (WholePage::TakeImage), 4 and 8 bits have the largest value for white. Those of
    // the result aren't padded.
    PageImage Execute(PageImage page, int dotsPerInch, ZELK_IMG_PRM& parameters) const;

    // For its other functions: null when it lacks one. They work on a record of the page, with rows as above, and what
    // they have made of it is taken out again.
    template <typename Function>
    Function* Find(const char* name) const {
        return library_.Find<Function>(name);
    }
    static ZELK_IMG_INF Describe(const PageImage& page, int dotsPerInch);
    static PageImage TakeResult(int code, const ZELK_IMG_INF& record, PageImage page);

  private:
    OptionalLibrary library_;
    decltype(ZELK_ImgFlt_Execute)* execute_ = nullptr;
};

void CloseGaps(PageImage& page);  // rows are no longer padded
