#include "platform/window/dialog.h"
#include "platform/window/script.h"

BOOL WinHelp(HWND window, const char* file, UINT command, UINT_PTR data) {
    KeepHelpCall({window, file ? file : "", command, data});
    return TRUE;
}
