// Without a scanner ("None") drawn sheets come, and what a scanner would be told can be read in the trace. Keys that are held
// down show what happens when something goes wrong.
#include <algorithm>

#include "drivers/ostrel/dunlin/driver.h"
#include "drivers/ostrel/settings.h"
#include "platform/system/ini.h"
#include "platform/system/sound.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"

// "Driver" of the section "Scanner" in setscan.ini names another section, whose "GryphelModel" says which model it is. Left
// out, it is any.
bool IsSimulatedModel(int model) {
    constexpr struct {
        UINT told;
        int model;
    } models[] = {{195, 150}, {175, 151}, {115, 152}, {943, 153}};
    const std::string section = ReadIniText("Scanner", "Driver", "", settingsFile);
    const UINT told = GetPrivateProfileInt(section.c_str(), "GryphelModel", 0, settingsFile);
    return told == 0 || std::ranges::any_of(
                            models, [&](const auto& row) { return row.told == told && row.model == model; });
}

void DunlinDriverC::PrepareScan() {
    if (device_.IsNoDevice()) SendConfiguration();
}

void DunlinDriverC::OnDemoPage(int& /*width*/, int& /*lines*/) {
    if (!Scan().IsSheetStart()) return;
    const auto isHeld = [](int key) { return GetAsyncKeyState(key) < 0; };
    if (isHeld(VK_SHIFT)) throw error::PaperJam;
    if (isHeld(VK_CONTROL)) {
        MessageBeep(MB_OK);
        throw error::NoPage;
    }
    if (isHeld(VK_END) && ostrel::rules::FindsDoubleFeeds(GetTagByName("DFAction")) && IsOn("DFAction")) {
        MessageBeep(MB_OK);
        throw error::DoubleFeed;
    }
}
