// A dialog with a preview, for tests and benchmarks.
#pragma once

#include "kit/dialogs/dialog_engine.h"
#include "kit/preview/page_source.h"
#include "kit/settings/standard_settings.h"
#include "platform/controls/controls.h"
#include "platform/window/testing.h"

// The settings that a value is kept apart by: an area has its own four values for each pair of
// Window and SubWindow, which is what lets ScanAreas read one area while another is selected.
inline const std::initializer_list<const char*> perWindow{"Window"}, perPart{"Window", "SubWindow"};
// The ranges set the limits that tests meet: windows -2 to 3, and at most two parts. At 200 dots
// per inch a letter page is 1700 by 2200 dots.
inline const Setting platenSettings[] = {
    {.name = "Window", .choice = choice::Range(-2, 3, 1, 0)},
    {.name = "SubWindow", .choice = choice::Range(0, 2)},
    {.name = "SubWindowCount", .keys = perWindow},
    {.name = "WindowCountFront"},
    {.name = "WindowCountBack"},
    {.name = "Units"},
    {.name = "SnapCoords"},
    {.name = "XResolution", .choice = choice::One(200)},
    {.name = "YResolution", .choice = choice::One(200)},
    {.name = "PageSize"},
    {.name = "XPositionInch", .keys = perPart},
    {.name = "YPositionInch", .keys = perPart},
    {.name = "ImageWidthInch", .keys = perPart},
    {.name = "ImageLengthInch", .keys = perPart},
    {.id = 5780, .name = "PreviewZoom", .choice = choice::Range(-10, 10, 1, 0)},
};

// A platen for letter pages, with up to three areas on the front and two on the back.
class PlatenC final : public SDKDriverBaseC {
  public:
    explicit PlatenC(std::span<const Setting> settings = platenSettings) {
        // Comes first in the body, once `record_` exists; the base class is built before it.
        block = &record_;
        State().capabilities.feederWord = feeder::BackSide;
        // A width of 17/2 is 8.5 inches. The page sizes are filled in before the tags are made and
        // initialised, and the tags are reset last, when all of them are there.
        State().capabilities.pageSizes = {{"Letter", {17, 2}, 11}};
        State().capabilities.defaultPageSize = State().capabilities.pageSizes.front();
        AddTags(settings);
        for (SDKTagBaseC& tag : Tags()) tag.Init();
        RefreshTagIds();
        ResetTags(0);
    }
    CapabilityTable GetCapabilityTable() const override { return {}; }
    Extent<SDKRatC> GetAreaMaximum(Axis axis) override {
        return {0, axis == Horizontal ? SDKRatC(17, 2) : 11, 0};
    }
    bool FitsPageSize() override { return false; }
    bool CountsPartsFromPage() const override { return countsPartsFromPage; }

    // Tests set this to try both ways of placing parts: from the page's corner, or from that of
    // their window.
    bool countsPartsFromPage = false;

  private:
    SDKHandleBlock record_;
};

// Open comes before the mouse methods, since they send their messages to `image`, which it finds.
// SetArea and SetCallback go to the driver instead.
class PreviewDialog {
  public:
    // The size is that of the template, in dialog units.
    void Open(const std::string& controlClass, const char* text, int flags = DialogShowsPreview,
              SIZE size = {220, 200}) {
        driver.State().dialogFlags = flags;
        // Selects the first front window. This and the flags are set before the dialog is created,
        // because its controls are made and WM_INITDIALOG is handled within that call.
        driver.GetTagByName("Window").SetLong(0, 1);
        currentDriver = &driver;
        DialogTemplate dialog;
        dialog.caption = "Scan Area,0";
        dialog.style = WS_POPUP | WS_CAPTION | WS_SYSMENU | WS_VISIBLE | DS_MODALFRAME;
        dialog.width = size.cx;
        dialog.height = size.cy;
        dialog.fontName = "MS Shell Dlg";
        dialog.fontSize = 8;
        AddControl(dialog, "SDKStatic", "XPositionInch?&Left:", 0, 10, 7, 9, 40, 9);
        AddControl(dialog, "SDKEdit", "XPositionInch", WS_TABSTOP, leftField, 50, 7, 50, 13);
        AddControl(dialog, "BUTTON", "OK", WS_TABSTOP | BS_DEFPUSHBUTTON, IDOK, 50, 30, 50, 14);
        // Leaves a margin of 7 units on the right and below: at the default size the control is
        // 103 by 186, ending at 110 + 103 = 213 of 220 and 7 + 186 = 193 of 200.
        AddControl(dialog, controlClass.c_str(), text, WS_TABSTOP, 20, 110, 7, size.cx - 117, size.cy - 14);
        window = CreateDialogIndirectParam(ThisModule(), dialog, 0, SDKDialogFunc,
                                           reinterpret_cast<LPARAM>(&parameter_));
        control = GetDlgItem(window, 20);
        // FindWindowEx looks at direct children only, so the image has to be a child of the
        // control itself.
        image =
            FindWindowEx(control, 0, controlClass == "SDKUpdate" ? "SDKUpdateImg" : "SDKPrevImg", nullptr);
        RunWaitingMessages();
    }
    ~PreviewDialog() {
        // Done in the destructor's body, while the driver and `parameter_` that the dialog was
        // given still exist.
        if (window) DestroyWindow(window);
    }

    // Points are inches of the page.
    LPARAM At(double x, double y) const {
        // Takes the image to show the whole page. Adding 0.5 rounds to the nearest pixel: in an
        // image 425 pixels wide, 1 inch is at 425 / 8.5 = 50.
        RECT client;
        GetClientRect(image, &client);
        return MAKELPARAM(static_cast<DWORD>(x * client.right / 8.5 + 0.5),
                          static_cast<DWORD>(y * client.bottom / 11 + 0.5));
    }
    void Press(double x, double y, WPARAM keys = 0) const {
        SendMessage(image, WM_LBUTTONDOWN, MK_LBUTTON | keys, At(x, y));
    }
    // SendMessage returns after the window has dealt with the message, so a test can check the
    // result at once.
    void MoveTo(double x, double y) const { SendMessage(image, WM_MOUSEMOVE, MK_LBUTTON, At(x, y)); }
    void Release(double x, double y) const { SendMessage(image, WM_LBUTTONUP, 0, At(x, y)); }

    // Writes to the window and part that are selected at the time, then lets the controls catch
    // up.
    void SetArea(SDKRatC x, SDKRatC y, SDKRatC width, SDKRatC length) {
        driver.GetTagByName("XPositionInch").SetRat(0, x);
        driver.GetTagByName("YPositionInch").SetRat(0, y);
        driver.GetTagByName("ImageWidthInch").SetRat(0, width);
        driver.GetTagByName("ImageLengthInch").SetRat(0, length);
        driver.UpdateControls(false);
        RunWaitingMessages();
    }
    // What an application installs to show its page.
    void SetCallback(LRESULT (*callback)(WPARAM, LPARAM, LPARAM), void* user) {
        driver.Answer(message::SetCallback, reinterpret_cast<WPARAM>(callback),
                      reinterpret_cast<LPARAM>(user));
    }

    // The id of the edit field for XPositionInch.
    static constexpr int leftField = 11;
    PlatenC driver;
    HWND window = 0, control = 0, image = 0;

  private:
    ControlClasses classes_;
    // Its address goes to the dialog as the creation parameter, so it is a member and not a local
    // of Open. It refers to `driver`, which is declared above and so is built earlier.
    SDKDialogParamC parameter_{.driver = driver, .name = "AREADIALOG"};
};
