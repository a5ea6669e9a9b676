// Once a batch: is everything there that the settings ask for, and what is the scanner to do?
#include "drivers/wendrel/driver.h"
#include "kit/module/catch_error.h"

using namespace wendrel;

int WendrelDriverC::GetRehearsedError() {
    constexpr TagLong byContrast = 99999;
    const TagLong number = device_.IsNoDevice() ? GetTagByName("ImprinterStart").FetchLong() : 0;
    if (number == byContrast) return static_cast<int>(-4700 - GetTagLong(tag::Contrast));
    return 4400 <= number && number <= 4799 ? static_cast<int>(-number) : 0;
}

std::unique_ptr<DevHooks> WendrelDriverC::MakeSimulatedPages() {
    struct NoPages final : DevHooks {
        explicit NoPages(WendrelDriverC& driver) : driver(driver) {}
        void DevStartBatch() override {
            const int code = driver.GetRehearsedError();
            throw code ? code : driver.tables_.errorWithoutScanner;
        }
        WendrelDriverC& driver;
    };
    if (tables_.errorWithoutScanner == 0) return SDKDriverBaseC::MakeSimulatedPages();
    return std::make_unique<NoPages>(*this);
}

// The scanner measures the paper in its feeder, and knows the usual sizes.
void WendrelDriverC::ChooseDetectedSize() {
    if (!DetectsPageSize() || device_.IsNoDevice()) return;
    const DeviceUse use(device_);
    PaperSizeData paper;
    device_.ReadAttentively(ReadDataCDB(PaperSize, paper.GetLength()), paper);
    const auto code = static_cast<int>(paper.DocumentSize);
    for (const PageSizeItem& size : GetCapabilities().pageSizes)
        if (code != 0 && DocumentCode(size.name) == code) return GetTag(tag::PageSize).SetAscii(size.name);
}

// Whatever part of the page the application has looked at last: all of it is scanned.
void WendrelDriverC::PrepareScan() {
    GetTag(tag::SubWindow).SetLong(0, 0);
    ChooseDetectedSize();
}

void WendrelDriverC::CheckScan() {
    if (!HasItsCurves()) throw error::GammaMissing;
}

bool WendrelDriverC::HasItsCurves() {
    return GetTagLong("Gamma") != ownCurve || IsOn("GammaDownloadedM");
}

void WendrelDriverC::OnStackStart() {
    imprint_ = {};
    run_.awaitedSheet = orderedSides_ = 0;
}

void WendrelDriverC::DevStartBatch() {
    CheckScan();
    device_.WaitUntilReady();
    DropRest();
    hasRest_ = true;
    if (!IsHandFed() && !LookForPaper([&] { return device_.HasDocument(); })) throw error::NoPage;
    const TagLong chosen = GetTagLong(tag::ScanType);
    if (std::exchange(chosenSides_, chosen) != chosen) orderedSides_ = 0;  // the user has the last word
    if (latestSheet_.number != run_.awaitedSheet) run_.awaitedSheet = 0;   // it was broken off
    ObeyLatestSheet();                                                     // of the scan before
    if (orderedSides_ != 0 && DetectsControlSheets()) Obey(orderedSides_);
    run_ = {.awaitsSheet = IsHandFed(), .pageSize = GetTag(tag::PageSize).GetAscii()};
    BeginImprint();
    SetUp();
    if (features_.waitsForPaper && IsHandFed()) {
        TimeOutData limit;
        limit.Time = MeasuresEachSheet() ? 0 : static_cast<std::uint32_t>(GetFeedTimeout());
        device_.SendCmdWriteBlock(SetTimeOutCDB(), limit);
    }
}

int WendrelDriverC::GetFeedTimeout() {
    return static_cast<int>(GetTagLong("ManualTimeout"));
}

// What a run of sheets goes by; the next page has number 0.
void WendrelDriverC::SetUp() {
    SendWindows();
    ReadAdjustment();
    SendImprint();
    const int ahead = GetSheetsAhead();
    run_.sheetsLeft = ahead == 0 ? 1 : ahead;
    run_.sheetsOwed = 0;
    run_.page = 0;
    run_.isScanDue = true;
}

// Both sides begin at the same edge of the paper, but not in the scanner.
void WendrelDriverC::ReadAdjustment() {
    run_.dummyLines = 0;
    if (!Scan().IsDuplex()) return;
    constexpr int unitsPerInch = 1200;
    AdjustData adjustment;
    device_.SendCmdReadBlock(GetAdjustDataCDB(), adjustment);
    if (device_.MissingBytes() >= adjustment.GetLength()) throw error::TransportFailed;
    XYPixelData size;
    device_.SendCmdReadBlock(ReadDataCDB(PixelSize, size.GetLength(), 0, FrontWindow), size);
    const int expected =
        static_cast<int>(GetTag(tag::YResolution).GetRat().Whole()) * adjustment.DummyLine / unitsPerInch;
    const int counted = static_cast<int>(size.VerticalPixel) - GetScannedDots().lines;
    run_.dummyLines = std::abs(counted - expected) == 1 ? counted : expected;
}

// ---- Is there paper?

bool WendrelDriverC::DevPaperReady() {
    if (IsHandFed()) return true;
    CatchError([&] { DropRest(); });
    if (!ScansAhead()) WaitWhileBusy();
    return device_.HasDocument();
}

// Behind a pulled cable or a program that was killed, the scanner still has windows and waits for somebody to read a page.
void WendrelDriverC::DropRest() {
    if (hasRest_) device_.ForgetWindows();
    hasRest_ = false;
}

void WendrelDriverC::WaitWhileBusy() {
    for (const Deadline deadline(60'000); !deadline.Passed(); Sleep(100)) {
        ReadScanData status;
        try {
            device_.SendCmdReadBlock(ReadScanCDB(), status);
        } catch (int) {
            return;
        }
        if (status.Action == 0) return;
    }
}
