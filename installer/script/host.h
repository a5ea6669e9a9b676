// What the script engine asks of the program around it.
//
// Each interface's own answers are those of a silent installation, or of a machine that lacks the service, so
// a test or a silent run overrides only what it needs.
#pragma once

#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "installer/script/files.h"
#include "installer/script/script.h"
#include "platform/types.h"

namespace installer {

class Progress;
class TraceLog;

// --- The wizard: pages, questions, tray icon. Called on the script's thread ---

enum PageResult { PageCancel = 2, PageNext = 6, PageBack = 7, PageButton = 8 };

struct PageAnswer {
    int result = PageNext;
    std::string button;  // PageButton: the name of the page's own button
    HWND window = 0;     // a page that stays while the script goes on
};

enum class BalloonIcon { Information, Warning, Error };

struct ProxySettings {
    std::string server, port, user, password;
};

class Wizard {
  public:
    virtual ~Wizard() = default;

    // Pages go by the decimal index of the "Display Dialog" statement that shows them.
    virtual void BuildDialog(const std::string& /*key*/) {}  // refreshes its controls from the variables
    virtual PageAnswer ShowWizardDialog(const std::string& /*key*/, bool /*modal*/) { return {}; }
    virtual void HideWizardDialog() {}
    virtual void EnterProgressMode(const std::string& /*key*/) {}  // the page no longer writes variables
    virtual void FreeDialogs() {}

    virtual void ShowProgress() {}    // paints what Progress holds
    virtual void ShowTitle() {}       // by the variables
    virtual void HandleMessages() {}  // those that are waiting; never waits itself

    // The button (IDOK ...); 0 when nothing was shown. `style` has the flags of MessageBox.
    virtual int ShowMessage(const std::string& /*caption*/, const std::string& /*text*/, UINT /*style*/) {
        return 0;
    }
    virtual void ShowBalloon(const std::string& /*title*/, const std::string& /*text*/, BalloonIcon,
                             int /*seconds*/) {}
    virtual void ShowTrayIcon(const std::string& /*hint*/) {}
    virtual void HideTrayIcon() {}
    virtual void HideInTray() {}
    virtual void RestoreFromTray() {}

    // Questions; no value: cancelled.
    virtual std::optional<std::string> AskFolder(const std::string& /*title*/) { return {}; }
    virtual std::optional<std::string> AskLanguage(const Texts& /*languages*/,
                                                   const std::string& preselected) {
        return preselected;
    }
    enum class Retry { No, Resume, Again };
    // May change the proxy settings. `reason` says what went wrong.
    virtual Retry AskDownloadAgain(ProxySettings&, const std::string& /*reason*/) { return Retry::No; }
    // Again: with a fresh download; Resume: with the data that are there.
    virtual Retry AskExtractAgain(const std::string& /*reason*/) { return Retry::No; }
};

// --- Archives and downloads. Called on a worker thread; they give up soon after a stop request ---

struct ArchiveJob {
    std::string archive;
    std::string folder;
    std::string password;
    bool keepPaths = true;
    bool answerConflicts = true;  // overwrite without asking
    OthersUse others{};
    std::string title;  // stands above the progress text
};

// What doesn't work, and why: for the log, and for the user.
using ToldFailure = std::function<void(const std::string& logged, const std::string& shown)>;

struct WebMediaJob {
    std::string archive;  // to download to, or found beside the setup program
    std::string folder;   // where the data go
    std::string title;    // stands above the progress text
    Texts addresses;      // tried in their order
    ProxySettings proxy;
    bool resume = false;
    bool isLocal = false;  // the archive stays after its extraction
    std::string password;
    std::string keepFolder;  // gets a copy of the archive; may be empty
    ToldFailure failed{};
};

enum class ExtractResult { Done, Failed, WrongPassword };

class Media {
  public:
    virtual ~Media() = default;

    // Empty when all is there, else what went wrong.
    virtual std::string ExtractArchive(const ArchiveJob&, std::stop_token) {
        return "General failure opening archive";
    }
    virtual bool DownloadWebMedia(const WebMediaJob&, std::stop_token) { return false; }
    virtual void KeepDownload(const WebMediaJob&) {}  // for the next run, which goes on with it
    virtual ExtractResult ExtractWebMedia(const WebMediaJob&, std::stop_token) {
        return ExtractResult::Failed;
    }
    // The "offline" data beside the setup program, into `folder`.
    virtual bool CopyMedia(const std::string& /*source*/, const std::string& /*folder*/, std::stop_token) {
        return false;
    }
};

// --- The product's package ---

// One row of the package's texts that follow the chosen language: its key (a shortcut's statement identifier,
// a file type's ProgId) and its new texts.
struct PackageText {
    std::string key, first, second;
    Texts others{};  // the same in other languages: "de", first, second, "fr" ...
};

struct PackageRun {
    bool isPatch = false;
    std::string package;
    std::string patchedPackage;  // a patch leaves out what that one has
    std::string targetFolder;
    bool remove = false;
    bool fullInstall = true;  // else it is only advertised
    bool allUsers = false;
    std::string productCode;
    std::string packageCode;
    Pairs properties;                    // values with "$NEWLINE$" for line breaks
    std::vector<PackageText> shortcuts;  // name and description
    std::vector<PackageText> fileTypes;  // ProgId and description
    std::string sourceFolder;
    std::string language;   // of the product; empty: as authored
    std::string keptSetup;  // the program that stays to change the product, or to install what is advertised
    PackageText removal{};  // the menu's entry by which the product goes: its name, also in other languages
};

enum class PackageOutcome { Cancelled = 0, Completed = 1, RebootNeeded = 2, Failed = 255 };

struct Assembly {
    std::string name, version;
};

inline constexpr int productInstalled = 5;

struct PackageError {
    std::string text;        // English, for the log
    std::string translated;  // for the user; empty: the same
};

class Packages {
  public:
    virtual ~Packages() = default;

    virtual int ProductState(const std::string& /*productCode*/) {
        return -1;
    }  // productInstalled, else others
    virtual bool ProductHasPackageCode(const std::string& /*product*/, const std::string& /*package*/) {
        return false;
    }
    // Whether an archive has all that these statements of the package (by their command headers) install. Who can't tell
    // says yes: unpacking it shows what is wrong.
    virtual bool IsInArchive(const std::string& /*package*/, const Texts& /*statements*/,
                             const std::string& /*archive*/, const std::string& /*password*/) {
        return true;
    }
    // From now on no other setup changes anything; one that does so is waited for.
    virtual void KeepOthersOut(std::stop_token) {}
    virtual void LetOthersIn() {}
    // On a worker thread.
    virtual PackageOutcome RunMsiInstall(const PackageRun&, PackageError& error, std::stop_token) {
        error.text = "This computer can't install packages.";
        return PackageOutcome::Failed;
    }
    // With name and version each; none when the package can't be read.
    virtual std::vector<Assembly> ListAssemblies(const std::string& /*package*/) { return {}; }
};

// --- What the program around the engine knows from its start. Folders end in a backslash ---

struct Setup {
    std::string program;  // the setup program's own file
    std::string temporaryFolder;
    std::string supportFolder;  // with the extracted installation data
    std::string sourcesFolder;  // "data\" beside the program
    std::string mediaFolder;    // where the command line says that web media archives lie; may be empty
    std::string package;        // "<support folder><base name>.msi"
    bool silent = false;
    std::string commandLine;  // without the program's name
    std::string logFile;
    std::string groupPolicyPath;
    std::string selfExtractor;  // the program that unpacked and started this one; may be empty
    Pairs variables;            // NAME=VALUE of the command line

    std::string ProgramFolder() const;
    std::string BaseName() const;  // of the program, without extension
    Texts Libraries() const;       // that the program needs beside it
};

struct Host {
    Wizard& wizard;
    Media& media;
    Packages& packages;
    Progress& progress;
    TraceLog& log;
};

}  // namespace installer
