/*
 * Runs pages through mink on the host, then cuts out the chosen area and inverts levels where
 * needed. Process looks up the filters that the page's note names, ParametersFor fits them to the
 * real size of the image, and Execute applies them. The parameters of a front are kept in front_
 * for the back that follows, so a front has to come before its back.
 */
#include "drivers/wendrel/imaging/filter_pages.h"

#include <algorithm>

#include "imaging/row_bands.h"
#include "platform/system/debug.h"

// Mirrors dots about the middle of the page: at width 1000, x 10 becomes 989. The left and right
// corners also swap, so that the left one is still left after mirroring.
void LieAsFront(ZELK_IMG_PRM& back, const ZELK_IMG_PRM& front, int width) {
    back.deskewAngle = -front.deskewAngle;
    const LONG last = width - 1;
    back.cropTopX = last - front.cropTopX;
    back.cropTopY = front.cropTopY;
    back.cropBtmX = last - front.cropBtmX;
    back.cropBtmY = front.cropBtmY;
    back.cropLftX = last - front.cropRitX;
    back.cropLftY = front.cropRitY;
    back.cropRitX = last - front.cropLftX;
    back.cropRitY = front.cropLftY;
}

void ClipAreas(ZELK_IMG_PRM& how, int lines) {
    const auto end = static_cast<DWORD>(lines);
    for (ZELK_SUB_PRM& area : how.subAreas)
        area.dwHeight = area.dwTop < end ? std::min(area.dwHeight, end - area.dwTop) : 0;
}

// Without its front, a back has to be looked at itself.
ZELK_IMG_PRM FilterPages::ParametersFor(bool isFront, int width, int lines) {
    ZELK_IMG_PRM how = (isFront ? filters_->front : filters_->back).parameters;
    if (!isFront && front_)
        LieAsFront(how, *front_, width);
    else if (!isFront)
        how.deskew = std::min<BYTE>(how.deskew, 1), how.crop = std::min<BYTE>(how.crop, 1);
    ClipAreas(how, lines);
    how.paperWidth = static_cast<WORD>(filters_->width);
    how.paperLines = static_cast<WORD>(filters_->lines);
    // Zero when cropping, which finds the size itself; otherwise never more than the image has.
    how.fixSizeX = how.crop ? 0 : static_cast<DWORD>(std::min(filters_->width, width));
    how.fixSizeY = how.crop ? 0 : static_cast<DWORD>(std::min(filters_->lines, lines));
    return how;
}

// As much of it as lies on the page.
static PageImage CutOut(PageImage page, const RECT& area) {
    // Held inside the page, so that an area wholly to the right of it, say from 1200 to 1500 on
    // 1000 dots, still yields one column, 999.
    const int left = std::min<int>(area.left, page.width - 1), top = std::min<int>(area.top, page.lines - 1);
    return Cut(std::move(page), left, top, std::min<int>(area.right, page.width) - left,
               std::min<int>(area.bottom, page.lines) - top);
}

void FilterPages::Process(WholePage page) {
    const auto [isFront, filters] = page.TakeNote<PageNote>().value_or(PageNote{});
    OutputDebugString(isFront ? "[FLTTHREAD:SDK_MSG_TAG_LONG] Front = TRUE\n"
                              : "[FLTTHREAD:SDK_MSG_TAG_LONG] Front = FALSE\n");
    // Done before the early returns: a front that passes unfiltered must not leave its back the
    // position of an earlier sheet.
    if (isFront) front_.reset();
    filters_ = chosen_.Get(filters);
    if (!filters_ || page.data.empty()) return Deliver(std::move(page));
    PageImage image = page.TakeImage(4);
    if (image.lines == 0) return Deliver(std::move(page));

    ZELK_IMG_PRM how = ParametersFor(isFront, image.width, image.lines);
    image = mink_.Execute(std::move(image), filters_->dotsPerInch, how);
    // Kept only after Execute, and used for one back at most.
    if (isFront)
        front_ = how;
    else
        front_.reset();
    const SideFilter& filter = isFront ? filters_->front : filters_->back;
    if (filter.area) image = CutOut(std::move(image), *filter.area);
    const bool isNegative = filter.isColourNegative;
    if (image.bits == 4 || image.bits == 8 || isNegative) {  // applications count ink in grey pages
        ForRowBands(image.lines, image.rowBytes, [&](int first, int end) {
            std::transform(image.Row(first), image.Row(end), image.Row(first), std::bit_not<std::uint8_t>());
        });
    }
    page.SetImage(std::move(image));
    Deliver(std::move(page));
}
