// Where no colour is to vanish the scanner sends the page in colour, and the maker's library makes grey or black and
// white of it. (Red, green or blue the scanner leaves out itself.)
#include <algorithm>

#include "drivers/ruvudaz/driver.h"
#include "drivers/ruvudaz/imaging/binarization.h"
#include "platform/system/ini.h"

namespace {

PagePieces DataOf(std::deque<SDKMsgPtr> messages) {
    PagePieces pieces;
    for (SDKMsgPtr& message : messages) {
        if (auto data = Take<SDKMsgDataC>(message)) pieces.push_back(std::move(data));
    }
    return pieces;
}

// The library counts light and pads its lines; `memory` is how much it had for them.
PageImage ToInk(const MarlpitImage& light, int bits, std::size_t memory) {
    PageImage page(static_cast<int>(light.width), static_cast<int>(light.lines), bits);
    if (light.bytesPerLine < page.rowBytes || std::size_t{light.bytesPerLine} * light.lines > memory)
        throw error::General;
    const std::uint8_t* row = light.pixels;
    for (int y = 0; y < page.lines; ++y, row += light.bytesPerLine) {
        std::transform(row, row + page.rowBytes, page.Row(y),
                       [](std::uint8_t samples) { return static_cast<std::uint8_t>(~samples); });
    }
    return page;
}

}  // namespace

std::size_t RuvudazDriverC::DropoutColorPass(int width, int lines, std::deque<SDKMsgPtr> data) {
    if (width <= 0) throw error::General;
    const PageImage colour = JoinPieces(DataOf(std::move(data)), width, lines, 24, 4);
    if (colour.lines == 0) throw error::General;
    if (colour.lines < lines) PutTag(tag::ImageLength, colour.lines);

    const BinarizationParams how = GetBinarizationParams();
    const MarlpitBinarization binarization = how.Record();
    const bool isGrey = !IsImageType(BitonalImage) || host_.processes || host_.binarisation;
    const auto method = static_cast<DWORD>(GetPrivateProfileInt("Scanner", tables_.imaging.dropoutMethod,
                                                                MarlpitDropout::NoColour, settingsFile));
    const MarlpitDropout options{method << 16 | 1, isGrey, &binarization};
    MarlpitImage image = Describe(colour, MarlpitImage::Light);
    image.xResolution = static_cast<DWORD>(GetTag(tag::XResolution).GetRat().Whole());
    image.yResolution = static_cast<DWORD>(GetTag(tag::YResolution).GetRat().Whole());
    MarlpitImage result{.pixels = image.pixels, .kind = 0, .bits = 0, .planes = 0};
    auto* drop = libraries_.dropout.Find<decltype(Marlpit_DropoutColor)>("Marlpit_DropoutColor");
    if (!drop || drop(&image, &options, &result, 0) != 0) throw error::General;

    PageImage page = ToInk(result, isGrey ? 8 : 1, colour.data->Count());
    const std::size_t size = page.data->Count();
    Scan().Put(std::move(page.data));
    return size;
}
