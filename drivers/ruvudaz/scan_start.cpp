// Once a batch: the lamp warms up, and the scanner learns what all sheets have in common.
#include <algorithm>

#include "drivers/ruvudaz/driver.h"

using namespace ruvudaz;

void RuvudazDriverC::PrepareScan() {
    // All that is fixed now follows the side that is scanned first, whichever the application has set last.
    if (SDKTagBaseC* window = FindTag(tag::Window))
        window->SetLong(0, GetTagLong(tag::ScanType) == scan_type::BackOnly ? -1 : 1);
    isGlassChosen_ = IsFlatbed();
    host_ = {};
    // Comes first, because the choices below depend on it, and the last two on dropout and
    // binarisation as well.
    host_.processes = IsHostMode();
    if (libraries_.dropout) {
        // The host drops the colour only while the scanner's own setting is 0. A driver without
        // that setting doesn't get this far.
        host_.dropout = !IsImageType(ColourImage) && FindTagByName("ColorDropout") && !IsOn("ColorDropout");
        // A dark page and its black backing are one where the scanner makes black and white. (The test pattern of the
        // connection "None" is black and white already.)
        host_.binarisation = IsImageType(BitonalImage) && !host_.processes && !device_.IsNoDevice() &&
                             (tables_.imaging.binarisesAllPages || IsOn("Cropping"));
    }
    // Turned round here only if the host works on the pixels; ReadRaw does it before they are held
    // or delivered.
    host_.negates = IsOn("ReverseImageFormat") && (host_.processes || host_.dropout || host_.binarisation);
    // Each of these makes ReadRaw hold a side's pieces until its end, instead of delivering them
    // as they come.
    host_.collects = IsOn("DetectPageSize") || IsOn("FilterDeskew") || IsOn("Cropping") ||
                     IsOn("OverscanEnable") || host_.dropout;
}

// State of the last batch is cleared before anything is sent. The modes follow when the scanner is
// ready and its lamp warm, since they hold for all sheets; window and tone tables wait for
// DevStartWindow.
void RuvudazDriverC::DevStartBatch() {
    isCancelled_ = stopsFeeding_ = false;
    device_.ForgetErrors();
    sheet_ = {};
    pageBytes_ = 0;
    // Makes the first sheet send its window and tone tables, even when scanning ahead.
    // DevStartWindow clears it.
    needsWindow_ = true;
    toneTables_ = MakeToneTables();
    // When the host applies the curves, it gets the real tables and the scanner gets neutral ones
    // of the same number, so that no curve is applied twice.
    if (tonesOnHost_)
        *tonesOnHost_ = std::exchange(toneTables_, std::vector(toneTables_.size(), MakeToneTable({})));

    // Uncompressed grey or colour, or pages on which the host works, bring much data and are read
    // in larger pieces, unless the scanner wants small ones. The device's own limit holds in
    // either case.
    const bool takesMuch =
        (GetTagLong(tag::Compression) == compression::None && GetTagLong(tag::BitsPerSample) > 1) ||
        host_.processes || host_.binarisation;
    readLength_ = std::min(takesMuch && !features_.readsInSmallPieces ? tables_.largeRead : tables_.smallRead,
                           device_.GetMaxTransferLength());

    device_.Guide();
    device_.WaitUntilReady(true);
    if (std::exchange(needsFirstDate_, false)) WriteFirstDate();
    SetUpImprinter();
    WarmUp();
    SelectModes();
    // Some failures are counted without being thrown, so the count is looked at after the last
    // mode.
    if (device_.CountOfSilentFailures() > 0) throw error::NoConfiguration;
}

void RuvudazDriverC::WarmUp() {
    constexpr int longest = 180'000;  // milliseconds
    // Limits the single command. The lamp as a whole may take up to three minutes.
    const TimeoutScope quick(device_, 10000);
    using Control = ScannerControlCDB;
    // "ScanningSpeed" only matters on the flatbed; the feeder has one command.
    device_.SendCmd(Control(!IsFlatbed()            ? Control::Feeder
                            : IsOn("ScanningSpeed") ? Control::FlatbedFast
                                                    : Control::Flatbed));
    try {
        KeepTrying(longest, {error::NotReady}, [&] { device_.SendCmd(Control(Control::LampReady)); });
    } catch (int code) {
        // If the lamp still isn't ready in the end, the user hears of the lamp. Other errors keep
        // their code.
        throw code == error::NotReady ? error::LampNotReady : code;
    }
}

// ---- Modes

void RuvudazDriverC::SelectModes() {
    if (HasModePage(DoubleFeedPage)) SelectDoubleFeedDetection();
    SelectDropoutColour();
    if (Model().hasPrePick) {
        ModeSelectPrePick prePick;
        // Both values have 0x80; "UsePrePick" adds 0x40.
        prePick.PrePickControlMode = IsOn("UsePrePick") ? 0xC0 : 0x80;
        device_.SelectMode(prePick);
    }
    SendDitherPattern();

    if (HasModePage(BackingPage)) SelectBacking();
    // The scanner needs the user's table only when the quality setting asks for it.
    if (IsJpeg() && GetJpegQuality() == OwnTables) SendQTable();
    SelectPageLength();
    if (HasModePage(ScanAheadPage)) SelectScanAhead();
}

void RuvudazDriverC::SelectBacking() {
    ModeSelectBacking backing;
    if (GetTagLong("Backing") == 3) {
        backing.FB = 1;
        backing.ADF = 3;
    }
    // Sent for every choice, not just for 3; the others leave the fields as they were constructed.
    device_.SelectMode(backing);
}

void RuvudazDriverC::SelectScanAhead() {
    using Buffer = ModeSelectBufferedScan;
    const bool scansAhead = GetTagLong(tag::ScanAhead) == 1;
    Buffer page(scansAhead ? Buffer::Ahead : Buffer::OnePage);
    // Without a number in the driver's tables, the page keeps the count that its constructor set.
    if (scansAhead && tables_.pagesAhead) {
        const auto wanted = static_cast<int>(GetTagLong(tag::ScanAheadMaxPages));
        page.PagesToBuffer = wanted ? wanted : tables_.pagesAhead;  // 0: as many as there is room for
    }
    try {
        device_.SelectMode(page);
    } catch (int) {
        // It then scans one sheet after the other.
    }
}

void RuvudazDriverC::SelectDoubleFeedDetection() {
    ModeSelectDFDetect detection;
    if (IsOn("DFDetectEnable")) {
        constexpr int enable = 0x80, goOn = 0x40, byThickness = 0x10, byLength = 0x08;
        int mode = enable;
        // The scanner then doesn't stop at a double feed, and DevEndWindow asks for the status to
        // report it.
        if (!IsOn("DFDetectAction")) mode |= goOn;
        if (IsOn("DFDetectThicknessEnable")) mode |= byThickness;
        // The low two bits hold the length backwards, 3 for 0 and 0 for 3, so the setting must
        // stay within 0 to 3. Length 1 with going on and no thickness gives 0x80 + 0x40 + 0x08 + 2
        // = 0xCA.
        if (IsOn("DFDetectLengthEnable"))
            mode |= byLength | (3 - static_cast<int>(GetTagLong("DFDetectPaperLength")));
        detection.DFDetectionMode = mode;
    }
    device_.SelectMode(detection);
}

// Without a colour to drop, the scanner sees all of them. The last choice is a mixture.
void RuvudazDriverC::SelectDropoutColour() {
    constexpr std::size_t mixture = 4;
    // A choice beyond the table takes its last code; the table must have at least one.
    const auto colour = std::min<std::size_t>(GetTagLong("ColorDropout"), tables_.dropoutCodes.size() - 1);
    // One byte holds both sides: the low half is the front's, the high half the back's, each with
    // three bits of value and a flag above them. 0x9A gives the front value 2, the back value 1,
    // and both flags set.
    const unsigned code = tables_.dropoutCodes[colour];
    ModeSelectDropoutColor dropout;
    dropout.FrontValue = code & 7;
    dropout.Front = code >> 3 & 1;
    dropout.BackValue = code >> 4 & 7;
    dropout.Back = code >> 7;
    // Only a table with at least five codes gets here. Both sides take the same three levels.
    if (colour == mixture) {
        const auto level = [&](const char* name) { return static_cast<std::uint32_t>(GetTagLong(name)); };
        dropout.FrontRed = dropout.BackRed = level("RedBrightness");
        dropout.FrontGreen = dropout.BackGreen = level("GreenBrightness");
        dropout.FrontBlue = dropout.BackBlue = level("BlueBrightness");
    }
    device_.SelectMode(dropout);
}

void RuvudazDriverC::SelectPageLength() {
    const bool isFlatbed = IsFlatbed();
    const bool crops = IsOn("Cropping");
    ModeSelectPageLengthPage length;
    // Finding the length alone is for the feeder, but straightening and cropping need this on the
    // flatbed as well.
    length.ALD = (IsOn("DetectPageLength") && !isFlatbed) || IsOn("FilterDeskew") || crops;
    length.OVS = (crops || IsOn("OverscanEnable")) && !isFlatbed ? 3 : 2;
    device_.SelectMode(length);
}

// ---- Tables that the user has made

// The last choice of several is the user's own pattern.
void RuvudazDriverC::SendDitherPattern() {
    SDKTagBaseC* dither = FindTag(tag::Dither);
    if (!dither || host_.processes) return;
    const TextItems items = dither->GetChoice().GetTextItems();
    // With fewer than two choices there is no own pattern to tell from the others, so nothing is
    // sent.
    if (!items || items->size() < 2 || dither->GetAscii() != items->back().text) return;

    SendDither pattern;
    pattern.SizeX = static_cast<std::uint32_t>(GetTagLong("DitherDataWidth"));
    pattern.SizeY = static_cast<std::uint32_t>(GetTagLong("DitherDataLength"));
    // Width times length may exceed the room in the structure, and the rest is then left out.
    const std::size_t size =
        std::min<std::size_t>(pattern.SizeX * pattern.SizeY, pattern.DitherPattern.size());
    SDKTagBaseC& data = GetTagByName("DitherData");
    bool isEmpty = true;
    for (std::size_t i = 0; i < size; ++i) {
        pattern.DitherPattern[i] = static_cast<std::uint8_t>(data.GetLong(static_cast<int>(i)));
        isEmpty = isEmpty && pattern.DitherPattern[i] == 0;
    }
    // A pattern of zeros alone counts as missing, and so does one with a width or length of 0, for
    // which the loop never runs.
    if (isEmpty) throw error::DitherMissing;
    // Only the used part of the array is sent: for 8 by 8 dots, the fields before it and 64 bytes.
    // The array therefore has to stay last in the structure.
    const std::size_t length = pattern.GetLength() - pattern.DitherPattern.size() + size;
    device_.SendCmdWriteBlock(SendCDB(DitherTable, length), pattern, length);
}

void RuvudazDriverC::SendQTable() {
    QTable table;
    // A table longer than the structure's array is cut to its room.
    const std::size_t size = std::min<std::size_t>(GetTagLong("JpegCustomLength"), table.Data.size());
    SDKTagBaseC& data = GetTagByName("JpegCustom");
    for (std::size_t i = 0; i < size; ++i)
        table.Data[i] = static_cast<std::uint8_t>(data.GetLong(static_cast<int>(i)));
    // As with the dither pattern, the unused end of the array isn't sent, and the command must
    // name the same length as the write.
    const std::size_t length = table.GetLength() - table.Data.size() + size;
    device_.SendCmdWriteBlock(SendCDB(JpegTables, length), table, length);
}
