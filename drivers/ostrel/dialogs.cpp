// Dialogs show cameras where applications know pictures: both are brought in line when the scanner's settings open and
// close.
#include "drivers/ostrel/driver.h"
#include "drivers/ostrel/imprinter.h"
#include "drivers/ostrel/list_rows.h"
#include "drivers/ostrel/pictures.h"
#include "drivers/ostrel/settings.h"
#include "kit/dialogs/button_functions.h"
#include "platform/controls/common_controls.h"
#include "platform/dialogs/common_dialogs.h"
#include "platform/system/sound.h"
#include "platform/window/dialog.h"
#include "platform/window/wait_cursor.h"

namespace {

// The cast isn't checked: the functions below may only be registered for drivers that are an
// OstrelDriverC.
OstrelDriverC& Ostrel(SDKDriverBaseC* driver) {
    return static_cast<OstrelDriverC&>(*driver);
}

// A setting that the driver doesn't have is passed over, so callers needn't ask first which ones
// there are.
void Set(SDKDriverBaseC& driver, const char* name, TagLong value) {
    if (SDKTagBaseC* tag = driver.FindTagByName(name)) tag->SetLong(0, value);
}

// ---- A side of the sheet, with its two cameras

struct Side {
    // The sign tells the side: windows 1 and 2 are the front's pictures, -1 and -2 the back's.
    int first;  // value of "Window"; the second picture has twice that
    Camera colour, bitonal;
    const char *colourSwitch, *bitonalSwitch, *order, *count;
};
constexpr Side sides[] = {
    {1, FrontColour, FrontBitonal, "CameraEnableFC", "CameraEnableFB", "ImageOrderFront", "WindowCountFront"},
    {-1, BackColour, BackBitonal, "CameraEnableBC", "CameraEnableBB", "ImageOrderBack", "WindowCountBack"},
};

bool WantsBitonal(SDKDriverBaseC& driver) {
    return driver.State().dialogFlags & DialogBitonalOnly;
}

// Leaves the side with one picture. It has to run before ShowSide, which then finds a bitonal
// first window and a count of 1, and turns on the bitonal switch alone.
void MakeBitonal(SDKDriverBaseC& driver, const Side& side) {
    SetOfWindow(driver, side.first, "SamplesPerPixel", 1);
    SetOfWindow(driver, side.first, "BitsPerSample", 1);
    Set(driver, side.count, 1);
}

// Works out the cameras from the pictures. With a colour window 1 and a count of 2, the colour
// camera gets window 1, the bitonal one window 2, both switches are on and the order is 0. With a
// single bitonal picture the bitonal camera gets window 1, and the colour camera is off but still
// has window 2 to keep its settings in.
void ShowSide(OstrelDriverC& driver, const Side& side) {
    const bool isColourFirst = !IsBitonalWindow(driver, side.first);
    const bool hasBoth = driver.GetTagLong(side.count) > 1;
    // As it comes, whatever an application has asked for: a side gives one picture of each kind.
    for (const char* kind : {"BitsPerSample", "SamplesPerPixel"})
        if (hasBoth) SetOfWindow(driver, 2 * side.first, kind, GetOfWindow(driver, 2 * side.first, kind));
    driver.cameraWindows[side.colour] = isColourFirst ? side.first : 2 * side.first;
    driver.cameraWindows[side.bitonal] = isColourFirst ? 2 * side.first : side.first;

    // This has to live until the end of the function, so that it covers the switches and the order
    // alike.
    const UnrestrictedSettings withoutFollowUps(driver);
    Set(driver, side.colourSwitch, isColourFirst || hasBoth);
    Set(driver, side.bitonalSwitch, !isColourFirst || hasBoth);
    // 0 stands for colour first and 1 for bitonal first; ApplySide reads it the same way.
    Set(driver, side.order, !isColourFirst);
}

// The picture that comes first is that of window 1 or -1: its settings move there.
void ApplySide(OstrelDriverC& driver, const Side& side) {
    // The reverse of ShowSide. It compares the order chosen in the dialog with the windows that
    // ShowSide gave to the cameras, so it relies on that having run when the dialog opened.
    const bool hasColour = driver.GetTagLong(side.colourSwitch),
               hasBitonal = driver.GetTagLong(side.bitonalSwitch);
    if (!hasColour && !hasBitonal) return;  // it isn't scanned
    const bool isColourFirst = driver.GetTagLong(side.order) == 0;
    // Say colour was shown in window 1 and bitonal in 2, and the user puts bitonal first: the
    // settings of both windows change places, and the cameras' numbers with them, so colour is 2
    // and bitonal 1 from here on.
    if (isColourFirst != (driver.cameraWindows[side.colour] == side.first)) {
        SwapPictureSettings(driver, side.first, 2 * side.first);
        std::swap(driver.cameraWindows[side.colour], driver.cameraWindows[side.bitonal]);
    }
    // Read after the exchange; numbers from before it would give each picture the other's format.
    const int colour = driver.cameraWindows[side.colour], bitonal = driver.cameraWindows[side.bitonal];
    // A colour camera that delivers grey has one sample of 8 bits, else three.
    const TagLong samples = GetOfWindow(driver, colour, "ColorToGray") ? 1 : 3;
    const UnrestrictedSettings all(driver);
    SetOfWindow(driver, colour, "SamplesPerPixel", samples);
    SetOfWindow(driver, colour, "BitsPerSample", 8);
    SetOfWindow(driver, bitonal, "SamplesPerPixel", 1);
    SetOfWindow(driver, bitonal, "BitsPerSample", 1);
    // The sum of two switches, 1 or 2; 0 can't occur, as the function has returned by then.
    Set(driver, side.count, hasColour + hasBitonal);
}

// ---- Edges that are filled: a length for users, which stays when its side gets another resolution

constexpr const char* filledEdges[] = {"UIImageEdgeFillLeft", "UIImageEdgeFillRight", "UIImageEdgeFillTop",
                                       "UIImageEdgeFillBottom"};

// The front comes first, the back second, which is also how "SideIndex" and edgeResolutions count
// them in ApplyEdges.
std::array<SDKRatC, 2> SideResolutions(SDKDriverBaseC& driver) {
    const auto ofWindow = [&](int window) {
        const KeyValue selected(driver.GetTagByName("Window"), window);
        return driver.GetTag(tag::XResolution).GetRat();
    };
    return {ofWindow(1), ofWindow(-1)};
}

// Works only on sides whose resolution differs from the one that SetupStart noted. Half an inch is
// 100 dots at 200 dpi but 150 at 300, so a length has to be set again to stay the same.
void ApplyEdges(OstrelDriverC& driver) {
    const std::array<SDKRatC, 2> chosen = SideResolutions(driver);
    const UnrestrictedSettings all(driver);
    for (const int side : {0, 1}) {
        if (!driver.FindTagByName(filledEdges[0]) || driver.edgeResolutions[side] == chosen[side]) continue;
        const KeyValue selected(driver.GetTagByName("SideIndex"), side);
        std::vector<SDKRatC> inches;
        // All four lengths are read while edgeResolutions still has the old value, and written
        // once it has the new one. Reading and writing edge by edge would mix the two.
        for (const char* edge : filledEdges) inches.push_back(driver.GetTagByName(edge).FetchRat());
        driver.edgeResolutions[side] = chosen[side];
        for (std::size_t i = 0; i < inches.size(); ++i)
            driver.GetTagByName(filledEdges[i]).SetRat(0, inches[i]);
    }
    // The noted resolutions count only while the dialog is open; SetupCancel clears them too.
    driver.edgeResolutions = {};
}

// ---- Sides and source

constexpr struct {
    int scanType, sides, source;  // "UIScanMode", "UIPaperSource"
} sources[] = {{scan_type::Automatic, 1, 2},
               {scan_type::Flatbed, 1, 1},
               {scan_type::Feeder, 1, 0},
               {scan_type::Duplex, 2, 0},
               {scan_type::BackOnly, 3, 0}};

// Duplex, for example, shows as sides 2 and source 0. A scan type that isn't in the table leaves
// both controls as they are.
void ShowSource(SDKDriverBaseC& driver) {
    const UnrestrictedSettings withoutFollowUps(driver);
    for (const auto& row : sources) {
        if (driver.GetTagLong(tag::ScanType) != row.scanType) continue;
        Set(driver, "UIScanMode", row.sides);
        Set(driver, "UIPaperSource", row.source);
    }
}

// Shared by the opening of the dialog and the return to defaults. The sides come first, as they
// settle which window belongs to which camera; the controls are updated last, to show what the
// steps before have set.
void ShowSettings(OstrelDriverC& driver) {
    for (const Side& side : sides) {
        if (WantsBitonal(driver)) MakeBitonal(driver, side);
        ShowSide(driver, side);
    }
    driver.standsIn = {};
    ShowSource(driver);
    ostrel::rules::ShowPicture(driver.GetTagByName("CameraSelect"));
    driver.UpdateControls(true);
}

}  // namespace

static LRESULT SetupStart(SDKDriverBaseC* driver, LPARAM) {
    // Noted before anything else, because the dialog selects windows of its own; both ways out put
    // this one back.
    Ostrel(driver).windowOutsideDialogs = driver->GetTagLong("Window");
    ShowSettings(Ostrel(driver));
    // Taken after ShowSettings, so that ApplyEdges compares with what the user was shown.
    Ostrel(driver).edgeResolutions = SideResolutions(*driver);
    return 0;
}

// The order matters: ApplySide may exchange the pictures, and ApplyEdges reads the resolutions of
// windows 1 and -1 as they are after that. The scanner is told last, when all settings are final.
static LRESULT SetupExit(SDKDriverBaseC* driver, LPARAM) {
    for (const Side& side : sides) ApplySide(Ostrel(driver), side);
    ApplyEdges(Ostrel(driver));
    Set(*driver, "Window", Ostrel(driver).windowOutsideDialogs);
    Ostrel(driver).TellScanner();
    return 0;
}

// The pictures aren't rearranged and the scanner isn't told; only what SetupStart noted is undone.
static LRESULT SetupCancel(SDKDriverBaseC* driver, LPARAM) {
    Ostrel(driver).edgeResolutions = {};
    Set(*driver, "Window", Ostrel(driver).windowOutsideDialogs);
    return 0;
}

// The defaults are set for pictures, so the cameras' switches and windows have to be worked out
// again. The window noted at the opening stays the one to return to.
static LRESULT RestoreDefaults(SDKDriverBaseC* driver, LPARAM dialog) {
    const WaitCursor patience;
    SDKDefaultFunc(driver, dialog);
    ShowSettings(Ostrel(driver));
    return 0;
}

// ---- Black and white, as light or dark as most people want it

// What is lighter already stays so: "Fixed Processing" begins there.
static LRESULT ThresholdLighten(SDKDriverBaseC* driver, LPARAM) {
    // Read first, as setting the brightness may move the threshold. If it was 90 and becomes 110,
    // 90 is put back; if it becomes 70, that stays.
    const TagLong before = driver->GetTagLong("Threshold");
    Set(*driver, "Brightness", -2);
    if (driver->GetTagLong("Threshold") > before) Set(*driver, "Threshold", before);
    return 0;
}
// Unlike ThresholdLighten, this and ThresholdDarken accept whatever threshold follows from the
// brightness.
static LRESULT ThresholdNormal(SDKDriverBaseC* driver, LPARAM) {
    return Set(*driver, "Brightness", -1), 0;
}
static LRESULT ThresholdDarken(SDKDriverBaseC* driver, LPARAM) {
    return Set(*driver, "Brightness", 0), 0;
}

// ---- One side like the other

static LRESULT CopyPicture(SDKDriverBaseC* driver, LPARAM window) {
    // The copy goes to the other side's picture of the same kind. From a bitonal window 2, that is
    // -1 if the back's first picture is bitonal as well, else -2.
    const auto from = static_cast<int>(driver->GetTagLong("Window"));
    const bool isBack = from < 0, isBitonal = IsBitonalWindow(*driver, from);
    const int otherSide = isBack ? 1 : -1;
    const int to = IsBitonalWindow(*driver, otherSide) == isBitonal ? otherSide : 2 * otherSide;

    constexpr int question = 500;
    const std::string kind = Localised(isBitonal ? "binary" : "color");
    const std::string source = Localised(isBack ? "back" : "front"),
                      target = Localised(isBack ? "front" : "back");
    // The values fill the places of the text in this order, so a translation has to keep to it.
    const std::string text = LocalisedText(question, {source, kind, target, kind, target, kind});
    const int answer = MessageBox(static_cast<HWND>(window), text.c_str(), Localised("Copy Window").c_str(),
                                  MB_YESNO | MB_ICONQUESTION);
    // Closing the box counts as a no, and nothing has been changed up to here.
    if (answer != IDYES) return 0;
    CopyPictureSettings(*driver, from, to);
    driver->UpdateControls(true);
    return 0;
}

// Areas of endless paper are the same in all pictures. Where both sides were edited at once, each keeps its own.
static LRESULT AreaExit(SDKDriverBaseC* driver, LPARAM dialog) {
    // Collects the pictures that are to get the area of the selected one, then copies the four
    // measures to them. If the list stays empty, nothing is copied.
    constexpr int endless = 2;
    SDKTagBaseC& window = driver->GetTagByName("Window");
    std::vector<int> alike;
    if (driver->GetTagLong("CroppingType") == endless)
        alike.assign(usualCameraWindows.begin(), usualCameraWindows.end());
    else if (Ostrel(driver).GetTables().sidesHaveOneArea && window.GetLong() != 0)
        alike = {OtherPicture(static_cast<int>(window.GetLong()))};
    for (const char* name : {"XPositionInch", "YPositionInch", "ImageWidthInch", "ImageLengthInch"}) {
        SDKTagBaseC& measure = driver->GetTagByName(name);
        // Read before another window is selected; inside the loop it would be the value of the
        // picture that is about to be overwritten.
        const SDKRatC inches = measure.GetRat();
        for (const int picture : alike) {
            const KeyValue selected(window, picture);
            measure.SetRat(0, inches);
        }
    }
    return InnerExit(driver, dialog);
}

// ---- The alarm

static LRESULT ChooseSound(SDKDriverBaseC* driver, LPARAM window) {
    SDKTagBaseC& sound = driver->GetTagByName("SoundFile");
    // The filter has to end with two nulls: one is written out, the other is the literal's own.
    OPENFILENAME choice{.hwndOwner = static_cast<HWND>(window),
                        .lpstrFilter = "Wave Files\0*.wav\0",
                        .Flags = OFN_HIDEREADONLY | OFN_PATHMUSTEXIST | OFN_FILEMUSTEXIST};
    // If the user chooses no file, the loop has nothing to do and the setting stays. The sound
    // plays in the background, so the dialog doesn't wait for its end.
    for (const std::string& file : AskForFilesToOpen(choice, sound.GetAscii())) {
        sound.SetAscii(file);
        PlaySound(file.c_str(), 0, SND_ASYNC | SND_FILENAME);
    }
    return 0;
}

// ---- The imprinter

static LRESULT ImprinterStart(SDKDriverBaseC* driver, LPARAM) {
    // The mark stays for as long as the dialog is open, so both ImprinterExit and ImprinterCancel
    // have to remove it.
    driver->State().openDialogs |= ImprinterDialog;
    SheetImprint(Ostrel(driver), driver->GetTagByName("ImprinterFormat").GetCellAscii()).AdoptFormat();
    return 0;
}

static LRESULT ImprinterExit(SDKDriverBaseC* driver, LPARAM dialog) {
    const bool prints = driver->GetTagLong("ImprinterEnable") != 0;
    // The text is checked only if the imprinter is on, so an unfinished one doesn't hold up users
    // who don't print. The error's number without its minus sign is that of its message, and a
    // general message stands in where there is none.
    if (const int problem = prints ? CatchError([&] { SheetImprint(Ostrel(driver)).Check(); }) : 0) {
        const std::string text = LocalisedText(-problem);
        MessageBox(static_cast<HWND>(dialog),
                   text.empty() ? Localised("Bad Parameter in imprinter string.").c_str() : text.c_str(),
                   Localised("Imprinter Error").c_str(), MB_OK | MB_ICONEXCLAMATION);
        // Returns before the mark is removed and before InnerExit, so the dialog isn't treated as
        // finished.
        return error::Cancelled;
    }
    driver->State().openDialogs &= ~unsigned{ImprinterDialog};
    return InnerExit(driver, dialog);
}

static LRESULT ImprinterCancel(SDKDriverBaseC* driver, LPARAM dialog) {
    driver->State().openDialogs &= ~unsigned{ImprinterDialog};
    return InnerCancel(driver, dialog);
}

// ---- About the scanner

static LRESULT AboutStart(SDKDriverBaseC* driver, LPARAM dialog) {
    constexpr int listItem = 1133;
    const HWND list = GetDlgItem(static_cast<HWND>(dialog), listItem);
    // The first value is the mask: only the full row selection changes, other extended styles
    // stay.
    SendMessage(list, LVM_SETEXTENDEDLISTVIEWSTYLE, LVS_EX_FULLROWSELECT, LVS_EX_FULLROWSELECT);
    AddListColumn(list, "Item");
    AddListColumn(list, "Description");
    // Without a started scanner there is nothing to describe, so a single row says so and
    // Describe() isn't called.
    if (!driver->State().started) {
        AddListRow(list, {Localised("<<Not available>>")});
        return 0;
    }
    AddListRow(list, {Localised("Model"), driver->GetTag(tag::ScannerId).GetValueText()});
    for (const ScannerFact& fact : Ostrel(driver).Describe())
        AddListRow(list, {Localised(fact.item), Localised(fact.description)});
    return 0;
}

// Connects the names that the dialogs call with their functions. SETDIALOG and MOREDIALOG share
// the same three, so either of them brings cameras and pictures in line; the dialogs that open
// with NothingToDo or have no start function here leave that alone.
ExportTable OstrelDialogs() {
    return {
        {"ABOUTDIALOG_start", AboutStart},
        {"SETDIALOG_start", SetupStart},
        {"SETDIALOG_exit", SetupExit},
        {"SETDIALOG_exitcancel", SetupCancel},
        {"MOREDIALOG_start", SetupStart},
        {"MOREDIALOG_exit", SetupExit},
        {"MOREDIALOG_exitcancel", SetupCancel},
        {"ThresholdLighten", ThresholdLighten},
        {"ThresholdNormal", ThresholdNormal},
        {"ThresholdDarken", ThresholdDarken},
        {"DefaultFunc", RestoreDefaults},
        {"CopyWindow", CopyPicture},
        {"GetSound", ChooseSound},
        {"AREADIALOG_start", NothingToDo},
        {"AREADIALOG_exit", AreaExit},
        {"AREADIALOG_exitcancel", InnerCancel},
        {"MOREDIALOGEX_exit", InnerExit},
        {"MOREDIALOGEX_exitcancel", InnerCancel},
        {"DLG_COLORDROPOUT_exit", InnerExit},
        {"DLG_COLORDROPOUT_exitcancel", InnerCancel},
        {"DLG_PATCHBATCH_exit", InnerExit},
        {"DLG_PATCHBATCH_exitcancel", InnerCancel},
        {"DLG_SCANNERCONTROL_start", NothingToDo},
        {"DLG_SCANNERCONTROL_exit", InnerExit},
        {"DLG_SCANNERCONTROL_exitcancel", InnerCancel},
        {"DLG_IMPRINTER_start", ImprinterStart},
        {"DLG_IMPRINTER_exit", ImprinterExit},
        {"DLG_IMPRINTER_exitcancel", ImprinterCancel},
    };
}
