// Scanners that computers share with each other, as a driver offers them: its own to others, and theirs to its user.
#pragma once

#include <span>

#include "kit/settings/setting.h"

// What the network manager (kit/dialogs/network.rc) shows. Every driver has these, without a row of its own.
std::span<const Setting> NetworkSettings();
