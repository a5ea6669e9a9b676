// Units of systemd, which starts programs by itself: who has them, and how their texts are written.
#pragma once

#include <string>
#include <vector>

// Whose units these are: the user's own, the machine's, or those of everybody who logs on.
struct UnitManager {
    const char* option;        // of systemctl
    std::string folder;        // with its closing slash
    const char* target;        // with it start units that have no time of their own
    bool isForOthers = false;  // and doesn't run now
};

// Root's are the machine's, unless a root folder of its own is to be a computer of its own.
bool AreForMachine();
std::vector<UnitManager> UnitManagers();  // the first one runs now
bool ControlUnits(const UnitManager& manager, const std::string& command);

std::string PlainInUnit(const std::string& text);
std::string QuotedInUnit(const std::string& word);  // of a command line
