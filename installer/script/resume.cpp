#include "installer/script/resume.h"

#include "installer/script/files.h"
#include "installer/script/machine.h"
#include "installer/script/menu_entry.h"
#include "platform/system/registry.h"

namespace installer {

static std::string StartFile(const Product& product) {
    const std::string name = ResumeName(product);
    return name.empty() ? "" : HomeFolder() + "/.config/autostart/setup-" + name + ".desktop";
}

bool StartAtLogOn(const Engine& engine, const std::string& program) {
    const std::string file = StartFile(engine.product);
    const MenuEntry entry{
        .name = engine.product.title, .program = program, .arguments = engine.setup.commandLine};
    return !IsAdministrator() && !file.empty() && WriteWholeFile(file, MenuEntryText(entry, false, false));
}

void ForgetResume(const Product& product) {
    const std::string name = ResumeName(product);
    if (name.empty()) return;
    DeleteFile(StartFile(product).c_str());
    for (const HKEY root : {HKEY_CURRENT_USER, HKEY_LOCAL_MACHINE}) {
        HKEY key = 0;
        if (RegOpenKeyEx(root, runKey, 0, KEY_SET_VALUE, &key) != 0) continue;
        RegDeleteValue(key, name.c_str());
        RegCloseKey(key);
    }
}

}  // namespace installer
