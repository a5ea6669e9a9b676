// The maker's windows, as their users and the drivers see them.
#include <gmock/gmock.h>

#include <future>
#include <map>
#include <mutex>
#include <numeric>
#include <thread>

#include "makers/brisca/quorldlg.h"
#include "makers/brisca/quorldlg_items.h"
#include "makers/brisca/quorlpanel.h"
#include "makers/brisca/quorlpanel_items.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/system/errors.h"
#include "platform/system/module.h"
#include "platform/window/testing.h"
#include "platform/window/window.h"

namespace {

constexpr int contrast = 1281, brightness = 1282, showsFirst = 1807;

// Gives an empty string if nothing can be read; longer texts are cut at 255 characters.
std::string TextOf(HWND dialog, int item) {
    char text[256] = "";
    GetDlgItemText(dialog, item, text, sizeof(text));
    return text;
}

// Plays the driver's part: the panel keeps asking it for settings, and the tests look here to see
// what the panel changed. Settings missing from the map make at() throw.
struct Driver {
    std::mutex lock;  // the sheet is drawn on another thread
    std::map<int, LONG> settings{
        {brightness, 128}, {contrast, 4}, {PanelOwnBack, 0}, {PanelBackBrightness, 128}, {showsFirst, 0}};
    std::map<int, LONG> recorded;
    bool offers = true;
    int startedScans = 0;

    // The panel calls this with the address it was given at registration. `value` is the number of
    // the setting, and `argument` the new value when one is written.
    static LONG Answer(void* self, LPARAM argument, int request, LPARAM value, char*) {
        auto& driver = *static_cast<Driver*>(self);
        // Held for the whole answer and not recursive, so no branch may call Answer again.
        const std::lock_guard alone(driver.lock);
        const int setting = static_cast<int>(value);
        switch (request) {
            case PanelReadSetting: return driver.settings.at(setting);
            case PanelWriteSetting: driver.settings.at(setting) = static_cast<LONG>(argument); return 0;
            case PanelOffersSetting:
                // 0 means that the setting is not offered; otherwise this is its highest value,
                // which is where VK_END takes the brightness slider.
                return !driver.offers ? 0 : setting == brightness || setting == PanelBackBrightness ? 255 : 7;
            case PanelStartScan: return ++driver.startedScans, 0;
            case PanelRecordSettings: driver.recorded = driver.settings; return 0;
            // Brings back everything as last recorded. Without a recording before it, the map
            // would be left empty.
            case PanelRestoreSettings: driver.settings = driver.recorded; return 0;
            default: return 0;
        }
    }
};

struct ScanPanel : testing::Test {
    template <typename Function>
    static Function* Find(const char* name) {
        static const HMODULE library = LoadLibrary("quorlpanel.dll");
        return FindExport<Function>(library, name);
    }
#define PANEL(function) Find<decltype(function)>(#function)
    // The driver's address ties the calls together: the scanner is registered under it, and the
    // panel is then created for the same address. The destructor undoes this in reverse.
    ScanPanel() {
        const PanelScannerInfo info{.driver = &driver, .callback = Driver::Answer, .name = "Brisca VM-46"};
        PANEL(SetScannerInfoW)(&info);
        panel = PANEL(CreatePanelExA)("~quorlpanel.ini", &driver);
        PANEL(ShowPanel)(panel, 1);
    }
    ~ScanPanel() override {
        PANEL(DestroyPanel)(panel);
        PANEL(DeleteScannerInfo)(&driver);
    }
    void Press(int button) const {
        ClickControl(GetDlgItem(panel, button));
    }
    // As a scan's thread does.
    void Tell(PanelState state) const {
        // The thread is joined before any message is handled here, so SetPanelState must not wait
        // for the panel's own thread, or both would hang. The messages run afterwards make the
        // change visible.
        std::thread([&] { PANEL(SetPanelState)(panel, state); }).join();
        RunWaitingMessages();
    }
    // Asking also clears: a second call gives 0 until something else is pressed.
    int Pressed() const {
        return PANEL(GetPanelState)(panel, 1);
    }
    bool Offers(int item) const {
        return IsWindowEnabled(GetDlgItem(panel, item));
    }

    Driver driver;
    HANDLE panel;
};

// While nothing runs, Start goes straight to the driver. During a scan the buttons are remembered
// as bits that add up until the driver asks for them.
TEST_F(ScanPanel, TellsWhichButtonsWerePressed) {
    Press(PANEL_START);  // nothing runs yet
    EXPECT_EQ(driver.startedScans, 1);
    Tell(PanelScanning);
    EXPECT_FALSE(Offers(PANEL_START));
    Press(PANEL_STOP);
    Tell(PanelWaiting);
    EXPECT_EQ(Pressed(), PanelStop);
    EXPECT_EQ(Pressed(), 0);
    Press(PANEL_START);
    Press(PANEL_NEW_BATCH);
    EXPECT_EQ(Pressed(), PanelStart | PanelNewBatch);
    // Closing hides the window and counts as Stop, so a scan that waits for an answer gets one.
    SendMessage(panel, WM_CLOSE, 0, 0);  // nobody could answer any more
    EXPECT_EQ(Pressed(), PanelStop);
    EXPECT_FALSE(IsWindowVisible(panel));
}

TEST_F(ScanPanel, ShowsAndChangesWhatTheDriverHas) {
    PANEL(NotifyPanel)(panel, PanelPagesScanned, 12, 0);
    driver.settings[brightness] = 200;
    // Names just the setting that changed; the panel has to fetch the value 200 from the driver
    // itself.
    PANEL(NotifyPanel)(panel, PanelSettingChanged, brightness, 0);
    RunWaitingMessages();
    EXPECT_EQ(TextOf(panel, PANEL_PAGES), "Pages: 12");
    EXPECT_EQ(SendDlgItemMessage(panel, PANEL_BRIGHTNESS, TBM_GETPOS, 0, 0), 200);
    PressKey(GetDlgItem(panel, PANEL_BRIGHTNESS), VK_END);
    EXPECT_EQ(driver.settings[brightness], 255);
    // Nothing announces this change. The new state makes the panel ask again what is offered.
    driver.offers = false;
    Tell(PanelScanning);
    EXPECT_FALSE(Offers(PANEL_BRIGHTNESS));
}

// An application that knows nothing of the panel turns its message loop.
TEST_F(ScanPanel, HasKeysOfItsOwn) {
    Tell(PanelWaiting);
    SetFocus(GetDlgItem(panel, PANEL_BRIGHTNESS));
    const auto press = [&](std::initializer_list<WPARAM> keys) {
        // All keys go down before the first one comes up, so a list of two is a combination held
        // together.
        for (const UINT way : {WM_KEYDOWN, WM_KEYUP})
            for (const WPARAM key : keys) PostMessage(GetDlgItem(panel, PANEL_BRIGHTNESS), way, key, 0);
        MSG message;
        // A plain loop without IsDialogMessage, so the panel has to notice its keys without help
        // from the application.
        while (PeekMessage(&message, 0, 0, 0, PM_REMOVE)) {
            TranslateMessage(&message);
            DispatchMessage(&message);
        }
        return Pressed();
    };
    EXPECT_EQ(press({VK_RETURN}), PanelStart);
    EXPECT_EQ(press({VK_CONTROL}), PanelStart);
    EXPECT_EQ(press({VK_SHIFT}), PanelStop);
    EXPECT_EQ(press({VK_SHIFT, VK_TAB}), 0);  // to the control before
    using Keys = std::vector<std::pair<UINT, WPARAM>>;
    // Shift and Alt together, in either order, switch the keyboard layout, so the Shift among them
    // must not count as Stop.
    for (const Keys& layoutChange : {Keys{{WM_KEYDOWN, VK_SHIFT}, {WM_SYSKEYDOWN, VK_MENU}},
                                     Keys{{WM_SYSKEYDOWN, VK_MENU}, {WM_SYSKEYDOWN, VK_SHIFT}}}) {
        for (const auto& [message, key] : layoutChange) PostMessage(panel, message, key, 0);
        PostMessage(panel, WM_SYSKEYUP, VK_MENU, 0);
        PostMessage(panel, WM_KEYUP, VK_SHIFT, 0);
        // Posts nothing itself and just handles the messages waiting from above.
        EXPECT_EQ(press({}), 0);
    }
    // Shows that the keys still work once the combinations are over.
    EXPECT_EQ(press({VK_CONTROL}), PanelStart);
}

TEST_F(ScanPanel, OpensWhereItWasLeft) {
    SetWindowPos(panel, 0, 140, 90, 0, 0, SWP_NOSIZE);
    // Destroying the panel is what stores its place. The new one is created with the same file
    // name, and the fixture's destructor then has a live panel to destroy.
    PANEL(DestroyPanel)(panel);
    EXPECT_FALSE(IsWindow(panel));
    EXPECT_EQ(Pressed(), 0);
    panel = PANEL(CreatePanelExA)("~quorlpanel.ini", &driver);
    RECT place;
    GetWindowRect(panel, &place);
    EXPECT_EQ(std::pair(place.left, place.top), std::pair(LONG{140}, LONG{90}));
}

// A sheet whose brightness is that of the driver: the operator sees what he changes.
struct SheetOnPanel : ScanPanel {
    // Supplies the sheet: the front is as light as the driver's brightness, the other side is
    // black. The picture handed out lies in the fixture and is refilled on each request, so
    // changed settings show up the next time.
    static LONG Answer(void* self, int request, int side, const BITMAPINFO** picture) {
        auto& test = *static_cast<SheetOnPanel*>(self);
        if (request == PrescanButtons) return test.pressedElsewhere;
        const int light =
            side == 0 ? Driver::Answer(&test.driver, 0, PanelReadSetting, brightness, nullptr) : 0;
        std::ranges::fill(test.page.pixels, static_cast<BYTE>(light));
        *picture = reinterpret_cast<const BITMAPINFO*>(&test.page);
        return 2;
    }
    // `act` is the operator, on the panel's own thread; the sheet is on another one, as in a scan.
    LONG Show(const std::function<void()>& act) {
        std::future<LONG> end =
            std::async(std::launch::async, [&] { return PANEL(PrescanA)(panel, Answer, this); });
        WaitUntil([&] { return Offers(PANEL_UNDO); });
        act();
        WaitUntil([&] { return end.wait_for(std::chrono::seconds(0)) == std::future_status::ready; });
        RunWaitingMessages();
        return end.get();
    }
    template <typename Condition>
    static void WaitUntil(Condition isTrue) {
        // Gives up silently after about five seconds, so the caller has to check the outcome
        // itself.
        for (int i = 0; i < 500 && !isTrue(); ++i) {
            RunWaitingMessages();
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
    }
    int ShownLight() const {
        RECT view;
        GetClientRect(GetDlgItem(panel, PANEL_SHEET), &view);
        const HDC dc = CreateCompatibleDC(0);
        // Reads the picture the control holds rather than the screen. One colour is enough, as the
        // page has the same value in all three.
        SelectObject(dc, static_cast<HBITMAP>(SendDlgItemMessage(panel, PANEL_SHEET, STM_GETIMAGE, 0, 0)));
        const COLORREF middle = GetPixel(dc, view.right / 2, view.bottom / 2);
        DeleteDC(dc);
        return GetRValue(middle);
    }
    LONG WidthOfPanel() const {
        RECT place;
        GetWindowRect(panel, &place);
        return place.right - place.left;
    }

    // Laid out like a bitmap in memory, with the dots right after the header. Eight dots of three
    // bytes make 24 per row, already a multiple of four, so no padding is needed.
    struct {
        BITMAPINFOHEADER header{.biWidth = 8, .biHeight = 4, .biBitCount = 24};
        BYTE pixels[4 * 24];
    } page;
    // Set by the test while the scan's thread may be reading it.
    std::atomic<int> pressedElsewhere = 0;
};

// The panel more than doubles its width for the sheet and shrinks back afterwards. Start lets the
// sheet pass with 0 and keeps the changed brightness.
TEST_F(SheetOnPanel, LooksAsItIsSetAndPasses) {
    const LONG usual = WidthOfPanel();
    EXPECT_EQ(Show([&] {
                  EXPECT_GT(WidthOfPanel(), 2 * usual);
                  EXPECT_EQ(ShownLight(), 128);
                  PressKey(GetDlgItem(panel, PANEL_BRIGHTNESS), VK_END);
                  WaitUntil([&] { return ShownLight() == 255; });
                  EXPECT_EQ(ShownLight(), 255);
                  Press(PANEL_OTHER_SIDE);
                  WaitUntil([&] { return ShownLight() == 0; });
                  EXPECT_EQ(ShownLight(), 0);
                  Press(PANEL_START);
              }),
              0);
    EXPECT_EQ(WidthOfPanel(), usual);
    EXPECT_EQ(driver.settings[brightness], 255);
}

// Undo puts the brightness back to 128, while closing the panel or a Stop from elsewhere ends the
// scan.
TEST_F(SheetOnPanel, GoesOnAsBeforeOrNotAtAll) {
    EXPECT_EQ(Show([&] {
                  PressKey(GetDlgItem(panel, PANEL_BRIGHTNESS), VK_END);
                  Press(PANEL_UNDO);
              }),
              PrescanUndone);
    EXPECT_EQ(driver.settings[brightness], 128);
    EXPECT_EQ(Show([&] { SendMessage(panel, WM_CLOSE, 0, 0); }), PrescanStopped);
    // The panel is still hidden from being closed, so this returns at once and needs no second
    // thread. It has to be shown again before the next sheet.
    EXPECT_EQ(PANEL(PrescanA)(panel, Answer, this), PrescanNoPanel);  // nobody would see it
    PANEL(ShowPanel)(panel, PanelReady);
    EXPECT_EQ(Show([&] { pressedElsewhere = PanelStop; }), PrescanStopped);  // or the scan was cancelled
}

struct ToneDialog : testing::Test {
    ToneDialog() {
        // A straight line, where each level stays as it is, so any change by the dialog stands
        // out.
        for (auto& curve : curves) std::iota(curve.begin(), curve.end(), BYTE{0});
    }
    int Show(const std::function<void(HWND)>& act) {
        // The script has to be set first, as the dialog is modal and returns only once it is
        // closed. The channels point into the fixture's arrays, which is where the results arrive.
        user.onDialog(act);
        const ToneDialogCaller caller{.caption = "Gamma Settings"};
        const char* const names[] = {"Front", "Back"};
        BYTE* const tables[] = {curves[0].data(), curves[1].data()};
        const DWORD colours[] = {0xFFFFFF, 0x0000FF};
        ToneDialogChannels channels{.caller = &caller,
                                    .count = 2,
                                    .names = names,
                                    .curves = tables,
                                    .factors = factors.data(),
                                    .lowestFactor = 0.2F,
                                    .highestFactor = 5,
                                    .usesCurve = usesCurve.data(),
                                    .colours = colours};
        static const auto show =
            FindExport<decltype(ShowGammaDialogA)>(LoadLibrary("quorldlg.dll"), "ShowGammaDialogA");
        return show(0, &channels, nullptr, 0);
    }

    ModalScript user;
    std::array<std::array<BYTE, 256>, 2> curves;
    std::array<float, 2> factors{1, 1};
    std::array<int, 2> usesCurve{1, 1};
};

TEST_F(ToneDialog, CurvesAreDrawnWithTheMouse) {
    const auto draw = [&](HWND dialog, int end) {
        const HWND curve = GetDlgItem(dialog, TONE_CURVE);
        RECT area;
        GetClientRect(curve, &area);
        // Half of the width is about level 127, and a quarter from the top is about 192 of 256.
        // The ends stay at 0 and 255, and the other channel is untouched.
        ClickAt(curve, area.right / 2, area.bottom / 4);  // the middle goes up to three quarters
        ClickControl(GetDlgItem(dialog, end));
    };
    const auto before = curves;
    // Cancelling comes first, so the curves are still the straight ones when the same click is
    // confirmed.
    EXPECT_EQ(Show([&](HWND dialog) { draw(dialog, IDCANCEL); }), ERROR_CANCELLED);
    EXPECT_EQ(curves, before);
    EXPECT_EQ(Show([&](HWND dialog) { draw(dialog, IDOK); }), 0);
    EXPECT_NEAR(curves[0][127], 192, 3);
    EXPECT_EQ(curves[0][0], 0);
    EXPECT_EQ(curves[0][255], 255);
    EXPECT_EQ(curves[1], before[1]);
}

TEST_F(ToneDialog, EachChannelMayHaveAFactorInstead) {
    EXPECT_EQ(Show([](HWND dialog) {
                  // Moves to the second tab and, unlike TCM_SETCURSEL, also notifies the dialog,
                  // which then shows the channel Back.
                  SendDlgItemMessage(dialog, TONE_CHANNELS, TCM_SETCURFOCUS, 1, 0);
                  ClickControl(GetDlgItem(dialog, TONE_BY_FACTOR));
                  PressKey(GetDlgItem(dialog, TONE_FACTOR), VK_END);
                  EXPECT_EQ(TextOf(dialog, TONE_FACTOR_TEXT), "5.0");
                  ClickControl(GetDlgItem(dialog, IDOK));
              }),
              0);
    // The first channel keeps its curve and its factor of 1; the second now goes by the highest
    // factor allowed.
    EXPECT_THAT(usesCurve, testing::ElementsAre(1, 0));
    EXPECT_THAT(factors, testing::ElementsAre(1, 5));
}

}  // namespace
