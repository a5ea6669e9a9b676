// Whether there is a display. Its module, with all that it needs, is loaded only where one is named.
#include <dlfcn.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string_view>

#include "platform/window/display.h"
#include "platform/window/screen.h"

namespace {

thread_local int nobodyThere = 0;

bool IsNamed() {
    const char* setting = std::getenv("SCANNING_DISPLAY");
    if (setting && *setting) return std::string_view(setting) != "off";
    return std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY");
}

std::string DisplayModule() {
    Dl_info own;
    dladdr(reinterpret_cast<const void*>(&Display::Get), &own);
    return std::filesystem::path(own.dli_fname).replace_filename("libplatform_display.so");
}

// The module stays loaded: its thread runs until the program ends.
Display* Open() {
    if (!IsNamed()) return nullptr;
    void* module = dlopen(DisplayModule().c_str(), RTLD_NOW);
    const auto open = module ? reinterpret_cast<Display* (*)()>(dlsym(module, "OpenDisplay")) : nullptr;
    if (open) return open();
    std::fprintf(stderr, "%s\n", dlerror());
    return nullptr;
}

std::atomic<Display*> openDisplay = nullptr;

Display* TheDisplay() {
    static Display* const display = openDisplay = Open();
    return display;
}

}  // namespace

bool HasScreen() {
    return TheDisplay() != nullptr;
}

Display* Display::Get() {
    return NobodyThere::Holds() ? nullptr : TheDisplay();
}

// A program that only scans keeps its screen to itself.
Display* Display::IfOpen() {
    return openDisplay;
}

bool CloseForeignWindows(const std::string& title, const std::string& className) {
    Display* const display = Display::Get();
    return display && display->closeForeign(title, className);
}

bool SizeForeignWindows(const std::vector<DWORD>& processes, bool isLarge) {
    Display* const display = Display::Get();
    return display && display->sizeForeign(processes, isLarge);
}

NobodyThere::NobodyThere() {
    ++nobodyThere;
}
NobodyThere::~NobodyThere() {
    --nobodyThere;
}
bool NobodyThere::Holds() {
    return nobodyThere > 0;
}
