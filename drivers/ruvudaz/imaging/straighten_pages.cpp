#include "drivers/ruvudaz/imaging/straighten_pages.h"

#include <algorithm>

#include "imaging/page_search.h"
#include "imaging/tones.h"
#include "kit/settings/standard_settings.h"
#include "platform/window/wait_cursor.h"

namespace {

// Where the page lies in a recording that takes a scanner's place.
constexpr PageCorners recordedGrey{{360, 101}, {2069, 66}, {403, 2302}, {2116, 2264}};
constexpr PageCorners recordedColour{{448, 90}, {2162, 79}, {460, 2303}, {2178, 2290}};

constexpr int leastWidth = 64;  // narrower things are no pages

}  // namespace

StraightenPages::StraightenPages(RuvudazDriverC& driver, bool binarises, std::shared_ptr<const Tones> tones)
    : findPage_(driver.GetTagLong("Cropping")
                    ? driver.Libraries().skew.Find<decltype(CalcDetectSkew)>("CalcDetectSkew")
                    : nullptr),
      binarisation_(driver.Libraries().dropout),
      tones_(std::move(tones)),
      isReversed_(driver.GetTagLong("ReverseImageFormat") != 0),
      isSimulated_(driver.Device().IsNoDevice()) {
    SDKTagBaseC& accuracy = driver.GetTagByName("CroppingArgument");
    accuracy_ = accuracy.IsEnabled() ? static_cast<DWORD>(std::min<TagLong>(accuracy.GetLong() + 1, 4)) : 0;
    if (!binarises) return;
    front_ = driver.GetBinarizationParams();
    const KeyValue back(driver.GetTag(tag::Window), -1);
    back_ = driver.GetBinarizationParams();
}

void StraightenPages::Process(WholePage page) {
    for (const int tag : {tag::XPosition, tag::YPosition}) page.Take(tag);  // no longer true
    const LONG outputDepth = page.Take(tag::OutputDepth).value_or(8);
    if (page[tag::LastPageSide] > 1) page.Set(tag::LastPageSide, 0);
    if (!page.IsRaw() || page.data.empty()) return Deliver(std::move(page));

    const WaitCursor wait;
    PageImage pixels = page.TakeImage();
    const bool isBitonal = pixels.bits == 1;
    if (isBitonal) pixels = ToGrey(pixels);
    const bool isBack = page[tag::LastPageSide] != 0;
    if (pixels.bits >= 8) {
        pixels = Straighten(std::move(pixels));
        if (tones_) ApplyTone(pixels, isBack);
    }
    if (pixels.bits == 8) {
        if (front_)
            pixels = Binarise(binarisation_, pixels, isBack ? *back_ : *front_);
        else if (outputDepth == 4)
            pixels = To4Bits(pixels);
        else if (isBitonal)
            pixels = ToBitonal(pixels);
    }
    Deliver(std::move(page), std::move(pixels));
}

void StraightenPages::ApplyTone(PageImage& page, bool isBack) const {
    const ToneTable& light = isBack ? tones_->back() : tones_->front();
    MapTones({page.Row(0), page.rowBytes, page.width, page.lines}, IsInk(page) ? ForInk(light) : light);
}

PageImage StraightenPages::Straighten(PageImage page) const {
    const bool isDark = IsInk(page);
    const PixelRows rows{page.Row(0), page.rowBytes, page.width, page.lines, page.bits};
    std::optional<FoundPage> found = FindPage(findPage_, rows, isDark, accuracy_);
    if (!found) return page;
    const PageCorners& recorded = page.bits == 24 ? recordedColour : recordedGrey;
    if (isSimulated_ && recorded.bottomRight.x < page.width && recorded.bottomLeft.y < page.lines)
        found->corners = recorded;

    const TurnedArea area = WithoutHalfDots(found->Area(), rows);
    if (area.width < leastWidth || area.lines <= 0) return page;
    if (area.angle == 0) {
        const int left = std::clamp(area.Left(), 0, page.width - 1),
                  top = std::clamp(area.Top(), 0, page.lines - 1);
        const int width = std::min(area.width, page.width - left),
                  lines = std::min(area.lines, page.lines - top);
        return Cut(std::move(page), left, top, width, lines);
    }
    PageImage upright(area.width, area.lines, page.bits);
    TurnUpright(rows, area, isDark ? 0 : 255, upright.Row(0), upright.rowBytes);
    return upright;
}
