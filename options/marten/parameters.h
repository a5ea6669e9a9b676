// The index parameter dialog. It works on copies of the host's blocks; OK and Apply copy them back.
#pragma once

#include "options/marten/index_library.h"

LONG RunParameterDialog(IndexLibrary& library);  // IDOK, IDCANCEL; -1 without blocks
