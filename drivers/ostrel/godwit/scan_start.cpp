// A batch begins: the scanner hears how to take its raw pictures, so that all that is wanted can be made of them. It warms its
// lamps, shows what it sees without paper, and starts its transport.
#include <algorithm>

#include "drivers/ostrel/godwit/driver.h"

using namespace godwit;

namespace {

constexpr std::uint32_t unitsPerInch = 1200, pathWidth = 12 * unitsPerInch;

std::uint32_t InWholeGroups(std::uint32_t units, std::uint32_t resolution) {
    constexpr std::uint32_t group = 32;  // pixels
    return units * resolution / unitsPerInch / group * group * unitsPerInch / resolution;
}

}  // namespace

void GodwitDriverC::StartLibrary() {
    if (!library_) throw error::NoHostLibrary;
    if (library_.Init() != HipDone) throw error::HostLibraryFailed;
    controlLines_ = {};
}

void GodwitDriverC::DevStartBatch() {
    StartLibrary();
    WaitUntilReady();
    ClearScanner();
    if (Prints()) SetClock();
    SendConfiguration();
    SendWindows();
    if (!SwitchesPictures()) isSwitched_ = {};
    try {
        StartScanner();
    } catch (int) {
        isSwitched_ = {};  // no further sheet belongs to the batch
        throw;
    }
}

// Each side as wide as the way is, and as long as the longest page.
void GodwitDriverC::SendWindows() {
    constexpr std::uint32_t aroundDocuments = 384, widestBorder = 456;  // whole dots at each resolution
    const bool hasBorder = std::ranges::any_of(
        GetScannedWindows(*this), [&](int window) { return GetOfWindow(*this, window, "OVSEnableY") != 0; });
    overscan_ = CutsDocuments(*this) ? aroundDocuments : hasBorder ? widestBorder : 0;
    if (Scan().IsFlatbed()) overscan_ = 0;
    GetWindowData length;
    device_.SendCmdReadBlock(GetWindowCDB(length.GetLength()), length);
    RawWindow window;
    window.DescriptorLength = length.DescriptorLength ? static_cast<std::uint32_t>(length.DescriptorLength)
                                                      : static_cast<std::uint32_t>(window.GetLength() - 8);
    const std::uint32_t resolution = Number("HipXResolution");
    window.XResolution = window.YResolution = resolution;
    window.ImageWidth = InWholeGroups(pathWidth, resolution);
    window.ULX = Scan().IsFlatbed() ? 0 : (pathWidth - window.ImageWidth) / 2;  // paper lies in its corner
    window.ImageLength = static_cast<std::uint32_t>(std::min(GetLowestEdge(*this), longestUnits_));
    window.Overscan = static_cast<std::uint32_t>(overscan_);

    const auto send = [&](RawWindow::Number number, int picture) {
        window.ID = number;
        window.BitsPerPixel = static_cast<std::uint32_t>(GetOfWindow(*this, picture, "ScannerBitsPerPixel"));
        device_.SetWindow(window);
    };
    const TagLong scanType = GetTagLong(tag::ScanType);
    send(RawWindow::Front, 1);
    if (scanType == scan_type::Duplex || scanType == scan_type::BackOnly) send(RawWindow::Back, -1);
    if (Scan().IsFlatbed()) send(RawWindow::Glass, 1);
}

void GodwitDriverC::StartScanner() {
    constexpr int lampsPatience = 10'000, steadyPatience = 30'000;  // milliseconds
    constexpr int warmsUp = 507, stabilises = 511;                  // texts
    const auto await = [&](int patience, int text, auto work) {
        const std::vector<ColdLamp> reasons = {
            {error::SavesEnergy, text}, {error::LampsAreCold, text}, {error::LampsUnsteady, text}};
        try {
            AwaitLamps(patience, reasons, work);
        } catch (int code) {
            const bool isCold = std::ranges::find(reasons, code, &ColdLamp::error) != reasons.end();
            throw isCold ? error::LampsNotReady : code;
        }
    };
    await(lampsPatience, warmsUp, [&] { device_.SendCmd(ScanCDB()); });
    if (CutsDocuments(*this)) await(steadyPatience, stabilises, [&] { items_.Order("BR"); });
    BeginJob(true);
}
