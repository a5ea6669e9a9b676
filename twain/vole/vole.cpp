// Where applications come in: DS_Entry finds the handler of a triplet and answers for it when it refuses. The other
// exports serve the settings window and programs that look after the scanner.
#include "platform/system/module.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>

#include "platform/system/paths.h"
#include "platform/system/resources.h"
#include "platform/window/dialog.h"
#include "twain/forwarded.h"
#include "twain/vole/capability_rules.h"
#include "twain/vole/source.h"

namespace twain {

Source source;

void ExpectState(std::initializer_list<State> allowed) {
    if (std::ranges::find(allowed, source.state) == allowed.end()) throw Refused{TWCC_SEQERROR};
}

namespace {

// ---- Triplets

TW_UINT16 StatusMsg(TW_UINT16 message, TW_STATUS& status) {
    if (message != MSG_GET) {
        ReportError(TWCC_BADPROTOCOL);
        throw Refused{TWCC_BADPROTOCOL};
    }
    status.ConditionCode = source.condition.exchange(TWCC_SUCCESS);
    return TWRC_SUCCESS;
}

TW_UINT16 XferGroupMsg(TW_UINT16 message, TW_UINT32& group) {
    ExpectState({State::Open, State::Enabled, State::Ready});
    switch (message) {
        case MSG_GET:
        case MSG_GETCURRENT:
        case MSG_GETDEFAULT:
        case MSG_RESET: group = DG_IMAGE; return TWRC_SUCCESS;
        case MSG_SET:
            if (group != DG_IMAGE) throw Refused{TWCC_BADVALUE};
            return TWRC_SUCCESS;
        default: throw Refused{TWCC_BADPROTOCOL};
    }
}

struct Call {
    TW_IDENTITY* origin;
    TW_UINT16 message;
    void* data;
};

template <auto handler>
struct Handler;
template <typename Record, TW_UINT16 (*handler)(TW_UINT16, Record&)>
struct Handler<handler> {
    static TW_UINT16 Run(const Call& call) {
        return handler(call.message, *static_cast<std::remove_const_t<Record>*>(call.data));
    }
};

struct Triplet {
    TW_UINT32 group;
    TW_UINT16 dat;
    const char* name;
    TW_UINT16 (*handle)(const Call& call);
    bool needsData = true;
};
const Triplet triplets[] = {
    {DG_CONTROL, DAT_IDENTITY, "IdentityMsg",
     [](const Call& call) {
         return IdentityMsg(call.origin, call.message, *static_cast<TW_IDENTITY*>(call.data));
     }},
    {DG_CONTROL, DAT_USERINTERFACE, "UserInterfaceMsg", Handler<UserInterfaceMsg>::Run},
    {DG_CONTROL, DAT_CAPABILITY, "CapabilityMsg", Handler<CapabilityMsg>::Run},
    {DG_CONTROL, DAT_STATUS, "StatusMsg", Handler<StatusMsg>::Run},
    {DG_CONTROL, DAT_PENDINGXFERS, "PendingXferMsg", Handler<PendingXferMsg>::Run},
    {DG_CONTROL, DAT_SETUPMEMXFER, "SetupMemXferMsg", Handler<SetupMemXferMsg>::Run},
    {DG_CONTROL, DAT_SETUPFILEXFER, "SetupFileXferMsg", Handler<SetupFileXferMsg>::Run},
    {DG_CONTROL, DAT_XFERGROUP, "XferGroupMsg", Handler<XferGroupMsg>::Run},
    {DG_CONTROL, DAT_PASSTHRU, "PassThroughMsg", Handler<PassThroughMsg>::Run},
    {DG_CONTROL, DAT_CUSTOMDSDATA, "CustomDataMsg", Handler<CustomDataMsg>::Run},
    {DG_IMAGE, DAT_IMAGEINFO, "==== ImageInfoMsg[*.DS] ====", Handler<ImageInfoMsg>::Run},
    {DG_IMAGE, DAT_IMAGELAYOUT, "ImageLayoutMsg", Handler<ImageLayoutMsg>::Run},
    {DG_IMAGE, DAT_IMAGEMEMXFER, "ImageMemXferMsg", Handler<ImageMemXferMsg>::Run},
    {DG_IMAGE, DAT_IMAGENATIVEXFER, "ImageNativeXferMsg", Handler<ImageNativeXferMsg>::Run},
    {DG_IMAGE, DAT_IMAGEFILEXFER, "ImageFileXferMsg",
     [](const Call& call) { return ImageFileXferMsg(call.message); }, false},
    {DG_IMAGE, DAT_PALETTE8, "Palette8Msg", Handler<Palette8Msg>::Run},
    {DG_IMAGE, DAT_EXTIMAGEINFO, "ExtImageInfoMsg", Handler<ExtImageInfoMsg>::Run},
};

TW_UINT16 Dispatch(TW_UINT32 group, TW_UINT16 dat, const Call& call) {
    const Triplet* const found = std::ranges::find_if(
        triplets, [&](const Triplet& triplet) { return triplet.group == group && triplet.dat == dat; });
    if (found == std::end(triplets)) throw Refused{TWCC_BADPROTOCOL};
    if (found->needsData && !call.data) throw Refused{TWCC_BADVALUE};
    Trace(1, TraceAt::In, found->name);
    try {
        const TW_UINT16 answer = found->handle(call);
        Trace(1, TraceAt::Out, found->name, answer);
        return answer;
    } catch (const Refused& refused) {
        Trace(1, TraceAt::Out, found->name, refused.answer, false);
        throw;
    }
}

TW_UINT16 ProcessEvent(const void* data) {
    auto* const event = static_cast<TW_EVENT*>(const_cast<void*>(data));
    if (!source.window || !event || !event->pEvent ||
        !IsDialogMessage(source.window, static_cast<MSG*>(event->pEvent)))
        return TWRC_NOTDSEVENT;
    event->TWMessage = MSG_NULL;
    return TWRC_DSEVENT;
}

// One call works at a time. Applications come back in the middle of one, since message boxes turn all messages, and may ask on
// a second thread while the first has a page scanned: they hear that it isn't their turn. Short calls are waited for.
class Turn {
  public:
    using Time = std::chrono::milliseconds;
    static constexpr Time usualPatience{2000};

    explicit Turn(Time patience = usualPatience, bool scans = false) {
        std::unique_lock lock(lock_);
        const auto isFree = [] { return thread_ == std::thread::id(); };
        const bool mayWait = thread_ != std::this_thread::get_id() && !scans_;
        if (!isFree() && !(mayWait && changed_.wait_for(lock, patience, isFree)))
            throw Refused{TWCC_SEQERROR};
        thread_ = std::this_thread::get_id();
        scans_ = scans;
        if (scans) scanner_ = thread_;
    }
    ~Turn() {
        const std::lock_guard lock(lock_);
        thread_ = {};
        scans_ = false;
        changed_.notify_all();
    }
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;

    static bool IsOwn() {
        const std::lock_guard lock(lock_);
        return thread_ == std::this_thread::get_id();
    }
    // Of the last page, who may have only a part of it yet.
    static bool HasScanned() {
        const std::lock_guard lock(lock_);
        return scanner_ == std::this_thread::get_id();
    }

  private:
    static inline std::mutex lock_;
    static inline std::condition_variable changed_;
    static inline std::thread::id thread_;   // that is at work
    static inline std::thread::id scanner_;  // that has asked for a page last
    static inline bool scans_ = false;
};

TW_UINT16 DS_Entry(TW_IDENTITY* origin, TW_UINT32 group, TW_UINT16 dat, TW_UINT16 message, void* data) {
    if (source.application.Id != 0 && (!origin || origin->Id != source.application.Id)) return TWRC_FAILURE;
    try {
        std::optional<Turn> turn;
        const bool scans = group == DG_IMAGE && (dat == DAT_IMAGENATIVEXFER || dat == DAT_IMAGEFILEXFER ||
                                                 dat == DAT_IMAGEMEMXFER);
        const Turn::Time patience = message == MSG_PROCESSEVENT ? Turn::Time(0) : Turn::usualPatience;
        if (dat != DAT_STATUS) turn.emplace(patience, scans);
        if (message == MSG_PROCESSEVENT) return ProcessEvent(data);
        return Dispatch(group, dat, {origin, message, data});
    } catch (const Refused& refused) {
        if (message == MSG_PROCESSEVENT) return TWRC_NOTDSEVENT;
        source.condition = refused.code;
        Trace(1, TraceAt::Out, "DS_Entry", refused.code, false);
        return refused.answer;
    } catch (const std::bad_alloc&) {
        source.condition = TWCC_LOWMEMORY;
        return TWRC_FAILURE;
    }
}

// ---- For the settings window and other programs

const char* GetSettingsFile() {
    static std::string file;
    file = SettingsFile();
    return file.c_str();
}

int GetScannerAbilityEx(EngineAbilityEx* ability) {
    if (!ability) return 0;
    if (source.state == State::Loaded) return CallModule("GetScannerAbilityEx", ability);
    *ability = source.ability;
    return 1;
}

TW_UINT16 DS_Error(HWND owner, const char* application, int error) {
    return ReportError(owner, application ? application : "", error);
}

void GetAllSettingFromPrivateIni(const char* file, ScanSettings* settings, EngineAbilityEx*) {
    ReadSettings(file, *settings);
}
int SetOneScanSetting(const char* file, ScanSettings* settings, int page) {
    if (source.state != State::Loaded) ClaimSettings();
    return SaveSettings(file, *settings, page);
}
int SetAllSettingToPrivateIni(const char* file, ScanSettings* settings) {
    return SetOneScanSetting(file, settings, 1);
}

int OffersImageType(int imageType) {
    return IsOffered(ICAP_PIXELTYPE, PixelTypeOf(imageType)) && IsOffered(ICAP_BITDEPTH, DepthOf(imageType));
}
int OffersResolution(int dotsPerInch) {
    return IsOffered(ICAP_XRESOLUTION, dotsPerInch);
}

// What one of the modules has under that name.
struct Modules {
    static int Call(const char* name, auto... arguments) { return CallModule(name, arguments...); }
};

// The scanner isn't moved or switched under a page that another thread has begun. The settings window asks in the middle of its
// own thread's turn.
int DriveInTurn(const std::function<int()>& drive) {
    if (Turn::IsOwn()) return drive();
    try {
        const Turn turn;
        return IsPageUnderWay() && !Turn::HasScanned() ? 0 : drive();
    } catch (const Refused&) {
        return 0;
    }
}
struct Scanner {
    static int Call(const char* name, auto... arguments) {
        return DriveInTurn([&] { return CallModule(name, arguments...); });
    }
};
int PreScanInTurn(HWND window, ScanSettings* settings, EngineAbilityEx* unused, RECT* area) {
    return DriveInTurn([&] { return PreScanFileEx(window, settings, unused, area); });
}

// What the source says of itself, from its texts.
void Introduce(HINSTANCE instance) {
    const auto fill = [&](TW_STR32& field, UINT number) {
        LoadString(instance, number, field, sizeof(field));
    };
    source.identity = {.Id = 0,
                       .Version = {1, 9, TWLG_ENGLISH, TWCY_USA, {}},
                       .ProtocolMajor = 1,
                       .ProtocolMinor = 9,
                       .SupportedGroups = DG_CONTROL | DG_IMAGE,
                       .Manufacturer = {},
                       .ProductFamily = {},
                       .ProductName = {}};
    fill(source.identity.Manufacturer, 0);
    fill(source.identity.ProductFamily, 1);
    fill(source.identity.ProductName, 2);
    fill(source.identity.Version.Info, 3);
}

}  // namespace
}  // namespace twain

// The source manager has made the source's folder current: there lies what it needs.
BOOL DllMain(HINSTANCE instance, DWORD reason, void*) {
    if (reason != DLL_PROCESS_ATTACH) return TRUE;
    twain::Introduce(instance);
    char folder[MAX_PATH] = "";
    GetCurrentDirectory(sizeof(folder), folder);
    twain::WriteSetting("REGPATH", "");
    twain::WriteSetting("TWAINPATH", std::string(folder) + "\\");
    return TRUE;
}

using namespace twain;

ExportTable ModuleExports() {
    return {
        {"DS_Entry", DS_Entry, 1},
        {"DS_Error", DS_Error},
        {"NotifyXferReady", NotifyXferReady},
        {"NotifyCloseDSReq", NotifyCloseDSReq},
        {"NotifyCloseDSOK", NotifyCloseDSOK},
        {"GetAllSettingFromPrivateIni", GetAllSettingFromPrivateIni},
        {"SetAllSettingToPrivateIni", SetAllSettingToPrivateIni},
        {"SetOneScanSetting", SetOneScanSetting},
        {"BuildGammaTable", BuildGammaTable},
        {"GetSettingsFile", GetSettingsFile},
        {"GetScannerAbilityEx", GetScannerAbilityEx},
        {"OffersImageType", OffersImageType},
        {"OffersResolution", OffersResolution},
        {"SetPowerSaveTime", SetPowerSaveTime},
        {"PreScanFileEx", PreScanInTurn},
        {"LampOn", Forwarded<Scanner, "TrunOn">},
        {"LampOff", Forwarded<Scanner, "TrunOff">},
        {"StopScan", Forwarded<Modules, "StopScan">},
        {"DoPaperFeed", Forwarded<Scanner, "DoPaperFeed">},
        {"GetADFStatus", Forwarded<Modules, "GetADFStatus", BYTE*>},
        {"GetScannerStatusEx", Forwarded<Modules, "GetScannerStatusEx", BYTE*, BYTE*, BYTE*, LONG*>},
        {"GetEOPStatus", Forwarded<Modules, "GetEOPStatus">},
        {"DoCalibration", Forwarded<Scanner, "DoCalibration", BYTE, BYTE, BYTE>},
        {"SetSpeedMode", Forwarded<Scanner, "SetSpeedMode", BYTE>},
        {"FlatbedTransLightSwitch", Forwarded<Scanner, "FlatbedTransLightSwitch", BYTE>},
        {"ReadNVMData", Forwarded<Modules, "ReadNVMData", void*>},
        {"WriteNVMData", Forwarded<Scanner, "WriteNVMData", void*>},
        {"PrepareScan", Forwarded<Scanner, "PrepareScan">},
        {"DoCalibrationData", Forwarded<Scanner, "DoCalibrationData">},
        {"ResetCalibrationData", Forwarded<Scanner, "ResetCalibrationData", void*>},
        {"OpenCMatch", Forwarded<Modules, "OpenCMatch", HWND, void*>},
        {"CloseCMatch", Forwarded<Modules, "CloseCMatch">},
        {"DoCMatch", Forwarded<Modules, "DoCMatch", void*, void*>},
        {"InitialCMatch", Forwarded<Modules, "InitialCMatch", void*>},
        {"GetCSEParam", Forwarded<Modules, "GetCSEParam", void*, void*, void*, void*>},
        {"CSECorrecting", Forwarded<Modules, "CSECorrecting", void*, void*>},
        {"Negative_Convert", Forwarded<Modules, "Negative_Convert", void*>},
        {"Negative_GetPreviewGamma",
         Forwarded<Modules, "Negative_GetPreviewGamma", void*, void*, void*, void*, void*>},
        {"Negative_SetExposureTable",
         Forwarded<Modules, "Negative_SetExposureTable", int, int, int, void*, void*, void*>},
        {"Negative_GetExposure", Forwarded<Modules, "Negative_GetExposure", void*, void*, void*>},
        {"Negative_SetGamma", Forwarded<Modules, "Negative_SetGamma", void*, void*, void*, void*>},
        {"Negative_Input", Forwarded<Modules, "Negative_Input", void*, int, int, int, int, int, int, void*,
                                     void*, void*, BYTE, int>},
    };
}
