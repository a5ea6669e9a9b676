// The attributes that open each page: how the scanner delivers it. What the application wanted otherwise is
// put right on the way there.
#include "kit/scan/page_repair.h"
#include "kit/scan/scan_hooks.h"
#include "kit/settings/standard_settings.h"

namespace {

// Values of Orientation by quarter turns, for a page fed with its top, left, bottom or right edge first.
constexpr int orientations[] = {1, 8, 3, 6};

// A driver may lack the setting: then the scanner has only one way.
void PutLong(ScanHooks& driver, int id, TagLong only = 1) {
    driver.PutTag(id, static_cast<LONG>(driver.GetTagLong(id, 0, only)));
}

int ScannedPlanes(const Capabilities& can) {
    const bool isByPlane = !can.planarConfigurations.empty() && can.planarConfigurations.front() == 2;
    return isByPlane ? 2 : can.pixelInterleaved ? 1 : repair::linesOfColours;
}

void PutSize(ScanHooks& driver, bool turned) {
    const auto putLong = [&](int id, int from) {
        driver.PutTag(id, static_cast<LONG>(driver.GetTagLong(from)));
    };
    const auto putRat = [&](int id, int from) { driver.PutTag(id, driver.GetTag(from).GetRat()); };
    putLong(tag::ImageWidth, turned ? tag::ImageLength : tag::ImageWidth);
    putLong(tag::ImageLength, turned ? tag::ImageWidth : tag::ImageLength);
    putRat(tag::XResolution, turned ? tag::YResolution : tag::XResolution);
    putRat(tag::YResolution, turned ? tag::XResolution : tag::YResolution);
}

}  // namespace

void ScanHooks::PutPageTags() {
    const Capabilities& can = GetCapabilities();
    PutLong(*this, tag::SamplesPerPixel);
    PutLong(*this, tag::BitsPerSample);
    PutLong(*this, tag::Compression);
    if (FindTag(tag::Group3Options)) PutLong(*this, tag::Group3Options);
    PutLong(*this, tag::PhotometricInterpretation, can.photometric[GetImageType()]);
    if (GetTagLong(tag::SamplesPerPixel) == 3) PutLong(*this, tag::PlanarConfiguration, ScannedPlanes(can));
    PutLong(*this, tag::FillOrder, can.fillOrder);
    PutTag(tag::LineAlignment, can.lineAlignment);

    int turn = can.deviceRotation ? 1 : GetSideOrientation(*this);
    if (turn % 2 == 0 && IsMirrored())
        turn = 6 - turn;  // what was left and right is top and bottom of the page
    if (turn != 1) PutTag(tag::Orientation, orientations[turn - 1]);
    PutSize(*this, turn % 2 == 0);

    // What the application chose, palettes included, is only seen in the mode.
    const TagLong mode = GetTagByName("Mode").GetLong();
    const bool palette = mode >> 16 != 0 && (mode & 0xFF) >= 4;
    PutTag(tag::ColorReduction, palette ? static_cast<LONG>(GetTagLong(tag::ColorReduction, 0, 3)) : 0);
    PutTag(tag::FourBitGrey, mode == (1 << 8 | 4) && can.grey4FromGrey8);
    if (can.rewritesJpegHeaders) PutTag(tag::JpegHeaders, 1);
}
