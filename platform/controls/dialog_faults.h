// What is wrong with how a dialog looks: texts that are cut off, controls that lie over each other or
// outside, one access key for two. For tests, and for whoever draws dialogs.
#pragma once

#include <string>
#include <vector>

#include "platform/types.h"

std::vector<std::string> FindDialogFaults(HWND dialog);  // 1304 "Set up...": "Set up..." is cut off
