// The scanner that the user works with: one of the installed drivers.
#include <algorithm>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "platform/controls/controls.h"
#include "platform/system/module.h"
#include "platform/system/registry.h"
#include "platform/system/resources.h"
#include "platform/system/text.h"
#include "platform/window/dialog.h"
#include "platform/window/window_messages.h"
#include "runtime/lw1.h"
#include "runtime/resource.h"

namespace {

constexpr char settingsKey[] = "Software\\Orrinlatt\\OSKA";
constexpr char scannerValue[] = "Scanner";
constexpr UINT firstModelText = 150;  // a driver names its models from here on

struct Scanner {
    std::string driver;
    std::string title;
};

std::string TitleOf(const std::string& driver) {
    const HMODULE module = LoadLibrary((driver + ".qxn").c_str());
    if (!module) return driver;
    std::string models;
    for (UINT text = firstModelText;; ++text) {
        const auto model = FindString(module, text);
        if (!model || model->empty()) break;
        models += (models.empty() ? "" : ", ") + *model;
    }
    FreeLibrary(module);
    return models.empty() ? driver : models + " (" + driver + ")";
}

std::vector<Scanner> InstalledScanners() {
    std::vector<Scanner> scanners;
    for (const std::string& folder : ModuleFolders()) {
        std::error_code ignored;
        for (const auto& entry : std::filesystem::directory_iterator(folder, ignored)) {
            if (!EqualNoCase(entry.path().extension().string(), ".qxn")) continue;
            const std::string driver = ToUpper(entry.path().stem().string());
            if (std::ranges::find(scanners, driver, &Scanner::driver) != scanners.end()) continue;
            scanners.push_back({driver, TitleOf(driver)});
        }
    }
    std::ranges::sort(scanners, LessNoCase{}, &Scanner::title);
    return scanners;
}

struct Selection {
    std::vector<Scanner> scanners;
    std::string chosen;
};

void FillList(HWND dialog, const Selection& selection) {
    const HWND list = GetDlgItem(dialog, SCANNER_LIST);
    for (const Scanner& scanner : selection.scanners) {
        SendMessage(list, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(scanner.title.c_str()));
    }
    const auto current = std::ranges::find(selection.scanners, selection.chosen, &Scanner::driver);
    const auto index = current == selection.scanners.end() ? 0 : current - selection.scanners.begin();
    SendMessage(list, LB_SETCURSEL, static_cast<WPARAM>(index), 0);
    EnableWindow(GetDlgItem(dialog, IDOK), !selection.scanners.empty());
}

INT_PTR ScannersDialog(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLongPtr(dialog, DWLP_USER, lParam);
        LW1_LocalizeWindow(dialog);
        FillList(dialog, *reinterpret_cast<Selection*>(lParam));
        return TRUE;
    }
    if (message != WM_COMMAND) return FALSE;
    const bool doubleClicked = LOWORD(wParam) == SCANNER_LIST && HIWORD(wParam) == LBN_DBLCLK;
    if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, IDCANCEL);
    if (LOWORD(wParam) != IDOK && !doubleClicked) return FALSE;

    auto& selection = *reinterpret_cast<Selection*>(GetWindowLongPtr(dialog, DWLP_USER));
    const LRESULT index = SendMessage(GetDlgItem(dialog, SCANNER_LIST), LB_GETCURSEL, 0, 0);
    if (index < 0 || index >= static_cast<LRESULT>(selection.scanners.size())) return TRUE;
    selection.chosen = selection.scanners[index].driver;
    EndDialog(dialog, IDOK);
    return TRUE;
}

std::string SelectedScanner() {
    return ReadRegistryText(HKEY_CURRENT_USER, settingsKey, scannerValue).value_or("");
}

}  // namespace

ResultWord QelDrvGetScanName(HWND, char* name) {
    const std::string scanner = SelectedScanner();
    if (!name || scanner.empty()) return MakeResult(error::NoConfiguration, 0);
    CopyText(scanner, name, MAX_PATH);
    return 0;
}

ResultWord QelDrvSelectScanner(HWND owner) {
    Selection selection{InstalledScanners(), SelectedScanner()};
    const HINSTANCE runtime = ModuleFromAddress(reinterpret_cast<const void*>(&ScannersDialog));
    const INT_PTR result =
        DialogBoxParam(runtime, "DlgScanners", owner, ScannersDialog, reinterpret_cast<LPARAM>(&selection));
    if (result != IDOK) return MakeResult(result < 0 ? error::General : error::Cancelled, 0);
    const bool kept = WriteRegistryText(HKEY_CURRENT_USER, settingsKey, scannerValue, selection.chosen);
    return kept ? 0 : MakeResult(error::WriteFailed, 0);
}
