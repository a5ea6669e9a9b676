// The driver starts: who is the scanner, what can it do, and is it free?
#include <algorithm>
#include <map>
#include <mutex>

#include "drivers/brisca/plover/driver.h"
#include "kit/module/catch_error.h"
#include "kit/settings/standard_settings.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/optional_library.h"
#include "platform/system/paths.h"
#include "platform/system/processes.h"
#include "platform/system/text.h"
#include "platform/window/message.h"
#include "runtime/lw1.h"

using namespace brisca;

// Upper and lower case don't matter. Names that don't match are logged too, which shows in the log
// why a device was passed over.
bool PloverDeviceC::AcceptsDevice(const std::string& name) {
    const bool isOurs = EqualNoCase(name, "BRISCA VM-46 USB") || EqualNoCase(name, "BRISCA VM-46 SCSI");
    Log("Match(\"%s\") return %d", {name, isOurs});
    return isOurs;
}

// Must be spelled exactly like the name under which the command is sent, or the two extra log
// lines below don't appear. They enclose what the base class logs: the start before it, the end
// after it.
constexpr std::string_view isReady = "TestUnitReadyCDB";

void PloverDeviceC::LogBefore(const Sent& sent) {
    if (sent.name == isReady) Log("SCSI TestUnitReady Start");
    LoggedBriscaDeviceC::LogBefore(sent);
}

void PloverDeviceC::LogAfter(const Sent& sent) {
    LoggedBriscaDeviceC::LogAfter(sent);
    if (sent.name == isReady) Log("SCSI TestUnitReady End");
}

// A library of the maker's that looks after programs, where they have it.
constexpr char supportLibrary[] = "brevlin.dll";

PloverDriverC::PloverDriverC() : BriscaDriverC(ploverPanel) {
    // The settings have to be added before one of them can be found by name and given its second
    // number.
    AddTags(PloverSettings());
    AssignTagId(GetTagByName("ManualFeedEx"), tag::ManualFeed);  // applications know it by both numbers
    // Leaves the constructor unless the option is set, so anything that each driver needs must
    // come before this line.
    if (!GetPrivateProfileInt("Options", "ExceptionHandler", 0, settingsFile)) return;
    static const OptionalLibrary support(supportLibrary, {"BvSetExceptionHandler"});  // stays
    if (auto* handle = support.Find<int(int, int, int)>("BvSetExceptionHandler")) handle(1, 1, 1);
}

namespace {

LANGID ChooseLanguage() {
    // The low ten bits of a language number are the language, the rest its region. 0x0807 gives
    // 0x07, which is in the list, and is kept with its region; 0x0413 gives 0x13, which isn't, and
    // becomes English.
    constexpr int primary = 0x3FF, ours[] = {0x04, 0x07, 0x09, 0x0A, 0x0C, 0x10, 0x11};
    constexpr LANGID english = 1033;
    const auto wanted = static_cast<LANGID>(ReadDriverNumber("iLanguage", LW1_GetLanguageId()));
    return std::ranges::count(ours, wanted & primary) ? wanted : english;
}

}  // namespace

void PloverDriverC::OnOpen() {
    // The log has to be started before the first LogStep, which writes to it.
    StartLog(ploverLog);
    const LogStep step("NewDriver");
    BriscaDriverC::OnOpen();
    language_.emplace(ChooseLanguage());
}

void PloverDriverC::OnStart() {
    constexpr int wakingUp = 30'000;  // milliseconds
    const LogStep step("StartDriver");
    BriscaDriverC::OnStart();
    // Throws when another program has the scanner, before the steps below set it up or reset it.
    ClaimScanner();
    if (const DWORD timeout = ReadHiddenSetting("SCSI Timeout"))
        device_.SetTimeout(static_cast<int>(timeout));
    // The default stays 32 bytes below what the connection can carry. Without a device that is
    // 65536 - 32 = 65504. A MaxTransferBytes among the scanner's settings takes its place.
    const std::size_t most = (device_.IsNoDevice() ? 0x10000 : device_.GetMaxTransferLength()) - 32;
    device_.mostBytes =
        static_cast<std::size_t>(ReadScannerNumber("MaxTransferBytes", static_cast<int>(most)));
    Log("m_MaxTransferBytes = %d", {device_.mostBytes});
    if (!device_.IsNoDevice()) {
        const LogStep initialising("SCSI InitializeScanner");
        // The connection is reset before the first command of the wake-up. If that fails, the
        // failure is only logged and the start goes on.
        device_.ResetConnection();
        // One that isn't ready yet can be set up all the same.
        const int failure = CatchError([&] { WakeUp(wakingUp); });
        if (failure) Log("InitializeScanner throw %d at StartDriver", {failure});
    }
    Identify();
    ReloadPageSizes();
    // The chosen size has to be the preferred one before the five tags are reset, as the reset
    // brings them back to their defaults.
    PreferChosenPageSize(State().capabilities);
    for (const char* name :
         {"PageSize", "XPositionInch", "YPositionInch", "ImageWidthInch", "ImageLengthInch"})
        GetTagByName(name).ResetAllCells();
    for (const int count : {tag::ScannedPages, tag::FedSheets}) GetTag(count).SetLong(0, 0);
    // Comes last, so that a start which throws further up leaves no timer behind.
    KeepAwake();
}

void PloverDriverC::OnClose() {
    const LogStep step("EndDriver");
    // Stops the timer first, so that no tick speaks to a scanner that is being closed.
    if (keepAwakeTimer_) KeepAwake(false);
    ForgetAdjustment();
    BriscaDriverC::OnClose();  // first: a scan may still need the panel, and nobody else the scanner
    panel_.Close();
}

static bool AllowsOtherPrograms() {
    // GetModuleHandle doesn't load the library; it finds it only when it is already in the
    // process. Without the library or its function the answer is no, and the claim is made.
    const HMODULE library = GetModuleHandle(supportLibrary);
    auto* isChecked = library ? FindExport<int()>(library, "BvIsMultiStartChecked") : nullptr;
    return isChecked && !isChecked();
}

// One program at a time works with a scanner, with as many drivers as it likes: another claim tells them that it is theirs.
void PloverDriverC::ClaimScanner() {
    if (AllowsOtherPrograms()) return;
    // Two drivers of one program may start at the same time. Each claim is a pair, and the test
    // below is only right when nobody gets between its two halves.
    static std::mutex oneByOne;
    const std::lock_guard alone(oneByOne);
    const std::string name = "QUORL_MUTEX_" + GetModuleScannerName();
    const std::string connection =
        name + (device_.IsNoDevice() ? "_None" : "_" + std::to_string(device_.GetAddress().target));
    // Both names are claimed, the one of the scanner and the one with its target number, such as
    // "_2" at the end. If another program holds either, the start fails.
    for (const std::string& place : {name, connection}) {
        DeviceClaim ofProgram((place + " in " + std::to_string(GetCurrentProcessId())).c_str());
        DeviceClaim claim(place.c_str());
        // If this is the program's first claim to the place and the place is taken already,
        // another program has it. If the program was there before, the place is its own and a
        // further driver may join.
        if (ofProgram.IsFirst() && !claim.IsFirst()) {
            Log("QEL_ERR_DRIVERBUSY: mutex " + place);
            throw error::DriverBusy;
        }
        KeepClaim(std::move(claim));
        // If the program's own mark went before the place, a driver starting in between would seem
        // to be the program's first, find the place taken and refuse its own program.
        KeepClaim(std::move(ofProgram));  // the last to go
    }
}

void PloverDriverC::Identify() {
    if (device_.IsNoDevice()) {
        features_ = {.product = "BRISCA VM-46", .version = {}, .hasImprinter = true};
        return;
    }
    // Set before anything is asked, because the questions below may break off at any of them. What
    // was read up to then stays, and the rest keeps these values.
    features_ = {.product = "BRISCA VM-46", .version = {}};
    device_.Understands([&] {  // who has no such page has no imprinter, and scans all the same
        const ScannerName name = device_.ReadName();
        features_.product = name.product;
        features_.version = name.version;
        VendorPage page;
        device_.Identify(page);
        features_.hasImprinter = page.Imprinter != 0;
        // A resolution of 0 gives an empty ratio instead of a division by zero. 3000 dots at 300
        // to the inch make 10 inches.
        const auto inches = [](std::uint32_t dots, std::uint32_t dotsPerInch) {
            return dotsPerInch ? SDKRatC(dots, dotsPerInch) : SDKRatC();
        };
        features_.widest = inches(page.WindowWidth, page.Basic_X_Resolution);
        features_.longest = inches(page.WindowLength, page.Basic_Y_Resolution);
    });
}

// ---- A scanner that nobody speaks to for long goes to sleep

namespace {

// Windows hands a timer function the timer's number and no pointer of ours, so this map leads from
// the number back to the driver. All drivers of the module share it, under its lock.
struct AwakeDrivers {
    std::mutex lock;
    std::map<UINT_PTR, PloverDriverC*> byTimer;
};
AwakeDrivers& Awake() {
    static AwakeDrivers drivers;
    return drivers;
}

void StayAwake(HWND, UINT, UINT_PTR timer, DWORD) {
    // Held during the whole call, so a driver that stops its timer on another thread waits until
    // the command is through. OnKeepAwake must therefore not call KeepAwake, which takes the same
    // lock. A tick that was still queued when its timer was stopped finds no entry and does
    // nothing.
    const std::lock_guard lock(Awake().lock);
    const auto driver = Awake().byTimer.find(timer);
    if (driver != Awake().byTimer.end()) driver->second->OnKeepAwake();
}

}  // namespace

void PloverDriverC::KeepAwake(bool on) {
    constexpr UINT period = 300'000;
    const std::lock_guard lock(Awake().lock);
    // An earlier timer goes first, so that repeated calls leave one timer and one entry for each
    // driver.
    if (keepAwakeTimer_) {
        Awake().byTimer.erase(keepAwakeTimer_);
        KillTimer(0, keepAwakeTimer_);
    }
    // 300,000 milliseconds are five minutes. The timer has no window, so it ticks only while the
    // thread that set it runs messages. If SetTimer fails it returns 0, which counts as having no
    // timer.
    keepAwakeTimer_ = on && !device_.IsNoDevice() ? SetTimer(0, 0, period, StayAwake) : 0;
    if (keepAwakeTimer_) Awake().byTimer[keepAwakeTimer_] = this;
}

void PloverDriverC::OnKeepAwake() {
    // A scan keeps the scanner busy anyway, and a lent one belongs to somebody else. A failure is
    // dropped; the next tick tries again.
    if (!IsScanning() && !isLent_) CatchError([&] { device_.SendCmd(scsi::TestUnitReadyCDB()); });
}

void PloverDriverC::LendScanner() {
    // Set before the connection is given up, so that the timer stops sending commands over it.
    isLent_ = true;
    GetTagByName("DisableTimer").SetLong(0, 1);  // dialogs don't ask the scanner meanwhile
    panel_.Tell(ScanPanel::State::Busy);
    device_.ReleaseConnection();
}

void PloverDriverC::TakeScannerBack() {
    isLent_ = false;
    CatchError([&] {  // whoever speaks to it next hears that it's gone
        ReconnectScanner();
        device_.ResetConnection();
    });
    // Runs even when reconnecting failed, since CatchError holds the failure back. Dialogs and
    // panel would otherwise stay blocked.
    GetTagByName("DisableTimer").SetLong(0, 0);
    panel_.Tell(ScanPanel::State::Ready);
}
