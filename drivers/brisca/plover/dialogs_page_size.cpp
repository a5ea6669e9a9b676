// Page sizes of the user's own: he adds them in PAGESIZEDIALOG and deletes them in the dialog of the scan area.
#include <algorithm>

#include "drivers/brisca/plover/dialogs.h"
#include "kit/settings/standard_settings.h"
#include "kit/settings/values.h"
#include "platform/system/characters.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"

namespace {

// The caption is translated here, but the question must come translated, since it may have a name
// or a code filled in.
int Ask(HWND owner, const char* caption, const std::string& question, UINT buttons) {
    return MessageBox(owner, question.c_str(), Localised(caption).c_str(), buttons | MB_ICONWARNING);
}

std::string Trimmed(const std::string& text) {
    const std::size_t first = text.find_first_not_of(' ');
    // Removes blanks at both ends and leaves those inside. In "  A4 " the first letter is at 2 and
    // the last at 3, so 3 + 1 - 2 = 2 characters are taken. A text of blanks alone becomes empty.
    return first == std::string::npos ? "" : text.substr(first, text.find_last_not_of(' ') + 1 - first);
}

int FindItem(const SDKChoiceBaseC& choice, const std::string& text) {
    // A text that isn't in the list gives the number of items, one past the last, so callers have
    // to limit the result before they use it.
    int item = 0;
    while (item < choice.GetCount() && choice.GetAsciiItem(item) != text) ++item;
    return item;
}

}  // namespace

static LRESULT AddPageSize(SDKDriverBaseC* driver, LPARAM button) {
    SDKTagBaseC& units = driver->GetTagByName("Units");
    const TagLong before = units.GetLong();
    driver->RunInnerDialog(static_cast<HWND>(button), "PAGESIZEDIALOG");
    // Done however the dialog ended, because its result isn't looked at.
    units.SetLong(0, before);  // those chosen there were for the new size
    return 0;
}

// With Shift held, all of them go.
static LRESULT DeletePageSize(SDKDriverBaseC* driver, LPARAM button) {
    constexpr char caption[] = "Confirm Page Size Deletion";
    const HWND owner = GetParent(static_cast<HWND>(button));
    const PageSizeStore sizes = Plover(driver).PageSizes();
    SDKTagBaseC& chosen = driver->GetTagByName("PageSize");
    // GetKeyState sets the highest bit while a key is down, which makes the number negative.
    const bool isReset = GetKeyState(VK_SHIFT) < 0;
    const std::string question =
        isReset ? Localised("Are you sure you want to reset all page sizes?")
                : Localised("Are you sure you want to delete '%s'?", {Trimmed(chosen.GetAscii())});
    if (Ask(owner, caption, question, MB_YESNO) != IDYES) return 0;

    // Has to be looked up before the deletion, as the name is gone from the list afterwards.
    const int place = FindItem(chosen.GetChoice(), chosen.GetAscii());
    const LONG failure = isReset ? sizes.DeleteAll() : sizes.Delete(chosen.GetAscii());
    const char* fault = isReset ? "Could not reset page sizes. (Code %d)"
                                : "Could not delete the specified page size. (Code %d)";
    if (failure) Ask(owner, "", Localised(fault, {failure}), MB_OK);
    // Also after a failure, so that the list shows what is really stored.
    driver->ReloadPageSizes();
    if (isReset) return chosen.ResetAllCells(), 0;
    const SDKChoiceBaseC left = chosen.GetChoice();
    // Chooses the size that moved up into the gap, or the new last one if the last was deleted:
    // place 4 of five leaves four, and min(4, 3) is 3. After a failure the choice stays as it was.
    if (!failure) chosen.SetAscii(left.GetAsciiItem(std::min(place, left.GetCount() - 1)));
    return 0;
}

// ---- The dialog

static LRESULT PageSizeStart(SDKDriverBaseC* driver, LPARAM) {
    driver->GetTagByName("CustomPageSize").SetAscii("");
    const char *across = "ImageWidthInch", *along = "ImageLengthInch";
    // The scan area is measured on the turned picture, the new size on the paper. An area 11 wide
    // and 8.5 long, turned by a quarter, is offered as 8.5 by 11.
    if (IsQuarterTurned(*driver)) std::swap(across, along);
    driver->GetTagByName("CustomPageWidthInch").SetRat(0, driver->GetTagByName(across).GetRat());
    driver->GetTagByName("CustomPageLengthInch").SetRat(0, driver->GetTagByName(along).GetRat());
    return 0;
}

static LRESULT PageSizeExit(SDKDriverBaseC* driver, LPARAM dialog) {
    constexpr char caption[] = "Custom Page Size";
    constexpr std::size_t longestName = 32;  // characters; the field counts bytes
    const HWND owner = static_cast<HWND>(dialog);
    const PageSizeStore sizes = Plover(driver).PageSizes();
    const std::string name = Trimmed(driver->GetTagByName("CustomPageSize").GetAscii());
    // Blanks around the name are gone by now, so a name of blanks alone counts as empty. Names of
    // the model's own sizes are refused outright, while one of the user's own may be overwritten
    // after a question below.
    if (name.empty() || CountCharacters(name) > longestName || name.find('\\') != std::string::npos ||
        sizes.IsOfModel(name))
        return Ask(owner, caption, Localised("Invalid name."), MB_OK), error::Cancelled;
    if (sizes.Has(name)) {
        const std::string question =
            Localised("The '%s' page size already exists.\n\nDo you want to overwrite it?", {name});
        if (Ask(owner, caption, question, MB_YESNO) != IDYES) return error::Cancelled;
        sizes.Delete(name);
    }
    // The unit is the one chosen in this dialog. AddPageSize puts the earlier one back only after
    // the dialog has closed.
    const LONG failure = sizes.Save(name, driver->GetTagByName("CustomPageWidthInch").GetRat(),
                                    driver->GetTagByName("CustomPageLengthInch").GetRat(),
                                    static_cast<int>(driver->GetTagLong("Units")));
    // Told to the user, but not returned as a cancellation. The page size chosen before stays
    // chosen.
    if (failure)
        return Ask(owner, caption, Localised("Could not save custom page size. (Code %d)", {failure}), MB_OK),
               0;
    // The list must be read again before the new name is set, or it wouldn't be among the choices
    // yet.
    driver->ReloadPageSizes();
    driver->GetTagByName("PageSize").SetAscii(name);
    return 0;
}

ExportTable PageSizeDialogs() {
    // AddPageSize opens PAGESIZEDIALOG by name, and the last two entries belong to that name with
    // _start and _exit added. Renaming the dialog means changing all three.
    return {{"SDKAddPageSize", AddPageSize},
            {"SDKDeletePageSize", DeletePageSize},
            {"PAGESIZEDIALOG_start", PageSizeStart},
            {"PAGESIZEDIALOG_exit", PageSizeExit}};
}
