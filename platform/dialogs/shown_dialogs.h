// The common dialogs as windows. For platform/window alone; others call MessageBox and ChooseColor, which
// know who can answer.
#pragma once

#include "platform/dialogs/common_dialogs.h"
#include "platform/window/testing.h"

int ShowMessageBox(HWND owner, const ShownMessage& message);
BOOL ShowColorDialog(CHOOSECOLOR* request);
