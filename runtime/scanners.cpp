// The scanner that the user works with: one of the installed drivers.
#include <algorithm>
#include <cstring>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/controls/controls.h"
#include "platform/scsi/scsi_unit.h"
#include "platform/system/ini.h"
#include "platform/system/loaded_module.h"
#include "platform/system/registry.h"
#include "platform/system/resources.h"
#include "platform/system/text.h"
#include "platform/window/dialog.h"
#include "platform/window/wait_cursor.h"
#include "platform/window/window_messages.h"
#include "runtime/handles.h"
#include "runtime/link_errors.h"
#include "runtime/resource.h"
#include "runtime/scanner_choice.h"

namespace {

constexpr char settingsKey[] = "Software\\Orrinlatt\\OSKA";
constexpr char scannerValue[] = "Scanner";
constexpr char overNetwork[] = "NET - ";          // begins a connection
constexpr char driverSettings[] = "setscan.ini";  // a section for each driver
constexpr UINT seriesText = 129,
               firstModelText = 150;  // a driver's names for all its scanners, for each model

// One row of the list. A driver gives a row for each connection of a model, or a single row with
// an empty connection when the model isn't connected. Values read back from the settings leave
// both flags false.
struct Scanner {
    std::string driver;
    std::string model;
    std::string connection;
    bool isConnected = false;
    bool isOneOfSeveral = false;  // of its model: the connection tells which one it is

    // One of another computer is "Ruvudaz TK-38, Desk at reception".
    bool IsShared() const { return connection.starts_with(overNetwork); }
    // The plain model is enough while it's the single one at this computer. A model at "SCSI 3"
    // and again at "SCSI 5" needs the place to tell the rows apart, and a shared one is named with
    // its place even when it's alone.
    std::string Name() const { return IsShared() || isOneOfSeveral ? PlacedName() : model; }
    std::string PlacedName() const {
        // The array's size counts its terminating null, so one less is cut: "NET - Desk" becomes
        // "Desk", while "SCSI 3" stays whole.
        return model + ", " + connection.substr(IsShared() ? std::size(overNetwork) - 1 : 0);
    }
    std::string Shown() const { return isConnected ? Name() + " " + Translated("(connected)") : Name(); }
    // The parts count in order: another driver is 0 even if the model's name is the same, the same
    // driver 1, the same model too 2, and the same connection as well 3. FillList marks the row
    // with the highest value.
    int LikenessTo(const Scanner& other) const {
        if (driver != other.driver) return 0;
        if (model != other.model) return 1;
        return connection == other.connection ? 3 : 2;
    }
};

// What the driver finds when it is asked for its scanners: "Heron H-20 on SCSI 3".
std::vector<std::string> FindConnected(const std::string& driver) {
    std::vector<std::string> found;
    OpenModule module;
    if (module.Open(driver) < 0) return found;
    // Stays 0 if the driver doesn't answer, so the loop is skipped and the driver counts as having
    // found nothing.
    WORD count = 0;
    module.record.Send(message::GetChoiceCount, tag::Configuration, &count);
    for (int i = 0; i < count; ++i) {
        char scanner[MAX_PATH] = "";
        module.record.Send(message::GetChoiceText, TagParameter(tag::Configuration, i), scanner);
        found.emplace_back(scanner);
    }
    return found;
}

// The result has at least one name, which InstalledScanners relies on to get a row for each
// driver. A driver that can't be loaded, or has no usable names, goes by its file name.
std::vector<std::string> ModelsOf(const std::string& driver) {
    const HMODULE module = LoadLibrary((driver + ".qxn").c_str());
    if (!module) return {driver};
    std::vector<std::string> models;
    // Model names have consecutive numbers from firstModelText on; the first missing or empty one
    // ends them, so a gap would hide those behind it.
    for (UINT text = firstModelText;; ++text) {
        const auto model = FindString(module, text);
        if (!model || model->empty()) break;
        models.push_back(*model);
    }
    // With no more than one model, the name of the series is preferred. That name can differ from
    // the one in the driver's own answers, and then the row in the list isn't matched with a
    // connection.
    if (models.size() < 2) {
        const auto series = FindString(module, seriesText);
        if (series && !series->empty()) models = {Translated(*series)};
    }
    FreeLibrary(module);
    return models.empty() ? std::vector{driver} : models;
}

// The connected ones first.
std::vector<Scanner> InstalledScanners() {
    const WaitCursor wait;
    const ScannerSearch search;
    std::vector<Scanner> scanners;
    for (const std::string& folder : ModuleFolders()) {
        // With an error code, a folder that doesn't exist or can't be opened gives an empty loop
        // instead of an exception.
        std::error_code ignored;
        for (const auto& entry : std::filesystem::directory_iterator(folder, ignored)) {
            if (!EqualNoCase(entry.path().extension().string(), ".qxn")) continue;
            const std::string driver = ToUpper(entry.path().stem().string());
            // The first folder that has a driver wins. Names are put in capitals before they're
            // compared, so the same file in a later folder isn't listed again under another
            // spelling.
            if (std::ranges::find(scanners, driver, &Scanner::driver) != scanners.end()) continue;
            const std::vector<std::string> connected = FindConnected(driver);
            for (const std::string& model : ModelsOf(driver)) {
                // Includes the " on " behind the model, so that "TK-3" doesn't take "TK-37 on SCSI
                // 3" for one of its own. What follows this start is the connection.
                const std::string start = ScannerChoice{model, ""}.Text();
                std::vector<std::string> connections;
                for (const std::string& scanner : connected)
                    if (scanner.starts_with(start)) connections.push_back(scanner.substr(start.size()));
                const bool isConnected = !connections.empty();
                // Shared scanners don't count here, since their names show the place anyway. One
                // on "SCSI 3" and one on "NET - Desk" leave this false; "SCSI 3" and "SCSI 5" make
                // it true.
                const bool areSeveral = std::ranges::count_if(connections, [](const std::string& connection) {
                                            return !connection.starts_with(overNetwork);
                                        }) > 1;
                // One empty connection keeps a model that is switched off in the list, where it
                // can still be chosen.
                if (!isConnected) connections = {""};
                for (const std::string& connection : connections)
                    scanners.push_back({driver, model, connection, isConnected, areSeveral});
            }
        }
    }
    const auto isBefore = [](const Scanner& one, const Scanner& other) {  // "s85" before "s115"
        if (one.isConnected != other.isConnected) return one.isConnected;
        // Compares runs of digits by their value, and in capitals so that upper and lower case
        // sort together.
        return strverscmp(ToUpper(one.Shown()).c_str(), ToUpper(other.Shown()).c_str()) < 0;
    };
    std::ranges::sort(scanners, isBefore);
    return scanners;
}

// What the dialog and the functions around it share. The chosen scanner is a copy, not a pointer
// into the list, because ManageNetwork replaces the list while the dialog is open.
struct Selection {
    std::vector<Scanner> scanners;
    Scanner chosen;
};

// Row i of the list box has to be scanners[i], as MarkedScanner turns the row's index back into a
// scanner. A list box that sorted its rows itself would break that.
void FillList(HWND dialog, const Selection& selection) {
    const HWND list = GetDlgItem(dialog, SCANNER_LIST);
    SendMessage(list, LB_RESETCONTENT, 0, 0);
    const std::vector<Scanner>& scanners = selection.scanners;
    for (const Scanner& scanner : scanners)
        SendMessage(list, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(scanner.Shown().c_str()));
    // The first of equals wins. With nothing selected before, every likeness is 0 and the top row
    // is marked, which is a connected scanner if there is one.
    const auto current = std::ranges::max_element(
        scanners, {}, [&](const Scanner& scanner) { return scanner.LikenessTo(selection.chosen); });
    const auto index = current - scanners.begin();
    SendMessage(list, LB_SETCURSEL, static_cast<WPARAM>(index), 0);
    EnableWindow(GetDlgItem(dialog, IDOK), !scanners.empty());
}

// Null if no row is marked, as LB_ERR is negative. The pointer leads into the list and ends with
// it, so callers copy the scanner before they change the list.
Scanner* MarkedScanner(HWND dialog, Selection& selection) {
    const LRESULT index = SendMessage(GetDlgItem(dialog, SCANNER_LIST), LB_GETCURSEL, 0, 0);
    const bool isMarked = index >= 0 && index < static_cast<LRESULT>(selection.scanners.size());
    return isMarked ? &selection.scanners[static_cast<std::size_t>(index)] : nullptr;
}

// Drivers show the network manager; the marked scanner's can share that one. Not all know it.
void ShowNetworkManager(HWND dialog, const std::vector<Scanner>& scanners, const Scanner& marked) {
    const auto shows = [&](const Scanner& scanner) {
        OpenModule module;
        WORD type = 0;
        // A driver that can't be opened, or that doesn't know the tag for local scanners, is
        // passed over, and the next one gets its turn.
        if (module.Open(scanner.driver) < 0 ||
            module.record.Send(message::GetType, tag::LocalScanner, &type) < 0)
            return false;
        module.record.Send(message::SetScannerId, reinterpret_cast<WPARAM>(scanner.model.c_str()));
        module.record.Send(message::ShowNetworkManager, dialog);
        return true;
    };
    // The search stops at the first driver that was asked to show the manager, so the user doesn't
    // get one window after another.
    if (!shows(marked)) std::ranges::any_of(scanners, shows);
}

// What has come into the list is marked.
void ManageNetwork(HWND dialog, Selection& selection) {
    const Scanner* const marked = MarkedScanner(dialog, selection);
    if (!marked) return;
    selection.chosen = *marked;
    ShowNetworkManager(dialog, selection.scanners, selection.chosen);
    // The new search runs before the old list is handed over, and the old one is kept to tell what
    // has been added.
    const std::vector<Scanner> before = std::exchange(selection.scanners, InstalledScanners());
    const auto isNew = [&](const Scanner& scanner) {
        // Judged by the connection alone: a shared scanner counts as new if no row had its
        // connection before, whatever its model.
        return scanner.IsShared() &&
               std::ranges::find(before, scanner.connection, &Scanner::connection) == before.end();
    };
    const auto added = std::ranges::find_if(selection.scanners, isNew);
    // If nothing was added, the scanner marked before stays chosen, and FillList finds it again or
    // the one most like it.
    if (added != selection.scanners.end()) selection.chosen = *added;
    FillList(dialog, selection);
    SetFocus(GetDlgItem(dialog, SCANNER_LIST));
}

INT_PTR ScannersDialog(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        // The selection belongs to the caller of DialogBoxParam, which waits until the dialog
        // ends, so the pointer holds for as long as the dialog does.
        SetWindowLongPtr(dialog, DWLP_USER, lParam);
        LW1_LocalizeWindow(dialog);
        FillList(dialog, *reinterpret_cast<Selection*>(lParam));
        return TRUE;
    }
    // Messages that come before WM_INITDIALOG leave here, before the selection is fetched, for it
    // isn't stored yet.
    if (message != WM_COMMAND) return FALSE;
    const bool doubleClicked = LOWORD(wParam) == SCANNER_LIST && HIWORD(wParam) == LBN_DBLCLK;
    auto& selection = *reinterpret_cast<Selection*>(GetWindowLongPtr(dialog, DWLP_USER));
    if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, IDCANCEL);
    if (LOWORD(wParam) == NETWORK_SCANNERS) return ManageNetwork(dialog, selection), TRUE;
    if (LOWORD(wParam) != IDOK && !doubleClicked) return FALSE;

    const Scanner* const marked = MarkedScanner(dialog, selection);
    // A double click or OK without a marked row leaves the dialog open.
    if (!marked) return TRUE;
    selection.chosen = *marked;
    EndDialog(dialog, IDOK);
    return TRUE;
}

Scanner ScannerOf(const std::string& driver) {
    return {driver, ReadIniText(driver.c_str(), "Model", "", driverSettings),
            ReadIniText(driver.c_str(), "Connection", "", driverSettings)};
}

// The registry holds no more than the driver's name; model and connection are in that driver's
// section of the settings file. So a driver that is selected again still has its last scanner.
Scanner SelectedScanner() {
    return ScannerOf(ReadRegistryText(HKEY_CURRENT_USER, settingsKey, scannerValue).value_or(""));
}

bool KeepDriver(const std::string& driver) {
    return WriteRegistryText(HKEY_CURRENT_USER, settingsKey, scannerValue, driver);
}

bool KeepModel(const Scanner& scanner) {
    return WriteIniValues(scanner.driver.c_str(),
                          {{"Model", scanner.model}, {"Connection", scanner.connection}}, driverSettings);
}

// A driver that has had another of its scanners looks for this one when it starts. One that has a single model may call it
// otherwise in the list, unless it has found it. Until it has scanned there, a place on the bus tells no more than which one of
// several it is.
bool Keep(const Selection& selection) {
    const auto& [driver, model, connection, isConnected, hasTwins] = selection.chosen;
    const bool isOneOfSeveral = std::ranges::count(selection.scanners, driver, &Scanner::driver) > 1;
    const Scanner before = ScannerOf(driver);
    // A scanner that is switched off has no connection, and that alone doesn't count as a change:
    // with the same model, the connection in the file is left as it was.
    const bool isOther =
        !EqualNoCase(before.model, model) || (!connection.empty() && before.connection != connection);
    const bool isNamed = isOneOfSeveral || isConnected;
    Scanner kept = selection.chosen;
    // A single TK-37 on "SCSI 3" is written with an empty connection. The comparison above used
    // the full one, so a file that already says "SCSI 3" for this model isn't touched.
    if (!hasTwins && connection.starts_with("SCSI")) kept.connection.clear();
    // The model is written first. If that fails, the registry still names the driver that was
    // selected before.
    return !(isNamed && isOther && !KeepModel(kept)) && KeepDriver(driver);
}

}  // namespace

// A setup may have taken it away since it was selected.
static bool IsInstalled(const std::string& driver) {
    return !FindModuleFile(driver + ".qxn", reinterpret_cast<const void*>(&IsInstalled)).empty();
}

// The buffer must hold MAX_PATH characters. The name is copied before the driver's file is looked
// for, so a caller gets it even when the result says that the driver isn't installed.
ResultWord QelDrvGetScanName(HWND, char* name) {
    const std::string scanner = SelectedScanner().driver;
    if (!name || scanner.empty()) return MakeResult(error::NoConfiguration, 0);
    CopyText(scanner, name, MAX_PATH);
    return IsInstalled(scanner) ? 0 : MakeResult(error::NoConfiguration, 0);
}

static bool IsOfComputer(const Scanner& scanner, const std::string& computer) {
    return std::ranges::any_of(ListNetworkScanners(), [&](const NetworkScanner& shared) {
        return EqualNoCase(shared.computer, computer) && scanner.connection == overNetwork + shared.name;
    });
}

// The name can be a computer's, with an "@" in it, or a scanner's as the list shows it, or empty
// for the one that is connected. In each case exactly one scanner must fit, or nothing is
// selected.
ResultWord SelectScannerByName(const std::string& name, std::vector<std::string>* offered) {
    const bool isComputer = name.find('@') != name.npos && IsComputerName(name);
    if (const int error = isComputer ? LinkError(AddComputer(name)) : 0) return MakeResult(error, 0);
    Selection selection{InstalledScanners(), {}};
    std::vector<Scanner>& scanners = selection.scanners;
    // Narrowing comes before the names are offered and counted, so the caller sees just this
    // computer's scanners, and two of them are as ambiguous as two of the same name.
    if (isComputer)
        std::erase_if(scanners, [&](const Scanner& scanner) { return !IsOfComputer(scanner, name); });
    if (isComputer && scanners.empty())
        return MakeResult(error::NoModule, 0);  // their drivers are only there
    const bool hasOwn = std::ranges::any_of(
        scanners, [](const Scanner& scanner) { return scanner.isConnected && !scanner.IsShared(); });
    const auto isMeant = [&](const Scanner& scanner) {  // by its place also while its twins are switched off
        if (isComputer) return true;
        // Scanners at this computer go before shared ones: with one on SCSI and two shared, the
        // SCSI one is meant. With two shared and none here, the choice stays open and fails.
        if (name.empty()) return scanner.isConnected && !(hasOwn && scanner.IsShared());
        const std::string names[] = {scanner.Name(), scanner.Shown(), scanner.PlacedName()};
        return std::ranges::any_of(names, [&](const std::string& own) { return EqualNoCase(name, own); });
    };
    // Names are added behind what the caller's list has already, and before the choice is checked,
    // so that after NoConfiguration the caller can show what there is.
    if (offered) std::ranges::transform(scanners, std::back_inserter(*offered), &Scanner::Shown);
    if (std::ranges::count_if(scanners, isMeant) != 1) return MakeResult(error::NoConfiguration, 0);
    selection.chosen = *std::ranges::find_if(scanners, isMeant);
    return Keep(selection) ? 0 : MakeResult(error::WriteFailed, 0);
}

// The selection is read now and held by the returned function, which puts it back when it's
// called. The driver's section is written again only if it has changed by then.
std::function<void()> SelectionAsItIs() {
    return [before = SelectedScanner()] {
        const Scanner now = ScannerOf(before.driver);
        if (now.model != before.model || now.connection != before.connection) KeepModel(before);
        KeepDriver(before.driver);
    };
}

ResultWord QelDrvSelectScanner(HWND owner) {
    Selection selection{InstalledScanners(), SelectedScanner()};
    const HINSTANCE runtime = ModuleFromAddress(reinterpret_cast<const void*>(&ScannersDialog));
    const INT_PTR result =
        DialogBoxParam(runtime, "DlgScanners", owner, ScannersDialog, reinterpret_cast<LPARAM>(&selection));
    // A negative result means that the dialog couldn't be shown, which is told apart from the
    // user's cancelling.
    if (result != IDOK) return MakeResult(result < 0 ? error::General : error::Cancelled, 0);
    return Keep(selection) ? 0 : MakeResult(error::WriteFailed, 0);
}
