/*
 * Loads the filter driver's library when the first FilterDriverUse is made and frees it when the
 * last one goes; those in between merely count. The first use tells the library a begin value and
 * then, as the chosen Version says, hands the help file to a settings object or starts the pages
 * library. Count, handles and choice sit in one global object behind a lock. Where a library or an
 * export is absent, the calls to it are left out without an error.
 */
#include "kit/processing/filter_driver.h"

#include <filesystem>
#include <mutex>

#include "kit/module/module.h"
#include "kit/module/text.h"
#include "platform/com/objects.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"

namespace {

struct Version {
    const char* file;
    int begin;  // what it is told
    bool hasHelp, usesPages;
};
constexpr Version usual{"QELIP.QXN", 0x300, true, false}, newer{"QelIP2.QXN", 0x700F00, false, true};
constexpr int end = 0;
constexpr char pagesFile[] = "QELMDLN.DLL";

std::string InRuntimeFolder(const std::string& file) {
    return WindowsFolder() + "\\ORRINLT\\" + file;
}

// What we know of its settings: the seventh operation of their own takes the help file.
struct IFilterDriverSettings : Interface<"27F8C0C4-2D7C-11D2-84B8-006097933B36"> {
    // These are never called here; they hold the places in front of SetHelpFile, so that its call
    // reaches the right slot of the interface.
    virtual HRESULT Operation3() = 0;
    virtual HRESULT Operation4() = 0;
    virtual HRESULT Operation5() = 0;
    virtual HRESULT Operation6() = 0;
    virtual HRESULT Operation7() = 0;
    virtual HRESULT Operation8() = 0;
    virtual HRESULT SetHelpFile(BSTR file) = 0;
};
constexpr CLSID settingsClass("27F8C0C5-2D7C-11D2-84B8-006097933B36");

void HandOverHelp() {
    const SDKContextGuardC context;
    for (const std::string& name : {SDKGetModuleBaseName() + "_qelipdlg.hlp", std::string("qelipdlg.hlp")}) {
        const std::string file = Localised(name);
        std::error_code problem;
        if (!std::filesystem::exists(LinuxPath(InRuntimeFolder(file)), problem)) continue;
        ComPtr<IFilterDriverSettings> settings;
        if (SUCCEEDED(CreateObject(settingsClass, settings))) settings->SetHelpFile(BStr(file));
        // The first file that exists settles it, even if the settings object can't be made.
        return;
    }
}

// Several scans and dialogs may need it at a time.
struct FilterDriver {
    std::mutex lock;
    const Version* version = &usual;
    int uses = 0;
    HMODULE library = 0, pages = 0;

    void Tell(int what) const {
        if (auto* main = library ? FindExport<int(int)>(library, "QelMain2") : nullptr) main(what);
    }
    void TellPages(const char* what) const {
        if (auto* function = pages ? FindExport<void()>(pages, what) : nullptr) function();
    }
};
FilterDriver filterDriver;

}  // namespace

// Somebody may have it from another place.
static HMODULE Load(const std::string& folder, const char* file) {
    // A module that is in the process already is loaded again by its own path: that raises its
    // count, which the later FreeLibrary takes back, and brings no second copy.
    const HMODULE loaded = GetModuleHandle(file);
    return LoadLibrary((loaded ? ModulePath(loaded) : folder + file).c_str());
}

void ChooseNewerFilterDriver() {
    // The choice is read when the count leaves 0, so a library that is in use stays as it is.
    const std::lock_guard guard(filterDriver.lock);
    filterDriver.version = &newer;
}

FilterDriverUse::FilterDriverUse() {
    const std::lock_guard guard(filterDriver.lock);
    if (filterDriver.uses++ != 0) return;
    const Version& version = *filterDriver.version;
    filterDriver.library = Load(InRuntimeFolder(""), version.file);
    filterDriver.Tell(version.begin);
    if (version.hasHelp) HandOverHelp();
    if (version.usesPages) filterDriver.pages = Load(SystemFolder() + "\\", pagesFile);
    filterDriver.TellPages("QelmInitialize");
}

FilterDriverUse::~FilterDriverUse() {
    const std::lock_guard guard(filterDriver.lock);
    if (--filterDriver.uses != 0) return;
    filterDriver.Tell(end);
    filterDriver.TellPages("QelmDone");
    for (HMODULE* library : {&filterDriver.library, &filterDriver.pages})
        if (const HMODULE loaded = std::exchange(*library, 0)) FreeLibrary(loaded);
}
