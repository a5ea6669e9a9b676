/*
 * Straightens and crops raw pages, applies tones that were left to the host and brings the pixels
 * to their final depth. The constructor reads the settings once, with separate black and white
 * parameters for front and back; Process then uses them for each page. The order matters: bitonal
 * pages become grey first, straightening comes before tones, and reducing the depth comes last.
 * Pages that aren't raw or have no data go on with only their tags and notes changed.
 */
#include "drivers/ruvudaz/imaging/straighten_pages.h"

#include <algorithm>

#include "imaging/tones.h"
#include "platform/window/wait_cursor.h"

namespace {

// Where the page lies in a recording that takes a scanner's place.
constexpr TurnedArea recordedGrey{1237, 1183.25, 1710, 2202, 0};
constexpr TurnedArea recordedColour{1312, 1190.5, 1715, 2214, 0};

}  // namespace

StraightenPages::StraightenPages(RuvudazDriverC& driver, bool binarises, bool isReversed,
                                 std::shared_ptr<const Tones> tones)
    : straightens_(driver.GetTagLong("Cropping") && driver.Libraries().skew),
      binarisation_(driver.Libraries().dropout),
      tones_(std::move(tones)),
      isReversed_(isReversed),
      isSimulated_(driver.Device().IsNoDevice()),
      dotsPerInch_(static_cast<int>(driver.GetTag(tag::XResolution).GetRat().Whole())) {
    constexpr int accuracies[] = {12, 25, 37};  // of the lower choices
    SDKTagBaseC& accuracy = driver.GetTagByName("CroppingArgument");
    const auto chosen = static_cast<std::size_t>(accuracy.GetLong());
    // Choice 1 gives 25. A disabled setting, a higher choice or a negative one, which the cast
    // makes huge, leaves the default.
    if (accuracy.IsEnabled() && chosen < std::size(accuracies)) accuracy_ = accuracies[chosen];
    if (!binarises) return;
    front_ = driver.GetBinarizationParams();
    const KeyValue back(driver.GetTag(tag::Window), -1);
    // Front and back are set together or not at all; Process relies on this when it tests only the
    // front.
    back_ = driver.GetBinarizationParams();
}

void StraightenPages::Process(WholePage page) {
    for (const int tag : {tag::XPosition, tag::YPosition}) page.Take(tag);  // no longer true
    const int outputDepth = page.TakeNote<OutputDepth>().value_or(OutputDepth{}).bits;
    // A side above 1 is treated as the front.
    if (page[tag::LastPageSide] > 1) page.Set(tag::LastPageSide, 0);
    if (!page.IsRaw() || page.data.empty()) return Deliver(std::move(page));

    const WaitCursor wait;
    PageImage pixels = page.TakeImage();
    const bool isBitonal = pixels.bits == 1;
    if (isBitonal) pixels = ToGrey(pixels);
    const bool isBack = page[tag::LastPageSide] != 0;
    if (pixels.bits >= 8) {
        // Blending would invent greys between black and white, so pages that end as black and
        // white take the nearest dot.
        pixels = Straighten(std::move(pixels),
                            front_ || isBitonal ? TurnedBytes::Nearest : TurnedBytes::BlendedOfFour);
        if (tones_) ApplyTone(pixels, isBack);
    }
    // Colour pages skip all of this and keep their 24 bits.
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
    // With a single table, front and back are the same element, so it serves both sides. There
    // must be at least one by the time a page arrives.
    const ToneTable& light = isBack ? tones_->back() : tones_->front();
    MapTones(page.AsWritable(), IsInk(page) ? ForInk(light) : light);
}

PageImage StraightenPages::Straighten(PageImage page, TurnedBytes bytes) const {
    if (!straightens_) return page;
    const bool isDark = IsInk(page);
    const PixelRows rows = page.Rows();
    ScannedSheet sheet(rows, dotsPerInch_, {.countsInk = isDark, .accuracy = accuracy_});
    const auto& paper = sheet.Paper();
    TurnedArea area = paper ? TurnedArea(*paper) : AllOf(rows, sheet.Angle());
    const TurnedArea& recorded = page.bits == 24 ? recordedColour : recordedGrey;
    // The recorded place is used only where it fits within the page; the angle is still the one
    // that was found.
    if (paper && isSimulated_ && recorded.Left() + recorded.width < page.width &&
        recorded.Top() + recorded.lines < page.lines)
        area = {recorded.middleX, recorded.middleY, recorded.width, recorded.lines, area.angle};

    // An upright page needs no turning, so its pixels are cut out as they are.
    if (area.angle == 0) {
        const RECT place = BoundsOf(area, rows);
        return Cut(std::move(page), place.left, place.top, place.right - place.left,
                   place.bottom - place.top);
    }
    PageImage upright(area.width, area.lines, page.bits);
    TurnUpright(rows, area, isDark ? 0 : 255, upright.Row(0), upright.rowBytes, bytes);
    return upright;
}
