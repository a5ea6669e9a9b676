// Which units the scanner has, and what the runtime and the dialogs find by name.
#include "drivers/oriole/driver.h"
#include "kit/entry.h"
#include "kit/settings/rules.h"

bool OrioleDriverC::CheckModel() {
    device_.ResetConnection();  // what another program has left unread
    device_.Identify();
    hasFeeder_ = Has(Source::Feeder, &ScannerStatus::hasFeeder);
    hasDuplex_ = hasFeeder_ && Has(Source::Duplex, &ScannerStatus::hasDuplex);
    device_.Select(Source::Glass);
    return true;
}

// Who refuses a unit hasn't got it. What else goes wrong says nothing of it, so the scanner is asked again.
bool OrioleDriverC::Has(Source source, bool ScannerStatus::*unit) {
    constexpr int attempts = 3, pause = 500;  // milliseconds
    for (int attempt = 1;; ++attempt) {
        try {
            device_.Select(source);
            return device_.GetStatus().*unit;
        } catch (int code) {
            if (code == error::ScannerHardware) return false;
            if (attempt == attempts) throw;
        }
        Sleep(pause);
        device_.ResetConnection();
    }
}

// What lies on the glass comes upside down.
std::string OrioleDriverC::GetFilterPipe() {
    const std::string modules = SDKDriverBaseC::GetFilterPipe();
    if (modules.starts_with("QELROT")) return modules;
    return modules.empty() ? "QELROT" : modules + "|QELROT";
}

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<OrioleDriverC>();
}

namespace {

// Loads a curve or a pattern from a file that the user chooses. Pages have it from then on.
template <LRESULT (*load)(SDKDriverBaseC*, LPARAM), SettingName setting, SettingName own>
LRESULT LoadTable(SDKDriverBaseC* driver, LPARAM window) {
    constexpr int wrongFile = -4702;
    try {
        load(driver, window);
    } catch (int code) {
        if (code == error::Cancelled) return 0;
        throw code == error::NothingThere ? wrongFile : code;
    }
    if (SDKTagBaseC& chosen = driver->GetTagByName(setting); chosen.IsEnabled())
        chosen.SetValueText(std::string(own));
    driver->UpdateControls(true);
    return 0;
}

template <int data, int length>
constexpr auto LoadCurve = LoadTable<SDKGammaReadFunc<data, length>, "Gamma", "4">;

}  // namespace

ExportTable ModuleExports() {
    return {
        KitExports(),
        {"cmdGammaGray", LoadCurve<1387, 1371>},
        {"cmdGammaRed", LoadCurve<1384, 1368>},
        {"cmdGammaGreen", LoadCurve<1385, 1369>},
        {"cmdGammaBlue", LoadCurve<1386, 1370>},
        {"cmdDitherA", LoadTable<SDKDitherReadFunc<1352, 1304, 1336>, "Dither", "Own pattern A">},
        {"cmdDitherB", LoadTable<SDKDitherReadFunc<1353, 1305, 1337>, "Dither", "Own pattern B">},
    };
}
