// "Adjust scanner...": a program of its own evens out the lights of a KT-41. Meanwhile the driver leaves its scanner alone.
// The program wants paper before it looks for a scanner, so it isn't started without one.
#include <map>
#include <mutex>
#include <optional>

#include "drivers/brisca/adjustable_scanner.h"
#include "drivers/brisca/maker_files.h"
#include "drivers/brisca/plover/dialogs.h"
#include "platform/system/paths.h"
#include "platform/system/processes.h"
#include "platform/system/threads.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"
#include "platform/window/message.h"
#include "platform/window/window.h"
#include "runtime/lw1.h"

namespace {

// The process handle belongs to the entry, and whoever takes the entry out of the map closes it.
// The driver is only referred to, so ForgetAdjustment has to run before it goes.
struct Adjustment {
    PloverDriverC& driver;
    HANDLE process;
    HWND dialog, focus;
};
std::mutex lock;
std::map<UINT_PTR, Adjustment> running;  // by their timers

void EnableDialog(HWND dialog, bool on) {
    constexpr int own = 1042;
    for (const int control : {IDOK, IDCANCEL, own})
        if (const HWND window = GetDlgItem(dialog, control)) EnableWindow(window, on);
}

// That of this timer, when it has ended.
std::optional<Adjustment> TakeEnded(UINT_PTR timer) {
    // Looking and removing happen under one lock, so ForgetAdjustment can't close the handle in
    // between. The copy lets the caller work on without the lock.
    const std::lock_guard hold(lock);
    const auto found = running.find(timer);
    DWORD code = 0;
    // A process that can't be asked counts as ended; otherwise its scanner would stay lent.
    if (found == running.end() || (GetExitCodeProcess(found->second.process, &code) && code == STILL_ACTIVE))
        return std::nullopt;
    const Adjustment ended = found->second;
    running.erase(found);
    return ended;
}

void LookWhetherItRuns(HWND, UINT, UINT_PTR timer, DWORD) {
    brisca::Log("CheckMaintenanceAppProc");
    const std::optional<Adjustment> found = TakeEnded(timer);
    if (!found) return;
    const Adjustment& ended = *found;
    // The timer would go on ticking, so it is stopped as soon as the entry is out of the map.
    KillTimer(0, timer);
    CloseHandle(ended.process);
    ended.driver.TakeScannerBack();
    // A disabled control can't take the focus, so the dialog is enabled first.
    EnableDialog(ended.dialog, true);
    SetFocus(ended.focus);
}

int Tell(HWND owner, const char* text) {
    MessageBox(owner, Localised(text).c_str(), Localised("Scanner Adjustment").c_str(),
               MB_OK | MB_ICONWARNING);
    return error::General;
}

}  // namespace

// Impatient users close the driver while the program runs.
void PloverDriverC::ForgetAdjustment() {
    const std::lock_guard hold(lock);
    // Closing the handle doesn't end the program, it only stops the watching. Entries of other
    // drivers stay.
    std::erase_if(running, [this](const auto& entry) {
        const auto& [timer, adjustment] = entry;
        if (&adjustment.driver != this) return false;
        KillTimer(0, timer);
        CloseHandle(adjustment.process);
        return true;
    });
}

static LRESULT AdjustScanner(SDKDriverBaseC* base, LPARAM button) {
    constexpr UINT period = 500;
    PloverDriverC& driver = Plover(base);
    const HWND dialog = GetParent(static_cast<HWND>(button));
    // While a program has the scanner, a second press is refused without a message.
    if (driver.IsScannerLent()) return error::General;
    const auto program = brisca::FindMakerFile("shading.exe");
    if (!program || !AdjustableScannerC().Find()) return Tell(dialog, "No scanner adjustment available."), 0;

    const ScannerAddress& scanner = driver.Device().GetAddress();
    const std::string command = FillIn("\"%s\" -card %d -target %d -lang %d -ignore_multiple",
                                       {*program, scanner.adapter, scanner.target, LW1_GetLanguageId()});
    const std::string folder = FolderOf(*program);
    // Lent before the program starts, so that both never use the scanner at once. Each failure
    // below has to take it back.
    driver.LendScanner();
    const STARTUPINFO startup;
    PROCESS_INFORMATION process;
    if (!CreateProcess(nullptr, command.c_str(), nullptr, nullptr, FALSE, 0, nullptr, folder.c_str(),
                       &startup, &process)) {
        driver.TakeScannerBack();
        return Tell(dialog, "Could not execute scanner adjustment."), 0;
    }
    // Without a window the system chooses the timer's number itself, and that number is the key in
    // the map.
    const UINT_PTR timer = SetTimer(0, 0, period, LookWhetherItRuns);
    if (!timer) {  // nobody would notice its end
        CloseHandle(process.hThread);
        CloseHandle(process.hProcess);
        driver.TakeScannerBack();
        return error::General;
    }
    brisca::Log("SDKMaintenanceFunc: timer id = %d", {timer});
    brisca::Log("hProcess = %#08x, hThread = %#08x, dwProcessId = %#08x, dwThreadId = %#08x",
                {process.hProcess, process.hThread, process.dwProcessId, process.dwThreadId});
    {
        const std::lock_guard hold(lock);
        // The focus is noted before EnableDialog disables the button that has it. A tick that came
        // before the entry would find nothing and wait for the next.
        running.emplace(timer, Adjustment{driver, process.hProcess, dialog, GetFocus()});
    }
    // Only the process is watched, so its thread handle can go at once.
    CloseHandle(process.hThread);
    EnableDialog(dialog, false);
    return 0;
}

ExportTable MaintenanceDialogs() {
    return {{"SDKMaintenanceFunc", AdjustScanner}};
}
