/*
 * Passes the library's two exported calls on to one provider, which is created when a process
 * loads the library. InitOptDll hands it the driver's records and functions, ExtOpt its requests,
 * and both work on the same state.
 */
#include "options/otter.h"

#include "options/otter/provider.h"
#include "platform/system/module.h"

namespace {

ParvexProvider& Provider() {
    static ParvexProvider provider;
    return provider;
}

LONG InitOptDll(void* info, void*, void* functions) {
    Provider().Begin(static_cast<const ParvexInfo*>(info), static_cast<const ParvexFunctions*>(functions));
    return 1;
}
LONG ExtOpt(LONG selector, const ExtOptRequest* request) {
    return Provider().Handle(selector, request);
}

}  // namespace

// The log and the host's folders are there as long as the library.
BOOL DllMain(HINSTANCE, DWORD reason, void*) {
    reason == DLL_PROCESS_ATTACH ? static_cast<void>(Provider()) : Provider().End();
    return TRUE;
}

ExportTable ModuleExports() {
    return {{"InitOptDll", InitOptDll, 1}, {"ExtOpt", ExtOpt, 2}};
}
