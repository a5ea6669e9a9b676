// The scanner adjusts its cameras to a white sheet, and its imprinter prints a test page.
#include "drivers/ostrel/calibration.h"

#include "drivers/ostrel/godwit/callbacks.h"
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
LRESULT CalibrateImageChain(SDKDriverBaseC* driver, LPARAM) {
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

void GodwitDriverC::PrintTestPage() {
    constexpr int patience = 10'000, longest = 30;  // milliseconds, seconds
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
    items_.Send("SC", page);
    AwaitLamps(patience, habits_.warmUps, [&] { device_.SendCmd(ScanCDB()); });
    BeginJob(true);
    AwaitCompletion(longest);
    EndJob();
}
