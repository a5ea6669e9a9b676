// Loadable modules: programs and libraries with exports, resources and a version.
//
// The build gives every module a description (add_module and add_program in cmake/module.cmake). What it
// exports stands in a table beside its functions, by name and perhaps by number:
//
//     ExportTable ModuleExports() {
//         return {{"DS_Entry", DS_Entry, 1}, {"DS_Error", DS_Error}};
//     }
//
// GetProcAddress looks into that table.
#pragma once

#include <initializer_list>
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

// A row, or several tables one behind the other: {KitExports(), {"CleanRollers", CleanRollers}}. Of rows with the same name
// the first counts.
struct ExportTable {
    template <typename Function>
    ExportTable(const char* name, Function* function, int ordinal = 0)
        : rows{{name, ordinal, reinterpret_cast<FARPROC>(function)}} {}
    ExportTable(std::initializer_list<ExportTable> tables);

    std::vector<ModuleExport> rows;
};

// Defined by the module itself, or not at all.
ExportTable ModuleExports();

inline constexpr DWORD DLL_PROCESS_DETACH = 0;
inline constexpr DWORD DLL_PROCESS_ATTACH = 1;

// A module that wants to know when it comes and goes defines DllMain; FALSE at attach refuses the load. It is
// called by LoadLibrary after the module's static objects are made and by the last FreeLibrary before they
// go, not at the end of the process, nor for programs.
BOOL DllMain(HINSTANCE instance, DWORD reason, void* reserved);
using ModuleEntry = decltype(&DllMain);

struct ModuleDescription {
    std::vector<ModuleExport> exports;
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
