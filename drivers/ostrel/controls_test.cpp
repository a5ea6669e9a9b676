// Every control of the dialogs changes a setting, in one state of the others at least.
#include <gmock/gmock.h>

#include <array>
#include <map>
#include <random>
#include <set>

#include "kit/driver/testing/driver_host.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/window/testing.h"
#include "platform/window/window.h"

namespace {

// What lets others be changed: the kind of image, cropping, and what has settings of its own.
constexpr int front = 1708, back = 1707, detectsPageSize = 1403, croppingType = 5717, overscanX = 5786,
              overscanY = 5134, adapts = 1760, dropout = 1410, thickness = 5318, lengthCheck = 5319,
              colourPages = 5792, imprints = 4204, patches = 4192, foldedCorners = 5787, edgeFill = 5808;
using State = std::vector<std::pair<int, LONG>>;
// Both images use scan type 4 and differ in depth: three samples of 8 bits make 24 bits a pixel,
// one sample of 1 bit makes black and white.
const State colour = {{tag::ScanType, 4}, {tag::SamplesPerPixel, 3}, {tag::BitsPerSample, 8}};
const State bitonal = {{tag::ScanType, 4}, {tag::SamplesPerPixel, 1}, {tag::BitsPerSample, 1}};
// Each of these is laid over an image by itself, after a reset, so they don't add up. The last one
// replaces the image's scan type 4 with 3.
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
    // The simulated scanner's features are written before the driver is created, so that it finds
    // them when it starts. Another call replaces the driver: emplace destroys the old host before
    // it makes the new one.
    void Start(bool hasWhiteBackground) {
        const auto [driver, model] = GetParam();
        WritePrivateProfileString(driver, "Model", model, "setscan.ini");
        WritePrivateProfileString(driver, "Connection", "None", "setscan.ini");
        for (const char* feature : {"Imprinter", "FoldedCorner", "ACD", "UDDSSensor", "ContinuousCrop"})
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

    // The dialog is modal, so act has to close it, with IDOK or IDCANCEL; until then this call
    // doesn't return.
    void Show(const std::string& dialog, std::function<void(HWND)> act) {
        ModalScript user;  // of this dialog alone: not all drivers have all of them
        user.onDialog(std::move(act));
        using ShowDialog = LRESULT(void* driver, LPARAM name);
        FindExport<ShowDialog>(module, "SDKShowDialogFunc")(
            static_cast<SDKHandleBlock*>(host->driver.context)->driver,
            reinterpret_cast<LPARAM>(dialog.c_str()));
    }

    static constexpr char savedSettings[] = "C:\\settings.ini";
    std::string Settings() {
        // The old file goes first: if the driver writes nothing, the result is an empty text and
        // not that of an earlier call.
        DeleteFile(savedSettings);
        host->driver.Send(message::WriteSettings, 0, savedSettings);
        return ReadWholeFile(savedSettings).value_or("");
    }
    // The reset removes what the last trial changed. The image comes before the addition, so that
    // the addition wins where both set the same tag, and imprints are off unless the addition
    // turns them on.
    void Prepare(const State& image, const State& addition) {
        host->driver.Send(message::ResetTags);
        constexpr int imprintText = 1411;  // dialogs insist on one
        host->Set(imprintText, "#");
        host->Set(imprints, LONG{0});
        for (const State* state : {&image, &addition})
            for (const auto& [tag, value] : *state) host->Set(tag, value);
        // The image is compared by its address, so callers have to pass the constant itself and
        // not a copy. The addition is compared by value.
        if (&image == &bitonal && addition == additions.front())
            host->Set(tag::Dither, "64-level 45 degree clustered dot screen");
    }

    static std::string ClassOf(HWND window) {
        char name[64] = "";
        GetClassName(window, name, sizeof name);
        return name;
    }
    static void Change(HWND control) {
        // The control with the ID is a frame; its first child is the window that takes clicks,
        // keys and text.
        const HWND inner = GetWindow(control, GW_CHILD);
        const std::string kind = ClassOf(control);
        if (kind == "SDKCheckBox" || kind == "SDKIcon") return ClickControl(inner);
        // What is typed never begins as the field does now: "200" gets "3", and "150" gets "2".
        if (kind == "SDKEdit") return TypeText(inner, WindowText(inner).starts_with("2") ? "3" : "2");
        const std::string before = WindowText(inner);
        PressKey(inner, kind == "SDKHSlider" ? VK_RIGHT : VK_DOWN);
        // At the last entry of a list the down key changes nothing, so the entry above is taken
        // instead.
        if (kind == "SDKComboBox" && WindowText(inner) == before) PressKey(inner, VK_UP);
    }

    // A dialog that doesn't open leaves the set empty; TryControls then passes over it and the
    // final check accepts it.
    std::set<int> ControlsOf(const std::string& dialog) {
        std::set<int> ids;
        Show(dialog, [&](HWND window) {
            const std::set<std::string> kinds = {"SDKCheckBox", "SDKIcon", "SDKEdit", "SDKHSlider",
                                                 "SDKComboBox"};
            // This walks the dialog's direct children only, so the inner windows of the frames
            // aren't listed a second time.
            for (HWND child = GetWindow(window, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT))
                if (kinds.contains(ClassOf(child))) ids.insert(GetDlgCtrlID(child));
            ClickControl(GetDlgItem(window, IDCANCEL));
        });
        return ids;
    }

    // Those that change a setting in this state are idle no longer.
    using Idle = std::map<std::string, std::set<int>>;  // controls of each dialog
    // Changes one control at a time, closes the dialog with OK and compares the saved settings
    // with those from before. Controls that are disabled in this state remain idle and wait for
    // another one.
    void TryControls(const State& image, const State& addition, Idle& idle) {
        bool isFresh = false;  // everything is as the state says
        for (auto& [dialog, controls] : idle) {
            if (controls.empty()) continue;
            std::set<int> usable;
            std::string before;
            const auto prepare = [&] {
                // Nothing is set anew if no control has been changed since the last time, as when
                // the dialog before this one had no usable control.
                if (!std::exchange(isFresh, true)) Prepare(image, addition);
                Show(dialog, [&](HWND window) {
                    for (const int id : controls)
                        if (IsWindowEnabled(GetWindow(GetDlgItem(window, id), GW_CHILD))) usable.insert(id);
                    // OK, not Cancel: whatever the dialog stores without any change by the user
                    // belongs to the text to compare with, or it would pass for the effect of a
                    // control.
                    ClickControl(GetDlgItem(window, IDOK));
                });
                before = Settings();
            };
            prepare();
            // The loop runs over a copy, because prepare() adds to the set while the loop is under
            // way.
            for (const int id : std::set<int>(usable)) {
                if (!isFresh) prepare();
                // From here on the state is spoilt, so the next control, or the next dialog,
                // prepares it again and no change is measured on top of another.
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

// Two scanners, two images and four additions make up to 16 states, and a control has to work in
// one of them. What is left at the end is reported with its dialog.
TEST_P(Controls, ChangeSettings) {
    Idle idle;
    for (const bool hasWhiteBackground : {false, true}) {
        Start(hasWhiteBackground);
        // The lists are made once. Made again for the second scanner, they would bring back
        // controls that have already shown their effect.
        if (!hasWhiteBackground)
            for (const char* dialog : {"SETDIALOG", "MOREDIALOGEX", "DLG_SCANNERCONTROL", "DLG_COLORDROPOUT",
                                       "DLG_IMPRINTER", "DLG_PATCHBATCH", "DLG_ACD"})
                idle[dialog] = ControlsOf(dialog);
        for (const State* image : {&colour, &bitonal})
            for (const State& addition : additions) TryControls(*image, addition, idle);
    }
    for (const auto& [dialog, controls] : idle) EXPECT_THAT(controls, testing::IsEmpty()) << dialog;
}

// Whatever an application has chosen, a settings file gives it back to a driver that begins anew.
class SavedSettings : public Controls {
  protected:
    // All that applications can read, of each picture.
    std::map<std::string, std::string> Readable() {
        LONG count = 0;
        host->driver.Send(message::GetCount, 0, &count);
        std::map<std::string, std::string> values;
        // The same tag may differ from picture to picture, so the window is part of the key: tag
        // 1403 of window -2 is kept as "1403(-2)".
        for (const int window : {1, 2, -1, -2}) {
            host->Set(tag::Window, window);
            for (LONG i = 0; i < count; ++i) {
                LONG id = 0;
                host->driver.Send(message::GetLong, TagParameter(0, i), &id);
                char text[256] = "";
                host->driver.Send(message::GetText, TagParameter(id, sizeof text), text);
                if (id != tag::Window) values[std::to_string(id) + "(" + std::to_string(window) + ")"] = text;
            }
        }
        host->Set(tag::Window, 0);
        return values;
    }
};

TEST_P(SavedSettings, ComeBackAsTheyWere) {
    // What applications say anew each time.
    constexpr int scansAhead = 1293, pagesAhead = 1404, oldAffects = 5374, imprinterSide = 1143,
                  nextNumber = 1412;
    const std::set<LONG> notKept = {tag::Window,   scansAhead, pagesAhead,       oldAffects,
                                    imprinterSide, nextNumber, tag::ShareTimeout};
    // The seed is fixed and pick() uses a plain remainder, so each run makes the same choices and
    // a failure can be repeated. The count must not be 0, as it is the divisor.
    std::mt19937 random(4);
    const auto pick = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    for (int round = 0; round < 15; ++round) {
        Start(round % 2);
        LONG count = 0;
        host->driver.Send(message::GetCount, 0, &count);
        if (round == 0) {  // the type of cropping waits behind the edges
            host->Set(croppingType, 2);
            host->Set(detectsPageSize, 1);
        }
        std::string told;
        for (int change = 0; change < 25; ++change) {
            LONG id = 0, value = 0;
            WORD type = 0, choices = 0;
            host->driver.Send(message::GetLong, TagParameter(0, pick(count)), &id);
            host->driver.Send(message::GetType, id, &type);
            // A tag that is passed over still uses up its turn, so a round makes 25 changes at
            // most.
            if (type != TypeLong || notKept.contains(id)) continue;
            // Window 0 is there twice and comes up in two of six cases, each single picture in one
            // of six.
            const int window = std::array{0, 0, 1, 2, -1, -2}[pick(6)];
            // The window is selected before the choices are asked for, so that they are those of
            // the picture that gets the value.
            host->Set(tag::Window, window);
            host->driver.Send(message::GetChoiceCount, id, &choices);
            if (choices == 0) continue;
            host->driver.Send(message::GetChoiceLong, TagParameter(id, pick(choices)), &value);
            host->Set(id, value);
            told += std::to_string(window) + ":" + std::to_string(id) + "=" + std::to_string(value) + " ";
        }
        SCOPED_TRACE(told);
        const auto before = Readable();
        // Called for the file it leaves behind; Start() then replaces the driver, and the new one
        // has only this file to learn the choices from.
        Settings();
        Start(round % 2);
        host->driver.Send(message::ReadSettings, 0, savedSettings);
        EXPECT_EQ(Readable(), before);
    }
}

const auto scanners = testing::Values(std::tuple{"dunlin", "Ostrel s195"}, std::tuple{"fulmar", "Ostrel s10"},
                                      std::tuple{"godwit", "Ostrel s755"});
// Each pair runs in both suites. Its first part is also the file name of the module that Start()
// loads, without ".qxn".
INSTANTIATE_TEST_SUITE_P(Drivers, Controls, scanners);
INSTANTIATE_TEST_SUITE_P(Drivers, SavedSettings, scanners);

}  // namespace
