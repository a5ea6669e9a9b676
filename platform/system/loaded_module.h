// What the module table keeps of each module, for the rooms that read its resources.
#pragma once

#include "platform/system/handles.h"
#include "platform/system/module.h"
#include "platform/system/resource_format.h"

struct LoadedModule : HandleObject {
    std::string path;  // of this machine
    const void* base = nullptr;
    void* library = nullptr;  // of dlopen; null for the program and what it is linked with
    int loads = 0;
    ModuleDescription description{};
    std::vector<ResourceRecord> resources;
};

// 0 means the running program. Null with ERROR_INVALID_HANDLE for anything that is no module.
std::shared_ptr<LoadedModule> FindModule(HMODULE module);

// The file (Linux path) that LoadLibrary would take, or "". Modules of the system lie in a folder of their
// own, so a full path into the system folder means that one too.
std::string FindModuleFile(const std::string& name, const void* caller);

// Says a module when it goes: the static objects that it has announced end with it.
void DestroyStaticObjects(const void* module);
