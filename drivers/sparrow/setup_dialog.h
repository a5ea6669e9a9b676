// The dialog in which the user picks the images: a list of files, or a folder.
#pragma once

#include "drivers/sparrow/page_sequence.h"

// 0 for OK, error::Cancelled, or another error number. With `keeps`, the dialog begins with what was kept for
// the user in the registry, and keeps its values there on OK.
int ShowSetupDialog(PageSequence& pages, const SDKHandleBlock& pipe, HWND owner, bool keeps);
