// Picture after picture of each sheet. A header comes before each: whose it is, how large, and what was found on the sheet.
#include <algorithm>
#include <array>

#include "drivers/ostrel/dunlin/driver.h"
#include "kit/module/catch_error.h"
#include "kit/scan/page_repair.h"
#include "platform/system/text.h"
#include "platform/system/time.h"

using namespace dunlin;

namespace {

// As TIFF numbers what the scanner calls 1 to 3.
LONG CompressionOf(int type) {
    enum { Group3 = 1, Huffman = 2, Group4 = 3, Jpeg = 0x80 };
    switch (type) {
        case Group3: return 3;
        case Huffman: return 2;
        case Group4: return 4;
        case Jpeg: return 6;
        default: return 1;
    }
}

// The scanner sends brightness and two differences of colour.
void ToRgb(std::span<std::uint8_t> pixels) {
    struct Parts {
        std::array<int, 256> red, green, greenOfBlue, blue;
    };
    static constexpr Parts parts = [] {
        Parts made{};
        for (int level = 0; level < 256; ++level) {
            const int difference = level - 128;
            const int red = difference * 140'200 / 100'000, blue = difference * 177'200 / 100'000;
            made.red[level] = red - (red < 0);
            made.blue[level] = blue - (blue < 0);
            made.green[level] = difference * 71'414;
            made.greenOfBlue[level] = difference * 34'414;
        }
        return made;
    }();
    const auto clamped = [](int level) { return static_cast<std::uint8_t>(std::clamp(level, 0, 255)); };
    for (std::size_t i = 0; i + 2 < pixels.size(); i += 3) {
        const int light = pixels[i], blue = pixels[i + 1], red = pixels[i + 2];
        const int green = (parts.green[red] + parts.greenOfBlue[blue]) / 100'000;
        pixels[i] = clamped(light + parts.red[red]);
        pixels[i + 1] = clamped(light - green - (green >= 0));
        pixels[i + 2] = clamped(light + parts.blue[blue]);
    }
}

}  // namespace

std::string FromBigEndian(std::span<const std::uint8_t> bytes) {
    std::u16string text;
    for (std::size_t i = 0; i + 1 < bytes.size(); i += 2) {
        const auto unit = static_cast<char16_t>(bytes[i] << 8 | bytes[i + 1]);
        if (unit == 0) break;
        text += unit;
    }
    return Narrow(text);
}

// ---- The header

void DunlinDriverC::DevStartWindow() {
    const int window = Scan().CurrentWindow();
    isLeftOut_ =
        std::abs(window) > 1 && ChoosesCamera(window);  // the sheet gives one of the side's two pictures
    if (isLeftOut_) return;
    if (fault_.endsJob && Scan().IsSheetStart()) EndJob();
    const bool timesOut = IsOn("TransportTimeoutEnable") && !IsOn("TransportTimeoutResponse");
    ImageHeader header;
    AwaitHeader(header, timesOut ? std::optional(GetTagLong("TransportTimeout")) : std::nullopt,
                [&] { return IsWanted(header); });
    TakeOver(header);
    LookForFault(header);
}

bool DunlinDriverC::IsWanted(const ImageHeader& header) {
    enum { SameSide = 1, BothSides = 2 };  // "TogglePatch"
    const TagLong patches = GetTagLong("TogglePatch");
    const bool isSwitching = header.PatchDetect && (patches == SameSide || patches == BothSides);
    if (isSwitching) CountPrinted(header.SequentialCounter);  // nobody gets its pages, but it has its number
    return header.HeaderLength != 0 && !isSwitching;          // without a length it only had something to say
}

// ---- Sheets behind which no other is fed, or none until somebody starts the feeder again

void DunlinDriverC::OnDoubleFeed() {
    enum { OnlyTells = 0, EndsJob = 1 };  // "DFAction"
    const TagLong action = GetTagLong("DFAction");
    if (action != OnlyTells) fault_ = {error::DoubleFeed, action == EndsJob};
}

void DunlinDriverC::LookForFault(const ImageHeader& header) {
    constexpr TagLong endsJob = 2;  // "FoldedCornerDetectAction"
    const bool isFolded = header.FoldedCorner && IsOn("FoldedCornerDetect");
    if (isFolded && !fault_.error)
        fault_ = {error::FoldedCorner, GetTagLong("FoldedCornerDetectAction") == endsJob};
    if (isFolded || isDoubleFeed_) faultySheet_ = page_.number;
    if (page_.number != faultySheet_ && !fault_.endsJob) fault_ = {};
}

void DunlinDriverC::EndOfJob(int code) {
    const int fault = std::exchange(fault_, {}).error;
    OstrelFeederC::EndOfJob(fault ? fault : code);
}

// Who cancels hears nothing of the sheets that were fed ahead, but they have their numbers.
void DunlinDriverC::DevEndBatch() {
    OstrelFeederC::DevEndBatch();
    if (!Scan().IsCancelled() || !Prints()) return;
    constexpr int longest = 2000, pause = 50;  // milliseconds
    const TimeoutScope brief(device_, farewellTimeout);
    ImageHeader header;
    for (const Deadline deadline(longest); !deadline.Passed();) {
        const int code = CatchError([&] { device_.ReadData(imageHeaders, header); });
        if (code == 0)
            CountPrinted(header.SequentialCounter);
        else if (code == error::NoPage)
            Sleep(pause);  // until the transport has run out
        else
            return;
    }
}

// Where each sheet is a job of its own, the last one's fault is told instead of feeding another.
void DunlinDriverC::TellFault() {
    if (const int fault = std::exchange(fault_, {}).error) throw fault;
}

void DunlinDriverC::OnStackStart() {
    OstrelFeederC::OnStackStart();
    fault_ = {};
    isNewStack_ = true;
}

// ---- What the picture is like

void DunlinDriverC::TakeOver(const ImageHeader& header) {
    // The sheet may have chosen the side's other camera: its picture is as that one's settings say.
    const int camera = header.ImageID;
    if (std::ranges::find(camera::all, camera) != std::end(camera::all))
        GetTag(tag::Window).SetLong(0, WindowOf(camera));

    page_.isBack = camera::IsBack(camera);
    page_.width = static_cast<LONG>(header.Width);
    page_.length = static_cast<LONG>(header.Length);
    page_.resolution = header.Resolution;
    page_.bitsPerPixel = header.BitsPerPixel;
    page_.compression = CompressionOf(header.CompressionType);
    page_.isStraightened = header.ImageDeskewed;
    page_.skew = static_cast<std::int16_t>(header.SkewAngle);
    page_.size = static_cast<LONG>(header.ImageLength);
    page_.number = static_cast<LONG>(header.SequentialCounter);
    page_.patch = header.PatchType;
    page_.hasColour = header.ACD;
    page_.colourAmount = header.ACDAmount;
    page_.colourThreshold = header.ACDThreshold;
    page_.imprint = FromBigEndian(header.PrintString.Span());
    bytesLeft_ = header.ImageLength;
    isYCbCr_ = page_.bitsPerPixel >= 24 && page_.compression == 1 && ReadSimulated("YCC2RGB", 1) != 0;
    partPixel_.clear();
    CountSheet(header.SequentialCounter);
}

void DunlinDriverC::SendWindowTags() {
    if (isLeftOut_) return PutTag(repair::DropPage, 1);
    SDKDriverBaseC::SendWindowTags();
    const auto put = [&](const char* setting, LONG value) { PutTag(GetTagByName(setting).GetId(), value); };
    const bool isColour = page_.bitsPerPixel >= 24, isBitonal = !isColour && page_.bitsPerPixel != 8;
    PutTag(tag::XResolution, Rational{page_.resolution, 1});
    PutTag(tag::YResolution, Rational{page_.resolution, 1});
    PutTag(tag::BitsPerSample, isBitonal ? 1 : 8);
    PutTag(tag::SamplesPerPixel, isColour ? 3 : 1);
    if (isBitonal) PutTag(tag::PhotometricInterpretation, 0);
    PutTag(tag::ImageWidth, page_.width);
    PutTag(tag::ImageLength, page_.length);
    if (page_.compression == 1) PutFilledLines();
    PutTag(tag::Compression, page_.compression);

    put("SkewDetected", page_.isStraightened);
    put("DetectedSkewAngle", page_.skew);
    PutTag(GetTagByName("LastPageEndorser").GetId(), page_.imprint);
    put("LastPageSide", page_.isBack);
    put("LastPageSize", page_.size);
    put("LastPageID", page_.number + 1);
    constexpr int hasColour = 5795, colourAmount = 5796, colourThreshold = 5797;
    PutTag(hasColour, page_.hasColour);
    PutTag(colourAmount, page_.colourAmount);
    PutTag(colourThreshold, page_.colourThreshold);
    put("DFDetectStatus", isDoubleFeed_);
    if (fault_.endsJob && page_.number == faultySheet_) PutTag(repair::DropPage, 1);  // it is scanned again
}

// Lines that aren't compressed are filled up to eight pixels. Filters shall not take those for a part of the page.
void DunlinDriverC::PutFilledLines() {
    constexpr LONG group = 8;
    if (IsAnyFilterActive()) return PutTag(tag::LineAlignment, LONG{page_.bitsPerPixel});
    PutTag(tag::ImageWidth, (page_.width + group - 1) / group * group);
}

// ---- The picture

void DunlinDriverC::DevReadNext(SDKMsgPtr& data) {
    if (isLeftOut_ || bytesLeft_ == 0) throw error::EndOfData;
    const std::size_t length =
        std::min({bytesLeft_, std::size_t{mostAtOnce}, device_.GetMaxTransferLength()});
    auto piece = std::make_unique<SDKMsgDataC>(partPixel_.size() + length);
    std::ranges::copy(partPixel_, piece->Data().begin());
    const std::size_t begin = std::exchange(partPixel_, {}).size();
    const std::size_t received = Receive(piece->Data().subspan(begin), piece->Owner());
    std::size_t whole = begin + received;
    if (isYCbCr_) {
        constexpr std::size_t pixel = 3;
        const auto rest = piece->Data().first(whole).last(bytesLeft_ ? whole % pixel : 0);
        partPixel_.assign(rest.begin(), rest.end());
        whole -= rest.size();
        ToRgb(piece->Data().first(whole));
    }
    piece->Shorten(whole);
    if (whole) data = std::move(piece);
}

void DunlinDriverC::DevEndWindow() {
    constexpr TagLong reports = 3;  // "TogglePatch"
    if (!isLeftOut_ && GetTagLong("TogglePatch") == reports) PutTag(tag::BarcodeType, page_.patch);
}
