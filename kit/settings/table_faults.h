// Finds what is wrong in a driver's table of settings: "Sensitivity: its default isn't offered". check_driver asks for
// every model.
#pragma once

#include <string>
#include <vector>

#include "kit/settings/setting_owner.h"

std::vector<std::string> FindTableFaults(SettingOwner& driver);
