// Rollers wear out; the scanner counts, and the user is told when they are due.
#include "drivers/wendrel/driver.h"
#include "kit/module/catch_error.h"
#include "kit/module/text.h"
#include "platform/window/input.h"

using namespace wendrel;

// The levels are kept as settings, where TellWarnings reads them.
void WendrelDriverC::ReadRollerLevels() {
    WarningData levels;
    device_.ReadAttentively(GetWarningCDB(), levels);
    GetTagByName("CleanRoller").SetLong(0, levels.CleanRoll);
    GetTagByName("ReplaceRoller").SetLong(0, levels.ReplaceRoll);
}

void WendrelDriverC::TellWarnings() {
    constexpr TagLong due = 100;  // percent
    // If the levels can't be read there is just no warning; the error goes no further.
    if (CatchError([&] { ReadRollerLevels(); }) != 0) return;
    // Replacing comes before cleaning: if both are at 100, only the first message appears.
    const char* text = GetTagLong("ReplaceRoller") == due ? "Please replace the rollers."
                       : GetTagLong("CleanRoller") == due ? "Please clean the rollers."
                                                          : nullptr;
    if (text) ShowMessage(text, "WARNINGDIALOG", GetActiveWindow());
}

void WendrelDriverC::ClearRollerWarning(Roller what) {
    GetTagByName("CleanRoller").SetLong(0, 0);
    // New rollers are clean as well, so replacing resets both levels, while cleaning leaves the
    // count for replacement alone.
    if (what == Roller::Replace) GetTagByName("ReplaceRoller").SetLong(0, 0);
    ClearWarningData data;
    data.ReplaceRoller = what == Roller::Replace;
    device_.SendCmdWriteBlock(ClearWarningCDB(), data);
}

void WendrelDriverC::ShowMessage(const char* text, const char* dialog, HWND owner) {
    // The dialog isn't handed the text, so it has to be in MsgString before the dialog runs.
    GetTagByName("MsgString").SetAscii(Localised(text));
    RunDialog(owner, dialog, State().dialogFlags);
}
