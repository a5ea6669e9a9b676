// Shows how a page is printed: by each engine that the image-quality database knows, or by one of them.
#include <cstdio>
#include <filesystem>
#include <functional>
#include <stdexcept>

#include "platform/com/error_info.h"
#include "platform/com/objects.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/sync.h"
#include "platform/system/text.h"
#include "platform/system/time.h"
#include "tools/print_page/options.h"

namespace {

namespace fs = std::filesystem;

enum ExitCode : int { Done = 0, Failed = 1, WrongUse = 2 };

// As the setup does it; here the database lies where it was built.
void InstallDatabase() {
    const HMODULE module = LoadLibrary("stoat");
    const auto install = FindExport<HRESULT()>(module, "DllRegisterServer");
    if (!install || FAILED(install()))
        throw std::runtime_error("The image-quality database is not installed.");
    // Written after the registration, so this is the folder in which HasDatabase then looks for
    // the file.
    WriteRegistryText(HKEY_LOCAL_MACHINE, tonraSettings, "InstallLocation", FolderOf(ModulePath(module)));
}

bool HasDatabase() {
    const auto folder = ReadRegistryText(HKEY_LOCAL_MACHINE, tonraSettings, "InstallLocation");
    return folder && fs::exists(fs::path(LinuxPath(*folder)) / "idtonra.bin");
}

// Tries to create the object, installs the database once if it isn't registered or its file isn't
// where the registry says, and then waits if the file can't be opened. Failures other than
// IQ_E_FILENOTOPEN aren't waited for and go to Check.
ComPtr<ILumevance> OpenDatabase() {
    ComPtr<ILumevance> database;
    HRESULT result = CreateObject("stoat.LumevanceImpl", database);
    if (result == CO_E_CLASSSTRING ||
        (FAILED(result) && !HasDatabase())) {  // never installed, or moved since
        InstallDatabase();
        result = CreateObject("stoat.LumevanceImpl", database);
    }
    // Who prints at the same time has it for a moment.
    constexpr DWORD patience = 10000, pause = 20;  // milliseconds
    // The difference of two tick counts is unsigned and stays right when the counter wraps. 10000
    // milliseconds in pauses of 20 allow about 500 tries.
    const DWORD start = GetTickCount();
    // Waiting helps only while the file exists, so HasDatabase is asked again each time round.
    while (result == IQ_E_FILENOTOPEN && HasDatabase() && GetTickCount() - start < patience) {
        Sleep(pause);
        result = CreateObject("stoat.LumevanceImpl", database);
    }
    if (result == IQ_E_FILENOTOPEN)
        throw std::runtime_error(HasDatabase() ? "Another program is using the image-quality database."
                                               : "The file of the image-quality database is gone.");
    Check(result);
    return database;
}

std::vector<std::string> ListEngines(ILumevance& database) {
    INT count = 0;
    WCHAR* names = nullptr;
    Check(database.GetMarkingEngines(&count, &names));
    std::vector<std::string> engines;
    // The names lie in one block in slots of equal length, so name i starts at i times
    // engineNameLength and a single call frees them all.
    for (INT i = 0; i < count; ++i)
        engines.push_back(Narrow(names + ILumevance::engineNameLength * static_cast<std::size_t>(i)));
    CoTaskMemFree(names);
    return engines;
}

// Listing ends before anything is read or written, and an unknown engine is reported before the
// folder is created. The image is read once for all engines.
void PrintPage(const Options& options, ILumevance& database) {
    std::vector<std::string> engines = ListEngines(database);
    if (options.listsEngines) {
        for (const std::string& engine : engines) std::printf("%s\n", engine.c_str());
        return;
    }
    if (!options.engine.empty()) {
        // Case doesn't matter in what the user types; the picture's file is named with the
        // database's own spelling.
        const auto isWanted = [&](const std::string& name) { return EqualNoCase(name, options.engine); };
        std::erase_if(engines, std::not_fn(isWanted));
        if (engines.empty())
            throw std::runtime_error("There is no engine \"" + options.engine + "\". --engines lists them.");
    }
    const Picture page = options.image.empty() ? DrawWedge() : ReadPicture(options.image);
    fs::create_directories(options.folder);
    // A copy, because the options are constant and the engine's name changes with each round.
    Printing printing = options.printing;
    for (const std::string& engine : engines) {
        printing.engine = Widen(engine);
        const std::string file = fs::path(options.folder) / (engine + ".png");
        SavePicture(PreparePage(page, printing, database), file);
        std::printf("%s: %s\n", engine.c_str(), file.c_str());
    }
}

}  // namespace

int main(int count, char** arguments) {
    try {
        const Options options = ReadOptions({arguments + 1, arguments + count});
        // Help is answered before the database is opened, so it works without one.
        if (options.wantsHelp) return std::fputs(helpText, stdout), Done;
        // Has to exist before the first object is created and to outlast the last. The pointer
        // from OpenDatabase is a temporary that lives until PrintPage returns, so it is released
        // first.
        const ApartmentScope apartment;
        PrintPage(options, *OpenDatabase());
        // std::invalid_argument is itself a std::exception, so its handler must stand first;
        // otherwise wrong use would end with Failed and without the hint at --help.
        return Done;
    } catch (const std::invalid_argument& error) {
        std::fprintf(stderr, "%s\nTry --help.\n", error.what());
        return WrongUse;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return Failed;
    }
}
