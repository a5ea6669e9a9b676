// What the scanner has noted down for its operator, in his language.
#include "drivers/ostrel/dunlin/dialogs.h"
#include "drivers/ostrel/list_rows.h"
#include "platform/controls/common_controls.h"
#include "platform/dialogs/common_dialogs.h"
#include "platform/drawing/gdi.h"
#include "platform/system/files.h"
#include "platform/system/memory.h"
#include "platform/system/sound.h"
#include "platform/window/clipboard.h"
#include "platform/window/dialog.h"
#include "platform/window/window.h"
#include "runtime/lw1.h"

using namespace dunlin;

namespace {

// The id of the list control. All three actions of the dialog find their rows through it, so it
// has to match the dialog's resource.
constexpr int logList = 1115;

// The scanner's number for a language.
char LanguageDigit(LANGID language) {
    constexpr LANGID traditionalChinese = 0x404;
    constexpr struct {
        int language;
        char digit;
    } digits[] = {{12, '1'}, {16, '2'}, {7, '3'}, {22, '4'}, {17, '5'}, {19, '6'}, {10, '7'}, {4, '8'}};
    // This has to come before the table: 0x404 & 0x3FF is 4, which would find the last row and
    // give '8'.
    if (language == traditionalChinese) return '9';
    // The low ten bits are the primary language, so regional variants share a row: 0x407 and 0x807
    // both give 7 and so '3'. English, 9, has no row and ends at '0'.
    for (const auto& row : digits)
        if (row.language == (language & 0x3FF)) return row.digit;
    return '0';
}

// The list as a text file has it.
std::string TextOfList(HWND dialog) {
    // Saving and copying both take the text from the control and don't ask the scanner again, so
    // they give what the dialog shows, the three rows about the scanner included.
    std::string text;
    const HWND list = GetDlgItem(dialog, logList);
    const auto rows = SendMessage(list, LVM_GETITEMCOUNT, 0, 0);
    for (LRESULT row = 0; row < rows; ++row) {
        // A row gives at most 1023 characters and the closing null. As the buffer is emptied for
        // each row, nothing of the row before can show through.
        char line[1024] = "";
        LVITEM item{
            .mask = LVIF_TEXT, .iItem = static_cast<int>(row), .pszText = line, .cchTextMax = sizeof(line)};
        SendMessage(list, LVM_GETITEM, 0, reinterpret_cast<LPARAM>(&item));
        text += std::string(line) + "\r\n";
    }
    return text;
}

}  // namespace

std::string DunlinDriverC::ReadOperatorLog() {
    constexpr std::size_t longest = 2'000'000;
    WaitUntilReady();
    // The item's name is two characters, "L3" for German. The answer is UTF-16 with the high byte
    // first, and FromBigEndian stops at the first zero unit.
    const std::string item{'L', LanguageDigit(LW1_GetLanguageId())};
    return FromBigEndian(items_.ReadWhole(item, longest));
}

static LRESULT OperatorLogStart(SDKDriverBaseC* driver, LPARAM dialog) {
    const HWND list = GetDlgItem(static_cast<HWND>(dialog), logList);
    if (!list) return 0;
    SendMessage(list, WM_SETFONT, GetStockObject(ANSI_FIXED_FONT), TRUE);
    AddListColumn(list, "Log Message");
    const DunlinDriverC::Identity& scanner = Dunlin(driver).GetIdentity();
    // These three rows are added before the check for a device, so the list has them even when
    // there is no log to read.
    AddListRow(list, {driver->GetTagByName("Config_1").GetValueText()});
    AddListRow(list, {"#" + Localised(scanner.serialNumber)});
    AddListRow(list, {"v" + scanner.firmware});
    if (driver->Device().IsNoDevice()) return 0;
    const std::string log = Dunlin(driver).ReadOperatorLog();
    // The last line may lack its "\n": find then gives npos, min makes that the log's size, and
    // begin = size + 1 ends the loop. A log that ends in "\n" gets an empty last row; an empty log
    // adds none.
    for (std::size_t begin = 0; begin <= log.size() && !log.empty();) {
        const std::size_t end = std::min(log.find('\n', begin), log.size());
        AddListRow(list, {log.substr(begin, end - begin)});
        begin = end + 1;
    }
    return 0;
}

static LRESULT SaveOperatorLog(SDKDriverBaseC*, LPARAM window) {
    constexpr char lastName[] = "OperatorLogName";
    OPENFILENAME choice{.hwndOwner = static_cast<HWND>(window),
                        .lpstrFilter = "Text Files (*.txt)\0*.txt\0All Files (*.*)\0*.*\0",
                        .Flags = OFN_OVERWRITEPROMPT | OFN_HIDEREADONLY | OFN_CREATEPROMPT,
                        .lpstrDefExt = "TXT"};
    const std::string path = AskForFileToSave(choice, ReadDriverSetting(lastName, "vtr_oplog.txt"));
    // An empty path ends the action without an error and leaves the remembered name alone.
    if (path.empty()) return 0;
    WriteDriverSetting(lastName, path);
    return WriteWholeFile(path, TextOfList(GetParent(static_cast<HWND>(window)))) ? 0 : error::WriteFailed;
}

static LRESULT CopyOperatorLog(SDKDriverBaseC*, LPARAM window) {
    const HWND dialog = GetParent(static_cast<HWND>(window));
    const std::string text = TextOfList(dialog);
    // The clipboard wants movable memory. The extra zeroed byte is the closing null of CF_TEXT,
    // since only the text itself is copied in.
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE | GMEM_ZEROINIT, text.size() + 1);
    if (!block || !OpenClipboard(dialog)) {
        // Until the clipboard has taken the block it is still ours to free; GlobalFree accepts
        // null, so both failures can share this way out.
        GlobalFree(block);
        MessageBeep(MB_ICONHAND);
        return 0;
    }
    std::ranges::copy(text, static_cast<char*>(GlobalLock(block)));
    GlobalUnlock(block);
    // Emptying makes the dialog the clipboard's owner and has to come before the new data. Once
    // SetClipboardData has taken the block it belongs to the system, so it isn't freed here.
    EmptyClipboard();
    SetClipboardData(CF_TEXT, block);
    CloseClipboard();
    MessageBeep(MB_OK);
    return 0;
}

ExportTable OperatorLogDialog() {
    return {{"DLG_OPERATORLOG_start", OperatorLogStart},
            {"DLG_OPERATORLOG_exit", NothingToDo},
            {"DLG_OPERATORLOG_exitcancel", NothingToDo},
            {"OperatorLogSave", SaveOperatorLog},
            {"OperatorLogCopy", CopyOperatorLog}};
}
