// What kestrel itself hands in: TK-37 and TK-38.
#pragma once

#include "drivers/ruvudaz/driver.h"

std::span<const ScannerModel> KestrelModels();  // models.cpp
