// Loadable modules: programs and libraries with exports, resources and a version.
//
// The build gives every module a description (add_module and add_program in cmake/module.cmake). What it
// exports stands in a table in its own sources:
//
//     // drivers/ruvudaz/kestrel/driver.cpp
//     const ModuleExport moduleExports[] = {
//         {"QelMain", 1, ExportedFunction(&QelMain)},
//         {"_SETDIALOG_start@8", 0, ExportedFunction(&SetDialogStart)},
//     };
//     const std::size_t moduleExportCount = std::size(moduleExports);
//
// GetProcAddress looks into that table, so decorated names and numbers work.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "platform/types.h"

using FARPROC = void (*)();

struct ModuleExport {
    const char* name;
    int ordinal;  // 0: by name only
    FARPROC function;
};

// Defined by the module itself, or not at all.
extern const ModuleExport moduleExports[];
extern const std::size_t moduleExportCount;

template <typename Function>
FARPROC ExportedFunction(Function* function) {
    return reinterpret_cast<FARPROC>(function);
}

inline constexpr DWORD DLL_PROCESS_DETACH = 0;
inline constexpr DWORD DLL_PROCESS_ATTACH = 1;

// A module that wants to know when it comes and goes defines DllMain; FALSE at attach refuses the load. It is
// called by LoadLibrary after the module's static objects are made and by the last FreeLibrary before they
// go, not at the end of the process, nor for programs.
BOOL DllMain(HINSTANCE instance, DWORD reason, void* reserved);
using ModuleEntry = decltype(&DllMain);

struct ModuleDescription {
    std::span<const ModuleExport> exports;
    std::span<const std::byte> resources;  // what the resource compiler made of the module's .rc file
    ModuleEntry entry;                     // may be null
};

// A name without a folder means a module of that name that is loaded already, or is looked for in the caller's
// folder, beside the running program, in the folders of SCANNING_MODULES, in the system folder and where the setup has
// put the modules; without an extension ".dll" is added. Letter case doesn't matter. Loads are counted. 0 with
// GetLastError when there is no such module.
HMODULE LoadLibrary(const char* fileName);
BOOL FreeLibrary(HMODULE module);

// Finds a module that is loaded already; a null name means the running program.
HMODULE GetModuleHandle(const char* fileName);

// Where modules are looked for, the caller's folder aside: folders of this machine (Linux paths).
std::vector<std::string> ModuleFolders();

// The module whose code or data contains the address: how a library that is linked into many modules
// finds the one that it serves.
HMODULE ModuleFromAddress(const void* address);

// `name` may also be a number below 0x10000 (MAKEINTRESOURCE). "Name", "_Name@8" and "Name@8" find each
// other.
FARPROC GetProcAddress(HMODULE module, const char* name);

template <typename Function>
Function* FindExport(HMODULE module, const char* name) {
    return reinterpret_cast<Function*>(GetProcAddress(module, name));
}

// The full path in the form that the system's own texts use ("C:\...\kestrel.qxn"); 0 means the running program. Empty for a
// module that isn't there.
std::string ModulePath(HMODULE module);
DWORD GetModuleFileName(HMODULE module, char* buffer, DWORD size);
