// What is checked before a page is touched, and the order of the filters.
#include "imaging/mink/pipeline.h"

#include <algorithm>

#include "imaging/mink/filters.h"
#include "imaging/specks.h"

namespace {

bool HasSubAreas(const ZELK_IMG_PRM& parameters) {
    return std::ranges::any_of(parameters.subAreas,
                               [](const ZELK_SUB_PRM& area) { return area.enable == 1; });
}

void CheckSubArea(const ZELK_IMG_INF& image, ZELK_SUB_PRM& area) {
    if (area.enable != 1) return;
    if (area.gamma > 1) throw IMG_FLT_ERR_SUBAREA;
    // An empty area is switched off and not refused, whatever its position.
    if (!area.dwWidth || !area.dwHeight) {
        area.enable = 0;
        return;
    }
    // Subtracting avoids a sum that wraps: 100 + 4,294,967,290 would come out as 94 and seem to
    // fit.
    const auto fits = [](DWORD from, DWORD length, DWORD all) { return from < all && length <= all - from; };
    if (!fits(area.dwLeft, area.dwWidth, image.dwWidth) || !fits(area.dwTop, area.dwHeight, image.dwHeight)) {
        throw IMG_FLT_ERR_SUBAREA;
    }
}

void CheckBinarisation(const ZELK_IMG_INF& image, ZELK_IMG_PRM& parameters) {
    const int bits = image.bitsPixel, mode = parameters.binaryMode;
    const bool grey = bits == 4 || bits == 8;
    // Sub-areas stay unchecked here, and FilterPage doesn't use them in this mode either.
    if (mode == KeepLevels) return;
    if (mode == FixedThreshold && !grey) throw IMG_FLT_ERR_BINARY;
    if (mode == Halftone && bits != 8) throw IMG_FLT_ERR_DITHER;
    for (ZELK_SUB_PRM& area : parameters.subAreas) CheckSubArea(image, area);
    // Asked only after the loop, which may have switched off empty areas.
    const bool subAreas = HasSubAreas(parameters);
    // The areas were checked against the uncropped image, and cropping would shift what lies under
    // them.
    if (subAreas && (bits != 8 || parameters.crop == 1)) throw IMG_FLT_ERR_SUBAREA;
    if (mode == DynamicThreshold && (!grey || subAreas)) throw IMG_FLT_ERR_DTH;
    if (mode == TextAndPhoto && (bits != 8 || subAreas)) throw IMG_FLT_ERR_ASEPARATION;
}

void ReverseRows(const Page& page) {
    // Of five rows, 0 and 4 then 1 and 3 change places, and row 2 stays.
    for (int top = 0, bottom = page.height - 1; top < bottom; top++, bottom--) {
        std::swap_ranges(page.Row(top), page.Row(top) + page.rowBytes, page.Row(bottom));
    }
}

}  // namespace

void CheckParameters(const ZELK_IMG_INF& image, ZELK_IMG_PRM& parameters) {
    // For these callers both fields count as 0, whatever they hold.
    if (parameters.verNo < 2) parameters.fixedPosition = parameters.contrast = 0;
    const int bits = image.bitsPixel;
    if (image.inLineAlign != 32 || image.outLineAlign != 32) throw IMG_FLT_ERR_OTHERS;
    if (parameters.gamma > 1 || (parameters.gamma && bits != 4 && bits != 8 && bits != 24))
        throw IMG_FLT_ERR_GAMMA;
    if (parameters.whiteLevel == 1 && (bits == 1 || bits == 24)) throw IMG_FLT_ERR_WLEVEL;
    CheckBinarisation(image, parameters);
    if (parameters.noise_matrix && bits != 1 && parameters.binaryMode == KeepLevels)
        throw IMG_FLT_ERR_REMOVENOISE;
    if (parameters.invert == 1 && bits == 24) throw IMG_FLT_ERR_INVERT;
}

void ChangePage(ZELK_IMG_INF& image, const std::function<void(Page& page)>& change) {
    // Outside the try: if the image is refused, there is nothing to put back.
    Page page(image);
    const auto finish = [&] {
        if (image.dataUpDown == 1) ReverseRows(page);
        Deliver(page, image);
    };
    if (image.dataUpDown == 1) ReverseRows(page);
    try {
        change(page);
    } catch (...) {
        // The filter may have replaced the page or changed it halfway. The rows still have to
        // return to the caller's order, and the fields have to match them.
        finish();
        throw;
    }
    // Not inside the try, or an error in Deliver would reverse the rows a second time.
    finish();
}

// Both filters get the same `paper`, so what Deskew finds there serves Crop too.
void AlignPage(Page& page, ZELK_IMG_PRM& parameters, PaperSearch paper) {
    if (parameters.deskew) Deskew(page, parameters, paper);
    if (parameters.crop) Crop(page, parameters, paper);
}

void FilterPage(Page& page, const ZELK_IMG_PRM& parameters) {
    const int mode = parameters.binaryMode;
    // The dynamic threshold needs the border to tell the paper's edge from a shadow.
    const bool borderLast = mode == DynamicThreshold;
    if (parameters.autoBdrRmvl == 1 && !borderLast) RemoveBorder(page, parameters);
    if (parameters.whiteLevel == 1) WhitenPaper(page);
    // This branch needs no late border removal: CheckBinarisation refuses the dynamic threshold
    // together with sub-areas.
    if (mode != KeepLevels && HasSubAreas(parameters)) {
        BinariseWithSubAreas(page, parameters);
    } else {
        AdjustTones(page, parameters);
        Binarise(page, parameters);
        if (parameters.autoBdrRmvl == 1 && borderLast) RemoveBorder(page, parameters);
    }
    if (parameters.noise_matrix && parameters.noise_kind)
        RemoveDust(page.AsWritable(), parameters.noise_matrix, page.DotsPerInch());
    else if (parameters.noise_matrix)
        RemoveSpecks(page.AsWritable(), parameters.noise_matrix, false);
    // Painted white before the inversion, so an inverted page ends up with a black frame.
    if (parameters.borderInterval) PaintFrame(page, parameters.borderInterval);
    if (parameters.invert == 1) Invert(page);
    if (parameters.flip_H == 1) Mirror(page);
}
