// Lets the user choose a file with a tone curve or a halftone pattern.
#include "kit/driver/table_dialogs.h"

#include "kit/driver/driver.h"
#include "kit/settings/table_files.h"
#include "platform/window/common_dialogs.h"

std::string AskForTableFile(HWND owner, const char* kind, const char* pattern) {
    std::string filter =
        Localised(kind) + '\0' + pattern + '\0' + Localised("All Files (*.*)") + '\0' + "*.*" + '\0';
    char path[MAX_PATH + 1] = "";
    OPENFILENAME choice;
    choice.hwndOwner = owner;
    choice.lpstrFilter = filter.c_str();
    choice.nFilterIndex = 1;
    choice.lpstrFile = path;
    choice.nMaxFile = sizeof(path);
    choice.Flags = OFN_PATHMUSTEXIST | OFN_FILEMUSTEXIST;
    if (!GetOpenFileName(&choice)) throw error::Cancelled;
    return path;
}

int SDKDriverBaseC::LoadGammaFile(SDKTagBaseC* data, SDKTagBaseC* length, HWND owner) {
    if (data) ReadGammaFile(AskForTableFile(owner, "Gamma Table (*.QXG)", "*.qxg"), *data, length);
    return 0;
}

int SDKDriverBaseC::LoadDitherFile(SDKTagBaseC* data, SDKTagBaseC* length, SDKTagBaseC* width, HWND owner) {
    if (data) ReadDitherFile(AskForTableFile(owner, "Dither Pattern (*.QXH)", "*.qxh"), *data, length, width);
    return 0;
}
