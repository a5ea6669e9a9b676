// The modules of classes. For platform/com alone.
#pragma once

#include "platform/com/types.h"

// Asks the module which the registry names for a class; it stays loaded as long as it's used.
HRESULT LoadServerClass(REFCLSID classId, REFIID id, void** result);
