// "Scanner info": who the scanner is and how much it has worked.
#include "engines/badger/info_dialog.h"

#include "engines/badger/korvel.h"
#include "platform/system/trimmed.h"
#include "platform/window/dialog.h"

namespace {

struct Info {
    struct {
        int control;
        std::string text;
    } rows[7];
};

// A start past the end is pulled back to it, since substr throws beyond the end: a short or empty
// identification gives empty rows.
std::string Part(std::string_view identification, std::size_t at, std::size_t length) {
    return std::string(Trimmed(identification.substr(std::min(at, identification.size()), length)));
}

// This talks to the scanner and may throw, so it has to run inside Call, which takes the locks and
// turns a failure into a number.
Info Collect() {
    const std::string& identification = scanner.device.Identification();
    std::string number = scanner.ReadSerialNumber();
    // Leading zeros go, but a last character stays: "000120" becomes "120" and "0000" becomes "0".
    // An empty number stays empty.
    number.erase(0, std::min(number.find_first_not_of('0'), number.size() - 1));
    const Korvel::Counters counters = scanner.ReadCounters();
    return {{{INFO_NUMBER, number},
             {INFO_MAKER, Part(identification, 0, 8)},
             {INFO_MODEL, Part(identification, 8, 16)},
             {INFO_REVISION, Part(identification, 24, 4)},
             {INFO_TARGET, std::to_string(scanner.device.Target())},
             {INFO_DOCUMENTS, std::to_string(counters.documents)},
             {INFO_HOURS, std::to_string(counters.minutes / 60)}}};
}

INT_PTR InfoProcedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        // The rows lie in the frame of DvqInfo, which waits there while the dialog is open.
        for (const auto& [control, text] : reinterpret_cast<const Info*>(lParam)->rows)
            SetDlgItemText(dialog, control, text.c_str());
        return TRUE;
    }
    const int command = static_cast<int>(wParam & 0xFFFF);
    return message == WM_COMMAND && (command == IDOK || command == IDCANCEL) && EndDialog(dialog, command);
}

}  // namespace

// Others may use the scanner while somebody reads.
int DvqInfo(HWND window) {
    Info info;
    // A failure ends here with its number, before any window opens.
    if (const int problem = scanner.Call([&] { info = Collect(); })) return problem;
    const INT_PTR end = DialogBoxParam(ModuleFromAddress(&scanner), MAKEINTRESOURCE(INFO_DIALOG), window,
                                       InfoProcedure, reinterpret_cast<LPARAM>(&info));
    return end == -1 ? korvel::CalledWrongly : 0;
}
