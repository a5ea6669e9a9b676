#include "kit/driver/glass.h"

#include "kit/driver/driver.h"
#include "kit/settings/standard_settings.h"

// Wherever it comes from. The last size is the largest that the source takes: sheets whose size is looked for in it may be as
// large in the feeder, others would only get longer there.
static SDKRatC EndOfPage(SDKDriverBaseC& driver, Axis axis) {
    const TextItems sizes = GetPageSizes(driver);
    const bool isLargest = !sizes->empty() && driver.GetTag(tag::PageSize).GetAscii() == sizes->back().text;
    if (!isLargest || !driver.FindTagLong("DetectPageSize", 0))
        return driver.SDKDriverBaseC::GetAreaMaximum(axis).maximum;
    const Capabilities& can = driver.GetCapabilities();
    return (axis == Horizontal) != IsQuarterTurned(driver) ? can.width.maximum : can.length.maximum;
}

template <Axis axis>
void rules::StoreExtent(SDKTagBaseC& tag, int element, SDKRatC inches) {
    auto& driver = DriverOf<SDKDriverBaseC>(tag);
    constexpr bool isAcross = axis == Horizontal;
    const SDKRatC start = tag.Other(isAcross ? "XPositionInch" : "YPositionInch").GetRat();
    const SDKRatC end = EndOfPage(driver, axis);
    const auto isAll = [&] {  // to the last dot, which may be a part of one
        if (!(start <= 0)) return false;
        const Extent<int> across = driver.GetAxisLimits(Horizontal);  // its last step may leave the page
        if (!isAcross && driver.GetTagLong(tag::ImageWidth) + across.step < across.maximum) return false;
        const SDKRatC resolution = driver.GetTag(isAcross ? tag::XResolution : tag::YResolution).GetRat();
        return driver.GetAxisLimits(axis).maximum <= (inches * resolution).Whole();
    };
    tag.SetCellRat(element, driver.GetAreaMaximum(axis).maximum < end && isAll() ? end : inches);
}
template void rules::StoreExtent<Horizontal>(SDKTagBaseC&, int, SDKRatC);
template void rules::StoreExtent<Vertical>(SDKTagBaseC&, int, SDKRatC);
