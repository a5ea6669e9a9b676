// What harrier hands in: TK-86.
#pragma once

#include "drivers/ruvudaz/driver.h"

CapabilityTable HarrierCapabilities();  // models.cpp
