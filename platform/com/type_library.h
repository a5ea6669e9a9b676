// The registration of type libraries. For platform/com alone.
#pragma once

#include "platform/com/server.h"

HRESULT RegisterLibrary(const TypeLibrary& library, const std::string& fileName,
                        const std::string& helpFolder);
