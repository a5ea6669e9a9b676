#include "platform/window/display/own_sdl.h"

#include <dlfcn.h>
#include <link.h>
#include <sys/mman.h>

#include <span>
#include <string>

#include "platform/system/descriptor.h"
#include "platform/system/files.h"

namespace desktop {

// A copy of the system's library, in memory, under a name that nobody else asks for. Where programs in memory aren't allowed
// it's the one that all share.
static void* OpenOwnSdl() {
    constexpr std::string_view name = "libSDL2-2.0.so.0", ownName = "libSDL2-own.so.0";
    static_assert(name.size() == ownName.size());
    void* const shared = dlopen(name.data(), RTLD_NOW);
    link_map* found = nullptr;
    if (!shared || dlinfo(shared, RTLD_DI_LINKMAP, &found) != 0) return shared;
    std::string library = ReadWholeFile(found->l_name).value_or("");
    const std::size_t place = library.find(name);
    const Descriptor copy(memfd_create(ownName.data(), MFD_CLOEXEC));
    if (place == library.npos || copy < 0) return shared;
    library.replace(place, name.size(), ownName);
    if (!WriteAll(copy, std::as_bytes(std::span(library)))) return shared;
    void* const own = dlopen(("/proc/self/fd/" + std::to_string(copy)).c_str(), RTLD_NOW);
    return own ? own : shared;
}

void* FindInOwnSdl(const char* name) {
    static void* const library = OpenOwnSdl();
    return library ? dlsym(library, name) : nullptr;
}

}  // namespace desktop
