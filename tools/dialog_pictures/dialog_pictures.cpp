// Saves every dialog of a driver that is built on the kit as a picture, so that somebody can look at them:
//
//     build/modules/dialog_pictures kestrel pictures
//     build/modules/dialog_pictures kestrel pictures 5048=1 1110=1
//
// makes pictures/kestrel-150-SETDIALOG.png and so on, a set for each model, and tells of texts that are cut
// off and of controls that are in each other's way. Settings may be given by their numbers. The scanner is
// none, and the settings of this computer stay as they are.
#include <stdlib.h>

#include <cstdio>
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "platform/controls/dialog_faults.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/resources.h"
#include "platform/window/testing.h"
#include "platform/window/window.h"
#include "runtime/lw1.h"

namespace {

constexpr int firstModel = 150;  // of the models' names in a driver's string table

using ShowDialog = LRESULT(void* driver, LPARAM name);

struct Request {
    std::string driver;
    std::filesystem::path folder;
    std::map<int, LONG> settings;
};

bool IsVariant(const std::string& dialog) {  // SETDIALOG_151: opens in place of SETDIALOG
    const std::size_t end = dialog.find_last_not_of("0123456789");
    return end != std::string::npos && end + 1 < dialog.size() && dialog[end] == '_';
}

// Answers how many dialogs didn't open.
int SaveDialogs(const Request& request, HMODULE module, ShowDialog* show, int model,
                const std::string& modelName) {
    WritePrivateProfileString(request.driver.c_str(), "Model", modelName.c_str(), "setscan.ini");
    WritePrivateProfileString(request.driver.c_str(), "Connection", "None", "setscan.ini");
    ModuleRecord driver;
    ModalScript user;
    if (LW1_OpenModule(0, request.driver.c_str(), &driver) < 0 || LW1_LinkModule(&driver, 0, LPARAM{0}) < 0) {
        std::fprintf(stderr, "%s doesn't start.\n", modelName.c_str());
        return 1;
    }
    for (const auto& [setting, value] : request.settings) driver.Send(message::SetLong, setting, value);

    int missing = 0;
    for (const std::string& dialog : DialogNames(module)) {
        if (IsVariant(dialog)) continue;
        const std::string file = request.driver + "-" + std::to_string(model) + "-" + dialog + ".png";
        bool isSaved = false;
        std::vector<std::string> faults;
        user.onDialog([&](HWND window) {
            RunWaitingMessages();
            faults = FindDialogFaults(window);
            isSaved = SaveWindowPicture(window, (request.folder / file).string());
            SendMessage(window, WM_COMMAND, IDCANCEL, 0);
        });
        show(static_cast<SDKHandleBlock*>(driver.context)->driver, reinterpret_cast<LPARAM>(dialog.c_str()));
        std::printf("%s%s\n", isSaved ? "" : "NOT THERE: ", file.c_str());
        for (const std::string& fault : faults) std::printf("    %s\n", fault.c_str());
        missing += !isSaved;
    }
    for (const ShownMessage& box : user.messages())
        std::printf("message: %s: %s\n", box.caption.c_str(), box.text.c_str());
    LW1_CloseModule(&driver);
    return missing;
}

int SaveAll(const Request& request) {
    std::filesystem::create_directories(request.folder);
    const HMODULE module = LoadLibrary((request.driver + ".qxn").c_str());
    if (!module) {
        std::fprintf(stderr, "There is no driver \"%s\" beside this program.\n", request.driver.c_str());
        return 1;
    }
    const auto show = FindExport<ShowDialog>(module, "SDKShowDialogFunc");
    if (!show) {
        std::fprintf(stderr, "%s isn't built on the kit and shows its dialogs itself.\n",
                     request.driver.c_str());
        return 1;
    }
    int missing = 0;
    for (int model = firstModel; const auto name = FindString(module, static_cast<UINT>(model)); ++model)
        missing += SaveDialogs(request, module, show, model, *name);
    FreeLibrary(module);
    return missing != 0;
}

}  // namespace

int main(int count, char** arguments) {
    if (count < 3) {
        std::fputs("dialog_pictures DRIVER FOLDER [SETTING=VALUE ...]\n", stderr);
        return 2;
    }
    char root[] = "/tmp/dialog-pictures.XXXXXX";
    if (!mkdtemp(root)) return 1;
    setenv("SCANNING_ROOT", root, 1);
    setenv("SCANNING_DISPLAY", "off", 1);

    Request request{
        .driver = arguments[1], .folder = std::filesystem::absolute(arguments[2]), .settings = {}};
    for (int i = 3; i < count; ++i) {
        const std::string setting = arguments[i];
        const std::size_t sign = setting.find('=');
        if (sign != std::string::npos)
            request.settings[std::atoi(setting.c_str())] = std::atoi(setting.c_str() + sign + 1);
    }
    const int result = SaveAll(request);
    std::filesystem::remove_all(root);
    return result;
}
