// What kestrel itself hands in: TK-37 and TK-38.
#pragma once

#include "drivers/ruvudaz/driver.h"

CapabilityTable KestrelCapabilities();  // models.cpp
