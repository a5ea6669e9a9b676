// The sides of a sheet, one after the other: the scanner feeds by itself when the next one is read.
#include <algorithm>

#include "drivers/jacana/driver.h"
#include "imaging/fax_coder.h"
#include "kit/scan/read_piece.h"

using namespace jacana;

namespace {

// Reads a sheet side by side and makes good what the scanner leaves out: the JPEG header and the
// rows a short sheet lacks. DevStartWindow works out how much a side should hold and already makes
// the first read. DevReadNext hands out that piece and reads on until the scanner reports the end;
// then EndSide settles the length and the rest is filled up. side_ starts afresh with each side,
// while batch_ carries over whether the feeder is empty or the batch is stopping. EndOfData ends a
// side and may be thrown with a last piece in data.
constexpr std::size_t longestRead = 0xFF00;
// Bounds what HoldBack gathers: a page of 1000 plain bytes may take 8000 coded ones.
constexpr std::size_t compressedAtWorst = 8;  // times the size of what is compressed

}  // namespace

void JacanaDriverC::DevStartWindow() {
    if (Scan().IsSheetStart()) {
        // Cleared before anything can throw, so DevEndWindow sends no text for a sheet that was
        // not started.
        hasSheet_ = hasPrinted_ = false;
        if (batch_.isStopping) throw error::NoPage;
        const bool isFirst = !batch_.hasStarted;
        if (isFirst) StartFeeding();
        const EndorserMode mode = GetEndorserMode();
        if (mode == EndorserMode::BeforeScan) SendEndorserText(Imprint::OnNextSheet);
        if (mode == EndorserMode::AfterGoodScan) GetEndorserText();  // a fault is told before the sheet moves
        hasSheet_ = true;
        // The width has to be known before SendWindow, as SendWindowTags takes it from batch_.
        if (MeasuresSheets() && !isFirst) {
            OnStack([&] { DetectWidth(); });
            SendWindow();
        }
    }
    side_ = {};
    const ScannedArea area = GetScannedArea();
    const int bits = IsImageType(BitonalImage) ? 1 : IsImageType(GreyImage) ? 8 : 24;
    // Rounds up to whole bytes: 850 dots take 107 bytes in bitonal, 850 in grey and 2550 in
    // colour.
    side_.lineBytes = static_cast<std::size_t>((area.width * bits + 7) / 8);
    const std::size_t bytes = side_.lineBytes * static_cast<std::size_t>(area.length);
    const bool isFixed = !IsOn("DetectPageSize") && !IsOn("LongPage");
    const TagLong compression = GetTagLong(tag::Compression);
    // Zero means that the size is not known beforehand. At most one of expected and mostCoded is
    // set, and each switches on its own way of filling up.
    side_.expected = isFixed && compression == compression::None ? bytes : 0;
    side_.mostCoded = isFixed && compression == compression::Group4 ? compressedAtWorst * bytes : 0;
    const auto read = [&] { ReadScanned(side_.first); };  // feeds the sheet
    if (Scan().IsSheetStart() && hasPrinted_)
        CountImprint(read);
    else
        read();
}

void JacanaDriverC::SendWindowTags() {
    SDKDriverBaseC::SendWindowTags();
    if (GetEndorserMode() == EndorserMode::BeforeScan)
        PutTag(GetTagByName("LastpageEndorser").GetId(), GetTagByName("LastpageEndorser").GetAscii());
    if (batch_.detectedWidth) PutTag(tag::ImageWidth, batch_.detectedWidth);
}

// ---- A side's data

void JacanaDriverC::DevReadNext(SDKMsgPtr& data) {
    // The piece from DevStartWindow goes out first. It is moved away, so a side gets one JPEG
    // header at most.
    if (side_.first) {
        data = std::move(side_.first);
        if (GetTagLong(tag::Compression) == compression::Jpeg) PutJpegHeader(To<SDKMsgDataC>(*data));
    } else if (!side_.hasEnded) {
        ReadScanned(data);
    }
    if (data && side_.mostCoded) HoldBack(data);
    // Data may be empty here without an error, as when HoldBack took the piece; the caller has to
    // ask again.
    if (!side_.hasEnded) return;
    // Filling up can take several calls, but the side must be closed only once.
    if (!std::exchange(side_.isComplete, true)) EndSide();
    if (!side_.coded.empty()) {
        auto page = std::make_unique<SDKMsgDataC>(side_.coded.size());
        // The message is sized before this, because the exchange leaves coded empty. That also
        // keeps the page from going out twice.
        std::ranges::copy(std::exchange(side_.coded, {}), page->Data().begin());
        data = std::move(page);
    }
    if (!data && side_.received < side_.expected) FillUp(data);
    if (side_.received >= side_.expected) throw error::EndOfData;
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
        // Stays set if no new stack comes, and DevEndWindow and DevEndBatch go by it.
        batch_.feederIsEmpty = true;
        if (!WaitsForKey()) throw error::NoPage;
        startKeySeen_ = false;
        WaitForStartKey(error::NoPage);
        batch_.feederIsEmpty = false;
        if (GetTagLong("UseStartButton") == start_mode::Automatic)
            device_.SendCmd(ObjectPositionCDB(Position::Load));
    }
}

void JacanaDriverC::ReadScanned(SDKMsgPtr& data) {
    std::size_t length = std::min(longestRead, device_.GetMaxTransferLength());
    // With 130560 bytes expected and reads of 65280, the second asks for 64256. The third then
    // finds 1024 left, less than it asks for.
    if (side_.received + length == side_.expected) length -= 1024;  // so that the last read is short
    try {
        OnStack([&] { ReadPiece(device_, ReadCDB(ImageData, length), length, data); });
    } catch (int code) {
        // The sheet is put out before the fault goes on to the caller; once data has come, it is
        // left where it is.
        if (code == error::EndorserMisplaced && side_.received == 0)
            device_.SendCmd(ObjectPositionCDB(Position::Unload));
        // EndOfData is the normal end here, and a last piece may have come with it, which is still
        // counted below.
        if (code != error::EndOfData) throw;
        side_.hasEnded = true;
    }
    if (data) side_.received += To<SDKMsgDataC>(*data).Data().size();
}

// The scanner's stream has no header. What the missing one ends with goes over the stream's first mark: a preview image of
// 0 x 0 dots.
void JacanaDriverC::PutJpegHeader(SDKMsgDataC& first) {
    const auto resolution = static_cast<std::uint32_t>(GetTag(tag::XResolution).GetRat().Whole());
    const auto high = static_cast<std::uint8_t>(resolution >> 8), low = static_cast<std::uint8_t>(resolution);
    // The segment's 16 bytes count from the length itself, and 14 of them are here; the stream's
    // first two complete it. At 300 dots per inch the resolution is the bytes 1 and 44.
    const std::uint8_t header[] = {0xFF, 0xD8, 0xFF, 0xE0, 0, 16,   'J', 'F',  'I',
                                   'F',  0,    1,    2,    1, high, low, high, low};
    auto message = std::make_unique<SDKMsgDataC>(std::size(header));
    std::ranges::copy(header, message->Data().begin());
    Scan().Put(std::move(message));
    std::ranges::fill(first.Data().first(std::min<std::size_t>(first.Data().size(), 2)), 0);
}

void JacanaDriverC::EndSide() {
    side_.isGood = !batch_.isStopping;
    ReadLengthData length;
    device_.ReadData(PageLength, length);
    if (side_.expected == 0) EndWithPaper(static_cast<int>(length.PageLength));
    // Whole inches, rounded down: 3599 lines at 300 give 11. The 1 keeps a resolution of zero from
    // dividing.
    const std::int64_t inches =
        length.PageLength / std::max<std::int64_t>(GetScannedArea().yResolution.Whole(), 1);
    if (IsOn("DetectJobSep") && Scan().IsSheetStart() && inches == GetTagLong("JobSepLength"))
        Scan().OnJobSeparator();
}

// A sheet may end above the area. Its page has a line all the same: nobody can read one without.
void JacanaDriverC::EndWithPaper(int lines) {
    constexpr std::size_t endOfGroup4 = 3;  // bytes, behind the last line
    const TagLong compression = GetTagLong(tag::Compression);
    const bool isEmpty = lines == 0 && side_.received <= endOfGroup4 && compression != compression::Jpeg;
    // DevReadNext looks at expected after this, so FillUp then supplies the one line.
    if (isEmpty && compression == compression::None) side_.expected = side_.lineBytes;
    // On success the page and its length are settled. Otherwise the length the scanner measured is
    // put in below.
    if (compression == compression::Group4 && (isEmpty || (side_.mostCoded && lines > 0)) && FillUpCoded(lines)) return;
    if (isEmpty || lines > 0) PutTag(tag::ImageLength, std::max(lines, 1));
}

// A sheet that was shorter than its page goes on in the colour of the backing.
void JacanaDriverC::FillUp(SDKMsgPtr& data) {
    const bool isLight = !IsOn("Backing");
    // Colour has 0xFF as light, grey and bitonal have it as dark. A light backing thus gives 0xFF
    // in colour and 0 in the others, a dark one the reverse.
    const std::uint8_t fill = isLight == IsImageType(ColourImage) ? 0xFF : 0;
    // If 100000 bytes are missing, they go out as 65280 and then 34720.
    auto piece = std::make_unique<SDKMsgDataC>(std::min(side_.expected - side_.received, longestRead));
    std::ranges::fill(piece->Data(), fill);
    side_.received += piece->Data().size();
    data = std::move(piece);
}

// Group 4 codes each row by the one above it, so a page must be there as a whole to become longer.
void JacanaDriverC::HoldBack(SDKMsgPtr& data) {
    // Leaves data null, so that DevReadNext has nothing to hand out until the page is whole.
    const SDKMsgPtr piece = std::move(data);
    const auto bytes = To<SDKMsgDataC>(*piece).Data();
    if (side_.coded.size() + bytes.size() > side_.mostCoded) throw error::ScannerFault;
    side_.coded.insert(side_.coded.end(), bytes.begin(), bytes.end());
}

bool JacanaDriverC::FillUpCoded(int lines) {
    const ScannedArea area = GetScannedArea();
    // A page of fixed size grows to its full area, an empty one of open length to a single line.
    const TagLong wanted = side_.mostCoded ? area.length : 1;
    if (lines >= wanted) return false;
    const int width = static_cast<int>(area.width);
    std::vector<BYTE> page;
    if (lines > 0) page = DecodeGroup4(side_.coded, width, lines, static_cast<int>(GetTagLong(tag::FillOrder)));
    // If decoding gave another number of rows than was measured, the coded data stays as it came.
    // With no lines both sides are zero, and the page is made of backing alone.
    if (page.size() != side_.lineBytes * static_cast<std::size_t>(lines)) return false;
    page.resize(side_.lineBytes * static_cast<std::size_t>(wanted), IsOn("Backing") ? 0xFF : 0);
    FaxCoder coder(width);
    coder.Add(page);
    coder.Finish();
    side_.coded = std::move(coder.Coded());
    if (!side_.mostCoded) PutTag(tag::ImageLength, static_cast<LONG>(wanted));
    return true;
}

void JacanaDriverC::DevEndWindow() {
    // In duplex the text waits for the second side, so it goes by that side's isGood.
    const bool isLastSide = !Scan().IsDuplex() || !Scan().IsSheetStart();
    if (!isLastSide || !hasSheet_ || batch_.feederIsEmpty) return;  // the number is for the next sheet
    if (GetEndorserMode() != EndorserMode::AfterGoodScan) return;
    SendEndorserText(side_.isGood ? Imprint::OnThisSheet : Imprint::None);
}

void JacanaDriverC::DevEndBatch() {
    goesOn_ = batch_.hasStarted && !batch_.feederIsEmpty && !batch_.isStopping;
    startKeySeen_ = false;
    if (WaitsForKey()) {
        device_.SendCmd(TestUnitReadyCDB());
        SendMode(ModeSelectScanWaitMode());
    }
    // A flatbed does not count as clear here, so it goes through Eject as well.
    const bool isFeederClear = !Scan().IsFlatbed() && (!FeedsAhead() || batch_.feederIsEmpty);
    const bool endorses = printsTest_ || IsOn("EndorserStringEnable") || IsOn("EndorserType") ||
                          IsOn("EndorserPrintUnlessError");
    if (!isFeederClear || endorses) Eject();
    Release();
}

void JacanaDriverC::Eject() {
    try {
        device_.SendCmd(ObjectPositionCDB(Position::Unload));
    } catch (int code) {
        // A misplaced endorser is forgiven once and the command sent again; a second failure
        // reaches the caller.
        if (code != error::EndorserMisplaced) throw;
        device_.SendCmd(ObjectPositionCDB(Position::Unload));
    }
}
