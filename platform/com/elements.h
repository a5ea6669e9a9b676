// How large a value is in memory.
#pragma once

#include "platform/com/automation.h"

UINT ElementSize(VARTYPE type);  // 0 for types that values can't have
