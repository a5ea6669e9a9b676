// What a scanner driver (the host) and the option libraries that it loads say to each other. An option library adds pages
// of its own to the host's set-up, keeps their values with the host's, and looks after the scanner.
//
// It exports two functions. InitOptDll gets the host's records once; they are the library's own (ferret.h, otter.h).
// ExtOpt is asked for everything else:
//
//     ExtOptRequest request{.function = DPE_FUNC_DIALOGSHOW, .parent = window, .language = 9};
//     extOpt(SCN_EXT_OPTIONS, &request);
#pragma once

#include "platform/dialogs/property_sheet.h"

inline constexpr LONG SCN_EXT_OPTIONS = 1280;

enum OptionFunction : LONG {
    DPE_FUNC_QUERYSUPPORT = -1,
    DPE_FUNC_DIALOGSHOW = 0,
    DPE_FUNC_READPROFILE = 1,
    DPE_FUNC_WRITEPROFILE = 2,
    DPE_FUNC_SETPARAMS = 3,
    DPE_FUNC_MFC_ADDPAGES = 4,
    DPE_FUNC_W32_ADDPAGES = 5,
    DPE_FUNC_READ_PARAMS = 6,   // the host's block becomes the options
    DPE_FUNC_WRITE_PARAMS = 7,  // the host gets a block of them
    DPE_FUNC_READ_REGISTRY = 8,
    DPE_FUNC_WRITE_REGISTRY = 9,
    DPE_FUNC_READ_DIALOG = 10,  // the same with what the open pages show
    DPE_FUNC_WRITE_DIALOG = 11,
    DPE_FUNC_DIAG_STAT = 12,
    DPE_FUNC_PRESCAN_CONFIG = 13,
    DPE_FUNC_SET_MEASURE_CB = 14,
    DPE_FUNC_CLEAN_ROLLER = 15,
    DPE_FUNC_WHITE_CALIBR = 16,
    DPE_FUNC_CHK_COLVECTOR = 17,
    DPE_FUNC_W32_PAGESREMOVED = 18,
};

using AddOptionPage = BOOL(const PROPSHEETPAGE* page, INT_PTR context);

struct ExtOptRequest {
    DWORD size = sizeof(ExtOptRequest);
    LONG function = DPE_FUNC_QUERYSUPPORT;
    INT_PTR reserved = 0;
    const char* profile = nullptr;
    const char* section = nullptr;  // of the profile; or a key of the registry
    HWND parent = 0;
    AddOptionPage* addPage = nullptr;
    INT_PTR argument = 0;  // a record's address or a number, depending on the function
    LONG language = 0;     // 7 German, 9 English
    LONG displaySize = 0;
};

// Argument of READ_ and WRITE_PARAMS and _DIALOG. What the library gives stays valid until the next time.
struct OptionBlock {
    UINT_PTR size = 0;
    void* data = nullptr;
};

// Argument of DIAG_STAT: gets the library's state, line by line.
struct OptionReport {
    INT_PTR context = 0;
    LONG level = 0;
    void (*line)(INT_PTR context, LONG level, const char* text) = nullptr;
};

using InitOptDllFunction = LONG(void* first, void* second, void* third);
using ExtOptFunction = LONG(LONG selector, const ExtOptRequest* request);
