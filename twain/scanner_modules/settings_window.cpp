// "advui.dll": the window in which the user of an application chooses how to scan. It keeps its choices in the settings
// file, where the data source finds them.
#include <algorithm>
#include <cmath>
#include <fstream>
#include <iterator>
#include <optional>
#include <utility>
#include <vector>

#include "engines/engine_api.h"
#include "imaging/dib.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/drawing/gdi.h"
#include "platform/system/paths.h"
#include "platform/window/dialog.h"
#include "platform/window/wait_cursor.h"
#include "twain/choices.h"
#include "twain/scanner_modules/engine_of_source.h"
#include "twain/texts.h"
#include "twain/twain.h"

namespace twain {
namespace {

enum Controls {
    SourceBox = 1101,
    ImageBox,
    ResolutionBox,
    PaperBox,
    BrightnessSlider,
    ContrastSlider,
    CropBox,
    SmoothBox,
    SharpenBox,
    BrightnessText = 1205,
    ContrastText,
    PreviewPicture = 1300,
    PreviewHint,
    PreviewButton,
    DefaultsButton,
};
constexpr int ContrastLabel = 1006;
// A box, and what a tick in it means. Applications may have chosen more or less of it.
struct Switch {
    int box;
    int ScanSettings::*setting;
    int usual;
    const char* caption;
};
// A tick writes the usual value, but any value other than 0 shows as ticked. A sharpen of 1 from
// an application stays 1 until the user clicks the box, which then writes 0 or 2.
constexpr Switch switches[] = {{CropBox, &ScanSettings::autoCrop, 1, "CROP"},
                               {SmoothBox, &ScanSettings::descreen, 1, "SMOOTH"},
                               {SharpenBox, &ScanSettings::sharpen, 2, "SHARPEN"}};

// Apart from 0, which stands for the whole page. Its address is used as well: it lies in this
// module, and so leads to the module's folder and its dialog.
constexpr int marked = -1;  // a page size that the user has drawn himself

std::string Text(const std::string& key, const std::string& fallback) {
    return ReadText(FileBeside(&marked, "advui.ini"), LanguageOf(FileBeside(&marked, "ostrel32.ini")), key,
                    fallback);
}
// The key is its own fallback, so a control without a text still shows something to tell it by.
std::string Text(const std::string& key) {
    return Text(key, key);
}

// What the data source exports.
template <typename Function>
Function* OfSource(const char* name) {
    // The source has to be loaded already, as GetModuleHandle only looks it up and takes no
    // reference. Callers test the result for null before they use it.
    return FindExport<Function>(GetModuleHandle("ostrel.ds"), name);
}
void Notify(const char* name) {
    if (auto* const notify = OfSource<void()>(name)) notify();
}

// Works on one copy of the settings, settings_, from which the controls are filled and to which
// they write. Choices change it first, then the Show methods bring up to date what depends on
// them. Save hands it to the source when the user presses OK.
class SettingsWindow {
  public:
    // Mode 0 is for scanning straight away: the OK button says so and leads to NotifyXferReady. In
    // other modes it only keeps the settings and leads to NotifyCloseDSOK.
    HWND Open(int mode) {
        if (auto* const find = OfSource<const char*()>("GetSettingsFile")) file_ = find();
        scans_ = mode == 0;
        hasDefaults_ = false;
        if (auto* const ask = OfSource<int(EngineAbilityEx*)>("GetScannerAbilityEx")) ask(&ability_);
        // The instance outlives its windows. Without this, what ReadSettings leaves alone would
        // keep the choices of the last one.
        settings_ = {};
        ReadSettings(file_, settings_);
        FitToScanner(settings_, ability_);
        // WM_INITDIALOG arrives before CreateDialog returns and fills the controls, so settings_
        // and ability_ have to be complete by now. A dialog procedure is a plain function and
        // can't capture this; hence the static instance.
        window_ = CreateDialog(ModuleFromAddress(&marked), "SETTINGS", 0,
                               [](HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) -> INT_PTR {
                                   return instance.OnMessage(dialog, message, wParam, lParam);
                               });
        ShowWindow(window_, SW_SHOW);
        return window_;
    }

    static SettingsWindow instance;

  private:
    // ---- What there is to choose

    struct Item {
        std::string text;
        int value;
    };
    using Items = std::vector<Item>;

    // What the file has no text for isn't offered.
    static void Offer(Items& items, const std::string& key, int value) {
        if (std::string text = Text(key, ""); !text.empty()) items.push_back({std::move(text), value});
    }

    // The order here is that of the box, and Fill falls back to the first: a feeder comes before
    // the glass.
    Items Sources() const {
        Items items;
        if (HasFeeder(ability_)) Offer(items, "SCANMETHOD1", Feeder);
        if (HasDuplex(ability_)) Offer(items, "SCANMETHOD5", BothSides);
        if (HasGlass(ability_)) Offer(items, "SCANMETHOD2", Glass);
        if (HasFilm(ability_)) Offer(items, "SCANMETHOD3", Film);
        if (HasFilm(ability_)) Offer(items, "SCANMETHOD4", Negative);
        return items;
    }

    Items Images() const {
        constexpr int lineArt = 0x80, sixteenGreys = 0x40, greyAndColour = 0x10, colour = 0x60;
        const int depths = ability_.depths[1];
        // The depth bit alone promises grey; colour needs a colour mode too. Depths of 0x90
        // without such a mode give line art, halftone and grey.
        const bool hasColour = depths & greyAndColour && ability_.modes & colour;
        const std::pair<int, bool> types[] = {{LineArt, depths & lineArt},    {Halftone, depths & lineArt},
                                              {Grey, depths & greyAndColour}, {Colour, hasColour},
                                              {Palette, hasColour},           {Grey4, depths & sixteenGreys}};
        Items items;
        for (const auto& [type, isOffered] : types)
            if (isOffered && IsLeft("OffersImageType", type))
                Offer(items, "IMAGETYPE" + std::to_string(type), type);
        return items;
    }

    // Applications may want some kinds of pages only.
    static bool IsLeft(const char* question, int value) {
        // A source that doesn't export the question leaves every value in the list.
        auto* const ask = OfSource<int(int)>(question);
        return !ask || ask(value);
    }

    Items Resolutions() const {
        Items items;
        // Goes up to twice the optical resolution: with 300 the list ends at 600, and 1200 is left
        // out.
        for (const int resolution : {75, 100, 150, 200, 300, 400, 600, 1200})
            if (resolution <= 2 * ability_.opticalResolution && IsLeft("OffersResolution", resolution))
                items.push_back({std::to_string(resolution), resolution});
        return items;
    }

    Items Papers() const {
        // The largest page depends on the source, so the papers have to be listed anew whenever
        // that changes.
        const SIZE largest = LargestPage(ability_, settings_.source);
        Items items;
        for (const PaperSize& size : PaperSizes())
            if (size.width <= largest.cx && size.length <= largest.cy)
                items.push_back({size.name, size.code});
        items.push_back({Text("WHOLEPAGE"), 0});
        // An area of the user's own has a line only while it is the current choice. The whole page
        // above is there in any case, so the list is never empty.
        if (Paper(items) == marked) items.push_back({Text("OWNAREA"), marked});
        return items;
    }
    // A sheet that has no room here is cut to what there is.
    int Paper(const Items& offered) const {
        // A sheet in the list is returned as it is. With no sheet, or one that isn't offered, the
        // area decides: if it fills the largest page both ways it is the whole page, otherwise it
        // is marked. Where 2550 by 3510 is the most, 2550 by 3000 is marked.
        const SIZE largest = LargestPage(ability_, settings_.source);
        const int size = settings_.paperSize;
        if (size && std::ranges::find(offered, size, &Item::value) != offered.end()) return size;
        return settings_.width >= largest.cx && settings_.length >= largest.cy ? 0 : marked;
    }

    // ---- Showing it

    // What isn't offered any more becomes the first that is.
    void Fill(int box, const Items& items, int& value) const {
        // For source, type and resolution, value is the setting itself, so filling a box can
        // change what will be scanned. An empty list leaves it as it was and nothing selected.
        SendDlgItemMessage(window_, box, CB_RESETCONTENT, 0, 0);
        for (const Item& item : items) {
            const LRESULT index = SendDlgItemMessage(window_, box, CB_ADDSTRING, 0,
                                                     reinterpret_cast<LPARAM>(item.text.c_str()));
            SendDlgItemMessage(window_, box, CB_SETITEMDATA, static_cast<WPARAM>(index), item.value);
        }
        auto found = std::ranges::find(items, value, &Item::value);
        if (found == items.end()) found = items.begin();
        if (found == items.end()) return;
        value = found->value;
        // The position in items serves as the index, which holds as long as the box doesn't sort
        // its lines. Selecting by message sends no CBN_SELCHANGE, so OnChoice doesn't run.
        SendDlgItemMessage(window_, box, CB_SETCURSEL, static_cast<WPARAM>(found - items.begin()), 0);
    }

    // Gives back the value that Fill stored with the selected line, whatever its text says.
    int Chosen(int box) const {
        const LRESULT index = SendDlgItemMessage(window_, box, CB_GETCURSEL, 0, 0);
        return static_cast<int>(
            SendDlgItemMessage(window_, box, CB_GETITEMDATA, static_cast<WPARAM>(index), 0));
    }

    void ShowAll() {
        // A resolution outside the usual list, such as 240 set by an application, gets a line of
        // its own at the end; otherwise Fill would replace it by the first. If the list is empty
        // it is added even when the source doesn't offer it, so that the box has a line.
        Items resolutions = Resolutions();
        const bool isUsual =
            std::ranges::find(resolutions, settings_.xResolution, &Item::value) != resolutions.end();
        if (!isUsual && (resolutions.empty() || IsLeft("OffersResolution", settings_.xResolution)))
            resolutions.push_back({std::to_string(settings_.xResolution), settings_.xResolution});
        // Source and type come before paper and tones, because Fill may change them and the later
        // steps depend on them.
        Fill(SourceBox, Sources(), settings_.source);
        Fill(ImageBox, Images(), settings_.type);
        Fill(ResolutionBox, resolutions, settings_.xResolution);
        ShowPaper();
        for (const Switch& each : switches)
            CheckDlgButton(window_, each.box, settings_.*each.setting ? BST_CHECKED : BST_UNCHECKED);
        // The range has to be set before the position: a trackbar starts with 0 to 100 and would
        // cut a contrast of 130 down to 100.
        for (const int slider : {BrightnessSlider, ContrastSlider})
            SendDlgItemMessage(window_, slider, TBM_SETRANGE, TRUE, MAKELONG(0, 200));
        SendDlgItemMessage(window_, ContrastSlider, TBM_SETPOS, TRUE, settings_.tones[0].contrast);
        ShowTones();
    }

    void ShowPaper() {
        const Items papers = Papers();
        // A copy, unlike in the other boxes: it may be marked, which is a line of the box and not
        // a paper size to be kept in the settings.
        int paper = Paper(papers);
        Fill(PaperBox, papers, paper);
        ShowPreview();
    }

    // Black and white has a limit only, and no tones to smooth or sharpen.
    void ShowTones() {
        // Halftone keeps its contrast and loses only smoothing and sharpening; line art loses all
        // three.
        for (const int control : {ContrastLabel, int{ContrastSlider}, int{ContrastText}})
            EnableWindow(GetDlgItem(window_, control), settings_.type != LineArt);
        for (const int box : {SmoothBox, SharpenBox})
            EnableWindow(GetDlgItem(window_, box), settings_.type != LineArt && settings_.type != Halftone);
        ShowTonesOfPreview();
        // 100 is the middle of both scales: 130 is shown as 30 % and 70 as -30 %.
        const auto show = [&](int text, int percent) {
            SetDlgItemText(window_, text, (std::to_string(percent - 100) + " %").c_str());
        };
        // Line art has a brightness of its own, so the slider has to follow a change of type as
        // well.
        const int brightness = BrightnessOf(settings_);
        SendDlgItemMessage(window_, BrightnessSlider, TBM_SETPOS, TRUE, brightness);
        show(BrightnessText, brightness);
        show(ContrastText, settings_.tones[0].contrast);
    }

    void SetTexts() const {
        const std::pair<int, const char*> texts[] = {
            {1001, "SOURCE"},
            {1002, "IMAGE"},
            {1003, "RESOLUTION"},
            {1004, "PAPER"},
            {1005, "BRIGHTNESS"},
            {ContrastLabel, "CONTRAST"},
            {PreviewButton, "PREVIEW"},
            {DefaultsButton, "DEFAULTS"},
            {IDOK, scans_ ? "SCAN" : "OK"},
            {IDCANCEL, "CANCEL"},
        };
        for (const auto& [control, key] : texts) SetDlgItemText(window_, control, Text(key).c_str());
        for (const Switch& each : switches) SetDlgItemText(window_, each.box, Text(each.caption).c_str());
        SetWindowText(window_, Text("TITLE").c_str());
    }

    // ---- The preview

    RECT PlaceOf(int control) const {
        RECT place;
        GetWindowRect(GetDlgItem(window_, control), &place);
        // Both corners are mapped from the screen to the dialog's client area, in which
        // SetWindowPos places a child.
        MapWindowPoints(0, window_, reinterpret_cast<POINT*>(&place), 2);
        return place;
    }

    // The buttons close up, and the window ends behind them.
    void LeavePreviewOut() const {
        // Both places are read before any button moves. With left edges at 10 and 90 the step is
        // 80, and the three remaining buttons go to 10, 90 and 170.
        const RECT first = PlaceOf(PreviewButton);
        const int step = PlaceOf(DefaultsButton).left - first.left;
        int left = first.left;
        for (const int button : {static_cast<int>(DefaultsButton), IDOK, IDCANCEL}) {
            SetWindowPos(GetDlgItem(window_, button), 0, left, first.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
            left += step;
        }
        RECT frame, inside;
        GetWindowRect(window_, &frame);
        GetClientRect(window_, &inside);
        // Measured after the move, leaving the same margin on the right as on the left. If the
        // inside is 400 wide, the last button ends at 240 and the margin is 10, the surplus is
        // 150: the window gets that much narrower and moves 75 to the right, so its middle stays.
        const int surplus = inside.right - PlaceOf(IDCANCEL).right - first.left;
        SetWindowPos(window_, 0, frame.left + surplus / 2, frame.top, frame.right - frame.left - surplus,
                     frame.bottom - frame.top, SWP_NOZORDER);
    }

    // The glass on the picture.
    RECT PictureArea() const {
        RECT area;
        GetClientRect(GetDlgItem(window_, PreviewPicture), &area);
        // The smaller scale serves both directions, so the glass keeps its shape and fits. 2500 by
        // 3500 in a control of 250 by 280 gives 0.08 and an area of 200 by 280. A scanner without
        // a glass has measures of 0 and gets an empty area.
        const double scale = std::min(area.right / std::max(1.0, double(ability_.glassWidth)),
                                      area.bottom / std::max(1.0, double(ability_.glassLength)));
        return {0, 0, static_cast<LONG>(ability_.glassWidth * scale),
                static_cast<LONG>(ability_.glassLength * scale)};
    }

    void Paint(HDC dc) const {
        const RECT area = PictureArea();
        FillRect(dc, &area, GetSysColorBrush(settings_.source == Glass ? COLOR_WINDOW : COLOR_BTNFACE));
        if (settings_.source != Glass) return FrameRect(dc, &area, GetSysColorBrush(COLOR_BTNSHADOW)), void();
        // From a measure on the glass to dots of the picture. The ratio of the widths does for
        // heights too, as PictureArea has one scale.
        const auto place = [&](int measure) {
            return measure * area.right / std::max<int>(1, ability_.glassWidth);
        };
        if (const auto* const header = reinterpret_cast<const BITMAPINFO*>(shownPreview_.data());
            !shownPreview_.empty()) {
            const int left = place(settings_.previewX), top = place(settings_.previewY);
            // A preview width or length of 0 stands for the whole glass. What would stick out is
            // cut below.
            const int width = settings_.previewWidth ? place(settings_.previewWidth) : area.right,
                      height = settings_.previewLength ? place(settings_.previewLength) : area.bottom;
            // With 24 bits there is no palette, so the dots follow right after the header.
            StretchDIBits(dc, left, top, std::min<int>(width, area.right - left),
                          std::min<int>(height, area.bottom - top), 0, 0, header->bmiHeader.biWidth,
                          header->bmiHeader.biHeight, shownPreview_.data() + sizeof(BITMAPINFOHEADER), header,
                          0, SRCCOPY);
        }
        FrameRect(dc, &area, GetSysColorBrush(COLOR_BTNSHADOW));
        const RECT frame{place(settings_.x), place(settings_.y), place(settings_.x + settings_.width),
                         std::min(area.bottom, place(settings_.y + settings_.length))};
        FrameRect(dc, &frame, GetSysColorBrush(COLOR_HIGHLIGHT));
    }

    // What becomes of a level of this colour on the page.
    ToneTable TonesOfPage(std::size_t colour) const {
        const bool isBits = settings_.type == LineArt || settings_.type == Halftone;  // which have no gamma
        if (settings_.type != LineArt)
            return ToneTableOf(TonesOf(settings_), colour,
                               isBits ? settings_.tones[0].gamma : UsualGammaOf(settings_.type));
        ToneTable table;
        // Line art is white from the limit on: with a limit of 128, level 127 turns black and 128
        // white.
        for (std::size_t level = 0; level < table.size(); ++level)
            table[level] = static_cast<int>(level) < ThresholdOf(BrightnessOf(settings_)) ? 0 : 255;
        return table;
    }

    // As the page will look. Grey is what one colour's light sees, the green one unless somebody has chosen another.
    void ShowTonesOfPreview() {
        // Colours count from 1 here, as 0 in filter means that none was chosen; hence the - 1 at
        // the bytes. For grey the same light fills all three bytes, which gives a neutral dot.
        constexpr int green = 2;
        const auto light = static_cast<std::size_t>(settings_.filter ? settings_.filter : green);
        // Emptied before the return, so that Paint doesn't go on showing a picture that is gone.
        shownPreview_.clear();
        if (!preview_) return;
        // Written to while preview_ is read and stays as scanned. So moving a slider back and
        // forth loses nothing, and grey doesn't read a byte that an earlier colour has already
        // replaced.
        Dib seen = *preview_;
        const std::size_t rowBytes = seen.Rows().rowBytes;
        for (std::size_t colour = 1; colour <= 3; ++colour) {
            const std::size_t from = IsColourImage(settings_.type) ? colour : light;
            const ToneTable table = TonesOfPage(from);
            // The inner loop stops where fewer than three bytes are left, so padding can't carry
            // it into the next row.
            for (std::size_t row = 0; row < seen.pixels.size(); row += rowBytes)
                for (std::size_t dot = row; dot + 3 <= row + rowBytes; dot += 3)
                    seen.pixels[dot + colour - 1] = table[preview_->pixels[dot + from - 1]];
        }
        shownPreview_ = PackDib(seen.Rows(), 0, false);
        InvalidateRect(GetDlgItem(window_, PreviewPicture), nullptr, TRUE);
    }

    // Only what lies on the glass can be seen before.
    void ShowPreview() const {
        // Without a glass these are hidden. With one they stay when another source is chosen; then
        // the button is disabled and the hint changes.
        for (const int control : {PreviewButton, PreviewHint, PreviewPicture})
            ShowWindow(GetDlgItem(window_, control), HasGlass(ability_) ? SW_SHOW : SW_HIDE);
        const bool isPossible = settings_.source == Glass;
        EnableWindow(GetDlgItem(window_, PreviewButton), isPossible);
        SetDlgItemText(window_, PreviewHint, Text(isPossible ? "PREVIEWHINT" : "NOPREVIEW").c_str());
        InvalidateRect(GetDlgItem(window_, PreviewPicture), nullptr, TRUE);
    }

    void MakePreview() {
        const WaitCursor cursor;
        using PreScan = int(HWND, ScanSettings*, EngineAbilityEx*, RECT*);
        auto* const scan = OfSource<PreScan>("PreScanFileEx");
        const int result = scan ? scan(window_, &settings_, &ability_, nullptr) : int{ModulesMissing};
        // After a failure the last preview stays, since preview_ is replaced only further down.
        if (result != Done) {
            auto* const tell = OfSource<WORD(HWND, const char*, int)>("DS_Error");
            if (tell && result != Printing) tell(window_, "", result);  // which the source has told already
            return;
        }
        std::ifstream file(LinuxPath(UserFile("cvpre.bmp")), std::ios::binary);
        const std::vector<std::uint8_t> bytes(std::istreambuf_iterator<char>(file), {});
        preview_ = ReadDib(bytes);
        // ShowTonesOfPreview goes through the dots in steps of three bytes, so a picture of
        // another depth can't be used.
        if (preview_ && preview_->bits != 24) preview_.reset();
        ShowTones();
    }

    // From where the mouse was pressed to where it is.
    void Mark(POINT point, bool isStart) {
        // Turns the mouse's point into measures of the glass. The press only sets start_; each
        // later move takes the rectangle between the two, whichever way it is drawn.
        const RECT area = PictureArea();
        RECT place;
        GetWindowRect(GetDlgItem(window_, PreviewPicture), &place);
        ClientToScreen(window_, &point);
        // A point beyond the picture counts as its edge. On a picture 200 wide, of a glass of
        // 2500, 100 gives 1250 and 250 gives 2500.
        const auto measure = [&](LONG at, LONG most, int glass) {
            return static_cast<int>(std::clamp<LONG>(at, 0, most) * glass / std::max<LONG>(1, most));
        };
        const POINT glass{measure(point.x - place.left, area.right, ability_.glassWidth),
                          measure(point.y - place.top, area.bottom, ability_.glassLength)};
        if (isStart) {
            start_ = glass;
            return;
        }
        constexpr int smallest = 150;  // half an inch
        // If either side is too small the area stays as it is, so a mere click doesn't change it.
        if (std::abs(glass.x - start_.x) < smallest || std::abs(glass.y - start_.y) < smallest) return;
        settings_.x = std::min(glass.x, start_.x);
        settings_.y = std::min(glass.y, start_.y);
        settings_.width = std::abs(glass.x - start_.x);
        settings_.length = std::abs(glass.y - start_.y);
        // With no sheet set, Paper goes by width and length, and finds the whole page if all of it
        // was drawn.
        settings_.paperSize = 0;
        ShowPaper();
    }

    // Tests the whole control, which may be larger than the glass shown in it. A drag may so begin
    // beside the glass, and Mark moves its start to the edge.
    bool IsOnPicture(POINT point) const {
        RECT place;
        GetWindowRect(GetDlgItem(window_, PreviewPicture), &place);
        ClientToScreen(window_, &point);
        return PtInRect(&place, point);
    }

    // ---- What the user does

    void UsePaper(int code) {
        // That area is in the settings already, and choosing its line again mustn't disturb it.
        if (code == marked) return;
        const auto size = std::ranges::find(PaperSizes(), code, &PaperSize::code);
        ChoosePaper(settings_, ability_, size == PaperSizes().end() ? nullptr : &*size);
    }

    void ChooseBrightness(int brightness) {
        // Moving the contrast slider leads here too, with the brightness unchanged. Going on would
        // overwrite the application's own value with -1.
        if (brightness == BrightnessOf(settings_)) return;  // an application's own isn't the user's yet
        if (settings_.type != LineArt) {
            settings_.tones[0].brightness = brightness;
            settings_.ownBrightness = -1;
            return;
        }
        settings_.lineArtBrightness = brightness;
        settings_.ownLineArtBrightness = -1;
    }

    void OnChoice(int box) {
        switch (box) {
            case SourceBox: {
                // Asked before the source changes, while list and area still belong together. An
                // area marked for the old source has no meaning on the new one, so the whole page
                // takes its place.
                const bool isMarked = Paper(Papers()) == marked;  // on what lies here
                ChooseSource(settings_, ability_, Chosen(box));
                if (isMarked) UsePaper(0);
                ShowPaper();
                break;
            }
            case ImageBox:
                ChooseImageType(settings_, Chosen(box));
                ShowTones();
                break;
            case ResolutionBox:
                // One choice sets both directions, which ends a difference that an application may
                // have set. The dots depend on the resolution and have to be counted again.
                settings_.xResolution = settings_.yResolution = Chosen(box);
                settings_.resolutionsDiffer = 0;
                CountDots(settings_);
                break;
            case PaperBox:
                UsePaper(Chosen(box));
                ShowPaper();
                break;
            default: break;
        }
    }

    // They count when the user keeps them. A letter lies elsewhere in the feeder than on the glass, which not all have.
    void UseDefaults() {
        constexpr int letter = 10;
        settings_ = FactorySettings(settings_);
        hasDefaults_ = true;
        // Has to come before Papers, which goes by the source, and that has to be one the scanner
        // has.
        FitToScanner(settings_, ability_);
        const bool hasRoom =
            std::ranges::any_of(Papers(), [](const Item& paper) { return paper.value == letter; });
        UsePaper(hasRoom ? letter : 0);
        ShowAll();
    }

    // What the file doesn't have isn't what would be scanned.
    bool Save() {
        auto* const tell = OfSource<int(int)>("SetPowerSaveTime");
        // The exchange stands first, so the mark is cleared even when the source has no such
        // export. The time is sent once for each use of the defaults, not with every OK.
        if (std::exchange(hasDefaults_, false) && tell) tell(settings_.savingTime);
        auto* const save = OfSource<int(const char*, ScanSettings*)>("SetAllSettingToPrivateIni");
        if (save && save(file_.c_str(), &settings_)) return true;
        constexpr int cantWrite = -704;
        if (auto* const report = OfSource<TW_UINT16(HWND, const char*, int)>("DS_Error"))
            report(window_, "", cantWrite);
        // OnCommand then sends no notification, so the source isn't told to go on with settings
        // that aren't in the file.
        return false;
    }

    void OnCommand(int control, int event) {
        if (event == CBN_SELCHANGE) return OnChoice(control);
        for (const Switch& each : switches)
            if (control == each.box)
                settings_.*each.setting =
                    IsDlgButtonChecked(window_, control) == BST_CHECKED ? each.usual : 0;
        switch (control) {
            case PreviewButton: return MakePreview();
            case DefaultsButton: return UseDefaults();
            // Neither button closes the window here. They tell the source what the user wants;
            // OpenSettings has given its caller the handle.
            case IDOK: return Save() ? Notify(scans_ ? "NotifyXferReady" : "NotifyCloseDSOK") : void();
            case IDCANCEL: return Notify("NotifyCloseDSReq");
            default: return;
        }
    }

    INT_PTR OnMessage(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
        // The halves are signed: during a drag the mouse can be left of the dialog or above it,
        // and -5 arrives as 65531.
        const POINT point{static_cast<std::int16_t>(LOWORD(static_cast<std::uintptr_t>(lParam))),
                          static_cast<std::int16_t>(HIWORD(static_cast<std::uintptr_t>(lParam)))};
        switch (message) {
            case WM_INITDIALOG:
                // CreateDialog hasn't returned yet, so window_ would still be 0 or the last
                // window, and all that follows uses it.
                window_ = dialog;
                SetTexts();
                if (!HasGlass(ability_)) LeavePreviewOut();
                ShowAll();
                return TRUE;
            case WM_COMMAND: OnCommand(LOWORD(wParam), HIWORD(wParam)); return TRUE;
            case WM_HSCROLL:
                // Either slider may have sent this. Both are read, so the sender needn't be found
                // out.
                ChooseBrightness(
                    static_cast<int>(SendDlgItemMessage(dialog, BrightnessSlider, TBM_GETPOS, 0, 0)));
                settings_.tones[0].contrast =
                    static_cast<int>(SendDlgItemMessage(dialog, ContrastSlider, TBM_GETPOS, 0, 0));
                ShowTones();
                return TRUE;
            // Doesn't look at which control asks, so the preview picture has to be the only one
            // that is owner-drawn.
            case WM_DRAWITEM: Paint(reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)->hDC); return TRUE;
            case WM_LBUTTONDOWN:
                if (settings_.source != Glass || !IsOnPicture(point)) return FALSE;
                Mark(point, true);
                // The capture brings moves from outside the dialog as well, and is also the sign
                // by which the next two cases know that a drag is under way.
                SetCapture(dialog);
                return TRUE;
            case WM_MOUSEMOVE:
                if (GetCapture() == dialog) Mark(point, false);
                return FALSE;
            case WM_LBUTTONUP:
                if (GetCapture() == dialog) ReleaseCapture();
                return FALSE;
            default: return FALSE;
        }
    }

    HWND window_ = 0;
    bool scans_ = true, hasDefaults_ = false;
    std::string file_;
    ScanSettings settings_;
    EngineAbilityEx ability_{};
    std::optional<Dib> preview_;              // of 24 bits
    std::vector<std::uint8_t> shownPreview_;  // the same, packed, as pages will look
    POINT start_;                             // on the glass
};
SettingsWindow SettingsWindow::instance;

// There is one instance and so one set of choices, which fits a single open window at a time.
HWND OpenSettings(int, int mode) {
    return SettingsWindow::instance.Open(mode);
}

}  // namespace
}  // namespace twain

ExportTable ModuleExports() {
    return {{"OpenSettings", twain::OpenSettings, 1}};
}
