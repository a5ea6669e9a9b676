#include "platform/system/shell.h"
#include "platform/window/dialog.h"
#include "platform/window/script.h"

BOOL WinHelp(HWND window, const char* file, UINT command, UINT_PTR data) {
    KeepHelpCall({window, file ? file : "", command, data});
    if (command == HELP_QUIT || !file || IsScripted()) return TRUE;
    return ShellExecute(window, "open", file, nullptr, nullptr, 0) > 32;
}
