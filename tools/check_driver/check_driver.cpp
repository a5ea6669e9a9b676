// Opens a driver as each of its models, without a scanner, and tells what is wrong: dialogs that don't open, texts that are
// cut off, controls that are in each other's way, texts that have no translation. With drivers of the kit also settings
// whose default isn't offered or whose rules fail, and what doesn't come back from a settings file, isn't kept by a dialog,
// or is changed by a scan.
//
//     build/modules/check_driver kestrel
//     build/modules/check_driver kestrel pictures                  saves pictures/kestrel-150-SETDIALOG.png and so on
//     build/modules/check_driver kestrel pictures 5048=1 1110=1    with these settings, given by their numbers
//     SCANNING_LANGUAGE=de_DE build/modules/check_driver kestrel   in German
//     ... kestrel --unfinished                                     names what isn't translated, but calls it no fault
//
// The settings of this computer stay as they are.
#include <stdlib.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <filesystem>
#include <functional>
#include <iterator>
#include <map>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "kit/driver_checks.h"
#include "platform/dialogs/dialog_faults.h"
#include "platform/system/debug.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/resources.h"
#include "platform/window/testing.h"
#include "platform/window/window.h"
#include "runtime/errors.h"
#include "runtime/lw1.h"
#include "tools/capture/install.h"
#include "tools/check_driver/dialog_use.h"
#include "tools/check_driver/scan_use.h"
#include "tools/check_driver/setting_use.h"
#include "tools/check_driver/translations.h"

namespace {

constexpr int firstModel = 150;  // of the models' names in a driver's string table

// The map sorts the settings: "5048=1 1110=1" is sent as 1110 first, then 5048, whatever the order
// on the command line. The last value given for a number counts.
struct Request {
    std::string driver;
    std::filesystem::path folder;  // empty: no pictures
    bool isTranslated = true;
    std::map<int, LONG> settings;
};

// One model of the driver, open as long as this lives.
class OpenModel {
  public:
    // Faults met here are counted by Complain, and Check() then ends at its first line. Model and
    // connection must be in setscan.ini before the module is opened below.
    OpenModel(const Request& request, HMODULE module, int number, const std::string& name,
              Translations& translations)
        : request_(request), module_(module), number_(number), translations_(translations) {
        translations_.AddName(name);
        translations_.AddName(name + " on None");  // so applications call it, too
        WritePrivateProfileString(request.driver.c_str(), "Model", name.c_str(), "setscan.ini");
        WritePrivateProfileString(request.driver.c_str(), "Connection", "None", "setscan.ini");
        isOpen_ = LW1_OpenModule(0, request.driver.c_str(), &driver_) >= 0;
        // Linking is tried only after opening has worked. isOpen_ tells of the opening alone, so
        // that the destructor also closes a module that opened but couldn't be linked.
        if (!isOpen_ || LW1_LinkModule(&driver_, 0, LPARAM{0}) < 0)
            Complain("it doesn't start. " + trace_.Text());
        translations_.AddLoaded();
    }
    ~OpenModel() {
        if (isOpen_) LW1_CloseModule(&driver_);
    }

    // The order matters: choices and scans are checked before the requested settings are sent, so
    // that these affect the dialogs alone. MissingSettings comes last because it reads what was
    // traced in all the steps before it. The message boxes are printed for information and don't
    // count as faults.
    int Check() {  // the number of faults
        if (faults_ > 0) return faults_;
        if (!checks_) {  // it isn't built on the kit
            // Without checks there is no list of controls or settings to compare, so opening the
            // setup dialog and looking at its pages is all that can be done.
            CheckDialog("setup", [this] { driver_.Send(message::ShowSetupDialog, 0, LPARAM{0}); });
            return faults_;
        }
        std::vector<std::string> faults;
        checks_->findFaults(*Driver(), faults);
        for (const std::string& fault : faults) Complain(fault);
        CheckChoices();
        CheckScans();
        for (const auto& [setting, value] : request_.settings) driver_.Send(message::SetLong, setting, value);
        for (const std::string& dialog : DialogNames(module_))
            if (!IsVariant(dialog)) {
                // Holds references to the loop's dialog name, so it must not be kept beyond this
                // round.
                const auto show = [&] { showDialog_(Driver(), reinterpret_cast<LPARAM>(dialog.c_str())); };
                // A dialog that opens is also used, even when its pages have faults; one that
                // doesn't open has been reported already.
                if (CheckDialog(dialog, show)) UseDialog(dialog, show);
            }
        for (const std::string& fault : MissingSettings()) Complain(fault);
        for (const ShownMessage& box : user_.messages())
            std::printf("message: %s: %s\n", box.caption.c_str(), box.text.c_str());
        return faults_;
    }

  private:
    using ShowDialog = LRESULT(SDKDriverBaseC* driver, LPARAM name);

    // Null means that the driver doesn't export SDKCheckFunc; Check() and CheckDialog() both ask
    // for this before they use checks_.
    static const DriverChecks* FindChecks(HMODULE module) {
        const auto checks = FindExport<const DriverChecks&()>(module, "SDKCheckFunc");
        return checks ? &checks() : nullptr;
    }

    static bool IsVariant(const std::string& dialog) {  // SETDIALOG_151: opens in place of SETDIALOG
        // In "SETDIALOG_151" the last character that is no digit is the "_" at 9, and digits
        // follow: a variant. "SETDIALOG2" has a "G" there, "SETDIALOG_" has nothing behind it, and
        // a name of digits alone gives npos; these are none.
        const std::size_t end = dialog.find_last_not_of("0123456789");
        return end != std::string::npos && end + 1 < dialog.size() && dialog[end] == '_';
    }

    // False: it doesn't open.
    bool CheckDialog(const std::string& dialog, const std::function<void()>& show) {
        bool isThere = false;
        std::vector<std::string> faults;
        ModalScript user;
        // Runs while show() is still waiting for the dialog. So it has to end the dialog itself,
        // by Cancel after the pages are looked at; otherwise show() wouldn't come back.
        user.onDialog([&](HWND window) {
            isThere = true;
            faults = CheckPages(window, PicturePath(dialog), [this](HWND page) {
                // The faults of one page; the outer list of the same name takes what CheckPages
                // returns for the dialog.
                std::vector<std::string> faults;
                if (checks_) checks_->findControlFaults(*Driver(), faults);
                std::ranges::move(FindDialogFaults(page), std::back_inserter(faults));
                std::ranges::move(translations_.FindForeign(TextsOf(page)), std::back_inserter(faults));
                return faults;
            });
            SendMessage(window, WM_COMMAND, IDCANCEL, 0);
        });
        // Begun just before show(), so that a complaint quotes what was traced for this dialog and
        // not everything since the driver was opened.
        const DebugCapture trace;
        show();
        if (!isThere) Complain(dialog + " doesn't open. " + trace.Text());
        for (const std::string& fault : faults) Complain(dialog + ": " + fault);
        return isThere;
    }

    // Uses the dialog in two ways. First everything in it is changed, once, from the present
    // settings; then it is opened and closed with OK under several mixtures of settings. Both
    // leave changed settings behind, hence the saving and restoring around each.
    void UseDialog(const std::string& dialog, const std::function<void()>& show) {
        const auto controls = [this] {
            std::vector<ControlState> controls;
            checks_->listControls(*Driver(), controls);
            return controls;
        };
        driver_.Send(message::SaveTagValues);
        DialogUse use(controls, [this] { return GetSettings(false); });
        std::set<std::string> lies = use.FindLies(show);
        driver_.Send(message::RestoreTagValues);

        const unsigned mixtures = number_ == firstModel ? 8 : 0;  // the others have the same dialogs
        // This one compares by ReadAll, which asks for each window's settings by number, while the
        // one above compares what the driver's checks list.
        DialogUse look(controls, [this] { return ReadAll(driver_); });
        for (unsigned mixture = 0; mixture < mixtures; ++mixture) {
            // Saved and restored within the loop, so that each mixture starts from the same
            // settings and doesn't depend on the one before.
            driver_.Send(message::SaveTagValues);
            ChooseMixture(driver_, mixture);
            // A lie that several mixtures bring out in the same words is reported once; with other
            // values in it, it counts as another.
            lies.merge(look.FindChanges(show));
            driver_.Send(message::RestoreTagValues);
        }
        for (const std::string& lie : lies) Complain(dialog + ": " + lie);
    }

    // Names with a typing mistake read as 0.
    std::set<std::string> MissingSettings() const {
        // A set, because the same line may be traced many times while dialogs and scans ask again;
        // it is one fault.
        std::set<std::string> faults;
        std::istringstream trace(trace_.Text());
        for (std::string line; std::getline(trace, line);)
            if (line.find("has no setting") != std::string::npos) faults.insert(line);
        return faults;
    }

    std::map<std::string, std::string> GetSettings(bool onlyKept) const {
        std::map<std::string, std::string> settings;
        checks_->listSettings(*Driver(), settings, onlyKept);
        return settings;
    }

    // Without a scanner pages are never compressed, which is no order for the next ones.
    void CheckScans() {
        driver_.Send(message::SaveTagValues);
        // Each entry is samples, bits and compression: {3, 8, 1} asks for three samples of eight
        // bits with compression 1.
        for (const auto [samples, bits, compression] : {std::array{1, 1, 4}, {1, 8, 1}, {3, 8, 1}}) {
            driver_.Send(message::SetLong, tag::SamplesPerPixel, samples);
            driver_.Send(message::SetLong, tag::BitsPerSample, bits);
            driver_.Send(message::SetLong, tag::Compression, compression);
            // Read after the three values are sent, so a scan is measured against what the driver
            // made of them, not against what was asked. Settings that are listed only before or
            // only after the scan are passed over.
            const auto before = GetSettings(true);
            ScanSome(driver_);
            for (const auto& [name, value] : GetSettings(true))
                if (const auto chosen = before.find(name); chosen != before.end() && chosen->second != value)
                    Complain("a scan changes " + name + ": " + chosen->second + " -> " + value);
        }
        driver_.Send(message::RestoreTagValues);
    }

    void CheckChoices() {
        std::vector<std::string> texts;
        checks_->listChoices(*Driver(), texts);
        for (const std::string& fault : translations_.FindForeign(texts)) Complain("settings: " + fault);
    }

    std::string PicturePath(const std::string& dialog) const {  // without ".png"
        // An empty path asks CheckPages for no pictures. Otherwise the name is also printed, so
        // that the output tells which pictures belong to the faults that follow.
        if (request_.folder.empty()) return "";
        const std::string name = request_.driver + "-" + std::to_string(number_) + "-" + dialog;
        std::puts(name.c_str());
        return (request_.folder / name).string();
    }

    // Each fault of a model goes through here, so the number that Check() returns agrees with what
    // is printed. The constructor may call it already, since faults_ is set before its body runs.
    void Complain(const std::string& fault) {
        ++faults_;
        std::printf("%s, model %d: %s\n", request_.driver.c_str(), number_, fault.c_str());
    }

    // The casts check nothing: this holds only for an open driver that is built on the kit.
    // Check() returns earlier for others, and CheckDialog() asks for checks_ first.
    SDKDriverBaseC* Driver() const {
        return static_cast<SDKDriverBaseC*>(static_cast<SDKHandleBlock*>(driver_.context)->driver);
    }

    // The order of the members counts. The trace comes first, so that it already listens when the
    // constructor opens the driver, and module_ must stand before showDialog_ and checks_, which
    // are looked up in it.
    const DebugCapture trace_;
    const Request& request_;
    const HMODULE module_;
    ShowDialog* const showDialog_ = FindExport<ShowDialog>(module_, "SDKShowDialogFunc");
    const DriverChecks* const checks_ = FindChecks(module_);
    const int number_;
    Translations& translations_;
    ModuleRecord driver_;
    bool isOpen_ = false;
    ModalScript user_;
    int faults_ = 0;
};

// What the driver asks and reports: from its string table, or else the runtime's words.
int CheckStrings(HMODULE module, const Request& request, Translations& translations) {
    // Numbers 400 to 4399 are texts, 4400 to 5000 errors, both ends included. They are kept apart
    // because only errors have a limit of length.
    constexpr int firstText = 400, firstError = 4400, last = 5000;
    std::vector<std::string> texts, errors;
    for (int number = firstText; number <= last; ++number) {
        // Emptied for each number, so that words of the number before can't be taken for this
        // one's.
        char ofRuntime[maximumErrorText] = "";
        LW1_GetErrorText(0, nullptr, MakeResult(-number, 0), ofRuntime, sizeof(ofRuntime));
        const std::string text = FindString(module, static_cast<UINT>(number)).value_or(ofRuntime);
        (number < firstError ? texts : errors).push_back(text);
    }
    std::vector<std::string> faults = translations.FindMissing(texts);
    std::ranges::move(translations.FindMissing(errors), std::back_inserter(faults));
    // One less than the buffer's size, for the zero at the end.
    std::ranges::move(translations.FindLonger(errors, maximumErrorText - 1), std::back_inserter(faults));
    for (const std::string& fault : faults)
        std::printf("%s, texts: %s\n", request.driver.c_str(), fault.c_str());
    return static_cast<int>(faults.size());
}

int CheckAll(const Request& request) {
    // Comes before the driver is loaded, so that the classes are there when it looks for them.
    InstallClasses("processing");  // the kit's filters are a COM server
    const HMODULE module = LoadLibrary((request.driver + ".qxn").c_str());
    if (!module) {
        std::fprintf(stderr, "There is no driver \"%s\" beside this program.\n", request.driver.c_str());
        return 1;
    }
    Translations translations(request.driver, request.isTranslated);
    for (const UINT name : {128, 129}) translations.AddName(FindString(module, name).value_or(""));
    int faults = CheckStrings(module, request, translations), model = firstModel;
    // The names must follow each other without a gap: with 150 and 151 there and 152 missing, two
    // models are checked, whatever 153 says.
    for (; const auto name = FindString(module, static_cast<UINT>(model)); ++model)
        faults += OpenModel(request, module, model, *name, translations).Check();
    if (model == firstModel) std::puts("It has no models: their names are the strings from 150 on.");
    FreeLibrary(module);
    // Becomes the exit status: 1 for faults and also for a driver without models, else 0.
    return faults != 0 || model == firstModel;
}

// Other languages' texts are looked for where the setup puts them.
void PutTextsInPlace(const std::filesystem::path& programs, const std::string& root) {
    const std::filesystem::path place = root + "/c/Windows/ORRINLT";
    // Copying fails where a file of that name exists, so `root` has to be a fresh folder, as main
    // makes it.
    std::filesystem::create_directories(place);
    for (const auto& file : std::filesystem::directory_iterator(programs))
        if (file.path().extension() == ".loc") std::filesystem::copy(file.path(), place);
}

}  // namespace

int main(int count, char** arguments) {
    if (count < 2) {
        std::fputs("check_driver DRIVER [--unfinished] [FOLDER] [SETTING=VALUE ...]\n", stderr);
        return 2;
    }
    const std::filesystem::path program = std::filesystem::canonical("/proc/self/exe");
    // The 0 lets a value that the caller has set stand; the root and the display below are set in
    // any case. All of it must be done before CheckAll loads the driver.
    setenv("SCANNING_MODULES", (program.parent_path() / "testing").c_str(), 0);
    // An array and not a pointer to a literal, because mkdtemp writes the real name over the X's.
    char root[] = "/tmp/check-driver.XXXXXX";
    if (!mkdtemp(root)) return 1;
    setenv("SCANNING_ROOT", root, 1);
    setenv("SCANNING_DISPLAY", "off", 1);
    PutTextsInPlace(program.parent_path(), root);

    Request request{.driver = arguments[1], .folder = {}, .settings = {}};
    for (int i = 2; i < count; ++i) {
        const std::string argument = arguments[i];
        // For "5048=1" the sign is at 4: atoi stops there and gives 5048, and the second one
        // begins behind it and gives 1. An argument with "=" is always a setting, so a folder's
        // name can't contain one.
        const std::size_t sign = argument.find('=');
        if (argument == "--unfinished")
            request.isTranslated = false;
        else if (sign != std::string::npos)
            request.settings[std::atoi(argument.c_str())] = std::atoi(argument.c_str() + sign + 1);
        else
            request.folder = std::filesystem::absolute(argument);
    }
    if (!request.folder.empty()) std::filesystem::create_directories(request.folder);
    const int result = CheckAll(request);
    // Done after CheckAll has returned, when the models are closed, and whether or not there were
    // faults.
    std::filesystem::remove_all(root);
    return result;
}
