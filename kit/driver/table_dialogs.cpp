// Lets the user choose a file with a tone curve or a halftone pattern.
#include "kit/driver/table_dialogs.h"

#include "kit/driver/driver.h"
#include "kit/settings/table_files.h"
#include "platform/dialogs/common_dialogs.h"

// Asks for a file in the system's open dialog, and the two loaders pass the chosen path to the
// reader that fills the caller's tags. Cancelling throws, so nothing is read then.
std::string AskForTableFile(HWND owner, const char* kind, const char* pattern) {
    // Label and pattern alternate, each ended by a NUL; the one c_str() adds closes the list.
    const std::string filter =
        Localised(kind) + '\0' + pattern + '\0' + Localised("All Files (*.*)") + '\0' + "*.*" + '\0';
    OPENFILENAME choice{
        .hwndOwner = owner, .lpstrFilter = filter.c_str(), .Flags = OFN_PATHMUSTEXIST | OFN_FILEMUSTEXIST};
    const std::vector<std::string> files = AskForFilesToOpen(choice);
    if (files.empty()) throw error::Cancelled;
    return files.front();
}

int SDKDriverBaseC::LoadGammaFile(SDKTagBaseC* data, SDKTagBaseC* length, HWND owner) {
    // The guard from LetOthersIn lasts only while the dialog is open and is gone before the file
    // is read.
    const auto ask = [&] {
        const auto others = LetOthersIn();
        return AskForTableFile(owner, "Gamma Table (*.QXG)", "*.qxg");
    };
    if (data) ReadGammaFile(ask(), *data, length);
    return 0;
}

int SDKDriverBaseC::LoadDitherFile(SDKTagBaseC* data, SDKTagBaseC* length, SDKTagBaseC* width, HWND owner) {
    const auto ask = [&] {
        const auto others = LetOthersIn();
        return AskForTableFile(owner, "Dither Pattern (*.QXH)", "*.qxh");
    };
    if (data) ReadDitherFile(ask(), *data, length, width);
    return 0;
}
