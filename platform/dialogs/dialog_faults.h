// What is wrong with how a dialog looks: texts that are cut off, controls that lie over each other or
// outside, one access key for two. For tests, and for whoever draws dialogs.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/types.h"

std::vector<std::string> FindDialogFaults(HWND dialog);  // 1304 "Set up...": "Set up..." is cut off

// Its title, labels and choices, those that are hidden now as well. Not what its user types.
std::vector<std::string> TextsOf(HWND dialog);

// The faults of what the dialog shows once its messages are done, and of each tab of a property sheet in
// turn. Their pictures are saved as PATH.png, PATH-2.png and so on, unless the path is empty.
using PageCheck = std::function<std::vector<std::string>(HWND page)>;
std::vector<std::string> CheckPages(HWND dialog, const std::string& path,
                                    const PageCheck& check = FindDialogFaults);
