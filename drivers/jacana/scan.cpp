// The sides of a sheet, one after the other: the scanner feeds by itself when the next one is read.
#include <algorithm>

#include "drivers/jacana/driver.h"
#include "imaging/fax_coder.h"
#include "kit/scan/read_piece.h"

using namespace jacana;

namespace {

constexpr std::size_t longestRead = 0xFF00;
constexpr std::size_t compressedAtWorst = 8;  // times the size of what is compressed

}  // namespace

void JacanaDriverC::DevStartWindow() {
    if (Scan().IsSheetStart()) {
        hasSheet_ = hasPrinted_ = false;
        if (isStopping_) throw error::NoPage;
        const EndorserMode mode = GetEndorserMode();
        if (mode == EndorserMode::BeforeScan) SendEndorserText(Imprint::OnNextSheet);
        if (mode == EndorserMode::AfterGoodScan) GetEndorserText();  // a fault is told before the sheet moves
        hasSheet_ = true;
        if (MeasuresSheets() && !isMeasured_) {
            OnStack([&] { DetectWidth(); });
            SendWindow();
        }
        isMeasured_ = false;
    }
    received_ = 0;
    hasEnded_ = isComplete_ = isGood_ = false;
    const ScannedArea area = GetScannedArea();
    const int bits = IsImageType(BitonalImage) ? 1 : IsImageType(GreyImage) ? 8 : 24;
    lineBytes_ = static_cast<std::size_t>((area.width * bits + 7) / 8);
    const std::size_t bytes = lineBytes_ * static_cast<std::size_t>(area.length);
    const bool isFixed = !IsOn("DetectPageSize") && !IsOn("LongPage");
    const TagLong compression = GetTagLong(tag::Compression);
    expected_ = isFixed && compression == compression::None ? bytes : 0;
    mostCoded_ = isFixed && compression == compression::Group4 ? compressedAtWorst * bytes : 0;
    coded_.clear();
    first_.reset();
    const auto read = [&] { ReadScanned(first_); };  // feeds the sheet
    if (Scan().IsSheetStart() && hasPrinted_)
        CountImprint(read);
    else
        read();
}

void JacanaDriverC::SendWindowTags() {
    SDKDriverBaseC::SendWindowTags();
    if (GetEndorserMode() == EndorserMode::BeforeScan)
        PutTag(GetTagByName("LastpageEndorser").GetId(), GetTagByName("LastpageEndorser").GetAscii());
    if (detectedWidth_) PutTag(tag::ImageWidth, detectedWidth_);
}

// ---- A side's data

void JacanaDriverC::DevReadNext(SDKMsgPtr& data) {
    if (first_) {
        data = std::move(first_);
        if (GetTagLong(tag::Compression) == compression::Jpeg) PutJpegHeader(To<SDKMsgDataC>(*data));
    } else if (!hasEnded_) {
        ReadScanned(data);
    }
    if (data && mostCoded_) HoldBack(data);
    if (!hasEnded_) return;
    if (!std::exchange(isComplete_, true)) EndSide();
    if (!coded_.empty()) {
        auto page = std::make_unique<SDKMsgDataC>(coded_.size());
        std::ranges::copy(std::exchange(coded_, {}), page->Data().begin());
        data = std::move(page);
    }
    if (!data && received_ < expected_) FillUp(data);
    if (received_ >= expected_) throw error::EndOfData;
}

// Behind the last sheet, somebody may put in another stack and press the start key.
template <typename Work>
void JacanaDriverC::OnStack(Work work) {
    for (;;) {
        try {
            return work();
        } catch (int code) {
            if (code != error::NoPage) throw;
        }
        feederIsEmpty_ = true;
        if (!WaitsForKey()) throw error::NoPage;
        startKeySeen_ = false;
        WaitForStartKey();
        feederIsEmpty_ = false;
        if (GetTagLong("UseStartButton") == start_mode::Automatic)
            device_.SendCmd(ObjectPositionCDB(Position::Load));
    }
}

void JacanaDriverC::ReadScanned(SDKMsgPtr& data) {
    std::size_t length = std::min(longestRead, device_.GetMaxTransferLength());
    if (received_ + length == expected_) length -= 1024;  // so that the last read is short
    try {
        OnStack([&] { ReadPiece(device_, ReadCDB(ImageData, length), length, data); });
    } catch (int code) {
        if (code == error::EndorserMisplaced && received_ == 0)
            device_.SendCmd(ObjectPositionCDB(Position::Unload));
        if (code != error::EndOfData) throw;
        hasEnded_ = true;
    }
    if (data) received_ += To<SDKMsgDataC>(*data).Data().size();
}

// The scanner's stream has no header. What the missing one ends with goes over the stream's first mark: a preview image of
// 0 x 0 dots.
void JacanaDriverC::PutJpegHeader(SDKMsgDataC& first) {
    const auto resolution = static_cast<std::uint32_t>(GetTag(tag::XResolution).GetRat().Whole());
    const auto high = static_cast<std::uint8_t>(resolution >> 8), low = static_cast<std::uint8_t>(resolution);
    const std::uint8_t header[] = {0xFF, 0xD8, 0xFF, 0xE0, 0, 16,   'J', 'F',  'I',
                                   'F',  0,    1,    2,    1, high, low, high, low};
    auto message = std::make_unique<SDKMsgDataC>(std::size(header));
    std::ranges::copy(header, message->Data().begin());
    Scan().Put(std::move(message));
    std::ranges::fill(first.Data().first(std::min<std::size_t>(first.Data().size(), 2)), 0);
}

void JacanaDriverC::EndSide() {
    isGood_ = !isStopping_;
    ReadLengthData length;
    device_.ReadData(PageLength, length);
    if (expected_ == 0) EndWithPaper(static_cast<int>(length.PageLength));
    const std::int64_t inches =
        length.PageLength / std::max<std::int64_t>(GetScannedArea().yResolution.Whole(), 1);
    if (IsOn("DetectJobSep") && Scan().IsSheetStart() && inches == GetTagLong("JobSepLength"))
        Scan().OnJobSeparator();
}

// A sheet may end above the area. Its page has a line all the same: nobody can read one without.
void JacanaDriverC::EndWithPaper(int lines) {
    constexpr std::size_t endOfGroup4 = 3;  // bytes, behind the last line
    const TagLong compression = GetTagLong(tag::Compression);
    const bool isEmpty = lines == 0 && received_ <= endOfGroup4 && compression != compression::Jpeg;
    if (isEmpty && compression == compression::None) expected_ = lineBytes_;
    if (compression == compression::Group4 && (isEmpty || (mostCoded_ && lines > 0)) && FillUpCoded(lines)) return;
    if (isEmpty || lines > 0) PutTag(tag::ImageLength, std::max(lines, 1));
}

// A sheet that was shorter than its page goes on in the colour of the backing.
void JacanaDriverC::FillUp(SDKMsgPtr& data) {
    const bool isLight = !IsOn("Backing");
    const std::uint8_t fill = isLight == IsImageType(ColourImage) ? 0xFF : 0;
    auto piece = std::make_unique<SDKMsgDataC>(std::min(expected_ - received_, longestRead));
    std::ranges::fill(piece->Data(), fill);
    received_ += piece->Data().size();
    data = std::move(piece);
}

// Group 4 codes each row by the one above it, so a page must be there as a whole to become longer.
void JacanaDriverC::HoldBack(SDKMsgPtr& data) {
    const SDKMsgPtr piece = std::move(data);
    const auto bytes = To<SDKMsgDataC>(*piece).Data();
    if (coded_.size() + bytes.size() > mostCoded_) throw error::ScannerFault;
    coded_.insert(coded_.end(), bytes.begin(), bytes.end());
}

bool JacanaDriverC::FillUpCoded(int lines) {
    const ScannedArea area = GetScannedArea();
    const TagLong wanted = mostCoded_ ? area.length : 1;
    if (lines >= wanted) return false;
    const int width = static_cast<int>(area.width);
    std::vector<BYTE> page;
    if (lines > 0) page = DecodeGroup4(coded_, width, lines, static_cast<int>(GetTagLong(tag::FillOrder)));
    if (page.size() != lineBytes_ * static_cast<std::size_t>(lines)) return false;
    page.resize(lineBytes_ * static_cast<std::size_t>(wanted), IsOn("Backing") ? 0xFF : 0);
    FaxCoder coder(width);
    coder.Add(page);
    coder.Finish();
    coded_ = std::move(coder.Coded());
    if (!mostCoded_) PutTag(tag::ImageLength, static_cast<LONG>(wanted));
    return true;
}

void JacanaDriverC::DevEndWindow() {
    const bool isLastSide = !Scan().IsDuplex() || !Scan().IsSheetStart();
    if (!isLastSide || !hasSheet_ || feederIsEmpty_) return;  // the number is for the next sheet
    if (GetEndorserMode() != EndorserMode::AfterGoodScan) return;
    SendEndorserText(isGood_ ? Imprint::OnThisSheet : Imprint::None);
}

void JacanaDriverC::DevEndBatch() {
    goesOn_ = hasStarted_ && !feederIsEmpty_ && !isStopping_;
    startKeySeen_ = hasStarted_ = false;
    if (WaitsForKey()) {
        device_.SendCmd(TestUnitReadyCDB());
        SendMode(ModeSelectScanWaitMode());
    }
    const bool isFeederClear = !Scan().IsFlatbed() && (!FeedsAhead() || feederIsEmpty_);
    const bool endorses = printsTest_ || IsOn("EndorserStringEnable") || IsOn("EndorserType") ||
                          IsOn("EndorserPrintUnlessError");
    if (!isFeederClear || endorses) Eject();
    Release();
}

void JacanaDriverC::Eject() {
    try {
        device_.SendCmd(ObjectPositionCDB(Position::Unload));
    } catch (int code) {
        if (code != error::EndorserMisplaced) throw;
        device_.SendCmd(ObjectPositionCDB(Position::Unload));
    }
}
