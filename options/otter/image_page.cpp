/*
 * Shows the image settings as a tree of lines and lets the user change the value behind each one.
 * FindLines picks the lines that suit the scanner and the present cameras, TextOf writes them, and
 * Refresh builds the tree anew only when the set of lines is different. A double click or Enter
 * passes through OnMessage to Edit, which changes `options`, marks the page as changed and lets
 * the tree and the preview follow. Camera changes go straight to the driver, and the camera
 * buttons on the host's main page are kept in step with them.
 */
#include "options/otter/image_page.h"

#include <algorithm>
#include <utility>

#include "options/otter/gamma_description.h"
#include "options/otter/gamma_editor.h"
#include "options/otter/resource.h"
#include "options/shared/host_controls.h"
#include "options/shared/languages.h"
#include "platform/controls/common_controls.h"
#include "platform/window/input.h"

using L = ImageLine;

namespace {

// Set by OnOpen when it puts ReceiveForTree in front of the tree. It stands outside the class
// because a window procedure gets no `this`.
WNDPROC treeProcedure = nullptr;

// The Enter key is for the line, not for the sheet's OK.
LRESULT ReceiveForTree(HWND tree, UINT message, WPARAM wParam, LPARAM lParam) {
    const LRESULT answer = CallWindowProc(treeProcedure, tree, message, wParam, lParam);
    // Windows also asks this without a certain key in mind; lParam is then 0 and there is no
    // message to look at.
    if (message != WM_GETDLGCODE || !lParam) return answer;
    const MSG& key = *reinterpret_cast<const MSG*>(lParam);
    // The bit is added to the tree's own answer, so its other keys work as before. The tree then
    // gets Enter itself and reports it as NM_RETURN, which OnMessage waits for.
    return key.message == WM_KEYDOWN && key.wParam == VK_RETURN ? answer | DLGC_WANTMESSAGE : answer;
}

}  // namespace

ImagePage::ImagePage(const ImageScanner& scanner, bool hasBack, bool offersImages)
    : ParvexPage(PAGE_IMAGE),
      scanner_(scanner),
      hasBack_(hasBack),
      offersImages_(offersImages),
      views_(hasBack ? std::vector{EachSide, BothSides} : std::vector{BothSides}),
      preview_(scanner_, options, [this] {
          // Refresh and not Follow, as Follow would call the preview again from its own callback.
          MarkChanged();
          Refresh();
      }) {
    if (PreviewWindow::IsOffered(scanner.driver)) {
        // `view_` is an index into `views_`. Taken before the push, it points at the view added
        // next, so Functions is shown first where there is a preview.
        view_ = static_cast<LONG>(views_.size());
        views_.push_back(Functions);
    }
    title = Text(TEXT_IMAGE);
}

// Each of the six image bits is visited as a value of its own. The bit is written back from
// `isWanted` after the visit, so the same loop serves a visitor that stores values and one that
// fills them in.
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
        // Clears this one bit and sets it again only if it is wanted; the bits of the other images
        // stay.
        options.images = (options.images & ~images) | (isWanted ? images : 0);
    }
}

void ImagePage::OnOpen() {
    std::vector<std::string> views;
    // The choices must stand in the order of `views_`, because OnClick uses the chosen line as an
    // index into it.
    for (const View view : views_)
        views.push_back(Text(view == Functions  ? TEXT_BY_FUNCTIONS
                             : view == EachSide ? TEXT_EACH_SIDE
                             : hasBack_         ? TEXT_BOTH_SIDES
                                                : TEXT_ALL_VALUES));
    SetChoices(IMAGE_VIEW, views);
    SetLine(IMAGE_VIEW, view_);
    // A scanner with neither a back side nor a preview has a single view, so there is nothing to
    // choose.
    Reveal(IMAGE_VIEW, views.size() > 1);
    // SubclassWindow returns the earlier procedure, which must be kept since ReceiveForTree hands
    // each message on to it.
    treeProcedure = SubclassWindow(Item(IMAGE_TREE), &ReceiveForTree);
}

void ImagePage::OnShown() {
    TellMainPage();
    Follow();
}

void ImagePage::Follow() {
    if (!Window()) return;
    Refresh();
    preview_.Follow();
}

// --- The tree ---

bool ImagePage::IsOffered(const ImageLine& line, std::size_t side) const {
    // The camera is the one chosen now, so lines come and go when the user changes it. Grey images
    // are judged by the most that the scanner can do, not by what is chosen.
    const bool isColour = options.sides[side].cameraMode != GreyCamera,
               hasGrey = scanner_.largest.Has(FrontGrey, side);
    switch (line.needs) {
        case L::Always: break;
        case L::ColourCameras:
            if (!isColour) return false;
            break;
        case L::GreyImages:
            if (!hasGrey) return false;
            break;
        case L::ColourCameraForGrey:
            if (!isColour || !hasGrey) return false;
            break;
        // Lines of this kind never get into the tree, whether or not the scanner has a preview.
        case L::Preview: return false;
    }
    if (line.offered && scanner_.largest.sides[side].*line.offered <= 0) return false;
    // Headings, and lines that lead to a dialog or a list of files, have no single number whose
    // range could be tested.
    switch (line.form) {
        case L::Images: return offersImages_;
        case L::Side:
        case L::Heading:
        case L::Function:
        case L::Filter:
        case L::ColourGamma:
        case L::GreyGamma: return true;
        default:  // there is something to choose
            // With the same smallest and largest value, such as 0 and 0, the line is left out.
            return NumberIn(scanner_.smallest, line, side) != NumberIn(scanner_.largest, line, side);
    }
}

std::vector<ImagePage::ShownLine> ImagePage::FindLines() const {
    std::vector<ShownLine> lines;
    const View view = views_[static_cast<std::size_t>(view_)];
    if (view == Functions) {
        // One line stands for a function on both sides, so it is enough that either side has it.
        // It is filed under the front.
        for (const ImageLine& line : FunctionLines())
            if (IsOffered(line, 0) || (hasBack_ && IsOffered(line, 1))) lines.push_back({&line, 0});
        return lines;
    }
    // BothSides lists the front's lines only, and SidesOf later carries a change over to the back.
    // EachSide goes through the whole table twice, once for each side.
    for (std::size_t side = 0; side < (view == EachSide ? 2 : 1); ++side)
        for (const ImageLine& line : AllLines())
            if (IsOffered(line, side)) lines.push_back({&line, side});
    return lines;
}

// Only a choice at depth 1 counts as a switch with lines of its own below it. BuildTree and Edit
// open and close those lines by this answer.
bool ImagePage::IsOn(const ShownLine& shown) const {
    return shown.line->form == L::Choice && shown.line->depth == 1 &&
           NumberIn(options, *shown.line, shown.side) > 0;
}

std::string ImagePage::TextOf(const ImageLine& line, std::size_t side) const {
    const std::string label = Text(line.label);
    const auto tell = [&](const std::string& value) { return label + ": " + value; };
    const LONG number = NumberIn(options, line, side);
    // Meant for choices only. A negative number becomes a huge index, fails the size test below
    // and is shown as a plain number.
    const auto index = static_cast<std::size_t>(number);
    switch (line.form) {
        case L::Side:
            return views_[static_cast<std::size_t>(view_)] == BothSides
                       ? Text(TEXT_IMAGE)
                       : tell(Text(side ? TEXT_BACK : TEXT_FRONT));
        case L::Heading: return label;
        case L::Function: return tell(Text(TEXT_MORE));
        case L::Percent: return tell(FillIn("%ld %%", {PercentOf(number)}));
        case L::PercentSlider: return tell(FillIn("%ld %%", {number}));
        case L::Colour: return tell(FillIn("0x%X", {static_cast<DWORD>(number)}));
        case L::Ratio: {
            // Ratios are kept in hundredths: 150 gives `1 : 1.50`, and 0 is shown as off. The
            // point then gives way to the decimal sign of the user's language.
            std::string ratio = FillIn("1 : %1.2lf", {number / 100.0});
            std::ranges::replace(ratio, '.', Text(TEXT_DECIMAL_SIGN)[0]);
            return tell(number ? ratio : Text(TEXT_OFF));
        }
        case L::ColourGamma:
        case L::GreyGamma: return tell(ShortDescription(options.gamma.description));
        case L::Filter: {
            const std::string& name = options.sides[side].*std::get<std::string SideOptions::*>(*line.field);
            return tell(name.empty() ? Text(TEXT_NONE) : name);
        }
        case L::Choice:
        case L::Camera:
        case L::Images:
            // A number beyond the last choice isn't an error here: it leaves the switch and is
            // shown as it is.
            if (index < line.choices.size()) return tell(Text(line.choices[index]));
            break;
        case L::Number:
        case L::Slider:
        case L::Grey: break;
    }
    return tell(std::to_string(number));
}

// As long as there are the same lines, only their texts change: what is open stays open.
void ImagePage::Refresh() {
    if (!Window()) return;
    std::vector<ShownLine> lines = FindLines();
    if (!std::ranges::equal(lines, lines_, IsSame)) return BuildTree(std::move(lines));
    // This goes through `lines_` and not the new `lines`, because only the former have the handles
    // of their items in the tree.
    for (const ShownLine& shown : lines_) {
        std::string text = TextOf(*shown.line, shown.side);
        TVITEM item;
        item.mask = TVIF_TEXT;
        item.hItem = shown.item;
        item.pszText = text.data();
        SendMessage(Item(IMAGE_TREE), TVM_SETITEM, 0, reinterpret_cast<LPARAM>(&item));
    }
}

void ImagePage::BuildTree(std::vector<ShownLine> lines) {
    const HWND tree = Item(IMAGE_TREE);
    // A copy, since Selected points into `lines_`, which is replaced below.
    const ShownLine before = Selected() ? *Selected() : ShownLine{};
    // Has to happen before the items are deleted: which lines are open is known only to the tree,
    // and the old handles are of no use afterwards.
    const std::vector<ShownLine> open = FindOpenLines();
    SendMessage(tree, TVM_DELETEITEM, 0, TVI_ROOT);
    lines_ = std::move(lines);
    // `parents[d]` is the item under which a line of depth d goes, so each line must come after
    // its parent in the table. A line of depth 1 lands under the latest one of depth 0. As each
    // line also fills the place after its own, four places allow depths 0 to 2.
    std::array<HANDLE, 4> parents = {TVI_ROOT};
    for (ShownLine& shown : lines_) {
        std::string text = TextOf(*shown.line, shown.side);
        const auto depth = static_cast<std::size_t>(shown.line->depth);
        TVINSERTSTRUCT insert;
        insert.hParent = parents[depth];
        insert.item.mask = TVIF_TEXT;
        insert.item.pszText = text.data();
        shown.item =
            static_cast<HANDLE>(SendMessage(tree, TVM_INSERTITEM, 0, reinterpret_cast<LPARAM>(&insert)));
        parents[depth + 1] = shown.item;
    }
    // A second pass, because an item without children can't be expanded, and at its own insertion
    // a line has none yet.
    for (const ShownLine& shown : lines_) {
        // Lines at depth 0 are always opened, and so are switches that are on. Others open only if
        // they were open before.
        if (shown.line->depth == 0 || IsOn(shown) ||
            std::ranges::any_of(open, [&](const ShownLine& each) { return IsSame(each, shown); }))
            SendMessage(tree, TVM_EXPAND, TVE_EXPAND, shown.item);
        // The selection comes back only if its line is still there.
        if (IsSame(before, shown)) SendMessage(tree, TVM_SELECTITEM, TVGN_CARET, shown.item);
    }
}

std::vector<ImagePage::ShownLine> ImagePage::FindOpenLines() const {
    std::vector<ShownLine> open;
    for (const ShownLine& shown : lines_) {
        TVITEM item;
        item.mask = TVIF_STATE;
        item.hItem = shown.item;
        // The tree fills in only the state bits asked for here.
        item.stateMask = TVIS_EXPANDED;
        SendMessage(Item(IMAGE_TREE), TVM_GETITEM, 0, reinterpret_cast<LPARAM>(&item));
        if (item.state & TVIS_EXPANDED) open.push_back(shown);
    }
    return open;
}

// The result points into `lines_` and holds only until the tree is built again; callers that go on
// to change something need a copy. Null means that no line is selected.
const ImagePage::ShownLine* ImagePage::Selected() const {
    const auto item = static_cast<HANDLE>(SendMessage(Item(IMAGE_TREE), TVM_GETNEXTITEM, TVGN_CARET, 0));
    const auto found = std::ranges::find(lines_, item, &ShownLine::item);
    return item && found != lines_.end() ? &*found : nullptr;
}

bool ImagePage::IsPointedAt(const ShownLine& shown) const {
    const HWND tree = Item(IMAGE_TREE);
    TVHITTESTINFO hit;
    // The notice of a double click carries no position, so the cursor is asked. The tree tests
    // points in its own coordinates, hence the conversion from the screen's.
    GetCursorPos(&hit.pt);
    ScreenToClient(tree, &hit.pt);
    SendMessage(tree, TVM_HITTEST, 0, reinterpret_cast<LPARAM>(&hit));
    return hit.hItem == shown.item;
}

// --- The host's main page: there the user chooses between black and white, grey and colours, too ---

void ImagePage::TellMainPage() {
    // The order counts: `cameras` below is the place of CAMERA_FRONT_BW, and each side has black
    // and white, grey and colour in turn. A row put in before them shifts that place.
    static constexpr HostControl table[] = {{"BRIGHT_NUM_FRAME", "MAIN_PROP_BRIGHT_FRAME"},
                                            {"BRIGHT_NUM_PANEL", "MAIN_PROP_BRIGHT_PANEL"},
                                            {"BRIGHT_NUM_REVERSE", "MAIN_PROP_BRIGHT_REVERSE"},
                                            {"BRIGHT_NUM_F_TITLE", "MAIN_PROP_BRIGHT_F_TITLE"},
                                            {"BRIGHT_NUM_F_SLID", "MAIN_PROP_BRIGHT_F_SLIDER"},
                                            {"BRIGHT_NUM_F", "MAIN_PROP_BRIGHT_F_EDIT"},
                                            {"BRIGHT_NUM_B_TITLE", "MAIN_PROP_BRIGHT_B_TITLE"},
                                            {"BRIGHT_NUM_B_SLID", "MAIN_PROP_BRIGHT_B_SLIDER"},
                                            {"BRIGHT_NUM_B", "MAIN_PROP_BRIGHT_B_EDIT"},
                                            {"CONTRA_NUM_FRAME", "MAIN_PROP_CONTRA_FRAME"},
                                            {"CONTRA_NUM_PANEL", "MAIN_PROP_CONTRA_PANEL"},
                                            {"CONTRA_NUM_REVERSE", "MAIN_PROP_CONTRA_REVERSE"},
                                            {"CONTRA_NUM_F_TITLE", "MAIN_PROP_CONTRA_F_TITLE"},
                                            {"CONTRA_NUM_F_SLID", "MAIN_PROP_CONTRA_F_SLIDER"},
                                            {"CONTRA_NUM_F", "MAIN_PROP_CONTRA_F_EDIT"},
                                            {"CONTRA_NUM_B_TITLE", "MAIN_PROP_CONTRA_B_TITLE"},
                                            {"CONTRA_NUM_B_SLID", "MAIN_PROP_CONTRA_B_SLIDER"},
                                            {"CONTRA_NUM_B", "MAIN_PROP_CONTRA_B_EDIT"},
                                            {"SIDE_RADIO_SIMPLEX", "MAIN_PROP_SIDE_SIMPLEX"},
                                            {"SIDE_RADIO_DUPLEX", "MAIN_PROP_SIDE_DUPLEX"},
                                            {"CAMERA_FRONT_BW", "MAIN_PROP_CAMERA_F_BW"},
                                            {"CAMERA_FRONT_GRAY", "MAIN_PROP_CAMERA_F_GRAY"},
                                            {"CAMERA_FRONT_COL", "MAIN_PROP_CAMERA_F_COL"},
                                            {"CAMERA_BACK_BW", "MAIN_PROP_CAMERA_B_BW"},
                                            {"CAMERA_BACK_GRAY", "MAIN_PROP_CAMERA_B_GRAY"},
                                            {"CAMERA_BACK_COL", "MAIN_PROP_CAMERA_B_COL"}};
    constexpr DWORD searchLines = 0x200;
    constexpr std::size_t cameras = 20;
    // The search runs only once for the page. An empty result is kept too, so a host without these
    // controls isn't searched each time.
    if (!mainPage_) mainPage_ = FindHostControls(GetParent(Window()), table, scanner_.log, searchLines);
    if (mainPage_->empty()) return;
    for (std::size_t side = 0; side < options.sides.size(); ++side) {
        // The front has places 20 to 22, the back 23 to 25.
        const HWND* const radios = &(*mainPage_)[cameras + 3 * side];
        const HWND blackAndWhite = radios[0], grey = radios[1], colour = radios[2];
        const bool isGrey = options.sides[side].cameraMode == GreyCamera;
        EnableWindow(colour, !isGrey);
        // Only a grey camera forces a change of the choice. Colour is unchecked, and unless grey
        // is already chosen, black and white takes its place, so the group isn't left without a
        // choice.
        if (!isGrey) continue;
        SendMessage(colour, BM_SETCHECK, BST_UNCHECKED, 0);
        if (SendMessage(grey, BM_GETCHECK, 0, 0) != BST_CHECKED)
            SendMessage(blackAndWhite, BM_SETCHECK, BST_CHECKED, 0);
    }
}

// --- What the user does ---

// The cameras change at once, since it depends on them which images the scanner can make.
void ImagePage::OnClick(int control) {
    if (control == IMAGE_VIEW) {
        view_ = GetLine(IMAGE_VIEW);
        // Another view shows the same values differently, so the page isn't marked as changed.
        Refresh();
    }
    if (control != IMAGE_DEFAULT) return;
    // The usual values replace the whole record, the gamma configuration included. Only the
    // configuration's path is to survive, so it is saved first and put back.
    const std::string path = options.gamma.path;
    options = scanner_.usual;
    options.gamma.path = path;
    options.gamma.modified = true;
    // Must come before the page is shown again, because the driver may alter the camera modes and
    // `images`, and the tree should have the result.
    options.SendCameras(scanner_.driver, scanner_.log);
    OnShown();
    MarkChanged();
}

bool ImagePage::OnMessage(UINT message, WPARAM, LPARAM lParam, LRESULT& answer) {
    if (message != WM_NOTIFY) return false;
    const auto& event = *reinterpret_cast<const NMHDR*>(lParam);
    if (event.idFrom != IMAGE_TREE || (event.code != NM_DBLCLK && event.code != NM_RETURN)) return false;
    const ShownLine* selected = Selected();
    // Leaving the message alone lets the tree open or close these lines as usual.
    if (!selected || selected->line->form == L::Side || selected->line->form == L::Heading) return false;
    if (event.code == NM_DBLCLK && !IsPointedAt(*selected)) return false;  // but at the room below the lines
    // A copy, since Edit may rebuild `lines_`, and `selected` points into them.
    Edit(ShownLine(*selected));
    answer = TRUE;  // it doesn't open and close
    return true;
}

void ImagePage::Edit(const ShownLine& shown) {
    const ImageLine& line = *shown.line;
    const auto tellChange = [this] {
        MarkChanged();
        Follow();
    };
    switch (line.form) {
        // The functions and the gamma editor leave here at once. They report changes through a
        // callback, the one from the constructor or `tellChange`, so nothing is marked merely
        // because they were opened.
        case L::Function: preview_.Open(GetParent(Window()), line.function); return;
        case L::ColourGamma:
        case L::GreyGamma:
            // True where one line stands for both sides or there is only one side.
            options.gamma.syncSides = !hasBack_ || views_[static_cast<std::size_t>(view_)] == BothSides;
            return EditGamma(Window(), options,
                             line.form == L::GreyGamma ? GammaImages::Grey : GammaImages::Colour, tellChange);
        case L::Filter:
            if (!ChooseFilter(shown)) return;
            break;
        case L::Ratio:
            if (!SetRatios(shown)) return;
            break;
        default: {
            const std::optional<LONG> chosen = AskForNumber(shown);
            const auto hasIt = [&](std::size_t side) { return NumberIn(options, line, side) == *chosen; };
            // An unchanged number marks nothing as changed. When one line stands for both sides,
            // the back may differ from the front that is shown; choosing the shown value again
            // then still brings the back into line. `hasIt` reads `*chosen` only after the test
            // for an empty answer.
            if (!chosen || std::ranges::all_of(SidesOf(shown.side), hasIt)) return;
            if (line.form == L::Camera) {
                SetCameras(shown.side, *chosen);
            } else {
                SetAll(line, shown.side, *chosen);
            }
        }
    }
    tellChange();
    if (line.form != L::Choice || line.depth != 1) return;
    // `tellChange` may have built the tree again, and the item in `shown` is then out of date. So
    // the line is looked up by its table row and side before it is opened or closed to match its
    // switch.
    const auto now = std::ranges::find_if(
        lines_, [&](const ShownLine& each) { return each.line == &line && each.side == shown.side; });
    if (now != lines_.end())
        SendMessage(Item(IMAGE_TREE), TVM_EXPAND, IsOn(*now) ? TVE_EXPAND : TVE_COLLAPSE, now->item);
}

PopupPlace ImagePage::PlaceOf(const ShownLine& shown) const {
    const HWND tree = Item(IMAGE_TREE);
    PopupPlace place{tree, {}};
    // TVM_GETITEMRECT expects the item's handle at the start of the very rectangle that it fills.
    // On 64 bits the handle covers both `left` and `top`, so it is copied as bytes.
    std::copy_n(reinterpret_cast<const char*>(&shown.item), sizeof(shown.item),
                reinterpret_cast<char*>(&place.line));
    // TRUE asks for the rectangle of the text alone, not of the whole row.
    SendMessage(tree, TVM_GETITEMRECT, TRUE, reinterpret_cast<LPARAM>(&place.line));
    // From the tree to the screen; the rectangle is passed as two points.
    MapWindowPoints(tree, 0, reinterpret_cast<POINT*>(&place.line), 2);
    return place;
}

// Tells which sides a change on a line concerns. A scanner without a back side has the view
// BothSides too, so its second record is then changed along with the first.
std::vector<std::size_t> ImagePage::SidesOf(std::size_t side) const {
    return views_[static_cast<std::size_t>(view_)] == BothSides ? std::vector<std::size_t>{0, 1}
                                                                : std::vector<std::size_t>{side};
}

void ImagePage::SetAll(const ImageLine& line, std::size_t side, LONG number) {
    for (const std::size_t each : SidesOf(side)) {
        if (line.form == L::Images) {
            // `options.images` has the bits of both sides in one number, so the line's front bits
            // are moved to the side in question and the others left alone.
            const DWORD images = OfSide(line.images, each);
            options.images = (options.images & ~images) | (number ? images : 0);
        } else {
            // Any form but Images needs a `field` here, and a numeric one, as SetNumber passes
            // over texts.
            SetNumber(FindValue(options.sides[each], *line.field), number);
        }
    }
}

void ImagePage::SetCameras(std::size_t side, LONG camera) {
    for (const std::size_t each : SidesOf(side))
        options.SetCamera(scanner_.driver, each, camera, scanner_.log);
    // Colour may have become possible or impossible with the new camera, so the main page is told
    // now and not only when this page is next shown.
    TellMainPage();
}

// An empty answer means that nothing was chosen; Edit then leaves all as it is.
std::optional<LONG> ImagePage::AskForNumber(const ShownLine& shown) {
    const ImageLine& line = *shown.line;
    const PopupPlace place = PlaceOf(shown);
    const LONG now = NumberIn(options, line, shown.side),
               smallest = NumberIn(scanner_.smallest, line, shown.side),
               largest = NumberIn(scanner_.largest, line, shown.side);
    switch (line.form) {
        case L::Choice:
        case L::Camera:
        case L::Images: {
            std::vector<std::string> choices;
            for (const UINT choice : line.choices) choices.push_back(Text(choice));
            // The index of the chosen line is the value itself, so `line.choices` must list its
            // texts for 0, 1, 2 and so on.
            return ChooseLine(place, choices, now);
        }
        case L::Percent: {
            const auto percent =
                ChooseBySlider(place, PercentOf(smallest), PercentOf(largest), PercentOf(now));
            if (!percent) return {};
            // Going to a percentage and back needn't give the same number. If the percentage is
            // unchanged, the exact number is returned, so that Edit sees no change.
            return *percent == PercentOf(now) ? now : ByteOf(*percent);
        }
        case L::Slider:
        case L::PercentSlider: return ChooseBySlider(place, smallest, largest, now);
        case L::Colour: return ChooseColourBeside(place, now);
        case L::Grey: return ChooseGrey(Window(), now);
        default: return ChooseNumber(place, smallest, largest, now);
    }
}

bool ImagePage::ChooseFilter(const ShownLine& shown) {
    const auto file = std::get<std::string SideOptions::*>(*shown.line->field);
    // The line doesn't name its kind of filter, but the field that holds the file's name tells it.
    const FilterKind kind = file == FilterFile(ColourFilter) ? ColourFilter : GreyFilter;
    std::vector<std::string> names = ListFilters(scanner_.filterFolder, kind);
    // Having no filter takes place 0 and the files begin at 1, so a chosen 0 becomes the empty
    // name below.
    names.insert(names.begin(), Text(TEXT_NO_FILTER));
    const auto place = std::ranges::find(names, options.sides[shown.side].*file);
    // A filter that is no longer in the folder isn't found; the list then starts at the line for
    // no filter.
    const LONG line = place == names.end() ? 0 : static_cast<LONG>(place - names.begin());
    const auto chosen = ChooseLine(PlaceOf(shown), names, line);
    if (!chosen || *chosen < 0) return false;
    // The answer of UseFilter can be ignored: if the file has gone since it was listed, the side
    // gets the usual filter.
    for (const std::size_t each : SidesOf(shown.side))
        UseFilter(scanner_.filterFolder, *chosen ? names[static_cast<std::size_t>(*chosen)] : "", kind,
                  options.sides[each], scanner_.usual.sides[each]);
    return true;
}

bool ImagePage::SetRatios(const ShownLine& shown) {
    // Where one line stands for both sides, the dialog starts from the front's ratios.
    const DeskewOptions& deskew = options.sides[shown.side].deskew;
    const auto chosen = ChooseRatios(Window(), {deskew.maxRatio, deskew.minRatio});
    if (!chosen) return false;
    // One line stands for two fields, which is why ratios don't go through AskForNumber and
    // SetAll. Both are set together on each side concerned.
    for (const std::size_t each : SidesOf(shown.side)) {
        options.sides[each].deskew.maxRatio = static_cast<WORD>(chosen->largest);
        options.sides[each].deskew.minRatio = static_cast<WORD>(chosen->smallest);
    }
    return true;
}
