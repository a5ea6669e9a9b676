// A capture application for the console. It knows nothing but the scan engine's control.
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <clocale>
#include <csignal>
#include <cstdio>
#include <filesystem>
#include <stdexcept>

#include "platform/com/error_info.h"
#include "platform/com/events.h"
#include "platform/com/objects.h"
#include "platform/system/paths.h"
#include "platform/window/dialog.h"
#include "platform/window/message.h"
#include "platform/window/screen.h"
#include "scanengine/interfaces.h"
#include "tools/capture/options.h"
#include "tools/capture/texts.h"

namespace {

namespace fs = std::filesystem;

enum ExitCode : int { Done = 0, Failed = 1, WrongUse = 2 };

std::atomic<bool> isInterrupted = false;

std::string told;  // for a window at the end, where there is no terminal

void Tell(std::FILE* stream, const std::string& text) {
    std::fprintf(stream, "%s\n", text.c_str());
    told += text + "\n";
}

ComPtr<IWkEngine> CreateEngine() {
    ComPtr<IWkEngine> engine;
    if (FAILED(CreateObject("lynx.WkEngine", engine))) throw std::runtime_error(Text(TEXT_NO_ENGINE));
    return engine;
}

// False when the user cancels.
bool SetUp(IWkEngine& engine, const Options& options) {
    const auto isAccepted = [&](SetupKind dialog) {
        if (!HasScreen()) throw std::runtime_error(Text(TEXT_NO_SCREEN));
        const HRESULT end = engine.ShowSetup(dialog);
        Check(end);
        return end == S_OK;
    };
    return (!options.choosesScanner || isAccepted(ChooseScanner)) &&
           (!options.showsSettings || isAccepted(ScannerSettings));
}

// Tells what there is when the scanner doesn't know the wanted one.
void Choose(IWkEngine& engine, const char* property, const char* choices, const std::string& wanted) {
    if (wanted.empty()) return;
    Variant offered;
    Check(engine.GetProperty(BStr(choices), offered.Out()));
    if (SUCCEEDED(engine.SetProperty(BStr(property), Variant(wanted)))) return;
    std::string message = Text(TEXT_UNKNOWN, {wanted});
    for (const Variant& name : offered.Items()) message += "\n  " + name.Text();
    throw std::runtime_error(message);
}

// What the engine adds in the last line, "KESTREL [61010]", is for technicians.
std::string PlainWords(const std::string& error) {
    return error.ends_with(']') ? error.substr(0, error.rfind('\n')) : error;
}

class Batch {
  public:
    Batch(IWkEngine& engine, const Options& options) : engine_(engine), options_(options) {}

    ExitCode Scan();

  private:
    void Hear(DISPID event, std::span<const Variant> arguments);
    void Report(IWkPage& page);
    fs::path NameFile(const fs::path& file);

    IWkEngine& engine_;
    const Options& options_;
    int pages_ = 0;
    int lastNumber_ = 0;  // of a file
    bool hasFailed_ = false;
    bool hasEnded_ = false;
};

ExitCode Batch::Scan() {
    const EventConnection events(
        &engine_, engineEvents,
        MakeListener(engineEvents, [this](DISPID event, auto arguments) { Hear(event, arguments); }));
    std::signal(SIGINT, [](int) {
        isInterrupted = true;
        std::signal(SIGINT, SIG_DFL);  // the second one ends the program, whatever the scanner does
    });
    Check(engine_.Scan(nullptr, nullptr));
    for (bool isStopped = false; !hasEnded_;) {
        constexpr DWORD glance = 50;  // milliseconds between looks for Ctrl-C
        MsgWaitForMultipleObjects(0, nullptr, FALSE, glance, QS_ALLINPUT);
        MSG message;
        while (PeekMessage(&message, 0, 0, 0, PM_REMOVE)) DispatchMessage(&message);
        if (!isInterrupted || isStopped) continue;
        isStopped = true;
        std::puts(Text(TEXT_STOPPING).c_str());
        std::fflush(stdout);
        engine_.Stop();
    }
    if (pages_ == 0 && !hasFailed_ && !isInterrupted) {
        Tell(stderr, Text(TEXT_NO_PAPER));
        return Failed;
    }
    if (pages_ > 0 || !hasFailed_) Tell(stdout, Text(pages_ == 1 ? TEXT_ONE_PAGE : TEXT_PAGES, {pages_}));
    if (pages_ > 0) told += fs::absolute(options_.folder).lexically_normal().string();
    return hasFailed_ ? Failed : Done;
}

void Batch::Hear(DISPID event, std::span<const Variant> arguments) {
    switch (event) {
        case PageReady:
            ++pages_;
            Report(*arguments[0].Object<IWkPage>());
            hasEnded_ = options_.isSinglePage;  // nothing more is told of a single page
            break;
        case ScanError:
            hasFailed_ = true;
            Tell(stderr, PlainWords(arguments[0].Text()));
            break;
        case ScanEnds: hasEnded_ = true; break;
    }
}

void Batch::Report(IWkPage& page) {
    BStr file;
    LONG width = 0, height = 0, bits = 0;
    page.get_FileName(file.Out());
    page.get_Width(&width);
    page.get_Height(&height);
    page.get_BitsPerPixel(&bits);
    const fs::path path = NameFile(LinuxPath(file.Text()));
    const std::string kind = Text(bits == 1 ? TEXT_BLACK_AND_WHITE : bits > 8 ? TEXT_COLOUR : TEXT_GREY);
    std::puts(Text(TEXT_PAGE, {pages_, path.lexically_normal().string(), width, height, kind}).c_str());
    std::fflush(stdout);
}

// The engine's names are made for programs: here the pages get numbers, behind those that are there already. An empty
// file keeps the name from others who scan into the same folder.
fs::path Batch::NameFile(const fs::path& file) {
    fs::path path;
    int taken = -1;
    do {
        char name[30];
        std::snprintf(name, sizeof(name), "page-%03d.tif", ++lastNumber_);
        path = fs::path(options_.folder) / name;
        taken = open(path.c_str(), O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
    } while (taken < 0 && errno == EEXIST);
    if (taken < 0) return file;
    close(taken);
    std::error_code failure;
    fs::rename(file, path, failure);
    if (!failure) return path;
    fs::remove(path, failure);
    return file;
}

ExitCode Run(const Options& options) {
    const ApartmentScope apartment;
    const ComPtr<IWkEngine> engine = CreateEngine();
    if (!SetUp(*engine, options)) return Done;
    Choose(*engine, "PAPERSOURCE", "PAPERSOURCES", options.source);
    Choose(*engine, "PAPERSIZE", "PAPERSIZES", options.size);
    fs::create_directories(options.folder);
    Check(engine->put_OutputDirectory(BStr(SystemPath(fs::absolute(options.folder).string()))));
    Check(engine->put_SinglePage(options.isSinglePage ? VARIANT_TRUE : VARIANT_FALSE));
    return Batch(*engine, options).Scan();
}

ExitCode Start(Options& options, const std::vector<std::string>& arguments) {
    try {
        options = ReadOptions(arguments);
        if (!options.wantsHelp) return Run(options);
        std::fputs(HelpText().c_str(), stdout);
        return Done;
    } catch (const std::invalid_argument& error) {
        std::fprintf(stderr, "%s %s\n", error.what(), Text(TEXT_SEE_HELP).c_str());
        return WrongUse;
    } catch (const fs::filesystem_error& error) {
        Tell(stderr, Text(TEXT_NO_FOLDER, {error.path1().string(), error.code().message()}));
    } catch (const std::exception& error) {
        Tell(stderr, error.what());
    }
    return Failed;
}

void WaitForReader() {
    if (isatty(STDIN_FILENO)) {
        std::printf("\n%s\n", Text(TEXT_PRESS_ENTER).c_str());
        std::getchar();
    } else if (HasScreen() && !told.empty()) {
        MessageBox(0, told.substr(0, told.find_last_not_of('\n') + 1).c_str(), Text(TEXT_TITLE).c_str(),
                   MB_OK);
    }
}

}  // namespace

int main(int count, char** arguments) {
    std::setlocale(LC_MESSAGES, "");  // for what the operating system has to say
    Options options;
    const ExitCode end = Start(options, {arguments + 1, arguments + count});
    if (options.waits) WaitForReader();
    return end;
}
