// Every control of the dialogs changes a setting, in one state of the others at least.
#include <gmock/gmock.h>

#include <map>
#include <set>

#include "kit/driver/testing/driver_host.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/window/testing.h"
#include "platform/window/window.h"

namespace {

// What lets others be changed: the kind of image, cropping, and what has settings of its own.
constexpr int front = 1708, back = 1707, detectsPageSize = 1403, overscanX = 5786, overscanY = 5134,
              adapts = 1760, dropout = 1410, thickness = 5318, lengthCheck = 5319, colourPages = 5792,
              imprints = 4204, patches = 4192, foldedCorners = 5787, edgeFill = 5808;
using State = std::vector<std::pair<int, LONG>>;
const State colour = {{tag::ScanType, 4}, {tag::SamplesPerPixel, 3}, {tag::BitsPerSample, 8}};
const State bitonal = {{tag::ScanType, 4}, {tag::SamplesPerPixel, 1}, {tag::BitsPerSample, 1}};
const std::vector<State> additions = {
    {{thickness, 2},
     {lengthCheck, 1},
     {imprints, 1},
     {foldedCorners, 1},
     {edgeFill, 1},
     {overscanX, 300},
     {overscanY, 300}},
    {{detectsPageSize, 1}, {colourPages, 1}, {dropout, 1}, {tag::Brightness, 150}},
    {{patches, 2}, {adapts, 1}, {front, 2}, {back, 2}},
    {{tag::ScanType, 3}},
};

class Controls : public testing::TestWithParam<std::tuple<const char*, const char*>> {
  protected:
    void Start(bool hasWhiteBackground) {
        const auto [driver, model] = GetParam();
        WritePrivateProfileString(driver, "Model", model, "setscan.ini");
        WritePrivateProfileString(driver, "Connection", "None", "setscan.ini");
        for (const char* feature : {"Imprinter", "FoldedCorner", "ACD", "UDDSSensor"})
            WritePrivateProfileString("Simulate", feature, "1", "setscan.ini");
        // The s755 has either a back side or a glass.
        for (const auto& [feature, with, without] :
             {std::tuple{"WhiteBackground", "1", "0"}, {"s755Model", "150", "152"}, {"FlatBed", "1", "0"}})
            WritePrivateProfileString("Simulate", feature, hasWhiteBackground ? with : without,
                                      "setscan.ini");
        constexpr char readsPatches[] = "4";
        for (const char* camera : {"FrontCamera", "RearCamera"})
            WritePrivateProfileString("Simulate", camera, readsPatches, "setscan.ini");
        host.emplace(driver);
        module = LoadLibrary((std::string(driver) + ".qxn").c_str());
    }

    void Show(const std::string& dialog, std::function<void(HWND)> act) {
        ModalScript user;  // of this dialog alone: not all drivers have all of them
        user.onDialog(std::move(act));
        using ShowDialog = LRESULT(void* driver, LPARAM name);
        FindExport<ShowDialog>(module, "SDKShowDialogFunc")(
            static_cast<SDKHandleBlock*>(host->driver.context)->driver,
            reinterpret_cast<LPARAM>(dialog.c_str()));
    }

    std::string Settings() {
        constexpr char file[] = "C:\\settings.ini";
        DeleteFile(file);
        host->driver.Send(message::WriteSettings, 0, file);
        return ReadWholeFile(file).value_or("");
    }
    void Prepare(const State& image, const State& addition) {
        host->driver.Send(message::ResetTags);
        for (const State* state : {&image, &addition})
            for (const auto& [tag, value] : *state) host->Set(tag, value);
        if (&image == &bitonal && addition == additions.front())
            host->Set(tag::Dither, "64-level 45 degree clustered dot screen");
    }

    static std::string ClassOf(HWND window) {
        char name[64] = "";
        GetClassName(window, name, sizeof name);
        return name;
    }
    static void Change(HWND control) {
        const HWND inner = GetWindow(control, GW_CHILD);
        const std::string kind = ClassOf(control);
        if (kind == "SDKCheckBox" || kind == "SDKIcon") return ClickControl(inner);
        if (kind == "SDKEdit") return TypeText(inner, WindowText(inner).starts_with("2") ? "3" : "2");
        const std::string before = WindowText(inner);
        PressKey(inner, kind == "SDKHSlider" ? VK_RIGHT : VK_DOWN);
        if (kind == "SDKComboBox" && WindowText(inner) == before) PressKey(inner, VK_UP);
    }

    std::set<int> ControlsOf(const std::string& dialog) {
        std::set<int> ids;
        Show(dialog, [&](HWND window) {
            const std::set<std::string> kinds = {"SDKCheckBox", "SDKIcon", "SDKEdit", "SDKHSlider",
                                                 "SDKComboBox"};
            for (HWND child = GetWindow(window, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT))
                if (kinds.contains(ClassOf(child))) ids.insert(GetDlgCtrlID(child));
            ClickControl(GetDlgItem(window, IDCANCEL));
        });
        return ids;
    }

    // Those that change a setting in this state are idle no longer.
    using Idle = std::map<std::string, std::set<int>>;  // controls of each dialog
    void TryControls(const State& image, const State& addition, Idle& idle) {
        bool isFresh = false;  // everything is as the state says
        for (auto& [dialog, controls] : idle) {
            if (controls.empty()) continue;
            std::set<int> usable;
            std::string before;
            const auto prepare = [&] {
                if (!std::exchange(isFresh, true)) Prepare(image, addition);
                Show(dialog, [&](HWND window) {
                    for (const int id : controls)
                        if (IsWindowEnabled(GetWindow(GetDlgItem(window, id), GW_CHILD))) usable.insert(id);
                    ClickControl(GetDlgItem(window, IDOK));
                });
                before = Settings();
            };
            prepare();
            for (const int id : std::set<int>(usable)) {
                if (!isFresh) prepare();
                isFresh = false;
                Show(dialog, [&](HWND window) {
                    Change(GetDlgItem(window, id));
                    ClickControl(GetDlgItem(window, IDOK));
                });
                if (Settings() != before) controls.erase(id);
            }
        }
    }

    std::optional<DriverHost> host;
    HMODULE module = 0;
};

TEST_P(Controls, ChangeSettings) {
    Idle idle;
    for (const bool hasWhiteBackground : {false, true}) {
        Start(hasWhiteBackground);
        if (!hasWhiteBackground)
            for (const char* dialog : {"SETDIALOG", "MOREDIALOGEX", "DLG_SCANNERCONTROL", "DLG_COLORDROPOUT",
                                       "DLG_IMPRINTER", "DLG_PATCHBATCH", "DLG_ACD"})
                idle[dialog] = ControlsOf(dialog);
        for (const State* image : {&colour, &bitonal})
            for (const State& addition : additions) TryControls(*image, addition, idle);
    }
    for (const auto& [dialog, controls] : idle) EXPECT_THAT(controls, testing::IsEmpty()) << dialog;
}

INSTANTIATE_TEST_SUITE_P(Drivers, Controls,
                         testing::Values(std::tuple{"dunlin", "Ostrel s195"},
                                         std::tuple{"fulmar", "Ostrel s10"},
                                         std::tuple{"godwit", "Ostrel s755"}));

}  // namespace
