// A module that tests load.
#include <cstdlib>
#include <string>

#include "platform/system/module.h"

namespace {

int Twice(int value) {
    return 2 * value;
}

int Thrice(int value) {
    return 3 * value;
}

// What code finds out about itself that is linked into many modules.
std::string OwnFileName() {
    char path[512] = "";
    // The address of a function in this module leads to the module itself, not to the program that
    // loaded it.
    GetModuleFileName(ModuleFromAddress(reinterpret_cast<const void*>(&Twice)), path, sizeof(path));
    return path;
}

const std::string nameAtStart = OwnFileName();

struct StaticObject {
    // The environment belongs to the process, so this trace can still be read when the module is
    // gone.
    ~StaticObject() { setenv("SAMPLE_OBJECTS", "gone", 1); }
} const staticObject;

const char* NameAtStart() {
    return nameAtStart.c_str();
}

}  // namespace

BOOL DllMain(HINSTANCE instance, DWORD reason, void*) {
    // With reason 1 and a matching handle this gives "1 itself".
    const std::string state =
        std::to_string(reason) + (instance == ModuleFromAddress(&nameAtStart) ? " itself" : "");
    setenv("SAMPLE_STATE", state.c_str(), 1);
    // Refuses as soon as SAMPLE_REFUSES exists, whatever its value.
    return std::getenv("SAMPLE_REFUSES") == nullptr;
}

ExportTable ModuleExports() {
    return {
        {"Twice", Twice, 7},
        {"_Thrice@4", Thrice},
        {"NameAtStart", NameAtStart},
    };
}
