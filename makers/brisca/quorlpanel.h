// quorlpanel.dll: the scan panel, a small window beside the application. It has Start, Stop and "New batch", counts the
// pages and changes the brightness. That of scanners for documents, paneldll.dll, changes sides and resolution, too.
//
// A driver says who it is, makes the panel and then tells what happens; a scan that waits for the operator asks which
// buttons were pressed. What the panel shows and changes it gets through the driver's callback, on the thread that made
// it. All other functions may be called from any thread.
//
//     auto* create = FindExport<decltype(CreatePanelExA)>(library, "CreatePanelExA");
//     const HANDLE panel = create("~quorlpanel.ini", driver);
#pragma once

#include "platform/types.h"

enum PanelRequest : int {
    PanelTranslate = 1,       // `text`: an English text in a buffer of 256 bytes, which gets the user's
    PanelReadSetting = 5,     // `value`: its number; the answer is what it is now
    PanelCancel = 9,          // the user has had enough
    PanelWriteSetting = 21,   // `value`: its number, `argument`: what it shall be
    PanelOffersSetting = 22,  // `value`: its number; 0: it can't be changed now
};
using PanelCallback = LONG(void* driver, LPARAM argument, int request, LPARAM value, char* text);

struct PanelScannerInfo {
    DWORD size = sizeof(PanelScannerInfo);
    void* driver = nullptr;
    PanelCallback* callback = nullptr;
    const char* name = "";  // of the scanner, for the title
};
BOOL SetScannerInfoW(const PanelScannerInfo* info);
BOOL DeleteScannerInfo(void* driver);

// 0: there is no panel. `settings`: the name of the file in which it keeps its place.
HANDLE CreatePanelExA(const char* settings, void* driver);
BOOL DestroyPanel(HANDLE panel);
BOOL ShowPanel(HANDLE panel, int mode);  // 0 hides it
HWND GetWindowHandle(HANDLE panel);

enum PanelState : int {
    PanelReady = 1,
    PanelScanning = 2,
    PanelWaiting = 4,  // for the operator
    PanelClosed = 8,
};
BOOL SetPanelState(HANDLE panel, int state);

enum PanelButton : int { PanelStart = 0x10000, PanelStop = 0x20000, PanelNewBatch = 0x40000 };
// `what` 0: the state. 1: the buttons that were pressed since somebody asked last.
int GetPanelState(HANDLE panel, int what);

enum PanelNews : int {
    PanelPagesScanned = 18,    // `value`: how many
    PanelSettingChanged = 23,  // `value`: its number, 0 for all
};
LONG NotifyPanel(HANDLE panel, int news, LPARAM value, LPARAM argument);
