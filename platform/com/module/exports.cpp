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

ExportTable ModuleExports() {
    return {
        {"DllCanUnloadNow", CanUnloadNow},
        {"DllGetClassObject", GetClassObject},
        {"DllRegisterServer", Register},
        {"DllUnregisterServer", Unregister},
    };
}
