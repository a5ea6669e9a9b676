// The attributes that open each page: how the scanner delivers it. What the application wanted otherwise is
// put right on the way there.
#include "kit/driver/driver.h"
#include "kit/settings/standard_settings.h"

namespace {

// Values of Orientation by quarter turns, for a page fed with its top, left, bottom or right edge first.
constexpr int orientations[] = {1, 8, 3, 6};

void PutLongs(SDKDriverBaseC& driver, std::initializer_list<int> ids) {
    for (const int id : ids) driver.PutTag(id, static_cast<LONG>(driver.GetTagLong(id)));
}

void PutSize(SDKDriverBaseC& driver, bool turned) {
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

void SDKDriverBaseC::SendWindowTags() {
    const Capabilities& can = GetCapabilities();
    PutLongs(*this, {tag::SamplesPerPixel, tag::BitsPerSample, tag::Compression});
    if (FindTag(tag::Group3Options)) PutLongs(*this, {tag::Group3Options});
    PutLongs(*this, {tag::PhotometricInterpretation});
    if (FindTag(tag::PlanarConfiguration) && GetTagLong(tag::SamplesPerPixel) == 3) {
        PutLongs(*this, {tag::PlanarConfiguration});
    }
    PutLongs(*this, {tag::FillOrder});
    PutTag(tag::LineAlignment, can.lineAlignment);

    const int turn = can.deviceRotation ? 1 : GetFeedOrientation(*this);
    if (turn != 1) PutTag(tag::Orientation, orientations[turn - 1]);
    PutSize(*this, turn % 2 == 0);

    // What the application chose, palettes included, is only seen in the mode.
    const TagLong mode = GetTagByName("Mode").GetLong();
    const bool palette = mode >> 16 != 0 && (mode & 0xFF) >= 4;
    PutTag(tag::ColorReduction, palette ? static_cast<LONG>(GetTagLong(tag::ColorReduction, 0, 3)) : 0);
    PutTag(tag::FourBitGrey, mode == (1 << 8 | 4) && can.grey4FromGrey8);
    if (can.rewritesJpegHeaders) PutTag(tag::JpegHeaders, 1);
}
