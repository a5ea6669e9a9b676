// Sheet by sheet: fed, photographed on both sides at once, read.
#include <algorithm>
#include <optional>

#include "drivers/brisca/curlew/driver.h"
#include "drivers/brisca/trace.h"
#include "kit/driver/errors.h"
#include "kit/module/catch_error.h"
#include "kit/scan/page_repair.h"
#include "platform/system/time.h"
#include "platform/window/input.h"
#include "platform/window/screen.h"

using namespace brisca;

constexpr int jobByButton = 2;  // of "AutoNewFile"

// A separator that no page has followed belongs to the stack before, unless this one is its other half.
void CurlewDriverC::OnStackStart() {
    BriscaDriverC::OnStackStart();
    const auto patience = static_cast<DWORD>(ReadDriverNumber("JobSepTimeout", 1500));
    if (GetTickCount() - patchSheets_.lastJob > patience) patchSheets_ = {};
}

void CurlewDriverC::PrepareScan() {
    BriscaDriverC::PrepareScan();
    newSides_ = 0;
}

void CurlewDriverC::DevStartBatch() {
    ThrowLateError();
    KeepingErrors("ScanBatchStart", [&] {
        if (habits_.scansNothing) throw error::ScanBlocked;
        if (CountsOnly()) throw error::OnlyCounts;
        BriscaDriverC::DevStartBatch();
        wyvern_.Tell(Wyvern::Scanning);
    });
}

bool CurlewDriverC::CountsOnly() const {
    return panel_.CountsOnly() || wyvern_.CountsOnly();
}

void CurlewDriverC::LogSize(const std::string& before) {
    if (IsLogging())
        Log(before + "ImageWidth = %d, ImageLength = %d",
            {GetTagLong(tag::ImageWidth), GetTagLong(tag::ImageLength)});
}

ScanPanel::Buttons CurlewDriverC::TakeButtons() {
    const ScanPanel::Buttons here = BriscaDriverC::TakeButtons(), there = wyvern_.TakeButtons();
    return {here.start || there.start, here.stop || there.stop, here.newBatch || there.newBatch};
}

void CurlewDriverC::OnNewBatch() {
    beginsJob_ |= GetTagLong("AutoNewFile") == jobByButton;
}

void CurlewDriverC::ThrowLateError() {
    if (const int code = std::exchange(lateError_, 0)) throw code;
}

// Some applications take an error only between two pages. They get an empty one, and then the error.
template <typename Work>
void CurlewDriverC::KeepingErrors(const char* step, Work work) {
    const int code = CatchError(work);
    if (code) Log("%s; throw %d", {step, code});
    if (code && (!habits_.hearsErrorsLate || code == error::NoPage || code == error::Cancelled ||
                 code == error::ScanStopped))
        throw code;
    lateError_ = code;
    hasNoSheet_ = code != 0;
}

void CurlewDriverC::DevStartWindow() {
    if (!hasNoSheet_) ThrowLateError();
    if (!Scan().IsSheetStart()) return;  // the back was photographed together with the front
    sheet_.Begin(GetSheetLayout());
    if (hasNoSheet_) return;
    Log("ScanPageLoaded; ImageWidth = %d, ImageLength = %d, Resolution = %d",
        {GetDeliveredDots(Horizontal), GetDeliveredDots(Vertical), GetResolution()});
    ReadButtons();
    if (stopsFeeding_ || pressed_.stop) throw error::NoPage;
    if (panel_.IsInFront() && GetAsyncKeyState(VK_SHIFT) < 0) throw error::Cancelled;
    WaitForSheet();
    TakeNewSides();

    KeepingErrors("ScanPageStart", [&] { FeedSheet(Scan().IsDuplex()); });
    singlePage_.NoteSheet();
    if (!hasNoSheet_) ShowSheet();
}

void CurlewDriverC::NoteSides(TagLong scanType) {
    if (habits_.changesSidesInScan && IsScanning()) newSides_ = scanType;
}

void CurlewDriverC::TakeNewSides() {
    const TagLong sides = newSides_.exchange(0);
    if (!sides) return;
    GetTag(tag::ScanType).SetLong(0, sides);  // of this scan
    Scan().OnSidesChanged();
    DefineScanMode();
    sheet_.Begin(GetSheetLayout());
}

// The operator looks at it before it is handed on, and may change how it looks.
void CurlewDriverC::ShowSheet() {
    if (wyvern_.ShowSheet() == Wyvern::Look::Stopped) throw error::NoPage;
    if (!panel_.IsPrescanChecked()) return Log("ExecPrescan: PRESCAN_PANELNOTFOUND or PRESCAN_NOTCHECKED");
    Log("ExecPrescan");
    Log("ExecPrescan; DetectPageSize = %d", {GetTagLong("DetectPageSize")});
    sheet_.ReadAhead(device_);
    const auto draw = [&](int side) {
        FetchSheetAgain();
        PageImage picture = sheet_.MakePicture(side);
        picture.lines = std::max(picture.lines - GetSurplusLines(side == 0), 0);
        return Preview(*this, side == 0, std::move(picture));
    };
    const auto before = windows_;
    const bool passes = panel_.ShowSheet({sheet_.CountSides(), draw});
    Log(passes ? "ExecPrescan: PRESCAN_OK" : "ExecPrescan: PRESCAN_CANCEL");
    if (!passes) throw error::NoPage;
    ReadButtons();  // a new batch begins with this one
    FetchSheetAgain();
    if (windows_ != before) DefineScanMode();  // for the next ones
}

// The operator wants to know how many there are.
bool CurlewDriverC::CountSheet() {
    bool isThere = false;
    const int failure = CatchError([&] {
        const DeviceClaim claim = ClaimPlace(device_);  // when a scan is over
        if (!device_.IsPaperReady()) return;
        PrepareFeeder();
        device_.SendCmd(scsi::ObjectPositionCDB(scsi::Position::Load));
        device_.SendCmd(scsi::ObjectPositionCDB(scsi::Position::Unload));
        isThere = true;
    });
    if (failure) SDKShowError(this, ToResult(failure));
    return isThere;
}

// Paper that somebody puts in by hand. The panel's button starts it, or the paper itself: then it has to lie there for a
// moment, so that he can let it go.
void CurlewDriverC::WaitForSheet() {
    enum Feed { Standard, Manual, ByPanel, Automatic };
    constexpr int always = 1;
    constexpr int breath = 100, second = 1000;  // milliseconds
    const TagLong feed = GetTagLong(tag::ManualFeed);
    if (feed == Standard || device_.HasPaper()) return;
    const bool hasOther = feed == ByPanel && wyvern_.IsThere();
    const bool isPatient =
        hasOther || (feed == ByPanel && panel_.IsOpen());  // its operator says when it is over
    const bool hasLimit = !isPatient || !HasScreen();
    const std::string wait = isPatient ? "WaitForUserOperationInCaseOfWyvernPanel" : "WaitForPaperFeed";
    const auto giveUp = [&] {
        Log(wait + " ScanCancel");
        Log("%s; throw %d", {wait, error::NoPage});
        throw error::NoPage;
    };
    Log(wait);

    panel_.TakeChanges();
    panel_.Tell(ScanPanel::State::Waiting);
    wyvern_.Await();
    const auto limit = static_cast<DWORD>(GetTagLong(tag::ManualTimeout)) * second;
    std::optional<Deadline> patience(limit);
    const auto delay = static_cast<DWORD>(feed == Automatic ? GetTagLong("AutoStartDelay") : 0) * second;
    pressed_ = {};
    for (std::optional<Deadline> lies; !pressed_.start && !(lies && lies->Passed()); Scan().Pause(breath)) {
        const bool onlyCounts = CountsOnly();  // the sheets that are put in now
        if (onlyCounts)
            patience.emplace(limit);
        else
            ReadButtons();
        if (pressed_.stop || Scan().IsStopRequested() || (hasOther && !wyvern_.CanStart())) giveUp();
        const bool hasPaper = !isPatient && !onlyCounts && device_.HasPaper();
        if (!hasPaper) lies.reset();
        if (!hasPaper && !onlyCounts && hasLimit && patience->Passed()) giveUp();
        if (hasPaper && !lies) lies.emplace(delay);
    }
    Log(wait + " GO!");
    panel_.Tell(ScanPanel::State::Scanning);
    wyvern_.Tell(Wyvern::Scanning);
    LogSize("GetSettingFromPanel.1; ");
    if (panel_.ApplyChanges()) {
        Log("CopyPanelSettingToDriverSetting; BrightnessManual = %d, BrightnessAuto = %d",
            {GetTagLong("BrightnessManual"), GetTagLong("BrightnessAuto")});
        Log("SendSettingToScanner in " + wait);
        DefineScanMode();
    }
    LogSize("GetSettingFromPanel.2; ");
    beginsJob_ |= GetTagLong("AutoNewFile") == always;
}

void CurlewDriverC::SendWindowTags() {
    isPageOpen_ = true;
    BriscaDriverC::SendWindowTags();
    const Area area = GetScannedArea();
    const SheetLayout& layout = sheet_.Layout();
    const int lines = area.length * GetResolution() / unitsPerInch;
    PutTag(tag::Brightness, GetToldBrightness());
    PutTag(tag::Contrast, static_cast<LONG>(GetTagLong("ContrastAuto") ? 0 : GetTagLong("ContrastManual")));
    PutTag(tag::ImageWidth, area.width * GetResolution() / unitsPerInch);
    PutTag(tag::ImageLength, lines);
    sideBytes_ = missingBytes_ =
        static_cast<std::size_t>(lines) * layout.LineBytesOf(Scan().IsFrontSide() ? 0 : 1);
    PutTag(tag::LineAlignment, layout.IsPassedOn() ? 4 : 1);
    PutNote(DescribeSide(Scan().IsFrontSide()));
    if (IsImageType(ColourImage)) PutTag(tag::PlanarConfiguration, repair::linesOfColours);
    if (MakesBlackAndWhite()) {
        PutTag(tag::BitsPerSample, 8);
        PutTag(tag::PhotometricInterpretation, 1);  // 255 is light
    }
    if (std::exchange(beginsJob_, false)) PutTag(tag::JobSeparatorDetected, 1);
}

void CurlewDriverC::DevReadNext(SDKMsgPtr& data) {
    if (hasNoSheet_) {
        data = MakeRest();
        throw error::EndOfData;
    }
    const int code = CatchError([&] { sheet_.Read(device_, !Scan().IsFrontSide(), data); });
    if (data) {
        auto& piece = To<SDKMsgDataC>(*data);
        const bool comesInPairs = sheet_.Layout().usesOfLine > 1 && !FindsPage();
        if (comesInPairs) piece.Shorten(std::min(piece.Count(), missingBytes_));  // the last one may be odd
        missingBytes_ -= std::min(piece.Count(), missingBytes_);
    }
    if (!code) return;
    if (code == error::EndOfData) ReadSheetPlace();
    const bool isTrouble = code != error::EndOfData && code != error::Cancelled;
    if (!isTrouble || !habits_.hearsErrorsLate || missingBytes_ == sideBytes_) throw code;
    lateError_ = code;
    if (!FindsPage()) data = MakeRest();  // a page that is looked for ends where it does
    throw error::EndOfData;
}

// Where the sheet lay, if the scanner can tell. The page stage cuts it out.
void CurlewDriverC::ReadSheetPlace() {
    if (!features_.measuresWidth || !GetTagLong("DetectPageSize")) return;
    ReadImageSizeData place;
    Log("ExecReadImageSize");
    const int code = CatchError([&] { device_.ReadData(SheetPlace, place); });
    if (code) {
        Log("DetectImageWidth; throw %d", {code});
        throw code;
    }
    const auto dots = [&](std::uint32_t units) {
        return static_cast<int>(std::min<std::uint32_t>(units, unitsPerInch * 100) *
                                static_cast<std::uint32_t>(GetResolution()) / unitsPerInch);
    };
    const int scanned = dots(static_cast<std::uint32_t>(GetScannedArea().left));
    PutNote(MeasuredSheet{.left = dots(place.Left) - scanned, .width = dots(place.Width)});
}

// White paper, where the scanner has given up.
SDKMsgPtr CurlewDriverC::MakeRest() {
    if (missingBytes_ == 0) return nullptr;
    auto rest = std::make_unique<SDKMsgDataC>(missingBytes_);
    std::ranges::fill(rest->Data(), GetComposition() <= Composition::Diffusion ? 0 : 255);
    return rest;
}

void CurlewDriverC::DevEndWindow() {
    hasNoSheet_ = false;
    if (!std::exchange(isPageOpen_, false)) return;  // no sheet was there
    TellCounts();
}

void CurlewDriverC::DevEndBatch() {
    wyvern_.Tell(Wyvern::Idle);
    if (!Scan().IsCancelled()) return BriscaDriverC::DevEndBatch();
    panel_.Tell(ScanPanel::State::Ready);
    if (wyvern_.HasScanner()) return;
    if (isClosing_ && habits_.keepsScanner)
        Log("Skip ExecAbortCommand because m_bReleaseUnitDisabled && m_bEndDriver");
    else {
        Log("ExecAbortCommand");
        device_.SendCmd(AbortCDB());
    }
}

void CurlewDriverC::ResetWindow() {
    if (habits_.scansAheadOnce && !IsScanning() && GetTagLong(tag::ScanAhead)) {
        GetTag(tag::ScanAhead).SetLong(0, 0);
        Tell(message::SetLong, tag::ScanAhead, 0);
    }
    BriscaDriverC::ResetWindow();
}
