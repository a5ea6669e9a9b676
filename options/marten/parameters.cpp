/*
 * Runs the dialog for the index parameters of a library on copies of its blocks. The pages and the
 * dialog's own fields change parameters_, and each change ends in Refresh, which enables Apply and
 * draws the preview and the room left. Whatever needs the block form, such as applying, saving or
 * editing rules, first writes parameters_ into block_. Whatever replaces block_ reads it back into
 * parameters_ and shows the pages again. The library's own blocks are written in OnApply alone.
 */
#include "options/marten/parameters.h"

#include <algorithm>

#include "options/marten/pages.h"
#include "options/marten/resource.h"
#include "options/marten/rules.h"
#include "options/shared/ask_for_file.h"
#include "options/shared/languages.h"
#include "platform/controls/controls.h"
#include "platform/drawing/gdi.h"
#include "platform/system/memory.h"
#include "platform/system/paths.h"
#include "platform/system/western_text.h"
#include "platform/window/input.h"

namespace {

constexpr char fileSection[] = "INDEX_FIXED_DATA";

class ParameterDialog final : public OptionDialog {
  public:
    explicit ParameterDialog(IndexLibrary& library);

  private:
    void OnOpen() override;
    void OnShown() override;
    void OnChange(int control) override;
    void OnClick(int button) override;
    bool OnApply() override;

    void ShowPages();
    void Refresh();
    void ShowPreview();
    void ShowRoom(const std::string& preview);
    std::string ChooseFile(bool saves);
    void SaveFile();
    void LoadFile();
    void Complain(UINT text, const std::string& path);
    void EditRules();

    IndexLibrary& library_;
    IndexControlBlock control_;
    // Lags behind parameters_ while the user edits; WriteParameters must bring it up to date
    // before it is copied, compared or saved.
    IndexParameterBlock block_;
    IndexParameters parameters_;
    bool isFixedTextLocal_;
    std::string file_;

    // Declared before the pages because members are initialized in this order and each page copies
    // it. For the same reason parameters_ comes before both.
    const std::function<void()> refresh_ = [this] { Refresh(); };
    PatchPage patchPage_{parameters_, refresh_};
    CounterPage counterPage_{parameters_, refresh_};
    PrintFlagPage flagPage_{parameters_, refresh_};
    PrintCounterPage printPage_{parameters_, refresh_};
};

ParameterDialog::ParameterDialog(IndexLibrary& library)
    : OptionDialog(DIALOG_PARAMETERS),
      library_(library),
      control_(*library.Blocks().control),
      block_(*library.Blocks().parameters),
      parameters_(ReadParameters(block_)),
      isFixedTextLocal_(library.IsFixedTextLocal()),
      file_(library.DefaultFile()) {
    Bind({{FIXED_TEXT, &parameters_.fixedText}, {FIXED_TEXT_LOCAL, &isFixedTextLocal_}});
    // The printing page offers counter A only two choices, so any other printing format is turned
    // into ZeroPadded before the preview can use it. The change reaches block_ with the next
    // WriteParameters.
    if (LONG& format = parameters_.counters[0].format; format != NotPrinted)
        format = ZeroPadded;  // it has no other
    helpContext = 0;
}

void ParameterDialog::OnOpen() {
    // Modes count from 0 inside and from 1 on the screen, so mode 0 is shown as 1.
    SetWindowText(Window(), Text(TEXT_PARAMETERS_CAPTION, {library_.Mode() + 1}).c_str());
    OpenSheet(Window(), SHEET_PLACE, {&patchPage_, &counterPage_, &flagPage_, &printPage_});
    LimitText(FIXED_TEXT, 15);
    Reveal(BUTTON_HELP, HasHelp());
    const std::pair<int, const char*> icons[] = {
        {ICON_GOOD, IDI_INFORMATION}, {ICON_DOUBTFUL, IDI_WARNING}, {ICON_BAD, IDI_ERROR}};
    for (const auto& [control, icon] : icons)
        SendMessage(Item(control), STM_SETICON, static_cast<WPARAM>(LoadIcon(0, icon)), 0);
}

// Calls ShowPreview and not Refresh, because showing the values is no change and must leave Apply
// disabled.
void ParameterDialog::OnShown() {
    ShowPreview();
    Enable(BUTTON_APPLY, false);
}

void ParameterDialog::OnChange(int control) {
    if (control == FIXED_TEXT) KeepPrintable(FIXED_TEXT);
    Refresh();
}

void ParameterDialog::Refresh() {
    Enable(BUTTON_APPLY, true);
    ShowPreview();
}

// For values that were replaced as a whole. The controls are filled first, and Refresh then
// enables Apply, since the copies may now differ from the library.
void ParameterDialog::ShowPages() {
    Show();
    for (OptionDialog* page :
         std::initializer_list<OptionDialog*>{&patchPage_, &counterPage_, &flagPage_, &printPage_})
        page->Show();
    Refresh();
}

// --- How much room the endorser has ---

void ParameterDialog::ShowPreview() {
    const std::string preview = PrintIndex(parameters_, std::nullopt);
    std::string shown;
    // Makes blanks visible. Other bytes pass unchanged and in order, so letters of several bytes
    // stay whole. ShowRoom gets the text without these marks.
    for (const char letter : preview)
        shown += letter == ' ' ? "·" : letter == '\t' ? "»" : std::string(1, letter);
    SetText(PREVIEW, shown);
    ShowRoom(preview);
}

void ParameterDialog::ShowRoom(const std::string& preview) {
    constexpr int roomForNumbers = 15, roomInImage = 10, longestFixedText = 15;
    // Lengths are taken after ToWestern, so a letter that takes several bytes in the text as held
    // is not measured by those bytes.
    const auto count = [](const std::string& text) { return static_cast<int>(ToWestern(text).size()); };
    const IndexParameters::Counter& pages = parameters_.counters[0];
    // Neither the delimiter of the fixed text nor the digits of a counter A with a format above
    // Unformatted use up this room. A preview of 20 letters with a delimiter of 1 and 4 such
    // digits gives 20 - 1 - 4 = 15, which just fits.
    const int numbers = std::max(count(preview) - count(parameters_.fixedDelimiter) -
                                     static_cast<int>(pages.format > Unformatted ? pages.digits : 0),
                                 0);
    const int fixed = count(parameters_.fixedText), printed = static_cast<int>(parameters_.fixedLetters);
    const int onPaper = std::min(printed, longestFixedText);

    const bool isUnsure = HasVariableLength(parameters_);
    const bool isTooLong = numbers > roomForNumbers || fixed > onPaper;
    // Too long outweighs doubtful. A fixed text of 12 letters is doubtful when 15 are printed, as
    // it exceeds the 10 in the image, but bad when only 8 are printed. With none printed, any
    // fixed text is bad.
    const int icon = isTooLong ? ICON_BAD : isUnsure || fixed > roomInImage ? ICON_DOUBTFUL : ICON_GOOD;
    for (const int each : {ICON_GOOD, ICON_DOUBTFUL, ICON_BAD}) Reveal(each, each == icon);

    const std::string left = std::to_string(std::max(roomForNumbers - numbers, 0));
    // With a variable length the rest is unknown and shown as "?", unless the numbers are already
    // too long; then the rest is certain, namely 0.
    SetText(ROOM_FOR_NUMBERS,
            Text(TEXT_ROOM_FOR_NUMBERS, {isUnsure && numbers <= roomForNumbers ? "?" : left}));
    SetText(ROOM_IN_IMAGE, Text(TEXT_ROOM_IN_IMAGE, {std::max(roomInImage - fixed, 0)}));
    SetText(ROOM_ON_PAPER, printed ? Text(TEXT_ROOM_ON_PAPER, {std::max(onPaper - fixed, 0), printed})
                                   : Text(TEXT_NOT_ON_PAPER));
}

// --- Buttons ---

void ParameterDialog::OnClick(int button) {
    switch (button) {
        case BUTTON_APPLY: OnApply(); return;
        case BUTTON_RULES: EditRules(); return;
        case BUTTON_SAVE: SaveFile(); return;
        case BUTTON_LOAD: LoadFile(); return;
        case BUTTON_HELP: ShowHelp(); return;
        default: return;
    }
}

// The order matters: block_ must be current before it is copied, and SaveMode comes after the
// library has all the new values. If only the saving fails, the user is told and the answer is
// still true, because the library already holds the changes.
bool ParameterDialog::OnApply() {
    WriteParameters(block_, parameters_);
    *library_.Blocks().control = control_;
    *library_.Blocks().parameters = block_;
    library_.SetFixedTextLocal(isFixedTextLocal_);
    Enable(BUTTON_APPLY, false);
    if (!library_.SaveMode()) Complain(TEXT_MODE_NOT_SAVED, library_.ModeFile());
    return true;
}

// The rule dialog looks up digits and searched sides in the block, so the edits are written there
// first. The copies for comparison are taken after that, so that only changes made by the rule
// dialog count.
void ParameterDialog::EditRules() {
    WriteParameters(block_, parameters_);
    const IndexControlBlock before = control_;
    const IndexParameterBlock blockBefore = block_;
    RunRuleDialog(Window(), {control_, block_, library_.Mode()});
    if (control_ == before && block_ == blockBefore) return;
    parameters_ = ReadParameters(block_);  // the mode may have been reset
    ShowPages();
}

// Remembers the chosen path, so that the next question starts from it. When the user cancels,
// file_ stays and the answer is empty.
std::string ParameterDialog::ChooseFile(bool saves) {
    const auto chosen = AskForFile(
        Window(), {.first = file_, .filters = Text(TEXT_FILE_KINDS), .extension = "EMD", .saves = saves});
    if (chosen) file_ = chosen->path;
    return chosen ? file_ : "";
}

// Saves the state of the dialog, including edits that have not been applied.
void ParameterDialog::SaveFile() {
    const std::string path = ChooseFile(true);
    if (path.empty()) return;
    WriteParameters(block_, parameters_);
    CProfile file(path, fileSection);
    SaveIndex(file, {&control_, &block_}, isFixedTextLocal_);
    if (!file.Flush()) Complain(TEXT_NOT_SAVED, path);
}

void ParameterDialog::LoadFile() {
    const std::string path = ChooseFile(false);
    if (path.empty()) return;
    // LoadIndex refuses before it changes a block, so there is nothing to restore here. What it
    // does load stays in the copies until it is applied.
    if (!LoadIndex(CProfile(path, fileSection), {&control_, &block_}, isFixedTextLocal_))
        return Complain(TEXT_NO_INDEX_FILE, path);
    parameters_ = ReadParameters(block_);
    ShowPages();
}

void ParameterDialog::Complain(UINT text, const std::string& path) {
    MessageBox(Window(), Text(text, {ShownPath(path)}).c_str(), WindowText(Window()).c_str(),
               MB_OK | MB_ICONEXCLAMATION);
}

}  // namespace

LONG RunParameterDialog(IndexLibrary& library) {
    const auto& [control, parameters] = library.Blocks();
    // Must come before the dialog is made, because its constructor reads through both pointers and
    // OnApply writes through them.
    const bool areThere = control && !IsBadWritePtr(control, sizeof(*control)) && parameters &&
                          !IsBadWritePtr(parameters, sizeof(*parameters));
    if (!areThere) return -1;
    return static_cast<LONG>(ParameterDialog(library).Run(GetForegroundWindow()));
}
