// Reading the registry, and removing from it without the package.
#include "installer/script/machine.h"
#include "installer/script/statement.h"
#include "platform/system/errors.h"
#include "platform/system/registry.h"
#include "platform/system/registry_store.h"

namespace installer {

static HKEY RootKey(const Call& call, int parameter) {
    if (const HKEY root = FindRegistryRoot(std::to_string(call.Number(parameter)))) return root;
    throw StatementError("There is no such part of the registry.");
}

// The value as text, or a marker that says why there is none.
static std::string ReadValue(HKEY root, const char* path, const char* name) {
    HKEY key = 0;
    DWORD type = REG_NONE;
    if (RegOpenKeyEx(root, path, 0, KEY_READ, &key) != ERROR_SUCCESS) return "NO$KEY";
    const LONG error = RegQueryValueEx(key, name, nullptr, &type, nullptr, nullptr);
    RegCloseKey(key);
    if (error != ERROR_SUCCESS) return "NO$VALUE";
    switch (type) {
        case REG_SZ:
        case REG_EXPAND_SZ: return ReadRegistryText(root, path, name).value_or("READ$ERROR");
        case REG_DWORD: return std::to_string(ReadRegistryNumber(root, path, name).value_or(0));
        case REG_BINARY: return "BINARY$VALUE";
        default: return "UNKNOWN$TYPE";
    }
}

static void CheckRegistry(Call& call) {
    call.Store(1, ReadValue(RootKey(call, 2), call.Text(3).c_str(), call.Text(4).c_str()));
}

static void ReadRegistry(Call& call) {
    const std::string value = ReadValue(RootKey(call, 2), call.Text(3).c_str(), call.Text(4).c_str());
    bool isMarker = false;
    for (const char* marker : {"READ$ERROR", "NO$KEY", "NO$VALUE", "UNKNOWN$TYPE", "BINARY$VALUE"}) {
        isMarker = isMarker || value == marker;
    }
    call.Store(1, isMarker ? "" : value);
}

static void DeleteRegistry(Call& call) {
    const ForAllUsers scope(true);  // as far as this user may
    const HKEY root = RootKey(call, 1);
    const std::string path = call.Text(2);
    if (call.IsTrue(4)) {
        if (!DeleteRegistryKey(root, path)) {
            return call.Fail("The key \"" + path + "\" can't be deleted.");
        }
        return call.Tell("The key \"" + path + "\" is deleted.");
    }
    const std::string name = call.Text(3);
    HKEY key = 0;
    LONG error = RegOpenKeyEx(root, path.c_str(), 0, KEY_READ | KEY_WRITE, &key);
    if (error == ERROR_SUCCESS) {
        error = RegDeleteValue(key, name.c_str());
        RegCloseKey(key);
    }
    const std::string value = "The value \"" + name + "\" of \"" + path + "\" ";
    if (error != ERROR_SUCCESS) return call.Fail(WithReason(value + "can't be deleted.", error));
    call.Tell(value + "is deleted.");
}

const Statements& RegistryStatements() {
    static const std::vector<Parameter> value{result("VALUE"), number("root"), normal("key"), normal("name")};
    static const Statements rows{
        {.name = "Read Registry",
         .does = "Roots: 0 HKCR, 1 HKCU, 2 HKLM, 3 HKU, 4 HKCC. Empty when there is no such value.",
         .parameters = value,
         .run = ReadRegistry},
        {.name = "Check Registry",
         .does = "The same, but NO$KEY or NO$VALUE when there is none.",
         .parameters = value,
         .run = CheckRegistry},
        {.name = "Delete Registry",
         .does = "Deletes a value or a whole key at once.",
         .parameters = {number("root"), doomed("key"), normal("name"), yesNo("the whole key")},
         .run = DeleteRegistry},
    };
    return rows;
}

}  // namespace installer
