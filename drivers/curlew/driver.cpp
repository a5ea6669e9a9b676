// What the driver does with messages beyond what settings do by themselves.
#include "drivers/brisca/trace.h"
#include "drivers/curlew/settings.h"
#include "platform/system/files.h"
#include "platform/system/fill_in.h"
#include "platform/system/paths.h"
#include "runtime/lw1.h"

using namespace brisca;

void CurlewDriverC::OnOpen() {
    StartLog({.file = "WYVERN"});
    Log("NewDriver");
    SDKDriverBaseC::OnOpen();
    char program[MAX_PATH] = "";
    // Module 0 stands for the program that runs, not for the driver's own module, so the habits
    // are looked up by the application's path.
    GetModuleFileName(0, program, sizeof(program));
    Log(FillIn("Owner Application is \"%s\"", {program}));
    habits_ = FindHostHabits(program);
}

namespace {

// Settings files as they were before they are written, the last eleven of each in the folder for temporary files.
void BackUp(const char* file) {
    char path[MAX_PATH] = "";
    char* name = nullptr;
    // SearchPath adds .INI only to a name without an extension, and lets `name` point at the file
    // name within `path`. No name, or a file that is not found, means no backup.
    if (!file || !*file || !SearchPath(nullptr, file, ".INI", sizeof(path), path, &name)) return;
    const std::string_view found = name;
    const std::string base(found.substr(0, found.rfind('.')));
    std::vector<std::string> copies{TempFolder() + "\\" + base + ".BAK"};
    // For setscan.ini these are setscan.BAK, the newest, then setscan.BA0 to setscan.BA9.
    for (char age = '0'; age <= '9'; ++age) copies.push_back(TempFolder() + "\\" + base + ".BA" + age);
    MakePlace(copies);
    // Copied and not moved, as the settings file itself has to stay where it is.
    CopyFile(path, copies.front().c_str(), FALSE);
}

}  // namespace

ResultWord CurlewDriverC::MessageProc(UINT message, WPARAM param1, LPARAM param2) {
    switch (message) {
        case message::ShowExtendedDialog:
            if (habits_.hasNoDialog) throw error::NoTag;
            break;
        case message::StartScan:
        case message::NextPage:
            if (GetTagLong(tag::ManualFeed) == feedByPanel) panel_.Open();
            break;
        case message::WriteSettings:
        case message::SaveSettings:
            // The copies have to be made here, before the base class handles the message and the
            // old contents are gone.
            if (ReadDriverSetting("Backup", "0") == "0") break;
            BackUp(settingsFile);
            BackUp(reinterpret_cast<const char*>(param2));
            break;
        default: break;
    }
    const ResultWord answer = SDKDriverBaseC::MessageProc(message, param1, param2);
    // Comes after the base class, so that GetTag gives the text just set. "Auto-detection"
    // switches the detection on, any other size switches it off.
    if (message == message::SetText && LOWORD(param1) == tag::PageSize && habits_.findsSizeAsChosen)
        GetTagByName("DetectPageSizeEx").SetLong(0, GetTag(tag::PageSize).GetAscii() == "Auto-detection");
    if (IsLogging()) LogMessage(*this, message, param1, answer);
    return answer;
}
