// The driver's life and its connection to the scanner.
#include "drivers/quail/driver.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

// ---- The connection

void QuailDeviceC::Look() {
    if (!isThere_) isThere_ = ScannerObject::IsThere();
}

void QuailDeviceC::SetConnection(const std::string& text) {
    SetNoDevice(EqualNoCase(text, "None"));
    if (!IsNoDevice()) Look();
}

bool QuailDeviceC::NextConnection(std::string& text, std::string& description) {
    if (std::exchange(isListed_, true)) return false;
    SetNoDevice(WantsSimulatedConnection());
    text = IsNoDevice() ? "None" : "USB";
    description = IsNoDevice() ? "Simulated Connection" : "";
    if (!IsNoDevice()) Look();
    return true;
}

// The scan object knows its scanner.
bool QuailDeviceC::MatchInquiry(const std::string&, const std::string&, int) {
    return IsNoDevice() || isThere_.value_or(true);
}

// ---- The driver

std::string BitmapPath() {
    return TempFolder() + "\\tarvoimgdata.bmp";
}

bool QuailDriverC::IsSwitchedOn(const char* name) const {
    return GetPrivateProfileInt("Simulate", (SDKGetModuleBaseName() + "." + name).c_str(), 0, settingsFile) !=
           0;
}

void QuailDriverC::OnStart() {
    SDKDriverBaseC::OnStart();
    isSimulated_ = device_.IsNoDevice() || IsSwitchedOn("RAMScan");
    if (isSimulated_) return;
    scanner_.Open(BitmapPath(), [&] {
        if (const int answer = Yield(); answer < 0) throw answer;
    });
}

void QuailDriverC::OnClose() {
    SDKDriverBaseC::OnClose();  // ends a scan, if one runs
    scanner_.Close();
}

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<QuailDriverC>();
}
