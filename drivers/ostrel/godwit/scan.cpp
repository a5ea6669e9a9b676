// Sheet after sheet. A header comes before each side's raw picture; the images that are wanted of it are made behind.
#include <algorithm>

#include "drivers/ostrel/godwit/driver.h"
#include "kit/module/catch_error.h"
#include "platform/system/text.h"
#include "platform/system/time.h"

using namespace godwit;

namespace {

bool IsBack(const auto& header) {
    return (header.ImageID & 7) == RawWindow::Back;
}

HipFormat FormatOf(const ImageHeader& header) {
    switch (header.BitsPerPixel) {
        case 8: return HipGrey;
        case 48: return HipColour48;
        case 56: return HipColour56;
        default: return HipNothing;
    }
}

// A picture that has no end must not fill the computer's memory.
bool IsPicture(const ImageHeader& header) {
    const std::uint64_t bytes = std::uint64_t{header.Width} * header.Length * header.BitsPerPixel / 8;
    if (bytes == 0 || header.ImageLength == 0 || FormatOf(header) == HipNothing) return false;
    constexpr int filledUp = 8;  // times the size, at worst
    if (header.ImageLength > filledUp * bytes) throw error::ScannerFault;
    return true;
}

}  // namespace

// ---- The header

void GodwitDriverC::DevStartWindow() {
    if (std::abs(CurrentWindow()) > 1) return;  // made of the side's picture, too
    page_ = {};
    received_ = 0;
    ImageHeader header;
    AwaitHeader(header, GetTagLong("TransportTimeout"), [&] { return IsWanted(header); });
    TakeOver(header);
    picture_ = std::make_unique<SDKMsgDataC>(bytesLeft_);
}

void GodwitDriverC::OnDoubleFeed() {
    if (!IsOn("DFAction")) return;
    CountLostSheet();
    EndOfJob(error::DoubleFeed);
}

// What patch sheets have switched stays so from one sheet to the next, even if each is a job of its own.
void GodwitDriverC::EndOfJob(int code) {
    isSwitched_ = {};
    OstrelFeederC::EndOfJob(code);
}

// Another stack begins with the first pictures.
void GodwitDriverC::OnStackStart() {
    OstrelFeederC::OnStackStart();
    isSwitched_ = {};
}

bool GodwitDriverC::SwitchesPictures() {
    enum { SameSide = 1, BothSides = 2 };  // "TogglePatch"
    const TagLong patches = GetTagLong("TogglePatch");
    return patches == SameSide || patches == BothSides;
}

bool GodwitDriverC::IsWanted(const ImageHeader& header) {
    if (header.BRFlag) {
        KeepControlLines(header);
        return false;
    }
    constexpr TagLong endless = 2;  // "CroppingType"
    const bool isOther = GetTagLong(tag::ScanType) == scan_type::BackOnly && !IsBack(header);
    if (isOther || header.HeaderLength == 0) return false;
    if (header.PatchImage) {
        CountPrinted(header.Counter);  // nobody gets its pages, but it has its number
        bool& isSwitched = isSwitched_[IsBack(header)];
        if (SwitchesPictures()) isSwitched = !isSwitched;
        return false;
    }
    if (!IsPicture(header)) throw error::NoImage;
    const std::uint32_t rest = header.Resolution / 75;  // behind the last page of endless paper
    return GetTagLong("CroppingType") != endless || header.Length >= rest;
}

// What the camera sees without paper.
void GodwitDriverC::KeepControlLines(const ImageHeader& header) {
    ControlLines& lines = controlLines_[IsBack(header)];
    const std::size_t size = header.ImageLength;
    if (!IsPicture(header)) return;
    auto raster = std::make_unique<SDKMsgDataC>(size);
    bytesLeft_ = size;
    for (std::size_t at = 0, received = 1; bytesLeft_ > 0 && received > 0; at += received)
        received = Receive(raster->Data().subspan(at, std::min(bytesLeft_, mostAtOnce)), raster->Owner());
    lines.data.assign(raster->Data().begin(), raster->Data().end());
    lines.rows = {.data = lines.data.data(),
                  .width = static_cast<LONG>(header.Width),
                  .lines = static_cast<LONG>(header.Length),
                  .rowBytes = size / header.Length,
                  .resolution = static_cast<WORD>(header.Resolution),
                  .format = FormatOf(header)};
}

void GodwitDriverC::TakeOver(const ImageHeader& header) {
    const std::string_view printed = header.PrintString.Text();
    page_.width = static_cast<LONG>(header.Width);
    page_.length = static_cast<LONG>(header.Length);
    page_.resolution = header.Resolution;
    page_.bits = header.BitsPerPixel;
    page_.number = static_cast<LONG>(header.Counter);
    page_.patch = header.PatchType;
    page_.imprint = Narrow(Widen(printed.substr(0, printed.find('\0')), printedPage));
    bytesLeft_ = header.ImageLength;
    CountSheet(header.Counter);
}

void GodwitDriverC::SendWindowTags() {
    OstrelFeederC::SendWindowTags();
    const int window = CurrentWindow();
    const auto put = [&](const char* setting, LONG value) { PutTag(GetTagByName(setting).GetId(), value); };
    RawPicture raw{.window = window};
    put("LastPageSide", window < 0);
    put("LastPageID", page_.number);
    PutTag(GetTagByName("LastpageEndorser").GetId(), page_.imprint);
    if (std::abs(window) > 1) return PutNote(raw);

    PutTag(tag::SamplesPerPixel, page_.bits / 8);
    PutTag(tag::BitsPerSample, 8);
    PutTag(tag::Compression, RawPicture::untouched);
    PutTag(tag::ImageWidth, page_.width);
    PutTag(tag::ImageLength, page_.length);
    raw.resolution = page_.resolution;
    raw.isSwitched = isSwitched_[window < 0];
    // On the flatbed a page lies in the corner, else in the middle of the way.
    if (!Scan().IsFlatbed() && !device_.IsNoDevice()) {
        constexpr LONG unitsPerInch = 1200;
        const KeyValue picture(GetTag(tag::Window), GetPictureOfPage(*this, window));
        const auto dots = [&](SDKRatC inches) { return (inches * SDKRatC(page_.resolution)).Whole(); };
        const SDKRatC page = GetPageDimensions(*this, false).width, seen = std::min(page, GetLargestPage().width);
        const LONG border = GetTagByName("YOverScanPixel").GetRat().Whole();
        raw.left = (page_.width - dots(seen)) / 2;
        // A border beside the way isn't there: the delivered page ends before it, and so begins there when it is turned.
        enum FirstEdge { Left = 2, Bottom };
        const int firstEdge = GetSideOrientation(*this);
        if (firstEdge == Left || firstEdge == Bottom) raw.left -= dots(page - seen);
        raw.top = (overscan_ - border) * page_.resolution / unitsPerInch;
    }
    PutNote(raw);
}

// ---- The picture, put together where it comes in

void GodwitDriverC::DevReadFirst(SDKMsgPtr& data) {
    if (std::abs(CurrentWindow()) > 1) throw error::EndOfData;
    DevReadNext(data);
}

void GodwitDriverC::DevReadNext(SDKMsgPtr& data) {
    if (bytesLeft_ > 0) {
        const std::size_t length = std::min({bytesLeft_, mostAtOnce, device_.GetMaxTransferLength()});
        received_ += Receive(picture_->Data().subspan(received_, length), picture_->Owner());
        if (bytesLeft_ > 0) return;
    }
    picture_->Shorten(received_);
    data = std::move(picture_);
    throw error::EndOfData;
}

void GodwitDriverC::DevEndWindow() {
    constexpr TagLong onlyTells = 3;  // "TogglePatch"
    ReportDoubleFeed(isDoubleFeed_, Scan().IsSheetStart());
    if (std::abs(CurrentWindow()) > 1) return;
    if (GetTagLong("TogglePatch") == onlyTells) PutTag(tag::BarType, page_.patch);
}

// Also behind an error: the next batch finds the scanner free. One that doesn't answer isn't asked again.
void GodwitDriverC::DevEndBatch() {
    picture_.reset();
    const TimeoutScope brief(device_, farewellTimeout);
    const int failure = CatchError([&] { items_.StopTransport(); });
    if (failure == error::TimedOut || failure == error::CheckCondition) return;
    EndJob();
    constexpr int longest = 5000;  // milliseconds
    IdleHeader header;
    CatchError([&] {
        for (const Deadline deadline(longest); !deadline.Passed();) {
            device_.ReadData(imageHeaders, header);
            if (header.Size == 0) return;
            if (!IsBack(header)) CountPrinted(Number("ImprinterInitialValue"));
        }
    });
}
