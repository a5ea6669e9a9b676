// All that one run of a script works on.
#pragma once

#include <any>
#include <map>
#include <string>
#include <typeindex>

#include "installer/script/components.h"
#include "installer/script/host.h"
#include "installer/script/messages.h"
#include "installer/script/script.h"
#include "installer/script/trace_log.h"
#include "installer/script/translations.h"
#include "installer/script/variables.h"
#include "installer/script/worker.h"

namespace installer {

inline const std::string uninstallKey = "SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\";
inline const std::string instancesKey = "SOFTWARE\\Quillmarsh\\Kiltervane\\Ident.Cache\\";
inline constexpr const char* runKey = "SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Run";
std::string ResumeName(const Product& product);  // of the value there that continues after a restart

// Where an earlier installation lies, from its uninstall entry; empty when there is none.
struct Uninstall {
    std::string program;
    std::string folder;
};

struct WebMediaBlock {
    Texts addresses;
    std::string archive;
    std::string password;
};

// Of a run that was cancelled, or that couldn't install, change or remove the product, unless the script says otherwise.
inline constexpr int exitCodeNotDone = 1;

struct Engine {
    Engine(const Script& script, const Product& product, const Setup& setup, Messages& messages,
           const Host& host);

    const Script& script;
    Product product;  // "instance.dat" and "Transform Instance" change its codes
    const Setup& setup;
    Messages& messages;
    Host host;

    Variables variables;
    Components components;
    Translations translations;

    // What this run and those before it tell the package. Values have "$NEWLINE$" for line breaks.
    Pairs properties;
    bool choosesAnew = false;                          // this run has switched on something in the package
    std::map<std::string, std::string> notHandedOver;  // by statement: why; without it nothing is installed
    std::vector<PackageText> shortcuts;
    std::vector<PackageText> fileTypes;
    WebMediaBlock webMedia;

    std::string platform = "Win32";  // the script's 64-bit mode: "Win32", "ia64" or "x64"
    bool silent = false;             // follows the variable SILENT
    int exitCode = 0;
    bool ended = false;          // no further statement runs
    bool skipStateFile = false;  // "Apply Changes" has seen to it
    bool stateWithoutPath = false;

    std::string dataFolder;        // DATADIR: where web media blocks are unpacked
    std::string storedDataFolder;  // the same at an earlier run
    Texts spoiledArchives;         // beside the program, and failed to extract
    ProxySettings proxy;

    // The wizard, or one that answers silently.
    Wizard& wizard() { return silent ? silentWizard_ : host.wizard; }

    // What a file of statements keeps from one statement to the next: engine.Keep<OpenTextFile>().
    template <typename State>
    State& Keep() {
        std::any& state = kept_[typeid(State)];
        if (!state.has_value()) state = State();
        return *std::any_cast<State>(&state);
    }

    // The log tells the reason, and LASTERROR its translation, if there is one.
    void Fail(int line, const std::string& reason, const std::string& translated = "");
    void ShowProgress();                 // what PROGRESS and PROGRESSTEXT say
    void FollowSilentMode(bool silent);  // in which variables of the command line keep their values
    void AddMsiProperty(const std::string& name, const std::string& value);
    // The first of a run switches off all that earlier runs have switched on. A run without any, as a repair,
    // leaves the product as it was chosen, and a patch adds to it.
    void SwitchOnInPackage(const std::string& commandHeader);

    std::string PatchFile() const;  // beside the package; there in patch mode only
    bool IsPatch() const;
    std::string WizardCaption() const;
    HKEY ProductRoot() const;  // with the product's registry keys, for this user or, by ALLUSERS, for all

  private:
    Wizard silentWizard_;
    std::map<std::type_index, std::any> kept_;
};

}  // namespace installer
