// What the words of a request ask for.
#pragma once

#include <optional>

#include "imaging/bitonal/bitonal.h"
#include "makers/tarvick/tarvick.h"

// False when the request makes no sense.
bool Process(const RureZevRequest& request);
