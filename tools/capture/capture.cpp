// A capture application for the console, or in a window. It knows nothing but the scan engine's control.
#include <atomic>
#include <clocale>
#include <csignal>
#include <cstdio>
#include <filesystem>
#include <stdexcept>
#include <utility>

#include "platform/com/error_info.h"
#include "platform/com/events.h"
#include "platform/com/objects.h"
#include "platform/system/paths.h"
#include "platform/window/dialog.h"
#include "platform/window/message.h"
#include "platform/window/screen.h"
#include "scanengine/interfaces.h"
#include "tools/capture/options.h"
#include "tools/capture/page_files.h"
#include "tools/capture/scan_window.h"
#include "tools/capture/texts.h"

namespace {

namespace fs = std::filesystem;

// What main returns. Failed is also the answer when some pages have been kept but an error came
// along the way.
enum ExitCode : int { Done = 0, Failed = 1, WrongUse = 2, NoPaper = 3 };

// Ctrl-C, or whoever ends services and containers.
constexpr int endings[] = {SIGINT, SIGTERM};
// The signal handler in Batch::Scan sets this, and the loop there does the stopping, because calls
// to the engine don't belong in a signal handler.
std::atomic<bool> isInterrupted = false;

ComPtr<IWkEngine> CreateEngine() {
    ComPtr<IWkEngine> engine;
    if (FAILED(CreateObject("lynx.WkEngine", engine))) {
        // If the root folder can't be created, this throws a filesystem_error, and main names the
        // folder instead of blaming the engine. If the folder is there, nothing happens and the
        // next line throws.
        fs::create_directories(RootFolder());  // says itself why there is none
        throw std::runtime_error(HasOwnRoot() ? Text(TEXT_NOT_IN_ROOT, {RootFolder()})
                                              : Text(TEXT_NO_ENGINE));
    }
    Check(
        engine->SetProperty(BStr("STOPATDOUBLEFEEDS"), Variant(true)));  // else a page is lost without a word
    return engine;
}

// Who names a scanner that isn't there hears which ones are.
std::string ListScanners(IWkEngine& engine) {
    try {
        // The name "?" is meant to be refused: the names come in the text of the error, from its
        // second line on. They are returned with the line break in front, so that callers can
        // append them as they are.
        Check(engine.SetProperty(BStr("SCANNER"), Variant("?")));
    } catch (const ComError& error) {
        const std::size_t list = error.Message().find('\n');
        if (list == std::string::npos) throw;  // something else is wrong
        return error.Message().substr(list);
    }
    return "";
}

// False when the user cancels.
bool SetUp(IWkEngine& engine, const Options& options) {
    const auto isAccepted = [&](SetupKind dialog) {
        if (!HasScreen())
            throw std::runtime_error(
                Text(TEXT_NO_SCREEN) +
                (dialog == ChooseScanner ? "\n" + Text(TEXT_CHOOSE_BY_NAME) + ListScanners(engine) : ""));
        const HRESULT end = engine.ShowSetup(dialog);
        Check(end);
        // Check has thrown for real errors already. What is left is S_OK, or another success code
        // for a user who has cancelled.
        return end == S_OK;
    };
    // A scanner given by name is set before any dialog opens, so that the settings shown are its
    // own. It also makes the dialog for choosing needless.
    if (!options.scanner.empty()) Check(engine.SetProperty(BStr("SCANNER"), Variant(options.scanner)));
    const bool asksForScanner = options.choosesScanner && options.scanner.empty();
    // The scanner comes before its settings, and whoever cancels the first dialog doesn't see the
    // second.
    return (!asksForScanner || isAccepted(ChooseScanner)) &&
           (!options.showsSettings || isAccepted(ScannerSettings));
}

// Tells what there is when the scanner doesn't know the wanted one.
void Choose(IWkEngine& engine, const char* property, const char* choices, const std::string& wanted) {
    // Without a wish the engine's setting stays.
    if (wanted.empty()) return;
    Variant offered;
    Check(engine.GetProperty(BStr(choices), offered.Out()));
    // The engine decides whether it knows the name. The list is used only for the message: "Tray"
    // is followed by one line for each choice, such as "Feeder".
    if (SUCCEEDED(engine.SetProperty(BStr(property), Variant(wanted)))) return;
    std::string message = Text(TEXT_UNKNOWN, {wanted});
    for (const Variant& name : offered.Items()) message += "\n  " + name.Text();
    throw std::runtime_error(message);
}

std::string WithHint(const std::string& text, HRESULT code) {
    // Only these two errors can be cured by choosing another scanner, so others get no hint.
    const bool canChoose = code == ScannerNotReached || code == NoScannerChosen;
    return PlainWords(text) + (canChoose ? "\n" + Text(TEXT_CHOOSE) : "");
}

// False: there is nothing of that kind to be done.
bool Share(IWkEngine& engine, const Options& options) {
    // Stopping comes first, so that one command can end one share and begin another. If either is
    // asked for, the answer is true, and Run ends without a scan.
    if (options.stopSharing) Check(engine.SetProperty(BStr("STOPSHARING"), Variant(*options.stopSharing)));
    if (!options.share) return options.stopSharing.has_value();
    Check(engine.SetProperty(BStr("SHARE"), Variant(*options.share)));
    // Read back after the setting, SHARE holds what is to be passed on to the others, and it is
    // printed for them.
    Variant whatOthersNeed;
    Check(engine.GetProperty(BStr("SHARE"), whatOthersNeed.Out()));
    std::puts(whatOthersNeed.Text().c_str());
    return true;
}

// One run of the scanner on the console. Scan starts it and dispatches messages; the engine's
// events reach Hear during that, which changes pages_, hasFailed_ and hasEnded_, and the loop in
// Scan looks at them. Engine and options are only referred to and must outlive the batch.
class Batch {
  public:
    Batch(IWkEngine& engine, const Options& options) : engine_(engine), options_(options) {}

    ExitCode Scan();

  private:
    void Hear(DISPID event, std::span<const Variant> arguments);
    void Report(IWkPage& page);

    IWkEngine& engine_;
    const Options& options_;
    // Must stay below options_, which its initializer reads: members are initialized in the order
    // of their declaration.
    PageFiles files_{options_.folder.value_or("."), HoldingDisk(options_.folder.value_or("."))};
    int pages_ = 0;
    bool hasFailed_ = false;
    bool hasEnded_ = false;
};

ExitCode Batch::Scan() {
    // Listening begins before the scan, so that no event is missed, and ends when this method
    // returns.
    const EventConnection events(
        &engine_, engineEvents,
        MakeListener(engineEvents, [this](DISPID event, auto arguments) { Hear(event, arguments); }));
    for (const int ending : endings)
        std::signal(ending, [](int) {
            // The first signal asks for an orderly end. It also restores the default action, so a
            // second one ends the program at once if the scanner hangs.
            isInterrupted = true;
            for (const int next : endings)
                std::signal(next, SIG_DFL);  // ends the program, whatever the scanner does
        });
    files_.Open(engine_);
    Check(engine_.Scan(nullptr, nullptr));
    for (bool isStopped = false; !hasEnded_;) {
        constexpr DWORD glance = 50;  // milliseconds between looks whether to stop
        // Wakes for messages, which bring the events, and otherwise after 50 milliseconds, because
        // a signal alone puts no message into the queue.
        MsgWaitForMultipleObjects(0, nullptr, FALSE, glance, QS_ALLINPUT);
        MSG message;
        while (PeekMessage(&message, 0, 0, 0, PM_REMOVE)) DispatchMessage(&message);
        if (!isInterrupted || isStopped) continue;
        // Stop is called once. The loop runs on until the engine reports the end, so pages that
        // still arrive are kept and counted.
        isStopped = true;
        std::puts(Text(TEXT_STOPPING).c_str());
        std::fflush(stdout);
        engine_.Stop();
    }
    // An interrupted scan without pages isn't called an empty feeder: it prints a count of 0 and
    // returns Done.
    if (pages_ == 0 && !hasFailed_ && !isInterrupted) {
        std::fprintf(stderr, "%s\n", Text(TEXT_NO_PAPER).c_str());
        return NoPaper;
    }
    if (pages_ > 0 || !hasFailed_)
        std::puts(Text(pages_ == 1 ? TEXT_ONE_PAGE : TEXT_PAGES, {pages_}).c_str());
    return hasFailed_ ? Failed : Done;
}

void Batch::Hear(DISPID event, std::span<const Variant> arguments) {
    switch (event) {
        case PageReady:
            Report(*arguments[0].Object<IWkPage>());
            hasEnded_ = options_.isSinglePage;  // nothing more is told of a single page
            break;
        case ScanError:
            // An error doesn't end the loop by itself; ScanEnds does that. Pages from before stay
            // counted, and the exit code becomes Failed.
            hasFailed_ = true;
            std::fprintf(stderr, "%s\n", WithHint(arguments[0].Text(), arguments[1].Number()).c_str());
            break;
        case ScanEnds: hasEnded_ = true; break;
    }
}

void Batch::Report(IWkPage& page) {
    const auto kept = files_.Keep(page);
    if (!kept) {
        // More pages may arrive before the engine has stopped. The exchange lets only the first
        // failure speak.
        if (!std::exchange(hasFailed_, true)) std::fprintf(stderr, "%s\n", files_.DiskHasGone().c_str());
        engine_.Stop();
        return;
    }
    const std::string file = kept->file.string();
    std::puts(Text(TEXT_PAGE, {++pages_, file, kept->width, kept->height, kept->kind}).c_str());
    // Into a pipe, output would wait in the buffer. Whoever reads along gets each page's line when
    // the page is there.
    std::fflush(stdout);
}

ExitCode Run(const Options& options) {
    // Declared before the engine, so that COM is left only after the engine has been released.
    const ApartmentScope apartment;
    ComPtr<IWkEngine> engine = CreateEngine();
    if (options.hasWindow && !HasScreen()) throw std::runtime_error(Text(TEXT_NO_SCREEN));
    if (!SetUp(*engine, options) || Share(*engine, options)) return Done;
    Choose(*engine, "PAPERSOURCE", "PAPERSOURCES", options.source);
    Choose(*engine, "PAPERSIZE", "PAPERSIZES", options.size);
    if (options.hasWindow) {
        // The window gets the engine that was set up above on its first call. That leaves `engine`
        // empty, so each later call creates a new one.
        const auto connect = [&] { return engine ? std::exchange(engine, {}) : CreateEngine(); };
        ScanWindow(connect, options.folder.value_or("")).Show();
        return Done;
    }
    Check(engine->put_SinglePage(options.isSinglePage ? VARIANT_TRUE : VARIANT_FALSE));
    return Batch(*engine, options).Scan();
}

}  // namespace

int main(int count, char** arguments) {
    std::setlocale(LC_MESSAGES, "");  // for what the operating system has to say
    Options options;
    // Whoever has started it from a menu sees no console.
    const auto tell = [&](const std::string& text) {
        std::fprintf(stderr, "%s\n", text.c_str());
        if (options.hasWindow && HasScreen())
            MessageBox(0, text.c_str(), Text(TEXT_WINDOW_TITLE).c_str(), MB_ICONEXCLAMATION);
    };
    // The order of the handlers matters: std::exception is the base of the special ones and would
    // swallow them if it came first. When ReadOptions throws, `options` still has its defaults.
    try {
        options = ReadOptions({arguments + 1, arguments + count});
        if (!options.wantsHelp) return Run(options);
        std::fputs(HelpText().c_str(), stdout);
        return Done;
    } catch (const std::invalid_argument& error) {
        tell(std::string(error.what()) + " " + Text(TEXT_SEE_HELP));
        return WrongUse;
    } catch (const fs::filesystem_error& error) {
        tell(Text(TEXT_NO_FOLDER, {error.path1().string(), error.code().message()}));
    } catch (const ComError& error) {
        tell(WithHint(error.Message(), error.Code()));
    } catch (const std::exception& error) {
        tell(error.what());
    }
    return Failed;
}
