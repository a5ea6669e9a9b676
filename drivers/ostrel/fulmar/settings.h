#pragma once

#include "drivers/ostrel/settings.h"

std::span<const Setting> FulmarSettings();
