#include "options/otter/gamma_editor.h"

#include <algorithm>
#include <cmath>

#include "options/otter/curves.h"
#include "options/otter/resource.h"
#include "options/shared/ask_for_file.h"
#include "options/shared/languages.h"
#include "options/shared/library_files.h"

// --- One side ---

GammaSidePage::GammaSidePage(GammaConfiguration::Side& side, const std::string& caption)
    : OptionDialog(PAGE_GAMMA_SIDE),
      side_(side),
      rows_{{{LABEL_RED, RED_BAR, RED},
             {LABEL_GREEN, GREEN_BAR, GREEN},
             {LABEL_BLUE, BLUE_BAR, BLUE},
             {LABEL_BLACK_LEVEL, BLACK_LEVEL_BAR, BLACK_LEVEL}}} {
    title = caption;
    Bind({{SPLIT_COLOURS, &side_.splitColours}, {GAMMA_MODE, &mode_}});
    Load();
}

void GammaSidePage::Load() {
    switch (side_.sourceType) {
        case LinearTable: mode_ = Linear; break;
        case InvertedTable: mode_ = Inverted; break;
        case FunctionTable: mode_ = Function; break;
        default: mode_ = UserDefined;
    }
    for (std::size_t i = 0; i < 3; ++i)
        rows_[i].value =
            static_cast<LONG>(std::lround(side_.tables[GammaConfiguration::Red + i].gamma * 100));
    rows_[3].value = static_cast<LONG>(side_.tables[GammaConfiguration::Red].blackLevel);
}

void GammaSidePage::OnOpen() {
    const char sign = Text(TEXT_DECIMAL_SIGN)[0];
    const NumberBox::Range gamma{.smallest = 1, .largest = 999, .isHundredths = true, .decimalSign = sign};
    const NumberBox::Range blackLevel{.smallest = 0, .largest = 100, .pages = 8};
    for (Row& row : rows_)
        row.box.Attach(Window(), row.bar, row.field, row.field == BLACK_LEVEL ? blackLevel : gamma);
    SetChoices(GAMMA_MODE,
               {Text(TEXT_LINEAR), Text(TEXT_INVERTED), Text(TEXT_FUNCTION), Text(TEXT_USER_DEFINED)});
}

void GammaSidePage::OnShown() {
    for (Row& row : rows_) row.box.Set(row.value);
    Refresh();
}

void GammaSidePage::Refresh() {
    const bool isFunction = mode_ == Function, isSplit = side_.splitColours && isFunction;
    for (const Row& row : rows_) {
        const bool isThere = isSplit || (row.field != GREEN && row.field != BLUE);
        for (const int control : {row.label, row.bar, row.field}) Reveal(control, isThere);
        for (const int control : {row.bar, row.field}) Enable(control, isFunction);
    }
    SetText(LABEL_RED, Text(isSplit ? TEXT_RED : TEXT_ALL));
    Enable(GAMMA_RESET, isFunction);
    InvalidateRect(Item(GAMMA_CURVES), nullptr, FALSE);
}

// Without a split, all colours and grey have the same table.
void GammaSidePage::Compute() {
    constexpr LONG types[] = {LinearTable, InvertedTable, FunctionTable, UserTable}, stretched = 4;
    side_.sourceType = types[mode_];
    for (std::size_t i = 0; i < side_.tables.size(); ++i) {
        GammaTable& table = side_.tables[i];
        const Row& row = rows_[side_.splitColours && i ? i - 1 : 0];
        if (mode_ == Linear) table.SetLinear();
        if (mode_ == Inverted) table.SetInverted();
        if (mode_ == Function) table.ComputeFunction(row.value / 100.0, rows_[3].value, stretched);
    }
}

void GammaSidePage::OnChange(int) {
    Compute();
    Refresh();
}

void GammaSidePage::OnClick(int control) {
    if (control != GAMMA_RESET) return;
    for (Row& row : rows_) row.value = row.field == BLACK_LEVEL ? 0 : 100;
    Compute();
    OnShown();
}

bool GammaSidePage::OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT&) {
    if (message == WM_DRAWITEM) return DrawCurves(lParam, side_), true;
    for (Row& row : rows_) {
        if (!row.box.Receive(message, wParam, lParam)) continue;
        row.value = row.box.Get();
        Compute();
        Refresh();
        return true;
    }
    return false;
}

// --- Its description: lines end with "|" ---

GammaDescriptionPage::GammaDescriptionPage(GammaConfiguration& gamma)
    : OptionDialog(PAGE_GAMMA_DESCRIPTION), gamma_(gamma) {
    Bind({{GAMMA_DESCRIPTION, &text_}});
    Load();
}

void GammaDescriptionPage::Load() {
    text_.clear();
    for (const char letter : gamma_.description) text_ += letter == '|' ? "\r\n" : std::string(1, letter);
}

void GammaDescriptionPage::OnOpen() {
    LimitText(GAMMA_DESCRIPTION, 250);
}

void GammaDescriptionPage::OnChange(int) {
    gamma_.description = text_;
    std::erase(gamma_.description, '\r');
    std::ranges::replace(gamma_.description, '\n', '|');
}

// --- All of it ---

GammaEditor::GammaEditor(const GammaConfiguration& before)
    : OptionDialog(DIALOG_GAMMA_EDITOR),
      gamma(before),
      front_(gamma.sides[0], Text(gamma.syncSides ? TEXT_GAMMA : TEXT_FRONT)),
      back_(gamma.sides[1], Text(TEXT_BACK)),
      description_(gamma) {}

void GammaEditor::OnOpen() {
    std::vector<OptionDialog*> pages = {&front_, &back_, &description_};
    if (gamma.syncSides) std::erase(pages, &back_);
    OpenSheet(Window(), GAMMA_SHEET, pages);
}

bool GammaEditor::OnApply() {
    if (gamma.syncSides) gamma.sides[1] = gamma.sides[0];
    return true;
}

void GammaEditor::OnClick(int control) {
    if (control == GAMMA_IMPORT) Import();
    if (control == GAMMA_EXPORT) Export();
}

namespace {

std::optional<FileAnswer> AskForTables(HWND owner, const std::string& first, bool saves) {
    return AskForFile(owner, {.first = first,
                              .filters = Text(saves ? TEXT_EXPORT_FILTERS : TEXT_IMPORT_FILTERS),
                              .extension = "GTC",
                              .saves = saves});
}

std::string NameOf(const std::string& path) {
    return WithExtension(path.substr(FolderOf(path).size()), "");
}

}  // namespace

void GammaEditor::Import() {
    const auto chosen = AskForTables(Window(), gamma.path, false);
    if (!chosen) return;
    GammaConfiguration read = gamma;  // tables that the file doesn't have stay
    read.path = chosen->path;
    if (!read.Load()) {
        MessageBox(Window(), Text(TEXT_NOT_READ, {chosen->path}).c_str(), LibraryName().c_str(),
                   MB_OK | MB_ICONERROR);
        return;
    }
    read.path = gamma.path;
    read.mask = 0xFF;
    read.syncSides = gamma.syncSides;
    for (GammaConfiguration::Side& side : read.sides) {
        side.sourceType = FileTable;
        for (GammaTable& table : side.tables) table.type = FileTable;
    }
    gamma = std::move(read);
    front_.Load(), back_.Load(), description_.Load();
    front_.Show(), back_.Show(), description_.Show();
}

void GammaEditor::Export() {
    constexpr BYTE masks[] = {0xFF, 0x0E, 0xE0, 0x22, 0x44, 0x88, 0x02, 0x04, 0x08, 0x20, 0x40, 0x80};
    const auto chosen = AskForTables(Window(), gamma.path, true);
    if (!chosen) return;
    GammaConfiguration written = gamma;
    if (written.syncSides) written.sides[1] = written.sides[0];
    written.path = chosen->path;
    written.name = NameOf(chosen->path);
    written.mask = masks[std::min(chosen->filter, std::size(masks) - 1)];
    if (!written.Save())
        MessageBox(Window(), Text(TEXT_NOT_WRITTEN, {chosen->path}).c_str(), LibraryName().c_str(),
                   MB_OK | MB_ICONERROR);
}
