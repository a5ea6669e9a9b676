#include "options/otter/image_page.h"

#include <algorithm>
#include <utility>

#include "options/otter/popups.h"
#include "options/otter/resource.h"
#include "options/shared/host_controls.h"
#include "options/shared/languages.h"
#include "platform/controls/common_controls.h"
#include "platform/window/common_dialogs.h"

// --- The lines ---

struct ImageLine {
    enum Form { Side, Number, Percent, PercentNumber, Choice, Filter, Colour, Ratio, Images };
    enum Needs { Always, ColourImages, GreyImages };  // ColourImages: a colour camera

    UINT label;
    int depth;
    Form form = Number;
    SideField field = &SideOptions::cameraMode;
    std::vector<UINT> choices = {};
    Needs needs = Always;
    LONG SideOptions::*offered = nullptr;  // its largest value is above 0
    DWORD images = 0;                      // of the front
};

namespace {

const std::vector<UINT> yesNo = {TEXT_NO, TEXT_YES};
const std::vector<UINT> specks = {TEXT_SPECKS, TEXT_SPECKS + 1, TEXT_SPECKS + 2, TEXT_SPECKS + 3};
const std::vector<UINT> borders = {TEXT_BORDERS, TEXT_BORDERS + 1, TEXT_BORDERS + 2};
const std::vector<UINT> deskewModes = {TEXT_DESKEW_MODES, TEXT_DESKEW_MODES + 1, TEXT_DESKEW_MODES + 2};

using L = ImageLine;
// The labels stand in english.rc.
const ImageLine imageLines[] = {
    {5401, 0, L::Side},
    {5400, 1, L::Choice, &SideOptions::cameraMode, {TEXT_COLOUR_CAMERA, TEXT_GREY_CAMERA}},
    {5405, 1, L::Images, &SideOptions::cameraMode, yesNo, L::ColourImages, nullptr, FrontColour},
    {5406, 1, L::Images, &SideOptions::cameraMode, yesNo, L::Always, nullptr, FrontGrey},
    {5407, 1, L::Images, &SideOptions::cameraMode, yesNo, L::Always, nullptr, FrontBlackAndWhite},
    {5670, 1, L::Choice, &SideOptions::usesColourFilter, yesNo, L::ColourImages,
     &SideOptions::usesColourFilter},
    {5671, 2, L::Filter, &SideOptions::colourFilterFile, {}, L::ColourImages, &SideOptions::usesColourFilter},
    {5660, 2, L::Choice, &SideOptions::correctsColourFilter, yesNo, L::ColourImages,
     &SideOptions::usesColourFilter},
    {5650, 1, L::Choice, &SideOptions::usesColourGamma, yesNo, L::ColourImages,
     &SideOptions::usesColourGamma},
    {5610, 1, L::Choice, &SideOptions::usesKFactors, yesNo, L::ColourImages, &SideOptions::usesKFactors},
    {5611, 2, L::Percent, &KFactors::red, {}, L::ColourImages, &SideOptions::usesKFactors},
    {5612, 2, L::Percent, &KFactors::green, {}, L::ColourImages, &SideOptions::usesKFactors},
    {5613, 2, L::Percent, &KFactors::blue, {}, L::ColourImages, &SideOptions::usesKFactors},
    {5680, 1, L::Choice, &SideOptions::usesGreyFilter, yesNo, L::ColourImages, &SideOptions::usesGreyFilter},
    {5681, 2, L::Filter, &SideOptions::greyFilterFile, {}, L::ColourImages, &SideOptions::usesGreyFilter},
    {5640, 1, L::Choice, &SideOptions::usesGreyGamma, yesNo, L::Always, &SideOptions::usesGreyGamma},
    {5708, 1, L::Side},
    {5700, 2, L::Number, &ThresholdOptions::staticThreshold},
    {5701, 2, L::Choice, &ThresholdOptions::useBackTracker, yesNo},
    {5702, 2, L::Number, &ThresholdOptions::dynamicThreshold},
    {5703, 2, L::Number, &ThresholdOptions::windowSize},
    {5704, 2, L::Choice, &ThresholdOptions::darkAreaDetection, yesNo},
    {5705, 2, L::Choice, &ThresholdOptions::noiseRemoval, specks},
    {5706, 2, L::Number, &ThresholdOptions::noiseThreshold},
    {5620, 1, L::Choice, &DeskewOptions::doDeskew, yesNo},
    {5622, 2, L::Percent, &DeskewOptions::red},
    {5623, 2, L::Percent, &DeskewOptions::green},
    {5624, 2, L::Percent, &DeskewOptions::blue},
    {5621, 2, L::Number, &DeskewOptions::threshold},
    {5627, 2, L::Number, &DeskewOptions::minBorderSize},
    {5629, 2, L::Number, &DeskewOptions::minDocColorPoints},
    {5625, 2, L::Number, &DeskewOptions::maxError},
    {5626, 2, L::Number, &DeskewOptions::defectFactor},
    {5631, 2, L::Number, &DeskewOptions::gradError},
    {5628, 2, L::Number, &DeskewOptions::minimumBorders},
    {5635, 2, L::Choice, &DeskewOptions::borderDetection, borders},
    {5634, 2, L::Choice, &DeskewOptions::mode, deskewModes},
    {5636, 2, L::PercentNumber, &DeskewOptions::maxShrink},
    {5638, 2, L::Ratio, &DeskewOptions::maxRatio},
    {5637, 2, L::Ratio, &DeskewOptions::minRatio},
    {5632, 2, L::Colour, &DeskewOptions::fillColor},
    {5633, 2, L::Number, &DeskewOptions::fillColorGray}};

LONG PercentOf(LONG byte) {
    return (byte * 100 + 127) / 255;
}
LONG ByteOf(LONG percent) {
    return (percent * 255 + 50) / 100;
}

}  // namespace

bool ImagePage::IsOffered(const ImageLine& line, std::size_t side) {
    if (line.needs == L::ColourImages && options.sides[side].cameraMode == GreyCamera) return false;
    if (line.images && !(scanner_.largest.images & line.images << (side ? backImages : 0))) return false;
    const bool isGamma =
        line.offered == &SideOptions::usesColourGamma || line.offered == &SideOptions::usesGreyGamma;
    if (isGamma && !scanner_.hasGamma) return false;  // there is nowhere to change its tables
    if (line.offered && scanner_.largest.sides[side].*line.offered <= 0) return false;
    if (line.form == L::Side || line.form == L::Filter || line.images) return true;
    const auto numberIn = [&](ImageOptions& from) {
        return GetNumber(FindValue(from.sides[side], line.field));
    };
    return numberIn(scanner_.smallest) != numberIn(scanner_.largest);  // there is something to choose
}

std::string ImagePage::TextOf(const ImageLine& line, std::size_t side) {
    const std::string label = Text(line.label);
    const auto tell = [&](const std::string& value) { return label + ": " + value; };
    const SideValue value = FindValue(options.sides[side], line.field);
    const LONG number = GetNumber(value);
    switch (line.form) {
        case L::Side:
            if (line.depth) return label;
            return view_ == BothSides ? Text(TEXT_IMAGE) : tell(Text(side ? TEXT_BACK : TEXT_FRONT));
        case L::Number: return tell(std::to_string(number));
        case L::Percent: return tell(FillIn("%ld %%", {PercentOf(number)}));
        case L::PercentNumber: return tell(FillIn("%ld %%", {number}));
        case L::Colour: return tell(FillIn("0x%06X", {number}));
        case L::Ratio: return tell(number ? FillIn("1 : %1.2lf", {number / 100.0}) : Text(TEXT_OFF));
        case L::Filter: {
            const std::string& name = *std::get<std::string*>(value);
            return tell(name.empty() ? Text(TEXT_NONE) : name);
        }
        case L::Images:
            return tell(Text(options.images & line.images << (side ? backImages : 0) ? TEXT_YES : TEXT_NO));
        case L::Choice: break;
    }
    const auto choice = static_cast<std::size_t>(number);
    return tell(choice < line.choices.size() ? Text(line.choices[choice]) : std::to_string(number));
}

// --- The tree ---

ImagePage::ImagePage(const Scanner& scanner, std::function<void()> applied)
    : ParvexPage(PAGE_IMAGE, std::move(applied)), scanner_(scanner), preview_(scanner.driver, scanner.log) {
    title = Text(TEXT_IMAGE);
    Bind({{IMAGE_VIEW, &view_}});
}

void ImagePage::VisitValues(const KeepValue& visit) {
    constexpr struct {
        const char* key;
        DWORD images;
    } keys[] = {{"dlg_F_m_bColorImages", FrontColour},
                {"dlg_F_m_bGrayImages", FrontGrey},
                {"dlg_F_m_bBitonalImages", FrontBlackAndWhite},
                {"dlg_B_m_bColorImages", BackColour},
                {"dlg_B_m_bGrayImages", BackGrey},
                {"dlg_B_m_bBitonalImages", BackBlackAndWhite}};
    for (const auto& [key, images] : keys) {
        LONG isWanted = (options.images & images) != 0;
        visit(key, isWanted);
        options.images = (options.images & ~images) | (isWanted ? images : 0);
    }
}

void ImagePage::OnOpen() {
    SetChoices(IMAGE_VIEW, {Text(TEXT_EACH_SIDE), Text(TEXT_BOTH_SIDES)});
    Reveal(IMAGE_VIEW, scanner_.hasBack);
    Reveal(IMAGE_PREVIEW, PreviewWindow::IsOffered(scanner_.driver));
}

void ImagePage::OnShown() {
    BuildTree();
}

void ImagePage::BuildTree() {
    const HWND tree = Item(IMAGE_TREE);
    const ShownLine* selected = Selected();
    const UINT label = selected ? selected->line->label : 0;
    const std::size_t selectedSide = selected ? selected->side : 0;
    SendMessage(tree, TVM_DELETEITEM, 0, TVI_ROOT);
    lines_.clear();
    const std::size_t sides = scanner_.hasBack && view_ == EachSide ? 2 : 1;
    for (std::size_t side = 0; side < sides; ++side) {
        std::array<HANDLE, 4> parents = {TVI_ROOT};
        for (const ImageLine& line : imageLines) {
            if (!IsOffered(line, side)) continue;
            std::string text = TextOf(line, side);
            const auto depth = static_cast<std::size_t>(line.depth);
            TVINSERTSTRUCT insert;
            insert.hParent = parents[depth];
            insert.item.mask = TVIF_TEXT | TVIF_PARAM;
            insert.item.pszText = text.data();
            insert.item.lParam = static_cast<LPARAM>(lines_.size());
            const auto item =
                static_cast<HANDLE>(SendMessage(tree, TVM_INSERTITEM, 0, reinterpret_cast<LPARAM>(&insert)));
            parents[depth + 1] = item;
            lines_.push_back({&line, side, item});
        }
    }
    for (const ShownLine& shown : lines_) {
        const SideValue value = FindValue(options.sides[shown.side], shown.line->field);
        const bool isOn = shown.line->form == L::Choice && shown.line->depth == 1 && GetNumber(value) > 0;
        if (shown.line->depth == 0 || isOn) SendMessage(tree, TVM_EXPAND, TVE_EXPAND, shown.item);
        if (shown.line->label == label && shown.side == selectedSide)
            SendMessage(tree, TVM_SELECTITEM, TVGN_CARET, shown.item);
    }
    TellMainPage();
}

// There the user chooses between black and white, grey and colours.
void ImagePage::TellMainPage() {
    static constexpr HostControl table[] = {
        {"CAMERA_FRONT_BW", "MAIN_PROP_CAMERA_F_BW"},    {"CAMERA_FRONT_GRAY", "MAIN_PROP_CAMERA_F_GRAY"},
        {"CAMERA_FRONT_COL", "MAIN_PROP_CAMERA_F_COL"},  {"CAMERA_BACK_BW", "MAIN_PROP_CAMERA_B_BW"},
        {"CAMERA_BACK_GRAY", "MAIN_PROP_CAMERA_B_GRAY"}, {"CAMERA_BACK_COL", "MAIN_PROP_CAMERA_B_COL"}};
    constexpr DWORD searchLines = 0x200;
    const std::vector<HWND> host = FindHostControls(GetParent(Window()), table, scanner_.log, searchLines);
    for (std::size_t side = 0; !host.empty() && side < options.sides.size(); ++side) {
        const HWND blackAndWhite = host[3 * side], grey = host[3 * side + 1], colour = host[3 * side + 2];
        const bool isGrey = options.sides[side].cameraMode == GreyCamera;
        EnableWindow(colour, !isGrey);
        if (!isGrey || SendMessage(colour, BM_GETCHECK, 0, 0) != BST_CHECKED) continue;
        SendMessage(colour, BM_SETCHECK, BST_UNCHECKED, 0);
        if (SendMessage(grey, BM_GETCHECK, 0, 0) != BST_CHECKED)
            SendMessage(blackAndWhite, BM_SETCHECK, BST_CHECKED, 0);
    }
}

std::array<LONG, 2> ImagePage::UsesGamma() const {
    const auto uses = [](const SideOptions& side) {
        return LONG{side.usesColourGamma || side.usesGreyGamma};
    };
    return {uses(options.sides[0]), uses(options.sides[1])};
}

void ImagePage::TakeGamma(const GammaConfiguration& gamma, const std::array<LONG, 2>& uses) {
    options.TakeGamma(gamma);
    const std::array<LONG, 2> before = UsesGamma();
    for (std::size_t i = 0; i < uses.size(); ++i) {
        if (uses[i] == before[i]) continue;  // perhaps only on grey images
        const SideOptions& largest = scanner_.largest.sides[i];
        options.sides[i].usesColourGamma = std::min(uses[i], largest.usesColourGamma);
        options.sides[i].usesGreyGamma = std::min(uses[i], largest.usesGreyGamma);
    }
    if (Window()) BuildTree();
    preview_.Follow(options);
}

const ImagePage::ShownLine* ImagePage::Selected() const {
    const auto item = static_cast<HANDLE>(SendMessage(Item(IMAGE_TREE), TVM_GETNEXTITEM, TVGN_CARET, 0));
    const auto found = std::ranges::find(lines_, item, &ShownLine::item);
    return item && found != lines_.end() ? &*found : nullptr;
}

// --- What the user does ---

void ImagePage::OnChange(int) {
    BuildTree();
}

void ImagePage::OnClick(int control) {
    if (control == IMAGE_PREVIEW) preview_.Open(GetParent(Window()), options);
    if (control != IMAGE_DEFAULT) return;
    const ImageOptions before = std::exchange(options, scanner_.usual);
    for (std::size_t i = 0; i < before.sides.size(); ++i) {  // gamma tables have a page of their own
        options.sides[i].usesColourGamma = before.sides[i].usesColourGamma;
        options.sides[i].colourGamma = before.sides[i].colourGamma;
        options.sides[i].usesGreyGamma = before.sides[i].usesGreyGamma;
        options.sides[i].greyGamma = before.sides[i].greyGamma;
    }
    BuildTree();
    preview_.Follow(options);
    MarkChanged();
}

bool ImagePage::OnMessage(UINT message, WPARAM, LPARAM lParam, LRESULT& answer) {
    if (message != WM_NOTIFY) return false;
    const auto& event = *reinterpret_cast<const NMHDR*>(lParam);
    if (event.idFrom != IMAGE_TREE || (event.code != NM_DBLCLK && event.code != NM_RETURN)) return false;
    const ShownLine* selected = Selected();
    if (!selected || !Edit(ShownLine(*selected))) return false;
    MarkChanged();
    BuildTree();
    preview_.Follow(options);
    answer = TRUE;  // it doesn't open and close
    return true;
}

bool ImagePage::Edit(const ShownLine& shown) {
    switch (shown.line->form) {
        case L::Side: return false;
        case L::Filter: ChooseFilter(shown); return true;
        case L::Colour: ChooseColour(shown); return true;
        case L::Ratio: SetRatios(shown); return true;
        default: return EditNumber(shown);
    }
}

namespace {

PopupPlace PlaceOver(HWND tree, HANDLE item) {
    RECT area{};
    std::copy_n(reinterpret_cast<const char*>(&item), sizeof(item), reinterpret_cast<char*>(&area));
    SendMessage(tree, TVM_GETITEMRECT, TRUE, reinterpret_cast<LPARAM>(&area));
    POINT corner = {area.left, area.top};
    MapWindowPoints(tree, 0, &corner, 1);
    return {tree, corner};
}

}  // namespace

std::vector<std::size_t> ImagePage::SidesOf(std::size_t side) const {
    return view_ == BothSides ? std::vector<std::size_t>{0, 1} : std::vector<std::size_t>{side};
}

void ImagePage::SetAll(const ImageLine& line, std::size_t side, LONG number) {
    for (const std::size_t each : SidesOf(side)) {
        const DWORD images = line.images << (each ? backImages : 0);
        if (images) {
            options.images = (options.images & ~images) | (number ? images : 0);
        } else {
            SetNumber(FindValue(options.sides[each], line.field), number);
        }
    }
}

bool ImagePage::EditNumber(const ShownLine& shown) {
    const ImageLine& line = *shown.line;
    const PopupPlace place = PlaceOver(Item(IMAGE_TREE), shown.item);
    const auto numberIn = [&](ImageOptions& from) {
        return GetNumber(FindValue(from.sides[shown.side], line.field));
    };
    std::optional<LONG> chosen;
    if (!line.choices.empty()) {
        std::vector<std::string> choices;
        for (const UINT choice : line.choices) choices.push_back(Text(choice));
        const bool isWanted = options.images & line.images << (shown.side ? backImages : 0);
        chosen = ChooseLine(place, choices, line.images ? isWanted : numberIn(options));
    } else if (line.form == L::Percent) {
        chosen = ChooseNumber(place, PercentOf(numberIn(scanner_.smallest)),
                              PercentOf(numberIn(scanner_.largest)), PercentOf(numberIn(options)));
        if (chosen) chosen = ByteOf(*chosen);
    } else {
        chosen =
            ChooseNumber(place, numberIn(scanner_.smallest), numberIn(scanner_.largest), numberIn(options));
    }
    if (chosen) SetAll(line, shown.side, *chosen);
    return true;
}

void ImagePage::ChooseFilter(const ShownLine& shown) {
    const bool isColour = shown.line->field == SideField(&SideOptions::colourFilterFile);
    const FilterKind kind = isColour ? ColourFilter : GreyFilter;
    std::vector<std::string> names = ListFilters(scanner_.filterFolder, kind);
    names.insert(names.begin(), Text(TEXT_NO_FILTER));
    const std::string& now = *std::get<std::string*>(FindValue(options.sides[shown.side], shown.line->field));
    const auto place = std::ranges::find(names, now);
    const LONG line = place == names.end() ? 0 : static_cast<LONG>(place - names.begin());
    const auto chosen = ChooseLine(PlaceOver(Item(IMAGE_TREE), shown.item), names, line);
    if (!chosen || *chosen < 0) return;
    for (const std::size_t each : SidesOf(shown.side)) {
        SideOptions& side = options.sides[each];
        const std::string name = *chosen ? names[static_cast<std::size_t>(*chosen)] : "";
        *std::get<std::string*>(FindValue(side, shown.line->field)) = name;
        if (ReadFilter(scanner_.filterFolder, name, kind, side)) continue;
        const SideOptions& usual = scanner_.usual.sides[each];
        isColour ? static_cast<void>(side.colourFilter = usual.colourFilter)
                 : static_cast<void>(side.greyFilter = usual.greyFilter);
    }
}

void ImagePage::ChooseColour(const ShownLine& shown) {
    COLORREF mixed[16] = {};
    CHOOSECOLOR choice;
    choice.hwndOwner = Window();
    choice.rgbResult = options.sides[shown.side].deskew.fillColor & 0xFFFFFF;
    choice.lpCustColors = mixed;
    choice.Flags = CC_RGBINIT | CC_FULLOPEN;
    if (ChooseColor(&choice)) SetAll(*shown.line, shown.side, static_cast<LONG>(choice.rgbResult));
}

void ImagePage::SetRatios(const ShownLine& shown) {
    const DeskewOptions& deskew = options.sides[shown.side].deskew;
    const auto chosen = ChooseRatios(Window(), {deskew.maxRatio, deskew.minRatio});
    if (!chosen) return;
    for (const std::size_t each : SidesOf(shown.side)) {
        options.sides[each].deskew.maxRatio = static_cast<WORD>(chosen->largest);
        options.sides[each].deskew.minRatio = static_cast<WORD>(chosen->smallest);
    }
}
