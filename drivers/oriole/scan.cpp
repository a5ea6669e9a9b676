// Sheets are fed one by one; the duplex unit turns each when its back is due.
#include <algorithm>

#include "drivers/oriole/driver.h"
#include "kit/module/catch_error.h"
#include "kit/settings/standard_settings.h"

namespace {

// Lies between -4799 and -4701, the codes that DevStartWindow passes on unchanged.
constexpr int unknownSize = -4706;
constexpr int widthStep = 16;  // dots
constexpr int ownCurve = 4, straightForBits = 3;
constexpr int ownPatternA = 0xC0, ownPatternB = 0xD0;
// The place is the value of the chosen pattern less one, so a new entry has to keep the order of
// the choices.
constexpr int halftones[] = {1,    0x80,        0x90,       0xA0,
                             0xB0, ownPatternA, ownPatternB};  // by the place in "Dither"

// Tenths of a millimetre
constexpr struct {
    int code, width, length;
} paperSizes[] = {{0x8000, 2970, 4200}, {0x4000, 2794, 4318}, {0x2000, 2570, 3640}, {0x1000, 2159, 3556},
                  {0x0800, 2100, 2970}, {0x0400, 2970, 2100}, {0x0200, 2159, 2794}, {0x0100, 2794, 2159},
                  {0x0080, 1820, 2570}, {0x0040, 2570, 1820}, {0x0020, 1480, 2100}, {0x0010, 2100, 1480},
                  {0x0008, 1841, 2667}, {0x0004, 2667, 1841}};

std::vector<std::uint8_t> Elements(SDKTagBaseC& table) {
    std::vector<std::uint8_t> bytes;
    // Only the low byte of each value is kept, so the settings read here must stay within 0 to
    // 255.
    for (int i = 0; i < table.GetCount(); ++i) bytes.push_back(static_cast<std::uint8_t>(table.GetLong(i)));
    return bytes;
}

}  // namespace

// Changes no setting: the kit decides what follows from the answer. A book on the glass keeps the cover open.
bool OrioleDriverC::DevPaperReady() {
    // Without a feeder the answer is no, and the scanner isn't asked. Otherwise the feeder stays
    // selected afterwards; DevStartBatch selects its own source again.
    if (!hasFeeder_) return false;
    device_.ResetConnection();  // what a scan has left unread that was broken off
    device_.Select(Source::Feeder);
    return device_.GetStatus().HasPaper();
}

bool OrioleDriverC::SeesPaper() {
    // The kit gets a function and not a result, so each call of it asks the scanner anew.
    return LookForPaper([&] { return device_.GetStatus().HasPaper(); });
}

void OrioleDriverC::DevStartBatch() {
    device_.ResetConnection();
    // Cleared before anything can throw, so that DevEndBatch doesn't act on a sheet of an earlier
    // batch.
    isLoaded_ = isCancelled_ = false;
    source_ = Scan().IsFlatbed() ? Source::Glass : Scan().IsDuplex() ? Source::Duplex : Source::Feeder;
    device_.Select(source_);
    if (source_ != Source::Glass) {
        const ScannerStatus status = device_.GetStatus();
        if (status.isCoverOpen) throw error::CoverOpen;
        // SeesPaper is asked only when the first status shows no paper; a filled feeder goes on at
        // once.
        if (!status.HasPaper() && !SeesPaper()) throw error::NoPage;
    }
    // A sheet that was left inside, when the cable was pulled say, would be turned and come before the new ones.
    if (source_ == Source::Duplex && CatchError([&] { device_.EjectSheet(); }) != 0)
        device_.ResetConnection();
}

void OrioleDriverC::DevStartWindow() {
    const int code = CatchError([&] {
        if (source_ != Source::Glass) FeedSheet();
        StartPage();
    });
    if (code == 0) return;
    // These two leave before the scanner is spoken to again: an empty feeder needs no reset, and
    // without a device the calls below could only fail.
    if (code == error::NoPage || code == error::NoDevice) throw code;
    device_.ResetConnection();  // a late answer would be taken for the next one
    // The status is taken before the reset, and the errors below are chosen from this copy, so the
    // reset can't hide the jam that caused it.
    const ScannerStatus status = device_.GetStatus();
    if (status.isJammed || status.hasFault || status.isBroken) device_.Reset();
    if (status.isJammed) throw error::PaperJam;
    if (status.isCoverOpen) throw error::CoverOpen;
    constexpr int firstOwnError = -4701, lastOwnError = -4799;
    // The driver's own codes keep their meaning, for example -4706 for an unknown paper size. All
    // others that come this far turn into ScannerHardware.
    throw lastOwnError <= code && code <= firstOwnError ? code : error::ScannerHardware;
}

void OrioleDriverC::FeedSheet() {
    // Paper is looked for at the front side alone. When the back is due its sheet is already
    // inside, and the feeder may well be empty.
    if (Scan().IsFrontSide() && !SeesPaper()) throw error::NoPage;
    device_.LoadSheet();
    // Set before the jam is looked for, so that DevEndBatch knows of the sheet even when the next
    // line throws.
    isLoaded_ = true;
    if (device_.GetStatus().isJammed) throw error::PaperJam;
}

void OrioleDriverC::StartPage() {
    const auto wholeSteps = [](int dots) { return dots / widthStep * widthStep; };
    // page_ is kept beyond this call, since SendWindowTags reports the width and length that the
    // scanner was really asked for.
    page_ = GetParameters();
    if (GetTagLong("DetectPageSize")) {
        const auto [width, length] = DetectSize();
        page_.left = page_.top = 0;
        // 254 tenths of a millimetre make an inch. At 200 dots per inch a sheet of 2100 by 2970
        // gives 1653 by 2338 dots, and the width is cut to 1648, the next lower multiple of 16.
        page_.width = wholeSteps(width * page_.xResolution / 254);
        page_.length = length * page_.yResolution / 254;
    } else if (source_ == Source::Glass) {  // the scanner begins at the far end
        const PageDimensions paper = GetPageDimensions(*this, false);
        const int width = wholeSteps((paper.width * page_.xResolution).Whole()),
                  length = (paper.length * page_.yResolution).Whole();
        // The area is measured from the opposite edge: on paper 1696 dots wide, an area of 800
        // that starts at 100 is sent with 796. An area that reaches beyond the paper would give a
        // negative start, hence the 0.
        page_.left = std::max(width - page_.width - page_.left, 0);
        page_.top = std::max(length - page_.length - page_.top, 0);
    }
    const int lineBytes = (page_.width * page_.bits * (GetImageType() == ColourImage ? 9 : 1) + 7) / 8;
    // As many lines as fit into the largest block that the device class accepts. 1648 dots of 8
    // bits in grey are 1648 bytes, so 39 lines. With 1 bit it would be 318, but the number travels
    // in one byte and stops at 255. The inner max avoids a division by zero when the width is 0.
    page_.linesOfBlock = std::clamp(65534 / std::max(lineBytes, 1), 1, 255);
    SendTables(page_);
    device_.SendParameters(page_);
    device_.StartPage();
}

OrioleDriverC::PaperSize OrioleDriverC::DetectSize() {
    const int code = device_.GetSizeCode(source_);
    // The code has to match exactly. The 0 that GetSizeCode returns for a short answer is in no
    // row and ends in unknownSize as well.
    for (const auto& [known, width, length] : paperSizes)
        if (known == code) return {width, length};
    throw unknownSize;
}

PageParameters OrioleDriverC::GetParameters() {
    const auto number = [&](auto tag) { return static_cast<int>(GetTagLong(tag)); };
    const auto resolution = [&](int tag) { return static_cast<int>(GetTag(tag).GetRat().Whole()); };
    const bool isColour = GetImageType() == ColourImage, isBitonal = GetImageType() == BitonalImage;
    const ScannedPlace area = GetScannedPlace(*this);
    // linesOfBlock and halftone are left at their defaults: StartPage works out the first, and the
    // second changes below for black and white alone. A dropout colour of 2 is sent as 32, and a
    // brightness setting of 4 as 0.
    PageParameters page{.xResolution = resolution(tag::XResolution),
                        .yResolution = resolution(tag::YResolution),
                        .left = static_cast<int>(area.left),
                        .top = static_cast<int>(area.top),
                        .width = static_cast<int>(area.width),
                        .length = static_cast<int>(area.length),
                        .colourMode = isColour ? 0x13 : number("DropoutColor") * 16,
                        .bits = number(tag::BitsPerSample),
                        .source = source_,
                        .draft = number("DraftMode"),
                        .gamma = number("Gamma"),
                        .brightness = number(tag::Brightness) - 4,
                        .colourCorrection = isColour ? number("ColorCorrection") : 0,
                        .threshold = number("Threshold"),
                        .sharpness = number("Sharpness")};
    // With the number replaced, SendTables finds no curve of the user's and sends no tones for a
    // black and white page.
    if (isBitonal && page.gamma == ownCurve) page.gamma = straightForBits;
    if (!isBitonal) return page;
    SDKTagBaseC& dither = GetTag(tag::Dither);
    const SDKChoiceBaseC patterns = dither.GetChoice();
    const SDKAsciiChoiceItemC* pattern = patterns.FindAsciiItem(dither.GetAscii());
    // The values count from 1, so 6 leads to place 5, which is 0xC0. An unknown name takes place
    // 0. A value of 0 wraps to a huge number, fails the test below and leaves the halftone at 1.
    const std::size_t place = pattern ? static_cast<std::size_t>(pattern->value - 1) : 0;
    if (place < std::size(halftones)) page.halftone = halftones[place];
    return page;
}

// What the user has made himself.
void OrioleDriverC::SendTables(const PageParameters& page) {
    if (page.halftone == ownPatternA || page.halftone == ownPatternB) {
        const bool isA = page.halftone == ownPatternA;
        // Pattern A is number 0 and B is number 1. How many elements the setting holds decides the
        // width that SendPattern announces.
        device_.SendPattern(!isA, Elements(GetTagByName(isA ? "DitherPatternA" : "DitherPatternB")));
    }
    if (page.colourCorrection == 1) {
        std::array<std::uint8_t, 9> matrix;
        for (int i = 0; i < 9; ++i) {
            // The scanner gets a sign bit and a magnitude, not two's complement: 5 is 05 and -5 is
            // 85. The magnitude has seven bits, so values must stay within -127 to 127.
            const int value = static_cast<int>(GetTagByName("ColorTransform").GetLong(i));
            matrix[static_cast<std::size_t>(i)] =
                static_cast<std::uint8_t>(value < 0 ? 0x80 | -value : value);
        }
        device_.SendColourMatrix(matrix);
    }
    if (page.gamma != ownCurve) return;
    if (GetImageType() != ColourImage) return device_.SendTones('m', Elements(GetTagByName("GammaDataGray")));
    device_.SendTones('r', Elements(GetTagByName("GammaDataRed")));
    device_.SendTones('g', Elements(GetTagByName("GammaDataGreen")));
    device_.SendTones('b', Elements(GetTagByName("GammaDataBlue")));
}

void OrioleDriverC::SendWindowTags() {
    constexpr int orientations[] = {1, 8, 3, 6};  // by quarter turns
    PutPageTags();
    // A feed orientation of 0 gives the second entry, 8, and 3 wraps round to the first, 1. Sheets
    // from the feeder don't get this tag here.
    if (source_ == Source::Glass) PutTag(tag::Orientation, orientations[(GetFeedOrientation(*this) + 1) % 4]);
    PutTag(tag::ImageWidth, page_.width);
    PutTag(tag::ImageLength, page_.length);
}

void OrioleDriverC::DevReadNext(SDKMsgPtr& data) {
    // The size must be asked for before ReadBlock, which counts the block off and so may change
    // what BlockSize returns.
    auto block = std::make_unique<SDKMsgDataC>(device_.BlockSize());
    device_.ReadBlock(block->Data());
    data = std::move(block);
    // data is already filled when this is thrown, so the last block and the end of the page arrive
    // with the same call.
    if (!device_.HasBlock()) throw error::EndOfData;
}

// The next sheet pushes out the last one. Only when none comes, it has to be told.
void OrioleDriverC::DevEndBatch() {
    if (device_.HasBlock()) device_.ResetConnection();  // in the middle of a page
    const bool isLast = device_.GetStatus().isEmpty;
    // isLoaded_ is cleared whether or not the feeder is empty, because exchange stands first in
    // the condition. After a cancelled scan the sheet is put out even when more are waiting.
    if ((std::exchange(isLoaded_, false) && isLast) || isCancelled_) device_.EjectSheet();
}
