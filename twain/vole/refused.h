// How the source says no: handlers throw the condition code, and DS_Entry answers with a failure.
#pragma once

#include "twain/twain.h"

namespace twain {

struct Refused {
    TW_UINT16 code;
    TW_UINT16 answer = TWRC_FAILURE;
};

}  // namespace twain
