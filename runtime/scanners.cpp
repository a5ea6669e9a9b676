// The scanner that the user works with: one of the installed drivers.
#include <algorithm>
#include <cstring>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "platform/controls/controls.h"
#include "platform/system/ini.h"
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
constexpr char driverSettings[] = "setscan.ini";  // a section for each driver
constexpr UINT seriesText = 129,
               firstModelText = 150;  // a driver's names for all its scanners, for each model

struct Scanner {
    std::string driver;
    std::string model;
    bool operator==(const Scanner&) const = default;
};

std::vector<std::string> ModelsOf(const std::string& driver) {
    const HMODULE module = LoadLibrary((driver + ".qxn").c_str());
    if (!module) return {driver};
    std::vector<std::string> models;
    for (UINT text = firstModelText;; ++text) {
        const auto model = FindString(module, text);
        if (!model || model->empty()) break;
        models.push_back(*model);
    }
    if (models.size() < 2) {
        const auto series = FindString(module, seriesText);
        if (series && !series->empty()) models = {Translated(*series)};
    }
    FreeLibrary(module);
    return models.empty() ? std::vector{driver} : models;
}

std::vector<Scanner> InstalledScanners() {
    std::vector<Scanner> scanners;
    for (const std::string& folder : ModuleFolders()) {
        std::error_code ignored;
        for (const auto& entry : std::filesystem::directory_iterator(folder, ignored)) {
            if (!EqualNoCase(entry.path().extension().string(), ".qxn")) continue;
            const std::string driver = ToUpper(entry.path().stem().string());
            if (std::ranges::find(scanners, driver, &Scanner::driver) != scanners.end()) continue;
            for (const std::string& model : ModelsOf(driver)) scanners.push_back({driver, model});
        }
    }
    const auto isBefore = [](const Scanner& one, const Scanner& other) {  // "s85" before "s115"
        return strverscmp(ToUpper(one.model).c_str(), ToUpper(other.model).c_str()) < 0;
    };
    std::ranges::sort(scanners, isBefore);
    return scanners;
}

struct Selection {
    std::vector<Scanner> scanners;
    Scanner chosen;
};

void FillList(HWND dialog, const Selection& selection) {
    const HWND list = GetDlgItem(dialog, SCANNER_LIST);
    const std::vector<Scanner>& scanners = selection.scanners;
    for (const Scanner& scanner : scanners)
        SendMessage(list, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(scanner.model.c_str()));
    auto current = std::ranges::find(scanners, selection.chosen);
    if (current == scanners.end())
        current = std::ranges::find(scanners, selection.chosen.driver, &Scanner::driver);
    const auto index = current == scanners.end() ? 0 : current - scanners.begin();
    SendMessage(list, LB_SETCURSEL, static_cast<WPARAM>(index), 0);
    EnableWindow(GetDlgItem(dialog, IDOK), !scanners.empty());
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
    selection.chosen = selection.scanners[index];
    EndDialog(dialog, IDOK);
    return TRUE;
}

Scanner SelectedScanner() {
    const std::string driver = ReadRegistryText(HKEY_CURRENT_USER, settingsKey, scannerValue).value_or("");
    return {driver, ReadIniText(driver.c_str(), "Model", "", driverSettings)};
}

// A driver that has had another of its models looks for this one when it starts.
bool Keep(const Selection& selection) {
    const auto& [driver, model] = selection.chosen;
    const bool isOneOfSeveral = std::ranges::count(selection.scanners, driver, &Scanner::driver) > 1;
    if (isOneOfSeveral && !EqualNoCase(ReadIniText(driver.c_str(), "Model", "", driverSettings), model) &&
        !WriteIniValues(driver.c_str(), {{"Model", model}, {"Connection", ""}}, driverSettings))
        return false;
    return WriteRegistryText(HKEY_CURRENT_USER, settingsKey, scannerValue, driver);
}

}  // namespace

ResultWord QelDrvGetScanName(HWND, char* name) {
    const std::string scanner = SelectedScanner().driver;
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
    return Keep(selection) ? 0 : MakeResult(error::WriteFailed, 0);
}
