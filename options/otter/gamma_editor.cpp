/*
 * Runs the dialog that changes gamma tables. GammaEditor works on its own copy, gamma_; the pages
 * for the sides and the description hold references into it and report changes through callbacks
 * that enable "Apply". OnApply names the tables and passes the copy to the callback of EditGamma,
 * which puts it into the options; until then they keep their old tables. Beside it, given_ holds
 * the state that tables are compared with, and it has to follow each apply and import, or tables
 * would lose or keep the wrong names.
 */
#include "options/otter/gamma_editor.h"

#include <algorithm>

#include "options/otter/curves.h"
#include "options/otter/gamma_description.h"
#include "options/otter/resource.h"
#include "options/shared/ask_for_file.h"
#include "options/shared/languages.h"
#include "options/shared/library_files.h"
#include "platform/system/paths.h"
#include "platform/window/input.h"

// --- One side ---

GammaSidePage::GammaSidePage(GammaConfiguration::Side& side, const std::string& caption, GammaImages images,
                             std::function<void()> changed)
    : OptionDialog(PAGE_GAMMA_SIDE),
      side_(side),
      images_(images),
      changed_(std::move(changed)),
      sliders_(side, images,
               {{{LABEL_RED, RED_BAR, RED},
                 {LABEL_GREEN, GREEN_BAR, GREEN},
                 {LABEL_BLUE, BLUE_BAR, BLUE},
                 {LABEL_BLACK_LEVEL, BLACK_LEVEL_BAR, BLACK_LEVEL}}}) {
    title = caption;
    Bind({{SPLIT_COLOURS, &side_.splitColours}, {GAMMA_MODE, &mode_}});
    Load();
}

void GammaSidePage::Load() {
    // Leaves mode_ at its initial Function, whatever the source type says.
    if (images_ == GammaImages::Grey) return;  // always a function
    switch (side_.sourceType) {
        case LinearTable: mode_ = Linear; break;
        case InvertedTable: mode_ = Inverted; break;
        case FunctionTable: mode_ = Function; break;
        // Tables from a file and zero tables have no mode of their own and show as user-defined.
        // The source type itself stays until the user changes something and Compute runs.
        default: mode_ = UserDefined;
    }
}

void GammaSidePage::OnOpen() {
    sliders_.Attach(Window());
    // The order has to be that of Mode, as it is in the array of Compute: the choice's position is
    // the mode.
    SetChoices(GAMMA_MODE, {NameOfType(LinearTable), NameOfType(InvertedTable), NameOfType(FunctionTable),
                            NameOfType(UserTable)});
    Enable(GAMMA_MODE, images_ == GammaImages::Colour);
    Reveal(SPLIT_COLOURS, images_ == GammaImages::Colour);
}

void GammaSidePage::OnShown() {
    sliders_.Show();
    Refresh();
}

void GammaSidePage::Refresh() {
    sliders_.Arrange(mode_ == Function);
    Enable(GAMMA_RESET, mode_ == Function);
    for (const int control : {GAMMA_CURVES, GAMMA_SHADES_AFTER})
        InvalidateRect(Item(control), nullptr, FALSE);
}

void GammaSidePage::Compute() {
    // Indexed by mode_, so a new mode needs its entry here at the same place.
    constexpr GammaTableType types[] = {LinearTable, InvertedTable, FunctionTable, UserTable};
    side_.sourceType = types[mode_];
    if (mode_ == Function) return sliders_.Compute();
    // The table for grey, All, is left alone. With UserDefined neither condition holds, so the
    // entries stay as they are and only the source type changes.
    for (const int colour : {GammaConfiguration::Red, GammaConfiguration::Green, GammaConfiguration::Blue}) {
        GammaTable& table = side_.tables[static_cast<std::size_t>(colour)];
        if (mode_ == Linear) table.SetLinear();
        if (mode_ == Inverted) table.SetInverted();
    }
}

void GammaSidePage::OnChange(int) {
    Compute();
    Refresh();
    changed_();
}

void GammaSidePage::OnClick(int control) {
    if (control != GAMMA_RESET) return;
    // Reset computes the tables itself, so Compute isn't needed here; the source type is already
    // that of a function, as the button is enabled in that mode alone.
    sliders_.Reset();
    Refresh();
    changed_();
}

bool GammaSidePage::OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT&) {
    if (message == WM_DRAWITEM) return Draw(static_cast<int>(wParam), lParam), true;
    // When this returns true the sliders have already computed the tables, and only the display
    // and the owner are left to be told.
    if (!sliders_.Receive(message, wParam, lParam)) return false;
    Refresh();
    changed_();
    return true;
}

void GammaSidePage::Draw(int control, LPARAM drawItem) const {
    switch (control) {
        case GAMMA_CURVES: DrawCurves(drawItem, side_, images_); break;
        case GAMMA_LEVELS_BELOW: DrawLevels(drawItem, false); break;
        case GAMMA_LEVELS_BESIDE: DrawLevels(drawItem, true); break;
        // Without a side the shades are drawn as they are before any table; this also takes
        // controls that no case names.
        default: DrawShades(drawItem, control == GAMMA_SHADES_AFTER ? &side_ : nullptr, images_);
    }
}

// --- Its description: lines end with "|" ---

GammaDescriptionPage::GammaDescriptionPage(GammaConfiguration& gamma, std::function<void()> changed)
    : OptionDialog(PAGE_GAMMA_DESCRIPTION), gamma_(gamma), changed_(std::move(changed)) {
    Bind({{GAMMA_DESCRIPTION, &text_}});
    Load();
}

void GammaDescriptionPage::Load() {
    text_.clear();
    // A "|" becomes the line end that a Windows edit field needs; OnChange turns it back.
    for (const char letter : gamma_.description) text_ += letter == '|' ? "\r\n" : std::string(1, letter);
}

void GammaDescriptionPage::OnOpen() {
    LimitText(GAMMA_DESCRIPTION, 250);
}

void GammaDescriptionPage::OnChange(int) {
    gamma_.description = text_;
    // The "\r" has to go before "\n" is replaced: "a\r\nb" becomes "a\nb" and then "a|b".
    std::erase(gamma_.description, '\r');
    std::ranges::replace(gamma_.description, '\n', '|');
    changed_();
}

// --- All of it ---

void EditGamma(HWND owner, ImageOptions& options, GammaImages images, const std::function<void()>& changed) {
    // Runs for OK and for "Apply", perhaps several times while the dialog is open. The options
    // have to hold the new tables before TakeGammaTables and `changed` look at them.
    GammaEditor editor(options.gamma, images, [&](const GammaConfiguration& gamma) {
        options.gamma = gamma;
        options.TakeGammaTables();
        changed();
    });
    editor.Run(owner);
}

// The pages keep references to gamma_ and its sides, so they are given the member and not the
// parameter, and gamma_ has to be declared before them. Later changes assign to gamma_ as a whole,
// which keeps these references valid.
GammaEditor::GammaEditor(const GammaConfiguration& gamma, GammaImages images, Applied applied)
    : OptionDialog(DIALOG_GAMMA_EDITOR),
      gamma_(gamma),
      given_(gamma),
      images_(images),
      applied_(std::move(applied)),
      front_(gamma_.sides[0], Text(gamma.syncSides ? TEXT_GAMMA : TEXT_FRONT), images,
             [this] { SetChanged(true); }),
      back_(gamma_.sides[1], Text(TEXT_BACK), images, [this] { SetChanged(true); }),
      description_(gamma_, [this] { SetChanged(true); }) {}

void GammaEditor::OnOpen() {
    std::vector<OptionDialog*> pages = {&front_, &back_, &description_};
    // With both sides in step the front's page stands for both, and CopyFrontToBack carries its
    // tables over on apply.
    if (gamma_.syncSides) std::erase(pages, &back_);
    OpenSheet(Window(), GAMMA_SHEET, pages);
    Reveal(IDHELP, HasHelp());
    SetChanged(false);
}

void GammaEditor::SetChanged(bool isChanged) {
    // The focus has to leave the button before it's disabled, or the keyboard would be stuck on a
    // disabled control.
    if (!isChanged && GetFocus() == Item(GAMMA_APPLY)) SetFocus(Item(IDOK));
    isChanged_ = isChanged;
    Enable(GAMMA_APPLY, isChanged);
}

// The tables that it is about.
void GammaEditor::CopyFrontToBack() {
    const GammaConfiguration::Side& front = gamma_.sides[0];
    GammaConfiguration::Side& back = gamma_.sides[1];
    // Kept aside because the assignment of the whole side below overwrites it. Editing colours
    // mustn't change the back's table for grey.
    GammaTable greys = back.tables[GammaConfiguration::All];
    if (images_ == GammaImages::Grey) {
        back.tables[GammaConfiguration::All] = front.tables[GammaConfiguration::All];
    } else {
        back = front;
        back.tables[GammaConfiguration::All] = std::move(greys);
    }
}

// As they are now. Those that nobody has changed keep their names.
void GammaEditor::NameTables(GammaConfiguration& gamma) const {
    for (std::size_t side = 0; side < gamma.sides.size(); ++side)
        for (std::size_t colour = 0; colour < GammaConfiguration::colours; ++colour) {
            GammaTable& table = gamma.sides[side].tables[colour];
            const GammaTable& given = given_.sides[side].tables[colour];
            // An empty name makes DescribeTables below write a new one. The entries decide, not
            // the type or gamma: a table moved away and back to the same 256 levels gets its given
            // name again.
            table.name = table.entries == given.entries ? given.name : "";
        }
    DescribeTables(gamma);
}

bool GammaEditor::OnApply() {
    if (!isChanged_) return true;
    // The back is copied before the naming, so that its names fit the tables it ends up with.
    if (gamma_.syncSides) CopyFrontToBack();
    NameTables(gamma_);
    // Taken after the naming, so that the next apply compares with these tables and finds these
    // names.
    given_ = gamma_;
    gamma_.modified = true;
    applied_(gamma_);
    SetChanged(false);
    return true;
}

void GammaEditor::OnClick(int control) {
    switch (control) {
        case GAMMA_APPLY: OnApply(); break;
        case GAMMA_IMPORT: Import(); break;
        case GAMMA_EXPORT: Export(); break;
        case IDHELP: ShowHelp(); break;
        default: break;
    }
}

// --- Files ---

namespace {

// The last filters of both are for a format that nobody reads or writes yet.
std::optional<FileAnswer> AskForTables(HWND owner, const std::string& first, bool saves, std::size_t known) {
    const auto answer = AskForFile(owner, {.first = first,
                                           .filters = Text(saves ? TEXT_EXPORT_FILTERS : TEXT_IMPORT_FILTERS),
                                           .extension = "GTC",
                                           .saves = saves});
    // Passes on a cancelled dialog as an empty answer, too. Filters count from 0, so `known` is
    // the number of those that can be handled: 1 for import, 12 for export.
    if (!answer || answer->filter < known) return answer;
    MessageBox(owner, Text(TEXT_UNKNOWN_FORMAT).c_str(), Text(TEXT_NO_STORING).c_str(), MB_OK);
    return {};
}

std::string NameOf(const std::string& path) {
    return WithExtension(path.substr(FolderOf(path).size()), "");
}

void TellFault(HWND owner, UINT text, const std::string& path) {
    MessageBox(owner, Text(text, {ShownPath(path)}).c_str(), LibraryName().c_str(), MB_OK | MB_ICONERROR);
}

}  // namespace

// A file with some of the tables leaves the others as they are.
void GammaEditor::Import() {
    const auto chosen = AskForTables(Window(), gamma_.path, false, 1);
    if (!chosen) return;
    // Loaded into a separate object, so a file that can't be read leaves the editor as it was.
    GammaConfiguration read;
    read.path = chosen->path;
    if (!read.Load()) return TellFault(Window(), TEXT_NOT_READ, chosen->path);
    // Bits 0 to 3 are the front's tables and bits 4 to 7 the back's, each in the order of Colour.
    constexpr BYTE frontAlone = 0x0F;
    // For example 0xE0 has no front bits: the back's tables move to the front and the mask becomes
    // 0x0E.
    if (gamma_.syncSides && !(read.mask & frontAlone)) {  // the back's alone are for both sides, too
        read.sides[0] = read.sides[1];
        read.mask = static_cast<BYTE>(read.mask >> GammaConfiguration::colours);
    }
    for (std::size_t side = 0; side < read.sides.size(); ++side) {
        constexpr int tables = GammaConfiguration::colours, coloursAlone = 0xE;
        for (GammaTable& table : read.sides[side].tables) {
            table.type = FileTable;
            table.fileName = NameOf(chosen->path);
        }
        // The shift binds tighter than the "&". For mask 0x22 both sides give 2, red; for 0x01
        // both give 0, since a table for grey alone doesn't change where the colours come from.
        if (read.mask >> static_cast<int>(side) * tables & coloursAlone)
            gamma_.sides[side].sourceType = FileTable;
    }
    GammaConfiguration merged = gamma_.Merge(read);
    // Name, description and splitting are those of a whole set. A file with mask 0x0E read into a
    // set with 0xFF brings its tables, but these stay.
    if (read.mask == gamma_.mask) {
        merged.name = read.name;
        merged.description = read.description;
        for (std::size_t side = 0; side < read.sides.size(); ++side)
            merged.sides[side].splitColours = read.sides[side].splitColours;
    }
    gamma_ = std::move(merged);
    // The imported tables count as given, so they keep the names from the file as long as nobody
    // changes them.
    given_ = given_.Merge(read);
    // The pages still hold the values from before the import; Load takes the new ones before they
    // are shown.
    front_.Load(), back_.Load(), description_.Load();
    front_.Show(), back_.Show(), description_.Show();
    SetChanged(true);
}

void GammaEditor::Export() {
    // One mask for each export filter, in the order of the filters. A table's bit is 4 times the
    // side plus the colour, so 0x0E is the front's three colours and 0x22 is red on both sides.
    constexpr BYTE masks[] = {0xFF, 0x0E, 0xE0, 0x22, 0x44, 0x88, 0x02, 0x04, 0x08, 0x20, 0x40, 0x80};
    const auto chosen = AskForTables(Window(), gamma_.path, true, std::size(masks));
    if (!chosen) return;
    // A copy, so that neither the path, the name nor the mask of the file gets into the set being
    // edited.
    GammaConfiguration written = gamma_;
    if (written.syncSides) written.sides[1] = written.sides[0];
    NameTables(written);
    written.path = chosen->path;
    written.name = NameOf(chosen->path);
    written.mask = masks[chosen->filter];
    // Save refuses a set that isn't marked as modified, even for a new path.
    written.modified = true;
    if (!written.Save()) TellFault(Window(), TEXT_NOT_WRITTEN, chosen->path);
}
