#pragma once

#include "scanengine/lynx/session.h"

// Lets the operator choose one of the offered sources (PaperSource bits). False when it was cancelled.
bool ShowPaperSourceDialog(HWND owner, int offered, PaperSource& chosen);
