#include "kit/processing/filter_driver.h"

#include <filesystem>
#include <mutex>

#include "kit/module/module.h"
#include "kit/module/text.h"
#include "platform/com/objects.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"

namespace {

constexpr char fileName[] = "QELIP.QXN";
constexpr int begin = 0x300, end = 0;

std::string InRuntimeFolder(const std::string& file) {
    return WindowsFolder() + "\\ORRINLT\\" + file;
}

// What we know of its settings: the seventh operation of their own takes the help file.
struct IFilterDriverSettings : Interface<"27F8C0C4-2D7C-11D2-84B8-006097933B36"> {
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
        return;
    }
}

// Several scans and dialogs may need it at a time.
struct FilterDriver {
    std::mutex lock;
    int uses = 0;
    HMODULE library = 0;

    void Tell(int what) const {
        if (auto* main = library ? FindExport<int(int)>(library, "QelMain2") : nullptr) main(what);
    }
};
FilterDriver filterDriver;

}  // namespace

FilterDriverUse::FilterDriverUse() {
    const std::lock_guard guard(filterDriver.lock);
    if (filterDriver.uses++ != 0) return;
    filterDriver.library = LoadLibrary(InRuntimeFolder(fileName).c_str());
    filterDriver.Tell(begin);
    HandOverHelp();
}

FilterDriverUse::~FilterDriverUse() {
    const std::lock_guard guard(filterDriver.lock);
    if (--filterDriver.uses != 0) return;
    filterDriver.Tell(end);
    if (const HMODULE library = std::exchange(filterDriver.library, 0)) FreeLibrary(library);
}
