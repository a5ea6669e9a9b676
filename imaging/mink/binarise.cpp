// From levels to black and white, the whole page in one way or parts of it in their own.
#include <algorithm>
#include <vector>

#include "imaging/mink/edges.h"
#include "imaging/mink/filters.h"

namespace {

// Lightens a photo, so that halftoning keeps its shadows open.
constexpr ToneTable photoTones = {
    0,   15,  21,  27,  31,  35,  38,  42,  45,  47,  50,  53,  55,  58,  60,  62,   //
    64,  66,  68,  70,  72,  74,  76,  78,  79,  81,  83,  85,  86,  88,  89,  91,   //
    92,  94,  95,  97,  98,  100, 101, 103, 104, 105, 107, 108, 109, 111, 112, 113,  //
    114, 116, 117, 118, 119, 121, 122, 123, 124, 125, 126, 128, 129, 130, 131, 132,  //
    133, 134, 135, 136, 137, 139, 140, 141, 142, 143, 144, 145, 146, 147, 148, 149,  //
    150, 151, 152, 153, 154, 155, 156, 156, 157, 158, 159, 160, 161, 162, 163, 164,  //
    165, 166, 167, 168, 168, 169, 170, 171, 172, 173, 174, 174, 175, 176, 177, 178,  //
    179, 180, 180, 181, 182, 183, 184, 185, 185, 186, 187, 188, 189, 189, 190, 191,  //
    192, 193, 193, 194, 195, 196, 196, 197, 198, 199, 199, 200, 201, 202, 203, 203,  //
    204, 205, 206, 206, 207, 208, 208, 209, 210, 211, 211, 212, 213, 214, 214, 215,  //
    216, 216, 217, 218, 218, 219, 220, 221, 221, 222, 223, 223, 224, 225, 225, 226,  //
    227, 227, 228, 229, 229, 230, 231, 231, 232, 233, 233, 234, 235, 235, 236, 237,  //
    237, 238, 239, 239, 240, 241, 241, 242, 243, 243, 244, 244, 245, 246, 246, 247,  //
    248, 248, 249, 249, 250, 251, 251, 252, 253, 253, 254, 254, 255, 255, 255, 255,  //
    255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255,  //
    255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255,  //
};

// A pixel becomes black when either version of the page has it black: the dynamic threshold, which
// keeps text, or the halftone of a lightened copy. As 1 is black in these rows, OR joins the two.
Page SeparateTextAndPhoto(const Page& page, int halftoneKind) {
    constexpr int textSensitivity = 3;
    Page result = ApplyDynamicThreshold(page, textSensitivity);
    // The tone table changes pixels in place, so it gets a copy; the page passed in stays as it
    // is.
    Page photo = Cut(page, 0, 0, page.width, page.height);
    ApplyTable(photo, photoTones);
    photo = ApplyHalftone(photo, halftoneKind);
    // One pointer runs through the photo in step with the bytes of the result, padding included.
    // This relies on both having equally long rows that follow each other without a gap.
    const BYTE* other = photo.Row(0);
    for (BYTE& byte : result.Rows(0, result.height)) byte |= *other++;
    return result;
}

// Pixels cut from the page, and the place they go back to, already limited to the page.
struct SubArea {
    Page pixels;
    int left, top;
};

// What lies on the page: an earlier filter may have cut it.
SubArea TakeSubArea(const Page& page, const ZELK_SUB_PRM& area) {
    // Compared as unsigned numbers, so that a huge value becomes the size and not a negative
    // place.
    const auto inside = [](DWORD at, int size) {
        return static_cast<int>(std::min(at, static_cast<DWORD>(size)));
    };
    const int left = inside(area.dwLeft, page.width), top = inside(area.dwTop, page.height);
    // The size is limited to what remains after the start: on a page 1000 wide, left 900 and width
    // 300 give 100 columns; left 1200 becomes 1000 and gives none.
    return {Cut(page, left, top, inside(area.dwWidth, page.width - left),
                inside(area.dwHeight, page.height - top)),
            left, top};
}

// Only the brightness goes into otherwise default parameters, so the tone settings of the page
// don't reach the area.
Page BinariseSubArea(Page pixels, const ZELK_SUB_PRM& area) {
    ZELK_IMG_PRM tones;
    tones.bright = area.brightness;
    AdjustTones(pixels, tones);
    if (area.binaryMode == FixedThreshold) return FindDark(pixels, area.threshold);
    // A fixed threshold has returned by now, so the kind matters for halftones only.
    if (area.halftoneKind > 4) throw IMG_FLT_ERR_MEMORY;
    return ApplyHalftone(pixels, area.halftoneKind);
}

}  // namespace

// Puts the result in place of the page. KeepLevels leaves the page alone, and an unknown mode
// throws before anything changes.
void Binarise(Page& page, const ZELK_IMG_PRM& parameters) {
    switch (parameters.binaryMode) {
        case FixedThreshold: page = FindDark(page, parameters.threshold); return;
        case Halftone: page = ApplyHalftone(page, parameters.halftoneKind); return;
        case DynamicThreshold: page = ApplyDynamicThreshold(page, parameters.dth_level); return;
        case TextAndPhoto: page = SeparateTextAndPhoto(page, parameters.halftoneKind); return;
        case KeepLevels: return;
        default: throw IMG_FLT_ERR_OTHERS;
    }
}

// The areas are cut out and finished first, because toning and binarising the page overwrite the
// levels they are made from. An error in an area therefore leaves the page untouched. Where areas
// overlap, the later one wins.
void BinariseWithSubAreas(Page& page, const ZELK_IMG_PRM& parameters) {
    std::vector<SubArea> areas;
    for (const ZELK_SUB_PRM& area : parameters.subAreas) {
        if (area.enable != 1) continue;
        areas.push_back(TakeSubArea(page, area));
        areas.back().pixels = BinariseSubArea(std::move(areas.back().pixels), area);
    }
    AdjustTones(page, parameters);
    Binarise(page, parameters);
    for (const SubArea& area : areas) {
        // An area that lies beside the page has no width or no height, and nothing is copied.
        for (int y = 0; y < area.pixels.height && area.pixels.width; y++) {
            CopyPixels(area.pixels, 0, y, page, area.left, area.top + y, area.pixels.width);
        }
    }
}
