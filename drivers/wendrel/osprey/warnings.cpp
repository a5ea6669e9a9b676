// The scanner counts how worn and dirty it is. The user is told once a day, of dirty glass each time: it costs pages.
#include "drivers/wendrel/osprey/driver.h"
#include "kit/module/text.h"
#include "platform/system/ini.h"
#include "platform/system/time.h"

using namespace wendrel;

namespace {

constexpr std::uint32_t due = 100;  // percent

std::string Today() {
    SYSTEMTIME now;
    GetSystemTime(&now);
    char date[16];
    std::snprintf(date, sizeof(date), "%d%02d%02d", now.wYear, now.wMonth, now.wDay);
    return date;
}

}  // namespace

bool OspreyDriverC::IsFirstToday(const char* warning) const {
    constexpr char section[] = "WarnInfo";
    const std::string file = folder_ + "Warning.log", today = Today();
    if (ReadIniText(section, warning, "", file.c_str()) == today) return false;
    WritePrivateProfileString(section, warning, today.c_str(), file.c_str());
    return true;
}

// The scan waits until the user has read it, or doesn't want the scan any more.
void OspreyDriverC::Warn(const std::string& message) {
    const MessageWindow window(message);
    while (window.IsOpen()) Scan().Pause(20);
}

void OspreyDriverC::TellWear() {
    WarningData levels;
    Device().ReadAttentively(GetWarningCDB(), levels);
    const bool bothSides = Scan().IsDuplex();
    GetTagByName("ReplaceRoller").SetLong(0, levels.ReplaceRoll);
    GetTagByName("CleanRoller").SetLong(0, levels.CleanRoll);
    if (levels.ReplaceRoll == due) {
        if (IsFirstToday("Roller_Replace"))
            Warn(Localised("Rollers (consumables) almost reach their life expectancy."));
    } else if (levels.CleanRoll == due && IsFirstToday("Roller_Clean")) {
        Warn(Localised("Please clean the rollers."));
    }
    if (levels.ReplaceFrontLamp) {
        if (IsFirstToday("Lamp_Front"))
            Warn(Localised(
                "Insufficient front light error occurred. The lamp/read sensor may need to be replaced."));
    } else if (levels.ReplaceBackLamp && bothSides && IsFirstToday("Lamp_Back")) {
        Warn(Localised(
            "Insufficient back light error occurred. The lamp/read sensor may need to be replaced."));
    }
    if (levels.CleanBackBlackPlate && bothSides)
        Warn(Localised("Reference Plate(Back) is dirty. Please clean the plate."));
    else if (levels.CleanFrontBlackPlate)
        Warn(Localised("Reference Plate(Front) is dirty. Please clean the plate."));
}

// "2, 5-17", as there may be hundreds.
static std::string ListSheets(const std::vector<SkipLog::Page>& pages, bool isFront) {
    std::string list;
    int first = 0, last = 0;
    const auto add = [&] {
        if (first == 0) return;
        list += (list.empty() ? "" : ", ") + std::to_string(first);
        if (last > first) list += "-" + std::to_string(last);
    };
    for (const SkipLog::Page& page : pages) {
        if (page.isFront != isFront) continue;
        if (first == 0 || page.sheet != last + 1) {
            add();
            first = page.sheet;
        }
        last = page.sheet;
    }
    add();
    return list;
}

void OspreyDriverC::OnStackEnd() {
    log_.End();
    const bool isTold = plan_.removesBlankPages && IsOn("ShowResult");
    if (!isTold || log_.GetPages().empty() || Scan().IsCancelled()) return;
    std::string text = Localised("These pages were blank and have been left out:") + "\n";
    for (const bool isFront : {true, false}) {
        const std::string sheets = ListSheets(log_.GetPages(), isFront);
        if (!sheets.empty()) text += "\n" + Localised(isFront ? "Front" : "Back") + ": " + sheets;
    }
    result_.emplace(text);
}
