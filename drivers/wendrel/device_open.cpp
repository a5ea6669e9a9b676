// The driver starts: who is the scanner, and what can it do?
#include <algorithm>

#include "drivers/wendrel/driver.h"

using namespace wendrel;

namespace {

constexpr std::size_t modelLetters = 8;  // of the product's name; behind them stands how it is connected

// Cuts at the first NUL or after eight characters, whichever comes first; without a NUL, find
// gives npos and min picks 8. A product that begins with NUL gives an empty name, which
// IdentifyScanner treats apart.
std::string_view ModelOf(const InquiryData& inquiry) {
    const std::string_view product = inquiry.Product.Text();
    return product.substr(0, std::min(product.find('\0'), modelLetters));
}

}  // namespace

// The order matters. ReadFeatures assigns features_ as a whole, so takesLongPaper can only be set
// after it; ReadVersions needs hasSerialNumber from it; and the probe of the length sends a
// window, so it comes after the wait.
void WendrelDriverC::OnStart() {
    SDKDriverBaseC::OnStart();
    OnScannerFound();
    TellWarnings();
    ReadFeatures();
    IdentifyScanner();
    ReadVersions();
    device_.WaitUntilReady();
    // A probedLength of 0 means that there is nothing to try: long paper counts as taken, and no
    // window is sent.
    features_.takesLongPaper = tables_.probedLength == 0 || TakesLength(tables_.probedLength);
    if (!features_.takesLongPaper) {
        // The last page size is shortened together with the maximum, so the list must not be
        // empty, and the size for long paper has to stay at its end.
        Capabilities& can = State().capabilities;
        can.length.maximum = can.pageSizes.back().length = {tables_.lengthWithout, 1};
    }
    RefreshTagIds();
}

void WendrelDriverC::IdentifyScanner() {
    InquiryData inquiry;
    device_.Inquire(inquiry);
    const std::string_view product = ModelOf(inquiry);
    const auto models = tables_.device.models;
    const auto scanner = std::ranges::find_if(models, [&](const ScannerModel& model) {
        return std::string_view(model.product).substr(0, modelLetters) == product;
    });
    // Rows are compared by their first eight characters too, so the star in "DT-R4627*" plays no
    // part. A name that no row has is an error; only an empty one falls back to the first row.
    if (scanner == models.end() && !product.empty()) throw error::WrongScanner;
    model_ = product.empty() ? models.front() : *scanner;
}

void WendrelDriverC::ReadFeatures() {
    SupportData data;
    device_.ReadAttentively(ReadDataCDB(Support, data.GetLength()), data);
    if (device_.IsNoDevice()) {  // has everything but an imprinter before the scan
        std::ranges::fill(data.Span(), 0xFF);
        // DTH counts the other way round: when set, the threshold for grey is lacking, so the 0xFF
        // from above would take it away.
        data.PrePri = data.DTH = 0;
    }
    features_ = {.hasImprinterBehind = data.PostPri != 0,
                 .hasImprinterBefore = data.PrePri != 0,
                 .hasFontChoice = data.PFont != 0,
                 .countsDigits = data.PDigit != 0,
                 .hasBlackRollers = data.FBlkRll && data.BBlkRll,
                 .readsControlSheets = data.PPCode != 0,
                 .stopsAtSkew = data.StopSkew != 0,
                 .stopsAtDoubleFeed = data.DfeedAction != 0,
                 .waitsForPaper = data.Disc != 0,
                 .feedsFast = data.FstSpeed != 0,
                 .hasBackLamp = data.LampBack != 0,
                 .hasSerialNumber = data.SerialNo != 0,
                 .lacksGreyThreshold = data.DTH != 0};
}

// Whoever keeps them to himself scans all the same.
void WendrelDriverC::ReadVersions() {
    // Stays when there is no device or the version isn't told.
    firmware_ = "x.xx";
    std::string serialNumber;
    if (!device_.IsNoDevice()) {
        const auto tells = [this](const SDKCmdC& command, auto& block) {
            return device_.Understands([&] { device_.SendCmdReadBlock(command, block); });
        };
        GetVersionData version;
        SerialNumberData serial;
        if (tells(GetVersionCDB(), version)) firmware_ = version.MainUnitVersion.Text();
        if (features_.hasSerialNumber && tells(GetSerialCDB(), serial)) serialNumber = serial.SerialNo.Text();
    }
    if (SDKTagBaseC* tag = FindTagByName("FirmVersion")) tag->SetAscii(firmware_);
    if (SDKTagBaseC* tag = FindTagByName("SerialNo")) tag->SetAscii(serialNumber.c_str());
}

// The scanner refuses windows that it can't have.
bool WendrelDriverC::TakesLength(int inches) {
    constexpr int unitsPerInch = 1200, resolution = 100, widthStep = 16;
    // Rounded down to a multiple of 16 dots: 8.5 inches are 850 dots, which become 848, or 10176
    // units in the window.
    const int dots = (SDKRatC(GetCapabilities().width.maximum) * resolution).Whole() / widthStep * widthStep;
    SetWindowData window;
    window.XAxisResolution = window.YAxisResolution = resolution;
    window.WindowWidth = window.DocumentWidth = static_cast<std::uint32_t>(dots * unitsPerInch / resolution);
    window.WindowLength = window.DocumentLength = static_cast<std::uint32_t>(inches * unitsPerInch);
    window.StandardDocument = 0;
    window.ContinuousScanningPage = 255;
    const std::size_t length = tables_.windowLength;
    try {
        device_.SendCmdWriteBlock(SetWindowCDB(length), window, length);
    } catch (int code) {
        // Only this error means that the length is refused. Others, such as a lost connection, say
        // nothing about it and go on to the caller.
        if (code != error::InvalidParameter) throw;
        return false;
    }
    // The window was only a question and must not stay set for the first scan.
    device_.ForgetWindows();
    return true;
}
