#include "platform/com/units.h"

#include <unistd.h>

#include <cstdlib>

#include "platform/system/paths.h"

bool AreForMachine() {
    return geteuid() == 0 && !HasOwnRoot();
}

std::vector<UnitManager> UnitManagers() {
    if (!AreForMachine()) return {{"--user", HomeFolder() + "/.config/systemd/user/", "default.target"}};
    return {{"--system", "/etc/systemd/system/", "multi-user.target"},
            {"--global", "/etc/systemd/user/", "default.target", true}};
}

bool ControlUnits(const UnitManager& manager, const std::string& command) {
    const std::string line = std::string("systemctl ") + manager.option + " " + command + " >/dev/null 2>&1";
    return std::system(line.c_str()) == 0;
}

std::string PlainInUnit(const std::string& text) {
    std::string plain;
    for (const char c : text) plain.append(c == '%' ? 2 : 1, c);
    return plain;
}

std::string QuotedInUnit(const std::string& word) {
    std::string quoted = "\"";
    for (const char c : PlainInUnit(word)) {
        if (c == '"' || c == '\\') quoted += '\\';
        quoted += c;
    }
    return quoted + "\"";
}
