#include "drivers/ostrel/imaging/host_library.h"

#include <algorithm>
#include <charconv>

#include "kit/module/module.h"
#include "platform/system/fill_in.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/threads.h"
#include "platform/system/version.h"

namespace {

constexpr char fileName[] = "DRUMLIN.DLL";

HMODULE FindLibrary() {
    const HMODULE library = LoadLibrary(fileName);
    return library ? library : LoadLibrary((WindowsFolder() + "\\orrinlt\\" + fileName).c_str());
}

}  // namespace

CHostIP::CHostIP() : loaded_(GetTickCount()) {
    const HMODULE library = FindLibrary();
    library_ = OptionalLibrary(library, {"hipInit", "hipClose", "hipRun"});
    if (!library_) return;
    versionText_ = FindVersionText(ModulePath(library), "FileVersion");
    constexpr int first = 0x020000;  // older ones have other records
    if (Version() < first) library_ = {};
}

CHostIP::~CHostIP() {
    if (isReady_) Call<decltype(hipClose)>("hipClose");
}

// A byte each for up to three numbers.
int CHostIP::Version() const {
    int version = 0;
    const char *at = versionText_.data(), *const end = at + versionText_.size();
    for (const int shift : {16, 8, 0}) {
        int number = 0;
        at = std::from_chars(at, end, number).ptr;
        version |= (number & 0xFF) << shift;
        if (at != end) ++at;  // the dot
    }
    return version;
}

int CHostIP::Init(int mode, std::string folder) {
    if (isReady_) return HipDone;
    constexpr char section[] = "Scanner";
    mode = static_cast<int>(GetPrivateProfileInt(section, "HIPInitMode", mode, settingsFile)) & 0xFF;
    if (folder.empty()) folder = ReadIniText(section, "HIPInitPath", "", settingsFile);
    if (folder.ends_with('\\')) folder.pop_back();
    if (folder.empty()) mode = 0;
    const int result = Call<decltype(hipInit)>("hipInit", mode, folder.c_str());
    isReady_ = result == HipDone;
    Trace(FillIn("HostIP::Init - mode[%d], path[%s]", {mode, folder}));
    Trace("Using OSKA driver: " + ModuleText(128).value_or(SDKGetModuleBaseName()));
    return result;
}

void CHostIP::Trace(const std::string& message) const {
    constexpr std::size_t longest = 1024;
    const DWORD time = GetTickCount() - loaded_;
    std::string thread = FillIn("%x", {GetCurrentThreadId()});
    thread.resize(std::max<std::size_t>(thread.size(), 5), ' ');
    std::string text = message.substr(0, longest);
    text.resize(std::max<std::size_t>(text.size(), 9), ' ');
    const std::string line = FillIn("OSKA  %4d.%03d t%s %s\n", {time / 1000, time % 1000, thread, text});
    Call<decltype(hipLogMessage)>("hipLogMessage", line.c_str());
}

int CHostIP::Toggle(int side) const {
    constexpr const char* names[] = {"ctUNKNOWN", "ctFRONT", "ctREAR", "ctFLATBED"};
    const int result = Call<decltype(hipToggle)>("hipToggle", side);
    const char* name = names[side >= HipFront && side <= HipFlatbed ? side : 0];
    Trace(FillIn("HostIP::Toggle(%s:%d) %s", {name, side, result ? "Succeeded" : "Failed"}));
    return result;
}
