// Where on the scanner a page may lie, in the directions of the delivered page.
#include <algorithm>

#include "kit/driver/driver.h"
#include "kit/settings/capability_reader.h"
#include "kit/settings/standard_settings.h"

namespace {

// The scanner's own axis behind an axis of the page.
const Capabilities::Axis& ScannerAxis(SettingOwner& driver, Axis axis) {
    const Capabilities& can = driver.GetCapabilities();
    return (axis == Horizontal) != IsQuarterTurned(driver) ? can.width : can.length;
}

// Steps in pixels. Negative ones are whole bytes of a line.
int ToPixels(int step, int bitsPerSample) {
    if (step >= 0) return std::max(step, 1);
    const int bits = bitsPerSample >= 9   ? 16
                     : bitsPerSample >= 5 ? 8
                     : bitsPerSample == 3 ? 4
                                          : std::max(bitsPerSample, 1);
    return std::max(-8 * step / bits, 1);
}

int RoundDown(std::int64_t dots, int step) {
    return static_cast<int>(dots / step * step);
}

int RoundUp(std::int64_t dots, int step) {
    return RoundDown(dots + step - 1, step);
}

}  // namespace

Extent<SDKRatC> SDKDriverBaseC::GetAreaMaximum(Axis axis) {
    const PageDimensions page = GetPageDimensions(*this, true);
    const Capabilities::Axis& scanner = ScannerAxis(*this, axis);
    const SDKRatC resolution = GetTag(axis == Horizontal ? tag::XResolution : tag::YResolution).GetRat();
    Extent<SDKRatC> area{.minimum = std::max<SDKRatC>(scanner.minimum, scanner.minimumDots / resolution),
                         .maximum = axis == Horizontal ? page.width : page.length};
    if (scanner.maximum.numerator != 0) area.maximum = std::min<SDKRatC>(area.maximum, scanner.maximum);
    area.minimum = std::min(area.minimum, area.maximum);
    return area;
}

Extent<int> SDKDriverBaseC::GetAxisLimits(Axis axis) {
    const Extent<SDKRatC> area = GetAreaMaximum(axis);
    const Capabilities::Axis& scanner = ScannerAxis(*this, axis);
    const SDKRatC resolution = GetTag(axis == Horizontal ? tag::XResolution : tag::YResolution).GetRat();
    const int bits = static_cast<int>(GetTagLong(tag::BitsPerSample, 0, 1));
    const int limitStep = ToPixels(scanner.limitStep, bits);

    std::int64_t most = (area.maximum * resolution).Whole();
    if (scanner.maximumDots) most = std::min<std::int64_t>(most, scanner.maximumDots);
    const std::int64_t least =
        std::max<std::int64_t>({(area.minimum * resolution).Whole(), scanner.minimumDots, 1});
    const int maximum = RoundDown(most, limitStep);
    return {.minimum = std::min(RoundUp(least, limitStep), maximum),
            .maximum = maximum,
            .step = ToPixels(scanner.step, bits)};
}

// A page that is fed sideways needs room for its length.
bool SDKDriverBaseC::FitsPageSize() {
    SDKTagBaseC* pageSize = FindTag(tag::PageSize);
    if (!pageSize) return false;
    const SDKChoiceBaseC sizes = pageSize->GetChoice();
    const SDKAsciiChoiceItemC* size = sizes.FindAsciiItem(pageSize->GetAscii());
    return size && UnpackRatio(size->flag) <= SDKRatC(GetCapabilities().width.maximum) * SDKRatC(105, 100);
}

void SDKDriverBaseC::ReloadPageSizes() {
    ReadPageSizes(SDKKeyTableC(GetCapabilityTable(), State().model), State().capabilities);
}
