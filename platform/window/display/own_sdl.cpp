#include "platform/window/display/own_sdl.h"

#include <dlfcn.h>
#include <link.h>
#include <sys/mman.h>

#include <span>
#include <string>

#include "platform/system/descriptor.h"
#include "platform/system/files.h"

namespace desktop {

namespace {

struct Names {
    std::string_view shared;
    std::string_view own;  // that nobody else asks for
};
constexpr Names sdl{"libSDL2-2.0.so.0", "libSDL2-own.so.0"};
constexpr Names newerSdl{"libSDL3.so.0", "libSDLo.so.0"};
static_assert(sdl.shared.size() == sdl.own.size() && newerSdl.shared.size() == newerSdl.own.size());

std::string FileOf(void* library) {
    link_map* found = nullptr;
    if (!library || dlinfo(library, RTLD_DI_LINKMAP, &found) != 0) return "";
    return ReadWholeFile(found->l_name).value_or("");
}

bool Rename(std::string& library, const Names& names) {
    const std::size_t place = library.find(names.shared);
    if (place != library.npos) library.replace(place, names.own.size(), names.own);
    return place != library.npos;
}

void* Open(const std::string& library, const Descriptor& memory) {
    if (!WriteAll(memory, std::as_bytes(std::span(library)))) return nullptr;
    return dlopen(("/proc/self/fd/" + std::to_string(memory)).c_str(), RTLD_NOW);
}

// A copy of the system's library, in memory. It may be a mere front of the newer SDL, which all would share then: that is
// copied, too. Where programs in memory aren't allowed it's the one that all share.
void* OpenOwnSdl() {
    void* const shared = dlopen(sdl.shared.data(), RTLD_NOW);
    const Descriptor memory(memfd_create(sdl.own.data(), MFD_CLOEXEC)),
        newerMemory(memfd_create(newerSdl.own.data(), MFD_CLOEXEC));
    std::string library = FileOf(shared);
    if (library.find(newerSdl.shared) != library.npos) {
        std::string newer = FileOf(dlopen(newerSdl.shared.data(), RTLD_NOW));
        if (!Rename(newer, newerSdl) || !Open(newer, newerMemory)) return shared;
        Rename(library, newerSdl);
    }
    void* const own = Rename(library, sdl) ? Open(library, memory) : nullptr;
    return own ? own : shared;
}

}  // namespace

void* FindInOwnSdl(const char* name) {
    static void* const library = OpenOwnSdl();
    return library ? dlsym(library, name) : nullptr;
}

}  // namespace desktop
