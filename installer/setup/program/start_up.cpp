/*
 * Carries one setup run from its arguments to its exit code. The constructor turns the command
 * line into the setup's data and opens the log; Run then loads the messages, prepares, runs the
 * script and tidies up. The steps of Prepare build on each other: the script tells which pages to
 * load, and the support folder must be there before data are unpacked or linked into it. Faults
 * come up to Run as exceptions and become an exit code and one message. The steps share the log,
 * where each is a section that ends with its scope.
 */
#include "installer/setup/program/start_up.h"
#include "installer/script/appended_data.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <optional>

#include "installer/run/run.h"
#include "installer/script/files.h"
#include "installer/script/start.h"
#include "installer/script/texts.h"
#include "installer/setup/media/media.h"
#include "installer/setup/packages/packages.h"
#include "installer/setup/packages/products.h"
#include "installer/setup/payload/payload.h"
#include "installer/setup/program/command_line.h"
#include "installer/setup/program/start_forms.h"
#include "installer/setup/program/support_folder.h"
#include "installer/setup/wizard/wizard.h"
#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/held_path.h"
#include "platform/system/machine.h"
#include "platform/system/paths.h"
#include "platform/system/processes.h"
#include "platform/window/dialog.h"

namespace installer {

namespace {

// What ends the run before the script begins, with its own exit code.
struct StartFault {
    int exitCode;
    std::string message;
};

std::string LogonUser() {
    char user[MAX_PATH] = {};
    // Goes in as the buffer's size. The buffer starts zeroed, so that a failing call leaves an
    // empty name.
    DWORD size = sizeof user;
    GetUserName(user, &size);
    return ComputerName() + "\\" + user;
}

void TellOnTerminal(const std::string& message) {
    // On a terminal a carriage return would go back and write over the same line, so line feeds
    // take its place.
    std::fprintf(stderr, "%s\n", ReplaceText(message, "\r", "\n", false).c_str());
}

class SetupRun {
  public:
    SetupRun(const std::string& program, const Texts& arguments) : line_(ParseCommandLine(arguments)) {
        setup_.program = program;
        setup_.temporaryFolder = AddBackslash(TempFolder());
        // For "C:\media\setup.exe" this is "C:\media\data\".
        setup_.sourcesFolder = setup_.ProgramFolder() + "data\\";
        setup_.mediaFolder = AddBackslash(line_.mediaFolder);
        setup_.silent = line_.silent;
        setup_.commandLine = JoinCommandLine(arguments);
        setup_.logFile = line_.logFile;
        setup_.groupPolicyPath = line_.groupPolicyPath;
        setup_.selfExtractor = line_.selfExtractor;
        setup_.variables = line_.variables;
        // Made here because the support folder's constructor creates just the last level below it.
        // The log's folder, too, has to be there before the log is opened.
        ForceFolder(setup_.temporaryFolder);
        if (!setup_.logFile.empty()) ForceFolder(FolderOf(setup_.logFile));
        log_.SetFile(setup_.logFile);
    }

    int Run() {
        // Comes first, since later messages, those about faults included, are taken from these
        // texts.
        LoadLanguages();
        // Lives until Run returns, so all that is logged below lies inside this section.
        const TraceSection all(log_, "", "Kiltervane");
        log_.WriteTraceLog("  Started by " + LogonUser() + ".");
        // A log that can't be written doesn't stop the setup. The user is told on the terminal,
        // even in a run with windows.
        if (!setup_.logFile.empty() && !FileExists(HeldPath(LinuxPath(setup_.logFile)).Place()))
            TellOnTerminal("There can be no log \"" + ShownPath(setup_.logFile) + "\".");
        int exitCode = 0;
        try {
            Prepare();
            exitCode = RunScript();
            const TraceSection section(log_, "  ", "Free");
            // The engine works on the script, so it goes first. After a fault both stay until the
            // run object is destroyed, and Tell can still ask the engine whether the run is silent
            // and what its caption is.
            engine_.reset();
            script_.reset();
        } catch (const StartFault& fault) {
            exitCode = fault.exitCode;
            Tell(fault.message);
        } catch (const std::exception& error) {
            // Whatever isn't a StartFault ends with 11, from the preparations as well as from the
            // script.
            exitCode = RuntimeErrorExit;
            Tell(messages_[Message::RuntimeError] + messages_.TextOf(error));
        }
        log_.WriteTraceLog("  The setup ends with exit code " + std::to_string(exitCode) + ".");
        const TraceSection section(log_, "  ", "CachedSupportDir");
        // Removes the support folder now and not with the other members, so that this happens
        // inside the section and before KeepRoom.
        folder_.reset();
        KeepRoom();
        return exitCode;
    }

  private:
    // Behind the archive library's image, or in a file of its own.
    void LoadLanguages() {
        const std::string folder = setup_.ProgramFolder();
        // The support folder isn't there yet, so the copy goes to the temporary folder itself. It
        // is needed just for loading, because the texts are loaded from a file by its path.
        const std::string copy = setup_.temporaryFolder + "lang.loc";
        if (!CopyAppendedData(folder + "kze.lib", copy))
            return messages_.LoadLanguageFile(folder + "lang.loc");
        messages_.LoadLanguageFile(copy);
        DeleteFile(copy.c_str());
    }

    void Tell(const std::string& message) {
        log_.WriteTraceLog("  " + message);
        const HWND owner = forms_ ? forms_->Window() : 0;
        // A script can change whether the run is silent, so the engine's word counts once there is
        // an engine. Before that the command line decides.
        const bool isSilent = engine_ ? engine_->silent : setup_.silent;
        if (isSilent) {
            TellOnTerminal(message);
        } else {
            MessageBox(owner, message.c_str(), Caption().c_str(), MB_ICONERROR);
        }
        // Closed after the message box, which has their window as its owner.
        forms_.reset();
    }

    // Everything up to the first statement. Messages of this time belong to the forms that are shown
    // meanwhile.
    void Prepare() {
        const TraceSection section(log_, "  ", "SetupSplash");
        if (line_.ShowsStart())
            forms_ = std::make_unique<StartForms>(messages_, setup_.ProgramFolder() + "setup.bmp");
        ReadScript();
        // After the script is read, so that a program without a payload ends before it, and before
        // the run's own data take up space.
        if (IsRemoval()) UseRoom();
        MakeSupportFolder();
        ExtractResources();
        LinkPackage();
        LoadPages();
        // Waits after the pages are loaded, so that the loading time counts towards the picture's.
        // Messages are handled meanwhile.
        if (forms_) forms_->KeepPicture([this] { wizard_.HandleMessages(); });
        forms_.reset();
    }

    void ReadScript() {
        std::size_t image = 0;
        {
            const TraceSection section(log_, "    ", "StubSize");
            image = static_cast<std::size_t>(GetImageFileSize(setup_.program));
        }
        std::string text;
        {
            const TraceSection section(log_, "    ", "StubData");
            // All that lies behind the image: with an image of 30000 bytes in a file of 50000, the
            // payload is the last 20000. If nothing is there, the run ends with 13.
            text = ReadWholeFile(setup_.program).value_or("").substr(image);
            if (text.empty()) throw StartFault{NoPayloadExit, "For internal use only"};
        }
        const TraceSection section(log_, "    ", "GlobalLists");
        Payload payload = ReadPayload(text);
        // Kept before the next steps, because the caption of later messages needs the product's
        // title.
        product_ = std::move(payload.product);
        script_.emplace(std::move(payload.lists));
        log_.WriteTraceLog("      The script of \"" + product_.title + "\" " + product_.version + " has " +
                           std::to_string(script_->Size()) + " statements.");
    }

    void MakeSupportFolder() {
        const TraceSection section(log_, "    ", "SupportDir");
        folder_.emplace(setup_.temporaryFolder);
        // Ends with a backslash, and the later steps put file names right behind it.
        setup_.supportFolder = folder_->Path();
        log_.WriteTraceLog("      The setup's data go to \"" + setup_.supportFolder + "\".");
    }

    void ExtractResources() {
        const TraceSection section(log_, "    ", "ExtractArchive");
        // "C:\media\setup.exe" has its archive in "C:\media\setup.res", so both files have to be
        // renamed together.
        const std::string archive = setup_.ProgramFolder() + setup_.BaseName() + ".res";
        if (!FileExists(archive)) throw StartFault{NoResourceExit, messages_[Message::ResourceNotFound]};
        // An empty text means success; anything else says what went wrong.
        const std::string fault = ExtractSetupArchive({.archive = archive, .folder = setup_.supportFolder});
        if (fault.empty()) return;
        log_.WriteTraceLog("      " + fault);
        if (IsSilentRemoval()) return;  // needs no pages, and may be there to make room
        throw StartFault{DamagedResourceExit, messages_[Message::ResourceDamaged] + ": " + fault};
    }

    // A product comes as a package, a patch or both. Scripts find them among the setup's data; a link takes no room, which
    // who removes something may not have.
    void LinkPackage() {
        // Both paths lack the extension, which the checks and the loop below add. For "setup.exe"
        // they end in "setup".
        const std::string source = setup_.ProgramFolder() + setup_.BaseName();
        const std::string link = setup_.supportFolder + setup_.BaseName();
        {
            const TraceSection section(log_, "    ", "ExtractResource");
            // One of the two is enough. With neither the run ends with 16.
            if (!FileExists(source + ".msi") && !FileExists(source + ".msp"))
                throw StartFault{NoPackageExit, messages_[Message::DatabaseNotFound]};
        }
        const TraceSection section(log_, "    ", "ResourcePath");
        setup_.package = link + ".msi";
        for (const std::string extension : {".msi", ".msp"}) {
            if (!FileExists(source + extension)) continue;
            // Takes the error as a value, so that it can be thrown as a Failure that names the
            // link and not as the library's own exception.
            std::error_code error;
            std::filesystem::create_symlink(LinuxPath(source + extension), LinuxPath(link + extension),
                                            error);
            if (error) throw Failure(Message::CannotWrite, link + extension, ErrorFromErrno(error.value()));
        }
    }

    bool IsRemoval() const {
        return std::ranges::any_of(setup_.variables, [](const auto& variable) {
            // Compares with capitals alone, which is enough because the parser has already turned
            // the variables' names into them.
            return variable.first == "REMOVE" && IsTrueText(variable.second);
        });
    }
    bool IsSilentRemoval() const { return setup_.silent && IsRemoval(); }

    void LoadPages() {
        const TraceSection section(log_, "    ", "Dialogs");
        media_.emplace(messages_, product_, progress_);
        // Called later, when something has to be shown, and it uses engine_ without a check. The
        // engine is made right after this, before a statement can run.
        packages_.emplace(messages_, progress_, log_, [this](const std::string& text, UINT style) {
            if (engine_->silent) return 0;  // the script can change that
            return wizard_.ShowMessage(Caption(), text, style);
        });
        // Comes after the script, the media and the packages are there, since it is given all of
        // them.
        engine_.emplace(*script_, product_, setup_, messages_,
                        Host{wizard_, *media_, *packages_, progress_, log_});

        std::vector<int> lines;
        // Takes the statements that are switched on. A silent removal loads no pages, which is why
        // it can go on with a damaged archive; a silent installation does load them, as the script
        // can end the silence.
        for (int line = 0; line < script_->Size(); ++line)
            if (script_->Name(line) == "Display Dialog" && !script_->IsOff(line) && !IsSilentRemoval())
                lines.push_back(line);
        if (forms_) forms_->SetSteps(static_cast<int>(lines.size()));
        wizard_.InitDialogs(*engine_);
        for (const int line : lines) {
            // A page is known by its statement's number, not by its name, so two statements with
            // the same dialog get a page each. Statement 0 with "hello" loads "hello.dfm" as "0".
            wizard_.LoadDialog(std::to_string(line),
                               setup_.supportFolder + script_->Parameter(line, 1) + ".dfm");
            if (forms_) forms_->Advance();
        }
    }

    int RunScript() {
        const TraceSection section(log_, "  ", "RunScript");
        // An unknown variable is reported, but the run goes on.
        for (const std::string& name : UnknownVariables(*script_, setup_.variables))
            TellOnTerminal("The setup doesn't know the variable \"" + name + "\".");
        // Who asks for a removal in other words mustn't get an installation, unseen.
        if (const Texts wrong = WrongArguments(*script_, setup_.variables, line_.unknown);
            setup_.silent && !wrong.empty())
            throw StartFault{RuntimeErrorExit, "The setup doesn't know \"" + wrong.front() +
                                                   "\". \"--help\" tells what it does."};
        const int exitCode = RunSetupScript(*engine_);
        const std::string reason = engine_->variables.GetVariable("LASTERROR");
        // A silent run has no window to show the reason in, so a failure's reason goes to the
        // terminal.
        if (exitCode != 0 && engine_->silent && !reason.empty()) TellOnTerminal(reason);
        return exitCode;
    }

    std::string Caption() const {
        // Until the engine is there the caption is made from the product's title, which is empty
        // before the script is read.
        return engine_ ? engine_->WizardCaption() : GetWizardCaption(messages_, product_.title, false);
    }

    // Members are destroyed from the last to the first: the engine goes before the packages,
    // media, folder and script it was given, and the log outlives them all. Keep this order when
    // adding one.
    const CommandLine line_;
    Setup setup_;
    Messages messages_;
    TraceLog log_;
    Progress progress_;
    SetupWizard wizard_;
    std::unique_ptr<StartForms> forms_;

    // From the program and its data:
    Product product_;
    std::optional<Script> script_;
    std::optional<SupportFolder> folder_;
    std::optional<SetupMedia> media_;
    std::optional<SetupPackages> packages_;
    std::optional<Engine> engine_;
};

}  // namespace

// The run object is gone when this returns, so its destructors are done before the caller ends the
// process.
int RunSetup(const std::string& program, const Texts& arguments) {
    return SetupRun(program, arguments).Run();
}

}  // namespace installer
