// The exports of every module with classes; they work from its `comServer` table.
#include "platform/com/server.h"
#include "platform/system/module.h"

namespace {

HRESULT GetClassObject(REFCLSID classId, REFIID id, void** result) {
    return GetServerClass(comServer, moduleObjects, classId, id, result);
}

HRESULT CanUnloadNow() {
    return moduleObjects == 0 ? S_OK : S_FALSE;
}

HRESULT Register() {
    return RegisterServer(comServer, ModulePath(ModuleFromAddress(&comServer)).c_str());
}

HRESULT Unregister() {
    return UnregisterServer(comServer);
}

}  // namespace

const ModuleExport moduleExports[] = {
    {"DllCanUnloadNow", 0, ExportedFunction(&CanUnloadNow)},
    {"DllGetClassObject", 0, ExportedFunction(&GetClassObject)},
    {"DllRegisterServer", 0, ExportedFunction(&Register)},
    {"DllUnregisterServer", 0, ExportedFunction(&Unregister)},
};
const std::size_t moduleExportCount = std::size(moduleExports);
