// The scanner adjusts its cameras to a white sheet, and its imprinter prints a test page.
#include "drivers/ostrel/calibration.h"

#include <algorithm>

#include "drivers/ostrel/godwit/driver.h"
#include "drivers/ostrel/waiting.h"
#include "kit/module/catch_error.h"
#include "platform/window/dialog.h"

using namespace godwit;

namespace {

constexpr char ofFeeder[] = "IC", ofGlass[] = "PC";

}  // namespace

const char* GodwitDriverC::GetCalibration() {
    enum Place { NotChosen, InFeeder, OnGlass };  // "CalSource"
    if (!IsOn("CalMode")) return nullptr;
    switch (GetTagLong("CalSource")) {
        case InFeeder: return ofFeeder;
        case OnGlass: return ofGlass;
        default: return nullptr;
    }
}

// All of it, one sheet after the other.
static LRESULT CalibrateImageChain(SDKDriverBaseC* driver, LPARAM) {
    constexpr struct {
        int question;
        const char* order;
    } steps[] = {{508, ofFeeder}, {515, ofGlass}};
    constexpr int succeeded = 518;
    const bool hasGlass = driver->GetCapabilities().feederWord & feeder::Flatbed;
    bool isDone = false;
    for (const auto& [question, order] : steps) {
        if (order == ofGlass && !hasGlass) continue;
        const int failure = CalibrateAfter(*driver, question, order);
        if (failure == error::Cancelled) break;
        if (failure) {
            Ask(*driver, Feeder(driver).GetHabits().calibrationFailed, MB_OK | MB_ICONEXCLAMATION);
            return 0;
        }
        isDone = true;
    }
    if (isDone) Ask(*driver, succeeded, MB_OK | MB_ICONEXCLAMATION);
    return 0;
}

// One sheet. Nobody wants its picture, but the scanner wants to get rid of it.
void GodwitDriverC::PrintTestPage() {
    constexpr int patience = 10'000;  // milliseconds
    ClearScanner();
    ScannerConfig page;
    page.ScanMethod = 1;
    page.TransportTimeout = 8;
    page.MultifeedResponse = 1;
    page.PageOnDemand = 1;
    page.DP_Position = 600;
    page.DP_Font = page.DP_Orientation = 1;
    page.DP_DateDelimiter = 3;
    page.DP_CounterStart = 4;
    page.DP_Template = "#Z";
    CatchError([&] { items_.Send("SC", page); });
    RawWindow window;
    device_.SendCmdReadBlock(GetWindowCDB(window.GetLength()), window);
    window.DataLength = 0;
    device_.SetWindow(window);
    AwaitLamps(patience, habits_.warmUps, [&] { device_.SendCmd(ScanCDB()); });
    BeginJob(true);
    StartTransport();
    const int failure = CatchError([&] { DropPicture(); });
    EndJob();  // also when the sheet is jammed: the transport would run on
    if (failure) throw failure;
}

void GodwitDriverC::DropPicture() {
    constexpr int longest = 30'000, pause = 50;  // milliseconds
    ImageHeader header;
    for (const Deadline deadline(longest); !deadline.Passed(); ServeWindows(pause)) {
        const int code = CatchError([&] { device_.ReadData(imageHeaders, header); });
        if (code == error::NoPage) continue;
        if (code == error::NoMoreImages) return;
        if (code) throw code;
        bytesLeft_ = header.ImageLength;
        SDKMsgDataC piece(std::min(bytesLeft_, mostAtOnce));
        while (bytesLeft_ > 0 &&
               Receive(piece.Data().first(std::min(bytesLeft_, piece.Count())), piece.Owner()))
            continue;
        return;
    }
}

ExportTable GodwitDialogs() {
    return {{"CalibrateImageChain", CalibrateImageChain}};
}
