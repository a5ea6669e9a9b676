// The user's own tone curve, in settings and dialogs. Nothing here knows a driver's class.
#pragma once

#include "drivers/ruvudaz/tone_curve.h"
#include "kit/settings/setting_owner.h"
#include "runtime/protocol.h"

class SDKDriverBaseC;

namespace error {
inline constexpr int GammaMissing = -4909;
inline constexpr int WrongTableFile = -4913;
}  // namespace error

// Tables from files. A user who changes his mind has done nothing wrong.
template <typename Work>
int LoadTable(Work load) {
    try {
        return load();
    } catch (int code) {
        if (code == error::Cancelled) return 0;
        throw code == error::NothingThere ? error::WrongTableFile : code;
    }
}

ToneTable CustomTone(SettingOwner& driver);  // the curve that the settings make
ToneTable LoadedTone(SettingOwner& driver);  // the table from a file. Throws error::GammaMissing without one

namespace rules {

// Brightness and contrast: in dialogs they belong to the curve.
bool IsToneAdjustable(SDKTagBaseC& tag);

std::string FetchGammaText(SDKTagBaseC& tag);  // 16 is "1.6"
void StoreGammaText(SDKTagBaseC& tag, const std::string& text);

}  // namespace rules

LRESULT CustomGammaDefault(SDKDriverBaseC* driver, LPARAM dialog);
