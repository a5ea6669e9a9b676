// Filters for pages in black and white; others pass as they are.
#pragma once

#include <vector>

#include "platform/com/server.h"

std::vector<ServerClass> BitonalFilters();
