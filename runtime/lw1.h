// What the runtime does for drivers, the scan engine and tools.
//
// One library stands behind several names. LW1 and QELDFLTN number its services alike; QELLOCN has those for
// texts, with numbers that are 200 lower. Each is declared here once, with its number. Results are result
// words (runtime/protocol.h) unless it says otherwise.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/types.h"
#include "runtime/protocol.h"

// ---- Start and end, in pairs

RUNTIME_API ResultWord LW1_Attach();                      // 73
RUNTIME_API ResultWord LW1_Detach();                      // 74
RUNTIME_API void QeldfltIdentify(const char* makerName);  // 115, before the first attach
inline ResultWord QeldfltInit() {
    return LW1_Attach();
}

// ---- Memory: null when there is none

RUNTIME_API void* LW1_AllocTable(UINT size, UINT zeroed = 1);   // 1
RUNTIME_API void LW1_FreeTable(void* table);                    // 3
RUNTIME_API void* LW1_AllocMemory(UINT size, UINT zeroed = 0);  // 2
RUNTIME_API void LW1_FreeMemory(void* memory);                  // 4

// ---- Files

// 10: a number for the file, or a negative error number.
RUNTIME_API LONG LW1_OpenFile(const char* path, int = 0, int = 0, int = 0, int = 0);
RUNTIME_API LONG LW1_ReadFile(LONG file, void* buffer, UINT count);  // 11: bytes read, 0 at the end
RUNTIME_API void LW1_CloseFile(LONG file);                           // 8

struct FoundFile {
    char name[MAX_PATH];
    DWORD attributes;  // 0x10: a folder
};

// 77: a number for the search, or a negative error number. `path` may end in a pattern ("C:\Images\*.*");
// folders are found only when attribute 0x10 is asked for.
RUNTIME_API LONG LW1_FindFirst(const char* path, DWORD attributes, FoundFile* found);
RUNTIME_API LONG LW1_FindNext(LONG search, FoundFile* found);  // 78: negative at the end
RUNTIME_API void LW1_FindClose(LONG search);                   // 127

// ---- Modules

// 29, 71: a driver ("KESTREL" is kestrel.qxn) or one of the runtime's own modules (runtime/pipe), with its
// options behind a comma ("QELROT,1"). Or a procedure of the caller's, which then gets a module's messages.
RUNTIME_API ResultWord LW1_OpenModule(HWND owner, const char* name, ModuleRecord* module,
                                      int isProcedure = 0);
RUNTIME_API ResultWord LW1_OpenModule(HWND owner, ModuleProcedure procedure, ModuleRecord* module,
                                      int isProcedure = 1);
RUNTIME_API ResultWord LW1_CloseModule(ModuleRecord* module);    // 30
RUNTIME_API ResultWord LW1_ReleaseModule(ModuleRecord* module);  // 72: the same

inline ResultWord QelDrvLoad(HWND owner, const char* name, ModuleRecord* module, int = 0) {
    return LW1_OpenModule(owner, name, module);
}

// 70: starts the module with message::Start. `target` is what it works on: a page, the record of a caller's
// own.
RUNTIME_API ResultWord LW1_LinkModule(ModuleRecord* module, WPARAM param1, LPARAM target);
template <typename T>
ResultWord LW1_LinkModule(ModuleRecord* module, WPARAM param1, T* target) {
    return LW1_LinkModule(module, param1, reinterpret_cast<LPARAM>(target));
}

// 23: what happens to messages that a module leaves to the runtime. It keeps declared settings with their
// choices, answers questions about them, finds texts, and passes pages on to the module's output.
RUNTIME_API ResultWord LW1_SendMessage(void* block, UINT message, WPARAM param1, LPARAM param2);

// 122: a chain of the runtime's modules as drivers write it ("QELROT,1|QELIP"). `pipe` leads to the first.
RUNTIME_API ResultWord LW1_OpenPipe(const char* modules, const ModuleRecord* output, ModuleRecord* pipe);
RUNTIME_API ResultWord LW1_ClosePipe(ModuleRecord* pipe);  // 123

// ---- Runs: one page from a module through its outputs

// 35: all at once. For a preview, the module's output is a "QELMOSKA" that was linked to a page.
RUNTIME_API ResultWord LW1_RunModule(ModuleRecord* module, void* buffer, UINT size);

// A buffer a round, so that the caller can do other things in between. A round answers the bytes moved;
// negative ends the run, error::EndOfData when the page is complete. The end tells whether it was written as
// well.
inline constexpr UINT runFlags = 0x2A;
RUNTIME_API ResultWord QelRunStart(ModuleRecord* module, HANDLE* run);                           // 88
RUNTIME_API ResultWord QelRunRound(HANDLE run, void* buffer, UINT size, UINT flags = runFlags);  // 89
RUNTIME_API ResultWord QelRunEnd(HANDLE run);                                                    // 90

// ---- The selected scanner

// 40; `name` holds MAX_PATH characters. error::NoConfiguration: there is none, or the driver of that name isn't installed.
RUNTIME_API ResultWord QelDrvGetScanName(HWND owner, char* name);
RUNTIME_API ResultWord QelDrvSelectScanner(HWND owner);  // 41: lets the user choose; 0 when one was chosen
// The same without a question: takes the one that has this name there or, without a name, the only one that is connected.
// error::NoConfiguration: there is none, but those that are `offered`.
RUNTIME_API ResultWord SelectScannerByName(const std::string& name,
                                           std::vector<std::string>* offered = nullptr);
// Puts back what is selected now: for a choice that comes to nothing.
RUNTIME_API std::function<void()> SelectionAsItIs();

// ---- Settings files (more in runtime/settings.h)

RUNTIME_API const char* QelSettingsFolder();  // 86
RUNTIME_API const char* QelParseNumber(const char* text,
                                       LONG* number);  // 112: what follows; null without a digit

using SettingsReader = int (*)(const char* section, const char* key, const char* fallback, char* buffer,
                               UINT size, const char* file);
using SettingsWriter = int (*)(const char* value, const char* section, const char* key, const char* file);
// What message::SaveSettings takes has its own order.
using SettingsSaver = int (*)(const char* section, const char* key, const char* value, const char* file);
// 126: loads or saves one tag; error::NoTag when the file doesn't have it. Null procedures: the file itself.
RUNTIME_API ResultWord QelTransferTag(ModuleRecord* module, SettingsReader reader, const char* file, int tag,
                                      BOOL save, SettingsWriter writer = nullptr);

// ---- Texts

// 28: the text of a code, the module's own or else the runtime's. Answers its length, 0 when there is none.
RUNTIME_API LONG LW1_GetErrorText(int, const ModuleRecord* module, ResultWord code, char* buffer, UINT size);

RUNTIME_API ResultWord LW1_LoadLocalization(const char* file);      // 262: a missing file is no error
RUNTIME_API UINT LW1_LookupString(const char* text, UINT* length);  // 264: id or 0; length with the final 0
RUNTIME_API char* LW1_CopyString(char* destination, UINT id, UINT length);  // 267
RUNTIME_API std::string Translated(std::string_view text);                  // both in one
RUNTIME_API std::string InEnglish(std::string_view text);                   // of any language: for files
RUNTIME_API void LW1_LocalizeWindow(HWND window);                           // 268
RUNTIME_API void LW1_SetActiveModule(
    const char* moduleName);                          // 276: "KESTREL" or null, for the calling thread
RUNTIME_API LANGID LW1_GetLanguageId();               // 261
RUNTIME_API void LW1_SetLanguageId(LANGID language);  // 260

// ---- Images

RUNTIME_API void LW1_InvertData(const void* source, void* destination,
                                UINT length);  // 53: may be the same place
RUNTIME_API void LW1_EndImageProcessing();     // 304
RUNTIME_API void LW1_BeginImageProcessing();   // 305

// A page in memory: tags first, then its rows, then LW1_EndPage.
RUNTIME_API ResultWord LW1_OpenPage(HANDLE* page);                                  // 310
RUNTIME_API ResultWord LW1_ReleasePage(HANDLE page);                                // 311
RUNTIME_API ResultWord LW1_SetPageTag(HANDLE page, int tag, LONG value);            // 312
RUNTIME_API ResultWord LW1_GetPageTag(HANDLE page, int tag, LONG* value);           // 313
RUNTIME_API ResultWord LW1_EndPage(HANDLE page);                                    // 315
RUNTIME_API ResultWord LW1_AddPageData(HANDLE page, const void* data, UINT count);  // 319
RUNTIME_API ResultWord LW1_ClearPage(HANDLE page);  // for another page in the same memory

// For engines that work on a page: its bytes where they are, until it is released, and its tags for the module
// that takes the page.
RUNTIME_API ResultWord LW1_GetPageData(HANDLE page, const BYTE** data, std::size_t* size);
RUNTIME_API ResultWord LW1_SendPageTags(HANDLE page, const ModuleRecord* module);

// How a preview shows a page. Other numbers are kept for the preview's own use.
namespace view {
inline constexpr int Quality = 4098;  // 0: fast, others smooth
inline constexpr int Fit = 4099;      // 1: in proportion, with `background` around
}  // namespace view
RUNTIME_API ResultWord LW1_OpenTagSet(HANDLE* set, int = 1);                                       // 320
RUNTIME_API ResultWord LW1_ReleaseTagSet(HANDLE set);                                              // 321
RUNTIME_API ResultWord LW1_SetTagSetValue(HANDLE set, int tag, int first, int count, LONG value);  // 322

// 342: draws a part of a page (in its pixels) into a rectangle of a device context. A part without width or
// height is the whole page.
RUNTIME_API ResultWord LW1_PaintPage(HANDLE page, HANDLE set, HDC dc, LONG x, LONG y, LONG width, LONG height,
                                     LONG pageX, LONG pageY, LONG pageWidth, LONG pageHeight,
                                     COLORREF background, int = 0);

// 129: the procedure that answers a host's preview window; a null one takes it back. This runtime has no such
// window.
RUNTIME_API ResultWord LW1_SetWindowHook(HINSTANCE instance, ModuleProcedure procedure, void* context);
