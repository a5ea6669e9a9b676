// quorlpanel.dll: the scan panel, a small window beside the application. It has Start, Stop and "New batch", counts the
// pages and changes how they look; before a sheet is handed on, it can show it. That of scanners for documents,
// paneldll.dll, changes sides, kind of image, page size and resolution, too.
//
// A driver says who it is, makes the panel and then tells what happens; a scan that waits for the operator asks which
// buttons were pressed. What the panel shows and changes it gets through the driver's callback, on the thread that made
// it. All other functions may be called from any thread.
//
//     auto* create = FindExport<decltype(CreatePanelExA)>(library, "CreatePanelExA");
//     const HANDLE panel = create("~quorlpanel.ini", driver);
#pragma once

#include "platform/drawing/gdi.h"

enum PanelRequest : int {
    PanelTranslate = 1,    // `text`: an English text in a buffer of 256 bytes, which gets the user's
    PanelReadSetting = 5,  // `value`: its number; the answer is what it is now
    PanelStartScan =
        6,  // nothing runs, and the user wants a stack scanned: its pages wait for the application
    PanelRecordSettings = 7,   // as they are now
    PanelRestoreSettings = 8,  // as they were then
    PanelCancel = 9,           // the user has had enough
    PanelWriteSetting = 21,    // `value`: its number, `argument`: what it shall be
    // `value`: its number. The highest value that it can have; 0: it can't be changed now.
    PanelOffersSetting = 22,
    // Feeds a sheet without looking at it. 1: there was one; 0, or an error: it is over.
    PanelCountSheet = 30,
    // `value`: the number of a setting with a list, `argument`: a place in it. `text` gets what stands there; 0: nothing.
    PanelListItem = 31,
};
// Numbers of settings that applications don't know.
enum PanelSetting : int {
    PanelOwnBack = 0x10000,  // 1: backs have a brightness of their own
    PanelBackBrightness = 0x10001,

    // With lists: what they are is a place in it, from 0.
    PanelFirstList = 0x10010,
    PanelImageKind = PanelFirstList,
    PanelPageSize,
    PanelResolution,  // and speed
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
HANDLE CreatePanelA(const char* settings);  // of the driver that has told last who it is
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

enum PanelButton : int {
    PanelStart = 0x10000,
    PanelStop = 0x20000,
    PanelNewBatch = 0x40000,
    PanelUndo = 0x80000
};
// `what` 0: the state. 1: the buttons that were pressed since somebody asked last.
int GetPanelState(HANDLE panel, int what);

enum PanelNews : int {
    PanelPagesScanned = 18,    // `value`: how many
    PanelSettingChanged = 23,  // `value`: its number, 0 for all
};
LONG NotifyPanel(HANDLE panel, int news, LPARAM value, LPARAM argument);

// Panels of scanners for documents can count sheets instead of scanning them. While that is chosen, nothing is scanned.
BOOL GetCountOnlyStatus(HANDLE panel);

// ---- A look at a sheet before it is handed on

// Whether the operator wants that; for drivers that have no setting for it.
BOOL IsPrescanChecked(HANDLE panel);

enum PrescanRequest : int {
    // Of a side, 0 or 1, with the present settings: a packed bitmap that is good until the next request. The answer is
    // how many sides there are, or an error.
    PrescanPicture = 1002,
    PrescanButtons = 1004,  // what was pressed elsewhere, as PanelButton, or an error; asked again and again
};
using PrescanCallback = LONG(void* context, int request, int side, const BITMAPINFO** picture);

enum PrescanEnd : LONG { PrescanNoPanel = -4501, PrescanStopped = -4526, PrescanUndone = -4704 };
// Comes back when the operator has seen enough. 0: on with it, as it is set now. Not for the thread that made the panel.
LONG PrescanA(HANDLE panel, PrescanCallback* callback, void* context);
