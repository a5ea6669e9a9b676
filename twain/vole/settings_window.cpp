// The window in which users choose how to scan comes as a module of its own, named in ostrel32.ini:
//
//     [UI version]             [English]             [Standard]
//     UI Num=1                 Standard=advui.dll    function=OpenSettings
//     0=Standard
#include <utility>

#include "platform/system/ini.h"
#include "platform/window/window.h"
#include "twain/vole/source.h"

namespace twain {

namespace {

using OpenWindow = HWND(int unused, int mode);

// The user may have chosen a version; the others do when it isn't there.
std::string LoadWindowModule() {
    const std::string file = PrivateFile();
    const int count = static_cast<int>(GetPrivateProfileInt("UI version", "UI Num", 3, file.c_str()));
    std::string version = ReadIniText("Corvane Scanner", "UI version", "0", SettingsFile().c_str());
    for (int i = 0; i <= count && !source.windowModule; ++i) {
        const std::string name = ReadIniText("UI version", version.c_str(), "Error", file.c_str());
        source.windowModule = LoadLibrary((source.ownFolder + SourceText(name, "Error")).c_str());
        if (source.windowModule) return name;
        version = std::to_string(i);
    }
    return "";
}

}  // namespace

bool OpenSettingsWindow(int mode) {
    CloseSettingsWindow();
    ClaimSettings();
    const std::string name = LoadWindowModule();
    if (!source.windowModule) return false;
    const std::string function = ReadIniText(name.c_str(), "function", "Error", PrivateFile().c_str());
    auto* const open = FindExport<OpenWindow>(source.windowModule, function.c_str());
    source.window = open ? open(0, mode) : 0;
    if (!source.window) CloseSettingsWindow();
    return source.window != 0;
}

void CloseSettingsWindow() {
    if (source.window) DestroyWindow(std::exchange(source.window, 0));
    if (source.windowModule) FreeLibrary(std::exchange(source.windowModule, 0));
}

}  // namespace twain
