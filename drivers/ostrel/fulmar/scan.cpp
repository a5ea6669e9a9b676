// Sheet after sheet. Each side gives one raw picture: the front's comes before the back's, or a block of each in turn.
// Nothing is told with it, so bytes are counted.
#include <algorithm>
#include <span>
#include <vector>

#include "drivers/ostrel/fulmar/driver.h"
#include "kit/module/catch_error.h"

// What applications hear of each page, as its settings were.
static constexpr const char* madeWith[] = {"DetectPageSize",
                                           "CroppingType",
                                           "AutoDeskew",
                                           "XPosition",
                                           "YPosition",
                                           "Polarity",
                                           "NoiseFilterType",
                                           "HalftoneRemoval",
                                           "ColorDropout",
                                           "ColorDropoutBackground",
                                           "ColorDropoutThreshold",
                                           "JpegQuantization"};

void FulmarDriverC::DevStartWindow() {
    if (!Scan().IsSheetStart()) return;
    isDoubleFeed_ = false;
    if (sheets_++ == 0)
        StartFeeding();
    else if (!DevPaperReady())
        throw error::NoPage;
    ++sheetsOfBatch_;
    ReadSheet();
    CheckDoubleFeed();
}

// Both sides: only behind the last one the scanner says whether it was one sheet.
void FulmarDriverC::ReadSheet() {
    constexpr DWORD longest = 10'000;  // milliseconds that a cancelled scan goes on for the sheet's end
    const bool isDuplex = Scan().IsDuplex(), comeInTurn = isDuplex && scanner_.Ex5_InterlacedDuplex;
    std::array<std::size_t, 2> received{};
    for (const Side side : {Front, Back})
        if (isDuplex || side == CurrentSide())
            pictures_[side] = std::make_unique<SDKMsgDataC>(lineBytes_ * static_cast<std::size_t>(lines_));

    std::optional<Deadline> cancelled;
    const auto isWhole = [&](Side side) {
        return !pictures_[side] || received[side] == pictures_[side]->Data().size();
    };
    for (Side side = Front; !isWhole(Front) || !isWhole(Back);) {
        if (Scan().IsCancelled() && !cancelled) cancelled.emplace(longest);
        if (cancelled && cancelled->Passed()) throw error::Cancelled;
        if (!isWhole(side)) received[side] = ReadBlock(*pictures_[side], received[side]);
        if (comeInTurn || isWhole(side)) side = side == Front ? Back : Front;
    }
    const TimeoutScope patient(device_, 30'000);
    device_.SendCmd(scsi::ReleaseUnitCDB());
}

// In the tone that most of the last line has: paper, or what lies behind a short sheet. Print that was cut doesn't go on.
static void FillMissingLines(std::span<std::uint8_t> missing, std::span<const std::uint8_t> last,
                             std::size_t samples) {
    for (std::size_t sample = 0; sample < samples; ++sample) {
        std::vector<std::uint8_t> levels;
        for (std::size_t i = sample; i < last.size(); i += samples) levels.push_back(last[i]);
        const auto middle = levels.begin() + std::ssize(levels) / 2;
        std::ranges::nth_element(levels, middle);
        for (std::size_t i = sample; i < missing.size(); i += samples) missing[i] = *middle;
    }
}

// Whole lines, or what the scanner has of them. Answers where the next ones begin. A side may end before its window: the
// scanner says so in a report that may tell of nothing else.
std::size_t FulmarDriverC::ReadBlock(SDKMsgDataC& picture, std::size_t begin) {
    const std::size_t most = TakesLargePieces() ? 0x80000 : 0x10000, left = picture.Data().size() - begin;
    const std::size_t length = std::min(most / lineBytes_ * lineBytes_, left);
    const std::lock_guard alone(device_.CommandLock());  // until it is known how much has come
    const int reports = device_.emptyReports;
    const int code = CatchError([&] {
        device_.SendCmdRead(engine::ReadCDB(engine::Read::Image, length),
                            picture.Data().subspan(begin, length), picture.Owner());
    });
    if (code && code != error::ShortRead) throw code;
    const std::size_t end = begin + device_.ReceivedOf(length);
    const bool isOver = code || (end < begin + length && device_.emptyReports != reports);
    if (!isOver) return end;
    device_.emptyReports = 0;
    const std::size_t lines = end / lineBytes_;
    if (lines == 0) throw error::ScannerFault;
    const bool isCutOut = overscan_ > 0;  // where the lines that came end
    if (isCutOut) {
        picture.Shorten(lines * lineBytes_);
        return picture.Data().size();
    }
    const std::span<std::uint8_t> data = picture.Data(), missing = data.subspan(lines * lineBytes_);
    if (bits_ == 1)
        std::ranges::fill(missing, std::uint8_t{0});
    else
        FillMissingLines(missing, data.subspan((lines - 1) * lineBytes_, lineBytes_), bits_ == 24 ? 3 : 1);
    return data.size();
}

// On USB the scanner has reported it with the sheet's last bytes, on SCSI it has to be asked.
void FulmarDriverC::CheckDoubleFeed() {
    if (!device_.IsStillImage() && GetTagLong("DFLength") != 0) {
        constexpr int noQualifier = 0;
        std::uint8_t isDouble[1] = {};
        device_.SendCmdRead(engine::ReadCDB(engine::Read::DoubleFeed, std::size(isDouble), noQualifier),
                            isDouble);
        if (isDouble[0]) device_.hasDoubleFeed = true;
    }
    isDoubleFeed_ = device_.hasDoubleFeed.exchange(false);
    if (isDoubleFeed_ && GetTagLong("DFAction")) throw error::DoubleFeed;
}

void FulmarDriverC::SendWindowTags() {
    OstrelDriverC::SendWindowTags();
    const int window = CurrentWindow();
    RawPicture raw{.window = window};
    PutTag(GetTagByName("LastPageSide").GetId(), window < 0);
    PutTag(GetTagByName("LastPageID").GetId(), sheetsOfBatch_);
    PutTag(tag::Dither, GetTag(tag::Dither).GetAscii());
    for (const char* name : madeWith) PutTag(GetTagByName(name).GetId(), static_cast<LONG>(GetTagLong(name)));
    if (std::abs(window) > 1) return PutNote(raw);

    PutTag(tag::SamplesPerPixel, bits_ == 24 ? 3 : 1);
    PutTag(tag::BitsPerSample, std::min<LONG>(bits_, 8));
    PutTag(tag::Compression, RawPicture::untouched);
    PutTag(tag::ImageWidth, width_);
    PutTag(tag::ImageLength, static_cast<LONG>(pictures_[CurrentSide()]->Data().size() / lineBytes_));
    raw.resolution = resolution_;
    if (!Scan().IsFlatbed()) {  // there a page lies in the corner, else in the middle of the way
        const KeyValue picture(GetTag(tag::Window), GetPictureOfPage(*this, window));
        const LONG page = (GetPageDimensions(*this, false).width * SDKRatC(resolution_)).Whole();
        raw.left = std::max<LONG>((way_ - page) / 2, 0);
        raw.top = (overscan_ * resolution_ + 150) / 300;  // rounded
    }
    PutNote(raw);
}

void FulmarDriverC::DevReadNext(SDKMsgPtr& data) {
    if (std::abs(CurrentWindow()) == 1)
        data = std::move(pictures_[CurrentSide()]);  // the others are made of it, too
    throw error::EndOfData;
}

void FulmarDriverC::DevEndWindow() {
    ReportDoubleFeed(isDoubleFeed_, Scan().IsSheetStart());
}

// Also behind an error: the next batch finds the scanner free.
void FulmarDriverC::DevEndBatch() {
    pictures_ = {};
    const TimeoutScope brief(device_, 1000);
    if (!device_.IsNoDevice()) device_.SendCmd(scsi::ReleaseUnitCDB());
}
