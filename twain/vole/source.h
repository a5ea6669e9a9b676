// The data source: one connection with one application at a time. What it knows stands here; who changes it is told by the
// file names.
#pragma once

#include <atomic>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/system/optional_library.h"
#include "twain/choices.h"
#include "twain/twain.h"
#include "twain/vole/containers.h"
#include "twain/vole/refused.h"

namespace twain {

enum class State { Loaded = 3, Open = 4, Enabled = 5, Ready = 6, Delivered = 7 };

// What is offered at the moment, and what was chosen last. Where settings tell what counts, a capability's row
// (capabilities.cpp) asks them.
struct Choice {
    Values items;  // of a range: smallest, largest, step
    Value chosen;
    bool isNarrowed = false;  // by the application, which takes no others
};

struct Source {
    TW_IDENTITY identity{}, application{};
    State state = State::Loaded;
    std::atomic<TW_UINT16> condition = TWCC_SUCCESS;

    // Where its files are, as long as it's open: other programs may change what the registry says.
    std::string ownFolder, userFolder;  // with a backslash

    HWND parent = 0, window = 0;  // the application's, and that of the settings
    HMODULE windowModule = 0;
    bool showsWindow = false;

    OptionalLibrary scannerModule, imageModule;
    EngineAbilityEx ability{};
    std::string serialNumber;

    ScanSettings settings;             // the user's
    std::vector<Choice> choices;       // one for each row
    bool hasOwnTones = false;          // chosen since it was opened or enabled last
    std::optional<int> ownBrightness;  // the same, for whatever kind of pages comes

    // A page on its way: made of the settings each time, so that these stay as they are.
    ScanSettings page;
    EngineScanParam parameters;
    TW_UINT32 layoutNumber = 1;

    int transfer = 1, limit = -1;  // pages of the batch, -1: all
    bool hasPaper = false;
    bool isFeederStopped = false;  // for the rest of the batch
    std::string fileName = "CVDIB.BMP";
};
extern Source source;

// Throws TWCC_SEQERROR in all other states.
void ExpectState(std::initializer_list<State> allowed);

// ---- states.cpp: each handler answers a TWRC_ number
TW_UINT16 IdentityMsg(TW_IDENTITY* origin, TW_UINT16 message, TW_IDENTITY& identity);
TW_UINT16 UserInterfaceMsg(TW_UINT16 message, const TW_USERINTERFACE& userInterface);
void LoadSettings();  // the user's, with the capabilities that follow from them
bool KeepSettings();  // in the file
void ClaimSettings();  // another application, which may be open, too, has had the file: its choices lie aside now
void KeepForApplication();  // what the file has now

// ---- pass_through.cpp
TW_UINT16 PassThroughMsg(TW_UINT16 message, TW_PASSTHRU& request);

// ---- custom_data.cpp
TW_UINT16 CustomDataMsg(TW_UINT16 message, TW_CUSTOMDSDATA& data);

// ---- settings_window.cpp
bool OpenSettingsWindow(int mode);  // 0 scans, 1 only sets up
void CloseSettingsWindow();

// ---- capabilities.cpp
TW_UINT16 CapabilityMsg(TW_UINT16 message, TW_CAPABILITY& capability);
void BuildCapabilities();
int WholeOf(TW_UINT16 capability);
const Value& ChosenLast(TW_UINT16 capability);
bool IsOffered(TW_UINT16 capability, int number);          // applications may have taken it out of the list
void SetChosen(TW_UINT16 capability, const Value& value);  // without consequences

// ---- frames.cpp: measures in 1/300 inch and in the units of the application
Frame FrameInUnits();
Frame UsualFrameInUnits();          // a letter, or what there is room for
bool SetFrame(const Frame& frame);  // false when it reaches beyond the glass or the feeder

// ---- scan_parameters.cpp
int SetParameter(int mechanism);  // fills `page` and `parameters`; Done or a Result

// ---- transfers.cpp
TW_UINT16 ImageNativeXferMsg(TW_UINT16 message, TW_UINT32& bitmap);
TW_UINT16 ImageFileXferMsg(TW_UINT16 message);
TW_UINT16 ImageMemXferMsg(TW_UINT16 message, TW_IMAGEMEMXFER& strip);
TW_UINT16 SetupMemXferMsg(TW_UINT16 message, TW_SETUPMEMXFER& setup);
TW_UINT16 SetupFileXferMsg(TW_UINT16 message, TW_SETUPFILEXFER& setup);
TW_UINT16 PendingXferMsg(TW_UINT16 message, TW_PENDINGXFERS& pending);
bool IsPageUnderWay();  // begun, or scanned and not delivered yet
void ScanAhead();       // the next page, for who wants to know how large it is
void LeaveSheet();      // half a page, or its back, may wait; other programs may have the rest of the stack
void NotifyXferReady();
void NotifyCloseDSReq();
void NotifyCloseDSOK();

// ---- image_info.cpp
TW_UINT16 ImageInfoMsg(TW_UINT16 message, TW_IMAGEINFO& info);
TW_UINT16 ExtImageInfoMsg(TW_UINT16 message, TW_EXTIMAGEINFO& info);
TW_UINT16 ImageLayoutMsg(TW_UINT16 message, TW_IMAGELAYOUT& layout);
TW_UINT16 Palette8Msg(TW_UINT16 message, TW_PALETTE8& palette);

// ---- errors.cpp
TW_UINT16 ReportError(int error);  // tells the user and answers the condition code
TW_UINT16 ReportError(HWND owner, const std::string& application, int error);
bool IsScannerTaken();  // by another program, when it was asked last
void Warn(const std::string& text, const std::string& caption, HWND owner = source.window);
std::string SourceText(const std::string& key, const std::string& fallback);  // in the user's language
std::string ApplicationName();
inline constexpr char reversedApplication[] =
    "Wang Laboratories, Inc.";  // it counts black the other way round

// ---- modules.cpp
bool BindModules();
void ReleaseModules();
bool SpoolIsIdle();

// Calls what one of the modules exports; 1 when it's missing.
template <typename... Arguments>
int CallModule(const char* name, Arguments... arguments) {
    for (const OptionalLibrary* module : {&source.scannerModule, &source.imageModule}) {
        if (auto* const function = module->Find<int(Arguments...)>(name)) return function(arguments...);
    }
    return 1;
}

// ---- preview.cpp
int PreScanFileEx(HWND window, ScanSettings* settings, EngineAbilityEx* unused, RECT* area);

// ---- registry.cpp: where things lie, and the trace log
std::string ReadSetting(const char* name);
int ReadNumber(const char* name);
bool WriteSetting(const char* name, const std::string& text);
enum class TraceAt { In, Out, Between };
void Trace(int level, TraceAt at, const std::string& text, const std::string& value = "", bool isWell = true);
void Trace(int level, TraceAt at, const std::string& text, int number, bool isWell = true);
void Trace(int level, const char* record, std::initializer_list<std::pair<const char*, int>> fields);
std::string PrivateFile();   // ostrel32.ini: texts and names
std::string WindowFile();    // advui.ini: what the settings window offers
std::string SettingsFile();  // cvscan32.ini: the user's settings
std::string ApplicationsFile();

}  // namespace twain
